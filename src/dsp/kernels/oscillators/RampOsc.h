#pragma once

#include "dsp/kernels/oscillators/Phase.h"
#include "model/graph/TSModul.h"

// A ramp from 0 to the level, made to drive other modules. Single voices only.

inline float FractionOfPeriod(float phase) {
    if (phase < 0) return 1 + phase - std::trunc(phase);
    return phase >= 1 ? phase - std::trunc(phase) : phase;
}

// With exact sync the phase also moves by the part of the sample that lies behind the crossing.
template <bool exactSync>
struct RampOsc {
    enum Input { kFrequency, kLevel, kSync, kStart, kNumInputs };
    enum Word { kOut, kSyncMemory, kPhase, kUnused, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        const float step = Limit<float>(v.Input(kFrequency) * v.Rate(), -0.5f, 0.5f);
        const SyncEdge<float> edge = FindSync<float>(v.Input(kSync), v[kSyncMemory]);
        float phase = v[kPhase] + step;
        if (edge.fires) phase = v.Input(kStart) + step + (exactSync ? step * edge.fraction : 0);
        v[kPhase] = FractionOfPeriod(phase);
        v[kOut] = v.Input(kLevel) * v[kPhase];
    }
};

// Counts its phase in 48 bits, so that long samples stay in time.
struct RampOscHiRes {
    enum Input { kFrequency, kLevel, kSync, kStart, kNumInputs };
    enum Word { kOut, kSyncMemory, kPhase, kUnused, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        constexpr float kHalfPeriod = 0x1p47f;
        const TSModul* module = v.Record()->mpModule;
        if (!module->mpRampTable) return;
        int64_t& phase = module->mpRampTable[v.Index()];
        const float wanted = Limit<float>(v.Input(kFrequency) * module->mRampScale, -kHalfPeriod, kHalfPeriod);
        const int64_t step = static_cast<int64_t>(wanted);
        const SyncEdge<float> edge = FindSync<float>(v.Input(kSync), v[kSyncMemory]);
        const float start = Limit<float>(v.Input(kStart), -16384.0f, 16384.0f) * 0x1p48f;
        phase = (edge.fires ? static_cast<int64_t>(start) : phase) + step;
        phase &= (int64_t(1) << 48) - 1;
        v[kOut] = v.Input(kLevel) * (static_cast<float>(static_cast<uint32_t>(phase >> 16)) * 0x1p-32f);
    }
};
