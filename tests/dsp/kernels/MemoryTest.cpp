/*
 * Checks two kernels that keep what they were given, a delay with several taps and an audio table,
 * by stepping them one sample at a time. Each test builds a SoundBench for one module type and
 * creates its type data before it sets inputs by label, steps and reads outputs. An input keeps
 * its value until it is set again, so later checks build on earlier ones.
 */
#include "SoundBench.h"
#include "media/tables/TArrayModParams.h"
#include "media/tables/TRealArray.h"
#include "model/graph/TypeData.h"

TEST(MultiTap, EachTapIsAsLateAsItsTime) {
    for (uint8_t quality : {1, 2}) {
        SoundBench bench(ModuleType::kMultiTapDelay, 0.001f * SoundBench::kSampleRate * SoundBench::kSampleRate);
        bench.Module().mOptionBits = quality;
        CreateTypeData(bench.Module());
        bench.RefreshVoices();
        // One sample in milliseconds. The pulse of step 3 is due at 3 + 9.5 = 12.5 in tap 2:
        // quality 1 puts it whole into step 12, quality 2 halves it between 12 and 13.
        const float samples = 1000 / SoundBench::kSampleRate;
        bench.Set("Dly1", 0);
        bench.Set("Dly2", 9.5f * samples);
        bench.Set("Dly3", -5);
        std::vector<float> tap1, tap2;
        for (int i = 0; i < 50; ++i) {
            bench.Set("In", i == 3 ? 1.0f : 0.0f);
            bench.Step();
            tap1.push_back(bench.Out("1"));
            tap2.push_back(bench.Out("2"));
            EXPECT_EQ(bench.Out("3"), bench.Out("1"));
        }
        EXPECT_EQ(tap1[3], 1);
        EXPECT_NEAR(tap2[12], quality == 1 ? 1 : 0.5f, 0.001f);
        EXPECT_NEAR(tap2[13], quality == 1 ? 0 : 0.5f, 0.001f);
    }
}

TEST(Tables, ReadBeforeTheyWrite) {
    SoundBench bench(ModuleType::kAudioTable, 1);
    CreateTypeData(bench.Module());
    auto* table = new TRealArray(bench.Module().mpEnsemble);
    bench.Module().mpArrayParams->SetTable(table->Share());
    ASSERT_TRUE(table->Resize(8, 1));
    for (int i = 0; i < 8; ++i) table->Cell(i, 0) = static_cast<float>(i);

    // Positions wrap round the 8 columns and lose their fraction: 9.5 becomes 1.5 and reads 1,
    // -0.5 becomes 7.5 and reads 7. 3e9 is more than an int32 holds, yet a multiple of 8; NAN
    // reads column 0.
    for (const auto& [position, value] :
         {std::pair{9.5f, 1.0f}, {-0.5f, 7.0f}, {-8.0f, 0.0f}, {3e9f, 0.0f}, {NAN, 0.0f}}) {
        bench.Set("RX", position);
        bench.Step();
        EXPECT_EQ(bench.Out("Out"), value) << position;
    }
    bench.Set("RX", 2);
    bench.Set("WX", 2);
    bench.Set("In", 5);
    bench.Set("W", 1);
    bench.Step();
    EXPECT_EQ(bench.Out("Out"), 2);
    bench.Step();
    EXPECT_EQ(bench.Out("Out"), 5);

    bench.Module().mpArrayParams->interpolType = TArrayModParams::kAlongX;
    bench.Set("W", 0);
    bench.Set("RX", 6.25f);
    bench.Step();
    EXPECT_EQ(bench.Out("Out"), 6.25f);
}
