/*
 * Turns a reading into a number of lit lamps by comparing it with one threshold per lamp. Layout()
 * settles picture, lamp count and colours before it builds the lamps and polls for the first time.
 * Later ticks compare the new count with the former one and invalidate the difference. A picture
 * for the whole meter uses the same count, but as a frame number.
 */
#include "views/indicators/MeterView.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "views/controls/Pixels.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<MeterViewData, MeterView> gMeterMaker;

void MeterView::LayoutControlArea() {
    const bool isHorizontal = mMeter.GetHorizontal();
    mLabelLeft = isHorizontal;
    // Width and height of the record mean along and across the meter, not x and y: in a vertical
    // meter mCtrlWidth is the height of a lamp.
    mAlong = std::clamp(mMeter.mCtrlWidth, 1, kLargestSide);
    mAcross = std::clamp(mMeter.mCtrlHeight, 1, kLargestSide);
    if (mSkin) {
        // The references map screen directions to mAlong and mAcross, so that the picture's size
        // lands in the right one for either orientation.
        int32_t &width = isHorizontal ? mAlong : mAcross, &height = isHorizontal ? mAcross : mAlong;
        if (!StretchesHorizontally() || (IsOneFrame() && isHorizontal)) width = GetFrameWidth();
        if (!StretchesVertically() || (IsOneFrame() && !isHorizontal)) height = GetFrameHeight();
    }
    // Ten plain lamps of 5 pixels need 52, because GetLampRect() starts them one pixel in and one
    // is left at the end; with a picture for each lamp it is 50.
    const int32_t length = IsOneFrame() ? mAlong : mLampCount * mAlong + (mSkin ? 0 : 2);
    mControlArea = isHorizontal ? TRect{0, 0, length, mAcross} : TRect{0, 0, mAcross, length};
}

void MeterView::Layout() {
    // The order matters: IsOneFrame() needs the picture, the control area needs the lamp count,
    // and MakeLamps() copies the refreshed colours.
    mSkin.SetUser(mMeter.GetPictureId(), GetPictures());
    mLampCount = std::clamp(IsOneFrame() ? GetFrameCount() : mMeter.mLampCount, 1, kLargestSide);
    mMeter.RefreshDerivedColours();
    IndicatorView::Layout();
    MakeLamps();
    PollValue();
}

void MeterView::MakeLamps() {
    static constexpr Lamp kOver = {0, {0xFF330C0C, 0xFF330C0C}, {0xFFFF3C3C, 0xFFBF2D2D}};
    static constexpr Lamp kHot = {0, {0xFF32260C, 0xFF32260C}, {0xFFFABE3C, 0xFFBB8E2D}};
    const auto shade = [](uint32_t colour) { return Shades{colour, DarkenColour(colour, 0.75f)}; };
    mLamps.assign(mLampCount, {0, shade(mMeter.mOffColour), shade(mMeter.mOnColour)});
    if (mpModule->mType == ModuleType::kLevelMeter) {
        // The upper third of a level meter has warning colours: of 10 lamps, those from index 6.
        // The last one has the kOver colours in either style.
        std::fill(mLamps.begin() + 2 * mLampCount / 3, mLamps.end(), mMeter.GetStyle() == 0 ? kOver : kHot);
        mLamps.back() = kOver;
    }
    // The range is remembered so that PollValue() can tell when the thresholds are out of date.
    // Four lamps from -60 to 0 start at -60, -45, -30 and -15; converting after the division keeps
    // the steps even in decibels.
    const auto [low, high] = mRange = {mpModule->GetRangeMin(), mpModule->GetRangeMax()};
    for (int32_t i = 0; i < mLampCount; ++i)
        mLamps[i].threshold = ToReading(low + (high - low) * static_cast<float>(i) / static_cast<float>(mLampCount));
}

void MeterView::PollValue() {
    if (mRange != std::pair(mpModule->GetRangeMin(), mpModule->GetRangeMax())) MakeLamps();
    const float value = TakeReading();
    ShowValue(value);
    // Counts the unbroken run of lit lamps from the low end. With thresholds of 0, 0.25, 0.5 and
    // 0.75, a value of 0.6 lights three, and one of exactly 0.5 only two.
    const auto firstDark = std::ranges::find_if_not(mLamps, [=](const Lamp& lamp) { return value > lamp.threshold; });
    const auto lit = static_cast<int32_t>(firstDark - mLamps.begin());
    const int32_t former = std::exchange(mLitCount, lit);
    if (lit == former || mControlArea.IsEmpty()) return;
    // Going from 3 lit lamps to 5 repaints just those at index 3 and 4. A picture for the whole
    // meter changes everywhere.
    InvalidateArea(IsOneFrame() ? mControlArea : GetLampRect(std::min(lit, former), std::max(lit, former)));
}

TRect MeterView::GetLampRect(int32_t first, int32_t end) const {
    const int32_t inset = mSkin ? 0 : 1, x = mControlArea.left + inset, y = mControlArea.top + inset;
    if (mMeter.GetHorizontal()) return {x + first * mAlong, y, x + end * mAlong, mControlArea.bottom};
    // A vertical meter grows upwards while y grows downwards, so lamp 0 gets the lowest rectangle.
    return {x, y + (mLampCount - end) * mAlong, mControlArea.right, y + (mLampCount - first) * mAlong};
}

void MeterView::DrawLamps(ViewPainter& painter, const TRect& dirty) {
    const TPoint across = mMeter.GetHorizontal() ? TPoint{0, 1} : TPoint{1, 0};
    for (int32_t i = 0; i < mLampCount; ++i) {
        const TRect r = GetLampRect(i, i + 1);
        if (!r.Intersects(dirty)) continue;
        if (mSkin) {
            painter.DrawPictureInRect(r, *mSkin.Get(), i < mLitCount);
            continue;
        }
        const Shades& shades = i < mLitCount ? mLamps[i].lit : mLamps[i].unlit;
        // The first pixel at left and top is left to the grey ground, which separates the lamps.
        // The fill then leaves a line of the edge colour on both long sides of the row.
        painter.FillRect({r.left + 1, r.top + 1, r.right, r.bottom}, shades.edge);
        painter.FillRect({r.left + 1 + across.x, r.top + 1 + across.y, r.right - across.x, r.bottom - across.y},
                         shades.fill);
    }
}

void MeterView::Draw(ViewPainter& painter, const TRect& dirty) {
    DrawLabel(painter, dirty);
    DrawValueBox(painter, dirty, mShownValue);
    if (mControlArea.IsEmpty()) return;
    // No lit lamp and one lit lamp both show frame 0; with all lit, the last frame appears.
    if (IsOneFrame()) return painter.DrawPictureInRect(mControlArea, *mSkin.Get(), std::max(mLitCount - 1, 0));
    if (!mSkin) {
        painter.FillRect(mControlArea, GetColour(kGreyFrame));
        DrawBevel(painter);
    }
    DrawLamps(painter, dirty);
}
