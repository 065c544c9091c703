// How tables answer mouse and drags: selection, rubber band, column widths, cell edits.
#include <algorithm>
#include <utility>

#include "pvx/controls/TextEditControl.h"
#include "pvx/forms/Form.h"
#include "pvx/lists/ListControl.h"
#include "uia/Cursors.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"

namespace ZA::PVX {

using namespace ZA::UIA;

// The record lives only for this call, so a listener must copy what it wants to keep. The result
// is the listener's answer; OnDrag uses it to learn whether a drop is welcome.
bool ListControl::Tell(int32_t notification, int event, void* data, const Hit& hit) {
    ListControlEventData record = {{event, data}, hit.row, hit.column, hit.onHeader, hit.onIcon};
    return Notify(notification, &record);
}

// What lies under a point.

int32_t ListControl::FindColumnAt(int32_t x) const {
    // The gap belongs to the column on its left. With widths 50 and 80 and a gap of 2, column 0
    // covers 0 to 51 and column 1 covers 52 to 133. Columns of negative width take no room at all.
    int32_t start = 0;
    for (int32_t column = 0; column < kMaxColumns; ++column) {
        if (columns[column].width < 0) continue;
        const int32_t end = start + columns[column].width + mColumnGap;
        if (x >= start && x < end) return column;
        start = end;
    }
    return -1;
}

ListControl::Hit ListControl::FindCellAt(TPoint point) const {
    Hit hit;
    if (!mViewRect.Contains(point)) return hit;
    const int32_t x = point.x - mViewRect.left - mScroll.x;
    const int32_t below = point.y - mViewRect.top - GetHeaderSpace();
    // Tested before mScroll.y comes in, because the header scrolls sideways with the columns but
    // not down with the rows.
    if (below < 0) {
        hit.onHeader = true;
        hit.column = FindColumnAt(x);
        return hit;
    }
    // Scrolling down makes mScroll.y negative. With rows of 20, a scroll of -40 and a point 10
    // below the header, (10 + 40) / 20 gives row 2.
    const int32_t row = (below - mScroll.y) / GetRowHeight();
    // Space below the last row or beside the columns keeps the empty hit, which OnPress takes as a
    // place to start a rubber band.
    if (row >= GetRowCount() || x < 0 || x >= GetColumnsWidth()) return hit;
    hit.row = row;
    hit.column = FindColumnAt(x);
    hit.onIcon = columns[0].width > 0 && x < GetIconWidth();
    return hit;
}

int32_t ListControl::FindResizeColumn(TPoint point) const {
    if (!FindCellAt(point).onHeader) return -1;
    const int32_t x = point.x - mViewRect.left - mScroll.x;
    for (int32_t column = 0; column < kMaxColumns; ++column) {
        if (columns[column].width < 0) continue;
        const int32_t edge = GetColumnStart(column) + columns[column].width;
        // The grip is the gap and one pixel on either side: width 50 and gap 2 give 49 to 52.
        // Where grips overlap the left column wins, yet a column of width 0 keeps two pixels of
        // its own and can be pulled open again.
        if (x >= edge - 1 && x < edge + mColumnGap + 1) return column;
    }
    return -1;
}

// Events.

bool ListControl::HandleEvent(int event, void* data) {
    if (event == kFocusWithdrawn) {
        CancelMouse();
        EndDrag();
        return true;
    }
    if (mEditRow >= 0 && mEditor) {
        // An editor that stopped by itself is noticed at the next event. Timer events are left
        // out, so they don't end an edit.
        bool ends = !mEditor->IsEditing() && event != kTimer;
        if (event == kMouseButton && static_cast<const MouseButtonEventData*>(data)->action != kRelease) {
            const auto& button = *static_cast<const MouseButtonEventData*>(data);
            const Hit hit = FindCellAt({button.x, button.y});
            // A press in the edited cell belongs to the editor; one anywhere else ends the edit
            // and then goes on below as a normal press.
            ends |= hit.row != mEditRow || hit.column != mEditColumn;
        }
        if (ends) {
            // The commit has to come first: a change it reports is stored through mEditRow, which
            // EndCellEdit clears. If the commit itself already ended the edit, the call after it
            // returns at once and kCellEdited is told only once.
            mEditor->CommitEdit();
            EndCellEdit(true, event, data);
        } else if (event == kMouseWheel) {
            // The editor stays where StartCellEdit put it, so the rows must not scroll away under
            // it.
            return true;
        }
    }
    if (ScrollablePaneControl::HandleEvent(event, data)) return true;
    switch (event) {
        case kTimer:
            if (!IsDragActive()) OnDrag(kDragFinished, nullptr);  // one that Escape ends doesn't say so
            // Comes after the check above, which sets mAutoScroll to 0 once the drag is over.
            if (mAutoScroll != 0) ScrollBy(0, mAutoScroll);
            return false;
        case kMouseButton: return OnButton(data);
        case kMouseMove: return OnMove(data);
        case kMouseLeave:
        case kDragLeft:
            mDragPending = mClickPending = false;
            mAutoScroll = 0;
            SetMarkerRow(-1);
            return false;
        case kDragOver:
        case kDrop:
        case kDropPending:
        case kDragFinished: return OnDrag(event, data);
        default: return false;
    }
}

void ListControl::ScrollBy(int32_t x, int32_t y) {
    const TPoint old = mScroll;
    SetScrollPosition(mScroll.x + x, mScroll.y + y);
    // The band is kept in window coordinates and has to move with the rows. It follows the real
    // change of mScroll, which can be smaller than what was asked for.
    mBandStart += mScroll - old;
    mBandEnd += mScroll - old;
    Invalidate();
}

bool ListControl::EndDrag() {
    mDragPending = false;
    // The result tells OnButton that the release ended a band or a column resize and is no click.
    if (!mBandActive && mResizeColumn < 0) return false;
    mBandActive = false;
    mResizeColumn = -1;
    if (HasFocus()) ReleaseFocus();
    Invalidate();
    return true;
}

// Buttons.

bool ListControl::OnButton(void* data) {
    auto& button = *static_cast<MouseButtonEventData*>(data);
    const Hit hit = FindCellAt({button.x, button.y});
    TellRowsApart(button, hit.row);
    // Presses and releases are told before the selection changes, except a release that ends a
    // band or a resize.
    if (!mBandActive && mResizeColumn < 0) Tell(kListButton, kMouseButton, data, hit);
    if (button.button != kLeftButton) {
        if (button.action == kDoubleClick) mDragPending = false;
        return false;
    }
    // A release counts as a click only if its press came here and neither a drag nor leaving the
    // list cleared the flag in between.
    const bool wasPressed = std::exchange(mClickPending, button.action != kRelease);
    if (button.action != kRelease) return OnPress(hit, data);
    // EndDrag stands first so that it runs on each left release and also clears mDragPending.
    if (EndDrag() || !wasPressed) return true;
    const Row* row = GetRow(hit.row);
    // With rows 2 to 4 selected, pressing row 3 keeps all three, and releasing it without a drag
    // leaves only row 3.
    if (row && !(button.modifiers & (kShift | kCtrl)) && (row->isSelected || mSelectionMode == kNoSelection)) {
        // A press keeps several rows selected, so that they can be dragged together.
        for (int32_t i = 0; i < GetRowCount(); ++i) {
            if (i != hit.row) SelectRow(i, false, true);
        }
    }
    return true;
}

bool ListControl::OnPress(const Hit& hit, void* data) {
    const auto& button = *static_cast<const MouseButtonEventData*>(data);
    if (hit.onHeader) {
        PressHeader(hit, data);
    } else if (!GetRow(hit.row)) {
        if (mSelectionMode == kSeveralRows) {
            // With shift the new band adds to the rows that are already selected.
            if (!(button.modifiers & kShift)) {
                DeselectAll(false);
                Tell(kRowDeselected, kMouseButton, data, {});
            }
            mBandActive = true;
            mBandStart = mBandEnd = {button.x, button.y};
            // EndDrag gives the focus back. If it is withdrawn earlier, HandleEvent ends the band.
            SetFocus();
        }
    } else if (PressRow(hit, data)) {
        return true;
    }
    // PressRow may just have set the flag, but a double click is not the start of a drag.
    if (button.action == kDoubleClick) mDragPending = false;
    Invalidate();
    return true;
}

void ListControl::PressHeader(const Hit& hit, void* data) {
    const auto& button = *static_cast<const MouseButtonEventData*>(data);
    // Asked before sorting, because the grip overlaps the header cells and a press on it must not
    // sort.
    const int32_t resized = FindResizeColumn({button.x, button.y});
    if (resized >= 0) {
        mResizeColumn = resized;
        mResizeStartWidth = columns[resized].width;
        mResizeAnchor = button.x;
        SetFocus();
    } else if (mSortable && hit.column >= 0) {
        // Only the sign is flipped, so a direction of 0 would stay 0; it has to start as 1 or -1.
        columns[hit.column].sortDirection = -columns[hit.column].sortDirection;
        SortByColumn(hit.column);
        Tell(kColumnSorted, kMouseButton, data, hit);
    }
}

// True when a cell edit began: the press is spent.
bool ListControl::PressRow(const Hit& hit, void* data) {
    // The caller has checked that the row exists, so mRows is indexed directly here.
    const auto& button = *static_cast<const MouseButtonEventData*>(data);
    const bool isMulti = mSelectionMode == kSeveralRows;
    // Shift and ctrl mean something only where several rows can be selected; otherwise the press
    // counts as a plain one.
    const bool shift = isMulti && (button.modifiers & kShift);
    const bool ctrl = isMulti && (button.modifiers & kCtrl);
    if (!shift && !ctrl && (mRows[hit.row]->isSelected || mSelectionMode == kNoSelection)) {
        // In draggable rows a single press may become a drag, so the click and the cell edit wait
        // for a double click. In other rows a press on a selected row is enough.
        const bool waitsForDrag = mRowsDraggable && button.action != kDoubleClick;
        if (!hit.onIcon && !waitsForDrag) {
            Tell(kCellClicked, kMouseButton, data, hit);
            if (hit.column >= 0 && columns[hit.column].editable && StartCellEdit(hit.row, hit.column)) return true;
        }
        mDragPending = mRowsDraggable;
        return false;
    }
    if (shift) {
        // With anchor 5 a shift press on row 2 selects 2 to 5. Without a valid anchor the range is
        // the pressed row alone.
        const int32_t anchor = GetRow(mAnchorRow) ? mAnchorRow : hit.row;
        for (int32_t row = std::min(anchor, hit.row); row <= std::max(anchor, hit.row); ++row) {
            SelectRow(row, true, true, hit.onIcon);
        }
        // Set again after the loop, so that the next shift press measures from the same row
        // whatever SelectRow did.
        mAnchorRow = anchor;
    } else if (ctrl) {
        SelectRow(hit.row, !mRows[hit.row]->isSelected, true, hit.onIcon);
    } else {
        DeselectAll(true);
        SelectRow(hit.row, true, true, hit.onIcon);
        // The press that selects a row can also go on to drag it.
        mDragPending = mRowsDraggable;
    }
    return false;
}

// Moves.

bool ListControl::OnMove(void* data) {
    const auto& mouse = *static_cast<const MouseEventData*>(data);
    const TPoint point = {mouse.x, mouse.y};
    if (mBandActive) {
        StretchBand(point, mouse.modifiers & kShift);
        SetCursorKind(kCrossCursor);
        return true;
    }
    if (mResizeColumn >= 0) {
        Column& column = columns[mResizeColumn];
        // Measured from the press, not from the last move, so the width follows the pointer again
        // after it was stopped at its minimum. A press at 120 on a width of 80 gives 110 at 150.
        // The 0 matters because a negative width would make the column vanish.
        column.width = std::max({point.x + mResizeStartWidth - mResizeAnchor, column.minimumWidth, 0});
        Tell(kColumnResized, 0, nullptr, {-1, mResizeColumn, false, false});
        Layout();
        Invalidate();
        SetCursorKind(kResizeCursor);
        return true;
    }
    if (mDragPending && IsPressDragged()) {
        mDragPending = mClickPending = false;  // the drag gets the release
        // The list only reports that a drag may start; starting it is up to the listener.
        Tell(kListDragStarts, kMouseMove, data, {});
        SetCursorKind(kDefaultCursor);
        return true;
    }
    const bool onHeader = FindCellAt(point).onHeader;
    SetCursorKind(!onHeader ? kDefaultCursor : FindResizeColumn(point) >= 0 ? kResizeCursor : kArrowCursor);
    return false;
}

void ListControl::StretchBand(TPoint point, bool keepsOthers) {
    mBandEnd = point;
    TRect band = {std::min(mBandStart.x, point.x), std::min(mBandStart.y, point.y), std::max(mBandStart.x, point.x) + 1,
                  std::max(mBandStart.y, point.y) + 1};
    const TRect rows = GetRowsArea();
    // Turns window coordinates into row coordinates: with the rows' top at 20 and a scroll of -40,
    // y 30 becomes 50, which lies in row 2 when rows are 20 high.
    band.Offset(TPoint() - rows.GetTopLeft() - mScroll);
    const int32_t height = GetRowHeight();
    const bool isOnColumns = band.left < GetColumnsWidth() && band.right > 0;
    for (int32_t row = 0; row < GetRowCount(); ++row) {
        const bool isTouched = isOnColumns && band.top < (row + 1) * height && band.bottom > row * height;
        // Without shift the rows outside the band are deselected on each move, so a shrinking band
        // lets them go. With shift they stay as they are.
        if (isTouched || !keepsOthers) SelectRow(row, isTouched, true);
    }
    // Gives how far the pointer is outside, so the list scrolls faster the farther out it is. With
    // a bottom of 200, y 209 gives -10 and moves the rows up by 10.
    const auto getExcess = [](int32_t at, int32_t start, int32_t end) {
        return at < start ? start - at : at >= end ? end - 1 - at : 0;
    };
    ScrollBy(getExcess(point.x, rows.left, rows.right), getExcess(point.y, rows.top, rows.bottom));
}

void ListControl::SetCursorKind(int32_t kind) {
    // Moves arrive all the time, so the cursor is set only when its kind changes.
    if (kind == mCursorKind) return;
    mCursorKind = kind;
    switch (kind) {
        case kArrowCursor: SetCursor(GetSystemCursor(SystemCursor::kArrow)); break;
        case kResizeCursor: SetCursor(GetSystemCursor(SystemCursor::kSizeWE)); break;
        case kHandCursor: SetCursor(GetSystemCursor(SystemCursor::kHand)); break;
        case kCrossCursor: SetCursor(GetSystemCursor(SystemCursor::kCross)); break;
        default: ResetCursor();
    }
}

// Drops.

void ListControl::SetMarkerRow(int32_t row) {
    // The timer comes here on each tick without a drag, and this test spares a repaint every time.
    if (row == mMarkerRow) return;
    mMarkerRow = row;
    Invalidate();
}

bool ListControl::OnDrag(int event, void* data) {
    switch (event) {
        case kDrop: Tell(kListDrop, event, data, {mMarkerRow, -1, false, false}); return true;
        case kDropPending:
            if (mDropTarget) Tell(kListDropPending, event, data, {mDragOverRow, -1, false, false});
            return true;
        case kDragFinished:
            mDragOverRow = -1;
            mAutoScroll = 0;
            SetMarkerRow(-1);
            return true;
    }
    if (!mDropTarget) return false;  // for what lies behind the list
    auto& drag = *static_cast<DragEventData*>(data);
    mDragOverRow = FindCellAt({drag.x, drag.y}).row;
    // A listener that declines leaves the drag without this target, and no row is marked.
    if (Tell(kListDragOver, event, data, {mDragOverRow, -1, false, false})) {
        drag.target = this;
    } else {
        mDragOverRow = -1;
    }
    const TRect rows = GetRowsArea();
    // Worked out even when the drop was declined here, so the user can scroll on to a row that
    // accepts it. HandleEvent applies it on each timer tick.
    mAutoScroll = 0;
    if (rows.Contains({drag.x, drag.y})) {
        // The nearer the edge, the faster: 5 below the top gives 15, 5 above the bottom gives -15.
        if (drag.y < rows.top + kScrollZone) mAutoScroll = rows.top - drag.y + 20;
        if (drag.y > rows.bottom - kScrollZone) mAutoScroll = rows.bottom - drag.y - 20;
    }
    SetMarkerRow(mDragOverRow);
    return true;
}

// Cell edits.

bool ListControl::StartCellEdit(int32_t row, int32_t column) {
    // Drops an edit that is still open without telling anyone; HandleEvent has committed it by
    // then if a press elsewhere led here.
    EndCellEdit(false);
    if (!mEditor || !GetRow(row) || column < 0 || column >= kMaxColumns) return false;
    TRect cell = GetCellRect(row, column);
    // The first cell shares its space with the icons, and the editor must not cover them.
    if (column == 0) cell.left += GetIconWidth();
    cell = mCellItem.GetTextRect(cell);
    mEditor->SetRect(cell);
    mEditor->SetText(GetCellText(row, column));
    mEditor->SetVisible(true);
    mEditor->SetEnabled(true);
    mEditor->SetFocusable(true);
    // Set after SetText, so that a change reported by filling the editor finds no row to write to,
    // and before editing starts, because EndCellEdit does nothing without a row.
    mEditRow = row;
    mEditColumn = column;
    if (mEditor->StartEditingAt(cell.GetTopLeft())) return true;
    EndCellEdit(false);
    return false;
}

void ListControl::EndCellEdit(bool notify, int event, void* data) {
    if (mEditRow < 0 || !mEditor) return;
    const Hit cell = {mEditRow, mEditColumn, false, false};
    // Cleared before anything else happens, so a call that comes back in while the editor is being
    // hidden returns at once.
    mEditRow = mEditColumn = -1;
    mEditor->RemoveListener(this);  // what hiding sends is no edit
    mEditor->SetVisible(false);
    mEditor->SetFocusable(false);
    mEditor->SetEnabled(false);
    mEditor->AddListener(this);
    Invalidate();
    // Told last, when the edit is fully closed, so a listener may begin the next one from here.
    if (notify) Tell(kCellEdited, event, data, cell);
}

bool ListControl::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (!mEditor || controlId != mEditor->GetId()) return false;
    if (event == kChanged) {
        // The row takes each change while the user types, so its text is up to date when
        // kCellEdited is told. Outside an edit GetRow finds no row, which also keeps a column of
        // -1 from being used as an index.
        if (Row* row = GetRow(mEditRow)) row->texts[mEditColumn] = static_cast<const TextEventData*>(data)->text;
        Invalidate();
    } else if (event == kEditEnded) {
        // The editor's own event carries the one that ended it, and that inner event is passed on
        // to the listener.
        const auto& ended = *static_cast<const ControlEventData*>(data);
        EndCellEdit(true, ended.event, ended.data);
    }
    return true;
}

}  // namespace ZA::PVX
