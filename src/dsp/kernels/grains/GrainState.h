#pragma once

#include "dsp/kernels/grains/Stereo.h"
#include "dsp/kernels/samplers/SampleVoice.h"

// A short stretch of a sample, played at a speed of its own.
struct GrainState : SampleFrames {
    int32_t mGrainStart = 0;  // in the sample
    int32_t mPos = 0;         // from there
    float mFrac = 0;
    float mPosAcc = 0;  // both in one
    float mInc = 0;     // frames per output sample
    Stereo mGain;

    // It stands until it is given a speed.
    void Start(const TAudioFileMapEntry* entry, int32_t start, float part, Stereo gain) {
        Reset();
        Attach(entry);
        mGrainStart = std::clamp(start, 0, mLength - 1);
        mPosAcc = mFrac = part;
        mGain = gain;
    }
    void Reset() { *this = {}; }
    // Goes on in another sample: at the same place if that has it, else from its start.
    void Attach(const TAudioFileMapEntry* entry) {
        static_cast<SampleFrames&>(*this) = SampleFrames(entry);
        if (GetFrame() >= mLength) MoveTo(mGrainStart = 0, 0);
    }
    int32_t GetFrame() const { return mGrainStart + mPos; }

    template <Interpolation quality, bool stereo>
    Stereo Read() const {
        const float left = Interpolate<quality>(mChannels[0] + GetFrame(), mFrac);
        return mGain * Stereo{left, stereo ? Interpolate<quality>(mChannels[1] + GetFrame(), mFrac) : left};
    }

    // Forwards. At the sample's end it holds the last frame, or goes on from the first.
    template <bool wraps = false>
    void Advance() {
        mPosAcc += mInc;
        const int32_t whole = TruncateToInt(mPosAcc), rest = mLength - mGrainStart;
        if (whole >= 0 && whole < rest) [[likely]] {
            mPos = whole;
            mFrac = mPosAcc - static_cast<float>(whole);
        } else if (wraps && whole >= 0) {
            mGrainStart = 0;
            MoveTo((whole - rest) % mLength, mPosAcc - static_cast<float>(whole));
        } else {
            Hold(rest - 1);
        }
    }

protected:
    void MoveTo(int32_t pos, float part) {
        mPos = pos;
        mFrac = part;
        mPosAcc = static_cast<float>(pos) + part;
    }
    void Hold(int32_t pos) {
        MoveTo(pos, 0);
        mInc = 0;
    }
};
