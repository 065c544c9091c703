#pragma once
#include "pvx/forms/Form.h"
#include "pvx/forms/FormContainer.h"

namespace ZA::PVX {

// Shows one of several forms in the same place. A page is known by the id of its form resource. Whoever made the pages
// deletes them, unless the container is told to own them.
class StackedForm : public Form, public FormContainer {
public:
    using Size = ZA::UIA::Size;

    ~StackedForm() override;

    virtual void ShowPage(int32_t pageId);  // nothing when no page has the id
    Form* GetCurrentPage() const { return mCurrentPage; }

    // Both.
    void LetGo() override;
    bool HandleEvent(int event, void* data) override;
    void SetHost(FormContainer* host) override;
    void SetKeyboardCapture(Control* control, bool on) override;
    void ResetCursor() override;
    Control* FindAutomationControlAt(int32_t x, int32_t y, int32_t& index) override;
    Control* FindAutomationControl(int32_t index) override;

    // As a form. It has neither controls nor a resource of its own.
    bool Load(int32_t /*id*/) override { return false; }
    void SetSize(Size size) override;
    void SetActive(bool active) override;
    bool IsTransparent() override { return mCurrentPage && mCurrentPage->IsTransparent(); }
    bool GetUpdateRegion(ZA::GP::Region& region, int32_t ignored = 0) override;
    void ClearUpdate() override;
    void AddControl(Control* /*control*/) override {}
    void OnControlEnabledChanged(Control* control) override { ControlEnabledChanged(control); }
    void OnControlVisibilityChanged(Control* control) override { ControlVisibilityChanged(control); }
    void SetCursor(Control* /*control*/, ZA::UIA::CursorHandle /*cursor*/) override {}
    void UpdateControls() override;
    bool Paint(ZA::UIA::Picture& picture, const ZA::GP::Region& region) override;
    bool ReadResource(ZA::GP::BinaryStream& /*stream*/) override { return false; }
    bool WriteResource(ZA::GP::BinaryStream& /*stream*/) override { return false; }

    // As a container: the pages' requests become its own.
    bool DispatchEvent(int event, void* data) override { return HandleEvent(event, data); }
    uint32_t AddFormBelow(Form* page, bool active) override;
    void RemoveForm(Form* page) override;
    void RemoveAllForms() override;
    void SetFormActive(Form* page, bool active) override;
    void SetFormSize(Form* /*page*/, int32_t /*width*/, int32_t /*height*/) override {}
    void ControlEnabledChanged(Control* control) override;
    void ControlVisibilityChanged(Control* control) override;
    void RequestKeyboardFocus(Control* control, Form* page, bool take) override;
    bool SetCaptureForm(Form* page) override;
    bool ReleaseCaptureForm() override;
    void SetCursor(Form* page, ZA::UIA::CursorHandle cursor) override;
    void SyncFormSize(Form* page) override;
    void OnFormDeleted(Form* page) override;
    bool FormRectToScreen(Form* page, TRect& rect) override;
    bool FormRectToWindow(Form* page, TRect& rect) override;
    bool FormPointToScreen(Form* page, TPoint& point) override;
    bool FormPointToWindow(Form* page, TPoint& point) override;

protected:
    Form* mCurrentPage = nullptr;
    int32_t mPreviousPageId = -1;  // where removing the current page leads back to
};

}  // namespace ZA::PVX
