/*
 * Lays out, draws and drags a control whose value runs in positions from 0 to its resolution. The
 * layout chooses picture and sizes and sets mTravel, the number of frames or pixels open to the
 * handle. FindHandle turns the module's position into mHandleOffset within that travel, and the
 * drawing works from this offset. A picture with several frames shows the frame at the offset,
 * while a fader's single picture is moved along a groove. Dragging counts in positions and not in
 * handle pixels, and the focus held from press to release marks it.
 */
#include "views/controls/FaderView.h"

#include <algorithm>
#include <cmath>

#include "gp/Region.h"
#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"
#include "resources/PictureIds.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<FaderViewData, FaderView> gFaderMaker;

FaderView::FaderView(FaderViewData& record) : SkinableCtrlView(record.mpModule), mRecord(record) {
    constexpr uint32_t kLayer = 4;
    SetLayer(kLayer);
    // Lets a double click on the value box open the value editor while the panel is protected.
    mEditsValue = true;
}

bool FaderView::IsTransparent() const {
    // Only a control that shows nothing but its value box counts as not transparent.
    return !(mRecord.GetLabelHidden() && mRecord.GetPictureHidden() && !mRecord.GetValueHidden());
}

bool FaderView::GetOpaqueRegion(ZA::GP::Region& /*region*/) { return false; }  // the value box shows the panel

// Never below 1, since FindHandle divides by it and a drag is clamped to it.
int32_t FaderView::GetResolution() const {
    return mpModule->mpParamX ? std::max(1, mpModule->mpParamX->resolution) : 1;
}

// ---- Layout

const FaderView::Sizes* FaderView::GetSizes(int32_t style) {
    static constexpr Sizes kSizes[] = {{PictureId::kFaderLargeAcross, PictureId::kFaderLarge, 6, 12, 13},
                                       {PictureId::kFaderMediumAcross, PictureId::kFaderMedium, 5, 10, 11},
                                       {PictureId::kFaderSmallAcross, PictureId::kFaderSmall, 4, 9, 9}};
    // The index relies on the three fixed styles giving 0, 1 and 2 when halved, in the order
    // large, medium, small. LayoutKnob relies on the same.
    return style == kCustom ? nullptr : &kSizes[style / 2];
}

void FaderView::LayoutControlArea() {
    mLabelLeft = IsHorizontal();
    if (IsKnob())
        LayoutKnob();
    else
        LayoutFader();
}

void FaderView::LayoutKnob() {
    static constexpr uint32_t kPictures[] = {PictureId::kKnobLarge, PictureId::kKnobMedium, PictureId::kKnobSmall};
    const int32_t style = GetSizeStyle();
    // A picture of the user's goes before the built-in one. A custom style without one sets no
    // picture here.
    if (mRecord.GetPictureId())
        mSkin.SetUser(mRecord.GetPictureId(), GetPictures());
    else if (style != kCustom)
        SetPanelTintedPicture(kPictures[style / 2]);
    if (!mSkin) return;
    mTravel = GetFrameCount();
    // The width is rounded up to a multiple of 8 and the picture centred in it: 45 becomes 48, the
    // margin is (48 - 45 + 1) / 2 = 2, and the centre line lies at 2 + 22 = 24.
    const int32_t width = GetFrameWidth(), rounded = (width + 7) & ~7;
    const int32_t margin = (rounded - width + 1) / 2 + (style == kMedium && !mRecord.GetValueHidden() ? 4 : 0);
    mCentreLine = margin + width / 2;
    mControlArea = {margin, 0, margin + width, GetFrameHeight()};
}

// A picture of the user's brings its own sizes, except where it stretches.
void FaderView::TakeSkinSizes() {
    // A picture with frames is never stretched, so both of its sizes count.
    const bool fixedHeight = HasFrames() || !StretchesVertically(),
               fixedWidth = HasFrames() || !StretchesHorizontally();
    // References let one assignment reach the right member in either direction. A horizontal
    // picture 20 wide and 16 high with a head of 4 gives a handle of 20 and a groove of 12; turned
    // upright, 16 wide and 20 high, it gives the same.
    int32_t &along = mHandleLength, &across = mGrooveWidth;
    if (fixedHeight) (IsHorizontal() ? across : along) = IsHorizontal() ? GetFrameHeight() - mHead : GetFrameHeight();
    if (fixedWidth) (IsHorizontal() ? along : across) = IsHorizontal() ? GetFrameWidth() : GetFrameWidth() - mHead;
}

void FaderView::LayoutFader() {
    const bool isHorizontal = IsHorizontal();
    const int32_t skin = mRecord.GetPictureId();
    if (skin) {
        mSkin.SetUser(skin, GetPictures());
        mHead = mRecord.mHeadSize;
    }
    // A custom style has no entry and keeps the sizes it had, apart from those that TakeSkinSizes
    // sets.
    if (const Sizes* sizes = GetSizes(GetSizeStyle())) {
        mGrooveWidth = sizes->groove;
        mHandleLength = sizes->handle;
        if (!skin) mHead = sizes->head;
        if (!skin) mSkin.SetBuiltIn(isHorizontal ? sizes->horizontalHandle : sizes->verticalHandle, GetPictures());
    }
    if (!mSkin) return;
    // Has to follow the sizes of the style, which would otherwise overwrite those of the picture.
    if (skin) TakeSkinSizes();

    const int32_t length = std::clamp(mRecord.mCtrlWidth, 1, 2048);
    // Without a head the handle lies inside the groove and loses a pixel at each end, so a length
    // of 100 leaves 98. The lower limit of 1 keeps the last offset from going below 0.
    mTravel = skin && HasFrames() ? GetFrameCount() : std::max(1, mHead ? length : length - 2);
    // The handle needs its own length beyond the travel: medium size with length 100 gives 111.
    // With frames, one frame is the whole length.
    const int32_t overall = mHandleLength + (skin && HasFrames() ? 0 : length);
    mScaleWidth = mRecord.mHideScale ? 0 : GetSizeStyle() == kLarge ? 3 : 2;
    const bool isFlush = skin && (HasFrames() || mHead == 0);  // the scale would touch the handle
    mScaleGap = mRecord.mHideScale || !isFlush ? 0 : isHorizontal ? 2 : 1;

    // Medium size with its scale gives 2 + 0 + 5 + 10 + 1 = 18. When horizontal, the centre line
    // is then 18 - 6 - 1 = 11, the middle of a groove from 6 to 16.
    const int32_t breadth = mScaleWidth + mScaleGap + mHead + mGrooveWidth + 1;
    if (isHorizontal) {
        mControlArea = {0, 0, overall, breadth};
        mCentreLine = breadth - (mGrooveWidth + 3) / 2 - 1;
    } else {
        mCentreLine = RoundUpTo4(mGrooveWidth / 2);
        const int32_t left = mCentreLine - mGrooveWidth / 2;
        mControlArea = {left, 0, left + breadth, overall};
    }
}

void FaderView::Layout() {
    SkinableCtrlView::Layout();
    mPosition = mpModule->GetValuePosition();
    // Needs the travel, so it comes after the base class has laid out the control.
    FindHandle();
}

// The handle moves in whole steps of the value.
void FaderView::FindHandle() {
    const int32_t resolution = GetResolution(), last = mTravel - 1;
    // The top position goes straight to the end, so that rounding down to a step cannot leave the
    // handle short of it.
    if (mPosition >= resolution) {
        mHandleOffset = last;
        return;
    }
    // With resolution 100, travel 100, range 1 and step size 0.25, a step is 24.75 pixels.
    // Position 60 gives 59.4, which is cut to two steps or 49.5 and rounded to 50. Positions 50 to
    // 74 all put the handle there.
    const double offset = double(std::max(mPosition, 0)) * last / resolution;
    const double range = std::abs(double{mpModule->GetRangeMax()} - mpModule->GetRangeMin());
    const double step = std::abs(double{mpModule->GetStepSize()}) * last / range;
    // An empty range makes the quotient infinite or not a number, and a step size of 0 makes it 0.
    // The handle then follows the position without steps.
    const bool hasSteps = std::isfinite(step) && step > 0;
    // The small addition keeps a quotient that should be whole, but came out just below it, from
    // losing a step.
    const double stepped = hasSteps ? std::trunc(offset / step + 1e-6) * step : offset;
    mHandleOffset = std::clamp(static_cast<int32_t>(std::floor(stepped + 0.5)), 0, last);
}

// ---- Drawing

void FaderView::Draw(ViewPainter& painter, const TRect& dirty) {
    DrawLabel(painter, dirty);
    // Read again here, so a change of value needs only a redraw and no new layout.
    mPosition = mpModule->GetValuePosition();
    if (mSkin && mControlArea.Intersects(dirty)) {
        FindHandle();
        if (IsKnob())
            painter.DrawPicture(mControlArea.GetTopLeft(), *mSkin.Get(), mHandleOffset);
        else if (IsHorizontal())
            DrawHorizontal(painter);
        else
            DrawVertical(painter);
    }
    DrawValueBox(painter, dirty, mpModule->GetDisplayValue());
}

constexpr int32_t kNumTicks = 7;

// Spreads the ticks over the travel from end to end: with 100 pixels, tick 0 is at 0, tick 3 at 50
// and tick 6 at 99.
int32_t FaderView::GetTick(int32_t index) const {
    return static_cast<int32_t>(index * (mTravel - 1) / double{kNumTicks - 1} + 0.5);
}

void FaderView::DrawVertical(ViewPainter& painter) {
    const TRect& area = mControlArea;
    const int32_t flat = !HasFrames() && mHead <= 0;  // the handle lies in the groove
    const int32_t right = area.left + mGrooveWidth + flat;
    // Counts from the bottom up: with a travel of 100 and a head, offset 0 puts the handle 99
    // pixels down and offset 99 at the top.
    const int32_t top = area.top + mTravel - 1 - mHandleOffset + flat;

    for (int32_t i = 0; i < kNumTicks && mScaleWidth > 0; ++i) {
        // Half of what the travel leaves over is half the handle, so the ticks line up with the
        // middle of the handle and not its edge.
        const int32_t y = area.top + (area.GetHeight() - mTravel) / 2 + GetTick(i), x = right + mHead + mScaleGap;
        painter.MoveTo(x, y);
        painter.LineTo(x + mScaleWidth, y, GetColour(kTickShade));
    }
    if (HasFrames()) return painter.DrawPicture(area.GetTopLeft(), *mSkin.Get(), mHandleOffset);
    if (!mRecord.mHideGroove) DrawVerticalGroove(painter, right, top + mHandleLength / 2);
    // Drawn after the groove so that the handle covers it, and wider than the groove by the head.
    painter.DrawPictureInRect({area.left + flat, top, right + mHead, top + mHandleLength}, *mSkin.Get(), 0);
}

// Two rails with a slot between them; the part below the handle shows the value.
void FaderView::DrawVerticalGroove(ViewPainter& painter, int32_t right, int32_t centre) {
    const int32_t left = mControlArea.left, top = mControlArea.top, bottom = mControlArea.bottom;
    const int32_t rail = GetSizeStyle() == kLarge ? 2 : 1;
    const uint32_t dark = GetColour(kDarkShade), light = GetColour(kLightShade), middle = GetColour(kRailShade);

    painter.MoveTo(right - 1, top);
    painter.LineTo(left, top, dark);
    painter.LineTo(left, bottom - 2, dark);
    painter.MoveTo(left + rail + 1, bottom - 3);
    painter.LineTo(left + rail + 1, top, dark);
    painter.FillRect({left + 1, top + 1, left + rail + 1, bottom - 2}, middle);

    painter.MoveTo(left + 1, bottom - 2);
    painter.LineTo(right, bottom - 2, light);
    painter.LineTo(right, top, light);
    painter.MoveTo(right - rail - 1, top + 1);
    painter.LineTo(right - rail - 1, bottom - 2, light);
    painter.FillRect({right - rail, top + 1, right, bottom - 2}, middle);

    const int32_t slotLeft = left + rail + 2, slotRight = right - rail - 2;
    // With the handle at the very top this part is left out, unless the picture has alpha and the
    // groove shows through it. The filled part below does the same at the bottom.
    if (mHandleOffset < mTravel - 1 || mSkin->alpha) {
        painter.MoveTo(slotRight, centre - 1);
        painter.LineTo(slotRight, top + 1, GetColour(kDeepGrey));
        painter.LineTo(slotLeft, top + 1, GetColour(kDeepGrey));
        painter.LineTo(slotLeft, centre, GetColour(kDeepGrey));
        painter.FillRect({slotLeft + 1, top + 2, slotRight, centre}, GetColour(kSlotShade));
    }
    if (mHandleOffset > 0 || mSkin->alpha) {
        painter.MoveTo(slotLeft, centre);
        painter.LineTo(slotLeft, bottom - 3, GetColour(kIndicatorShade));
        painter.LineTo(slotRight, bottom - 3, GetColour(kIndicatorShade));
        painter.LineTo(slotRight, centre - 1, GetColour(kIndicatorShade));
        painter.FillRect({slotLeft + 1, centre, slotRight, bottom - 3}, GetColour(kIndicator));
    }
}

void FaderView::DrawHorizontal(ViewPainter& painter) {
    const TRect& area = mControlArea;
    const int32_t flat = !HasFrames() && mHead <= 0, style = GetSizeStyle();
    const int32_t inset = style == kSmall || style == kMedium;
    const int32_t left = area.left + inset, grooveTop = area.top + mScaleWidth + mScaleGap + mHead - 1;
    const TRect groove = {left, grooveTop, area.right + inset - 2, grooveTop + mGrooveWidth + flat};
    // Counted back from the right edge: at medium size with length 100, offset 0 gives 111 + 1 -
    // 100 - 11 = 1 and offset 99 gives 100, where the handle ends at 111.
    const int32_t handle = area.right + inset + mHandleOffset - mTravel - mHandleLength - flat;

    for (int32_t i = 0; i < kNumTicks && mScaleWidth > 0; ++i) {
        const int32_t x = left + (area.GetWidth() - mTravel) / 2 + GetTick(i);
        painter.MoveTo(x, area.top);
        painter.LineTo(x, area.top + mScaleWidth, GetColour(kTickShade));
    }
    if (HasFrames()) return painter.DrawPicture({left, area.top + mScaleWidth}, *mSkin.Get(), mHandleOffset);
    if (!mRecord.mHideGroove) DrawHorizontalGroove(painter, groove, handle + mHandleLength / 2);
    const int32_t top = area.top + mScaleWidth + mScaleGap;
    painter.DrawPictureInRect({handle, top, handle + mHandleLength, top + mHead + mGrooveWidth}, *mSkin.Get(), 0);
}

void FaderView::DrawHorizontalGroove(ViewPainter& painter, const TRect& groove, int32_t centre) {
    const int32_t left = groove.left, right = groove.right, top = groove.top, bottom = groove.bottom;
    // A custom style has no rails here, whereas the vertical groove gives it rails of one pixel.
    const int32_t style = GetSizeStyle(), rail = style == kLarge ? 2 : style == kCustom ? 0 : 1;
    const uint32_t dark = GetColour(kDarkShade), light = GetColour(kLightShade), middle = GetColour(kRailShade);

    painter.MoveTo(right - 1, top);
    painter.LineTo(left, top, dark);
    painter.LineTo(left, bottom, dark);
    painter.MoveTo(left + 1, top + rail + 1);
    painter.LineTo(right, top + rail + 1, dark);
    painter.FillRect({left + 1, top + 1, right, top + rail + 1}, middle);

    painter.MoveTo(left + 1, bottom);
    painter.LineTo(right, bottom, light);
    painter.LineTo(right, top, light);
    painter.MoveTo(right, bottom - rail - 1);
    painter.LineTo(left, bottom - rail - 1, light);
    painter.FillRect({left + 1, bottom - rail, right, bottom}, middle);

    const int32_t slotTop = top + rail + 2, slotBottom = bottom - rail - 2;
    // The empty slot lies right of the handle's middle and the filled one left of it, so the value
    // grows to the right.
    if (mHandleOffset < mTravel - 1 || mSkin->alpha) {
        painter.MoveTo(centre + 1, slotTop);
        painter.LineTo(right - 1, slotTop, GetColour(kDeepGrey));
        painter.LineTo(right - 1, slotBottom, GetColour(kDeepGrey));
        painter.LineTo(centre, slotBottom, GetColour(kDeepGrey));
        painter.FillRect({centre + 1, slotTop + 1, right - 1, slotBottom}, GetColour(kSlotShade));
    }
    if (mHandleOffset > 0 || mSkin->alpha) {
        painter.MoveTo(centre, slotTop);
        painter.LineTo(left + 1, slotTop, GetColour(kIndicatorShade));
        painter.LineTo(left + 1, slotBottom, GetColour(kIndicatorShade));
        painter.LineTo(centre + 1, slotBottom, GetColour(kIndicatorShade));
        painter.FillRect({left + 2, slotTop + 1, centre + 1, slotBottom}, GetColour(kIndicator));
    }
}

// ---- The mouse

bool FaderView::IsDraggedFrom(TPoint point) const {
    // On a protected panel the value box can be dragged as well as the control.
    return IsProtected() ? mControlArea.United(mValueArea).Contains(point) : SkinableCtrlView::IsDraggedFrom(point);
}

bool FaderView::OnLeftDown(MouseButtonEventData& mouse) {
    const bool handled = SkinableCtrlView::OnLeftDown(mouse);
    const TPoint point = {mouse.x, mouse.y};
    if (!IsProtected() || !IsDraggedFrom(point)) return handled;
    SetFocus();
    mPosition = mpModule->GetValuePosition();
    // Keeps the sum or difference of position and mouse, so the value does not jump on the press.
    // Position 40 grabbed at y 200 stores 240, and moving up to y 190 gives 50.
    mGrabOffset = IsHorizontal() ? mPosition - point.x : mPosition + point.y;
    return true;
}

bool FaderView::OnMouseMove(MouseEventData& mouse) {
    if (SkinableCtrlView::OnMouseMove(mouse)) return true;
    // The focus is taken only by a press that starts a drag, so other mouse moves end here.
    if (!HasFocus()) return false;
    const int32_t wanted = IsHorizontal() ? mGrabOffset + mouse.x : mGrabOffset - mouse.y;
    // The grab offset stays as it was beyond the ends, so the mouse has to come back to where it
    // passed the end before the value moves again.
    const int32_t position = std::clamp(wanted, 0, GetResolution());
    // Moves that stay on the same position are not sent to the module.
    if (position != mPosition) mpModule->SetControlPosition(position, true, false);
    mPosition = position;
    return true;
}

bool FaderView::OnLeftUp(MouseButtonEventData& mouse) {
    const bool handled = SkinableCtrlView::OnLeftUp(mouse);
    // Released whatever the protection is now, so a panel opened during a drag does not leave the
    // control holding the focus.
    if (HasFocus()) ReleaseFocus();
    return IsProtected() || handled;
}
