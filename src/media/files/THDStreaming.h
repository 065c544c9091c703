#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

#include "dsp/LoopEnd.h"
#include "dsp/convert/SampleFormatConverter.h"
#include "gp/FileName.h"
#include "media/samples/TSampleBlock.h"
#include "platform/Files.h"
#include "uia/EventTarget.h"

class TAudioBuf;
class TAudioFile;

// Plays a sound file of any length from the disk at any rate, or records into a new one, while the ensemble runs.
//
// The GUI thread opens and closes files, and a thread of the job reads ahead or writes behind. The audio thread only
// meets memory: it neither waits nor allocates. Where the GUI thread computes the sound itself, it waits for the disk.
// When a disk doesn't answer, as a share that is gone, its file is left to the job's thread. The stream is stuck until
// that has finished, and whoever owns it goes on.
class THDStreaming : public ZA::UIA::EventTarget {
public:
    enum Mode : int32_t { kIdle, kPlaying, kRecording, kStuck };

    THDStreaming();
    ~THDStreaming() override;
    void Release();  // deletes it, unless its thread still needs it. The program ends when all takes are complete

    // ---- Commands. With `now` they belong to the GUI thread. Without, they come from who holds the document's lock
    // and run within 40 ms; the name is looked at then. Meanwhile a file plays silence, and what is recorded waits for
    // its file: a take is exactly what was written between the calls that start and end it.
    void StartPlayback(const ZA::GP::FileName& name, int32_t channelCount, bool loop, bool now);
    // Later, and only if nothing plays then and the file is there.
    void ReopenForPlayback(const ZA::GP::FileName& name, int32_t channelCount);
    void StartRecording(const ZA::GP::FileName& name, int32_t bits, int32_t channels, int32_t sampleRate, bool now);
    void StopRecording(bool now);
    void CloseJob(bool now);
    void RunCommands();  // those that wait
    bool IsCommandPending() const { return mNumDone != mNumRequested; }

    // ---- Any thread
    void SetStartPosition(int32_t frame) { mStartPosition = frame; }  // what follows it is kept in memory
    int32_t GetStartFrame() const;                                    // within the file
    void SetLoop(bool on) { mIsLooping = on; }
    bool IsLooping() const { return mIsLooping; }
    Mode GetMode() const { return mMode; }
    // False once the disk is full. The file is whole up to there, and the user is told.
    bool CanRecord() const { return GetTake().end == kNoEnd && GetTake().failure == kNoFailure; }
    float GetSampleRate() const { return mSampleRate; }
    int32_t GetLengthFrames() const { return mLength; }  // 0 while recording
    float GetLengthMs() const { return static_cast<float>(mLength) * 1000 / GetSampleRate(); }
    int32_t GetFramesWritten() const {
        return mMode == kRecording ? static_cast<int32_t>(mRingEnd - GetTake().start) : 0;
    }

    // ---- GUI thread
    std::function<void()> mPrepareRecording;    // may change the file's name before the file is opened
    std::string mTellAfterTake;                 // to the user: nobody is asked while something is recorded
    std::string mMissedFile;                    // the user knows that it can't be opened
    std::chrono::milliseconds mPatience{5000};  // with a disk that doesn't answer
    const platform::FileInfo& GetRecordedFile() const { return mRecordedFile; }  // as the last recording left it
    void TellOfDisk() const;                                                     // why it is stuck
    TAudioFile* GetFile() const { return mFile.get(); }
    int32_t GetBitsPerSample() const;
    int32_t GetChannelCount() const;
    bool HandleEvent(int event, void* data) override;

    // ---- Audio thread
    // The sample at a position between frames; the caller moves the position on, and it comes back into the file when
    // it has wrapped. False when there is nothing (more) to play.
    bool ReadInterpolated(float& value, double& position, int32_t channel);
    bool IsAtHand(double position);  // else it will be soon, and is silent until then
    void WriteBlock(int32_t frames, const TSampleBlock& source, int32_t firstFrame);
    // Limits the samples in place, then writes them.
    void WriteClipped(int32_t frames, float* left, float* right, int32_t firstFrame);

private:
    static constexpr uint32_t kMostCommands = 20;
    static constexpr int32_t kPageFrames = 4096;
    static constexpr int32_t kPagesAhead = 32, kPagesAtStart = 8, kNumPages = kPagesAhead + kPagesAtStart + 2;
    static constexpr int32_t kNoPage = -1;
    static constexpr int32_t kRingFrames = 1 << 20;

    enum Failure : int32_t { kNoFailure, kDiskTooSlow, kNotWritten, kReported };
    // In frames of the ring.
    static constexpr int64_t kNoEnd = INT64_MAX;
    struct Take {
        std::atomic<int64_t> start = 0, end = 0;
        std::atomic<Failure> failure = kNoFailure;
    };
    struct Command {
        enum Code { kPlay, kReopen, kRecord, kEndRecording, kClose } mCode = kClose;
        const ZA::GP::FileName* mName = nullptr;
        int32_t mChannels = 0, mBits = 0, mSampleRate = 0;
        Take* mTake = nullptr;
    };
    // A stretch of the file, and the frame behind it.
    struct Page {
        std::atomic<int32_t> mNumber = kNoPage;
        float mSamples[2][kPageFrames + 1];
        LoopEnd mLoopEnd;  // of the file
    };

    bool IsQueueFull() const { return mNumRequested - mNumTaken >= kMostCommands; }
    void Request(const Command& command, bool now);
    void Run(const Command& command);
    void BeginPlayback(const ZA::GP::FileName& name, int32_t channelCount);
    void BeginRecording(const Command& command);
    void Close();
    void ReportFailure(Take& take);

    void StartDiskThread();
    bool EndDiskThread();  // false: it waits for the disk
    void ServeNow();

    const Page* FindPage(int32_t number);
    const Page* PinPage(int32_t number);
    void ReadAhead();
    void ReadPage(Page& page, int32_t number);
    void ReadFrames(int32_t from, int32_t frames, float* left, float* right);
    LoopEnd ReadLoopEnd();
    void Write(const float* const* source, int32_t firstFrame, int32_t frames);
    void WriteBehind(bool toTheEnd);
    const Take& GetTake() const { return mTakes[mNumTakes % kMostCommands]; }
    Take& GetTake() { return mTakes[mNumTakes % kMostCommands]; }
    void EndTake();

    Command mCommands[kMostCommands];
    std::atomic<uint64_t> mNumRequested = 0, mNumTaken = 0, mNumDone = 0;

    std::atomic<Mode> mMode = kIdle;
    std::atomic<float> mSampleRate = 44100;

    std::mutex mFileLock;  // around the file and what serves it, while there is a disk thread
    std::unique_ptr<TAudioFile> mFile;
    std::string mShownName;  // the file's: the system would ask the disk for it
    ZA::DSP::SampleFormatConverter mConvert;
    LoopEnd mLoopEnd;
    TAudioBuf* mRecordBlock = nullptr;
    std::string mWriteError;
    platform::FileInfo mRecordedFile;
    std::thread mDiskThread;
    std::future<void> mJob;
    std::condition_variable mJobEnded;
    std::atomic<bool> mIsJobOver = false;

    // They come with the first file that is played and stay, so the audio thread never finds them gone.
    std::unique_ptr<Page[]> mPages;
    std::atomic<const Page*> mPinnedPage = nullptr;  // the audio thread reads it: it isn't filled again
    std::atomic<int32_t> mPlayedPage = 0;
    std::atomic<int32_t> mLength = 0;
    std::atomic<int32_t> mStartPosition = 0;
    std::atomic<bool> mIsLooping = false;

    // Takes memory only when something is recorded.
    const std::unique_ptr<float[]> mRing[2] = {std::unique_ptr<float[]>(new float[kRingFrames]),
                                               std::unique_ptr<float[]>(new float[kRingFrames])};
    std::atomic<int64_t> mRingStart = 0, mRingEnd = 0;  // frames ever taken out and put in
    Take mTakes[kMostCommands];
    std::atomic<uint64_t> mNumTakes = 0;  // the last one may go on
    Take* mSavedTake = nullptr;           // that the file is for
};
