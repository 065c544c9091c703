// How value fields are dragged, stepped and typed into.
#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>

#include "platform/Text.h"
#include "pvx/base/Text.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/controls/ValueFormat.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"
#include "uia/Keys.h"

namespace ZA::PVX {

using namespace ZA::UIA;

namespace {

// With Shift held a drag moves the value a fifth as far: 10 pixels at a dragStep of 0.5 give 5, or
// 1 with Shift.
constexpr double kFineFactor = 0.2;

}  // namespace

// True only when 0 lies strictly between the limits. A range from 0 to 10 doesn't count, so
// neither the double click nor the keypad's 5 sets it to 0.
bool ValueEditControl::HasZeroInside() const { return mMinimum.AsDouble() < 0 && mMaximum.AsDouble() > 0; }

// The base class sees an event before the mouse and key code does, and its answer counts too.
// kFocusWithdrawn and kTextWanted are answered here without it.
bool ValueEditControl::HandleEvent(int event, void* data) {
    if (event == kFocusWithdrawn) {
        // Nobody released a button, so there is no event data to pass on. Text in the kEditing
        // state is left open here; only a selection still being made with the mouse is committed.
        if (mEditState == kDragging) EndDrag(nullptr);
        if (mEditState == kSelecting) EndTextEdit(true, 0, nullptr);
        ReleaseFocus();
        return true;
    }
    if (event == kTextWanted) return IsEditing() && HandInText();
    const bool handled = Control::HandleEvent(event, data);
    if (event == kTimer) {
        BlinkCaret();
        return true;
    }
    if (event >= kMouseFirst && event <= kMouseLast) return OnMouse(event, data) || handled;
    if (event >= kKeyFirst && event <= kKeyLast) return OnKey(event, data) || handled;
    return handled;
}

void ValueEditControl::OnFocusLost() {
    if (IsEditing()) EndTextEdit(true, 0, nullptr);
}

// Mouse.

bool ValueEditControl::OnMouse(int event, void* data) {
    if (event == kMouseMove) {
        const auto& mouse = *static_cast<const MouseEventData*>(data);
        if (mEditState == kDragging) {
            Drag(data);
            return true;
        }
        if (mEditState != kSelecting) return false;
        const int32_t old = mEditor.caret;
        mEditor.BeginSelection(true);
        mEditor.PlaceCaret(mouse.x, mItem.text, GetTextRect(), GetText());
        mEditor.ExtendSelection(true);
        // A move that leaves the caret where it was needs no redraw.
        if (mEditor.caret != old) Invalidate();
        return true;
    }
    if (event != kMouseButton) return false;
    if (mEditState == kIdle) return OnIdleButton(data);
    if (mEditState != kDragging) return OnEditButton(data);
    // The release of whichever button ends the drag. Other presses during a drag are swallowed, so
    // that they can't start a second one.
    if (static_cast<const MouseButtonEventData*>(data)->action == kRelease) EndDrag(data);
    return true;
}

// Chooses what a press on an idle field begins. Text comes first: by double click where the field
// can be dragged, since a single press starts the drag there, and by a single left press where it
// can't. What remains is a drag or, without a drag mode, a double click that sets the value to 0.
bool ValueEditControl::OnIdleButton(void* data) {
    auto& button = *static_cast<MouseButtonEventData*>(data);
    if (button.action == kRelease) return false;
    if (mDragMode != kNoDrag) PressFirst(button);
    const bool isDoubleClick = button.action == kDoubleClick && button.button == kLeftButton;
    if (textEditable && (isDoubleClick || (mDragMode == kNoDrag && button.button == kLeftButton))) {
        // Kept before the editor can change anything: EndTextEdit puts this text back on Escape
        // and compares with it on commit.
        mSavedText = GetText();
        mEditState = kSelecting;
        return OnEditButton(data);
    }
    if (mDragMode != kNoDrag) {
        StartDrag(data);
        return true;
    }
    // For notes and channels 0 isn't a neutral middle but an entry of its own: note C-2, or the
    // channel that Parse knows as omni.
    const bool isPlainNumber = mValueType != kMidiNote && mValueType != kMidiChannel;
    if (!isDoubleClick || !isPlainNumber || !HasZeroInside() || mValue.AsDouble() == 0) return false;
    SetValue(ControlValue::FromInt(0), true, kMouseButton, data);
    return true;
}

// A press enters kSelecting and takes the focus, and the release gives it back and goes on to
// kEditing. A press during an edit takes the same way again, while mSavedText keeps the text from
// the start. Other buttons count only by their release.
bool ValueEditControl::OnEditButton(void* data) {
    const auto& button = *static_cast<const MouseButtonEventData*>(data);
    if (button.button != kLeftButton && button.action != kRelease) return false;
    switch (button.action) {
        case kPress:
            mEditState = kSelecting;
            mCaretShown = true;
            mEditor.PlaceCaret(button.x, mItem.text, GetTextRect(), GetText());
            mEditor.ClearSelection();
            SetFocus();
            break;
        case kDoubleClick:
            mEditor.SelectAll(GetText());
            BeginTextEdit(kMouseButton, data);
            break;
        case kRelease:
            // A double click has gone to kEditing at once, so the release that follows it ends
            // here.
            if (mEditState != kSelecting) return false;
            ReleaseFocus();
            BeginTextEdit(kMouseButton, data);
            break;
    }
    Invalidate();
    return true;
}

// Notes where the drag starts and with which value, because Drag reckons from there and not from
// the last step. EndDrag sends the kEditEnded that belongs to the kEditStarted told here.
void ValueEditControl::StartDrag(const void* data) {
    mEditState = kDragging;
    mDragStartY = static_cast<const MouseButtonEventData*>(data)->y;
    mDragStartValue = mValue;
    mFineDrag = false;
    SetFocus();
    TellEdit(kEditStarted, kMouseButton, const_cast<void*>(data));
}

// The decimal number that was meant: 0.2f is a little more than 0.2.
static double AsWritten(float number) {
    char text[32];
    double written = 0;
    // to_chars writes the shortest digits that read back as the same float, so 0.2f passes through
    // "0.2" and becomes the double nearest to 0.2.
    std::from_chars(text, std::to_chars(text, std::end(text), number).ptr, written);
    return written;
}

// Works out the value from the whole way since the start, so rounding doesn't add up over many
// small moves. Moving up raises it, as y grows downwards: from y 100 to 90 at a step of 0.5 turns
// 20 into 25.
void ValueEditControl::Drag(void* data) {
    const auto& mouse = *static_cast<const MouseEventData*>(data);
    const bool isFine = mouse.modifiers & kShift;
    // Without a new start, pressing Shift after a drag of 10 pixels from 20 to 30 at a step of 1
    // would throw the value back to 22.
    if (isFine != mFineDrag || !IsPressDragged()) {  // so that the value doesn't jump
        mFineDrag = isFine;
        mDragStartY = mouse.y;
        mDragStartValue = mValue;
    }
    const double way = (mDragStartY - mouse.y) * AsWritten(dragStep) * (isFine ? kFineFactor : 1);
    // Back at the start the first value returns exactly, without the rounding of a logarithm and a
    // power.
    if (way == 0) return SetValue(ControlValue(mDragStartValue), true, kMouseMove, data, false);
    double value = mDragStartValue.AsDouble();
    if (mDragMode == kLinear) {
        value += way;
    } else if (mDragMode == kLogarithmic) {
        // Here the way counts in powers of ten: 100 moved by 0.5 becomes about 316. The limits and
        // the value must be above 0 to have a finite logarithm.
        const double lowest = std::log10(mMinimum.AsDouble());
        const double highest = std::log10(mMaximum.AsDouble());
        value = std::pow(10.0, std::max(std::min(std::log10(value) + way, highest), lowest));
    }
    SetValue(ControlValue::FromDouble(value), true, kMouseMove, data, false);
}

// Runs with null data when the focus is withdrawn. The state turns idle first, so that a
// kFocusWithdrawn arriving during the calls below finds no drag to end again.
void ValueEditControl::EndDrag(void* data) {
    mEditState = kIdle;
    ReleaseFocus();
    SetValue(ControlValue(mValue), true, kMouseButton, data);
    TellEdit(kEditEnded, kMouseButton, data);
}

// Keys.

bool ValueEditControl::OnKey(int event, void* data) {
    if (!IsEditing()) return event == kKeyDown && keyStepping && mHasKeyboardFocus && StepByKey(data);
    if (event == kKeyDown) return OnEditKey(data);
    // Characters are taken only once the mouse has let go; keys such as Escape and Enter work
    // during the selection too.
    if (event != kChar || mEditState != kEditing) return false;
    OnCharacter(static_cast<const CharEventData*>(data)->character);
    return true;
}

// A kFloat steps by five times dragStep and by ten times that: 0.2 gives 1 and 10. Other types
// step by 1 and 10, notes by 1 and an octave of 12. The result is kept within the limits.
bool ValueEditControl::StepByKey(void* data) {
    double small = 1;
    double big = 10;
    if (mValueType == kFloat) {
        small = 5 * AsWritten(dragStep);
        big = 10 * small;
    } else if (mValueType == kMidiNote) {
        big = 12;
    }
    const double old = mValue.AsDouble();
    double value = old;
    // The upper bits of the key hold modifiers such as kShift and would keep the cases from
    // matching.
    switch (static_cast<const KeyEventData*>(data)->key & 0xffff) {
        case kKeyArrowUp: value += small; break;
        case kKeyArrowDown: value -= small; break;
        case kKeyPageUp: value += big; break;
        case kKeyPageDown: value -= big; break;
        case kKeyHome: value = mMaximum.AsDouble(); break;
        case kKeyEnd: value = mMinimum.AsDouble(); break;
        case kKeyKeypad0 + 5: value = HasZeroInside() ? 0 : old; break;
        default: return false;
    }
    value = std::max(std::min(value, mMaximum.AsDouble()), mMinimum.AsDouble());
    // At a limit nothing is set, but the key still counts as handled.
    if (value != old) SetValue(ControlValue::FromDouble(value), true, kKeyDown, data);
    return true;
}

void ValueEditControl::OnCharacter(uint8_t character) {
    // Codes below 32, such as tab and return, aren't text; OnEditKey deals with those keys.
    if (character < 32 || character > 127) return;
    std::string text = GetText();
    mEditor.Limit(text);
    mEditor.Insert(text, std::string(1, static_cast<char>(character)));
    SetEditedText(text);
}

bool ValueEditControl::OnEditKey(void* data) {
    const auto& event = *static_cast<const KeyEventData*>(data);
    const int32_t key = event.key & 0xffff;
    std::string text = GetText();
    mEditor.Limit(text);
    // Shortcuts go before the plain keys, but only in kEditing, not while the mouse still selects.
    if (mEditState == kEditing && (event.key & kCtrl) && OnShortcut(key)) return true;
    switch (key) {
        case kKeyEscape: EndTextEdit(false, kKeyDown, data); return true;
        case kKeyTab:
        case kKeyEnter:
        case kKeypadEnter: EndTextEdit(true, kKeyDown, data); return true;
        case kKeyBackspace:
            // The key is used up even when there is nothing to delete, so that it doesn't reach
            // others.
            if (mEditor.Backspace(text)) SetEditedText(text);
            return true;
        case kKeyDelete:
            if (mEditor.Delete(text)) SetEditedText(text);
            return true;
    }
    const auto moved = mEditor.MoveByKey(key, event.key & kShift, text);
    if (moved == LineEditor::kMoved) Invalidate();
    return moved != LineEditor::kIgnored;
}

// Text edits.

bool ValueEditControl::EditAt(TPoint point) {
    // Opens an edit without a mouse event. The whole text is selected, and an edit already running
    // keeps its caret and saved text.
    if (!mRect.Contains(point)) return false;
    if (IsEditing()) return true;
    mSavedText = GetText();
    mEditor.SelectAll(GetText());
    BeginTextEdit(0, nullptr);
    Invalidate();
    return true;
}

void ValueEditControl::CommitEdit() {
    if (IsEditing()) EndTextEdit(true, 0, nullptr);
}

// Each release of the mouse within an edit comes through here; mEditTold sees to it that
// kEditStarted is told once, until EndTextEdit clears it.
void ValueEditControl::BeginTextEdit(int event, void* data) {
    mEditState = kEditing;
    mCaretShown = true;
    CaptureKeyboard();
    if (mEditTold) return;
    mEditTold = true;
    TellEdit(kEditStarted, event, data);
}

void ValueEditControl::EndTextEdit(bool commit, int event, void* data) {
    mEditState = kIdle;
    mEditTold = false;
    mEditor.Reset();
    const std::string typed = GetText();
    ReleaseKeyboard();
    // Parsing untouched text would lose digits: 0.123456 shown as 0.12 would become 0.12.
    if (commit && typed == mSavedText && typed == FormatValue(mValue)) {
        SetValue(ControlValue(mValue), true, event, data);  // it may have more digits than it shows
    } else if (commit) {
        Parse(typed, event, data);
    } else {
        SetEditedText(mSavedText);
    }
    Invalidate();
    TellEdit(kEditEnded, event, data);
}

// Reads the text as a number, a note name or "omni", as the type allows. Text that fits none
// leaves the value alone and shows it again.
void ValueEditControl::Parse(const std::string& text, int event, void* data) {
    const bool isWhole = mValueType != kDouble && mValueType != kFloat;
    const int32_t note = mValueType == kMidiNote ? FindNoteName(text) : -1;
    std::optional<double> number = platform::ParseNumber(text);  // what no float can hold goes to the limit
    // Whole types refuse a fraction instead of rounding it: 2.5 equals no integer, so the old
    // value stays.
    if (number && isWhole && ControlValue::FromDouble(*number).AsInt() != *number) number.reset();
    if (note >= 0) number = note;
    if (mValueType == kMidiChannel && CompareIgnoringCase(text, "omni") == 0) number = 0;
    if (!number) return SetEditedText(FormatValue(mValue));
    SetValue(ControlValue::FromDouble(*number), true, event, data);
}

}  // namespace ZA::PVX
