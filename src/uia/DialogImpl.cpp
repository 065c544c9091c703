/*
 * Runs a modal dialog from creation to destruction in one call and turns system messages into
 * events for its owner. RunModal builds and places the window, then stays in the desktop's loop,
 * which watches mDone. While it runs, messages arrive at TranslateMessage; a close or cancel
 * request is put to the dialog as a question, and only a yes sets mDone.
 */
#include "uia/DialogImpl.h"

#include <algorithm>

#include "uia/display/Desktop.h"

namespace ZA::UIA {

using platform::Desktop;
using platform::Message;
using platform::MessageKind;
using platform::SystemWindow;

bool DialogImpl::RunModal(const WindowParams& params) {
    const Desktop::Hold hold;
    Desktop& desktop = Desktop::Get();
    mOwner->mParent = params.flags & WindowParams::kParent ? params.parent : nullptr;
    const WindowHandle owner = mOwner->mParent ? mOwner->mParent->GetHwnd() : nullptr;
    // Without a parent window the dialog belongs to the main window, which may be null; the
    // placing below allows for that.
    SystemWindow* const above = owner ? owner->GetTopLevel() : desktop.GetMainWindow();
    desktop.CancelModes();

    SystemWindow::Params system;
    system.style = SystemWindow::kDialog;
    system.style |= params.options & WindowParams::kNoTitleBar ? SystemWindow::kBorder : SystemWindow::kTitleBar;
    // Borderless overrides the title bar and border chosen above and rules out sizing, but a close
    // box can still be added.
    if (params.options & WindowParams::kBorderless) system.style = SystemWindow::kDialog;
    if (params.options & WindowParams::kResizable && !(params.options & WindowParams::kBorderless))
        system.style |= SystemWindow::kSizing;
    if (params.options & WindowParams::kSystemMenu) system.style |= SystemWindow::kCloseBox;
    system.parent = above;
    const TRect frame = SystemWindow::GetFrame(system.style, false);
    const bool sized = params.flags & WindowParams::kSize;
    // The size asked for is that of the inside, so the frame is added: 200 with 4 on either side
    // makes 208.
    system.rect.SetWidth((sized ? params.rect.GetWidth() : 200) + frame.left + frame.right);
    system.rect.SetHeight((sized ? params.rect.GetHeight() : 200) + frame.top + frame.bottom);
    if (params.flags & WindowParams::kPosition) system.rect.Offset(params.rect.GetTopLeft());
    if (params.flags & WindowParams::kTitle) system.title = params.title;
    SystemWindow* const window = SystemWindow::Create(system, *this);
    if (!window) return false;

    // Its forms may have given it another size by now.
    if (!(params.flags & WindowParams::kPosition)) {
        const TRect around = above && above->IsSeen() ? above->GetRect() : GetWorkArea();
        const TRect area = desktop.GetDisplay().GetWorkAreaUnder(around);
        TRect rect = window->GetRect();
        const int32_t width = rect.GetWidth(), height = rect.GetHeight();
        // Centred: around an area from 100 that is 800 wide, a dialog of 300 starts at 100 + 250 =
        // 350. The minimum keeps the right and bottom edges in the work area. The maximum comes
        // after it, so a dialog larger than the area shows its top left corner.
        const int32_t left = std::min(around.left + (around.GetWidth() - width) / 2, area.right - width);
        const int32_t top = std::min(around.top + (around.GetHeight() - height) / 2, area.bottom - height);
        rect.Offset(TPoint{std::max(left, area.left), std::max(top, area.top)} - rect.GetTopLeft());
        window->SetRect(rect);
    }
    window->Show(true);
    // EndOk and Destroy merely set mDone; the window itself is destroyed here, after the loop has
    // returned.
    desktop.RunModal(*window, mDone);
    window->Destroy();
    return true;
}

void DialogImpl::EndIfAllowed(int event) {
    QueryEventData query{1};
    // Two conditions: somebody must have handled the question, and the answer must be yes.
    // Unhandled, the dialog stays open. Dialog::HandleEvent answers from mCloseAnswers.
    if (Dispatch(event, &query, false) && query.allowed) EndOk();
}

bool DialogImpl::TranslateMessage(Message& message) {
    switch (message.kind) {
        case MessageKind::kCreated: Dispatch(kWindowCreated, nullptr, false); return true;
        case MessageKind::kDestroyed: Dispatch(kWindowDestroyed, nullptr, false); return true;
        case MessageKind::kSized: {
            SizeEventData data{0};
            Dispatch(kWindowSize, &data, false);
            return true;
        }
        case MessageKind::kFocusLost: return Dispatch(kFocusLost, nullptr, false);
        case MessageKind::kCancelMode:
            // Capture and focus are both reported lost, and the message counts as handled whatever
            // the owner returned.
            Dispatch(kCaptureLost, nullptr, false);
            Dispatch(kFocusLost, nullptr, false);
            return true;
        case MessageKind::kCaptureLost: return Dispatch(kCaptureLost, nullptr, false);
        case MessageKind::kQuerySizeLimits: return DispatchSizeLimits(*message.limits);
        case MessageKind::kCancel: EndIfAllowed(kQueryCancel); return true;
        case MessageKind::kClose: EndIfAllowed(kQueryClose); return true;
        default: return false;
    }
}

}  // namespace ZA::UIA
