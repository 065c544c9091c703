/*
 * Runs the window system inside the program: it takes input events from the display, decides which
 * window each concerns, and queues messages that Dispatch delivers. NextMessage is the heart of
 * it, and modal dialogs run it nested through RunWhile. Capture, focus, activation, stacking and
 * the stack of modal dialogs are shared state kept here, mostly as plain pointers, which Forget
 * and Remove clear before a window goes. Sending a message can run any handler, even one that
 * destroys windows or changes this state, so the code sets its own state first and checks again
 * afterwards. Buried objects are deleted only when the outermost Hold ends.
 */
#include "uia/display/Desktop.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "uia/display/FrameDrag.h"
#include "uia/display/Look.h"
#include "uia/display/MdiClient.h"
#include "uia/display/MenuText.h"
#include "uia/display/MenuTracker.h"
#include "uia/display/VirtualKey.h"
#include "uia/display/dialogs/Dialogs.h"
#include "uia/display/sdl/SdlDisplay.h"

namespace platform {

using Part = SystemWindow::Part;

namespace {

// One for the whole desktop, as there is one pointer. Forget tells it when its window is hidden or
// destroyed.
FrameDrag frameDrag;

// Counts the window itself as inside and follows parents only, not owners. Null is inside nothing,
// so callers needn't test the pointer.
bool IsInside(const SystemWindow* window, const SystemWindow& outer) {
    for (; window; window = window->GetParent()) {
        if (window == &outer) return true;
    }
    return false;
}

}  // namespace

Desktop& Desktop::Get() {
    static Desktop desktop;
    return desktop;
}

// Starts over with input: queue, keys, buttons and focus belong to the old display, and
// mFocusedNative may point to one of its windows. The old display goes last, after these are
// cleared.
void Desktop::SetDisplay(std::unique_ptr<Display> display) {
    mQueue.clear();
    mQuit = mIsToldToEnd = false;
    mCursor = nullptr;
    mFocusedNative = nullptr;
    mAppActive = false;
    mHeldButtons = 0;
    mPressedKeys.clear();
    mKeyTranslated = true;
    mLastPress = {};
    mDisplay = std::move(display);
}

Display& Desktop::GetDisplay() {
    if (!mDisplay) mDisplay = MakeSdlDisplay();
    return *mDisplay;
}

void Desktop::Leave() {
    // What a destructor buries follows it.
    while (mDepth == 1 && !mGraveyard.empty()) {
        // The list is taken out before it is walked, since a destructor may bury more and so add
        // to it. The depth stays at 1 meanwhile, so a Hold taken by a destructor is a nested one
        // and doesn't start a second round.
        for (const auto& remove : std::exchange(mGraveyard, {})) remove();
    }
    --mDepth;
}

// --- The loop

bool Desktop::NextMessage(Message& message, bool wait) {
    Display& display = GetDisplay();
    for (;;) {
        // Taken anew in each pass, so that what the last pass buried can be deleted between passes
        // when no outer Hold exists.
        const Hold hold;
        if (mQuit) return false;
        if (!mQueue.empty()) {
            message = std::move(mQueue.front());
            mQueue.pop_front();
            // Stays false until Dispatch gets this key. If the caller uses the key up without
            // dispatching it, OnKey then drops the text that belongs to it.
            if (message.kind == MessageKind::kKeyDown) mKeyTranslated = false;
            return true;
        }
        InputEvent event;
        // Asked before each look at the input, since the focus may have changed since the last.
        display.SetTakesText(TakesText());
        if (display.NextEvent(event, 0)) {
            OnInput(event);
            if (!mQueue.empty()) continue;
            message = {};  // nobody's, but what a nested loop waits for may have happened
            return true;
        }
        // A request to end waits until the modal dialogs are gone; OnInput and RunModal close them
        // one at a time.
        if (mIsToldToEnd && mModals.empty() && GetMainWindow()) {
            message = {};
            const bool wasGrabbed = mGrab;
            CancelModes();
            // mIsToldToEnd is still set, so a later pass goes on from here.
            if (wasGrabbed) return true;  // a menu's own loop ends first, and takes the menu away
            mIsToldToEnd = false;
            AskToClose(*GetMainWindow());
            // The main window is still there, so the user or the program declined.
            if (GetMainWindow()) display.OnEndRefused();
            return true;
        }
        UpdateAppActive();
        ShowForeignMessages();
        // The signed difference survives the wrap of the clock: a tick due at 0xFFFFFFFF is seen
        // as passed when the time is 5.
        if (mTimerPeriod > 0 && int32_t(display.GetTime() - mNextTick) >= 0) {
            // Missed ticks are dropped, not made up for. With a period of 50, a tick due at 1000
            // and a clock at 1200, the next one is due at 1201 instead of 1050.
            mNextTick = std::max(mNextTick + uint32_t(mTimerPeriod), display.GetTime() + 1);
            // A copy, because the callback may call SetTimer and replace the function that is
            // running.
            const auto callback = mTimerCallback;
            callback();
            message = {};
            message.kind = MessageKind::kTimer;
            return true;
        }
        // Painting waits until queue, input and timer have nothing left, and what it brings about
        // is looked at before the picture is presented.
        if (PaintPending()) continue;
        Present();
        // The first picture since RunModal cleared this; IsUnseen measures from here.
        if (!mShownAt) mShownAt = display.GetTime();
        if (!wait) return false;
        // Waits no longer than until the next tick, or with -1 without a limit when no timer runs.
        const int32_t timeout = mTimerPeriod > 0 ? std::max(0, int32_t(mNextTick - display.GetTime())) : -1;
        if (!display.NextEvent(event, timeout)) continue;
        OnInput(event);
        if (!mQueue.empty()) continue;
        message = {};
        return true;
    }
}

void Desktop::Dispatch(Message& message) {
    SystemWindow* const window = message.window;
    // Messages without a window only wake the caller, and end here.
    if (!window || window->IsDestroyed()) return;
    const Hold hold;
    if (message.kind != MessageKind::kKeyDown) {
        if (!window->Send(message) && message.kind == MessageKind::kMouseWheel) {
            // What a window has no use for may scroll what it lies in.
            for (SystemWindow* outer = window; (outer = outer->GetParent()) && !outer->IsDestroyed();) {
                message.x += outer->GetClientRect().left - outer->GetRect().left;
                if (outer->Send(message)) break;
            }
        }
        return;
    }
    // The key went the usual way, so text that follows it is welcome again.
    mKeyTranslated = true;
    const uint32_t modifiers = GetDisplay().GetModifiers();
    const int32_t key = message.number;
    const bool isLetter = key >= 'A' && key <= 'Z';
    const bool isControl = key == kBackspace || key == kTab || key == kEnter || key == kEscape;
    // The display's text events aren't relied on for control characters; they are made here.
    // Ctrl+C gives 'C' - 'A' + 1 = 3. With Alt down none is made.
    if (!(modifiers & kAltDown) && (isControl || (isLetter && modifiers & kCtrlDown))) {
        Message character;
        character.kind = MessageKind::kChar;
        character.window = window;
        character.number = isLetter ? key - 'A' + 1 : key;
        // At the front, so that the character follows its own key before anything typed later.
        mQueue.push_front(character);
    }
    if (!window->Send(message)) DefaultKey(message);
}

// Works until nothing is queued, due or left to paint, without waiting. An empty function means
// plain Dispatch.
void Desktop::RunPending(const std::function<void(Message&)>& deliver) {
    Message message;
    while (NextMessage(message, false)) deliver ? deliver(message) : Dispatch(message);
}

void Desktop::RunWhile(const std::function<bool()>& condition) {
    // Makes the passes of the loop nested ones, so nothing buried in them is deleted before the
    // loop ends. Callers up the stack may still use those objects.
    const Hold hold;
    Message message;
    while (condition() && GetMessage(message)) Dispatch(message);
}

// There is one timer: a new call replaces it, and a period of 0 or less stops it.
void Desktop::SetTimer(int32_t period, std::function<void()> callback) {
    mTimerPeriod = period;
    mTimerCallback = std::move(callback);
    if (period > 0) mNextTick = GetDisplay().GetTime() + uint32_t(period);
}

// Returns when done turns true or the dialog is destroyed. done is a reference that is read before
// each message, so it must outlive the call and be set by some handler within the loop.
void Desktop::RunModal(SystemWindow& dialog, const bool& done) {
    IgnoreHeldKeys();
    // Has to precede Activate, which would otherwise find the dialog blocked by the one below it.
    mModals.push_back(&dialog);
    mShownAt.reset();
    Activate(&dialog);  // until now another dialog may have blocked it
    RunWhile([&] { return !done && !dialog.IsDestroyed(); });
    mShownAt.reset();
    // Forget may have removed it already. Only the address is used, since the dialog may no longer
    // exist.
    std::erase(mModals, &dialog);
    // Hands a request to end on to the next dialog below, whose own loop does the same.
    if (mIsToldToEnd) CloseTopDialog();
}

void Desktop::CloseTopDialog() {
    if (!mModals.empty()) AskToClose(*mModals.back());
}

bool Desktop::IsUnseen(uint32_t time) const {
    constexpr int32_t kGlance = 250;
    // Nothing is seen before the first picture. With one at 1000, a press at 1200 is too early and
    // one at 1250 counts.
    return !mModals.empty() && (!mShownAt || int32_t(time - *mShownAt) < kGlance);
}

bool Desktop::IsBlocked(const SystemWindow& window) const {
    if (mModals.empty()) return false;
    // Walks outward over parents, and over owners where there is no parent. So the top dialog, its
    // controls and the windows it owns stay usable, while dialogs below it are blocked.
    for (const SystemWindow* w = &window; w; w = w->mParent ? w->mParent : w->mOwner) {
        if (w == mModals.back()) return false;
    }
    return true;
}

// --- Focus and activation

void Desktop::Activate(SystemWindow* topLevel) {
    if (topLevel == mActive ||
        (topLevel && (topLevel->mDestroying || topLevel->mStyle & (SystemWindow::kPassive | SystemWindow::kMenu))))
        return;
    // Whoever tries to activate a blocked window gets the top dialog instead, which may be active
    // already; hence the second comparison.
    if (topLevel && IsBlocked(*topLevel)) topLevel = mModals.back();
    if (topLevel == mActive) return;
    const Hold hold;
    // Changed before any message is sent, so that handlers see the new state.
    SystemWindow* const before = std::exchange(mActive, topLevel);
    if (before && !before->mDestroying) {
        before->FrameChanged();
        before->Send(MessageKind::kDeactivated);
    }
    // The handler of kDeactivated may have activated another window, and that call has then done
    // the rest.
    if (!topLevel || mActive != topLevel) return;
    Raise(*topLevel);
    topLevel->FrameChanged();
    // A window without pixels of its own is drawn into its host's, so the host's native window
    // needs the keyboard.
    SystemWindow* const pixels = topLevel->mNative ? topLevel : topLevel->mHost;
    if (pixels && pixels->mNative.get() != mFocusedNative) pixels->mNative->Activate();
    topLevel->Send(MessageKind::kActivated);
    // The handler may have chosen another window or set the focus itself. SetFocus also comes
    // through here with the focus already in place.
    if (mActive != topLevel || topLevel->mDestroying || IsInside(mFocus, *topLevel)) return;
    // The focus returns to where it last was in this window, else to the active document, else to
    // the document area, else to the window itself.
    SystemWindow* focus = topLevel->mLastFocus;
    if (!focus && topLevel->mMdiClient) {
        focus = topLevel->mMdiClient->GetActive();
        if (!focus) focus = topLevel->mMdiClient->GetWindow();
    }
    SetFocus(focus ? focus : topLevel);
}

void Desktop::SetFocus(SystemWindow* window) {
    if (window == mFocus || (window && window->mDestroying)) return;
    const Hold hold;
    SystemWindow* const before = std::exchange(mFocus, window);
    if (window) {
        SystemWindow* const top = window->GetTopLevel();
        // Remembered for a hidden window too, so that it gets this focus when it is activated
        // later.
        top->mLastFocus = window;
        // mFocus is already set, so Activate finds it inside the window and leaves it there.
        if (top->mVisible) Activate(top);
    }
    if (before && !before->mDestroying) before->Send(MessageKind::kFocusLost);
}

void Desktop::SetCapture(SystemWindow* window) {
    if (window == mCapture) return;
    SystemWindow* const before = std::exchange(mCapture, window);
    SystemWindow* const top = window ? window->GetTopLevel() : nullptr;
    SystemWindow* const pixels = !top || top->mNative ? top : top->mHost;
    // The display has to report the pointer outside the window as well, which it does for a native
    // window, not for a part of one.
    GetDisplay().CapturePointer(pixels ? pixels->mNative.get() : nullptr);
    // Only a window that loses the capture to another is told. One that gives it up, or from which
    // ReleaseCapture takes it, gets no message.
    if (before && window) before->Send(MessageKind::kCaptureLost);
}

bool Desktop::ReleaseCapture() {
    SetCapture(nullptr);
    return true;
}

void Desktop::SetGrab(InputGrab* grab) {
    if (grab == mGrab) return;
    // The new grab is in place before the old one hears of it, so the old one can't end it by
    // mistake. A grab that ends with null isn't told.
    InputGrab* const before = std::exchange(mGrab, grab);
    if (grab) IgnoreHeldKeys();
    if (before && grab) before->OnCancelled();
    SystemWindow* const top = mActive;
    SystemWindow* const pixels = !top || top->mNative ? top : top->mHost;
    GetDisplay().CapturePointer(grab && pixels ? pixels->mNative.get() : nullptr);
}

void Desktop::CancelModes() {
    // Each mode is taken out before its holder is told, so a handler that cancels again finds
    // nothing left to do.
    if (InputGrab* const grab = std::exchange(mGrab, nullptr)) grab->OnCancelled();
    SystemWindow* const captured = std::exchange(mCapture, nullptr);
    if (captured) {
        GetDisplay().CapturePointer(nullptr);
        captured->Send(MessageKind::kCancelMode);
    }
    // The window with the capture has had this message already.
    if (mFocus && mFocus != captured) mFocus->Send(MessageKind::kCancelMode);
}

// Keeps an edit alive while something else takes the focus: a window that answers kTextWanted is
// remembered and gets the focus back at the end. Without one, running modes are cancelled as
// usual.
Desktop::KeptEdit::KeptEdit() {
    Desktop& desktop = Get();
    if (desktop.mFocus && desktop.mFocus->Send(MessageKind::kTextWanted))
        mWindow = desktop.mFocus;
    else
        desktop.CancelModes();
    ++desktop.mKeptEdits;
}

Desktop::KeptEdit::~KeptEdit() {
    --Get().mKeptEdits;
    if (mWindow && !mWindow->IsDestroyed()) Get().SetFocus(mWindow);
}

// The desktop tells of its own windows one by one; only when none has the keyboard is the program left.
void Desktop::UpdateAppActive() {
    // NextMessage gets here only when no input waits. When the focus moves between two windows of
    // the program, the loss and the gain have then both arrived, and nothing is announced.
    const bool active = mFocusedNative != nullptr;
    if (active == mAppActive) return;
    mAppActive = active;
    if (!active) CancelModes();  // the button may go up over another program, which wouldn't tell
    // A copy, because handlers may open, close or restack windows.
    const std::vector<SystemWindow*> topLevels = mTopLevels;
    for (SystemWindow* window : topLevels) {
        Message message;
        message.kind = MessageKind::kAppActivated;
        message.flag = active;
        if (!window->mDestroyed && !(window->mStyle & SystemWindow::kMenu)) window->Send(message);
    }
}

SystemWindow* Desktop::GetMainWindow() const {
    // The frontmost one, as the list runs from front to back.
    for (SystemWindow* window : mTopLevels) {
        if (window->mStyle & SystemWindow::kDesktopFrame && window->mVisible) return window;
    }
    return nullptr;
}

// --- Windows

void Desktop::Add(SystemWindow& window) {
    // Children and top-level windows are kept alike, with the frontmost first.
    auto& siblings = window.mParent ? window.mParent->mChildren : mTopLevels;
    siblings.insert(siblings.begin(), &window);
    Raise(window);
}

void Desktop::Raise(SystemWindow& window) {
    auto& siblings = window.mParent ? window.mParent->mChildren : mTopLevels;
    const auto at = std::find(siblings.begin(), siblings.end(), &window);
    if (at == siblings.end()) return;
    // Menus stay above topmost windows, those above the others.
    const auto layer = [](const SystemWindow* w) {
        return w->mStyle & SystemWindow::kMenu ? 2 : w->mStyle & SystemWindow::kTopmost ? 1 : 0;
    };
    auto place = siblings.begin();
    while (place != at && layer(*place) > layer(&window)) ++place;
    if (place != at) {
        // Moves the window forward and keeps the order of those it passes. With menu, topmost, A
        // and B, raising B gives menu, topmost, B and A.
        std::rotate(place, at, at + 1);
        window.FrameChanged();
        // Only for the very front; below a menu or topmost window it isn't sent.
        if (place == siblings.begin()) window.Send(MessageKind::kToTop);
    }
    if (window.mParent) return;
    // What belongs to the window stays above it.
    std::vector<SystemWindow*> owned;
    // Gathered first, because raising them reorders the list that is being walked.
    for (SystemWindow* other : mTopLevels) {
        if (other->mOwner == &window && !other->mDestroying) owned.push_back(other);
    }
    // From the rearmost to the frontmost, so that they keep their order among each other. Each
    // call raises in turn what that window owns.
    for (auto other = owned.rbegin(); other != owned.rend(); ++other) Raise(**other);
}

// Hidden or destroyed windows have no part in the input.
void Desktop::Forget(SystemWindow& window) {
    frameDrag.Forget(window);
    if (IsInside(mHover, window)) mHover = nullptr;
    if (IsInside(mCapture, window)) {
        // What is inside the window counts too: hiding a panel takes the capture from its
        // controls.
        SystemWindow* const before = std::exchange(mCapture, nullptr);
        GetDisplay().CapturePointer(nullptr);
        if (!before->mDestroying) before->Send(MessageKind::kCaptureLost);
    }
    if (IsInside(mLastPress.window, window)) mLastPress.window = nullptr;
    // Any top-level window may remember a focus within this one, and the pointer would outlive it.
    for (SystemWindow* top : mTopLevels) {
        if (IsInside(top->mLastFocus, window)) top->mLastFocus = nullptr;
    }
    const bool hadFocus = IsInside(mFocus, window);
    if (hadFocus) {
        SystemWindow* const before = std::exchange(mFocus, nullptr);
        if (!before->mDestroying) before->Send(MessageKind::kFocusLost);
    }
    // For a document, the MDI client decides what comes next. Otherwise the parent takes the
    // focus, unless the handler of kFocusLost has set it already.
    if (window.mStyle & SystemWindow::kDocument && window.mParent->mMdiClient) {
        window.mParent->mMdiClient->DocumentHidden(window);
    } else if (hadFocus && window.mParent && !window.mParent->mDestroying && !mFocus) {
        SetFocus(window.mParent);
    }
    if (mActive != &window) return;
    // The owner comes first, then the frontmost visible window that can be activated and isn't
    // blocked. Without one, nothing is active.
    SystemWindow* next = window.mOwner && window.mOwner->mVisible ? window.mOwner->GetTopLevel() : nullptr;
    for (size_t i = 0; !next && i < mTopLevels.size(); ++i) {
        SystemWindow* const other = mTopLevels[i];
        const bool fits = other != &window && other->mVisible && !other->mDestroying &&
                          !(other->mStyle & (SystemWindow::kPassive | SystemWindow::kMenu));
        if (fits && !IsBlocked(*other)) next = other;
    }
    mActive = nullptr;
    // Sent here, because mActive is already null and Activate finds no window before the next.
    if (!window.mDestroying) window.Send(MessageKind::kDeactivated);
    // Before Activate: while this window is still the top dialog, the next one counts as blocked
    // and the activation would be turned back to it.
    std::erase(mModals, &window);
    Activate(next);
}

// Cuts every link that the desktop holds to the window, then buries it. Callers up the stack may
// go on using the object until the outermost Hold ends.
void Desktop::Remove(SystemWindow& window) {
    Forget(window);
    if (window.mStyle & SystemWindow::kDocument && window.mParent->mMdiClient)
        std::erase(window.mParent->mMdiClient->mNumbered, &window);
    std::erase(window.mParent ? window.mParent->mChildren : mTopLevels, &window);
    // Messages hold a plain pointer, which would later be dispatched to a deleted window.
    std::erase_if(mQueue, [&](const Message& m) { return m.window == &window; });
    for (SystemWindow* other : mTopLevels) {
        if (other->mHost == &window) other->mHost = nullptr;
    }
    Bury(&window);
}

// Whether this part of the host may lie under a window with pixels of its own, such as a tool across its edge.
bool Desktop::IsCovered(const SystemWindow& host, const SystemWindow& part) const {
    return std::ranges::any_of(mTopLevels, [&](const SystemWindow* other) {
        // The host and the owners below it can't cover what lies on the host.
        for (const SystemWindow* below = &host; below; below = below->mOwner)
            if (below == other) return false;
        return other != &part && other->mNative && other->IsSeen() && other->mRect.Intersects(part.mRect);
    });
}

// A top-level window is drawn into the pixels of the window it belongs to as long as it lies inside them; else the
// desktop gives it pixels of its own. So it does for a menu or dialog that would be covered there.
void Desktop::PlaceNative(SystemWindow& window) {
    // Children are drawn by their parents, and a hidden window gets its place when it is shown.
    if (window.mParent || !window.mVisible) return;
    SystemWindow* host = nullptr;
    if (window.mOwner && !(window.mStyle & SystemWindow::kDesktopFrame)) {
        SystemWindow* const owner = window.mOwner->GetTopLevel();
        host = owner->mNative ? owner : owner->mHost;
        if (host && !host->IsSeen()) host = nullptr;
        const bool fits = host && window.mRect.GetWidth() <= host->mRect.GetWidth() &&
                          window.mRect.GetHeight() <= host->mRect.GetHeight();
        // Where the desktop chooses the places, a window that leaves the main one would be anywhere.
        const bool staysInside = host && !GetDisplay().PlacesWindows() && !(window.mStyle & SystemWindow::kMenu) &&
                                 (fits || !(window.mStyle & SystemWindow::kDialog));
        if (staysInside) {
            const TRect& room = host->mRect;
            // The upper left corner wins. In a room from 0 to 800, a window 200 wide at 700 moves
            // to 600, and one 900 wide goes to 0.
            const TPoint place = {
                std::max(std::min(window.mRect.left, room.right - window.mRect.GetWidth()), room.left),
                std::max(std::min(window.mRect.top, room.bottom - window.mRect.GetHeight()), room.top)};
            if (const TPoint by = place - window.mRect.GetTopLeft(); by != TPoint{0, 0}) {
                TRect rect = window.mRect;
                rect.Offset(by);
                return window.SetRect(rect);  // which comes back here
            }
        } else if (host && Intersection(window.mRect, host->mRect) != window.mRect) {
            host = nullptr;
        }
        if (host && window.mStyle & (SystemWindow::kMenu | SystemWindow::kDialog) && IsCovered(*host, window))
            host = nullptr;
    }
    // Nothing to do if it already lies in that host, or has pixels of its own and needs them.
    if (host ? window.mHost == host : window.mNative != nullptr) return;

    // Marks the old pixels as changed before the link is cut; the second call, after the switch,
    // marks the new ones.
    window.FrameChanged();
    window.mHost = host;
    if (host) {
        // The native window that has the keyboard is about to go. Left as it is, the pointer would
        // dangle; set to null, the program would seem to have been left.
        if (mFocusedNative == window.mNative.get()) mFocusedNative = host->mNative.get();
        // Windows drawn into this one move on with it, as its pixels end here.
        for (SystemWindow* other : mTopLevels) {
            if (other->mHost == &window) other->mHost = host;
        }
        window.mNative.reset();
        window.FrameChanged();
        return;
    }
    uint32_t style = window.mStyle & SystemWindow::kDesktopFrame ? NativeWindow::kFramed : NativeWindow::kTool;
    if (window.mStyle & SystemWindow::kSizing) style |= NativeWindow::kResizable;
    if (window.mStyle & SystemWindow::kMenu) style |= NativeWindow::kMenu;
    if (window.mStyle & SystemWindow::kTopmost) style |= NativeWindow::kTopmost;
    SystemWindow* const owner = window.mOwner ? window.mOwner->GetTopLevel() : nullptr;
    NativeWindow* const ownerPixels = !owner           ? nullptr
                                      : owner->mNative ? owner->mNative.get()
                                      : owner->mHost   ? owner->mHost->mNative.get()
                                                       : nullptr;
    // Only a main frame without a given place leaves the choice to the desktop.
    const bool placed = window.mPlaced || !(window.mStyle & SystemWindow::kDesktopFrame);
    window.mNative = GetDisplay().MakeWindow(style, window.mRect, placed, ownerPixels);
    window.mNative->SetTitle(window.mTitle);
    if (window.mIcon.width > 0) window.mNative->SetIcon(window.mIcon);
    if (window.mStyle & SystemWindow::kDesktopFrame) {
        const SizeLimits limits = window.AskSizeLimits();
        window.mNative->SetMinimumSize(limits.minimumWidth, limits.minimumHeight + window.GetFrame().top);
        if (window.mState != WindowState::kNormal) window.mNative->SetState(window.mState);
        // The display never learned the normal rectangle of such a window. OnInput sets it when
        // the window first becomes normal.
        window.mWasMadeMaximised = window.mState == WindowState::kMaximized;
    }
    window.mNative->Show(true);
    // The display may have chosen another rectangle than the one asked for.
    window.ApplyRect(window.mNative->GetRect(), window.mState);
    window.FrameChanged();
}

// --- Input

SystemWindow* Desktop::FindByNative(const NativeWindow* native) const {
    for (SystemWindow* window : mTopLevels) {
        // Windows drawn into a host have no native window; without the first test, null would
        // match the first of them.
        if (native && window->mNative.get() == native) return window;
    }
    return nullptr;
}

// point: in the coordinates that the window's rectangle is in.
SystemWindow* Desktop::FindIn(SystemWindow& window, TPoint point, SystemWindow::Hit& hit) {
    if (!window.mVisible) return nullptr;
    // Point and rectangle are both in the parent's client area, or the screen's for a top-level
    // window, so the difference is relative to the window's corner.
    hit = window.HitTest(point - window.mRect.GetTopLeft());
    if (hit.part == Part::kNowhere) return nullptr;
    if (hit.part != Part::kClient) return &window;
    const TPoint inside = point - window.GetClientRect().GetTopLeft();
    for (SystemWindow* child : window.mChildren) {
        // Of its own, because a child that isn't hit would otherwise overwrite the result for this
        // window.
        SystemWindow::Hit childHit;
        if (SystemWindow* const found = FindIn(*child, inside, childHit)) {
            hit = childHit;
            return found;
        }
    }
    return &window;
}

SystemWindow* Desktop::FindAt(const NativeWindow* native, TPoint screen, SystemWindow::Hit& hit) {
    SystemWindow* pixels = FindByNative(native);
    if (!pixels || !pixels->mRect.Contains(screen)) {
        // While a button is held its window also reports what happens over others.
        for (SystemWindow* window : mTopLevels) {
            if (!window->mNative || !window->IsSeen() || !window->mRect.Contains(screen)) continue;
            pixels = window;
            break;
        }
    }
    if (!pixels || !pixels->mRect.Contains(screen)) return nullptr;
    // Windows drawn into these pixels lie above what the host shows, so they are asked first, from
    // front to back.
    for (SystemWindow* window : mTopLevels) {
        if (window->mHost != pixels) continue;
        if (SystemWindow* const found = FindIn(*window, screen, hit)) return found;
    }
    return FindIn(*pixels, screen, hit);
}

void Desktop::OnInput(const InputEvent& event) {
    switch (event.kind) {
        case InputKind::kPointerMoved: OnPointerMoved(event); break;
        case InputKind::kPointerLeft: Hover(nullptr, {}); break;
        case InputKind::kButton: OnButton(event); break;
        case InputKind::kWheel: OnWheel(event); break;
        case InputKind::kKey:
        case InputKind::kText: OnKey(event); break;
        case InputKind::kFocus: OnFocus(event); break;
        case InputKind::kFilesDropped: OnFilesDropped(event); break;
        case InputKind::kCloseRequest:
            if (SystemWindow* window = FindByNative(event.window)) AskToClose(*window);
            break;
        case InputKind::kEndRequest:
            // Only noted here. NextMessage asks the main window once no dialog is open.
            mIsToldToEnd = true;
            CloseTopDialog();  // else nobody would learn why it waits; the one below follows
            break;
        case InputKind::kMoved:
        case InputKind::kResized:
            if (SystemWindow* window = FindByNative(event.window)) {
                // A move brings no state, so the present one stays.
                const WindowState state = event.kind == InputKind::kMoved ? window->mState : WindowState(event.state);
                if (state == WindowState::kMinimized) {
                    // The rectangle isn't taken over, so the window keeps the one to return to.
                    window->mState = state;
                } else {
                    // Saved before ApplyRect puts the maximised rectangle in its place.
                    if (window->mState == WindowState::kNormal && state == WindowState::kMaximized)
                        window->mNormalRect = window->mRect;
                    window->ApplyRect(event.rect, state);
                    if (state == WindowState::kNormal && std::exchange(window->mWasMadeMaximised, false))
                        window->SetRect(window->mNormalRect);
                    window->FrameChanged();
                }
            }
            break;
        case InputKind::kExposed:
            if (SystemWindow* window = FindByNative(event.window)) window->FrameChanged();
            break;
        case InputKind::kNone: break;
    }
}

void Desktop::AskToClose(SystemWindow& window) {
    if (!IsBlocked(window)) window.Close();
}

void Desktop::Hover(SystemWindow* window, const SystemWindow::Hit& hit) {
    SystemWindow* const before = mHover;
    // A move within the same part and item changes nothing. Frame parts other than the title are
    // painted anew when the pointer enters or leaves them, and a window hears kMouseLeave only
    // when its client area is left.
    if (before && (before != window || before->mHoverPart != hit.part || before->mHoverItem != hit.item)) {
        const bool leftClient = before->mHoverPart == Part::kClient && (before != window || hit.part != Part::kClient);
        const bool redraw = before->mHoverPart != Part::kClient && before->mHoverPart != Part::kTitle;
        before->mHoverPart = Part::kNowhere;
        before->mHoverItem = -1;
        if (redraw) before->FrameChanged();
        if (leftClient) before->Send(MessageKind::kMouseLeave);
    }
    mHover = window;
    if (!window || (window->mHoverPart == hit.part && window->mHoverItem == hit.item)) return;
    window->mHoverPart = hit.part;
    window->mHoverItem = hit.item;
    if (hit.part != Part::kClient && hit.part != Part::kTitle) window->FrameChanged();
}

void Desktop::PushMouse(SystemWindow& window, MessageKind kind, const InputEvent& event, MouseAction action) {
    const TPoint point = window.ScreenToClient(event.point);
    Message message;
    message.kind = kind;
    message.window = &window;
    message.x = point.x;
    message.y = point.y;
    // The wheel's way or the button, depending on the kind.
    message.number = kind == MessageKind::kMouseWheel ? event.delta : event.button;
    message.action = action;
    // Only where the pointer is now matters, not each place it came through.
    if (kind == MessageKind::kMouseMove && !mQueue.empty() && mQueue.back().kind == kind &&
        mQueue.back().window == &window) {
        // Only the last message in the queue is replaced, so a move never passes a press or a
        // release that came after it.
        mQueue.back() = message;
    } else {
        mQueue.push_back(message);
    }
}

void Desktop::PushButton(SystemWindow& window, const InputEvent& event, MouseAction action) {
    PushMouse(window, MessageKind::kMouseButton, event, action);
    // A press marked isPutOff gets its effect only at the release, when it is known not to have
    // been a drag: a double click and a release follow, both at the point of the press.
    if (action != MouseAction::kRelease || !mLastPress.isPutOff || mLastPress.isDragged) return;
    if (&window != mCapture) return;  // what was pressed has lost the mouse meanwhile
    const TPoint way = event.point - mLastPress.point;
    const bool isQuick = int32_t(event.time - mLastPress.time) < kClickTime;
    // With turnsAtOnce a movement may already have had its effect. A quick release is forgiven a
    // small way, a slow one none at all.
    if (mLastPress.turnsAtOnce && (isQuick ? IsDrag(way, kClickTime) : way != TPoint{})) return;
    InputEvent click = event;
    click.point = mLastPress.point;
    for (const MouseAction late : {MouseAction::kDoubleClick, MouseAction::kRelease})
        PushMouse(window, MessageKind::kMouseButton, click, late);
}

void Desktop::OnPointerMoved(const InputEvent& event) {
    // Noted before the grab or the capture takes the event, and never taken back until the next
    // press: returning to the starting point doesn't undo a drag.
    mLastPress.isDragged |= IsDrag(event.point - mLastPress.point, int32_t(event.time - mLastPress.time));
    if (mGrab) {
        mGrab->OnPointer(event);
        return;
    }
    if (mCapture) {
        // The capturing window gets all moves, wherever the pointer is, and no hover changes
        // meanwhile.
        PushMouse(*mCapture, MessageKind::kMouseMove, event);
        return;
    }
    SystemWindow::Hit hit;
    SystemWindow* const window = FindAt(event.window, event.point, hit);
    if (window && IsBlocked(*window)) {
        Hover(nullptr, {});
        ShowCursor(GetSystemCursor(CursorShape::kArrow));
        return;
    }
    Hover(window, hit);
    if (!window) return;
    if (hit.part == Part::kClient) {
        if (!window->Send(MessageKind::kSetCursor)) ShowCursor(GetSystemCursor(CursorShape::kArrow));
        // The window may have been destroyed while it answered.
        if (!window->mDestroyed) PushMouse(*window, MessageKind::kMouseMove, event);
        return;
    }
    CursorShape shape = CursorShape::kArrow;
    if (hit.part == Part::kEdge) {
        // Bits 1 and 4 are the upright sides, 2 and 8 the level ones, and a corner has two: 3 and
        // 12 lie on one diagonal, 6 and 9 on the other. Of the single edges, 1 and 4 size
        // sideways.
        const int32_t edges = hit.edges;
        shape = edges == 3 || edges == 12  ? CursorShape::kSizeNWSE
                : edges == 6 || edges == 9 ? CursorShape::kSizeNESW
                : edges & 5                ? CursorShape::kSizeWE
                                           : CursorShape::kSizeNS;
    }
    ShowCursor(GetSystemCursor(shape));
}

void Desktop::OnButton(const InputEvent& event) {
    if (event.pressed && IsUnseen(event.time)) {                   // it was meant for what lay there before
        // With a first picture at 1000, a press at 1200 is dropped and starts the time anew, so
        // one at 1400 is dropped too. The releases are dropped further down, as their buttons
        // never counted as held.
        if (mShownAt) mShownAt = std::max(*mShownAt, event.time);  // who taps on hasn't looked yet
        return;
    }
    // One button at a time: while a hand drags with one, another would drop what it holds or open a menu.
    int32_t others = mHeldButtons & ~event.button;
    if (others) others &= GetDisplay().GetButtons();  // one may have gone up unseen
    mHearsEveryButton = mHearsEveryButton && others;
    // A second button is ignored while the first is down, and a release counts only if its press
    // did, so every release that gets through has its press.
    if (event.pressed ? others && !mHearsEveryButton : !(mHeldButtons & event.button)) return;
    mHeldButtons = event.pressed ? others | event.button : others;
    // A menu may end with a press that it takes; the release then isn't for what lies behind it.
    const bool isTaken = mGrab || (!event.pressed && event.button == mGrabbedButton);
    // Remembers the press that went to the grab. Its release is then kept from the windows even if
    // the grab has ended by that time.
    mGrabbedButton = mGrab && event.pressed ? event.button : 0;
    if (mGrab) mGrab->OnPointer(event);
    if (isTaken) return;
    // A short way becomes a drag by the time it takes, also without a further move.
    const TPoint way = event.point - mLastPress.point;
    const auto since = int32_t(event.time - mLastPress.time);
    // The window hears of the drag by a move before it gets the release.
    if (!event.pressed && !mLastPress.isDragged && IsDrag(way, since)) OnPointerMoved(event);
    const auto action = [&](SystemWindow* window) {
        if (!event.pressed) {  // a drag is no click: whoever takes hold again at once wants to drag again
            if (mLastPress.isDragged) mLastPress.window = nullptr;
            return MouseAction::kRelease;
        }
        // The press before must not have been a double click itself, so three quick clicks are a
        // double and a single one, not two doubles.
        const bool isDouble = mLastPress.window == window && !mLastPress.isDouble &&
                              mLastPress.button == event.button && since <= kClickTime && !IsDrag(way);
        // The members not listed start afresh, so the new press is neither dragged nor put off.
        // Only the row is carried over.
        mLastPress = {window, event.button, event.point, event.time, isDouble, mLastPress.row};
        return isDouble ? MouseAction::kDoubleClick : MouseAction::kPress;
    };
    if (mCapture) {
        PushButton(*mCapture, event, action(mCapture));
        return;
    }
    SystemWindow::Hit hit;
    SystemWindow* const window = FindAt(event.window, event.point, hit);
    if (!window) return;
    if (IsBlocked(*window)) {
        // A click beside the dialog brings the dialog forward.
        if (event.pressed) Activate(mModals.back());
        return;
    }
    // Worked out before Activate, whose handlers may change the windows.
    const MouseAction what = action(window);
    if (event.pressed) {
        Activate(window->GetTopLevel());
        // The document around the clicked window becomes the active one, however deep the click
        // lies in it.
        for (SystemWindow* outer = window; outer; outer = outer->mParent) {
            if (outer->mStyle & SystemWindow::kDocument && !outer->mDestroying) {
                outer->mParent->mMdiClient->Activate(outer);
                break;
            }
        }
        // The activation may have destroyed it.
        if (window->mDestroyed) return;
    }
    if (hit.part == Part::kClient) {
        PushButton(*window, event, what);
    } else if (event.pressed) {
        PressFrame(*window, hit, event, what == MouseAction::kDoubleClick);
    }
}

void Desktop::PressFrame(SystemWindow& window, const SystemWindow::Hit& hit, const InputEvent& event, bool isDouble) {
    if (hit.part == Part::kMenuBar) {
        if (hit.item >= 0 && event.button == kLeftPointerButton) {
            MenuTracker::TrackBar(window, hit.item, false);
        } else if (window.mMaximizedDocument && event.button == kRightPointerButton) {
            // A maximised document has no title bar of its own in reach, so its system menu opens
            // from the menu bar.
            ShowSystemMenu(*window.mMaximizedDocument, event.point);
        }
        return;
    }
    if (event.button == kRightPointerButton && hit.part == Part::kTitle) {
        ShowSystemMenu(window, event.point);
        return;
    }
    if (event.button != kLeftPointerButton) return;
    if (isDouble && hit.part == Part::kTitle) {
        const bool minimized = window.mState == WindowState::kMinimized;
        // A minimised window can be restored even without a maximise box. The double click turns
        // normal into maximised, and both other states into normal.
        if (minimized || window.mStyle & SystemWindow::kMaximizeBox) {
            window.SetState(window.mState == WindowState::kNormal ? WindowState::kMaximized : WindowState::kNormal);
        }
        return;
    }
    frameDrag.Start(window, hit, event.point);
}

void Desktop::ShowSystemMenu(SystemWindow& window, TPoint screen) {
    // The window's own items share these numbers' range, so their ids must not be 0 to 4, or they
    // would be taken for no choice or for one of these.
    enum Item : int32_t { kRestore = 1, kMinimize, kMaximize, kCloseItem };
    SystemMenu menu;
    const auto add = [&](const char* text, int32_t id, bool enabled) {
        SystemMenu::Item& item = menu.items.emplace_back();
        item.text = text;
        item.id = id;
        item.disabled = !enabled;
    };
    const bool normal = window.mState == WindowState::kNormal;
    if (window.mStyle & SystemWindow::kMaximizeBox) {
        add("&Restore", kRestore, !normal);
        add("Mi&nimize", kMinimize,
            window.mStyle & SystemWindow::kMinimizeBox && window.mState != WindowState::kMinimized);
        add("Ma&ximize", kMaximize, window.mState != WindowState::kMaximized);
    }
    for (const SystemMenu::Item& own : window.mSystemMenu.items) {
        SystemMenu::Item& item = menu.items.emplace_back();
        item.text = own.text;
        item.id = own.id;
        item.separator = own.separator;
    }
    if (window.mStyle & SystemWindow::kCloseBox) {
        if (!menu.items.empty()) menu.items.emplace_back().separator = true;
        add("&Close", kCloseItem, true);
    }
    if (menu.items.empty()) return;
    const int32_t chosen = MenuTracker::Track(menu, window, {screen.x, screen.y, screen.x, screen.y});
    // Track runs a loop of its own, in which the window may have ended.
    if (chosen == 0 || window.mDestroyed) return;
    switch (chosen) {
        case kRestore: window.SetState(WindowState::kNormal); break;
        case kMinimize: window.SetState(WindowState::kMinimized); break;
        case kMaximize: window.SetState(WindowState::kMaximized); break;
        case kCloseItem: window.Close(); break;
        default: window.Send(MessageKind::kSystemCommand, chosen);
    }
}

void Desktop::OnWheel(const InputEvent& event) {
    if (mGrab) {
        mGrab->OnPointer(event);
        return;
    }
    SystemWindow::Hit hit;
    // The wheel goes to the window under the pointer, not to the one with the focus.
    SystemWindow* const window = mCapture ? mCapture : FindAt(event.window, event.point, hit);
    if (window && !IsBlocked(*window)) PushMouse(*window, MessageKind::kMouseWheel, event);
}

static Message MakeKeyMessage(MessageKind kind, SystemWindow* window, const InputEvent& event) {
    Message message;
    message.kind = kind;
    message.window = window;
    message.number = event.virtualKey;
    message.scanCode = event.scanCode;
    message.extended = event.extended;
    message.repeated = event.repeated;
    return message;
}

void Desktop::OnKey(const InputEvent& event) {
    if (event.kind == InputKind::kKey) {
        if (!event.pressed) {
            mPressedKeys.erase(event.virtualKey);
            // The main window hears of each release, whichever window has the keyboard and even
            // while a menu or a dialog is open.
            if (SystemWindow* const main = GetMainWindow())
                mQueue.push_back(MakeKeyMessage(MessageKind::kKeyReleased, main, event));
        } else if (!event.repeated) {
            mPressedKeys.insert(event.virtualKey);
        }
        // A repeat for which no press was noted comes from a key that was held before it was to
        // count, such as the one that opened a dialog. It is dropped until the key goes up.
        mKeyTranslated = !event.pressed || mPressedKeys.contains(event.virtualKey);
        if (!mKeyTranslated) {
            GetDisplay().SetTakesText(false);  // nor may an accent that it writes wait for the first letter
            return;
        }
    }
    if (mGrab) {
        if (event.kind == InputKind::kKey) mGrab->OnKey(event);
        mKeyTranslated = false;  // its text belongs to the menu
        return;
    }
    // Without an active window the keys would reach nobody, and the dialog could not be used from
    // the keyboard.
    if (!mActive && !mModals.empty()) Activate(mModals.back());
    SystemWindow* const window = mFocus ? mFocus : mActive;
    if (!window || IsBlocked(*window)) return;
    Message message;
    message.window = window;
    if (event.kind == InputKind::kText) {
        // The key of this text went to a menu, was ignored, or was used up by the caller of
        // NextMessage.
        if (!mKeyTranslated) return;
        message.kind = MessageKind::kChar;
        message.number = event.character;
        mQueue.push_back(message);
        return;
    }
    // Alt alone gives no message; with other keys it travels as the alt flag.
    if (event.virtualKey == kAltKey) return;
    message = MakeKeyMessage(event.pressed ? MessageKind::kKeyDown : MessageKind::kKeyUp, window, event);
    message.alt = GetDisplay().GetModifiers() & kAltDown;
    mQueue.push_back(message);
}

bool Desktop::TakesText() const {
    SystemWindow* const window = mFocus ? mFocus : mActive;
    return window && !mGrab && window->Send(MessageKind::kTakesText);
}

// What nobody wanted: keys that lead into the menu bar, and Escape in a dialog.
void Desktop::DefaultKey(const Message& message) {
    SystemWindow* const window = message.window;
    if (window->mDestroyed) return;
    SystemWindow* bar = window->GetTopLevel();
    if (message.number == kEscape && bar->mStyle & SystemWindow::kDialog) {
        // From the forms that fill it, it does what the close box does. Held after it ended an edit, it does nothing.
        if (!message.repeated) bar->Send(bar == window ? MessageKind::kCancel : MessageKind::kClose);
        return;
    }
    // From a tool window or a dialog without a menu bar, the keys lead to the main window's,
    // unless a modal dialog blocks it.
    if (!bar->mMenuBar) bar = GetMainWindow();
    if (!bar || !bar->mMenuBar || bar->mMenuBar->items.empty() || IsBlocked(*bar) || message.repeated) return;
    if (message.number == kF10) {
        MenuTracker::TrackBar(*bar, 0, true);
        return;
    }
    if (!message.alt) return;
    const auto& items = bar->mMenuBar->items;
    for (size_t i = 0; i < items.size(); ++i) {
        if (GetMnemonic(items[i].text) != message.number) continue;
        MenuTracker::TrackBar(*bar, int32_t(i), true);
        return;
    }
}

void Desktop::OnFocus(const InputEvent& event) {
    if (!event.pressed) {
        // The loss may be reported after another window's gain, and must not wipe that out.
        if (mFocusedNative == event.window) mFocusedNative = nullptr;
        return;
    }
    mFocusedNative = event.window;
    SystemWindow* const window = FindByNative(event.window);
    // While a menu is open, its own window may get the keyboard, and that must not change the
    // active window.
    if (!window || mGrab) return;
    // A window that is drawn inside these pixels may be the active one.
    if (mActive && (mActive == window || mActive->mHost == window)) return;
    Activate(window);
}

void Desktop::OnFilesDropped(const InputEvent& event) {
    SystemWindow::Hit hit;
    SystemWindow* window = FindAt(event.window, event.point, hit);
    while (window && !window->mAcceptsFiles) window = window->mParent;
    if (!window || IsBlocked(*window)) return;
    const TPoint point = window->ScreenToClient(event.point);
    Message message;
    message.kind = MessageKind::kFilesDropped;
    message.x = point.x;
    message.y = point.y;
    message.paths = event.paths;
    // Sent at once instead of queued, so the window handles the files before further input is
    // read.
    window->Send(message);
}

void Desktop::ShowCursor(const Cursor* cursor) {
    // Compares addresses only, so a Cursor that is changed in place isn't shown anew.
    if (cursor == mCursor) return;
    mCursor = cursor;
    GetDisplay().SetCursor(cursor);
}

void Desktop::ForgetCursor(const Cursor* cursor) {
    // Must come before the display frees its part, so that neither side goes on showing a cursor
    // that is gone.
    if (cursor == mCursor) ShowCursor(GetSystemCursor(CursorShape::kArrow));
    // Asks mDisplay directly, since GetDisplay would make a display just to forget a cursor.
    if (mDisplay) mDisplay->ForgetCursor(cursor);
}

}  // namespace platform
