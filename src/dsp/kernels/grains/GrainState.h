#pragma once

#include "dsp/kernels/Stereo.h"
#include "dsp/kernels/samplers/SampleVoice.h"

// A short stretch of a sample, played at a speed of its own.
struct GrainState : SampleFrames {
    // It finds its sample again by them when the map has changed.
    struct Selection {
        float mKey = 0, mVelocity = 0;

        const TAudioFileMapEntry* Find(EventVoice v) const { return FindSample(v.Module(), mKey, mVelocity); }
    };

    double mInc = 0;    // frames per output sample
    double mPlace = 0;  // in the sample; the next two say the same
    int32_t mFrame = 0;
    float mPart = 0;
    Stereo mGain;
    Selection mSelection;

    // It stands until it is given a speed.
    void Start(const TAudioFileMapEntry* entry, int32_t start, float part, Stereo gain) {
        static_cast<SampleFrames&>(*this) = SampleFrames(entry);
        MoveTo(std::clamp(start, 0, mLength - 1) + double{part});
        mInc = 0;
        mGain = gain;
    }
    // Goes on in another sample: at the same place if that has it, else from its start. False when it has that already.
    // Without a sample it ends.
    bool Replace(const TAudioFileMapEntry* entry) {
        const SampleFrames frames(entry);
        if (IsSameSound(frames)) return false;
        static_cast<SampleFrames&>(*this) = frames;
        if (mFrame >= mLength) MoveTo(0);
        if (IsSameSound({})) mGain = {};
        return true;
    }

    // Behind the sample's end the loop goes on, if it has more than a frame, else the last frame.
    template <Interpolation quality, bool stereo>
    Stereo Read(const LoopPath& loop = {}) const {
        if (mFrame + FramesAhead(quality) < mLength) [[likely]]
            return ReadFrom<quality, stereo>(mChannels[0] + mFrame, mChannels[1] + mFrame);
        float frames[2][4];
        CopyEnd(frames, loop);
        return ReadFrom<quality, stereo>(frames[0], frames[1]);
    }

    // Forwards. At the sample's end it holds the last frame.
    void Advance() {
        MoveTo(mPlace + mInc);
        if (!IsInside()) [[unlikely]]
            Hold(mLength - 1);
    }

protected:
    // A place that no integer can tell has a negative frame.
    void MoveTo(double place) {
        mPlace = place;
        mFrame = _mm_cvttsd_si32(_mm_set_sd(place));
        mPart = static_cast<float>(place - mFrame);
    }
    bool IsInside() const { return mFrame >= 0 && mFrame < mLength; }
    void Hold(int32_t frame) {
        MoveTo(frame);
        mInc = 0;
    }

private:
    template <Interpolation quality, bool stereo>
    Stereo ReadFrom(const float* left, const float* right) const {
        const float x = Interpolate<quality>(left, mPart);
        return mGain * Stereo{x, stereo ? Interpolate<quality>(right, mPart) : x};
    }
    [[gnu::noinline]] void CopyEnd(float (&frames)[2][4], const LoopPath& loop) const {
        for (int32_t k = 0; k < 4; ++k) {
            const int32_t place = mFrame + k;
            const int32_t frame = place < mLength ? place : loop.GoesOn() ? loop.Fold(place) : mLength - 1;
            for (int c = 0; c < 2; ++c) frames[c][k] = mChannels[c][frame];
        }
    }
};
