/*
 * Draws one parabola above the width and another below it. SetWidth works out their gains and
 * offsets once per event, so that Render only has to multiply and add.
 */
#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// Two parabolic arcs that share the period: the movement of a pulse wave, but soft.
struct ParPwm {
    enum Input { kLevel, kNumInputs };
    enum Word { kStep, kPhase, kOut, kWidth, kHumpGain, kDipGain, kHumpOffset, kDipOffset, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        F phase = v[kPhase] + v[kStep];
        phase = phase - KeepIf(HasPassed(phase, F(1.0f)), F(2.0f));
        v[kPhase] = phase;
        const F width = v[kWidth], level = v.Input(kLevel);
        const F hump = (phase * (phase - F(1.0f) - width) + v[kHumpOffset]) * level * v[kHumpGain];
        const F dip = (phase * (F(1.0f) + phase - width) + v[kDipOffset]) * level * v[kDipGain];
        v[kOut] = Select(phase > width, hump, dip);
    }

    static void SetWidth(EventVoice v, float x) {
        // At 1 or -1 one of the gains would divide by zero.
        const float w = x > 0.999f ? 0.999f : Max(x, -0.999f);
        v[kWidth] = w;
        // Both arcs equal w at phases -1, w and 1, so they join without a jump, and their areas
        // cancel. At w = 0.5 the peaks are 0.875 and -0.625.
        v[kHumpGain] = 3 / (w - 1);
        v[kDipGain] = 3 / (1 + w);
        v[kHumpOffset] = w * (2 + w) / 3;
        v[kDipOffset] = w * (w - 2) / 3;
    }
};
