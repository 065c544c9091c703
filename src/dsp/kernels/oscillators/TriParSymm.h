#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// A triangle that leans over until it is a sawtooth, and the same wave with round sides.
struct TriParSymm {
    enum Input { kLevel, kNumInputs };
    enum Word { kStep, kPhase, kTri, kPar, kPeak, kRise, kFall, kWidth, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        F phase = v[kPhase] + v[kStep];
        phase = phase - KeepIf(phase > F(1.0f), F(2.0f));
        v[kPhase] = phase;
        const F peak = v[kPeak];  // where the wave is 1, between -1 and 0; at the same distance above 0 it is -1
        const F side = Select(phase >= F(0.0f), F(1.0f), F(-1.0f));
        const auto outside = phase >= -peak || phase < peak;
        const F wave = Select(outside, (phase - side) * v[kFall], phase * v[kRise]);
        v[kTri] = v.Input(kLevel) * wave;
        v[kPar] = v[kTri] * (F(2.0f) + Select(phase >= F(0.0f), wave, -wave));
    }

    // Both edges stay at least one sample long.
    static void SetSymmetry(EventVoice v) {
        const float room = 1 - v[kStep];
        const float width = v[kWidth] > room ? room : Max(v[kWidth], -room);
        v[kPeak] = 0.5f * width - 0.5f;
        v[kRise] = 1 / v[kPeak];
        v[kFall] = 1 / (v[kPeak] + 1);
    }
    static void SetPitch(EventVoice v, float pitch) {
        v[kStep] = Min(PitchToHz(pitch) * v.Rate(), 1.0f);
        SetSymmetry(v);
    }
    static void SetWidth(EventVoice v, float width) {
        v[kWidth] = width;
        SetSymmetry(v);
    }
};
