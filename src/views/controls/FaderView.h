#pragma once

#include "model/records/ControlViewData.h"
#include "views/controls/SkinableCtrlView.h"

// A knob or a fader. One pixel of the mouse is one position of the value, whatever the control's size.
class FaderView : public SkinableCtrlView {
public:
    explicit FaderView(FaderViewData& record);

    bool IsTransparent() const override;
    bool GetOpaqueRegion(ZA::GP::Region& region) override;
    CtrlViewData* GetViewData() const override { return &mRecord; }
    void Draw(ViewPainter& painter, const TRect& dirty) override;
    void Layout() override;
    bool IsDraggedFrom(TPoint point) const override;
    bool OnLeftDown(MouseButtonEventData& mouse) override;
    bool OnLeftUp(MouseButtonEventData& mouse) override;
    bool OnMouseMove(MouseEventData& mouse) override;

protected:
    void LayoutControlArea() override;

private:
    // The parts of a fader across and along its travel.
    struct Sizes {
        int32_t horizontalHandle, verticalHandle;  // pictures
        int32_t head, groove, handle;
    };
    static const Sizes* GetSizes(int32_t style);  // null for a custom one

    bool IsKnob() const { return mRecord.GetStyle() == 0; }
    bool IsHorizontal() const { return !IsKnob() && mRecord.GetHorizontal(); }
    bool HasFrames() const { return GetFrameCount() > 1; }
    void LayoutKnob();
    void LayoutFader();
    void TakeSkinSizes();
    int32_t GetResolution() const;
    void FindHandle();
    void DrawVertical(ViewPainter& painter);
    void DrawHorizontal(ViewPainter& painter);
    void DrawVerticalGroove(ViewPainter& painter, int32_t right, int32_t centre);
    void DrawHorizontalGroove(ViewPainter& painter, const TRect& groove, int32_t centre);
    int32_t GetTick(int32_t index) const;

    FaderViewData& mRecord;
    int32_t mPosition = 0;
    int32_t mHandleOffset = 0;  // frame, or pixels along the travel
    int32_t mGrabOffset = 0;
    int32_t mTravel = 1;  // frames, or pixels
    int32_t mGrooveWidth = 0;
    int32_t mHead = 0;  // how far the handle reaches beyond the groove
    int32_t mHandleLength = 0;
    int32_t mScaleWidth = 2;
    int32_t mScaleGap = 0;
};
