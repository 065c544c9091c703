// Tempo, clock and song position, in clocks of 24 per beat.

#include <algorithm>
#include <new>

#include "engine/AudioEngine.h"
#include "engine/ClockFollower.h"
#include "engine/EngineHold.h"
#include "engine/ModuleRuntimeRecord.h"
#include "engine/decks/EngineDecks.h"
#include "engine/decks/TMFPlayer.h"
#include "model/DocumentHost.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/MidiSources.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "osc/TOSCPortManager.h"

// Every voice that reads the song position reads it at its own place.
static void CopySongPosition(AudioEngine& engine) {
    std::fill_n(engine.mpSongPositionValues, engine.mNumSongPositionValues, engine.mSongPosition);
}

static void LocateMidiFile(const AudioEngine& engine, int32_t ticks, EventContext ctx) {
    TMFPlayer* file = engine.mpEnsemble->mMidiFilePlayer;
    if (!file) return;
    file->Reset(ctx);
    file->Locate(ticks, ctx);
}

static constexpr int32_t kByClock = 1;  // what starts and stops the recorder

static void SendRealtime(const AudioEngine& engine, int32_t status) {
    const TInstr* root = engine.mpEnsemble->mRoot->mpInstr;
    if (engine.mMidiClockOut && !engine.mExternalSync && root && root->mMidiOutActive)
        engine.mpEnsemble->SendMidiRealtime(root->GetMidiOutPort(), status);
}

static bool HasNetSyncState(const AudioEngine& engine, NetSyncState state) {
    const TOSCPortManager* osc = engine.mpEnsemble->mOscManager;
    return osc && osc->GetNetSyncState() == state;
}

static float SampleRateOf(const TEnsemble& ensemble) {
    return ensemble.mSampleRate > 0 ? static_cast<float>(ensemble.mSampleRate) : 44100;
}

void AudioEngine::UpdateRateConstants() {
    const float rate = SampleRateOf(*mpEnsemble);
    mInvRate = 1 / rate;
    mTicksPerSample = mNominalTicksPerSample = 0.4f * mTempo * mInvRate;
    mSamplesPerControlTick = rate / static_cast<float>(mControlRate);
    ResetLoadMeters();
}

void AudioEngine::SetControlRate(int32_t hz) {
    const std::lock_guard guard(mpEnsemble->mLock);
    mControlRate = hz < 1 ? 400 : hz;
    mSamplesPerControlTick = SampleRateOf(*mpEnsemble) * (1 / static_cast<float>(mControlRate));
}

void AudioEngine::SetTempo(float bpm, EventContext ctx) {
    const EngineHold hold(*mpEnsemble, ctx);
    mTicksPerSample = mNominalTicksPerSample = 0.4f * bpm * mInvRate;
    mTempo = bpm;
    if (HasNetSyncState(*this, NetSyncTimeMaster)) mpEnsemble->mOscManager->SetTempo(bpm);
    CallTempoRoutines(ctx);
}

void AudioEngine::CallTempoRoutines(EventContext ctx, bool onlyNew) {
    const float beatsPerSecond = mTicksPerSample * (1 / 24.0f) / mInvRate;
    const auto lists = LockLists(ctx);
    for (const Routine& routine : mTempoRoutines)
        if (!onlyNew || !routine.record->mSettledVoices) routine.routine(routine.record, beatsPerSecond, ctx);
}

void AudioEngine::BeginFollowing() {
    mSongPosition = static_cast<float>(mClockPosition + 1);
    mClockFraction = 1;
    mSyncError = mPrevSyncError = 0;
    CopySongPosition(*this);
}

void AudioEngine::BeginOscBlock() {
    mClockSpeed = 1;
    TOSCPortManager* osc = mpEnsemble->mOscManager;
    if (!osc) return;
    osc->ProcessBlock(mBlockLength, mpEnsemble->mSampleRate);
    if (!osc->IsRunning()) return;
    mClockSpeed = static_cast<float>(osc->mClockSync.GetSpeed());
    if (osc->TakeResyncRequest()) {
        BeginFollowing();
        CallTempoRoutines(kAudioContext);
    }
    if (osc->GetNetSyncState() != NetSyncTimeSlave) return;
    if (const float tempo = osc->TakeRemoteTempo(); tempo > 0) {
        SetTempo(tempo, kAudioContext);
        mpEnsemble->mApp->UpdateToolbar();
    }
}

void AudioEngine::SetExternalSync(bool on) {
    const EngineHold hold(*mpEnsemble);
    mExternalSync = on;
    if (on) {
        BeginFollowing();
        mMidiClockOut = 0;
    }
    CallTempoRoutines(kGuiContext);
}

void AudioEngine::SetMidiClockOut(bool on) {
    const EngineHold hold(*mpEnsemble);
    mMidiClockOut = on;
    if (on) mExternalSync = 0;
    CallTempoRoutines(kGuiContext);
}

void AudioEngine::ClockTick(bool advance, EventContext ctx) {
    if (advance) {
        ++mClockPosition;
        mSongPosition = mClockPosition + mClockFraction;
        CopySongPosition(*this);
    }
    if (!mClockRunning) return;
    const auto lists = LockLists(ctx);
    for (const Routine& routine : mClockRoutines) routine.routine(routine.record, 0, ctx);
    if (HasNetSyncState(*this, NetSyncClockMaster)) {
        mpEnsemble->SendRealtimeMessage(kClockTick, ctx);
        if (ctx == kAudioContext) mpEnsemble->mOscManager->TimeClockTick(static_cast<float>(mSampleIndex) * mInvRate);
    }
    SendRealtime(*this, kClockTick);
}

void AudioEngine::ExternalClockTick(EventContext ctx) { FollowMidiTick(*this, ctx); }

void AudioEngine::SkipClockTicks(int32_t count, EventContext ctx) {
    mTempoMeasurement = {.knowsTempo = true};
    if (!mClockRunning) return;
    mClockPosition += count;
    mSongPosition = static_cast<float>(mClockPosition) + mClockFraction;
    CopySongPosition(*this);
    LocateMidiFile(*this, static_cast<int32_t>(mSongPosition), ctx);
}

void AudioEngine::ClockStart(int32_t kind, bool fromStart, bool resetPhase, EventContext ctx) {
    const EngineHold hold(*mpEnsemble, ctx);
    if (!mClockRunning) {
        mClockRunning = 1;
        mStartKind = kind;
        if (mRecStartMode == kByClock) mpDecks->RunWithClock();
        const bool isStart = fromStart || mClockPosition == -1;
        if (mExternalSync || HasNetSyncState(*this, NetSyncClockSlave)) {
            if (mSyncError > 4) mSyncError = mPrevSyncError = 0;
            if (resetPhase) {
                mClockFraction = mSyncError + 1;
                mSongPosition = mClockPosition + mClockFraction;
                CopySongPosition(*this);
            }
        } else {
            const RealtimeStatus status = isStart ? kClockStart : kClockContinue;
            SendRealtime(*this, status);
            mpEnsemble->SendRealtimeMessage(status, ctx);
            if (TOSCPortManager* osc = mpEnsemble->mOscManager; osc && osc->LeadsTransport()) osc->SetTempo(mTempo);
            mTicksPerSample = mNominalTicksPerSample = 0.4f * mTempo * mInvRate;
        }
        for (TSModul* module : mStartStopModules) StartStopSource(module, isStart ? 1 : 2, ctx);
    }
    mClockAtStart = 0;
}

void AudioEngine::ClockStop(EventContext ctx) {
    const EngineHold hold(*mpEnsemble, ctx);
    if (mClockRunning) {
        mClockRunning = 0;
        mStartKind = 0;
        if (mRecStopMode == kByClock) RecorderStopNow(ctx == kAudioContext);
        if (mpEnsemble->mMidiFilePlayer) mpEnsemble->mMidiFilePlayer->AllNotesOff(ctx);
        SendRealtime(*this, kClockStop);
        mpEnsemble->SendRealtimeMessage(kClockStop, ctx);
        for (TSModul* module : mStartStopModules) StartStopSource(module, 0, ctx);
    }
    mClockAtStart = mClockPosition == -1;
}

void AudioEngine::SetSongPosition(float ticks, bool set, EventContext ctx) {
    const EngineHold hold(*mpEnsemble, ctx);
    if (set) {
        mClockFraction = 1;
        mClockPosition = static_cast<int32_t>(ticks) - 1;
        mSongPosition = ticks;
        CopySongPosition(*this);
    }
    for (const Routine& routine : mClockRoutines) {
        if (routine.record->mpModule->mType == ModuleType::kSongPosition && *routine.record->Word(0) != ticks)
            routine.record->SetOutputAndSend(0, ticks, 0, ctx);
    }
    LocateMidiFile(*this, static_cast<int32_t>(ticks), ctx);
    mClockAtStart = ticks == 0;
}

// Song Position modules have no kernel: what they feed reads the engine's position, or one copy of it per voice.
void AudioEngine::UpdateSongPositionValues() {
    int32_t voices = 0;
    std::vector<TOutPort*> outputs;
    for (const Routine& routine : mClockRoutines) {
        const TSModul* module = routine.record->mpModule;
        if (module->mType != ModuleType::kSongPosition) continue;
        for (int32_t i = 0; i < module->mNumOutPorts; ++i) {
            if (module->mppOutPort[i]->IsEvent()) continue;
            outputs.push_back(module->mppOutPort[i]);
            voices = std::max(voices, module->mppOutPort[i]->mMaxDestVoices);
        }
    }
    if ((voices + 3) / 4 != mNumSongPositionGroups) {
        mNumSongPositionGroups = (voices + 3) / 4;
        operator delete (mpSongPositionValues, std::align_val_t{16});
        mpSongPositionValues = nullptr;
        mNumSongPositionValues = 0;
        if (voices) {
            const size_t floats = size_t(mNumSongPositionGroups) * 4;
            mpSongPositionValues = static_cast<float*>(operator new (floats * sizeof(float), std::align_val_t{16}));
            mNumSongPositionValues = static_cast<int32_t>(floats);
            CopySongPosition(*this);
        }
    }
    for (TOutPort* output : outputs) {
        for (FeedingWireConnection* connection : *output->mpFeedingList) {
            TInPort* input = connection->mpTarget;
            if (input->mpFeeding != connection) continue;
            input->mFlags |= TInPort::kRebind;
            input->BindAudioInput();
        }
    }
}
