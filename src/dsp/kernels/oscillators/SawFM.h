#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// A sawtooth whose frequency another signal moves. It is silent at half the sample rate and above.
struct SawFM {
    enum Input { kFrequency, kLevel, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kTilt, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F step = (v[kPitch] + v.Input(kFrequency)) * v.Rate();
        const auto sounds = Abs(step) < F(1.0f);
        if constexpr (Voice::kLanes == 1) {
            if (!sounds) {  // the phase waits
                v[kOut] = v[kTilt] = 0;
                return;
            }
        }
        const F phase = WrapPhase<F>(v[kPhase] + step);
        v[kPhase] = KeepIf(sounds, phase);
        v[kOut] = Tilt<F>(KeepIf(sounds, RoundEdge<F>(phase, Abs(step))), v[kTilt], v.Input(kLevel));
    }
};

// ... and that another signal starts again. The jump is faded in over the sample in which it happens.
struct SawSync {
    enum Input { kFrequency, kLevel, kSync, kStart, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kLastSync, kTilt, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F step = (v[kPitch] + v.Input(kFrequency)) * v.Rate();
        const auto sounds = Abs(step) < F(1.0f);
        if constexpr (Voice::kLanes == 1) {
            if (!sounds) {
                v[kOut] = v[kTilt] = 0;
                return;
            }
        }
        const auto [fires, behind, start] = FindFadedStart<F>(v.Input(kSync), v[kLastSync], step, v.Input(kStart));
        const F phase = WrapPhase<F>(v[kPhase] + step);
        const F ramp = RoundEdge<F>(phase, Abs(step));
        v[kPhase] = Select(fires, start, KeepIf(sounds, phase));
        const F faded = Select(fires, ramp + behind * (start - ramp), ramp);
        v[kOut] = Tilt<F>(KeepIf(sounds, faded), v[kTilt], v.Input(kLevel));
    }
};
