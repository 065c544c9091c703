/*
 * Lays out, scrolls and paints a grid of cells, leaving the data and the look of a cell to virtual
 * methods. Sizes that differ from the default stand in sorted maps, from which starts, totals and
 * hit tests are computed. Positions are first worked out in the list's unscrolled coordinates;
 * painting adds mScroll and the list's corner, and hit testing takes them off again. Layout gives
 * the sub-form the size of the whole content, so size changes must be followed by a layout.
 */
#include "pvx/lists/ListControlBase.h"

#include <algorithm>

#include "pvx/base/Clipping.h"
#include "pvx/lists/ListForm.h"
#include "pvx/resources/ResourceManager.h"
#include "uia/Cursors.h"

namespace ZA::PVX::DETAIL {

using ZA::GP::Region;
using ZA::UIA::PictureDrawState;

// The pane gets the address of the control's own rectangle. SubFormControl comes first among the
// bases, so mRect already exists at this point.
ListControlBase::ListControlBase() : ScrollablePane(&mRect) {}

Form* ListControlBase::CreateSubForm() { return new ListForm(mRect, *this); }

void ListControlBase::AttachToForm(Form* form) {
    // Copied so that SetRect below can restore it if the steps between change mRect. If nothing
    // changed, SetRect returns at once.
    const TRect rect = mRect;
    SubFormControl::AttachToForm(form);
    AttachResources(form->GetResourceManager());
    for (auto setMargin : {&ScrollablePane::SetMarginLeft, &ScrollablePane::SetMarginTop,
                           &ScrollablePane::SetMarginRight, &ScrollablePane::SetMarginBottom}) {
        (this->*setMargin)(0);
    }
    SetRect(rect);
    // The sub-form is painted after the rows, so a background of its own would cover them.
    if (mSubForm) mSubForm->SetBackgroundKind(PanelItem::kNone);
    mFocusable = true;
}

void ListControlBase::DetachFromForm() {
    // The manager is reached through the form, so resources are released before the base class
    // detaches.
    if (mForm) ReleaseResources(mForm->GetResourceManager());
    SubFormControl::DetachFromForm();
}

void ListControlBase::SetRect(const TRect& rect) {
    if (rect == mRect) return;
    SubFormControl::SetRect(rect);
    Layout();
    Invalidate();
}

void ListControlBase::Invalidate(uint32_t flags) {
    if (mForm) Layout();
    Control::Invalidate(flags);
}

bool ListControlBase::GetDirtyRegion(Region& region, uint32_t flags) {
    if (!SubFormControl::GetDirtyRegion(region, flags)) return false;
    // The sub-form is as large as the whole content and can reach beyond the list, so its dirty
    // region is cut to the visible rectangle.
    Region::Intersect(region, region, Region(mRect));
    return true;
}

void ListControlBase::Layout() {
    ScrollablePane::Layout();
    if (mSubForm) mSubForm->SetSize(GetContentSize());
}

bool ListControlBase::LoadPartPicture(int32_t part, uint32_t id) {
    // False also means that the picture is already the one asked for, not only that loading
    // failed.
    if (id == mParts[part].item.GetPictureId()) return false;
    return mParts[part].item.SetPictureId(id, GetPictureManager());
}

void ListControlBase::ReleaseFocus() {
    if (Control::HasFocus()) Control::ReleaseFocus();
}

ZA::UIA::CursorHandle ListControlBase::GetLineResizeCursor() const {
    return GetSystemCursor(ZA::UIA::SystemCursor::kSizeNS);
}

ZA::UIA::CursorHandle ListControlBase::GetColumnResizeCursor() const {
    return GetSystemCursor(ZA::UIA::SystemCursor::kSizeWE);
}

ZA::UIA::CursorHandle ListControlBase::GetNormalCursor() const {
    return GetSystemCursor(ZA::UIA::SystemCursor::kArrow);
}

// Columns and lines: most have the default size, the others stand in a map.

int32_t ListControlBase::GetSize(const Sizes& sizes, int32_t index, int32_t standard) {
    const auto found = sizes.find(index);
    return found == sizes.end() ? standard : found->second;
}

// Starts as if everything had the default size, then adds the differences before the index. With
// default 100, gap 5 and column 1 at 150, column 3 starts at 3 * 105 + 50 = 365. The loop can stop
// early because the map is sorted.
int32_t ListControlBase::GetStart(const Sizes& sizes, int32_t index, int32_t standard, int32_t gap) {
    int32_t start = index * (standard + gap);
    for (const auto& [i, size] : sizes) {
        if (i >= index) break;
        start += size - standard;
    }
    return start;
}

// Walks the exceptions in order and divides the stretch after the last one passed. With default
// 100, gap 5 and column 1 at 150, column 1 covers 105 to 259, so 200 gives 1, and 300 lies 40 past
// the start of column 2 and gives 2. A gap belongs to the index before it.
int32_t ListControlBase::GetIndexAt(const Sizes& sizes, int32_t position, int32_t standard, int32_t gap) {
    // At least 1, so that the division below can't be by zero.
    const int32_t pitch = std::max(standard + gap, 1);
    int32_t first = 0;  // not yet passed, and where it starts
    int32_t start = 0;
    for (const auto& [i, size] : sizes) {
        const int32_t own = (i - first) * pitch + start;
        if (position < own) break;
        if (position < own + size + gap) return i;
        first = i + 1;
        start = own + size + gap;
    }
    const int32_t beyond = position - start;
    // Integer division rounds towards zero, which would put positions just before the start at
    // index 0. This rounds down instead: with a pitch of 105, -1 gives -1 and -106 gives -2.
    return first + (beyond >= 0 ? beyond / pitch : -((-beyond + pitch - 1) / pitch));
}

int32_t ListControlBase::GetTotal(const Sizes& sizes, int32_t count, int32_t standard, int32_t gap) {
    if (count == 0) return 0;
    // The start of the index after the last includes one gap too many: with three columns as
    // above, 365 - 5 = 360.
    return GetStart(sizes, count, standard, gap) - gap;
}

// GetCellRect takes widths from here, but starts, totals and hit tests read the map directly. An
// override with other widths would therefore not move the columns that follow.
int32_t ListControlBase::GetColumnWidth(int32_t column) const {
    return GetSize(mColumnWidths, column, mDefaultColumnWidth);
}

int32_t ListControlBase::GetLineHeight(int32_t line) const { return GetSize(mLineHeights, line, mDefaultLineHeight); }

int32_t ListControlBase::GetColumnMinimumWidth(int32_t column) const { return GetSize(mMinimumWidths, column, 0); }

int32_t ListControlBase::AdjustColumnWidth(int32_t column, int32_t width) const {
    // The largest wins: a width of 4 becomes 10 without a minimum, and 30 with a minimum of 30.
    return std::max({width, GetColumnMinimumWidth(column), 10});
}

void ListControlBase::SetColumnWidth(int32_t column, int32_t width) {
    width = AdjustColumnWidth(column, width);
    if (width == mDefaultColumnWidth) {
        // Columns at the default leave the map, so they follow a later change of the default,
        // while stored widths stay as they are.
        mColumnWidths.erase(column);
    } else {
        mColumnWidths[column] = width;
    }
    // Told once the new width is in place, and also when it equals the old one. Row -1 stands for
    // no row.
    TellList(kColumnResized, 0, nullptr, -1, column);
    Layout();
    Invalidate();
}

void ListControlBase::SetLineHeight(int32_t line, int32_t height) {
    height = AdjustLineHeight(line, height);
    if (height == mDefaultLineHeight) {
        mLineHeights.erase(line);
    } else {
        mLineHeights[line] = height;
    }
    Layout();
    Invalidate();
}

ListControlBase::Size ListControlBase::GetContentSize() {
    return {GetTotal(mColumnWidths, GetColumnCount(), mDefaultColumnWidth, GetColumnGap()),
            GetTotal(mLineHeights, GetRowCount() + GetFirstLine(), mDefaultLineHeight, GetLineGap())};
}

TPoint ListControlBase::GetContentOrigin() const { return mViewRect.GetTopLeft() - mRect.GetTopLeft(); }

TPoint ListControlBase::GetCellOrigin(int32_t row, int32_t column) const {
    return GetContentOrigin() + TPoint{GetStart(mColumnWidths, column, mDefaultColumnWidth, GetColumnGap()),
                                       GetStart(mLineHeights, row + GetFirstLine(), mDefaultLineHeight, GetLineGap())};
}

TRect ListControlBase::GetCellRect(int32_t row, int32_t column) const {
    const TPoint origin = GetCellOrigin(row, column);
    return {origin.x, origin.y, origin.x + GetColumnWidth(column), origin.y + GetLineHeight(row + GetFirstLine())};
}

int32_t ListControlBase::GetColumnAt(int32_t x) const {
    if (GetColumnCount() == 0) return -1;
    return GetIndexAt(mColumnWidths, x - GetContentOrigin().x, mDefaultColumnWidth, GetColumnGap());
}

int32_t ListControlBase::GetRowAt(int32_t y) const {
    // Lines become rows by taking off the header, so a position on an unscrolled header gives -1.
    return GetIndexAt(mLineHeights, y - GetContentOrigin().y, mDefaultLineHeight, GetLineGap()) - GetFirstLine();
}

void ListControlBase::GetCellAt(TPoint point, int32_t& row, int32_t& column) const {
    const bool onHeader = IsHeaderShown() && GetHeaderRect().Contains(point);
    // Painting adds mScroll, so the way back subtracts it. With mScroll.y at -40, a point 50 below
    // the list's top lies 90 down.
    const TPoint inContent = point - mScroll - mRect.GetTopLeft();
    row = GetRowAt(inContent.y);
    column = GetColumnAt(inContent.x);
    if (onHeader && row >= 0) row = 0;
}

TRect ListControlBase::GetHeaderRect() const {
    TRect rect = mViewRect;
    // Keeps the header inside a view that is shorter than the header itself.
    rect.bottom = std::min(rect.bottom, rect.top + GetHeaderHeight());
    return rect;
}

bool ListControlBase::IsCell(int32_t row, int32_t column) const {
    return row >= 0 && row < GetRowCount() && column >= 0 && column < GetColumnCount();
}

void ListControlBase::ScrollRowIntoView(int32_t row) {
    Layout();
    const TRect cell = GetCellRect(row, 0);
    const TPoint origin = GetContentOrigin();
    // The visible part in unscrolled coordinates, without what the header covers. With mScroll.y
    // -40, a view of 200, a header of 20 and the origin at 0, it runs from 60 to 240. A cell
    // ending at 270 moves the scroll position to -70.
    const int32_t top = origin.y - mScroll.y + (IsHeaderShown() ? GetHeaderHeight() : 0);
    const int32_t bottom = origin.y - mScroll.y + mViewRect.GetHeight();
    int32_t y = mScroll.y;
    if (cell.bottom > bottom) y -= cell.bottom - bottom;
    if (cell.top < top) y += top - cell.top;
    SetScrollPosition(mScroll.x, y);
}

void ListControlBase::ScrollCellIntoView(int32_t row, int32_t column) {
    ScrollRowIntoView(row);
    const TRect cell = GetCellRect(row, column);
    const int32_t left = GetContentOrigin().x - mScroll.x;
    const int32_t right = left + mViewRect.GetWidth();
    int32_t x = mScroll.x;
    if (cell.right > right) x -= cell.right - right;
    // Checked against the x just computed, so the left edge wins when a column is wider than the
    // view.
    if (cell.left + x < GetContentOrigin().x) x = GetContentOrigin().x - cell.left;
    SetScrollPosition(x, mScroll.y);
}

bool ListControlBase::ScrollToRow(int32_t row, int32_t column) {
    ScrollCellIntoView(row, column);
    return true;
}

// Drawing. Only what the region touches is asked for, however long the list is.

bool ListControlBase::Paint(Picture& picture, const Region& region) {
    PaintRows(picture, region);
    const bool painted = SubFormControl::Paint(picture, region);
    PaintEditHighlight(picture);
    if (IsHeaderShown()) PaintHeader(picture, region);
    DrawPane(picture, region);
    return painted;
}

void ListControlBase::PaintRows(Picture& picture, const Region& region) {
    if (GetRowCount() == 0 || GetColumnCount() == 0) return;
    TRect view = mViewRect;
    if (IsHeaderShown()) view.top += GetHeaderHeight() + GetLineGap();
    const TPoint origin = mRect.GetTopLeft() + mScroll;
    region.ForEachRect([&](const TRect& rect) {
        TRect part = GetIntersection(rect, view);
        if (part.IsEmpty()) return;
        // One state object per rectangle: the origin is moved relative to the current one, so each
        // pass has to start from the old origin.
        const PictureDrawState state(picture);
        NarrowClip(picture, part);
        picture.SetOrigin(picture.origin + origin);
        part.Offset(TPoint() - origin);
        const int32_t firstColumn = std::max(GetColumnAt(part.left), 0);
        // The right and bottom edges lie outside the rectangle, hence the - 1. Limits are needed
        // because positions beyond the content give numbers beyond the last cell.
        const int32_t lastColumn = std::min(GetColumnAt(part.right - 1), GetColumnCount() - 1);
        const int32_t lastRow = std::min(GetRowAt(part.bottom - 1), GetRowCount() - 1);
        for (int32_t row = std::max(GetRowAt(part.top), 0); row <= lastRow; ++row) {
            DrawRowCells(picture, row, firstColumn, lastColumn);
        }
    });
}

void ListControlBase::DrawRowCells(Picture& picture, int32_t row, int32_t firstColumn, int32_t lastColumn) {
    for (int32_t column = firstColumn; column <= lastColumn; ++column) PaintCell(picture, row, column);
}

void ListControlBase::PaintCell(Picture& picture, int32_t row, int32_t column) {
    // The editor shows this cell, so its stored content isn't drawn beneath it.
    if (mEditing && row == mEditRow && column == mEditColumn) return;
    const TRect cell = GetCellRect(row, column);
    const PictureDrawState state(picture);
    NarrowClip(picture, cell);
    if (picture.clipRect.IsEmpty()) return;
    picture.SetOrigin(picture.origin + cell.GetTopLeft());
    const TRect rect = {0, 0, cell.GetWidth(), cell.GetHeight()};
    const bool isHighlighted = IsRowSelected(row) && IsCellHighlighted(row, column);
    if (isHighlighted && IsHighlightUnderContent()) DrawHighlightUnder(picture, rect);
    DrawCell(picture, row, column, rect);
    if (isHighlighted && !IsHighlightUnderContent()) DrawHighlightOver(picture, rect);
}

void ListControlBase::PaintEditHighlight(Picture& picture) {
    if (!mEditing || !IsHeaderShown() || IsHighlightUnderContent()) return;
    const PictureDrawState state(picture);
    NarrowClip(picture, mViewRect);
    TRect cell = GetCellRect(mEditRow, mEditColumn);
    // No origin is set here, so the cell is moved by the list's corner and the scroll position
    // instead.
    cell.Offset(mRect.GetTopLeft() + mScroll);
    DrawHighlightOver(picture, cell);
}

TRect ListControlBase::GetHeaderCellRect(int32_t column) const {
    // Uses only the horizontal place and width of row 0, which come from the sizes and so work
    // without rows. Adding just mScroll.x lets titles follow their columns while staying at the
    // top.
    TRect rect = GetCellRect(0, column);
    rect.top = GetContentOrigin().y;
    rect.bottom = rect.top + GetHeaderHeight();
    rect.OffsetHorizontal(mScroll.x);
    return rect;
}

void ListControlBase::PaintHeader(Picture& picture, const Region& region) {
    TRect band = mViewRect;
    // Includes the gap under the header, which PaintRows leaves out as well.
    band.bottom = std::min(band.bottom, band.top + GetHeaderHeight() + GetLineGap());
    region.ForEachRect([&](const TRect& rect) {
        const TRect part = GetIntersection(rect, band);
        if (part.IsEmpty() || GetColumnCount() == 0) return;
        const int32_t left = mRect.left + mScroll.x;
        const int32_t last = std::min(GetColumnAt(part.right - 1 - left), GetColumnCount() - 1);
        for (int32_t column = std::max(GetColumnAt(part.left - left), 0); column <= last; ++column) {
            TRect cell = GetHeaderCellRect(column);
            cell.Offset(mRect.GetTopLeft());
            const PictureDrawState state(picture);
            NarrowClip(picture, GetIntersection(part, cell));
            // Goes on rather than returning, since a part that begins in the gap after one column
            // can still reach the next.
            if (picture.clipRect.IsEmpty()) continue;
            picture.SetOrigin(picture.origin + cell.GetTopLeft());
            DrawHeaderCell(picture, column, {0, 0, cell.GetWidth(), cell.GetHeight()});
        }
    });
}

void ListControlBase::DrawHighlightUnder(Picture& picture, const TRect& rect) {
    // Inverts what is there before the content is drawn, so the content keeps its own colours.
    picture.InvertRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight());
}

void ListControlBase::DrawHighlightOver(Picture& picture, const TRect& rect) {
    // Inverts background and content together. A second inversion of the same pixels would undo
    // the highlight, so each cell must get it once per paint.
    picture.InvertRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight());
}

}  // namespace ZA::PVX::DETAIL
