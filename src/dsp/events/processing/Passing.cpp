#include "dsp/Floats.h"
#include "engine/routines/Routines.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"

// Modules that pass events on: moved by chance, bent, sorted, filtered or in order.

static void Randomize(EventVoice v, float x) {
    enum { kOut, kStray, kLastIn };
    if (!(v.IsReplay() && v[kLastIn] == x)) v[kStray] = v.Input(0) * (2 * NextRandomUnit(*v.Module()->mpInstr) - 1);
    v[kLastIn] = x;
    v.Send(kOut, x + v[kStray]);
}

// Straight lines between the levels at equal distances.
template <int segments>
static void Bend(EventVoice v, float x) {
    const float position = std::clamp(x, 0.0f, 1.0f) * segments;
    const int i = std::min(TruncToInt32(position), segments - 1);
    v.Send(0, v.Input(i) + (v.Input(i + 1) - v.Input(i)) * (position - static_cast<float>(i)));
}

static void Separate(EventVoice v, float x) {
    const int side = x > v.Input(0) ? 1 : 0;
    v.Send(side, x, side);
}

// Drops what hardly differs from the last event, but not the 0 that closes a gate.
enum { kPassed, kTolerance };
static void FilterStep(EventVoice v, float x) {
    const bool isClose = std::fabs(x - v[kPassed]) <= v[kTolerance];  // nothing is close to what is no number
    const bool ends = x == 0 && v[kPassed] > 0;
    if (!isClose || ends || v.IsReplay()) v.Send(kPassed, x);
}
static void SetTolerance(EventVoice v, float x) { v[kTolerance] = std::fabs(x); }

static void SendInOrder(EventVoice v, float x) {
    for (int i = 0; i < 3; ++i) v[i] = x;
    for (int i = 0; i < 3; ++i) v.SendOnly(x, i);
}
// With a wire the value comes once more when everything else is in place.
static void Start(EventVoice v, float x) {
    if (v.Module()->mppInPort[0]->IsFed())
        v.Send(0, x);
    else
        SendInOrder(v, x);
}

static const HandlerRegistration handlers{
    {HandlerId::kControlShaper1, VoiceHandler<Bend<2>>},  {HandlerId::kControlShaper2, VoiceHandler<Bend<3>>},
    {HandlerId::kControlShaper3, VoiceHandler<Bend<4>>},  {HandlerId::kSeparator, VoiceHandler<Separate>},
    {HandlerId::kRandomizer, VoiceHandler<Randomize>},    {HandlerId::kOrder, VoiceHandler<SendInOrder>},
    {HandlerId::kStepFilterIn, VoiceHandler<FilterStep>}, {HandlerId::kStepFilterTolerance, VoiceHandler<SetTolerance>},
};
static const RoutineRegistration routines{{.type = ModuleType::kOrder, .start = VoiceHandler<Start>}};
