#include "dsp/kernels/KernelSet.h"
#include "media/TDelayBuffer.h"
#include "model/graph/TSModul.h"

// Multi-Tap Delay: eight times of one signal. The memory is a ring of samples for each voice.

enum TapInput { kIn, kTime1 };
enum TapWord { kTap1, kPosition = 11, kLongest = 12, kWholeTime1 };
enum class TapQuality { kControlRate, kWholeSamples, kInterpolated };

// So many samples back, at most the longest time.
template <TapQuality quality>
static float ReadTap(const float* ring, int32_t length, int32_t position, float time) {
    const float back = std::clamp(time == time ? time : 0.0f, 0.0f, static_cast<float>(length - 1));
    const int32_t whole = std::min(TruncateToInt(back), length - 1);
    const auto at = [=](int32_t samples) {
        const int32_t index = position - samples;
        return ring[index < 0 ? index + length : index];
    };
    const float near = at(whole);
    if (quality != TapQuality::kInterpolated || whole == length - 1) return near;
    return near + (at(whole + 1) - near) * (back - static_cast<float>(whole));
}

template <TapQuality quality>
static void RunTaps(ModuleRuntimeRecord* record) {
    const TDelayBuffer* memory = record->mpModule->mpDelay;
    for (int32_t voice = 0; voice < record->mNumVoices; ++voice) {
        const TAudioBuf* buffer = memory && voice < memory->GetNumVoices() ? memory->GetVoice(voice) : nullptr;
        const int32_t length = buffer && buffer->HasData() ? buffer->length : 0;
        if (length == 0) {
            for (int tap = 0; tap < 8; ++tap) record->Word(kTap1 + tap)[voice] = 0;
            continue;
        }
        auto* ring = reinterpret_cast<float*>(buffer->SampleAddress(0, 0));
        int32_t& position = record->Word<int32_t>(kPosition)[voice];
        if (position >= length) position = 0;  // the memory was made shorter
        ring[position] = record->mppInputs[kIn][voice];
        record->Word(kLongest)[voice] = static_cast<float>(length - 1);
        for (int tap = 0; tap < 8; ++tap) {
            const float time = quality == TapQuality::kControlRate
                                   ? static_cast<float>(record->Word<int32_t>(kWholeTime1 + tap)[voice])
                                   : record->mppInputs[kTime1 + tap][voice] * record->mRateConstant;
            record->Word(kTap1 + tap)[voice] = ReadTap<quality>(ring, length, position, time);
        }
        position = position + 1 < length ? position + 1 : 0;
    }
}

static KernelSet ChooseTaps(const TSModul* module) {
    static constexpr ModuleKernel kKernels[] = {RunTaps<TapQuality::kControlRate>, RunTaps<TapQuality::kWholeSamples>,
                                                RunTaps<TapQuality::kInterpolated>, nullptr};
    const ModuleKernel kernel = kKernels[module->mOptionBits & TSModul::kModeMask];
    return {kernel, kernel};
}

static const KernelRegistration kernels{{341, {}, nullptr, ChooseTaps}};
