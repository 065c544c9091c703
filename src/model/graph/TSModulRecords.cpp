// Run-time records follow the tree: built anew when a module's voices or ports changed, exchanged with the running
// ones by whoever applies the update, switched on and off with their modules.

#include <utility>

#include "engine/AudioEngine.h"
#include "engine/GrowingPorts.h"
#include "engine/ModuleRuntimeRecord.h"
#include "engine/routines/Routines.h"
#include "media/samples/TDelayBuffer.h"
#include "model/DocumentHost.h"
#include "model/catalogue/ModuleDefinition.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/K5XData.h"
#include "model/graph/MidiSources.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"

// Brings each module's record, ports and switch state in line with what was reached.
// UpdateRuntimeRecordsTree compares two bits: kUnreached says what is wanted now, kOff what held
// before. A module coming back has its record reset in place, while a running one gets a successor
// that TransferRuntimeState later swaps in. SwitchTree then makes kOff follow kUnreached and links
// the ports, so it has to run after the records were updated; earlier, a module coming back would
// no longer look switched off.
static bool IsDisplay(const TSModul& module) {
    return module.mType == ModuleType::kPolyDisplay || module.mType == ModuleType::kMultiDisplay;
}

static void EnsureQueues(TSModul& module, int32_t voices) {
    for (int32_t i = 0; i < module.mNumInPorts; ++i) module.mppInPort[i]->EnsureQueueSize(voices);
}

// Forced mono, a type that is mono only, or a missing instrument each give 1; otherwise the
// instrument decides.
int32_t TSModul::NumVoices() const {
    if (IsForcedMono() || (mpDescriptor && mpDescriptor->mMonoRule == kMonoOnly) || !mpInstr) return 1;
    return mpInstr->GetVoices();
}

void TSModul::CreateRuntimeRecord() {
    mpMem = mpEnsemble->mAudioEngine->NewRuntimeRecord();
    mpMem->InitFromModule(this);
}

// Unlike CreateRuntimeRecord, this leaves mpMem alone: the caller owns the result and must free it
// or hand it on.
ModuleRuntimeRecord* TSModul::BuildRuntimeRecord() {
    ModuleRuntimeRecord* record = mpEnsemble->mAudioEngine->NewRuntimeRecord();
    record->InitFromModule(this);
    record->ApplyDefinitionCounts();
    return record;
}

// For these three questions, a module without a definition counts as unchanged.
bool TSModul::EventOutputCountChanged() const { return mpDefinition && mpDefinition->RecordOutputListsChanged(this); }
bool TSModul::FirstRecordCountChanged() const { return mpDefinition && mpDefinition->RecordInputCountChanged(this); }
bool TSModul::SecondRecordCountChanged() const { return mpDefinition && mpDefinition->RecordSlotCountChanged(this); }

// Gathers how many outputs feed more voices and the widest of them: two flagged outputs with 4 and
// 6 destination voices give a count of 2 and 6 voices.
void TSModul::CountEventOutputNeeds() {
    if (!mIsThrough) {
        mFanOutCount = mFanOutVoices = 0;
        const bool mono = NumVoices() == 1;
        for (int32_t i = 0; i < mNumOutPorts; ++i) {
            TOutPort* output = mppOutPort[i];
            if (output->mKind & 1 && !mono) {
                // The flag is cleared here because UpdateMaxDestVoices is skipped, and a flag from
                // an earlier count would otherwise remain.
                output->mFlags &= ~TOutPort::kFeedsMoreVoices;
                continue;
            }
            output->UpdateMaxDestVoices();
            if (!(output->mFlags & TOutPort::kFeedsMoreVoices)) continue;
            ++mFanOutCount;
            mFanOutVoices = std::max(mFanOutVoices, output->mMaxDestVoices);
        }
    }
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->CountEventOutputNeeds();
}

// ---- Records

bool TSModul::NeedsNewRecord() const {
    // Reads mpMem without a check, so the module must have a record.
    return EventOutputCountChanged() || FirstRecordCountChanged() || SecondRecordCountChanged() ||
           NumVoices() != mpMem->mNumVoices || mpMem->NeedsLargerOutputLists();
}

// A delay's memory lasts as long as its parameter's maximum says; the Single Delay counts events when it delays events.
TDelayBuffer* NewDelayBuffer(TSModul& module, int32_t voices) {
    const float longest = module.mpParamX ? module.mpParamX->rangeMax : 1000;
    // Only NaN differs from itself, and it falls back to 1000. Clamping comes before the
    // conversion, as a float beyond the range of int32_t has no defined result.
    const int32_t length = longest == longest ? static_cast<int32_t>(std::clamp(longest, 1.0f, 3.6e6f)) : 1000;
    const bool events = module.mType == ModuleType::kSingleDelay && module.mAdaptState != TSModul::kAudio;
    // With a longest time of 1000, delaying events gives a length of 2000 and delaying audio gives
    // 1000.
    return events ? new TDelayBuffer(&module, voices, 2 * length, false)
                  : new TDelayBuffer(&module, voices, length, true);
}

// What has followed the song finds its step again when it is switched on, wherever that is by now.
static void FreeState(TSModul& module) {
    // The place is read before the record is reset. If it has covered no distance, the one saved
    // earlier stays.
    if (const SongPlace* place = module.mpMem->GetSongPlace(0); place && place->mDistance) module.mSongPlace = *place;
    module.mSongPlace.mStandsStill = true;
    module.mpMem->Reset();
}

// A module that is about to be switched on gets its record ready in place: nothing runs on it.
static void ResetRecord(TSModul& module, int32_t voices) {
    ModuleRuntimeRecord& record = *module.mpMem;
    // This saves the song place that is written back to each voice below, once AllocateState has
    // run.
    FreeState(module);
    record.FreeEventOutputLists();
    record.InitFromModule(&module);
    record.ApplyDefinitionCounts();
    EnsureQueues(module, voices);
    record.AllocateState();
    for (int32_t i = 0; i < record.mNumVoices; ++i)
        if (SongPlace* place = record.GetSongPlace(i)) *place = module.mSongPlace;
    if (module.mpDelay) {
        // The new buffer is built before the exchange, so if its memory cannot be had, the module
        // keeps the old one. The old buffer lives until the end of this block, long enough for
        // TakeOver to read it.
        const std::unique_ptr<TDelayBuffer> old(std::exchange(module.mpDelay, NewDelayBuffer(module, voices)));
        module.mpDelay->TakeOver(*old, voices, true);
    }
    // These two come last because they work on the finished record: the type's reset is skipped
    // while there is no allocated state.
    module.UpdateRateConstant();
    module.ResetRuntimeState();
}

// A running module's successor waits in the ensemble's list until the update is applied.
static void RebuildRecord(TSModul& module, int32_t voices) {
    ModuleRuntimeRecord* old = module.mpMem;
    // Asked before RelinkPorts, because the question is how the ports stand against the running
    // record.
    const bool isOutdated = old->NeedsLargerOutputLists() || HavePortsMoved(module);
    module.RelinkPorts();
    ModuleRuntimeRecord* record = module.BuildRuntimeRecord();
    EnsureQueues(module, voices);
    // If all counts agree and nothing was outdated, the running record stays and the fresh one is
    // freed. A core cell gets its successor in any case.
    const bool same = record->mNumVoices == old->mNumVoices && record->mNumInputs == old->mNumInputs &&
                      record->mNumStateWords == old->mNumStateWords &&
                      record->mNumEventOutputs == old->mNumEventOutputs && !module.SecondRecordCountChanged();
    if (same && !isOutdated && !module.IsCoreCell()) {
        module.mpEnsemble->mAudioEngine->FreeRuntimeRecord(record);
        return;
    }
    record->AllocateState();
    TDelayBuffer* delay = module.mpDelay ? NewDelayBuffer(module, record->mNumVoices) : nullptr;
    // From here the list entry owns the record and the delay buffer, and its destructor frees
    // whatever it holds at the end.
    module.mpEnsemble->mRetiredRecords.emplace_back(record, &module, delay);
}

// Unreached and already off needs nothing; unreached but running loses its feeding connections
// here and is switched off later by SwitchTree.
static void UpdateRecord(TSModul& module) {
    if (module.mStateBits & TSModul::kUnreached) {
        if (module.mStateBits & TSModul::kOff) return;
        if (module.mpK5XData) module.mpEnsemble->NotifyCoreCellState(&module, nullptr);
        for (int32_t i = 0; i < module.mNumInPorts; ++i)
            if (module.mppInPort[i]->mpFeeding) module.mppInPort[i]->DropFeedingConnection();
        return;
    }
    const int32_t voices = module.NumVoices();
    if (module.mStateBits & TSModul::kOff) {
        ResetRecord(module, voices);
    } else if (module.NeedsNewRecord() || HavePortsMoved(module)) {
        RebuildRecord(module, voices);
    }
}

void TSModul::UpdateRuntimeRecordsTree() {
    if (mpMem) {
        try {
            UpdateRecord(*this);
        } catch (...) {  // most likely memory for its voices: the others go on without it
            // Marked unreached, the module is left out by later steps and SwitchTree turns it off.
            // The rethrow ends this walk, so the caller has to deal with the exception.
            SetMute(true);
            mStateBits |= kUnreached;
            mpEnsemble->mAudioEngine->RemoveControlModule(mpMem);
            mpMem->Reset();
            throw;
        }
    }
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->UpdateRuntimeRecordsTree();
}

// After a transfer these are the old record and buffer, without one the successors that were not
// used.
RetiredRuntimeRecord::~RetiredRuntimeRecord() {
    if (mpRecord) mpModule->mpEnsemble->mAudioEngine->FreeRuntimeRecord(mpRecord);
    delete mpDelay;
}

void RetiredRuntimeRecord::TransferRuntimeState() {
    ModuleRuntimeRecord* running = mpModule->mpMem;
    if (!running) return;
    // The values must reach the successor before the swap, since afterwards mpRecord holds the old
    // contents.
    running->CarryOverValues(*mpRecord);
    // Contents are swapped, not pointers: mpMem keeps its address, so whoever refers to the
    // record, such as the engine's control routines, still finds the right one.
    std::swap(*running, *mpRecord);
    // Only a change between one voice and several counts: 1 to 6 catches up with MIDI, 4 to 6 does
    // not.
    if ((mpRecord->mNumVoices == 1) != (running->mNumVoices == 1)) CatchUpWithMidi(*mpModule);
    if (!mpDelay) return;
    // Only voices that both sides have are taken over: going from 6 to 4 takes 4, and so does
    // going from 4 to 6.
    if (mpModule->mpDelay) mpDelay->TakeOver(*mpModule->mpDelay, std::min(running->mNumVoices, mpRecord->mNumVoices));
    std::swap(mpDelay, mpModule->mpDelay);
}

// ---- Switching

void TSModul::PrepareSwitchOnTree() {
    // Off but reached means about to be switched on, so this has to run before SwitchTree clears
    // kOff.
    if (mStateBits & kOff && !(mStateBits & kUnreached)) PrepareSwitchOn();
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->PrepareSwitchOnTree();
}

void TSModul::PrepareSwitchOn() {
    if (IsMidiListenerType()) {
        // Removing first keeps a module that is still listed from being entered twice.
        mpInstr->RemoveMidiListener(this);
        mpInstr->RegisterMidiModule(this);
    }
    if (mpMem) UpdateRateConstant();
}

// Leaves setting kOff to the caller.
void TSModul::ReleaseForSwitchOff() {
    if (IsMidiListenerType()) mpInstr->RemoveMidiListener(this);
    if (!mpMem) return;
    RemoveEventConnectionsFromFeeders();  // they may run on, and this module may be deleted while it is off
    FreeState(*this);
}

static void SwitchOn(TSModul& module) {
    if (module.mpMem) module.mpEnsemble->mAudioEngine->ReregisterModule(&module);
    if (module.Has(kHearsMidi)) CatchUpWithMidi(module);
    // SwitchTree links the ports right after this, and LinkPortsToRecord passes over the inputs of
    // a module that is still off.
    module.mStateBits &= ~TSModul::kOff;
    module.RefreshStructView(kRefreshState);
}

void TSModul::SwitchTree() {
    if (mStateBits & kUnreached) {
        if (!(mStateBits & kOff)) {
            // The record leaves the control routines before its state is released, so that none of
            // them runs on a record that has been reset.
            if (mpMem) mpEnsemble->mAudioEngine->RemoveControlModule(mpMem);
            ReleaseForSwitchOff();
            if (mpK5XData) mpK5XData->InstallPendingCode();
            mStateBits |= kOff;
            RefreshStructView(kRefreshState);
            if (IsDisplay(*this)) RefreshPanelViews(kRefreshPicture);
        }
    } else {
        if (mStateBits & kOff) SwitchOn(*this);
        // Done for every reached module, not just those switched on now, because running ones may
        // have new records or feeders too.
        LinkPortsToRecord();
    }
    if (mType == ModuleType::kInstrument) RefreshPanelViews(kRefreshState);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->SwitchTree();
}

// Makes running modules look switched off without releasing their state, so the next SwitchTree
// registers the reached ones with the engine again and their unfed event inputs bind their
// handlers anew.
void MarkTreeForAudioStart(TSModul* module) {
    if (!(module->mStateBits & TSModul::kOff)) {
        for (int32_t i = 0; i < module->mNumInPorts; ++i) module->mppInPort[i]->mFlags |= TInPort::kRebind;
        module->mStateBits |= TSModul::kOff;
    }
    for (int32_t i = 0; i < module->mNumChildren; ++i) MarkTreeForAudioStart(module->mppChild[i]);
}

// ---- Ports

void TSModul::LinkPortsToRecord() {
    if (mIsThrough || !mpMem) return;
    // A soloed audio output is bound even while it is off, since this test comes before the one
    // for kOff.
    if (mType == ModuleType::kAudioOut && mFlags & kSolo) {
        for (int32_t i = 0; i < mNumInPorts; ++i) mppInPort[i]->BindAudioOutInput();
    } else if (!(mStateBits & kOff)) {
        for (int32_t i = 0; i < mNumInPorts; ++i) {
            TInPort* input = mppInPort[i];
            // Audio inputs have no handler. An event input binds its own only when marked for it
            // and not fed by a connection, which would otherwise be bypassed.
            if (!input->IsEvent())
                input->mpHandler = nullptr;
            else if (input->mFlags & TInPort::kRebind && !input->mpFeeding)
                input->BindHandler();
            input->BindAudioInput();
        }
        if (IsCoreCell()) mpMem->PublishCoreInputs();
        FollowSong(*this);
    }
    for (int32_t i = 0; i < mNumOutPorts; ++i) mppOutPort[i]->RebuildEventConnections();
}

void TSModul::UpdateVoiceMismatchTree() {
    // Instruments are checked even without a record; a voice spreader is left out even with one.
    if ((mpMem && mType != ModuleType::kVoiceSpreader) || mType == ModuleType::kInstrument)
        for (int32_t i = 0; i < mNumInPorts; ++i) mppInPort[i]->UpdateVoiceMismatch();
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->UpdateVoiceMismatchTree();
}

void TSModul::ResetRuntimeStateTree() {
    if (mpMem) mpMem->ResetValues();
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->ResetRuntimeStateTree();
}

// ---- Out of the engine

void TSModul::RemoveFromAudioTree() {
    // Sent notes are ended first, while the module and its children are still connected.
    mpEnsemble->mSentNotes.EndAllIn(*this, kGuiContext);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->RemoveFromAudioTree();
    if (IsMidiListenerType() && mpInstr) mpInstr->RemoveMidiListener(this);
    if (mpMem) {
        mStateBits |= kUnreached;
        RelinkPorts();
        for (int32_t i = 0; i < mNumInPorts; ++i) mppInPort[i]->DropFeedingConnection();
        for (int32_t i = 0; i < mNumOutPorts; ++i) {
            if (!mppOutPort[i]->mpFeedingList) continue;
            for (FeedingWireConnection* connection : *mppOutPort[i]->mpFeedingList) {
                // The target may be fed by another connection by now, and that one must stay.
                if (connection->mpTarget->mpFeeding != connection) continue;
                connection->mpTarget->MarkWireForRebind();
                connection->mpTarget->DropFeedingConnection();
            }
        }
        AudioEngine& engine = *mpEnsemble->mAudioEngine;
        // The engine lets go of the record before its output lists are emptied and its state is
        // freed.
        engine.RetireFromChain(*mpMem);
        engine.RemoveAudioModule(mpMem);
        engine.RemoveControlModule(mpMem);
        for (int32_t i = 0; i < mpMem->mNumEventOutputs; ++i) mpMem->mpOutputLists[i].connections.clear();
        RemoveEventConnectionsFromFeeders();
        FreeState(*this);
        // With both bits set, UpdateRecord and SwitchTree have nothing left to take apart here.
        mStateBits |= kOff;
    }
    // Stands outside the check for a record, so an instrument without one leaves the channel lists
    // as well.
    if (mType == ModuleType::kInstrument && mpInstr) {
        mpEnsemble->LeaveChannelLists(mpInstr);
        RefreshPanelViews(kRefreshState);
    }
    if (mType != ModuleType::kVoiceSpreader) RefreshStructView(kRefreshState);
}

void TSModul::SetBreakEventLoopsTree(bool on) {
    // A core cell keeps this set even when the option is switched off for the tree.
    mNoEventLoops = on || IsCoreCell();
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->SetBreakEventLoopsTree(on);
}
