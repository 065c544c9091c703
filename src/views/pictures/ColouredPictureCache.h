#pragma once

#include <list>
#include <set>
#include <vector>

#include "model/Forward.h"
#include "uia/Picture.h"

// Pictures of the resources in the colours of instruments, for the controls of panels. An instrument that is alone with
// a picture has it coloured anew in place when its colours change. GUI thread only.
class ColouredPictureCache {
public:
    // The cache keeps the picture, until the last instrument that uses it has gone.
    static ZA::UIA::Picture* GetColouredPicture(uint32_t id, const TInstr* instrument, uint32_t colour1,
                                                uint32_t colour2);
    // By its views: one that a panel set shows again has its new view before the old one is deleted.
    static void AddInstrument(const TInstr* instrument);
    static void ReleaseInstrument(const TInstr* instrument);
    static void Clear();

private:
    struct Entry {
        uint32_t id;
        uint32_t colour1 = 0, colour2 = 0;
        ZA::UIA::Picture picture;
        std::vector<const TInstr*> users;

        void Colour(uint32_t first, uint32_t second);
        bool IsUsedBy(const TInstr* instrument) const;
    };

    static Entry& FindOrMake(uint32_t id, const TInstr* instrument, uint32_t colour1, uint32_t colour2);

    static std::list<Entry> sEntries;
    static std::multiset<const TInstr*> sInstruments;
};
