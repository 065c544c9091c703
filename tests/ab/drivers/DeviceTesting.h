#pragma once

#include <atomic>

#include "ab/drivers/DriverDevice.h"

inline int32_t Get(DriverDevice& device, const char* name) {
    int32_t value = -1;
    int32_t size = 4;
    device.GetProperty(name, &value, size);
    return value;
}

inline int32_t Set(DriverDevice& device, const char* name, int32_t value) {
    return device.SetProperty(name, &value, 4);
}

struct Notifier : DeviceNotifier {
    void SampleRateChanged(int32_t rate) override { newRate = rate; }
    void ResetRequested() override { resets++; }
    void DeviceLost() override { lost = true; }
    std::atomic<int32_t> newRate = 0;
    std::atomic<int32_t> resets = 0;
    std::atomic<bool> lost = false;
};
