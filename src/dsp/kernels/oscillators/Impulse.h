/*
 * Turns a running phase into a train of clicks. Impulse advances it by a stored step, the other
 * two by pitch plus a frequency input. Each hands RenderImpulse the phase already advanced but not
 * yet wrapped, and RenderImpulse stores both phase and output. ImpulseSync may first replace the
 * phase when its sync input rises.
 */
#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// One click per period, shared out between the two samples around its moment. Between the clicks the output rests a
// little below zero, so that there is no direct current. Single voices only.

template <class Voice>
void RenderImpulse(Voice v, float phase, float step, float level) {
    // The Word enums of all three callers must keep phase and output at these places.
    enum { kPhase = 1, kOut = 2 };
    const float scale = 0.0002f / v.Rate() * level;
    const float left = 1 - phase;  // to the click
    if (step <= 0) {               // backwards there are no clicks
        const bool runs = 1 + phase > -step;
        v[kPhase] = runs ? phase : 0;
        v[kOut] = runs ? scale * step : 0;
    } else if (left > step) {
        v[kPhase] = phase;
        v[kOut] = scale * -step;
    } else if (step > 1) {
        v[kPhase] = v[kOut] = 0;
    } else if (left > 0) {
        v[kPhase] = phase;
        // The two click samples share 2 between them, and each sample of the period loses step, so
        // the sum is zero. With step 0.5 and left 0.25 a period gives 0.5, 0.5, -0.5, -0.5 times
        // scale.
        v[kOut] = scale * (2 - step - 2 * left / step);
    } else {
        v[kPhase] = phase - 2;
        v[kOut] = scale * (2 - step + 2 * left / step);
    }
}

struct Impulse {
    enum Input { kLevel, kNumInputs };
    enum Word { kStep, kPhase, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        RenderImpulse(v, v[kPhase] + v[kStep], v[kStep], v.Input(kLevel));
    }
};

struct ImpulseFM {
    enum Input { kFrequency, kLevel, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        const float step = (v[kPitch] + v.Input(kFrequency)) * v.Rate();
        RenderImpulse(v, v[kPhase] + step, step, v.Input(kLevel));
    }
};

struct ImpulseSync {
    enum Input { kFrequency, kLevel, kSync, kStart, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kSyncMemory, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        const float step = (v[kPitch] + v.Input(kFrequency)) * v.Rate();
        float phase = v[kPhase] + step;
        v[kPhase] = phase;
        const SyncEdge<float> edge = FindSync<float>(v.Input(kSync), v[kSyncMemory]);
        if (edge.fires) {
            const float start = edge.fraction * step + v.Input(kStart);
            // Folds the start into -1..1, counted from the period's beginning: 0.5 gives -0.5, and
            // -0.5 gives 0.5.
            phase = start > 2 ? -1 : start > 0 ? start - 1 : start >= -2 ? start + 1 : 1;
            v[kPhase] = phase;
        }
        RenderImpulse(v, phase, step, v.Input(kLevel));
    }
};
