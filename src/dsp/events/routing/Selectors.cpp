#include "dsp/events/InputFamily.h"
#include "dsp/kernels/routing/Position.h"
#include "engine/GrowingPorts.h"
#include "engine/routines/Routines.h"
#include "model/graph/TSModul.h"

// Selector, Distributor, Routers and Relay on events. With a curve a position fades between two neighbours.

constexpr int kMost = 16;  // signals
enum Curve { kLinear = 0, kSine = 1, kNone = 3 };

static int CurveOf(const TSModul* module) { return module->mOptionBits & TSModul::kModeMask; }
static bool IsAudio(const TSModul* module) { return module->mAdaptState == TSModul::kAudio; }

static int IndexAt(EventVoice v, float position, int count) {
    if (count == 1) return 0;
    return v.Module()->GetOptionFlag() ? WrapPosition(position, count).index : ClippedIndex(position, count);
}

struct Fade {
    int first, second;
    float firstGain, secondGain;
};
static Fade FadeAt(EventVoice v, float position, int count) {
    if (count == 1) return {0, 0, 1, 0};
    const Neighbours at =
        v.Module()->GetOptionFlag() ? WrappedNeighbours(position, count) : ClippedNeighbours(position, count);
    const float f = at.fraction;
    if (CurveOf(v.Module()) == kSine) return {at.first, at.second, SineCrossfadeGain(f), SineCrossfadeGain(1 - f)};
    return {at.first, at.second, 1 - f, f};
}

// ---- One of many inputs. Each keeps its last value.

namespace Switch {
enum Word { kOut, kSelected, kInputs };

static void SetPosition(EventVoice v, float position) {
    const int32_t selected = IndexAt(v, position, v.Record()->mNumStateWords - kInputs);
    v.Get<int32_t>(kSelected) = selected;
    v.Send(kOut, v[kInputs + selected]);
}
template <int input>
struct In {
    static void Handle(EventVoice v, float x) {
        v[kInputs + input] = x;
        if (v.Get<int32_t>(kSelected) == input) v.Send(kOut, x);
    }
};
}  // namespace Switch

namespace Scanner {
enum Word { kOut, kFirst, kSecond, kFirstGain, kSecondGain, kInputs };

static void SendMix(EventVoice v) {
    v.Send(kOut,
           v[kInputs + v.Get<int32_t>(kFirst)] * v[kFirstGain] + v[kInputs + v.Get<int32_t>(kSecond)] * v[kSecondGain]);
}
static void SetPosition(EventVoice v, float position) {
    const Fade fade = FadeAt(v, position, v.Record()->mNumStateWords - kInputs);
    v.Get<int32_t>(kFirst) = fade.first;
    v.Get<int32_t>(kSecond) = fade.second;
    v[kFirstGain] = fade.firstGain;
    v[kSecondGain] = fade.secondGain;
    SendMix(v);
}
template <int input>
struct In {
    static void Handle(EventVoice v, float x) {
        v[kInputs + input] = x;
        if (v.Get<int32_t>(kFirst) == input || v.Get<int32_t>(kSecond) == input) SendMix(v);
    }
};
}  // namespace Scanner

static EventHandlerPair ChooseSelector(const TSModul* module, int32_t id) {
    if (IsAudio(module)) return {};
    const bool switches = CurveOf(module) == kNone;
    if (id == HandlerId::kSelectorPosition)
        return switches ? BothHandlers<Switch::SetPosition>() : BothHandlers<Scanner::SetPosition>();
    return switches ? HandlerOfInput<Switch::In, kMost>(id - HandlerId::kFirstSelectorIn)
                    : HandlerOfInput<Scanner::In, kMost>(id - HandlerId::kFirstSelectorIn);
}

// ---- One of many outputs. Those that the signal leaves get a 0 first.

namespace Distributor {
enum Word { kIn, kSelected, kOutputs };

static void SetPosition(EventVoice v, float position) {
    const int32_t selected = IndexAt(v, position, v.Record()->mNumStateWords - kOutputs);
    const int32_t last = v.Get<int32_t>(kSelected);
    if (selected != last) v.Send(kOutputs + last, 0, last);
    v.Get<int32_t>(kSelected) = selected;
    v.Send(kOutputs + selected, v[kIn], selected);
}
static void SetSignal(EventVoice v, float x) {
    const int32_t selected = v.Get<int32_t>(kSelected);
    v[kIn] = x;
    v.Send(kOutputs + selected, x, selected);
}
}  // namespace Distributor

namespace Panner {
enum Word { kIn, kFirst, kSecond, kFirstGain, kSecondGain, kOutputs };

static int32_t CountOf(EventVoice v) { return v.Record()->mNumStateWords - kOutputs; }

static void SendPair(EventVoice v) {
    const int32_t first = v.Get<int32_t>(kFirst), second = v.Get<int32_t>(kSecond);
    const float firstValue = v[kFirstGain] * v[kIn], secondValue = v[kSecondGain] * v[kIn];
    v.Send(kOutputs + first, firstValue, first);
    v.Send(kOutputs + second, secondValue, second);
}
static void SetPosition(EventVoice v, float position) {
    if (CountOf(v) == 1) return v.Send(kOutputs, v[kIn]);
    const Fade fade = FadeAt(v, position, CountOf(v));
    const int32_t first = v.Get<int32_t>(kFirst), second = v.Get<int32_t>(kSecond);
    if (fade.first != first) {
        if (first != fade.second) v.Send(kOutputs + first, 0, first);
        if (second != fade.first) v.Send(kOutputs + second, 0, second);
    }
    v.Get<int32_t>(kFirst) = fade.first;
    v.Get<int32_t>(kSecond) = fade.second;
    v[kFirstGain] = fade.firstGain;
    v[kSecondGain] = fade.secondGain;
    SendPair(v);
}
static void SetSignal(EventVoice v, float x) {
    v[kIn] = x;
    if (CountOf(v) == 1)
        v.Send(kOutputs, x);
    else
        SendPair(v);
}
}  // namespace Panner

static EventHandlerPair ChooseDistributor(const TSModul* module, int32_t id) {
    if (IsAudio(module)) return {};
    if (CurveOf(module) == kNone)
        return id == HandlerId::kDistributorPosition ? BothHandlers<Distributor::SetPosition>()
                                                     : BothHandlers<Distributor::SetSignal>();
    return id == HandlerId::kDistributorPosition ? BothHandlers<Panner::SetPosition>()
                                                 : BothHandlers<Panner::SetSignal>();
}

// ---- Routers: a new position says nothing, it only chooses the way of the next event. But a gate ends what it has
// started, wherever the position is by now.

// Many to one. The control of a Router decides which of the two is heard.
enum { kControl = Switch::kSelected, kLastInput, kLastIsGate };  // 0: none yet
static int32_t ChosenInput(EventVoice v) {
    if (v.Type() == ModuleType::kRouterM1) return 1 + v.Get<int32_t>(Switch::kSelected);
    return v[kControl] > 0 ? 1 : 2;
}
static void SetControl(EventVoice v, float x) { v[kControl] = x; }
static void SetManyToOne(EventVoice v, float position) {
    v.Get<int32_t>(Switch::kSelected) = IndexAt(v, position, v.Module()->mNumInPorts - 1);
}
template <int input>
static void PassRouted(EventVoice v, float x) {
    int32_t& last = v.Get<int32_t>(kLastInput);
    const bool isSounding = v[Switch::kOut] != 0;
    if (input != ChosenInput(v) && (input != last || !isSounding || !v.EndsGate(x, input))) return;
    if (v.IsReplay() && v.IsEdit() && input != last && isSounding && v[kLastIsGate] != 0)
        return;  // a wire that comes ends no note
    last = input;
    v[kLastIsGate] = v.EndsGate(0, input);
    v.Send(Switch::kOut, x);
}
static void FollowRouterInputs(EventVoice v, const ModuleRuntimeRecord&) {
    int32_t& last = v.Get<int32_t>(kLastInput);
    const int32_t wasOpen = ChosenInput(v), wasLast = last;
    HearControl(v);
    const int32_t isOpen = ChosenInput(v);
    if ((wasLast == wasOpen || wasLast == 0) &&
        FindMovedInput(*v.Module(), wasOpen) != isOpen) {  // the position means another one now
        v[Switch::kOut] = ReadInput(v, isOpen).value_or(v[Switch::kOut]);
        v[kLastIsGate] = v.EndsGate(0, isOpen);
        last = isOpen;
    } else if (wasLast > 0) {
        last = FindMovedInput(*v.Module(), wasLast);
        if (v[kLastIsGate] != 0 && (last < 0 || ReadInput(v, last) == 0)) v[Switch::kOut] = 0;
    }
}
static const HandlerRegistration routerHandlers{
    {HandlerId::kRouter12Control, BothHandlers<SetControl>()},
    {HandlerId::kFirstRouter12In, BothHandlers<PassRouted<1>>()},
    {HandlerId::kFirstRouter12In + 1, BothHandlers<PassRouted<2>>()},
};

template <int way>
struct ManyToOneIn {
    static constexpr auto Handle = PassRouted<1 + way>;
};
static EventHandlerPair ChooseManyToOne(const TSModul*, int32_t id) {
    return id == HandlerId::kRouterM1Position ? BothHandlers<SetManyToOne>()
                                              : HandlerOfInput<ManyToOneIn, kMost>(id - HandlerId::kFirstRouterM1In);
}

enum { kWay, kFirstWay };
static void SetOneToMany(EventVoice v, float position) {
    v.Get<int32_t>(kWay) = IndexAt(v, position, v.Record()->mNumStateWords - kFirstWay);
}
static void PassToOne(EventVoice v, float x) {
    const int32_t ways = v.Record()->mNumStateWords - kFirstWay;
    const int32_t way = std::min(v.Get<int32_t>(kWay), ways - 1);  // some may have just gone
    for (int32_t other = 0; v.EndsGate(x, 1) && other < ways; ++other)
        if (other != way && v[kFirstWay + other] != 0) v.Send(kFirstWay + other, 0, other);
    v.Send(kFirstWay + way, x, way);
}
static void FollowRouterOutputs(EventVoice v, const ModuleRuntimeRecord& old) {
    const TSModul& module = *v.Module();
    const TOutPort* const wasOpen = old.mpOutputLists[v.Get<int32_t>(kWay)].output;
    HearControl(v);
    const int32_t way = std::min(v.Get<int32_t>(kWay), module.mNumOutPorts - 1);
    if (module.mppOutPort[way] == wasOpen) return;
    for (int32_t i = 0; i < module.mNumOutPorts; ++i)
        if (module.mppOutPort[i] == wasOpen) v[kFirstWay + i] = 0;
    v[kFirstWay + way] = ReadInput(v, 1).value_or(0);
}
static EventHandlerPair ChooseOneToMany(const TSModul*, int32_t id) {
    return id == HandlerId::kRouter1MPosition ? BothHandlers<SetOneToMany>() : BothHandlers<PassToOne>();
}

// ---- Relay: the upper input while the control is above 0, else the lower one, or 0 without one

template <int input>
struct RelayIn {
    enum { kOut, kControl, kUpper, kLower };
    static void Handle(EventVoice v, float x) {
        v[kControl + input] = x;
        const bool hasLower = v.Record()->mNumStateWords > kLower;
        v.Send(kOut, v[kControl] > 0 ? v[kUpper] : hasLower ? v[kLower] : 0);
    }
};
static EventHandlerPair ChooseRelay(const TSModul* module, int32_t id) {
    return IsAudio(module) ? EventHandlerPair{} : HandlerOfInput<RelayIn, 3>(id - HandlerId::kRelayControl);
}

static const RoutineRegistration routines{
    {.type = ModuleType::kSelector, .followPorts = HearAllInputs},
    {.type = ModuleType::kDistributor, .followPorts = HearAllInputs},
    {.type = ModuleType::kRelay, .followPorts = HearAllInputs},
    {.type = ModuleType::kRouterM1, .followPorts = FollowRouterInputs, .choosesWay = true},
    {.type = ModuleType::kRouter1M, .followPorts = FollowRouterOutputs, .choosesWay = true},
    {.type = ModuleType::kRouter12, .followPorts = FollowRouterInputs, .choosesWay = true}};
static const HandlerChoice selector{ModuleType::kSelector, ChooseSelector};
static const HandlerChoice distributor{ModuleType::kDistributor, ChooseDistributor};
static const HandlerChoice manyToOne{ModuleType::kRouterM1, ChooseManyToOne};
static const HandlerChoice oneToMany{ModuleType::kRouter1M, ChooseOneToMany};
static const HandlerChoice relay{ModuleType::kRelay, ChooseRelay};
