#pragma once
#include <memory>

#include "ab/ImpBase.h"

namespace ZA::AB {

// A front with a bridge of its own, whose channel maps say which device channel serves which slot.
class ImpZSA : public ImpBase {
public:
    ImpZSA();
    ~ImpZSA() override;

    void Exit() override { Close(); }
    float** MapOutputBuffers(float** buffers, int32_t count) override;
    float** MapInputBuffers(float** buffers, int32_t count) override;

    bool mOffersDriverType[10];  // in the setup dialog

private:
    float** MapBuffersByChannel(float** mapped, float** buffers, int32_t count, bool output);

    std::unique_ptr<DeviceBridge> mpOwnBridge;
};

}  // namespace ZA::AB
