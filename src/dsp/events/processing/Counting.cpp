#include "dsp/Floats.h"
#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "engine/routines/Routines.h"

// Sums, counters and dividers. When an ensemble starts or changes, its sources send their values again: such a repeat
// must not count.

static int32_t Rounded(float x) { return TruncToInt32(std::round(x)); }

// Remembers the value in the word and tells whether it is only the last one once more.
static bool IsRepeat(EventVoice v, int word, float value) {
    const bool same = v[word] == value;
    v[word] = value;
    return same && v.IsReplay();
}

// ---- Accumulator and Counter

enum { kTotal, kLastSet };

// What is no number would stay in the total for ever.
static float Finite(float x) { return std::isfinite(x) ? x : 0; }

static void Add(EventVoice v, float x) { v.Send(kTotal, Finite(v[kTotal]) + (v.IsReplay() ? 0 : Finite(x))); }
static void SetTotal(EventVoice v, float x) { v.Send(kTotal, IsRepeat(v, kLastSet, x) ? v[kTotal] : x); }

template <int step>
static void Count(EventVoice v, float x) {
    if (x > 0) v.Send(kTotal, Finite(v[kTotal]) + static_cast<float>(v.IsReplay() ? 0 : step));
}

// ---- Frequency Divider: high for the first part of every N triggers

enum { kPulse };
enum { kNumber, kWidth, kTrigger };

static void DividerTrigger(EventVoice v, float x) {
    const int32_t number = std::max(Rounded(v.Input(kNumber)), 1);
    if (!(x > 0)) {
        if (number == 1 && v[kPulse] != 0) v.Send(kPulse, 0);
        return;
    }
    if (v.IsReplay()) return;
    const int32_t high =
        std::clamp(Rounded(static_cast<float>(number) * (v.Input(kWidth) + 1) / 2), 1, std::max(1, number - 1));
    const int32_t count = v.Place().TakeStep(v, number);
    if (count == 0)
        v.Send(kPulse, x);
    else if (count >= high && v[kPulse] != 0)  // the width may have been turned
        v.Send(kPulse, 0);
}
static void DividerReset(EventVoice v, float x) {
    if (x > 0 && !v.IsReplay()) v.Place().BeginAnew();
}
static void EndPulse(EventVoice v, float) {
    const bool followsClock = v.Place().mMoves || v.Place().mDistance;
    if (followsClock && v[kPulse] != 0) v.Send(kPulse, 0);
}

// ---- Value: sends its input when triggered

static void SendValue(EventVoice v, float x) {
    enum { kValue, kLastTrigger };
    if (x > 0) v.Send(kValue, IsRepeat(v, kLastTrigger, x) ? v[kValue] : v.Input(0));
}

static const HandlerRegistration handlers{
    {HandlerId::kDividerTrigger, VoiceHandler<DividerTrigger>},
    {HandlerId::kDividerReset, VoiceHandler<DividerReset>},
    {HandlerId::kAccumulatorIn, VoiceHandler<Add>},
    {HandlerId::kAccumulatorSet, VoiceHandler<SetTotal>},
    {HandlerId::kCounterUp, VoiceHandler<Count<1>>},
    {HandlerId::kCounterDown, VoiceHandler<Count<-1>>},
    {HandlerId::kCounterSet, VoiceHandler<SetTotal>},
    {HandlerId::kValueTrigger, VoiceHandler<SendValue>},
};
static const KernelRegistration dividerPlaces{{ModuleType::kEventDivider, {}, VoiceStatesOf<SongPlace>::Make}};
static const RoutineRegistration dividerRoutines{
    {.type = ModuleType::kEventDivider, .clockRest = RunAllVoices<EndPulse>, .songClock = kTrigger}};
