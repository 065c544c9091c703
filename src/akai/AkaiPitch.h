#pragma once

#include "akai/AkaiRecords.h"

// In semitones: the tuning that a sample's header carries only because the sampler plays it at another rate than its
// own.
double AkaiPitchFromRate(uint32_t sampleRate, uint32_t nominalRate);
// The tunings of zone, keygroup and sample together, without that one: a sample map plays a sample at its own rate.
double ALGetTuning(const AkaiKeyGroupRecord& group, const AkaiSampleHeader& header, const AkaiZoneRecord& zone);
