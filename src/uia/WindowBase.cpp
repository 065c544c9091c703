/*
 * Forwards calls on a window object to its WindowImpl or straight to the system window, and does
 * nothing or gives a neutral answer when there is none. Calls that need the system window ask
 * GetHwnd first, because mImpl can exist without a handle. When the system window ends, WindowImpl
 * sets mImpl to null, so any call that may destroy the window may also change mImpl. Code that
 * needs the impl after such a call has to copy the pointer and keep a Desktop::Hold, as the
 * destructor does.
 */
#include "uia/WindowBase.h"

#include "gp/Region.h"
#include "uia/AppModule.h"
#include "uia/Application.h"
#include "uia/DragDrop.h"
#include "uia/DrawContext.h"
#include "uia/WindowImpl.h"
#include "uia/display/Desktop.h"

namespace ZA::UIA {

WindowBase::~WindowBase() {
    if (mImpl) {
        // Otherwise the impl would bury this object when the system window ends, and it would be
        // deleted a second time.
        mImpl->SetDeleteOwner(false);
        // The impl buries itself during Destroy. The hold puts off its deletion, so that
        // ForgetOwner below still has an object to work on.
        const platform::Desktop::Hold hold;
        // The end of the system window sets mImpl to null, hence the copy.
        WindowImpl* const impl = mImpl;
        Destroy();
        // Matters when no end was reported, for instance because the impl never got a handle: it
        // must not send events to an object that is gone.
        impl->ForgetOwner();
    }
    if (Application* const application = GetApplication()) application->ForgetWindow(this);
}

// Also null while the impl has not received a message yet, since it learns its handle from the
// first one.
WindowHandle WindowBase::GetHwnd() const { return mImpl ? mImpl->GetHandle() : nullptr; }

bool WindowBase::Destroy() {
    if (!GetHwnd()) return false;
    mImpl->Destroy();
    return true;
}

bool WindowBase::IsVisible() const { return GetHwnd() && GetHwnd()->IsVisible(); }
bool WindowBase::IsNormal() const { return GetHwnd() && mImpl->IsNormal(); }
bool WindowBase::IsMaximized() const { return GetHwnd() && mImpl->IsMaximized(); }
bool WindowBase::IsMinimized() const { return GetHwnd() && mImpl->IsMinimized(); }

void WindowBase::Show(bool show) {
    if (GetHwnd()) mImpl->Show(show);
}
void WindowBase::BringToTop() {
    if (GetHwnd()) mImpl->BringToTop();
}
void WindowBase::Maximize() {
    if (GetHwnd()) mImpl->Maximize();
}
void WindowBase::Minimize() {
    if (GetHwnd()) mImpl->Minimize();
}
void WindowBase::Restore() {
    if (GetHwnd()) mImpl->Restore();
}
void WindowBase::SetTitle(const char* text) {
    if (GetHwnd()) mImpl->SetTitle(text);
}
void WindowBase::SetModified(bool modified) {
    if (GetHwnd()) mImpl->SetModified(modified);
}
void WindowBase::SetIcon(AppModule* /*module*/, int32_t id) {
    if (GetHwnd()) GetHwnd()->SetIcon(uint32_t(id));
}
void WindowBase::SetCursor(CursorHandle cursor) {
    if (GetHwnd()) mImpl->SetCursor(cursor);
}
void WindowBase::RestoreCursor() {
    if (GetHwnd()) mImpl->RestoreCursor();
}

void WindowBase::Invalidate() {
    if (GetHwnd()) GetHwnd()->Invalidate();
}
void WindowBase::InvalidateRect(const TRect& rect) {
    if (GetHwnd()) GetHwnd()->InvalidateRect(rect);
}
void WindowBase::InvalidateRegion(const GP::Region& region) {
    region.ForEachRect([this](const TRect& rect) { InvalidateRect(rect); });
}
void WindowBase::Update() {
    if (GetHwnd()) GetHwnd()->Update();
}
// Null is possible with a system window too: the base impl has nothing to draw with.
DrawContext* WindowBase::BeginDraw() { return GetHwnd() ? mImpl->BeginDraw() : nullptr; }
void WindowBase::EndDraw(DrawContext* context) {
    if (GetHwnd()) mImpl->EndDraw(context);
}

void WindowBase::GetRect(TRect& rect, bool client) const { rect = GetHwnd() ? mImpl->GetRect(client) : TRect(); }
void WindowBase::GetPosition(TPoint& point, bool client) const {
    point = GetHwnd() ? mImpl->GetRect(client).GetTopLeft() : TPoint{-1, -1};
}
void WindowBase::GetSize(Size& size, bool client) const {
    const TRect rect = GetHwnd() ? mImpl->GetRect(client) : TRect();
    size = {rect.GetWidth(), rect.GetHeight()};
}
void WindowBase::SetRect(const TRect& rect, bool client) {
    if (GetHwnd()) mImpl->SetRect(rect, client);
}
void WindowBase::SetPosition(TPoint point, bool client) {
    if (GetHwnd()) mImpl->SetPosition(point, client);
}
bool WindowBase::SetSize(const Size& size, bool client) {
    if (!GetHwnd()) return false;
    mImpl->SetSize(size, client);
    return true;
}
void WindowBase::FitSize(const Size& size) {
    if (GetHwnd()) mImpl->FitSize(size);
}
Size WindowBase::GetLargestSize() const {
    const TRect room = GetHwnd() ? mImpl->GetRoom() : GetWorkArea();
    // Holds the thickness of the four sides, not a place. With a room of 1920 by 1040, sides of 8,
    // a top of 30 and a bottom of 8, the result is 1904 by 1002.
    const TRect frame = GetHwnd() ? GetHwnd()->GetFrame() : TRect();
    return {room.GetWidth() - frame.left - frame.right, room.GetHeight() - frame.top - frame.bottom};
}
void WindowBase::BringIntoReach() {
    if (GetHwnd()) mImpl->BringIntoReach();
}
void WindowBase::GetState(WindowStateRecord& state) const {
    if (GetHwnd()) {
        mImpl->GetState(state);
    } else {
        // Leaves left at kNotPlaced, by which SaveSettings knows that there is nothing to store.
        state.Reset();
    }
}
void WindowBase::SetState(const WindowStateRecord& state) {
    if (GetHwnd()) mImpl->SetState(state);
}

void WindowBase::ClientToScreen(TPoint& point) const {
    if (GetHwnd()) point = GetHwnd()->ClientToScreen(point);
}
void WindowBase::ClientToScreen(TRect& rect) const {
    if (GetHwnd()) rect.Offset(GetHwnd()->ClientToScreen({0, 0}));
}

void WindowBase::SetCapture() {
    if (GetHwnd()) platform::Desktop::Get().SetCapture(GetHwnd());
}
// The desktop has a single capture and gives it up whichever window holds it. The result only
// tells whether this window exists.
bool WindowBase::ReleaseCapture() { return GetHwnd() && platform::Desktop::Get().ReleaseCapture(); }
void WindowBase::SetFocus() {
    if (GetHwnd()) platform::Desktop::Get().SetFocus(GetHwnd());
}
bool WindowBase::ReleaseFocus() { return GetHwnd() != nullptr; }

void WindowBase::AcceptDrops(int32_t dragDropType) {
    if (GetHwnd() && dragDropType == DragDropData::kFileNames) GetHwnd()->AcceptFiles(true);
}

void WindowBase::SetAutoDelete(bool on) {
    mAutoDelete = on;
    // The impl copied the flag when it was made, so a later change has to reach both.
    if (mImpl) mImpl->SetDeleteOwner(on);
}

}  // namespace ZA::UIA
