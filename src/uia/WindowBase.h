#pragma once
#include <cstdint>

#include "tools/TPoint.h"
#include "tools/TRect.h"
#include "uia/EventTarget.h"
#include "uia/Handles.h"
#include "uia/Size.h"
#include "uia/WindowParams.h"
#include "uia/WindowStateRecord.h"

namespace ZA::GP {
class Region;
}

namespace ZA::UIA {

class AppModule;
class DrawContext;
class WindowImpl;

// A window of the program. It exists with or without a system window: before its creation and after its end the
// getters answer neutral values and everything else does nothing. It may be created again.
class WindowBase : public EventTarget {
public:
    WindowBase() = default;
    WindowBase(const WindowBase&) = delete;
    WindowBase& operator=(const WindowBase&) = delete;
    ~WindowBase() override;  // destroys the system window

    virtual void SetCursor(CursorHandle cursor);
    virtual void RestoreCursor();

    WindowHandle GetHwnd() const;
    bool HasWindow() const { return mImpl != nullptr; }
    bool Destroy();

    bool IsVisible() const;
    bool IsNormal() const;  // neither minimised nor maximised
    bool IsMaximized() const;
    bool IsMinimized() const;
    void Show(bool show);
    void BringToTop();
    void Maximize();
    void Minimize();
    void Restore();

    void SetTitle(const char* text);
    void SetModified(bool modified);  // a "*" behind the title
    void SetIcon(AppModule* module, int32_t id);

    void Invalidate();
    void InvalidateRect(const TRect& rect);
    void InvalidateRegion(const ZA::GP::Region& region);
    void Update();             // paints what is pending, now
    DrawContext* BeginDraw();  // for drawing outside a paint event; null without a system window
    void EndDraw(DrawContext* context);

    // Positions are those of the parent's client area, or of the desktop. client: the client area instead of the frame.
    void GetRect(TRect& rect, bool client) const;
    void GetPosition(TPoint& point, bool client) const;  // -1, -1 without a system window
    void GetSize(Size& size, bool client) const;
    void SetRect(const TRect& rect, bool client);
    void SetPosition(TPoint point, bool client);
    bool SetSize(const Size& size, bool client);
    void FitSize(const Size& size);  // of the client area, as far as the parent or the desktop has room
    Size GetLargestSize() const;     // that FitSize would give; the desktop's without a system window
    void GetState(WindowStateRecord& state) const;
    // A window whose title bar lies outside its parent, or outside the screen, is moved in. Stored places need no call:
    // SetState and WindowParams::ApplyState do this, and limit the size to the screen's.
    void BringIntoReach();
    void SetState(const WindowStateRecord& state);

    void ClientToScreen(TPoint& point) const;
    void ClientToScreen(TRect& rect) const;

    void SetCapture();
    bool ReleaseCapture();
    void SetFocus();
    bool ReleaseFocus();

    void AcceptDrops(int32_t dragDropType);

    // The window object is deleted when its system window is gone and the last of its events has returned.
    void SetAutoDelete(bool on);

    WindowBase* GetParent() const { return mParent; }

protected:
    friend class WindowImpl;
    friend class NormalWindowImpl;
    friend class DialogImpl;

    WindowImpl* mImpl = nullptr;  // deletes itself
    WindowBase* mParent = nullptr;
    bool mAutoDelete = false;
};

}  // namespace ZA::UIA
