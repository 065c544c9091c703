#pragma once

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "dsp/tables/DspTables.h"

// Phases of saws and pulses run over [-1, 1). At most one wrap a sample.
template <class F>
F WrapPhase(F p) {
    if constexpr (sizeof(F) == sizeof(float))
        return p >= 1.0f ? p - 2.0f : p > -1.0f ? p : p + 2.0f;
    else
        return p - KeepIf(p >= F(1.0f), F(2.0f)) + KeepIf(!(p > F(-1.0f)), F(2.0f));
}

// Rounds the step of a saw off over the sample before it and the one after it; step is the phase's advance.
template <class F>
F RoundEdge(F p, F step) {
    if constexpr (sizeof(F) == sizeof(float)) {
        if (p > 0 && step > 1 - p) {
            const float t = (1 - p) / step - 1;
            return p - t * t;
        }
        if (p <= 0 && step > 1 + p) {
            const float t = (1 + p) / step - 1;
            return p + t * t;
        }
        return p;
    } else {
        const F t = (F(1.0f) - Abs(p)) * Reciprocal(step);
        const F rest = t - F(1.0f);
        return p - KeepIf(t < F(1.0f), CopySign(rest * rest, p));
    }
}

// Brightens a saw slightly; the memory keeps the ramp before its level.
template <class F>
F Tilt(F ramp, F& memory, F level) {
    const F y = ramp * F(1.2062726f);
    const F out = (y - memory * F(0.171f)) * level;
    memory = y;
    return out;
}

// A rising ramp whose edge is rounded over two samples, so that high notes don't alias.
struct Sawtooth {
    enum Input { kLevel, kNumInputs };
    enum Word { kStep, kPhase, kOut, kTilt, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F phase = WrapPhase<F>(v[kPhase] + v[kStep]);
        v[kPhase] = phase;
        v[kOut] = Tilt<F>(RoundEdge<F>(phase, v[kStep]), v[kTilt], v.Input(kLevel));
    }
};

// The pitch input of oscillators whose first word is the phase's advance per sample.
inline void PitchToStep(EventVoice v, float pitch) { v[0] = Min(PitchToHz(pitch) * v.Rate(), 1.0f); }
// ... and of those whose first word is the frequency, to which another input adds.
inline void PitchToFrequency(EventVoice v, float pitch) {
    v[0] = PitchToHz(pitch);
    v.RefreshViews();
}
