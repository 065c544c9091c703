#pragma once

#include "dsp/kernels/grains/GrainChain.h"

// Pitch Former: one grain per period of the pitch, each from a place where the sample's waveform starts over. Their
// rate gives the pitch, their own speed the formants.
struct PitchFormerState : TimedGrainChain {
    void StartNextGrain(EventVoice v);
    static void Gate(EventVoice v, float gate);

private:
    void Halt();
};

template <Interpolation quality, bool stereo>
struct PitchFormer {
    static constexpr int kNumInputs = 0, kNumWords = SampleVoice::kNumWords;

    template <class Voice>
    static void Render(Voice v) {
        PitchFormerState& voice = StateOf<PitchFormerState>(v);
        if (voice.mCountdown == 0) voice.StartNextGrain(AsEventVoice(v));
        voice.CountDown();
        const Stereo out = voice.Join(voice.MixGrains<quality, stereo>());
        voice.AdvanceGrains();
        v[SampleVoice::kLeft] = out.mLeft;
        v[SampleVoice::kRight] = out.mRight;
    }
};
