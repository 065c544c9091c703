#pragma once
#include <string>

#include "pvx/forms/Form.h"
#include "pvx/forms/FormContainer.h"
#include "uia/Picture.h"

namespace ZA::UIA {
class DrawContext;
class WindowBase;
}  // namespace ZA::UIA

namespace ZA::PVX {

// The forms of one window, stacked from top to bottom. They draw into its picture, which the window shows; what was
// marked since the last tick is painted on the next. Holds the window's keyboard focus and an overlay for menus.
class FormManager : public FormContainer {
public:
    FormManager();
    ~FormManager() override;

    bool HandleEvent(int event, void* data) override;
    void FormsChanged(Form* form) override;
    void ControlEnabledChanged(Control* control) override;
    void ControlVisibilityChanged(Control* control) override { ControlEnabledChanged(control); }
    void RequestKeyboardFocus(Control* control, Form* form, bool take) override;
    void SetKeyboardCapture(Control* control, bool on) override;
    bool SetCaptureForm(Form* form) override;
    bool ReleaseCaptureForm() override;
    void SetCursor(Form* form, ZA::UIA::CursorHandle cursor) override;
    void ResetCursor() override;
    void DropKeyboardCapture() override;
    void EndEditsIn(const Form* form) override;
    void ForgetControl(Control* control) override;
    void ForgetForm(Form* form) override;
    void InvalidateForms(Form* form) override;
    void TickForms(void* data) override;
    bool FormRectToScreen(Form* form, TRect& rect) override;
    bool FormRectToWindow(Form* form, TRect& rect) override;
    bool FormPointToScreen(Form* form, TPoint& point) override;
    bool FormPointToWindow(Form* form, TPoint& point) override;
    ManagerContainer* GetManagerContainer() override { return mManagerContainer; }
    bool DispatchEvent(int event, void* data) override;

    virtual void PaintOverWindow(ZA::UIA::DrawContext* /*context*/) {}  // after the picture was shown

    // One control at a time, over everything. The caller keeps it.
    virtual bool ShowOverlayControl(Control* control);
    virtual bool HideOverlay();
    virtual void FitFormToWindow(Size size, bool created);
    virtual void ShowHint(TPoint /*position*/, const std::string& /*text*/, bool /*first*/) {}
    virtual void HideHint() {}
    virtual bool MayReplaceOverlay() { return false; }

    Size GetFormsExtent() const;
    ZA::UIA::WindowBase* GetWindow() const;
    void SetManagerContainer(ManagerContainer* container) { mManagerContainer = container; }
    void SetHintsEnabled(bool enabled);
    void SetFitWindowToForms(bool fit) { mFitWindowToForms = fit; }
    bool GetFitWindowToForms() const { return mFitWindowToForms; }

    // Nothing reaches the screen here: the window is told what to repaint. False while painting is locked.
    bool Paint(ZA::UIA::Picture& picture, bool incremental);
    bool Paint(bool incremental) { return Paint(mBackBuffer, incremental); }
    void ShowBackBuffer(ZA::UIA::DrawContext* context);  // in the window's paint event

    void ForgetKeyboard();  // an open edit ends untold: those who listen may be gone

    Control* GetKeyboardFocusControl() const { return mKeyboardFocusControl; }
    Control* GetKeyboardCapture() const { return mKeyboardCapture; }

protected:
    static constexpr int32_t kHintTicks = 12;

    bool LiesHere(const Control* control) const;
    void ReleaseKeyboardFocus();
    void EndKeyboardCapture();  // the control's edit ends
    bool HandleWindowEvent(int event, void* data);
    void FitToWindow(bool created);
    void StackForms(Form* form);
    bool AskForHint(std::string& text);
    void ArmHint(const void* mouse);
    void TickHints();
    void StopHints();
    Form* GetResizableForm() const;  // the only form, when it has a minimum size
    void PaintForm(ZA::UIA::Picture& picture, const Entry& entry, bool incremental, const ZA::GP::Region& overlay,
                   ZA::GP::Region& screen);

    bool mFitWindowToForms = true;
    int32_t mMaxUpdateRects = 200;
    ManagerContainer* mManagerContainer = nullptr;
    ZA::UIA::Picture mBackBuffer;
    bool mLayoutBusy = false;
    Control* mKeyboardFocusControl = nullptr;
    Control* mKeyboardCapture = nullptr;
    Form mOverlayForm;
    int32_t mOverlayControlId = 0;
    bool mHintsEnabled = false;
    TPoint mLastMouse;
    TPoint mHintPosition;
    int32_t mHintDelay = -1;
    int32_t mHintRecheck = -1;
};

}  // namespace ZA::PVX
