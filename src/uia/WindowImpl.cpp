/*
 * Stands between a system window and its window object: messages come in through OnMessage, a
 * derived class translates them, and Dispatch offers the resulting events to a running drag, the
 * window object and the application. The geometry methods work on the normal rectangle, the one a
 * window has when neither minimised nor maximised, and convert between client and outer sizes by
 * adding the frame's thickness. GetState and SetState carry that geometry to and from a stored
 * record. Event handlers may destroy the window, after which mHandle and mOwner are null, so both
 * are checked again after a dispatch where they are still needed.
 */
#include "uia/WindowImpl.h"

#include <algorithm>
#include <new>
#include <utility>

#include "gp/Messages.h"
#include "uia/Application.h"
#include "uia/DragDrop.h"
#include "uia/Keys.h"
#include "uia/display/Desktop.h"

namespace ZA::UIA {

using platform::Message;
using platform::MessageKind;
using platform::SystemWindow;
using platform::WindowState;

// The first call makes the display if there is none yet.
static platform::Display& ShownOn() { return platform::Desktop::Get().GetDisplay(); }

TRect GetWorkArea() { return ShownOn().GetWorkArea(); }

TRect GetWorkAreaNear(TPoint point) { return ShownOn().GetWorkAreaNear(point); }

WindowStateRecord LimitToScreen(WindowStateRecord record) {
    constexpr int32_t kFarthest = 100000;
    // A place at or beyond kNotPlaced to the left or top ends as exactly kNotPlaced and so counts
    // as not stored: -50000 becomes -10000.
    for (int32_t* place : {&record.left, &record.top, &record.minimizedLeft, &record.minimizedTop})
        *place = std::clamp(*place, WindowStateRecord::kNotPlaced, kFarthest);
    TRect screen;
    // The rectangle around all work areas. Two monitors side by side, 1920 and 1280 wide, allow a
    // width of 3200. Zero and negative sizes pass through; SetState and ApplyState ignore them.
    for (const TRect& monitor : ShownOn().GetWorkAreas()) screen.Unite(monitor);
    record.width = std::min(record.width, screen.GetWidth());
    record.height = std::min(record.height, screen.GetHeight());
    return record;
}

bool WindowImpl::OnMessage(Message& message) {
    // The system window sends messages before its creator has its handle, so the first message
    // supplies it.
    if (!mHandle) {
        mHandle = message.window;
        OnHandleChanged();
    }
    const bool handled = TranslateMessage(message);
    // The message is translated before the links are cut, so that the window object still gets its
    // last events. Burying only queues the deletion: this method and its callers are still running
    // on both objects. The owner's mImpl is cleared first, so its destructor doesn't touch this
    // impl again.
    if (message.kind == MessageKind::kGone) {
        mHandle = nullptr;
        OnHandleChanged();
        if (mOwner) mOwner->mImpl = nullptr;
        WindowBase* const owner = std::exchange(mOwner, nullptr);
        if (mDeleteOwner) platform::Desktop::Bury(owner);
        platform::Desktop::Bury(this);
    }
    return handled;
}

bool WindowImpl::Dispatch(int event, void* data, bool bubble) {
    if (!mOwner) return false;
    Application* const application = GetApplication();
    try {
        // A drag comes before the window object. Mouse events go to the drag's own handling first,
        // and on to the window only if that declines and the window object still exists.
        if (IsDragActive()) {
            if (event >= kMouseFirst && event <= kMouseLast) {
                if (application) application->MarkDelivered();
                if (HandleDragMouseEvent(mOwner, event, data)) return true;
                if (!mOwner) return false;
            } else if (event >= kKeyFirst && event <= kMenuLast) {
                // With no button down, a drag of the program's own must have ended where no event
                // told of it. It is closed, and the key goes on as usual. In a drag that still
                // runs keys are swallowed, and Escape ends it.
                const bool isOver = !IsShellDrop() && Application::GetMouseButtons() == 0;  // let go elsewhere
                if (isOver || (event == kKeyDown && (static_cast<KeyEventData*>(data)->key & 0xffff) == kKeyEscape))
                    EndDrag();
                if (!isOver) return true;
            }
        }
        if (mOwner->SendEvent(event, data)) return true;
        // The application is asked last, and only for events that may bubble.
        return bubble && application && application->SendEvent(event, data);
    } catch (const std::bad_alloc&) {
        ReportOutOfMemory("Cannot process GUI event!");
        return false;
    }
}

bool WindowImpl::QueryAllowed(int event) {
    // Starts as allowed, so silence means yes and only a handler that clears the field forbids.
    QueryEventData query{1};
    Dispatch(event, &query, false);
    return query.allowed;
}

// Overwrites only the pairs whose flag the handler set; the caller's own limits stay for the rest.
// True means that the event was handled, even if no limit changed.
bool WindowImpl::DispatchSizeLimits(platform::SizeLimits& limits) {
    SizeLimitsEventData data{};
    if (!Dispatch(kQuerySizeLimits, &data, false)) return false;
    if (data.flags & SizeLimitsEventData::kMinimum) {
        limits.minimumWidth = data.minimumWidth;
        limits.minimumHeight = data.minimumHeight;
    }
    if (data.flags & SizeLimitsEventData::kMaximum) {
        limits.maximumWidth = data.maximumWidth;
        limits.maximumHeight = data.maximumHeight;
    }
    return true;
}

void WindowImpl::Zoom() {
    if (!IsNormal()) return;
    PreferredSizeEventData size{};
    // The handler may have destroyed the window, hence the look at mHandle before the size is
    // used.
    if (Dispatch(kQueryPreferredSize, &size, false) && mHandle) FitSize({size.width, size.height});
}

// The star is added for display only. mTitle stays without it, so it can't pile up with repeated
// calls.
void WindowImpl::ShowTitle() { mHandle->SetTitle(mModified ? mTitle + "*" : mTitle); }

void WindowImpl::SetTitle(const char* text) {
    mTitle = text ? text : "";
    ShowTitle();
}

void WindowImpl::SetModified(bool modified) {
    if (modified == mModified) return;
    mModified = modified;
    // The title may have been given at creation, without SetTitle. It is fetched before the star
    // is shown for the first time.
    if (mTitle.empty()) mTitle = mHandle->GetTitle();
    ShowTitle();
}

void WindowImpl::SetMenu(MenuHandle menu) {
    if (mHandle->GetStyle() & SystemWindow::kChild) return;
    // A first menu bar takes its height from the client area. The client size is measured before
    // and set again after, so the window grows instead. A later change of menus leaves the size
    // alone.
    const bool first = !mHandle->GetMenuBar();
    const TRect before = GetRect(true);
    mHandle->SetMenuBar(menu);
    if (first && IsNormal()) SetSize({before.GetWidth(), before.GetHeight()}, true);
}

void WindowImpl::SetCursor(CursorHandle cursor) {
    mCursor = cursor;
    platform::Desktop::Get().ShowCursor(cursor);
}

void WindowImpl::RestoreCursor() {
    // Null means that this window has set no cursor, and then the one on show isn't its to change.
    if (!mCursor) return;
    mCursor = nullptr;
    platform::Desktop::Get().ShowCursor(platform::GetSystemCursor(platform::CursorShape::kArrow));
}

// --- Geometry

TRect WindowImpl::GetRect(bool client) const { return client ? mHandle->GetClientRect() : mHandle->GetRect(); }

void WindowImpl::SetRect(const TRect& rect, bool client) {
    TRect outer = rect;
    if (client) {
        const TRect frame = mHandle->GetFrame();
        // A client area from 10, 40 to 110, 140 with sides of 8, a top of 30 and a bottom of 8
        // gives an outer rectangle from 2, 10 to 118, 148.
        outer = {rect.left - frame.left, rect.top - frame.top, rect.right + frame.right, rect.bottom + frame.bottom};
    }
    if (IsNormal()) {
        mHandle->SetRect(outer);
        return;
    }
    // A minimised or maximised window keeps what it shows; the rectangle counts once it is
    // restored. The window object is told of the size here.
    mHandle->SetNormalRect(outer);
    SizeEventData data{0};
    Dispatch(kWindowSize, &data, false);
}

void WindowImpl::SetPosition(TPoint point, bool client) {
    TRect rect = mHandle->GetNormalRect();
    // The difference of the two corners is minus the frame's left and top, which turns a client
    // position into an outer one.
    if (client) point += mHandle->GetRect().GetTopLeft() - mHandle->GetClientRect().GetTopLeft();
    if (IsNormal()) {
        constexpr int32_t kInReach = 4;
        const TRect area = GetWorkAreaNear(point);
        // Keeps 4 pixels within the right and bottom limits: with a right edge of 1920, an x of
        // 3000 becomes 1916. Left and top aren't limited here.
        point = {std::min(point.x, area.right - kInReach), std::min(point.y, area.bottom - kInReach)};
    }
    rect.Offset(point - rect.GetTopLeft());
    mHandle->SetNormalRect(rect);
}

void WindowImpl::SetSize(const Size& size, bool client) {
    TRect rect = mHandle->GetNormalRect();
    const TRect frame = client ? mHandle->GetFrame() : TRect();
    rect.SetWidth(size.width + frame.left + frame.right);
    rect.SetHeight(size.height + frame.top + frame.bottom);
    SetRect(rect, false);
}

TRect WindowImpl::GetRoom() const {
    if (const SystemWindow* const parent = mHandle->GetParent())
        return {0, 0, parent->GetClientWidth(), parent->GetClientHeight()};
    // Judged by the normal rectangle, so a minimised window gets the monitor it will return to.
    return ShownOn().GetWorkAreaUnder(mHandle->GetNormalRect());
}

void WindowImpl::FitSize(const Size& size) {
    const TRect room = GetRoom();
    const TRect frame = mHandle->GetFrame();
    TRect rect = mHandle->GetNormalRect();
    rect.SetWidth(std::min(size.width + frame.left + frame.right, room.GetWidth()));
    rect.SetHeight(std::min(size.height + frame.top + frame.bottom, room.GetHeight()));
    // Moves left and up by what sticks out, and never right or down. If the new right edge is 2000
    // in a room that ends at 1920, the window moves by -80.
    rect.Offset({std::min(room.right - rect.right, 0), std::min(room.bottom - rect.bottom, 0)});
    SetRect(rect, false);
}

void WindowImpl::BringIntoReach() {
    constexpr int32_t kGripWidth = 100, kGripHeight = 24;  // of the title bar
    const TRect room = GetRoom();
    TRect rect = mHandle->GetNormalRect();
    // Negative coordinates stand for no chosen place; GetState doesn't store them.
    if (!room.Contains(mHandle->GetMinimizedPosition())) mHandle->SetMinimizedPosition({-1, -1});
    const auto showsGrip = [&](const TRect& area) {
        // Enough of the title bar must lie in one area: 100 pixels of its width, or all of a
        // narrower window, with its top 24 pixels inside. A top-level window may meet this on any
        // monitor, a child only in its parent.
        const int32_t shown = std::min(rect.right, area.right) - std::max(rect.left, area.left);
        return shown >= std::min(kGripWidth, rect.GetWidth()) && rect.top >= area.top &&
               rect.top + kGripHeight <= area.bottom;
    };
    if (std::ranges::any_of(mHandle->GetParent() ? std::vector{room} : ShownOn().GetWorkAreas(), showsGrip)) return;
    // The upper left corner wins when the window is larger than the room: a width of 2000 in a
    // room from 0 to 1920 gives -80 first, then 0.
    const TPoint place = {std::max(std::min(rect.left, room.right - rect.GetWidth()), room.left),
                          std::max(std::min(rect.top, room.bottom - rect.GetHeight()), room.top)};
    rect.Offset(place - rect.GetTopLeft());
    mHandle->SetNormalRect(rect);
}

void WindowImpl::GetState(WindowStateRecord& record) const {
    const uint32_t style = mHandle->GetStyle();
    const TRect rect = mHandle->GetNormalRect();
    const TRect frame = mHandle->GetFrame();
    record.state = !mHandle->IsVisible() ? WindowStateRecord::kHidden
                   : IsMaximized()       ? WindowStateRecord::kMaximized
                   : IsMinimized()       ? WindowStateRecord::kMinimized
                                         : WindowStateRecord::kNormal;
    // The place is that of the outer rectangle while the size is that of the client area. SetState
    // relies on the same mix.
    record.left = rect.left;
    record.top = rect.top;
    record.width = std::max(0, rect.GetWidth() - frame.left - frame.right);
    record.height = std::max(0, rect.GetHeight() - frame.top - frame.bottom);
    const TPoint minimized = mHandle->GetMinimizedPosition();
    // Without a chosen place the record keeps what it held before.
    if (minimized.x >= 0 || minimized.y >= 0) {
        record.minimizedLeft = minimized.x;
        record.minimizedTop = minimized.y;
    }
    const auto layer = [](const SystemWindow* window) {
        const uint32_t bits = window->GetStyle();
        if (bits & SystemWindow::kDocument) return WindowStateRecord::kMdiChild;
        if (bits & SystemWindow::kTool)
            return bits & SystemWindow::kPassive ? WindowStateRecord::kPassiveToolWindow
                                                 : WindowStateRecord::kToolWindow;
        return bits & SystemWindow::kTopmost ? WindowStateRecord::kTopmost : WindowStateRecord::kOrdinary;
    };
    record.layer = layer(mHandle);
    // Counts the windows of the same layer directly in front, as siblings are listed from front to
    // back; one of another layer starts the count again. Behind two topmost windows a third gets
    // 2, but 0 if an ordinary one lies between. Ordinary windows get 0 at once.
    record.zPosition = 0;
    if (record.layer == WindowStateRecord::kOrdinary) return;
    const auto& siblings =
        style & SystemWindow::kChild ? mHandle->GetParent()->GetChildren() : platform::Desktop::Get().GetTopLevels();
    for (const SystemWindow* window : siblings) {
        if (window == mHandle) break;
        record.zPosition = layer(window) == record.layer ? record.zPosition + 1 : 0;
    }
}

void WindowImpl::SetState(const WindowStateRecord& stored) {
    const WindowStateRecord record = LimitToScreen(stored);
    constexpr int32_t kNotPlaced = WindowStateRecord::kNotPlaced;
    TRect rect = mHandle->GetNormalRect();
    // Both coordinates must be stored, or the window stays where it is. Likewise a size that isn't
    // positive leaves the present one.
    if (record.left > kNotPlaced && record.top > kNotPlaced)
        rect.Offset(TPoint{record.left, record.top} - rect.GetTopLeft());
    const TRect frame = mHandle->GetFrame();
    if (record.width > 0) rect.SetWidth(record.width + frame.left + frame.right);
    if (record.height > 0) rect.SetHeight(record.height + frame.top + frame.bottom);
    if (record.minimizedLeft > kNotPlaced && record.minimizedTop > kNotPlaced) {
        mHandle->SetMinimizedPosition({record.minimizedLeft, record.minimizedTop});
    }
    mHandle->SetNormalRect(rect);
    // Reads the normal rectangle just set, so it has to follow. The state comes last, so that a
    // maximised window already knows where to return.
    BringIntoReach();
    switch (record.state) {
        case WindowStateRecord::kHidden: mHandle->Show(false); return;
        case WindowStateRecord::kNormal: mHandle->SetState(WindowState::kNormal); break;
        case WindowStateRecord::kMinimized: mHandle->SetState(WindowState::kMinimized); break;
        case WindowStateRecord::kMaximized: mHandle->SetState(WindowState::kMaximized); break;
        // An unknown state still gets its place, but visibility and state stay as they are.
        default: return;
    }
    // The change of state sends messages, and a handler may have destroyed the window.
    if (mHandle) mHandle->Show(true);
}

}  // namespace ZA::UIA
