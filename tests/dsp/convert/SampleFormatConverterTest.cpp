/*
 * Checks SampleFormatConverter with single frames and short runs whose results can be worked out
 * by hand. A routine is first chosen with Select or SelectWithFloatFlags, then the converter is
 * called with arrays of channel pointers, a start frame for each side and a count of frames. In
 * the calls of Select here, 32 bits mean float; the variant with flags tells float from integer.
 */
#include "dsp/convert/SampleFormatConverter.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <vector>

namespace {

using ZA::DSP::SampleFormatConverter;

// One frame from a format to another, mono unless told.
template <class From, class To>
To Convert(std::vector<From> source, int fromBits, int toBits, int fromChannels = 1, bool interleaved = true) {
    SampleFormatConverter converter;
    converter.Select(fromChannels, interleaved, fromBits, 1, true, toBits);
    To result = {};
    // For planar stereo, the second pointer is the one sample of the right channel. The source
    // must not be empty, as back() needs an element.
    const void* in[] = {source.data(), &source.back()};
    void* out[] = {&result};
    converter(in, 0, out, 0, 1);
    return result;
}

using Bytes3 = std::array<uint8_t, 3>;

// Three-byte samples have their lowest byte first: {0xff, 0x34, 0x12} is 0x1234ff and loses its
// low byte on the way to 16 bits. Floats beyond full scale stop at 32767 on either side, and a NaN
// becomes 0.
TEST(SampleFormatConverter, ConvertsValues) {
    EXPECT_EQ((Convert<int16_t, float>({32767}, 16, 32)), 0.999969482421875f);
    EXPECT_EQ((Convert<Bytes3, float>({{0, 0, 0x80}}, 24, 32)), -1.0f);
    EXPECT_EQ((Convert<int8_t, float>({-128}, 8, 32)), -1.0f);
    EXPECT_EQ((Convert<int8_t, int16_t>({-3}, 8, 16)), -768);
    EXPECT_EQ((Convert<Bytes3, int16_t>({{0xff, 0x34, 0x12}}, 24, 16)), 0x1234);
    EXPECT_EQ((Convert<float, Bytes3>({1.0f}, 32, 24)), (Bytes3{0xff, 0xff, 0x7f}));
    for (const auto& [value, expected] :
         {std::pair{1.0f, 32767}, {-1.0f, -32767}, {7.0f, 32767}, {-7.0f, -32767}, {std::nanf(""), 0}}) {
        EXPECT_EQ((Convert<float, int16_t>({value}, 32, 16)), expected) << value;
    }
}

TEST(SampleFormatConverter, MixesStereoToMono) {
    EXPECT_EQ((Convert<int8_t, float>({64, -64}, 8, 32, 2)), 0.0f);
    EXPECT_EQ((Convert<int16_t, int16_t>({1, 1}, 16, 16, 2)), 1);
    // The mean of -1 and -2 is -1.5, which is cut towards zero.
    EXPECT_EQ((Convert<int16_t, int16_t>({-1, -2}, 16, 16, 2, false)), -1);
    EXPECT_EQ((Convert<Bytes3, int16_t>({{0, 1, 0}, {0, 1, 0}}, 24, 16, 2)), 0);
}

TEST(SampleFormatConverter, RearrangesChannels) {
    const int16_t interleaved[] = {9, 9, 1, -1, 2, -2};
    float left[3] = {}, right[3] = {};
    const void* in[] = {interleaved};
    void* out[] = {left, right};
    SampleFormatConverter converter;
    converter.Select(2, true, 16, 2, false, 32);
    // Starts at frame 1 on both sides, so the pair of nines is skipped and left[0] keeps its 0.
    converter(in, 1, out, 1, 2);
    EXPECT_EQ(left[0], 0);
    EXPECT_EQ(left[2], 2 / 32768.0f);
    EXPECT_EQ(right[1], -1 / 32768.0f);

    int16_t back[6] = {};
    const void* planar[] = {left, right};
    void* target[] = {back};
    converter.Select(2, false, 32, 2, true, 16);
    converter(planar, 0, target, 0, 3);
    EXPECT_EQ(back[4], 1);  // towards zero
    EXPECT_EQ(back[5], -1);
}

TEST(SampleFormatConverter, HasRoutinesForWhatTheProgramMoves) {
    SampleFormatConverter converter;
    EXPECT_FALSE(converter.HasRoutine());
    converter.Select(1, true, 24, 2, true, 24);
    EXPECT_FALSE(converter.HasRoutine());
    converter.Select(2, true, 32, 1, true, 24);
    EXPECT_FALSE(converter.HasRoutine());
    converter.SelectWithFloatFlags(1, false, true, 32, 1, false, false, 32);
    const float one = 1;
    int32_t integer = 0;
    const void* in[] = {&one};
    void* out[] = {&integer};
    converter(in, 0, out, 0, 1);
    // This is 2^31 - 256. Full scale has to stay below 2^31, which an int32_t can't hold.
    EXPECT_EQ(integer, 2147483392);
    converter.SelectWithFloatFlags(2, true, false, 32, 1, false, true, 32);
    EXPECT_FALSE(converter.HasRoutine());
}

}  // namespace
