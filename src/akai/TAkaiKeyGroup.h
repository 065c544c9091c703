#pragma once

#include <array>
#include <map>
#include <memory>

#include "akai/AkaiRecords.h"
#include "model/Forward.h"

class TAkaiBank;
class TAkaiSample;
struct TSampleFilter;

// A range of keys with up to four velocity zones.
class TAkaiKeyGroup {
public:
    // What the keygroups of one import share.
    struct Import {
        TAudioFileMap& map;
        const std::string& folder;
        const TSampleFilter& filter;
        // A sample is read once, however many zones play it. Null: it can't be read, and the user knows.
        std::map<const TAkaiSample*, TAudioFileBuf*> buffers;
    };

    explicit TAkaiKeyGroup(const AkaiKeyGroupRecord& record) : mRecord(record) {}

    void LoadSamples(TAkaiBank& bank);
    bool ImportIntoMap(Import& import);  // false when the user gave up

private:
    std::unique_ptr<TAudioFileMapEntry> MakeEntry(TAkaiSample& sample, Import& import) const;
    void SetMapEntryFromKeyGroup(TAudioFileMapEntry& entry, const AkaiSampleHeader& header,
                                 const AkaiZoneRecord& zone) const;

    AkaiKeyGroupRecord mRecord;
    std::array<TAkaiSample*, AkaiKeyGroupRecord::kMaxZones> mSamples = {};  // null: the zone is switched off
};
