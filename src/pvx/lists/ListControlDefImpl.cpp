/*
 * Draws a list's header and cells, puts a real control over a cell while it is edited, and reads
 * and writes the list's look. Attaching to a form loads the items and icon strips and creates five
 * hidden editors. After that BeginCellEdit sends the cell through OpenEditor and PlaceEditor, and
 * EndCellEdit hides the editors before the base class closes the edit. One cell item serves all
 * cells, so DrawCell changes its colour only for the length of one call. Row heights come from the
 * items and the strips, which is why UpdateLineHeights follows each step here that loads or reads
 * them.
 */
#include "pvx/lists/ListControlDefImpl.h"

#include <algorithm>

#include "gp/Region.h"
#include "platform/Text.h"
#include "pvx/forms/Form.h"
#include "pvx/lists/ListData.h"
#include "uia/Events.h"

namespace ZA::PVX::DETAIL {

using ZA::GP::Region;

std::string ShortenText(const Font& font, const std::string& text, int32_t width) {
    if (font.GetTextWidth(text) <= width) return text;
    // Widths only add up: the longest prefix with its mark is found in one walk.
    int32_t used = font.GetTextWidth("~", 1);
    // The size test also keeps size() - 2 below from wrapping round, as size() is unsigned.
    if (used > width || text.size() < 2) return {};
    size_t length = 0;
    // With letters and mark 8 wide and a width of 30, "abcdef" goes 8, 16, 24, 32: the third
    // letter is too much, length stays 2 and the result is "ab~". NextLetter steps by whole
    // letters, so the cut doesn't split one that takes several bytes.
    for (; length < text.size() - 2; length = platform::NextLetter(text, length)) {
        used += font.GetTextWidth(text.c_str() + length, 1);
        if (used > width) break;
    }
    return text.substr(0, length) + '~';
}

ListControlDefImpl::ListControlDefImpl() {
    SetBorders(3);
    ApplyDefaultLook();
}

void ListControlDefImpl::AttachToForm(Form* form) {
    ListControlBase::AttachToForm(form);
    LoadItem(mHeaderItem);
    LoadItem(mCellItem);
    mIcons1.Load(GetPictureManager());
    mIcons2.Load(GetPictureManager());
    // The editors are made once: a list that is attached again finds mTextEditor set and keeps the
    // five it has.
    if (mSubForm && !mTextEditor) {
        const auto add = [this](auto*& editor, int32_t id) {
            editor = new std::remove_reference_t<decltype(*editor)>;
            editor->SetId(id);
            mSubForm->AddControl(editor);
            // This first call also makes the list a listener of the editor, since HideEditor ends
            // by adding it.
            HideEditor(editor);
        };
        add(mTextEditor, kTextEditorId);
        add(mNumberEditor, kNumberEditorId);
        add(mSwitchEditor, kSwitchEditorId);
        add(mSelectorEditor, kSelectorEditorId);
        add(mMenuEditor, kMenuEditorId);
        mNumberEditor->SetDragMode(ValueEditControl::kNoDrag);
        mTextEditor->isCell = mNumberEditor->isCell = true;
    }
    // Comes last because the icon strips loaded above count in the row height.
    UpdateLineHeights();
}

void ListControlDefImpl::DetachFromForm() {
    // An open edit is dropped without a commit first, while the form and the editors can still be
    // reached.
    EndCellEdit(false, 0, nullptr);
    mIcons1.Release(GetPictureManager());
    mIcons2.Release(GetPictureManager());
    ReleaseItem(mCellItem);
    ReleaseItem(mHeaderItem);
    ListControlBase::DetachFromForm();
}

void ListControlDefImpl::SetHeaderHidden(bool hidden) {
    mHeaderShown = !hidden;
    UpdateLineHeights();
    Invalidate();
}

int32_t ListControlDefImpl::GetIconHeight() const {
    return std::max(mIcons1 ? mIcons1->GetFrameHeight() : 0, mIcons2 ? mIcons2->GetFrameHeight() : 0);
}

int32_t ListControlDefImpl::GetIconAreaWidth() const {
    // Each loaded strip brings its own gap: two strips of 16 with a gap of 1 take 34.
    return (mIcons1 ? mIcons1->GetFrameWidth() + mIconGap : 0) + (mIcons2 ? mIcons2->GetFrameWidth() + mIconGap : 0);
}

int32_t ListControlDefImpl::GetLinePitch() const {
    // Cells that want 18, icons of 24 and a gap of 2 give a pitch of 26. UpdateLineHeights takes
    // the gap off again and sets lines of 24.
    return mLineGap + std::max(mCellItem.GetPreferredHeight(), GetIconHeight());
}

void ListControlDefImpl::UpdateLineHeights() {
    SetDefaultLineHeight(GetLinePitch() - mLineGap);
    SetLineHeight(0, mHeaderShown ? GetHeaderHeight() : GetDefaultLineHeight());
}

// Drawing.

bool ListControlDefImpl::Paint(Picture& picture, const Region& region) {
    // The top byte is the alpha, so a colour up to 0xffffff is fully transparent and needs no
    // fill.
    if (mBackgroundColour > 0xffffff) {
        Region part(mRect);
        Region::Intersect(part, part, region);
        part.ForEachRect([&](const TRect& rect) {
            picture.FillRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), mBackgroundColour);
        });
    }
    return ListControlBase::Paint(picture, region);
}

bool ListControlDefImpl::ShowsIcon(int32_t row) const {
    // A strip that isn't loaded doesn't count, whatever frame the row names. One icon is enough to
    // turn the first cell into an icon cell, which then shows no text.
    return (mIcons1 && GetRowIcon1(row) != -1) || (mIcons2 && GetRowIcon2(row) != -1);
}

void ListControlDefImpl::DrawCell(Picture& picture, int32_t row, int32_t column, const TRect& rect) {
    if (column == 0 && ShowsIcon(row)) {
        if (mIcons1 && GetRowIcon1(row) != -1) picture.DrawFrame(0, 0, *mIcons1.Get(), GetRowIcon1(row));
        if (mIcons2 && GetRowIcon2(row) != -1) {
            // The second icon starts after the first strip's width even in a row without a first
            // icon, so second icons line up from row to row.
            const int32_t x = (mIcons1 ? mIcons1->GetFrameWidth() : 0) + mIconGap;
            picture.DrawFrame(x, 0, *mIcons2.Get(), GetRowIcon2(row));
        }
        return;
    }
    const bool isSelected = IsRowSelected(row);
    const uint32_t colour = mCellItem.GetColour();
    // The highlight is already painted below the cell; colour 0 has no alpha and lets it show
    // through.
    if (isSelected && mHighlightUnderContent) mCellItem.SetColour(0);
    const Font* font = mCellItem.text.GetFont();
    const std::string& text = GetCellText(row, column);
    const std::string shown =
        font ? ShortenText(*font, text, rect.GetWidth() - mCellItem.marginLeft - mCellItem.marginRight) : text;
    mCellItem.Draw(picture, rect, 0, rect, shown.c_str(), isSelected);
    // The item is shared with the cells drawn next and is copied by PlaceEditor, so the colour has
    // to be put back.
    mCellItem.SetColour(colour);
}

void ListControlDefImpl::DrawHeaderCell(Picture& picture, int32_t column, const TRect& rect) {
    const Font* font = mHeaderItem.text.GetFont();
    const std::string& title = GetColumnTitle(column);
    const std::string shown =
        font ? ShortenText(*font, title, rect.GetWidth() - mHeaderItem.marginLeft - mHeaderItem.marginRight) : title;
    mHeaderItem.Draw(picture, rect, 0, rect, shown.c_str());
}

void ListControlDefImpl::DrawHighlightUnder(Picture& picture, const TRect& rect) {
    picture.FillRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), mSelectionColour);
}

// Editors.

std::array<Control*, 5> ListControlDefImpl::GetEditors() const {
    return {mTextEditor, mNumberEditor, mSwitchEditor, mSelectorEditor, mMenuEditor};
}

// What is being typed stays in its cell while the window is resized.
void ListControlDefImpl::Layout() {
    ListControlBase::Layout();
    if (!mEditing) return;
    // The editors don't move with the cells by themselves, so the visible one gets the cell's new
    // place once the base class has laid out the list.
    for (Control* editor : GetEditors())
        if (editor && editor->IsVisible()) editor->SetRect(GetCellRect(mEditRow, mEditColumn));
}

void ListControlDefImpl::HideEditor(Control* editor) {
    editor->RemoveListener(this);  // what hiding sends is no edit
    editor->SetVisible(false);
    editor->SetEnabled(false);
    editor->AddListener(this);
}

template <class Editor>
Editor& ListControlDefImpl::PlaceEditor(Editor& editor, int32_t row, int32_t column) {
    editor.SetRect(GetCellRect(row, column));
    editor.SetVisible(true);
    editor.SetEnabled(true);
    editor.SetFocusable(true);
    TextPanelItem& item = editor.GetItem();
    // The editor still holds what it loaded for its last cell; that has to be released before the
    // assignment overwrites it.
    ReleaseItem(item);
    item = mCellItem;
    // The copy also carries the picture and font of mCellItem. Forgetting them, rather than
    // releasing them, leaves those of the list alone, and LoadItem then gets the editor its own.
    item.ForgetPicture();
    item.text.ForgetFont();
    if (mHighlightUnderContent) {  // its text has the colour of a row that isn't selected
        item.SetKind(PanelItem::kColour);
        item.SetColour(mBackgroundColour);
    }
    LoadItem(item);
    editor.Invalidate();
    return editor;
}

Control* ListControlDefImpl::OpenEditor(int32_t row, int32_t column) {
    const TRect cell = GetCellRect(row, column);
    const TPoint centre = {(cell.left + cell.right) / 2, (cell.top + cell.bottom) / 2};
    const CellValue& value = GetCellValue(row, column);
    switch (GetColumnEditKind(column)) {
        case kTextEditor: {
            TextEditControl& editor = PlaceEditor(*mTextEditor, row, column);
            editor.SetText(GetCellText(row, column));
            editor.StartEditingAt(centre);
            return &editor;
        }
        case kNumberEditor: {
            ValueEditControl& editor = PlaceEditor(*mNumberEditor, row, column);
            editor.textEditable = true;
            // Text cells have no number type of their own and are edited as doubles.
            const int32_t tag = value.GetTag() == ControlValue::kText ? int32_t{ControlValue::kDouble} : value.GetTag();
            editor.SetValueType(tag);
            editor.SetFormat("");
            // One number editor serves cells of different types, so type, format and limits are
            // set anew each time and nothing is left from the last cell.
            editor.SetMaximum(ControlValue::MaximumOf(tag));
            editor.SetMinimum(ControlValue::MinimumOf(tag));
            if (value.GetTag() == ControlValue::kText) {
                // strtod reads as far as it can: "12.5 kg" becomes 12.5, and a text that doesn't
                // start with a number becomes 0.
                editor.SetValue(ControlValue::FromDouble(std::strtod(value.GetText().c_str(), nullptr)));
            } else {
                editor.SetValue(value);
            }
            editor.EditAt(centre);
            return &editor;
        }
        case kSwitchEditor: {
            SwitchControl& editor = PlaceEditor(*mSwitchEditor, row, column);
            editor.SetValue(value.AsInt());
            return &editor;
        }
        case kMenuEditor: {
            ButtonMenuControl& editor = PlaceEditor(*mMenuEditor, row, column);
            editor.SetSelectedIndex(value.AsInt());
            return &editor;
        }
        default: return nullptr;
    }
}

bool ListControlDefImpl::BeginCellEdit(int32_t row, int32_t column) {
    // The five editors are created together, so a missing mTextEditor means that there are none,
    // as in a list without an inner form.
    if (!ListControlBase::BeginCellEdit(row, column) || !mTextEditor) return false;
    CellEditorEventData record;
    record.row = row;
    record.column = column;
    record.editor = OpenEditor(row, column);
    NotifyList(kCellEditorOpened, record);
    return true;
}

bool ListControlDefImpl::EndCellEdit(bool commit, int event, void* data) {
    if (!mEditing) return false;
    bool hadKeyboard = false;
    for (Control* editor : GetEditors()) {
        if (!editor) continue;
        // Asked before hiding, since a hidden and disabled editor can't be expected to keep the
        // keyboard.
        hadKeyboard |= editor->HasKeyboardFocus();
        HideEditor(editor);
    }
    // Who ends an edit by key goes on by key. Otherwise the keyboard may be on its way to another window.
    if (hadKeyboard && event == ZA::UIA::kKeyDown && mForm) mForm->SetKeyboardFocus(this, true);
    return ListControlBase::EndCellEdit(commit, event, data);
}

// The resource: the record of the plain list, whose last two fields this one also has.

bool ListControlDefImpl::ReadResource(ZA::GP::BinaryStream& stream) {
    if (!Control::ReadResource(stream)) return false;
    // The same number that WriteResource puts here; a record with another one is refused before a
    // field is changed.
    if (stream.ReadUInt32() != 9) return false;
    mHeaderItem.ReadResource(stream);
    mCellItem.ReadResource(stream);
    mSelectionMode = stream.ReadInt32();
    mColumnGap = stream.ReadInt32();
    mLineGap = stream.ReadInt32();
    stream.ReadInt32();
    mBackgroundColour = stream.ReadUInt32();
    SetPartsColour(stream.ReadUInt32());
    mSelectionColour = stream.ReadUInt32();
    // Two colours this list has no fields for. They are read and dropped so that the fields after
    // them stay in step.
    stream.ReadUInt32();
    stream.ReadUInt32();
    mGrid = stream.ReadBool();
    mGridColour = stream.ReadUInt32();
    // Only the ids are set here; the pictures are loaded in AttachToForm.
    mIcons1.SetId(stream.ReadUInt32(), nullptr);
    mIcons2.SetId(stream.ReadUInt32(), nullptr);
    SetSortable(stream.ReadBool());
    mHighlightUnderContent = stream.ReadBool();
    // Both items and the line gap may have changed, and the line heights depend on them.
    UpdateLineHeights();
    return IsGood(stream);
}

bool ListControlDefImpl::WriteResource(ZA::GP::BinaryStream& stream) {
    Control::WriteResource(stream);
    stream.WriteInt32(9);
    mHeaderItem.WriteResource(stream);
    mCellItem.WriteResource(stream);
    for (int32_t word : {mSelectionMode, mColumnGap, mLineGap, mIconGap}) stream.WriteInt32(word);
    // The order is the format, so a change here needs the same change in ReadResource. The two
    // constants fill the places which that function skips.
    for (uint32_t colour : {mBackgroundColour, GetPartsColour(), mSelectionColour, 0xff000000u, 0xff000000u}) {
        stream.WriteInt32(static_cast<int32_t>(colour));
    }
    stream.WriteBool(mGrid);
    for (uint32_t word : {mGridColour, mIcons1.GetId(), mIcons2.GetId()}) stream.WriteInt32(static_cast<int32_t>(word));
    stream.WriteBool(IsColumnSortable(0));
    stream.WriteBool(mHighlightUnderContent);
    return IsGood(stream);
}

}  // namespace ZA::PVX::DETAIL
