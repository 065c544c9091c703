/*
 * Kernels that carry state from one sample to the next in the words of their voice. Each Render
 * computes from the old words and then stores the new ones, for one voice or for several lanes at
 * once, so decisions are made by Select instead of branches.
 */
#pragma once

#include "dsp/kernels/KernelSet.h"
#include "dsp/kernels/Trigger.h"

// Modifiers that remember something of the signal.

// Follows its input, but rises and falls no faster than allowed (units per second).
struct SlewLimiter {
    enum Input { kIn, kUp, kDown, kNumInputs };
    enum Word { kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F in = v.Input(kIn), last = v[kOut], way = in - last;
        // Limits per second become steps per sample: 480 at 48000 samples per second allows 0.01.
        const F up = v.Input(kUp) * v.Rate(), down = F(0.0f) - v.Rate() * v.Input(kDown);
        const auto rises = way > up, falls = way < down && !rises;
        // A limit of 0 or less forbids the movement. A single voice then holds its last output,
        // several lanes give 0.
        const auto stands = (rises && !(up > F(0.0f))) || (falls && !(down < F(0.0f)));
        const F next = Select(rises, last + up, Select(falls, last + down, in));
        v[kOut] = Select(stands, Voice::kLanes == 1 ? last : F(0.0f), next);
    }
};

// Rises with the size of its input at once and falls slowly.
struct PeakDetector {
    enum Input { kIn, kNumInputs };
    enum Word { kOut, kRelease, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        // A louder input wins at once. Otherwise the output shrinks by the factor: with 0.5, a
        // peak of 1 followed by silence gives 0.5, then 0.25.
        v[kOut] = Max(Abs(v.Input(kIn)), F(v[kOut] * v[kRelease]));
    }
};

struct SampleAndHold {
    enum Input { kTrigger, kIn, kNumInputs };
    enum Word { kLastTrigger, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F trigger = v.Input(kTrigger);
        // Takes the input where the trigger rises past kNoTrigger. A trigger that stays up samples
        // once, because its last value is stored after the test.
        v[kOut] = Select(v[kLastTrigger] <= F(kNoTrigger) && trigger > F(kNoTrigger), v.Input(kIn), v[kOut]);
        v[kLastTrigger] = trigger;
    }
};

// A rectangle that stays high for some zero crossings of its input and low for others.
struct FrequencyDivider {
    enum Input { kIn, kHigh, kLow, kLevel, kNumInputs };
    enum Word { kSide, kOut, kPolarity, kHighCount, kLowCount, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F zero(0.0f), one(1.0f), in = v.Input(kIn);
        // An input of exactly 0 counts as the low side, so resting there makes one crossing, not
        // many.
        const auto rises = v[kSide] <= zero && in > zero, falls = v[kSide] > zero && in <= zero;
        const auto crosses = rises || falls, isHigh = v[kPolarity] > zero;
        v[kSide] = Select(rises, one, Select(falls, F(-1.0f), v[kSide]));

        const F count = Select(isHigh, v[kHighCount], v[kLowCount]);
        const auto full = count > Select(isHigh, v.Input(kHigh), v.Input(kLow));
        // Restarting at 2 makes the limit exact. With kHigh 3 the count goes 2, 3, 4 and the third
        // crossing flips the polarity; with 1 the first does.
        const F next = Select(full, F(2.0f), count + one);
        v[kHighCount] = Select(crosses && isHigh, next, v[kHighCount]);
        v[kLowCount] = Select(crosses && !isHigh, next, v[kLowCount]);
        v[kPolarity] = Select(crosses && full, Select(isHigh, F(-1.0f), one), v[kPolarity]);
        v[kOut] = v[kPolarity] * v.Input(kLevel);
    }
};
