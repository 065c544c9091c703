#pragma once
#include "ab/drivers/WaveDevice.h"
#include "gp/Thread.h"

// Plays buffer by buffer: a block is as long as one buffer of the output, and a thread of its own runs them.
class MmeDevice : public WaveDevice {
public:
    MmeDevice(int32_t output, const std::string& outputName);
    ~MmeDevice() override;
    Rank GetRank() override;

private:
    class StreamThread : public ZA::GP::Thread {
    public:
        explicit StreamThread(MmeDevice& device) : Thread(3), mDevice(device) {}
        void Run() override { mDevice.ThreadRun(); }

    private:
        MmeDevice& mDevice;
    };

    int32_t Start() override;
    void Stop() override;
    void ThreadRun();
    void ReadInput();
    void AddLengths(const char* latency, const char* bufferSize, int32_t& frames);

    int32_t mOutputFrames = 4096;
    int32_t mInputFrames = 4096;  // how much of the input is kept waiting, so that none is ever missing
    std::vector<int16_t> mInputSamples;
    std::vector<int16_t> mOutputSamples;
    bool mIsInputRunning = false;
    std::unique_ptr<platform::WaveOutput> mpOutput;
    std::unique_ptr<platform::WaveInput> mpInput;
    StreamThread mThread{*this};
    std::atomic<bool> mIsStopping = false;
};
