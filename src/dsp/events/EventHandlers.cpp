#include "dsp/events/EventHandlers.h"

#include <array>

#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

static std::array<EventHandlerPair, kNumEventHandlers>& Table() {
    static std::array<EventHandlerPair, kNumEventHandlers> table;
    return table;
}

HandlerRegistration::HandlerRegistration(std::initializer_list<HandlerOfId> list) {
    for (const HandlerOfId& entry : list) Table()[entry.id] = entry.pair;
}

static std::array<std::pair<int32_t, EventHandlerPair>, 2>& StartTable() {
    static std::array<std::pair<int32_t, EventHandlerPair>, 2> table;
    return table;
}

StartHandlerRegistration::StartHandlerRegistration(int32_t type, EventHandlerPair pair) {
    for (auto& entry : StartTable()) {
        if (entry.first) continue;
        entry = {type, pair};
        return;
    }
}

EventHandler GetStartHandler(int32_t type, bool mono) {
    for (const auto& entry : StartTable())
        if (entry.first == type) return mono ? entry.second.mono : entry.second.poly;
    return nullptr;
}

using Chooser = EventHandlerPair (*)(const TSModul*, int32_t);

static std::array<Chooser, kNumModuleTypes>& Choosers() {
    static std::array<Chooser, kNumModuleTypes> table = {};
    return table;
}

HandlerChoice::HandlerChoice(int32_t type, Chooser choose) { Choosers()[type] = choose; }

EventHandlerPair ChooseEventHandlers(const TSModul* module, int32_t id) {
    if (const Chooser choose = Choosers()[module->mType]) return choose(module, id);
    const EventHandlerPair* pair = GetEventHandlerPair(id);
    return pair ? *pair : EventHandlerPair{};
}

const EventHandlerPair* GetEventHandlerPair(int32_t id) {
    if (id < 0 || id >= kNumEventHandlers) return nullptr;
    const EventHandlerPair& pair = Table()[id];
    return pair.mono || pair.poly ? &pair : nullptr;
}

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
