// Values that modules keep and tell again when their ensemble starts, and the pass that starts it.

#include <algorithm>

#include "dsp/events/EventHandlers.h"
#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "engine/routines/Routines.h"
#include "media/tables/TArrayModParams.h"
#include "media/tables/TRealArray.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/MultiDisplayData.h"
#include "model/records/ViewParams.h"
#include "model/snapshots/ISnapArray.h"

static void Send(TSModul& module, int32_t output, float value, EventContext ctx) {
    module.mpMem->SetOutputAndSend(output, value, output, ctx);
}

// What each voice of a note or gate source holds goes to the same voice of its destinations.
static void SendStoredVoices(ModuleRuntimeRecord& record, EventContext ctx) {
    if (!record.mNumEventOutputs) return;
    OutputConnectionList& list = record.mpOutputLists[0];
    if (record.mNumVoices == 1) {
        list.SendToAllVoices(record.mpState ? *record.Word(0) : 0, ctx);
        return;
    }
    for (int32_t voice = 0; record.mpState && voice < record.mNumVoices; ++voice)
        list.SendToVoice(record.Word(0)[voice], voice, ctx);
}

static void SendVoiceInfo(ModuleRuntimeRecord& record, const TInstr& instrument, EventContext ctx) {
    const int32_t voices = record.mNumVoices;
    for (int32_t voice = 0; voices > 1 && voice < voices; ++voice)
        EventVoice(&record, voice, ctx).Send(0, static_cast<float>(voice + 1), 0);
    if (voices == 1) record.SetOutputAndSend(0, 1, 0, ctx);
    record.SetOutputAndSend(1, static_cast<float>(instrument.GetVoices()), 1, ctx);
    record.SetOutputAndSend(2, static_cast<float>(instrument.mVoiceAllocator.mMinUnison), 2, ctx);
    record.SetOutputAndSend(3, static_cast<float>(instrument.mVoiceAllocator.mNumUnison), 3, ctx);
}

static void SendSnapshotState(TSModul& module, const TInstr& instrument, EventContext ctx) {
    const auto number = [](int32_t code) { return static_cast<float>((code & 0xFF) + 1); };
    Send(module, 0, static_cast<float>(instrument.GetSelectedSnapshot() + 1), ctx);
    Send(module, 1, static_cast<float>(instrument.GetCurrentBankNumber() + 1), ctx);
    if (instrument.mSnapshotA >= 0) Send(module, 4, number(instrument.mSnapshotA), ctx);
    if (instrument.mSnapshotB >= 0) Send(module, 5, number(instrument.mSnapshotB), ctx);
    Send(module, 6, instrument.mMorphPosition, ctx);
    Send(module, 7, instrument.mRecallSide == 3 || instrument.mRecallSide == 4 ? 1.0f : 0.0f, ctx);
    Send(module, 8, instrument.mMorphTime * 1000, ctx);
    Send(module, 10, instrument.mRandomAmount, ctx);
}

void TSModul::SendOutputValues(EventContext ctx) {
    if (!mpMem) return;
    const AudioEngine& engine = *mpEnsemble->mAudioEngine;
    switch (mType) {
        case ModuleType::kFader:
        case ModuleType::kButton:
        case ModuleType::kList:
        case ModuleType::kXY: {
            bool changed = false;
            const auto send = [&](int32_t output, const TSrcVar& parameter) {
                const float value = parameter.GetCurrentOutputValue();
                changed |= !mpMem->mpState || *mpMem->Word(output) != value;
                Send(*this, output, value, ctx);
            };
            send(0, *mpParamX);
            if (mType == ModuleType::kXY) send(1, *mpParamY);
            if (changed) RefreshPanelViews(2);
            break;
        }
        case ModuleType::kNotePitch:
        case ModuleType::kPitchBend:
        case ModuleType::kGate:
        case ModuleType::kSingleTriggerGate:
        case ModuleType::kSelectedGate:
        case ModuleType::kOnVelocity:
        case ModuleType::kOffVelocity:
        case ModuleType::kChannelAftertouch:
        case ModuleType::kPolyAftertouch: SendStoredVoices(*mpMem, ctx); break;
        case ModuleType::kController:
        case ModuleType::kSelectedPolyAftertouch:
        case ModuleType::kICReceive: Send(*this, 0, mpParamX->GetCurrentOutputValue(), ctx); break;
        case ModuleType::kConstant: Send(*this, 0, mpParamX->rangeMin, ctx); break;
        case ModuleType::kStartStop: Send(*this, 0, engine.mClockRunning ? mpParamX->rangeMin : 0, ctx); break;
        case ModuleType::kSnapValue:
        case ModuleType::kSnapValueArray:
            if (mpParamX->snapStorage) mpParamX->snapStorage->SendCurrentValue(ctx);
            break;
        case ModuleType::kVoiceInfo: SendVoiceInfo(*mpMem, *mpInstr, ctx); break;
        case ModuleType::kSystemInfo:
            Send(*this, 0, static_cast<float>(mpEnsemble->mSampleRate), ctx);
            Send(*this, 1, static_cast<float>(engine.mControlRate), ctx);
            Send(*this, 2, 0, ctx);
            Send(*this, 3, 0, ctx);
            break;
        case ModuleType::kTuning:
            Send(*this, 0, mpInstr->GetTuning(), ctx);
            Send(*this, 1, mpInstr->GetUnisonSpread(), ctx);
            Send(*this, 2, static_cast<float>(mpInstr->mTranspose), ctx);
            break;
        case ModuleType::kMidiChannel:
            Send(*this, 0, static_cast<float>(mpInstr->mReceiveChannel + 1), ctx);
            Send(*this, 1, static_cast<float>(mpInstr->mSendChannel + 1), ctx);
            break;
        case ModuleType::kNoteRange:
            Send(*this, 0, static_cast<float>(mpInstr->mUpperNoteLimit), ctx);
            Send(*this, 1, static_cast<float>(mpInstr->mLowerNoteLimit), ctx);
            break;
        case ModuleType::kMaster:
            Send(*this, 0, mpEnsemble->mRoot->mpInstr->GetTuning(), ctx);
            Send(*this, 1, engine.mMasterLevel, ctx);
            break;
        case ModuleType::kSnapshot: SendSnapshotState(*this, *mpInstr, ctx); break;
        case ModuleType::kChannelMessage:
            for (int32_t word = 0; word < 4; ++word) Send(*this, word, mpMem->mpState ? *mpMem->Word(word) : 0, ctx);
            break;
        case ModuleType::kAudioTable:
        case ModuleType::kEventTable:
            RefreshPanelViews(0x7FFFFFFF);
            RecomputeTableSizes();
            break;
        case ModuleType::kEventSmoother:
            if (mpMem->mpState) RunSmoother(mpMem, 0, ctx);
            break;
    }
}

static int32_t CountFrames(int32_t pictureId) {
    const UserPictures::Entry* entry = GetUserPictures().Find(pictureId);
    return entry && entry->picture ? entry->picture->frameCount : 0;
}

void TSModul::SendDerivedOutputs(EventContext ctx) {
    if (!mpMem) return;
    switch (mType) {
        case ModuleType::kXY: SendOutputValues(ctx); break;
        case ModuleType::kMultiPicture: {  // Multi Picture: the last frame's number
            const auto* view = dynamic_cast<const TBitmapCtrlViewParams*>(mpCtrlViewParams);
            Send(*this, 3, static_cast<float>(std::max(view ? CountFrames(view->GetPictureId()) - 1 : 0, 0)), ctx);
            break;
        }
        case ModuleType::kAudioTable:
        case ModuleType::kEventTable:
            if (mpTable && mpArrayParams && mpMem->mpState) {
                Send(*this, 0, mpTable->unitsX.GetTotalInUnits(mpArrayParams->clip), ctx);
                Send(*this, 1, mpTable->unitsY.GetTotalInUnits(mpArrayParams->clip), ctx);
            }
            break;
        case ModuleType::kPolyDisplay:
        case ModuleType::kMultiDisplay:
            if (const auto* display = dynamic_cast<const MultiDisplayData*>(mpCtrlData)) {
                Send(*this, 0, static_cast<float>(CountFrames(display->GetDisplayPictureId())), ctx);
                if (mType == ModuleType::kMultiDisplay)
                    Send(*this, 1, static_cast<float>(display->GetObjectCount()), ctx);
            }
            break;
        case ModuleType::kSnapValueArray:
            if (mpParamX->snapStorage) mpParamX->snapStorage->SendEntryCount(ctx);
            break;
    }
}

// ---- The start of an ensemble: every module hears what its neighbours keep, whatever the order in which they tell it.

static void SetQueued(TEnsemble& ensemble, bool on) {
    for (TSModul* module : ensemble.mReachedModules)
        for (int32_t i = 0; module->mpMem && i < module->mpMem->mNumEventOutputs; ++i)
            module->mpMem->mpOutputLists[i].queued = on;
}

void FlushPendingEvents(TEnsemble* ensemble, EventContext ctx) {
    // Order and Iteration first let their value through and fire with it again when everything else is in place.
    struct Refire {
        TSModul* module;
        std::vector<EventQueue::Entry> values;
    };
    std::vector<Refire> refires;
    const auto firesAgain = [](const TSModul& module) {
        return module.mType == ModuleType::kOrder ||
               (module.mType == ModuleType::kIteration && !module.IsPerSecondOn());
    };

    ++ensemble->mReplayDepth;
    SetQueued(*ensemble, true);
    for (TSModul* module : ensemble->mReachedDisplays) module->SendDerivedOutputs(ctx);
    for (int32_t i = 0; i < ensemble->mReachedModules.Count(); ++i) {
        TSModul* module = ensemble->mReachedModules[i];
        if (firesAgain(*module)) {
            TInPort* input = module->mppInPort[0];
            refires.push_back({module, input->mpEventQueue->entries});
            const EventHandler start = GetStartHandler(module->mType, module->mpMem->mNumVoices == 1);
            input->ReplayQueue(start ? start : DoNothing, ctx);
        } else {
            for (int32_t k = 0; k < module->mNumInPorts; ++k) module->mppInPort[k]->ReplayWithOwnHandler(ctx);
        }
        if (module->mSendsValues && module->mType != ModuleType::kSnapValueArray) module->SendOutputValues(ctx);
        module->mInitPending = 0;
    }
    SetQueued(*ensemble, false);
    if (ensemble->mAudioEngine) ensemble->mAudioEngine->CallTempoRoutines(ctx);
    for (size_t i = 0; i < ensemble->mPendingPorts.size(); ++i) ensemble->mPendingPorts[i]->ReplayWithOwnHandler(ctx);
    std::stable_partition(refires.begin(), refires.end(),
                          [](const Refire& refire) { return refire.module->mType == ModuleType::kOrder; });
    for (const Refire& refire : refires) {
        const EventHandler handler = PickEventHandler(*refire.module->mppInPort[0]->mpHandlerSlot);
        const int32_t voices = std::min<int32_t>(refire.module->mpMem->mNumVoices, refire.values.size());
        for (int32_t voice = 0; voice < voices; ++voice)
            if (refire.values[voice].pending) handler(refire.module->mpMem, voice, refire.values[voice].value, ctx);
    }
    for (TSModul* module : ensemble->mReachedModules)
        if (module->mType == ModuleType::kSnapValueArray) module->SendOutputValues(ctx);
    --ensemble->mReplayDepth;
}

// ---- What the panels show of the outputs

float TSModul::GetOutputValue(int32_t voice, int32_t port) const {
    if (!mpMem || !mpMem->mpState || port < 0 || port >= mNumOutPorts) return 0;
    const int32_t word = mppOutPort[port]->mSlot;
    if (word < 0 || word >= mpMem->mNumStateWords || voice < 0) return 0;
    return mpMem->Word(word)[voice < mpMem->mNumVoices ? voice : 0];
}

float TSModul::GetDisplayOutputValue(int32_t port) const { return GetOutputValue(mpInstr->GetDisplayVoice(), port); }
float TSModul::GetFirstOutputValue() const { return GetOutputValue(0, 0); }

void TSModul::GetFirstThreeOutputs(float values[3]) const {
    for (int32_t i = 0; i < 3; ++i) values[i] = GetOutputValue(0, i);
}

// The largest level since the last call.
float TSModul::TakeMeterValue() {
    if (!mpMem || !mpMem->mpState || mpMem->mNumStateWords < 2) return 0;
    const float value = *mpMem->Word(0);
    *mpMem->Word(0) = *mpMem->Word(1);
    return value;
}

float TSModul::GetPlayPosition() const {
    if (!mpMem || !mpMem->mpVoiceStates) return -1;
    return mpMem->mpVoiceStates->GetPlayPosition(mpMem->mNumVoices == 1 ? 0 : mpInstr->GetDisplayVoice());
}
