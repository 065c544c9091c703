#pragma once

#include <utility>

#include "dsp/kernels/Trigger.h"
#include "dsp/kernels/envelopes/Times.h"

// Envelopes that start when a signal rises above 0, as high as another one says.
struct TriggerEnvelope {
    enum Input { kTrigger, kLevel, kNumInputs };
    enum { kOut };

    // Whether the trigger rises in this sample. The flag remembers that it was seen.
    template <class F>
    static auto Rises(F trigger, F& flag) {
        const auto high = trigger > F(kNoTrigger);
        const auto rises = high && flag == F(0.0f);
        flag = KeepIf(high, F(1.0f));
        return rises;
    }

    // The trigger may be high already in a voice that comes new beside others: it starts with the next one.
    template <int flag>
    static void JoinVoice(EventVoice v) {
        v[flag] = 1;
    }
    // A key may go down between two samples, and an edit come before the next.
    static constexpr int32_t kPulled = -1;
    template <int flag>
    static void KeepTrigger(EventVoice v) {
        int32_t& seen = v.Get<int32_t>(flag);
        if (!seen && v.Input(kTrigger) > kNoTrigger) seen = kPulled;
    }
    template <int flag>
    static void SeeTrigger(EventVoice v) {
        if (v.Get<int32_t>(flag) == kPulled)
            v[flag] = 0;
        else if (v.Input(kTrigger) > kNoTrigger)
            v[flag] = 1;
    }
};

// Holds its level for a time and tells other modules of its begin and end.
struct HoldEnvelope : TriggerEnvelope {
    enum Word { kCount = 1, kTriggered = 3, kLength, kLengthAsFloat, kNumWords };

    static void Mono(ModuleRuntimeRecord* record) {
        EventVoice v(record, 0, kAudioContext);
        StartIfTriggered(v);
        int32_t& count = v.Get<int32_t>(kCount);
        if (count != 0 && --count == 0) v.Send(kOut, 0);
    }

    static void Poly(ModuleRuntimeRecord* record) {
        for (int32_t i = 0; i < record->mNumVoices; ++i) {
            EventVoice v(record, i, kAudioContext);
            if (StartIfTriggered(v)) continue;
            int32_t& count = v.Get<int32_t>(kCount);
            if (count != 0 && --count == 0) v.Send(kOut, 0);
        }
    }

private:
    static bool StartIfTriggered(EventVoice v) {
        int32_t& triggered = v.Get<int32_t>(kTriggered);
        const bool high = v.Input(kTrigger) > kNoTrigger, starts = high && !triggered;
        triggered = high;
        if (starts) {
            v.Get<int32_t>(kCount) = v.Get<int32_t>(kLength);
            v.Send(kOut, v.Input(kLevel));
        }
        return starts;
    }
};

struct HoldReleaseEnvelope : TriggerEnvelope {
    enum Word { kCount = 1, kRelease, kHeight, kLength, kLengthAsFloat, kTriggered, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F count = v[kCount];
        const auto holds = count != F(0.0f);
        v[kHeight] = Select(holds, v[kHeight], v[kHeight] * v[kRelease]);
        const auto rises = Rises<F>(v.Input(kTrigger), v[kTriggered]);
        v[kCount] = Select(rises, v[kLengthAsFloat], count - KeepIf(holds, F(1.0f)));
        v[kHeight] = Select(rises, F(1.0f), v[kHeight]);
        v[kOut] = v[kHeight] * v.Input(kLevel);
    }
};

struct DecayEnvelope : TriggerEnvelope {
    enum Word { kDecay = 1, kTriggered, kHeight, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const auto rises = Rises<F>(v.Input(kTrigger), v[kTriggered]);
        v[kHeight] = Select(rises, F(1.0f), v[kHeight] * v[kDecay]);
        v[kOut] = v[kHeight] * v.Input(kLevel);
    }
};

// The attack starts from where the envelope is.
struct AttackDecayEnvelope : TriggerEnvelope {
    enum Word { kDecay = 1, kTriggered, kAttack, kAttacking, kHeight, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F zero(0.0f), one(1.0f);
        const auto attacks = Rises<F>(v.Input(kTrigger), v[kTriggered]) || v[kAttacking] != zero;
        const F risen = v[kHeight] + v[kAttack];
        const auto arrives = attacks && risen > one;
        v[kAttacking] = KeepIf(attacks && !arrives, one);
        v[kHeight] = Select(attacks, Min(risen, one), v[kHeight] * v[kDecay]);
        v[kOut] = v[kHeight] * v.Input(kLevel);
    }
};
