#pragma once

#include "pvx/base/ControlListener.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/forms/Dialog.h"
#include "pvx/forms/Form.h"

// A small form in a modal dialog of its own. It hears all of its controls.
class DialogForm : public ZA::PVX::Form, public ZA::PVX::ControlListener {
public:
    ~DialogForm() override;

    void Run(ZA::UIA::WindowBase* owner = nullptr);  // returns when the dialog is closed; null: the main window
    bool HandleEvent(int event, void* data) override;

protected:
    DialogForm(int32_t formId, const char* title, int32_t returnButton = 0);  // the one that the Return key presses

    ZA::PVX::ValueEditControl& GetField(int32_t id) const { return *GetControlAs<ZA::PVX::ValueEditControl>(id); }
    void Close() { mDialog.CloseOk(); }

private:
    const char* mTitle;
    const int32_t mReturnButton;
    ZA::PVX::Dialog mDialog;
};

void RunModal(ZA::PVX::Dialog& dialog, const char* title, ZA::UIA::WindowBase* owner);
