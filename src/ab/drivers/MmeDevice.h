#pragma once
#include "ab/drivers/DriverDevice.h"
#include "gp/Thread.h"
#include "platform/wave/WaveSystem.h"

// An output of the machine's wave system, with any of its inputs beside it. Blocks are as long as one buffer of the
// output, and a thread of its own runs them.
class MmeDevice : public DriverDevice {
public:
    MmeDevice(int32_t output, const std::string& outputName);
    ~MmeDevice() override;

    int32_t Acquire(bool on) override;
    bool IsAcquired() const override { return mIsAcquired; }
    int32_t Prime(bool on) override;
    bool IsPrimed() const override { return mIsStreaming; }
    bool IsPresent() override;

private:
    class StreamThread : public ZA::GP::Thread {
    public:
        explicit StreamThread(MmeDevice& device) : Thread(3), mDevice(device) {}
        void Run() override { mDevice.ThreadRun(); }

    private:
        MmeDevice& mDevice;
    };

    void AddProperties();
    int32_t Start();
    void Stop();
    int32_t SetInputDevice(const void* buffer, int32_t size);
    void AskAbilities();
    void MakePorts();
    void MakeBuffers();

    // Releases the device, changes what it stands on, and has it where it was.
    int32_t Restart(const std::function<void()>& change);
    int32_t ToFrames(const void* milliseconds) const;

    void ThreadRun();
    void ReadInput();
    void WriteOutput();

    const int32_t mOutputDevice;
    int32_t mInputDevice = -1;
    const std::string mName;
    std::string mInputName;
    int32_t mSampleRate = 44100;
    int32_t mOutputFrames = 4096;
    int32_t mInputFrames = 4096;  // how much of the input is kept waiting, so that none is ever missing
    std::vector<int32_t> mRates;
    int32_t mOutputChannels = 2;
    int32_t mInputChannels = 0;
    std::vector<PortDescriptor> mPorts;  // the inputs first
    bool mIsAcquired = false;

    std::vector<float> mFloats;  // what the block's buffers point at
    std::vector<int16_t> mInputSamples;
    std::vector<int16_t> mOutputSamples;
    bool mIsInputRunning = false;
    std::unique_ptr<platform::WaveOutput> mpOutput;
    std::unique_ptr<platform::WaveInput> mpInput;
    StreamThread mThread{*this};
    std::atomic<bool> mIsStreaming = false;
    std::atomic<bool> mIsStopping = false;
};
