#pragma once

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "dsp/tables/DspTables.h"

// Low- and highpass of the first order. The highpass is what the lowpass lacks.
struct OnePole {
    enum Input { kIn, kNumInputs };
    enum Word { kCutoff, kHigh, kLow, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        v[kHigh] = v.Input(kIn) - v[kLow];
        v[kLow] = KeepNormal(v[kLow]) + v[kCutoff] * v[kHigh];
    }

    static void SetCutoff(EventVoice v, float pitch) {
        v[kCutoff] = Min(PitchToHz(pitch) * v.Rate(), 0.99f);
        if (v[kCutoff] == 0) v[kLow] = 0;
    }
};

// ... whose cutoff another signal moves.
struct OnePoleFM {
    enum Input { kIn, kFrequency, kNumInputs };
    enum Word { kPitch, kHigh, kLow, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F in = v.Input(kIn), high = in - v[kLow];
        const F cutoff = (v[kPitch] + v.Input(kFrequency)) * v.Rate();
        const F low = KeepNormal(v[kLow]) + cutoff * high;
        v[kHigh] = high;
        v[kLow] = Select(cutoff > F(1.0f), in, KeepIf(cutoff >= F(0.0f), low));
    }
};

// Turns the phase: half a turn at the cutoff's double distance, a whole one far above it.
struct OnePoleAllpass {
    enum Input { kIn, kNumInputs };
    enum Word { kCutoff, kLow, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        v[kLow] = v[kCutoff] * (v.Input(kIn) - v[kOut]) + v[kLow];
        v[kOut] = KeepNormal(v[kLow]) - v.Input(kIn);
    }

    static void SetCutoff(EventVoice v, float pitch) { v[kCutoff] = Min(PitchToHz(pitch + 34) * v.Rate(), 1.75f); }
};

// How fast the signal rises, per millisecond.
struct Differentiator {
    enum Input { kIn, kNumInputs };
    enum Word { kLast, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        v[kOut] = (v.Input(kIn) - v[kLast]) * v.Rate();
        v[kLast] = v.Input(kIn);
    }
};

// Rises by its input in each millisecond.
struct Integrator {
    enum Input { kIn, kNumInputs };
    enum Word { kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        v[kOut] += v.Input(kIn) * v.Rate();
    }

    static void SetValue(EventVoice v, float value) { v[kOut] = value; }
};
