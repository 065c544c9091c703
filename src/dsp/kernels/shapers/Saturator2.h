/*
 * A curve in two halves whose words are worked out when a control changes, so that Render needs no
 * division. Each setter stores its value and passes on to what depends on it: ShareHardness, then
 * PlaceKnees, then KeepZero. That order is needed, as each step reads the words written by the one
 * before.
 */
#pragma once

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"

// Saturates each half of the wave in its own way: straight up to a knee, then bent towards a level.
struct Saturator2 {
    enum Input { kIn, kNumInputs };
    // A half: its knee, how far above the knee the curve ends, 1 / (level - knee), and what keeps 0 at 0.
    static constexpr int kKnee = 0, kSpan = 1, kScale = 2, kLift = 3;  // words of a half
    // Each half has four words in a row, addressed as kUpper or kLower plus one of the offsets
    // above.
    enum Word {
        kOut,
        kOffset,
        kUpper,
        kLower = kUpper + 4,
        kUpperLevel = kLower + 4,
        kLowerLevel,
        kHardness,
        kAsymmetry,
        kUpperHardness,
        kLowerHardness,
        kNumWords
    };

    // The curve at d, counted from the half's lift.
    template <class Voice>
    static float Curve(Voice v, float d) {
        const int half = d >= 0 ? kUpper : kLower;
        const float above = d - v[half + kKnee], span = v[half + kSpan];
        const float t = d >= 0 ? Min(above, span) : Max(above, span);
        // Before the knee c is 0 and t passes unchanged. Beyond it c grows from 0 to 4, where the
        // factor is 0.5 and the slope 0: with knee 0 and level 2, d = 4 gives 2 and d = 2 gives
        // 1.625.
        const float c = (d >= 0 ? std::fabs(t) + t : t - std::fabs(t)) * v[half + kScale];
        return t * (c * c * (c - 8) * 0.0078125f + 1);
    }

    template <class Voice>
    static void Render(Voice v) {
        const float d = v.Input(kIn) - v[kOffset];
        v[kOut] = Curve(v, d) + v[(d >= 0 ? kUpper : kLower) + kLift];
    }

    static void SetLevels(EventVoice v, float asymmetry) {
        const float a = std::clamp(asymmetry, -0.99f, 0.99f);
        // Asymmetry lowers one half alone: 0.5 gives levels of 1 and -2, -0.5 gives 2 and -1. The
        // clamp keeps both away from 0.
        v[kUpperLevel] = 2 * (1 - Max(a, 0.0f));
        v[kLowerLevel] = -2 * (1 + Min(a, 0.0f));
        PlaceKnees(v);
    }
    static void SetHardness(EventVoice v, float hardness) {
        // Short of 1, so that the knee never meets the level and PlaceKnees doesn't divide by 0.
        v[kHardness] = std::clamp(hardness, -0.99f, 0.99f);
        ShareHardness(v);
    }
    static void SetAsymmetry(EventVoice v, float asymmetry) {
        v[kAsymmetry] = std::clamp(asymmetry, -1.0f, 1.0f);
        ShareHardness(v);
    }
    static void SetOffset(EventVoice v, float offset) {
        v[kOffset] = offset;
        KeepZero(v);
    }
    static void Reset(EventVoice v) {
        v[kHardness] = v[kAsymmetry] = 0;
        v[kUpperLevel] = 2;
        v[kLowerLevel] = -2;
        PlaceKnees(v);
    }

private:
    static void ShareHardness(EventVoice v) {
        v[kUpperHardness] = v[kHardness] * (1 - Max(v[kAsymmetry], 0.0f));
        v[kLowerHardness] = v[kHardness] * (1 + Min(v[kAsymmetry], 0.0f));
        PlaceKnees(v);
    }
    static void PlaceKnees(EventVoice v) {
        for (int half : {kUpper, kLower}) {
            const float level = v[half == kUpper ? kUpperLevel : kLowerLevel];
            const float knee = v[half == kUpper ? kUpperHardness : kLowerHardness] * level;
            v[half + kKnee] = knee;
            // Level 2 and hardness 0.5 put the knee at 1, the span at 2 and the scale at 1, so the
            // curve is flat from d = 3 on.
            v[half + kSpan] = 2 * (level - knee);
            v[half + kScale] = 1 / (level - knee);
        }
        KeepZero(v);
    }
    static void KeepZero(EventVoice v) {
        const float d = -v[kOffset];
        // What the curve gives for an input of 0. Taking it off both halves moves the curve as a
        // whole, so silence stays silence at any offset.
        const float atRest = Curve(v, d) + v[(d >= 0 ? kUpper : kLower) + kKnee];
        v[kUpper + kLift] = v[kUpper + kKnee] - atRest;
        v[kLower + kLift] = v[kLower + kKnee] - atRest;
    }
};
