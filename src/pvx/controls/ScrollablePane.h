#pragma once
#include <array>
#include <cstdint>

#include "gp/Region.h"
#include "pvx/controls/ScrollDrag.h"
#include "pvx/items/PanelItem.h"
#include "tools/TRect.h"
#include "uia/Size.h"

namespace ZA::PVX {

class ResourceManager;

namespace DETAIL {

// The scroll bars of a control or form whose content is larger than the area that shows it. Its owner draws the content
// at the view's origin plus the scroll offsets, which are 0 or negative, and passes its events on.
class ScrollablePane {
public:
    using Size = ZA::UIA::Size;

    enum Part : int32_t {
        kHorizontalThumb,
        kHorizontalTrack,
        kVerticalThumb,
        kVerticalTrack,
        kLeftArrow,
        kRightArrow,
        kUpArrow,
        kDownArrow,
        kCorner,
        kNumParts
    };
    enum ArrowMode : int32_t { kNoButtons, kArrowButtons, kPlusMinusButtons };
    enum BarMode : int32_t { kNever, kWhenNeeded, kAlways };
    enum ButtonLayout : int32_t { kDefaultLayout, kBothAtStart, kBothAtEnd, kAtEachEnd };

    explicit ScrollablePane(const TRect* ownerRect);  // the rectangle must outlive the pane
    ScrollablePane(const ScrollablePane&) = delete;
    ScrollablePane& operator=(const ScrollablePane&) = delete;
    virtual ~ScrollablePane() = default;

    // The look that panes take when they are told to.
    static ScrollablePane& GetDefaultLook();
    void ApplyDefaultLook();
    void AttachResources(ResourceManager* resources);
    void ReleaseResources(ResourceManager* resources);

    virtual void SetScrollPosition(int32_t x, int32_t y, bool noClamp = false);

    // What the pane asks of its owner. With the focus it gets every mouse event.
    virtual void SetFocus() = 0;
    virtual bool HasFocus() = 0;
    virtual void ReleaseFocus() = 0;
    virtual void StartTimer(int32_t key, int32_t period) = 0;
    virtual void StopTimer(int32_t key) = 0;
    virtual Size GetContentSize() = 0;
    virtual int32_t GetVerticalLineStep() { return 10; }
    virtual int32_t GetHorizontalLineStep() { return 10; }
    virtual void Layout();
    virtual void UpdateThumbs();
    virtual void Redraw() = 0;
    virtual bool LoadPartPicture(int32_t part, uint32_t id) = 0;  // true when something changed

    virtual void DrawBar(ZA::UIA::Picture& picture, bool vertical);
    virtual void DrawButtons(ZA::UIA::Picture& picture, bool vertical);
    virtual void DrawCorner(ZA::UIA::Picture& picture);

    // For zooming: thumbs dragged with Ctrl by a fraction of the view, and the plus and minus buttons.
    virtual bool DragScaleHorizontal(float /*fraction*/) { return false; }
    virtual bool DragScaleVertical(float /*fraction*/) { return false; }
    virtual bool OnHorizontalPlus() { return false; }
    virtual bool OnHorizontalMinus() { return false; }
    virtual bool OnVerticalPlus() { return false; }
    virtual bool OnVerticalMinus() { return false; }
    virtual void EndDragScale() {}

    void SetPartKind(int32_t part, uint32_t kind);
    void SetPartPicture(int32_t part, uint32_t id);
    void SetPartColour(int32_t part, uint32_t argb);
    void SetPartsColour(uint32_t argb);  // thumbs and buttons
    void SetTrackColour(uint32_t argb);  // tracks and corner
    uint32_t GetPartsColour() const { return mParts[kVerticalThumb].item.GetColour(); }
    void SetBarSize(int32_t size, bool relayout);
    void SetArrowMode(int32_t mode) { SetAndLayout(mArrowMode, mode); }
    void SetVerticalBarMode(int32_t mode) { SetAndLayout(mVerticalBarMode, mode); }
    void SetHorizontalBarMode(int32_t mode) { SetAndLayout(mHorizontalBarMode, mode); }
    void SetMargins(int32_t margin);
    void SetMarginLeft(int32_t margin) { SetLength(mMargin.left, margin); }
    void SetMarginTop(int32_t margin) { SetLength(mMargin.top, margin); }
    void SetMarginRight(int32_t margin) { SetLength(mMargin.right, margin); }
    void SetMarginBottom(int32_t margin) { SetLength(mMargin.bottom, margin); }
    void SetArrowGap(int32_t gap) { SetLength(mArrowGap, gap); }
    void SetBorders(int32_t border);
    void SetInsets(int32_t inset);
    void SetInsetLeft(int32_t inset) { SetLength(mInset.left, inset); }
    void SetInsetTop(int32_t inset) { SetLength(mInset.top, inset); }
    void SetInsetRight(int32_t inset) { SetLength(mInset.right, inset); }
    void SetInsetBottom(int32_t inset) { SetLength(mInset.bottom, inset); }
    void SetThumbInset(TPoint inset);  // along the bar, across it

    void DrawPane(ZA::UIA::Picture& picture, const ZA::GP::Region& region);  // after the content
    bool HandlePaneEvent(int event, void* data);

    void GetViewRatios(float& horizontal, float& vertical);  // the shown part of the content
    const TRect& GetViewRect() const { return mViewRect; }
    TPoint GetScrollPosition() const { return mScroll; }
    bool IsVerticalBarShown() const { return mVerticalShown; }
    bool IsHorizontalBarShown() const { return mHorizontalShown; }
    int32_t GetVerticalBarWidth() const { return mParts[kVerticalTrack].rect.GetWidth(); }
    int32_t GetPaneBorder() const { return mBorder.left; }

protected:
    struct PanePart {
        PanelItem item;
        TRect rect;
    };
    // What the held mouse button does. Buttons and pages come in the order left, right, up, down.
    enum Tracking : int32_t {
        kNothing,
        kDragHorizontal,
        kDragVertical,
        kStepLeft,
        kStepRight,
        kStepUp,
        kStepDown,
        kPageLeft,
        kPageRight,
        kPageUp,
        kPageDown,
        kHookLeft,
        kHookRight,
        kHookUp,
        kHookDown
    };

    std::array<PanePart, kNumParts> mParts;
    int32_t mCornerMode = 1;  // 2: one bar alone leaves the corner free
    int32_t mButtonLayout = kDefaultLayout;
    int32_t mWheelMode = 1;  // 1: Shift scrolls sideways; 2: the reverse
    float mFineFactorHorizontal = 0.1f;
    float mFineFactorVertical = 0.1f;
    TRect mViewRect;
    TPoint mScroll;
    int32_t mTracking = kNothing;
    bool mHorizontalShown = false;
    bool mVerticalShown = false;

private:
    static constexpr int32_t kMinimumThumb = 4;
    static constexpr int32_t kRepeatDelay = 10;

    void SetAndLayout(int32_t& field, int32_t value);
    void SetLength(int32_t& field, int32_t value);
    void PlaceButtons(bool vertical);
    bool OnMouseDown(TPoint point, uint32_t modifiers);
    bool PressBar(bool vertical, TPoint point, uint32_t modifiers);
    bool OnMouseDrag(TPoint point, uint32_t modifiers);
    void OnWheel(const void* data);
    void StartRepeat();
    void Repeat();
    bool EndTracking();
    void FillButton(ZA::UIA::Picture& picture, int32_t part, bool pressed);

    const TRect* mOwnerRect;
    TRect mMargin = {3, 3, 3, 3};
    int32_t mArrowGap = 3;
    TPoint mThumbInset = {2, 2};
    int32_t mArrowMode = kNoButtons;
    int32_t mVerticalBarMode = kWhenNeeded;
    int32_t mHorizontalBarMode = kWhenNeeded;
    ScrollDrag mDrag;
    TPoint mRepeatStep;
    TPoint mClick;
    int32_t mRepeatCountdown = 0;
    TRect mBorder;
    TRect mInset;
};

// A one-pixel outline without its corners.
void DrawOutline(ZA::UIA::Picture& picture, const TRect& rect, uint32_t colour);

}  // namespace DETAIL
}  // namespace ZA::PVX
