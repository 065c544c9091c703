/*
 * Moves a control to a new value and spreads it. SetNormalizedValue turns a connection value into
 * a normalized one for SetValue, which stores it, writes the module's output words and calls
 * Distribute. Distribute goes by the bits of its mask: engine, connections, OSC, host, MIDI out.
 * Connections come back in through Follow on each peer, so one move can run along a chain, and it
 * ends at a control that already stands at that position. SetValue returns true when its caller
 * has to request a module update, as SetNormalizedValue does.
 */
#include <algorithm>
#include <atomic>
#include <cmath>
#include <utility>

#include "engine/ModuleRuntimeRecord.h"
#include "model/DocumentHost.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"

// Where a new value of a control goes.

namespace {

// For these types Distribute keeps position 0 from connections, OSC, host and MIDI unless there is
// just one entry.
bool IsListLike(const TSModul& module) {
    return module.mType == ModuleType::kReceive || module.mType == ModuleType::kList ||
           module.mType == ModuleType::kSwitch;
}

// SetValue stores the number as it comes for these, without the way through a position and back.
// SetNormalizedValue still clamps an IC Receive to 0 to 1.
bool KeepsAnyNumber(const TSModul& module) {
    return module.mType == ModuleType::kSnapValue || module.mType == ModuleType::kSnapValueArray ||
           module.mType == ModuleType::kICReceive;
}

// The outputs that follow the parameter; -1 for modules that send in other ways.
int32_t OutputOf(const TSrcVar& parameter) {
    switch (parameter.module->mType) {
        case ModuleType::kFader:
        case ModuleType::kButton:
        case ModuleType::kList:
        case ModuleType::kController:
        case ModuleType::kSelectedPolyAftertouch:
        case ModuleType::kSnapValue:
        case ModuleType::kICReceive: return 0;
        // mpParamY goes to output 1, the module's other parameter to output 0.
        case ModuleType::kXY:
        case ModuleType::kMultiPicture:
        case ModuleType::kMouseArea: return &parameter == parameter.module->mpParamY ? 1 : 0;
        default: return -1;
    }
}

// The record of a module that is off is the GUI thread's, which may be building it anew.
ModuleRuntimeRecord* RecordFor(const TSModul& module, EventContext ctx) {
    // On the GUI thread the record comes back even for a module that is off. The result can be
    // null, so callers test it first.
    return ctx == kAudioContext && (module.mStateBits & TSModul::kOff) ? nullptr : module.mpMem;
}

void WriteOutput(const TSModul& module, int32_t output, float value, EventContext ctx) {
    ModuleRuntimeRecord* record = RecordFor(module, ctx);
    if (!record || !record->mpState || output >= record->mNumStateWords) return;
    // A control has one value for all voices, so each voice's word of this output gets the same
    // number.
    std::fill_n(record->Word(output), record->mNumVoices, value);
    record->SetOutputCache(output, value);
}

// Whoever lifts a button, all that have heard it go down hear it come up.
int32_t AddPressHearers(TSrcVar& parameter, int32_t distribution) {
    const bool isButton = parameter.module->mType == ModuleType::kButton;
    if (!isButton || parameter.IsToggle() || parameter.IsTrigger()) return distribution;
    // A press collects its destinations in pressHeardBy; the release adds them to its own and
    // empties the field. If a press went to engine and connections and the release names the
    // engine alone, the connections still hear it.
    if (parameter.value < 0.5f) return distribution | std::exchange(parameter.pressHeardBy, 0);
    parameter.pressHeardBy |= distribution;
    return distribution;
}

// Of the note that a control sends out when it has one as its remote.
int32_t NoteSlot(const TSrcVar& parameter) { return &parameter == parameter.module->mpParamY; }

// The place of the mouse on a field has no snapshots, and modules may move it all the time.
void MarkMoved(const TSrcVar& parameter, EventContext ctx) {
    const TSModul& module = *parameter.module;
    // Three cases: a snapshot value marks the instrument's snapshot, an isolated one only marks
    // the ensemble as moved, and one without snapshot storage marks the ensemble as changed.
    if (parameter.snapStorage && !parameter.snapIsolate)
        module.mpInstr->MarkSnapshotChanged(ctx);
    else if (parameter.snapStorage)
        module.mpEnsemble->MarkMoved(ctx);
    else if (module.mType != ModuleType::kICReceive)  // it follows others
        module.mpEnsemble->MarkChanged();
}

}  // namespace

bool TSrcVar::SetValue(EventContext ctx, float normalized, int32_t distribution, bool force) {
    // Stands before the early return, so even a call that changes nothing takes the parameter out
    // of kNoValueYet.
    if (lastRemoteValue == kNoValueYet) lastRemoteValue = kNoRemoteValue;
    if (!force && module->mType != ModuleType::kMultiPicture && IsSamePosition(normalized)) return false;
    // Both are read before anything changes, since the end of the method compares them with what
    // the move has left behind.
    const float kept = GetValueToKeep();
    const uint32_t marks = module->mpEnsemble->mNumMarks;
    value = KeepsAnyNumber(*module) ? normalized : PositionToValue(ValueToPosition(normalized));
    // A button counts as held unless the sender says that its value is a setting; other modules
    // are held only with kAsHeld.
    isHeld = distribution & kAsHeld || (module->mType == ModuleType::kButton && !(distribution & kAsSetting));
    if (isHeld && ctx == kGuiContext) module->mpEnsemble->MarkPlayed();  // else by who moves it
    // The mask keeps the index within 0 to 127. SetValue runs under both contexts, hence the
    // atomic store.
    if (module->mType == ModuleType::kController)
        std::atomic_ref<float>{module->mpInstr->mLastControllers[midiNumber & 127]} = -1;  // it is older

    const bool rerouted = module->mType == ModuleType::kReceive || module->mType == ModuleType::kSwitch;
    if (rerouted && ctx == kGuiContext) module->FollowChoice();  // else with the update that the caller asks for
    // Written before Distribute, so whatever the events set off already finds the new value in the
    // state words.
    if (const int32_t output = OutputOf(*this); output >= 0) WriteOutput(*module, output, GetOutputValue(value), ctx);

    Distribute(AddPressHearers(*this, distribution), ctx);
    if (module->mType != ModuleType::kMouseArea) module->RefreshPanelViews(kRefreshValue);
    if (GetValueToKeep() != kept)
        MarkMoved(*this, ctx);
    else if (ctx == kAudioContext && module->mpEnsemble->mNumMarks != marks)
        module->mpEnsemble->MarkMoved(ctx);  // what is held isn't kept, but has moved something that is
    return rerouted;
}

bool TSrcVar::IsTrigger() const {
    return module->mType == ModuleType::kButton && module->mMode == TSModul::kTriggerMode;
}

bool TSrcVar::IsToggle() const { return module->mType == ModuleType::kButton && module->mMode == TSModul::kToggleMode; }

// A held control is kept as if at rest, except for a toggle. A push button at rest that goes down
// has value 1 but keeps the value for 0, the same as before, so SetValue doesn't mark it as moved.
float TSrcVar::GetValueToKeep() const { return isHeld && !IsToggle() ? ConnectionValueToValue(0) : value; }

void TSrcVar::SetNormalizedValue(float x, int32_t distribution, EventContext ctx) {
    // The clamp would let NaN through, and it would then be stored.
    if (std::isnan(x)) return;
    if (module->mType != ModuleType::kSnapValue && module->mType != ModuleType::kSnapValueArray)
        x = std::clamp(x, 0.0f, 1.0f);
    const float next = ConnectionValueToValue(x);
    // Tested before the backup, so a repeated value stores none; the backup in turn comes before
    // SetValue, while the old value still stands.
    if (IsSamePosition(next)) return;
    if (!snapIsolate) module->mpInstr->StoreBackupSnapshot();
    if (SetValue(ctx, next, distribution)) module->mpEnsemble->RequestModuleUpdate();
}

void TSrcVar::Follow(float x, int32_t distribution, EventContext ctx) {
    if (module->mType == ModuleType::kButton && x < 0.5f) {
        // One source may let go while another still presses the button, and then the release is
        // ignored. The lock covers only this question and is gone before SetNormalizedValue runs.
        const EnsembleLock lock(*module->mpEnsemble, ctx);
        if (TInstr::IsPressed(this)) return;
    }
    SetNormalizedValue(x, distribution, ctx);
}

// Faders and lists stay where they were moved.
void TSrcVar::FollowEnd(float x, EventContext ctx) {
    // Only a button that is still down and an IC Receive take the end value, and the host isn't
    // told. This local isHeld hides the member of the same name.
    const bool isHeld = module->mType == ModuleType::kButton && IsHeldDown();
    if (isHeld || module->mType == ModuleType::kICReceive) Follow(x, kToAllButHost, ctx);
}

bool TSrcVar::CanDistribute() const { return !IsTrigger() || value >= 0.5f; }

// Whether what it moves over connections stays like that until somebody moves it again.
static bool SendsSettings(const TSrcVar& sender) {
    const TSModul& module = *sender.module;
    // A toggle always sends settings. A push button held at 1 would keep the value for 0, so its
    // press is none, while its release is one.
    if (module.mType == ModuleType::kButton) return sender.GetValueToKeep() == sender.value;
    return module.mType != ModuleType::kICSend && module.GetRemoteType() != TSModul::kNoteRemote;
}

// Those that it has pressed come up with it, or they would hear no second press.
static void ReleaseTriggers(const SenderSrcVarConnection* sender, EventContext ctx) {
    // The release travels on: each trigger reached falls to 0, and its own Distribute ends up here
    // again for its peers. A null sender ends the loop at once.
    for (size_t i = 0; sender && i < sender->peers.size(); ++i)
        if (TSrcVar& pressed = *sender->peers[i]->owner; pressed.IsTrigger())
            pressed.Follow(0, TSrcVar::kToConnections, ctx);
}

void TSrcVar::Distribute(int32_t distribution, EventContext ctx) {
    const float x = GetConnectionValue(value);
    // Comes before the trigger test: a trigger that falls to 0 distributes nothing more, but its
    // note still has to end.
    if (ValueToMidi(x) == 0) module->mpEnsemble->mSentNotes.End(module, NoteSlot(*this), ctx);
    if (!CanDistribute()) return ReleaseTriggers(sender, ctx);
    if (distribution & kToEngine) SendToEngine(ctx);
    if (module->mType == ModuleType::kMultiPicture) return;
    // The engine has been told by now; only the destinations below miss position 0.
    if (IsListLike(*module) && ValueToPosition(value) == 0 && !HasSingleEntry()) return;
    if (distribution & kToConnections) SendToConnections(x, ctx);
    if ((distribution & kToOsc) && oscRecord && oscRecord->mCount > 0) SendToOscTargets(x, ctx);
    if (distribution & kToHost) SendToHostAutomation(x);
    if ((distribution & kToMidiOut) && (module->mOptionBits & TSModul::kPanelToMidi))
        SendToMidiOut(ValueToMidi(x), ctx);
}

void TSrcVar::SendToEngine(EventContext ctx) {
    const bool isArray = module->mType == ModuleType::kSnapValueArray;
    // OutputOf gives -1 for a snap value array, yet it sends events through output 0, and its
    // value goes out without GetOutputValue.
    const int32_t output = isArray ? 0 : OutputOf(*this);
    ModuleRuntimeRecord* record = RecordFor(*module, ctx);
    if (output < 0 || !record || output >= record->mNumEventOutputs) return;
    record->mpOutputLists[output].SendToAllVoices(isArray ? value : GetOutputValue(value), ctx);
}

// What an IC Send says at its start it has said before it was saved, and in an undo the history puts all controls where
// they stood.
static bool TellsAgain(const TSrcVar& sender, EventContext ctx) {
    const TSModul& module = *sender.module;
    const TEnsemble& ensemble = *module.mpEnsemble;
    // Only an opened IC Send looks at the wire on its first input. If that wire was made in the
    // replay counted last, what arrives is a repeat.
    const FeedingWireConnection* const wire =
        module.mType == ModuleType::kICSend && module.mIsOpened ? module.mppInPort[0]->mpFeeding : nullptr;
    return (wire && wire->mMadeAtReplay == ensemble.mNumReplays) ||
           ((ctx == kGuiContext || ensemble.mIsEdit) && ensemble.mUndoRedoActive);
}

// Gates follow all the same, and no trigger is pressed again.
static bool StaysWhereLeft(const TSrcVar& target, float x) {
    const int32_t type = target.module->mType;
    const bool isPress = target.IsTrigger() && x >= 0.5f;
    // With x = 1 a fader, a toggle and a trigger stay, while a push button and an IC Receive
    // follow. With x = 0 the trigger follows too.
    return type != ModuleType::kICReceive && (type != ModuleType::kButton || target.IsToggle() || isPress);
}

void TSrcVar::SendToConnections(float x, EventContext ctx) {
    if (sender) {
        // One counter for all parameters, so a higher lastSentTurn means a later change, whichever
        // control made it. Sending the same number again keeps the old turn.
        static std::atomic<int64_t> turns{0};
        const float normalized = std::clamp(x, 0.0f, 1.0f);
        if (lastSent.exchange(normalized) != normalized) lastSentTurn = ++turns;
        const int32_t distribution = kToAllButHost | (SendsSettings(*this) ? kAsSetting : 0);
        const bool isOld = TellsAgain(*this, ctx);
        for (size_t i = 0; i < sender->peers.size(); ++i)
            if (TSrcVar& target = *sender->peers[i]->owner; !isOld || !StaysWhereLeft(target, normalized))
                target.Follow(normalized, distribution, ctx);
    }
    if (!(module->mOptionBits & TSModul::kPanelToMidi) || !module->mpInstr->HasInternalMidiTargets()) return;
    // Indexed by the remote type, with the note at 2; larger types return before the lookup. A
    // note with velocity 0 returns as well, because Distribute has ended it already.
    static constexpr int32_t kKinds[] = {kMidiController, kMidiPolyPressure, kMidiNoteOn};
    const int32_t remoteType = module->GetRemoteType();
    const bool isNote = remoteType == TSModul::kNoteRemote;
    if (remoteType > TSModul::kNoteRemote || (isNote && ValueToMidi(x) == 0)) return;
    for (const SrcVarConnection* peer : module->mpInstr->mModule->mpParamX->sender->peers) {
        TInstr* target = peer->owner->module->mpInstr;
        // The note is recorded per receiver before it is sent, so that the End call in Distribute
        // can finish it at the same instrument.
        if (isNote)
            module->mpEnsemble->mSentNotes.Add({.sender = module,
                                                .slot = NoteSlot(*this),
                                                .number = midiNumber,
                                                .way = SentNotes::Note::kToInstrument,
                                                .receiver = target},
                                               ctx);
        // A receiver whose voices have a master gets no message here, but its activity is still
        // set below.
        if (!target->mVoicesSlave->mpMaster)
            target->HandleInternalMidi(kKinds[remoteType], midiNumber, x, module->mpInstr, ctx);
        if (!target->mModule->IsEnsembleRoot()) target->SetInternalMidiActivity();
    }
}

void TSrcVar::SendToHostAutomation(float x) {
    const TInstr& instrument = *module->mpInstr;
    // Ids count from 1 and the host's numbers from the instrument's base: with base 100, id 1 is
    // parameter 100 and id 3 is 102. Ids outside 1 to the maximum aren't sent.
    if (automationDisabled || automationId < 1 || automationId > instrument.mMaxAutomationId) return;
    module->mpEnsemble->mApp->NotifyParameterToBridge(instrument.mAutomationBase + automationId - 1, x);
}

void TSrcVar::SendToMidiOut(int32_t midiValue, EventContext ctx) {
    TInstr& instrument = *module->mpInstr;
    TEnsemble& ensemble = *module->mpEnsemble;
    if (!instrument.mMidiOutActive) return;
    const int32_t port = instrument.GetMidiOutPort(), channel = instrument.mSendChannel;
    switch (module->GetRemoteType()) {
        case 0: ensemble.SendMidiController(port, channel, midiNumber, midiValue); break;
        case 1: ensemble.SendMidiPolyPressure(port, channel, midiNumber, midiValue); break;
        case 2:
            if (midiValue == 0) return;  // it has ended already
            // Port and channel are stored with the note, so its end can go where it began even if
            // the instrument's settings change in between.
            ensemble.mSentNotes.Add(
                {.sender = module, .slot = NoteSlot(*this), .number = midiNumber, .port = port, .channel = channel},
                ctx);
            ensemble.SendMidiNoteOn(port, channel, midiNumber, midiValue);
            break;
    }
    instrument.SetMidiOutActivity();
}
