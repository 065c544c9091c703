/*
 * Keeps phases in table steps from 0 to 256 and reads SineTable with a correction for the distance
 * from the entry. Sine gets its step from SetPitch, while SineFM and SineSync compute it in each
 * sample and wrap through AdvanceSine, which works in both directions. MultiSine multiplies one
 * phase by four ratios, so it reads through ReadPartial, which takes phases outside the period.
 */
#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// Sines read from a table of 256 steps a period.

// Single voices take the nearest step and lean on the slope to its right, several at once the step before.
inline float ReadSine(float phase) {  // within 0..256
    // Entry 256 must exist: a phase of 255.7 rounds up to it, and the wraps that test for more
    // than 256 leave 256 itself in place.
    const int i = std::clamp(RoundToInt(phase), 0, 256);
    return SineTable[i].At(phase - static_cast<float>(i));
}
template <int n>
Floats<n> ReadSine(Floats<n> phase) {
    const Floats<n> step = Min(Max(Floats<n>(TruncateToInt(phase)), 0.0f), 256.0f);
    return ReadCurve(SineTable, TruncateToInt(step), phase - step);
}

// Of any phase; only its place in the period counts.
inline float ReadPartial(float phase) {
    const int i = RoundToInt(phase);
    // The mask folds negative steps too: a phase of -2.6 rounds to -3, reads entry 253 and moves
    // on by 0.4.
    return SineTable[i & 255].At(phase - static_cast<float>(i));
}
template <int n>
Floats<n> ReadPartial(Floats<n> phase) {
    const auto step = TruncateToInt(phase);
    return ReadCurve(SineTable, step & 255, phase - Floats<n>(step));
}

struct Sine {
    enum Input { kLevel, kNumInputs };
    enum Word { kStep, kPhase, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        F phase = v[kPhase] + v[kStep];
        phase = phase - KeepIf(phase > F(256.0f), F(256.0f));
        v[kPhase] = phase;
        v[kOut] = ReadSine(phase) * v.Input(kLevel);
    }

    // 128 is half a period, so one subtraction in Render is enough to bring the phase back.
    static void SetPitch(EventVoice v, float pitch) { v[kStep] = Min(PitchToHz(pitch) * v.Rate(), 128.0f); }
};

// Half the sample rate is the limit in both directions.
template <class F>
F AdvanceSine(F phase, F wanted) {
    const F next = phase + Limit<F>(wanted, F(-128.0f), F(128.0f));
    const auto forwards = wanted > F(0.0f);
    // The limit above makes one correction enough. Phase 10 with a step of -30 gives -20, then
    // 236.
    return next - KeepIf(forwards && next > F(256.0f), F(256.0f)) + KeepIf(!forwards && next < F(0.0f), F(256.0f));
}

struct SineFM {
    enum Input { kLevel, kFrequency, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        v[kPhase] = AdvanceSine<F>(v[kPhase], (v[kPitch] + v.Input(kFrequency)) * v.Rate());
        v[kOut] = ReadSine(F(v[kPhase])) * v.Input(kLevel);
    }
};

struct SineSync {
    enum Input { kLevel, kFrequency, kSync, kStart, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kSyncMemory, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F wanted = (v[kPitch] + v.Input(kFrequency)) * v.Rate();
        const F phase = AdvanceSine<F>(v[kPhase], wanted);
        const SyncEdge<F> edge = FindSync<F>(v.Input(kSync), v[kSyncMemory]);
        const F behind = (Voice::kLanes == 1 ? Limit<F>(wanted, F(-128.0f), F(128.0f)) : wanted) * edge.fraction;
        const F start = behind * F(1 / 128.0f) + v.Input(kStart);  // in half periods
        // A start above zero stops at one whole period, any other counts back from its end. With
        // 32 steps behind the crossing and a start input of -0.5, 0.25 - 0.5 gives -0.25, then
        // 1.75, which is phase 224.
        const F wrapped = Select(start > F(0.0f), Min(start, F(2.0f)), Max(start + F(2.0f), F(0.0f)));
        v[kPhase] = Select(edge.fires, wrapped * F(128.0f), phase);
        v[kOut] = ReadSine(F(v[kPhase])) * v.Input(kLevel);
    }
};

// Four partials of one pitch, each with a frequency ratio and a level.
struct MultiSine {
    // Levels and ratios alternate: partial k, from 0, has its level at input 2k and its ratio at
    // 2k + 1.
    enum Input { kLevel1, kRatio1, kNumInputs = 8 };
    enum Word { kStep, kPhase, kOut, kPartial1, kNumWords = kPartial1 + 4 };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        F phase = v[kPhase] + v[kStep];
        const auto wraps = Voice::kLanes == 1 ? phase >= F(256.0f) : phase > F(256.0f);
        phase = phase - KeepIf(wraps, F(256.0f));
        v[kPhase] = phase;
        F sum(0.0f);
        for (int k = 0; k < 4; ++k) {
            // All partials follow the wrap of the shared phase. At ratio 2 a partial has then run
            // 512 steps, two whole periods, and goes on without a jump.
            const F partial = ReadPartial(F(phase * v.Input(kRatio1 + 2 * k))) * v.Input(kLevel1 + 2 * k);
            v[kPartial1 + k] = partial;
            sum = k ? sum + partial : partial;
        }
        v[kOut] = sum;
    }
};
