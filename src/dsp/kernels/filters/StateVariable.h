#pragma once

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "dsp/tables/DspTables.h"

// Filters of two sums in a loop. Those with a fixed cutoff take their coefficients from tables that keep them in tune
// and stable up to half the sample rate; those with an F input work them out for each sample, below a ceiling.

enum StateVariableWord { kCutoff, kDamping = 4, kCeiling, kColumn = 5, kColumnPart, kRow, kRowPart };

template <bool modulated, class Voice>
typename Voice::Sample FilterCutoff(Voice v) {
    using F = typename Voice::Sample;
    if constexpr (modulated)
        return Max(Min(F((v[kCutoff] + v.Input(1)) * v.Rate()), F(v[kCeiling])), F(0.0f));
    else
        return v[kCutoff];
}

template <class F>
void StepTwoPole(F in, F cutoff, F damping, F& high, F& band, F& low) {
    high = in - (damping * band + low);
    band = band + cutoff * high;
    low = KeepNormal(low) + cutoff * band;
}

template <bool modulated>
struct TwoPole {
    enum Input { kIn, kNumInputs = modulated ? 2 : 1 };
    enum Word { kHigh = 1, kBand, kLow, kNumWords = 6 };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F cutoff = FilterCutoff<modulated>(v);
        StepTwoPole<F>(v.Input(kIn), cutoff, v[kDamping], v[kHigh], v[kBand], v[kLow]);
    }
};

// The band between low and high is missing.
template <bool modulated>
struct Notch {
    enum Input { kIn, kNumInputs = modulated ? 2 : 1 };
    enum Word { kHigh = 1, kBand, kLow, kNotch = modulated ? 6 : 9, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F cutoff = FilterCutoff<modulated>(v);
        const F notch = v.Input(kIn) - v[kBand];
        v[kNotch] = notch;
        v[kHigh] = v[kDamping] * notch - v[kLow];
        v[kBand] += cutoff * v[kHigh];
        v[kLow] = KeepNormal(v[kLow]) + cutoff * v[kBand];
    }
};

// Two sections in a row. The second one filters the lows of the first, or its highs.
template <bool modulated, bool highs>
struct FourPole {
    enum Input { kIn, kNumInputs = modulated ? 2 : 1 };
    enum Word { kHigh = 1, kBand, kLow, kHigh2 = modulated ? 6 : 9, kBand2, kLow2, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F cutoff = FilterCutoff<modulated>(v), damping = v[kDamping];
        StepTwoPole<F>(v.Input(kIn), cutoff, damping, v[kHigh], v[kBand], v[kLow]);
        StepTwoPole<F>(v[highs ? kHigh : kLow], cutoff, damping, v[kHigh2], v[kBand2], v[kLow2]);
    }
};

// Adds a multiple of a band to the signal.
template <bool modulated>
struct PeakEq {
    enum Input { kIn, kNumInputs = modulated ? 2 : 1 };
    enum Word { kBand = 1, kLow, kBoost, kOut = modulated ? 6 : 9, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F cutoff = FilterCutoff<modulated>(v), in = v.Input(kIn);
        v[kBand] += cutoff * (v[kDamping] * (in - v[kBand]) - v[kLow]);
        v[kLow] = KeepNormal(v[kLow]) + cutoff * v[kBand];
        v[kOut] = in + v[kBoost] * v[kBand];
    }

    static void SetBoost(EventVoice v, float decibels) { v[kBoost] = DecibelsToGain(decibels) - 1; }
};

// ---- Coefficients from the tables

inline void LookUpCoefficients(EventVoice v) {
    const int i = 11 * TruncateToInt(v[kRow]) + TruncateToInt(v[kColumn]);
    const float x = v[kColumnPart], y = v[kRowPart];
    const auto read = [=](const DspTable<121>& table) {
        return table[i] * (1 - y) * (1 - x) + table[i + 1] * (1 - y) * x + table[i + 11] * y * (1 - x) +
               table[i + 12] * y * x;
    };
    v[kCutoff] = read(FilterFrequencyTable);
    v[kDamping] = read(FilterDampingTable);
}

// A cell of the table, 0..9, and the way to the next one.
inline void FindCell(float position, float& cell, float& part) {
    const float whole = std::trunc(position);
    if (whole > 9) {
        cell = 9;
        part = 1;
    } else if (whole >= 0) {  // also a little below zero
        cell = whole;
        part = position - whole;
    } else {
        cell = part = 0;
    }
}

inline void SetTableCutoff(EventVoice v, float pitch) {
    FindCell(PitchToHz(pitch) * v.Rate() * 10, v[kColumn], v[kColumnPart]);
    LookUpCoefficients(v);
}
inline void SetTableResonance(EventVoice v, float resonance) {
    FindCell(resonance * 10, v[kRow], v[kRowPart]);
    LookUpCoefficients(v);
}

// ---- Coefficients of filters with an F input

inline float CutoffCeiling(float resonance) { return 0.293f * resonance * (resonance + 1.3075f) + 0.7352f; }

inline void SetResonance(EventVoice v, float resonance) {
    const float r = Max(Min(resonance, 1.0f), 0.0f);
    v[kDamping] = 2 - 2 * r;
    v[kCeiling] = CutoffCeiling(r);
}
