// Tempo, clock and song position, in clocks of 24 per beat.

#include <algorithm>
#include <cmath>
#include <new>
#include <utility>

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
void AudioEngine::ShowSongPosition() {
    mSongPosition = static_cast<float>(GetClock());
    // With no voices to serve, the pointer is null and the count 0, so this writes nothing.
    std::fill_n(mpSongPositionValues, mNumSongPositionValues, mSongPosition);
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

static bool FollowsTicks(const AudioEngine& engine) {
    return engine.mExternalSync || HasNetSyncState(engine, NetSyncClockSlave);
}

// A time slave is led too, but it is given a tempo rather than ticks, so FollowsTicks leaves it
// out.
bool AudioEngine::IsLed() const { return FollowsTicks(*this) || HasNetSyncState(*this, NetSyncTimeSlave); }

// How far the own clock is ahead of the other machine's ticks. Without any it runs on.
static float GetLead(AudioEngine& engine) {
    constexpr float kNoClock = 4;
    // Reading the lead can change it: beyond four ticks both errors are cleared, so 4.5 comes back
    // as 0 while 3.5 stays.
    if (engine.mSyncError > kNoClock) engine.mSyncError = engine.mPrevSyncError = 0;
    return engine.mSyncError;
}

static float SampleRateOf(const TEnsemble& ensemble) {
    return ensemble.mSampleRate > 0 ? static_cast<float>(ensemble.mSampleRate) : 44100;
}

void AudioEngine::UseTempo() {
    // 24 ticks per beat over 60 seconds is 0.4: 120 bpm gives 48 ticks per second, or 0.001 per
    // sample at 48000 Hz. Following ticks bends both rates; this sets them back to what mTempo
    // says.
    mTicksPerSample = 0.4 * mTempo / SampleRateOf(*mpEnsemble);
    mNominalTicksPerSample = static_cast<float>(mTicksPerSample);
}

void AudioEngine::UpdateRateConstants() {
    const float rate = SampleRateOf(*mpEnsemble);
    mInvRate = 1 / rate;
    UseTempo();
    mSamplesPerControlTick = rate / static_cast<float>(mControlRate);
    ResetLoadMeters();
}

void AudioEngine::SetControlRate(int32_t hz) {
    if (hz != mControlRate) mpEnsemble->MarkChanged();
    const std::lock_guard guard(mpEnsemble->mLock);
    // Anything below 1 becomes 400, which also keeps the division below away from zero.
    mControlRate = hz < 1 ? 400 : hz;
    mSamplesPerControlTick = SampleRateOf(*mpEnsemble) * (1 / static_cast<float>(mControlRate));
}

void AudioEngine::SetTempo(float bpm, EventContext ctx) {
    const EngineHold hold(*mpEnsemble, ctx);
    mTempo = bpm;
    UseTempo();
    // Only the time master passes the tempo on, so a slave that comes here with a remote tempo
    // doesn't send it back.
    if (HasNetSyncState(*this, NetSyncTimeMaster)) mpEnsemble->mOscManager->SetTempo(bpm);
    CallTempoRoutines(ctx);
}

void AudioEngine::CallTempoRoutines(EventContext ctx, bool onlyNew) {
    // Taken from the running rate and not from mTempo, so that the routines get the steered speed
    // while ticks are followed. 0.001 ticks per sample at 48000 Hz is 2 beats per second.
    const auto beatsPerSecond = static_cast<float>(mTicksPerSample / 24 * SampleRateOf(*mpEnsemble));
    const auto lists = LockLists(ctx);
    for (const Routine& routine : mTempoRoutines)
        if (!onlyNew || !routine.record->mSettledVoices || routine.record->mHasNewRate)
            routine.routine(routine.record, beatsPerSecond, ctx);
}

// Forgets both errors and the measured tempo, so that MeasureTempo starts from nothing at the next
// tick.
void AudioEngine::BeginFollowing() {
    mClockFraction = 1;
    mSyncError = mPrevSyncError = 0;
    mTempoMeasurement = {};
    ShowSongPosition();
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
    mLastTick = GetSample();
    if (advance) {
        // The position moves even while the clock is stopped; only the routines and messages below
        // need it running. They come after the move and so find the new position.
        ++mClockPosition;
        ShowSongPosition();
    }
    if (!mClockRunning) return;
    const auto lists = LockLists(ctx);
    for (const Routine& routine : mClockRoutines) routine.routine(routine.record, 0, ctx);
    if (HasNetSyncState(*this, NetSyncClockMaster)) {
        mpEnsemble->SendRealtimeMessage(kClockTick, ctx);
        // The tick's place in seconds, counted from the block's first sample: sample 480 at 48000
        // Hz is 0.01.
        if (ctx == kAudioContext) mpEnsemble->mOscManager->TimeClockTick(static_cast<float>(mSampleIndex) * mInvRate);
    }
    SendRealtime(*this, kClockTick);
}

void AudioEngine::ExternalClockTick(EventContext ctx) { FollowMidiTick(*this, ctx); }

void AudioEngine::SkipClockTicks(int32_t count, EventContext ctx) {
    mTempoMeasurement = {.knowsTempo = true};
    if (!mClockRunning) return;
    LeaveOff(ctx);
    mClockPosition += count;
    ++mNumMoves;
    mBeginsAnew = false;
    if (mUntoldStart == 1) {  // was missed too: what it starts begins with the next bar
        constexpr int32_t kTicksPerBar = 96;
        // The bar after the one the position is in, even from a bar line: 100 gives 192, and so
        // does 96. From -1 it gives 0.
        mStartClock = (mClockPosition + kTicksPerBar) / kTicksPerBar * kTicksPerBar;
        if (mRecStartMode == kByClock) mpDecks->RunWithClock();
    }
    ShowSongPosition();
    LocateMidiFile(*this, static_cast<int32_t>(GetClock()), ctx);
}

void AudioEngine::ClockStart(bool fromStart, EventContext ctx) {
    const EngineHold hold(*mpEnsemble, ctx);
    if (!mClockRunning) {
        mClockRunning = 1;
        // SetSongPosition(0) leaves the position at -1, so going on from there counts as a start.
        const bool isStart = fromStart || mClockPosition == -1;
        mStartClock = GetClock();
        if (FollowsTicks(*this)) {
            // The other machine's next tick is the first, and those that follow tell the tempo, whatever its clock did.
            mStartClock = mClockPosition + 1;
            // A clock more than a tick ahead has run on without ticks: its error is dropped and
            // the tempo measured anew. A smaller error is kept.
            const bool hasRested = mSyncError > 1;
            if (hasRested) mSyncError = mPrevSyncError = 0;
            mTempoMeasurement = {.knowsTempo = !hasRested};
            mSyncError = std::max(mSyncError, -1.0f);
            // The clock shifts by the same error, since clock minus error has to be a whole tick,
            // to which FollowTicks rounds: at 48 with an error of -0.25 it goes to 47.75.
            mClockFraction += mSyncError;
            ShowSongPosition();
        } else {
            const RealtimeStatus status = isStart ? kClockStart : kClockContinue;
            SendRealtime(*this, status);
            mpEnsemble->SendRealtimeMessage(status, ctx);
            if (TOSCPortManager* osc = mpEnsemble->mOscManager; osc && osc->LeadsTransport()) osc->SetTempo(mTempo);
            UseTempo();
        }
        // 1 tells the modules of a start from the beginning, 2 of going on; ClockStop sends 0.
        mUntoldStart = isStart ? 1 : 2;
        // While audio runs, the start stays pending in mUntoldStart; without audio the modules are
        // told at once.
        if (!mpEnsemble->mApp->IsAudioRunning()) TellStart(ctx);
        if (mRecStartMode == kByClock) mpDecks->RunWithClock();
    }
    mClockAtStart = 0;
}

void AudioEngine::ClockStop(EventContext ctx) {
    const EngineHold hold(*mpEnsemble, ctx);
    if (mClockRunning) {
        mClockRunning = 0;
        // Takes back a start not yet told, so that the modules get only the stop below.
        mUntoldStart = 0;
        // The song goes on with the other machine's next tick, though its own may be a moment early or late.
        if (FollowsTicks(*this)) mClockFraction = std::round(GetClock() - GetLead(*this)) - mClockPosition;
        LeaveOff(ctx);
        if (mRecStopMode == kByClock) RecorderStopNow(ctx == kAudioContext);
        if (mpEnsemble->mMidiFilePlayer) mpEnsemble->mMidiFilePlayer->AllNotesOff(ctx);
        SendRealtime(*this, kClockStop);
        mpEnsemble->SendRealtimeMessage(kClockStop, ctx);
        for (TSModul* module : mStartStopModules) StartStopSource(module, 0, ctx);
    }
    mClockAtStart = mClockPosition == -1;
}

void AudioEngine::ClockRestart(EventContext ctx) {
    const EngineHold hold(*mpEnsemble, ctx);
    // Stopping comes first because SetSongPosition sets mBeginsAnew only while the clock rests,
    // and ClockStart begins nothing while it runs. Each of the three takes a hold within this one,
    // so holds have to nest.
    ClockStop(ctx);
    SetSongPosition(0, true, ctx);
    ClockStart(true, ctx);
}

void AudioEngine::LeaveOff(EventContext ctx) {
    mClockRests = true;
    for (const Routine& routine : mClockRestRoutines) routine.routine(routine.record, 0, ctx);
}

void AudioEngine::TellStart(EventContext ctx) {
    // Cleared before the modules hear of it, so that one start is told once.
    const int32_t event = std::exchange(mUntoldStart, 0);
    for (TSModul* module : mStartStopModules) StartStopSource(module, event, ctx);
}

void AudioEngine::SetSongPosition(float ticks, bool set, EventContext ctx) {
    const EngineHold hold(*mpEnsemble, ctx);
    // Without set the clock stays where it is; only the modules' outputs, the MIDI file and
    // mClockAtStart take the new place.
    if (set) {
        LeaveOff(ctx);
        // Position and fraction add up to the place asked for: 48 becomes 47 plus 1. The cast
        // drops part of a tick, so 48.7 lands on 48 as well. While ticks are followed, the lead is
        // kept on top.
        mClockFraction = mClockRunning && FollowsTicks(*this) ? 1 + GetLead(*this) : 1;
        mClockPosition = static_cast<int32_t>(ticks) - 1;
        if (mUntoldStart) mStartClock = ticks;  // so it starts here
        ++mNumMoves;
        mBeginsAnew = ticks == 0 && !mClockRunning;
        ShowSongPosition();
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
    // Voices are rounded up to groups of four: 5 need 2 groups, or 8 floats. While the number of
    // groups holds, the buffer keeps its address.
    if ((voices + 3) / 4 != mNumSongPositionGroups) {
        mNumSongPositionGroups = (voices + 3) / 4;
        // The alignment has to match that of the new below. Pointer and count are cleared in case
        // no voices are left.
        operator delete (mpSongPositionValues, std::align_val_t{16});
        mpSongPositionValues = nullptr;
        mNumSongPositionValues = 0;
        if (voices) {
            const size_t floats = size_t(mNumSongPositionGroups) * 4;
            mpSongPositionValues = static_cast<float*>(operator new (floats * sizeof(float), std::align_val_t{16}));
            mNumSongPositionValues = static_cast<int32_t>(floats);
            ShowSongPosition();
        }
    }
    // Inputs are bound anew even if the buffer stayed. AudioLoop writes input addresses into its
    // code, so a loop built earlier has to be built again.
    for (TOutPort* output : outputs) {
        for (FeedingWireConnection* connection : *output->mpFeedingList) {
            TInPort* input = connection->mpTarget;
            if (input->mpFeeding != connection) continue;
            input->mFlags |= TInPort::kRebind;
            input->BindAudioInput();
        }
    }
}
