#pragma once

#include <cmath>
#include <utility>

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "engine/OutputConnectionList.h"
#include "model/graph/TSModul.h"

// What sends events at moments that it finds between samples. Single voices only.

template <class Voice>
EventVoice Sender(Voice v) {
    return EventVoice(v.Record(), v.Index(), kAudioContext);
}

// Moves a phase on by a step. What rounding keeps from it is added to the next step, or clocks would drift.
template <class Voice>
float Advance(Voice v, int phase, int rest, float step) {
    const float before = v[phase], wanted = step + v[rest];
    v[phase] = before + wanted;
    v[rest] = wanted - (v[phase] - before);
    return v[phase];
}

// Sends its level and 0 in turn.
struct ClockOsc {
    enum Input { kWidth, kLevel, kNumInputs };
    enum Word { kOut, kPhase, kStep, kRest, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        const float phase = Advance(v, kPhase, kRest, v[kStep]);
        if (phase > 1) {
            v[kPhase] = phase - 2;
            Sender(v).Send(kOut, v.Input(kLevel));
        } else if (v[kOut] != 0 && phase > v.Input(kWidth)) {
            Sender(v).Send(kOut, 0);
        }
    }

    static void SetFrequency(EventVoice v, float hertz) { v[kStep] = Min(std::fabs(hertz * v.Rate()), 1.0f); }
    static void Sync(EventVoice v, float x) {
        const int32_t settled = v.Record()->mSettledVoices;
        if (!(x > 0) || (v.IsReplay() && settled && v.Index() >= settled)) return;  // a new voice is in step already
        v.Send(kOut, v.Input(kLevel));
        v[kPhase] = -1;
        v[kRest] = 0;
    }
    static void JoinVoice(EventVoice v) {
        for (const int word : {kPhase, kRest}) v[word] = *v.Record()->Word(word);  // in step with the others
    }
};

// Whether a signal was above 0. A voice that comes new beside others hasn't seen its signal: that is high already for
// the others, so it is no news.
enum Seen : int32_t { kWasLow, kWasHigh, kUnseen };

// Whether the signal has crossed 0 since the last sample.
template <class Voice>
bool Crosses(Voice v, int word, bool high) {
    const int32_t last = v.Int(word);
    if (last == high) return false;
    v.Int(word) = high;
    return last != kUnseen;
}

// Plays its levels one after the other, one for each rise of the clock.
template <int steps>
struct StepSequencer {
    enum Input { kClock, kReset, kGateLevel, kStep1, kNumInputs = kStep1 + steps };
    enum Word { kOut, kGate, kStep, kClockHigh, kResetHigh, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        const bool resets = v.Input(kReset) > 0, high = v.Input(kClock) > 0;
        if (Crosses(v, kResetHigh, resets) && resets) Sender(v).Place().BeginAnew();
        if (!Crosses(v, kClockHigh, high)) return;
        if (!high) {
            Sender(v).Send(kGate, 0, 1);
            return;
        }
        const int32_t step = Sender(v).Place().TakeStep(Sender(v), steps);
        Sender(v).Send(kOut, v.Input(kStep1 + step), 0);
        Sender(v).Send(kGate, v.Input(kGateLevel), 1);
        Sender(v).Send(kStep, static_cast<float>(step + 1), 2);
    }

    static void JoinVoice(EventVoice v) { v.Get<int32_t>(kClockHigh) = v.Get<int32_t>(kResetHigh) = kUnseen; }
};

// ---- From signals to events

// Sends its level each time the trigger rises.
struct TriggerToEvent {
    enum Input { kTrigger, kLevel, kNumInputs };
    enum Word { kOut, kHigh, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        const bool high = v.Input(kTrigger) > 0;
        if (Crosses(v, kHigh, high) && high) Sender(v).Send(kOut, v.Input(kLevel));
    }

    static void JoinVoice(EventVoice v) { v.Get<int32_t>(kHigh) = kUnseen; }
};

// Sends its level all the time, as often as the frequency says.
struct PermanentToEvent {
    enum Input { kFrequency, kLevel, kNumInputs };
    enum Word { kOut, kPhase, kRest, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        const float phase = Advance(v, kPhase, kRest, v.Input(kFrequency) * v.Rate());
        if (!(phase > 1)) return;
        v[kPhase] = phase - 2;
        Sender(v).Send(kOut, v.Input(kLevel));
    }
};

// Also sends a 0 when the signal falls.
struct SignalToGate {
    enum Input { kIn, kLevel, kNumInputs };
    enum Word { kOut, kOpen, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        const bool open = v.Input(kIn) > 0;
        if (Crosses(v, kOpen, open)) Sender(v).Send(kOut, open ? v.Input(kLevel) : 0);
    }

    static void JoinVoice(EventVoice v) { v.Get<int32_t>(kOpen) = kUnseen; }
};

// Counts the samples between two triggers.
struct Timer {
    enum Input { kNumInputs };
    enum Word { kTime, kFrequency, kSamples, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        v.Int(kSamples) = static_cast<int32_t>(static_cast<uint32_t>(v.Int(kSamples)) + 1);
    }

    static void Trigger(EventVoice v, float x) {
        if (!(x > 0)) return;
        const float ms = static_cast<float>(v.Get<uint32_t>(kSamples)) * v.Rate();
        v.Get<uint32_t>(kSamples) = 0;
        v.Send(kTime, ms, 0);
        if (ms > 0) v.Send(kFrequency, 1000 / ms, 1);
    }

    // The time that has passed stays the same in other samples.
    static void FollowRate(TSModul& module, float before) {
        const ModuleRuntimeRecord& record = *module.mpMem;
        for (int32_t voice = 0; record.mpState && voice < record.mNumVoices; ++voice) {
            uint32_t& samples = record.Word<uint32_t>(kSamples)[voice];
            samples = static_cast<uint32_t>(std::llround(samples * double{before} / record.mRateConstant));
        }
    }
};

// ---- Answers one event with a row of them

struct Iteration {
    enum Input { kIncrement, kNumber, kBreak, kNumInputs };
    enum Word { kOut, kGate, kPerSecond, kRunning, kLeft, kStep, kPhase, kNumWords };
    static constexpr float kMaxRow = 65536;

    template <class Voice>
    static void Render(Voice v) {
        if (!(v[kRunning] > 0)) return;
        v[kPhase] += v.Record()->template Word<float>(kPerSecond)[0] * v.Rate();  // kept by the first voice
        while (v[kPhase] > 1) {
            if (v[kLeft] < 1 || v.Input(kBreak) > 0) {
                v[kRunning] = 0;
                Sender(v).Send(kGate, 0, 1);
                return;
            }
            v[kPhase] -= 1;
            v[kLeft] -= 1;
            Sender(v).Send(kOut, v[kOut] + v[kStep], 0);
        }
    }

    static void Start(EventVoice v, float x) {
        if (v.IsEdit()) return SendFirst(v, x);
        v.Send(kGate, 1, 1);
        v.Send(kOut, x, 0);
        v[kStep] = v.Input(kIncrement);
        v[kLeft] = v.Input(kNumber);
        v[kPhase] = 0;
        v[kRunning] = 1;
    }

    static void RunAtOnce(EventVoice v, float x) {
        const EventCascade row;  // also when no wire has called
        const float step = v.Input(kIncrement);
        v.Send(kGate, 1, 1);
        v.Send(kOut, x, 0);
        for (float left = Min(v.Input(kNumber), kMaxRow); left >= 1 && !(v.Input(kBreak) > 0) && !row.IsStopped();
             --left) {
            // A step counts even when it reaches no event input, as in the last of several Iterations.
            if (row.Count())
                v.Send(kOut, v[kOut] + step, 0);
            else
                MarkModuleLooped(v.Module());
        }
        v.Send(kGate, 0, 1);
    }

    // Without its limit a row that runs has ended.
    static void FollowLimit(EventVoice v, const ModuleRuntimeRecord&) {
        if (v.Record()->mNumStateWords <= kRunning) v[kGate] = 0;
    }

    // The value alone, in place of the row that runs or has run.
    static void SendFirst(EventVoice v, float x) {
        if (v.Record()->mNumStateWords > kPhase) {  // else it runs at once
            if (v[kRunning] > 0) v.Send(kGate, 0, 1);
            v[kRunning] = v[kPhase] = 0;
        }
        v.Send(kOut, x, 0);
    }
};
