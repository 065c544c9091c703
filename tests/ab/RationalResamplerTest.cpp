/*
 * Runs short signals through the resampler at several ratios and compares what comes out with
 * known values.
 */
#include "ab/RationalResampler.h"

#include <gtest/gtest.h>

namespace {

// The resampler is told the input's length only, so the caller has to work out how many outputs
// the ratio gives.
std::vector<float> Convert(RationalResampler& resampler, std::vector<float> input, size_t outputs) {
    std::vector<float> output(outputs);
    resampler.Convert(input.data(), output.data(), static_cast<int32_t>(input.size()), 0);
    return output;
}

TEST(RationalResampler, KeepsAConstant) {
    const int ratios[][2] = {{1, 1}, {2, 1}, {3, 1}, {4, 1}, {3, 2}, {4, 3}, {2, 3}, {3, 4}, {1, 2}, {1, 3}, {1, 4}};
    for (const auto& [a, b] : ratios) {
        RationalResampler resampler(1);
        resampler.Reset();
        resampler.Configure(a, b, true);
        // The first run fills the filter's history and is thrown away; 48 places are enough for
        // the largest ratio, 12 * 4 / 1.
        Convert(resampler, std::vector<float>(12, 1), 48);
        const std::vector<float> output =
            Convert(resampler, std::vector<float>(12, 1), static_cast<size_t>(12 * b / a));
        for (const float sample : output) EXPECT_NEAR(sample, 1, 0.001) << a << ':' << b;
    }
}

TEST(RationalResampler, FiltersAsItShould) {
    RationalResampler resampler(1);
    resampler.Configure(6, 3, true);
    EXPECT_EQ(Convert(resampler, {0, 1, 0, 1, 0, 1}, 3), (std::vector<float>{0.25f, 0.5f, 0.5f}));
    resampler.Reset();
    resampler.Configure(1, 2, true);
    // The ratio 1:2 stays in force, so 8 inputs still give 16 outputs.
    resampler.Configure(5, 1, true);  // isn't served
    EXPECT_EQ(Convert(resampler, {1, 0, 0, 0, 0, 0, 0, 0}, 16),
              (std::vector<float>{0, 0, 0, 0, -0.0625f, 0, 0.5625f, 1, 0.5625f, 0, -0.0625f, 0, 0, 0, 0, 0}));
    resampler.Configure(1, 1, false);
    // With false the result is added to what the output holds, here the input itself: 1 + 1 and 2
    // + 2.
    std::vector<float> mix{1, 2};
    resampler.Convert(mix.data(), mix.data(), 2, 0);
    EXPECT_EQ(mix, (std::vector<float>{2, 4}));
}

}  // namespace
