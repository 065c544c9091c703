#pragma once

#include "views/editors/SamplerClient.h"

// Tune, gain and pan of the current zone, as far as its sampler has them.
class SampleParamsForm : public SamplerClient {
public:
    enum ControlId : int32_t { kTune = 3, kGain, kPan };

    using SamplerClient::SamplerClient;

    void ShowEntry(bool scroll) override;
    bool OnControlEvent(int32_t id, int32_t event, void* data) override;

private:
    void OnLoaded() override { Listen({kTune, kGain, kPan}); }
};
