#include "dsp/kernels/memory/DelayRing.h"

// Multi-Tap Delay: eight times of one signal.

enum TapInput { kIn, kTime1 };
enum TapWord { kTap1, kPosition = 11, kLongest = 12, kWholeTime1 };

// The simplest quality takes its times, in whole samples, from the control rate.
template <DelayQuality quality, bool atControlRate>
static void RunTaps(ModuleRuntimeRecord* record) {
    for (int32_t voice = 0; voice < record->mNumVoices; ++voice) {
        DelayRing ring(record->mpModule, voice, record->Word<int32_t>(kPosition)[voice]);
        record->Word(kLongest)[voice] = static_cast<float>(std::max(ring.Length() - 1, 0));
        if (!ring.IsEmpty()) ring.Write(record->mppInputs[kIn][voice]);
        for (int tap = 0; tap < 8; ++tap) {
            const float samples = atControlRate ? static_cast<float>(record->Word<int32_t>(kWholeTime1 + tap)[voice])
                                                : record->mppInputs[kTime1 + tap][voice] * record->mRateConstant;
            record->Word(kTap1 + tap)[voice] = ring.IsEmpty() ? 0 : ring.Read<quality>(samples);
        }
        ring.Advance();
    }
}

static KernelSet ChooseTaps(const TSModul* module) {
    static constexpr ModuleKernel kKernels[] = {RunTaps<DelayQuality::kWholeSamples, true>,
                                                RunTaps<DelayQuality::kWholeSamples, false>,
                                                RunTaps<DelayQuality::kLinear, false>, nullptr};
    const ModuleKernel kernel = kKernels[module->mOptionBits & TSModul::kModeMask];
    return {kernel, kernel};
}

static const KernelRegistration kernels{{ModuleType::kMultiTapDelay, {}, nullptr, ChooseTaps}};
