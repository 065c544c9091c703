#pragma once
#include <array>
#include <cstdint>
#include <vector>

// Converts between sample rates in a small ratio from 1:4 to 4:1 with short fixed filters. Each channel carries its
// history from block to block.
class RationalResampler {
public:
    explicit RationalResampler(int32_t numChannels) : mStates(numChannels) { Configure(1, 1, false); }

    // Takes a samples and gives b, which are stored or added to what is there. A ratio that isn't served changes
    // nothing.
    void Configure(int32_t a, int32_t b, bool store);
    void Reset();

    // The count is a multiple of a.
    void Convert(const float* input, float* output, int32_t count, int32_t channel) {
        mRoutine(input, output, count, mStates[channel]);
    }

private:
    using State = std::array<float, 6>;
    using Routine = void (*)(const float* input, float* output, int32_t count, State& state);
    template <class Filter>
    static Routine Choose(bool store);

    Routine mRoutine = nullptr;
    std::vector<State> mStates;
};
