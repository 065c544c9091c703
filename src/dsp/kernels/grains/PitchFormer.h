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
using PitchFormer = TimedGrains<PitchFormerState, quality, stereo>;
