#include "ab/ImpZSA.h"

#include <algorithm>

#include "ab/DeviceBridge.h"

namespace ZA::AB {

ImpZSA::ImpZSA() : mpOwnBridge(std::make_unique<DeviceBridge>(this)) {
    mpBridge = mpOwnBridge.get();
    std::fill(std::begin(mOffersDriverType), std::end(mOffersDriverType), true);
}

ImpZSA::~ImpZSA() {
    mpBridge->SetMute(true);
    mpBridge->ForgetClient();
    mpBridge = nullptr;
}

float** ImpZSA::MapBuffersByChannel(float** mapped, float** buffers, int32_t count, bool output) {
    const int32_t* channels = output ? mpBridge->GetActiveOutputChannels() : mpBridge->GetActiveInputChannels();
    const int32_t numSlots = std::min(output ? GetNumOutputs() : GetNumInputs(), kNumSlots);
    for (int32_t slot = 0; slot < numSlots; ++slot) {
        mapped[slot] = nullptr;
        const int32_t channel = mpBridge->GetMappedChannel(output, slot);
        if (channel < 0 || mpBridge->IsChannelMuted(output, slot)) continue;
        const int32_t* found = std::find(channels, channels + count, channel);
        if (found != channels + count) mapped[slot] = buffers[found - channels];
    }
    return mapped;
}

float** ImpZSA::MapOutputBuffers(float** buffers, int32_t count) {
    return MapBuffersByChannel(mOutputBuffers, buffers, count, true);
}

float** ImpZSA::MapInputBuffers(float** buffers, int32_t count) {
    return MapBuffersByChannel(mInputBuffers, buffers, count, false);
}

}  // namespace ZA::AB
