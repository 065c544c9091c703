/*
 * Splits the input with a one-pole lowpass and adds a multiple of the low or the high part to it.
 * Both setters recompute the fixed cutoff from the words the other has stored, so once both have
 * run their order doesn't matter.
 */
#pragma once

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "dsp/tables/DspTables.h"

// Boosts or cuts what lies above or below a corner.
template <bool modulated, bool highs>
struct Shelf {
    enum Input { kIn, kFrequency, kNumInputs = modulated ? 2 : 1 };
    enum Word {
        kPitch,
        kBoost = highs ? 1 : 3,
        kLow = highs ? 2 : 1,
        kOut = highs ? 3 : 2,
        kCorner = 4,
        kCeiling,
        kCutoff,
        kNumWords
    };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F in = v.Input(kIn), high = in - v[kLow];
        if constexpr (modulated) {
            const F cutoff = (v[kPitch] + v.Input(kFrequency)) * v[kCorner];
            const F low = KeepNormal(v[kLow]) + Min(cutoff, F(v[kCeiling])) * high;
            v[kLow] = Select(cutoff >= F(0.0f), low, v[kLow]);
        } else {
            v[kLow] = KeepNormal(v[kLow]) + v[kCutoff] * high;
        }
        // The boost is gain - 1, so a gain of 1 leaves the input as it is.
        v[kOut] = in + v[kBoost] * (highs ? high : F(v[kLow]));
    }

    static void SetBoost(EventVoice v, float decibels) {
        const float gain = DecibelsToGain(decibels), middle = 0.5f * gain + 0.5f;
        v[kBoost] = gain - 1;
        // The corner moves with the boost: at a gain of 3 the middle is 2, which doubles the
        // cutoff for highs and halves it for lows.
        v[kCorner] = highs ? middle * v.Rate() : v.Rate() / middle;
        v[kCeiling] = highs ? Min(2 * gain, 1.5f) : gain >= 1 ? 1.5f : 1.0f;
        v[kCutoff] = Min(v[kPitch] * v[kCorner], v[kCeiling]);
    }
    static void SetCutoff(EventVoice v, float pitch) {
        v[kPitch] = PitchToHz(pitch);
        v[kCutoff] = Min(v[kPitch] * v[kCorner], v[kCeiling]);
    }
};
