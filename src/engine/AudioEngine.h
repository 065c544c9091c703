#pragma once

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/AudioLoop.h"
#include "engine/MidiRecord.h"
#include "engine/ModuleOrder.h"
#include "model/Forward.h"

// Runs the ensemble block by block on the audio thread. The GUI thread changes the working lists; what it
// changed is heard once the call chain has been built anew.
class AudioEngine {
public:
    static constexpr int32_t kNumChannels = 16;
    enum RebuildRequest : int32_t { kNoRebuild, kRebuildAll, kRebuildChain };

    explicit AudioEngine(TEnsemble* ensemble);
    ~AudioEngine();
    AudioEngine(const AudioEngine&) = delete;
    AudioEngine& operator=(const AudioEngine&) = delete;

    TEnsemble* mpEnsemble;
    struct Meters {  // of the even- and odd-numbered channels
        float minEven = 0, minOdd = 0, maxEven = 0, maxOdd = 0;
    };
    struct Peaks {  // of the last block, for the GUI thread
        std::atomic<float> even{0}, odd{0};
        void Set(const Meters& meters) {
            even = std::max(-meters.minEven, meters.maxEven);
            odd = std::max(-meters.minOdd, meters.maxOdd);
        }
    } mInputMeters, mOutputMeters;
    int32_t mBlockLength = 0, mSampleIndex = 0;
    float mControlCountdown = 0;
    ModuleRuntimeRecord* mpAudioInRecord = nullptr;
    ModuleRuntimeRecord* mpAudioOutRecord = nullptr;

    std::atomic<int32_t> mRebuildRequest{kNoRebuild};
    std::atomic<int32_t> mRebuilding{0}, mRebuiltInBlock{0};
    std::atomic<int32_t> mMaxUsage{95};
    std::atomic<float> mAverageLoad{0}, mPeakLoad{0};
    std::atomic<int32_t> mBlockCount{0};
    std::atomic<bool> mProfiling{false};
    int32_t mTimerOverhead = 0;
    double mTicksPerSecond = 0;

    // ---- Modules and call chain
    struct Entry {
        ModuleKernel kernel;
        ModuleKernel second;  // called when modules are measured one by one
        ModuleRuntimeRecord* record;
        bool storesDelay = false;  // the second entry of a Unit Delay
    };
    struct Load {
        float average = 0, display = 0;
        double ticks = 0;
    };
    struct Routine {
        ControlRoutine routine;
        ModuleRuntimeRecord* record;
    };
    // Around the working lists. The audio thread only tries it, and then has it while it takes over an edit.
    mutable std::recursive_mutex mListLock;
    std::vector<Entry> mModules;       // working list, in the order of processing
    ModuleOrder mOrder;                // of the working list
    std::vector<Entry> mChainModules;  // what the present chain calls
    std::vector<Load> mModuleLoads, mRoutineLoads;
    std::vector<Routine> mControlRoutines, mClockRoutines, mClockRestRoutines, mTempoRoutines;
    std::unique_ptr<AudioLoop> mpAudioLoop;

    void AddAudioModule(TSModul* module);
    void RemoveAudioModule(ModuleRuntimeRecord* record);
    void RemoveAllModules();  // while no audio runs
    void AddControlModule(TSModul* module);
    void RemoveControlModule(ModuleRuntimeRecord* record);
    void ReregisterModule(TSModul* module);
    void UpdateModuleKernel(TSModul* module, bool wait);
    void ReselectAllKernels();
    void FitKernels(std::vector<ModuleRuntimeRecord*> records);  // that have changed their voices or their ports
    void RequestRebuild(bool wait);
    void RebuildAudioLoop();
    void PrepareChainMemory();  // so that the block that builds the next chain neither maps nor unmaps any
    // Inside an EngineHold: the record's state is about to go. The hold's end mends the chain.
    void RetireFromChain(const ModuleRuntimeRecord& record);
    void MendChain();
    int32_t FindAudioEntry(const TSModul* module) const;  // inside mListLock
    // Its place in the order of processing, or that of a Unit Delay's second entry; -1 when it has none.
    int32_t GetModulePosition(const TSModul* module, bool second) const;
    void MarkFeedbackInputs();
    ModuleRuntimeRecord* NewRuntimeRecord();
    void FreeRuntimeRecord(ModuleRuntimeRecord* record);
    void AddStartStopModule(TSModul* module);
    void RemoveStartStopModule(TSModul* module);
    std::vector<TSModul*> mStartStopModules;

    // ---- Block and channels
    float* const* mppInputChannels = nullptr;  // this block's
    float* const* mppOutputChannels = nullptr;
    int32_t mNumActiveInputs = 0, mNumActiveOutputs = 0;
    int32_t mActiveInputs[kNumChannels] = {}, mActiveOutputs[kNumChannels] = {};

    void ProcessBlock(float* const* inputs, float* const* outputs, int32_t numInputs, int32_t numOutputs,
                      int32_t frames);
    void SetAudioInModule(TSModul* module);
    void SetAudioOutModule(TSModul* module);
    void UpdateAudioPorts();
    void SetMaxUsage(int32_t percent);
    void SetProfiling(bool on);
    void ResetLoadMeters();
    float GetModuleLoad(int32_t index) const;
    float GetControlRoutineLoad(int32_t index) const;
    float GetInputPeakEven() const;
    float GetInputPeakOdd() const;
    float GetOutputPeakEven() const;
    float GetOutputPeakOdd() const;
    void SendDisplayClock();

    // ---- Clock, in MIDI clocks of 24 per beat
    float mInvRate = 1 / 44100.0f, mNominalTicksPerSample = 0, mSyncSmoothing = 0;
    double mTicksPerSample = 0;
    int32_t mClockPosition = -1;  // whole ticks; before the first one
    double mClockFraction = 1;    // on the way to the next, at the next sample
    float mSongPosition = 0;      // both, as modules read them
    float mSyncError = 0, mPrevSyncError = 0;
    float mTempo = 120, mMasterLevel = 0, mMasterGain = 1;
    float mSamplesPerControlTick = 0;
    int32_t mControlRate = 400;
    int64_t mSamplesBefore = 0;  // this block
    struct TempoMeasurement {
        int64_t begin = 0, lastTick = INT64_MIN / 2;  // samples
        int32_t ticks = 0;                            // since it began
        bool knowsTempo = false;                      // from before a pause
    } mTempoMeasurement;
    std::atomic<int32_t> mExternalSync{0}, mMidiClockOut{0}, mClockRunning{0};
    int32_t mClockAtStart = 1;
    double mStartClock = 0;    // where it was started last
    int32_t mNumMoves = 1;     // how often the song went on elsewhere without being played
    bool mBeginsAnew = false;  // the last of them: modules hear of a start from the beginning, and may reset
    float* mpSongPositionValues = nullptr;
    int32_t mNumSongPositionValues = 0, mNumSongPositionGroups = 0;

    enum RealtimeStatus : int32_t { kClockTick = 248, kClockStart = 250, kClockContinue = 251, kClockStop = 252 };

    void SetTempo(float bpm, EventContext ctx);
    void SetControlRate(int32_t hz);
    void UpdateRateConstants();
    void CallTempoRoutines(EventContext ctx, bool onlyNew = false);  // only modules that have just started
    void ClockStart(bool fromStart, EventContext ctx);
    void ClockStop(EventContext ctx);
    void ClockRestart(EventContext ctx);  // at the song's first tick, whether it runs or not
    void ClockTick(bool advance, EventContext ctx);
    void ExternalClockTick(EventContext ctx);
    void SkipClockTicks(int32_t count, EventContext ctx);  // of a clock from outside, while nothing was played
    void SetSongPosition(float ticks, bool set, EventContext ctx);
    double GetClock() const { return mClockPosition + mClockFraction; }
    bool IsAtTick() const { return mLastTick == GetSample(); }
    bool HasReached(double clock) const { return GetClock() > clock - 1e-6; }  // what falls on a sample belongs to it
    bool IsLed() const;                                                        // by a clock or a tempo from outside
    void SetExternalSync(bool on);
    void SetMidiClockOut(bool on);
    void UpdateSongPositionValues();

    // For whoever isn't the audio thread and calls the modules of a list.
    std::unique_lock<std::recursive_mutex> LockLists(EventContext ctx) const {
        return ctx == kAudioContext ? std::unique_lock(mListLock, std::defer_lock) : std::unique_lock(mListLock);
    }

    // ---- MIDI that is due on this sample. Modules that wait for a gate's edge see its signal once a sample. So a key
    // that is struck where another comes up waits for the next one, as does the end of what has just begun, and so does
    // all that follows.
    void PlayMidi(const MidiRecord& message, EventContext ctx);
    void PlayWaitingMidiOf(int32_t port, EventContext ctx);  // at once, under the document's lock
    void TellKeyEnd() { mLastKeyEnd = GetSample(); }
    int64_t GetSample() const { return mSamplesBefore + mSampleIndex; }  // under the document's lock
    int64_t mLastClick = -1;                                             // sample; see PanelClick
    int64_t mStandstill = -1;  // sample at which a click has waited in vain; until it plays on, none waits again

    // ---- Decks. The recorder's settings are part of the ensemble's record.
    std::unique_ptr<EngineDecks> mpDecks;
    uint8_t mPlayerLoop = 0, mRecorderLoop = 0, mPlayerFollowsRecorder = 0;
    enum DeckTrigger : int32_t { kByNote = 2 };  // of mRecStartMode and mRecStopMode
    int32_t mRecStartBeat = 0, mRecLengthBeats = 4, mRecStartMode = 0, mRecStopMode = 0;
    double mRecStartTick = 0;

    void RecorderStartNow(bool inBlock);
    void RecorderStopNow(bool inBlock);
    bool IsPlayerPlaying() const;  // has a file, whether it sounds or not
    bool IsRecording() const;      // has a file to record to
    void SetPlayerLoop(bool on);
    void SetRecorderLoop(bool on);
    void SetBlockChannels(float* const* inputs, float* const* outputs, int32_t count);
    void MeasureOutputs();

private:
    platform::CodeMemory mSpareCode;
    std::unique_ptr<AudioLoop> mpFormerLoop;  // the GUI thread frees it
    int32_t mUnhealedFrames = 0, mLastHealed = 0;
    bool mChainIsStale = false;
    std::vector<const void*> mRetiredAddresses;  // records and their outputs, which others may still point at

    void DropRetiredAddresses(TSModul& module);
    void TakeOverEdit();  // at the start of a block, with the ensemble's lock held
    void BeginOscBlock();
    void BeginFollowing();  // a clock from outside: the next sample begins a tick
    template <class RunControlRoutines>
    void StartSample(RunControlRoutines runControlRoutines);
    void PlayDueMidi();
    void PlayWaitingMidi(EventContext ctx);
    void PlayWaitingMidi(size_t index, EventContext ctx);
    bool MustWait(const MidiRecord& message) const;
    std::vector<MidiRecord> mWaitingMidi;
    std::vector<MidiRecord> mPlayedMidi;  // on the sample of the last one
    int64_t mLastMidi = -1;
    int32_t mNextMidi = 0;     // the sample of the block
    int64_t mLastKeyEnd = -1;  // sample
    void RunSamples();
    void RunSamplesMeasured();
    void HealModules();

    // Where the clock leaves off, what it has sent ends, and one sample passes before it goes on: else modules whose
    // inputs look for an edge would find none.
    void LeaveOff(EventContext ctx);
    void ShowSongPosition();
    void UseTempo();
    void AdvanceClock();
    void TellStart(EventContext ctx);
    bool mClockRests = false;
    int64_t mLastTick = -1;    // sample
    int32_t mUntoldStart = 0;  // of the Start/Stop modules; they hear of it on the sample where the clock starts

    float mClockSpeed = 1;  // keeps it with the network's time
};
