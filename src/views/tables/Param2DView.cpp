/*
 * Lays out, draws and handles the mouse for the frame around a graph, and leaves the graph's
 * contents to derived classes. Layout fixes the areas first; the rectangles of bars, ruler and
 * mode box are derived from them on demand, so hit testing and drawing share the same geometry. A
 * press stores the part hit in mPressed, later moves go to that part until the button is released
 * or the capture is lost. Dragging a bar changes its TableAxis, whose window in turn gives the
 * thumb that is drawn.
 */
#include "views/tables/Param2DView.h"

#include <cmath>
#include <utility>

#include "pvx/fonts/Font.h"
#include "resources/FontIds.h"
#include "views/pictures/SharedFonts.h"

constexpr int32_t kBarGap = 5, kBarSize = 11, kRulerHeight = 12, kGripLength = 7;

// The view and its three axes keep references into the record's parameters, so mpParams must be
// set and must outlive the view. The axes are built from mParams, which therefore has to stay
// declared before them.
Param2DView::Param2DView(EventArrayViewData& record)
    : Base2DView(record),
      mParams(*record.mpParams),
      mColumns(mParams, mParams.mRangeX),
      mRows(mParams, mParams.mRangeY),
      mValues(mParams, mParams.mRangeValue) {
    constexpr uint32_t kLayer = 4;
    SetLayer(kLayer);
}

// ---- Layout

void Param2DView::LayoutControlArea() {
    // The base places the graph first; moving it down by the ruler's height then frees the strip
    // that GetRulerRect returns.
    Base2DView::LayoutControlArea();
    if (mParams.mShowPosLine) mControlArea.OffsetVertical(kRulerHeight);
}

void Param2DView::LayoutValueArea() { PlaceValueRowAbove(); }

void Param2DView::LayoutUnionArea() {
    Base2DView::LayoutUnionArea();
    // Without a graph GetBarRect gives no bars either, so no room is added for them.
    if (mControlArea.IsEmpty()) return;
    if (mParams.mShowVScroll) mUnionArea.right += kBarGap + kBarSize;
    if (mParams.mShowHScroll) mUnionArea.bottom += kBarGap + kBarSize;
}

void Param2DView::Layout() {
    Base2DView::Layout();
    // The picture takes its size from the control area, which is known only after the base layout.
    // The clip rectangle must follow the new size, since TableGraph limits the selection frame to
    // it.
    mGraph.Resize(mControlArea.GetWidth(), mControlArea.GetHeight());
    mGraph.SetClipRect({0, 0, mGraph.width, mGraph.height});
}

// A hidden bar, or one without a graph, gives an empty rectangle, which Draw tests before it
// draws. With the graph's right edge at 200 the upright bar reaches from 205 to 216.
TRect Param2DView::GetBarRect(Part bar) const {
    const TRect& graph = mControlArea;
    if (graph.IsEmpty() || !(bar == kXBar ? mParams.mShowHScroll : mParams.mShowVScroll)) return {};
    if (bar == kXBar) return {graph.left, graph.bottom + kBarGap, graph.right, graph.bottom + kBarGap + kBarSize};
    return {graph.right + kBarGap, graph.top, graph.right + kBarGap + kBarSize, graph.bottom};
}

TRect Param2DView::GetRulerRect() const {
    if (mControlArea.IsEmpty() || !mParams.mShowPosLine) return {};
    // The ruler ends one pixel above the graph, so 11 of the 12 pixels are filled and the dark
    // ground shows between the two.
    return {mControlArea.left, mControlArea.top - kRulerHeight, mControlArea.right, mControlArea.top - 1};
}

TRect Param2DView::GetModeBoxRect() const {
    if (mControlArea.IsEmpty() || mValueArea.IsEmpty() || !mParams.mValueBoxMode || !mParams.mValueBoxShown) return {};
    // The box is a square as wide as the line is high, cut off where the line is narrower than
    // that.
    return {mValueArea.left, mValueArea.top, std::min(mValueArea.left + mValueArea.GetHeight(), mValueArea.right),
            mValueArea.bottom};
}

// ---- The mouse

Param2DView::Part Param2DView::FindPart(TPoint point) const {
    if (!IsProtected()) return kNoPart;
    if (mControlArea.Contains(point)) return kGraph;
    if (GetModeBoxRect().Contains(point)) return kModeBox;
    return GetBarRect(kXBar).Contains(point) ? kXBar : GetBarRect(kYBar).Contains(point) ? kYBar : kNoPart;
}

// The ends come from shares limited to 0 to 1, so a window that reaches beyond the bounds still
// gives a thumb inside the bar. Values run upwards while pixels run downwards, so their thumb is
// mirrored: in a height of 200, shares 0 to 0.25 give 0 to 50 and then 150 to 200.
Param2DView::Thumb Param2DView::GetThumb(Part bar) {
    const TableAxis& axis = GetAxis(bar);
    const int32_t length = bar == kXBar ? mControlArea.GetWidth() : mControlArea.GetHeight();
    const auto toPixel = [&](double value) { return static_cast<int32_t>(std::lround(axis.GetShare(value) * length)); };
    const int32_t from = toPixel(axis.GetWindow().first),
                  to = toPixel(axis.GetWindow().first + axis.GetWindow().length);
    return RunsBackwards(bar) ? Thumb{length - to, length - from} : Thumb{from, to};
}

Param2DView::Grip Param2DView::FindGrip(Part bar, TPoint point) {
    const Thumb thumb = GetThumb(bar);
    const int32_t at = bar == kXBar ? point.x - mControlArea.left : point.y - mControlArea.top;
    const bool isNear = at >= thumb.from && at < thumb.from + kGripLength;
    const bool isFar = at >= thumb.to - kGripLength && at < thumb.to;
    // On a thumb shorter than two grips both ends can match. The horizontal bar then prefers the
    // far end and the upright bar the near one: for a thumb from 0 to 10, position 5 is the far
    // end on the first and the near end on the second.
    return isFar && (bar == kXBar || !isNear) ? kFarEnd : isNear ? kNearEnd : kMiddle;
}

void Param2DView::DragBar(TPoint point) {
    // Storing the new point at once makes each call work with the movement since the previous one
    // only.
    const TPoint moved = point - std::exchange(mLastPoint, point);
    const double share =
        mPressed == kXBar ? double(moved.x) / mControlArea.GetWidth() : double(moved.y) / mControlArea.GetHeight();
    // A move across the bar must not reach the axis, because Show would switch off the automatic
    // fit even if nothing moved.
    if (share == 0) return;
    TableAxis& axis = GetAxis(mPressed);
    // The whole bar stands for the whole span: 20 pixels of 200 move a span of 1000 by 100. On a
    // mirrored bar, downwards means towards smaller values.
    const double by = share * axis.GetSpan() * (RunsBackwards(mPressed) ? -1 : 1);
    if (mGrip == kMiddle)
        axis.Scroll(by);
    else
        axis.MoveEdge((mGrip == kNearEnd) != RunsBackwards(mPressed), by);
    ShowViewRangeText();
}

bool Param2DView::IsDraggedFrom(TPoint point) const {
    return FindPart(point) == kGraph || Base2DView::IsDraggedFrom(point);
}

// The mode box acts at once and is not remembered as pressed, so no drag follows from it. The
// other parts take the focus and start a drag, but only if there is data.
bool Param2DView::OnLeftDown(MouseButtonEventData& mouse) {
    const bool handled = Base2DView::OnLeftDown(mouse);
    const TPoint point = {mouse.x, mouse.y};
    const Part part = FindPart(point);
    if (part == kModeBox) mParams.ToggleMouseMode();
    if (part == kNoPart || part == kModeBox || !HasData()) return handled;
    SetFocus();
    mPressed = part;
    mLastPoint = point;
    if (part == kGraph)
        OnGraphDown(point - mControlArea.GetTopLeft(), mouse.modifiers);
    else
        mGrip = FindGrip(part, point);
    return true;
}

bool Param2DView::OnMouseMove(MouseEventData& mouse) {
    if (Base2DView::OnMouseMove(mouse)) return true;
    // DragBar divides by the width or height of the control area, so an empty one has to be turned
    // away here.
    if (!IsPressed() || !HasData() || mControlArea.IsEmpty()) return false;
    const TPoint point = {mouse.x, mouse.y};
    // The part is the one that was pressed, wherever the pointer is now, so points given to the
    // graph can be negative or beyond its size.
    if (mPressed == kGraph)
        OnGraphDrag(point - mControlArea.GetTopLeft(), mouse.modifiers);
    else
        DragBar(point);
    return true;
}

bool Param2DView::OnLeftUp(MouseButtonEventData& mouse) {
    const bool handled = Base2DView::OnLeftUp(mouse);
    // The press is cleared before the focus is released, so that a loss of capture arising from
    // the release finds nothing pressed and does not cancel the graph's action.
    const Part part = std::exchange(mPressed, kNoPart);
    if (part == kNoPart) return handled;
    ReleaseFocus();
    if (part == kGraph && HasData()) OnGraphUp(TPoint{mouse.x, mouse.y} - mControlArea.GetTopLeft(), mouse.modifiers);
    return true;
}

bool Param2DView::OnCaptureLost() {
    // Only the graph has an action to cancel; what a bar has scrolled so far stays.
    if (std::exchange(mPressed, kNoPart) == kGraph) OnGraphCancelled();
    return Base2DView::OnCaptureLost();
}

bool Param2DView::OnLeftDouble(MouseButtonEventData& mouse) {
    const Part part = FindPart({mouse.x, mouse.y});
    // The second click of a quick pair is treated as a press, so that two fast clicks switch the
    // mode twice.
    if (part == kModeBox) return OnLeftDown(mouse);
    if (part != kXBar && part != kYBar)
        return (part == kGraph && HasData() && OnGraphDoubleClick()) || Base2DView::OnLeftDouble(mouse);
    // A double click on a bar changes between the fitted view and the range kept in the record.
    if (HasData()) GetAxis(part).ToggleFit();
    return true;
}

// ---- Drawing

void Param2DView::SetInfoText(const std::string& text) {
    // The same text causes no redrawing, so callers may set it on every mouse move.
    if (text == mInfoText) return;
    mInfoText = text;
    InvalidateArea(mValueArea);
}

void Param2DView::DrawInfoLine(ViewPainter& painter) {
    static constexpr const char* kLetters[] = {"D", "S", "+", "R", "*", "C"};
    const int32_t top = mValueArea.top + (GetSizeStyle() != kSmall);
    const TRect box = GetModeBoxRect();
    // Beside a visible mode box the text starts one pixel further right, which leaves a dividing
    // line; without the box it takes the whole width.
    const TRect line = {box.IsEmpty() ? mValueArea.left : box.right + 1, mValueArea.top, mValueArea.right,
                        mValueArea.bottom};
    painter.FillRect(box, GetColour(kSlotShade));
    // The letters follow the order of the mouse modes from kDraw on. The mode must lie within
    // these six, and a new mode needs its letter at the same place.
    painter.DrawTextCentered(top, box, GetValueFont(), {}, kLetters[mParams.mMouseMode - TArrayViewParams::kDraw]);
    painter.FillRect(line, GetColour(kSlotShade));
    painter.DrawTextLeft({line.left + 2, top}, {line.left + 2, top, line.right, line.bottom}, GetValueFont(), {},
                         mInfoText);
}

// Numbers stand at the lines of the finest level that leaves room for them.
void Param2DView::DrawRuler(ViewPainter& painter) {
    constexpr int32_t kTickPerLevel = 3;
    const TRect ruler = GetRulerRect();
    const int32_t room = mParams.GetAxisTextWidth();
    painter.FillRect(ruler, GetColour(kSlotShade));
    // Marks count levels from 1 and the grid from 0, so labelLevel - 2 is the grid's index of the
    // next finer level. The search goes finer as long as that level's lines stand further apart
    // than a label is wide.
    int32_t labelLevel = TGridParams::kNumLevels;
    while (labelLevel > 1 && mParams.mGridX.GetStep(labelLevel - 2) * mColumns.GetScale() > room) --labelLevel;
    // First pixel at which a label may start. A label at x 100 with text 20 wide has its text at
    // 103, so the next one can start at 125.
    int32_t free = ruler.left;
    for (int32_t i = 0; i < std::ssize(mColumnMarks); ++i) {
        const int32_t x = ruler.left + i, level = mColumnMarks[i].level;
        if (level < labelLevel || x < free) continue;
        // Coarser lines get longer ticks, three pixels a level, but none longer than the ruler is
        // high.
        const int32_t top = std::max(ruler.top, ruler.bottom - kTickPerLevel * level);
        painter.FillRect({x, top, x + 1, ruler.bottom}, GetColour(kPanelColour));
        const TStr label = FormatColumn(mColumnMarks[i].value);
        ZA::PVX::Font* font = GetSharedFont(FontId::kSmallValue);
        const TRect text = {x + 3, ruler.top + 1, ruler.right, ruler.bottom};
        painter.DrawTextLeft(text.GetTopLeft(), text, font, {}, label);
        free = text.left + (font ? font->GetTextWidth(label.Text()) : 0) + 2;
    }
}

void Param2DView::DrawBar(ViewPainter& painter, Part bar) {
    constexpr int32_t kShortest = 3, kLeastForGrips = 12;
    const TRect rect = GetBarRect(bar);
    const auto part = [&](int32_t from, int32_t to, int32_t inset) -> TRect {
        if (bar == kXBar) return {rect.left + from, rect.top + inset, rect.left + to, rect.bottom - inset};
        return {rect.left + inset, rect.top + from, rect.right - inset, rect.top + to};
    };
    auto [from, to] = GetThumb(bar);
    // The thumb is kept at least three pixels long and inside the bar: 0 to 1 becomes 0 to 3, and
    // 199 to 200 in a bar of 200 becomes 197 to 200. FindGrip still uses the unwidened ends.
    from = std::max(0, std::min(from, to - kShortest));
    to = std::min(std::max(to, from + kShortest), bar == kXBar ? rect.GetWidth() : rect.GetHeight());
    painter.FillRect(rect, GetColour(kSlotShade));
    painter.FillRect(part(from, to, 0), GetColour(GetAxis(bar).GetWindow().isFitted ? kRailShade : kPanelColour));
    if (mParams.mStyle & kBevelFrame)
        DrawFrame3D(painter, part(from, to, 0), 0, GetColour(kLightShade), GetColour(kDarkShade));
    // The three strips are 1, 3 and 5 pixels wide from the tip inwards. Short thumbs go without,
    // as the two arrows would run into each other.
    for (int32_t i = 0; i < 3 && to - from > kLeastForGrips; ++i) {  // arrows outwards
        painter.FillRect(part(from + 2 + i, from + 3 + i, kBarSize / 2 - i), GetColour(kSlotShade));
        painter.FillRect(part(to - 3 - i, to - 2 - i, kBarSize / 2 - i), GetColour(kSlotShade));
    }
    DrawStyledFrame(painter, rect, mParams.mStyle);
}

void Param2DView::Draw(ViewPainter& painter, const TRect& dirty) {
    DrawLabel(painter, dirty);
    const TRect all = mControlArea.United(mValueArea).United(GetRulerRect());
    // Only the ground above the graph is filled, since the picture covers the rest; without a
    // graph the fill goes down to the bottom.
    painter.FillRect({all.left, all.top, all.right, mControlArea.IsEmpty() ? all.bottom : mControlArea.top},
                     GetColour(kDeepGrey));
    if (mValueArea.Intersects(dirty)) DrawInfoLine(painter);
    if (GetRulerRect().Intersects(dirty)) DrawRuler(painter);
    if (mControlArea.Intersects(dirty)) {
        painter.DrawPicture(mControlArea.GetTopLeft(), mGraph, 0);
        DrawPositionLines(painter);
    }
    // The frame comes after the picture, which would otherwise paint over it.
    DrawStyledFrame(painter, all, mParams.mStyle);
    for (const Part bar : {kXBar, kYBar})
        if (!GetBarRect(bar).IsEmpty()) DrawBar(painter, bar);
}
