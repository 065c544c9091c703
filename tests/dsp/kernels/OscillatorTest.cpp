#include <cmath>
#include <numeric>

#include "SoundBench.h"

static constexpr float kPitchOf441Hz = 69.0393f;  // a period of 100 samples

static double Energy(const std::vector<float>& wave) {
    return std::inner_product(wave.begin(), wave.end(), wave.begin(), 0.0);
}

// How far a wave is from repeating itself after 100 samples, against its energy.
static double Unrest(const std::vector<float>& wave) {
    double energy = 0, change = 0;
    for (size_t i = 500; i < wave.size() - 100; ++i) {
        energy += wave[i] * wave[i];
        change += std::pow(wave[i] - wave[i + 100], 2);
    }
    return change / energy;
}

struct OscillatorCase {
    int32_t type;
    float rate;
};

TEST(Oscillators, APeriodIsAsLongAsThePitchSays) {
    const OscillatorCase cases[] = {
        {170, 2}, {171, 2}, {172, 2}, {173, 2}, {174, 2},   {175, 4},   {176, 4},   {177, 4},   {178, 2},
        {179, 4}, {180, 4}, {181, 4}, {182, 2}, {183, 256}, {184, 256}, {185, 256}, {186, 256}, {187, 2},
        {188, 2}, {189, 2}, {190, 2}, {191, 2}, {192, 2},   {193, 2},   {194, 2},   {195, 2},   {196, 4},
        {197, 4}, {198, 5}, {199, 5}, {200, 6}, {201, 6},   {202, 8},   {203, 8},
    };
    for (const OscillatorCase& c : cases) {
        SoundBench bench(c.type, c.rate);
        SCOPED_TRACE(bench.Descriptor().mName);
        int k = 0;
        for (const InputPortEntry& input : bench.Descriptor().mInPorts) {
            const std::string_view label = input.mLabel;
            if (label != "F" && label != "Snc" && (label != "W" || SoundBench::IsEvent(input)))
                bench.Set(label, k++ % 2 ? 0.5f : 1.0f);
        }
        bench.Set("P", kPitchOf441Hz);
        std::vector<float> wave;
        for (int i = 0; i < 4410; ++i) wave.push_back(bench.Step());
        EXPECT_LT(Unrest(wave), 0.001);
        EXPECT_GT(Energy(wave), 40);
    }
}

TEST(Oscillators, ARisingSyncStartsTheWaveAgain) {
    const OscillatorCase cases[] = {{172, 2}, {177, 4}, {181, 4}, {185, 256}, {189, 2}, {195, 2}};
    for (const OscillatorCase& c : cases) {
        SoundBench bench(c.type, c.rate);
        SCOPED_TRACE(bench.Descriptor().mName);
        bench.Set("P", 80.3f);
        bench.Set("A", 1);
        std::vector<float> wave;
        for (int i = 0; i < 4410; ++i) {
            bench.Set("Snc", i % 100 < 50 ? 1.0f : -1.0f);
            wave.push_back(bench.Step());
        }
        EXPECT_LT(Unrest(wave), 0.001);
    }
}

// Whatever the modulation and however high the note, nothing is louder than the amplitude.
TEST(Oscillators, KeepTheirLevelUnderWildModulation) {
    const OscillatorCase cases[] = {{174, 2}, {176, 4}, {180, 4}, {182, 2}, {184, 256},
                                    {190, 2}, {191, 2}, {192, 2}, {203, 8}};
    for (const OscillatorCase& c : cases) {
        SoundBench bench(c.type, c.rate);
        SCOPED_TRACE(bench.Descriptor().mName);
        bool hasFrequency = false;
        for (int32_t i = 0; i < bench.Descriptor().mInPorts.Count(); ++i) {
            const std::string_view label = bench.Descriptor().mInPorts[i].mLabel;
            hasFrequency |= label == "F";
            bench.SetInput(i, label == "P"                                     ? 120
                              : label == "Up" || label == "Dn" || label == "A" ? 1
                              : i % 2                                          ? 0.8f
                                                                               : -0.8f);
        }
        float loudest = 0;
        for (int i = 0; i < 44100; ++i) {
            if (hasFrequency) bench.Set("F", 20000 * std::sin(static_cast<float>(i) * 0.043f));
            loudest = std::max(loudest, std::fabs(bench.Step()));
        }
        EXPECT_LE(loudest, 1.001f);
    }
}
