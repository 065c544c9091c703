/*
 * Paints the parts that controls share: label, frames and value box. Positions come from the areas
 * that Layout left behind, and the label and value box are skipped when they lie outside the dirty
 * rectangle. The frames are built from DrawFrame3D with different distances and colours.
 */
#include <cmath>
#include <cstdio>

#include "model/graph/TSModul.h"
#include "pvx/fonts/Font.h"
#include "views/controls/CtrlView.h"

void CtrlView::DrawLabel(ViewPainter& painter, const TRect& dirty) {
    if (!mLabelArea.Intersects(dirty)) return;
    // A name beside the control ends next to it; one above is centred over it.
    if (mLabelLeft)
        painter.DrawTextRight(mLabelArea.GetTopLeft(), mLabelArea, GetLabelFont(), {}, mpModule->mName);
    else
        painter.DrawTextCentered(mLabelArea.top, mLabelArea, GetLabelFont(), {}, mpModule->mName);
}

void CtrlView::DrawFrame3D(ViewPainter& painter, const TRect& rect, int32_t distance, uint32_t topLeft,
                           uint32_t bottomRight) {
    // For a rectangle from 10 to 20, distance 1 draws at 9 and 20, just outside; 0 draws on its
    // own edge pixels at 10 and 19, and -1 one pixel further in.
    const int32_t left = rect.left - distance, top = rect.top - distance;
    const int32_t right = rect.right + distance - 1, bottom = rect.bottom + distance - 1;
    painter.MoveTo(left, bottom);
    painter.LineTo(left, top, topLeft);
    painter.LineTo(right, top, topLeft);
    painter.LineTo(right, bottom, bottomRight);
    painter.LineTo(left, bottom, bottomRight);
}

void CtrlView::DrawFrame(ViewPainter& painter, const TRect& rect) {
    constexpr uint32_t kBlack = 0xFF000000;
    DrawFrame3D(painter, rect, 1, kBlack, kBlack);
}

void CtrlView::DrawSunkenFrame(ViewPainter& painter, const TRect& rect) {
    DrawFrame(painter, rect);
    DrawFrame3D(painter, rect, kSunkenFrame, GetColour(kDarkShade), GetColour(kLightShade));
}

// As many digits as the range needs, and decimals in what is left of the box.
std::string CtrlView::FormatValue(float value) const {
    const double low = std::trunc(mpModule->GetRangeMin()), high = std::trunc(mpModule->GetRangeMax());
    int32_t digits = low < 0 || high < 0 ? 6 : 5;
    // The sign counts as a digit. A range of 0 to 127 goes from 5 down to 3 digits, which leaves 2
    // decimals, or 1 in a small box; -64 to 64 also ends at 3. If the digits alone exceed the box,
    // dashes are shown.
    for (double limit = 10000; low > -limit && high < limit && digits > 1; limit /= 10) --digits;
    const int32_t decimals = (GetSizeStyle() == kSmall ? 4 : 5) - digits;
    if (decimals < 0) return "---";
    char buffer[64];
    std::snprintf(buffer, sizeof buffer, "%.*f", decimals, double{value});
    std::string text = buffer;
    // Without a point the zeros belong to the number: 100 must not become 1. Otherwise 2.50
    // becomes 2.5, 3.00 becomes 3, and -0.00 ends as 0.
    if (text.find('.') == std::string::npos) return text;
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text == "-0" ? "0" : text;
}

void CtrlView::DrawValueBox(ViewPainter& painter, const TRect& dirty, float value) {
    if (!mValueArea.Intersects(dirty)) return;
    painter.FillRect(mValueArea, GetColour(kSlotShade));
    DrawFrame3D(painter, mValueArea, 0, GetColour(kDarkShade), GetColour(kLightShade));
    DrawFrame3D(painter, mValueArea, -1, GetColour(kDeepGrey), GetColour(kDeepGrey));
    // The two frames take 2 pixels at each side; a small box is just 10 high, so its text may
    // overlap the inner line above and below.
    const int32_t margin = GetSizeStyle() == kSmall ? 1 : 2;
    const TRect text = {mValueArea.left + 2, mValueArea.top + margin, mValueArea.right - 2, mValueArea.bottom - margin};
    painter.DrawTextCentered(text.top, text, GetValueFont(), {}, FormatValue(value));
}
