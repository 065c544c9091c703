#pragma once

#include "model/Forward.h"
#include "pvx/base/ControlListener.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/forms/Dialog.h"
#include "pvx/forms/Form.h"

// A small form about a module's table, in a dialog of its own. It hears all of its controls.
class TableDialogForm : public ZA::PVX::Form, public ZA::PVX::ControlListener {
public:
    ~TableDialogForm() override;

    void Run();  // returns when the dialog is closed

protected:
    TableDialogForm(TSModul& module, int32_t formId, const char* title);

    ZA::PVX::ValueEditControl& GetField(int32_t id) const { return *GetControlAs<ZA::PVX::ValueEditControl>(id); }
    void Close() { mDialog.CloseOk(); }
    void MarkDocumentChanged();

    TSModul& mModule;

private:
    const char* mTitle;
    ZA::PVX::Dialog mDialog;
};
