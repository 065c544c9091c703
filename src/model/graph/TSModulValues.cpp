// Values that modules keep and tell again when their ensemble starts, and the pass that starts it.

#include <algorithm>

#include "dsp/events/EventHandlers.h"
#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "engine/routines/Routines.h"
#include "model/graph/EventQueue.h"
#include "model/graph/K5XData.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "tools/Scopes.h"

void TSModul::SendOutputValues(EventContext ctx) {
    if (const auto send = RoutinesOf(mType).sendValues; send && mpMem) send(*this, ctx);
}

void TSModul::SendDerivedOutputs(EventContext ctx) {
    if (const auto send = RoutinesOf(mType).sendDerived; send && mpMem) send(*this, ctx);
}

// ---- The start of an ensemble: every module hears what its neighbours keep, whatever the order in which they tell it.

static void SetQueued(TSModul& module, bool on) {
    for (int32_t i = 0; module.mpMem && i < module.mpMem->mNumEventOutputs; ++i)
        module.mpMem->mpOutputLists[i].queued = on;
}

static void SetQueued(TEnsemble& ensemble, bool on) {
    for (TSModul* module : ensemble.mReachedTellers) SetQueued(*module, on);
}

static void FlushPendingEvents(TEnsemble* ensemble, EventContext ctx) {
    // Order and Iteration first let their value through and fire with it again when everything else is in place.
    struct Refire {
        TSModul* module;
        std::vector<EventQueue::Entry> values;
    };
    std::vector<Refire> refires;

    SetQueued(*ensemble, true);
    for (TSModul* module : ensemble->mReachedDisplays) module->SendDerivedOutputs(ctx);
    for (int32_t i = 0; i < ensemble->mReachedTellers.Count(); ++i) {
        TSModul* module = ensemble->mReachedTellers[i];
        const EventHandler start = RoutinesOf(module->mType).start;
        if (start && !module->IsPerSecondOn()) {
            TInPort* input = module->mppInPort[0];
            refires.push_back({module, input->mpEventQueue->entries});
            input->ReplayQueue(start, ctx);
        } else if (module->mpK5XData) {
            module->mpMem->PublishCoreEventFlags();
            module->mpK5XData->CallEndInit(ctx);
            module->mpK5XData->ResendOutputs(ctx);
        } else {
            for (int32_t k = 0; k < module->mNumInPorts; ++k) module->mppInPort[k]->ReplayWithOwnHandler(ctx);
        }
        if (module->mSendsValues && module->mType != ModuleType::kSnapValueArray) module->SendOutputValues(ctx);
        module->mInitPending = false;
    }
    SetQueued(*ensemble, false);
    if (ensemble->mAudioEngine) ensemble->mAudioEngine->CallTempoRoutines(ctx, true);
    for (size_t i = 0; i < ensemble->mPendingPorts.size(); ++i) ensemble->mPendingPorts[i]->ReplayWithOwnHandler(ctx);
    std::stable_partition(refires.begin(), refires.end(),
                          [](const Refire& refire) { return refire.module->mType == ModuleType::kOrder; });
    for (const Refire& refire : refires) {
        const EventHandler handler = refire.module->mppInPort[0]->PickHandler();
        const int32_t voices = std::min<int32_t>(refire.module->mpMem->mNumVoices, refire.values.size());
        for (int32_t voice = 0; voice < voices; ++voice)
            if (refire.values[voice].pending) handler(refire.module->mpMem, voice, refire.values[voice].value, ctx);
    }
    for (TSModul* module : ensemble->mReachedTellers)
        if (module->mType == ModuleType::kSnapValueArray) module->SendOutputValues(ctx);
}

// In legacy mode inputs that have lost their feed fall back to 0 once all others are connected. What is news in that
// waits for the module's turn.
static void ResetUnfedInputs(TSModul& module, EventContext ctx) {
    const bool runs = !module.mIsThrough && module.GetRunningRecord();
    SetQueued(module, true);
    for (int32_t i = 0; runs && i < module.mNumInPorts; ++i) {
        TInPort& input = *module.mppInPort[i];
        if (!input.IsEvent() || !(input.mFlags & TInPort::kRebind)) continue;
        input.ResetUnfedInput(input.PickHandler(), ctx);
        input.mFlags &= ~TInPort::kRebind;
    }
    SetQueued(module, false);
    for (int32_t i = 0; i < module.mNumChildren; ++i) ResetUnfedInputs(*module.mppChild[i], ctx);
}

// In legacy mode the modules take their turns in the order of the tree. Each tells its news only.
void TSModul::ResendValuesRecursive(EventContext ctx) {
    const auto forEachTarget = [this](auto operation) {
        for (int32_t i = 0; mpMem && i < mpMem->mNumEventOutputs; ++i)
            for (const OutputConnectionEntry& to : mpMem->mpOutputLists[i].connections) operation(*to.mpPort);
    };
    const bool isStarting = mpMem && !mpMem->mSettledVoices;
    if (isStarting) {
        // It has heard its own inputs since. What it has said for open ones still waits.
        forEachTarget([](TInPort& input) {
            std::vector<EventQueue::Entry>& entries = input.mpEventQueue->entries;
            const std::vector<EventQueue::Entry> said = entries;
            input.PrepareReplay();
            for (size_t i = 0; i < said.size(); ++i) entries[i].pending |= said[i].pending && !entries[i].isKnown;
        });
    }
    const bool sendsSeries = mType == ModuleType::kSnapValueArray;
    SetQueued(*this, true);
    if (mHasDerivedOutputs) SendDerivedOutputs(ctx);
    if (mSendsValues && !sendsSeries) SendOutputValues(ctx);
    if (mpK5XData) {
        mpK5XData->CallEndInit(ctx);
        mpK5XData->ResendOutputs(ctx);
    }
    SetQueued(*this, false);
    forEachTarget([ctx](TInPort& input) { input.ReplayWithOwnHandler(ctx); });
    if (sendsSeries) SendOutputValues(ctx);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->ResendValuesRecursive(ctx);
    if (IsEnsembleRoot() && mpEnsemble->mAudioEngine) mpEnsemble->mAudioEngine->CallTempoRoutines(ctx, true);
}

bool TSModul::IsInEdit() const { return mpEnsemble && mpEnsemble->mIsEdit && !mIsOpened; }

void ReplayValues(TEnsemble& ensemble, EventContext ctx) {
    const CountScope replay(ensemble.mReplayDepth);
    const EventCascade::Replay budget;
    const auto forEachInput = [&](auto operation) {
        for (TSModul* module : ensemble.mReachedTellers)
            for (int32_t i = 0; i < module->mNumInPorts; ++i) operation(*module->mppInPort[i]);
    };
    ensemble.mPendingPorts.clear();
    for (TSModul* module : ensemble.mReachedTellers) {
        module->mInitPending = true;
        module->mLooped = 0;  // another event loop is reported anew
    }
    forEachInput([](TInPort& input) { input.PrepareReplay(); });
    if (ensemble.mLegacyModeOff) {
        FlushPendingEvents(&ensemble, ctx);
    } else {
        ResetUnfedInputs(*ensemble.mRoot, ctx);
        ensemble.mRoot->ResendValuesRecursive(ctx);
        // They may have had their turns before those that they listen to, and would pass it on after the edit.
        for (TSModul* module : ensemble.mReachedTellers)
            if (module->mType == ModuleType::kEventSmoother) module->SendOutputValues(ctx);
    }
    forEachInput([](TInPort& input) { input.FinishReplay(); });
    for (TSModul* module : ensemble.mReachedModules) {
        if (module->mpMem) {
            module->mpMem->mSettledVoices = module->mpMem->mNumVoices;
            module->mpMem->mHasNewRate = false;
        }
        module->mIsOpened = false;
    }
    ++ensemble.mNumReplays;
}

// In legacy mode the modules take their turns in the order of the tree.
static bool CountSendersBefore(const TSModul& at, const TSModul& module, int32_t& count) {
    const bool sends = at.mHasDerivedOutputs || at.mSendsValues;
    if (&at == &module) return sends;
    count += sends;
    return std::any_of(at.mppChild, at.mppChild + at.mNumChildren,
                       [&](const TSModul* child) { return CountSendersBefore(*child, module, count); });
}

int32_t GetStartPosition(const TSModul& module) {
    const TEnsemble& ensemble = *module.mpEnsemble;
    if (ensemble.mLegacyModeOff) return ensemble.mReachedModules.Find(&module);
    int32_t count = 0;
    return CountSendersBefore(*ensemble.mRoot, module, count) ? count : -1;
}

// ---- What views show of the signals

float TSModul::GetInputValue(int32_t voice, int32_t port) const {
    const ModuleRuntimeRecord* record = GetRunningRecord();
    if (!record || port < 0 || port >= mNumInPorts || voice < 0) return 0;
    const TInPort& input = *mppInPort[port];
    const int32_t slot = input.mHandlerId;
    if (input.IsEvent() || !record->mppInputs || slot < 0 || slot >= record->mNumInputs) return 0;
    return record->mppInputs[slot][(input.mKind & 1) && voice < record->mNumVoices ? voice : 0];
}

float TSModul::GetOutputValue(int32_t voice, int32_t port) const {
    if (!mpMem || !mpMem->mpState || port < 0 || port >= mNumOutPorts) return 0;
    const int32_t word = mppOutPort[port]->mSlot;
    if (word < 0 || word >= mpMem->mNumStateWords || voice < 0) return 0;
    return mpMem->Word(word)[voice < mpMem->mNumVoices ? voice : 0];
}

// The largest level since the last call.
float TSModul::TakeMeterValue() {
    if (!mpMem || !mpMem->mpState || mpMem->mNumStateWords < 2) return 0;
    const float value = *mpMem->Word(0);
    *mpMem->Word(0) = *mpMem->Word(1);
    return value;
}
