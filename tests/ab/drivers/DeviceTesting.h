/*
 * Shared helpers for the device tests: short access to four-byte properties, a notifier that
 * remembers what it was told, and a driver without a card. TestDriver announces itself in current
 * when a device creates it; the device then calls Start, and the test calls Run to push a block
 * through the client.
 */
#pragma once

#include <atomic>

#include "ab/drivers/DriverDevice.h"
#include "platform/wave/StreamDriver.h"

// Drops the status, so a test for an error has to call GetProperty itself.
inline int32_t Get(DriverDevice& device, const char* name) {
    int32_t value = -1;
    int32_t size = 4;
    device.GetProperty(name, &value, size);
    return value;
}

inline int32_t Set(DriverDevice& device, const char* name, int32_t value) {
    return device.SetProperty(name, &value, 4);
}

// The fields are atomic because a device may report from a thread other than the test's.
struct Notifier : DeviceNotifier {
    void SampleRateChanged(int32_t rate) override { newRate = rate; }
    void DeviceLost() override { lost = true; }
    std::atomic<int32_t> newRate = 0;
    std::atomic<bool> lost = false;
};

// A driver whose blocks the test runs.
struct TestDriver : platform::StreamDriver {
    explicit TestDriver(platform::StreamDriverClient& client) : client(client) { current = this; }
    ~TestDriver() override { current = nullptr; }
    int32_t CountChannels(bool isOutput) override { return isOutput ? 4 : 2; }
    std::string GetChannelName(bool isOutput, int32_t channel) override {
        return (isOutput ? "Out " : "In ") + std::to_string(channel + 1);
    }
    int32_t GetBlockLength() override { return 64; }
    int32_t GetSampleRate() override { return 96000; }
    int32_t GetLatency(bool) override { return 960; }
    bool Start(const std::vector<bool>& newInputs, const std::vector<bool>& newOutputs) override {
        inputs = newInputs;
        outputs = newOutputs;
        return true;
    }
    void Stop() override {}

    // One block; answers the first sample of each output.
    std::vector<float> Run(int32_t frames) {
        // Outputs lie one after another, channel i from i * frames on. They start as zeros, so a
        // channel that isn't enabled answers 0. Start must have come first, as the lists are empty
        // until then.
        std::vector<float> in(frames, 0.25f), out(frames * 4);
        const float* from[2] = {inputs[0] ? in.data() : nullptr, inputs[1] ? in.data() : nullptr};
        float* to[4];
        for (int32_t i = 0; i < 4; i++) to[i] = outputs[i] ? &out[i * frames] : nullptr;
        client.OnBlock(from, to, frames);
        return {out[0], out[frames], out[2 * frames], out[3 * frames]};
    }

    platform::StreamDriverClient& client;
    std::vector<bool> inputs, outputs;
    // Null while no driver exists, since static storage starts as zero.
    static inline TestDriver* current;
};
