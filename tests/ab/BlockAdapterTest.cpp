/*
 * Drives a BlockAdapter with made-up blocks and checks what comes out and what its client was
 * given. Adapter is the device side: it passes one channel through ProcessAudioBlock and hands out
 * MIDI from `messages`. Client is the engine side: it copies its input or plays a constant, and
 * records the sizes of its blocks. Rate conversion is judged by how well a sine survives, the rest
 * by single samples.
 */
#include "ab/BlockAdapter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numbers>

#include "ab/ImpBase.h"

namespace ZA::AB {
namespace {

// Plays what it hears unless told otherwise.
class Client : public ImpBase {
public:
    // An output with an input of the same number copies it, the others play `value`. `during` runs
    // last, when `sizes` already holds this block, so sizes.size() is the block's number counted
    // from 1.
    void Process(float** inputs, float** outputs, int32_t numInputs, int32_t numOutputs, int32_t frames) override {
        total += frames;
        sizes.push_back(frames);
        for (int32_t i = 0; i < numOutputs; ++i) {
            for (int32_t n = 0; n < frames; ++n) outputs[i][n] = i < numInputs ? inputs[i][n] : value;
        }
        if (during) during();
    }
    bool AcceptsSampleRate(float rate) override { return !onlyRate || rate == static_cast<float>(onlyRate); }
    void GetInputChannelName(int32_t, TStr&) override {}
    void GetOutputChannelName(int32_t, TStr&) override {}
    int32_t GetNumInputs() override { return 2; }
    int32_t GetNumOutputs() override { return 2; }
    void SetSampleRate(float newRate) override { rate = newRate; }
    bool StopOnOverload() override { return stops; }

    int32_t onlyRate = 0;
    float rate = 0;
    float value = 0.5f;
    bool stops = false;
    int64_t total = 0;
    std::vector<int32_t> sizes;
    std::function<void()> during;
};

class Adapter : public BlockAdapter {
public:
    explicit Adapter(Client& client) : BlockAdapter(&client) { SetConversionEnabled(true); }

    std::vector<float> Play(const std::vector<float>& input) {
        // Filled with 9, so that samples which the adapter leaves unwritten don't pass for
        // silence.
        std::vector<float> output(input.size(), 9);
        float* inputs[] = {const_cast<float*>(input.data())};
        float* outputs[] = {output.data()};
        ProcessAudioBlock(inputs, outputs, 1, 1, static_cast<int32_t>(input.size()));
        return output;
    }
    float PlayConstant(int32_t frames = 64) {
        std::vector<float> output(frames, 9);
        float* outputs[] = {output.data()};
        ProcessAudioBlock(nullptr, outputs, 0, 1, frames);
        return output.back();
    }

    bool GetNextDeviceMidiEvent(int32_t offset, BridgeMidiEvent& event, int32_t, int32_t& next) override {
        // `next` is the offset of the first waiting message, or -1. If it is the offset asked for,
        // the message is handed out and `next` stays there, so the caller must ask again at the
        // same place.
        next = messages.empty() ? -1 : EngineFramesFor(messages.front());
        if (next != offset) return false;
        messages.erase(messages.begin());
        event = {};
        event.kind = BridgeMidiEvent::kShort;
        event.offset = offset;
        return true;
    }
    void RewindDeviceMidi() override {}
    void UpdateTimeInfo(TransportTimeInfo&) override {}

    std::vector<int32_t> messages;  // offsets in the next block
};

constexpr double kStep = 2 * std::numbers::pi * 100 / 48000;

// How far the output is from a sine, which obeys y[n] = 2 cos(step) y[n-1] - y[n-2].
double MeasureError(Adapter& adapter, const std::vector<size_t>& sizes) {
    adapter.SetSampleRate(48000);
    std::vector<float> heard;
    double phase = 0;
    for (int i = 0; i < 60; ++i) {
        std::vector<float> block(sizes[i % sizes.size()]);
        // The phase runs on from block to block, so a jump in the output is the adapter's doing.
        for (float& sample : block) sample = static_cast<float>(std::sin(phase += kStep));
        const std::vector<float> output = adapter.Play(block);
        heard.insert(heard.end(), output.begin(), output.end());
    }
    double worst = 0;
    // The first 2000 samples are left out, as the output has yet to settle from silence to the
    // sine.
    for (size_t n = 2000; n < heard.size(); ++n) {
        worst = std::max(worst, std::abs(heard[n] - 2 * std::cos(kStep) * heard[n - 1] + heard[n - 2]));
    }
    // Silence fulfils the recurrence perfectly, so the peak must be near 1 as well.
    EXPECT_NEAR(*std::max_element(heard.begin() + 2000, heard.end()), 1, 0.01);
    return worst;
}

// What the filters do to a sine is small, and the same whatever the blocks' sizes: a click would show.
void ExpectSine(Adapter& adapter, const std::string& what) {
    const double steady = MeasureError(adapter, {480});
    EXPECT_LT(steady, 0.01) << what;
    EXPECT_LT(MeasureError(adapter, {512, 511, 1, 64, 3, 1000, 480, 7, 0, 256}), steady * 1.1 + 1e-5) << what;
}

TEST(BlockAdapter, PlaysASineWithoutClicksAtEveryRate) {
    const int ratios[][2] = {{1, 1}, {1, 2}, {2, 3}, {3, 4}, {1, 3}, {1, 4}, {2, 1}, {3, 2}, {4, 3}, {3, 1}, {4, 1}};
    for (const auto& [multiplier, divisor] : ratios) {
        Client client;
        Adapter adapter(client);
        adapter.SetSampleRate(48000);
        // The divisor goes first: 3/4 is passed as 4, 3 and gives the client 36000.
        adapter.SetRateFactor(true, divisor, multiplier);
        const std::string what = std::to_string(multiplier) + '/' + std::to_string(divisor);
        EXPECT_EQ(client.rate, 48000.0f * static_cast<float>(multiplier) / static_cast<float>(divisor)) << what;
        ExpectSine(adapter, what);
    }
    Client client;
    // From 48000 to 44100 is 147/160, a ratio that is not among those above.
    client.onlyRate = 44100;
    Adapter adapter(client);
    adapter.SetSampleRate(48000);
    EXPECT_EQ(adapter.GetEngineRate(), 44100);
    ExpectSine(adapter, "44100");
}

TEST(BlockAdapter, KeepsItsPaceForAnHour) {
    Client factored, other;
    other.onlyRate = 44100;
    Adapter byFactor(factored), freely(other);
    byFactor.SetSampleRate(48000);
    byFactor.SetRateFactor(true, 3, 2);
    freely.SetSampleRate(48000);
    int64_t frames = 0;
    // The comma adds the length just played before `i` moves on. Lengths vary from 1000 to 1096,
    // so remainders differ from block to block.
    for (int i = 0; frames < int64_t{3600} * 48000; frames += 1000 + i % 97, ++i) {
        byFactor.ProcessAudioBlock(nullptr, nullptr, 0, 0, 1000 + i % 97);
        freely.ProcessAudioBlock(nullptr, nullptr, 0, 0, 1000 + i % 97);
    }
    // Over some 172.8 million device frames the count may be off by a few frames in total, so
    // rounding must not add up.
    EXPECT_NEAR(static_cast<double>(factored.total), static_cast<double>(frames) * 2 / 3, 6);
    EXPECT_NEAR(static_cast<double>(other.total), static_cast<double>(frames) * 44100 / 48000, 2);
}

TEST(BlockAdapter, RefusesRatesThatNobodyCanPlay) {
    Client client;
    client.onlyRate = 44100;
    Adapter adapter(client);
    EXPECT_TRUE(adapter.IsSampleRateUsable(22050));
    EXPECT_TRUE(adapter.IsSampleRateUsable(48000));
    EXPECT_FALSE(adapter.IsSampleRateUsable(96000));
    adapter.SetSampleRate(96000);
    EXPECT_FALSE(adapter.IsAudioRunning());
    // Zero, not the 9 that PlayConstant fills in: a stopped adapter still writes silence.
    EXPECT_EQ(adapter.PlayConstant(), 0);
    adapter.SetSampleRate(88200);
    EXPECT_EQ(adapter.GetEngineRate(), 44100);
    EXPECT_TRUE(adapter.IsAudioRunning());
    EXPECT_EQ(adapter.PlayConstant(200000), 0) << "longer than any buffer";
    adapter.SetConversionEnabled(false);
    EXPECT_FALSE(adapter.IsAudioRunning());
}

TEST(BlockAdapter, CutsBlocksOfOneSize) {
    Client client;
    Adapter adapter(client);
    adapter.SetFixedBlockSize(true, 64, false);
    std::vector<std::pair<int32_t, int64_t>> heard;  // block and offset
    client.during = [&] {
        BridgeMidiEvent event;
        for (int32_t at = 0, next; at >= 0; at = next) {
            while (adapter.GetMidiEvent(at, event, BridgeMidiEvent::kShort, &next))
                heard.emplace_back(client.sizes.size(), event.offset);
        }
    };
    // This block fits and leaves nothing behind. Of the first ramp, 64 samples make block 2 and 36
    // wait; the second ramp adds 28 to fill block 3 and 64 for block 4, and 8 stay behind. The
    // output lags by 64, so first[99] is ramp[35] and second[0] is ramp[36]. The message at 70
    // lands in block 3 at 70 - 64 = 6.
    adapter.Play(std::vector<float>(64, 0.25f));
    std::vector<float> ramp(100);
    for (size_t i = 0; i < ramp.size(); ++i) ramp[i] = static_cast<float>(i);
    adapter.messages = {10, 70};
    const std::vector<float> first = adapter.Play(ramp);
    const std::vector<float> second = adapter.Play(ramp);
    EXPECT_EQ(client.sizes, (std::vector<int32_t>{64, 64, 64, 64}));
    EXPECT_EQ(first[63], 0);
    EXPECT_EQ(first[64], 0);
    EXPECT_EQ(first[99], 35) << "one block late";
    EXPECT_EQ(second[0], 36);
    EXPECT_EQ(heard, (std::vector<std::pair<int32_t, int64_t>>{{2, 10}, {3, 6}}));
}

TEST(BlockAdapter, IsSilentWhileMutedOrChanged) {
    Client client;
    Adapter adapter(client);
    EXPECT_EQ(adapter.PlayConstant(), 0.5f);
    adapter.SetMute(true);
    // Mutes are counted, so two need two releases. The release too many further down must not be
    // saved up, or the single mute from `during` would have no effect.
    adapter.SetMute(true);
    adapter.SetMute(false);
    EXPECT_EQ(adapter.PlayConstant(), 0);
    adapter.SetMute(false);
    adapter.SetMute(false);
    EXPECT_EQ(adapter.PlayConstant(), 0.5f);
    // SetMute is called from inside Process here, so it must not wait for the running block to
    // end.
    client.during = [&] { adapter.SetMute(true); };  // as an overload does, on the audio thread
    adapter.PlayConstant();
    EXPECT_FALSE(adapter.IsAudioRunning());
    EXPECT_EQ(adapter.PlayConstant(), 0);
}

TEST(BlockAdapter, ClipsWhatIsTooLoudAndNoNumber) {
    Client client;
    Adapter adapter(client);
    adapter.SetClipOutputs(true);
    constexpr float kNone = std::numeric_limits<float>::quiet_NaN(), kMuch = std::numeric_limits<float>::infinity();
    EXPECT_EQ(adapter.Play({0.5f, 3, -kMuch, kNone}), (std::vector<float>{0.5f, 1, -1, 0}));
}

TEST(BlockAdapter, TakesABreathWhenOverloaded) {
    Client client;
    Adapter adapter(client);
    adapter.SetOverloadGuard(true, 0);  // everything is too much
    EXPECT_EQ(adapter.PlayConstant(), 0.5f);
    // Eleven blocks of 4009 are 44099 frames of silence; the block after them ends in sound again.
    for (int i = 0; i < 44099; i += 4009) EXPECT_EQ(adapter.PlayConstant(4009), 0) << i;
    EXPECT_EQ(adapter.PlayConstant(4009), 0.5f);
    // Once StopOnOverload returns true, an overload stops the audio, and taking the guard away
    // doesn't bring it back.
    client.stops = true;
    adapter.PlayConstant(44100);
    adapter.SetOverloadGuard(false, 0);
    EXPECT_FALSE(adapter.IsAudioRunning());
}

}  // namespace
}  // namespace ZA::AB
