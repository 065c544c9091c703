// One block on the audio thread.

#include <xmmintrin.h>

#include "dsp/Floats.h"
#include "dsp/tables/DspTables.h"
#include "engine/AudioEngine.h"
#include "engine/ClockFollower.h"
#include "engine/ModuleRuntimeRecord.h"
#include "engine/decks/EngineDecks.h"
#include "engine/decks/TMFPlayer.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "osc/TOSCPortManager.h"

// Computes one block of audio from start to end. ProcessBlock takes the document's lock, lets
// TakeOverEdit build a requested call chain, then goes through the block sample by sample:
// StartSample deals with MIDI, OSC, clock and control rate before the modules compute that sample.
// Afterwards come healing, the decks' playback, the master gain and the meters. mSamplesBefore and
// mSampleIndex together number the present sample, and waiting MIDI is judged by that number, so
// both must stay in step with the loop. With mProfiling set, a second loop times the modules one
// by one.
static uint64_t ReadTicks() { return __builtin_ia32_rdtsc(); }

namespace {

// The document's lock, for a whole block. A holder that doesn't let go for a second may itself be waiting for the
// block to end, so the block is given up then.
class BlockLock {
public:
    // Tries without waiting first, then for at most a second. The state says kWaiting before the
    // attempt, so it can be seen that the audio thread stands at the lock. Test the object before
    // relying on it: it may hold nothing.
    explicit BlockLock(TEnsemble& ensemble) : mEnsemble(ensemble) {
        constexpr int32_t kLongestWaitMs = 1000;
        ensemble.mLockState[kAudioContext] = TEnsemble::kWaiting;
        mIsHeld = ensemble.mLock.TryEnter() || ensemble.mLock.TryEnterFor(kLongestWaitMs);
        ensemble.mLockState[kAudioContext] = mIsHeld ? TEnsemble::kHolding : TEnsemble::kNotInvolved;
    }
    ~BlockLock() {
        if (mIsHeld) mEnsemble.mLock.Leave();
        mEnsemble.mLockState[kAudioContext] = TEnsemble::kNotInvolved;
    }
    explicit operator bool() const { return mIsHeld; }

private:
    TEnsemble& mEnsemble;
    bool mIsHeld;
};

int32_t ListActive(float* const* channels, int32_t count, int32_t active[AudioEngine::kNumChannels]) {
    int32_t n = 0;
    // Packs the numbers of the channels that exist: pointers {p, null, q} give active {0, 2} and
    // the result 2. The cap keeps a larger count from writing past the array.
    for (int32_t i = 0; i < std::min(count, AudioEngine::kNumChannels); ++i)
        if (channels[i]) active[n++] = i;
    return n;
}

// Multiplies the channels and tells their extremes.
AudioEngine::Meters ApplyGainAndMeasure(float* const* channels, const int32_t* active, int32_t count, int32_t frames,
                                        float gain) {
    AudioEngine::Meters meters;
    for (int32_t i = 0; i < count; ++i) {
        float* samples = channels[active[i]];
        int32_t n = 0;
        // Starting from 0 keeps the low at or below 0 and the high at or above it: samples between
        // 0.2 and 0.5 give 0 and 0.5.
        Float4 lows = 0.0f, highs = 0.0f;
        for (; n + 4 <= frames; n += 4) {
            const Float4 x = Float4(_mm_loadu_ps(samples + n)) * gain;
            _mm_storeu_ps(samples + n, x.v);
            lows = Min(x, lows);
            highs = Max(x, highs);
        }
        float low = std::min({lows.v[0], lows.v[1], lows.v[2], lows.v[3]});
        float high = std::max({highs.v[0], highs.v[1], highs.v[2], highs.v[3]});
        // Takes the up to three frames that fill no group of four: of 10 frames, the last 2.
        for (; n < frames; ++n) {
            const float x = samples[n] * gain;
            samples[n] = x;
            low = x < low ? x : low;
            high = x > high ? x : high;
        }
        // The channel's own number decides, not its place in the list: with channels 0 and 2
        // active, both count as even.
        float& lowest = active[i] & 1 ? meters.minOdd : meters.minEven;
        float& highest = active[i] & 1 ? meters.maxOdd : meters.maxEven;
        lowest = std::min(lowest, low);
        highest = std::max(highest, high);
    }
    return meters;
}

AudioEngine::Meters Measure(float* const* channels, const int32_t* active, int32_t count, int32_t frames) {
    AudioEngine::Meters meters;
    for (int32_t i = 0; i < count; ++i) {
        // Needs at least one frame, since for an empty range both iterators are the end and may
        // not be read.
        const auto [low, high] = std::minmax_element(channels[active[i]], channels[active[i]] + frames);
        float& lowest = active[i] & 1 ? meters.minOdd : meters.minEven;
        float& highest = active[i] & 1 ? meters.maxOdd : meters.maxEven;
        lowest = std::min(lowest, *low);
        highest = std::max(highest, *high);
    }
    return meters;
}

}  // namespace

// The load of the last block goes into the average of about half a second.
static void UpdateLoadMeter(AudioEngine& engine, int32_t frames) {
    if (!engine.mBlockCount) {
        engine.mAverageLoad = engine.mPeakLoad = 0;
        return;
    }
    const float load = engine.mpEnsemble->mApp->GetDeviceLoad();
    const int32_t blocks = engine.mpEnsemble->mSampleRate / 2 / frames;
    // The window grows with the blocks counted, so early averages aren't dragged towards old
    // values. At 44100 Hz and 512 frames it ends at 43 blocks; very long blocks still get 4.
    const auto window = static_cast<float>(std::min(std::max(blocks, 4), engine.mBlockCount + 1));
    if (engine.mAverageLoad == 0) {
        engine.mAverageLoad = engine.mPeakLoad = load;
    } else {
        engine.mPeakLoad = std::max<float>(load, engine.mPeakLoad);
        // With a window of 4, an average of 40 and a load of 80 this gives 20 + 30 = 50.
        engine.mAverageLoad = load / window + engine.mAverageLoad * (window - 1) / window;
    }
}

void AudioEngine::TakeOverEdit() {
    // Somebody is changing the lists: the present chain goes on, the request waits.
    std::unique_lock lists(mListLock, std::try_to_lock);
    // Read after the attempt at the lock, so with the lock held the request is acted on together
    // with the lists as they now stand.
    const int32_t request = mRebuildRequest;
    if (!lists || !request) return;
    mRebuiltInBlock = 1;
    mRebuilding = 1;
    if (request == kRebuildAll) {
        // Shortens the averaging windows, which are capped at mBlockCount + 1, so the load of the
        // former ensemble soon fades.
        mBlockCount = 0;
        mpEnsemble->ApplyModuleUpdate(kAudioContext);
    }
    RebuildAudioLoop();
    int32_t served = request;
    // Clears only the kind of request that was served. If it has become the other kind meanwhile,
    // the exchange fails and the next block takes care of it.
    mRebuildRequest.compare_exchange_strong(served, kNoRebuild);
    mRebuilding = 0;
}

void AudioEngine::ProcessBlock(float* const* inputs, float* const* outputs, int32_t numInputs, int32_t numOutputs,
                               int32_t frames) {
    if (frames <= 0) return;
    // A count of 0 empties both lists. The outputs are then listed by themselves, because
    // silence() needs them even if the lock isn't obtained.
    SetBlockChannels(inputs, outputs, 0);
    mNumActiveOutputs = ListActive(outputs, numOutputs, mActiveOutputs);
    mBlockLength = frames;

    const auto silence = [&] {
        for (int32_t i = 0; i < mNumActiveOutputs; ++i) std::fill_n(mppOutputChannels[mActiveOutputs[i]], frames, 0.0f);
    };
    const BlockLock lock(*mpEnsemble);
    // A block given up here, or for overload below, moves neither mSamplesBefore nor mBlockCount:
    // in the engine's time it didn't take place.
    if (!lock) return silence();
    UpdateLoadMeter(*this, frames);
    if (!mRebuildRequest) {
        // Asks about eight times a second: at 44100 Hz and 512 frames, every 10th block. While the
        // answer is true the block count stands still, so the next block asks again. A pending
        // rebuild passes the check by.
        const int32_t interval = std::max(mpEnsemble->mSampleRate / 8 / frames, 1);
        if ((mBlockCount + 1) % interval == 0 &&
            mpEnsemble->mApp->CheckOverload(mAverageLoad > static_cast<float>(mMaxUsage)))
            return silence();
    }
    mRebuiltInBlock = 0;
    // 0x8000 flushes tiny results to 0 and 0x0040 reads tiny operands as 0. Without them, decaying
    // signals can slow the arithmetic severely. The register belongs to the thread, so it is set
    // here and not once for the engine.
    _mm_setcsr(_mm_getcsr() | 0x8040);  // the smallest numbers count as 0
    if (mRebuildRequest) TakeOverEdit();

    mpDecks->BeginBlock(inputs, outputs, numInputs, numOutputs, frames);
    mInputMeters.Set(Measure(mppInputChannels, mActiveInputs, mNumActiveInputs, frames));
    BeginOscBlock();
    if (mProfiling) {
        RunSamplesMeasured();
        silence();
    } else {
        RunSamples();
    }
    HealModules();
    // Without an output module nothing in the chain fills the outputs. Clearing them has to come
    // before MixPlayback, or it would wipe what that adds.
    if (!mpAudioOutRecord) silence();
    mpDecks->MixPlayback();
    float gain = DecibelsToGain(mMasterLevel);
    if (gain != mMasterGain) {  // a level that is turned glides through the block
        // Frame n gets before + step * (n + 1), so the last one lands on the new gain: from 1 to
        // 0.5 over 4 frames the factors are 0.875, 0.75, 0.625 and 0.5.
        const float before = std::exchange(mMasterGain, gain), step = (gain - before) / static_cast<float>(frames);
        for (int32_t i = 0; i < mNumActiveOutputs; ++i) {
            float* const samples = mppOutputChannels[mActiveOutputs[i]];
            for (int32_t n = 0; n < frames; ++n) samples[n] *= before + step * static_cast<float>(n + 1);
        }
        // The glide has already applied the gain; the next call then only measures.
        gain = 1;
    }
    mOutputMeters.Set(ApplyGainAndMeasure(mppOutputChannels, mActiveOutputs, mNumActiveOutputs, frames, gain));
    mpDecks->EndBlock();
    // After the loop mSampleIndex equals the block's length, so moving it into mSamplesBefore and
    // setting it to 0 leaves GetSample() unchanged, at the first sample of the next block.
    mSamplesBefore += frames;
    mSampleIndex = 0;  // what happens between two blocks is heard on the next sample
    ++mBlockCount;
}

void AudioEngine::SetBlockChannels(float* const* inputs, float* const* outputs, int32_t count) {
    mppInputChannels = inputs;
    mppOutputChannels = outputs;
    mNumActiveInputs = ListActive(inputs, count, mActiveInputs);
    mNumActiveOutputs = ListActive(outputs, count, mActiveOutputs);
}

void AudioEngine::MeasureOutputs() {
    mOutputMeters.Set(Measure(mppOutputChannels, mActiveOutputs, mNumActiveOutputs, mBlockLength));
}

// Whatever runs with the clock starts on the same sample: the modules, the MIDI file, the recorder and its player.
inline void AudioEngine::AdvanceClock() {
    // Comes before the tick, so modules know of the start when the tick of the same sample reaches
    // them.
    if (mUntoldStart && HasReached(mStartClock)) TellStart(kAudioContext);
    if (HasReached(mClockPosition + 1)) {
        // Keeps the remainder, so ticks don't drift: at 120 beats per minute and 44100 Hz one is
        // due every 918.75 samples and falls after 918 or 919. HasReached allows a hair too
        // little, which max() keeps from going negative.
        mClockFraction = std::max(mClockFraction - 1, 0.0);
        ClockTick(true, kAudioContext);
    } else {
        ShowSongPosition();
    }
    if (TMFPlayer* file = mpEnsemble->mMidiFilePlayer; file && HasReached(file->NextEventClock())) file->Tick();
    mpDecks->FollowClock();
    // Moves on last, so that GetClock() tells this sample's time to everything called above.
    mClockFraction += mTicksPerSample * mClockSpeed;
}

static void Dispatch(TEnsemble& ensemble, const MidiRecord& message, EventContext ctx) {
    // Splits the status byte: 0x93 becomes kind 1 on channel 3.
    ensemble.DispatchMidiIn(message.port, (message.status & 0x70) >> 4, message.status & 0x0F, message.data1,
                            message.data2, ctx);
}

// In MIDI a note-on with velocity 0 is a note-off.
static bool StrikesKey(const MidiRecord& message) { return (message.status & 0xF0) == 0x90 && message.data2 > 0; }

// One begins what the other ends: a key, or a controller or pressure that is used as a gate.
static bool AreOpposite(const MidiRecord& a, const MidiRecord& b) {
    constexpr int32_t kNoteOff = 0x80, kNoteOn = 0x90, kProgramChange = 0xC0, kPitchBend = 0xE0;
    // Statuses below 0xA0 share one kind, so a note-on can be compared with a note-off.
    const auto kindOf = [](const MidiRecord& m) { return m.status < kNoteOn + 16 ? kNoteOff : m.status & 0xF0; };
    const int32_t kind = kindOf(a);
    if (a.port != b.port || kind != kindOf(b) || (a.status & 0x0F) != (b.status & 0x0F) || kind >= kPitchBend)
        return false;
    if (kind == kNoteOff) return a.data1 == b.data1 && StrikesKey(a) != StrikesKey(b);
    // Program change and channel pressure carry their value in the first data byte, the rest in
    // the second. Only a step between zero and non-zero counts: controller 64 going from 127 to 0
    // is opposite, from 127 to 90 is not.
    if (kind >= kProgramChange) return !a.data1 != !b.data1;
    return a.data1 == b.data1 && !a.data2 != !b.data2;
}

bool AudioEngine::MustWait(const MidiRecord& message) const {
    if (StrikesKey(message) && mLastKeyEnd == GetSample()) return true;
    // mPlayedMidi is emptied only when the next message is played, so it means something only if
    // mLastMidi is this very sample.
    return mLastMidi == GetSample() &&
           std::ranges::any_of(mPlayedMidi, [&](const MidiRecord& played) { return AreOpposite(played, message); });
}

void AudioEngine::PlayMidi(const MidiRecord& message, EventContext ctx) {
    const EnsembleLock lock(*mpEnsemble, ctx);
    // Joins the end of the queue even if it could play at once; otherwise it would overtake
    // messages that wait.
    mWaitingMidi.push_back(message);
    PlayWaitingMidi(ctx);
    if (!mWaitingMidi.empty()) mNextMidi = mSampleIndex + 1;
}

// What it does may bring the turn of others.
void AudioEngine::PlayWaitingMidi(size_t index, EventContext ctx) {
    // Copied and erased before it is dispatched: the dispatch may come back to this queue, and
    // must neither find the message again nor leave a reference dangling.
    const MidiRecord message = mWaitingMidi[index];
    mWaitingMidi.erase(mWaitingMidi.begin() + static_cast<ptrdiff_t>(index));
    if (std::exchange(mLastMidi, GetSample()) != GetSample()) mPlayedMidi.clear();
    // Noted before the dispatch, so that messages played from within it are already checked
    // against this one.
    mPlayedMidi.push_back(message);
    Dispatch(*mpEnsemble, message, ctx);
}

void AudioEngine::PlayWaitingMidi(EventContext ctx) {
    // With no audio running no next sample would come, so nothing is held back.
    const bool hasNextSample = ctx == kAudioContext || mpEnsemble->mApp->IsAudioRunning();
    while (!mWaitingMidi.empty() && !(hasNextSample && MustWait(mWaitingMidi.front()))) PlayWaitingMidi(0, ctx);
    if (mWaitingMidi.empty() || mRecStartMode != kByNote) return;
    const MidiRecord& next = mWaitingMidi.front();
    // The recorder starts on this sample although the key is struck on a later one.
    if (StrikesKey(next) && mpEnsemble->IsMidiHeard(next.port, next.status & 0x0F))
        RecorderStartNow(ctx == kAudioContext);  // a take of both has no gap
}

void AudioEngine::PlayWaitingMidiOf(int32_t port, EventContext ctx) {
    for (;;) {
        // Searches from the beginning each time, since playing a message can change the queue.
        // MustWait isn't asked, and messages of other ports keep their order.
        const auto at = std::ranges::find(mWaitingMidi, port, &MidiRecord::port);
        if (at == mWaitingMidi.end()) return;
        PlayWaitingMidi(static_cast<size_t>(at - mWaitingMidi.begin()), ctx);
    }
}

void AudioEngine::PlayDueMidi() {
    // What was left over goes first, ahead of the events that arrive for this sample.
    PlayWaitingMidi(kAudioContext);
    MidiRecord message;
    while (mpEnsemble->mApp->NextMidiEvent(mSampleIndex, message, mNextMidi)) PlayMidi(message, kAudioContext);
    // Set after the loop, whose calls are handed mNextMidi too: waiting messages need the very
    // next sample, however far off the next event is.
    if (!mWaitingMidi.empty()) mNextMidi = mSampleIndex + 1;
}

// What happens before the modules of a sample are computed: MIDI, OSC, the clock, now and then the control rate.
template <class RunControlRoutines>
inline void AudioEngine::StartSample(RunControlRoutines runControlRoutines) {
    // Tests for equality, so mNextMidi must name a sample still to come; one already passed would
    // keep MIDI silent until the next block.
    if (mSampleIndex == mNextMidi) PlayDueMidi();
    if (TOSCPortManager* osc = mpEnsemble->mOscManager; osc && osc->HasPackets()) {
        osc->DispatchDue(static_cast<double>(mSampleIndex) / mpEnsemble->mSampleRate);
        FollowNetworkTicks(*this);
        if (const int32_t missed = osc->TakeMissedTicks()) SkipClockTicks(missed, kAudioContext);
    }
    // The rest lasts a single sample: the flag is cleared as it is read, and neither the clock nor
    // mSyncError moves.
    if (!std::exchange(mClockRests, false)) {
        mSyncError += static_cast<float>(mTicksPerSample);
        if (mClockRunning) AdvanceClock();
    }
    mControlCountdown -= 1;
    if (mControlCountdown > 0) return;
    // Adds instead of assigning, which keeps the fraction: with 110.25 samples per control tick,
    // three gaps of 110 are followed by one of 111.
    mControlCountdown += mSamplesPerControlTick;
    runControlRoutines();
    mpEnsemble->StepMorphs();
}

// Now and then, so that no kernel has to test what it computes.
void AudioEngine::HealModules() {
    constexpr int32_t kInterval = 128;
    mUnhealedFrames += mBlockLength;
    // Short blocks add up first: with 32 frames every fourth block heals, with 512 each one does.
    // Heal is told how many frames have passed.
    if (mUnhealedFrames < kInterval) return;
    const int32_t frames = std::exchange(mUnhealedFrames, 0);
    for (const Entry& entry : mChainModules) entry.record->Heal(frames);
    for (const Routine& routine : mControlRoutines) routine.record->Heal(frames);
    // Modules that only pass on events keep each until the next. They take turns.
    constexpr int32_t kTurns = 16;
    const std::unique_lock lists(mListLock, std::try_to_lock);
    const OrderedModArray& modules = mpEnsemble->mReachedTellers;
    for (int32_t i = 0; lists && i < std::min(kTurns, modules.Count()); ++i) {
        // Goes round the list, so 40 modules have all had a turn after three calls. The remainder
        // also brings the index back into range if the list has shrunk; the loop isn't entered
        // when it is empty.
        mLastHealed = (mLastHealed + 1) % modules.Count();
        if (ModuleRuntimeRecord* record = modules[mLastHealed]->mpMem) record->Heal(0);
    }
}

void AudioEngine::RunSamples() {
    // Makes the first sample look for MIDI, including messages left waiting by the block before.
    mNextMidi = 0;
    for (mSampleIndex = 0; mSampleIndex < mBlockLength; ++mSampleIndex) {
        StartSample([&] {
            for (const Routine& routine : mControlRoutines) routine.routine(routine.record, 0, kAudioContext);
        });
        mpAudioLoop->Run();
    }
}

// The same with every module called and timed by itself; nothing is heard meanwhile.
void AudioEngine::RunSamplesMeasured() {
    const int32_t rate = mpEnsemble->mSampleRate;
    const int32_t window = std::min(std::max(rate / 2 / mBlockLength, 64), mBlockCount + 1);
    if (mBlockCount < 16 * window) {
        // Two readings with nothing between them show what the timing itself costs; timed()
        // subtracts it.
        const uint64_t start = ReadTicks();
        const auto overhead = static_cast<int32_t>(ReadTicks() - start);
        mTimerOverhead = mBlockCount ? overhead / window + mTimerOverhead * (window - 1) / window : overhead;
    }
    const auto timed = [&](Load& load, auto call) {
        const uint64_t start = ReadTicks();
        call();
        // Signed, because a very short call can come out below the overhead; such a result is
        // dropped.
        const auto ticks = static_cast<int64_t>(ReadTicks() - start) - mTimerOverhead;
        if (ticks > 0) load.ticks += static_cast<double>(ticks);
    };
    for (Load& load : mModuleLoads) load.ticks = 0;
    for (Load& load : mRoutineLoads) load.ticks = 0;

    mNextMidi = 0;
    int32_t controlTicks = 0, samples = 0;
    for (mSampleIndex = 0; mSampleIndex < mBlockLength; ++mSampleIndex) {
        StartSample([&] {
            ++controlTicks;
            for (size_t i = 0; i < mControlRoutines.size(); ++i)
                timed(mRoutineLoads[i],
                      [&] { mControlRoutines[i].routine(mControlRoutines[i].record, 0, kAudioContext); });
        });
        // Times every tenth sample, counted across blocks so that blocks shorter than 10 frames
        // get their turn: with 4 frames, the 10th sample is the second of the third block.
        const bool measure = (int64_t{mBlockCount} * mBlockLength + mSampleIndex + 1) % 10 == 0;
        samples += measure;
        // Loads and entries are matched by index, so mModuleLoads must be at least as long as
        // mChainModules.
        for (size_t i = 0; i < mChainModules.size(); ++i) {
            const Entry& entry = mChainModules[i];
            if (measure)
                timed(mModuleLoads[i], [&] { entry.second(entry.record); });
            else
                entry.second(entry.record);
        }
    }

    const auto average = [&](std::vector<Load>& loads, size_t count, int32_t calls) {
        // A short block may contain no control tick; its averages then stay as they are instead of
        // being divided by 0.
        if (!calls) return;
        const auto w = static_cast<float>(window);
        for (size_t i = 0; i < count; ++i)
            loads[i].average = loads[i].average * (w - 1) / w + static_cast<float>(loads[i].ticks / calls) / w;
    };
    average(mModuleLoads, mChainModules.size(), samples);
    average(mRoutineLoads, mControlRoutines.size(), controlTicks);
    // Refreshes the displayed values about four times a second: at 44100 Hz and 512 frames, every
    // 21st block.
    if ((mBlockCount + 1) % std::max(1, rate / 4 / mBlockLength) == 0) {
        for (Load& load : mModuleLoads) std::atomic_ref(load.display) = load.average;
        for (Load& load : mRoutineLoads) std::atomic_ref(load.display) = load.average;
    }
}
