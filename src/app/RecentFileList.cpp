/*
 * Keeps the recent ensembles in the settings as File1 to File8 and mirrors them in a submenu. Add
 * and RefreshMenu load the list afresh before they use it, and Add saves at once. Attach has to
 * come first, as it finds the submenu.
 */
#include "app/RecentFileList.h"

#include <algorithm>

#include "app/Folders.h"
#include "gp/DirectoryIterator.h"
#include "gp/Settings.h"
#include "platform/Text.h"
#include "uia/display/MenuText.h"
#include "views/Command.h"
#include "views/FileKinds.h"

using ZA::GP::FileName;

static std::string SettingName(size_t entry) { return "File" + std::to_string(entry + 1); }

void RecentFileList::Attach(const ZA::UIA::HMenu& mainMenu) {
    mMenu = mainMenu.FindSubmenuOf(Command::kFirstRecentFile);
    Load();
}

void RecentFileList::Load() {
    mEntries.clear();
    // Missing and empty entries are skipped, so later ones move up and the list has no gaps.
    for (size_t i = 0; i < kMaxEntries; ++i) {
        std::string path;
        if (GlobalSettings().ReadString(SettingName(i).c_str(), "", path) && !path.empty() &&
            path != GetTemplateEnsemble().GetPath())  // that one is File > New
            mEntries.emplace_back(path);
    }
    if (mEntries.empty()) AddLibrary();
}

// A first start offers what comes with the program.
void RecentFileList::AddLibrary() {
    ZA::GP::DirectoryIterator ensembles(GetProgramFileKind(kEnsembleKind), GetFactoryFolder(kEnsembleFolder), false);
    FileName file;
    while (mEntries.size() < kMaxEntries && ensembles.Next(file)) mEntries.push_back(file);
}

void RecentFileList::Save() const {
    // Values past the end are deleted, or the next Load would bring old files back.
    for (size_t i = 0; i < kMaxEntries; ++i) {
        if (i < mEntries.size())
            GlobalSettings().WriteString(SettingName(i).c_str(), mEntries[i].GetPath());
        else
            GlobalSettings().DeleteValue(SettingName(i).c_str());
    }
}

void RecentFileList::Add(const FileName& file) {
    Load();  // another program may have added its own
    // A file already listed moves to the front instead of appearing twice.
    const auto same = std::find(mEntries.begin(), mEntries.end(), file);
    if (same != mEntries.end()) mEntries.erase(same);
    mEntries.push_front(file);
    if (mEntries.size() > kMaxEntries) mEntries.pop_back();
    Save();
}

// "/.../Live/Kit.ens" with one folder. The others are left out where that saves more than it takes.
static std::string ShortenPath(std::string path, int32_t folders) {
    // With one folder, "/Data/Sets/Live/Kit.ens" moves last from the slash before Kit back to the
    // one before Live, and "Data/Sets" becomes the dots.
    const size_t first = path.find('/');
    size_t last = path.rfind('/');
    while (last != first && folders-- > 0) last = path.rfind('/', last - 1);
    // Only five letters or more give way to the three dots, so "/Data/Kit.ens" stays whole.
    if (first != std::string::npos && first + 5 < last) path.replace(first + 1, last - first - 1, "...");
    return path;
}

// A name of any length leaves the menu on the screen.
static std::string ShortenName(const std::string& text) {
    constexpr size_t kLongest = 80, kEnd = 20;
    if (text.size() <= kLongest) return text;
    // Both cuts move by whole letters, so none is split. Of 100 single-byte letters, the first 60
    // and the last 20 remain.
    size_t start = 0;
    while (start < kLongest - kEnd) start = platform::NextLetter(text, start);
    size_t end = text.size();
    while (end > text.size() - kEnd) end = platform::PreviousLetter(text, end);
    return text.substr(0, start) + "..." + text.substr(end);
}

// With as many folders as tell each file from the others.
std::vector<std::string> RecentFileList::GetShownNames() const {
    std::vector<std::string> paths, names;
    for (const FileName& file : mEntries) paths.push_back(file.GetShownPath());
    for (const std::string& path : paths) {
        // Ends because enough folders leave the paths whole, and whole paths differ. Equal paths
        // are not compared, as no number of folders could part them.
        int32_t folders = 0;
        const auto isAlike = [&](const std::string& other) {
            return other != path && ShortenPath(other, folders) == ShortenPath(path, folders);
        };
        while (std::ranges::any_of(paths, isAlike)) ++folders;
        names.push_back(ShortenName(ShortenPath(path, folders)));
    }
    return names;
}

void RecentFileList::RefreshMenu() {
    Load();
    const std::vector<std::string> names = GetShownNames();
    for (size_t i = 0; i < mEntries.size(); ++i) {
        const int32_t command = Command::kFirstRecentFile + static_cast<int32_t>(i);
        // Otherwise an & in a file name would mark a keyboard letter.
        const std::string text = platform::EscapeMenuText(names[i]);
        if (mMenu.FindItemPosition(command) < 0)
            mMenu.InsertItem(-1, text.c_str(), command);
        else
            mMenu.SetItemText(command, text.c_str());
    }
    for (size_t i = mEntries.size(); i < kMaxEntries; ++i) {
        const int32_t position = mMenu.FindItemPosition(Command::kFirstRecentFile + static_cast<int32_t>(i));
        // The commands in the menu run on without a gap, so the first one missing ends the search.
        if (position < 0) break;
        mMenu.DeleteItem(position);
    }
}
