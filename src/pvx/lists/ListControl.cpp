/*
 * Shows rows of text in columns, with a header, icons, selection, sorting and a cell editor. Cells
 * are drawn with one shared mCellItem, and positions are worked out from row and column numbers,
 * the gaps and mScroll, so any change to that arithmetic has to be made in drawing and in
 * GetCellRect alike. AttachToForm loads fonts and icons and adds the editor to the form as a
 * control of its own; DetachFromForm undoes this. Changes to rows end in Invalidate, and selection
 * changes are told to listeners only if the caller asks.
 */
#include "pvx/lists/ListControl.h"

#include <algorithm>

#include "platform/Text.h"
#include "pvx/base/Clipping.h"
#include "pvx/base/Text.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/forms/Form.h"

namespace ZA::PVX {

using ZA::UIA::Picture;
using ZA::UIA::PictureDrawState;

namespace {

// Lets GetCellText return a reference even for a cell that does not exist.
const std::string kNoText;

// Cuts the text at its end and marks the place, until it fits or only the mark is left.
std::string FitText(const Font* font, const std::string& text, int32_t width) {
    std::string fitted = text.substr(0, 255);
    if (!font) return fitted;
    // The width is measured with the mark included. A text "Name" that is too wide is tried as
    // "Nam~", then "Na~", and ends as "~" at worst.
    for (size_t kept = fitted.size(); kept > 0 && font->GetTextWidth(fitted) > width;) {
        kept = platform::PreviousLetter(text, kept);
        fitted = text.substr(0, kept) + '~';
    }
    return fitted;
}

}  // namespace

ListControl::~ListControl() = default;

// Rows.

int32_t ListControl::AddRow() {
    mRows.push_back(std::make_unique<Row>());
    Invalidate();
    return GetRowCount() - 1;
}

void ListControl::RemoveAllRows() {
    // The edit refers to a row by its number, so it has to end before the rows go.
    EndCellEdit(false);
    mRows.clear();
    mAnchorRow = mMarkerRow = mDragOverRow = -1;
    Invalidate();
}

// Replaces text and sort key together; an empty key makes the row sort by its text. False if the
// row or column does not exist.
bool ListControl::SetCellText(int32_t row, int32_t column, const std::string& text, const std::string& sortKey) {
    Row* found = GetRow(row);
    if (!found || column < 0 || column >= kMaxColumns) return false;
    found->texts[column] = text;
    found->sortKeys[column] = sortKey;
    // An open editor on this cell would otherwise go on showing the old text.
    if (row == mEditRow && column == mEditColumn && mEditor) mEditor->SetText(text);
    Invalidate();
    return true;
}

const std::string& ListControl::GetCellText(int32_t row, int32_t column) const {
    const Row* found = GetRow(row);
    return found && column >= 0 && column < kMaxColumns ? found->texts[column] : kNoText;
}

void ListControl::SelectRow(int32_t row, bool select, bool notify, bool onIcon) {
    Row* found = GetRow(row);
    if (!found) return;
    // Unless several rows may be selected, the others are cleared first, so their kRowDeselected
    // comes before the kRowSelected of this row.
    if (select && !found->isSelected && mSelectionMode != kSeveralRows) DeselectAll(notify);
    if (mSelectionMode == kNoSelection || found->isSelected == select) return;
    found->isSelected = select;
    // Numbers the rows in the order they were selected; 0 means not selected. After DeselectAll,
    // selecting row 4 and then row 2 gives them 1 and 2.
    found->selectionOrder = select ? ++mSelectionCounter : 0;
    if (select) {
        mAnchorRow = row;
    } else if (mAnchorRow == row) {
        mAnchorRow = -1;
    }
    Invalidate();
    if (notify) Tell(select ? kRowSelected : kRowDeselected, 0, nullptr, {row, -1, onIcon, false});
}

void ListControl::DeselectAll(bool notify) {
    for (int32_t row = 0; row < GetRowCount(); ++row) {
        if (!mRows[row]->isSelected) continue;
        mRows[row]->isSelected = false;
        mRows[row]->selectionOrder = 0;
        if (notify) Tell(kRowDeselected, 0, nullptr, {row, -1, false, false});
    }
    mAnchorRow = -1;
    mSelectionCounter = 0;
    Invalidate();
}

int32_t ListControl::GetSelectedRow() const {
    // Answers -1 when several rows may be selected, even if just one is.
    if (mSelectionMode != kSingleRow) return -1;
    const auto found = std::find_if(mRows.begin(), mRows.end(), [](const auto& row) { return row->isSelected; });
    return found == mRows.end() ? -1 : static_cast<int32_t>(found - mRows.begin());
}

void ListControl::SortByColumn(int32_t column) {
    if (column < 0 || column >= kMaxColumns) return;
    // Sorting changes which row a number stands for, so an edit cannot stay open.
    EndCellEdit(false);
    const int32_t direction = columns[column].sortDirection;
    // A text that begins another one is equal to it, so this is no strict order; the merge sort stands that.
    const auto compare = [column](const Row& a, const Row& b) {
        // Keys count only if both rows have one, otherwise both texts are compared. The texts "9"
        // and "10" sort with "10" first; the keys "09" and "10" put them in numeric order.
        const bool hasKeys = !a.sortKeys[column].empty() && !b.sortKeys[column].empty();
        const std::string& left = hasKeys ? a.sortKeys[column] : a.texts[column];
        const std::string& right = hasKeys ? b.sortKeys[column] : b.texts[column];
        const size_t shared = std::min(left.size(), right.size());
        for (size_t i = 0; i < shared; ++i) {
            if (const int difference = int(ToUpper(left[i])) - int(ToUpper(right[i]))) return difference;
        }
        return 0;
    };
    // A negative direction reverses the order, and 0 makes no row less than another, so the rows
    // stay as they are.
    std::stable_sort(mRows.begin(), mRows.end(),
                     [&](const auto& a, const auto& b) { return compare(*a, *b) * direction < 0; });
    Invalidate();
}

// Geometry.

int32_t ListControl::GetRowHeight() const {
    // The gap below the row is included, so GetCellRect takes it off again. The 1 keeps the height
    // above zero when there is neither text nor icon height and no gap, as Draw divides by it.
    return std::max({mCellItem.GetPreferredHeight(), GetIconHeight(), 1}) + mRowGap;
}

int32_t ListControl::GetColumnsWidth() const { return GetColumnStart(kMaxColumns); }

int32_t ListControl::GetColumnStart(int32_t column) const {
    int32_t start = 0;
    // A negative width hides a column together with its gap. Widths 50, -1 and 30 with a gap of 2
    // start column 2 at 52, and the total comes to 84.
    for (int32_t i = 0; i < column; ++i) start += columns[i].width >= 0 ? columns[i].width + mColumnGap : 0;
    return start;
}

int32_t ListControl::GetIconHeight() const {
    return std::max(mIcons1 ? mIcons1->GetFrameHeight() : 0, mIcons2 ? mIcons2->GetFrameHeight() : 0);
}

int32_t ListControl::GetIconWidth() const {
    // Space that column 0 gives up to icons. Frames 16 and 12 wide with a gap of 2 take 32: the
    // second icon lies at 18 to 30, and 2 remain before the text.
    return (mIcons1 ? mIcons1->GetFrameWidth() + mIconGap : 0) + (mIcons2 ? mIconGap + mIcons2->GetFrameWidth() : 0);
}

ListControl::Size ListControl::GetContentSize() {
    return {GetColumnsWidth(), GetRowCount() * GetRowHeight() + GetHeaderSpace()};
}

TRect ListControl::GetRowsArea() const {
    TRect area = mViewRect;
    area.top += GetHeaderSpace();
    return area;
}

// mScroll is added, so it is negative once the list is scrolled down. With a row height of 20 and
// a scroll of -40, row 3 lies 20 below the header.
TRect ListControl::GetCellRect(int32_t row, int32_t column) const {
    const int32_t left = mViewRect.left + mScroll.x + GetColumnStart(column);
    const int32_t top = mViewRect.top + mScroll.y + row * GetRowHeight() + GetHeaderSpace();
    return {left, top, left + columns[column].width, top + GetRowHeight() - mRowGap};
}

void ListControl::ScrollToRow(int32_t row, bool centre) {
    // The view rect and scroll position have to be up to date before they are used.
    Layout();
    const TPoint old = mScroll;
    const int32_t height = GetRowsArea().GetHeight();
    const int32_t rowHeight = GetRowHeight();
    const int32_t top = row * rowHeight;
    int32_t y = mScroll.y;
    if (centre) {
        // Puts the top edge of the row, not its middle, at half the height.
        y = height / 2 - top;
    } else if (top + y < 0) {
        y = -top;
    } else if (top + y + rowHeight > height) {
        // Moves just far enough to show the whole row. With row height 20, area height 100 and no
        // scroll, row 7 has its top at 140 and gives -60, which places it at 80 to 100.
        y = height - rowHeight - top;
    }
    SetScrollPosition(mScroll.x, y);
    if (mScroll == old) return;
    // The selection band is kept in picture coordinates, so it has to move along with the rows it
    // was drawn over.
    mBandStart += mScroll - old;
    mBandEnd += mScroll - old;
    Invalidate();
}

// Look.

bool ListControl::SetHeaderFont(uint32_t id) {
    if (!SetItemFont(mHeaderItem.text, id)) return false;
    Invalidate();
    return true;
}

bool ListControl::SetCellFont(uint32_t id) {
    if (!SetItemFont(mCellItem.text, id)) return false;
    Invalidate();
    return true;
}

void ListControl::SetHeaderHidden(bool hidden) {
    mNoHeader = hidden;
    Invalidate();
}

void ListControl::AttachToForm(Form* form) {
    ScrollablePaneControl::AttachToForm(form);
    // Row height and the text position in column 0 depend on the icons and the cell font, so these
    // are loaded before Layout.
    mIcons1.Load(GetPictureManager());
    mIcons2.Load(GetPictureManager());
    LoadItem(mHeaderItem);
    LoadItem(mCellItem);
    Layout();
    if (mEditor) return;  // a form that is initialised again attaches its controls again
    mEditor = new TextEditControl;
    mEditor->SetId(GetEditorId());
    mEditor->SetFont(mCellItem.text.GetFontId());
    // The editor is a neighbour of the list in the form, not its child, so it needs a higher layer
    // to lie over the cells.
    mEditor->SetLayer(mLayer + 1);
    form->AddControl(mEditor);
    // Hidden and disabled as long as no cell is being edited.
    mEditor->SetVisible(false);
    mEditor->SetEnabled(false);
    mEditor->AddListener(this);
    AddTimer(kTickTimer, 0);
}

void ListControl::DetachFromForm() {
    // When the whole form goes, the editor went before its list.
    if (mForm && mForm->GetControl(GetEditorId()) != mEditor) mEditor = nullptr;
    EndCellEdit(false);
    if (mForm && mEditor) {
        mEditor->RemoveListener(this);
        mForm->DeleteControl(GetEditorId());
    }
    mEditor = nullptr;
    RemoveTimer(kTickTimer);
    mIcons1.Release(GetPictureManager());
    mIcons2.Release(GetPictureManager());
    ReleaseItem(mHeaderItem);
    ReleaseItem(mCellItem);
    Control::DetachFromForm();
}

// Drawing.

void ListControl::Draw(Picture& picture) {
    // True if the alpha byte is not zero; a fully transparent colour needs no fill.
    if (mBackgroundColour > 0xffffff) {
        picture.FillRect(mRect.left, mRect.top, mRect.GetWidth(), mRect.GetHeight(), mBackgroundColour);
    }
    ScrollablePaneControl::Draw(picture);
    const PictureDrawState state(picture);
    NarrowClip(picture, mViewRect);
    if (!mNoHeader) DrawHeader(picture);

    const TRect rows = GetRowsArea();
    NarrowClip(picture, rows);
    const TRect clip = picture.clipRect;
    if (clip.IsEmpty()) return;
    const int32_t height = GetRowHeight();
    // Skips the rows above the clip: with a scroll of -50, a row height of 20 and a clip that
    // starts at the top of the area, drawing begins at row 2, which is partly visible.
    const int32_t first = std::max((clip.top - rows.top - mScroll.y) / height, 0);
    for (int32_t row = first; row < GetRowCount(); ++row) {
        const int32_t y = rows.top + mScroll.y + row * height;
        if (y >= clip.bottom) break;
        DrawRow(picture, rows.left + mScroll.x, y, row, clip);
    }
    if (!mBandActive) return;
    // The band may be dragged in any direction, so the corners are sorted. The added 1 includes
    // both end pixels: 80 to 30 gives left 30 and width 51.
    const int32_t left = std::min(mBandStart.x, mBandEnd.x);
    const int32_t top = std::min(mBandStart.y, mBandEnd.y);
    picture.DrawRect(left, top, std::abs(mBandEnd.x - mBandStart.x) + 1, std::abs(mBandEnd.y - mBandStart.y) + 1,
                     mBandColour);
}

void ListControl::DrawHeader(Picture& picture) {
    const Font* font = mHeaderItem.text.GetFont();
    if (!font) return;
    const int32_t height = mHeaderItem.GetPreferredHeight();
    // Only the horizontal scroll is applied, so the header follows the columns sideways but stays
    // at the top.
    int32_t x = mViewRect.left + mScroll.x;
    for (const Column& column : columns) {
        if (column.width < 0) continue;
        const TRect cell = {x, mViewRect.top, x + column.width, mViewRect.top + height};
        if (cell.Intersects(picture.clipRect)) {
            mHeaderItem.Draw(picture, cell, 0, cell, FitText(font, column.title, column.width).c_str());
        }
        x += column.width + mColumnGap;
    }
}

void ListControl::FillRow(Picture& picture, const Row& row, const TRect& rect) const {
    const auto fill = [&](uint32_t colour) {
        picture.FillRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), colour);
    };
    // A row that is both marked and selected gets both colours, the selection on top.
    if (row.isMarked) fill(mMarkedColour);
    if (row.isSelected) fill(mSelectionColour);
}

void ListControl::DrawIcons(Picture& picture, const Row& row, int32_t x, int32_t y) const {
    if (mIcons1 && row.icon1 != -1) picture.DrawFrame(x, y, *mIcons1.Get(), row.icon1);
    if (!mIcons2 || row.icon2 == -1) return;
    // The second icon keeps its place when this row has no first icon, so the icons line up down
    // the list.
    picture.DrawFrame(x + mIconGap + (mIcons1 ? mIcons1->GetFrameWidth() : 0), y, *mIcons2.Get(), row.icon2);
}

void ListControl::DrawRow(Picture& picture, int32_t x, int32_t y, int32_t index, const TRect& clip) {
    const Row& row = *mRows[index];
    const int32_t width = GetColumnsWidth();
    const int32_t height = GetRowHeight() - mRowGap;
    const TRect whole = {x, y, x + width, y + height};
    if (mSelectionUnderText) FillRow(picture, row, whole);
    int32_t left = x;
    for (int32_t column = 0; column < kMaxColumns && left < clip.right; ++column) {
        const int32_t columnWidth = columns[column].width;
        if (columnWidth < 0) continue;
        // Only column 0 shares its width with the icons; if they leave no space, its cell is not
        // drawn.
        const int32_t space = columnWidth - (column == 0 ? GetIconWidth() : 0);
        // The editor stands in for the cell being edited, so its text is not drawn beneath.
        const bool isEdited = index == mEditRow && column == mEditColumn;
        if (left + columnWidth + mColumnGap >= clip.left && !isEdited && space > 0) {
            const std::string text = FitText(mCellItem.text.GetFont(), row.texts[column], space);
            DrawCell(picture, index, column, {left, y, left + columnWidth, y + height}, text,
                     row.isSelected || row.isMarked);
        }
        left += columnWidth;
        if (mGrid) picture.FillRect(left, y, mColumnGap, height, mGridColour);
        left += mColumnGap;
    }
    if (mGrid) picture.FillRect(x, y + height, width, mRowGap, mGridColour);
    // Drawn after the cells, whose background would otherwise cover the icons.
    DrawIcons(picture, row, x, y);
    // In this mode the colours lie over text and icons, so an opaque one would hide them.
    if (!mSelectionUnderText) FillRow(picture, row, whole);
    // A half-transparent stripe, 3 pixels high, along the top edge of the marked place, drawn last
    // so that nothing in the row covers it.
    if (index == mMarkerRow) picture.FillRect(x, y, width, 3, 0x80ff0000);
}

void ListControl::DrawCell(Picture& picture, int32_t /*row*/, int32_t column, const TRect& cell,
                           const std::string& text, bool highlighted) {
    const int32_t margin = mCellItem.marginLeft;
    // mCellItem serves every cell, so its kind and left margin are saved here and put back after
    // drawing.
    const uint32_t kind = mCellItem.GetKind();
    if (column == 0) mCellItem.marginLeft += GetIconWidth();
    // The cell's own background would cover the colour that FillRow has already laid under the
    // text.
    if (highlighted && mSelectionUnderText) mCellItem.SetKind(DETAIL::PanelItem::kNone);
    mCellItem.Draw(picture, cell, 0, cell, text.c_str(), highlighted);
    mCellItem.SetKind(kind);
    mCellItem.marginLeft = margin;
}

// The resource.

bool ListControl::ReadResource(ZA::GP::BinaryStream& stream) {
    if (!Control::ReadResource(stream)) return false;
    // Fields stand in stream order, not in order of version: the icon gap of version 7 comes
    // before the colours of version 5. What an older version lacks keeps its present value.
    const uint32_t version = READ_VERSION(stream, 9, "List control");
    if (version == 0) return false;
    if (version >= 2) mHeaderItem.ReadResource(stream);
    if (version >= 6) {
        mCellItem.ReadResource(stream);
    } else if (version >= 2) {
        // Versions 2 to 5 store only a text item for the cells. Its font and alignment are taken
        // over, its text is dropped.
        DETAIL::TextItem text;
        text.ReadResource(stream);
        mCellItem.text.SetFontId(text.GetFontId(), GetFontManager());
        mCellItem.text.SetHorizontalAlign(text.GetHorizontalAlign());
        mCellItem.text.SetVerticalAlign(text.GetVerticalAlign());
    }
    if (version >= 3) mSelectionMode = stream.ReadInt32();
    if (version >= 4) {
        mColumnGap = stream.ReadInt32();
        mRowGap = stream.ReadInt32();
    }
    if (version >= 7) mIconGap = stream.ReadInt32();
    if (version >= 5) {
        mBackgroundColour = stream.ReadUInt32();
        mBarColour = stream.ReadUInt32();
        mSelectionColour = stream.ReadUInt32();
        mMarkedColour = stream.ReadUInt32();
        // Versions 5 to 7 have one more word here, which must be read past or the band colour and
        // everything after it would shift.
        if (version <= 7) stream.ReadInt32();
        mBandColour = stream.ReadUInt32();
        mGrid = stream.ReadBool();
        mGridColour = stream.ReadUInt32();
    }
    if (version >= 7) {
        // Only the ids are set; AttachToForm loads the icons.
        mIcons1.SetId(stream.ReadUInt32(), nullptr);
        mIcons2.SetId(stream.ReadUInt32(), nullptr);
    }
    if (version >= 8) mSortable = stream.ReadBool();
    if (version >= 9) mSelectionUnderText = stream.ReadBool();
    return IsGood(stream);
}

// Writes the layout that ReadResource expects for version 9. A new field needs a higher version in
// both, at the same place in the stream.
bool ListControl::WriteResource(ZA::GP::BinaryStream& stream) {
    Control::WriteResource(stream);
    stream.WriteInt32(9);
    mHeaderItem.WriteResource(stream);
    mCellItem.WriteResource(stream);
    for (int32_t word : {mSelectionMode, mColumnGap, mRowGap, mIconGap}) stream.WriteInt32(word);
    for (uint32_t colour : {mBackgroundColour, mBarColour, mSelectionColour, mMarkedColour, mBandColour}) {
        stream.WriteInt32(static_cast<int32_t>(colour));
    }
    stream.WriteBool(mGrid);
    for (uint32_t word : {mGridColour, mIcons1.GetId(), mIcons2.GetId()}) stream.WriteInt32(static_cast<int32_t>(word));
    stream.WriteBool(mSortable);
    stream.WriteBool(mSelectionUnderText);
    return IsGood(stream);
}

}  // namespace ZA::PVX
