/*
 * Lays out scroll bars, buttons and the visible area inside an owner's rectangle, and turns mouse,
 * wheel and timer events into a scroll offset. Layout decides which bars show and sets their
 * tracks, PlaceButtons cuts the buttons' room out of them, and UpdateThumbs derives the thumbs
 * from view, content size and offset. A press stores its purpose in mTracking, moves and timer
 * events act on that value, and EndTracking clears it. Hit tests use the rectangles of the last
 * layout, so a change of content size needs another Layout before they match.
 */
#include "pvx/controls/ScrollablePane.h"

#include <algorithm>

#include "pvx/base/ControlEvents.h"
#include "pvx/resources/ResourceManager.h"
#include "uia/Events.h"

namespace ZA::PVX::DETAIL {

using namespace ZA::UIA;

namespace {

constexpr uint32_t kPartsColour = 0xff516861;

// A pane without an owner that only stores settings for ApplyDefaultLook to copy. Its content is
// empty and its focus, timer and redraw calls do nothing, so the ordinary setters can be used on
// it although they lay out and redraw.
class DefaultLookPane : public ScrollablePane {
public:
    DefaultLookPane() : ScrollablePane(&kNowhere) {}

    void SetFocus() override {}
    bool HasFocus() override { return false; }
    void ReleaseFocus() override {}
    void StartTimer(int32_t, int32_t) override {}
    void StopTimer(int32_t) override {}
    Size GetContentSize() override { return {}; }
    void Redraw() override {}
    // Keeps just the id, as there is no picture manager here. Returning false makes SetPartPicture
    // skip its layout and redraw.
    bool LoadPartPicture(int32_t part, uint32_t id) override {
        mParts[part].item.SetPictureId(id, nullptr);
        return false;
    }

private:
    static constexpr TRect kNowhere = {};
};

}  // namespace

// The pane is created on the first call and then shared, so a setting changed through this
// reference affects panes that apply the look later, not those that have already copied it.
ScrollablePane& ScrollablePane::GetDefaultLook() {
    static DefaultLookPane look;
    return look;
}

// Only the pointer is kept, and each Layout reads the rectangle through it again, so the owner can
// move or resize without telling the pane a new address.
ScrollablePane::ScrollablePane(const TRect* ownerRect) : mOwnerRect(ownerRect) {
    for (int32_t part : {kHorizontalThumb, kVerticalThumb, kLeftArrow, kRightArrow, kUpArrow, kDownArrow, kCorner}) {
        mParts[part].item.SetKind(PanelItem::kColour);
    }
    // No relayout here: Layout and Redraw reach functions that are pure virtual in this class and
    // can't be called while the base is still being constructed.
    SetBarSize(12, false);
    SetPartsColour(kPartsColour);
}

// Copies settings without laying out or redrawing, so the caller has to follow with something that
// does, such as AttachResources, which also loads the pictures whose ids are only noted here.
void ScrollablePane::ApplyDefaultLook() {
    const ScrollablePane& look = GetDefaultLook();
    // Applied to itself, the loop below would forget each picture before reading its id from the
    // same item.
    if (this == &look) return;
    mArrowGap = look.mArrowGap;
    mArrowMode = look.mArrowMode;
    mVerticalBarMode = look.mVerticalBarMode;
    mHorizontalBarMode = look.mHorizontalBarMode;
    mCornerMode = look.mCornerMode;
    mButtonLayout = look.mButtonLayout;
    mWheelMode = look.mWheelMode;
    mFineFactorHorizontal = look.mFineFactorHorizontal;
    mFineFactorVertical = look.mFineFactorVertical;
    for (int32_t part = 0; part < kNumParts; ++part) {
        const PanelItem& item = look.mParts[part].item;
        mParts[part].item.ForgetPicture();
        mParts[part].item.SetPictureId(item.GetPictureId(), nullptr);
        mParts[part].item.SetKind(item.GetKind());
        mParts[part].item.SetColour(item.GetColour());
    }
    mMargin = look.mMargin;
    mThumbInset = look.mThumbInset;
    mBorder = look.mBorder;
    mInset = look.mInset;
    // Bar thickness lives in the part rectangles, not in a field of its own. The vertical bar's
    // width is used for both bars and for the buttons.
    SetBarSize(look.GetVerticalBarWidth(), false);
}

void ScrollablePane::AttachResources(ResourceManager* resources) {
    PictureManager* pictures = resources ? resources->GetPictureManager() : nullptr;
    for (int32_t part = 0; part < kNumParts; ++part) {
        PanePart& pane = mParts[part];
        // The corner is the last part, so both tracks have already been fitted to their pictures
        // when it takes its width from one and its height from the other.
        if (part == kCorner) {
            pane.rect.SetWidth(mParts[kVerticalTrack].rect.GetWidth());
            pane.rect.SetHeight(mParts[kHorizontalTrack].rect.GetHeight());
        }
        pane.item.LoadPicture(pictures);
        pane.item.FitRect(pane.rect);
    }
    // Fitting may have changed the bar thickness, and everything else is placed from that.
    Layout();
}

void ScrollablePane::ReleaseResources(ResourceManager* resources) {
    PictureManager* pictures = resources ? resources->GetPictureManager() : nullptr;
    for (PanePart& part : mParts) part.item.ReleasePicture(pictures);
}

// Settings.

void ScrollablePane::SetAndLayout(int32_t& field, int32_t value) {
    if (value == field) return;
    field = value;
    Layout();
    Redraw();
}

// Negative lengths are ignored and the old value stays.
void ScrollablePane::SetLength(int32_t& field, int32_t value) {
    if (value >= 0) SetAndLayout(field, value);
}

void ScrollablePane::SetPartKind(int32_t part, uint32_t kind) {
    if (!mParts[part].item.SetKind(kind)) return;
    Layout();
    Redraw();
}

void ScrollablePane::SetPartPicture(int32_t part, uint32_t id) {
    if (!LoadPartPicture(part, id)) return;
    Layout();
    Redraw();
}

void ScrollablePane::SetPartColour(int32_t part, uint32_t argb) {
    if (!mParts[part].item.SetColour(argb)) return;
    Layout();
    Redraw();
}

void ScrollablePane::SetPartsColour(uint32_t argb) {
    for (int32_t part : {kHorizontalThumb, kVerticalThumb, kLeftArrow, kRightArrow, kUpArrow, kDownArrow}) {
        mParts[part].item.SetColour(argb);
    }
}

void ScrollablePane::SetTrackColour(uint32_t argb) {
    for (int32_t part : {kHorizontalTrack, kVerticalTrack, kCorner}) mParts[part].item.SetColour(argb);
}

// Sets thickness only: a horizontal thumb or track gets the height, a vertical one the width,
// while buttons and corner become squares. The lengths of the bars come from Layout. With relayout
// false the old positions stay until the next Layout.
void ScrollablePane::SetBarSize(int32_t size, bool relayout) {
    for (int32_t part = 0; part < kNumParts; ++part) {
        TRect& rect = mParts[part].rect;
        if (part != kHorizontalThumb && part != kHorizontalTrack) rect.SetWidth(size);
        if (part != kVerticalThumb && part != kVerticalTrack) rect.SetHeight(size);
    }
    if (!relayout) return;
    Layout();
    Redraw();
}

void ScrollablePane::SetMargins(int32_t margin) {
    const TRect all = {margin, margin, margin, margin};
    if (margin < 0 || all == mMargin) return;
    mMargin = all;
    Layout();
    Redraw();
}

void ScrollablePane::SetBorders(int32_t border) {
    mBorder = {border, border, border, border};
    Layout();
    Redraw();
}

void ScrollablePane::SetInsets(int32_t inset) {
    mInset = {inset, inset, inset, inset};
    Layout();
    Redraw();
}

// The inset affects nothing but the thumbs, so the tracks and the view needn't be worked out
// again.
void ScrollablePane::SetThumbInset(TPoint inset) {
    if (inset == mThumbInset) return;
    mThumbInset = inset;
    UpdateThumbs();
    Redraw();
}

// Geometry.

void ScrollablePane::Layout() {
    const TRect owner = {mOwnerRect->left + mBorder.left, mOwnerRect->top + mBorder.top,
                         mOwnerRect->right - mBorder.right, mOwnerRect->bottom - mBorder.bottom};
    const int32_t barWidth = mParts[kVerticalTrack].rect.GetWidth();
    const int32_t barHeight = mParts[kHorizontalTrack].rect.GetHeight();
    const Size content = GetContentSize();
    int32_t horizontalLength = owner.right - owner.left - mMargin.left - mMargin.right;
    int32_t verticalLength = owner.bottom - owner.top - mMargin.top - mMargin.bottom;
    int32_t width = owner.right - owner.left - mInset.left - mInset.right;
    int32_t height = owner.bottom - owner.top - mInset.top - mInset.bottom;

    // Showing a bar costs the view its thickness, and costs the other track its thickness plus one
    // margin, so that the two tracks don't meet in the corner.
    const auto showVertical = [&] {
        mVerticalShown = true;
        horizontalLength -= barWidth + mMargin.right;
        width -= barWidth;
    };
    mVerticalShown = mHorizontalShown = false;
    // The vertical bar is decided first, and the width it takes counts in the horizontal test.
    // With an area of 100 by 100, no insets, bars of 12 and content of 95 by 150, the vertical bar
    // leaves a width of 88, which is less than 95, so both are shown.
    if (mVerticalBarMode == kAlways || (mVerticalBarMode == kWhenNeeded && height < content.height)) showVertical();
    if (mHorizontalBarMode == kAlways || (mHorizontalBarMode == kWhenNeeded && width < content.width)) {
        mHorizontalShown = true;
        verticalLength -= barHeight + mMargin.bottom;
        height -= barHeight;
        // The one bar may take the room that makes the other necessary.
        if (!mVerticalShown && mVerticalBarMode == kWhenNeeded && height < content.height) showVertical();
    }
    // In this mode a single bar is shortened as if the other were there. When both are shown, or
    // neither, the lengths need no further change.
    if (mCornerMode == 2 && mVerticalShown != mHorizontalShown) {
        if (mVerticalShown) {
            verticalLength -= barHeight + mMargin.bottom;
        } else {
            horizontalLength -= barWidth + mMargin.right;
        }
    }
    mViewRect.left = owner.left + mInset.left;
    mViewRect.top = owner.top + mInset.top;
    mViewRect.SetWidth(std::max(width, 0));
    mViewRect.SetHeight(std::max(height, 0));

    if (mVerticalShown) {
        const int32_t left = owner.right - mMargin.right - barWidth;
        const int32_t top = owner.top + mMargin.top;
        // The track is rebuilt at full length each time before PlaceButtons trims it, so the
        // trimming doesn't add up over repeated layouts.
        mParts[kVerticalTrack].rect = {left, top, left + barWidth, top + std::max(verticalLength, 0)};
        PlaceButtons(true);
    }
    if (mHorizontalShown) {
        const int32_t left = owner.left + mMargin.left;
        const int32_t top = owner.bottom - mMargin.bottom - barHeight;
        mParts[kHorizontalTrack].rect = {left, top, left + std::max(horizontalLength, 0), top + barHeight};
        PlaceButtons(false);
    }
    mParts[kCorner].rect = {owner.right - barWidth, owner.bottom - barHeight, owner.right, owner.bottom};

    // A larger view or smaller content can leave the offset beyond the end. With a view height of
    // 88 and content of 150 the lowest offset is -62, so -80 becomes -62. If the content fits, the
    // limit is 0. The thumbs follow afterwards because they depend on the offset.
    mScroll.x = std::max(mScroll.x, std::min(width - content.width, 0));
    mScroll.y = std::max(mScroll.y, std::min(height - content.height, 0));
    UpdateThumbs();
}

// Moves the two buttons without resizing them and shortens the track to what is left. For a track
// from 3 to 82, buttons of 12 and a gap of 3, one button at each end gives 3 to 15 and 70 to 82,
// with the track from 18 to 67. Plus and minus buttons ignore the layout setting and sit together
// at the end.
void ScrollablePane::PlaceButtons(bool vertical) {
    if (mArrowMode == kNoButtons) return;
    int32_t layout = mArrowMode == kPlusMinusButtons ? int32_t{kBothAtEnd} : mButtonLayout;
    if (layout == kDefaultLayout) layout = kAtEachEnd;
    TRect& track = mParts[vertical ? kVerticalTrack : kHorizontalTrack].rect;
    TRect& first = mParts[vertical ? kUpArrow : kLeftArrow].rect;
    TRect& second = mParts[vertical ? kDownArrow : kRightArrow].rect;
    const auto place = [&](TRect& button, int32_t start) {
        TPoint corner = track.GetTopLeft();
        Along(corner, vertical) = start;
        button.Offset(corner - button.GetTopLeft());
    };
    if (layout == kBothAtStart) {
        place(first, Start(track, vertical));
        place(second, End(first, vertical) + mArrowGap);
        Start(track, vertical) = End(second, vertical) + mArrowGap;
    } else if (layout == kBothAtEnd) {
        place(second, End(track, vertical) - Length(second, vertical));
        place(first, Start(second, vertical) - mArrowGap - Length(first, vertical));
        End(track, vertical) = Start(first, vertical) - mArrowGap;
    } else if (layout == kAtEachEnd) {
        place(first, Start(track, vertical));
        place(second, End(track, vertical) - Length(second, vertical));
        Start(track, vertical) = End(first, vertical) + mArrowGap;
        End(track, vertical) = Start(second, vertical) - mArrowGap;
    }
}

// The thumb's share of the track equals the view's share of the content. With 80 of usable track,
// a view of 50 and content of 200, the thumb is 20 long; at offset -75 of a possible -150 it
// starts 60 * 75 / 150 = 30 along the track.
void ScrollablePane::UpdateThumbs() {
    const Size contentSize = GetContentSize();
    for (bool vertical : {false, true}) {
        if (!(vertical ? mVerticalShown : mHorizontalShown)) continue;
        TRect thumb = mParts[vertical ? kVerticalTrack : kHorizontalTrack].rect;
        // The inset is stored as along and across the bar, so its two values change places for the
        // vertical one.
        const TPoint inset = vertical ? TPoint{mThumbInset.y, mThumbInset.x} : mThumbInset;
        thumb = {thumb.left + inset.x, thumb.top + inset.y, thumb.right - inset.x, thumb.bottom - inset.y};
        const int32_t length = Length(thumb, vertical);
        const int32_t view = Length(mViewRect, vertical);
        const int32_t content = vertical ? contentSize.height : contentSize.width;
        const double ratio = content > 0 ? double(view) / content : 1;
        // The minimum keeps a thumb for very long content, but a track shorter than the minimum
        // limits it again.
        const int32_t thumbLength =
            std::min(std::max(static_cast<int32_t>(std::min(ratio, 1.0) * length), kMinimumThumb), length);
        // Content that fits has no range to scroll through; testing for it first also avoids a
        // division by zero.
        const int32_t offset =
            content > view
                ? static_cast<int32_t>(double(length - thumbLength) * -Along(mScroll, vertical) / (content - view))
                : 0;
        Start(thumb, vertical) += offset;
        End(thumb, vertical) = Start(thumb, vertical) + thumbLength;
        mParts[vertical ? kVerticalThumb : kHorizontalThumb].rect = thumb;
    }
}

// Offsets run from view minus content, or 0 if the content fits, up to 0. With noClamp the
// caller's values are stored as they are. Nothing is redrawn when the position stays the same, as
// at either end of the content.
void ScrollablePane::SetScrollPosition(int32_t x, int32_t y, bool noClamp) {
    if (!noClamp) {
        const Size content = GetContentSize();
        x = std::clamp(x, std::min(mViewRect.GetWidth() - content.width, 0), 0);
        y = std::clamp(y, std::min(mViewRect.GetHeight() - content.height, 0), 0);
    }
    if (TPoint{x, y} == mScroll) return;
    mScroll = {x, y};
    UpdateThumbs();
    Redraw();
}

void ScrollablePane::GetViewRatios(float& horizontal, float& vertical) {
    const Size content = GetContentSize();
    // At least 1, so that an empty view still gives a ratio above 0.
    const int32_t width = std::max(mViewRect.GetWidth(), 1);
    const int32_t height = std::max(mViewRect.GetHeight(), 1);
    horizontal = content.width > width ? float(width) / float(content.width) : 1;
    vertical = content.height > height ? float(height) / float(content.height) : 1;
}

// Input.

bool ScrollablePane::HandlePaneEvent(int event, void* data) {
    switch (event) {
        case kTimer: Repeat(); return true;
        case kMouseButton: {
            const auto& button = *static_cast<const MouseButtonEventData*>(data);
            if (button.button != kLeftButton) return false;
            if (button.action == kRelease) return EndTracking();
            return OnMouseDown({button.x, button.y}, button.modifiers);
        }
        case kMouseMove: {
            const auto& mouse = *static_cast<const MouseEventData*>(data);
            return OnMouseDrag({mouse.x, mouse.y}, mouse.modifiers);
        }
        case kMouseWheel: OnWheel(data); return true;
        case kFocusWithdrawn: EndTracking(); return true;
        default: return false;
    }
}

bool ScrollablePane::OnMouseDown(TPoint point, uint32_t modifiers) {
    if (mVerticalShown && PressBar(true, point, modifiers)) return true;
    if (mHorizontalShown && PressBar(false, point, modifiers)) return true;
    // Where both bars meet, the press is swallowed so that it doesn't reach the content beneath.
    return mVerticalShown && mHorizontalShown && mParts[kCorner].rect.Contains(point);
}

// Returns true if the press belongs to this bar. Only the position along the bar is compared with
// the grab area, so a press beside the inset thumb but still on the track takes hold of it too.
bool ScrollablePane::PressBar(bool vertical, TPoint point, uint32_t modifiers) {
    if (mParts[vertical ? kVerticalTrack : kHorizontalTrack].rect.Contains(point)) {
        TRect grab = GetGrabRect(mParts[vertical ? kVerticalThumb : kHorizontalThumb].rect, vertical);
        const int32_t at = Along(point, vertical);
        if (at >= Start(grab, vertical) && at < End(grab, vertical)) {
            mTracking = vertical ? kDragVertical : kDragHorizontal;
            mDrag.Begin(point, mScroll, modifiers);
            SetFocus();
        } else {
            mClick = point;
            const bool forward = at >= End(grab, vertical);
            mTracking = vertical ? (forward ? kPageDown : kPageUp) : (forward ? kPageRight : kPageLeft);
            StartRepeat();
        }
        return true;
    }
    if (mArrowMode == kNoButtons) return false;
    for (bool second : {true, false}) {
        // Adding the bool picks the second button of the pair, and the same is done with the
        // tracking values below. Both enums must keep left before right and up before down.
        const int32_t part = (vertical ? kUpArrow : kLeftArrow) + second;
        if (!mParts[part].rect.Contains(point)) continue;
        if (mArrowMode == kArrowButtons) {
            mTracking = (vertical ? kStepUp : kStepLeft) + second;
            StartRepeat();
        } else {
            mTracking = (vertical ? kHookUp : kHookLeft) + second;
            SetFocus();
        }
        Redraw();
        return true;
    }
    return false;
}

// mTracking must already be a step or page value, since it indexes the table: kPageDown is 10 and
// kStepLeft 3, which gives entry 7, one view height down. Steps to the left or up are positive
// because offsets grow towards the start. The first step happens at once, the rest from the timer.
void ScrollablePane::StartRepeat() {
    const int32_t x = GetHorizontalLineStep();
    const int32_t y = GetVerticalLineStep();
    const int32_t width = mViewRect.GetWidth();
    const int32_t height = mViewRect.GetHeight();
    const TPoint steps[] = {{x, 0}, {-x, 0}, {0, y}, {0, -y}, {width, 0}, {-width, 0}, {0, height}, {0, -height}};
    mRepeatStep = steps[mTracking - kStepLeft];
    SetScrollPosition(mScroll.x + mRepeatStep.x, mScroll.y + mRepeatStep.y);
    SetFocus();
    mRepeatCountdown = kRepeatDelay;
    StartTimer(0, 1);
}

void ScrollablePane::Repeat() {
    // The countdown starts at 10, so the tenth timer event is the first to repeat. It's then set
    // to 1, and each later event repeats.
    if (mTracking < kStepLeft || mTracking > kPageDown || --mRepeatCountdown > 0) return;
    mRepeatCountdown = 1;
    const TRect& across = mParts[kHorizontalThumb].rect;
    const TRect& down = mParts[kVerticalThumb].rect;
    // Pages stop when the thumb has come to the pointer.
    const bool applies = mTracking <= kStepDown || (mTracking == kPageLeft && mClick.x < across.left) ||
                         (mTracking == kPageRight && mClick.x >= across.right) ||
                         (mTracking == kPageUp && mClick.y < down.top) ||
                         (mTracking == kPageDown && mClick.y >= down.bottom);
    if (applies) SetScrollPosition(mScroll.x + mRepeatStep.x, mScroll.y + mRepeatStep.y);
}

// While a button or page is held, moves are swallowed without effect. A drag either scales or
// scrolls, as mDrag decides from the modifiers, and the scroll goes through SetScrollPosition to
// be clamped and redrawn.
bool ScrollablePane::OnMouseDrag(TPoint point, uint32_t modifiers) {
    if (mTracking == kNothing) return false;
    if (mTracking > kDragVertical) return true;
    const bool vertical = mTracking == kDragVertical;
    mDrag.Move(point, mScroll, modifiers, vertical);
    if (mDrag.Scales()) {
        const float fraction = mDrag.GetScaleFraction(mViewRect, vertical);
        if (vertical ? DragScaleVertical(fraction) : DragScaleHorizontal(fraction)) Redraw();
        return true;
    }
    float ratioX = 1;
    float ratioY = 1;
    GetViewRatios(ratioX, ratioY);
    const TPoint scroll =
        mDrag.GetScroll(vertical ? ratioY : ratioX, vertical ? mFineFactorVertical : mFineFactorHorizontal, vertical);
    SetScrollPosition(scroll.x, scroll.y);
    return true;
}

void ScrollablePane::OnWheel(const void* data) {
    const auto& wheel = *static_cast<const MouseWheelEventData*>(data);
    if (mWheelMode != 1 && mWheelMode != 2) return;
    // In mode 1 the vertical axis is chosen without Shift, in mode 2 with it. Other modes have
    // returned already.
    const bool vertical = (mWheelMode == 1) == !(wheel.modifiers & kShift);
    const int32_t step = wheel.modifiers & kCtrl ? Length(mViewRect, vertical)
                         : vertical              ? GetVerticalLineStep()
                                                 : GetHorizontalLineStep();
    TPoint scroll = mScroll;
    // A delta of 240 with a step of 10 adds 20, which moves towards the start. The product is
    // formed in 64 bits because a large delta times a page could overflow 32.
    Along(scroll, vertical) += static_cast<int32_t>(int64_t{wheel.delta} * step / 120);
    SetScrollPosition(scroll.x, scroll.y);
}

bool ScrollablePane::EndTracking() {
    const int32_t tracked = mTracking;
    if (tracked == kNothing) return false;
    // Cleared before the focus is released, so that a kFocusWithdrawn event arriving as a result
    // finds nothing to end.
    mTracking = kNothing;
    if (HasFocus()) ReleaseFocus();
    if (tracked <= kDragVertical) {
        // Asked before EndScaling, so that the owner hears of the end only if the drag was
        // scaling.
        if (mDrag.Scales()) EndDragScale();
        mDrag.EndScaling();
        return true;
    }
    switch (tracked) {
        case kHookLeft: OnHorizontalPlus(); break;
        case kHookRight: OnHorizontalMinus(); break;
        case kHookUp: OnVerticalPlus(); break;
        case kHookDown: OnVerticalMinus(); break;
        // What remains are the steps and pages, which started timer 0 in StartRepeat.
        default: StopTimer(0);
    }
    UpdateThumbs();
    Redraw();
    return true;
}

}  // namespace ZA::PVX::DETAIL
