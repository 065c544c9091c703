#include <bit>
#include <cmath>
#include <random>

#include "SoundBench.h"

// Their sound depends on what is wired to them.
static bool NeedsPorts(int32_t type) {
    return type == ModuleType::kSingleDelay || type == ModuleType::kDiffuserDelay || type == ModuleType::kVoiceShift;
}

constexpr int32_t kVoices = 6;

// What each input of a module gets: events their usual value (gates and triggers are opened), signals a lively wave or
// a value for each voice. A module alone gets what the last voice of several does.
static void Feed(SoundBench& bench, int sample) {
    const auto& inputs = bench.Descriptor().mInPorts;
    for (int i = inputs.Count() - 1; i >= 0; --i) {
        const InputPortEntry& input = inputs[i];
        const bool isSwitch = input.mCreateControl >= kTriggerButton && input.mCreateControl <= kToggleButton;
        const bool isWave = isSwitch || (input.mMin < 0 && input.mDefault == 0);
        if (SoundBench::IsEvent(input)) {
            if (sample == 0) bench.SetInput(i, isSwitch ? 0.8f : input.mDefault);
            continue;
        }
        if (sample > 0 && !isWave) continue;
        const int32_t voices = bench.Record().mNumVoices;
        for (int32_t voice = 0; voice < voices; ++voice) {
            const auto place = static_cast<float>(voices == 1 ? kVoices - 1 : voice);
            const float phase = (0.05f * static_cast<float>(sample) + place) / static_cast<float>(i + 1);
            const float value = input.mDefault + (input.mMax - input.mDefault) * place / 20;
            bench.SetVoice(voice, i, isWave ? std::sin(phase) : value);
        }
    }
}

// A module sounds the same alone, as one of several voices, and when four voices are computed at once.
TEST(Sounds, AllFormsAgree) {
    for (int32_t type = 0; type < kNumModuleTypes; ++type) {
        // Random numbers are drawn for all voices in turn. A hold envelope alone counts its first sample, and a shaper
        // bends by one of two breakpoints that have changed sides.
        const bool differs = (type >= ModuleType::kNoise && type <= ModuleType::kGeiger) ||
                             type == ModuleType::kGrainCloud || type == ModuleType::kEnvelopeH ||
                             type == ModuleType::kShaper2;
        const bool joinsVoices =
            type == ModuleType::kAudioVoiceCombiner || type == ModuleType::kToVoice || type == ModuleType::kFromVoice;
        if (!GetModuleDescriptor(type) || differs || joinsVoices || NeedsPorts(type)) continue;

        SoundBench mono(type, 2), poly(type, 2, kVoices), simd(type, 2, kVoices);
        const KernelSet kernels = GetKernelSet(&mono.Module());
        if (!kernels.mono || !kernels.poly) continue;
        SCOPED_TRACE(std::to_string(type) + " " + mono.Descriptor().mName);
        double energy = 1e-6, polyError = 0, simdError = 0;
        for (int i = 0; i < 3000; ++i) {
            for (SoundBench* bench : {&mono, &poly, &simd}) Feed(*bench, i);
            mono.Run(kernels.mono);
            poly.Run(kernels.poly);
            if (kernels.simdN) simd.Run(kernels.simdN);
            for (int k = 0; k < mono.Descriptor().mOutPorts.Count(); ++k) {
                const float y = mono.Out(k);
                ASSERT_TRUE(std::isfinite(y));
                energy += y * y;
                polyError += std::pow(y - poly.Out(k, kVoices - 1), 2);
                if (kernels.simdN) simdError += std::pow(y - simd.Out(k, kVoices - 1), 2);
            }
        }
        EXPECT_EQ(polyError, 0);
        EXPECT_LT(simdError, 0.001 * energy);
    }
}

static constexpr float kHostile[] = {NAN, INFINITY, -INFINITY, 3e9f, -3e9f, 1e-40f, 0};

// Voices that are computed eight at once sound as they do by fours: every word has the same bits, or is no number in
// both.
TEST(Sounds, EightVoicesAtOnceAreTwiceFour) {
    if (!HasEightLanes()) GTEST_SKIP() << "This processor computes four.";
    constexpr int32_t kVoices = 7;
    for (int32_t type = 0; type < kNumModuleTypes; ++type) {
        if (!GetModuleDescriptor(type) || NeedsPorts(type)) continue;
        SoundBench eight(type, 2, kVoices), fours(type, 2, kVoices);
        const KernelSet kernels = GetKernelSet(&eight.Module());
        if (!kernels.wide8) continue;
        SCOPED_TRACE(std::to_string(type) + " " + eight.Descriptor().mName);
        std::mt19937 random(type);
        for (int round = 0; round < 1000; ++round) {
            for (int32_t i = 0; i < eight.Descriptor().mInPorts.Count(); ++i) {
                const bool isEvent = SoundBench::IsEvent(eight.Descriptor().mInPorts[i]);
                for (int32_t voice = 0; voice < (isEvent ? round % 50 == 0 : kVoices); ++voice) {
                    const int size = static_cast<int>(random() % 8);
                    const bool isHostile = round >= 500 && random() % 4 == 0;
                    const float value = isHostile ? kHostile[random() % std::size(kHostile)]
                                                  : std::ldexp(static_cast<float>(random()) - 0x1p31f, size - 31);
                    for (SoundBench* bench : {&eight, &fours})
                        isEvent ? bench->SetInput(i, value) : bench->SetVoice(voice, i, value);
                }
            }
            eight.Run(kernels.wide8);
            fours.Run(kernels.simdN);
            for (int32_t word = 0; word < eight.Record().mNumStateWords; ++word)
                for (int32_t voice = 0; voice < kVoices; ++voice) {
                    const float a = eight.Record().Word(word)[voice], b = fours.Record().Word(word)[voice];
                    ASSERT_TRUE((a != a && b != b) || std::bit_cast<int32_t>(a) == std::bit_cast<int32_t>(b))
                        << "word " << word << ", voice " << voice << ", round " << round << ": " << a << " " << b;
                }
        }
    }
}

// Whatever arrives, nothing reads or writes outside the module's memory, and nothing hangs.
TEST(Sounds, SurviveHostileSignals) {
    for (int32_t type = 0; type < kNumModuleTypes; ++type) {
        if (!GetModuleDescriptor(type) || type == ModuleType::kAudioIn || type == ModuleType::kAudioOut) continue;
        for (int32_t voices : {1, 6}) {
            SoundBench bench(type, 2, voices);
            SCOPED_TRACE(std::to_string(type) + " " + bench.Descriptor().mName);
            const KernelSet kernels = NeedsPorts(type) ? KernelSet{} : GetKernelSet(&bench.Module());
            for (int round = 0; round < 40; ++round) {
                for (int32_t i = 0; i < bench.Descriptor().mInPorts.Count(); ++i) {
                    const InputPortEntry& input = bench.Descriptor().mInPorts[i];
                    if (SoundBench::IsEvent(input) && !GetEventHandler(input.mId)) continue;
                    bench.SetInput(i, kHostile[(round * (i + 3) + i) % std::size(kHostile)]);
                }
                for (ModuleKernel kernel : {kernels.mono, kernels.poly, kernels.simdN})
                    if (kernel && (kernel == kernels.mono) == (voices == 1)) bench.Run(kernel);
            }
        }
    }
}
