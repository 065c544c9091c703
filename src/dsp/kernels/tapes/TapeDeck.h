#pragma once

#include "dsp/FadingStep.h"
#include "dsp/LoopEnd.h"
#include "dsp/kernels/BoundVoices.h"
#include "dsp/kernels/KernelSet.h"

// The tape decks: they record their input and play it back, from a tape in memory or from a file. While they don't
// play they pass the input on. Files are opened and closed by the stream's commands; the deck waits for them.
class TapeDeckState {
public:
    enum Word { kRec, kPlay, kWrap, kPause, kLen, kLeft = 10, kRight, kPos = 61 };

    void Reinit(EventVoice v);
    void Stop(EventVoice v);                // ends a recording, gives up the file and rewinds
    bool EndsWithSampleRate(EventVoice v);  // true: it was recording, and has stopped
    void ReportLength(EventVoice v);
    float GetPlayPosition(EventVoice) const { return static_cast<float>(mPlayPos); }
    float RecordedFrames() const {
        return mTransport == kRecording ? static_cast<float>(mFileFrames + mRecordFrames) : 0;
    }

    static void Run(ModuleRuntimeRecord* record);

    static void Record(EventVoice v, float gate);
    static void Play(EventVoice v, float gate);
    static void Loop(EventVoice v, float x);
    static void Pause(EventVoice v, float x);
    static void Position(EventVoice v, float milliseconds);
    static void Speed(EventVoice v, float speed);

private:
    static constexpr int32_t kBlockFrames = 128;
    enum Transport { kStopped, kRecording, kPlaying };
    enum Source { kInput, kTape, kNothing };  // of what is heard

    Source Step(EventVoice v, float* frame);
    void Show(EventVoice v, Word output, bool on);
    bool UpdateLength(EventVoice v);  // false while the file isn't open
    void UpdateRate();
    float GetStartFrame() const { return mEngineRate * mStartMs * mRateRatio * 0.001f; }
    void Rewind();

    void StartRecording();
    void StopRecording(EventVoice v);
    void RecordStep(EventVoice v);
    void HandOverBlock();

    bool PlayStep(EventVoice v, float* frame);  // false while the input is heard
    void Advance(double& place) const { place = std::min(place + mSpeed * mRateRatio, double{INT32_MAX - 1}); }
    bool IsFileOpen() const;
    int32_t GetMemoryEnd() const;
    bool JoinFile();                              // false while the disk isn't ready
    bool ReadMemory(EventVoice v, float* frame);  // false at the end
    float ReadMemoryAt(double place, int32_t channel) const;
    bool ReadFile(EventVoice v, float* frame);
    void StopPlaying(EventVoice v);

    TRecordBuffer* mTape = nullptr;
    THDStreaming* mStream = nullptr;
    TSampleBlock* mBlock = nullptr;  // what is recorded goes to the file in blocks
    int32_t mChannels = 1;
    bool mIsOnDisk = false;
    float mEngineRate = 44100;
    float mRateRatio = 1;  // the tape's rate to the engine's

    Transport mTransport = kStopped;
    bool mIsPaused = false, mLoops = false;
    float mSpeed = 1;
    float mStartMs = 0;
    double mPlayPos = 0;       // frames of the tape
    bool mAwaitsFile = false;  // to begin to play
    bool mIsWound = false;     // to another place
    double mLeftPos = 0;       // where the loop would be, had it not been started again
    float mLeftShare = 0;      // of that in what is heard
    Source mSource = kInput;
    FadingStep mStep;           // where something else was heard before
    LoopEnd mLoopEnd;           // of the tape in memory
    int32_t mRecordFrames = 0;  // on the tape in memory, or in the block
    int32_t mFileFrames = 0;    // in the blocks before

    bool mIsShown[kLen] = {};  // by output
    bool mIsLengthStale = false;
    float mLenSent = 0;
};
