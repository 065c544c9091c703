/*
 * Draws the module's inputs and its two values into a field that fades from tick to tick. OnTick
 * compares the present inputs and Look with the last ones and, if anything differs or still fades,
 * lets RedrawField draw into mField and copy it to mShown, which is what Draw paints. In scope
 * mode the points come through DrawPoint instead, straight into mField, for which the view enters
 * itself in the record as the plot. Resizing and redrawing mField happen under the record's
 * mPlotLock, and the entry must be taken out before the view leaves its form.
 */
#include "views/pads/XYView.h"

#include <cmath>
#include <cstring>

#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/fonts/Font.h"
#include "views/controls/Pixels.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<XYViewData, XYView> gXYMaker;

constexpr uint32_t kCursorColour = 0xFFFFFFFF, kFullAlpha = 0xFF000000;
enum XYRange { kLeftValue, kRightValue, kBottomValue, kTopValue };

XYView::XYView(XYViewData& record) : PadView(record), mRecord(record), mParams(*record.mpParams) {
    constexpr uint32_t kLayer = 4;
    SetLayer(kLayer);
    mDoubleClickPresses = true;
    mProbe.Resize(1, 1);
}

// The record may be gone by the time that a view is deleted, but not when it is detached.
XYView::~XYView() {
    if (mForm) StopPlotting();
}

void XYView::DetachFromForm() {
    StopPlotting();
    PadView::DetachFromForm();
}

void XYView::StopPlotting() {
    const std::lock_guard lock(mRecord.mPlotLock);
    // Views can share a record, and another one may have entered itself since, so only the view's
    // own entry is taken out.
    if (mRecord.mpPlot == this) mRecord.mpPlot = nullptr;
}

void XYView::Layout() {
    PadView::Layout();
    {
        // The field must not change its size while points are plotted into it. The block ends
        // before RedrawField, which takes the same lock itself.
        const std::lock_guard lock(mRecord.mPlotLock);
        for (int32_t i : {TXYViewParams::kLine, TXYViewParams::kFill, TXYViewParams::kBack})
            mParams.SetColour(i, *mParams.GetInstrumentColour(i));
        for (ZA::UIA::Picture* picture : {&mField, &mShown}) {
            picture->Resize(mControlArea.GetWidth(), mControlArea.GetHeight());
            picture->SetClipRect({0, 0, picture->width, picture->height});
            picture->Clear(GetColour(kGraphBackground) | kFullAlpha);
        }
    }
    mProbe.Clear(GetColour(kGraphBackground) | kFullAlpha);
    // The inputs are read first because RedrawField draws mInputs, and ReadLook comes after the
    // resizing because the cursor's pixels depend on the field's size.
    ReadInputs();
    RedrawField(ReadLook());
}

// ---- Following the module

XYView::Look XYView::ReadLook() const {
    Look look = {.ranges = {mpModule->GetRangeMin(), mpModule->GetRangeMax(), mpModule->GetRangeMinY(),
                            mpModule->GetRangeMaxY()},
                 .cursor = {-1, -1},
                 .cursorSize = {mParams.mCursorWidth, mParams.mCursorHeight},
                 .objectType = mParams.mObjectType,
                 .background = mParams.mColours[TXYViewParams::kBack]};
    // Without a cursor it stays at -1, so that changes of the two values do not count as a new
    // look. Rows count downwards, hence 1 - Y: in a field 101 pixels high, a Y of 0.25 belongs to
    // row 75.
    if (mParams.mCursorType != 0)
        look.cursor = {LimitPixel(static_cast<float>(mField.width - 1) * mpModule->mpParamX->value),
                       LimitPixel(static_cast<float>(mField.height - 1) * (1 - mpModule->mpParamY->value))};
    return look;
}

bool XYView::ReadInputs() {
    // A scope has no objects, so its mInputs is emptied here and RedrawField's loop finds nothing
    // to draw.
    const bool hasObjects = !IsScope() && mpModule->mpMem && mParams.IsAnyParamConnected();
    const size_t voices = hasObjects ? mpModule->mpMem->mNumVoices : 0;
    bool changed = voices != mInputs.size();
    mInputs.resize(voices);
    for (size_t voice = 0; voice < voices; ++voice) {
        Inputs inputs;
        for (int32_t port = 0; port < 4; ++port)
            inputs[port] = mpModule->GetInputValue(static_cast<int32_t>(voice), port);
        // Compared as bytes, since a NaN is never equal to itself: an input that stays NaN would
        // otherwise count as new at each tick and keep the view from resting.
        changed |= std::memcmp(&inputs, &mInputs[voice], sizeof inputs) != 0;
        mInputs[voice] = inputs;
    }
    return changed;
}

// Fades the probe by one step, as Fade does with the field. Once the blend no longer alters its
// colour, nothing visible is left to fade; the alpha is masked out because it does not show.
bool XYView::StepProbe() {
    const uint32_t former = mProbe.GetPixel(0, 0);
    mProbe.FillRect(0, 0, 1, 1, mLook.background);
    return (mProbe.GetPixel(0, 0) ^ former) & ~kFullAlpha;
}

// In every channel as far from the colour as can be.
static uint32_t GetFarthestColour(uint32_t colour) { return kFullAlpha | (~colour >> 7 & 0x010101) * 0xFF; }

void XYView::OnTick() {
    if (mField.width == 0 || mField.height == 0) return;
    mRecord.mpPlot = this;
    const Look look = ReadLook();
    // The flag is read and reset in one go, so a point that comes after this counts for the next
    // tick.
    const bool hasNewInputs = ReadInputs(), hasNewPoints = mHasNewPoints.exchange(false);
    const bool changed = hasNewInputs || hasNewPoints || look != mLook;
    if (!StepProbe() && !changed) return;
    // A channel below 0x80 becomes 0xFF and the others 0: a background of 0x204080 sets the probe
    // to 0xFFFF00. Nothing newly drawn is farther from the background than that, so the probe is
    // the last to finish fading.
    if (changed) mProbe.Clear(GetFarthestColour(look.background));
    RedrawField(look);
    InvalidateArea(mControlArea);
}

// ---- The field

void XYView::UpdateScales() {
    // An empty range gets a scale of 0 instead of a division by zero. A field 200 pixels wide with
    // a range from -1 to 1 has 100 pixels per unit.
    const auto scale = [](int32_t pixels, double from, double to) { return to == from ? 0 : pixels / (to - from); };
    mScaleX = scale(mField.width, mLook.ranges[kLeftValue], mLook.ranges[kRightValue]);
    mScaleY = scale(mField.height, mLook.ranges[kBottomValue], mLook.ranges[kTopValue]);
}

// X is measured from the left value and Y down from the top one: at 100 pixels per unit and a
// range from -1 to 1, the point (0.5, 0.5) lands on column 150, row 50. A rounding of 0.5 picks
// the nearest pixel, 0 the one that the point lies in.
TPoint XYView::ToPixel(float x, float y, double rounding) const {
    return {LimitPixel((double{x} - mLook.ranges[kLeftValue]) * mScaleX + rounding),
            LimitPixel((double{mLook.ranges[kTopValue]} - y) * mScaleY + rounding)};
}

void XYView::DrawPoint(float x, float y, uint32_t colour) {
    const TPoint point = ToPixel(x, y, 0);
    // The opaque case below writes to the row's memory directly, so the point has to be inside the
    // picture. Points outside do not set the flag either and let the view rest.
    if (!mField.clipRect.Contains(point)) return;
    // Only an alpha of 0xFF reaches this value; other colours have to be blended.
    if (colour >= kFullAlpha)
        mField.GetRow(point.y)[point.x] = colour;
    else
        mField.FillRect(point.x, point.y, 1, 1, colour);
    mHasNewPoints.store(true, std::memory_order_relaxed);
}

void XYView::Fade() { mField.FillRect(0, 0, mField.width, mField.height, mLook.background); }

// The points of a scope have come since the last tick: they are shown before they fade.
void XYView::RedrawField(const Look& look) {
    const std::lock_guard lock(mRecord.mPlotLock);
    // UpdateScales reads the ranges from mLook, and the drawing uses the scales, so the three keep
    // this order.
    mLook = look;
    UpdateScales();
    // Objects are drawn anew each time, so the old ones fade first and the present ones stand out
    // at full strength.
    if (!IsScope()) Fade();
    for (const Inputs& inputs : mInputs) DrawObject(inputs);
    if (mParams.mCursorType != 0) DrawCursor();
    mShown.Blit(0, 0, mField.width, mField.height, mField, 0, 0);
    if (IsScope()) Fade();
}

void XYView::DrawCursor() {
    const TPoint at = mLook.cursor, size = mLook.cursorSize;
    // The size counts from the middle to each side: 3 gives a line of 7 pixels.
    mField.DrawHLine(at.x - size.x, at.y, 2 * size.x + 1, kCursorColour);
    mField.DrawVLine(at.x, at.y - size.y, 2 * size.y + 1, kCursorColour);
}

static void DrawFrameBox(ZA::UIA::Picture& picture, const TRect& box, uint32_t fill, uint32_t light, uint32_t dark) {
    if (box.IsEmpty()) return;
    const int32_t width = box.GetWidth(), height = box.GetHeight();
    picture.FillRect(box.left, box.top, width, height, fill);
    picture.DrawHLine(box.left, box.top, width, light);
    picture.DrawVLine(box.left, box.top, height, light);
    // The dark lines come last and win the corners that they share with the light ones. In a box
    // one pixel high or wide they would cover the light line altogether, so they are left out.
    if (height > 1) picture.DrawHLine(box.left, box.bottom - 1, width, dark);
    if (width > 1) picture.DrawVLine(box.right - 1, box.top, height, dark);
}

void XYView::DrawObject(const Inputs& inputs) {
    if (std::ranges::any_of(inputs, [](float value) { return std::isnan(value); })) return;
    const TPoint a = ToPixel(inputs[0], inputs[1], 0.5), b = ToPixel(inputs[2], inputs[3], 0.5);
    // The right and bottom edges are exclusive: corners at columns 10 and 13 give a box 3 pixels
    // wide, and two corners in the same column or row give none at all.
    const TRect box = {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
    const uint32_t colour = mParams.GetLineColour();
    const auto drawCross = [&](TPoint at) {
        mField.DrawVLine(at.x, 0, mField.height, colour);
        mField.DrawHLine(0, at.y, mField.width, colour);
    };
    switch (mParams.mObjectType) {
        // The kinds with two marks draw the second one and fall through to the first, which
        // therefore lies on top.
        case TXYViewParams::kTwoPixels: mField.FillRect(b.x, b.y, 1, 1, colour); [[fallthrough]];
        case TXYViewParams::kPixel: return mField.FillRect(a.x, a.y, 1, 1, colour);
        case TXYViewParams::kBar: return DrawFrameBox(mField, box, colour, colour, colour);
        case TXYViewParams::kShadowedBar:
            return DrawFrameBox(mField, box, colour, mParams.mLightColour, mParams.mDarkColour);
        // A fill of 0 has no alpha, so what is inside the outline stays visible.
        case TXYViewParams::kRectangle: return DrawFrameBox(mField, box, 0, colour, colour);
        case TXYViewParams::kTwoCrosses: drawCross(b); [[fallthrough]];
        case TXYViewParams::kCross: return drawCross(a);
        case TXYViewParams::kLines: return mField.DrawLine(a.x, a.y, b.x, b.y, colour);
    }
}

// ---- The values

TRect XYView::GetValueRect(bool isY) const {
    // Each value gets one half, less 2 pixels on either side: an area from 0 to 100 gives X 2 to
    // 48 and Y 52 to 98. The inset is a bool used as one pixel.
    const int32_t middle = mValueArea.left + mValueArea.GetWidth() / 2, inset = GetSizeStyle() != kSmall;
    return {(isY ? middle : mValueArea.left) + 2, mValueArea.top + inset, (isY ? mValueArea.right : middle) - 2,
            mValueArea.bottom};
}

TStr XYView::GetValueLabel(bool isY) const {
    const TStr& label = isY ? mParams.mYLabel : mParams.mXLabel;
    return label.IsEmpty() ? label : TStr(label.Text() + ": ");
}

void XYView::DrawValueArea(ViewPainter& painter) {
    constexpr int32_t kValueStyle = 5;
    painter.FillRect(mValueArea, GetColour(kSlotShade));
    // Closes the gap between the row of values and the field.
    painter.FillRect({mValueArea.left, mValueArea.bottom, mValueArea.right, mControlArea.top}, GetColour(kDeepGrey));
    for (const bool isY : {false, true}) {
        TStr value;
        value.FormatValue(isY ? mpModule->GetValueY() : mpModule->GetDisplayValue(), kValueStyle);
        const TRect rect = GetValueRect(isY);
        painter.DrawTextLeft(rect.GetTopLeft(), rect, GetValueFont(), {}, GetValueLabel(isY).Text() + value.Text());
    }
}

void XYView::Draw(ViewPainter& painter, const TRect& dirty) {
    DrawLabel(painter, dirty);
    if (!mValueArea.IsEmpty()) DrawValueArea(painter);
    if (mControlArea.Intersects(dirty)) painter.DrawPicture(mControlArea.GetTopLeft(), mShown, 0);
    // The frame goes around both areas and is drawn last, so that neither of them covers it.
    DrawStyledFrame(painter, mControlArea.United(mValueArea), mParams.mStyle);
}

bool XYView::OnLeftDouble(MouseButtonEventData& mouse) {
    if (!IsProtected() || !mValueArea.Contains({mouse.x, mouse.y})) return PadView::OnLeftDouble(mouse);
    // Adding the margin of 2 back to the right edge of X gives the middle again, from where on a
    // click belongs to Y.
    BeginValueEntry(mouse.x >= GetValueRect(false).right + 2);
    return true;
}

void XYView::SetupValueEditor(ZA::PVX::ValueEditControl& editor, bool isY) {
    TRect rect = GetValueRect(isY);
    if (const ZA::PVX::Font* font = GetValueFont())
        rect.left += std::min(font->GetTextWidth(GetValueLabel(isY).Text()), rect.GetWidth() / 2);
    editor.SetHorizontalAlign(ZA::PVX::DETAIL::TextItem::kLeft);
    editor.SetRect(rect);
}
