#pragma once

#include "model/records/MouseareaCtrlData.h"
#include "views/pads/PadView.h"

// A rectangle above the other controls that tells its module all about the mouse. It is seen as an outline at most,
// and as a grey veil while the panel is edited.
class MouseareaView : public PadView {
public:
    explicit MouseareaView(MouseareaViewData& record) : PadView(record), mRecord(record) {}

    bool HandleEvent(int event, void* data) override;
    void Invalidate(uint32_t flags = 0) override;
    bool Paint(ZA::UIA::Picture& picture, const ZA::GP::Region& region) override;
    void Draw(ViewPainter& painter, const TRect& dirty) override { DrawLabel(painter, dirty); }
    void Layout() override;
    bool OnLeftDouble(MouseButtonEventData& mouse) override;

protected:
    bool IsFieldOpaque() const override { return false; }
    int32_t GetFrameMargin() const override { return 0; }
    bool IsIncremental() const override { return GetOptions().mIncremental; }
    void SendPoint(TPoint point) override;
    void SendButton(int32_t button, bool isHeld) override;
    void LayoutControlArea() override;

private:
    enum Output : int32_t { kPixelX = 2, kPixelY, kLeft, kRight, kCentre, kDouble };
    enum Outline : int32_t { kNoOutline, kRectangle, kBar };

    const MouseareaCtrlData& GetOptions() const;
    bool IsActive() const;
    bool OnOtherButton(MouseButtonEventData& mouse);
    bool PassDown(MouseButtonEventData& mouse);

    MouseareaViewData& mRecord;
};
