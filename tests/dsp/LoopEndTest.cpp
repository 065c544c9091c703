/*
 * Loops made-up recordings through LoopEnd and compares the result with the recording itself.
 * PlayLoop gives LoopEnd a callback that reads the recording, then sends each frame through
 * Soften. Where the end already runs into the beginning, the samples must come back bit for bit;
 * elsewhere the last frames must lead over to the first.
 */
#include "dsp/LoopEnd.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

namespace {

template <class Sound>
std::vector<float> Record(int32_t frames, const Sound& sound) {
    std::vector<float> samples(frames);
    for (int32_t i = 0; i < frames; ++i) samples[i] = sound(i);
    return samples;
}

std::vector<float> PlayLoop(const std::vector<float>& recording, float rate = 44100) {
    const auto length = static_cast<int32_t>(recording.size());
    // The callback checks no bounds, so frames from 0 to length - 1 are all that LoopEnd may ask
    // for.
    const LoopEnd end(length, rate, [&](int32_t frame, int32_t) { return recording[frame]; });
    return Record(length, [&](int32_t i) { return end.Soften(recording[i], i, 0); });
}

// It leads over where the ends don't meet, and only there, also under the hiss of a cymbal.
TEST(LoopEnd, FindsItsSeamInNoise) {
    constexpr int32_t kLength = 10000;
    // 30 periods end where they began, but after 30.25 the tone is at 0 while frame 0 is at 0.5.
    for (const float periods : {30.0f, 30.25f}) {
        for (const float noise : {0.0f, 0.05f, 0.1f}) {
            std::mt19937 random;
            std::normal_distribution<float> hiss;
            const std::vector<float> recording = Record(kLength, [&](int32_t i) {
                return 0.5f * std::cos(6.2831853f * periods * static_cast<float>(i) / kLength) + noise * hiss(random);
            });
            const std::vector<float> loop = PlayLoop(recording);
            EXPECT_EQ(loop != recording, periods != 30) << periods << ' ' << noise;
            EXPECT_TRUE(std::equal(loop.begin(), loop.end() - 128, recording.begin()));
        }
    }
}

TEST(LoopEnd, LeavesABassAloneOverWhichADrumBegins) {
    std::mt19937 random;
    std::normal_distribution<float> hiss;
    // The bass fits in 25 whole times, so the drum's sudden start at frame 0 must not count as a
    // gap.
    const std::vector<float> recording = Record(20000, [&](int32_t i) {
        const float seconds = static_cast<float>(i) / 44100;
        return 0.3f * std::cos(6.2831853f * 25 * static_cast<float>(i) / 20000) +
               std::exp(-12 * seconds) * std::sin(800 * seconds) * 0.7f +
               std::exp(-60 * seconds) * hiss(random) * 0.05f;
    });
    EXPECT_EQ(PlayLoop(recording), recording);
}

TEST(LoopEnd, LeadsToACymbalWithoutAJump) {
    const auto sound = [](int32_t i) { return i >= 2000 ? 0.5f : i % 2 ? 0.2f : -0.2f; };
    // Frame 3984 is 16 before the end and even, so the alternation of the beginning, continued
    // backwards, gives -0.2 there, where the recording has 0.5.
    EXPECT_NEAR(PlayLoop(Record(4000, sound))[3984], -0.2f, 0.05f);
}

// Which the last part of its period doesn't reach.
TEST(LoopEnd, LeadsToTheCrestOfADeepToneAtAnyRate) {
    for (const float rate : {22050.0f, 44100.0f, 96000.0f, 192000.0f}) {
        const float period = rate / 30;
        const auto sound = [&](int32_t i) {
            const float phase = 6.2831853f * static_cast<float>(i) / period;
            return 0.4f * std::cos(phase) + 0.2f * std::cos(2 * phase);
        };
        // After 3.75 periods the tone is at 0.4 * 0 - 0.2 = -0.2, but the loop must arrive at the
        // 0.6 of frame 0.
        EXPECT_NEAR(PlayLoop(Record(static_cast<int32_t>(3.75f * period), sound), rate).back(), 0.6f, 0.01f) << rate;
    }
}

}  // namespace
