#pragma once

#include "dsp/kernels/grains/GrainChain.h"

// Resynth: each grain plays at the pitch, while the place where they start moves at a speed of its own.
struct ResynthState : TimedGrainChain {
    void StartNextGrain(EventVoice v);
    static void Gate(EventVoice v, float gate);

private:
    bool ComesToLoop(float frames) const;  // from outside, with its next step
    void AlignGrain(float pace, int32_t& start, float& length, float& smoothness);
    void KeepBeforeNextSound(int32_t& start, float& length, float& smoothness);

    static constexpr int32_t kMarkers = -1;

    float mJump = 0;                     // frames from this grain's place to the next one's
    int32_t mPhaseReference = kMarkers;  // they, or the start of a short loop
};

template <Interpolation quality, bool stereo>
using Resynth = TimedGrains<ResynthState, quality, stereo>;
