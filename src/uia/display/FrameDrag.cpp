/*
 * Carries out what a press on a window's frame begins: moving, sizing or holding a button. Start
 * remembers the window and grabs the input, after which pointer and key events arrive here until
 * Finish gives the grab back. Moves and sizes take effect during the drag, whereas a button acts
 * on release, and only if the pointer is still on it. Forget drops a window without touching it
 * again.
 */
#include "uia/display/FrameDrag.h"

#include <algorithm>
#include <utility>

#include "uia/display/Look.h"
#include "uia/display/VirtualKey.h"

namespace platform {

using Part = SystemWindow::Part;

void FrameDrag::Start(SystemWindow& window, const SystemWindow::Hit& hit, TPoint pointer) {
    mWindow = &window;
    mHit = hit;
    mStart = pointer;
    // The rectangle at the start serves both as the base for every later step and as the place to
    // return to on Escape.
    mRect = window.GetRect();
    if (hit.part != Part::kTitle && hit.part != Part::kEdge) {
        window.mPressedPart = hit.part;
        window.FrameChanged();
    }
    Desktop::Get().SetGrab(this);
}

void FrameDrag::Forget(const SystemWindow& window) {
    if (mWindow != &window) return;
    // Cleared before the grab is released, so that a call to OnCancelled would find nothing to do.
    mWindow = nullptr;
    if (Desktop::Get().GetGrab() == this) Desktop::Get().SetGrab(nullptr);
}

void FrameDrag::Finish() {
    // Taking the window out first makes a second Finish harmless, for instance one that comes
    // through OnCancelled.
    SystemWindow* const window = std::exchange(mWindow, nullptr);
    if (window) {
        window->mPressedPart = Part::kNowhere;
        window->FrameChanged();
    }
    // Another grab may have taken over already, and that one must stay.
    if (Desktop::Get().GetGrab() == this) Desktop::Get().SetGrab(nullptr);
}

void FrameDrag::OnCancelled() { Finish(); }

void FrameDrag::OnKey(const InputEvent& event) {
    if (!event.pressed || event.virtualKey != kEscape || !mWindow) return;
    // Escape undoes a move or size. A held button is just let go without acting.
    if (mHit.part == Part::kTitle || mHit.part == Part::kEdge) mWindow->SetRect(mRect);
    Finish();
}

void FrameDrag::OnPointer(const InputEvent& event) {
    if (!mWindow) return;
    const bool released = event.kind == InputKind::kButton && !event.pressed;
    if (event.kind != InputKind::kPointerMoved && !released) return;
    if (mHit.part == Part::kTitle || mHit.part == Part::kEdge) {
        Drag(event.point);
        if (released) Finish();
        return;
    }
    SystemWindow& window = *mWindow;
    // The rectangle of a child is relative to its parent's client area, that of a top level is
    // already on the screen. HitTest wants the point from the outer corner.
    const TPoint corner = window.GetParent() ? window.GetParent()->ClientToScreen(window.GetRect().GetTopLeft())
                                             : window.GetRect().GetTopLeft();
    const Part under = window.HitTest(event.point - corner).part;
    // The button comes up while the pointer is off it and goes down again when it returns.
    const Part shown = under == mHit.part ? mHit.part : Part::kNowhere;
    if (window.mPressedPart != shown) {
        window.mPressedPart = shown;
        window.FrameChanged();
    }
    if (!released) return;
    // The button may close the window, and the Hold keeps buried objects in memory until this
    // function is through.
    const Desktop::Hold hold;
    // Ends the grab and the pressed look before the button acts. Finish clears mWindow, which is
    // why `window` is used from here on.
    Finish();
    if (under == mHit.part) RunButton(window, under);
}

void FrameDrag::Drag(TPoint pointer) {
    SystemWindow& window = *mWindow;
    const TPoint by = pointer - mStart;
    // Counted from the start and not from the last event, so limits met on the way leave no
    // lasting offset between pointer and window.
    TRect rect = mRect;
    if (mHit.part == Part::kTitle) {
        if (window.GetState() == WindowState::kMaximized) return;
        rect.Offset(by);
        if (const SystemWindow* parent = window.GetParent()) {
            // Enough of the title bar stays in reach to bring the window back.
            constexpr int32_t kInReach = 60;
            // A window 200 wide in a parent 800 wide may go from -140 to 740, which leaves 60 in
            // view on either side. The top can't go above the parent's client area, where the
            // title bar would be lost.
            const int32_t left = std::clamp(rect.left, std::min(0, kInReach - rect.GetWidth()),
                                            std::max(0, parent->GetClientWidth() - kInReach));
            const int32_t top = std::clamp(rect.top, 0, std::max(0, parent->GetClientHeight() - look::kTitleHeight));
            rect.Offset({left - rect.left, top - rect.top});
        }
        if (window.GetState() == WindowState::kMinimized) window.SetMinimizedPosition(rect.GetTopLeft());
    } else {
        // The limits are for the client area and the rectangle includes the frame, so the frame is
        // added to both ends.
        const SizeLimits limits = window.AskSizeLimits();
        const TRect frame = window.GetFrame();
        const int32_t frameWidth = frame.left + frame.right;
        const int32_t frameHeight = frame.top + frame.bottom;
        // Edge bits are 1 left, 2 top, 4 right, 8 bottom. At the left edge, 20 to the right turns
        // a width of 300 into 280.
        const int32_t width = std::clamp(rect.GetWidth() + (mHit.edges & 1   ? -by.x
                                                            : mHit.edges & 4 ? by.x
                                                                             : 0),
                                         limits.minimumWidth + frameWidth, limits.maximumWidth + frameWidth);
        const int32_t height = std::clamp(rect.GetHeight() + (mHit.edges & 2   ? -by.y
                                                              : mHit.edges & 8 ? by.y
                                                                               : 0),
                                          limits.minimumHeight + frameHeight, limits.maximumHeight + frameHeight);
        // Placed from the opposite edge with the limited width, so the window doesn't slide along
        // once a limit is reached.
        if (mHit.edges & 1) rect.left = rect.right - width;
        if (mHit.edges & 2) rect.top = rect.bottom - height;
        rect.SetWidth(width);
        rect.SetHeight(height);
    }
    window.SetRect(rect);
}

void FrameDrag::RunButton(SystemWindow& pressed, Part part) {
    // The buttons of a maximised document lie in the frame's menu bar.
    const bool ofDocument = part == Part::kDocumentClose || part == Part::kDocumentMinimize ||
                            (part == Part::kDocumentRestore && pressed.mMaximizedDocument);
    // Null when no document is maximised, and then close and minimise do nothing. Restore without
    // one applies to the pressed window itself.
    SystemWindow* const window = ofDocument ? pressed.mMaximizedDocument : &pressed;
    if (!window) return;
    switch (part) {
        case Part::kClose:
        case Part::kDocumentClose: window->Close(); break;
        case Part::kMinimize:
        case Part::kDocumentMinimize:
            window->SetState(window->GetState() == WindowState::kMinimized ? WindowState::kNormal
                                                                           : WindowState::kMinimized);
            break;
        case Part::kMaximize:
            // From minimised as well as maximised this leads back to normal.
            window->SetState(window->GetState() == WindowState::kNormal ? WindowState::kMaximized
                                                                        : WindowState::kNormal);
            break;
        case Part::kDocumentRestore: window->SetState(WindowState::kNormal); break;
        default: break;
    }
}

}  // namespace platform
