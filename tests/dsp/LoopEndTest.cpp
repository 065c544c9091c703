#include "dsp/LoopEnd.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

// It leads over where the ends don't meet, and only there, also under the hiss of a cymbal.
TEST(LoopEnd, FindsItsSeamInNoise) {
    constexpr int32_t kLength = 10000;
    for (const float periods : {30.0f, 30.25f}) {
        for (const float noise : {0.0f, 0.05f}) {
            std::mt19937 random;
            std::normal_distribution<float> hiss;
            float sound[kLength];
            for (int32_t i = 0; i < kLength; ++i)
                sound[i] =
                    0.5f * std::cos(6.2831853f * periods * static_cast<float>(i) / kLength) + noise * hiss(random);
            const LoopEnd end(kLength, [&](int32_t frame, int32_t) { return sound[frame]; });
            EXPECT_EQ(end.Has(kLength - 1), periods != 30) << periods << ' ' << noise;
            EXPECT_FALSE(end.Has(kLength - 129) || end.Has(kLength));
        }
    }
}

TEST(LoopEnd, LeadsToACymbalWithoutAJump) {
    const LoopEnd end(4000, [](int32_t frame, int32_t) { return frame >= 2000 ? 0.5f : frame % 2 ? 0.2f : -0.2f; });
    EXPECT_NEAR(end.At(3984, 0)[0], -0.2f, 0.05f);
}

TEST(LoopEnd, LeadsToTheCrestOfADeepTone) {
    const LoopEnd end(10262, [](int32_t frame, int32_t) { return 0.5f * std::cos(static_cast<float>(frame) / 480); });
    EXPECT_NEAR(end.At(10261, 0)[0], 0.5f, 0.01f);
}

}  // namespace
