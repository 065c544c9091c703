#pragma once

#include "views/editors/SamplerClient.h"

// The page of the sample map editor that shows the zones over keys and velocities.
class MatrixMappingForm : public SamplerClient {
public:
    enum ControlId : int32_t { kMatrix = 1, kOptions, kInfo };

    using SamplerClient::SamplerClient;

    void ShowEntry(bool scroll) override;
    bool OnControlEvent(int32_t id, int32_t event, void* data) override;

private:
    enum Option : int32_t { kAutoMoveRootKey, kShowSampleNames, kIgnoreRootKey };

    void OnLoaded() override;
    void OnMatrixNotice(int32_t notice, const void* data);
};
