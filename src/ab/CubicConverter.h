#pragma once
#include <cstdint>

// Where a conversion between two rates stands between two samples of its input, exactly.
struct RatePhase {
    int32_t inputRate = 1;
    int32_t outputRate = 1;
    int32_t position = 0;  // in input samples / outputRate

    int32_t CountInputs(int32_t outputs) const {
        return static_cast<int32_t>((position + int64_t{outputs} * inputRate) / outputRate);
    }
    void Advance(int32_t outputs) {
        position = static_cast<int32_t>((position + int64_t{outputs} * inputRate) % outputRate);
    }
};

// Converts one channel between rates that stand in no small ratio, on a cubic through four samples.
class CubicConverter {
public:
    // Takes phase.CountInputs (count) samples. The next call goes on with the phase advanced by count.
    void Convert(const float* input, float* output, int32_t count, const RatePhase& phase);

private:
    float mHistory[4] = {};  // the oldest first
};
