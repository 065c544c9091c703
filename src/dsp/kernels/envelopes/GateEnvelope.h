#pragma once

#include "dsp/kernels/envelopes/Times.h"

// Envelopes that a gate opens and closes. All of them keep their first ten words alike, so most handlers serve all.

enum EnvelopeWord {
    kOut,
    kDecay,  // what one sample leaves of a decay
    kRelease,
    kAttack,  // the part of an attack that one sample makes
    kSustain,
    kSustainLevel,  // of this gate
    kPeak,
    kAttackStep,
    kFalling,  // what lies above the sustain level
    kStage,
};
enum EnvelopeStage : int32_t { kReleasing, kDecaying, kDecaying2, kAttacking, kHolding };

// A gate higher than the output starts an attack, a lower one a decay from where the output is.
inline void OpenGate(EventVoice v, float gate) {
    if (gate < v[kOut]) {
        v[kPeak] = v[kOut];
        v.Get<int32_t>(kStage) = kDecaying;
    } else {
        v[kAttackStep] = gate * v[kAttack];
        v[kPeak] = gate;
        v.Get<int32_t>(kStage) = kAttacking;
    }
    v[kSustainLevel] = v[kSustain] * v[kPeak];
    v[kFalling] = v[kPeak] - v[kSustainLevel];
}

inline void SetAttack(EventVoice v, float time) {
    v[kAttack] = TimeToRate(time, v.Rate());
    v[kAttackStep] = v[kPeak] * v[kAttack];
    v.RefreshViews();
}
inline void SetDecay(EventVoice v, float time) {
    v[kDecay] = TimeToDecay(time, v.Rate());
    v.RefreshViews();
}
inline void SetRelease(EventVoice v, float time) {
    v[kRelease] = TimeToDecay(time, v.Rate());
    v.RefreshViews();
}
// A sounding voice goes on from where it is.
inline void SetSustain(EventVoice v, float level) {
    v[kSustain] = level;
    v[kSustainLevel] = level * v[kPeak];
    v[kFalling] = (v.Get<int32_t>(kStage) == kAttacking ? v[kPeak] : v[kOut]) - v[kSustainLevel];
    v.RefreshViews();
}

// What decays towards the sustain level, and what the stages have in common.
template <class Voice>
void FallToSustain(Voice v) {
    v[kFalling] *= v[kDecay];
    v[kOut] = v[kSustainLevel] + v[kFalling];
}

// ---- Attack, decay to the sustain level, release. A part may be missing.

enum class EnvelopeShape { kDR, kDSR, kAR, kADR, kADSR };

// The lower one of a ramp and a level that waits for the end of the ramp and then falls: so four voices at once need no
// stages.
template <EnvelopeShape shape>
struct SimpleEnvelope {
    enum { kNumInputs = 0 };
    enum Word { kRamp = 10, kHeld, kFactor, kOffset, kNumWords };
    static constexpr bool kHasAttack = shape != EnvelopeShape::kDR && shape != EnvelopeShape::kDSR;
    static constexpr bool kHasSustain = shape == EnvelopeShape::kDSR || shape == EnvelopeShape::kADSR;

    template <class Voice>
    static void Render(Voice v) {
        const auto fallen = v[kHeld] * v[kFactor];
        if constexpr (!kHasAttack) {
            v[kHeld] = fallen;
            v[kOut] = kHasSustain ? v[kHeld] + v[kOffset] : v[kHeld];
        } else {
            const auto rises = v[kRamp] <= v[kPeak];
            v[kRamp] += KeepIf(rises, v[kAttackStep]);
            v[kHeld] = Select(rises, v[kHeld], fallen);
            v[kOut] = Min(v[kRamp], kHasSustain ? v[kHeld] + v[kOffset] : v[kHeld]);
        }
    }
};

using SimpleEnvelopeWord = SimpleEnvelope<EnvelopeShape::kADSR>::Word;

// The gate of all five: the type tells them apart.
inline void SetSimpleGate(EventVoice v, float gate) {
    using enum SimpleEnvelope<EnvelopeShape::kADSR>::Word;
    if (v.IsReplay()) return;
    if (gate > 0) {
        const bool below = gate < v[kOut];
        OpenGate(v, gate);
        if (!below && (v.Type() == ModuleType::kEnvelopeDR || v.Type() == ModuleType::kEnvelopeDSR)) {
            v[kOut] = gate;
            v.Get<int32_t>(kStage) = kDecaying;
        }
        v[kRamp] = below ? 1 + v[kPeak] : v[kOut];
        v[kHeld] = v[kFalling];
        v[kFactor] = v.Type() == ModuleType::kEnvelopeAR ? 1 : v[kDecay];
        v[kOffset] = v[kSustainLevel];
    } else {
        v.Get<int32_t>(kStage) = kReleasing;
        v[kAttackStep] = 0;
        v[kRamp] = 1 + v[kPeak];
        v[kHeld] = v[kOut];
        v[kFactor] = v[kRelease];
        v[kOffset] = 0;
    }
}
inline void SetSimpleDecay(EventVoice v, float time) {
    SetDecay(v, time);
    if (v.Get<int32_t>(kStage) != kReleasing) v[SimpleEnvelopeWord::kFactor] = v[kDecay];
}
inline void SetSimpleRelease(EventVoice v, float time) {
    SetRelease(v, time);
    if (v.Get<int32_t>(kStage) == kReleasing) v[SimpleEnvelopeWord::kFactor] = v[kRelease];
}
inline void SetSimpleSustain(EventVoice v, float level) {
    using enum SimpleEnvelope<EnvelopeShape::kADSR>::Word;
    SetSustain(v, level);
    if (v.Get<int32_t>(kStage) == kReleasing) return;
    v[kHeld] += v[kOffset] - v[kSustainLevel];
    v[kOffset] = v[kSustainLevel];
}

// ---- A straight first decay to a breakpoint, then a second one. Single voices only.

enum BreakpointWord { kBreakLevel = 10, kDecay1Step, kDecay1, kBreak, kHoldLength, kHoldCount, kNumBreakpointWords };

template <bool attack, bool hold, bool sustain>
struct BreakpointEnvelope {
    enum { kNumInputs = 0, kNumWords = hold ? 16 : 14 };

    template <class Voice>
    static void Render(Voice v) {
        int32_t& stage = v.Int(kStage);
        switch (stage) {
            case kReleasing: v[kOut] *= v[kRelease]; break;
            case kDecaying:
                v[kOut] += v[kDecay1Step];
                if (v[kOut] > v[kBreakLevel]) break;
                v[kOut] = v[kBreakLevel];
                stage = kDecaying2;
                if (sustain) v[kFalling] = v[kBreakLevel] - v[kSustainLevel];
                break;
            case kDecaying2:
                if constexpr (sustain)
                    FallToSustain(v);
                else
                    v[kOut] *= v[kDecay];
                break;
            case kAttacking:
                if (attack) {
                    v[kOut] += v[kAttackStep];
                    if (!(v[kOut] > v[kPeak])) break;
                }
                v[kOut] = v[kPeak];
                stage = hold ? kHolding : kDecaying;
                if constexpr (hold) v.Int(kHoldCount) = v.Int(kHoldLength);
                break;
            case kHolding:
                if constexpr (hold) {
                    if (v.Int(kHoldCount) != 0)
                        --v.Int(kHoldCount);
                    else
                        stage = kDecaying;
                }
                break;
        }
    }
};

inline void SetBreakpointGate(EventVoice v, float gate) {
    if (v.IsEdit() && gate > 0) return;
    if (v.IsReplay() || !(gate > 0)) {
        v.Get<int32_t>(kStage) = kReleasing;
        return;
    }
    OpenGate(v, gate);
    v[kBreakLevel] = v[kBreak] * v[kPeak];
    v[kDecay1Step] = (v[kBreakLevel] - v[kPeak]) * v[kDecay1];
}
inline void SetDecay1(EventVoice v, float time) {
    v[kDecay1] = TimeToRate(time, v.Rate());
    if (v[kPeak] > v[kBreakLevel]) v[kDecay1Step] = (v[kBreakLevel] - v[kPeak]) * v[kDecay1];
    v.RefreshViews();
}
inline void SetBreak(EventVoice v, float level) {
    v[kBreak] = Min(level, 1.0f);
    v[kBreakLevel] = v[kBreak] * v[kPeak];
    v[kDecay1Step] = (v[kBreakLevel] - v[kPeak]) * v[kDecay1];
    v.RefreshViews();
}

// ---- Attack, hold, decay, sustain, release. Single voices only.

struct AhdsrEnvelope {
    enum { kNumInputs = 0 };
    enum Word { kLength = 10, kCount, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        int32_t& stage = v.Int(kStage);
        switch (stage) {
            case kReleasing: v[kOut] *= v[kRelease]; break;
            case kDecaying: FallToSustain(v); break;
            case kAttacking:
                v[kOut] += v[kAttackStep];
                if (!(v[kOut] > v[kPeak])) break;
                v[kOut] = v[kPeak];
                stage = kHolding;
                v.Int(kCount) = v.Int(kLength);
                break;
            case kHolding:
                if (v.Int(kCount) != 0)
                    --v.Int(kCount);
                else
                    stage = kDecaying;
                break;
        }
    }

    static void SetGate(EventVoice v, float gate) {
        if (v.IsReplay()) return;
        if (gate > 0)
            OpenGate(v, gate);
        else
            v.Get<int32_t>(kStage) = kReleasing;
    }
};
