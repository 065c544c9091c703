#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "uia/display/Desktop.h"

namespace platform {

class DialogBox;

// A part of a dialog: a button, a field, a list. Points are those of the dialog.
class DialogControl {
public:
    virtual ~DialogControl() = default;

    virtual void Draw(ZA::UIA::Picture& picture) const = 0;
    virtual bool TakesFocus() const { return true; }
    virtual void OnPress(TPoint /*point*/, bool /*isDouble*/) {}
    virtual void OnDrag(TPoint /*point*/) {}
    virtual void OnRelease(TPoint /*point*/) {}
    virtual void OnWheel(int32_t /*notches*/) {}
    virtual bool OnKey(int32_t /*virtualKey*/, uint32_t /*modifiers*/) { return false; }
    virtual void OnChar(char /*character*/) {}
    virtual void OnFocus(bool /*gained*/) {}

    bool IsFocused() const;
    bool IsHovered() const;
    void Redraw() const;

    TRect rect;
    bool enabled = true;
    DialogBox* box = nullptr;
};

// A dialog that the layer draws itself. Tab walks through its controls, Enter presses the default button, Escape
// cancels.
class DialogBox final : private WindowClient {
public:
    DialogBox(const std::string& title, int32_t width, int32_t height, bool resizable = false);
    DialogBox(const DialogBox&) = delete;
    DialogBox& operator=(const DialogBox&) = delete;

    template <class Control, class... Arguments>
    Control& Add(Arguments&&... arguments) {
        auto control = std::make_unique<Control>(std::forward<Arguments>(arguments)...);
        Control& added = *control;
        control->box = this;
        mControls.push_back(std::move(control));
        return added;
    }

    // Above this window, or the main one. Answers what End was given; kCancelled for Escape and the close box.
    int32_t Run(SystemWindow* owner);
    void End(int32_t answer);
    static constexpr int32_t kCancelled = -1;

    void SetFocus(DialogControl* control);
    DialogControl* GetFocus() const { return mFocus; }
    DialogControl* GetHovered() const { return mHover; }
    void Redraw();
    int32_t GetWidth() const { return mWidth; }
    int32_t GetHeight() const { return mHeight; }
    SystemWindow* GetWindow() const { return mWindow; }

    std::function<void()> onEnter;                  // the default button's deed
    std::function<void()> onLayout;                 // the size has changed
    std::function<void(ZA::UIA::Picture&)> onDraw;  // below the controls
    SizeLimits limits;
    bool mayCancel = true;

private:
    bool OnMessage(Message& message) override;
    void OnMouse(const Message& message);
    bool OnKey(const Message& message);
    void Cancel();
    void StepFocus(int32_t by);
    DialogControl* FindAt(TPoint point) const;
    void Draw();

    std::string mTitle;
    int32_t mWidth;
    int32_t mHeight;
    bool mResizable;
    std::vector<std::unique_ptr<DialogControl>> mControls;
    SystemWindow* mWindow = nullptr;
    DialogControl* mFocus = nullptr;
    DialogControl* mHover = nullptr;
    DialogControl* mPressed = nullptr;
    bool mDone = false;
    int32_t mAnswer = kCancelled;
};

}  // namespace platform
