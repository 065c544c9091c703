#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "tools/TRect.h"
#include "uia/Picture.h"
#include "uia/display/DirtyArea.h"
#include "uia/display/Display.h"
#include "uia/display/Message.h"
#include "uia/display/SystemMenu.h"

namespace platform {

class Desktop;
class MdiClient;

// A window of the layer: a place, a frame that the layer draws, and a buffer that its client draws into. Top-level
// windows lie on the screen; a child lies in the client area of its parent and goes with it.
class SystemWindow {
public:
    enum Style : uint32_t {
        kChild = 0x1,
        kDocument = 0x2,  // child of an MdiClient
        kTitleBar = 0x4,
        kBorder = 0x8,
        kCloseBox = 0x10,
        kSizing = 0x20,
        kMinimizeBox = 0x40,
        kMaximizeBox = 0x80,
        kTopmost = 0x100,
        kTool = 0x200,
        kPassive = 0x400,       // never activated
        kDesktopFrame = 0x800,  // the desktop draws title bar and borders
        kMenu = 0x1000,
        kTranslucent = 0x2000,  // its buffer is blended over what lies below
        kDialog = 0x4000,
    };
    struct Params {
        uint32_t style = 0;
        SystemWindow* parent = nullptr;  // of a child; else the owner, which it stays above and goes with
        TRect rect;                      // outer
        bool placed = false;             // the position counts
        std::string title;
        uint32_t background = 0;  // 0xffRRGGBB; 0 is the look's own
    };

    // The client gets kCreated before this returns, and may have destroyed the window again: then it is null.
    static SystemWindow* Create(const Params& params, WindowClient& client);
    void Close();  // as the user asks for it: ends what is typed or dragged, and may be refused
    void Destroy();

    // Frame on the four sides for a style, menu bar included.
    static TRect GetFrame(uint32_t style, bool hasMenuBar);
    TRect GetFrame() const { return GetFrame(mStyle, mMenuBar != nullptr); }

    uint32_t GetStyle() const { return mStyle; }
    WindowClient* GetClient() const { return mClient; }
    SystemWindow* GetParent() const { return mParent; }
    SystemWindow* GetOwner() const { return mOwner; }
    SystemWindow* GetTopLevel();
    const std::vector<SystemWindow*>& GetChildren() const { return mChildren; }  // the top one first
    bool IsDestroyed() const { return mDestroyed; }

    // Shown itself, whatever its parents are.
    bool IsVisible() const { return mVisible; }
    bool IsSeen() const;
    bool IsActive() const;  // a document: among the others
    void Show(bool visible, bool activate = true);
    void Enable(bool enabled) { mEnabled = enabled; }
    bool IsEnabled() const { return mEnabled; }

    WindowState GetState() const { return mState; }
    void SetState(WindowState state);

    // Outer rectangles are in coordinates of the parent's client area, or of the screen.
    const TRect& GetRect() const { return mRect; }
    void SetRect(const TRect& rect);
    TRect GetNormalRect() const { return mState == WindowState::kNormal ? mRect : mNormalRect; }
    void SetNormalRect(const TRect& rect);
    TPoint GetMinimizedPosition() const { return mMinimizedPosition; }
    void SetMinimizedPosition(TPoint position) { mMinimizedPosition = position; }
    int32_t GetClientWidth() const { return GetClientRect().GetWidth(); }
    int32_t GetClientHeight() const { return GetClientRect().GetHeight(); }
    TRect GetClientRect() const;  // in the same coordinates as the outer one
    TPoint ClientToScreen(TPoint point) const;
    TPoint ScreenToClient(TPoint point) const;
    SizeLimits AskSizeLimits();

    void BringToTop();
    void SetTitle(const std::string& title);
    const std::string& GetTitle() const { return mTitle; }
    void SetIcon(uint32_t id);
    void SetMenuBar(SystemMenu* menu);  // takes it; the one before is deleted
    SystemMenu* GetMenuBar() const { return mMenuBar.get(); }
    SystemMenu& GetSystemMenu() { return mSystemMenu; }  // what the program adds to the title bar's menu
    void AcceptFiles(bool accept) { mAcceptsFiles = accept; }

    void Invalidate();
    void InvalidateRect(const TRect& rect);
    void Update();  // paints now

    // The client area's pixels, kept between two paints. Who draws tells where.
    ZA::UIA::Picture& GetBuffer();
    void BufferChanged(const TRect& rect);
    const std::vector<TRect>& GetPaintRects() const { return mPaintRects; }  // during kPaint

    // Answers whether the client handled it. The window may be destroyed afterwards, its memory stays until the
    // outermost message has returned.
    bool Send(Message& message);
    bool Send(MessageKind kind, int32_t number = 0);

    // The frame itself.
    enum class Part : int32_t {
        kNowhere,
        kClient,
        kTitle,
        kClose,
        kMinimize,
        kMaximize,
        kMenuBar,
        kDocumentClose,
        kDocumentRestore,
        kDocumentMinimize,
        kEdge
    };
    struct Hit {
        Part part = Part::kNowhere;
        int32_t edges = 0;  // 1 left, 2 top, 4 right, 8 bottom
        int32_t item = -1;  // of the menu bar
    };
    Hit HitTest(TPoint point) const;  // from the outer top left corner
    void DrawFrame(ZA::UIA::Picture& canvas, TPoint at) const;
    void FrameChanged();
    TRect GetMenuBarItemRect(size_t item) const;  // from the outer top left corner

    MdiClient* mMdiClient = nullptr;             // of a frame window
    SystemWindow* mMaximizedDocument = nullptr;  // shows its buttons in the menu bar
    int32_t mOpenMenu = -1;                      // item of the menu bar
    Part mPressedPart = Part::kNowhere;
    Part mHoverPart = Part::kNowhere;
    int32_t mHoverItem = -1;

private:
    friend class Desktop;
    friend class MdiClient;

    SystemWindow(const Params& params, WindowClient& client);
    ~SystemWindow() = default;

    void ApplyRect(const TRect& rect, WindowState state);
    void PaintNow();
    void DrawMenuBar(ZA::UIA::Picture& canvas, TPoint at) const;
    void MoveHosted(TPoint by);

    WindowClient* mClient;
    uint32_t mStyle;
    SystemWindow* mParent = nullptr;
    SystemWindow* mOwner = nullptr;
    std::vector<SystemWindow*> mChildren;
    TRect mRect;
    TRect mNormalRect;
    bool mWasMadeMaximised = false;  // the desktop has never seen its normal place
    TPoint mMinimizedPosition{-1, -1};
    WindowState mState = WindowState::kNormal;
    bool mVisible = false;
    bool mEnabled = true;
    bool mDestroying = false;
    bool mDestroyed = false;
    bool mAcceptsFiles = false;
    bool mWasSized = false;  // the client knows its size
    bool mPlaced;            // else the desktop chooses where it opens
    std::string mTitle;
    uint32_t mBackground;
    std::unique_ptr<SystemMenu> mMenuBar;
    SystemMenu mSystemMenu;
    ZA::UIA::Picture mIcon;

    ZA::UIA::Picture mBuffer;
    DirtyArea mDirty;
    std::vector<TRect> mPaintRects;

    // Top-level windows: pixels of the desktop of their own, or room in those of the window they belong to.
    std::unique_ptr<NativeWindow> mNative;
    SystemWindow* mHost = nullptr;
    DirtyArea mNativeDirty;
    SystemWindow* mLastFocus = nullptr;  // gets the keyboard back when the window becomes active
};

}  // namespace platform
