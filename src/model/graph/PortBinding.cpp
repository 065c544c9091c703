// How inputs find what feeds them while the ensemble runs: audio inputs by pointer, event inputs by handler.

#include <algorithm>
#include <array>

#include "dsp/events/EventHandlers.h"
#include "engine/AudioEngine.h"
#include "engine/GateRelease.h"
#include "engine/ModuleRuntimeRecord.h"
#include "engine/routines/Routines.h"
#include "model/DocumentHost.h"
#include "model/catalogue/ModuleDefinition.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/MultiDisplayData.h"

// ---- Handlers

EventHandler TInPort::PickHandler() const { return GetEventHandler(*mpModule, mHandlerId); }

// ---- Event connections

int32_t TOutPort::GetConnectionListIndex() const { return GetConnectionListIndex(mpModule->mpMem); }

int32_t TOutPort::GetConnectionListIndex(const ModuleRuntimeRecord* record) const {
    const ModuleDefinition* definition = mpModule->mpDefinition;
    const int32_t index = definition ? definition->EventOutputListIndex(GetIndex()) : mSlot;
    return record && index >= 0 && index < record->mNumEventOutputs ? index : -1;
}

bool TOutPort::AddEventConnection(TInPort* input) {
    const int32_t index = GetConnectionListIndex();
    ModuleRuntimeRecord* destination = input->mpModule->mpMem;
    if (index < 0 || !input->mpHandler || !destination) return false;
    std::vector<OutputConnectionEntry>& connections = mpModule->mpMem->mpOutputLists[index].connections;
    const OutputConnectionEntry entry{input->mpHandler, destination, input};
    if (std::find(connections.begin(), connections.end(), entry) != connections.end()) return false;
    connections.push_back(entry);
    return true;
}

void TInPort::ConnectEventToFeeder() {
    if (mpHandler && mpModule->mpMem && GetFeedingOutput()) GetFeedingOutput()->AddEventConnection(this);
}

void TOutPort::RebuildEventConnections() {
    if (!IsEvent() || !(mFlags & kRebuildLists) || !mpFeedingList) return;
    const int32_t index = GetConnectionListIndex();
    if (index < 0) return;
    mpModule->mpMem->mpOutputLists[index].connections.clear();
    if (!(mpModule->mStateBits & TSModul::kOff)) {
        for (FeedingWireConnection* connection : *mpFeedingList) {
            TInPort* target = connection->mpTarget;
            if (target->mpFeeding != connection || !target->IsEvent()) continue;
            target->BindHandler();
            if (!(connection->mFlags & FeedingWireConnection::kMismatch)) target->ConnectEventToFeeder();
        }
        if (!mpModule->mpEnsemble->mLegacyModeOff)  // as the modules hear each other at the start
            std::ranges::sort(mpModule->mpMem->mpOutputLists[index].connections, {}, [](const auto& entry) {
                return std::pair(entry.mpPort->mpModule->mTreePlace, entry.mpPort->GetIndex());
            });
    }
    mFlags &= ~kRebuildLists;
}

void TInPort::RemoveEventConnectionsFromFeeders() {
    if (!mpFeedingList) return;
    for (FeedingWireConnection* connection : *mpFeedingList) {
        TOutPort* source = connection->mpSource;
        const int32_t index = source->IsEvent() ? source->GetConnectionListIndex() : -1;
        if (index < 0) continue;
        std::erase_if(source->mpModule->mpMem->mpOutputLists[index].connections,
                      [&](const auto& entry) { return entry.mpDestRecord == mpModule->mpMem; });
    }
}

void TSModul::RemoveEventConnectionsFromFeeders() {
    if (!mpMem) return;
    for (int32_t i = 0; i < mNumInPorts; ++i) mppInPort[i]->RemoveEventConnectionsFromFeeders();
}

void TSModul::RemoveEventTargetTree(TInPort* input) {
    for (int32_t i = 0; mpMem && i < mpMem->mNumEventOutputs; ++i)
        std::erase_if(mpMem->mpOutputLists[i].connections, [=](const auto& entry) { return entry.mpPort == input; });
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->RemoveEventTargetTree(input);
}

void TInPort::Unregister() {
    if (!mpHandler) return;
    const std::lock_guard guard(mpModule->mpEnsemble->mLock);  // the audio thread walks these lists
    mpModule->mpEnsemble->mRoot->RemoveEventTargetTree(this);
}

// ---- What an input has heard. Edits tell all values again, which must change nothing where nothing is new.

// What is saved, also in a control that an IC Send moves, is replaced when a wire goes, so that a gate ends, but not
// where there was none.
static bool KeepsSavedValue(const TInPort& port) {
    const TSModul& module = *port.mpModule;
    return (module.Has(kHasSnapshotValue) || module.mType == ModuleType::kICSend) && port.mpEventQueue &&
           !port.mpEventQueue->heardSource;
}

// What a fader sets, other than a signal from -1 to 1. Gates and triggers are buttons.
static bool IsTimeOrPitch(const TInPort& port) {
    const InputPortEntry& traits = port.GetTraits();
    return traits.mCreateControl >= kFader && (traits.mMin != -1 || traits.mMax != 1);
}

static void Tell(TInPort& port, EventHandler handler, int32_t voice, float value, EventContext ctx) {
    TellAgain({handler, port.mpModule->mpMem, &port}, voice, value, ctx);
}

int32_t TInPort::CountHeardVoices() const {
    if (!mpEventQueue || !mpModule->mpMem) return 0;
    if (mpModule->mpMem->mHasNewRate && IsTimeOrPitch(*this)) return 0;
    const TOutPort* source = IsFed() ? GetFeedingOutput() : nullptr;
    return source == mpEventQueue->heardSource ? std::min(mpEventQueue->heardVoices, mpModule->mpMem->mSettledVoices)
                                               : 0;
}

void TInPort::PrepareReplay() {
    if (RoutinesOf(mpModule->mType).tellsGates) mHearsGates = HearsGates();
    if (!mpEventQueue) return;
    std::vector<EventQueue::Entry>& entries = mpEventQueue->entries;
    std::fill(entries.begin(), entries.end(), EventQueue::Entry());
    if (!mpModule->mpMem || !IsEvent()) return;
    // What it has heard without a wire is another number now too.
    if (mpModule->mpMem->mHasNewRate && IsTimeOrPitch(*this) && !IsFed()) mFlags |= kRebind;
    const SourceValues source = ReadSource();
    const int32_t heard = CountHeardVoices(), voices = static_cast<int32_t>(entries.size());
    const int32_t settled = mpModule->mpMem->mSettledVoices;
    // A source that has never sent anything holds a 0 too, which is nothing new where there was no wire. One that has
    // sends it when its turn comes.
    const bool hearsZero = !GetTraits().mKeepsValue && !mpModule->mpMem->mHasNewRate;
    const bool hadWire = mpEventQueue->heardSource || KeepsSavedValue(*this);
    for (int32_t voice = 0; voice < voices; ++voice) {
        const int32_t from = source.PlaceOf(voice);
        if (from >= std::ssize(source.values)) return;
        const float value = source.values[from];
        const bool isNew = voice >= heard, isClear = value != 0 || (hearsZero && (hadWire || voice >= settled));
        // One that has just started sends by itself, or nothing: then it ends what another has said here.
        const bool isStarting = from >= source.settled;
        // Keys that hold a gate while its voices change have been heard already.
        const bool isHeld = isStarting && value > 0 && IsGate(*GetFeedingOutput());
        entries[voice] = {value, isNew && isClear && !isHeld && (!isStarting || voice < settled),
                          isHeld || (!isStarting && (!isNew || isClear))};
    }
}

void TInPort::FinishReplay() {
    if (!mpEventQueue || !mpModule->mpMem) return;
    mpEventQueue->heardSource = IsFed() ? GetFeedingOutput() : nullptr;
    if (IsFed()) mpEventQueue->lastSource = GetFeedingOutput();
    mpEventQueue->heardVoices = IsEvent() ? mpModule->mpMem->mNumVoices : 0;
    mpEventQueue->heardPlace = GetIndex();
    if (RoutinesOf(mpModule->mType).choosesWay) mHearsGates = HearsGates(true);
}

// ---- Inputs that gain or lose their feed

bool TInPort::IsBlocked() const {
    return mFlags & kUnfed || (mpFeeding && mpFeeding->mFlags & FeedingWireConnection::kMismatch);
}

// With 0 a Scope would be flat and a tape would stand still.
static float UnfedValue(const TInPort& port) {
    const int32_t id = port.mHandlerId;
    const bool isFactor =
        id == HandlerId::kScopeTimeScale || id == HandlerId::kScopeYScale || id == HandlerId::kTapeSpeed;
    return isFactor ? port.GetTraits().mSpareValue : 0;
}

bool TInPort::IsFed() const { return !IsBlocked() && GetFeedingOutput(); }

SourceValues TInPort::ReadSource() const {
    const TOutPort* source = IsFed() ? GetFeedingOutput() : nullptr;
    const ModuleRuntimeRecord* record = source ? source->mpModule->mpMem : nullptr;
    if (!record || !record->mpState || source->mSlot < 0 || source->mSlot >= record->mNumStateWords) return {};
    const int32_t voices = source->mKind & 1 ? record->mNumVoices : 1;
    return {{record->Word(source->mSlot), static_cast<size_t>(voices)}, record->mSettledVoices};
}

// Perhaps through other modules. Where too many lead here, one of them may be a gate. "Surely" is for those who take
// each 0 for the end of one: what a gate only triggers is a value, and so is what a fader sends without a wire.
bool TInPort::HearsGates(bool surely) const {
    std::array<const TOutPort*, 64> sources;
    size_t count = 0;
    const auto addSource = [&](const TOutPort* source) {
        const auto end = sources.begin() + count;
        if (count < sources.size() && std::find(sources.begin(), end, source) == end) sources[count++] = source;
    };
    const auto add = [&](const TInPort& input) {
        if (input.IsFed() && input.GetFeedingOutput()->IsEvent()) addSource(input.GetFeedingOutput());
    };
    add(*this);
    for (size_t i = 0; i < count; ++i) {
        if (IsGate(*sources[i])) return true;
        const TSModul& module = *sources[i]->mpModule;
        if (module.mType == ModuleType::kICReceive) {
            if (!surely) return true;  // connections come and go without an update
            for (const SrcVarConnection* peer : module.mpParamX->receiver->peers) {
                const TSModul& sender = *peer->owner->module;
                if (sender.mType == ModuleType::kICSend) add(*sender.mppInPort[0]);
                if (sender.mType == ModuleType::kButton) addSource(sender.mppOutPort[0]);
            }
        }
        for (int32_t k = 0; k < module.mNumInPorts; ++k)
            if (!surely || module.mppInPort[k]->GetTraits().mCreateControl != kTriggerButton) add(*module.mppInPort[k]);
    }
    return !surely && count == sources.size();
}

bool TInPort::ResetUnfedInput(EventHandler handler, EventContext ctx) {
    if (IsFed()) return false;
    const bool blocked = IsBlocked();
    auto* display = blocked || mHandlerId < HandlerId::kDisplayObject || mHandlerId > HandlerId::kDisplayAlpha
                        ? nullptr
                        : dynamic_cast<MultiDisplayData*>(mpModule->mpCtrlData);
    if (display) {
        display->OnInputUnfed(mHandlerId);
        mpModule->RefreshPanelViews(kRefreshContent);
    } else if (handler && GetTraits().mIsStart) {  // what it has passed on ends, and nothing starts
        const ModuleRuntimeRecord& record = *mpModule->mpMem;
        const EventHandler pass = RoutinesOf(mpModule->mType).start;
        for (int32_t voice = CountHeardVoices(); pass && voice < std::min(record.mNumVoices, record.mSettledVoices);
             ++voice)
            Tell(*this, pass, voice, 0, ctx);
    } else if (handler && (blocked || !GetTraits().mKeepsValue) && !KeepsSavedValue(*this)) {
        const float value = UnfedValue(*this);
        for (int32_t voice = CountHeardVoices(); voice < mpModule->mpMem->mNumVoices; ++voice)
            Tell(*this, handler, voice, value, ctx);
    }
    mpHandler = nullptr;
    return true;
}

void TInPort::ReplayQueue(EventHandler handler, EventContext ctx) {
    if (!mpEventQueue || !mpModule->mpMem) return;
    std::vector<EventQueue::Entry>& entries = mpEventQueue->entries;
    const auto replay = [&](int32_t voice) {
        if (voice >= static_cast<int32_t>(entries.size()) || !entries[voice].pending) return;
        entries[voice].pending = false;
        Tell(*this, handler, voice, entries[voice].value, ctx);
    };
    if (mFlags & kRebind) {
        const bool isUnfed = ResetUnfedInput(handler, ctx);
        if (!isUnfed && GetFeedingOutput()->mSlot < 0) return;
        mFlags &= ~kRebind;
        if (isUnfed) return;
        if (IsMono() && !GetFeedingOutput()->IsMono()) {
            if (!entries.empty()) entries[0].pending = false;
            if (!CountHeardVoices() && !GetTraits().mIsStart) Tell(*this, handler, 0, 0, ctx);
            return;
        }
    }
    const int32_t voices = IsMono() ? 1 : mpModule->mpMem->mNumVoices;
    for (int32_t voice = 0; voice < voices; ++voice) replay(voice);
}

void TInPort::ReplayWithOwnHandler(EventContext ctx) {
    if (IsEvent()) ReplayQueue(PickHandler(), ctx);
}

// ---- Audio inputs

// The values of an output as a module of so many voices reads them; null: silence.
static float* ValuesOf(const TOutPort& source, int32_t voices, bool perVoice) {
    const ModuleRuntimeRecord* record = source.mpModule->mpMem;
    if (!record || !record->mpState) return nullptr;
    if (source.mpModule->mType == ModuleType::kSongPosition && source.mKind == kMonoAudio) {
        AudioEngine* engine = source.mpModule->mpEnsemble->mAudioEngine;
        return voices > 1 && perVoice && engine->mpSongPositionValues ? engine->mpSongPositionValues
                                                                      : &engine->mSongPosition;
    }
    if (source.mSlot < 0 || source.mSlot >= record->mNumStateWords) return nullptr;
    float* own = record->Word(source.mSlot);
    if (voices == 1 || !perVoice) {
        // Several voices can't go into one.
        return record->mNumVoices > 1 && source.mKind & 1 ? nullptr : own;
    }
    if (record->mNumVoices > 1 && source.mKind & 1) return own;
    return record->FanOutBuffer(record->FanOutRank(&source));
}

// Where the record has the address that an audio input reads; null: nowhere.
static float** PointerOf(const TInPort& input) {
    const ModuleRuntimeRecord* record = input.mpModule->mpMem;
    const bool hasOne = record && record->mppInputs && input.mHandlerId >= 0 && input.mHandlerId < record->mNumInputs;
    return hasOne ? &record->mppInputs[input.mHandlerId] : nullptr;
}

static float* ValuesFor(const TInPort& input) {
    const TOutPort* source = input.IsFed() ? input.GetFeedingOutput() : nullptr;
    float* values = source ? ValuesOf(*source, input.mpModule->mpMem->mNumVoices, input.mKind & 1) : nullptr;
    return values ? values : Silence();
}

void TInPort::MarkIfMoved() {
    if (IsEvent() && !mpModule->IsCoreCell()) return;
    float** const pointer = PointerOf(*this);
    if (pointer && *pointer != ValuesFor(*this))
        mFlags |= kRebind;
    else if (!IsEvent() && mpModule->mType != ModuleType::kAudioOut)
        mFlags &= ~kRebind;
}

// The loop's code knows the addresses too and has to be built after this.
void TInPort::BindAudioInput() {
    if ((IsEvent() && !mpModule->IsCoreCell()) || !(mFlags & kRebind) || !mpModule->mpMem) return;
    if (float** pointer = PointerOf(*this)) *pointer = ValuesFor(*this);
    if (mpModule->mType == ModuleType::kAudioOut) mpModule->mpEnsemble->mApp->SetOutputChannelUsed(mHandlerId, IsFed());
    if (!IsEvent()) mFlags &= ~kRebind;
}

// While an instrument plays solo, its outputs alone reach the first two channels.
void TInPort::BindAudioOutInput() {
    ModuleRuntimeRecord* record = mpModule->mpMem;
    if (mKind != kMonoAudio || !record || !record->mppInputs || mHandlerId < 0 || mHandlerId >= record->mNumInputs)
        return;
    const TOutPort* source = mHandlerId < 2 ? mpModule->mpEnsemble->mSoloSource[mHandlerId] : nullptr;
    float* values = source ? ValuesOf(*source, 1, false) : nullptr;
    record->mppInputs[mHandlerId] = values ? values : Silence();
    mpModule->mpEnsemble->mApp->SetOutputChannelUsed(mHandlerId, values);
}
