#pragma once
#include <algorithm>
#include <cstdlib>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "uia/display/Display.h"
#include "uia/display/Message.h"
#include "uia/display/SystemWindow.h"

namespace platform {

// Takes all pointer and key events while it is set: an open menu, a title bar that is dragged.
class InputGrab {
public:
    virtual void OnPointer(const InputEvent& event) = 0;
    virtual void OnKey(const InputEvent& event) = 0;
    virtual void OnCancelled() {}  // another grab takes over, or the program loses the keyboard

protected:
    ~InputGrab() = default;
};

// The windows of this process, and the loop that feeds them. One thread uses it.
class Desktop {
public:
    static Desktop& Get();

    // Without one set, the real one is opened at first use. Windows must be gone before it changes.
    void SetDisplay(std::unique_ptr<Display> display);
    Display& GetDisplay();

    // Waits for the next message, painting and showing what changed meanwhile. False once the program is to end.
    bool GetMessage(Message& message) { return NextMessage(message, true); }
    void Dispatch(Message& message);
    void PostQuit() { mQuit = true; }
    void ClearQuit() { mQuit = false; }
    // Everything that doesn't need waiting, through the function when there is one.
    void RunPending(const std::function<void(Message&)>& deliver = {});
    void RunWhile(const std::function<bool()>& condition);  // a nested loop

    // One timer, called from the loop; late ticks don't pile up. Period 0 stops it.
    void SetTimer(int32_t period, std::function<void()> callback);

    // Until the dialog is destroyed or `done` is set, nothing else can be used.
    void RunModal(SystemWindow& dialog, const bool& done);

    SystemWindow* GetActive() const { return mActive; }
    void Activate(SystemWindow* topLevel);
    SystemWindow* GetFocus() const { return mFocus; }
    void SetFocus(SystemWindow* window);
    SystemWindow* GetCapture() const { return mCapture; }
    void SetCapture(SystemWindow* window);
    bool ReleaseCapture();
    // While one mouse button is held, others count only after this call, until all are up.
    void HearEveryButton() { mHearsEveryButton = true; }
    void SetGrab(InputGrab* grab);
    // Keys that are down may be notes: for whoever takes the keyboard now, they count when they are pressed again.
    void IgnoreHeldKeys() {
        mKeyTranslated = mKeyTranslated && mPressedKeys.empty();
        mPressedKeys.clear();
    }
    InputGrab* GetGrab() const { return mGrab; }
    void CancelModes();  // before a dialog, menu or command takes over: drags and edits end

    const std::vector<SystemWindow*>& GetTopLevels() const { return mTopLevels; }  // the top one first
    SystemWindow* GetMainWindow() const;  // the one with the desktop's frame; null without
    // A hand slips while it clicks, most of all with a pen or on a touchpad. Who holds the button longer moves with
    // care.
    static constexpr int32_t kClickTime = 500;  // also from one click of a double click to the next
    static bool IsDrag(TPoint way, int32_t heldFor = 0) {
        constexpr int32_t kSlip = 8, kCarefulSlip = 3;
        return std::max(std::abs(way.x), std::abs(way.y)) > (heldFor < kClickTime ? kSlip : kCarefulSlip);
    }
    bool IsPressDragged() const { return mLastPress.isDragged; }
    // Whether a double click becomes a press for now, as PressFirst in uia/DragDrop.h wants it.
    bool PutOffDoubleClick(bool turnsAtOnce) {
        mLastPress.turnsAtOnce = turnsAtOnce;
        return !std::exchange(mLastPress.isPutOff, true);
    }
    // Whether the press before was on something else: then this one is no double click, but the next may be one.
    bool PressRow(intptr_t row) {
        mLastPress.row = row;
        const bool isOther = row != mLastPress.rowBefore;
        mLastPress.isDouble &= !isOther;
        return isOther;
    }
    bool IsUnseen(uint32_t time) const;                        // the top dialog, for who did something then
    TPoint GetPressPoint() const { return mLastPress.point; }  // on the screen; none that a system menu has taken
    void ShowCursor(const Cursor* cursor);
    void ForgetCursor(const Cursor* cursor);

    // Keeps the memory of what is buried meanwhile. There is one around everything that the user or a timer sets off,
    // so who calls out may go on using itself and others: they may be gone from their window, but not from memory.
    class Hold {
    public:
        Hold() { Get().Enter(); }
        Hold(const Hold&) = delete;
        Hold& operator=(const Hold&) = delete;
        ~Hold() { Get().Leave(); }
    };
    template <class T>
    static void Bury(T* object) {  // deletes it when the last Hold ends
        const Hold hold;
        Get().mGraveyard.push_back([object] { delete object; });
    }

    // What is typed so far counts. Whoever takes the keyboard while one lives leaves the edit open: it goes on
    // afterwards.
    class KeptEdit {
    public:
        KeptEdit();
        KeptEdit(const KeptEdit&) = delete;
        KeptEdit& operator=(const KeptEdit&) = delete;
        ~KeptEdit();

    private:
        const Hold mHold;
        SystemWindow* mWindow = nullptr;  // with the edit
    };
    bool KeepsEdit() const { return mKeptEdits > 0; }

    // What of the screen changed: shown at the next idle moment.
    void MarkChanged(const SystemWindow& window, const TRect& outerRect);  // from its outer top left corner
    void Present();

private:
    friend class MdiClient;
    friend class SystemWindow;

    Desktop() = default;

    bool NextMessage(Message& message, bool wait);
    void OnInput(const InputEvent& event);
    void AskToClose(SystemWindow& window);
    void CloseTopDialog();
    void OnPointerMoved(const InputEvent& event);
    void OnButton(const InputEvent& event);
    void OnWheel(const InputEvent& event);
    void OnKey(const InputEvent& event);
    void OnFocus(const InputEvent& event);
    void OnFilesDropped(const InputEvent& event);
    void PressFrame(SystemWindow& window, const SystemWindow::Hit& hit, const InputEvent& event, bool isDouble);
    void ShowSystemMenu(SystemWindow& window, TPoint screen);
    void Hover(SystemWindow* window, const SystemWindow::Hit& hit);
    void PushMouse(SystemWindow& window, MessageKind kind, const InputEvent& event,
                   MouseAction action = MouseAction::kPress);
    void PushButton(SystemWindow& window, const InputEvent& event, MouseAction action);
    void UpdateAppActive();
    void DefaultKey(const Message& message);
    bool TakesText() const;
    bool IsBlocked(const SystemWindow& window) const;  // by a dialog

    void Add(SystemWindow& window);
    void Remove(SystemWindow& window);
    void Forget(SystemWindow& window);  // hidden or destroyed: no focus, capture, pointer
    void Raise(SystemWindow& window);
    void PlaceNative(SystemWindow& window);
    bool IsCovered(const SystemWindow& host, const SystemWindow& part) const;
    void Enter() { ++mDepth; }
    void Leave();

    SystemWindow* FindByNative(const NativeWindow* native) const;
    SystemWindow* FindAt(const NativeWindow* native, TPoint screen, SystemWindow::Hit& hit);
    SystemWindow* FindIn(SystemWindow& window, TPoint point, SystemWindow::Hit& hit);
    bool PaintPending();
    void PaintTree(SystemWindow& window, bool& painted);
    void Compose(SystemWindow& host, std::vector<TRect> area);
    void ComposeWindow(SystemWindow& window, TPoint at, const TRect& clip, std::vector<TRect>& area,
                       ZA::UIA::Picture& canvas);

    std::unique_ptr<Display> mDisplay;
    std::vector<SystemWindow*> mTopLevels;
    std::vector<std::function<void()>> mGraveyard;
    int32_t mDepth = 0;
    std::deque<Message> mQueue;
    bool mQuit = false;
    int32_t mKeptEdits = 0;
    bool mIsToldToEnd = false;  // once no dialog is open: some can't be cancelled
    std::vector<SystemWindow*> mModals;
    std::optional<uint32_t> mShownAt;  // what is there since a dialog came or went

    SystemWindow* mActive = nullptr;
    SystemWindow* mFocus = nullptr;
    SystemWindow* mCapture = nullptr;
    SystemWindow* mHover = nullptr;
    InputGrab* mGrab = nullptr;
    int32_t mGrabbedButton = 0;  // whose press it took
    int32_t mHeldButtons = 0;    // whose press counted
    bool mHearsEveryButton = false;
    bool mAppActive = false;
    NativeWindow* mFocusedNative = nullptr;
    const Cursor* mCursor = nullptr;

    std::function<void()> mTimerCallback;
    int32_t mTimerPeriod = 0;
    uint32_t mNextTick = 0;

    std::set<int32_t> mPressedKeys;  // down, and pressed for what has the keyboard now
    bool mKeyTranslated = true;      // the last key press was neither ignored nor a shortcut, so its text counts
    struct {
        SystemWindow* window = nullptr;
        int32_t button = 0;
        TPoint point;
        uint32_t time = 0;
        bool isDouble = false;
        intptr_t rowBefore = -1, row = -1;  // that PressRow was told
        bool isDragged = false;
        bool isPutOff = false;
        bool turnsAtOnce = false;
    } mLastPress;
};

}  // namespace platform
