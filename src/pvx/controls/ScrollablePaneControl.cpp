/*
 * Gives a control its own scroll bars and zoom buttons, drawn directly as outlines and filled
 * rectangles. Draw runs Layout first and then records the track, thumb and button rectangles it
 * paints, and the mouse handlers test against those records. A press starts a drag, paging or a
 * held button, and OnMouseUp or CancelMouse ends it. SetScrollPosition only clamps and stores the
 * offset, so handlers that move the content call Invalidate themselves.
 */
#include "pvx/controls/ScrollablePaneControl.h"

#include <algorithm>

#include "pvx/controls/ScrollablePane.h"
#include "uia/Events.h"
#include "uia/Picture.h"

namespace ZA::PVX {

using namespace ZA::UIA;
using namespace DETAIL;

namespace {

// A page is less than the whole view, so part of what was visible stays in sight after a click on
// the track.
constexpr float kPagePart = 0.85f;

}  // namespace

void ScrollablePaneControl::AttachToForm(Form* form) {
    Control::AttachToForm(form);
    Layout();
}

// Starts from the control's full area and takes off the bars that are shown, so repeated calls
// don't shrink the view further.
void ScrollablePaneControl::Layout() {
    mViewRect = {mRect.left + mGap, mRect.top + mGap, mRect.right - mGap, mRect.bottom - mGap};
    const int32_t width = mViewRect.right - mViewRect.left;
    const int32_t height = mViewRect.bottom - mViewRect.top;
    const int32_t bar = GetBarSpace();
    mVerticalShown = mHorizontalShown = mAlwaysVertical && mAlwaysHorizontal;
    // If both bars are permanent there is nothing to decide. Otherwise each bar may make the other
    // necessary: with an area of 200 by 100, a bar space of 15 and content of 210 by 90, the
    // horizontal bar leaves a height of 85, which is less than 90, so the vertical one appears
    // too.
    if (!mVerticalShown) {
        const Size content = GetContentSize();
        mVerticalShown = mAlwaysVertical || height < content.height;
        mHorizontalShown = mAlwaysHorizontal || width - (mVerticalShown ? bar : 0) < content.width;
        if (mHorizontalShown) mVerticalShown = mVerticalShown || height - bar < content.height;
    }
    if (mHorizontalShown) mViewRect.bottom -= bar;
    if (mVerticalShown) mViewRect.right -= bar;
    // Passes the offset through the clamp again, as the new view may allow less scrolling than the
    // old one.
    SetScrollPosition(mScroll.x, mScroll.y);
}

// Relies on mViewRect from the last Layout. Offsets are 0 or negative: a view of 100 over content
// of 400 allows -300 to 0, and content that fits is held at 0.
void ScrollablePaneControl::SetScrollPosition(int32_t x, int32_t y) {
    const Size content = GetContentSize();
    mScroll.x = std::clamp(x, std::min(mViewRect.GetWidth() - content.width, 0), 0);
    mScroll.y = std::clamp(y, std::min(mViewRect.GetHeight() - content.height, 0), 0);
}

void ScrollablePaneControl::GetViewRatios(float& horizontal, float& vertical) {
    // Brings the view up to date first, so a drag that asks for the ratios is also clamped against
    // the current size.
    Layout();
    const Size content = GetContentSize();
    const int32_t width = std::max(mViewRect.GetWidth(), 1);
    const int32_t height = std::max(mViewRect.GetHeight(), 1);
    horizontal = content.width > width ? float(width) / float(content.width) : 1;
    vertical = content.height > height ? float(height) / float(content.height) : 1;
}

// Drawing.

void ScrollablePaneControl::Draw(Picture& picture) {
    Layout();
    if (mViewRect.GetWidth() <= 4 || mViewRect.GetHeight() <= 4) return;
    for (bool vertical : {true, false}) {
        // Index 0 is the horizontal bar and 1 the vertical one. Clearing both rectangles first
        // keeps a bar that is no longer shown from leaving its old place behind for the mouse
        // handlers.
        mTracks[vertical] = mThumbs[vertical] = {};
        if (vertical ? mVerticalShown : mHorizontalShown) DrawBar(picture, vertical);
    }
    const int32_t right = mViewRect.right;
    const int32_t bottom = mViewRect.bottom;
    const int32_t size = mBarSize;
    if (mHorizontalShown && mHorizontalButtons) {
        const int32_t top = bottom + mGap;
        mButtons[kHorizontalPlus] = {right - size, top, right, top + size};
        // The two buttons overlap by one pixel so that their outlines share a line. With a size of
        // 13 and a right edge of 200 they cover 175 to 188 and 187 to 200.
        mButtons[kHorizontalMinus] = {right - 2 * size + 1, top, right - size + 1, top + size};
        DrawButton(picture, kHorizontalPlus);
        DrawButton(picture, kHorizontalMinus);
    }
    if (mVerticalShown && mVerticalButtons) {
        const int32_t left = right + mGap;
        mButtons[kVerticalPlus] = {left, bottom - 2 * size + 1, left + size, bottom - size + 1};
        mButtons[kVerticalMinus] = {left, bottom - size, left + size, bottom};
        DrawButton(picture, kVerticalPlus);
        DrawButton(picture, kVerticalMinus);
    }
}

void ScrollablePaneControl::DrawBar(Picture& picture, bool vertical) {
    TRect& track = mTracks[vertical];
    track = vertical
                ? TRect{mViewRect.right + mGap, mViewRect.top, mViewRect.right + mGap + mBarSize, mViewRect.bottom}
                : TRect{mViewRect.left, mViewRect.bottom + mGap, mViewRect.right, mViewRect.bottom + mGap + mBarSize};
    // Room for two buttons, less the pixel they share and the one the track shares with the first.
    // At size 13 this takes off 24.
    if (vertical ? mVerticalButtons : mHorizontalButtons) End(track, vertical) -= 2 * mBarSize - 2;
    DETAIL::DrawOutline(picture, track, mBarColour);

    TRect thumb = {track.left + 2, track.top + 2, track.right - 2, track.bottom - 2};
    const Size size = GetContentSize();
    const int32_t content = vertical ? size.height : size.width;
    const int32_t view = Length(mViewRect, vertical);
    const int32_t length = Length(thumb, vertical);
    const double ratio = content > 0 ? double(view) / content : 1;
    // The thumb is to the track as the view is to the content, but at least 4 long. For a view of
    // 100 without buttons and content of 400, the inner track is 96 and the thumb 24; at offset
    // -150 of -300 it lies 72 * 150 / 300 = 36 further along.
    const int32_t thumbLength =
        std::min(std::max(static_cast<int32_t>(std::min(ratio, 1.0) * length), 4), std::max(view - 4, 4));
    const int32_t offset = content > view
                               ? static_cast<int32_t>(double(length - thumbLength) *
                                                      (vertical ? -mScroll.y : -mScroll.x) / (content - view))
                               : 0;
    Start(thumb, vertical) += offset;
    End(thumb, vertical) = Start(thumb, vertical) + thumbLength;
    picture.FillRect(thumb.left, thumb.top, thumb.GetWidth(), thumb.GetHeight(), mBarColour);
    // Kept for PressBar and RepeatPage, which compare the pointer with the thumb as last painted.
    mThumbs[vertical] = thumb;
}

void ScrollablePaneControl::DrawButton(Picture& picture, int32_t button) {
    const TRect& rect = mButtons[button];
    const bool isPressed = mPressed[button];
    DETAIL::DrawOutline(picture, rect, mBarColour);
    if (isPressed) picture.FillRect(rect.left + 1, rect.top + 1, rect.GetWidth() - 2, rect.GetHeight() - 2, mBarColour);
    // A pressed button swaps its colours: the inside is filled with the bar colour, so the sign
    // has to be drawn in the background colour to be visible.
    const uint32_t ink = isPressed ? mBackgroundColour : mBarColour;
    const int32_t x = rect.left + rect.GetWidth() / 2 - 1;
    const int32_t y = rect.top + rect.GetHeight() / 2 - 1;
    picture.FillRect(rect.left + 3, y, rect.GetWidth() - 6, 2, ink);
    const bool isPlus = button == kHorizontalPlus || button == kVerticalPlus;
    if (isPlus) picture.FillRect(x, rect.top + 3, 2, rect.GetHeight() - 6, ink);
}

// Input, on the geometry that the user sees.

bool ScrollablePaneControl::HandleEvent(int event, void* data) {
    const bool handled = Control::HandleEvent(event, data);
    switch (event) {
        case kTimer: RepeatPage(); return handled;
        case kFocusWithdrawn: CancelMouse(); return handled;
        case kMouseButton: {
            const auto& button = *static_cast<const MouseButtonEventData*>(data);
            const TPoint point = {button.x, button.y};
            if (button.button != kLeftButton) return handled;
            return (button.action == kRelease ? OnMouseUp(point) : OnMouseDown(point, button.modifiers)) || handled;
        }
        case kMouseMove: {
            const auto& mouse = *static_cast<const MouseEventData*>(data);
            return OnMouseDrag({mouse.x, mouse.y}, mouse.modifiers) || handled;
        }
        case kMouseWheel: OnWheel(data); return true;
        default: return handled;
    }
}

bool ScrollablePaneControl::OnMouseDown(TPoint point, uint32_t modifiers) {
    bool isHit = false;
    for (int32_t i = 0; i < kNumButtons; ++i) {
        // Each entry is assigned, not just set, so a press left over from before is cleared here.
        mPressed[i] = HasButton(i) && mButtons[i].Contains(point);
        isHit |= mPressed[i];
    }
    // The tests stop at the first hit, so one press can't start both a button and a bar, or both
    // bars.
    isHit = isHit || PressBar(true, point, modifiers) || PressBar(false, point, modifiers);
    if (!isHit) return false;
    SetFocus();
    Invalidate();
    return true;
}

// Starts a drag if the point is within the grab area along the bar, otherwise pages towards the
// point. The first page is taken at once: with a view of 200 the offset changes by 170, negative
// when the click lies past the thumb. The focus and the repaint are left to OnMouseDown.
bool ScrollablePaneControl::PressBar(bool vertical, TPoint point, uint32_t modifiers) {
    if (!mTracks[vertical].Contains(point)) return false;
    TRect grab = GetGrabRect(mThumbs[vertical], vertical);
    const int32_t at = Along(point, vertical);
    if (at >= Start(grab, vertical) && at < End(grab, vertical)) {
        mDragging[vertical] = true;
        mDrag.Begin(point, mScroll, modifiers);
        return true;
    }
    const auto step = static_cast<int32_t>(kPagePart * float(Length(mViewRect, vertical)));
    mPageStep = {};
    Along(mPageStep, vertical) = at >= End(grab, vertical) ? -step : step;
    mClick = point;
    mPaging = true;
    SetScrollPosition(mScroll.x + mPageStep.x, mScroll.y + mPageStep.y);
    mRepeatCountdown = kPagingDelay;
    AddTimer(kPagingTimer, 0);
    return true;
}

void ScrollablePaneControl::RepeatPage() {
    if (!mPaging || --mRepeatCountdown > 0) return;
    mRepeatCountdown = kPagingPeriod;
    // PressBar sets one axis of the step and leaves the other 0, so the step itself tells which
    // bar is paging.
    const bool vertical = mPageStep.y != 0;
    TRect& thumb = mThumbs[vertical];
    const int32_t at = Along(mClick, vertical);
    const bool isBeyond = Along(mPageStep, vertical) > 0 ? at < Start(thumb, vertical) : at >= End(thumb, vertical);
    // The thumb has reached the pointer. The timer keeps running until EndPaging, and paging
    // resumes if the thumb is moved away again.
    if (!isBeyond) return;
    SetScrollPosition(mScroll.x + mPageStep.x, mScroll.y + mPageStep.y);
    Invalidate();
}

void ScrollablePaneControl::EndPaging() {
    if (!mPaging) return;
    // Cleared before the focus is released, so that a withdrawal event caused by it finds no
    // paging to end.
    mPaging = false;
    RemoveTimer(kPagingTimer);
    if (HasFocus()) ReleaseFocus();
}

bool ScrollablePaneControl::OnMouseDrag(TPoint point, uint32_t modifiers) {
    // Without a drag nothing moves, but the event is claimed while paging or over a button or
    // track, so callers can tell it wasn't meant for the content.
    if (!mDragging[0] && !mDragging[1]) {
        if (mPaging) return true;
        for (int32_t i = 0; i < kNumButtons; ++i) {
            if (HasButton(i) && mButtons[i].Contains(point)) return true;
        }
        return mTracks[0].Contains(point) || mTracks[1].Contains(point);
    }
    const bool vertical = mDragging[1];
    mDrag.Move(point, mScroll, modifiers, vertical);
    if (mDrag.Scales()) {
        const float fraction = mDrag.GetScaleFraction(mViewRect, vertical);
        if (vertical ? DragScaleVertical(fraction) : DragScaleHorizontal(fraction)) Invalidate();
        return true;
    }
    float ratioX = 1;
    float ratioY = 1;
    GetViewRatios(ratioX, ratioY);
    const TPoint scroll =
        mDrag.GetScroll(vertical ? ratioY : ratioX, vertical ? mFineFactorVertical : mFineFactorHorizontal, vertical);
    SetScrollPosition(scroll.x, scroll.y);
    Invalidate();
    return true;
}

bool ScrollablePaneControl::OnMouseUp(TPoint point) {
    // Read now because EndPaging clears the flag before the result is returned.
    bool handled = mPaging;
    if (mDragging[0] || mDragging[1]) {
        if (mDrag.Scales()) EndDragScale();
        mDrag.EndScaling();
        mDragging[0] = mDragging[1] = false;
        if (HasFocus()) ReleaseFocus();
        handled = true;
    } else if (std::any_of(std::begin(mPressed), std::end(mPressed), [](bool pressed) { return pressed; })) {
        for (int32_t i = 0; i < kNumButtons; ++i) {
            if (!HasButton(i) || !mButtons[i].Contains(point)) continue;
            const bool changed = i == kHorizontalMinus  ? OnHorizontalMinus()
                                 : i == kHorizontalPlus ? OnHorizontalPlus()
                                 : i == kVerticalMinus  ? OnVerticalMinus()
                                                        : OnVerticalPlus();
            // The plus and minus handlers may change the content size, so the old offset is
            // clamped again when they report a change.
            if (changed) SetScrollPosition(mScroll.x, mScroll.y);
            handled |= changed;
        }
        std::fill(std::begin(mPressed), std::end(mPressed), false);
        if (HasFocus()) ReleaseFocus();
        Invalidate();
    }
    EndPaging();
    return handled;
}

// With the pressed flags cleared first, OnMouseUp ends a drag or paging but doesn't trigger a
// button. The point given is far outside any button as well.
void ScrollablePaneControl::CancelMouse() {
    std::fill(std::begin(mPressed), std::end(mPressed), false);
    OnMouseUp({INT32_MIN, INT32_MIN});
}

void ScrollablePaneControl::OnWheel(const void* data) {
    const auto& wheel = *static_cast<const MouseWheelEventData*>(data);
    if (mWheelMode != 0 && mWheelMode != 1) return;
    const int32_t step = wheel.modifiers & kCtrl ? mViewRect.GetWidth() : GetLineStep();
    const auto amount = static_cast<int32_t>(int64_t{wheel.delta} * step / 120);
    // Mode 1 scrolls vertically unless Shift is held, and mode 0 does so only with Shift.
    const bool vertical = (mWheelMode == 1) == !(wheel.modifiers & kShift);
    SetScrollPosition(vertical ? mScroll.x : mScroll.x - amount, vertical ? mScroll.y + amount : mScroll.y);
    Invalidate();
}

}  // namespace ZA::PVX
