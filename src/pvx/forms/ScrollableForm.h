#pragma once
#include "pvx/controls/ScrollablePane.h"
#include "pvx/forms/Form.h"

namespace ZA::PVX {

// A form whose controls may cover more room than its host gives it. The frame is what the host sees and sizes; the
// form's own size is that of the content, which scrolls inside.
class ScrollableForm : public Form, public DETAIL::ScrollablePane {
public:
    using Size = ZA::UIA::Size;

    ScrollableForm();
    void Reveal(const TRect& rect);  // scrolls it to the middle unless it is in sight

    // Of the form.
    bool HandleEvent(int event, void* data) override;
    void SetSize(Size size) override;  // of the content
    Size GetSize() const override { return {mFrame.GetWidth(), mFrame.GetHeight()}; }
    void Resize(Size size) override;  // of the frame
    void SetDesignSize(Size size) override;
    bool GetOpaqueRegion(ZA::GP::Region& region) override;
    void Initialize() override;
    void Uninitialize() override;
    bool GetUpdateRegion(ZA::GP::Region& region, int32_t ignored = 0) override;
    bool Paint(ZA::UIA::Picture& picture, const ZA::GP::Region& region) override;
    void PointToScreen(TPoint& point) override;
    void PointToWindow(TPoint& point) override;
    void RectToScreen(TRect& rect) override;
    void RectToWindow(TRect& rect) override;
    Control* FindAutomationControlAt(int32_t x, int32_t y, int32_t& index) override;
    void ArrangeControls(Size /*oldSize*/) override {}

    // Of the pane.
    void SetFocus() override;
    bool HasFocus() override { return mPaneHoldsMouse; }
    void ReleaseFocus() override;
    void StartTimer(int32_t /*key*/, int32_t /*period*/) override {}  // every tick comes anyway
    void StopTimer(int32_t /*key*/) override {}
    Size GetContentSize() override { return GetDesignSize(); }
    void Layout() override;
    void Redraw() override { InvalidateAll(); }
    bool LoadPartPicture(int32_t part, uint32_t id) override;

protected:
    bool IsInView(TRect rect) const override;

    TRect mFrame = {0, 0, 200, 150};

private:
    void LeaveControls(const void* mouse);
    bool SendToContent(int event, void* data, int32_t& x, int32_t& y);

    bool mPaneHoldsMouse = false;
};

}  // namespace ZA::PVX
