/*
 * Draws one connection of the board and takes the mouse on it, either as a line between two boxes
 * or as a terminal, a short stub with a label that stands for a hidden module. Place fetches the
 * ends from the boxes and sets the rectangle; drawing and hit testing then walk the same parts of
 * the line. Rectangles of slanted wires overlap, so the board is asked which wire is meant before
 * a click or hint counts. Only terminals that feed a bus can be dragged, and the new offset is
 * stored when the drag ends.
 */
#include "sde/WireControl_SDE.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "resources/FontIds.h"
#include "resources/PictureIds.h"
#include "sde/ModuleControl_SDE.h"
#include "sde/StructureEditorForm.h"
#include "uia/DragDrop.h"
#include "uia/Picture.h"

namespace ZA::SDE {

constexpr int32_t kWireReach = 6;  // of the mouse, to each side
constexpr int32_t kStubLength = 5;

WireControl_SDE::WireControl_SDE(StructureEditorForm& board, const SDI::Connection& connection)
    : mBoard(board),
      mConnection(connection),
      mpSource(board.FindWidget(connection.GetSourcePin().GetModule())),
      mpDestination(board.FindWidget(connection.GetDestinationPin().GetModule())) {
    SetBackgroundKind(PVX::DETAIL::PanelItem::kNone);
    if (!IsTerminal()) return;
    SetFont(FontId::kCoreTerminal);
    SetVerticalAlign(PVX::DETAIL::TextItem::kMiddle);
}

void WireControl_SDE::AttachToForm(PVX::Form* form) {
    LabelControl::AttachToForm(form);
    RefreshTerminal();
}

// The hidden module is at the far end as seen from the box: the destination when the wire feeds a
// bus, otherwise the source.
SDI::Module WireControl_SDE::GetHiddenModule() const {
    if (!IsTerminal()) return {};
    return FeedsBus() ? mConnection.GetDestinationPin().GetModule() : mConnection.GetSourcePin().GetModule();
}

SDI::PropertySet WireControl_SDE::GetTerminalProperties() const {
    const SDI::Module hidden = GetHiddenModule();
    // Pickups count as having nothing to show. The empty set makes OnMouseButton leave the
    // properties alone.
    return hidden && hidden.GetKind() != SD::kPickupKind ? hidden.GetProperties() : SDI::PropertySet();
}

bool WireControl_SDE::IsTerminalIn(SD::PinRole area) const {
    return IsTerminal() && (FeedsBus() ? mpSource : mpDestination)->GetModule().GetPinRole() == area;
}

bool WireControl_SDE::IsHighlighted() const {
    return mConnection.IsSelected() || (mpSource && mpSource->GetModule().IsSelected()) ||
           (mpDestination && mpDestination->GetModule().IsSelected());
}

// ---- Layout

void WireControl_SDE::RefreshTerminal() {
    constexpr int32_t kLoopMarkWidth = 10;
    if (!IsTerminal()) return;
    const bool closesLoop =
        FeedsBus() && (mConnection.GetDestinationPin().GetCompileMarks() & SDI::InputPin::kClosesLoop);
    if (closesLoop) SetBackgroundPicture(PictureId::kCoreFeedback);
    SetBackgroundKind(closesLoop ? PVX::DETAIL::PanelItem::kScaledPicture : PVX::DETAIL::PanelItem::kNone);
    SetText(GetHiddenModule().GetShortText());
    // Room for the loop mark is made on the left. A text 30 wide gives a label of 2 + 30 + 2 = 34,
    // or 12 + 30 + 2 = 44 with the mark. The label is measured at the origin and moved into place
    // by PlaceTerminal.
    mItem.marginLeft = 2 + (closesLoop ? kLoopMarkWidth : 0);
    mItem.marginRight = 2;
    mLabelRect = {0, 0, GetFont()->GetTextWidth(GetText()) + mItem.marginLeft + mItem.marginRight,
                  mItem.GetPreferredHeight()};
}

void WireControl_SDE::Place() {
    constexpr uint32_t kBehindBoxes = 2, kInFront = 4;
    // Set again at each placing, because selecting a box at either end also brings its wires to
    // the front.
    SetLayer(IsTerminal() || IsHighlighted() ? kInFront : kBehindBoxes);
    if (mpSource) mStart = mpSource->GetAnchor({{}, mConnection.GetSourcePin()});
    if (mpDestination) mEnd = mpDestination->GetAnchor({mConnection.GetDestinationPin(), {}}) - TPoint{1, 0};
    IsTerminal() ? PlaceTerminal() : PlaceLine();
}

// Calls the function for each straight part from start to end. With corners A and B these are
// start to A, A to B and B to end; without corners there is just the one.
template <class Function>
void WireControl_SDE::ForEachPart(const Function& function) const {
    TPoint from = mStart;
    for (const TPoint& corner : mCorners) function(std::exchange(from, corner), corner);
    function(from, mEnd);
}

static TRect SpanOf(TPoint a, TPoint b) {
    // Right and bottom are exclusive, hence the added one: a single point gives a rectangle of one
    // pixel, not an empty one.
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x) + 1, std::max(a.y, b.y) + 1};
}

static TRect Grown(const TRect& rect, int32_t by) {
    return {rect.left - by, rect.top - by, rect.right + by, rect.bottom + by};
}

// A wire from a box back to itself would lie wholly behind it.
void WireControl_SDE::PlaceLoop() {
    // Loops into different inputs of a box run 4 apart: input 0 at distance 6, input 2 at 14, and
    // from input 4 on all at 22.
    const int32_t distance = kWireReach + 4 * std::min(mConnection.GetDestinationPin().GetIndex(), 4);
    const TRect way = Grown(mpSource->GetRect(), distance);
    mCorners = {{way.right, mStart.y}, {way.right, way.bottom}, {way.left, way.bottom}, {way.left, mEnd.y}};
    SetRect(Grown(way, kWireReach));
}

void WireControl_SDE::PlaceLine() {
    if (mpSource == mpDestination) return PlaceLoop();
    const TRect span = SpanOf(mStart, mEnd);
    const double width = span.GetWidth(), height = span.GetHeight();
    const auto share = [&](double side) {  // at least the outline's pixel
        // Gives the rectangle just enough room for the reach measured square to the line. For a
        // span of 30 by 40 the diagonal is 50, so the margins are 6 * 40 / 50, rounded to 5, at
        // the sides and 6 * 30 / 50, rounded to 4, above and below.
        return std::max(int32_t(std::lround(kWireReach * side / std::hypot(width, height))), 1);
    };
    // Nearly upright or level wires get the full reach across their direction. Width is asked
    // first, so a wire short in both directions counts as upright.
    const TPoint margin = width <= kWireReach    ? TPoint{kWireReach, 1}
                          : height <= kWireReach ? TPoint{0, kWireReach}
                                                 : TPoint{share(height), share(width)};
    SetRect({span.left - margin.x, span.top - margin.y, span.right + margin.x, span.bottom + margin.y});
}

void WireControl_SDE::PlaceTerminal() {
    TPoint corner;
    if (FeedsBus()) {
        // The drag is added to the stored offset only for display, so the terminal follows the
        // mouse before anything is written.
        mEnd = mStart + TPoint{kStubLength - 2, mConnection.GetTerminalOffset() + mDraggedBy.value_or(0)};
        corner = {mEnd.x + 1, mEnd.y};
    } else {
        mStart = mEnd - TPoint{kStubLength - 1, 0};
        corner = {mStart.x - mLabelRect.GetWidth(), mStart.y};
    }
    // Puts the stub at the middle row of the label: with a height of 15 the label starts 7 above
    // it.
    corner.y -= (mLabelRect.GetHeight() - 1) / 2;
    mLabelRect.Offset(corner - mLabelRect.GetTopLeft());
    SetRect(mLabelRect.United(SpanOf(mStart, mEnd)));
}

// ---- Look

void WireControl_SDE::Draw(UIA::Picture& picture) {
    struct Colours {
        uint32_t line, outline = 0;
    };
    static constexpr Colours kFloats[] = {{0xFFFFFFFF}, {0xFF00FFFF}}, kIntegers[] = {{0xFFC3E1FF}, {0xFF4BE6FF}};
    static constexpr Colours kArrays[] = {{0xFFC0C0C0, 0x40C0C0C0}, {0xFFAAEBB4, 0x40AAEBB4}};
    const SD::SignalType type = mConnection.GetSourcePin().GetSignalType();
    const bool isInteger = type.kind == SD::SignalType::kInteger;
    // The flag is the index, plain colours first and highlighted ones second. Arrays are told
    // apart before integers, so an integer array looks like any other array.
    const Colours colours = (type.IsArray() ? kArrays : isInteger ? kIntegers : kFloats)[IsHighlighted()];
    const auto drawLine = [&](int32_t below, uint32_t colour) {
        ForEachPart(
            [&](TPoint from, TPoint to) { picture.DrawLine(from.x, from.y + below, to.x, to.y + below, colour); });
        picture.FillRect(mEnd.x, mEnd.y + below, 1, 1, colour);
    };
    // Only arrays have an outline, a translucent line above and below that makes them look
    // thicker.
    if (colours.outline)
        for (const int32_t below : {-1, 1}) drawLine(below, colours.outline);
    drawLine(0, colours.line);
    if (!IsTerminal()) return;
    constexpr uint32_t kGround = 0xB03E464D;  // the board's: where it lies over a box, both can be read
    picture.FillRect(mLabelRect.left, mLabelRect.top, mLabelRect.GetWidth(), mLabelRect.GetHeight(), kGround);
    mItem.Draw(picture, mLabelRect, 0, mLabelRect);
    // The stub alone is too short to show what Delete would take.
    if (mConnection.IsSelected())
        picture.DrawRect(mLabelRect.left, mLabelRect.top, mLabelRect.GetWidth(), mLabelRect.GetHeight(), colours.line);
}

// ---- Events

// Terminals keep what lies on them.
double WireControl_SDE::GetDistance(TPoint point) const {
    if (!mRect.Contains(point)) return INFINITY;
    // The -1 is less than any distance a line can have, so a terminal wins over wires passing
    // under it. Only the height of the label counts; a slanted stub outside it cannot be hit.
    if (IsTerminal()) return point.y >= mLabelRect.top && point.y < mLabelRect.bottom ? -1 : INFINITY;
    double least = INFINITY;
    ForEachPart([&](TPoint from, TPoint end) {
        const TPoint along = end - from, to = point - from;
        // Cross product over length is the distance to the endless line: from (0,0) to (10,0), the
        // point (4,3) gives 30 / 10 = 3. The rectangle below limits it to the part itself. A part
        // without length yields NaN, fails the comparison and is skipped.
        const double aside = std::abs(double(along.x) * to.y - double(along.y) * to.x) / std::hypot(along.x, along.y);
        if (aside <= kWireReach && Grown(SpanOf(from, end), kWireReach).Contains(point)) least = std::min(least, aside);
    });
    return least;
}

bool WireControl_SDE::HandleEvent(int event, void* data) {
    switch (event) {
        case UIA::kMouseButton: return OnMouseButton(*static_cast<const UIA::MouseButtonEventData*>(data));
        case UIA::kMouseMove:
            if (HasFocus()) DragTerminal(static_cast<const UIA::MouseEventData*>(data)->y);
            return HasFocus();
        // Losing the focus keeps the offset reached, as letting go of the button does.
        case PVX::kFocusWithdrawn: EndTerminalDrag(); return true;
        case PVX::kHintQuery: {
            auto& query = *static_cast<PVX::HintQueryData*>(data);
            const WireControl_SDE* meant =
                mBoard.IsInDebugMode() ? mBoard.FindMeant(this, {query.x, query.y}) : nullptr;
            // The value belongs to the wire under the pointer, which need not be the one that got
            // the event.
            if (meant) query.text = mBoard.GetValueText(meant->mConnection.GetSourcePin());
            return meant;
        }
        default: return false;
    }
}

bool WireControl_SDE::OnMouseButton(const UIA::MouseButtonEventData& mouse) {
    // Focus means that a terminal is being dragged, and the next button event of any kind ends it.
    // The last position is taken in first, so that the stored offset matches where the button was
    // let go.
    if (HasFocus()) {
        DragTerminal(mouse.y);
        EndTerminalDrag();
        ReleaseFocus();
        return true;
    }
    if (mouse.action == UIA::kRelease || mouse.button == UIA::kMiddleButton) return false;
    if (WireControl_SDE* meant = mBoard.FindMeant(this, {mouse.x, mouse.y}); meant != this)
        return meant && meant->OnMouseButton(mouse);
    const bool isDoubleClick = mouse.action == UIA::kDoubleClick && mouse.button == UIA::kLeftButton;
    // The first press of a double click has already toggled, so the second does not toggle back.
    const bool toggles = (mouse.modifiers & UIA::kCtrl) && !isDoubleClick;
    if (toggles) {
        mConnection.SetSelected(!mConnection.IsSelected());
    } else {
        // A right click on a selected wire keeps the whole selection, so the menu applies to all
        // of it.
        if (!mConnection.IsSelected() || mouse.button == UIA::kLeftButton)
            mConnection.GetStructure().SelectOnlyConnection(mConnection);
        if (const SDI::PropertySet shown = GetTerminalProperties()) mBoard.ShowProperties(shown, isDoubleClick);
    }
    if (mouse.button == UIA::kRightButton) {
        mBoard.RequestSelectionMenu();
    } else if (FeedsBus() && !isDoubleClick && mBoard.IsEditable()) {
        mPressY = mouse.y;
        SetFocus();
    } else if (!isDoubleClick) {
        // The last argument is the state before the click: if Ctrl has just switched the wire off,
        // it was on. StretchBand restores that once the press turns into a band.
        mBoard.BeginBand({mouse.x, mouse.y}, mConnection, toggles && !mConnection.IsSelected());
    }
    return true;
}

void WireControl_SDE::DragTerminal(int32_t y) {
    if (!UIA::IsPressDragged()) return;
    // Measured from the press, not from the previous move, so nothing adds up over the moves. A
    // press that never becomes a drag leaves the value empty and moves nothing.
    mDraggedBy = y - mPressY;
    mBoard.RequestLayout();
}

void WireControl_SDE::EndTerminalDrag() {
    // Cleared before the offset is stored, since PlaceTerminal adds the two and would otherwise
    // count the drag twice. A drag that ends where it began makes no step.
    const int32_t by = std::exchange(mDraggedBy, std::nullopt).value_or(0);
    if (by == 0) return;
    mBoard.RequestLayout();
    mBoard.RunGesture("Move Bus Terminal", [&] {
        mConnection.SetTerminalOffset(mConnection.GetTerminalOffset() + by);
        return true;
    });
}

}  // namespace ZA::SDE
