// The ports of a core cell follow the pins of its structure.

#include <algorithm>
#include <utility>

#include "core/model/Messages.h"
#include "model/files/ModuleStream.h"
#include "model/graph/K5XData.h"
#include "model/graph/PortBlockCommands.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/ModViewData.h"

// Ports and their wires come and go with commands of their own, in the same step of the history as their pins.
static bool IsReplaying(const TSModul& cell) {
    const CommandManager& manager = *cell.mpEnsemble->mCommandManager;
    return manager.IsUndoing() || manager.IsRedoing();
}

bool K5XData::FollowPins(int32_t id, int32_t pinId) {
    using namespace ZA::SDI;
    const bool isOutput =
        id == kOutputAdded || id == kOutputGoing || id == kOutputGone || id == kOutputMoving || id == kOutputMoved;
    const ZA::SD::PinRole side = isOutput ? ZA::SD::kOutputPin : ZA::SD::kInputPin;
    // Once a pin is gone its port can't be looked up by id any more, which is why the index found
    // at the earlier message is kept in mMovingPort.
    const int32_t index = mInstrument.FindPort(side, pinId);
    const bool isReplay = IsReplaying(*mpModule);
    switch (id) {
        case kInputAdded:
        case kOutputAdded:
            // Comes before the change of ports, so that code compiled for the old set is dropped
            // before the new set exists.
            AwaitNewCode();
            if (!isReplay) AddPort(side, index);
            break;
        case kInputGoing:
        case kOutputGoing:
        case kInputMoving:
        // Nothing has changed yet at this point, so code and labels stay as they are.
        case kOutputMoving: mMovingPort = index; return true;
        case kInputGone:
        case kOutputGone:
            AwaitNewCode();
            if (!isReplay) RemovePort(side, mMovingPort);
            break;
        case kInputMoved:
        case kOutputMoved:
            AwaitNewCode();
            // Also runs during undo and redo, unlike adding and removing: MovePort records no
            // command, so the repeated pin message is what moves the port back.
            MovePort(side, mMovingPort, index);
            break;
        case kPinKindsChanged:
            AwaitNewCode();
            // While the counts differ, port i needn't belong to pin i, and a kind could go to the
            // wrong port.
            if (HasPortForEveryPin()) AdaptInputKinds();
            break;
        case kInputRenamed:
        case kOutputRenamed: break;
        default: return false;
    }
    RefreshPortLabels();
    return true;
}

// Null for an edit outside a gesture, which the instrument's own history doesn't keep either.
CommandManager* K5XData::GetRecorder() const {
    CommandManager* manager = mpModule->mpEnsemble->mCommandManager;
    return manager->mGroupDepth ? manager : nullptr;
}

// Not so in the middle of an undo.
bool K5XData::HasPortForEveryPin() const {
    // Compares the counts alone, not the order or the kinds.
    return mpModule->mNumInPorts == mInstrument.GetPinCount(ZA::SD::kInputPin) &&
           mpModule->mNumOutPorts == mInstrument.GetPinCount(ZA::SD::kOutputPin);
}

void K5XData::AddPort(ZA::SD::PinRole side, int32_t index) {
    const bool isInput = side == ZA::SD::kInputPin;
    // The index is given for both sides, and the flag beside it is true just for the side that
    // gets the new port.
    RunCommand(std::make_unique<PortBlockCreateCommand>(mpModule, index, isInput, index, !isInput), GetRecorder());
}

void K5XData::RemovePort(ZA::SD::PinRole side, int32_t index) {
    // undo is a bool here: the recorder's pointer is reduced to whether there is one.
    const bool isInput = side == ZA::SD::kInputPin, undo = GetRecorder();
    // Catches the -1 that mMovingPort holds before the first such message, and an index past the
    // last port.
    if (index < 0 || index >= (isInput ? mpModule->mNumInPorts : mpModule->mNumOutPorts)) return;
    if (isInput) {
        TInPort* port = mpModule->mppInPort[index];
        RemoveWire(port, port->mpSource, undo, true);
        mpModule->OnInputUnwired(port, undo);
    } else {
        TOutPort* port = mpModule->mppOutPort[index];
        // Runs from the last wire down, so that taking one out doesn't shift those still to come.
        for (int32_t i = port->mNumWires - 1; i >= 0; --i) RemoveWire(port->mppDest[i], port, undo, false);
        mpModule->OnOutputUnwired(port, undo);
    }
}

template <class Port>
static void ShiftPort(Port** ports, int32_t count, int32_t from, int32_t to) {
    // An index outside the array leaves the order untouched.
    if (std::min(from, to) < 0 || std::max(from, to) >= count) return;
    // Swaps neighbours step by step, so the other ports keep their order: moving A in A B C from 0
    // to 2 gives B A C, then B C A.
    for (const int32_t step = from < to ? 1 : -1; from != to; from += step) std::swap(ports[from], ports[from + step]);
}

void K5XData::MovePort(ZA::SD::PinRole side, int32_t from, int32_t to) {
    if (side == ZA::SD::kInputPin)
        ShiftPort(mpModule->mppInPort, mpModule->mNumInPorts, from, to);
    else
        ShiftPort(mpModule->mppOutPort, mpModule->mNumOutPorts, from, to);
    // Follows the shift, since the types have to be worked out for the ports at their new places.
    mpModule->UpdateAllInPortTypes();
    mpModule->UpdateAllOutPortTypes();
    // The structure view may not exist. If it does, its box is synchronised before the refresh
    // that lays it out again.
    if (mpModule->mpStructView) mpModule->mpStructView->SyncBox();
    mpModule->RefreshStructView(kRefreshAllAndLayout);
}

void K5XData::AdaptInputKinds() {
    for (int32_t i = 0; i < mpModule->mNumInPorts; ++i) {
        TInPort* port = mpModule->mppInPort[i];
        const bool isEvent = mInstrument.IsEventPin(mInstrument.GetPortId(ZA::SD::kInputPin, i));
        // A port whose kind still fits keeps its wire and its handler.
        if (port->IsEvent() == isEvent) continue;
        // An audio source can't feed an event input, so its wire goes before the port changes. An
        // input that turns to audio keeps its wire. In a replay the wire is left to the recorded
        // commands.
        if (isEvent && port->mpSource && !port->mpSource->IsEvent() && !IsReplaying(*mpModule))
            RemoveWire(port, port->mpSource, GetRecorder(), true);
        mpModule->mpDefinition->AdaptInput(mpModule, !isEvent, i);
        // An audio input takes no events, so the handler from its time as an event input is
        // cleared.
        if (!isEvent) port->mpHandler = nullptr;
    }
    mpModule->UpdateAllInPortTypes();
    mpModule->RefreshStructView(kRefreshAllAndLayout);
}

void K5XData::RefreshPortLabels() {
    // In the middle of an undo the labels wait for a later message that finds the counts equal
    // again.
    if (!HasPortForEveryPin()) return;
    const auto label = [&](auto& port, int32_t pinId) {
        const std::string text = mInstrument.GetPinText(pinId);
        port.SetLabel(mInstrument.GetPinName(pinId));
        // A pin without a text of its own shows the help from the port's descriptor.
        port.SetInfo(text.empty() ? port.GetDescriptorEntry()->mHelp : text.c_str());
    };
    for (int32_t i = 0; i < mpModule->mNumInPorts; ++i)
        label(*mpModule->mppInPort[i], mInstrument.GetPortId(ZA::SD::kInputPin, i));
    for (int32_t i = 0; i < mpModule->mNumOutPorts; ++i)
        label(*mpModule->mppOutPort[i], mInstrument.GetPortId(ZA::SD::kOutputPin, i));
}

// The code reads and writes one value per voice at every port, so none may be of a kind that has only one.
void K5XData::AdoptReadPorts() {
    const auto check = [&](int32_t kind, ZA::SD::PinRole side, int32_t index) {
        if (kind != (mInstrument.IsEventPin(mInstrument.GetPortId(side, index)) ? kPolyEvent : kPolyAudio))
            ThrowNotValid();
    };
    // Comes first because the checks below look up a pin for each port index.
    if (!HasPortForEveryPin()) ThrowNotValid();
    for (int32_t i = 0; i < mpModule->mNumInPorts; ++i) check(mpModule->mppInPort[i]->mKind, ZA::SD::kInputPin, i);
    for (int32_t i = 0; i < mpModule->mNumOutPorts; ++i) check(mpModule->mppOutPort[i]->mKind, ZA::SD::kOutputPin, i);
    // Reached only when every port has passed, so a refused file changes neither labels nor name.
    RefreshPortLabels();
    mpModule->mName = mInstrument.GetName();
}
