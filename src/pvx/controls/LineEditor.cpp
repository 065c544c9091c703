/*
 * Edits a string that belongs to the caller and is passed into each call; the editor itself keeps
 * only byte positions for the caret, the selection and the start of the visible part. They must
 * fit the string, so Limit has to run after the text was changed elsewhere and before the next
 * edit. Editing and moving leave scrolling alone, except that a deleted selection may pull the
 * view back. Draw brings the caret into view when it is told to follow.
 */
#include "pvx/controls/LineEditor.h"

#include <algorithm>

#include "platform/Text.h"
#include "uia/Keys.h"
#include "uia/Picture.h"

namespace ZA::PVX {

using namespace ZA::UIA;

int32_t LineEditor::GetNext(const std::string& text, int32_t position) {
    return static_cast<int32_t>(platform::NextLetter(text, position));
}

int32_t LineEditor::GetPrevious(const std::string& text, int32_t position) {
    return static_cast<int32_t>(platform::PreviousLetter(text, position));
}

std::string LineEditor::GetSelected(const std::string& text) const {
    // substr throws when the start lies past the end of the text, so the start is limited; a
    // length that is too big does no harm.
    return HasSelection() ? text.substr(std::min<size_t>(GetStart(), text.size()), GetEnd() - GetStart()) : "";
}

void LineEditor::SelectAll(const std::string& text) {
    // The caret goes to the front, not to the end of the selection, so a long text stays scrolled
    // to its beginning.
    anchor = caret = 0;
    end = static_cast<int32_t>(text.size());
}

void LineEditor::BeginSelection(bool shift) {
    if (!shift) {
        ClearSelection();
    } else if (anchor < 0) {
        // The selection starts where the caret was before the move. From caret 3, Shift and right
        // sets anchor and end to 3, then ExtendSelection moves end to 4; further moves with Shift
        // keep the anchor at 3.
        anchor = end = caret;
    }
}

void LineEditor::ExtendSelection(bool shift) {
    if (shift) end = caret;
}

void LineEditor::Limit(const std::string& text) {
    const auto length = static_cast<int32_t>(text.size());
    // A caret of -1, as in a new editor, goes to the end of the text. An anchor or end of -1
    // passes through the lines below unchanged and still means no selection.
    if (caret > length || caret < 0) caret = length;
    anchor = std::min(anchor, length);
    end = std::min(end, length);
    firstVisible = std::min(firstVisible, length);
}

bool LineEditor::DeleteSelection(std::string& text) {
    if (!HasSelection()) return false;
    caret = GetStart();
    text.erase(caret, GetEnd() - caret);
    // The first visible byte may have been among those erased.
    firstVisible = std::min(firstVisible, caret);
    ClearSelection();
    return true;
}

void LineEditor::Insert(std::string& text, const std::string& inserted) {
    DeleteSelection(text);
    // The caret must lie between 0 and the text size here, or insert throws; Limit sees to that.
    text.insert(caret, inserted);
    caret += static_cast<int32_t>(inserted.size());
    ClearSelection();
}

bool LineEditor::Backspace(std::string& text) {
    if (DeleteSelection(text)) return true;
    if (caret <= 0) return false;
    const int32_t from = GetPrevious(text, caret);
    text.erase(from, caret - from);
    caret = from;
    return true;
}

bool LineEditor::Delete(std::string& text) {
    if (DeleteSelection(text)) return true;
    if (caret >= static_cast<int32_t>(text.size())) return false;
    text.erase(caret, GetNext(text, caret) - caret);
    return true;
}

void LineEditor::MoveTo(int32_t position, bool shift) {
    BeginSelection(shift);
    caret = position;
    ExtendSelection(shift);
}

LineEditor::KeyResult LineEditor::MoveByKey(int32_t key, bool shift, const std::string& text) {
    const auto length = static_cast<int32_t>(text.size());
    int32_t target = caret;
    switch (key) {
        case kKeyHome: target = 0; break;
        case kKeyEnd: target = length; break;
        case kKeyArrowLeft: target = GetPrevious(text, caret); break;
        case kKeyArrowRight: target = GetNext(text, caret); break;
        default: return kIgnored;
    }
    if (target == caret) {
        const bool cleared = !shift && anchor >= 0;
        if (cleared) ClearSelection();
        // The caret has nowhere to go. Dropping a selection still counts as a move, because the
        // picture changes. Otherwise the key is taken without effect, except End, which is left to
        // the caller.
        return cleared ? kMoved : key == kKeyEnd ? kIgnored : kTaken;
    }
    MoveTo(target, shift);
    return kMoved;
}

int32_t LineEditor::GetAlignOffset(const DETAIL::TextItem& item, const TRect& rect, const std::string& text) const {
    // Alignment counts only while the text shows from its first byte; a scrolled text starts at
    // the left edge.
    if (firstVisible > 0 || !item.GetFont()) return 0;
    const int32_t free = rect.GetWidth() - item.GetFont()->GetTextWidth(text);
    switch (item.GetHorizontalAlign()) {
        case DETAIL::TextItem::kCentre: return std::max(free / 2, 0);
        case DETAIL::TextItem::kRight: return std::max(free, 0);
        default: return 0;
    }
}

void LineEditor::PlaceCaret(int32_t x, const DETAIL::TextItem& item, const TRect& rect, const std::string& text) {
    const int32_t fromLeft = x - rect.left - GetAlignOffset(item, rect, text);
    const bool isLeftOfText = firstVisible > 0 && fromLeft < 0;
    const Font* font = item.GetFont();
    // The index found is relative to the visible part, so its start is added.
    caret = firstVisible + (font ? font->GetCharIndexAt(text.c_str() + firstVisible, fromLeft) : 0);
    if (isLeftOfText) caret = GetPrevious(text, caret);  // dragging on scrolls back
}

void LineEditor::ScrollToCaret(const Font& font, int32_t width, const std::string& text) {
    // A caret to the left of the view pulls the start of the view back to itself.
    firstVisible = std::clamp(firstVisible, 0, std::max(caret, 0));
    int32_t used = font.GetTextWidth(text.c_str() + firstVisible, caret - firstVisible);
    // Drops letters on the left until the caret fits. With one-byte letters 10 pixels wide, a
    // width of 100 and 12 letters before the caret, 120 shrinks to 90, so three letters go.
    while (firstVisible < caret && used >= width) {
        used -= font.GetTextWidth(text.c_str() + firstVisible, 1);
        firstVisible = GetNext(text, firstVisible);
    }
}

void LineEditor::Draw(Picture& picture, const DETAIL::TextItem& item, const TRect& rect, const std::string& text,
                      bool follows, bool showsCaret) {
    Font* font = item.GetFont();
    if (!font) return;
    const int32_t width = rect.right - rect.left;
    const int32_t height = rect.bottom - rect.top;
    // Has to come before the alignment, which depends on the first visible byte.
    if (follows) ScrollToCaret(*font, width, text);
    const int32_t x = rect.left + GetAlignOffset(item, rect, text);
    int32_t y = rect.top;
    if (item.GetVerticalAlign() == DETAIL::TextItem::kMiddle) y += (height - font->GetHeight()) / 2;
    if (item.GetVerticalAlign() == DETAIL::TextItem::kBottom) y += height - font->GetHeight();

    const char* visible = text.c_str() + firstVisible;
    const int32_t length = static_cast<int32_t>(text.size());
    // A last letter may fill its whole width.
    const auto placeOf = [&](int32_t index) {
        return x + font->GetTextWidth(visible, std::max(index - firstVisible, 0)) + (index == length && length > 0);
    };
    if (HasSelection()) {
        const int32_t from = std::max(GetStart() - firstVisible, 0);
        const int32_t to = std::max(GetEnd() - firstVisible, 0);
        // Both edges of the selection are cut to the visible part: placeOf gives x for what lies
        // left of it, and the right side of the rectangle is the limit.
        const int32_t left = std::min(placeOf(GetStart()), rect.right), right = std::min(placeOf(GetEnd()), rect.right);
        // Three pieces side by side: before, inside and after the selection. The first is handed
        // the whole visible text and ends at the selection only through its width, which is 0 when
        // the selection begins left of the view.
        font->DrawText(picture, x, y, left - x, height, visible);
        font->DrawSelected(picture, left, y, right - left, visible + from);
        font->DrawText(picture, right, y, rect.right - right, height, visible + to);
    } else {
        font->DrawText(picture, x, y, rect.right - x, height, visible);
    }
    // Without following, the caret may lie left of the view, where placeOf would wrongly put it at
    // x.
    if (showsCaret && caret >= firstVisible) {
        font->DrawCaret(picture, placeOf(caret), y);
    }
}

}  // namespace ZA::PVX
