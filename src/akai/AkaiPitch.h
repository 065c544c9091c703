#pragma once

#include "akai/AkaiRecords.h"

struct AkaiPitch {
    int32_t semitones = 0;
    int32_t cents = 0;  // may be more than a semitone
};

// The tuning that a sample's header carries only because the sampler plays it at another rate than its own.
AkaiPitch AkaiPitchFromRate(uint32_t sampleRate, uint32_t nominalRate);
// The tunings of zone, keygroup and sample together, without that one: a sample map plays a sample at its own rate.
AkaiPitch ALGetTuning(const AkaiKeyGroupRecord& group, const AkaiSampleHeader& header, const AkaiZoneRecord& zone);
