/*
 * Plays through DirectSoundDevice into a simulated card and looks at the samples that arrive
 * there. PlayCounter numbers the frames on the left channel and copies the input to the right, so
 * a lost, doubled or swapped frame breaks the count. Play moves the card on step by step in real
 * time, because the device follows it with a timer.
 */
#include "ab/drivers/DirectSoundDevice.h"

#include <gtest/gtest.h>

#include <thread>

#include "ab/drivers/DeviceTesting.h"
#include "support/TestWaves.h"

namespace {

// Plays 1, 2, 3 ... and what comes in beside it.
int32_t PlayCounter(DeviceBlock* block, int32_t, void* counter, void*) {
    for (int32_t i = 0; i < block->frameCount; i++) {
        // The half guards against float error when the value is cut to 16 bits: 1.5 / 32767
        // becomes 1, not 0.
        block->output.buffers[0][i] = static_cast<float>((++*static_cast<int32_t*>(counter) + 0.5) / 32767);
        block->output.buffers[1][i] = block->input.channelCount ? block->input.buffers[0][i] * (32768.0f / 32767) : 0;
    }
    return 0;
}

class DirectSoundThreads : public testing::Test {
protected:
    DirectSoundThreads() {
        device.mBlockCallback = PlayCounter;
        device.mpUserA = &counter;
        device.Acquire(true);
    }
    void Play(int32_t steps) {
        for (int32_t i = 0; i < steps; i++) {
            card.Play(platform::WaveLoop::kStep);
            std::this_thread::sleep_for(std::chrono::milliseconds(12));  // the timer has to see each step
        }
    }

    // Declared before the device, so it is destroyed after it.
    TestWaves card;
    int32_t counter = 0;
    DirectSoundDevice device{0, "Card"};
};

TEST_F(DirectSoundThreads, BlocksFollowTheLatency) {
    struct Case {
        int32_t latency, frames;
    };
    // Lengths are rounded up to multiples of 128 and end at 8192: at 44100 frames a second 30 ms
    // are 1323 frames, which become 11 * 128 = 1408.
    for (const Case& test : {Case{30, 1408}, Case{10, 512}, Case{1, 128}, Case{185, 8192}, Case{500, 8192}}) {
        Set(device, "Latency", test.latency + 5);
        ASSERT_EQ(device.Prime(true), 0);
        EXPECT_EQ(Get(device, "BufferSize"), test.frames) << test.latency;
        device.Prime(false);
    }
    int32_t range[3], size = 12;
    ASSERT_EQ(device.GetProperty("Latency", range, size), 0);
    EXPECT_EQ(range[1], 7);
    EXPECT_EQ(range[2], 97);
}

TEST_F(DirectSoundThreads, SoundHasNoSeams) {
    InputDeviceEntry microphone{0, ""};
    ASSERT_EQ(device.SetProperty("AudioInDevice", &microphone, sizeof microphone), 0);
    Set(device, "Latency", 95);
    Set(device, "SetInLatency", 90);
    ASSERT_EQ(device.Prime(true), 0);
    Play(60);
    device.Prime(false);
    std::vector<int16_t> out, in;
    // Left and right are interleaved and begin at different times, so each drops its own leading
    // zeros. Zeros after the first sound are kept and would show as a seam.
    for (size_t i = 0; i < card.played.size(); i += 2) {
        if (card.played[i] || !out.empty()) out.push_back(card.played[i]);
        if (card.played[i + 1] || !in.empty()) in.push_back(card.played[i + 1]);
    }
    ASSERT_GT(out.size(), 6000u);
    for (size_t i = 0; i < out.size(); i++) ASSERT_EQ(out[i], static_cast<int16_t>(i + 1));
    ASSERT_GT(in.size(), 2000u);
    for (size_t i = 1; i < in.size(); i++) ASSERT_NEAR(in[i] - in[i - 1], 1, 1) << i;
}

}  // namespace
