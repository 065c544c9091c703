/*
 * Breaks, measures and draws the text of an edit field, and keeps its options and its record.
 * Multi-line text goes through ReadLine, which finds one line from a start offset; NextLine
 * repeats that from line.next until it is -1. Counting, sizing, the caret search and drawing all
 * walk this chain, so they agree on the breaks when they use the same width limit. A single line
 * is drawn by mEditor instead. Its caret and selection are offsets into GetText(), shared by both
 * ways of drawing.
 */
#include "pvx/controls/TextEditControl.h"

#include <algorithm>

#include "pvx/base/Clipping.h"

namespace ZA::PVX {

using ZA::UIA::Picture;

void TextEditControl::OnLookChanged() {
    FitToBackground();
    Layout();
    // The selection's offsets belong to the old text, so they are dropped; during an edit the
    // editor is also limited to the text as it is now.
    mEditor.ClearSelection();
    if (IsEditing()) mEditor.Limit(GetText());
    Invalidate();
}

void TextEditControl::SetMultiLine(bool on) {
    if (on == mMultiLine) return;
    mMultiLine = on;
    Invalidate();
}

void TextEditControl::SetReadOnly(bool on) {
    if (on == mReadOnly) return;
    // Finishes the edit while the field is still writable; the flag changes only afterwards.
    if (on && IsEditing()) FinishEdit(0, nullptr);
    mReadOnly = on;
}

void TextEditControl::SetPassword(bool on) {
    if (on == mPassword) return;
    mPassword = on;
    Invalidate();
}

void TextEditControl::SetTrimWrappedSpaces(bool on) {
    if (on == mTrimWrappedSpaces) return;
    mTrimWrappedSpaces = on;
    Invalidate();
}

void TextEditControl::UpdateText(const std::string& text) {
    // If the edit began with "12" and the user has typed "123", another "12" leaves the typing
    // alone, while "15" replaces it.
    if (!mReadOnly && IsEditing() && text == mSavedText) return;
    SetText(text);
    mSavedText = text;
}

void TextEditControl::AttachToForm(Form* form) {
    TypedTextControl::AttachToForm(form);
    Layout();
    Font* font = GetFont();
    // The look is set on the font itself, which may be there only after attaching. Without a font
    // the flag stays set and the next attach tries again. The mask fills the top byte of the
    // colour.
    if (mHasFontLook && font) {
        font->SetHighlightGlyphPicture(mHighlightGlyphs);
        font->SetHighlightBackground(mCaretColour | 0xff000000);
        font->SetCaretColour(mCaretColour | 0xff000000);
        font->SetCaretPicture(mCaretPicture);
        mHasFontLook = false;
    }
}

void TextEditControl::DetachFromForm() {
    // Goes idle before the base class runs, so that IsEditing() already answers false there. The
    // edit isn't finished through FinishEdit here.
    mEditState = kIdle;
    TypedTextControl::DetachFromForm();
}

// Lines. They are broken anew for every question: texts are short.

int32_t TextEditControl::GetCharWidth(const char* letter) const {
    const Font* font = GetFont();
    return font ? font->GetTextWidth(letter, 1) : 8;
}

// A line break has no width, and an end beyond the text is cut to its size.
int32_t TextEditControl::GetWidthOf(int32_t from, int32_t to) const {
    int32_t width = 0;
    to = std::min(to, static_cast<int32_t>(GetText().size()));
    for (int32_t i = from; i < to; i = LineEditor::GetNext(GetText(), i))
        width += GetText()[i] == '\n' ? 0 : GetCharWidth(&GetText()[i]);
    return width;
}

// Adds up character widths until a line break, the end of the text or the first character that
// doesn't fit. Each line takes at least one character of a text that has any left, so a walk along
// the lines comes to an end. An empty text still gives one empty line.
TextEditControl::Line TextEditControl::ReadLine(int32_t start, int32_t widthLimit) const {
    const std::string& text = GetText();
    const auto length = static_cast<int32_t>(text.size());
    const int32_t available =
        (widthLimit > 0 ? widthLimit : mViewRect.GetWidth()) - mItem.marginLeft - mItem.marginRight;
    Line line;
    line.start = start;
    int32_t pen = 0;
    int32_t breakWidth = 0;
    int32_t breakAt = -1;
    int32_t at = start;
    int32_t next = length;
    // Marks the width as not yet known; the ways out that don't set it take the pen position
    // below.
    line.width = -1;
    for (; at < length; at = LineEditor::GetNext(text, at)) {
        const char character = text[at];
        if (character == '\n') {
            next = at + 1;
            line.hasBreak = true;
            break;
        }
        const bool isSpace = character == ' ';
        if (isSpace) {
            // Remembers the width before the space, but lets the next line start at the word
            // behind it. With 8 pixels a character and 40 available, "ab cdef" overflows at "e":
            // the line ends with width 16 and length 3, and the next one starts at offset 3.
            breakWidth = pen;
            breakAt = at;
        } else if (at > start && text[at - 1] == ' ') {
            breakAt = at;  // the start of a word
        }
        const int32_t advance = GetCharWidth(&text[at]);
        if (pen + advance > available) {
            if (pen == 0) {  // even one character is too wide
                next = LineEditor::GetNext(text, at);
                // Takes the character all the same; leaving it for the next line would repeat this
                // line for ever.
                line.width = std::max(available, 0);
            } else if (breakWidth == 0) {
                // There is no space to break at, or only one at the very start, so the word itself
                // is split here.
                next = at;
            } else {
                next = breakAt;
                line.width = breakWidth;
            }
            break;
        }
        pen += advance;
    }
    if (line.width < 0) line.width = pen;
    line.length = next - start;
    // These spaces belong to no line, as the length is already fixed. This is limited to read-only
    // text, where no caret has to reach them.
    if (mTrimWrappedSpaces && mMultiLine && mReadOnly) {
        while (next < length && text[next] == ' ') ++next;
    }
    // While a text is edited the caret needs the empty line behind a last line break.
    line.next = next < length || (line.hasBreak && IsEditing()) ? next : -1;
    return line;
}

// At the last line it returns false and leaves the line untouched, which CountLines relies on for
// its index.
bool TextEditControl::NextLine(Line& line, int32_t widthLimit) const {
    if (line.next < 0) return false;
    // ReadLine starts each line with index 0, so the count is carried over by hand.
    const int32_t index = line.index + 1;
    line = ReadLine(line.next, widthLimit);
    line.index = index;
    return true;
}

int32_t TextEditControl::CountLines(int32_t widthLimit) const {
    Line line = GetFirstLine(widthLimit);
    while (NextLine(line, widthLimit)) {
    }
    return line.index + 1;
}

TextEditControl::Line TextEditControl::GetCaretLine() const {
    Line line = GetFirstLine();
    // At a wrap one offset is both the end of the upper line and the start of the lower one;
    // mCaretAtLineEnd picks the upper.
    while (line.next >= 0 && (mEditor.caret > line.next || (mEditor.caret == line.next && !mCaretAtLineEnd))) {
        NextLine(line);
    }
    return line;
}

int32_t TextEditControl::GetLineOffset(const Line& line) const {
    const int32_t width = mViewRect.GetWidth() - mItem.marginLeft - mItem.marginRight;
    switch (mItem.text.GetHorizontalAlign()) {
        // The added 1 rounds an odd rest up: 21 spare pixels give an offset of 11.
        case DETAIL::TextItem::kCentre: return (width - line.width + 1) / 2;
        case DETAIL::TextItem::kRight: return width - line.width;
        default: return 0;
    }
}

int32_t TextEditControl::GetLineStep() {
    const Font* font = GetFont();
    if (!font) return 8;
    const int32_t height = font->GetHeight();
    // Leaves a fifth of the height between lines, but at least 2 pixels: height 20 gives 24,
    // height 8 gives 10 rather than 9.
    return std::max(height * 12 / 10, height + 2);
}

TextEditControl::Size TextEditControl::GetContentSize() {
    const int32_t lines = mMultiLine ? CountLines() : 1;
    // A single line reports a token size, also when it is a multi-line text that happens to fit.
    if (lines == 1) return {1, 1};
    return {mRect.GetWidth() - 2 * GetBarSpace() - mItem.marginLeft - mItem.marginRight, lines * GetLineStep()};
}

// The width includes the side margins, which ReadLine takes off. One line needs just the font
// height, several need a full step each: with height 20 that is 20 for one and 48 for two, plus
// margins.
int32_t TextEditControl::GetHeightForWidth(int32_t width) {
    const int32_t lines = CountLines(width);
    const int32_t one = GetFont() ? GetFont()->GetHeight() : 8;
    return (lines == 1 ? one : lines * GetLineStep()) + mItem.marginTop + mItem.marginBottom;
}

TextEditControl::Size TextEditControl::GetPreferredSize(int32_t minWidth, int32_t minHeight, int32_t maxWidth,
                                                        int32_t maxHeight) {
    const Font* font = GetFont();
    if (!font) return {mRect.GetWidth(), mRect.GetHeight()};
    const int32_t margins = mItem.marginLeft + mItem.marginRight;
    Size size;
    if (!mMultiLine) {
        size.width = font->GetTextWidth(GetText()) + margins;
        if (maxWidth > 0) size.width = std::min(size.width, maxWidth);
        size.height = font->GetHeight() + mItem.marginTop + mItem.marginBottom;
    } else {
        // Having no limit needs a huge number here, because ReadLine takes 0 as the width of the
        // view. Half the maximum leaves room for sums.
        constexpr int32_t kUnlimited = INT32_MAX / 2;
        const int32_t limit = maxWidth > 0 ? maxWidth : kUnlimited;
        size.height = GetHeightForWidth(maxWidth > 0 ? std::max(maxWidth - 2 * mGap, 1) : kUnlimited) + 2 * mGap;
        Line line = GetFirstLine(limit);
        int32_t widest = line.width;
        while (NextLine(line, limit)) widest = std::max(widest, line.width);
        size.width = widest + margins + 2 * mGap;
        if (maxWidth > 0 && ((maxHeight > 0 && size.height > maxHeight) || size.width > maxWidth))
            size.width = maxWidth;
    }
    // The minimum is applied last and so wins over a smaller maximum: a minimum height of 50 with
    // a maximum of 40 gives 50.
    if (minWidth > 0) size.width = std::max(size.width, minWidth);
    if (maxHeight > 0) size.height = std::min(size.height, maxHeight);
    if (minHeight > 0) size.height = std::max(size.height, minHeight);
    return size;
}

void TextEditControl::ScrollToLine(int32_t index) {
    Layout();
    const int32_t step = GetLineStep();
    const int32_t top = index * step;
    const int32_t height = mRect.GetHeight() - mItem.marginTop - mItem.marginBottom;
    if (top + mScroll.y < 0) {
        SetScrollPosition(mScroll.x, -top);
    } else if (height < step + top + mScroll.y) {
        SetScrollPosition(mScroll.x, height - step - top);
    }
}

// Drawing.

std::string TextEditControl::GetShownText() const { return mPassword ? std::string(GetText().size(), '*') : GetText(); }

void TextEditControl::Draw(Picture& picture) {
    if (!mEnabled && !mMultiLine) {
        DrawItem(picture, 0);
        return;
    }
    // The qualified call draws the item as a bare panel; the text follows from DrawLines or the
    // editor.
    mItem.PanelItem::Draw(picture, mRect, 0, mRect);
    if (mMultiLine) {
        ScrollablePaneControl::Draw(picture);
        if (GetFont()) DrawLines(picture);
    } else {
        mEditor.Draw(picture, mItem.text, GetTextRect(), GetShownText(), IsEditing(), IsEditing() && mCaretShown);
    }
}

// Needs a font, which Draw checks. The walk starts at the first line even when scrolled far down,
// since later starts follow from earlier breaks; lines above the clip are measured but not drawn,
// and the walk stops below it.
void TextEditControl::DrawLines(Picture& picture) {
    const ZA::UIA::PictureDrawState state(picture);
    NarrowClip(picture, mViewRect);
    const TRect clip = picture.clipRect;
    if (clip.IsEmpty()) return;

    const std::string text = GetShownText();
    const int32_t step = GetLineStep();
    const int32_t left = mRect.left + mItem.marginLeft + mScroll.x;
    const int32_t caretLine = IsEditing() ? GetCaretLine().index : -1;
    int32_t y = mRect.top + mItem.marginTop + mScroll.y;
    Line line = GetFirstLine();
    do {
        const int32_t x = left + GetLineOffset(line);
        if (y + step > clip.top) DrawLine(picture, line, text, x, y, step);
        if (line.index == caretLine && mCaretShown) {
            const int32_t caret = std::clamp(mEditor.caret, line.start, line.start + line.length);
            GetFont()->DrawCaret(picture, x + GetWidthOf(line.start, caret), y);
        }
        y += step;
    } while (y < clip.bottom && NextLine(line));
}

// Draws the parts before, in and after the selection. For a line from 10 to 20 and a selection
// from 5 to 13, the first part is empty, 10 to 13 is highlighted and 13 to 20 is plain. Without a
// selection both bounds are the end, so the first part is the whole line.
void TextEditControl::DrawLine(Picture& picture, const Line& line, const std::string& text, int32_t x, int32_t y,
                               int32_t height) {
    Font& font = *GetFont();
    const int32_t end = line.start + line.length;
    const int32_t selectedFrom = mEditor.HasSelection() ? std::clamp(mEditor.GetStart(), line.start, end) : end;
    const int32_t selectedTo = mEditor.HasSelection() ? std::clamp(mEditor.GetEnd(), line.start, end) : end;
    const int32_t right = x + line.width;
    const auto draw = [&](int32_t from, int32_t to, bool highlighted) {
        const int32_t partLeft = x + GetWidthOf(line.start, from);
        // Cut at the line's own width, which leaves out the space before a wrap.
        const int32_t width = std::min(x + GetWidthOf(line.start, to), right) - partLeft;
        if (from >= to || width <= 0) return;
        const std::string part = text.substr(from, to - from);
        if (highlighted) {
            font.DrawSelected(picture, partLeft, y, width, part.c_str());
        } else {
            font.DrawText(picture, partLeft, y, width, height, part.c_str());
        }
    };
    draw(line.start, selectedFrom, false);
    draw(selectedFrom, selectedTo, true);
    draw(selectedTo, end, false);
}

// The resource.

bool TextEditControl::ReadResource(ZA::GP::BinaryStream& stream) {
    // Calls Control directly, as WriteResource does; the two must stay alike for the record to
    // match.
    if (!Control::ReadResource(stream)) return false;
    mHasFontLook = false;
    const uint32_t version = READ_VERSION(stream, 5, "TextEdit control");
    if (version == 0) return false;
    if (version >= 4) {
        mItem.ReadResource(stream);
        if (version == 5) {
            // Version 4 has no options, so the members keep the values they had.
            for (bool* option : {&mMultiLine, &mReadOnly, &mPassword, &mTrimWrappedSpaces}) *option = stream.ReadBool();
        }
        return IsGood(stream);
    }
    if (version == 3) stream.ReadInt32();
    const uint32_t font = stream.ReadUInt32();
    // Only version 2 carries a font look; it waits in the members until AttachToForm finds the
    // font.
    if (version == 2) {
        mHighlightGlyphs = stream.ReadUInt32();
        mCaretColour = stream.ReadUInt32();
        mCaretPicture = stream.ReadUInt32();
        mHasFontLook = true;
    }
    mItem.text.SetText(ReadText(stream));
    SetFont(font);
    // Each alignment is a single flag in these old records, so it can only become 0 or 1.
    mItem.text.SetHorizontalAlign(stream.ReadBool());
    mItem.text.SetVerticalAlign(stream.ReadBool());
    return IsGood(stream);
}

bool TextEditControl::WriteResource(ZA::GP::BinaryStream& stream) {
    Control::WriteResource(stream);
    // The older target format gets version 4, which loses the four options.
    const bool isOld = gTargetFormat == kFormat30;
    stream.WriteInt32(isOld ? 4 : 5);
    mItem.WriteResource(stream);
    if (!isOld) {
        for (bool option : {mMultiLine, mReadOnly, mPassword, mTrimWrappedSpaces}) stream.WriteBool(option);
    }
    return IsGood(stream);
}

}  // namespace ZA::PVX
