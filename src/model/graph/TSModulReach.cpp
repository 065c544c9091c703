// What must run: everything that something audible or visible depends on.

#include "engine/AudioEngine.h"
#include "engine/routines/Routines.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/K5XData.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/ReceiveTerminalCtrlData.h"

// The Sends that a Receive listens to: the chosen one, or all that it could choose while these stay running.
template <class Visit>
static void ForEachSend(TSModul& receive, Visit visit) {
    const auto* data = EntriesOf(&receive);
    if (data && (receive.mAlwaysActive || receive.mpEnsemble->mSwitchReceiveSources)) {
        for (TSModul* send : data->FindSendsInUse()) visit(send);
    } else if (TSModul* send = receive.mpInstr->FindSendByName(receive.mSendName)) {
        visit(send);
    }
}

static void DropFeeding(TSModul& module) {
    for (int32_t i = 0; i < module.mNumInPorts; ++i)
        if (module.mppInPort[i]->mpFeeding) module.mppInPort[i]->DropFeedingConnection();
}

// A yes puts the module among the ensemble's tellers; with a no, its inputs finish their replay at
// once.
static bool HearsOrTellsEvents(const TSModul& module) {
    const auto isEvent = [](const auto* port) { return port->IsEvent(); };
    return module.mSendsValues || module.mHasDerivedOutputs || module.mpK5XData ||
           std::any_of(module.mppInPort, module.mppInPort + module.mNumInPorts, isEvent) ||
           std::any_of(module.mppOutPort, module.mppOutPort + module.mNumOutPorts, isEvent);
}

static void ListAsReached(TSModul* module) {
    // A through module still counts as reached, yet it enters none of the ensemble's lists.
    if (module->mIsThrough) return;
    module->mpEnsemble->mReachedModules.Append(module);
    if (module->mHasDerivedOutputs) module->mpEnsemble->mReachedDisplays.Append(module);
    if (RoutinesOf(module->mType).seeTriggers) module->mpEnsemble->mReachedTriggers.Append(module);
    if (!HearsOrTellsEvents(*module)) {
        for (int32_t i = 0; i < module->mNumInPorts; ++i) module->mppInPort[i]->FinishReplay();  // it has heard none
        return;
    }
    module->mpEnsemble->mReachedTellers.Append(module);
}

// Marks are cleared first, then forced roots pull in what they depend on, then the remaining sinks
// are tried, and panel controls come last because they take only what is still unreached.
void TSModul::ReachTree() {
    TEnsemble& ensemble = *mpEnsemble;
    {
        std::lock_guard guard(ensemble.mAudioEngine->mListLock);
        ensemble.mAudioEngine->mModules.clear();
    }
    ensemble.mReachedModules.Clear();
    ensemble.mReachedDisplays.Clear();
    ensemble.mReachedTellers.Clear();
    ensemble.mReachedTriggers.Clear();
    int32_t place = 0;
    ResetReachTree(place);
    for (TSModul* sink : ensemble.mSinkModules) {
        if (!sink->IsForcedRoot()) continue;
        // An earlier sink may have reached this one already, and Reach would then return at once.
        // Setting the bit again makes it follow the sources once more.
        if (sink->mType == ModuleType::kSwitch || sink->mType == ModuleType::kReceive) sink->mStateBits |= kUnreached;
        sink->Reach();
    }
    ReachSoloSources();
    int32_t pass = 0;
    // A sink reached in one pass can be the running source that another sink lacked, so passes
    // repeat until one adds nothing. Each successful pass clears at least one unreached bit, which
    // ends the loop.
    for (bool reached = true; reached;) {
        reached = false;
        ++pass;
        for (TSModul* sink : ensemble.mSinkModules)
            if (!sink->IsForcedRoot() && sink->IsOutputEndpoint() && sink->ReachIfFed(pass)) reached = true;
    }
    ReachPanelControlsTree();
}

void TSModul::ResetReachTree(int32_t& place) {
    for (int32_t i = 0; i < mNumInPorts; ++i) {
        if (mppInPort[i]->mpFeeding) mppInPort[i]->DropFeedingConnection();
        mppInPort[i]->mFlags &= ~TInPort::kImplicitDelay;
    }
    // Passes count from 1, so 0 matches none of them.
    mReachPass = 0;
    // Places run parent first: the root gets 0, its first child 1, that child's descendants the
    // next numbers, and only then comes the second child.
    mTreePlace = place++;
    mStateBits |= kUnreached;
    mFlags &= ~kHoldsReached;
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->ResetReachTree(place);
}

void TSModul::Reach() {
    if (mStateBits & kMuted || !(mStateBits & kUnreached)) return;
    // The bit goes before any source is followed, so a loop of wires that leads back here stops at
    // the check above.
    mStateBits &= ~kUnreached;
    if (mpK5XData) mpK5XData->TakeArrivedCode();
    mpEnsemble->mAudioEngine->AddAudioModule(this);
    // The climb may stop at the first marked holder, since whoever marked it also saw to all
    // holders above it.
    for (TSModul* holder = mpParent; holder && !(holder->mFlags & kHoldsReached); holder = holder->mpParent)
        holder->mFlags |= kHoldsReached;
    if (mType == ModuleType::kIn) {
        if (mpTerminalInPort) mpTerminalInPort->ReachSource();
    } else if (mType == ModuleType::kReceive) {
        ForEachSend(*this, [](TSModul* send) { send->mppInPort[0]->ReachSource(); });
    } else if (!IsStructureHolder()) {
        for (int32_t i = 0; i < mNumInPorts; ++i) mppInPort[i]->ReachSource();
    }
    // Listing waits until the sources have been followed, so what they add to the lists stands
    // before this module.
    ListAsReached(this);
}

// Asks whether something already reached feeds this module, without reaching anything itself. A
// muted module counts as no source, and a second visit in the same pass answers no, which ends
// loops.
bool TSModul::HasReachedSource(int32_t pass) {
    if (mReachPass == pass || mStateBits & kMuted) return false;
    if (!(mStateBits & kUnreached)) return true;
    mReachPass = pass;
    bool found = false;
    if (mType == ModuleType::kIn) {
        found = mpTerminalInPort && mpTerminalInPort->HasReachedSource(pass);
    } else if (mType == ModuleType::kReceive) {
        TSModul* send = mpInstr->FindSendByName(mSendName);
        found = send && send->mppInPort[0]->HasReachedSource(pass);
    } else if (!IsStructureHolder()) {
        // The |= evaluates its right side even after a hit, so every input is searched and its
        // modules are marked for this pass.
        for (int32_t i = 0; i < mNumInPorts; ++i) found |= mppInPort[i]->HasReachedSource(pass);
    }
    return found;
}

// The result tells ReachTree whether another pass is needed.
bool TSModul::ReachIfFed(int32_t pass) {
    if (!(mStateBits & kUnreached) || !HasReachedSource(pass)) return false;
    Reach();
    return true;
}

// Panel controls and the device's inputs run even when nothing hears them, so that they show what they are.
void TSModul::ReachPanelControlsTree() {
    const bool isControl = IsPanelControl() || mType == ModuleType::kMultiPicture || mType == ModuleType::kAudioIn;
    // Unlike Reach, this takes in the control alone: its inputs are not followed, so sources that
    // nothing else needs stay unreached.
    if (isControl && !(mStateBits & kMuted) && mStateBits & kUnreached) {
        if (!(mStateBits & kOff)) DropFeeding(*this);
        mStateBits &= ~kUnreached;
        ListAsReached(this);
        mpEnsemble->mAudioEngine->AddAudioModule(this);
    }
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->ReachPanelControlsTree();
}
