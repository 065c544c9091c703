/*
 * Runs single modules on a SoundBench with four voices, feeds them values by voice or by input,
 * and compares what each voice puts out. The joining and shifting tests number their voices'
 * values 1 to 4, so a result shows which voice it came from. The last test follows a ramp over
 * time instead.
 */
#include "SoundBench.h"
#include "dsp/kernels/voices/VoiceShift.h"

static std::vector<float> Outputs(const SoundBench& bench, int voices) {
    std::vector<float> out;
    for (int i = 0; i < voices; ++i) out.push_back(bench.Out(0, i));
    return out;
}

TEST(VoicePaths, JoinAndShareVoices) {
    SoundBench combiner(ModuleType::kAudioVoiceCombiner, 1, 4), spreader(ModuleType::kVoiceSpreader, 1, 4),
        toVoice(ModuleType::kToVoice, 1, 4), fromVoice(ModuleType::kFromVoice, 1, 4);
    for (SoundBench* bench : {&combiner, &fromVoice})
        for (int i = 0; i < 4; ++i) bench->SetVoice(i, bench == &combiner ? 0 : 1, static_cast<float>(i + 1));
    EXPECT_EQ(combiner.Step(), 10);

    spreader.SetInput(0, 3);
    spreader.Step();
    EXPECT_EQ(Outputs(spreader, 4), (std::vector<float>{3, 3, 3, 3}));

    // Input 0 is the voice number, counted from 1, and input 1 the value. 2.7 is cut to 2, so the
    // second voice gets the 5; rounding would have picked the third.
    toVoice.SetInput(1, 5);
    toVoice.SetInput(0, 2.7f);
    toVoice.Step();
    EXPECT_EQ(Outputs(toVoice, 4), (std::vector<float>{0, 5, 0, 0}));

    // Voice 3 holds 3; the numbers 0 and 9 name no voice of the four and give 0.
    for (const auto& [number, value] : {std::pair{3.0f, 3.0f}, {0.0f, 0.0f}, {9.0f, 0.0f}}) {
        fromVoice.SetInput(0, number);
        EXPECT_EQ(fromVoice.Step(), value);
    }
}

TEST(VoicePaths, ShiftMovesVoices) {
    SoundBench bench(ModuleType::kVoiceShift, 1, 4);
    for (int i = 0; i < 4; ++i) bench.SetVoice(i, 0, static_cast<float>(i + 1));
    // Without wrap, voices pushed past an end are lost and zeros move in; with wrap, voice 4 comes
    // back as the first. -3e9 is below what a 32-bit integer can hold and must still clear all
    // voices.
    const struct {
        float shift, wrap;
        std::vector<float> out;
    } cases[] = {
        {1, 0, {0, 1, 2, 3}}, {1, 1, {4, 1, 2, 3}},     {-1, 1, {2, 3, 4, 1}},
        {6, 0, {0, 0, 0, 0}}, {-3e9f, 0, {0, 0, 0, 0}},
    };
    for (const auto& c : cases) {
        bench.Set("Wrp", c.wrap);
        bench.Set("Shft", c.shift);
        VoiceShift::ByTarget(&bench.Record());
        EXPECT_EQ(Outputs(bench, 4), c.out) << c.shift;
    }
}

TEST(VoicePaths, TheSmootherArrivesInTime) {
    SoundBench bench(ModuleType::kAudioSmoother, 0.001f * SoundBench::kSampleRate * SoundBench::kSampleRate);
    bench.Module().mpParamX->rangeMax = 100;
    bench.SetInput(0, 1);
    float y = 0;
    for (int i = 0; i < 2205; ++i) y = bench.Step();
    EXPECT_NEAR(y, 0.5f, 0.001f);
    // Half the way took 2205 steps, so a linear ramp needs 4410; five more leave room for rounding
    // before the exact comparison.
    for (int i = 0; i < 2210; ++i) y = bench.Step();
    EXPECT_EQ(y, 1);
}
