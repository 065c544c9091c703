#pragma once
#include <cstdint>
#include <string>

#include "uia/Events.h"
#include "uia/Size.h"
#include "uia/WindowBase.h"
#include "uia/display/SystemWindow.h"

namespace ZA::UIA {

// What a window object has while its system window exists: turns messages into events. Then it buries itself, and with
// auto-delete the window object.
class WindowImpl : public platform::WindowClient {
public:
    explicit WindowImpl(WindowBase& owner) : mOwner(&owner), mDeleteOwner(owner.mAutoDelete) {}
    WindowImpl(const WindowImpl&) = delete;
    WindowImpl& operator=(const WindowImpl&) = delete;
    virtual ~WindowImpl() = default;

    WindowHandle GetHandle() const { return mHandle; }
    WindowBase* GetOwner() const { return mOwner; }
    void ForgetOwner() { mOwner = nullptr; }
    void SetDeleteOwner(bool on) { mDeleteOwner = on; }

    // To a running drag, the window object and, with bubble, the application. True when one of them handled it.
    virtual bool Dispatch(int event, void* data, bool bubble);

    virtual void Show(bool show) { mHandle->Show(show); }
    virtual void BringToTop() { mHandle->BringToTop(); }
    virtual void Destroy() { mHandle->Destroy(); }
    virtual void Maximize() { mHandle->SetState(platform::WindowState::kMaximized); }
    virtual void Minimize() { mHandle->SetState(platform::WindowState::kMinimized); }
    virtual void Restore() { mHandle->SetState(platform::WindowState::kNormal); }
    virtual DrawContext* BeginDraw() { return nullptr; }
    virtual void EndDraw(DrawContext* /*context*/) {}
    virtual void SetState(const WindowStateRecord& record);

    bool IsMaximized() const { return mHandle->GetState() == platform::WindowState::kMaximized; }
    bool IsMinimized() const { return mHandle->GetState() == platform::WindowState::kMinimized; }
    bool IsNormal() const { return mHandle->GetState() == platform::WindowState::kNormal; }
    virtual void Zoom();  // to the size that the window object prefers

    void SetTitle(const char* text);
    void SetModified(bool modified);
    void SetMenu(MenuHandle menu);
    void SetCursor(CursorHandle cursor);
    void RestoreCursor();

    TRect GetRect(bool client) const;
    void SetRect(const TRect& rect, bool client);
    void SetPosition(TPoint point, bool client);
    void SetSize(const Size& size, bool client);
    TRect GetRoom() const;  // the parent's client area, or the work area of its monitor
    void BringIntoReach();
    void FitSize(const Size& size);
    void GetState(WindowStateRecord& record) const;

    bool OnMessage(platform::Message& message) final;

protected:
    // True: handled, nothing else is to happen.
    virtual bool TranslateMessage(platform::Message& message) = 0;
    virtual void OnHandleChanged() {}
    bool QueryAllowed(int event);
    bool DispatchSizeLimits(platform::SizeLimits& limits);

    WindowBase* mOwner;  // null once the window object is gone or the system window is
    WindowHandle mHandle = nullptr;
    CursorHandle mCursor = nullptr;

private:
    void ShowTitle();

    bool mDeleteOwner;
    bool mModified = false;
    std::string mTitle;
};

// No larger than all monitors together, and far from where sums overflow.
WindowStateRecord LimitToScreen(WindowStateRecord record);
TRect GetWorkAreaNear(TPoint point);
TRect GetWorkArea();  // the desktop without its bars

}  // namespace ZA::UIA
