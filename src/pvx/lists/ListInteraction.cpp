// How lists answer mouse, keys and drags: selection, sorting, sizes, cell edits.
#include <algorithm>
#include <utility>

#include "pvx/controls/LineEditor.h"
#include "pvx/forms/Form.h"
#include "pvx/forms/FormContainer.h"
#include "pvx/forms/ManagerContainer.h"
#include "pvx/lists/ListControlBase.h"
#include "uia/Application.h"
#include "uia/Events.h"
#include "uia/Keys.h"

namespace ZA::PVX::DETAIL {

using namespace ZA::UIA;

// The record lives on the stack, so listeners can use it only during the call. The answer of
// NotifyList is passed on; OnDrag takes it as the acceptance of a drag.
bool ListControlBase::TellList(int32_t event, int cause, void* data, int32_t row, int32_t column) {
    ListEventData record = {{cause, data}, row, column};
    return NotifyList(event, record);
}

bool ListControlBase::HandleEvent(int event, void* data) {
    if (event == kMouseButton) {
        auto& button = *static_cast<MouseButtonEventData*>(data);
        TellRowsApart(button, GetRowAt(button.y - mRect.top - mScroll.y));
        if (button.button == kLeftButton) mButtonDown = button.action != kRelease;
    } else if (event == kMouseMove && mButtonDown) {
        constexpr uint32_t kLeftHeld = 1;
        mButtonDown = Application::GetMouseButtons() & kLeftHeld;  // it may have gone up outside
    }
    switch (event) {
        case kMouseWheel:
            // The list must not scroll away under an open editor, so the wheel is used up here.
            if (mEditing) return true;
            break;
        case kMouseLeave:
        case kDragLeft:
        case kDragFinished:
            mAutoScroll = {};
            mClickPending = false;
            break;
        case kTimer:
            if (!IsDragActive()) mAutoScroll = {};
            // Each timer event moves the list one step further, so it keeps scrolling while a drag
            // rests near an edge.
            if (mAutoScroll != TPoint()) SetScrollPosition(mScroll.x + mAutoScroll.x, mScroll.y + mAutoScroll.y);
            break;
        case kFocusWithdrawn:
            mButtonDown = mClickPending = false;
            SetResizeMode(kNoResize, -1);
            break;
    }
    const bool offered = OffersEventToSubForm(event, data);
    const bool byPane = HandlePaneEvent(event, data);
    // A button event that the pane has taken doesn't reach the sub form; other events offered to
    // it go to both. StopsAfterSubForm then decides whether the list's own handling still follows.
    const bool bySubForm = offered && !(byPane && event == kMouseButton) && SubFormControl::HandleEvent(event, data);
    if ((byPane || bySubForm) && StopsAfterSubForm(event, data)) return true;
    switch (event) {
        case kMouseButton:
            Control::HandleEvent(event, data);  // a click brings the keyboard
            return OnButton(data);
        case kMouseMove: return OnMove(data);
        case kKeyDown: return OnKey(data);
        case kDragOver:
        case kDrop:
        case kDropPending:
        case kDragLeft:
        case kDragFinished: ReleaseFocus(); return OnDrag(event, data);
        default: return byPane || bySubForm;
    }
}

// Mouse.

bool ListControlBase::OnButton(void* data) {
    const auto& button = *static_cast<const MouseButtonEventData*>(data);
    if (button.button != kLeftButton || button.action == kRelease) {
        // Taken before ReleaseFocus, since kFocusWithdrawn resets the resize mode. A release that
        // ends a resize must not count as a click.
        const bool wasResizing = mResizeMode != kNoResize && button.button == kLeftButton;
        ReleaseFocus();
        const bool handled = !wasResizing && !IsDragActive() && button.button == kLeftButton && OnRelease(data);
        if (!handled) SetResizeMode(kNoResize, -1);
        return handled || wasResizing;
    }
    mPressPoint = {button.x, button.y};
    mClickPending = false;
    // A press over a column border finds the resize mode that OnHeaderMove set while hovering, and
    // keeps it for OnMove. Elsewhere the press goes to the header or a cell.
    if (mResizeMode == kNoResize) return OnPress(data);
    EndCellEdit(false, 0, nullptr);
    if (mResizeIndex == -1) SetResizeMode(kNoResize, -1);
    return true;
}

bool ListControlBase::OnPress(const void* data) {
    const auto& button = *static_cast<const MouseButtonEventData*>(data);
    const TPoint point = {button.x, button.y};
    if (IsHeaderShown() && GetHeaderRect().Contains(point)) {
        mClickPending = true;
        return true;
    }
    int32_t row = -1;
    int32_t column = -1;
    GetCellAt(point, row, column);
    if (!IsCell(row, column)) return false;
    TellList(kListButton, kMouseButton, const_cast<void*>(data), row, column);
    if (!IsCell(row, column)) return true;  // a listener changed the list
    const bool wasSelected = IsRowSelected(row);
    // Several rows may be about to be dragged.
    mClickPending = wasSelected && HasSeveralSelectedRows();
    // The selection stays as it is until OnRelease, which calls SelectCell if the press didn't
    // turn into a drag.
    if (mClickPending) return true;
    // A second click on a selected row asks for the editor, as a double click does.
    SelectCell(row, column, button.modifiers & kCtrl, button.modifiers & kShift,
               wasSelected || button.action == kDoubleClick);
    return true;
}

bool ListControlBase::OnRelease(const void* data) {
    if (!std::exchange(mClickPending, false)) return true;
    const auto& button = *static_cast<const MouseButtonEventData*>(data);
    const TPoint point = {button.x, button.y};
    int32_t row = -1;
    int32_t column = -1;
    GetCellAt(point, row, column);
    if (IsHeaderShown() && GetHeaderRect().Contains(point) && column >= 0 && column < GetColumnCount()) {
        if (!IsColumnSortable(column) || mResizeMode != kNoResize) return true;
        // Direction 0 turns into 1 and all else into 0, so a column without a key starts ascending
        // and then alternates.
        SetSortKey(column, GetSortDirection(column) == 0 ? 1 : 0);
        TellList(kColumnSorted, kMouseButton, const_cast<void*>(data), 0, column);
        Invalidate();
        return true;
    }
    if (!IsCell(row, column) || IsPressDragged()) return false;
    // Without Ctrl, SelectCell leaves the selection alone when the row is already selected, so it
    // is cleared first to end with this row only.
    if (!(button.modifiers & (kCtrl | kShift))) DeselectAllRows(true);  // it was a click on one of several
    SelectCell(row, column, button.modifiers & kCtrl, button.modifiers & kShift, false);
    return true;
}

bool ListControlBase::OnMove(const void* data) {
    if (IsDragActive()) return false;
    const auto& mouse = *static_cast<const MouseEventData*>(data);
    const TPoint point = {mouse.x, mouse.y};
    if (!mButtonDown) return OnHeaderMove(point);
    // Turned into content coordinates, to match GetCellOrigin. With the list at x 10 and a scroll
    // position of -50, a mouse at 160 is at 200 in the content; a column that begins at 120
    // becomes 80 wide.
    const TPoint inContent = point - mRect.GetTopLeft() - mScroll;
    if (mResizeMode == kResizeColumn) {
        SetColumnWidth(mResizeIndex, inContent.x - GetCellOrigin(0, mResizeIndex).x);
        return true;
    }
    if (mResizeMode == kResizeLine) {
        SetLineHeight(mResizeIndex, inContent.y - GetCellOrigin(mResizeIndex - GetFirstLine(), 0).y);
        return true;
    }
    if (!IsPressDragged()) return false;
    int32_t row = -1;
    int32_t column = -1;
    GetCellAt(point, row, column);
    return IsCell(row, column) && StartRowDrag(row, column);
}

bool ListControlBase::OnHeaderMove(TPoint point) {
    const int32_t count = GetColumnCount();
    if (IsHeaderShown() && count > 0 && GetHeaderRect().Contains(point)) {
        const int32_t x = point.x - mRect.left;
        const int32_t column = std::clamp(GetColumnAt(x - mScroll.x), 0, count - 1);
        const TRect cell = GetHeaderCellRect(column);
        const int32_t gap = GetColumnGap();
        int32_t resized = -1;
        // The stripe reaches from 2 before the right edge to 2 behind the gap: with an edge at 100
        // and a gap of 1 it is 98 to 103. In its right part the mouse may already be in the next
        // column, so the branch below looks for the border on the left.
        if (IsColumnResizable(column) && x >= cell.right - 2 && x <= cell.right + gap + 2) {
            resized = column;
        } else if (column > 0 && IsColumnResizable(column - 1) && x >= cell.left - gap - 2 && x <= cell.left + 2) {
            resized = column - 1;
        }
        if (resized >= 0) {
            SetResizeMode(kResizeColumn, resized);
            return true;
        }
    }
    SetResizeMode(kNoResize, -1);
    return false;
}

void ListControlBase::SetResizeMode(int32_t mode, int32_t index) {
    // Set before the early return, since the mouse can go from one border straight to another with
    // the mode unchanged.
    mResizeIndex = index;
    if (mode == mResizeMode) return;
    mResizeMode = mode;
    if (mode == kNoResize) {
        Control::SetCursor(GetNormalCursor());
        ReleaseFocus();
        return;
    }
    Control::SetCursor(mode == kResizeColumn ? GetColumnResizeCursor() : GetLineResizeCursor());
    SetFocus();
}

// Keys.

int32_t ListControlBase::GetPageRow(int32_t direction) const {
    const int32_t band = mViewRect.GetHeight() - (IsHeaderShown() ? GetHeaderHeight() : 0);
    // A page is measured in pixels, so lines may differ in height. With a band of 200 and lines of
    // 20, a cursor row at y 300 leads to y 500, ten rows on.
    const int32_t row = GetRowAt(GetCellOrigin(mCursorRow, mCursorColumn).y + direction * band);
    // In an empty list the upper bound is -1, which std::clamp doesn't allow below a lower bound
    // of 0. Here the answer is 0, and SelectCell refuses it.
    return std::max(std::min(row, GetRowCount() - 1), 0);
}

// Where the last click or key was, rows may have moved or gone since, and others may have been selected elsewhere. Only
// Ctrl goes on from a row that isn't selected.
int32_t ListControlBase::FindSelectedRow(int32_t row) const {
    if (IsRowSelected(row)) return row;
    const int32_t count = GetRowCount();
    int32_t first = 0;
    while (first < count && !IsRowSelected(first)) ++first;
    // Without a selection, a row past the end becomes the row count, one behind the last. If 4
    // rows are left and the cursor was at 9, it becomes 4, and Arrow Up reaches row 3.
    return first < count ? first : std::min(row, count);
}

bool ListControlBase::OnKey(const void* data) {
    if (!mHasKeyboardFocus) return false;
    const uint32_t key = static_cast<const KeyEventData*>(data)->key;
    if (!(key & kCtrl)) mCursorRow = FindSelectedRow(mCursorRow);
    // Copies, so the cursor stays where it is when SelectCell refuses a move beyond the edge.
    int32_t row = mCursorRow;
    int32_t column = mCursorColumn;
    bool edits = false;
    switch (key & 0xffff) {
        case kKeyEnter:
        case kKeypadEnter:
        case kKeyF1 + 1: edits = true; break;
        case kKeyHome: row = 0; break;
        case kKeyEnd: row = GetRowCount() - 1; break;
        case kKeyPageUp: row = GetPageRow(-1); break;
        case kKeyPageDown: row = GetPageRow(1); break;
        case kKeyArrowUp: --row; break;
        case kKeyArrowDown: ++row; break;
        case kKeyArrowLeft: --column; break;
        case kKeyArrowRight: ++column; break;
        default: return false;
    }
    if (edits && key & kCtrl) return false;  // shortcuts of the menus
    if (SelectCell(row, column, key & kCtrl, !edits && (key & kShift), edits) && !mEditing) {
        ScrollRowIntoView(row);
    }
    return true;
}

// Selection.

bool ListControlBase::SelectCell(int32_t row, int32_t column, bool ctrl, bool shift, bool edit) {
    if (!IsSelectionEnabled() || !IsCell(row, column)) return false;
    // An open edit is given up without kCellEdited, even when the same cell is chosen again.
    EndCellEdit(false, 0, nullptr);
    if (mScrollSelectionIntoView) ScrollRowIntoView(row);
    // Has to come before the rows are deselected below, or no selected row would be left to find.
    if (!ctrl) mAnchorRow = FindSelectedRow(mAnchorRow);
    if (!shift || mAnchorRow >= GetRowCount()) {
        mAnchorRow = row;
        mAnchorColumn = column;
    }
    const bool isMulti = IsMultiSelect();
    if (IsRowSelected(row)) {
        if (isMulti && ctrl) {
            if (shift) {
                ToggleRowRange(mAnchorRow, row, true);
            } else {
                SetRowSelected(row, false, true);
            }
        }
    } else {
        if (!(isMulti && ctrl)) DeselectAllRows(true);
        if (isMulti) {
            // For a plain choice the anchor is the row itself, so one row is flipped. With Shift
            // and an anchor at 2, choosing 5 clears all rows and flips 2 to 5 on. Ctrl skips the
            // clearing, which keeps the rows outside the range.
            ToggleRowRange(mAnchorRow, row, true);
        } else {
            SetRowSelected(row, true, true);
        }
    }
    mCursorRow = row;
    mCursorColumn = column;
    if (edit && IsRowSelected(row) && !HasSeveralSelectedRows()) BeginCellEdit(row, column);
    Invalidate();
    return true;
}

void ListControlBase::SetRowSelected(int32_t row, bool selected, bool notify) {
    if (row < 0 || row >= GetRowCount() || IsRowSelected(row) == selected) return;
    if (!IsMultiSelect()) DeselectAllRows(true);
    SetRowSelectedFlag(row, selected);
    mCursorRow = row;
    if (notify) TellList(selected ? kRowSelected : kRowDeselected, 0, nullptr, row, 0);
    Invalidate();
}

void ListControlBase::ToggleRowRange(int32_t from, int32_t to, bool notify) {
    const int32_t last = GetRowCount() - 1;
    if (last < 0) return;
    from = std::clamp(from, 0, last);
    to = std::clamp(to, 0, last);
    if (from > to) std::swap(from, to);
    // All flags change before the first event, so listeners see the finished selection. They may
    // remove rows, which is why the second loop asks for the row count each time.
    for (int32_t row = from; row <= to; ++row) SetRowSelectedFlag(row, !IsRowSelected(row));
    if (!notify) return;
    for (int32_t row = from; row <= to && row < GetRowCount(); ++row) {
        TellList(IsRowSelected(row) ? kRowSelected : kRowDeselected, 0, nullptr, row, 0);
    }
}

void ListControlBase::DeselectAllRows(bool notify) {
    for (int32_t row = 0; row < GetRowCount(); ++row) {
        if (!IsRowSelected(row)) continue;
        SetRowSelectedFlag(row, false);
        if (notify) TellList(kRowDeselected, 0, nullptr, row, 0);
    }
}

int32_t ListControlBase::GetSelectedRowCount() const {
    int32_t count = 0;
    for (int32_t row = GetRowCount() - 1; row >= 0; --row) count += IsRowSelected(row);
    return count;
}

bool ListControlBase::HasSeveralSelectedRows() const {
    int32_t count = 0;
    for (int32_t row = GetRowCount() - 1; row >= 0 && count < 2; --row) count += IsRowSelected(row);
    return count == 2;
}

int32_t ListControlBase::GetSingleSelectedRow() const {
    int32_t found = -1;
    for (int32_t row = GetRowCount() - 1; row >= 0; --row) {
        if (!IsRowSelected(row)) continue;
        if (found >= 0) return -1;
        found = row;
    }
    return found;
}

// Sorting.

void ListControlBase::SetSortKey(int32_t column, int32_t direction) {
    // Rows are about to move, and mEditRow could then name another row.
    EndCellEdit(false, 0, nullptr);
    std::erase_if(mSortKeys, [column](const SortKey& key) { return key.column == column; });
    // The newest column leads and the older ones break its ties. Sorting by column 2 and then by
    // column 0 gives the keys 0, 2.
    if (direction != kNoSort) mSortKeys.insert(mSortKeys.begin(), {column, direction});
    if (mSortKeys.size() > static_cast<size_t>(GetColumnCount())) mSortKeys.resize(GetColumnCount());
    Sort(mSortKeys);
}

int32_t ListControlBase::GetSortDirection(int32_t column) const {
    const auto found =
        std::find_if(mSortKeys.begin(), mSortKeys.end(), [column](const SortKey& key) { return key.column == column; });
    return found == mSortKeys.end() ? kNoSort : found->direction;
}

void ListControlBase::SetSortColumn(int32_t column, int32_t order) {
    SetSortKey(column, order == 1 ? 0 : order == -1 ? 1 : kNoSort);
}

int32_t ListControlBase::GetSortOrder(int32_t column) const {
    const int32_t direction = GetSortDirection(column);
    return direction == 0 ? 1 : direction == 1 ? -1 : 0;
}

// Cell edits.

bool ListControlBase::BeginCellEdit(int32_t row, int32_t column) {
    EndCellEdit(false, 0, nullptr);
    TellList(kCellClicked, 0, nullptr, row, column);
    // kCellClicked goes out for cells that can't be edited too. Its listeners may have changed the
    // list, so the cell and the selection are checked afterwards.
    if (!IsCell(row, column) || !IsCellEditable(row, column) || HasSeveralSelectedRows()) return false;
    mEditRow = row;
    mEditColumn = column;
    ScrollCellIntoView(row, column);
    Invalidate();
    mEditing = true;
    return true;
}

void ListControlBase::CancelCellEdit(bool notify) {
    if (!mEditing) return;
    // Told while the edit is still on. If a listener ends it, EndCellEdit finds nothing to do.
    if (notify) TellList(kCellEditCancelled, 0, nullptr, mEditRow, mEditColumn);
    EndCellEdit(false, 0, nullptr);
}

bool ListControlBase::EndCellEdit(bool commit, int event, void* data) {
    if (!mEditing) return false;
    // Cleared before the event, so a listener that ends the edit again gets false and causes no
    // second kCellEdited. mEditRow and mEditColumn keep their values, as the event needs them.
    mEditing = false;
    Invalidate();
    return !commit || TellList(kCellEdited, event, data, mEditRow, mEditColumn);
}

bool ListControlBase::OnControlEvent(int32_t /*controlId*/, int32_t event, void* data) {
    if (event == kChanged) return TellList(event, event, data, mEditRow, mEditColumn);
    if (event != kEditEnded) return false;
    const auto& ended = *static_cast<const ControlEventData*>(data);
    // An end that comes from the editor commits, and the event behind it goes on to the listeners
    // as the cause.
    EndCellEdit(true, ended.event, ended.data);
    return true;
}

// Dragging rows out and dropping onto the list.

int32_t ListControlBase::GetDragType() {
    // Registered at the first call and shared by all lists from then on.
    static const int32_t type = DragDropData::RegisterType("ListControlBase::cells");
    return type;
}

bool ListControlBase::GetDragData(DragDescription& description) {
    // Points into the list, which keeps ownership and has to live as long as the payload is used.
    description.payload = &mDragData;
    return true;
}

bool ListControlBase::StartRowDrag(int32_t row, int32_t column) {
    if (IsDragActive() || !CanDragCell(row, column)) return false;
    mButtonDown = mClickPending = false;  // the drag gets the release
    TellList(kListDragStarts, 0, nullptr, -1, -1);
    if (IsDragActive()) return true;  // a listener drags something of its own
    ManagerContainer* window = GetManagerContainer();
    DragDescription description;
    description.type = GetDragType();
    description.sourceWindow = window ? window->GetWindow() : nullptr;
    description.sourceTarget = this;
    description.start = mPressPoint;
    if (!GetDragData(description)) return false;
    BeginDrag(description);
    return true;
}

bool ListControlBase::OnDrag(int event, void* data) {
    // The row is the one that the last kDragOver or kDrop on a permitted place left in mDropRow.
    if (event == kDropPending) return TellList(kListDropPending, event, data, mDropRow, -1);
    if (event != kDragOver && event != kDrop) return event == kDragFinished;
    auto& drag = *static_cast<DragEventData*>(data);
    TPoint point = {drag.x, drag.y};
    if (event == kDrop) {  // comes straight from the window, in its coordinates
        // The zero point turned into window coordinates is the distance to take off: if it gives
        // (30, 40), a drop at (130, 90) becomes (100, 50).
        TPoint origin;
        PointToWindow(origin);
        point = point - origin;
    }
    int32_t row = -1;
    int32_t column = -1;
    GetCellAt(point, row, column);
    mAutoScroll = {};
    if (!CanDropOn(row, column)) return false;
    // A place below the last row counts as the last row, and an empty list gives -1.
    row = std::min(std::max(row, 0), GetRowCount() - 1);
    column = std::min(std::max(column, 0), GetColumnCount() - 1);
    mDropRow = row;
    if (event == kDrop) return TellList(kListDrop, event, data, row, column);
    if (TellList(kListDragOver, event, data, row, column)) drag.target = this;
    SetAutoScroll(point);
    return true;
}

void ListControlBase::SetAutoScroll(TPoint point) {
    TRect area = mRect;
    if (IsHeaderShown()) area.top += GetHeaderHeight();
    if (!area.Contains(point)) return;
    const auto getStep = [](int32_t at, int32_t start, int32_t end) {
        // A positive step brings the content back towards its start, a negative one goes on
        // towards its end. Right at the start edge the step is 20 and shrinks by 1 for each pixel
        // further in; on the last pixel before the end it is -19. Where both zones overlap, the
        // start wins.
        if (at < start + kScrollZone) return start - at + 20;
        if (at >= end - kScrollZone) return end - at - 20;
        return 0;
    };
    mAutoScroll = {getStep(point.x, area.left, area.right), getStep(point.y, area.top, area.bottom)};
}

}  // namespace ZA::PVX::DETAIL
