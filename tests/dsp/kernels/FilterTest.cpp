/*
 * Measures filters from outside, by what they do to a sine or a single impulse. GainAt plays a
 * sine through a bench and compares the energy that comes out with what went in, which gives the
 * gain whatever the phase. The first test holds that against a table at three frequencies. The
 * other two strike the ladder once and wait: with distortion it must go on sounding within bounds,
 * without it it must fade.
 */
#include <cmath>

#include "SoundBench.h"

// The gain of a module for a sine of that frequency, after it has settled.
static double GainAt(SoundBench& bench, std::string_view output, float hertz) {
    double in = 0, out = 0;
    for (int i = 0; i < 8820; ++i) {
        const float x = std::sin(static_cast<float>(i) * 6.2831853f * hertz / SoundBench::kSampleRate);
        bench.Set("In", x);
        bench.Step();
        // The first 100 ms are for settling. The 4410 samples that count hold whole periods of all
        // three test frequencies, 3 of them at 30 Hz, so no cut period bends the result.
        if (i < 4410) continue;
        in += x * x;
        out += bench.Out(output) * bench.Out(output);
    }
    return std::sqrt(out / in);
}

// Gains far below, at and far above a cutoff of 1 kHz.
TEST(Filters, PassWhatTheirOutputsPromise) {
    const struct {
        int32_t type;
        float rate;
        const char* output;
        double below, at, above;  // -1: something between
    } cases[] = {
        {ModuleType::kOnePole, 6.283f, "LP", 1, 0.7, 0},     {ModuleType::kOnePole, 6.283f, "HP", 0, 0.7, 1},
        {ModuleType::kOnePoleFM, 6.283f, "LP", 1, 0.7, 0},   {ModuleType::kOnePoleAllpass, 1, "Out", 1, 1, 1},
        {ModuleType::kTwoPole, 2, "LP", 1, -1, 0},           {ModuleType::kTwoPole, 2, "HP", 0, -1, 1},
        {ModuleType::kTwoPole, 2, "BP", 0, -1, 0},           {ModuleType::kTwoPoleFM, 6.283f, "LP", 1, -1, 0},
        {ModuleType::kTwoPoleFM, 6.283f, "HP", 0, -1, 1},    {ModuleType::kNotch, 2, "N", 1, -1, 1},
        {ModuleType::kNotchFM, 6.283f, "N", 1, 0, 1},        {ModuleType::kFourPole, 2, "LP4", 1, -1, 0},
        {ModuleType::kFourPole, 2, "BP4", 0, -1, 0},         {ModuleType::kFourPoleFM, 6.283f, "LP4", 1, -1, 0},
        {ModuleType::kFourPoleHigh, 2, "HP4", 0, -1, 1},     {ModuleType::kFourPoleHighFM, 6.283f, "HP4", 0, -1, 1},
        {ModuleType::kOvix9, 6.283f, "Out", 1, -1, 0},       {ModuleType::kLadder, 6.283f, "LP4", 0.45, -1, 0},
        {ModuleType::kLadderFM, 6.283f, "LP4", 0.45, -1, 0}, {ModuleType::kPeakEq, 2, "Out", 1, 4, 1},
        {ModuleType::kPeakEqFM, 6.283f, "Out", 1, 4, 1},     {ModuleType::kHighShelf, 6.283f, "Out", 1, -1, 4},
        {ModuleType::kHighShelfFM, 6.283f, "Out", 1, -1, 4}, {ModuleType::kLowShelf, 6.283f, "Out", 4, -1, 1},
        {ModuleType::kLowShelfFM, 6.283f, "Out", 4, -1, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::to_string(c.type) + " " + c.output);
        const auto gain = [&](float hertz) {
            // Each frequency gets a new bench, so nothing of the last sine still rings in the
            // filter.
            SoundBench bench(c.type, c.rate);
            for (const InputPortEntry& input : bench.Descriptor().mInPorts) {
                if (std::string_view(input.mLabel) == "Res") bench.Set("Res", 0.3f);
                // In decibels: 20 * log10(4) is 12.0412, the gain of 4 in the table.
                if (std::string_view(input.mLabel) == "B") bench.Set("B", 12.0412f);  // four times
            }
            // 440 * 2^((83.2131 - 69) / 12) is 1000 Hz.
            bench.Set("P", 83.2131f);
            return GainAt(bench, c.output, hertz);
        };
        const double expected[] = {c.below, c.at, c.above};
        const float hertz[] = {30, 1000, 14000};
        for (int i = 0; i < 3; ++i)
            if (expected[i] >= 0) {
                // The tolerance grows with the gain: 0.2 where nothing should pass, 0.4 around 1
                // and 1 around 4.
                EXPECT_NEAR(gain(hertz[i]), expected[i], 0.2 + 0.2 * expected[i]) << hertz[i] << " Hz";
            }
    }
}

TEST(Filters, ALadderWithDistortionOscillatesByItselfAndStaysBounded) {
    for (uint8_t quality : {0, 1, 2}) {
        SoundBench bench(ModuleType::kLadder, 6.283f);
        // Bit 4 switches the distortion on, and the bits below it choose the quality.
        bench.Module().mOptionBits = quality | 4;
        bench.Set("P", 83);
        bench.Set("Res", 1.2f);
        float loudest = 0;
        for (int i = 0; i < 44100; ++i) {
            // A single impulse. Whatever sounds later comes from the filter's own feedback.
            bench.Set("In", i == 0);
            bench.Step();
            // Only the end of the second is looked at, when the impulse itself is long over and
            // the oscillation has found its level.
            if (i > 40000) loudest = std::max(loudest, std::fabs(bench.Out("LP4")));
        }
        EXPECT_GT(loudest, 0.1f);
        EXPECT_LE(loudest, quality == 2 ? 25 : 3.5f);
    }
}

TEST(Filters, ALadderWithoutDistortionFadesAtEveryPitch) {
    for (uint8_t quality : {0, 1}) {
        // Pitch 136 is about 21.1 kHz, just below half the sample rate of 44100.
        for (int pitch = 100; pitch <= 136; pitch += 2) {
            SoundBench bench(ModuleType::kLadder, 6.283f);
            bench.Module().mOptionBits = quality;
            bench.Set("P", static_cast<float>(pitch));
            bench.Set("Res", 1);
            for (int i = 0; i < 20000; ++i) {
                bench.Set("In", i == 0);
                bench.Step();
            }
            // The quality is printed as an int, since a uint8_t would come out as a character.
            EXPECT_LT(std::fabs(bench.Out("LP4")), 0.01f) << "pitch " << pitch << ", quality " << int(quality);
        }
    }
}
