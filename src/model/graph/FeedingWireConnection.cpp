/*
 * Keeps direct connections between the real outputs and inputs of modules, across the macros,
 * terminals, switches, Sends and Receives that only pass signals on. The Collect walks find each
 * partner a port could have, and the connections are listed at both ends from that.
 * FindFeedingOutput finds the one output that feeds an input at present; ReachSource keeps that
 * connection in mpFeeding, registers it with the wires on its path and marks it for binding.
 * Changes to connections run as commands, so they can be recorded in the history or not.
 */
#include "model/graph/FeedingWireConnection.h"

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/OrderedArrayCommands.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/ReceiveTerminalCtrlData.h"

// This enters the connection in no list; AddFeedingConnection does that.
FeedingWireConnection::FeedingWireConnection(TOutPort* source, TInPort* target)
    : mpTarget(target), mpSource(source), mMadeAtReplay(target->mpModule->mpEnsemble->mNumReplays) {}

void FeedingWireConnection::UpdateMismatchFlag() {
    // A mono source fits any input. A polyphonic one fits only a polyphonic input in the same
    // instrument.
    const bool fits =
        mpSource->IsMono() || (mpSource->mpModule->mpInstr == mpTarget->mpModule->mpInstr && !mpTarget->IsMono());
    if (fits == !(mFlags & kMismatch)) return;
    // The flag is known to be wrong at this point, so flipping it sets it right, and the view is
    // redrawn only on a change.
    mFlags ^= kMismatch;
    mpTarget->mpModule->RefreshStructView(kRefreshAll);
}

void FeedingWireConnection::MarkForRebind() {
    mpTarget->mFlags |= TInPort::kRebind;
    // An event output keeps lists of the inputs it calls, so these must be built again as well.
    if (mpTarget->IsEvent()) mpSource->mFlags |= TOutPort::kRebuildLists;
}

void FeedingWireConnection::RegisterWithPath() {
    for (Wire* wire : mPath)
        if (!wire->mpFeedingList.Contains(this)) wire->mpFeedingList.Append(this);
}

void FeedingWireConnection::UnregisterFromPath() {
    for (Wire* wire : mPath) wire->mpFeedingList.Remove(this);
}

// ---- Commands

FeedingWireConnection::FeedingWireConnectionCreateCommand::FeedingWireConnectionCreateCommand(
    FeedingWireConnection* connection)
    : BaseCommand("Create FeedingWireConnection", kUpdateProperties | kUpdateWires), mpConnection(connection) {}

void FeedingWireConnection::FeedingWireConnectionCreateCommand::Do() {
    // The connection belongs to the command only while it is out of use; from here on the lists at
    // the ports hold it.
    mOwnsConnection = false;
    NoteEdit();
    mpConnection->UpdateMismatchFlag();
}

void FeedingWireConnection::FeedingWireConnectionCreateCommand::Undo() {
    mOwnsConnection = true;
    NoteEdit();
    mpConnection->MarkForRebind();  // also when the target is off: the source still lists it
    if (mpConnection->mpTarget->mpFeeding == mpConnection) {
        // The wire is marked while the connection is still registered with it, because
        // DropFeedingConnection takes it off the path.
        mpConnection->mpTarget->MarkWireForRebind();
        mpConnection->mpTarget->DropFeedingConnection();
    }
    mpConnection->UpdateMismatchFlag();
}

void FeedingWireConnection::FeedingWireConnectionCreateCommand::NoteEdit() {
    // Both directions are noted. The entry names the two ports and not the connection, which
    // Discard may delete.
    mpConnection->mpTarget->mpModule->mpEnsemble->mWireEdits.push_back(
        {mpConnection->mpTarget, mpConnection->mpSource});
}

void FeedingWireConnection::FeedingWireConnectionCreateCommand::Discard() {
    // True after a creation that was undone or a deletion that stands. Otherwise the connection is
    // in use and must outlive the command.
    if (mOwnsConnection) delete mpConnection;
    mOwnsConnection = false;
}

FeedingWireConnection::FeedingWireConnectionDeleteCommand::FeedingWireConnectionDeleteCommand(
    FeedingWireConnection* connection)
    : FeedingWireConnectionCreateCommand(connection) {
    mName = "Delete FeedingWireConnection";
    // Until Do runs, the connection is still in use, so discarding an unused command must not
    // delete it.
    mOwnsConnection = false;
}

// Deleting is creating backwards. The class name before each call is needed: without it Do and
// Undo would call each other without end.
void FeedingWireConnection::FeedingWireConnectionDeleteCommand::Do() { FeedingWireConnectionCreateCommand::Undo(); }
void FeedingWireConnection::FeedingWireConnectionDeleteCommand::Undo() { FeedingWireConnectionCreateCommand::Do(); }

// The index is the place in the source's list, whose order matters to UpdateFeedingConnections; a
// negative or too large one means the end. At the target a connection is always appended.
void AddFeedingConnection(FeedingWireConnection* connection, CommandManager* manager, int32_t index) {
    RunCommand(std::make_unique<FeedingWireConnection::FeedingWireConnectionCreateCommand>(connection), manager);
    auto* outgoing = connection->mpSource->mpFeedingList;
    auto* incoming = connection->mpTarget->mpFeedingList;
    if (index < 0 || index > outgoing->Count()) index = outgoing->Count();
    ExecuteInsertCommand(outgoing, connection, index, "", manager);
    ExecuteInsertCommand(incoming, connection, incoming->Count(), "", manager);
}

// The reverse of AddFeedingConnection: the connection leaves both lists before the command takes
// it over. A list that doesn't hold it is passed over.
void RemoveFeedingConnection(FeedingWireConnection* connection, CommandManager* manager) {
    for (auto* list : {connection->mpSource->mpFeedingList, connection->mpTarget->mpFeedingList}) {
        const int32_t index = list->Find(connection);
        if (index >= 0) ExecuteRemoveCommand(list, index, "", manager);
    }
    RunCommand(std::make_unique<FeedingWireConnection::FeedingWireConnectionDeleteCommand>(connection), manager);
}

// Takes the last one each time, since the list shrinks under the loop. A null list counts as
// empty.
void RemoveAllFeedingConnections(PointerArray<FeedingWireConnection>* list, CommandManager* manager) {
    while (list && list->Count()) RemoveFeedingConnection((*list)[list->Count() - 1], manager);
}

// ---- Walks between real ports, across everything that only passes signals through

namespace {

// A port is visited once in a walk: its mark stays until the outermost call returns. So loops of macros end, and ports
// that many ways lead to cost no more than others.
class Visit {
public:
    // The first visit on an empty list is the outermost one. A separate walk must not be started
    // inside another on the same thread, because it would find the marks of the first and stop at
    // them.
    explicit Visit(int32_t& mark) : mIsOutermost(sMarks.empty()) {
        mark = 1;
        sMarks.push_back(&mark);
    }
    ~Visit() {
        if (!mIsOutermost) return;
        // Inner visits leave their marks alone, so a port reached by a second way within the same
        // walk is still recognised. The emptied list lets the next walk start afresh.
        for (int32_t* mark : sMarks) *mark = 0;
        sMarks.clear();
    }

private:
    static thread_local std::vector<int32_t*> sMarks;
    const bool mIsOutermost;
};
thread_local std::vector<int32_t*> Visit::sMarks;

TInPort* FirstInput(const TSModul* module) { return module && module->mNumInPorts ? module->mppInPort[0] : nullptr; }
TOutPort* FirstOutput(const TSModul* module) {
    return module && module->mNumOutPorts ? module->mppOutPort[0] : nullptr;
}

void CollectBehind(const TInPort* input, PointerArray<TOutPort>& list) {
    if (input && input->mpSource) input->mpSource->CollectRealOutputs(list);
}

void CollectFrom(TOutPort* output, PointerArray<TInPort>& list) {
    if (output) output->CollectRealInputs(list);
}

}  // namespace

// Walks against the signal and appends each real output found once. It goes through all inputs of
// a switch and all Sends in use at a Receive, whichever is chosen now, so the result holds
// possible sources and not just the current one.
void TOutPort::CollectRealOutputs(PointerArray<TOutPort>& list) {
    if (mVisiting) return;
    Visit visit(mVisiting);
    if (!mpModule->mIsThrough) return list.Append(this);
    switch (mpModule->mType) {
        case ModuleType::kSwitch:
            for (int32_t i = 0; i < mpModule->mNumInPorts; ++i) CollectBehind(mpModule->mppInPort[i], list);
            break;
        case ModuleType::kIn: CollectBehind(mpModule->mpTerminalInPort, list); break;
        case ModuleType::kReceive:
            if (const ReceiveTerminalCtrlData* entries = EntriesOf(mpModule))
                for (const TSModul* send : entries->FindSendsInUse()) CollectBehind(FirstInput(send), list);
            break;
        // A macro or instrument is entered through the terminal inside it that belongs to this
        // output; the kIn case above leads back out to the holder's input.
        default: CollectBehind(FirstInput(mpInnerTerminal), list);
    }
}

// The mark isn't tested here, because each input behind a wire tests its own, which is enough to
// end a loop.
void TOutPort::CollectRealInputs(PointerArray<TInPort>& list) {
    Visit visit(mVisiting);
    for (int32_t i = 0; i < mNumWires; ++i) mppDest[i]->CollectRealInputs(list);
}

// The walk with the signal, the counterpart of TOutPort::CollectRealOutputs. The order in which
// inputs are appended becomes the order of the source's feeding list.
void TInPort::CollectRealInputs(PointerArray<TInPort>& list) {
    if (mVisiting) return;
    Visit visit(mVisiting);
    if (!mpModule->mIsThrough) return list.Append(this);
    switch (mpModule->mType) {
        case ModuleType::kSwitch: CollectFrom(FirstOutput(mpModule), list); break;
        case ModuleType::kOut: CollectFrom(mpModule->mpTerminalOutPort, list); break;
        case ModuleType::kSend:
            // A Send has no wire to its Receives. They are found by its name within the
            // instrument, so mReceives and the names must be up to date before a walk.
            for (const TSModul* receive : mpModule->mpInstr->mReceives)
                if (const ReceiveTerminalCtrlData* entries = EntriesOf(receive);
                    entries && entries->UsesSend(mpModule->mName))
                    CollectFrom(FirstOutput(receive), list);
            break;
        default: CollectFrom(FirstOutput(mpInnerTerminal), list);
    }
}

void TInPort::CollectRealOutputsOfSource(PointerArray<TOutPort>& list) { CollectBehind(this, list); }

// Follows the one way that is switched on, back to a real output, and returns null if something on
// it is muted, inactive or unfed. With a target it also looks up the connection and writes the
// wires into its path, so connection must then point to a variable. Without a target it changes no
// connection, and connection may be null.
TOutPort* TInPort::FindFeedingOutput(TInPort* target, FeedingWireConnection** connection, bool skipUnreached) {
    if (mVisiting || (mFlags & kUnfed) || !mpSource) return nullptr;
    if (mpSource->mFlags & (TOutPort::kMuted | TOutPort::kInactive)) return nullptr;
    const TSModul* source = mpSource->mpModule;
    if (source->mStateBits & TSModul::kMuted) return nullptr;

    Visit visit(mVisiting);
    TOutPort* result = nullptr;
    if (!source->mIsThrough) {
        if (skipUnreached && (source->mStateBits & TSModul::kUnreached)) return nullptr;
        result = mpSource;
        if (target) {
            *connection = result->FindConnectionTo(target);
            // The connection must have been built before. A real output that doesn't list the
            // target counts as no source.
            if (!*connection) return nullptr;
            (*connection)->UnregisterFromPath();
            (*connection)->mPath.Clear();
        }
    } else {
        TInPort* next = nullptr;
        if (source->mType == ModuleType::kSwitch) {
            // Only the first selected input counts, and if none is selected the search ends with
            // null.
            for (int32_t i = 0; i < source->mNumInPorts && !next; ++i)
                if (!(source->mppInPort[i]->mFlags & kUnselected)) next = source->mppInPort[i];
        } else if (source->mType == ModuleType::kIn) {
            next = source->mpTerminalInPort;
        } else if (source->mType == ModuleType::kReceive) {
            // Unlike CollectRealOutputs, this follows just the Send whose name the Receive has
            // chosen.
            next = FirstInput(source->mpInstr->FindSendByName(source->mSendName));
        } else {
            next = FirstInput(mpSource->mpInnerTerminal);
        }
        if (next) result = next->FindFeedingOutput(target, connection, skipUnreached);
    }
    // The wires are added while the calls return, so the path begins with the wire at the real
    // output and ends with the one at the target. ReachSource relies on this order.
    if (result && target) (*connection)->mPath.Append(mpWire);
    return result;
}

TOutPort* TInPort::GetFeedingOutput() const { return mpFeeding ? mpFeeding->mpSource : nullptr; }

// ---- Upkeep

void TOutPort::UpdateFeedingConnections(CommandManager* manager) {
    // Makes each real output behind this port list its inputs in the order of the walk. With a
    // list of B, A and targets A, C, B, the first step moves A to the front, the second creates C
    // at 1, and the third finds B in place. Connections to inputs that are no longer reached
    // aren't removed here but end up behind the others.
    PointerArray<TOutPort> sources;
    CollectRealOutputs(sources);
    for (TOutPort* source : sources) {
        PointerArray<TInPort> targets;
        source->CollectRealInputs(targets);
        const PointerArray<FeedingWireConnection>& present = *source->mpFeedingList;
        bool changed = false;
        for (int32_t i = 0; i < targets.Count(); ++i) {
            if (i < present.Count() && present[i]->mpTarget == targets[i]) continue;
            FeedingWireConnection* connection = source->FindConnectionTo(targets[i]);
            const int32_t position = connection ? source->mpFeedingList->Find(connection) : -1;
            if (position == i) continue;
            changed = true;
            if (!connection) {
                AddFeedingConnection(new FeedingWireConnection(source, targets[i]), manager, i);
                continue;
            }
            ExecuteRemoveCommand(source->mpFeedingList, position, "", manager);
            // The list is one shorter after the removal, so the index is limited to its present
            // end.
            ExecuteInsertCommand(source->mpFeedingList, connection, std::min(i, source->mpFeedingList->Count()), "",
                                 manager);
        }
        // Mismatches and the voices to serve depend on the list, so they are worked out again
        // after a change.
        if (changed) source->RefreshFeedingFlags();
    }
}

void TInPort::UpdateFeedingConnections(CommandManager* manager) {
    // Only removes what no longer has a way to the input; missing connections are added from the
    // output's side. A port that passes signals on hands the call to the real inputs behind it.
    if (mpModule->mIsThrough) {
        PointerArray<TInPort> targets;
        CollectRealInputs(targets);
        for (TInPort* target : targets) target->UpdateFeedingConnections(manager);
    } else {
        PointerArray<TOutPort> sources;
        CollectRealOutputsOfSource(sources);
        // Each source found is crossed off, so a second connection from the same output goes too.
        // The loop runs backwards because removal shortens the list.
        for (int32_t i = mpFeedingList->Count() - 1; i >= 0; --i) {
            FeedingWireConnection* connection = (*mpFeedingList)[i];
            if (!sources.Remove(connection->mpSource)) RemoveFeedingConnection(connection, manager);
        }
    }
}

FeedingWireConnection* TOutPort::FindConnectionTo(TInPort* input) const {
    if (mpFeedingList)
        for (FeedingWireConnection* connection : *mpFeedingList)
            if (connection->mpTarget == input) return connection;
    return nullptr;
}

void TInPort::DropFeedingConnection() {
    // The connection stays in the lists of both ports. It only stops being the active one and
    // leaves its path, so ReachSource can choose it again later.
    FeedingWireConnection* connection = mpFeeding;
    if (!connection) return;
    mpFeeding = nullptr;
    if (mpModule->mpEnsemble->mLegacyModeOff && (connection->mFlags & FeedingWireConnection::kMismatch))
        mpModule->RefreshStructView(kRefreshAll);
    connection->UnregisterFromPath();
    connection->mPath.Clear();
}

// ---- What runs

// While the ensemble asks for it, switches and receives keep the branches running that aren't chosen.
static bool KeepsBranchesRunning(const TSModul* module) {
    return module->mAlwaysActive || module->mpEnsemble->mSwitchReceiveSources;
}

bool TInPort::HasReachedSource(int32_t pass) {
    if (mFlags & kUnfed) return false;
    // A branch that isn't selected doesn't count, unless it is kept running.
    if ((mFlags & kUnselected) && !KeepsBranchesRunning(mpModule)) return false;
    return mpSource && mpSource->HasReachedSource(pass);
}

bool TOutPort::HasReachedSource(int32_t pass) {
    if (mFlags & (kMuted | kInactive)) return false;
    bool reached = mpModule->HasReachedSource(pass);
    // Both the holder and its inner terminal are asked, even if the first answer is already yes.
    if (mpModule->IsStructureHolder() && mpInnerTerminal) reached |= mpInnerTerminal->HasReachedSource(pass);
    return reached;
}

void TOutPort::Reach() {
    if (mFlags & (kMuted | kInactive)) return;
    if (mpModule->IsStructureHolder() && mpInnerTerminal) mpInnerTerminal->Reach();
    mpModule->Reach();
}

void TInPort::ReachSource() {
    // A module that passes signals on has no active connection of its own and simply leads further
    // back.
    if (mpModule->mIsThrough) {
        if ((mFlags & kUnselected) && !KeepsBranchesRunning(mpModule)) return;
        if (mpSource && !(mFlags & kUnfed)) mpSource->Reach();
        return;
    }
    // The search runs only if no connection is kept, so whoever changes the way must call
    // DropFeedingConnection first.
    if (!mpFeeding) {
        const bool legacyOff = mpModule->mpEnsemble->mLegacyModeOff;
        FeedingWireConnection* found = nullptr;
        FindFeedingOutput(this, &found, false);
        if (found) {
            mpFeeding = found;
            if (legacyOff && (found->mFlags & FeedingWireConnection::kMismatch))
                mpModule->RefreshStructView(kRefreshAll);
            // The search has filled the path, and registering it lets a later change at one of its
            // wires find this connection.
            found->RegisterWithPath();
            found->MarkForRebind();
        } else if (IsEvent() && (mpModule->mStateBits & TSModul::kOff)) {
            mFlags |= kRebind;
        }
    }
    if (!mpFeeding) return;
    // Wire 0 starts at the real source, which Reach takes care of below. The later wires start at
    // modules that pass the signal on, and these are marked as reached here, apart from structure
    // holders.
    for (int32_t i = 1; i < mpFeeding->mPath.Count(); ++i) {
        TSModul* through = mpFeeding->mPath[i]->mpSource->mpModule;
        if (!through->IsStructureHolder()) through->mStateBits &= ~TSModul::kUnreached;
    }
    mpFeeding->mpSource->Reach();
}

// ---- Marks and flags

void TInPort::MarkWireForRebind() {
    if (mpWire) mpWire->MarkFeedingForRebind();
}

void TInPort::RelinkOrMark() {
    // Without a registered connection the wire has nothing to mark, so the input takes the mark
    // itself.
    if (mpWire && mpWire->mpFeedingList.Count())
        mpWire->MarkFeedingForRebind();
    else
        mFlags |= kRebind;
}

void TInPort::UpdateVoiceMismatch() {
    const int32_t before = mFlags;
    mFlags &= ~kVoiceMismatch;
    // In legacy mode the mismatch is a flag of the input, taken from the output that feeds it now.
    // Otherwise it belongs to each connection, and the flag here is merely cleared.
    const bool legacy = !mpModule->mpEnsemble->mLegacyModeOff;
    const TOutPort* source = legacy ? FindFeedingOutput(nullptr, nullptr, false) : nullptr;
    if (source && !source->IsMono() && (source->mpModule->mpInstr != mpModule->mpInstr || IsMono()))
        mFlags |= kVoiceMismatch;
    // Marking and redrawing are left out if the result is the same as before.
    if (before == mFlags) return;
    RelinkOrMark();
    mpModule->RefreshStructView(kRefreshAll);
}

void TOutPort::UpdateWires() {
    for (int32_t i = 0; i < mNumWires; ++i) mppWire[i]->MarkFeedingForRebind();
}

// Takes the largest voice count among polyphonic targets: with a mono one and two of 4 and 8
// voices it is 8. With mono targets alone it is 0 and the flag stays off.
void TOutPort::UpdateMaxDestVoices() {
    mMaxDestVoices = 0;
    mFlags &= ~kFeedsMoreVoices;
    for (const FeedingWireConnection* connection : *mpFeedingList) {
        const TInPort* target = connection->mpTarget;
        if (target->IsMono()) continue;
        mMaxDestVoices = std::max(mMaxDestVoices, target->mpModule->mpInstr->GetVoices());
        mFlags |= kFeedsMoreVoices;
    }
}

static void UpdateFanOut(TOutPort* output) {
    if (output->IsMono())
        output->UpdateMaxDestVoices();
    else
        output->mFlags &= ~TOutPort::kFeedsMoreVoices;
}

// To be called when the output's voices or its list have changed, because both results are derived
// from them.
void TOutPort::RefreshFeedingFlags() {
    for (FeedingWireConnection* connection : *mpFeedingList) connection->UpdateMismatchFlag();
    UpdateFanOut(this);
}

void TInPort::RefreshFeedingFlags() {
    for (FeedingWireConnection* connection : *mpFeedingList) connection->UpdateMismatchFlag();
    // A change at this input also alters how many voices its sources have to serve, so each source
    // is counted again.
    for (FeedingWireConnection* connection : *mpFeedingList) UpdateFanOut(connection->mpSource);
}

// ---- Whole trees

// Every connection of one real output (legacy mode lists them from the inputs, in another order).
static void ConnectRealPorts(TSModul* module, CommandManager* manager) {
    // Replaces the connections of one module, listing them from its outputs or, in legacy mode,
    // from its inputs. Ports that pass signals on have none.
    if (module->mIsThrough) return;
    if (module->mpEnsemble->mLegacyModeOff) {
        for (int32_t i = 0; i < module->mNumOutPorts; ++i) {
            TOutPort* output = module->mppOutPort[i];
            PointerArray<TInPort> targets;
            output->CollectRealInputs(targets);
            // Old connections go first, so the new ones, each appended at the end, stand in the
            // order of the walk.
            RemoveAllFeedingConnections(output->mpFeedingList, manager);
            output->mpFeedingList->Reserve(targets.Count());
            for (TInPort* target : targets)
                AddFeedingConnection(new FeedingWireConnection(output, target), manager, -1);
        }
        return;
    }
    for (int32_t i = 0; i < module->mNumInPorts; ++i) {
        TInPort* input = module->mppInPort[i];
        PointerArray<TOutPort> sources;
        input->CollectRealOutputsOfSource(sources);
        RemoveAllFeedingConnections(input->mpFeedingList, manager);
        for (TOutPort* source : sources) AddFeedingConnection(new FeedingWireConnection(source, input), manager, -1);
    }
}

void TSModul::BuildFeedingConnectionsTree(bool undo) {
    // Without undo the manager is null and the changes stay out of the history. The walk covers
    // the whole tree, instruments included.
    ConnectRealPorts(this, undo ? mpEnsemble->mCommandManager : nullptr);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->BuildFeedingConnectionsTree(undo);
}

// The engine binds in another way from now on: the module is off and hears nothing until the next update.
static void Unbind(TSModul* module) {
    ModuleRuntimeRecord* record = module->mpMem;
    // A module that is off has been taken out of the engine already and must not be removed twice.
    if (!(module->mStateBits & TSModul::kOff)) {  // perhaps nothing reaches it any more, and it is deleted while off
        if (module->IsMidiListenerType()) module->mpInstr->RemoveMidiListener(module);
        if (record) module->mpEnsemble->mAudioEngine->RemoveControlModule(record);
        module->mStateBits |= TSModul::kOff;
    }
    if (!record) return;
    // Inputs point to silence from here on, so none keeps the address of a former source. The
    // lists of event outputs and the handlers are emptied for the same reason.
    for (int32_t i = 0; record->mppInputs && i < record->mNumInputs; ++i) record->mppInputs[i] = Silence();
    for (int32_t i = 0; i < record->mNumEventOutputs; ++i) record->mpOutputLists[i].connections.clear();
    for (int32_t i = 0; i < module->mNumInPorts; ++i) module->mppInPort[i]->mpHandler = nullptr;
}

void TSModul::RebuildFeedingConnectionsTree(bool undo) {
    // Each real module is unbound before its connections are replaced, so it doesn't run on with
    // bindings that belong to the old ones.
    if (!mIsThrough) Unbind(this);
    ConnectRealPorts(this, undo ? mpEnsemble->mCommandManager : nullptr);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->RebuildFeedingConnectionsTree(undo);
}

void TSModul::RefreshInputFeedingFlags() {
    // Modules that pass signals on are skipped, because feeding connections end at real ports.
    for (int32_t i = 0; !mIsThrough && i < mNumInPorts; ++i) mppInPort[i]->RefreshFeedingFlags();
}

void TSModul::RefreshOutputFeedingFlags() {
    for (int32_t i = 0; !mIsThrough && i < mNumOutPorts; ++i) mppOutPort[i]->RefreshFeedingFlags();
}

void TSModul::RefreshFeedingFlagsTree() {
    // Connections that enter an instrument start at outputs outside it, which the loop below
    // doesn't visit. They are therefore refreshed from the real inputs that the instrument's own
    // inputs lead to.
    if (mType == ModuleType::kInstrument) {
        for (int32_t i = 0; i < mNumInPorts; ++i) {
            PointerArray<TInPort> inside;
            mppInPort[i]->CollectRealInputs(inside);
            for (TInPort* input : inside) input->RefreshFeedingFlags();
        }
    }
    for (int32_t i = 0; i < mNumChildren; ++i) {
        // An inner instrument has voices of its own, so the walk stops there. Macros are entered.
        if (mppChild[i]->mType == ModuleType::kInstrument) continue;
        mppChild[i]->RefreshOutputFeedingFlags();
        mppChild[i]->RefreshFeedingFlagsTree();
    }
}

void TSModul::RelinkPorts() {
    // Marks what runs through the module's ports for a new binding. A real input without a
    // registered connection is marked itself, while one that only passes signals on has nothing to
    // bind.
    for (int32_t i = 0; i < mNumOutPorts; ++i) mppOutPort[i]->UpdateWires();
    for (int32_t i = 0; i < mNumInPorts; ++i) {
        if (mIsThrough)
            mppInPort[i]->MarkWireForRebind();
        else
            mppInPort[i]->RelinkOrMark();
    }
}
