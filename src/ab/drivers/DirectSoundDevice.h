#pragma once
#include "ab/drivers/WaveDevice.h"
#include "gp/Thread.h"
#include "platform/wave/WaveLoop.h"

// Plays through a piece of sound that goes round. A timer writes ahead of what is heard as far as the latency allows,
// and runs a block whenever a whole one has gone out: a late block is heard as a repetition, not as a gap.
class DirectSoundDevice : public WaveDevice {
public:
    DirectSoundDevice(int32_t output, const std::string& outputName);
    ~DirectSoundDevice() override;

private:
    class TimerThread : public ZA::GP::Thread {
    public:
        explicit TimerThread(DirectSoundDevice& device) : Thread(3), mDevice(device) {}
        void Run() override { mDevice.RunTimer(); }

    private:
        DirectSoundDevice& mDevice;
    };

    void AddLatency(const char* name, std::atomic<int32_t>& milliseconds, int32_t extra, bool isWritable);
    int32_t Start() override;
    void Stop() override;
    void RunTimer();
    void OnTimer();
    int32_t PlayFree() const;
    int32_t ToFrames(int32_t milliseconds) const {
        return static_cast<int32_t>(milliseconds * int64_t{mSampleRate} / 1000);
    }
    int32_t ToMilliseconds(int32_t frames) const { return static_cast<int32_t>(frames * int64_t{1000} / mSampleRate); }
    int32_t GetBlockLength() const;

    std::atomic<int32_t> mOutputLatency = 30;  // milliseconds
    std::atomic<int32_t> mInputLatency = 50;
    int32_t mBlockFrames = 0;
    int32_t mRemaining = 0;  // frames of the present block that haven't gone out yet
    int32_t mWritePosition = 0;
    int32_t mReadPosition = 0;
    bool mIsRunning = false;  // from when the input has gathered its latency
    std::vector<int16_t> mSamples;
    std::unique_ptr<platform::WaveLoop> mpLoop;
    TimerThread mThread{*this};
    std::atomic<bool> mIsStopping = false;
};
