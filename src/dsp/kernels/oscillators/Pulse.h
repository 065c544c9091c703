/*
 * Makes rectangles of variable width at a stored, a modulated or a synced pitch. Each Render
 * advances and wraps the phase, picks the high or low level by comparing it with the limited
 * width, rounds the edges with RoundPulse and passes the result through Tilt, which applies the
 * level. Phase and Tilt's memory carry over from one sample to the next.
 */
#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// Rounds off both edges of a pulse that is high while the phase lies above the width: the falling one at the end of
// the period, the rising one at the width.
template <class F>
F RoundPulse(F level, F phase, F width, F step) {
    const F distance = phase - width;
    // Measured round the period, so that an edge near its end still counts after the wrap. With
    // the width at 1 or -1 both edges coincide and their corrections cancel, which leaves silence.
    const F rising =
        Select(distance < F(-1.0f), distance + F(2.0f), Select(distance > F(1.0f), distance - F(2.0f), distance));
    if constexpr (sizeof(F) == sizeof(float)) {
        // With step 0.25 and phase 0.875 this takes off 0.25; at the next sample, phase -0.875,
        // the branch below adds 0.25. A step of 0 passes none of these tests, so nothing divides
        // by it. The step must come without its sign.
        if (phase > 0 && step > 1 - phase)
            level -= ((1 - phase) / step - 1) * ((1 - phase) / step - 1);
        else if (phase <= 0 && step > 1 + phase)
            level += ((1 + phase) / step - 1) * ((1 + phase) / step - 1);
        if (rising > 0 && step > rising)
            level -= (rising / step - 1) * (rising / step - 1);
        else if (rising <= 0 && step > -rising)
            level += (-rising / step - 1) * (-rising / step - 1);
        return level;
    } else {
        const F scale = Reciprocal(step);
        const F falling = (F(1.0f) - Abs(phase)) * scale - F(1.0f), risen = Abs(rising) * scale - F(1.0f);
        level = level - KeepIf(falling < F(0.0f), CopySign(falling * falling, phase));
        return level - KeepIf(risen < F(0.0f), CopySign(risen * risen, rising));
    }
}

// A rectangle with smooth edges and no direct current.
struct Pulse {
    enum Input { kLevel, kWidth, kNumInputs };
    enum Word { kStep, kPhase, kOut, kTilt, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F phase = WrapPhase<F>(v[kPhase] + v[kStep]);
        v[kPhase] = phase;
        const F w = Limit<F>(v.Input(kWidth), F(-1.0f), F(1.0f));
        // Adding the width cancels the direct current: at w = 0.5 the pulse is 1.5 for a quarter
        // of the period and -0.5 for the rest.
        const F pulse = w + Select(phase > w, F(1.0f), F(-1.0f));
        v[kOut] = Tilt<F>(RoundPulse<F>(pulse, phase, w, Abs(F(v[kStep]))), v[kTilt], v.Input(kLevel));
    }
};

struct PulseFM {
    enum Input { kLevel, kWidth, kFrequency, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kTilt, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F step = (v[kPitch] + v.Input(kFrequency)) * v.Rate();
        const auto sounds = Abs(step) < F(1.0f);
        if constexpr (Voice::kLanes == 1) {
            if (!sounds) {
                v[kPhase] = v[kOut] = v[kTilt] = 0;
                return;
            }
        }
        const F phase = WrapPhase<F>(v[kPhase] + step);
        const F w = Limit<F>(v.Input(kWidth), F(-1.0f), F(1.0f));
        const F pulse = w + Select(phase > w, F(1.0f), F(-1.0f));
        // Lanes can't return one by one, so the ones that are too fast are masked here; their
        // phase goes back to 0 as in a single voice.
        v[kPhase] = KeepIf(sounds, phase);
        v[kOut] = Tilt<F>(KeepIf(sounds, RoundPulse<F>(pulse, phase, w, Abs(step))), v[kTilt], v.Input(kLevel));
    }
};

// Starts again when another signal rises; the jump is faded in over the sample in which it happens.
struct PulseSync {
    enum Input { kLevel, kWidth, kFrequency, kSync, kStart, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kLastSync, kTilt, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F step = (v[kPitch] + v.Input(kFrequency)) * v.Rate();
        const auto sounds = Abs(step) < F(1.0f);
        if constexpr (Voice::kLanes == 1) {
            if (!sounds) {
                // Unlike in PulseFM the phase waits, and so does the last sync value: the next
                // sample that sounds is compared with the one before the silence.
                v[kOut] = v[kTilt] = 0;
                return;
            }
        }
        const auto [fires, behind, start] = FindFadedStart<F>(v.Input(kSync), v[kLastSync], step, v.Input(kStart));
        const F phase = WrapPhase<F>(v[kPhase] + step);
        const F w = Limit<F>(v.Input(kWidth), F(-1.0f), F(1.0f));
        const F pulse = RoundPulse<F>(Select(phase > w, F(1.0f), F(-1.0f)), phase, w, Abs(step));
        // The start counts only where the sync fires. Elsewhere behind may come from a division by
        // zero, so the Select below must discard it too.
        v[kPhase] = Select(fires, start, KeepIf(sounds, phase));
        const F target = Select(w <= start, F(1.0f), F(-1.0f));
        // With a quarter of the sample behind the crossing, a pulse of -1 and a target of 1 give
        // -0.5.
        const F faded = Select(fires, pulse + behind * (target - pulse), pulse);
        v[kOut] = Tilt<F>(KeepIf(sounds, w + faded), v[kTilt], v.Input(kLevel));
    }
};
