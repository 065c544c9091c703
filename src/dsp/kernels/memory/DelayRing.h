#pragma once

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "dsp/tables/DspTables.h"
#include "media/samples/TDelayBuffer.h"
#include "model/graph/TSModul.h"

enum class DelayQuality { kWholeSamples, kLinear, kCubic };

// The memory of one voice of a delay: a ring whose newest sample lies at a position that the voice keeps. Edits
// exchange the memory between two blocks, so it is asked for at every sample.
class DelayRing {
public:
    DelayRing(const TSModul* module, int32_t voice, int32_t& position) : mPosition(position) {
        const TDelayBuffer* memory = module->mpDelay;
        const TAudioBuf* buffer = memory && voice < memory->GetNumVoices() ? memory->GetVoice(voice) : nullptr;
        if (!buffer || !buffer->HasData()) return;
        mLength = buffer->length;
        mSamples = reinterpret_cast<float*>(buffer->SampleAddress(0, 0));
        if (mPosition < 0 || mPosition >= mLength) mPosition = 0;
    }

    bool IsEmpty() const { return mLength == 0; }
    int32_t Length() const { return mLength; }

    void Write(float x) { mSamples[mPosition] = x; }
    void Advance() { mPosition = mPosition + 1 < mLength ? mPosition + 1 : 0; }
    // So many samples before the newest one, at most the oldest.
    float At(int32_t back) const {
        const int32_t index = mPosition - std::min(back, mLength - 1);
        return mSamples[index < 0 ? index + mLength : index];
    }

    template <DelayQuality quality>
    float Read(float samples) const {
        const float back = samples > 0 ? std::min(samples, static_cast<float>(mLength)) : 0;
        const int32_t whole = TruncateToInt(back);
        const float part = whole < mLength ? back - static_cast<float>(whole) : 0;
        if constexpr (quality == DelayQuality::kWholeSamples) return At(whole);
        if constexpr (quality == DelayQuality::kLinear) return At(whole) + (At(whole + 1) - At(whole)) * part;
        // Nothing is newer than the newest sample: it and the one before it are taken twice.
        if (whole == 0) return InterpolateCubic(At(0), At(0), At(1), At(1), part);
        return InterpolateCubic(At(whole - 1), At(whole), At(whole + 1), At(whole + 2), part);
    }

private:
    int32_t& mPosition;
    float* mSamples = nullptr;
    int32_t mLength = 0;
};
