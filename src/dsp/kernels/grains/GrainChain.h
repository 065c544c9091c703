#pragma once

#include "dsp/kernels/grains/GrainState.h"

// What Resynth, Pitch Former and Beat Loop share: one grain follows the other, and fades in while that fades out. The
// SampleVoice doesn't sound; it has the sample and the place for the next grain.
struct GrainChain : SampleVoice {
    enum Input {
        kAmplitude = SamplerInput::kAmplitude,
        kStart = SamplerInput::kStart,
        kSelect = SamplerInput::kSelect,
        kLoopStartInput = SamplerInput::kLoopStart,
        kLoopLength = SamplerInput::kLoopLength,
        kPitch,
        kSpeed,
        kGranularity,
        kOffset,
        kSmoothness,
        kPan,
        kFormantShift
    };

    // A grain finds its sample again by them when the map has changed.
    struct Selection {
        float mKey = 0, mVelocity = 0;
    };
    struct Grain : GrainState {
        Selection mSelection;
    };

    Grain mGrain, mFadingGrain;
    float mFadePhase = 0, mFadeStep = 0;  // the share of the newer grain
    Selection mSelection;

    void Reinit(EventVoice v);
    float GetPlayPosition(EventVoice) const { return static_cast<float>(mGrain.GetFrame()); }

    template <Interpolation quality, bool stereo>
    Stereo MixGrains() const {
        const Stereo out = mGrain.Read<quality, stereo>();
        return mFadePhase > 1 ? out : out * mFadePhase + mFadingGrain.Read<quality, stereo>() * (1 - mFadePhase);
    }
    template <bool wraps = false>
    void AdvanceGrains() {
        mGrain.Advance<wraps>();
        if (mFadePhase <= 1) mFadingGrain.Advance<wraps>();
    }

protected:
    const TAudioFileMapEntry* Select(EventVoice v);            // by "Sel" or "P", and by the last gate above 0
    void SelectAndSendLength(EventVoice v);                    // also takes the pitch
    void StartGrain(EventVoice v, int32_t start, float part);  // needs a sample
    void EmptyGrains();
    int32_t MarkerOf(int32_t frame) const;  // the frame itself while the sample has no analysis
    int32_t WithOffset(EventVoice v, int32_t frame) const;
    void StartFade(float samples, float smoothness);
};

// Resynth and Pitch Former: the grains follow each other by themselves while the voice moves through the sample.
struct TimedGrainChain : GrainChain {
    enum Word { kPos = 1 };

    int32_t mCountdown = 0;  // samples to the next grain; below 0: there is none
    float mPeriodCarry = 0;

    void Reinit(EventVoice v);
    // Once per sample, after a grain that is due was started.
    void CountDown() {
        mCountdown -= mCountdown >= 0;
        mFadePhase += mFadeStep;
    }

protected:
    void FreezeAtEmptyLoop(EventVoice v);
    bool TakeGate(EventVoice v, float gate);  // true when a note starts
    void SetPeriod(float samples);
    void SendPosition(EventVoice v, int32_t frame) const;
};
