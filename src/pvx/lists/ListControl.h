/*
 * Declares a table control that owns its rows and keeps its column descriptions in a public array.
 * Users set up columns, add rows and then reach cells by row and column number, while drawing goes
 * through virtual methods that a derived list can replace. Mouse input is split into presses,
 * moves and drags, and private fields hold what must last from one event to the next. Cells are
 * edited in a separate edit control whose events come back through OnControlEvent.
 */
#pragma once
#include <array>
#include <memory>
#include <string>
#include <vector>

#include "pvx/base/ControlListener.h"
#include "pvx/controls/ScrollablePaneControl.h"
#include "pvx/items/TextPanelItem.h"

namespace ZA::PVX {

// A forward declaration is enough because the class holds only a pointer to the editor. Code that
// calls the editor needs its full header.
class TextEditControl;

// A table of texts with up to 48 columns: selection, sorting, icons, cells edited in place, rows that can be dragged.
class ListControl : public ScrollablePaneControl, public ControlListener {
public:
    static constexpr int32_t kMaxColumns = 48;
    enum SelectionMode : int32_t { kNoSelection, kSingleRow, kSeveralRows };

    // Set by the users of the list.
    struct Column {
        // The default of -1 leaves all 48 slots absent at first, so a column exists once it is
        // given a width of zero or more.
        int32_t width = -1;  // negative: there is no such column
        int32_t minimumWidth = 0;
        int32_t sortDirection = 1;  // -1 descending
        std::string title;
        bool editable = false;
    };
    struct Row {
        // Each row carries 48 texts and 48 sort keys, however many columns are in use, so long
        // lists cost memory even when narrow. Indexing is unchecked: a column must be 0 to 47.
        std::array<std::string, kMaxColumns> texts;
        std::array<std::string, kMaxColumns> sortKeys;  // used instead of the texts where both rows have one
        int32_t userValue = 0;
        bool isSelected = false;
        bool isMarked = false;
        int32_t selectionOrder = 0;
        int32_t icon1 = -1;
        int32_t icon2 = -1;
    };

    static const char* GetKindName() { return "List"; }

    ListControl() { mFocusable = true; }
    ~ListControl() override;

    // Writing here runs no code of the list, so a changed width or title doesn't cause a redraw by
    // itself.
    std::array<Column, kMaxColumns> columns;

    int32_t AddRow();
    void RemoveAllRows();
    int32_t GetRowCount() const { return static_cast<int32_t>(mRows.size()); }
    // Out of range gives null instead of failing: with three rows, 0 to 2 give a row, while -1 and
    // 3 give null. The list keeps ownership of the row.
    Row* GetRow(int32_t row) const { return row >= 0 && row < GetRowCount() ? mRows[row].get() : nullptr; }
    bool SetCellText(int32_t row, int32_t column, const std::string& text, const std::string& sortKey = {});
    const std::string& GetCellText(int32_t row, int32_t column) const;

    void SelectRow(int32_t row, bool select, bool notify, bool onIcon = false);
    void DeselectAll(bool notify);
    int32_t GetSelectedRow() const;  // in single selection; else -1
    void ScrollToRow(int32_t row, bool centre);
    void SortByColumn(int32_t column);

    bool SetHeaderFont(uint32_t id);
    bool SetCellFont(uint32_t id);
    // Only stores the mode. Rows that are already selected keep their flags, so a caller who goes
    // from several rows to one must deselect first if that matters.
    void SetSelectionMode(int32_t mode) { mSelectionMode = mode; }
    void SetHeaderHidden(bool hidden);
    void SetRowsDraggable(bool draggable) { mRowsDraggable = draggable; }
    void SetAcceptsDrops(bool accepts) { mDropTarget = accepts; }
    void SetSortable(bool sortable) { mSortable = sortable; }
    TRect GetCellRect(int32_t row, int32_t column) const;

    bool StartCellEdit(int32_t row, int32_t column);
    void EndCellEdit(bool notify, int event = 0, void* data = nullptr);

    virtual int32_t GetColumnsWidth() const;
    virtual int32_t GetIconHeight() const;
    virtual int32_t GetIconWidth() const;
    virtual void DrawRow(ZA::UIA::Picture& picture, int32_t x, int32_t y, int32_t row, const TRect& clip);
    virtual void DrawCell(ZA::UIA::Picture& picture, int32_t row, int32_t column, const TRect& cell,
                          const std::string& text, bool highlighted);

    bool HandleEvent(int event, void* data) override;
    void AttachToForm(Form* form) override;
    void DetachFromForm() override;
    void Draw(ZA::UIA::Picture& picture) override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;
    Size GetContentSize() override;
    int32_t GetLineStep() override { return GetRowHeight(); }
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;  // from the cell editor

protected:
    // FindCellAt returns this and the press handlers take it. Both numbers start at -1, for which
    // GetRow answers null.
    struct Hit {
        int32_t row = -1;
        int32_t column = -1;
        bool onIcon = false;
        bool onHeader = false;
    };
    Hit FindCellAt(TPoint point) const;
    int32_t GetRowHeight() const;
    TRect GetRowsArea() const;

    DETAIL::TextPanelItem mHeaderItem;
    DETAIL::TextPanelItem mCellItem;
    int32_t mSelectionMode = kSingleRow;
    bool mGrid = false;
    bool mSelectionUnderText = false;
    bool mSortable = true;
    bool mNoHeader = false;
    bool mRowsDraggable = false;
    bool mDropTarget = false;
    int32_t mRowGap = 2;
    int32_t mColumnGap = 3;
    int32_t mIconGap = 1;
    PictureRef mIcons1;
    PictureRef mIcons2;
    uint32_t mMarkedColour = 0x80000080;
    uint32_t mSelectionColour = 0x80ffffff;
    uint32_t mBandColour = 0xc0000000;
    uint32_t mGridColour = 0xff808080;
    // Rows are held by pointer, so growing or reordering the vector moves only the pointers and a
    // Row keeps its address until it is removed. Row numbers, in contrast, change with the order.
    std::vector<std::unique_ptr<Row>> mRows;

private:
    static constexpr int32_t kTickTimer = 1;
    static constexpr int32_t kScrollZone = 16;
    enum CursorKind : int32_t { kDefaultCursor, kArrowCursor, kResizeCursor, kHandCursor, kCrossCursor };

    // The list's own id with the top bit set: id 5 gives 0x80000005, a negative number as int32_t.
    // Editors of two lists stay distinct as long as the list ids differ in their lower 31 bits.
    int32_t GetEditorId() const { return static_cast<int32_t>(static_cast<uint32_t>(mId) | 0x80000000u); }
    int32_t GetColumnStart(int32_t column) const;
    // The header is as tall as a row, so a change of the row height changes both.
    int32_t GetHeaderSpace() const { return mNoHeader ? 0 : GetRowHeight(); }
    int32_t FindColumnAt(int32_t x) const;  // from the start of the rows; -1 when there is none
    int32_t FindResizeColumn(TPoint point) const;
    void DrawHeader(ZA::UIA::Picture& picture);
    void FillRow(ZA::UIA::Picture& picture, const Row& row, const TRect& rect) const;
    void DrawIcons(ZA::UIA::Picture& picture, const Row& row, int32_t x, int32_t y) const;

    bool Tell(int32_t notification, int event, void* data, const Hit& hit);
    bool OnButton(void* data);
    bool OnPress(const Hit& hit, void* data);
    void PressHeader(const Hit& hit, void* data);
    bool PressRow(const Hit& hit, void* data);
    bool OnMove(void* data);
    void StretchBand(TPoint point, bool keepsOthers);
    bool OnDrag(int event, void* data);
    bool EndDrag();
    void ScrollBy(int32_t x, int32_t y);
    void SetCursorKind(int32_t kind);
    void SetMarkerRow(int32_t row);

    TextEditControl* mEditor = nullptr;  // hidden between edits; lives in the form
    int32_t mEditRow = -1;
    int32_t mEditColumn = -1;
    int32_t mAnchorRow = -1;
    int32_t mSelectionCounter = 0;
    int32_t mMarkerRow = -1;  // where a drop would go
    int32_t mDragOverRow = -1;
    int32_t mResizeColumn = -1;
    int32_t mResizeStartWidth = 0;
    int32_t mResizeAnchor = 0;
    int32_t mAutoScroll = 0;
    bool mClickPending = false;  // the button went down on this list
    bool mDragPending = false;
    bool mBandActive = false;
    TPoint mBandStart;
    TPoint mBandEnd;
    int32_t mCursorKind = kDefaultCursor;
};

}  // namespace ZA::PVX
