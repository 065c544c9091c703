/*
 * Turns window parameters into a system window, and the messages that arrive for it into events
 * for the window object. TranslateMessage is the hub: it packs a message's values into a record on
 * the stack, calls Dispatch and returns whether the message is dealt with; painting, keys, menus
 * and dropped files have helpers of their own. Derived classes step in through MakeWindow and
 * DefaultProc. Painting and BeginDraw share mContext, so an Attach has to be followed by its
 * Detach.
 */
#include "uia/NormalWindowImpl.h"

#include <algorithm>

#include "gp/FileName.h"
#include "platform/Files.h"
#include "uia/Application.h"
#include "uia/DragDrop.h"
#include "uia/HMenu.h"
#include "uia/TranslateKey.h"
#include "uia/display/Desktop.h"

namespace ZA::UIA {

using platform::Message;
using platform::MessageKind;
using platform::SystemWindow;

void NormalWindowImpl::Create(const WindowParams& params, uint32_t style) {
    mOwner->mParent = params.flags & WindowParams::kParent ? params.parent : nullptr;
    const TRect frame = SystemWindow::GetFrame(style, false);
    SystemWindow::Params system;
    system.style = style;
    if (mOwner->mParent) system.parent = mOwner->mParent->GetHwnd();
    const bool sized = params.flags & WindowParams::kSize;
    if (sized) {
        // The system rectangle includes the frame, so a client size grows by it: 300 wide with 4
        // at either side becomes 308.
        const TRect extra = params.flags & WindowParams::kClientSize ? frame : TRect();
        system.rect.SetWidth(params.rect.GetWidth() + extra.left + extra.right);
        system.rect.SetHeight(params.rect.GetHeight() + extra.top + extra.bottom);
        if (style & SystemWindow::kDocument && !(style & SystemWindow::kSizing)) {
            // Taking the frame off again gives the client size whichever way the size was passed.
            // kQuerySizeLimits later answers with it for both pairs of limits, which holds the
            // window at this size.
            mFixedSize = {system.rect.GetWidth() - frame.left - frame.right,
                          system.rect.GetHeight() - frame.top - frame.bottom};
        }
    }
    const TRect area = GetWorkArea();
    // A document without a size gets no default here; MakeWindow learns of it from its sized
    // argument.
    if (!sized && !(style & SystemWindow::kDocument)) {
        // Four fifths of the work area, but at most 1280 by 800: an area of 1920 by 1040 gives
        // 1280 by 800, one of 1000 by 700 gives 800 by 560.
        system.rect.SetWidth(std::min(1280, area.GetWidth() * 4 / 5));
        system.rect.SetHeight(std::min(800, area.GetHeight() * 4 / 5));
    }
    system.placed = params.flags & WindowParams::kPosition;
    TPoint position = params.rect.GetTopLeft();
    // Asking for the client's corner at 100, 100 with a frame of 8 and 31 puts the window's corner
    // at 92, 69.
    if (params.flags & WindowParams::kClientPosition) position = position - frame.GetTopLeft();
    if (!(style & SystemWindow::kChild)) {
        if (system.placed && !(params.flags & WindowParams::kStoredPlace)) {  // that one is brought into reach below
            const TRect near = GetWorkAreaNear(position);
            // Only the top left corner is held within the work area; the rest of the window may
            // still reach beyond it.
            position = {std::clamp(position.x, near.left, near.right), std::clamp(position.y, near.top, near.bottom)};
        } else if (!system.placed) {
            const TRect around = system.parent ? system.parent->GetTopLevel()->GetRect() : area;
            // Centred: a window 400 wide over a parent that starts at 100 and is 1000 wide begins
            // at 100 + 600 / 2 = 400.
            position = {around.left + (around.GetWidth() - system.rect.GetWidth()) / 2,
                        around.top + (around.GetHeight() - system.rect.GetHeight()) / 2};
        }
    }
    system.rect.Offset(position);
    if (params.flags & WindowParams::kTitle) system.title = params.title;
    if (params.flags & WindowParams::kBackground && params.background != 0) {
        const uint32_t colour = params.background;
        // Swaps the lowest and the third byte and makes the colour opaque: 0x00112233 becomes
        // 0xff332211.
        system.background = 0xff000000 | (colour & 0xff) << 16 | (colour & 0xff00) | (colour >> 16 & 0xff);
    }

    WindowHandle const handle = MakeWindow(system, sized);
    if (!handle) return;
    if (params.flags & WindowParams::kStoredPlace) BringIntoReach();
    if (params.options & (WindowParams::kToolbarItem | WindowParams::kZoomItem)) {
        auto& items = handle->GetSystemMenu().items;
        items.emplace_back().separator = true;
        const auto add = [&](const char* text, int32_t command) {
            auto& item = items.emplace_back();
            item.text = text;
            item.id = command;
        };
        if (params.options & WindowParams::kToolbarItem) add("Show &Toolbar", kCommandShowToolbar);
        if (params.options & WindowParams::kZoomItem) add("&Zoom Window", kCommandZoomWindow);
    }
}

WindowHandle NormalWindowImpl::MakeWindow(const SystemWindow::Params& params, bool /*sized*/) {
    return SystemWindow::Create(params, *this);
}

DrawContext* NormalWindowImpl::BeginDraw() {
    if (!mHandle) return nullptr;
    mContext.Attach(mHandle, false);
    return &mContext;
}

void NormalWindowImpl::EndDraw(DrawContext* context) {
    // Any other context is left alone, including the null that BeginDraw returns when there is no
    // window.
    if (context == &mContext) mContext.Detach();
}

bool NormalWindowImpl::SendCommand(int32_t command, bool bubble) {
    CommandEventData data{command};
    return Dispatch(kCommand, &data, bubble);
}

bool NormalWindowImpl::OnPaint() {
    mContext.Attach(mHandle, true);
    PaintEventData data{&mContext};
    const bool handled = Dispatch(kPaint, &data, false);
    mContext.Detach();
    return handled;
}

// The key is offered to the event handlers first. Only a fresh press that nobody wanted is looked
// up as a shortcut, so releasing or holding a key never runs a command.
bool NormalWindowImpl::OnKey(const Message& message) {
    const TranslatedKey key = TranslateKey(message);
    if (key.code == uint32_t(kKeyNone)) return false;
    const bool down = message.kind == MessageKind::kKeyDown;
    KeyEventData data{key.code, key.physicalKey, uint8_t(down && !message.repeated)};
    if (Dispatch(down ? kKeyDown : kKeyUp, &data, true)) return true;
    const Application* const application = GetApplication();
    // A handler may have destroyed the window, so the handle is tested before the style is read
    // from it.
    if (!down || message.repeated || !application || !mHandle) return false;
    // In a dialog the menu is out of reach, and so are its shortcuts: they could take away what the dialog is about.
    if (mHandle->GetTopLevel()->GetStyle() & SystemWindow::kDialog) return false;
    const int32_t command = application->FindAccelerator(key.code);
    // With Alt held the command isn't carried out here but sent like any other.
    if (command == kCommandZoomWindow && !message.alt) {
        Zoom();
        return true;
    }
    return command > 0 && SendCommand(command, true);
}

bool NormalWindowImpl::OnMenuOpening(MenuHandle handle) {
    if (GetPopupTrackingDepth() > 0) return false;  // they were updated before the menu was shown
    HMenu menu(handle);
    // The menu as a whole is announced first, with -1 in place of a command. A handler that
    // returns true has taken over, and the items aren't updated one by one.
    MenuItemEventData opening{-1, &menu};
    if (Dispatch(kMenuOpening, &opening, true)) return true;
    for (int32_t i = 0; i < menu.GetItemCount(); ++i) {
        if (menu.GetItemKind(i) != HMenu::kCommandItem) continue;
        MenuItemEventData item{menu.GetItemId(i), &menu};
        const bool handled = Dispatch(kUpdateMenuItem, &item, true);
        // The zoom item follows IsNormal unless a handler has already settled it.
        if (!handled && item.command == kCommandZoomWindow && mHandle) SetMenuItemEnabled(item, IsNormal());
    }
    return true;
}

// Files from another program take the same way as everything else that is dragged.
bool NormalWindowImpl::OnFilesDropped(const Message& message) {
    // Without registered types no target could take the files, yet the message still counts as
    // handled.
    if (!DragDropData::HasRegisteredTypes()) return true;
    DragDropFileNameData files;
    for (const std::string& path : message.paths) {
        const std::string name = platform::FromNative(path);
        GP::FileName file;
        if (platform::GetFileInfo(name).isFolder) {
            file.SetFolder(name);
        } else {
            file.SetPath(name);
        }
        file.DetectKind();
        files.push_back(file);
    }
    DragDescription drag;
    drag.mode = DragDescription::kShellDrop;
    drag.type = DragDropData::kFileNames;
    drag.sourceWindow = mOwner;
    // The list lives on the stack, so the drag must end before this method returns; EndDrag runs
    // whether or not a target accepted it.
    drag.payload = &files;
    BeginDrag(drag);
    if (DragOver(mOwner, {message.x, message.y}) && mOwner) {
        DropOnTarget(mOwner);
        NotifyDragFinished(mOwner);
    }
    EndDrag();
    return true;
}

bool NormalWindowImpl::TranslateMessage(Message& message) {
    const uint32_t modifiers = Application::GetModifierKeys();
    switch (message.kind) {
        case MessageKind::kCreated: Dispatch(kWindowCreated, nullptr, false); return true;
        case MessageKind::kDestroyed: Dispatch(kWindowDestroyed, nullptr, false); return true;
        case MessageKind::kSized: {
            // This goes first so that a frame has arranged its client before handlers hear of the
            // new size.
            DefaultProc(message);
            if (message.number == int32_t(platform::WindowState::kMinimized)) return true;
            SizeEventData data{message.number == int32_t(platform::WindowState::kMaximized)};
            Dispatch(kWindowSize, &data, false);
            return true;
        }
        case MessageKind::kToTop: return Dispatch(kWindowToTop, nullptr, false);
        case MessageKind::kActivated: return Dispatch(kWindowActivated, nullptr, false);
        case MessageKind::kDeactivated: return Dispatch(kWindowDeactivated, nullptr, false);
        case MessageKind::kAppActivated: {
            Application* const application = GetApplication();
            return application && application->SendEvent(message.flag ? kAppActivated : kAppDeactivated, nullptr);
        }
        // Cancelling ends the mouse capture as well as the focus, hence the step into the next
        // case.
        case MessageKind::kCancelMode: Dispatch(kCaptureLost, nullptr, false); [[fallthrough]];
        case MessageKind::kFocusLost:
            // While the desktop keeps the edit, the loss isn't reported to the window and the
            // message counts as handled.
            return platform::Desktop::Get().KeepsEdit() || Dispatch(kFocusLost, nullptr, false);
        case MessageKind::kTextWanted: return Dispatch(kTextWanted, nullptr, false);
        case MessageKind::kTakesText: return Dispatch(kTakesText, nullptr, false);
        case MessageKind::kCaptureLost: return Dispatch(kCaptureLost, nullptr, false);
        case MessageKind::kPaint: return OnPaint();
        case MessageKind::kQuerySizeLimits:
            if (mFixedSize.width > 0 && mFixedSize.height > 0) {
                *message.limits = {mFixedSize.width, mFixedSize.height, mFixedSize.width, mFixedSize.height};
                return true;
            }
            return DispatchSizeLimits(*message.limits);
        // A refused query returns true, which marks the message as handled; a running drag is
        // ended either way.
        case MessageKind::kClose: EndDrag(); return !QueryAllowed(kQueryClose);
        case MessageKind::kSetCursor:
            if (!mCursor) return false;
            platform::Desktop::Get().ShowCursor(mCursor);
            return true;
        case MessageKind::kMouseMove: {
            // Kept because kMouseLeave is reported with the last position rather than one of its
            // own.
            mPointer = {message.x, message.y};
            MouseEventData data{message.x, message.y, modifiers};
            return Dispatch(kMouseMove, &data, false);
        }
        case MessageKind::kMouseLeave: {
            MouseEventData data{mPointer.x, mPointer.y, modifiers};
            return Dispatch(kMouseLeave, &data, false);
        }
        case MessageKind::kMouseButton: {
            if (message.number == kRightButton && message.action == platform::MouseAction::kPress)
                mHandle->BringToTop();
            MouseButtonEventData data{{message.x, message.y, modifiers}, message.number, int32_t(message.action)};
            return Dispatch(kMouseButton, &data, false);
        }
        case MessageKind::kMouseWheel: {
            MouseWheelEventData data{{message.x, message.y, modifiers}, message.number};
            return Dispatch(kMouseWheel, &data, false);
        }
        case MessageKind::kKeyDown:
        case MessageKind::kKeyUp: return OnKey(message);
        // This goes to the application alone and not through the window's handlers.
        case MessageKind::kKeyReleased: {
            const TranslatedKey key = TranslateKey(message);
            Application* const application = GetApplication();
            if (application && key.code != uint32_t(kKeyNone))
                application->OnKeyReleased({key.code, key.physicalKey, 0});
            return true;
        }
        case MessageKind::kChar: {
            CharEventData data{uint8_t(message.number)};
            return Dispatch(kChar, &data, true);
        }
        // Handlers may destroy the window while the command is sent, so DefaultProc runs only if
        // the handle is still there.
        case MessageKind::kCommand: return SendCommand(message.number, true) || (mHandle && DefaultProc(message));
        case MessageKind::kSystemCommand:
            // Both commands belong to the items that Create adds to the system menu.
            if (message.number == kCommandShowToolbar) SendCommand(message.number, false);
            if (message.number == kCommandZoomWindow) Zoom();
            return true;
        // DefaultProc lets a frame update its window menu before OnMenuOpening goes through the
        // items.
        case MessageKind::kMenuOpening: DefaultProc(message); return OnMenuOpening(message.menu);
        case MessageKind::kFilesDropped: return OnFilesDropped(message);
        default: return false;
    }
}

}  // namespace ZA::UIA
