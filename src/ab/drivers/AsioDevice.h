#pragma once
#include "ab/drivers/DriverDevice.h"
#include "platform/wave/StreamDriver.h"

// A driver that calls for every block itself. Its samples are floats, its blocks as long as the driver wants them.
class AsioDevice : public DriverDevice, private platform::StreamDriverClient {
public:
    explicit AsioDevice(platform::StreamDriverEntry driver);
    ~AsioDevice() override;

    int32_t Acquire(bool on) override;
    bool IsAcquired() const override { return mIsAcquired; }
    int32_t Prime(bool on) override;
    bool IsPrimed() const override { return mIsStreaming; }
    bool IsPresent() override;
    Rank GetRank() override;

private:
    void OnBlock(const float* const* inputs, float* const* outputs, int32_t frames) override;
    void OnSampleRate(int32_t rate) override;
    void OnDriverLost() override;

    void AddProperties();
    void MakePorts();
    void MakeBuffers(int32_t frames);
    int32_t StartStream();
    int32_t SetPorts(const void* buffer, int32_t size, bool active, bool enabled);
    int32_t GetLatency() const;
    int32_t CountPorts(bool isOutput) const { return mpDriver->CountChannels(isOutput); }

    const platform::StreamDriverEntry mEntry;
    std::shared_ptr<platform::StreamDriver> mpDriver;  // none when it was lost
    bool mIsAcquired = false;
    std::vector<PortDescriptor> mPorts;  // the inputs first
    std::vector<float> mInputFloats;
    std::atomic<bool> mIsStreaming = false;
    std::atomic<bool> mIsLost = false;
};
