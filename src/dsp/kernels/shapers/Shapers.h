/*
 * Shapers without memory: each output depends on the inputs of the same sample alone. Render is
 * written for a sample type F that may hold one voice or several lanes, so both sides of a choice
 * are computed and Select picks one. Inputs are numbered from kIn = 0 of the base, which is why
 * many of the enums go on at 1.
 */
#pragma once

#include "dsp/kernels/KernelSet.h"

// Bend or limit a signal, sample by sample.
struct Shaper {
    enum Input { kIn };
    enum Word { kOut, kNumWords };
};

// Bends softly towards +-2, which an input of +-4 reaches.
struct Saturator : Shaper {
    enum { kNumInputs = 1 };
    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        // The parabola is flat at 4, so holding the size there joins without a corner: 2 gives
        // 1.5, 4 and 10 give 2.
        const F in = v.Input(kIn), size = Min(Abs(in), F(4.0f));
        v[kOut] = CopySign(size * (size * F(-0.125f) + F(1.0f)), in);
    }
};

struct Clipper : Shaper {
    enum { kMax = 1, kMin, kNumInputs };
    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F in = v.Input(kIn), max = v.Input(kMax);
        // The upper limit is tested first. Should the limits be crossed, with max 1 and min 2, an
        // input of 3 gives 1 and one of 0 gives 2.
        v[kOut] = Select(in > max, max, Max(v.Input(kMin), in));
    }
};

// Turned upside down while M is negative.
struct ModClipper : Shaper {
    enum { kM, kSignal, kNumInputs };
    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F m = v.Input(kM), in = v.Input(kSignal), limit = Abs(m);
        // The size of M is the limit: with M = -0.5, 0.3 gives -0.3 and 2 gives -0.5. An M of 0
        // silences the signal.
        v[kOut] = Max(Min(Select(m > F(0.0f), in, F(0.0f) - in), limit), F(0.0f) - limit);
    }
};

struct Mirror1 : Shaper {
    enum { kMax = 1, kNumInputs };
    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F in = v.Input(kIn), max = v.Input(kMax);
        // Reflects what exceeds the maximum: with 1, an input of 1.5 gives 0.5. Nothing limits the
        // way down, so 5 gives -3.
        v[kOut] = Select(in > max, max + max - in, in);
    }
};

struct Mirror2 : Shaper {
    enum { kMax = 1, kMin, kNumInputs };
    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F in = v.Input(kIn), max = v.Input(kMax), min = v.Input(kMin);
        // Each input is reflected once at most: between -1 and 1, an input of 4 gives -2 and isn't
        // turned back at the minimum.
        v[kOut] = Select(in > max, max + max - in, Select(in < min, min + min - in, in));
    }
};

struct Chopper : Shaper {
    enum { kM, kSignal, kX, kNumInputs };
    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F in = v.Input(kSignal);
        // The signal is multiplied by X while M is above 0 and passes unchanged otherwise.
        v[kOut] = Select(v.Input(kM) > F(0.0f), F(in * v.Input(kX)), in);
    }
};

// From a breakpoint on the curve has another slope.
template <class F>
F Bend(F x, F breakpoint, F slope) {
    // At the breakpoint itself x comes out unchanged whatever the slope, so the curve has no jump:
    // 3 with breakpoint 1 and slope 0.5 gives 2.
    return breakpoint + (x - breakpoint) * slope;
}

struct Shaper1 : Shaper {
    enum { kBreak = 1, kSlope, kNumInputs };
    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F in = v.Input(kIn), at = v.Input(kBreak);
        // Up to and including the breakpoint the input passes as it is.
        v[kOut] = Select(in > at, Bend<F>(in, at, v.Input(kSlope)), in);
    }
};

struct Shaper2 : Shaper {
    enum { kBreak1 = 1, kSlope1, kBreak2, kSlope2, kNumInputs };
    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F in = v.Input(kIn), upper = v.Input(kBreak1), lower = v.Input(kBreak2);
        const auto isAbove = in > upper;
        const F y = Select(isAbove, Bend<F>(in, upper, v.Input(kSlope1)), in);
        auto isBelow = y < lower;
        // Matters when the first bend leads below the lower breakpoint. With upper 1, slope -2 and
        // lower 0, an input of 2 gives -1: a single voice keeps that, several lanes bend it again
        // by the second slope.
        if constexpr (Voice::kLanes == 1) isBelow = isBelow && !isAbove;  // only one of them bends a single voice
        v[kOut] = Select(isBelow, Bend<F>(y, lower, v.Input(kSlope2)), y);
    }
};

struct Shaper3 : Shaper {
    enum { kBreak1 = 1, kSlope1, kBreak2, kSlope2, kPositive, kNegative, kNumInputs };
    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F in = v.Input(kIn), upper = v.Input(kBreak1), lower = v.Input(kBreak2);
        const F bent = Select(in > upper, Bend<F>(in, upper, v.Input(kSlope1)), in);
        // Tests the bent value, not the input, so one sample can be bent twice, with one voice as
        // with several lanes.
        const F y = Select(bent < lower, Bend<F>(bent, lower, v.Input(kSlope2)), bent);
        v[kOut] = y * Select(y > F(0.0f), v.Input(kPositive), v.Input(kNegative));
    }
};

struct ParabolShaper : Shaper {
    enum { kLinear = 1, kSquare, kNumInputs };
    template <class Voice>
    static void Render(Voice v) {
        const typename Voice::Sample in = v.Input(kIn);
        // The square and linear terms with in factored out: 0.5 with linear 1 and square 2 gives
        // 0.5 * (1 + 1) = 1.
        v[kOut] = in * (v.Input(kSquare) * in + v.Input(kLinear));
    }
};

struct CubicShaper : Shaper {
    enum { kLinear = 1, kSquare, kCube, kNumInputs };
    template <class Voice>
    static void Render(Voice v) {
        const typename Voice::Sample in = v.Input(kIn);
        // Nested to save multiplications: 2 with linear 1, square 1 and cube 0.5 gives 2 * ((1 +
        // 1) * 2 + 1) = 10, the same as 2 + 4 + 4.
        v[kOut] = in * ((v.Input(kCube) * in + v.Input(kSquare)) * in + v.Input(kLinear));
    }
};
