/*
 * Compares the lookup tables and the functions that read them with exact mathematics, and pins
 * down what happens at their edges. The exponential table has 60 steps per octave with 1 at
 * position 1200, so 1260 reads 2 and 2400 reads 2 to the power of 20.
 */
#include "dsp/tables/DspTables.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

TEST(DspTables, ExpReadsPowersOfTwoAndStopsAtBothEnds) {
    // The ends act as if the position were rounded to the nearest entry: 2399.5 already gives the
    // top value, -0.4 still extends entry 0 downwards, and -0.6 gives 0, as does NaN.
    const struct {
        float position, value;
    } cases[] = {
        {1200, 1.0f},
        {1260, 2.0f},
        {1800, 1024.0f},
        {2400, 1048576.0f},
        {2399.5f, 1048576.0f},
        {1e20f, 1048576.0f},
        {0, 0x1p-20f},
        {-0.4f, ExpTable[0].At(-0.4f)},
        {-0.6f, 0},
        {-1e20f, 0},
        {std::numeric_limits<float>::quiet_NaN(), 0},
    };
    for (const auto& c : cases) EXPECT_FLOAT_EQ(ReadExpTable(c.position), c.value) << c.position;
    for (float x = 3.3f; x < 2399; x += 7.77f)
        EXPECT_NEAR(ReadExpTable(x) / std::exp2((x - 1200.0) / 60), 1, 1e-4) << x;
}

TEST(DspTables, ConvertsPitchesAndLevels) {
    EXPECT_NEAR(PitchToHz(69), 439.996f, 0.01f);
    EXPECT_NEAR(PitchToHz(0), 8.1757f, 0.001f);
    EXPECT_EQ(PitchToRatio(12), 2);
    EXPECT_EQ(DecibelsToGain(0), 1);
    EXPECT_NEAR(DecibelsToGain(-6), 0.50119f, 1e-5f);
    EXPECT_NEAR(NaturalExp(-1), 0.36788f, 1e-4f);
}

TEST(DspTables, SineKeepsItsRoundingAtTheEndOfThePeriod) {
    EXPECT_EQ(SineTable[64].value, 1);
    EXPECT_EQ(SineTable[192].value, -1);
    // These are the sines of pi and 2 pi after rounding to float, not exact zeros.
    EXPECT_EQ(SineTable[128].value, -8.742278e-8f);
    EXPECT_EQ(SineTable[256].value, 1.7484555e-7f);
    EXPECT_EQ(SineTable[256].slope, SineTable[0].slope);
}

TEST(DspTables, FilterGridsMeetAtHalfTheSampleRate) {
    // Both grids are 11 by 11. The index serves as row in the first two checks and as column in
    // the others, which look at the first and last rows.
    for (int row = 0; row < 11; ++row) {
        EXPECT_EQ(FilterFrequencyTable[11 * row + 10], 1);
        EXPECT_EQ(FilterDampingTable[11 * row + 10], 1);
        EXPECT_NEAR(FilterDampingTable[row], 2 - FilterFrequencyTable[row], 1e-6);
        const double sine = row < 10 ? 2 * std::sin(row * M_PI / 20) : 1;
        EXPECT_NEAR(FilterFrequencyTable[110 + row], sine, 1e-5);
    }
}

TEST(DspTables, CubicPassesThroughItsSamples) {
    const float ring[] = {0.1f, -0.4f, 0.9f, 0.3f, -0.7f};
    // The index names the sample before the interval, so index 1 with fraction 0 reads ring[2].
    EXPECT_EQ(CubicInterpolate(ring, 1, 0), 0.9f);
    EXPECT_FLOAT_EQ(CubicInterpolate(ring, 1, 1), 0.3f);
    EXPECT_EQ(CubicInterpolateWrapped(ring, 4, 0, 5), 0.1f);
    // From index 4 the four samples are 4, 0, 1 and 2, taken around the end of the ring.
    EXPECT_EQ(CubicInterpolateWrapped(ring, 4, 0.3f, 5), InterpolateCubic(-0.7f, 0.1f, -0.4f, 0.9f, 0.3f));
}
