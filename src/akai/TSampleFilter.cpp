/*
 * Decides whether a zone passes by its sample's name, its velocities and the keys of its group,
 * all of which must fit.
 */
#include "akai/TSampleFilter.h"

#include "akai/AkaiNames.h"

bool TSampleFilter::NamePasses(const std::string& name) const {
    const AkaiStereoHalf half = IsAkaiStereoHalf(name);
    switch (names) {
        case kAllNames: return true;
        case kLeftHalves: return half == kLeftHalf;
        case kRightHalves: return half == kRightHalf;
        case kNoHalves: return half == kNoHalf;
        case kAnyHalves: return half != kNoHalf;
    }
    return false;
}

bool TSampleFilter::ZonePasses(const AkaiKeyGroupRecord& group, size_t zone) const {
    if (zone >= group.zones.size()) return false;
    const AkaiZoneRecord& record = group.zones[zone];
    // Ranges touch when neither ends before the other begins: velocities 0 to 63 pass a minimum of
    // 63, 0 to 62 don't.
    return NamePasses(record.sampleName) && record.highVelocity >= minVelocity && record.lowVelocity <= maxVelocity &&
           group.highKey >= minKey && group.lowKey <= maxKey;
}
