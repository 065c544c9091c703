/*
 * Carries a window of the platform layer through its life: creation, showing, moving, painting and
 * destruction, with a client that is told of each step by message. Nearly every change ends in a
 * message to the client and in marking pixels as changed with the one shared Desktop. The client
 * may hide or destroy the window inside a message, so state is checked again after sending, and a
 * Desktop::Hold spans the steps that still touch the window afterwards. Drawing goes through a
 * buffer of the client area: invalid parts collect first, are handed over in one paint message,
 * and are then presented.
 */
#include "uia/display/SystemWindow.h"

#include <algorithm>

#include "gp/BinaryStream.h"
#include "gp/MemoryStorage.h"
#include "platform/Resources.h"
#include "uia/display/Desktop.h"
#include "uia/display/Look.h"
#include "uia/display/MdiClient.h"

namespace platform {

using ZA::UIA::Picture;

namespace {

// Sizes and places may come from files; what is beyond these ends in trouble with the desktop.
constexpr int32_t kMaxSize = 16384;
constexpr int32_t kMaxPosition = 32767;

// The size is kept from the clamped corner, not the far edge. A rect from -40000 to 100 is 40100
// wide and becomes -32767 to -16383, which is 16384 wide. Empty or inverted rects become 1 pixel
// wide or high.
TRect Tamed(const TRect& rect) {
    const int32_t left = std::clamp(rect.left, -kMaxPosition, kMaxPosition);
    const int32_t top = std::clamp(rect.top, -kMaxPosition, kMaxPosition);
    return {left, top, left + std::clamp(rect.GetWidth(), 1, kMaxSize),
            top + std::clamp(rect.GetHeight(), 1, kMaxSize)};
}

}  // namespace

SystemWindow::SystemWindow(const Params& params, WindowClient& client)
    : mClient(&client),
      mStyle(params.style),
      mRect(Tamed(params.rect)),
      mPlaced(params.placed),
      mTitle(params.title),
      mBackground(params.background ? params.background : uint32_t(look::kPit)) {
    (mStyle & kChild ? mParent : mOwner) = params.parent;
    mBuffer.SetAlpha((mStyle & kTranslucent) != 0);
}

// The client may already destroy the window while handling kCreated, and the result is null then.
// The flag is read after the client has run, so the object has to outlive its own Destroy.
SystemWindow* SystemWindow::Create(const Params& params, WindowClient& client) {
    const Desktop::Hold hold;
    auto* window = new SystemWindow(params, client);
    Desktop::Get().Add(*window);
    window->Send(MessageKind::kCreated);
    return window->mDestroyed ? nullptr : window;
}

// A client that handles kClose keeps the window open; an unhandled one leads to Destroy.
void SystemWindow::Close() {
    const Desktop::Hold hold;
    Desktop::Get().CancelModes();
    if (!Send(MessageKind::kClose)) Destroy();
}

void SystemWindow::Destroy() {
    // The client can call this again from inside kDestroyed or while the owned windows go; the
    // inner call must do nothing.
    if (mDestroying) return;
    mDestroying = true;
    const Desktop::Hold hold;
    Desktop& desktop = Desktop::Get();
    // Asked now, because hiding and removing the window below may change which one is active.
    const bool wasActive = desktop.GetActive() == this;
    Send(MessageKind::kDestroyed);

    // What belongs to the window goes first: dialogs and tools above it, then its children.
    for (bool found = true; found;) {
        // Each Destroy runs client code and changes the list, so the search starts over instead of
        // going on with a stale iterator. It ends because windows already being destroyed are
        // skipped.
        found = false;
        for (SystemWindow* other : desktop.GetTopLevels()) {
            if (other->mOwner != this || other->mDestroying) continue;
            other->Destroy();
            found = true;
            break;
        }
    }
    while (!mChildren.empty()) {
        SystemWindow* const child = mChildren.front();
        child->Destroy();
        // A child whose own Destroy is still running further up the stack returns at once and
        // stays in the list. Without taking it out here the loop would never end.
        if (!mChildren.empty() && mChildren.front() == child) mChildren.erase(mChildren.begin());
    }

    if (mVisible) Show(false);
    desktop.Remove(*this);
    mNative.reset();
    mMenuBar.reset();
    // Sent while the client is still set, since after the next line Send reaches nobody.
    Send(MessageKind::kGone);
    mClient = nullptr;
    mDestroyed = true;
    // An owner that is itself going down must not be activated again.
    if (wasActive && mOwner && !mOwner->mDestroying) desktop.Activate(mOwner);
}

bool SystemWindow::Send(Message& message) {
    // After kGone there is no client, and a message counts as not handled.
    if (!mClient) return false;
    const Desktop::Hold hold;
    message.window = this;
    return mClient->OnMessage(message);
}

bool SystemWindow::Send(MessageKind kind, int32_t number) {
    Message message;
    message.kind = kind;
    message.number = number;
    return Send(message);
}

SystemWindow* SystemWindow::GetTopLevel() {
    SystemWindow* window = this;
    while (window->mParent) window = window->mParent;
    return window;
}

// Every window on the way up must be visible. A top-level window without a native one of its own
// lies in its host's pixels, so the walk goes on there; with neither native window nor host it
// isn't seen.
bool SystemWindow::IsSeen() const {
    for (const SystemWindow* window = this; window;) {
        if (!window->mVisible || window->mDestroyed) return false;
        if (!window->mParent && window->mNative) return window->mState != WindowState::kMinimized;
        window = window->mParent ? window->mParent : window->mHost;
    }
    return false;
}

bool SystemWindow::IsActive() const {
    Desktop& desktop = Desktop::Get();
    // A document counts as active within its MDI client, even when its top-level window is not the
    // active one.
    if (mStyle & kDocument) return mParent && mParent->mMdiClient && mParent->mMdiClient->GetActive() == this;
    return desktop.GetActive() == this;
}

void SystemWindow::Show(bool visible, bool activate) {
    if (visible == mVisible || (visible && mDestroying)) return;
    const Desktop::Hold hold;
    Desktop& desktop = Desktop::Get();
    if (!visible) {
        // Marked while the window still counts as visible, before the flag changes.
        FrameChanged();
        mVisible = false;
        desktop.Forget(*this);
        if (mNative) mNative->Show(false);
        return;
    }
    mVisible = true;
    // The first showing reports the size even if it never changed, so the client always gets one
    // kSized by then.
    if (!mWasSized) {
        mWasSized = true;
        Send(MessageKind::kSized, int32_t(mState));
        // The client may have hidden or destroyed the window in answer to kSized.
        if (mDestroying || !mVisible) return;
    }
    if (!mParent) {
        desktop.PlaceNative(*this);
        if (mNative) mNative->Show(true);
    }
    Invalidate();
    FrameChanged();
    if (!activate) return;
    if (mStyle & kDocument) mParent->mMdiClient->Activate(this);
    if (!mParent && !(mStyle & (kPassive | kMenu))) desktop.Activate(this);
}

// The result holds four edge widths, not a place. With title bar and menu bar the top is 1 +
// kTitleHeight + kMenuBarHeight and the other sides are 1. With kDesktopFrame only the menu bar
// counts.
TRect SystemWindow::GetFrame(uint32_t style, bool hasMenuBar) {
    TRect frame;
    if (!(style & kDesktopFrame)) {
        if (style & (kTitleBar | kBorder)) frame = {1, 1, 1, 1};
        if (style & kTitleBar) frame.top += look::kTitleHeight;
    }
    if (hasMenuBar) frame.top += look::kMenuBarHeight;
    return frame;
}

TRect SystemWindow::GetClientRect() const {
    const TRect frame = GetFrame();
    TRect client{mRect.left + frame.left, mRect.top + frame.top, mRect.right - frame.right,
                 mRect.bottom - frame.bottom};
    // A window smaller than its frame gets an empty client area, never a negative one.
    client.right = std::max(client.left, client.right);
    client.bottom = std::max(client.top, client.bottom);
    return client;
}

// A child's place is relative to its parent's client area, so the corners add up. With the
// parent's client at 100, 50 and the child's at 10, 20, the point 5, 5 becomes 115, 75.
TPoint SystemWindow::ClientToScreen(TPoint point) const {
    for (const SystemWindow* window = this; window; window = window->mParent) {
        point += window->GetClientRect().GetTopLeft();
    }
    return point;
}

TPoint SystemWindow::ScreenToClient(TPoint point) const { return point - ClientToScreen({0, 0}); }

SizeLimits SystemWindow::AskSizeLimits() {
    SizeLimits limits;
    if (mStyle & kTitleBar) limits.minimumWidth = 100;
    Message message;
    message.kind = MessageKind::kQuerySizeLimits;
    message.limits = &limits;
    Send(message);
    // The minimum wins: a client that asks for at least 300 and at most 200 gets 300 for both.
    limits.maximumWidth = std::max(limits.maximumWidth, limits.minimumWidth);
    limits.maximumHeight = std::max(limits.maximumHeight, limits.minimumHeight);
    return limits;
}

void SystemWindow::SetRect(const TRect& rect) {
    const TRect tamed = Tamed(rect);
    // Once set it stays set; a mere change of size doesn't count as placing.
    mPlaced |= tamed.GetTopLeft() != mRect.GetTopLeft();
    if (mNative) mNative->SetRect(tamed);
    ApplyRect(tamed, mState);
}

// Takes the new place, tells the client of a new size and has everything drawn that this uncovers.
void SystemWindow::ApplyRect(const TRect& rect, WindowState state) {
    if (rect == mRect && state == mState) return;
    const Desktop::Hold hold;
    const bool sized = state != mState || rect.GetWidth() != mRect.GetWidth() || rect.GetHeight() != mRect.GetHeight();
    // The desktop corrects our guess at its title bar. Tool windows that went along would creep with every start.
    const bool corrected =
        state == WindowState::kMaximized && mState == state && rect.left == mRect.left && rect.Intersects(mRect);
    const TPoint moved = corrected ? TPoint{0, 0} : rect.GetTopLeft() - mRect.GetTopLeft();
    // Marks the old place before mRect changes; the call at the end marks the new one.
    if (!mNative) FrameChanged();
    mRect = rect;
    mState = state;
    if (!mParent && mVisible) {
        if (mNative) MoveHosted(moved);
        Desktop::Get().PlaceNative(*this);
    }
    if (sized) {
        Invalidate();
        if (mVisible) mWasSized = true;
        Send(MessageKind::kSized, int32_t(state));
    }
    if (!mDestroying) FrameChanged();
}

// Windows that lie in these pixels go along, and stay inside.
void SystemWindow::MoveHosted(TPoint by) {
    // A copy, because ApplyRect sends messages and clients may open or destroy windows meanwhile.
    const std::vector<SystemWindow*> topLevels = Desktop::Get().GetTopLevels();
    for (SystemWindow* window : topLevels) {
        if (window->mHost != this || window->mDestroyed) continue;
        TRect rect = window->mRect;
        rect.Offset(by);
        // In a host from 0 to 800, a window at 700 to 900 is 100 over and moves to 600 to 800. One
        // at 50 to 900 has only 50 of room on the left and ends at 0 to 850, so its top left
        // corner stays reachable.
        const int32_t overRight = std::max(0, rect.right - mRect.right);
        const int32_t overBottom = std::max(0, rect.bottom - mRect.bottom);
        rect.Offset({-std::min(overRight, std::max(0, rect.left - mRect.left)),
                     -std::min(overBottom, std::max(0, rect.top - mRect.top))});
        window->ApplyRect(rect, window->mState);
    }
}

void SystemWindow::SetNormalRect(const TRect& rect) {
    if (mState == WindowState::kNormal) {
        SetRect(rect);
    } else {
        mNormalRect = Tamed(rect);
    }
}

void SystemWindow::SetState(WindowState state) {
    if (state == mState) return;
    if (mStyle & kDocument) {
        mParent->mMdiClient->SetDocumentState(*this, state);
        return;
    }
    // Saved only when leaving the normal state, so going from maximized to minimized keeps the
    // place to return to.
    if (mState == WindowState::kNormal) mNormalRect = mRect;
    if (mNative && mStyle & kDesktopFrame) {
        mState = state;
        mNative->SetState(state);  // its new size is reported when the desktop has decided
        return;
    }
    // Without a desktop frame, minimizing just hides the window and leaves its rect alone.
    if (state == WindowState::kMinimized) {
        mState = state;
        Show(false);
        return;
    }
    TRect area = mHost ? mHost->mRect : Desktop::Get().GetDisplay().GetWorkAreaUnder(mRect);
    // Until the desktop has decided: what is fitted into the window meanwhile must not end below the screen.
    constexpr int32_t kLikelyTitleHeight = 32;
    if (mStyle & kDesktopFrame) area.top += kLikelyTitleHeight;
    const TRect rect = state == WindowState::kMaximized ? area : mNormalRect;
    if (mNative) mNative->SetRect(rect);
    ApplyRect(rect, state);
}

void SystemWindow::BringToTop() {
    if (mStyle & kDocument) {
        mParent->mMdiClient->Activate(this);
        return;
    }
    Desktop& desktop = Desktop::Get();
    desktop.Raise(*this);
    if (!mParent && mVisible && !(mStyle & (kPassive | kMenu))) desktop.Activate(this);
}

void SystemWindow::SetTitle(const std::string& title) {
    if (title == mTitle) return;
    mTitle = title;
    if (mNative) mNative->SetTitle(title);
    FrameChanged();
    // A maximized document also affects the frame of its top-level window, which must be drawn
    // anew.
    if (GetTopLevel()->mMaximizedDocument == this) GetTopLevel()->FrameChanged();
}

void SystemWindow::SetIcon(uint32_t id) {
    const auto data = FindResource("ICON", id);
    ZA::GP::MemoryStorage storage;
    if (data.empty() ||
        !storage.Attach(ZA::GP::IStorage::kRead, const_cast<uint8_t*>(data.data()), int64_t(data.size())))
        return;
    ZA::GP::BinaryStream stream(&storage);
    if (mIcon.ReadTga(stream, true) && mNative) mNative->SetIcon(mIcon);
}

void SystemWindow::SetMenuBar(SystemMenu* menu) {
    // The window owns its menu bar, and resetting to the same pointer would delete the menu it is
    // about to keep.
    if (menu == mMenuBar.get()) return;
    const int32_t before = GetFrame().top;
    mMenuBar.reset(menu);
    // Exchanging one menu for another leaves the client area as it was; only adding or removing
    // the bar changes its height.
    if (GetFrame().top != before) {
        Invalidate();
        Send(MessageKind::kSized, int32_t(mState));
    }
    FrameChanged();
}

void SystemWindow::Invalidate() { mDirty.Add({0, 0, GetClientWidth(), GetClientHeight()}); }

void SystemWindow::InvalidateRect(const TRect& rect) {
    mDirty.Add(Intersection(rect, {0, 0, GetClientWidth(), GetClientHeight()}));
}

void SystemWindow::Update() {
    PaintNow();
    Desktop::Get().Present();
}

void SystemWindow::PaintNow() {
    // An unseen window keeps its dirty area until it can be painted.
    if (mDirty.IsEmpty() || !IsSeen()) return;
    const Desktop::Hold hold;
    // Taken before the client draws, so what it invalidates while painting is kept for the next
    // round.
    mPaintRects = mDirty.Take();
    Send(MessageKind::kPaint);
    mPaintRects.clear();
}

// A change of the client size wipes the buffer, to 0 for translucent windows and to the background
// otherwise, so earlier drawing can't be relied on after it.
Picture& SystemWindow::GetBuffer() {
    const int32_t width = GetClientWidth();
    const int32_t height = GetClientHeight();
    if (mBuffer.width != width || mBuffer.height != height) {
        mBuffer.Resize(width, height, true);
        mBuffer.Clear(mStyle & kTranslucent ? 0 : mBackground);
    }
    return mBuffer;
}

void SystemWindow::BufferChanged(const TRect& rect) {
    TRect outer = Intersection(rect, {0, 0, GetClientWidth(), GetClientHeight()});
    // From client coordinates to those of the whole window: the offset is the frame's left and top
    // width.
    outer.Offset(GetClientRect().GetTopLeft() - mRect.GetTopLeft());
    Desktop::Get().MarkChanged(*this, outer);
}

void SystemWindow::FrameChanged() { Desktop::Get().MarkChanged(*this, {0, 0, mRect.GetWidth(), mRect.GetHeight()}); }

}  // namespace platform
