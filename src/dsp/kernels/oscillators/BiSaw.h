#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// A ramp in the middle of the period with silence around it; the width squeezes it.
struct BiSaw {
    enum Input { kLevel, kWidth, kNumInputs };
    enum Word { kStep, kPhase, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        F phase = v[kPhase] + v[kStep];
        phase = phase - KeepIf(HasPassed(phase, F(1.0f)), F(2.0f));
        v[kPhase] = phase;
        const F ramp = phase * (v.Input(kWidth) + F(1.0f));
        const auto sounds = Voice::kLanes == 1 ? Abs(ramp) <= F(1.0f) : Abs(ramp) < F(1.0f);
        v[kOut] = KeepIf(sounds, ramp * v.Input(kLevel));
    }
};
