/*
 * Turns a module's input into a colour and a lit state, and paints them as a coloured square or as
 * one of two picture frames. On each tick PollValue() of the concrete lamp reads the input and
 * hands the result to ShowLight(), which asks for a repaint only when the look changes. Draw()
 * then paints from what ShowLight() has stored.
 */
#include "views/indicators/LampView.h"

#include "model/graph/TSModul.h"
#include "views/controls/Pixels.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<LampBiViewData, LampBiView> gLampMaker;
static PanelViewMaker<LampRGBViewData, LampRGBView> gRgbLampMaker;

LampView::LampView(LampViewBaseData& record) : IndicatorView(record) { mSmallValueGap = 2; }

void LampView::LayoutControlArea() {
    IndicatorView::LayoutControlArea();
    mSkin.SetUser(mRecord.GetPictureId(), GetPictures());
    if (!mSkin) return;
    // A shown frame adds a pixel on each side. A picture 10 pixels wide gets an area of 12, and
    // Draw() insets it by 1 at either end, so the picture keeps its size.
    const int32_t frame = mRecord.GetFrameStyle() == CtrlViewData::kFrameShown ? 2 : 0;
    mControlArea.right = (StretchesHorizontally() ? mControlArea.right : GetFrameWidth()) + frame;
    mControlArea.bottom = (StretchesVertically() ? mControlArea.bottom : GetFrameHeight()) + frame;
}

void LampView::ShowLight(uint32_t colour, bool isLit) {
    // A picture depends on the lit state alone and a plain face on the colour alone. A continuous
    // lamp with a picture is thus not repainted for each change of brightness.
    if (mSkin ? isLit != mIsLit : colour != mColour) InvalidateArea(mControlArea);
    mColour = colour;
    mIsLit = isLit;
}

// Darker than the face, and darker still in the corners, which rounds the lamp.
void LampView::DrawRim(ViewPainter& painter) {
    const TRect rim = {mControlArea.left + 1, mControlArea.top + 1, mControlArea.right, mControlArea.bottom};
    if (rim.IsEmpty()) return;
    painter.FillRect(rim, DarkenColour(mColour, 0.75f));
    for (int32_t x : {rim.left, rim.right - 1})
        for (int32_t y : {rim.top, rim.bottom - 1}) painter.FillRect({x, y, x + 1, y + 1}, DarkenColour(mColour, 0.5f));
}

void LampView::Draw(ViewPainter& painter, const TRect& dirty) {
    DrawLabel(painter, dirty);
    const int32_t style = mRecord.GetFrameStyle();
    if (!mControlArea.IsEmpty() && style <= CtrlViewData::kFrameShown) {
        TRect face = mControlArea;
        if (style == CtrlViewData::kFrameShown) {
            DrawBevel(painter);
            if (!mSkin) DrawRim(painter);
            const int32_t inset = mSkin ? 1 : 2;
            face = {face.left + inset, face.top + inset, face.right - 1, face.bottom - 1};
        }
        if (mSkin)
            painter.DrawPictureInRect(face, *mSkin.Get(), mIsLit);
        else
            painter.FillRect(face, mColour);
    }
    DrawValueBox(painter, dirty, mShownValue);
}

void LampBiView::Layout() {
    mColours.RefreshDerivedColours();
    LampView::Layout();
}

void LampBiView::PollValue() {
    const float low = ToReading(mpModule->GetRangeMin()), high = ToReading(mpModule->GetRangeMax());
    // Taken once per poll, since a level reading covers the time since the last call and a second
    // call would miss the peak.
    const float value = TakeReading();
    if (!mpModule->IsContinuous()) {
        // The lower limit is outside and the upper one inside: with a range of 0 to 1, an input of
        // 0 is dark and 1 is lit.
        const bool isLit = value > low && value <= high;
        ShowValue(isLit);
        return ShowLight(isLit ? mColours.mOnColour : mColours.mOffColour, isLit);
    }
    const bool isInside = value > low && value<high, isAbove = high> low ? value >= high : value > high;
    // From -60 to 0, a value of -45 mixes in a quarter of the lit colour. Being inside implies low
    // < high, so the divisor is above zero; outside, the mix is 0 or 1.
    const float mix = isInside ? static_cast<float>((double{value} - low) / (double{high} - low)) : isAbove;
    ShowValue(isInside ? value : isAbove ? high : low);
    ShowLight(MixColours(mColours.mOffColour, mColours.mOnColour, mix), mix > 0);
}

void LampRGBView::PollValue() {
    // The 0xFF is shifted up into the alpha byte by the three rounds. Inputs of 1, 0.5 and 0 give
    // 0xFFFF7F00.
    uint32_t colour = 0xFF;
    for (int32_t port = 0; port < 3; ++port) {
        const float value = mpModule->GetInputValue(0, port);
        colour = colour << 8 | (value > 0 ? static_cast<uint32_t>(std::min(value, 1.0f) * 255) : 0);
    }
    ShowLight(colour, false);
}
