// After an edit the ensemble is compiled on the GUI thread while the old chain plays on. The audio thread takes the
// result over at the start of a block; when it doesn't run, the GUI thread does it.

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "engine/GrowingPorts.h"
#include "engine/ModuleRuntimeRecord.h"
#include "engine/routines/Routines.h"
#include "gp/Messages.h"
#include "model/AudioPause.h"
#include "model/DocumentHost.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/EventQueue.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/K5XData.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "tools/Scopes.h"

// While the next block waits, compiling would make it late.
bool TEnsemble::LeaveUpdateForLater() {
    if (!AudioPause::IsEngineHeld() || AudioPause::IsPausedInHold()) return false;
    mCommandManager->mPendingUpdates |= BaseCommand::kUpdateModules;
    return true;
}

void TEnsemble::UpdateModulesFull() {
    mWireEdits.clear();
    if (mApp->IsBusy()) {
        if (mAudioEngine) mAudioEngine->mOrder.Invalidate();  // so that the next update is a whole one
        return;
    }
    if (LeaveUpdateForLater()) return;
    UpdateModules();
    RebuildAndRestartAudio();
}

static int32_t CountMuted(const TSModul& module) {
    int32_t count = (module.mStateBits & TSModul::kMuted) != 0;
    for (int32_t i = 0; i < module.mNumChildren; ++i) count += CountMuted(*module.mppChild[i]);
    return count;
}

// Most inputs go on reading where they do: the audio thread is told of the others. Nobody else has to remember them.
static void MarkMovedInputs(const TEnsemble& ensemble) {
    for (const TSModul* module : ensemble.mReachedModules)
        for (int32_t i = 0; i < module->mNumInPorts; ++i) module->mppInPort[i]->MarkIfMoved();
    for (const RetiredRuntimeRecord& entry : ensemble.mRetiredRecords)  // what these send will lie elsewhere
        for (int32_t i = 0; i < entry.mpModule->mNumOutPorts; ++i)
            for (FeedingWireConnection* connection : *entry.mpModule->mppOutPort[i]->mpFeedingList)
                connection->MarkForRebind();
}

namespace {

// A trigger that an edit leaves high was pulled by nobody.
class TriggersInEdit {
public:
    TriggersInEdit(const TEnsemble& ensemble, EventContext ctx) : mContext(ctx) {
        for (TSModul* module : ensemble.mReachedTriggers)
            if (module->IsInEdit()) mModules.push_back(module);
        ForEachVoice(&TypeRoutines::keepTriggers);
    }
    ~TriggersInEdit() { ForEachVoice(&TypeRoutines::seeTriggers); }

private:
    void ForEachVoice(void (*TypeRoutines::*routine)(EventVoice)) {
        for (TSModul* module : mModules) {
            ModuleRuntimeRecord* record = module->GetRunningRecord();
            for (int32_t voice = 0; record && record->mpState && voice < record->mNumVoices; ++voice)
                (RoutinesOf(module->mType).*routine)(EventVoice(record, voice, mContext));
        }
    }

    std::vector<TSModul*> mModules;
    EventContext mContext;
};

}  // namespace

// Whoever is about to go hears nothing more from here on, and what it has begun ends while what leads there still runs.
static void EndLeavers(TEnsemble& ensemble) {
    const EnsembleLock lock(ensemble, kGuiContext);
    const ChangeScope<bool> edit(ensemble.mIsEdit, true);
    const TriggersInEdit triggers(ensemble, kGuiContext);
    ensemble.mSentNotes.EndOrphans(kGuiContext);
    for (TSModul* sink : ensemble.mSinkModules)
        if (sink->mStateBits & TSModul::kUnreached && !(sink->mStateBits & TSModul::kOff))
            sink->RemoveEventConnectionsFromFeeders();
}

void TEnsemble::UpdateModules() {
    if (!mRoot || !mAudioEngine) return;
    // The audio thread leaves the lists alone until all are complete.
    std::unique_lock lists(mAudioEngine->mListLock);
    mAudioEngine->MendChain();  // before new state can come to lie where old state was
    mRewiredModules.clear();
    PurgeRetiredRecords();
    mRoot->FollowChoicesTree();  // that MIDI, OSC and snapshots have made on the audio thread
    int32_t failures = 0;
    for (bool again = true; again;) {
        again = false;
        const int32_t muted = CountMuted(*mRoot);
        try {
            mRoot->ResolveAdaptivePortsTree();
            mRoot->UpdateVoiceMismatchTree();
            mRoot->ReachTree();
            mRoot->CountEventOutputNeeds();
            mRoot->UpdateRuntimeRecordsTree();
        } catch (const std::exception&) {
            // The module that failed has been muted; without one the next try would fail the same way.
            ++failures;
            again = CountMuted(*mRoot) > muted;
        }
    }
    mRoot->PrepareSwitchOnTree();
    MarkMovedInputs(*this);
    UpdateModuleSortingAll(mAudioEngine);
    lists.unlock();
    EndLeavers(*this);
    if (!failures) return;
    const std::string text = std::to_string(failures) + " Module" + (failures > 1 ? "s" : "") +
                             " couldn't be updated and " + (failures > 1 ? "are" : "will be") +
                             " automatically muted if necessary.";
    ShowMessageBox(text.c_str());
}

void TEnsemble::RebuildAndRestartAudio() {
    using std::this_thread::sleep_for;
    constexpr std::chrono::milliseconds kStep(1);
    AudioEngine& engine = *mAudioEngine;
    engine.PrepareChainMemory();
    engine.mRebuildRequest = AudioEngine::kRebuildAll;
    if (!AudioPause::IsEngineHeld() && mApp->IsAudioRunning()) {
        for (int32_t i = 0; i < 500 && engine.mRebuildRequest && !engine.mRebuilding; ++i) sleep_for(kStep);
        for (int32_t i = 0; i < 10000 && engine.mRebuilding; ++i) sleep_for(kStep);
    }
    if (engine.mRebuildRequest) {
        const EngineHold hold(*this);
        if (engine.mRebuildRequest.exchange(AudioEngine::kNoRebuild)) {
            ApplyModuleUpdate(kGuiContext);
            engine.RebuildAudioLoop();
        }
    }
    engine.ResetLoadMeters();
    engine.MarkFeedbackInputs();
}

// ---- Taking it over, on whichever thread holds the lock

void TEnsemble::ApplyModuleUpdate(EventContext ctx) {
    const ChangeScope<bool> edit(mIsEdit, true);
    const TriggersInEdit triggers(*this, ctx);
    if (!mRewiredModules.empty()) return ApplyRewiring(ctx);
    const CountScope replay(mReplayDepth);  // what is sent now is nothing new
    ApplyRecordExchanges(ctx);
    mRoot->SwitchTree();
    ReplayValues(*this, ctx);
    mSentNotes.EndOrphans(ctx);  // of voices that have gone
    mAudioEngine->UpdateSongPositionValues();
    if (mApp->IsBusy() || !mRoot->mpInstr) return;  // no document
    mRoot->mpInstr->FollowMasters(ctx);
    if (TSModul* in = mRoot->FindByType(ModuleType::kAudioIn)) mAudioEngine->SetAudioInModule(in);
    if (TSModul* out = mRoot->FindByType(ModuleType::kAudioOut)) mAudioEngine->SetAudioOutModule(out);
}

void TEnsemble::ApplyRewiring(EventContext ctx) {
    for (TSModul* module : mRewiredModules) module->LinkPortsToRecord();
    mRewiredModules.clear();
    mAudioEngine->UpdateSongPositionValues();
    if (!mRewiredEvents) return;
    ReplayValues(*this, ctx);
    mRoot->mpInstr->FollowMasters(ctx);
}

static void EndGates(ModuleRuntimeRecord& record, int32_t stay, EventContext ctx) {
    for (int32_t i = 0; i < record.mpModule->mNumOutPorts; ++i) {
        const TOutPort& output = *record.mpModule->mppOutPort[i];
        const int32_t word = output.mSlot, list = output.GetConnectionListIndex();
        if (!output.GetTraits().mIsGate || list < 0) continue;
        for (int32_t voice = stay; voice < record.mNumVoices; ++voice)
            if (record.Word(word)[voice] != 0) EventVoice(&record, voice, ctx).Send(word, 0, list);
    }
}

// The one voice that is left now speaks to all, also to those who have heard something else so far.
static void MakeOneVoiceNews(const ModuleRuntimeRecord& record) {
    for (int32_t i = 0; i < record.mpModule->mNumOutPorts; ++i) {
        const TOutPort& output = *record.mpModule->mppOutPort[i];
        if (!output.IsEvent() || !output.mpFeedingList || output.mSlot < 0 || output.mSlot >= record.mNumStateWords)
            continue;
        const float* values = record.Word(output.mSlot);
        if (std::count(values + 1, values + record.mNumVoices, 0.0f) == record.mNumVoices - 1) continue;
        MakeNews(output, 1);
    }
}

// Where the events of several voices meet, the note of a voice that goes would never end.
static void LetVoicesLeave(TEnsemble& ensemble, EventContext ctx) {
    constexpr int32_t kLongestChain = 8;  // of delays, in any order
    const ChangeScope<int32_t> news(ensemble.mReplayDepth, 0);
    for (int32_t i = 0; i < kLongestChain; ++i) {
        for (const RetiredRuntimeRecord& entry : ensemble.mRetiredRecords) {
            ModuleRuntimeRecord* record = entry.mpModule->mpMem;
            if (entry.mReleased || !record || !record->mpState) continue;
            const int32_t stay = entry.mpRecord->mNumVoices;
            if (stay >= record->mNumVoices) continue;
            const auto leave = RoutinesOf(entry.mpModule->mType).leaveVoice;
            for (int32_t voice = stay; leave && voice < record->mNumVoices; ++voice)
                leave(EventVoice(record, voice, ctx));
            if (!entry.mpModule->Has(kHearsMidi)) EndGates(*record, stay, ctx);  // a key ends its own
            if (stay == 1) MakeOneVoiceNews(*record);
        }
    }
}

void TEnsemble::ApplyRecordExchanges(EventContext ctx) {
    LetVoicesLeave(*this, ctx);
    const auto runs = [](const TSModul& module) {
        return module.mpMem && !(module.mStateBits & (TSModul::kOff | TSModul::kUnreached));
    };
    std::vector<ModuleRuntimeRecord*> exchanged;
    for (RetiredRuntimeRecord& entry : mRetiredRecords) {
        if (entry.mReleased) continue;
        TSModul& module = *entry.mpModule;
        exchanged.push_back(module.mpMem);
        for (int32_t i = 0; i < module.mNumInPorts; ++i) module.mppInPort[i]->mFlags |= TInPort::kRebind;
        if (runs(module)) {
            mAudioEngine->RemoveControlModule(module.mpMem);
            entry.TransferRuntimeState();
            mAudioEngine->AddControlModule(&module);
            if (module.mpK5XData) module.mpK5XData->InstallPendingCode();
        } else if (!(module.mStateBits & TSModul::kUnreached)) {
            entry.TransferRuntimeState();
        }
    }
    for (RetiredRuntimeRecord& entry : mRetiredRecords) {
        if (entry.mReleased) continue;
        TSModul& module = *entry.mpModule;
        if (runs(module)) {
            module.ReinitSampleState();
            if (module.Has(kHasTable)) module.ApplyTableParams(false);
            if (module.mType == ModuleType::kIteration) module.SetPerSecond(module.GetPerSecond());  // a new word
            FollowPorts(module, *entry.mpRecord, ctx);
        }
        entry.mReleased = true;
    }
    mAudioEngine->FitKernels(std::move(exchanged));
}

void TEnsemble::PurgeRetiredRecords() {
    mRetiredRecords.remove_if([](const RetiredRuntimeRecord& entry) { return entry.mReleased; });
}
