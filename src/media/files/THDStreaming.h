#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>

#include "dsp/convert/SampleFormatConverter.h"
#include "gp/FileName.h"
#include "media/samples/TSampleBlock.h"
#include "uia/EventTarget.h"

class TAudioBuf;
class TAudioFile;

// Plays a sound file of any length from the disk at any rate, or records into a new one, while the ensemble runs.
//
// Commands belong to the GUI thread. With `now` they run at once; else one every 40 ms, and until the last has run the
// audio thread gets silence. The audio thread never waits: when a command holds the file it gets silence, too.
class THDStreaming : public ZA::UIA::EventTarget {
public:
    enum Mode : int32_t { kIdle, kPlaying, kRecording };

    THDStreaming();
    ~THDStreaming() override;

    // ---- Commands
    void StartPlayback(const ZA::GP::FileName& name, int32_t channelCount, bool loop, bool now);
    void StopPlayback(bool now);  // back to the start position; the file stays open
    void StartRecording(const ZA::GP::FileName& name, int32_t bits, int32_t channels, int32_t sampleRate, bool now);
    void StopRecording(bool now);
    void CloseJob(bool now);
    bool IsCommandPending() const { return mIsPending; }
    void SetStartPosition(int32_t frame) { mStartPosition = frame; }
    void SetLoop(bool on) { mIsLooping = on; }
    void Play(bool loop) { SetLoop(loop); }

    Mode GetMode() const { return mMode; }
    TAudioFile* GetFile() const { return mFile.get(); }
    int32_t GetBitsPerSample() const;
    float GetSampleRate() const { return mSampleRate; }  // any thread may ask
    int32_t GetChannelCount() const;
    int32_t GetLengthFrames() const { return mLength; }  // 0 while recording
    float GetLengthMs() const { return static_cast<float>(mLength) * 1000 / GetSampleRate(); }
    int32_t GetPositionFrames() const { return mBlockStart; }
    int32_t GetFramesWritten() const;

    // ---- Audio thread
    // The sample at a position between frames; the caller moves the position on. The position is brought into the
    // file when it has wrapped or was moved. False when there is nothing (more) to play.
    bool ReadInterpolated(float& value, double& position, int32_t channel);
    void WriteBlock(int32_t frames, const TSampleBlock& source, int32_t firstFrame);
    // Limits the samples in place, then writes them.
    void WriteClipped(int32_t frames, float* left, float* right, int32_t firstFrame);

    bool HandleEvent(int event, void* data) override;

private:
    static constexpr int32_t kStep = 192;  // frames of the file that lie ready; one more follows them
    enum Filled { kReady, kBusy, kEnded };

    void Request(std::function<void()> command, bool now);
    void BeginPlayback(const ZA::GP::FileName& name, int32_t channelCount, bool loop);
    void BeginRecording(const ZA::GP::FileName& name, int32_t bits, int32_t channels, int32_t sampleRate);
    void EndRecording();
    void Close();

    Filled FillBlock();
    void Restart();
    bool FetchFrames();
    void ReadInto(int32_t first, int32_t frames);
    void Write(const void* const* source, int32_t firstFrame, int32_t frames);

    std::deque<std::function<void()>> mCommands;  // of the GUI thread
    std::atomic<bool> mIsPending = false;
    std::atomic<Mode> mMode = kIdle;
    std::atomic<bool> mIsLooping = false;
    std::atomic<int32_t> mStartPosition = 0;
    std::atomic<int32_t> mLength = 0;
    std::atomic<float> mSampleRate = 44100;

    std::mutex mFileLock;  // held by commands, tried by the audio thread; around all below
    std::unique_ptr<TAudioFile> mFile;
    ZA::DSP::SampleFormatConverter mConvert;
    TAudioBuf* mSource = nullptr;  // the frames that the file delivered last, or the block being recorded
    int32_t mSourceOffset = 0;     // used up, or recorded
    int32_t mSourceFrames = 0;
    bool mIsInMemory = false;  // short files lie there whole

    TSampleBlock mBlock;  // file frames from mBlockStart on
    std::atomic<int32_t> mBlockStart = 0;
    std::atomic<bool> mMustRestart = true;  // with the next sample, at the start position
};
