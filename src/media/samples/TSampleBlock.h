#pragma once

#include <cstdint>

// A short block of float samples, one array per channel, for audio that is handed on in blocks.
class TSampleBlock {
public:
    static constexpr int32_t kMaxChannels = 16;

    TSampleBlock() = default;
    ~TSampleBlock() { Release(); }
    TSampleBlock(const TSampleBlock&) = delete;
    TSampleBlock& operator=(const TSampleBlock&) = delete;

    int32_t frames = 0;
    int32_t validFrames = 0;
    int32_t channelCount = 0;
    int32_t sampleRate = 0;
    int32_t channelSlots = 0;
    float* channels[kMaxChannels] = {};

    // Throws when there is no memory, or for more channels than slots.
    void Init(int32_t channelCount, int32_t channelSlots, int32_t sampleRate, int32_t frames);
    void Release();
};

// To what 16 bits can hold. What is no number is silent.
inline float ClipSample(float sample) {
    constexpr float kLargest = 32767.0f / 32768;
    return sample > kLargest ? kLargest : sample < -kLargest ? -kLargest : sample == sample ? sample : 0;
}
void ClipSampleBlock(TSampleBlock& block, int32_t channels, int32_t frames);
