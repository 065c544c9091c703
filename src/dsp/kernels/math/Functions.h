/*
 * Computes without keeping anything between calls. Where a formula suits one float and several
 * voices side by side alike, one template serves both and picks cases by masks, not branches;
 * elsewhere floats and lanes have versions of their own, or floats alone have one. Inputs without
 * a usable answer, such as a divisor of 0, get a fixed result.
 */
#pragma once

#include "dsp/Floats.h"
#include "dsp/tables/DspTables.h"

// What the math modules compute, for audio and for events. Each function takes its inputs and fills its outputs; the
// outputs stand in the order of the module's state words.

template <int inputs, int outputs>
struct Function {
    enum { kNumInputs = inputs, kNumOutputs = outputs };
    // The state word that each port sends; a type whose ports stand in another order hides this,
    // as Modulo does with {1, 0}.
    static constexpr int kWordOfPort[] = {0, 1, 2, 3};
};

struct Negate : Function<1, 1> {
    template <class F>
    static void Compute(const F* in, F* out) {
        *out = F(0.0f) - *in;
    }
};

// Nothing is divided by 0: the result is 0.
template <class F>
F SafeQuotient(F x, F y) {
    // A zero divisor is swapped for 1 before dividing, so that no lane divides by 0, and its
    // quotient is then dropped.
    const auto isZero = y == F(0.0f);
    return KeepIf(!isZero, F(x / Select(isZero, F(1.0f), y)));
}
struct OneOver : Function<1, 1> {
    template <class F>
    static void Compute(const F* in, F* out) {
        *out = SafeQuotient<F>(F(1.0f), *in);
    }
};
struct Divide : Function<2, 1> {
    template <class F>
    static void Compute(const F* in, F* out) {
        *out = SafeQuotient<F>(in[0], in[1]);
    }
};

struct Subtract : Function<2, 1> {
    template <class F>
    static void Compute(const F* in, F* out) {
        *out = in[0] - in[1];
    }
};
struct MultiplyAdd : Function<3, 1> {
    template <class F>
    static void Compute(const F* in, F* out) {
        *out = in[0] * in[1] + in[2];
    }
};

// ---- Pitch and frequency, level and amplitude

// Single voices lean on the step that is nearest, several at once on the one below.
template <int n>
Floats<n> ReadExpTable(Floats<n> position) {
    // NaN and positions up to -1 fail this and give 0. From there to 0, truncation still yields
    // entry 0, with a negative fraction, so the index never falls below 0.
    const Mask<n> counts = position > -1.0f;
    const Floats<n> held = KeepIf(counts, Min(position, 2400.0f));
    const auto below = TruncateToInt(held);
    return KeepIf(counts, ReadCurve(ExpTable, below, held - Floats<n>(below)));
}

template <float (*convert)(float)>
struct Converted : Function<1, 1> {
    template <class F>
    static void Compute(const F* in, F* out) {
        *out = PerLane(*in, convert);
    }
};
struct PitchToFrequencyMath : Function<1, 1> {
    static void Compute(const float* in, float* out) { *out = PitchToHz(*in); }
    template <int n>
    static void Compute(const Floats<n>* in, Floats<n>* out) {
        *out = ReadExpTable(*in * 5.0f + 1381.8816f);
    }
};
struct LevelToAmplitude : Function<1, 1> {
    static void Compute(const float* in, float* out) { *out = DecibelsToGain(*in); }
    // A level of 0 reads at 1200, -6.02 at about 1140. Below about -120.5 the result is 0; above
    // about 120.4 it grows no further.
    template <int n>
    static void Compute(const Floats<n>* in, Floats<n>* out) {
        *out = ReadExpTable(*in * 9.965784f + 1200.0f);
    }
};
inline float AmplitudeToLevel(float a) {
    return a > 0 ? static_cast<float>(std::log(static_cast<double>(a)) * 8.68589f) : -300;
}
// The factor is 12 / ln 2, so doubling the frequency adds 12: 440 gives 69, 880 gives 81. Zero,
// negative numbers and NaN give -300.
inline float FrequencyToPitch(float hertz) {
    return hertz > 0 ? static_cast<float>(std::log(static_cast<double>(hertz)) * 17.31234f - 36.37632f) : -300;
}

// ---- Parts of a number

struct Modulo : Function<2, 2> {
    static constexpr int kWordOfPort[] = {1, 0};
    static void Compute(const float* in, float* out) {
        // The self-comparison fails for NaN, which then gives 0 at both outputs as a zero divisor
        // does. Flooring gives the remainder the divisor's sign: -7 by 3 is -3, remainder 2.
        const bool divides = in[1] != 0 && in[1] == in[1];
        out[1] = divides ? std::floor(in[0] / in[1]) : 0;
        out[0] = divides ? in[0] - out[1] * in[1] : 0;
    }
};
struct Absolute : Function<1, 1> {
    template <class F>
    static void Compute(const F* in, F* out) {
        *out = Abs(*in);
    }
};
struct RectifySign : Function<1, 2> {
    static constexpr int kWordOfPort[] = {1, 0};
    template <class F>
    static void Compute(const F* in, F* out) {
        const auto negative = *in < F(0.0f);
        out[0] = Select(negative, F(F(0.0f) - *in), *in);
        out[1] = Select(negative, F(-1.0f), F(1.0f));
    }
};

struct Compare : Function<2, 2> {
    template <class F>
    static void Compute(const F* in, F* out) {
        // Equal inputs and NaN count as not greater, so exactly one output is 1.
        const auto greater = in[0] > in[1];
        out[0] = KeepIf(greater, F(1.0f));
        out[1] = KeepIf(!greater, F(1.0f));
    }
};
struct CompareEqual : Function<2, 4> {
    template <class F>
    static void Compute(const F* in, F* out) {
        const auto greater = in[0] > in[1], less = in[0] < in[1];
        out[0] = KeepIf(greater, F(1.0f));
        out[1] = KeepIf(less, F(1.0f));
        // Neither greater nor less: NaN counts as equal here.
        out[2] = KeepIf(!(greater || less), F(1.0f));
        out[3] = KeepIf(greater || less, F(1.0f));
    }
};

// ---- Powers

struct Power : Function<2, 1> {
    static void Compute(const float* in, float* out) {
        const bool isInfinite = in[0] == 0 && in[1] < 0;
        *out = isInfinite ? 0 : static_cast<float>(std::pow(static_cast<double>(in[0]), static_cast<double>(in[1])));
    }
};
inline float SafeSquareRoot(float x) { return x > 0 ? std::sqrt(x) : 0; }
inline float SafeInverseSquareRoot(float x) { return x > 0 ? 1 / std::sqrt(x) : 0; }

// ---- Angles count whole turns

// In steps of the table, of which a turn has 256.
inline float ReadTurn(float position, int ahead = 0) {
    const float whole = std::floor(position);
    // The whole part is reduced to 0 to 255 before it becomes an integer, so that far positions
    // fit. A position of -64 gives 192; a quarter turn ahead, for the cosine, makes 256, which the
    // mask turns to 0.
    const int step = (TruncToInt32(whole - 256 * std::floor(whole / 256)) + ahead) & 255;
    return SineTable[step].At(position - whole);
}
inline float SineOfTurn(float turns) { return ReadTurn(256 * turns); }
struct SineCosine : Function<1, 2> {
    static void Compute(const float* in, float* out) {
        out[0] = ReadTurn(256 * *in);
        out[1] = ReadTurn(256 * *in, 64);
    }
};
inline constexpr float kTurnsPerRadian = 0.15915494f;
inline float ArcSineInTurns(float x) {
    // Negated so that NaN lands here too, not in asin.
    if (!(x >= -1)) return -0.25f;
    return x > 1 ? 0.25f : static_cast<float>(std::asin(static_cast<double>(x)) * kTurnsPerRadian);
}
inline float ArcCosineInTurns(float x) {
    if (!(x >= -1)) return 0.5f;
    return x > 1 ? 0 : static_cast<float>(std::acos(static_cast<double>(x)) * kTurnsPerRadian);
}
inline float ArcTangentInTurns(float x) {
    return static_cast<float>(std::atan(static_cast<double>(x)) * kTurnsPerRadian);
}

// ---- The nearest value on a grid, and how far it is

struct Quantize : Function<3, 2> {
    enum { kSignal, kStep, kOffset };
    template <class Round>
    static void Compute(const float* in, float* out, Round round) {
        const bool hasGrid = in[kStep] != 0 && in[kStep] == in[kStep];
        // Signal 7, step 5 and offset 1 make 1.2 steps, rounded to 1: the result is 6 and the
        // distance -1.
        out[0] = hasGrid ? round((in[kSignal] - in[kOffset]) / in[kStep]) * in[kStep] + in[kOffset] : in[kSignal];
        out[1] = out[0] - in[kSignal];
    }
    static void Compute(const float* in, float* out) {
        Compute(in, out, [](float x) { return std::nearbyint(x); });
    }
    template <int n>
    static void Compute(const Floats<n>* in, Floats<n>* out) {
        // Lanes without a grid may divide by 0 here; the selection below puts the signal in their
        // place.
        const Floats<n> steps = Round((in[kSignal] - in[kOffset]) / in[kStep], in[kStep]);
        out[0] = Select(HasGrid(in[kStep]), steps * in[kStep] + in[kOffset], in[kSignal]);
        out[1] = out[0] - in[kSignal];
    }

private:
    template <int n>
    static Mask<n> HasGrid(Floats<n> step) {
        return Abs(step) > 0.0f;
    }
    // Four voices that all have a grid round ties away from zero, as events do.
    static Float4 Round(Float4 x, Float4 step) {
        // Adding half with the sign of x and truncating takes 2.5 to 3 and -2.5 to -3. One voice
        // without a grid switches all four to nearbyint, where 2.5 becomes 2.
        return All(HasGrid(step)) ? PerLane(x + CopySign(Float4(0.5f), x), [](float x) { return std::trunc(x); })
                                  : PerLane(x, [](float x) { return std::nearbyint(x); });
    }
    static Float8 Round(Float8 x, Float8 step) {
        // Each half is judged by itself, so a missing grid changes ties in its own four voices
        // alone.
        return ByFours([](Float4 x, Float4 step) { return Round(x, step); }, x, step);
    }
};
