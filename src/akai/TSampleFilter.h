#pragma once

#include "akai/AkaiRecords.h"

// Which zones an import takes: those that touch both ranges and have the wanted kind of name.
struct TSampleFilter {
    enum Names : int32_t { kAllNames, kLeftHalves, kRightHalves, kNoHalves, kAnyHalves };

    int32_t minVelocity = 0;
    int32_t maxVelocity = 127;
    int32_t minKey = 0;
    int32_t maxKey = 127;
    Names names = kAllNames;

    bool ZonePasses(const AkaiKeyGroupRecord& group, size_t zone) const;

private:
    bool NamePasses(const std::string& name) const;
};
