#pragma once
#include <atomic>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "platform/wave/WaveSystem.h"

namespace platform {

// Two pieces of sound that go round: one is played again and again, into the other the input is written. Whoever
// uses them stays ahead of the one position and behind the other. Positions are in frames.
class WaveLoop {
public:
    static constexpr int32_t kStep = 256;  // frames that move at once

    // The input may be missing. Both have buffers of kStep frames.
    WaveLoop(std::unique_ptr<WaveOutput> output, std::unique_ptr<WaveInput> input, int32_t outputChannels,
             int32_t inputChannels, int32_t length);
    ~WaveLoop();

    bool HasInput() const { return mpInput != nullptr; }
    int32_t GetLength() const { return mLength; }
    int32_t GetPlayPosition() const { return mPlayPosition; }
    int32_t GetRecordPosition() const { return mRecordPosition; }
    bool IsLost() const { return mIsLost; }

    void Write(int32_t position, const int16_t* samples, int32_t frames);
    void Read(int32_t position, int16_t* samples, int32_t frames);

private:
    struct Round {
        void Copy(int32_t position, int32_t frames, int32_t length, int16_t* out, const int16_t* in);
        std::vector<int16_t> samples;
        int32_t channels;
    };
    void Run();

    const std::unique_ptr<WaveOutput> mpOutput;
    const std::unique_ptr<WaveInput> mpInput;
    const int32_t mLength;
    std::mutex mMutex;
    Round mPlayed;
    Round mRecorded;
    std::atomic<int32_t> mPlayPosition = 0;
    std::atomic<int32_t> mRecordPosition = 0;
    std::atomic<bool> mIsLost = false;
    std::atomic<bool> mIsStopping = false;
    std::thread mThread;
};

}  // namespace platform
