/*
 * Draws a panel's small graphs as one vertical stroke for each pixel column. Layout() sizes mCurve
 * to the control area's width, and on each tick OnTick() has RefreshCurve() fill it again from the
 * module's memory and asks for a repaint if something differs. Both Draw() methods just read what
 * was filled last. The delay's graph adds two marker columns, which its own RefreshCurve() works
 * out along with the curve.
 */
#include "views/controls/GraphView.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstring>
#include <utility>

#include "dsp/previews/CurvePreviews.h"
#include "gp/Region.h"
#include "model/graph/TSModul.h"
#include "views/Command.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<GraphViewData, GraphView> gGraphMaker;
static PanelViewMaker<DelayGraphViewData, DelayGraphView> gDelayMaker;

CurveView::CurveView(CtrlViewData& record) : CtrlView(record.mpModule), mRecord(record) {
    constexpr uint32_t kLayer = 3;
    SetLayer(kLayer);
    mHasValue = false;
}

// ---- Layout

bool CurveView::IsTransparent() const { return !mLabelArea.IsEmpty() || mRecord.GetPictureHidden(); }

bool CurveView::GetOpaqueRegion(ZA::GP::Region& region) {
    if (mRecord.GetPictureHidden() || mUnionArea.IsEmpty()) return false;
    region = ToForm(mUnionArea);
    return true;
}

void CurveView::LayoutControlArea() {
    CtrlView::LayoutControlArea();
    // Moves the area right and down to make room for the frame on its left and top;
    // LayoutUnionArea() adds the same margin on the other two sides.
    mControlArea.Offset({kSunkenFrame, kSunkenFrame});
}

void CurveView::LayoutUnionArea() {
    mUnionArea = {};
    if (!mControlArea.IsEmpty())
        mUnionArea = {0, 0, mControlArea.right + kSunkenFrame, mControlArea.bottom + kSunkenFrame};
}

void CurveView::Layout() {
    CtrlView::Layout();
    // Needs the width that the base layout has settled. RefreshCurve() is virtual, so a delay's
    // markers are worked out for the new width too.
    mCurve.resize(mControlArea.GetWidth(), -1);
    RefreshCurve();
}

// Nobody tells when a sound moves its filter or envelope: the view looks on every tick.
void CurveView::OnTick() {
    mpModule->mIsWatched = mpModule->mRedrawPending = true;  // a Scope begins no trace while this one is read
    const bool isOther = RefreshCurve();
    mpModule->mRedrawPending = false;
    if (isOther) Invalidate(kRefreshContent);
}

void CurveView::DetachFromForm() {
    CtrlView::DetachFromForm();
    mpModule->mIsWatched = false;
}

bool CurveView::RefreshCurve() {
    if (mCurve.empty()) return false;
    const std::vector<float> former = mCurve;
    const CurvePreviewRoutine routine = mpModule->mpMem ? PickCurvePreviewRoutine(mpModule) : nullptr;
    if (routine)
        routine(mpModule->mpMem, mCurve.data(), static_cast<int32_t>(mCurve.size()), mControlArea.GetHeight());
    else
        mCurve.assign(mCurve.size(), -1);
    // Compares bits, not numbers: a NaN that stays the same counts as unchanged, where != on
    // floats would report a change on every tick.
    return std::memcmp(former.data(), mCurve.data(), mCurve.size() * sizeof(float)) != 0;
}

// ---- Columns

bool CurveView::IsValue(float value) { return std::isfinite(value) && value != FLT_MAX; }

void CurveView::FillColumn(ViewPainter& painter, int32_t column, uint32_t colour) {
    const int32_t x = mControlArea.left + column;
    painter.MoveTo(x, mControlArea.bottom - 1);
    painter.LineTo(x, mControlArea.top - 1, colour);
}

static int32_t ToPixel(float value) {
    // Casting a float beyond the range of int32_t is undefined, so far values are cut first.
    // Callers keep NaN out, which clamp() would let through.
    constexpr float kFar = 32767;
    return static_cast<int32_t>(std::clamp(value, -kFar, kFar) + 0.5f);
}

void CurveView::DrawColumn(ViewPainter& painter, int32_t column, float value, float previous, uint32_t below) {
    const int32_t bottom = mControlArea.bottom, height = mControlArea.GetHeight(), x = mControlArea.left + column;
    const int32_t current = ToPixel(value), former = ToPixel(previous);
    const uint32_t background = GetColour(kGraphBackground);
    // Both ends lie outside on the same side: under the area the column is plain background, over
    // it the whole column is below the line.
    if (current < 0 && former < 0) return FillColumn(painter, column, background);
    if (current > height - 1 && former > height - 1) return FillColumn(painter, column, below);

    // Heights count upwards, y downwards. With bottom 50 and both values 10 the line is row 39
    // alone: LineTo() stops short of lineTop, 38.
    int32_t lineBottom = bottom - 1 - current, lineTop = lineBottom - 1;
    if (former < current) {
        // Rising from 5 to 10 covers heights 6 to 10, rows 43 to 39, as the column before has
        // painted 5. The limits keep the stroke inside the area.
        lineBottom = bottom - 2 - std::max(former, -1);
        lineTop = bottom - 2 - std::min(current, height - 1);
    } else if (current < former) {
        // Falling from 10 to 5 covers heights 9 to 5, rows 40 to 44.
        lineBottom = bottom - 1 - std::max(current, 0);
        lineTop = bottom - 1 - std::min(former, height);
    }
    painter.MoveTo(x, bottom - 1);
    painter.LineTo(x, lineBottom, below);
    painter.LineTo(x, lineTop, GetColour(kGraphLine));
    painter.LineTo(x, mControlArea.top - 1, background);
}

// ---- The two views

void GraphView::Draw(ViewPainter& painter, const TRect& dirty) {
    DrawLabel(painter, dirty);
    if (mControlArea.IsEmpty() || !mUnionArea.Intersects(dirty)) return;
    const bool isTrace = mpModule->mType == ModuleType::kScope && mpModule->mpMem;  // a line with nothing below it
    const uint32_t below = GetColour(isTrace ? kGraphBackground : kGraphFill);
    for (size_t i = 0; i < mCurve.size(); ++i) {
        const int32_t column = static_cast<int32_t>(i);
        // A column after a gap is joined to its own value and so starts flat.
        if (!IsValue(mCurve[i]))
            FillColumn(painter, column, GetColour(kGraphBackground));
        else
            DrawColumn(painter, column, mCurve[i], i > 0 && IsValue(mCurve[i - 1]) ? mCurve[i - 1] : mCurve[i], below);
    }
    if (isTrace) DrawLevel(painter);
    DrawSunkenFrame(painter, mControlArea);
}

// A dotted line where the Scope shows 0.
void GraphView::DrawLevel(ViewPainter& painter) {
    constexpr uint32_t kLevelMarker = 0xFFC0C0C0;
    const float level = mpModule->GetScopeLevel();
    // Negated so that NaN is turned away as well.
    if (!(std::fabs(level) <= 1)) return;
    // Level 1 falls on the top row and -1 on the bottom one; with a height of 101, level 0 is 50
    // rows down.
    const int32_t y = mControlArea.top + ToPixel((mControlArea.GetHeight() - 1) * 0.5f * (1 - level));
    for (size_t i = 0; i < mCurve.size(); ++i) {
        const int32_t x = mControlArea.left + static_cast<int32_t>(i);
        if (x % 4 || !IsValue(mCurve[i])) continue;
        painter.MoveTo(x, y);
        painter.LineTo(x, y - 1, kLevelMarker);
    }
}

bool DelayGraphView::RefreshCurve() {
    // Place 0 is the rightmost column, 1 the leftmost: with a width of 101, 0.25 gives column 75.
    // Anything outside, NaN included, gives -1, which matches no column.
    const auto column = [this](float place) {
        return place >= 0 && place <= 1 ? static_cast<int32_t>((1 - place) * (mControlArea.GetWidth() - 1)) : -1;
    };
    float end, unused;
    mpModule->GetPlayPositions(end, unused);
    const std::pair markers{column(mpModule->GetPlayPosition()), column(end)};
    const bool moved = std::exchange(mMarkers, markers) != markers;
    // The base call stands first: after a moved marker || would skip it, and the curve would go
    // stale.
    return CurveView::RefreshCurve() || moved;
}

void DelayGraphView::Draw(ViewPainter& painter, const TRect& dirty) {
    constexpr uint32_t kPlayMarker = 0xFFC0FFC0, kEndMarker = 0xFFFFFFFF;
    DrawLabel(painter, dirty);
    if (mControlArea.IsEmpty() || !mUnionArea.Intersects(dirty)) return;
    const uint32_t background = GetColour(kGraphBackground);
    // Kept across markers and gaps, so the line goes on from the last value drawn. The middle
    // height serves when column 0 isn't drawn as a value.
    float previous = (mControlArea.GetHeight() - 1) / 2.0f;
    for (int32_t i = 0; i < static_cast<int32_t>(mCurve.size()); ++i) {
        const float value = mCurve[i];
        if (i == mMarkers.first || i == mMarkers.second || !IsValue(value)) {
            FillColumn(painter, i, i == mMarkers.first ? kPlayMarker : i == mMarkers.second ? kEndMarker : background);
            continue;
        }
        DrawColumn(painter, i, value, i == 0 ? value : previous, background);
        previous = value;
    }
    DrawSunkenFrame(painter, mControlArea);
}

void DelayGraphView::AppendOwnMenuItems(ZA::UIA::HMenu& menu) {
    menu.InsertItem(-1, "Save Delay Buffer...", Command::kSaveDelayBuffer);
}

bool DelayGraphView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    if (command != Command::kSaveDelayBuffer) return CurveView::DoCommand(command, phase, result);
    // Answers kIsEnabled; in other phases it is false, though the command still counts as handled.
    result = phase == kIsEnabled && mpModule->mpDelay;
    if (phase == kExecute && mpModule->mpDelay) mpModule->CloudDelaySaveBuffer();
    return true;
}
