/*
 * Joins a control and a scrollable pane into one object. Events and layout go from the control to
 * the pane; what the pane asks for, such as focus, timers, redrawing and pictures, is answered by
 * the control.
 */
#pragma once

#include "pvx/controls/Control.h"
#include "pvx/controls/ScrollablePane.h"

// A control with two scroll bars whose buttons zoom.
class ZoomPaneControl : public ZA::PVX::Control, public ZA::PVX::DETAIL::ScrollablePane {
public:
    using Picture = ZA::UIA::Picture;

    ZoomPaneControl();
    void TakeLookOfWindows();  // in place of plain bars

    bool HandleEvent(int event, void* data) override { return HandlePaneEvent(event, data); }
    void SetRect(const TRect& rect) override;
    void AttachToForm(ZA::PVX::Form* form) override;
    void DetachFromForm() override;

    // The base is named here and below because a plain call would come back to this override
    // without end.
    void SetFocus() override { Control::SetFocus(); }
    bool HasFocus() override { return Control::HasFocus(); }
    void ReleaseFocus() override;
    void StartTimer(int32_t key, int32_t period) override { AddTimer(key, period); }
    void StopTimer(int32_t key) override { RemoveTimer(key); }
    // Nothing to scroll until a derived class gives its real size.
    Size GetContentSize() override { return {}; }
    void Redraw() override { Invalidate(); }
    bool LoadPartPicture(int32_t part, uint32_t id) override { return SetItemPicture(mParts[part].item, id); }

protected:
    static constexpr uint32_t kEditorGround = 0xff56554b;

    static void Fill(Picture& picture, const TRect& rect, uint32_t colour);
    static int32_t Overshoot(int32_t at, int32_t start, int32_t end);  // the scrolling that brings it inside
};
