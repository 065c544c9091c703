#include <algorithm>
#include <cmath>

#include "engine/AudioEngine.h"
#include "model/graph/MidiSources.h"
#include "model/graph/TSModul.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"

bool TSModul::SetMidiRemote(bool on) {
    if (!IsPanelControl()) return false;
    mpInstr->RemoveMidiListener(this);
    on = on && mpInstr->AddRemoteListener(this);
    mpInstr->AddControl(this);  // stays a control, with or without a remote
    mStateBits = on ? mStateBits | kRemote : mStateBits & ~kRemote;
    return true;
}

void TSModul::SetRemoteType(int32_t type) {
    mStateBits = static_cast<uint8_t>((mStateBits & 0x3F) | (type & 3) << 6);
    if (mStateBits & kRemote) SetMidiRemote(true);  // which listens in another list now
}

static void SetBit(uint8_t& bits, uint8_t bit, bool on) { bits = on ? bits | bit : bits & ~bit; }

void TSModul::SetRelativeRemote(bool on) {
    if (IsPanelControl()) SetBit(mFlags, kIncremental, on);
}
void TSModul::SetRemoteToMidi(bool on) {
    if (IsPanelControl()) SetBit(mFlags, kRemoteToMidi, on);
}
void TSModul::SetPanelToMidi(bool on) {
    if (IsPanelControl()) SetBit(mOptionBits, kPanelToMidi, on);
}

// ---- Messages from a controller

namespace {

bool IsListLike(int32_t type) {
    return type == ModuleType::kReceive || type == ModuleType::kList || type == ModuleType::kSwitch;
}

// Relative controllers send 64 plus or minus their steps.
int32_t RelativeSteps(int32_t message) {
    switch (message) {
        case 65: return 1;
        case 63: return -1;
        case 66: return 3;
        case 62: return -3;
        case 67: return 5;
        case 61: return -5;
        case 64: return 0;
        default: return 2 * message - 128;
    }
}

float ApplyRelative(TSrcVar& parameter, float x) {
    const int32_t message = static_cast<int32_t>(std::clamp(x, 0.0f, 1.0f) * 127 + 0.5f),
                  steps = RelativeSteps(message);
    if (IsListLike(parameter.module->mType)) return parameter.PositionToValue(parameter.OffsetPosition(steps));
    if (message == 64) return 64 / 127.0f;
    const int32_t target = std::clamp(parameter.ValueToMidi(parameter.value) + steps, 0, 127);
    const float value = target / 127.0f;
    // A control with few positions moves on by one at least.
    if (!parameter.IsSamePosition(value)) return value;
    return parameter.PositionToValue(parameter.OffsetPosition(steps < 0 ? -1 : 1));
}

// True when the controller has reached the control's value, or crossed it. Its first message only tells where it
// stands.
bool TakesOver(TSrcVar& parameter, float x) {
    constexpr float kTolerance = 0.005f;
    const float last = parameter.lastRemoteValue, present = parameter.value;
    parameter.lastRemoteValue = x;
    if (last < 0) return std::fabs(x - present) <= kTolerance;
    if (parameter.IsSamePosition(last)) return true;  // it moves on: positions may lie far from each other
    if (present == 0 && IsListLike(parameter.module->mType)) return true;  // no entry is chosen yet
    return (last < present + kTolerance && x > present) || (last > present - kTolerance && x < present);
}

void SetRemoteValue(TSrcVar& parameter, float value, EventContext ctx) {
    const TSModul* module = parameter.module;
    if (!parameter.snapIsolate) module->mpInstr->StoreBackupSnapshot();
    int32_t distribution =
        module->mFlags & TSModul::kRemoteToMidi ? TSrcVar::kToAllButHost : TSrcVar::kToEngine | TSrcVar::kToConnections;
    if (module->GetRemoteType() == TSModul::kNoteRemote) distribution |= TSrcVar::kAsHeld;
    if (parameter.SetValue(ctx, value, distribution)) module->mpEnsemble->RequestModuleUpdate();
}

void TakeRemoteValue(TSModul* module, TSrcVar& parameter, int32_t number, float x, EventContext ctx) {
    if (number != parameter.midiNumber) return;
    const bool relative = module->mFlags & TSModul::kIncremental, isReset = IsPanic(number);
    float value = parameter.ConnectionValueToValue(x);
    if (module->mType == ModuleType::kButton && module->GetRemoteType() == TSModul::kNoteRemote) {
        value = value > 0 ? 0.5f : 0.0f;
        if (parameter.IsToggle()) {
            if (value == 0) return;
            value = parameter.value >= 0.5f ? 0.0f : 0.5f;
        }
    } else if (module->mType == ModuleType::kButton) {
        if (!isReset && value < 0.5f && TInstr::IsPressed(&parameter)) return;
    } else if (module->mType == ModuleType::kSwitch || module->mType == ModuleType::kReceive) {
        if (relative && parameter.GetEntryCount() > 2) value = ApplyRelative(parameter, x);
    } else if (relative) {
        value = ApplyRelative(parameter, x);
    } else if (module->GetSoftTakeover() && !TakesOver(parameter, value)) {  // one switch for both axes
        return;
    }
    if (isReset || !parameter.IsSamePosition(value)) SetRemoteValue(parameter, value, ctx);
}

}  // namespace

void TSModul::HandleRemoteValue(TSModul* module, int32_t number, float value, int32_t, int32_t, EventContext ctx) {
    if (module->mpParamX) TakeRemoteValue(module, *module->mpParamX, number, value, ctx);
    if (module->mType == ModuleType::kXY && module->mpParamY)
        TakeRemoteValue(module, *module->mpParamY, number, value, ctx);
}

// A button may have become a toggle since, which hears no key come up.
void ReleaseControl(TSrcVar& parameter, EventContext ctx) {
    if (parameter.module->mType != ModuleType::kButton)
        TSModul::HandleRemoteValue(parameter.module, parameter.midiNumber, 0, 0, 0, ctx);
    else if (!parameter.IsSamePosition(0))
        SetRemoteValue(parameter, 0, ctx);
}

// ---- Lists of the instrument

void TSModul::RegisterWithInstrument() {
    if (mType == ModuleType::kInstrument) {
        mpEnsemble->JoinChannelLists(mpInstr);
        mpEnsemble->AddToAutomationOrder(mpInstr);
        mpInstr->SetTuning(0, true, kGuiContext);  // on top of the tuning around it
        return;
    }
    if (mpDescriptor && mpDescriptor->mPanelViewKind != kNoPanelView && IsPanelControl()) {
        mpInstr->AddControl(this);
        mpInstr->AddAutomationControl(this);
        mpInstr->ComeBackPressed(this);
    }
    // Otherwise the user's command names the Send and offers it to the Receives.
    if (!mpEnsemble->IsUndoRedoActive() && mpInstr->mStreamMode != TInstr::kReading) return;
    if (mType == ModuleType::kSend) mpInstr->AddSend(this);
    if (mType == ModuleType::kReceive) mpInstr->AddReceive(this);
}

void TSModul::UnregisterFromInstrument() {
    if (mType == ModuleType::kInstrument) {
        mpEnsemble->LeaveChannelLists(mpInstr);
        mpEnsemble->RemoveFromAutomationOrder(mpInstr);
        mpInstr->EndAllNotes(kGuiContext);  // their keys come up before it may come back
        return;
    }
    mpInstr->LeavePressed(this);
    if (IsPanelControl()) mpInstr->RemoveAutomationControl(this);
    mpInstr->RemoveMidiListener(this);
    if (mType == ModuleType::kSend) mpInstr->RemoveSend(this);
    if (mType == ModuleType::kReceive) mpInstr->RemoveReceive(this);
}
