#pragma once

#include "dsp/kernels/oscillators/Phase.h"

template <class F>
F WrapLongSteps(F phase) {  // a step longer than a period ends at the period's edge
    return Select(phase > F(1.0f), Min(phase - F(2.0f), F(1.0f)),
                  Select(phase < F(-1.0f), Max(phase + F(2.0f), F(-1.0f)), phase));
}

// A pulse whose rising edge is a ramp.
struct Pulse1Ramp {
    enum Input { kFrequency, kLevel, kWidth, kSlope, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F phase = WrapLongSteps<F>(v[kPhase] + (v[kPitch] + v.Input(kFrequency)) * v.Rate());
        v[kPhase] = phase;
        const F ramp = (phase + v.Input(kWidth)) * v.Input(kSlope);
        v[kOut] = Limit<F>(ramp, F(-1.0f), F(1.0f)) * v.Input(kLevel);
    }
};

// A level that falls while the phase lies above the width and rises below it, each with a slope of its own.
struct Pulse2Ramp {
    enum Input { kFrequency, kLevel, kWidth, kUp, kDown, kNumInputs };
    enum Word { kPitch, kPhase, kUnused, kRamp, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F step = (v[kPitch] + v.Input(kFrequency)) * v.Rate();
        const F phase = WrapLongSteps<F>(v[kPhase] + step);
        v[kPhase] = phase;
        // Both ends hold it: while modulation turns the frequency round, the slopes run the other way.
        const F way = Select(phase > v.Input(kWidth), F(0.0f) - step * v.Input(kDown), step * v.Input(kUp));
        v[kRamp] = Limit<F>(v[kRamp] + way, F(-1.0f), F(1.0f));
        v[kOut] = v[kRamp] * v.Input(kLevel);
    }
};
