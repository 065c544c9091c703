/*
 * Runs oscillator kernels sample by sample and judges their waves by three measures: whether they
 * repeat after 100 samples, whether they have enough energy, and how loud they get. Each test goes
 * through a table of module types and builds a SoundBench for each entry. Unrest and Energy work
 * on the collected samples, and SCOPED_TRACE names the module when a check fails.
 */
#include <cmath>
#include <numeric>

#include "SoundBench.h"

// 69 + 12 * log2(441 / 440) is 69.0393, and 44100 / 441 is 100.
static constexpr float kPitchOf441Hz = 69.0393f;  // a period of 100 samples

static double Energy(const std::vector<float>& wave) {
    return std::inner_product(wave.begin(), wave.end(), wave.begin(), 0.0);
}

// How far a wave is from repeating itself after 100 samples, against its energy.
static double Unrest(const std::vector<float>& wave) {
    // The first 500 samples are left out, so that an uneven start doesn't count. A silent wave
    // gives 0 / 0, which is NAN and fails the EXPECT_LT of the callers.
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
        {ModuleType::kSawtooth, 2},   {ModuleType::kSawFM, 2},       {ModuleType::kSawSync, 2},
        {ModuleType::kSawPulse, 2},   {ModuleType::kBiSaw, 2},       {ModuleType::kTriangle, 4},
        {ModuleType::kTriFM, 4},      {ModuleType::kTriSync, 4},     {ModuleType::kTriParSymm, 2},
        {ModuleType::kParabol, 4},    {ModuleType::kParFM, 4},       {ModuleType::kParSync, 4},
        {ModuleType::kParPwm, 2},     {ModuleType::kSine, 256},      {ModuleType::kSineFM, 256},
        {ModuleType::kSineSync, 256}, {ModuleType::kMultiSine, 256}, {ModuleType::kPulse, 2},
        {ModuleType::kPulseFM, 2},    {ModuleType::kPulseSync, 2},   {ModuleType::kPulse1Ramp, 2},
        {ModuleType::kPulse2Ramp, 2}, {ModuleType::kBiPulse, 2},     {ModuleType::kImpulse, 2},
        {ModuleType::kImpulseFM, 2},  {ModuleType::kImpulseSync, 2}, {ModuleType::kStepWave4, 4},
        {ModuleType::kRampWave4, 4},  {ModuleType::kStepWave5, 5},   {ModuleType::kRampWave5, 5},
        {ModuleType::kStepWave6, 6},  {ModuleType::kRampWave6, 6},   {ModuleType::kStepWave8, 8},
        {ModuleType::kRampWave8, 8},
    };
    for (const OscillatorCase& c : cases) {
        SoundBench bench(c.type, c.rate);
        SCOPED_TRACE(bench.Descriptor().mName);
        int k = 0;
        for (const InputPortEntry& input : bench.Descriptor().mInPorts) {
            const std::string_view label = input.mLabel;
            // F and Snc stay unset, and so does a W that is no event input. k counts just the
            // inputs that are set, which get 1 and 0.5 in turn.
            if (label != "F" && label != "Snc" && (label != "W" || SoundBench::IsEvent(input)))
                bench.Set(label, k++ % 2 ? 0.5f : 1.0f);
        }
        // This has to come after the loop, which gives P a 1 or 0.5 like the rest.
        bench.Set("P", kPitchOf441Hz);
        std::vector<float> wave;
        for (int i = 0; i < 4410; ++i) wave.push_back(bench.Step());
        EXPECT_LT(Unrest(wave), 0.001);
        EXPECT_GT(Energy(wave), 40);
    }
}

TEST(Oscillators, ARisingSyncStartsTheWaveAgain) {
    const OscillatorCase cases[] = {{ModuleType::kSawSync, 2},   {ModuleType::kTriSync, 4},
                                    {ModuleType::kParSync, 4},   {ModuleType::kSineSync, 256},
                                    {ModuleType::kPulseSync, 2}, {ModuleType::kImpulseSync, 2}};
    for (const OscillatorCase& c : cases) {
        SoundBench bench(c.type, c.rate);
        SCOPED_TRACE(bench.Descriptor().mName);
        // A period is about 52.2 samples at this pitch, and two of them are 104.4. The wave can
        // repeat after 100 samples only if it starts again at each rise of Snc, from -1 to 1 at
        // the multiples of 100.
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
    const OscillatorCase cases[] = {
        {ModuleType::kBiSaw, 2},      {ModuleType::kTriFM, 4},    {ModuleType::kParFM, 4},
        {ModuleType::kParPwm, 2},     {ModuleType::kSineFM, 256}, {ModuleType::kPulse1Ramp, 2},
        {ModuleType::kPulse2Ramp, 2}, {ModuleType::kBiPulse, 2},  {ModuleType::kRampWave8, 8}};
    for (const OscillatorCase& c : cases) {
        SoundBench bench(c.type, c.rate);
        SCOPED_TRACE(bench.Descriptor().mName);
        bool hasFrequency = false;
        for (int32_t i = 0; i < bench.Descriptor().mInPorts.Count(); ++i) {
            const std::string_view label = bench.Descriptor().mInPorts[i].mLabel;
            hasFrequency |= label == "F";
            // The modulating inputs get strong values of either sign, by the parity of their
            // index. A stays at 1, which is the level that the wave must keep to. Pitch 120 is
            // about 8372 Hz, little more than 5 samples a period.
            bench.SetInput(i, label == "P"                                     ? 120
                              : label == "Up" || label == "Dn" || label == "A" ? 1
                              : i % 2                                          ? 0.8f
                                                                               : -0.8f);
        }
        float loudest = 0;
        for (int i = 0; i < 44100; ++i) {
            // Swings between -20000 and 20000 about 300 times a second. It replaces the 0.8 or
            // -0.8 from above before the first step.
            if (hasFrequency) bench.Set("F", 20000 * std::sin(static_cast<float>(i) * 0.043f));
            loudest = std::max(loudest, std::fabs(bench.Step()));
        }
        EXPECT_LE(loudest, 1.001f);
    }
}
