#include <cmath>

#include "SoundBench.h"

static constexpr float kPitchOf441Hz = 69.0393f;  // a period of 100 samples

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

// Every form of a sound plays the same, and one period takes as many samples as its pitch says.
TEST(Oscillators, AllFormsPlayTheSameWave) {
    const OscillatorCase cases[] = {
        {170, 2}, {171, 2}, {172, 2}, {173, 2}, {174, 2},   {175, 4},   {176, 4},   {177, 4},   {178, 2},
        {179, 4}, {180, 4}, {181, 4}, {182, 2}, {183, 256}, {184, 256}, {185, 256}, {186, 256}, {187, 2},
        {188, 2}, {189, 2}, {190, 2}, {191, 2}, {192, 2},   {193, 2},   {194, 2},   {195, 2},   {196, 4},
        {197, 4}, {198, 5}, {199, 5}, {200, 6}, {201, 6},   {202, 8},   {203, 8},
    };
    for (const OscillatorCase& c : cases) {
        const KernelSet& kernels = GetTypeKernels(c.type).kernels;
        SoundBench mono(c.type, c.rate), poly(c.type, c.rate, 6), simd(c.type, c.rate, 6);
        SCOPED_TRACE(mono.Descriptor().mName);
        for (SoundBench* bench : {&mono, &poly, &simd}) {
            int k = 0;
            for (const InputPortEntry& input : mono.Descriptor().mInPorts) {
                if (SoundBench::IsEvent(input) && std::string_view(input.mLabel) != "P")
                    bench->Set(input.mLabel, k++ % 2 ? 0.5f : -0.5f);
                else if (std::string_view(input.mLabel) == "W")
                    bench->Set("W", 0.25f);
                else if (std::string_view(input.mLabel) != "F" && std::string_view(input.mLabel) != "Snc")
                    bench->Set(input.mLabel, 0.5f + 0.5f * static_cast<float>(k++ % 2));
            }
            bench->Set("P", kPitchOf441Hz);
        }
        double energy = 0, polyError = 0, simdError = 0;
        std::vector<float> wave;
        for (int i = 0; i < 4410; ++i) {
            mono.Run(kernels.mono);
            poly.Run(kernels.poly);
            if (kernels.simdN) simd.Run(kernels.simdN);
            const float y = mono.Out();
            wave.push_back(y);
            ASSERT_TRUE(std::isfinite(y));
            energy += y * y;
            polyError += std::pow(y - poly.Out(0, 5), 2);
            if (kernels.simdN) simdError += std::pow(y - simd.Out(0, 5), 2);
        }
        EXPECT_GT(energy, 40);
        EXPECT_EQ(polyError, 0);
        EXPECT_LT(simdError, 1e-4 * energy);
        EXPECT_LT(Unrest(wave), 0.001);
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
