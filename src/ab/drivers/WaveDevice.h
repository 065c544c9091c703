#pragma once
#include "ab/drivers/DriverDevice.h"
#include "platform/wave/WaveSystem.h"

// An output of the machine's wave system with any of its inputs beside it: what all ways to play through one share.
// Samples are 16 bits wide outside and floats inside.
class WaveDevice : public DriverDevice {
public:
    int32_t Acquire(bool on) override;
    bool IsAcquired() const override { return mIsAcquired; }
    int32_t Prime(bool on) override;
    bool IsPrimed() const override { return mIsStreaming; }
    bool IsPresent() override;
    bool CanStart() override;

protected:
    enum DriverType : int32_t { kMme = 2, kDirectSound = 3 };

    WaveDevice(DriverType type, int32_t output, const std::string& outputName);

    virtual int32_t Start() = 0;  // an acquired device; sets mIsStreaming
    virtual void Stop() = 0;      // in whatever state it is

    // For Start. They show a message and answer null when the device can't be had.
    std::unique_ptr<platform::WaveOutput> OpenOutput(int32_t frames);
    std::unique_ptr<platform::WaveInput> OpenInput(int32_t frames);

    void MakeBuffers(int32_t frames);  // what the block points at, silent
    void ConvertInput(const int16_t* samples, int32_t offset, int32_t frames);
    void ConvertOutput(int16_t* samples, int32_t offset, int32_t frames) const;
    void ReportLoss();  // on the thread that streams, which ends then

    // Stops the stream, changes what it stands on, and has it where it was.
    int32_t Restart(const std::function<void()>& change);

    // A number that people may change.
    void AddNumber(const char* name, bool isWritable, std::function<int32_t()> get, std::function<void(int32_t)> set);
    Property& AddWhenAcquired(const char* name, Property property);  // it answers nothing otherwise

    const DriverType mType;
    const std::string mPrefix;
    const std::string mName;
    const int32_t mOutputDevice;
    int32_t mInputDevice = -1;
    int32_t mSampleRate = 44100;
    int32_t mOutputChannels = 2;
    int32_t mInputChannels = 0;
    std::vector<PortDescriptor> mPorts;  // the inputs first
    std::atomic<bool> mIsStreaming = false;

private:
    void AddProperties();
    void AskOutput();
    void AskInput();
    void SetSampleRate(int32_t rate);
    void MakePorts();
    std::string GetInputName(int32_t device) const;
    int32_t SetPorts(const void* buffer, int32_t size, bool setActive);
    int32_t SetInputDevice(const void* buffer, int32_t size);

    std::vector<int32_t> mRates;
    bool mIsAcquired = false;
    std::vector<float> mFloats;
};
