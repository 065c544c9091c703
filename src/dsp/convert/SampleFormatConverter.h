#pragma once

#include <cstdint>

namespace ZA::DSP {

// Moves frames from one sample format and channel layout into another: chosen once, when the formats are known, and
// called for every run of frames. 8, 16 and 24-bit integers and floats, in machine order, mono, interleaved or one
// array per channel. Mono becomes stereo by copying, stereo becomes mono by the mean. Pairs that the program never
// moves have no routine: such a converter does nothing.
class SampleFormatConverter {
public:
    // Channel tables: interleaved samples lie in the first array. Positions and counts are in frames.
    using Routine = void (*)(const void* const* source, int32_t sourceFrame, void* const* destination,
                             int32_t destinationFrame, int32_t frames);

    SampleFormatConverter();

    // A width of 32 is float.
    void Select(int32_t sourceChannels, bool sourceInterleaved, int32_t sourceBits, int32_t destinationChannels,
                bool destinationInterleaved, int32_t destinationBits);
    // Knows 32-bit integers too, from mono to mono.
    void SelectWithFloatFlags(int32_t sourceChannels, bool sourceInterleaved, bool sourceIsFloat, int32_t sourceBits,
                              int32_t destinationChannels, bool destinationInterleaved, bool destinationIsFloat,
                              int32_t destinationBits);
    bool HasRoutine() const;

    void operator()(const void* const* source, int32_t sourceFrame, void* const* destination, int32_t destinationFrame,
                    int32_t frames) const {
        mRoutine(source, sourceFrame, destination, destinationFrame, frames);
    }

private:
    Routine mRoutine;
};

}  // namespace ZA::DSP
