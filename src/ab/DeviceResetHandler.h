#pragma once
#include <atomic>
#include <cstdint>

#include "ab/drivers/DriverDevice.h"
#include "uia/EventTarget.h"

struct TimerEntry;

namespace ZA::AB {

class DeviceBridge;

// Hears what devices ask for on their own threads, and lets the bridge do it on the GUI thread.
class DeviceResetHandler : public DeviceNotifier, public ZA::UIA::EventTarget {
public:
    explicit DeviceResetHandler(DeviceBridge& bridge);
    ~DeviceResetHandler() override;

    void SampleRateChanged(int32_t rate) override { mNewRate = rate; }
    void DeviceLost() override { mDeviceLost = true; }

    bool HandleEvent(int event, void* data) override;

    int32_t TakeNewRate() { return mNewRate.exchange(0); }  // 0: none
    bool TakeLoss() { return mDeviceLost.exchange(false); }

private:
    DeviceBridge& mBridge;
    std::atomic<int32_t> mNewRate = 0;
    std::atomic<bool> mDeviceLost = false;
};

}  // namespace ZA::AB
