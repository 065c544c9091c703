#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// One period from a few levels. Phases count the steps; single voices only.

template <int steps>
float AdvanceSteps(float phase, float step, bool& wraps) {
    constexpr float period = steps;
    phase += step;
    wraps = phase > period;
    if (wraps) phase -= period;
    return phase > period ? std::fmod(phase, period) : phase;
}

template <int steps>
int SegmentAt(float phase) {
    int segment = 0;
    while (segment < steps - 1 && phase > static_cast<float>(segment + 1)) ++segment;
    return segment;
}

// Holds each level for a part of the period. Each period begins with the first, however high the pitch.
template <int steps>
struct StepWave {
    enum Input { kLevel, kStep1, kNumInputs = kStep1 + steps };
    enum Word { kPitch, kPhase, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        bool wraps;
        v[kPhase] = AdvanceSteps<steps>(v[kPhase], v[kPitch] * v.Rate(), wraps);
        const int segment = wraps ? 0 : SegmentAt<steps>(v[kPhase]);
        v[kOut] = v.Input(kLevel) * v.Input(kStep1 + segment);
    }
};

// Joins the levels by straight lines. They arrive as events, so the slopes are ready.
template <int steps>
struct RampWave {
    enum Input { kLevel, kNumInputs };
    enum Word { kPitch, kPhase, kOut, kUnused, kLevel1, kSlope1 = kLevel1 + 8, kNumWords = kSlope1 + steps };

    template <class Voice>
    static void Render(Voice v) {
        bool wraps;
        const float phase = AdvanceSteps<steps>(v[kPhase], v[kPitch] * v.Rate(), wraps);
        const int segment = SegmentAt<steps>(phase);
        v[kPhase] = phase;
        const float ramp = (phase - static_cast<float>(segment)) * v[kSlope1 + segment] + v[kLevel1 + segment];
        v[kOut] = ramp * v.Input(kLevel);
    }
};

// Level k of a wave of so many corners; both slopes beside it follow.
template <int corner, int steps>
void SetCorner(EventVoice v, float level) {
    using Wave = RampWave<8>;
    constexpr int before = (corner + steps - 1) % steps, after = (corner + 1) % steps;
    v[Wave::kLevel1 + corner] = level;
    v[Wave::kSlope1 + before] = level - v[Wave::kLevel1 + before];
    v[Wave::kSlope1 + corner] = v[Wave::kLevel1 + after] - level;
}
