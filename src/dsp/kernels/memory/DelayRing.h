#pragma once

#include "dsp/kernels/BoundVoices.h"
#include "dsp/kernels/Interpolation.h"
#include "media/samples/TDelayBuffer.h"
#include "tools/NoNumbers.h"

// The memory of one voice of a delay: a ring, and the place where it is written.
class DelayRing {
public:
    // Takes the module's memory as it is now; one that is too short counts as none. True when it is another one.
    bool Bind(EventVoice v, int32_t shortest = 1) {
        const TDelayBuffer* memory = v.Module()->mpDelay;
        const TAudioBuf* buffer = memory && v.Index() < memory->GetNumVoices() ? memory->GetVoice(v.Index()) : nullptr;
        const bool isThere = buffer && buffer->HasData() && buffer->length >= shortest;
        const float* before = mSamples;
        mSamples = isThere ? reinterpret_cast<float*>(buffer->SampleAddress(0, 0)) : nullptr;
        mLength = isThere ? buffer->length : 0;
        if (mPosition >= mLength) mPosition = 0;
        if (mSamples == before) return false;
        const int32_t frozenAt = isThere ? memory->GetFrozenPosition(v.Index()) : TDelayBuffer::kNotFrozen;
        if (frozenAt != TDelayBuffer::kNotFrozen) mPosition = frozenAt;
        return true;
    }

    bool IsFrozen() const { return mIsFrozen; }
    // The memory notes that, too: it stays when this ring goes.
    void SetFrozen(EventVoice v, bool on) {
        mIsFrozen = on;
        if (!IsEmpty()) v.Module()->mpDelay->SetFrozenPosition(v.Index(), on ? mPosition : TDelayBuffer::kNotFrozen);
    }
    // What was let go of while the module was off is no echo any more.
    void ForgetThawed(EventVoice v) {
        if (mIsFrozen || IsEmpty()) return;
        if (v.Module()->mpDelay->GetFrozenPosition(v.Index()) == TDelayBuffer::kNotFrozen) return;
        std::fill_n(mSamples, mLength, 0.0f);
        SetFrozen(v, false);
    }

    bool IsEmpty() const { return mLength == 0; }
    int32_t Length() const { return mLength; }
    int32_t Position() const { return mPosition; }
    float* Frames() const { return mSamples; }

    // Looks through what so many samples have written: read again, it would not leave a feedback.
    void Heal(int32_t frames) {
        if (IsEmpty()) return;
        const int32_t count = std::min(frames + 1, mLength), upToHere = std::min(count, mPosition + 1);
        ClearRunaways(mSamples + mPosition + 1 - upToHere, upToHere);
        ClearRunaways(mSamples + mLength - (count - upToHere), count - upToHere);
    }

    void Write(float x) { mSamples[mPosition] = x; }
    void Advance() { mPosition = mPosition + 1 < mLength ? mPosition + 1 : 0; }
    // So many samples before the position, at most the oldest.
    float At(int32_t back) const {
        const int32_t index = mPosition - std::min(back, mLength - 1);
        return mSamples[index < 0 ? index + mLength : index];
    }

    template <Interpolation quality>
    float Read(float samples) const {
        if constexpr (quality == Interpolation::kLinear) {
            const float back = Max(samples, 0.0f);
            const int32_t whole = TruncateToInt(back);
            if (whole >= 0 && whole + 1 < mLength) [[likely]] {  // no need to look for the oldest
                const int32_t place = mPosition - whole, newer = place < 0 ? place + mLength : place;
                const int32_t older = (newer > 0 ? newer : mLength) - 1;
                return mSamples[newer] + (mSamples[older] - mSamples[newer]) * (back - static_cast<float>(whole));
            }
        }
        const float back = samples > 0 ? std::min(samples, static_cast<float>(mLength)) : 0;
        const int32_t whole = TruncateToInt(back);
        const float part = whole < mLength ? back - static_cast<float>(whole) : 0;
        if constexpr (quality == Interpolation::kNone) return At(whole);
        if constexpr (quality == Interpolation::kLinear) return At(whole) + (At(whole + 1) - At(whole)) * part;
        // Nothing is newer than the newest sample: it and the one before it are taken twice.
        if (whole == 0) return InterpolateCubic(At(0), At(0), At(1), At(1), part);
        return InterpolateCubic(At(whole - 1), At(whole), At(whole + 1), At(whole + 2), part);
    }

    // Round the ring from the position, in either direction, and from there towards the newer samples.
    template <Interpolation quality>
    float ReadAhead(int32_t frames, float part) const {
        int64_t index = int64_t{mPosition} + frames;
        index += index < 0 ? mLength : index >= mLength ? -mLength : 0;
        if (index >= 0 && index + FramesAhead(quality) < mLength) [[likely]]
            return Interpolate<quality>(mSamples + index, part);
        float points[4];
        for (int k = 0; k < 4; ++k) points[k] = mSamples[((index + k) % mLength + mLength) % mLength];
        return Interpolate<quality>(points, part);
    }

private:
    float* mSamples = nullptr;
    int32_t mLength = 0;
    int32_t mPosition = 0;
    bool mIsFrozen = false;
};
