#pragma once
#include <string>

#include "pvx/controls/Control.h"
#include "pvx/forms/FormContainer.h"

namespace ZA::PVX {

// Holds a whole form inside another one. The form is made by its type name and loaded from its own resource; its
// requests go up through the form that holds the control.
class SubFormControl : public Control, public FormContainer {
public:
    static const char* GetKindName() { return "SubForm"; }

    SubFormControl() { mTransparent = false; }
    ~SubFormControl() override;
    void Dispose() override;

    void SetFormResourceId(uint32_t id);  // replaces the form
    uint32_t GetFormResourceId() const { return mFormResourceId; }
    void SetFormTypeName(const std::string& name) { mFormTypeName = name; }  // for the next form that is made
    Form* GetSubForm() const { return mSubForm; }

    // Of the control.
    bool HandleEvent(int event, void* data) override;
    void SetRect(const TRect& rect) override;
    bool IsTransparent() const override;
    bool GetOpaqueRegion(ZA::GP::Region& region) override;
    bool GetDirtyRegion(ZA::GP::Region& region, uint32_t flags) override;
    void ClearDirty() override;
    void AttachToForm(Form* form) override;
    void DetachFromForm() override;
    void Update() override;
    bool Paint(ZA::UIA::Picture& picture, const ZA::GP::Region& region) override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;
    FormContainer* GetFormContainer() override { return this; }

    virtual void SetCursor(ZA::UIA::CursorHandle cursor) { Control::SetCursor(cursor); }
    virtual Form* CreateSubForm();  // null for a plain form

    // Of the container.
    bool DispatchEvent(int event, void* data) override { return HandleEvent(event, data); }
    void ControlEnabledChanged(Control* control) override;
    void ControlVisibilityChanged(Control* control) override;
    void RequestKeyboardFocus(Control* control, Form* form, bool take) override;
    void SetKeyboardCapture(Control* control, bool on) override;
    void FormOpaqueRegionChanged() override;
    bool SetCaptureForm(Form* form) override;
    bool ReleaseCaptureForm() override;
    void SetCursor(Form* form, ZA::UIA::CursorHandle cursor) override;
    void ResetCursor() override;
    void FormRectToContainer(const Form* form, TRect& rect) const override;
    void FormPointToContainer(const Form* form, TPoint& point) const override;
    void ContainerPointToForm(const Form* form, TPoint& point) const override;
    bool FormRectToScreen(Form* form, TRect& rect) override;
    bool FormRectToWindow(Form* form, TRect& rect) override;
    bool FormPointToScreen(Form* form, TPoint& point) override;
    bool FormPointToWindow(Form* form, TPoint& point) override;
    Control* FindAutomationControlAt(int32_t x, int32_t y, int32_t& index) override;
    Control* FindAutomationControl(int32_t index) override;

protected:
    uint32_t mFormResourceId = 0;  // 0: the form stays as it was made
    Form* mSubForm = nullptr;
    std::string mFormTypeName;
    bool mTimerRegistered = false;

private:
    bool SendToSubForm(int event, void* data, int32_t& x, int32_t& y);
};

}  // namespace ZA::PVX
