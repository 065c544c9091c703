#include "dsp/events/EventHandlers.h"

#include <array>
#include <cmath>

#include "dsp/Floats.h"
#include "engine/AudioEngine.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

static std::array<EventHandler, kNumEventHandlers>& Table() {
    static std::array<EventHandler, kNumEventHandlers> table = {};
    return table;
}

HandlerRegistration::HandlerRegistration(std::initializer_list<HandlerOfId> list) {
    for (const HandlerOfId& entry : list) Table()[entry.id] = entry.handler;
}

using Chooser = EventHandler (*)(const TSModul*, int32_t);

static std::array<Chooser, kNumModuleTypes>& Choosers() {
    static std::array<Chooser, kNumModuleTypes> table = {};
    return table;
}

HandlerChoice::HandlerChoice(int32_t type, Chooser choose) { Choosers()[type] = choose; }

EventHandler GetEventHandler(const TSModul& module, int32_t id) {
    const Chooser choose = Choosers()[module.mType];
    const EventHandler handler = choose ? choose(&module, id) : GetEventHandler(id);
    return handler ? handler : DoNothing;
}

EventHandler GetEventHandler(int32_t id) { return id < 0 || id >= kNumEventHandlers ? nullptr : Table()[id]; }

void DoNothing(ModuleRuntimeRecord*, int32_t, float, EventContext) {}

void EventVoice::Send(int word, float value, int output) const {
    if (IsMono()) {
        mRecord->SetOutputAndSend(word, value, output, mContext);
    } else {
        (*this)[word] = value;
        SendOnly(value, output);
    }
}

void EventVoice::SendOnly(float value, int output) const {
    if (output < 0 || output >= mRecord->mNumEventOutputs) return;
    if (IsMono()) {
        mRecord->SetOutputCache(output, value);
        mRecord->mpOutputLists[output].SendToAllVoices(value, mContext);
    } else {
        mRecord->mpOutputLists[output].SendToVoice(value, mVoice, mContext);
    }
}

bool EventVoice::IsAtTick() const {
    return mContext == kAudioContext && Module()->mpEnsemble->mAudioEngine->IsAtTick();
}

int32_t EventVoice::CountSteps(int32_t& last, int32_t& distance, int32_t& moves) const {
    if (!IsAtTick()) {  // what falls on a tick by chance must not count as the song's
        distance = moves = 0;
        return 1;
    }
    const AudioEngine& engine = *Module()->mpEnsemble->mAudioEngine;
    const int32_t position = engine.mClockPosition, from = std::exchange(last, position), passed = position - from;
    const int32_t before = std::exchange(moves, engine.mNumMoves);
    const bool wasOff = before == 0, hasMoved = wasOff || (before != engine.mNumMoves && !engine.mBeginsAnew);
    if (hasMoved && distance > 0) return RoundToInt(static_cast<float>(passed) / static_cast<float>(distance));
    if (hasMoved && distance < 0) {  // since it came in, or since the song went on
        const int32_t begin = from < 0 ? static_cast<int32_t>(std::ceil(engine.mStartClock)) - 1 : from;
        distance = std::min(begin - position, 0);
    }
    if (hasMoved || passed <= 0) return 1;
    // Who has waited for longer than a step hasn't joined the song: somebody has opened its clock since.
    const int32_t waited = -std::exchange(distance, passed);
    return waited > 0 && waited <= passed ? position / passed : 1;
}

void EventVoice::RefreshViews() const {
    if (Module()) Module()->RefreshPanelViews(kRefreshValue);
}

int32_t EventVoice::Type() const { return Module() ? Module()->mType : 0; }
bool EventVoice::IsReplay() const { return Module() && Module()->mpEnsemble && Module()->mpEnsemble->mReplayDepth; }
bool EventVoice::IsEdit() const { return Module() && Module()->IsInEdit(); }
bool EventVoice::EndsGate(float value, int32_t input) const {
    const TSModul* module = value == 0 ? Module() : nullptr;
    return module && input < module->mNumInPorts && module->mppInPort[input]->mHearsGates;  // it may have just gone
}
