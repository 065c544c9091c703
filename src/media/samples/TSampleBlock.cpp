/*
 * Allocates, frees and clips blocks of float samples.
 */
#include "media/samples/TSampleBlock.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

// Anything held before is freed first, even when the arguments are then refused. The new arrays
// start as silence.
void TSampleBlock::Init(int32_t count, int32_t slots, int32_t rate, int32_t numFrames) {
    Release();
    if (slots < 1 || slots > kMaxChannels || count > slots || numFrames < 0) throw std::length_error("No such block");
    channelSlots = slots;
    sampleRate = rate;
    try {
        for (int32_t c = 0; c < count; ++c) channels[c] = new float[numFrames]();
    } catch (...) {
        Release();
        throw;
    }
    // The count is set only once every array exists. Release goes through all the pointers
    // whatever the count, so it also frees a half-built block.
    channelCount = count;
    frames = validFrames = numFrames;
}

void TSampleBlock::Release() {
    for (float*& samples : channels) delete[] std::exchange(samples, nullptr);
    frames = validFrames = channelCount = channelSlots = 0;
}

void ClipSampleBlock(TSampleBlock& block, int32_t channels, int32_t frames) {
    for (int32_t c = 0; c < channels; ++c)
        std::transform(block.channels[c], block.channels[c] + frames, block.channels[c], ClipSample);
}
