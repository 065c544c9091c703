#pragma once

#include <cstdint>

#include "dsp/Floats.h"

// Tables that kernels and event handlers read instead of calling exp, pow or sin. Constant data.

template <int size>
struct alignas(64) DspTable {
    float mValues[size] = {};
    constexpr float operator[](int index) const { return mValues[index]; }
};

// A curve in straight steps: each value with the way to the next one, so that one read fetches both.
struct CurveStep {
    float value, slope;
    constexpr float At(float behind) const { return value + behind * slope; }
};
template <int size>
struct alignas(64) CurveTable {
    CurveStep mSteps[size] = {};
    constexpr const CurveStep& operator[](int index) const { return mSteps[index]; }
};

extern const CurveTable<2401> ExpTable;  // 2^((j - 1200) / 60): 40 octaves in steps of a fifth of a semitone
extern const CurveTable<257> SineTable;  // one period in 256 steps

// A place of the curve for every voice, each so far behind a step.
template <int size>
Float4 ReadCurve(const CurveTable<size>& table, Register<4>::Int steps, Float4 behind) {
    const auto* pairs = reinterpret_cast<const double*>(table.mSteps);  // value and slope are loaded as one
    const auto load = [=](int64_t two) {
        return _mm_castpd_ps(_mm_loadh_pd(_mm_load_sd(pairs + static_cast<uint32_t>(two)), pairs + (two >> 32)));
    };
    const __m128i all = __m128i(steps);
    const __m128 low = load(_mm_cvtsi128_si64(all)), high = load(_mm_cvtsi128_si64(_mm_unpackhi_epi64(all, all)));
    const Float4 values = _mm_shuffle_ps(low, high, _MM_SHUFFLE(2, 0, 2, 0));
    return values + behind * _mm_shuffle_ps(low, high, _MM_SHUFFLE(3, 1, 3, 1));
}
template <int size>
Float8 ReadCurve(const CurveTable<size>& table, Register<8>::Int steps, Float8 behind) {
    const auto read = [&](Float4 bits, Float4 part) { return ReadCurve(table, Register<4>::Int(bits.v), part); };
    return ByFours(read, Float8(Register<8>::Float(steps)), behind);
}

// Coefficients of the state-variable filters: 11 rows for resonances 0 to 1, 11 columns for cutoffs of 0 to
// half the sample rate.
extern const DspTable<121> FilterFrequencyTable;
extern const DspTable<121> FilterDampingTable;

// What an audio input without a wire reads: 0 for every voice.
extern const DspTable<1024> SilenceBlock;

// 2^((position - 1200) / 60). The slope to the right of the nearest entry serves on both sides of it.
inline float ReadExpTable(float position) {
    if (!(position >= -0.5f)) return 0;
    if (position >= 2399.5f) return ExpTable[2400].value;
    const int nearest = _mm_cvtss_si32(_mm_set_ss(position));
    return ExpTable[nearest].At(position - static_cast<float>(nearest));
}

inline float PitchToHz(float semitones) { return ReadExpTable(semitones * 5.0f + 1381.8816f); }  // 69 is 440 Hz
inline float PitchToRatio(float semitones) { return ReadExpTable(semitones * 5.0f + 1200.0f); }
inline float DecibelsToGain(float decibels) { return ReadExpTable(decibels * 9.965784f + 1200.0f); }
inline float NaturalExp(float exponent) { return ReadExpTable(exponent * 86.5617f + 1200.0f); }

// The cubic through samples[1] (t = 0) and samples[2] (t = 1), bent as its neighbours ask.
inline float InterpolateCubic(float x0, float x1, float x2, float x3, float t) {
    const float f = (x2 - x0) * 0.5f;
    const float e = (((x1 - x2) * 3.0f - x0) + x3) * 0.5f;
    float r = (x0 - x1) + t * e;
    r = r - e;
    r = r + f;
    r = r * t;
    r = r + f;
    r = r * t;
    return x1 + r;
}

inline float CubicInterpolate(const float* buffer, int index, float t) {
    return InterpolateCubic(buffer[index], buffer[index + 1], buffer[index + 2], buffer[index + 3], t);
}

// The buffer is a ring of length samples; index is not negative.
inline float CubicInterpolateWrapped(const float* buffer, int index, float t, int length) {
    return InterpolateCubic(buffer[index % length], buffer[(index + 1) % length], buffer[(index + 2) % length],
                            buffer[(index + 3) % length], t);
}
