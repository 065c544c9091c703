/*
 * Keeps event handlers by id, finds the one for a module, and carries what handlers send to the
 * event outputs. Registration objects fill two tables as they are constructed. GetEventHandler
 * reads them: it asks the chooser of the module's type first, and uses the id table only for types
 * without one.
 */
#include "dsp/events/EventHandlers.h"

#include <array>

#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

// A local static is built on first use, so registrations can fill it in whatever order the static
// objects of different files are constructed.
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
    // A chooser's answer is final: if it gives null, the id table is not tried and the event goes
    // to DoNothing.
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
    // A value for an output outside the record's range is dropped. With several voices, Send has
    // already stored the word by then.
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
    // Only an exact zero closes a gate; a negative zero counts as one.
    const TSModul* module = value == 0 ? Module() : nullptr;
    return module && input < module->mNumInPorts && module->mppInPort[input]->mHearsGates;  // it may have just gone
}
