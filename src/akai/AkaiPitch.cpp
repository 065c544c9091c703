#include "akai/AkaiPitch.h"

#include <cmath>

AkaiPitch AkaiPitchFromRate(uint32_t sampleRate, uint32_t nominalRate) {
    if (sampleRate == 0 || nominalRate == 0) return {};
    const double semitones = 12 * std::log2(static_cast<double>(sampleRate) / nominalRate);
    const int32_t whole = static_cast<int32_t>(semitones);
    return {whole, static_cast<int32_t>((semitones - whole) * 100)};
}

AkaiPitch ALGetTuning(const AkaiKeyGroupRecord& group, const AkaiSampleHeader& header, const AkaiZoneRecord& zone) {
    const AkaiPitch ofRate = AkaiPitchFromRate(header.sampleRate, header.nominalRate);
    AkaiPitch pitch = {-ofRate.semitones, -ofRate.cents};
    for (const AkaiTuning& tuning : {zone.tuning, group.tuning, header.tuning}) {
        const int32_t steps = tuning.semitones ? tuning.cents : static_cast<int8_t>(tuning.cents);
        pitch.cents += static_cast<int32_t>(steps / 2.54);
        pitch.semitones += tuning.semitones;
    }
    return pitch;
}
