/*
 * Switches, fades and routes events between many inputs and outputs. Selector, Distributor and
 * Relay keep their inputs in the voice's state words, so a new position or control can send at
 * once what arrived earlier. Merge and the many-to-one Routers share the code in ManyToOne, which
 * keeps who spoke last and whose gate is open, and compares times to decide after an edit whose
 * value counts. The one-to-many Router remembers what it sent each way. For the Routers a position
 * only steers later events. The number of signals mostly follows from the number of state words.
 */
#include <cmath>
#include <utility>

#include "dsp/events/InputFamily.h"
#include "dsp/kernels/routing/Position.h"
#include "engine/GrowingPorts.h"
#include "engine/routines/Routines.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

// Selector, Distributor, Merge, Routers and Relay on events. With a curve a position fades between two neighbours.

constexpr int kMost = 16;  // signals
enum Curve { kLinear = 0, kSine = 1, kNone = 3 };

static int CurveOf(const TSModul* module) { return module->mOptionBits & TSModul::kModeMask; }
static bool IsAudio(const TSModul* module) { return module->mAdaptState == TSModul::kAudio; }

// With the option flag a position beyond the ends wraps round, without it the position stops
// there. A single signal needs neither.
static int IndexAt(EventVoice v, float position, int count) {
    if (count == 1) return 0;
    return v.Module()->GetOptionFlag() ? WrapPosition(position, count).index : ClippedIndex(position, count);
}

struct Fade {
    int first, second;
    float firstGain, secondGain;
};
// The gains belong to the two indices in order: a fraction of 0.25 gives 0.75 and 0.25 on the
// straight curve. A single signal is both neighbours, with all the gain on the first.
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
// The inputs fill the rest of the words, so a record of 6 words has 4 inputs.
enum Word { kOut, kSelected, kInputs };

static void SetPosition(EventVoice v, float position) {
    const int32_t selected = IndexAt(v, position, v.Record()->mNumStateWords - kInputs);
    // The index lies in its word as an integer, not as a float. Read it with the same type.
    v.Get<int32_t>(kSelected) = selected;
    v.Send(kOut, v[kInputs + selected]);
}
template <int input>
struct In {
    static void Handle(EventVoice v, float x) {
        // Stored even when the input is not selected, since SetPosition sends the stored value
        // later.
        v[kInputs + input] = x;
        if (v.Get<int32_t>(kSelected) == input) v.Send(kOut, x);
    }
};
}  // namespace Switch

namespace Scanner {
// Both indices and both gains are kept, so that an input event can be mixed without working out
// the position again.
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
        // An event at any other input changes nothing in the mix and stays silent until the
        // position reaches it.
        if (v.Get<int32_t>(kFirst) == input || v.Get<int32_t>(kSecond) == input) SendMix(v);
    }
};
}  // namespace Scanner

// The position has its own id and must be sorted out first, as the rest of the ids are turned into
// input numbers by subtraction. Without a curve the Switch is used, else the Scanner; their word
// layouts differ, so both handlers must come from the same one.
static EventHandler ChooseSelector(const TSModul* module, int32_t id) {
    if (IsAudio(module)) return {};
    const bool switches = CurveOf(module) == kNone;
    if (id == HandlerId::kSelectorPosition)
        return switches ? VoiceHandler<Switch::SetPosition> : VoiceHandler<Scanner::SetPosition>;
    return switches ? HandlerOfInput<Switch::In, kMost>(id - HandlerId::kFirstSelectorIn)
                    : HandlerOfInput<Scanner::In, kMost>(id - HandlerId::kFirstSelectorIn);
}

// ---- One of many outputs. Those that the signal leaves get a 0 first.

namespace Distributor {
enum Word { kIn, kSelected, kOutputs };

static void SetPosition(EventVoice v, float position) {
    const int32_t selected = IndexAt(v, position, v.Record()->mNumStateWords - kOutputs);
    const int32_t last = v.Get<int32_t>(kSelected);
    // A position that stays on the same output sends no 0 between, only the signal again.
    if (selected != last) v.Send(kOutputs + last, 0, last);
    v.Get<int32_t>(kSelected) = selected;
    v.Send(kOutputs + selected, v[kIn], selected);
}
static void SetSignal(EventVoice v, float x) {
    const int32_t selected = v.Get<int32_t>(kSelected);
    // Kept for SetPosition, which takes the signal along to the next output.
    v[kIn] = x;
    v.Send(kOutputs + selected, x, selected);
}
}  // namespace Distributor

namespace Panner {
enum Word { kIn, kFirst, kSecond, kFirstGain, kSecondGain, kOutputs };

static int32_t CountOf(EventVoice v) { return v.Record()->mNumStateWords - kOutputs; }

static void SendPair(EventVoice v) {
    const int32_t first = v.Get<int32_t>(kFirst), second = v.Get<int32_t>(kSecond);
    // Both products are taken before either is sent, so the pair comes from one signal and one set
    // of gains.
    const float firstValue = v[kFirstGain] * v[kIn], secondValue = v[kSecondGain] * v[kIn];
    v.Send(kOutputs + first, firstValue, first);
    v.Send(kOutputs + second, secondValue, second);
}
static void SetPosition(EventVoice v, float position) {
    // A single output gets the signal whole, without pair or gains.
    if (CountOf(v) == 1) return v.Send(kOutputs, v[kIn]);
    const Fade fade = FadeAt(v, position, CountOf(v));
    const int32_t first = v.Get<int32_t>(kFirst), second = v.Get<int32_t>(kSecond);
    // Only outputs outside the new pair need a 0. Going from 1 and 2 to 2 and 3 silences output 1,
    // while 2 merely gets a new gain; going back silences 3. The old pair must be read before it
    // is overwritten below.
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

static EventHandler ChooseDistributor(const TSModul* module, int32_t id) {
    if (IsAudio(module)) return {};
    if (CurveOf(module) == kNone)
        return id == HandlerId::kDistributorPosition ? VoiceHandler<Distributor::SetPosition>
                                                     : VoiceHandler<Distributor::SetSignal>;
    return id == HandlerId::kDistributorPosition ? VoiceHandler<Panner::SetPosition> : VoiceHandler<Panner::SetSignal>;
}

// ---- Many to one: a Merge hears all inputs, a Router one. The output keeps the last event until another comes, or its
// input goes. A new position says nothing, it only chooses the way of the next event. But a gate ends what it has
// started, wherever the position is by now.

namespace ManyToOne {
// The last two are inputs, from 1 on: that which has spoken last, and that whose gate is open. 0: none.
enum Word { kOut, kPosition, kLast, kNote };

// Tells apart the types that share this code: a Merge, a Router with a position and many inputs,
// and a Router with a control and two.
static bool IsMerge(EventVoice v) { return v.Type() == ModuleType::kMerge; }
// Port 0 of a Router is its control, so signals begin at 1: position index 0 means input 1. For
// the two-way Router a control above 0 opens input 1, else input 2.
static bool IsHeard(EventVoice v, int32_t input) {
    if (IsMerge(v)) return true;
    return input == (v.Type() == ModuleType::kRouterM1 ? 1 + v.Get<int32_t>(kPosition) : v[kPosition] > 0 ? 1 : 2);
}

// What an input says, by its place, and when it has begun to: its source said that, or was wired.
static float Hear(EventVoice v, int32_t place) { return place ? ReadInput(v, place - 1).value_or(0) : 0; }
// The later of two times: when the source spoke for this voice, and when the wire was made. No
// place or no wire gives 0, older than anything noted.
static int64_t TimeOf(EventVoice v, int32_t place) {
    const FeedingWireConnection* const feeding = place ? v.Module()->mppInPort[place - 1]->mpFeeding : nullptr;
    return feeding ? std::max(feeding->mpSource->SpokenAt(v.Index()).load(), feeding->mWiredAt) : 0;
}

// What was said last by a gate or by anything else. 0: nobody speaks.
static int32_t FindLast(EventVoice v, bool isGate) {
    const TSModul& module = *v.Module();
    int32_t last = 0;
    // Runs downwards and replaces a find only by a later one, so at equal times the higher place
    // wins.
    for (int32_t place = module.mNumInPorts; place > 0; --place) {
        const TInPort& input = *module.mppInPort[place - 1];
        if (!input.IsFed() || !IsHeard(v, place - 1) || (last && TimeOf(v, place) <= TimeOf(v, last))) continue;
        // In a search for gates only gate inputs count. In a search for values they are left out,
        // except the one whose gate is noted as open.
        if (input.HearsGates(true) != (isGate || place == v.Get<int32_t>(kNote))) continue;
        // A 0 is normally silence. In a search for values it still counts if it comes from a
        // module that sends values, where 0 is a value like others.
        if (Hear(v, place) != 0 || (!isGate && input.GetFeedingOutput()->mpModule->mSendsValues)) last = place;
    }
    return last;
}

// In an edit.
static void Say(EventVoice v, float value) {
    // The output takes over the time of the one it repeats, not the present. So modules behind it
    // that compare times see when it was really said.
    v.Module()->mppOutPort[0]->SpokenAt(v.Index()) = TimeOf(v, v.Get<int32_t>(kLast));
    if (value != v[kOut]) v.Send(kOut, value);
}

// Who has spoken last is gone: now it is who did before. A note goes on while another gate is open. Else it ends, and
// no gate starts one.
static void HearAnother(EventVoice v, bool endsNote) {
    // When a note ends, only gates are searched, and the find becomes the new open note. If there
    // is none, both places become 0, Hear gives 0 and Say closes the gate. Otherwise a plain value
    // is searched for and the note is left alone.
    int32_t& last = v.Get<int32_t>(kLast);
    last = FindLast(v, endsNote);
    if (endsNote) v.Get<int32_t>(kNote) = last;
    Say(v, Hear(v, last));
}

// In an edit inputs tell again what they say. What was said last counts, or a new wire, but not while a note sounds.
static bool IsNews(EventVoice v, int32_t place) {
    const int32_t last = v.Get<int32_t>(kLast);
    // With nobody heard before, or no settled voices, the times alone decide, and equal ones pass.
    if (!last || !v.Record()->mSettledVoices) return TimeOf(v, place) >= TimeOf(v, last);
    const TInPort& input = *v.Module()->mppInPort[place - 1];
    TEnsemble& ensemble = *v.Module()->mpEnsemble;
    // A source other than the one the input's queue knew means a new wire. While undoing or
    // redoing that does not count as new.
    const bool isWired = input.GetFeedingOutput() != input.mpEventQueue->lastSource && !ensemble.IsUndoRedoActive();
    // The new time must be set before the comparisons below, which read it through TimeOf.
    if (isWired) input.mpFeeding->mWiredAt = ensemble.TakeNextTime(v.Context());
    if (last == place) return TimeOf(v, place) >= TimeOf(v, FindLast(v, false));  // it may say an older word again
    // A Merge takes any later word, a Router only a new wire. An open note blocks both.
    return !v.Get<int32_t>(kNote) && (isWired || IsMerge(v)) && TimeOf(v, place) > TimeOf(v, last);
}

// Takes an event at one input, counted from 0, while the stored places count from 1. Normally it
// is sent on; when an edit makes inputs repeat themselves, it may be dropped or lead to another
// speaker.
template <int input>
struct In {
    static void Handle(EventVoice v, float x) {
        constexpr int32_t kPlace = input + 1;
        int32_t &last = v.Get<int32_t>(kLast), &note = v.Get<int32_t>(kNote);
        // An input that is not chosen is ignored, except for the 0 that closes its own gate when
        // it was also the last to speak.
        if (!IsHeard(v, input) && (x != 0 || last != kPlace || note != kPlace)) return;
        if (v.IsReplay() && v.Module()->mpEnsemble->mIsEdit) {
            const bool endsNote = x == 0 && note == kPlace;
            // The repeated event itself is not sent here. If it closes the open gate, or comes
            // from the last speaker, another one is looked up; from anyone else it is dropped.
            if (endsNote || !v.Module()->mppInPort[input]->IsFed() || !IsNews(v, kPlace)) {
                if (endsNote || last == kPlace) HearAnother(v, endsNote);
                return;
            }
        }
        last = kPlace;
        // A 0 clears the open gate. Another value takes the note over only where EndsGate says so
        // for this input; otherwise the noted gate stays as it was.
        if (x == 0 || v.EndsGate(0, input)) note = x == 0 ? 0 : kPlace;
        // The time is noted before the Send, so it is in place when the event goes out.
        if (v.Module()->mpEnsemble->IsEdit(v.Context()))
            v.Module()->mppOutPort[0]->SpokenAt(v.Index()) = TimeOf(v, kPlace);
        v.Send(kOut, x);
    }
};

// Lets through only what differs from the value that was sent last.
template <int input>
struct ChangedIn {
    static void Handle(EventVoice v, float x) {
        // The comparison is with the output, whichever input set it: 0.5 from one input stops 0.5
        // from another. What is no number passes neither test and is dropped.
        if (x < v[kOut] || x > v[kOut]) In<input>::Handle(v, x);
    }
};
// The ids of the signals start at way 0, but the position occupies input 0, so way 0 is In<1>.
template <int way>
using RoutedIn = In<1 + way>;

static void SetControl(EventVoice v, float x) { v[kPosition] = x; }
static void SetPosition(EventVoice v, float position) {
    // The position port is not counted: 5 ports give 4 ways.
    v.Get<int32_t>(kPosition) = IndexAt(v, position, v.Module()->mNumInPorts - 1);
}

static void FollowInputs(EventVoice v, const ModuleRuntimeRecord&) {
    int32_t &last = v.Get<int32_t>(kLast), &note = v.Get<int32_t>(kNote);
    // Must be asked before the places and the control change, as it tells whether the output still
    // rested on an audible input.
    const bool wasHeard = last && IsHeard(v, last - 1), hadNote = note;
    for (int32_t* place : {&last, &note})
        if (*place) *place = FindMovedInput(*v.Module(), *place - 1) + 1;
    // The control is heard again before IsHeard is asked below, so that the answer fits the new
    // ports.
    if (!IsMerge(v)) HearControl(v);
    const bool endsNote = hadNote && !note;
    // The output changes only if the input of the open note is gone, or the last speaker was heard
    // and is no longer.
    if (endsNote || (wasHeard && !(last && IsHeard(v, last - 1)))) HearAnother(v, endsNote);
}

static void JoinOthers(EventVoice v) {
    // In a Merge the joining voice takes the last speaker from the first voice. Routers keep their
    // own.
    if (IsMerge(v)) v.Get<int32_t>(kLast) = *v.Record()->Word<int32_t>(kLast);
}

enum Noted { kHeard, kSaid, kSpeaker, kOpenGate };
// Writes four values in the order of Noted, by which SayAgain reads them. Keep both in step.
static void NotePast(EventVoice v, std::vector<float>& past) {
    const int32_t last = v.Get<int32_t>(kLast), note = v.Get<int32_t>(kNote);
    past.insert(past.end(), {Hear(v, last), v[kOut], static_cast<float>(last), static_cast<float>(note)});
}

// Who had spoken last does so again, unless another has since who is still there.
static void SayAgain(EventVoice v, const float* past, int64_t stepTime) {
    int32_t &last = v.Get<int32_t>(kLast), &note = v.Get<int32_t>(kNote);
    // If the noted speaker has said nothing since the step, someone else may have, so a Merge
    // searches anew.
    if (IsMerge(v) && TimeOf(v, last) <= stepTime) last = FindLast(v, false);
    // Whoever spoke after the step stands. A Router keeps its output and only takes over the time.
    if (TimeOf(v, last) > stepTime) return Say(v, IsMerge(v) ? Hear(v, last) : v[kOut]);
    last = static_cast<int32_t>(past[kSpeaker]);
    note = static_cast<int32_t>(past[kOpenGate]);
    const float heard = Hear(v, last);
    // The gate that was open then is closed by now, so the note ends as if it had closed here.
    if (last && last == note && heard == 0) return HearAnother(v, true);
    if (Hear(v, note) == 0) note = 0;
    // If the source now says something else and is heard, that counts, otherwise what was sent at
    // the time. The two can differ, as a Router goes on holding a value after its position has
    // moved.
    Say(v, heard != past[kHeard] && IsHeard(v, last - 1) ? heard : past[kSaid]);
}

static TypeRoutines RoutinesFor(int32_t type) {
    constexpr Past kPast{NotePast, SayAgain};
    return {.type = type,
            .joinVoice = JoinOthers,
            .followPorts = FollowInputs,
            .past = kPast,
            .notesTime = true,
            .choosesWay = true};
}

// Only the Router with many inputs is served here. The two-way Router and the Merges are
// registered by id below.
static EventHandler Choose(const TSModul*, int32_t id) {
    return id == HandlerId::kRouterM1Position ? VoiceHandler<SetPosition>
                                              : HandlerOfInput<RoutedIn, kMost>(id - HandlerId::kFirstRouterM1In);
}
static const HandlerRegistration handlers{
    {HandlerId::kRouter12Control, VoiceHandler<SetControl>},
    {HandlerId::kFirstRouter12In, VoiceHandler<In<1>::Handle>},
    {HandlerId::kFirstRouter12In + 1, VoiceHandler<In<2>::Handle>},
};
// The initializer runs the registration at program start; the value itself carries nothing.
static const bool registered = [] {
    RegisterInputs<ChangedIn, 64>(HandlerId::kFirstChangeMergeIn);
    RegisterInputs<In, kMaxGrowingPorts>(HandlerId::kFirstMergeIn);
    return true;
}();
}  // namespace ManyToOne

// ---- One to many

enum { kWay, kFirstWay };
// Sends nothing: the next event takes the new way.
static void SetOneToMany(EventVoice v, float position) {
    v.Get<int32_t>(kWay) = IndexAt(v, position, v.Record()->mNumStateWords - kFirstWay);
}
static void PassToOne(EventVoice v, float x) {
    const int32_t ways = v.Record()->mNumStateWords - kFirstWay;
    const int32_t way = std::min(v.Get<int32_t>(kWay), ways - 1);  // some may have just gone
    // When x ends a gate, the other ways that still hold something get a 0 first. If the gate
    // opened on way 0 and the position is now 2, way 0 is closed before way 2 gets x. Ways already
    // at 0 are skipped.
    for (int32_t other = 0; v.EndsGate(x, 1) && other < ways; ++other)
        if (other != way && v[kFirstWay + other] != 0) v.Send(kFirstWay + other, 0, other);
    v.Send(kFirstWay + way, x, way);
}
static void FollowRouterOutputs(EventVoice v, const ModuleRuntimeRecord& old) {
    const TSModul& module = *v.Module();
    // Outputs may have moved, so the open one is remembered as an object from the old record, not
    // by its number.
    const TOutPort* const wasOpen = old.mpOutputLists[v.Get<int32_t>(kWay)].output;
    HearControl(v);
    const int32_t way = std::min(v.Get<int32_t>(kWay), module.mNumOutPorts - 1);
    if (module.mppOutPort[way] == wasOpen) return;
    // The words are set without a Send: the former output, if it is still there, counts as 0, and
    // the new one as having what the input says.
    for (int32_t i = 0; i < module.mNumOutPorts; ++i)
        if (module.mppOutPort[i] == wasOpen) v[kFirstWay + i] = 0;
    v[kFirstWay + way] = ReadInput(v, 1).value_or(0);
}

// What it heard, and what it has sent each way.
static void NotePast(EventVoice v, std::vector<float>& past) {
    past.push_back(ReadInput(v, 1).value_or(0));
    // The input value lies at index 0 and the ways follow from kFirstWay, which is 1. So past[k]
    // belongs to word k in SayAgain.
    for (int32_t k = kFirstWay; k < v.Record()->mNumStateWords; ++k) past.push_back(v[k]);
}
static void SayAgain(EventVoice v, const float* past, int64_t stepTime) {
    TOutPort* const source = v.Module()->mppInPort[1]->GetFeedingOutput();
    // If the source has spoken since the step, or the input says something else than then, the old
    // outputs no longer fit and nothing is restored.
    if ((source && source->SpokenAt(v.Index()) > stepTime) || ReadInput(v, 1).value_or(0) != *past) return;
    for (int32_t k = kFirstWay; k < v.Record()->mNumStateWords; ++k)
        if (v[k] != past[k]) v.Send(k, past[k], k - kFirstWay);
}
constexpr Past kSentWays{NotePast, SayAgain};
static EventHandler ChooseOneToMany(const TSModul*, int32_t id) {
    return id == HandlerId::kRouter1MPosition ? VoiceHandler<SetOneToMany> : VoiceHandler<PassToOne>;
}

// ---- Relay: the upper input while the control is above 0, else the lower one, or 0 without one

template <int input>
struct RelayIn {
    enum { kOut, kControl, kUpper, kLower };
    static void Handle(EventVoice v, float x) {
        // Input 0 is the control, 1 the upper and 2 the lower signal, in the order of the words.
        v[kControl + input] = x;
        // The lower input is optional: with only 3 words there is no place for it, and reading it
        // would go beyond the record.
        const bool hasLower = v.Record()->mNumStateWords > kLower;
        // Every event sends, even one at the input that is not chosen, which repeats the present
        // output.
        v.Send(kOut, v[kControl] > 0 ? v[kUpper] : hasLower ? v[kLower] : 0);
    }
};
static EventHandler ChooseRelay(const TSModul* module, int32_t id) {
    return IsAudio(module) ? nullptr : HandlerOfInput<RelayIn, 3>(id - HandlerId::kRelayControl);
}

static const RoutineRegistration routines{
    {.type = ModuleType::kSelector, .followPorts = HearAllInputs},
    {.type = ModuleType::kDistributor, .followPorts = HearAllInputs},
    {.type = ModuleType::kRelay, .followPorts = HearAllInputs},
    ManyToOne::RoutinesFor(ModuleType::kMerge),
    ManyToOne::RoutinesFor(ModuleType::kRouterM1),
    ManyToOne::RoutinesFor(ModuleType::kRouter12),
    {.type = ModuleType::kRouter1M, .followPorts = FollowRouterOutputs, .past = kSentWays, .choosesWay = true}};
static const HandlerChoice selector{ModuleType::kSelector, ChooseSelector};
static const HandlerChoice distributor{ModuleType::kDistributor, ChooseDistributor};
static const HandlerChoice manyToOne{ModuleType::kRouterM1, ManyToOne::Choose};
static const HandlerChoice oneToMany{ModuleType::kRouter1M, ChooseOneToMany};
static const HandlerChoice relay{ModuleType::kRelay, ChooseRelay};
