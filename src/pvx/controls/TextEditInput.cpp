// How text fields are edited.
#include <algorithm>

#include "pvx/controls/TextEditControl.h"
#include "uia/Events.h"
#include "uia/Keys.h"

namespace ZA::PVX {

using namespace ZA::UIA;

// The order of the tests matters. Withdrawn focus and the request for the text are dealt with
// first, so they also reach a read-only field. The base class comes next and keeps what it
// handles. The timer follows, then the read-only test, which holds back mouse and keys. Keys count
// only while an edit is open; otherwise false leaves them to others.
bool TextEditControl::HandleEvent(int event, void* data) {
    if (event == kFocusWithdrawn) {
        CancelMouse();
        // OnFocusLost ends only an edit in kSelecting's successor state, kEditing, so a selection
        // cut off in the middle of a drag has to be finished here.
        if (mEditState == kSelecting) FinishEdit(0, nullptr);
        ReleaseFocus();
        return true;
    }
    if (event == kTextWanted) return IsEditing() && HandInText();
    if (mMultiLine ? ScrollablePaneControl::HandleEvent(event, data) : Control::HandleEvent(event, data)) return true;
    if (event == kTimer) {
        BlinkCaret();
        return true;
    }
    if (mReadOnly) return false;
    if (event >= kMouseFirst && event <= kMouseLast) return OnMouse(event, data);
    if (!IsEditing() || event < kKeyFirst || event > kKeyLast) return false;
    // The text can have been set from elsewhere since the last key, so caret and selection are
    // fitted to it before they are used as positions in it.
    mEditor.Limit(GetText());
    if (event == kChar) return OnCharacter(static_cast<const CharEventData*>(data)->character);
    return event == kKeyDown && OnKey(data);
}

// Begin and end.

bool TextEditControl::StartEditingAt(TPoint point) {
    if (!mRect.Contains(point)) return false;
    if (!IsEditing()) {
        BeginEdit();
        // Listeners hear of the start while the state is still kIdle; only EnterKeyboardEditing
        // below changes it.
        TellEdit(kEditStarted, 0, nullptr);
    }
    // An edit that already has the keyboard keeps its caret and selection. One that is still in
    // kSelecting goes on and gets everything selected.
    if (mEditState == kEditing) return true;
    mEditor.SelectAll(GetText());
    EnterKeyboardEditing();
    Invalidate();
    return true;
}

// Keeps the text that CancelEdit and Ctrl+Z go back to. The state stays as it is: each caller sets
// it afterwards, so this has to run before the first change to the text.
void TextEditControl::BeginEdit() {
    mSavedText = GetText();
    mCaretAtLineEnd = false;
}

void TextEditControl::EnterKeyboardEditing() {
    mEditState = kEditing;
    mCaretShown = true;
    CaptureKeyboard();
}

void TextEditControl::OnFocusLost() {
    // FinishEdit holds mCommitting while it notifies and releases the keyboard. Without that test
    // a loss of focus in between would finish the same edit twice.
    if (mEditState == kEditing && !mCommitting) FinishEdit(0, nullptr);
}

void TextEditControl::FinishEdit(int event, void* data) {
    mCommitting = true;  // a listener may show a dialog, which takes the keyboard
    // A copy, because the record points into it and a listener may set another text while it reads
    // the record.
    const std::string text = GetText();
    TextEventData record = {{event, data}, text.c_str()};
    Notify(kChanged, &record);
    mEditor.Reset();
    mCaretAtLineEnd = false;
    ReleaseKeyboard();
    mCommitting = false;
    // A listener of kChanged may have closed the edit already, and then kEditEnded is not sent
    // from here. The state turns idle before the call, so the listener meets a closed field.
    if (IsEditing()) {
        mEditState = kIdle;
        TellEdit(kEditEnded, event, data);
    }
    Invalidate();
}

void TextEditControl::TellTyped(int32_t event, const std::string& typed) {
    mCommitting = true;
    TextEventData record = {{0, nullptr}, typed.c_str()};
    Notify(event, &record);
    mCommitting = false;
}

// Puts the old text back without telling anybody; OnKey sends kEditEnded itself. The state is idle
// before the keyboard goes, so OnFocusLost finds no edit to finish and the dropped text is not
// handed in.
void TextEditControl::CancelEdit() {
    mItem.text.SetText(mSavedText);
    mEditor.Reset();
    mCaretAtLineEnd = false;
    mEditState = kIdle;
    ReleaseKeyboard();
    Invalidate();
}

// Mouse.

void TextEditControl::PlaceCaret(TPoint point) {
    if (!mMultiLine) {
        mEditor.PlaceCaret(point.x, mItem.text, GetTextRect(), GetShownText());
        return;
    }
    const int32_t below = point.y - mRect.top - mScroll.y;
    Line line = GetFirstLine();
    for (int32_t index = std::max(below, 0) / GetLineStep(); index > 0; --index) {
        if (NextLine(line)) continue;
        mEditor.caret = static_cast<int32_t>(GetText().size());
        return;
    }
    const int32_t x = point.x - mRect.left - mItem.marginLeft - GetLineOffset(line);
    PlaceInLine(line, x);
}

void TextEditControl::PlaceInLine(const Line& line, int32_t x) {
    const Font* font = GetFont();
    const int32_t index = font ? font->GetCharIndexAt(GetText().c_str() + line.start, x) : 0;
    // The font measures from the line's start through the rest of the whole text, so the index can
    // run past this line and is cut at the line's text end. Without a font the caret goes to the
    // line's start.
    mEditor.caret = std::min(line.start + index, line.GetTextEnd());
    // If a line wraps at 10, position 10 is also the start of the next line. The flag keeps the
    // caret on the upper line, where it was placed.
    mCaretAtLineEnd = mEditor.caret == line.next;
}

bool TextEditControl::OnMouse(int event, void* data) {
    const auto& mouse = *static_cast<const MouseEventData*>(data);
    const TPoint point = {mouse.x, mouse.y};
    if (event == kMouseMove) {
        if (mEditState != kSelecting) return false;
        const int32_t old = mEditor.caret;
        // The selection begins at the old caret and is extended to the new one, so PlaceCaret has
        // to stand between the two calls.
        mEditor.BeginSelection(true);
        PlaceCaret(point);
        mEditor.ExtendSelection(true);
        if (mEditor.caret == old) return true;
        if (mMultiLine) ScrollToCaretLine();
        Invalidate();
        return true;
    }
    if (event != kMouseButton) return false;
    // Only a button event carries the larger record, so the cast has to wait until the event is
    // known.
    const auto& button = static_cast<const MouseButtonEventData&>(mouse);
    if (button.button != kLeftButton) return false;
    const bool wasIdle = !IsEditing();
    switch (button.action) {
        case kPress:
            if (wasIdle) BeginEdit();
            // Moves extend the selection only in this state. It lasts until the release, which
            // gives the focus back and turns to the keyboard.
            mEditState = kSelecting;
            SetFocus();
            PlaceCaret(point);
            mCaretShown = true;
            mEditor.ClearSelection();
            break;
        case kRelease:
            if (mEditState != kSelecting) return false;
            ReleaseFocus();
            EnterKeyboardEditing();
            break;
        case kDoubleClick:
            if (wasIdle) BeginEdit();
            mEditor.SelectAll(GetText());
            EnterKeyboardEditing();
            if (wasIdle) TellEdit(kEditStarted, kMouseButton, data);
            break;
        default: return false;
    }
    Invalidate();
    return true;
}

// Keys.

bool TextEditControl::OnCharacter(uint8_t character) {
    const bool isBreak = mMultiLine && character == '\r';
    // Other control characters are swallowed: they report true but leave the text alone. A return
    // becomes '\n', which is how the text stores its line breaks.
    if (character < 32 && !isBreak) return true;
    std::string text = GetText();
    mEditor.Insert(text, std::string(1, isBreak ? '\n' : static_cast<char>(character)));
    mCaretAtLineEnd = false;
    SetEditedText(text);
    if (mMultiLine) ScrollToCaretLine();
    return true;
}

bool TextEditControl::OnKey(void* data) {
    const auto& event = *static_cast<const KeyEventData*>(data);
    // The low 16 bits hold the key, the modifiers are tested on the whole value. A Ctrl key that
    // OnShortcut does not know goes on to the switch, so Ctrl+Home still moves the caret.
    const int32_t key = event.key & 0xffff;
    if (mEditState == kEditing && (event.key & kCtrl) && OnShortcut(key, mPassword, mMultiLine)) return true;
    std::string text = GetText();
    switch (key) {
        case kKeyEscape:
            // A held key repeats. The repeats are swallowed, so that one long press ends one edit
            // and does nothing more.
            if (!event.firstPress) return true;
            if (mMultiLine) {  // too much to lose for somebody who only wants to play again
                FinishEdit(kKeyDown, data);
                return true;
            }
            CancelEdit();  // first: a listener that hides the field would make it hand in what was typed
            TellEdit(kEditEnded, kKeyDown, data);
            return true;
        case kKeyEnter:
            if (mMultiLine && !(event.key & kCtrl)) return false;  // its character breaks the line
            [[fallthrough]];
        case kKeyTab:
        case kKeypadEnter:
            if (event.firstPress) FinishEdit(kKeyDown, data);
            return true;
        case kKeyBackspace:
        case kKeyDelete:
            mCaretAtLineEnd = false;
            if (key == kKeyDelete ? mEditor.Delete(text) : mEditor.Backspace(text)) SetEditedText(text);
            if (mMultiLine && key == kKeyBackspace) ScrollToCaretLine();
            return true;
        default: return MoveByKey(key, event.key);
    }
}

bool TextEditControl::MoveByKey(int32_t key, uint32_t modifiers) {
    const bool shift = modifiers & kShift;
    if (!mMultiLine) {
        const auto result = mEditor.MoveByKey(key, shift, GetText());
        if (result == LineEditor::kMoved) Invalidate();
        return result != LineEditor::kIgnored;
    }
    if (key == kKeyArrowUp || key == kKeyArrowDown) {
        MoveVertically(key == kKeyArrowDown, shift);
        return true;
    }
    if (key != kKeyHome && key != kKeyEnd && key != kKeyArrowLeft && key != kKeyArrowRight) return false;
    const bool isForward = key == kKeyEnd || key == kKeyArrowRight;
    const int32_t edge = isForward ? static_cast<int32_t>(GetText().size()) : 0;
    // At the edge the caret has nowhere to go, but without Shift a selection is still dropped. End
    // with nothing to drop is the one case that returns false.
    if (mEditor.caret == edge) {
        const bool clears = !shift && mEditor.anchor >= 0;
        if (clears) mEditor.ClearSelection();
        if (clears) Invalidate();
        return clears || key != kKeyEnd;
    }
    bool atLineEnd = false;
    // The target is worked out from the old caret and the old mCaretAtLineEnd, so this comes
    // before either is changed.
    const int32_t target = GetMoveTarget(key, modifiers & kCtrl, atLineEnd);
    mEditor.BeginSelection(shift);
    mEditor.caret = target;
    mCaretAtLineEnd = atLineEnd;
    mEditor.ExtendSelection(shift);
    ScrollToCaretLine();
    Invalidate();
    return true;
}

// A wrap has two places for one position: the end of the upper line and the start of the lower one. The arrow keys stop
// at both.
int32_t TextEditControl::GetMoveTarget(int32_t key, bool ctrl, bool& atLineEnd) const {
    const int32_t caret = mEditor.caret;
    const Line line = GetCaretLine();
    switch (key) {
        case kKeyHome: return ctrl ? 0 : line.start;
        case kKeyEnd:
            if (ctrl) return static_cast<int32_t>(GetText().size());
            atLineEnd = line.GetTextEnd() == line.next;
            return line.GetTextEnd();
        case kKeyArrowLeft:
            // With a wrap at 10, Left from the start of the lower line stays at 10 but shows the
            // caret at the upper line's end; the next Left goes to the previous character. After a
            // real '\n' there is no such double stop. Testing the line index first keeps caret - 1
            // from going below 0.
            atLineEnd = !mCaretAtLineEnd && caret == line.start && line.index > 0 && GetText()[caret - 1] != '\n';
            return atLineEnd ? caret : LineEditor::GetPrevious(GetText(), caret);
        default:
            // The way back: from the upper line's end, Right keeps the position and only clears
            // the flag, which shows the caret at the start of the lower line.
            if (mCaretAtLineEnd) return caret;
            const int32_t next = LineEditor::GetNext(GetText(), caret);
            atLineEnd = next == line.next && !line.hasBreak;
            return next;
    }
}

// Moves the caret one line and keeps its place in pixels, not in characters. That place is taken
// anew from the caret each time, so after passing a short line the caret does not return to its
// former column.
void TextEditControl::MoveVertically(bool down, bool shift) {
    const Line from = GetCaretLine();
    Line line = from;
    if (down) {
        if (!NextLine(line)) return;
    } else if (from.index > 0) {
        // Lines can only be walked forwards, so the line above is found by starting again at the
        // first one.
        line = GetFirstLine();
        while (line.index < from.index - 1) NextLine(line);
    } else {
        return;
    }
    mEditor.BeginSelection(shift);
    // Both lines can be shifted by their alignment. With an offset of 30, a width of 50 before the
    // caret and a target line offset of 10, x is 30 + 50 - 10 = 70.
    const int32_t x = GetLineOffset(from) + GetWidthOf(from.start, mEditor.caret) - GetLineOffset(line);
    PlaceInLine(line, x);
    mEditor.ExtendSelection(shift);
    ScrollToLine(line.index);
    Invalidate();
}

}  // namespace ZA::PVX
