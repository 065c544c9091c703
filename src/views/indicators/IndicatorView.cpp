/*
 * Supplies what indicators share: the reading, its display and the areas they cover. TakeReading
 * fetches a value from the module, and ShowValue keeps it and repaints only the value area when it
 * differs.
 */
#include "views/indicators/IndicatorView.h"

#include <bit>

#include "dsp/tables/DspTables.h"
#include "gp/Region.h"
#include "model/graph/TSModul.h"

IndicatorView::IndicatorView(LampViewBaseData& record) : SkinableCtrlView(record.mpModule), mRecord(record) {}

bool IndicatorView::GetOpaqueRegion(ZA::GP::Region& region) {
    const int32_t style = mRecord.GetFrameStyle();  // there is a gap between a picture and its frame
    const bool hasFace =
        mSkin ? !mSkin->alpha && style != CtrlViewData::kFrameShown : style <= CtrlViewData::kFrameShown;
    // The value area always counts as opaque, the rest of the control only when its face is solid.
    region = ToForm(mValueArea);
    if (hasFace) ZA::GP::Region::Union(region, region, ToForm(mControlArea));
    return !region.IsEmpty();
}

void IndicatorView::LayoutUnionArea() {
    SkinableCtrlView::LayoutUnionArea();
    // DrawBevel draws on the right and bottom edges themselves, which lie just outside the
    // rectangle, hence the extra pixel.
    if (!mControlArea.IsEmpty())
        mUnionArea.Unite({mControlArea.left, mControlArea.top, mControlArea.right + 1, mControlArea.bottom + 1});
}

bool IndicatorView::IsLevel() const {
    return mpModule->mType == ModuleType::kLevelLamp || mpModule->mType == ModuleType::kLevelMeter;
}

float IndicatorView::TakeReading() {
    if (IsLevel()) return mpModule->mStateBits & TSModul::kOff ? 0 : mpModule->TakeMeterValue();
    return mpModule->mpMem ? mpModule->GetInputValue(0, 0) : mpModule->GetRangeMin();
}

// Limits of a level count in steps of 2 dB: -3 becomes the gain of -6 dB.
float IndicatorView::ToReading(float limit) const { return IsLevel() ? DecibelsToGain(2 * limit) : limit; }

void IndicatorView::ShowValue(float value) {
    // Compared by bits, so a lasting NaN equals itself and doesn't repaint every time.
    if (std::bit_cast<uint32_t>(value) == std::bit_cast<uint32_t>(mShownValue)) return;
    mShownValue = value;
    InvalidateArea(mValueArea);
}

void IndicatorView::DrawBevel(ViewPainter& painter) {
    const TRect& area = mControlArea;
    painter.MoveTo(area.right - 1, area.top);
    painter.LineTo(area.left, area.top, GetColour(kDarkShade));
    painter.LineTo(area.left, area.bottom, GetColour(kDarkShade));
    painter.MoveTo(area.left + 1, area.bottom);
    painter.LineTo(area.right, area.bottom, GetColour(kLightShade));
    painter.LineTo(area.right, area.top, GetColour(kLightShade));
}
