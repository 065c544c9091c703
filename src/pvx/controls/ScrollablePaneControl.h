#pragma once
#include "pvx/controls/Control.h"
#include "pvx/controls/ScrollDrag.h"
#include "uia/Size.h"

namespace ZA::PVX {

// Base of controls that draw scrolling content of their own: plain flat scroll bars inside the control's rectangle. A
// subclass draws its content in the view rectangle, moved by the scroll offsets, which are 0 or negative.
class ScrollablePaneControl : public Control {
public:
    using Size = ZA::UIA::Size;

    virtual Size GetContentSize() = 0;
    virtual int32_t GetLineStep() { return 1; }

    // For zooming: thumbs dragged with Ctrl by a fraction of the view, and the plus and minus buttons. True redraws.
    virtual bool DragScaleHorizontal(float /*fraction*/) { return false; }
    virtual bool DragScaleVertical(float /*fraction*/) { return false; }
    virtual bool OnHorizontalPlus() { return false; }
    virtual bool OnHorizontalMinus() { return false; }
    virtual bool OnVerticalPlus() { return false; }
    virtual bool OnVerticalMinus() { return false; }
    virtual void EndDragScale() {}

    void Layout();
    void SetScrollPosition(int32_t x, int32_t y);            // clamped; the caller redraws
    void GetViewRatios(float& horizontal, float& vertical);  // the shown part of the content
    const TRect& GetViewRect() const { return mViewRect; }
    TPoint GetScrollPosition() const { return mScroll; }
    int32_t GetBarSpace() const { return mBarSize + mGap; }

    bool HandleEvent(int event, void* data) override;
    void AttachToForm(Form* form) override;
    void Draw(ZA::UIA::Picture& picture) override;  // the bars, after the content

protected:
    void CancelMouse();  // the window took the mouse away

    int32_t mBarSize = 12;
    int32_t mGap = 3;  // around the view
    uint32_t mBackgroundColour = 0xffd0d0e0;
    uint32_t mBarColour = 0xff516861;
    bool mAlwaysHorizontal = false;
    bool mAlwaysVertical = false;
    bool mHorizontalShown = false;
    bool mVerticalShown = false;
    bool mHorizontalButtons = false;
    bool mVerticalButtons = false;
    float mFineFactorHorizontal = 0.1f;
    float mFineFactorVertical = 0.1f;
    int32_t mWheelMode = 1;  // 1: Shift scrolls sideways; 0: the reverse
    TRect mViewRect;
    TPoint mScroll;

private:
    enum Button : int32_t { kHorizontalMinus, kHorizontalPlus, kVerticalMinus, kVerticalPlus, kNumButtons };
    static constexpr int32_t kPagingTimer = 2;
    static constexpr int32_t kPagingDelay = 15;  // ticks, so that a slow click turns one page
    static constexpr int32_t kPagingPeriod = 5;

    void DrawBar(ZA::UIA::Picture& picture, bool vertical);
    void DrawButton(ZA::UIA::Picture& picture, int32_t button);
    bool HasButton(int32_t button) const { return button >= kVerticalMinus ? mVerticalButtons : mHorizontalButtons; }
    bool OnMouseDown(TPoint point, uint32_t modifiers);
    bool PressBar(bool vertical, TPoint point, uint32_t modifiers);
    bool OnMouseUp(TPoint point);
    bool OnMouseDrag(TPoint point, uint32_t modifiers);
    void OnWheel(const void* data);
    void RepeatPage();
    void EndPaging();

    TRect mTracks[2];  // horizontal, vertical; as last drawn
    TRect mThumbs[2];
    TRect mButtons[kNumButtons];
    bool mPressed[kNumButtons] = {};
    bool mDragging[2] = {};
    DETAIL::ScrollDrag mDrag;
    bool mPaging = false;
    TPoint mPageStep;
    TPoint mClick;
    int32_t mRepeatCountdown = 0;
};

}  // namespace ZA::PVX
