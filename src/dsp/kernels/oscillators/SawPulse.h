#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// Rises in a steep ramp, then holds its level until the period ends. Phases run from 0 to 2.
struct SawPulse {
    enum Input { kLevel, kSlope, kNumInputs };
    enum Word { kStep, kPhase, kOut, kHolds, kHeld, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        F phase = v[kPhase] + v[kStep];
        const auto wraps = HasPassed(phase, F(2.0f));
        phase = phase - KeepIf(wraps, F(2.0f));
        v[kPhase] = phase;

        const auto held = v[kHolds] != F(0.0f) && !wraps;
        const F ramp = (F(1.0f) + v.Input(kSlope)) * phase - F(2.0f);
        const auto arrives = !held && ramp > F(0.0f);
        v[kHeld] = Select(arrives, phase * F(0.5f), v[kHeld]);
        v[kHolds] = KeepIf(held || arrives, F(1.0f));
        v[kOut] = v.Input(kLevel) * (v[kHeld] + KeepIf(!(held || arrives), ramp));
    }
};
