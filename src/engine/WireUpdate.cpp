// An audio wire between two modules that run anyway changes little: where one input reads, and perhaps the order of the
// modules. This takes a moment however large the ensemble is. Every other edit compiles it all.

#include <utility>

#include "dsp/kernels/KernelSet.h"
#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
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

bool FollowsModule(const TOutPort& output) {
    const OPDefinition* definition = output.mpModule->HasAdaptivePorts() ? output.GetDefinition() : nullptr;
    return definition && definition->IsAdaptive() && definition->IsModuleLed();
}

// Whether a module that takes events or audio still gets audio from one that gives nothing else.
bool StaysAudio(TSModul& start) {
    return Finds(start, [](TSModul& module, const auto& visit) {
        for (int32_t i = 0; i < module.mNumInPorts; ++i) {
            const TInPort& input = *module.mppInPort[i];
            const IPDefinition* definition = input.GetDefinition();
            const TOutPort* source = input.GetFeedingOutput();
            if (!definition || !definition->IsModuleLed() || !source || source->IsEvent()) continue;
            if (!FollowsModule(*source)) return true;
            visit(source->mpModule);
        }
        return false;
    });
}

// Whether the edited input and the output that it was or is wired to allow it.
bool IsLocalEdit(const TInPort& input, const TOutPort& output) {
    TSModul &target = *input.mpModule, &source = *output.mpModule;
    if (!Runs(target) || !Runs(source) || target.IsCoreCell() || source.IsCoreCell()) return false;
    if (input.IsEvent() || output.IsEvent()) return false;
    if (input.mFlags & (TInPort::kUnfed | TInPort::kMuted) || output.mFlags & (TOutPort::kMuted | TOutPort::kInactive)) return false;
    const IPDefinition* definition = target.HasAdaptivePorts() ? input.GetDefinition() : nullptr;
    return !definition || !definition->IsAdaptive() || definition->IsModuleLed();    // else it follows its wire
}

bool KeepsItsKernel(const AudioEngine& engine, TSModul& module) {
    const int32_t entry = engine.FindAudioEntry(&module, false);
    return entry >= 0 && engine.mModules[entry].kernel == ChooseModuleKernel(&module, false);
}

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

    std::vector<TSModul*> targets;
    for (const WireEdit& edit : edits) {
        TInPort& input = *edit.input;
        if (input.mpFeeding) input.DropFeedingConnection();
        input.mFlags |= TInPort::kRebind;
        input.ReachSource();
        targets.push_back(input.mpModule);
    }
    for (const WireEdit& edit : edits) {
        TSModul &target = *edit.input->mpModule, &source = *edit.output->mpModule;
        const bool stillFits = IsHeard(source) && IsHeard(target) && (!target.HasAdaptivePorts() || StaysAudio(target));
        if (!stillFits || !KeepsItsKernel(*mAudioEngine, target)) return false;
        for (TSModul* module : {&target, &source}) {
            module->CountEventOutputNeeds();
            if (module->NeedsNewRecord()) return false;
            module->RefreshStructView(256);
        }
        if (edit.input->mpSource) edit.input->mpSource->mpModule->CountEventOutputNeeds();
    }
    if (!mAudioEngine->mOrder.Update(*mAudioEngine, targets)) return false;
    mRewiredModules = std::move(targets);
    return true;
}

void TEnsemble::UpdateAfterWires() {
    const std::vector<WireEdit> edits = std::exchange(mWireEdits, {});
    const bool isLocal = !mApp->IsBusy() && mRoot && mAudioEngine && UpdateLocally(edits);
    isLocal ? RebuildAndRestartAudio() : UpdateModulesFull();
}
