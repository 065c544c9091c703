/*
 * Keeps a list of favourites in step with numbered entries in the global settings. Load compares a
 * stored counter with the one it last saw and reads the entries only if they differ; Save writes
 * the list and moves the counter on. Add and Remove load first, since Save writes the whole list
 * and would otherwise undo what another run has stored.
 */
#include "app/browser/BrowserFavourites.h"

#include <algorithm>

#include "gp/Settings.h"

namespace {

constexpr const char* kMagicName = "Browser Favorites Magic";
constexpr const char* kCountName = "Browser Num Favorites";
constexpr int32_t kMostFavourites = 999;

// The field brings its own leading space: number 3 with " Path" gives "Browser Favorite 3 Path".
std::string GetFavouriteName(int32_t number, const char* field) {
    return "Browser Favorite " + std::to_string(number) + field;
}

int32_t ReadNumber(const char* name) {
    int32_t value = 0;
    GlobalSettings().ReadInt(name, 0, value);
    return value;
}

int32_t ReadStoredCount() { return std::min(ReadNumber(kCountName), kMostFavourites); }

}  // namespace

void BrowserFavourites::Load() {
    const int32_t magic = ReadNumber(kMagicName);
    if (magic == mMagic && magic != kNotLoaded) return;
    mMagic = magic;
    mList.clear();
    for (int32_t n = 1, count = ReadStoredCount(); n <= count; ++n) {
        BrowserFavorite favourite;
        GlobalSettings().ReadString(GetFavouriteName(n, " Path").c_str(), "", favourite.path);
        GlobalSettings().ReadString(GetFavouriteName(n, " Label").c_str(), "", favourite.label);
        // An entry lacking either part is skipped and later ones move up: if the second of three
        // has no label, the third becomes number 2.
        if (!favourite.path.empty() && !favourite.label.empty()) mList.push_back(favourite);
    }
}

// In an order that leaves a whole list wherever it is cut off.
void BrowserFavourites::Save() {
    // Read before the new count replaces it, to know which entries are left over: going from 5 to
    // 4 deletes number 5 at the end.
    const int32_t oldCount = ReadStoredCount();
    for (int32_t n = 1; n <= GetCount(); ++n) {
        GlobalSettings().WriteString(GetFavouriteName(n, " Path").c_str(), Get(n)->path);
        GlobalSettings().WriteString(GetFavouriteName(n, " Label").c_str(), Get(n)->label);
    }
    GlobalSettings().WriteInt(kCountName, GetCount());
    for (int32_t n = GetCount() + 1; n <= oldCount; ++n)
        for (const char* field : {" Path", " Label"}) GlobalSettings().DeleteValue(GetFavouriteName(n, field).c_str());
    // Unsigned, because the largest int32_t plus 1 would overflow. The result may be negative, but
    // -1 means not loaded and is passed over for 0.
    mMagic = static_cast<int32_t>(static_cast<uint32_t>(ReadNumber(kMagicName)) + 1);
    if (mMagic == kNotLoaded) mMagic = 0;
    GlobalSettings().WriteInt(kMagicName, mMagic);
}

void BrowserFavourites::Add(const BrowserFavorite& favourite) {
    Load();
    if (FindNumber(favourite.path) || GetCount() == kMostFavourites) return;
    mList.push_back(favourite);
    std::ranges::replace(mList.back().label, ',', ' ');
    Save();
}

void BrowserFavourites::Remove(const std::string& path) {
    Load();
    if (std::erase_if(mList, [&](const BrowserFavorite& favourite) { return favourite.path == path; })) Save();
}

const BrowserFavorite* BrowserFavourites::Get(int32_t number) const {
    return number >= 1 && number <= GetCount() ? &mList[number - 1] : nullptr;
}

int32_t BrowserFavourites::FindNumber(const std::string& path) const {
    const auto found = std::ranges::find(mList, path, &BrowserFavorite::path);
    return found == mList.end() ? 0 : static_cast<int32_t>(found - mList.begin()) + 1;
}
