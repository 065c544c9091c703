#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// Triangles and parabolas: a ramp per half period, whose sign turns at every wrap, so that there is no step.

struct TriangleShape {
    static constexpr float kWrapLimit = 0;
    template <class F>
    static F Draw(F ramp) {
        return ramp;
    }
};
struct ParabolShape {
    static constexpr float kWrapLimit = 1;
    template <class F>
    static F Draw(F ramp) {
        return ramp * ramp - F(1.0f);
    }
};

template <class Shape>
struct HalfWave {
    enum Input { kLevel, kNumInputs };
    enum Word { kStep, kPhase, kOut, kSign, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        F phase = v[kPhase] + v[kStep];
        const auto wraps = HasPassed(phase, F(1.0f));
        phase = phase - KeepIf(wraps, F(2.0f));
        v[kSign] = Select(wraps, Select(v[kSign] > F(0.0f), F(-1.0f), F(1.0f)), v[kSign]);
        v[kPhase] = phase;
        v[kOut] = v[kSign] * v.Input(kLevel) * Shape::template Draw<F>(phase);
    }
};
using Triangle = HalfWave<TriangleShape>;
using Parabol = HalfWave<ParabolShape>;

// ... with a frequency that another signal moves, also below zero.
template <class Shape>
struct HalfWaveFM {
    enum Input { kFrequency, kLevel, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kSign, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F limit(Voice::kLanes == 1 ? Shape::kWrapLimit : 0);  // where steps longer than a period end
        const F phase = (v[kPitch] + v.Input(kFrequency)) * v.Rate() + v[kPhase];
        const auto above = phase > F(1.0f), below = phase < F(-1.0f);
        const F wrapped =
            Select(above, Min(phase - F(2.0f), limit), Select(below, Max(phase + F(2.0f), -limit), phase));
        v[kSign] = Select(above || below, Select(v[kSign] > F(0.0f), F(-1.0f), F(1.0f)), v[kSign]);
        v[kPhase] = wrapped;
        v[kOut] = v[kSign] * v.Input(kLevel) * Shape::template Draw<F>(wrapped);
    }
};
using TriFM = HalfWaveFM<TriangleShape>;
using ParFM = HalfWaveFM<ParabolShape>;

// The pitch of both: a little below the frequency at which every sample would be a wrap.
inline void PitchToHalfWaveStep(EventVoice v, float pitch) { v[0] = Min(PitchToHz(pitch) * v.Rate(), 1.99f); }
