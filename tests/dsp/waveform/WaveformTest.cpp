/*
 * Reduces a ramp, whose samples equal their frame numbers, to the lowest and highest value of each
 * column, and counts the samples read for it.
 */
#include "dsp/waveform/Waveform.h"

#include <gtest/gtest.h>

namespace ZA::DSP {
namespace {

struct Ramp : Waveform {
    float GetSample(uint32_t frame, int32_t channel) override {
        ++looks;
        return channel ? 0.0f : static_cast<float>(frame);
    }
    int looks = 0;
};

TEST(Waveform, ShowsTheRangeOfEachColumn) {
    Ramp ramp;
    ramp.SetColumnCount(4);
    ramp.mFramesPerColumn = 10;
    EXPECT_EQ(ramp.ComputeChannel(0, 25, 5), 2);
    // Frames 5 to 24 fill two columns of ten; the unused ones are zeroed.
    EXPECT_EQ(ramp.GetColumns(), (std::vector<Waveform::Column>{{5, 14}, {15, 24}, {0, 0}, {0, 0}}));
    EXPECT_EQ(ramp.ComputeMix(25, 0), 3);
    // Channel 1 is silent, so the mix halves frames 10 to 19.
    EXPECT_EQ(ramp.GetColumns()[1], (Waveform::Column{5, 9.5f}));
    EXPECT_EQ(ramp.ComputeChannel(0, 25, 25), 0);
}

TEST(Waveform, LooksAtFewPlacesOfWideColumns) {
    const struct {
        float width;
        uint32_t step;
    } cases[] = {{16384, 128}, {8192, 32}, {3000, 5}, {1000, 1}};
    // The step grows with the square of the width: half of 16384 needs a quarter of 128. That
    // costs 128, 256, 600 and 1000 looks per column.
    Ramp ramp;
    ramp.SetColumnCount(1);
    ramp.mStepDivisor = 128;
    for (const auto& c : cases) {
        ramp.mFramesPerColumn = c.width;
        ramp.UpdateScanStep();
        EXPECT_EQ(ramp.GetScanStep(), c.step) << c.width;
        ramp.looks = 0;
        ramp.ComputeChannel(0, 4000000000u, 3999000000u);
        EXPECT_LE(ramp.looks, 1000);
    }
}

}  // namespace
}  // namespace ZA::DSP
