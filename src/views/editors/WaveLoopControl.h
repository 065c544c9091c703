#pragma once

#include <tuple>

#include "model/Forward.h"
#include "uia/Events.h"
#include "views/editors/SampleWaveformControl.h"

// The sample of a map's current zone, with a loop to drag. The right button lays a new one.
class WaveLoopControl : public SampleWaveformControl {
public:
    enum Notice : int32_t {
        kDragEnded,
        kLoopMoved,
        kLoopStartChanged,
        kLoopEndChanged,
        kDoubleClicked = 5,
        kSampleStartChanged,
        kSampleEndChanged
    };
    static constexpr int32_t kShortest = 4;  // frames from a start to its end

    WaveLoopControl();

    void SetMap(TAudioFileMap* map);  // may be null
    bool FollowEntry();               // true when the zone or its sample is another one now

    float GetZoom() const override;
    void SetZoom(float zoom) override;
    float GetVerticalZoomPosition() const override;
    void SetVerticalZoomPosition(float position) override;

    bool HandleEvent(int event, void* data) override;
    bool Paint(Picture& picture, const ZA::GP::Region& region) override;

protected:
    void DrawOverlay(Picture& picture) override;

private:
    enum Handle : int32_t { kNoHandle, kLoopEnd, kLoopStart, kWholeLoop, kNewLoop, kSampleStart, kSampleEnd };
    struct Span {
        int32_t start = 0, end = 0;
        bool operator==(const Span&) const = default;
    };

    TAudioFileMapEntry* GetEntry() const;
    bool ShowsLoop() const;
    TRect GetLoopRect() const;  // empty when there is none to show
    Handle HitTest(TPoint point) const;
    bool OnButton(const ZA::UIA::MouseButtonEventData& mouse);
    void DragTo(int32_t x);
    bool EndDrag();

    TAudioFileMap* mpMap = nullptr;
    // The zone that shows, only compared: its place and sample, since Undo puts another object there.
    std::tuple<const TAudioFileMap*, const TAudioFileBuf*, int32_t> mShown;
    Handle mDragHandle = kNoHandle;
    int32_t mDragStartX = 0;
    Span mDragged;  // the loop or the sample's range, when the drag began
};
