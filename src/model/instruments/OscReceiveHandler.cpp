/*
 * Turns a received OSC message into changes of the ensemble. Messages to the real-time address
 * steer the clock while this program follows another one. Other addresses are looked up in the map
 * of TEnsCom, and the message goes to the modules of the record found there; the module's type and
 * the number of arguments decide whether it sets outputs, a parameter or a note. Addresses without
 * a record are only noted. Delivery relies on the manager that StartOsc has set running.
 */
#include "model/instruments/OscReceiveHandler.h"

#include <cmath>

#include "engine/AudioEngine.h"
#include "engine/ClockFollower.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "osc/TOSCPortManager.h"
#include "tools/Scopes.h"

namespace {

// False when the next argument is something else than a number. Infinity and what is not a number count as 0.
bool TakeOscNumber(OscMessage& message, float& number) {
    if (!message.NextIsNumber()) return false;
    number = message.ReadNumber();
    if (!std::isfinite(number)) number = 0;
    return true;
}

// For kinds, notes and statuses: what is no byte stays none.
int32_t TruncateToByte(float number) { return static_cast<int32_t>(std::clamp(number, -1.0f, 256.0f)); }

void ApplyNetworkTransport(TEnsemble& ensemble, int32_t status, double arrival) {
    // In states other than the two slave ones the network has no say over the transport.
    const NetSyncState state = ensemble.mOscManager->GetNetSyncState();
    if (state != NetSyncTimeSlave && state != NetSyncClockSlave) return;
    AudioEngine& engine = *ensemble.mAudioEngine;
    if (status == AudioEngine::kClockTick) {
        // A tick is only noted here with its arrival time; the engine catches up on ticks in
        // FollowNetworkTicks, which therefore precedes a start, continue or stop.
        if (state == NetSyncClockSlave) ensemble.mOscManager->NoteClockTick(arrival);
        return;
    }
    FollowNetworkTicks(engine);  // those that came before it
    switch (status) {
        case AudioEngine::kClockStart: engine.ClockRestart(kAudioContext); break;
        case AudioEngine::kClockContinue: engine.ClockStart(false, kAudioContext); break;
        case AudioEngine::kClockStop: engine.ClockStop(kAudioContext); break;
        default: return;
    }
    ensemble.mApp->UpdateToolbar();
}

// Each output takes one argument.
void FeedOscReceive(const TSModul& module, OscMessage& message) {
    ModuleRuntimeRecord* record = module.GetRunningRecord();
    // The same index is passed for output and state word, so the smaller count is the limit. With
    // three outputs and two arguments, the first two outputs are set and the third is left alone.
    const int32_t outputs = record ? std::min(record->mNumEventOutputs, record->mNumStateWords) : 0;
    float value = 0;
    for (int32_t i = 0; i < outputs && TakeOscNumber(message, value); ++i)
        record->SetOutputAndSend(i, value, i, kAudioContext);
}

// The arguments are a MidiKind, the note or controller, and a value from 0 to 1.
void PlayOscMidi(TInstr& instrument, OscMessage& message) {
    float kind = 0, number = 0, value = 0;
    // An instrument whose voices have a master takes no notes from OSC.
    if (instrument.mVoicesSlave->mpMaster) return;
    if (TakeOscNumber(message, kind) && TakeOscNumber(message, number) && TakeOscNumber(message, value))
        instrument.HandleInternalMidi(TruncateToByte(kind), TruncateToByte(number), value, nullptr, kAudioContext);
}

// Takes the message by value because reading consumes its arguments: each module of a record
// starts at the first one.
void DeliverOscMessage(TSModul& module, OscMessage message) {
    module.mpEnsemble->MarkPlayed();
    float value = 0;
    if (module.mType == ModuleType::kOscReceive)
        FeedOscReceive(module, message);
    else if (message.ArgumentCount() == 1 && TakeOscNumber(message, value)) {
        // Must be in place before Hold and Follow, so that whatever they set off finds
        // toldParameter pointing at this parameter.
        const ChangeScope<const TSrcVar*> told(module.mpEnsemble->mEnsCom->toldParameter, module.mpParamX);
        // A button is held from 0.5 upwards: 0.7 presses it, 0.2 lets it go. Its parameter follows
        // the number as well.
        if (module.mType == ModuleType::kButton)
            module.mpInstr->Hold(module.mpParamX, TInstr::kNetwork, value >= 0.5f, kAudioContext);
        module.mpParamX->Follow(value, TSrcVar::kToAllButHost, kAudioContext);
    } else if (message.ArgumentCount() == 3 && module.mType == ModuleType::kInstrument)
        PlayOscMidi(*module.mpInstr, message);
}

}  // namespace

// Returns true for the real-time address, even if its argument is no number, and false for other
// addresses, whether or not a module was reached.
bool OscReceiveHandler(void* context, const OscMessage& message) {
    TEnsCom& connections = *static_cast<TEnsCom*>(context);
    if (message.mAddress == TOSCPortManager::kRealtimeAddress) {
        OscMessage arguments = message;
        float status = 0;
        if (TakeOscNumber(arguments, status))
            ApplyNetworkTransport(*connections.ensemble, TruncateToByte(status), message.mArrival);
        return true;
    }
    const auto found = connections.oscAddressMap.find(message.mAddress);
    if (found != connections.oscAddressMap.end()) {
        const OscConnection& record = *found->second;
        for (int32_t i = 0; i < record.mCount; ++i) DeliverOscMessage(*record.mModules[i], message);
    } else if (message.ArgumentCount() > 0) {
        connections.NoteHeardOscAddress(message.ArgumentCount(), message.mAddress);
    }
    return false;
}

bool StartOsc(TEnsCom& connections) {
    TOSCPortManager* manager = connections.ensemble->mOscManager;
    if (!manager) return false;
    // The port is stopped before it takes new settings, and enabled only once it has started.
    // After a failure it stays stopped.
    manager->Stop();
    manager->Configure();
    if (!manager->start()) return false;
    manager->SetEnabled(true);
    return true;
}
