/*
 * Adds pitch and frequency input to a phase, wraps it by 4, lets a sync edge move it, and only
 * then stores it and draws the output from it. Both sounds take this path; they differ in the
 * shape and in how they treat steps that are too long.
 */
#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// A triangle that another signal starts again. Phases run from -2, the trough, over 0, the peak, to 2.
struct TriSync {
    enum Input { kFrequency, kLevel, kSync, kStart, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kSyncMemory, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F wanted = (v[kPitch] + v.Input(kFrequency)) * v.Rate();
        const F step = Limit<F>(wanted, F(-2.0f), F(2.0f));
        F phase = v[kPhase] + step;
        // The step is at most 2, so one wrap is enough: 1.5 + 1 = 2.5 becomes -1.5, half a unit
        // past the trough, and the output is -0.5.
        phase = phase - KeepIf(step > F(0.0f) && phase > F(2.0f), F(4.0f)) +
                KeepIf(!(step > F(0.0f)) && phase < F(-2.0f), F(4.0f));
        const SyncEdge<F> edge = FindSync<F>(v.Input(kSync), v[kSyncMemory]);
        const F behind = (Voice::kLanes == 1 ? step : wanted) * edge.fraction;
        // With nothing behind, a start of 0 gives phase -1, the zero crossing on the way up, and
        // -0.5 gives the trough.
        const F start = Limit<F>(F(2.0f) * v.Input(kStart) + behind, F(-1.0f), F(3.0f)) - F(1.0f);
        phase = Select(edge.fires, start, phase);
        v[kPhase] = phase;
        v[kOut] = v.Input(kLevel) * (F(1.0f) - Abs(phase));
    }
};

// A wave of two parabolas, a dip and a hump. Phases run from -2 to 2.
struct ParSync {
    enum Input { kFrequency, kLevel, kSync, kStart, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kSyncMemory, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F step = (v[kPitch] + v.Input(kFrequency)) * v.Rate();
        F phase = v[kPhase] + step;
        // The step has no limit here, so one wrap may not suffice: 7 becomes 3 and is held at 2,
        // where the output is 0.
        phase = Select(phase > F(2.0f), Min(phase - F(4.0f), F(2.0f)),
                       Select(phase < F(-2.0f), Max(phase + F(4.0f), F(-2.0f)), phase));
        const SyncEdge<F> edge = FindSync<F>(v.Input(kSync), v[kSyncMemory]);
        const F start = Limit<F>(F(2.0f) * v.Input(kStart) + step * edge.fraction, F(-2.0f), F(2.0f));
        phase = Select(edge.fires, start, phase);
        v[kPhase] = phase;
        v[kOut] = v.Input(kLevel) * phase * (F(2.0f) - Abs(phase));
    }
};
