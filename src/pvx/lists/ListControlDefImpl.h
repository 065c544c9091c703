/*
 * Gives a subclass that supplies titles, texts, values and edit kinds a list that can draw itself,
 * edit cells in place and be stored as a resource. The overrides answer the base class from plain
 * fields, which the setters and ReadResource fill. Line heights are derived from the items, the
 * icon strips and the line gap, so code that changes one of these has to call UpdateLineHeights
 * afterwards. The cell editors are created on attaching to a form and reused from edit to edit.
 */
#pragma once
#include <array>

#include "pvx/base/CellValue.h"
#include "pvx/controls/SelectorControl.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/items/TextPanelItem.h"
#include "pvx/lists/ListControlBase.h"
#include "pvx/menus/ButtonMenuControl.h"

namespace ZA::PVX::DETAIL {

// A list with everything but its data: the look of header and cells, icons in the first column, editors in place.
class ListControlDefImpl : public ListControlBase {
public:
    // The number itself is written to the resource, so renumbering would change the meaning of
    // stored lists.
    enum SelectionMode : int32_t { kNoSelection, kSingleRow, kSeveralRows };

    ListControlDefImpl();

    virtual const std::string& GetColumnTitle(int32_t column) const = 0;
    // DrawCell and OpenEditor hold on to the returned references while they work, so an override
    // has to return something that is stored, not a temporary.
    virtual const std::string& GetCellText(int32_t row, int32_t column) const = 0;
    virtual const CellValue& GetCellValue(int32_t row, int32_t column) const = 0;
    virtual int32_t GetColumnEditKind(int32_t column) const = 0;
    // By default a loaded strip shows its frame 0 in each row.
    virtual int32_t GetRowIcon1(int32_t /*row*/) const { return 0; }  // -1: the row shows none
    virtual int32_t GetRowIcon2(int32_t /*row*/) const { return 0; }
    virtual void SetSortable(bool /*sortable*/) {}
    // No row data is kept at this level, so the defaults store nothing and say so with false.
    virtual bool SetRowIcon1(int32_t /*row*/, int32_t /*frame*/) { return false; }
    virtual bool SetRowIcon2(int32_t /*row*/, int32_t /*frame*/) { return false; }

    // Only stores the mode: rows already selected stay selected and nothing is redrawn.
    void SetSelectionMode(int32_t mode) { mSelectionMode = mode; }
    int32_t GetSelectionMode() const { return mSelectionMode; }
    void SetHeaderHidden(bool hidden);
    // This flag and the next hold for the whole list. A subclass that wants to decide by row or
    // column overrides CanDropOn or CanDragCell.
    void SetAcceptsDrops(bool accepts) { mDropEnabled = accepts; }
    void SetRowsDraggable(bool draggable) { mDragEnabled = draggable; }
    int32_t GetIconHeight() const;
    int32_t GetIconAreaWidth() const;
    int32_t GetLinePitch() const;

    bool BeginCellEdit(int32_t row, int32_t column) override;
    bool EndCellEdit(bool commit, int event, void* data) override;
    // A first cell that shows icons is left out of the highlight. This has to use the same test as
    // DrawCell, or text cells in the first column would lose their highlight too.
    bool IsCellHighlighted(int32_t row, int32_t column) const override { return column != 0 || !ShowsIcon(row); }
    bool IsHeaderShown() const override { return mHeaderShown; }
    int32_t GetHeaderHeight() const override { return mHeaderItem.GetPreferredHeight(); }
    bool IsColumnSortable(int32_t /*column*/) const override { return mSortable; }
    // Cells are read-only until a subclass overrides this.
    bool IsCellEditable(int32_t /*row*/, int32_t /*column*/) const override { return false; }
    bool IsHighlightUnderContent() const override { return mHighlightUnderContent; }
    bool CanDragCell(int32_t /*row*/, int32_t /*column*/) const override { return mDragEnabled; }
    bool CanDropOn(int32_t /*row*/, int32_t /*column*/) const override { return mDropEnabled; }
    void DrawCell(Picture& picture, int32_t row, int32_t column, const TRect& rect) override;
    void DrawHeaderCell(Picture& picture, int32_t column, const TRect& rect) override;
    void DrawHighlightUnder(Picture& picture, const TRect& rect) override;
    // The same fill serves above the content, so there the selection colour needs some
    // transparency or it would cover the text. The default 0x80ffffff has about half.
    void DrawHighlightOver(Picture& picture, const TRect& rect) override { DrawHighlightUnder(picture, rect); }
    int32_t GetLineGap() const override { return mLineGap; }
    int32_t GetColumnGap() const override { return mColumnGap; }
    bool IsMultiSelect() const override { return mSelectionMode == kSeveralRows; }
    bool IsSelectionEnabled() const override { return mSelectionMode != kNoSelection; }
    // One step is a row with its gap, so rows keep their place relative to the top edge while
    // scrolling.
    int32_t GetVerticalLineStep() override { return GetLinePitch(); }

    void Layout() override;
    void AttachToForm(Form* form) override;
    void DetachFromForm() override;
    bool Paint(Picture& picture, const ZA::GP::Region& region) override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;

protected:
    // Counts up from 123 to 127, which keeps the ids distinct within the inner form.
    enum EditorId : int32_t { kTextEditorId = 123, kNumberEditorId, kSwitchEditorId, kSelectorEditorId, kMenuEditorId };

    void UpdateLineHeights();
    bool ShowsIcon(int32_t row) const;
    // The body is in the .cpp file, so editors have to be placed from there.
    template <class Editor>
    Editor& PlaceEditor(Editor& editor, int32_t row, int32_t column);
    Control* OpenEditor(int32_t row, int32_t column);
    void HideEditor(Control* editor);
    // The entries are null until AttachToForm has made the editors, so callers test each one.
    std::array<Control*, 5> GetEditors() const;

    TextPanelItem mHeaderItem;
    TextPanelItem mCellItem;
    int32_t mSelectionMode = kSingleRow;
    int32_t mColumnGap = 2;
    int32_t mLineGap = 2;
    uint32_t mBackgroundColour = 0xff7d7d7d;
    // The top byte is the alpha in these colours.
    uint32_t mSelectionColour = 0x80ffffff;
    uint32_t mGridColour = 0xff808080;
    bool mGrid = false;
    bool mSortable = true;
    bool mHeaderShown = true;
    bool mHighlightUnderContent = false;
    bool mDragEnabled = false;
    bool mDropEnabled = false;
    int32_t mIconGap = 1;
    PictureRef mIcons1;
    PictureRef mIcons2;

private:
    // Live in the inner form and are hidden between edits.
    TextEditControl* mTextEditor = nullptr;
    // Set together with mTextEditor, so testing that one pointer stands for all five.
    ValueEditControl* mNumberEditor = nullptr;
    SwitchControl* mSwitchEditor = nullptr;
    SelectorControl* mSelectorEditor = nullptr;
    ButtonMenuControl* mMenuEditor = nullptr;
};

// Cuts a text at its end and marks the place with "~", until it fits. Empty when not even one character does.
std::string ShortenText(const Font& font, const std::string& text, int32_t width);

}  // namespace ZA::PVX::DETAIL
