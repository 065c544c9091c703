#pragma once

#include "dsp/kernels/envelopes/Times.h"

// A chain of straight ramps to levels, the last of which is held until the gate closes. Each change of the stage is an
// event. Single voices only.
template <int ramps>
struct RampEnvelope {
    enum { kNumInputs = 0 };
    enum Word { kStage, kOut, kStep, kTarget, kPeak, kRelease, kRate1, kLevel1, kNumWords = kRate1 + 2 * ramps };

    template <class Voice>
    static void Render(Voice v) {
        const float next = v[kOut] + v[kStep];
        if (!(v[kStep] * (next - v[kTarget]) > 0)) {
            v[kOut] = next;
            return;
        }
        v[kOut] = v[kTarget];
        const float stage = v[kStage];
        float nextStage = 0;  // after the release
        if (stage >= 1 && stage < ramps) {
            const int k = 2 * TruncateToInt(stage);
            v[kTarget] = v[kLevel1 + k] * v[kPeak];
            v[kStep] = (v[kTarget] - v[kOut]) * v[kRate1 + k];
            nextStage = stage + 1;
        } else {
            v[kStep] = 0;
            if (stage == ramps) nextStage = ramps + 1;
        }
        EventVoice(v.Record(), v.Index(), kAudioContext).Send(kStage, nextStage);
    }
};

inline void SetRampGate(EventVoice v, float gate) {
    using enum RampEnvelope<3>::Word;
    if (v.IsEdit() && gate > 0) return;
    if (gate > 0) {
        v[kTarget] = v[kLevel1] * gate;
        v[kStep] = (v[kTarget] - v[kOut]) * v[kRate1];
        v[kPeak] = gate;
    } else {
        v[kTarget] = 0;
        v[kStep] = -v[kOut] * v[kRelease];
    }
    v.Send(kStage, gate > 0 ? 1 : -1);
}

template <int word>
void SetRampTime(EventVoice v, float time) {
    v[word] = TimeToRate(time, v.Rate());
    v.RefreshViews();
}

// Neighbouring levels keep a distance, so that every ramp moves and ends.
template <int index>
void SetRampLevel(EventVoice v, float level) {
    using enum RampEnvelope<3>::Word;
    constexpr float kDistance = 0.004f;
    const int word = kLevel1 + 2 * index;
    float stored = level;
    const auto keepAway = [&](float other) {
        if (level > other - kDistance && level < other + kDistance)
            stored = level < other ? other - kDistance : other + kDistance;
    };
    keepAway(index ? v[word - 2] : 0);
    if (word + 2 < v.Record()->mNumStateWords) keepAway(v[word + 2]);
    v[word] = stored;
    v.RefreshViews();
}
