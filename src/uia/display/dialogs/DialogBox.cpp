/*
 * Runs a modal box and hands its window's messages to the controls. Run creates the window, whose
 * kCreated message sets mWindow, then stays in RunModal and destroys the window afterwards. End
 * only notes the answer and sets mDone; Escape and closing get there through Cancel, if mayCancel
 * allows it. mFocus, mHover and mPressed hold the controls that get the keys, show the pointer and
 * follow a drag.
 */
#include "uia/display/dialogs/DialogBox.h"

#include <algorithm>

#include "uia/display/Look.h"
#include "uia/display/VirtualKey.h"

namespace platform {

bool DialogControl::IsFocused() const { return box->GetFocus() == this; }
bool DialogControl::IsHovered() const { return box->GetHovered() == this && enabled; }
void DialogControl::Redraw() const { box->Redraw(); }

// The starting size is also the smallest, unless limits is changed before Run.
DialogBox::DialogBox(const std::string& title, int32_t width, int32_t height, bool resizable)
    : mTitle(title), mWidth(width), mHeight(height), mResizable(resizable) {
    limits.minimumWidth = width;
    limits.minimumHeight = height;
}

int32_t DialogBox::Run(SystemWindow* owner) {
    const Desktop::Hold hold;
    Desktop& desktop = Desktop::Get();
    desktop.CancelModes();
    SystemWindow* above = owner ? owner->GetTopLevel() : desktop.GetActive();
    if (!above) above = desktop.GetMainWindow();
    // A menu or a destroyed window isn't used as owner; the box then opens without one.
    if (above && (above->IsDestroyed() || above->GetStyle() & SystemWindow::kMenu)) above = nullptr;

    SystemWindow::Params params;
    params.style = SystemWindow::kDialog | SystemWindow::kTitleBar |
                   (mayCancel ? uint32_t(SystemWindow::kCloseBox) : 0u) |
                   (mResizable ? uint32_t(SystemWindow::kSizing) : 0u);
    params.parent = above;
    params.title = mTitle;
    const TRect frame = SystemWindow::GetFrame(params.style, false);
    const TRect around = above && above->IsSeen() ? above->GetRect() : desktop.GetDisplay().GetWorkArea();
    const TRect area = desktop.GetDisplay().GetWorkAreaUnder(around);
    // The minimum wins over the work area, so a box with untouched limits keeps its full size on a
    // small screen.
    mWidth = std::max(std::min(mWidth, area.GetWidth() - frame.left - frame.right), limits.minimumWidth);
    mHeight = std::max(std::min(mHeight, area.GetHeight() - frame.top - frame.bottom), limits.minimumHeight);
    const int32_t width = mWidth + frame.left + frame.right;
    const int32_t height = mHeight + frame.top + frame.bottom;
    // Centred on around, then pushed into the area, where the left edge wins if the box is too
    // wide. Around from 100 to 900 and a width of 400 give 300. Vertically a third of the spare
    // height goes above.
    const int32_t left =
        std::max(area.left, std::min(around.left + (around.GetWidth() - width) / 2, area.right - width));
    const int32_t top =
        std::max(area.top, std::min(around.top + (around.GetHeight() - height) / 3, area.bottom - height));
    params.rect = {left, top, left + width, top + height};

    SystemWindow* const window = SystemWindow::Create(params, *this);
    if (!window) return kCancelled;
    if (onLayout) onLayout();
    if (!mFocus) StepFocus(1);
    window->Show(true);
    desktop.RunModal(*window, mDone);
    window->Destroy();
    return mAnswer;
}

void DialogBox::End(int32_t answer) {
    mAnswer = answer;
    mDone = true;
}

void DialogBox::Cancel() {
    if (mayCancel) End(kCancelled);
}

// Does nothing without a window, so controls can be set up before Run.
void DialogBox::Redraw() {
    if (mWindow) mWindow->Invalidate();
}

void DialogBox::SetFocus(DialogControl* control) {
    if (control == mFocus) return;
    // Exchanged first, so that IsFocused already gives the new state during both OnFocus calls.
    DialogControl* const before = std::exchange(mFocus, control);
    if (before) before->OnFocus(false);
    if (control) control->OnFocus(true);
    Redraw();
}

void DialogBox::StepFocus(int32_t by) {
    const int32_t count = int32_t(mControls.size());
    const auto at =
        std::find_if(mControls.begin(), mControls.end(), [this](const auto& c) { return c.get() == mFocus; });
    // Without a focus, stepping forwards starts before the first control and backwards at 0, which
    // the step below turns into the last: with 5 controls, (0 - 1 + 5) % 5 = 4. If no control
    // qualifies, the focus stays as it is.
    int32_t index = at == mControls.end() ? (by > 0 ? -1 : 0) : int32_t(at - mControls.begin());
    for (int32_t i = 0; i < count; ++i) {
        index = (index + by + count) % count;
        DialogControl& control = *mControls[size_t(index)];
        if (!control.TakesFocus() || !control.enabled) continue;
        SetFocus(&control);
        return;
    }
}

// Searches from the end, because Draw paints the controls in order and the last one lies on top.
DialogControl* DialogBox::FindAt(TPoint point) const {
    const auto found = std::find_if(mControls.rbegin(), mControls.rend(),
                                    [&](const auto& control) { return control->rect.Contains(point); });
    return found == mControls.rend() ? nullptr : found->get();
}

void DialogBox::OnMouse(const Message& message) {
    const TPoint point{message.x, message.y};
    DialogControl* const under = FindAt(point);
    if (under != mHover) {
        mHover = under;
        Redraw();
    }
    if (message.kind == MessageKind::kMouseMove) {
        // The pressed control gets the moves even when the pointer has left it.
        if (mPressed) mPressed->OnDrag(point);
        return;
    }
    if (message.kind == MessageKind::kMouseWheel) {
        if (under && under->enabled) under->OnWheel(message.number / 30);
        return;
    }
    if (message.number != kLeftPointerButton) return;
    if (message.action == MouseAction::kRelease) {
        // Cleared before OnRelease, so the handler finds no press pending; a release without a
        // press is ignored.
        if (DialogControl* const pressed = std::exchange(mPressed, nullptr)) {
            Desktop::Get().ReleaseCapture();
            pressed->OnRelease(point);
        }
        return;
    }
    if (!under || !under->enabled) return;
    mPressed = under;
    Desktop::Get().SetCapture(mWindow);
    // The focus moves before OnPress, so the control that loses it is told before the new one
    // acts.
    if (under->TakesFocus()) SetFocus(under);
    under->OnPress(point, message.action == MouseAction::kDoubleClick);
}

// The focused control has the first say. Keys that nobody uses are swallowed too, as each path
// returns true.
bool DialogBox::OnKey(const Message& message) {
    const uint32_t modifiers = Desktop::Get().GetDisplay().GetModifiers();
    if (mFocus && mFocus->OnKey(message.number, modifiers)) return true;
    switch (message.number) {
        case kLeft:
        case kRight: StepFocus(message.number == kLeft ? -1 : 1); return true;
        case kTab: StepFocus(modifiers & kShiftDown ? -1 : 1); return true;
        case kEscape: Cancel(); return true;
        case kEnter:
            // Repeats of a held Enter don't count, otherwise the key press that opened the box
            // could also confirm it.
            if (onEnter && !message.repeated) onEnter();
            return true;
        default: return true;
    }
}

void DialogBox::Draw() {
    ZA::UIA::Picture& picture = mWindow->GetBuffer();
    picture.Clear(look::kFrame);
    if (onDraw) onDraw(picture);
    for (const auto& control : mControls) control->Draw(picture);
    mWindow->BufferChanged({0, 0, picture.width, picture.height});
}

bool DialogBox::OnMessage(Message& message) {
    switch (message.kind) {
        case MessageKind::kCreated: mWindow = message.window; return true;
        case MessageKind::kGone:
            // Stops Redraw from using the window, and mDone is set even if End was never called.
            mWindow = nullptr;
            mDone = true;
            return true;
        case MessageKind::kSized:
            mWidth = message.window->GetClientWidth();
            mHeight = message.window->GetClientHeight();
            if (onLayout) onLayout();
            return true;
        case MessageKind::kQuerySizeLimits: *message.limits = limits; return true;
        case MessageKind::kPaint: Draw(); return true;
        // Counts as handled even where cancelling isn't allowed; destroying the window is left to
        // Run.
        case MessageKind::kClose: Cancel(); return true;
        case MessageKind::kMouseMove:
        case MessageKind::kMouseButton:
        case MessageKind::kMouseWheel: OnMouse(message); return true;
        case MessageKind::kMouseLeave:
            mHover = nullptr;
            Redraw();
            return true;
        case MessageKind::kKeyDown: return OnKey(message);
        case MessageKind::kTakesText: return mFocus;
        case MessageKind::kChar:
            // The cast makes a negative code such as -23 count as 233 and pass; codes below 32 and
            // 127 are dropped.
            if (mFocus && uint8_t(message.number) >= 32 && message.number != 127) mFocus->OnChar(char(message.number));
            return true;
        default: return false;
    }
}

}  // namespace platform
