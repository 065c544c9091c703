/*
 * Separates real detuning from what the playback rate causes: 22050 Hz played at 44100 gives -12
 * semitones, and a header tuning of -12 then comes out as 0.
 */
#include "akai/AkaiPitch.h"

#include <cmath>

double AkaiPitchFromRate(uint32_t sampleRate, uint32_t nominalRate) {
    // An unknown rate counts as no shift, which also avoids a division by zero.
    if (sampleRate == 0 || nominalRate == 0) return 0;
    return 12 * std::log2(static_cast<double>(sampleRate) / nominalRate);
}

double ALGetTuning(const AkaiKeyGroupRecord& group, const AkaiSampleHeader& header, const AkaiZoneRecord& zone) {
    return zone.tuning + group.tuning + header.tuning - AkaiPitchFromRate(header.sampleRate, header.nominalRate);
}
