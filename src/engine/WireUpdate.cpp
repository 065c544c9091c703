// A wire between two modules that run anyway changes little: where one input reads or who hears an output, and perhaps
// the order of the modules. This takes a moment however large the ensemble is. Every other edit compiles it all.

#include <algorithm>
#include <utility>

#include "dsp/kernels/KernelSet.h"
#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/AudioPause.h"
#include "model/DocumentHost.h"
#include "model/catalogue/ModuleDefinition.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

namespace {

bool Runs(const TSModul& module) {
    constexpr int32_t kSilent = TSModul::kUnreached | TSModul::kOff | TSModul::kMuted;
    return !module.mIsThrough && !(module.mStateBits & kSilent) && module.mpMem && module.mpMem->mpState;
}

// Follows the module's signals until one meets the condition. Loops are walked once.
template <class Next>
bool Finds(TSModul& start, const Next& next) {
    static int32_t walk = 0;
    ++walk;
    std::vector<TSModul*> open{&start};
    start.mSortVisited = walk;
    const auto visit = [&](TSModul* module) {
        if (module->mSortVisited == walk) return;
        module->mSortVisited = walk;
        open.push_back(module);
    };
    while (!open.empty()) {
        TSModul& module = *open.back();
        open.pop_back();
        if (next(module, visit)) return true;
    }
    return false;
}

// Whether something that always runs depends on it.
bool IsHeard(TSModul& start) {
    return Finds(start, [](TSModul& module, const auto& visit) {
        if (module.IsForcedRoot()) return true;
        for (int32_t i = 0; i < module.mNumOutPorts; ++i)
            for (const FeedingWireConnection* connection : *module.mppOutPort[i]->mpFeedingList)
                if (connection->mpTarget->mpFeeding == connection) visit(connection->mpTarget->mpModule);
        return false;
    });
}

bool DemandsEvents(const TInPort& input) {
    const TSModul& module = *input.mpModule;
    if (module.HasAdaptivePorts()) return input.GetLeader() && module.mAdaptState == TSModul::kEvent;
    return input.IsEvent() && !input.IsAdaptive();
}

// Whether a module that takes events or audio still gets audio from one that gives nothing else.
bool StaysAudio(TSModul& start) {
    return Finds(start, [](TSModul& module, const auto& visit) {
        for (int32_t i = 0; i < module.mNumInPorts; ++i) {
            const TInPort& input = *module.mppInPort[i];
            const TOutPort* source = input.GetFeedingOutput();
            if (!input.GetLeader() || !source || source->IsEvent()) continue;
            if (!source->GetLeader()) return true;
            visit(source->mpModule);
        }
        return false;
    });
}

// Whether the edited input and the output that it was or is wired to allow it.
bool IsLocalEdit(const TInPort& input, const TOutPort& output) {
    TSModul &target = *input.mpModule, &source = *output.mpModule;
    if (!Runs(target) || !Runs(source) || target.IsCoreCell() || source.IsCoreCell()) return false;
    // What shows or sends several signals keeps all of them running while it is heard or one of them runs anyway.
    for (const TSModul* module : {&target, &source})
        if (module->IsOutputEndpoint() && module->mNumInPorts > 1) return false;
    // The lamps of a knob are on while something else hears it.
    if (source.IsPanelControl() && !IsHeard(source) && IsHeard(target)) return false;
    if (input.mFlags & TInPort::kUnfed || output.mFlags & (TOutPort::kMuted | TOutPort::kInactive)) return false;
    const bool followsWire = input.IsAdaptive() && !input.GetLeader();
    // One that was asked for events may be free for audio again.
    const bool mayBeFree = input.mpSource != &output && output.GetLeader() && source.mAdaptState == TSModul::kEvent;
    return !followsWire && !mayBeFree;
}

bool KeepsItsKernel(const AudioEngine& engine, TSModul& module) {
    const int32_t entry = engine.FindAudioEntry(&module);
    return ChooseModuleKernel(&module, false) == (entry >= 0 ? engine.mModules[entry].kernel : nullptr);
}

// Knobs and lists run even when nothing hears them.
bool KeepsRunning(TSModul& module) { return module.IsPanelControl() || IsHeard(module); }

}  // namespace

bool TEnsemble::CanUpdateLocally(const std::vector<WireEdit>& edits) const {
    const AudioEngine& engine = *mAudioEngine;
    if (!mLegacyModeOff || mModuleUpdateRequested || engine.mRebuildRequest || !engine.mOrder.IsValid()) return false;
    for (const WireEdit& edit : edits) {
        if (!IsLocalEdit(*edit.input, *edit.output)) return false;
        const TOutPort* now = edit.input->mpSource;
        if (now && !IsLocalEdit(*edit.input, *now)) return false;
    }
    return true;
}

bool TEnsemble::UpdateLocally(const std::vector<WireEdit>& edits) {
    std::lock_guard lists(mAudioEngine->mListLock);
    PurgeRetiredRecords();
    if (!mRetiredRecords.empty() || !CanUpdateLocally(edits)) return false;

    std::vector<TSModul*> targets, rewired;
    for (const WireEdit& edit : edits) {
        TInPort& input = *edit.input;
        if (input.mpFeeding) input.DropFeedingConnection();
        input.mFlags |= TInPort::kRebind;
        edit.output->mFlags |= TOutPort::kRebuildLists;
        if (input.mpSource && DemandsEvents(input) && input.mpSource->GetLeader())
            input.mpSource->mpModule->ResolveInputsAs(false);
        input.ReachSource();
        targets.push_back(input.mpModule);
    }
    for (const WireEdit& edit : edits) {
        TSModul& target = *edit.input->mpModule;
        const bool isAudio = target.mAdaptState == TSModul::kAudio;
        if (target.HasAdaptivePorts() && StaysAudio(target) != isAudio) return false;
        if (!KeepsItsKernel(*mAudioEngine, target)) return false;
        const TOutPort* now = edit.input->mpSource;
        for (TSModul* module : {&target, edit.output->mpModule, now ? now->mpModule : &target}) {
            module->CountEventOutputNeeds();
            if (!KeepsRunning(*module) || module->NeedsNewRecord()) return false;
            module->RefreshStructView(kRefreshSelection);
            rewired.push_back(module);
        }
    }
    if (!mAudioEngine->mOrder.Update(*mAudioEngine, targets)) return false;
    mRewiredModules = std::move(rewired);
    mRewiredEvents =
        std::any_of(edits.begin(), edits.end(), [](const WireEdit& edit) { return edit.input->IsEvent(); });
    return true;
}

void TEnsemble::UpdateAfterWires() {
    const std::vector<WireEdit> edits = std::exchange(mWireEdits, {});
    const bool isLocal =
        !mApp->IsBusy() && !AudioPause::IsEngineHeld() && mRoot && mAudioEngine && UpdateLocally(edits);
    isLocal ? RebuildAndRestartAudio() : UpdateModulesFull();
}
