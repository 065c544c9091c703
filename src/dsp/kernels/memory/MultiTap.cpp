/*
 * Writes one signal into a ring for each voice and reads it back at eight times. Run stores the
 * sample, reads all taps from the same position and then moves on by one. Reinit binds the ring
 * and notes the longest time it can hold. Choose picks by the mode bits where the times come from
 * and how finely they are read.
 */
#include "dsp/kernels/memory/DelayRing.h"

namespace {

// Multi-Tap Delay: eight times of one signal.
struct MultiTapState {
    enum Input { kIn, kTime1 };
    enum Word { kTap1, kLongest = 12, kWholeTime1 };

    DelayRing mRing;

    void Heal(int32_t frames, bool) { mRing.Heal(frames); }
    void Reinit(EventVoice v) {
        mRing.Bind(v);
        // In a ring of 1000 samples the oldest is 999 back. Without memory the limit is 0.
        v[kLongest] = static_cast<float>(std::max(mRing.Length() - 1, 0));
    }

    // The simplest quality takes its times, in whole samples, from the control rate.
    template <Interpolation quality, bool atControlRate>
    static void Run(ModuleRuntimeRecord* record) {
        for (int32_t voice = 0; voice < record->mNumVoices; ++voice) {
            DelayRing& ring = record->Voice<MultiTapState>(voice).mRing;
            // Before the taps, so that a time of 0 gives the present sample.
            if (!ring.IsEmpty()) ring.Write(record->mppInputs[kIn][voice]);
            for (int tap = 0; tap < 8; ++tap) {
                const float samples = atControlRate
                                          ? static_cast<float>(record->Word<int32_t>(kWholeTime1 + tap)[voice])
                                          : record->mppInputs[kTime1 + tap][voice] * record->mRateConstant;
                record->Word(kTap1 + tap)[voice] = ring.IsEmpty() ? 0 : ring.Read<quality>(samples);
            }
            ring.Advance();
        }
    }

    static KernelSet Choose(const TSModul* module) {
        // Indexed directly by the mode bits, so the order counts. The fourth mode has no kernel.
        static constexpr ModuleKernel kKernels[] = {Run<Interpolation::kNone, true>, Run<Interpolation::kNone, false>,
                                                    Run<Interpolation::kLinear, false>, nullptr};
        const ModuleKernel kernel = kKernels[module->mOptionBits & TSModul::kModeMask];
        return {kernel, kernel};
    }
};

const KernelRegistration multiTapKernels{
    {ModuleType::kMultiTapDelay, {}, BoundVoices<MultiTapState>::Make, MultiTapState::Choose}};

}  // namespace
