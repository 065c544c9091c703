#pragma once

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
        if (!(x > 0)) return;
        v.Send(kOut, v.Input(kLevel));
        v[kPhase] = -1;
        v[kRest] = 0;
    }
};

// Plays its levels one after the other, one for each rise of the clock.
template <int steps>
struct StepSequencer {
    enum Input { kClock, kReset, kGateLevel, kStep1, kNumInputs = kStep1 + steps };
    enum Word { kOut, kGate, kStep, kClockHigh, kResetHigh, kNext, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        const bool resets = v.Input(kReset) > 0;
        if (resets && !v.Int(kResetHigh)) v.Int(kNext) = 0;
        v.Int(kResetHigh) = resets;

        const bool high = v.Input(kClock) > 0;
        if (high == (v.Int(kClockHigh) != 0)) return;
        v.Int(kClockHigh) = high;
        if (!high) {
            Sender(v).Send(kGate, 0, 1);
            return;
        }
        const int32_t step = v.Int(kNext);
        v.Int(kNext) = (step + 1) % steps;
        Sender(v).Send(kOut, v.Input(kStep1 + step), 0);
        Sender(v).Send(kGate, v.Input(kGateLevel), 1);
        Sender(v).Send(kStep, static_cast<float>(step + 1), 2);
    }
};

// ---- From signals to events

// Sends its level each time the trigger rises.
struct TriggerToEvent {
    enum Input { kTrigger, kLevel, kNumInputs };
    enum Word { kOut, kHigh, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        const bool high = v.Input(kTrigger) > 0, rises = high && !v.Int(kHigh);
        v.Int(kHigh) = high;
        if (rises) Sender(v).Send(kOut, v.Input(kLevel));
    }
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
        if (open == (v.Int(kOpen) != 0)) return;
        v.Int(kOpen) = open;
        Sender(v).Send(kOut, open ? v.Input(kLevel) : 0);
    }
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

    static void SendFirst(EventVoice v, float x) { v.Send(kOut, x, 0); }
};
