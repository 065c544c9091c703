#pragma once

#include "dsp/kernels/oscillators/Sawtooth.h"

// What oscillators share: the end of a period, and starting again when another signal rises above zero.

// Single voices still play a phase that lands on the end.
inline bool HasPassed(float phase, float end) { return phase > end; }
template <int n>
Mask<n> HasPassed(Floats<n> phase, Floats<n> end) {
    return phase >= end;
}

inline bool IsNegative(float x) { return std::signbit(x); }
template <int n>
Mask<n> IsNegative(Floats<n> x) {
    return typename Register<n>::Int(x.v) < 0;
}

template <class F>
struct SyncEdge {
    decltype(F() < F()) fires;
    F fraction;  // how much of the last sample lies behind the crossing
};

// The memory holds the previous sync signal, turned round and the smallest number up, so that zero counts as low.
template <class F>
SyncEdge<F> FindSync(F sync, F& memory) {
    const F rise = sync - F(0x1p-126f);
    const auto fires = !(IsNegative(rise) || IsNegative(memory)) && rise != F(0.0f);
    const F fraction = rise / (memory + rise);
    memory = Select(rise == F(0.0f), memory, -rise);
    return {fires, fraction};
}

template <class F>
F Limit(F x, F low, F high) {
    return Max(Min(x, high), low);
}

// Sawtooth and pulse fade the jump in over the sample in which it happens, and start from the middle of it.
template <class F>
struct FadedStart {
    decltype(F() < F()) fires;
    F behind;  // how much of the last sample lies behind the crossing
    F phase;
};

template <class F>
FadedStart<F> FindFadedStart(F sync, F& lastSync, F step, F start) {
    const F last = lastSync;
    lastSync = sync;
    const F behind = sync * Reciprocal(sync - last);
    return {sync > F(0.0f) && !(last > F(0.0f)), behind,
            Limit<F>(step * (behind - F(0.5f)) + start, F(-1.0f), F(1.0f))};
}
