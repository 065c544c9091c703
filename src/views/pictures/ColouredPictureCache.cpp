#include "views/pictures/ColouredPictureCache.h"

#include <algorithm>

#include "gp/BinaryStream.h"
#include "uia/AppModule.h"

using ZA::UIA::Picture;

std::list<ColouredPictureCache::Entry> ColouredPictureCache::sEntries;
std::multiset<const TInstr*> ColouredPictureCache::sInstruments;

void ColouredPictureCache::Entry::Colour(uint32_t first, uint32_t second) {
    colour1 = first;
    colour2 = second;
    auto* module = ZA::UIA::AppModule::GetMain();
    const auto stream = module ? module->OpenResourceStream(static_cast<int32_t>(id), "PICTURE", 1) : nullptr;
    if (!stream || !picture.ReadTga(*stream, true)) return;
    picture.Colorize(second | 0xFF000000, first | 0xFF000000);
}

bool ColouredPictureCache::Entry::IsUsedBy(const TInstr* instrument) const {
    return std::find(users.begin(), users.end(), instrument) != users.end();
}

ColouredPictureCache::Entry& ColouredPictureCache::FindOrMake(uint32_t id, const TInstr* instrument, uint32_t colour1,
                                                              uint32_t colour2) {
    for (Entry& entry : sEntries)
        if (entry.id == id && entry.colour1 == colour1 && entry.colour2 == colour2) return entry;
    for (Entry& entry : sEntries) {
        if (entry.id != id || !entry.IsUsedBy(instrument)) continue;
        if (entry.users.size() > 1) {
            std::erase(entry.users, instrument);
            break;
        }
        entry.Colour(colour1, colour2);
        return entry;
    }
    Entry& entry = sEntries.emplace_back();
    entry.id = id;
    entry.Colour(colour1, colour2);
    return entry;
}

Picture* ColouredPictureCache::GetColouredPicture(uint32_t id, const TInstr* instrument, uint32_t colour1,
                                                  uint32_t colour2) {
    Entry& entry = FindOrMake(id, instrument, colour1, colour2);
    if (!entry.IsUsedBy(instrument)) entry.users.push_back(instrument);
    return &entry.picture;
}

void ColouredPictureCache::AddInstrument(const TInstr* instrument) { sInstruments.insert(instrument); }

void ColouredPictureCache::ReleaseInstrument(const TInstr* instrument) {
    sInstruments.erase(sInstruments.find(instrument));
    if (sInstruments.contains(instrument)) return;
    for (Entry& entry : sEntries) std::erase(entry.users, instrument);
    sEntries.remove_if([](const Entry& entry) { return entry.users.empty(); });
}

void ColouredPictureCache::Clear() { sEntries.clear(); }
