/*
 * Reads a cubic through four kept samples between the middle two: t = 0 gives s[1], and t = 1
 * would give s[2].
 */
#include "ab/CubicConverter.h"

#include <algorithm>

void CubicConverter::Convert(const float* input, float* output, int32_t count, const RatePhase& phase) {
    float* s = mHistory;
    int32_t position = phase.position;
    for (int32_t i = 0; i < count; ++i) {
        const float t = static_cast<float>(position) / static_cast<float>(phase.outputRate);
        const float slope = 0.5f * (s[2] - s[0]);
        const float cube = 0.5f * (s[3] - s[0] + 3.0f * (s[1] - s[2]));
        output[i] = s[1] + ((s[0] - s[1] - cube + slope + cube * t) * t + slope) * t;
        // From 48000 to 44100 some outputs take two samples; from 44100 to 48000 some take none.
        for (position += phase.inputRate; position >= phase.outputRate; position -= phase.outputRate) {
            std::copy(s + 1, s + 4, s);
            s[3] = *input++;
        }
    }
}
