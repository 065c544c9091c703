/*
 * Draws and drives the controls of a dialog: a button, a line of text, a list with columns and a
 * field with a menu of choices. Input comes in through the On... methods, which change a control's
 * state and ask for a redraw, and Draw paints from that state. A list stores no geometry: its row
 * area, column starts and thumb are computed anew for drawing and for hit testing, so that both
 * agree. What the user changes is told through callbacks such as onChange and onSelect, while
 * SetText and SetRows stay silent, so an owner can refill a control from inside a callback.
 */
#include "uia/display/dialogs/DialogControls.h"

#include <algorithm>
#include <cctype>

#include "platform/Text.h"
#include "uia/display/Look.h"
#include "uia/display/MenuText.h"
#include "uia/display/MenuTracker.h"
#include "uia/display/VirtualKey.h"

namespace platform {

using ZA::UIA::Picture;

namespace {

// Height of a row in pixels. GetNumVisible, Draw and OnPress all divide or multiply by it, so rows
// are drawn where they are hit.
constexpr int32_t kRowHeight = 18;
constexpr int32_t kScrollWidth = 12;
constexpr uint32_t kLitEdge = 0xff625f55;
constexpr uint32_t kHover = 0xff5a574e;

void DrawField(Picture& picture, const TRect& rect, bool focused) {
    picture.FillRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), look::kPit);
    picture.DrawRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), focused ? look::kCream : look::kSeam);
}

}  // namespace

// --- PushButton

int32_t PushButton::GetWidthFor(const std::string& text) { return std::max(80, look::GetTextWidth(text) + 24); }

// The cream frame shows which button Enter would press: the focused one, or the default one while
// no other button has the focus. The cast gives null for other controls and for no focus at all.
// The frame lies one pixel outside rect, so neighbours need a gap.
void PushButton::Draw(Picture& picture) const {
    const bool focused = IsFocused();
    const bool marked = focused || (isDefault && !dynamic_cast<PushButton*>(box->GetFocus()));
    const int32_t width = rect.GetWidth();
    const int32_t height = rect.GetHeight();
    picture.FillRect(rect.left, rect.top, width, height,
                     mDown         ? look::kPit
                     : IsHovered() ? kHover
                                   : uint32_t(look::kRidge));
    if (!mDown) picture.DrawHLine(rect.left, rect.top, width, kLitEdge);
    picture.DrawRect(rect.left - 1, rect.top - 1, width + 2, height + 2, marked ? look::kCream : look::kSeam);
    const uint32_t colour = enabled ? look::kCream : look::kMenuOff;
    // mDown counts as 0 or 1 here and moves the label down a pixel while the button is held.
    look::DrawText(picture, rect.left + (width - look::GetTextWidth(mText)) / 2, rect.top + 4 + mDown, mText, colour);
}

// OnDrag calls this for each move of the pointer, so an unchanged state returns before it costs a
// redraw.
void PushButton::SetDown(bool down) {
    if (down == mDown) return;
    mDown = down;
    Redraw();
}

// The button is raised before the action runs, since an action may open another dialog and return
// much later. Letting go outside the button does nothing, which lets the user back out of a press.
void PushButton::OnRelease(TPoint point) {
    SetDown(false);
    if (rect.Contains(point)) mAction();
}

bool PushButton::OnKey(int32_t virtualKey, uint32_t /*modifiers*/) {
    if (virtualKey != kSpace && virtualKey != kEnter) return false;
    // While the desktop reports itself unseen the action is withheld, yet the key still counts as
    // taken and goes no further.
    if (!Desktop::Get().IsUnseen(Desktop::Get().GetDisplay().GetTime())) mAction();
    return true;
}

// --- TextField

void TextField::SetText(const std::string& text) {
    mText = text;
    mCaret = mAnchor = text.size();
    mIsOffering = false;
    Redraw();
}

// The anchor stays at one end and the caret goes to the other, so from may lie behind to. Both are
// cut to the text's length: Select(0, 99) on "Song" selects 0 to 4.
void TextField::Select(size_t from, size_t to) {
    mAnchor = std::min(from, mText.size());
    mCaret = std::min(to, mText.size());
    mIsOffering = false;
    Redraw();
}

void TextField::OnFocus(bool gained) {
    if (gained) Select(0, mText.size());
}

// Scrolling is settled here, since it depends on the width of the text and of the field.
void TextField::Draw(Picture& picture) const {
    DrawField(picture, rect, IsFocused());
    const std::string_view text = mText;
    const int32_t caret = look::GetTextWidth(text.substr(0, mCaret));
    const int32_t room = rect.GetWidth() - 16;
    // Moves the text only as far as the caret needs to stay in view. With room 100 and a caret at
    // 250, a scroll of 0 becomes 150 and the caret stands at the right end; if it then goes back
    // to 120, the scroll becomes 120 and it stands at the left end.
    mScroll = std::clamp(mScroll, std::max(0, caret - room), caret);
    const int32_t x = rect.left + 8 - mScroll;
    const int32_t y = rect.top + 4;
    // Scrolled text begins left of the field and may run past its right side; the clip keeps it
    // inside the frame.
    picture.SetClipRect({rect.left + 2, rect.top + 1, rect.right - 2, rect.bottom - 1});
    if (!IsFocused() || mCaret == mAnchor) {
        look::DrawText(picture, x, y, text, look::kCream);
        if (IsFocused()) picture.DrawVLine(x + caret, y, look::kLineHeight, look::kCream);
    } else {
        // With a selection the line is drawn in three pieces, before, inside and after it, and the
        // middle one is dark on a light bar. No caret is drawn then.
        const int32_t from = look::GetTextWidth(text.substr(0, GetStart()));
        const int32_t to = look::GetTextWidth(text.substr(0, GetEnd()));
        look::DrawText(picture, x, y, text.substr(0, GetStart()), look::kCream);
        picture.FillRect(x + from, y, to - from, look::kLineHeight, look::kCream);
        look::DrawText(picture, x + from, y, text.substr(GetStart(), GetEnd() - GetStart()), look::kInk);
        look::DrawText(picture, x + to, y, text.substr(GetEnd()), look::kCream);
    }
    picture.ResetClip();
}

// Finds the gap between letters that is nearest to x, using the scroll that the last Draw settled.
// For a letter 10 wide that begins at 8, x = 12 gives the place before it and x = 13 goes on to
// the next. Stepping with NextLetter keeps the caret from landing inside a letter of several
// bytes.
size_t TextField::FindPosition(int32_t x) const {
    int32_t left = rect.left + 8 - mScroll;
    for (size_t i = 0; i < mText.size(); i = NextLetter(mText, i)) {
        const int32_t width = look::GetTextWidth(std::string_view(mText).substr(i, NextLetter(mText, i) - i));
        if (x < left + width / 2) return i;
        left += width;
    }
    return mText.size();
}

// With select the anchor stays put and the selection grows or shrinks; without it the selection
// collapses to the caret. Either way a pending offer becomes ordinary text, which is how the user
// accepts it.
void TextField::MoveTo(size_t position, bool select) {
    mCaret = std::min(position, mText.size());
    if (!select) mAnchor = mCaret;
    mIsOffering = false;
    Redraw();
}

// The press also sets the anchor from which OnDrag then selects.
void TextField::OnPress(TPoint point, bool isDouble) {
    MoveTo(FindPosition(point.x), false);
    if (isDouble) Select(0, mText.size());
}

void TextField::OnDrag(TPoint point) { MoveTo(FindPosition(point.x), true); }

// Typing, deleting and pasting all come through here. An empty selection makes it an insertion, an
// empty text a deletion.
void TextField::Replace(const std::string& text) {
    // Kept in a variable because GetStart depends on the caret and anchor, which are set anew only
    // after the text has changed.
    const size_t start = GetStart();
    mText.replace(start, GetEnd() - start, text);
    mCaret = mAnchor = start + text.size();
    mIsOffering = false;
    if (onChange) onChange();
    Redraw();
}

// Types the letter, then may append an offer as a selection. If "So" is completed to "Song.wav",
// the text becomes "Song.wav" with the caret at 2 and the anchor at 8, so the next letter replaces
// "ng.wav" and GetTyped still answers "So". Offers are made only at the end of the text.
void TextField::OnChar(char character) {
    Replace(std::string(1, character));
    if (!complete || mCaret != mText.size()) return;
    const std::string whole = complete(mText);
    if (whole.size() <= mText.size()) return;
    const size_t typed = mText.size();
    // Only the part beyond the typed letters is taken, so these keep the case in which they were
    // typed.
    mText += whole.substr(typed);
    mAnchor = mText.size();
    // The caret must stand before the offer, not after it: GetTyped cuts the text at the caret.
    mCaret = typed;
    mIsOffering = true;
}

bool TextField::OnKey(int32_t virtualKey, uint32_t modifiers) {
    const bool shift = modifiers & kShiftDown;
    // Ctrl with a key that isn't listed here falls through to the plain keys below, so Ctrl+Left
    // moves like Left.
    if (modifiers & kCtrlDown) {
        Display& display = Desktop::Get().GetDisplay();
        const std::string selected = mText.substr(GetStart(), GetEnd() - GetStart());
        std::string pasted;
        switch (virtualKey) {
            case 'A': Select(0, mText.size()); return true;
            case 'C':
            case 'X':
                // With nothing selected the clipboard keeps what it holds. It takes UTF-8, so text
                // is converted on the way out and back.
                if (!selected.empty()) display.SetClipboard("text", ToUtf8(selected));
                if (virtualKey == 'X') Replace("");
                return true;
            case 'V':
                if (!display.GetClipboard("text", pasted)) return true;
                pasted = FromUtf8(pasted);
                // The field has one line, so line breaks, tabs and other control characters are
                // dropped: "a\r\nb" is pasted as "ab".
                std::erase_if(pasted, [](char c) { return uint8_t(c) < 32; });
                Replace(pasted);
                return true;
            default: break;
        }
    }
    switch (virtualKey) {
        // Without Shift, an arrow key first collapses a selection to the end it points at, and
        // only steps by a letter when nothing is selected.
        case kLeft: MoveTo(shift || mCaret == mAnchor ? PreviousLetter(mText, mCaret) : GetStart(), shift); return true;
        case kRight: MoveTo(shift || mCaret == mAnchor ? NextLetter(mText, mCaret) : GetEnd(), shift); return true;
        case kHome: MoveTo(0, shift); return true;
        case kEnd: MoveTo(mText.size(), shift); return true;
        case kBackspace:
            // With no selection, the letter to be deleted is selected first, so that Replace has
            // one case to handle.
            if (mCaret == mAnchor) mAnchor = PreviousLetter(mText, mCaret);
            Replace("");
            return true;
        case kDelete:
            if (mCaret == mAnchor) mAnchor = NextLetter(mText, mCaret);
            Replace("");
            return true;
        default: return false;
    }
}

// --- ListBox

TRect ListBox::GetRowArea() const {
    // The title strip takes 20 pixels when there is one; the rest within the frame belongs to the
    // rows.
    return {rect.left + 1, rect.top + 1 + (HasTitles() ? kRowHeight + 2 : 0), rect.right - 1, rect.bottom - 1};
}

// Counts whole rows. At least one, even in a list too low for it, so that scrolling has something
// to reckon with.
int32_t ListBox::GetNumVisible() const { return std::max(1, GetRowArea().GetHeight() / kRowHeight); }

// Gives one entry more than there are columns; the last is where the last column ends. In a list
// 300 wide at 0, widths of 0, 80 and 140 leave 300 - 2 - 12 - 220 = 66 for the first, and the
// starts are 1, 67, 147 and 287. At most one column should have width 0, since each such column
// gets the whole remainder.
std::vector<int32_t> ListBox::GetColumnStarts() const {
    int32_t fixed = 0;
    for (const Column& column : mColumns) fixed += column.width;
    std::vector<int32_t> starts{rect.left + 1};
    for (const Column& column : mColumns) {
        starts.push_back(starts.back() + (column.width ? column.width : rect.GetWidth() - 2 - kScrollWidth - fixed));
    }
    return starts;
}

TRect ListBox::GetThumb() const {
    const TRect area = GetRowArea();
    const int32_t count = int32_t(mRows.size());
    const int32_t visible = GetNumVisible();
    // Empty when all rows fit. This also keeps the division by count - visible below from dividing
    // by zero.
    if (count <= visible) return {};
    const int32_t height = std::max(16, area.GetHeight() * visible / count);
    // With an area 180 high, 10 rows visible and 40 in all, the thumb is 45 high; at mFirst = 30,
    // the furthest, its top is 135 below the area's top and it touches the bottom.
    const int32_t top = area.top + (area.GetHeight() - height) * mFirst / (count - visible);
    return {area.right - kScrollWidth + 2, top, area.right - 1, top + height};
}

void ListBox::Draw(Picture& picture) const {
    DrawField(picture, rect, IsFocused());
    const std::vector<int32_t> starts = GetColumnStarts();
    const TRect area = GetRowArea();
    if (HasTitles()) {
        picture.FillRect(area.left, rect.top + 1, area.GetWidth(), kRowHeight + 1, look::kGround);
        for (size_t i = 0; i < mColumns.size(); ++i) {
            const bool sorted = mSortColumn == int32_t(i);
            look::DrawTextIn(picture, starts[i] + 8, rect.top + 3, starts[i + 1] - starts[i] - 24, mColumns[i].title,
                             sorted ? look::kCream : look::kCaption);
            if (!sorted) continue;
            const int32_t x = starts[i] + 14 + look::GetTextWidth(mColumns[i].title);
            if (mSortDown) {
                look::DrawBits(picture, x, rect.top + 9, {"..#", ".###", "#####"}, look::kCaption);
            } else {
                look::DrawBits(picture, x, rect.top + 9, {"#####", ".###", "..#"}, look::kCaption);
            }
        }
    }
    picture.SetClipRect(area);
    const int32_t right = area.right - kScrollWidth;
    // Goes one row beyond the whole ones, as part of it may show at the bottom; the clip cuts it
    // off.
    for (int32_t row = mFirst; row < int32_t(mRows.size()) && row <= mFirst + GetNumVisible(); ++row) {
        const int32_t y = area.top + (row - mFirst) * kRowHeight;
        const ListRow& entry = mRows[size_t(row)];
        const bool selected = row == mSelected;
        if (selected)
            picture.FillRect(area.left, y, right - area.left, kRowHeight, IsFocused() ? look::kCream : look::kRidge);
        const uint32_t colour = selected && IsFocused() ? look::kInk : look::kCream;
        // A row may have fewer or more cells than there are columns; what has no partner is
        // skipped.
        for (size_t i = 0; i < entry.cells.size() && i < mColumns.size(); ++i) {
            int32_t x = starts[i] + 8;
            const int32_t room = starts[i + 1] - starts[i] - 16;
            if (i == 0 && entry.isFolder) {
                look::DrawBits(
                    picture, x, y + 5,
                    {"####", "#...######", "#........#", "#........#", "#........#", "#........#", "##########"},
                    colour);
            }
            // In a list with several columns, files are indented as far as folders, so their names
            // line up. With a single column only folders are.
            if (i == 0 && (entry.isFolder || mColumns.size() > 1)) x += 16;
            const int32_t width = look::GetTextWidth(entry.cells[i]);
            // A cell too wide for its column starts at the left, so that its beginning is what
            // remains readable.
            if (mColumns[i].alignRight) x += std::max(0, room - width);
            const uint32_t shade = i == 0 || selected ? colour : uint32_t(look::kCaption);
            look::DrawTextIn(picture, x, y + 1, starts[i + 1] - 8 - x, entry.cells[i], shade);
        }
    }
    picture.ResetClip();
    const TRect thumb = GetThumb();
    if (!thumb.IsEmpty())
        picture.FillRect(thumb.left, thumb.top, thumb.GetWidth(), thumb.GetHeight(),
                         mDragsThumb ? kHover : uint32_t(look::kRidge));
}

void ListBox::ScrollTo(int32_t first) {
    // The last page stays full: with 40 rows and 10 visible, mFirst goes up to 30. With fewer rows
    // than fit it is 0.
    mFirst = std::clamp(first, 0, std::max(0, int32_t(mRows.size()) - GetNumVisible()));
    Redraw();
}

void ListBox::SetRows(std::vector<ListRow> rows, int32_t selected) {
    mRows = std::move(rows);
    mSelected = -1;
    mFirst = 0;
    // Doesn't tell the owner, so filling a list never sets off its onSelect.
    Select(selected, false);
}

// Takes -1 for no row and cuts larger values to the last one; in an empty list the result is -1.
void ListBox::Select(int32_t row, bool tell) {
    mSelected = std::clamp(row, -1, int32_t(mRows.size()) - 1);
    // Scrolls only as far as needed. With 10 visible and mFirst at 0, row 14 gives 5; going back
    // to row 3 from there gives 3.
    if (mSelected >= 0) ScrollTo(std::clamp(mFirst, mSelected - GetNumVisible() + 1, mSelected));
    if (tell && onSelect) onSelect();
    Redraw();
}

void ListBox::OnPress(TPoint point, bool isDouble) {
    const TRect area = GetRowArea();
    if (point.y < area.top) {
        const std::vector<int32_t> starts = GetColumnStarts();
        for (size_t i = 0; i < mColumns.size(); ++i) {
            if (point.x < starts[i] || point.x >= starts[i + 1]) continue;
            // Must come before mSortColumn changes, since it compares with the old column. A click
            // on the column that is already sorted turns the order round, another column starts
            // upwards.
            mSortDown = mSortColumn == int32_t(i) && !mSortDown;
            mSortColumn = int32_t(i);
            if (onSort) onSort();
        }
        return;
    }
    const TRect thumb = GetThumb();
    if (!thumb.IsEmpty() && point.x >= area.right - kScrollWidth) {
        // Only the height counts, so the thumb can be gripped across the whole width of the bar. A
        // press above or below it scrolls by a page instead.
        mDragsThumb = thumb.Contains({thumb.left, point.y});
        mThumbGrip = point.y - thumb.top;
        if (!mDragsThumb) ScrollTo(mFirst + (point.y < thumb.top ? -GetNumVisible() : GetNumVisible()));
        return;
    }
    const int32_t row = mFirst + (point.y - area.top) / kRowHeight;
    // A press below the last row leaves the selection as it is.
    if (row >= int32_t(mRows.size())) return;
    const bool isOther = Desktop::Get().PressRow(row);
    Select(row);
    if (isDouble && !isOther && onOpen) onOpen();
}

void ListBox::OnDrag(TPoint point) {
    if (!mDragsThumb) return;
    const TRect area = GetRowArea();
    // The reverse of GetThumb. With the thumb 45 high in an area of 180, room is 135 and 30 rows
    // are hidden; a top 90 pixels down gives 90 * 30 / 135 = 20. At least 1, so that it can be
    // divided by.
    const int32_t room = std::max(1, area.GetHeight() - GetThumb().GetHeight());
    const int32_t hidden = int32_t(mRows.size()) - GetNumVisible();
    ScrollTo((point.y - mThumbGrip - area.top) * hidden / room);
}

bool ListBox::OnKey(int32_t virtualKey, uint32_t /*modifiers*/) {
    // In an empty list last is -1, and Select turns whatever the keys ask for into no selection.
    const int32_t last = int32_t(mRows.size()) - 1;
    const int32_t page = GetNumVisible() - 1;
    switch (virtualKey) {
        case kUp: Select(std::max(0, mSelected - 1)); return true;
        case kDown: Select(std::min(last, mSelected + 1)); return true;
        case kPageUp: Select(std::max(0, mSelected - page)); return true;
        case kPageDown: Select(std::min(last, mSelected + page)); return true;
        case kHome: Select(std::min(0, last)); return true;
        case kEnd: Select(last); return true;
        case kEnter:
            // Left untaken when there is nothing to open, so that the dialog can still use Enter.
            if (!onOpen || mSelected < 0) return false;
            onOpen();
            return true;
        default: return false;
    }
}

// Typed letters lead to the next row that starts with them.
void ListBox::OnChar(char character) {
    constexpr uint32_t kPause = 1000;
    const uint32_t now = Desktop::Get().GetDisplay().GetTime();
    // Unsigned subtraction stays right when the clock wraps round. After a pause the letters begin
    // a new word.
    if (now - mTypedAt > kPause) mTyped.clear();
    mTypedAt = now;
    mTyped += char(std::tolower(uint8_t(character)));
    const int32_t count = int32_t(mRows.size());
    // A first letter searches from the row after the selection, so the same letter typed again
    // after a pause walks on. Further letters start at the selected row, which stays selected
    // while it still fits. The search wraps round at the end.
    const int32_t from = mTyped.size() == 1 ? mSelected + 1 : std::max(mSelected, 0);
    for (int32_t i = 0; i < count; ++i) {
        const int32_t row = (from + i) % count;
        const std::string& name = mRows[size_t(row)].cells.front();
        const bool fits = name.size() >= mTyped.size() &&
                          std::equal(mTyped.begin(), mTyped.end(), name.begin(),
                                     [](char a, char b) { return a == char(std::tolower(uint8_t(b))); });
        if (!fits) continue;
        Select(row);
        return;
    }
}

// --- ChoiceField

void ChoiceField::Draw(Picture& picture) const {
    DrawField(picture, rect, IsFocused());
    // An index outside the choices, as with an empty list, leaves the field blank.
    if (mChosen >= 0 && size_t(mChosen) < mChoices.size()) {
        look::DrawTextIn(picture, rect.left + 8, rect.top + 4, rect.GetWidth() - 32, mChoices[size_t(mChosen)],
                         look::kCream);
    }
    look::DrawBits(picture, rect.right - 16, rect.top + 10, {"#######", ".#####", "..###", "...#"}, look::kCream);
}

// Shows the choices as a menu at the field and waits for the answer. Needs the window of a running
// dialog.
void ChoiceField::Open() {
    SystemMenu menu;
    for (size_t i = 0; i < mChoices.size(); ++i) {
        SystemMenu::Item& item = menu.items.emplace_back();
        item.text = EscapeMenuText(mChoices[i]);
        // Ids start at 1, since an answer of 0 or less is taken as nothing chosen.
        item.id = int32_t(i) + 1;
        item.checked = int32_t(i) == mChosen;
    }
    if (menu.items.empty()) return;
    TRect field = rect;
    // The menu is placed in points of the screen, while rect is in those of the dialog.
    field.Offset(box->GetWindow()->ClientToScreen({}));
    const int32_t chosen = MenuTracker::Track(menu, *box->GetWindow(), field);
    if (chosen > 0) Choose(chosen - 1);
}

// Stops at the first and last choice instead of wrapping round, and calls onChange only when the
// choice really changes, so arrow keys at either end do nothing.
void ChoiceField::Choose(int32_t choice) {
    choice = std::clamp(choice, 0, int32_t(mChoices.size()) - 1);
    if (choice == mChosen || choice < 0) return;
    mChosen = choice;
    if (onChange) onChange();
    Redraw();
}

bool ChoiceField::OnKey(int32_t virtualKey, uint32_t /*modifiers*/) {
    if (virtualKey == kUp) Choose(mChosen - 1);
    if (virtualKey == kDown) Choose(mChosen + 1);
    if (virtualKey == kSpace) Open();
    return virtualKey == kUp || virtualKey == kDown || virtualKey == kSpace;
}

}  // namespace platform
