#include "media/samples/TSampleBlock.h"

#include <algorithm>
#include <stdexcept>

void TSampleBlock::Init(int32_t count, int32_t slots, int32_t rate, int32_t numFrames) {
    Release();
    if (slots < 1 || slots > kMaxChannels || count > slots || numFrames < 0) throw std::length_error("No such block");
    channelSlots = slots;
    sampleRate = rate;
    try {
        for (int32_t c = 0; c < count; ++c) mOwn[c] = new float[numFrames]();
    } catch (...) {
        Release();
        throw;
    }
    std::copy(mOwn, mOwn + kMaxChannels, channels);
    channelCount = count;
    frames = validFrames = numFrames;
}

void TSampleBlock::Release() {
    for (int32_t c = 0; c < kMaxChannels; ++c) {
        delete[] mOwn[c];
        mOwn[c] = channels[c] = nullptr;
    }
    frames = validFrames = channelCount = channelSlots = 0;
}

void TSampleBlock::Redirect(int32_t channel, float* samples) { channels[channel] = samples; }

void TSampleBlock::RestoreChannelPointers() { std::copy(mOwn, mOwn + kMaxChannels, channels); }

void TSampleBlock::ClearChannel(int32_t channel, int32_t count, int32_t startFrame) {
    if (channels[channel]) std::fill_n(channels[channel] + startFrame, count < 0 ? frames - startFrame : count, 0.0f);
}

void ClipSampleBlock(TSampleBlock& block, int32_t channels, int32_t frames) {
    for (int32_t c = 0; c < channels; ++c)
        std::transform(block.channels[c], block.channels[c] + frames, block.channels[c], ClipSample);
}
