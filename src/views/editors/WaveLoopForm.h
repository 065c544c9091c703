#pragma once

#include "views/editors/SamplerClient.h"

// The loop editor: the current zone's sample with its loop, and how the selected zones are played.
class WaveLoopForm : public SamplerClient {
public:
    enum ControlId : int32_t {
        kWave = 1,
        kPhaseAlign = 3,
        kPhaseAlignCaption = 6,
        kLoopStart = 8,
        kLoopEnd = 9,
        kLoopStartCaption = 21,
        kLoopEndCaption = 22,
        kSampleRate = 26,
        kLength = 27,
        kLoopOn = 32,
        kBackward = 33,
        kAlternate = 34,
        kLoopInRelease = 35
    };

    using SamplerClient::SamplerClient;

    void ShowEntry(bool scroll) override;
    bool OnControlEvent(int32_t id, int32_t event, void* data) override;

private:
    void OnLoaded() override;
    bool Offers(int32_t id) const;
    void ShowFormat();
    void SetLoopPoint(int32_t id, int32_t frame);
    void SetFlagOfSelected(int32_t id, bool on);
};
