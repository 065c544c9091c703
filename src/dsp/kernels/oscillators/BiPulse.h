#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// A pulse down and a pulse up in each period; the width is the silence between them.
struct BiPulse {
    enum Input { kLevel, kWidth, kNumInputs };
    enum Word { kStep, kPhase, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        F phase = v[kPhase] + v[kStep];
        phase = phase - KeepIf(HasPassed(phase, F(1.0f)), F(2.0f));
        v[kPhase] = phase;
        const F level = v.Input(kLevel);
        const F pulse = Select(phase >= F(0.0f), level, -level);
        v[kOut] = KeepIf(Abs(phase) <= F(1.0f) - v.Input(kWidth), pulse);
    }
};
