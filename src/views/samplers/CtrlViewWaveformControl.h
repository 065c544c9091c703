#pragma once

#include "model/records/DisplayViewData.h"
#include "views/editors/SampleWaveformControl.h"

// The sound in the panel view of a sampler or a tape deck, with the marks of its loop. Without scroll bars it shows
// all of it; with them the record keeps the zoom.
class CtrlViewWaveformControl : public SampleWaveformControl {
public:
    explicit CtrlViewWaveformControl(WaveformViewData& record) : mRecord(record) {}

    void UpdatePlayPositions();  // on every tick

    float GetZoom() const override;
    void SetZoom(float zoom) override;
    float GetVerticalZoomPosition() const override;
    void SetVerticalZoomPosition(float position) override;
    bool HandleEvent(int event, void* data) override;

    static int32_t ToFrame(float position);  // -1 for none

protected:
    void DrawOverlay(Picture& picture) override;

private:
    WaveformViewData& mRecord;
    int32_t mLoopStart = -1, mLoopEnd = -1;
};
