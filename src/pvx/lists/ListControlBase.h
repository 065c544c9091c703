#pragma once
#include <map>
#include <vector>

#include "pvx/base/ControlListener.h"
#include "pvx/controls/ScrollablePane.h"
#include "pvx/controls/SubFormControl.h"
#include "uia/DragDrop.h"

namespace ZA::PVX::DETAIL {

struct SortKey {
    int32_t column;
    int32_t direction;  // 0 ascending, 1 descending; 2 where a column has no key
    bool operator==(const SortKey&) const = default;
};

// A list of rows and columns that scrolls, selects, sorts, edits cells in place and drags rows. What derives from it
// answers for the data. The vertical axis is divided into lines: the header, when it is shown, is line 0.
class ListControlBase : public SubFormControl, public ControlListener, public ScrollablePane {
public:
    using Size = ZA::UIA::Size;
    using Picture = ZA::UIA::Picture;
    static constexpr int32_t kNoSort = 2;

    ListControlBase();

    // What a list is asked.
    virtual int32_t GetColumnWidth(int32_t column) const;
    virtual int32_t GetLineHeight(int32_t line) const;
    virtual bool BeginCellEdit(int32_t row, int32_t column);
    virtual void CancelCellEdit(bool notify);
    virtual bool EndCellEdit(bool commit, int event, void* data);
    virtual bool IsCellHighlighted(int32_t /*row*/, int32_t /*column*/) const { return true; }
    virtual bool IsHeaderShown() const { return true; }
    virtual bool IsColumnResizable(int32_t /*column*/) const { return true; }
    virtual int32_t GetHeaderHeight() const { return mDefaultLineHeight; }
    virtual bool IsColumnSortable(int32_t /*column*/) const { return false; }
    virtual int32_t GetColumnCount() const { return 0; }
    virtual int32_t GetRowCount() const { return 0; }
    virtual int32_t AdjustLineHeight(int32_t /*line*/, int32_t height) const { return height; }
    virtual int32_t AdjustColumnWidth(int32_t column, int32_t width) const;
    virtual bool IsCellEditable(int32_t /*row*/, int32_t /*column*/) const { return true; }
    virtual bool IsHighlightUnderContent() const { return false; }
    virtual ZA::UIA::CursorHandle GetLineResizeCursor() const;
    virtual ZA::UIA::CursorHandle GetColumnResizeCursor() const;
    virtual ZA::UIA::CursorHandle GetNormalCursor() const;
    virtual bool NotifyList(int32_t event, ListEventData& data) { return Notify(event, &data); }
    virtual bool CanDragCell(int32_t /*row*/, int32_t /*column*/) const { return true; }
    virtual bool CanDropOn(int32_t /*row*/, int32_t /*column*/) const { return true; }
    virtual bool GetDragData(ZA::UIA::DragDescription& description);  // false: no drag
    virtual void DrawRowCells(Picture& picture, int32_t row, int32_t firstColumn, int32_t lastColumn);
    // Both with the origin at the cell's corner.
    virtual void DrawCell(Picture& /*picture*/, int32_t /*row*/, int32_t /*column*/, const TRect& /*rect*/) {}
    virtual void DrawHeaderCell(Picture& /*picture*/, int32_t /*column*/, const TRect& /*rect*/) {}
    virtual void DrawHighlightUnder(Picture& picture, const TRect& rect);
    virtual void DrawHighlightOver(Picture& picture, const TRect& rect);
    virtual int32_t GetLineGap() const { return 5; }
    virtual int32_t GetColumnGap() const { return 5; }
    virtual bool OffersEventToSubForm(int /*event*/, void* /*data*/) { return true; }
    virtual bool StopsAfterSubForm(int /*event*/, void* /*data*/) { return true; }
    virtual void SetRowSelectedFlag(int32_t row, bool selected) = 0;
    virtual bool IsRowSelected(int32_t row) const = 0;
    virtual bool IsMultiSelect() const { return true; }
    virtual bool IsSelectionEnabled() const { return true; }
    virtual void Sort(const std::vector<SortKey>& /*keys*/) {}

    // Sizes and places.
    void SetColumnWidth(int32_t column, int32_t width);
    void SetLineHeight(int32_t line, int32_t height);
    int32_t GetDefaultColumnWidth() const { return mDefaultColumnWidth; }
    void SetDefaultColumnWidth(int32_t width) { mDefaultColumnWidth = width; }
    int32_t GetDefaultLineHeight() const { return mDefaultLineHeight; }
    void SetDefaultLineHeight(int32_t height) { mDefaultLineHeight = height; }
    int32_t GetColumnMinimumWidth(int32_t column) const;
    void SetColumnMinimumWidth(int32_t column, int32_t width) { mMinimumWidths[column] = width; }
    TPoint GetContentOrigin() const;
    TPoint GetCellOrigin(int32_t row, int32_t column) const;  // in the list, before scrolling
    TRect GetCellRect(int32_t row, int32_t column) const;
    int32_t GetColumnAt(int32_t x) const;                               // -1 without columns; may lie beyond the last
    int32_t GetRowAt(int32_t y) const;                                  // may be negative or lie beyond the last
    void GetCellAt(TPoint point, int32_t& row, int32_t& column) const;  // from form coordinates
    TRect GetHeaderRect() const;

    void SetScrollSelectionIntoView(bool on) { mScrollSelectionIntoView = on; }
    void ScrollRowIntoView(int32_t row);
    void ScrollCellIntoView(int32_t row, int32_t column);
    bool ScrollToRow(int32_t row, int32_t column);

    // Selection.
    bool SelectCell(int32_t row, int32_t column, bool ctrl, bool shift, bool edit);  // as a click does
    void SetRowSelected(int32_t row, bool selected, bool notify);
    void SelectRow(int32_t row, bool selected, bool notify) { SetRowSelected(row, selected, notify); }
    void ToggleRowRange(int32_t from, int32_t to, bool notify);
    void DeselectAllRows(bool notify);
    int32_t GetSelectedRowCount() const;
    bool HasSeveralSelectedRows() const;
    int32_t GetSingleSelectedRow() const;  // -1 unless exactly one is selected

    // The key set last counts first.
    void SetSortKey(int32_t column, int32_t direction);
    int32_t GetSortDirection(int32_t column) const;
    void SetSortColumn(int32_t column, int32_t order);  // 1 ascending, -1 descending, else none
    int32_t GetSortOrder(int32_t column) const;
    void ResortByColumn(int32_t column) { SetSortKey(column, GetSortDirection(column)); }
    void Resort() { Sort(mSortKeys); }

    bool IsEditingCell() const { return mEditing; }
    void CancelCellEdit() { CancelCellEdit(true); }
    bool StartRowDrag(int32_t row, int32_t column);

    // Of the control.
    bool HandleEvent(int event, void* data) override;
    void SetRect(const TRect& rect) override;
    void Invalidate(uint32_t flags = 0) override;
    bool GetDirtyRegion(ZA::GP::Region& region, uint32_t flags) override;
    void AttachToForm(Form* form) override;
    void DetachFromForm() override;
    bool Paint(Picture& picture, const ZA::GP::Region& region) override;
    Form* CreateSubForm() override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;  // from the cell editors

    // Of the pane.
    void SetFocus() override { Control::SetFocus(); }
    bool HasFocus() override { return Control::HasFocus(); }
    void ReleaseFocus() override;
    void StartTimer(int32_t /*key*/, int32_t /*period*/) override {}  // every tick comes anyway
    void StopTimer(int32_t /*key*/) override {}
    Size GetContentSize() override;
    void Layout() override;
    void Redraw() override { Control::Invalidate(); }
    bool LoadPartPicture(int32_t part, uint32_t id) override;

protected:
    static int32_t GetDragType();  // of rows dragged out of a list

    std::vector<SortKey> mSortKeys;
    bool mEditing = false;
    int32_t mEditRow = -1;
    int32_t mEditColumn = -1;
    int32_t mCursorRow = 0;
    int32_t mCursorColumn = 0;

private:
    using Sizes = std::map<int32_t, int32_t>;  // only those that differ from the default
    enum ResizeMode : int32_t { kNoResize, kResizeColumn, kResizeLine };
    static constexpr int32_t kScrollZone = 16;

    static int32_t GetSize(const Sizes& sizes, int32_t index, int32_t standard);
    static int32_t GetStart(const Sizes& sizes, int32_t index, int32_t standard, int32_t gap);
    static int32_t GetIndexAt(const Sizes& sizes, int32_t position, int32_t standard, int32_t gap);
    static int32_t GetTotal(const Sizes& sizes, int32_t count, int32_t standard, int32_t gap);
    int32_t GetFirstLine() const { return IsHeaderShown() ? 1 : 0; }  // of the rows
    bool IsCell(int32_t row, int32_t column) const;

    void PaintRows(Picture& picture, const ZA::GP::Region& region);
    void PaintEditHighlight(Picture& picture);
    void PaintHeader(Picture& picture, const ZA::GP::Region& region);
    void PaintCell(Picture& picture, int32_t row, int32_t column);
    TRect GetHeaderCellRect(int32_t column) const;  // in the list

    bool TellList(int32_t event, int cause, void* data, int32_t row, int32_t column);
    bool OnButton(void* data);
    bool OnPress(const void* data);
    bool OnRelease(const void* data);
    bool OnMove(const void* data);
    bool OnHeaderMove(TPoint point);
    bool OnKey(const void* data);
    bool OnDrag(int event, void* data);
    void SetAutoScroll(TPoint point);
    void SetResizeMode(int32_t mode, int32_t index);
    int32_t GetPageRow(int32_t direction) const;
    int32_t FindSelectedRow(int32_t row) const;

    Sizes mColumnWidths;
    Sizes mLineHeights;
    Sizes mMinimumWidths;
    int32_t mDefaultColumnWidth = 100;
    int32_t mDefaultLineHeight = 20;
    int32_t mResizeMode = kNoResize;
    int32_t mResizeIndex = 0;
    bool mButtonDown = false;
    bool mClickPending = false;  // a press on the list has left sorting or selecting to its release
    int32_t mAnchorRow = 0;
    int32_t mAnchorColumn = 0;
    TPoint mPressPoint;
    int32_t mDropRow = 0;
    TPoint mAutoScroll;
    ZA::UIA::DragDropData mDragData;
    bool mScrollSelectionIntoView = false;
};

}  // namespace ZA::PVX::DETAIL
