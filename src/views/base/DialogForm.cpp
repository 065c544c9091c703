#include "views/base/DialogForm.h"

#include "uia/Application.h"
#include "views/ViewHost.h"

DialogForm::DialogForm(int32_t formId, const char* title) : mTitle(title) {
    SetResourceManager(GetViewHost().GetResourceManager());
    mDialog.SetResourceManager(GetResourceManager());
    mDialog.GetFormManager()->LoadAndAddForm(this, formId, true);
    for (ZA::PVX::Control* control : GetControls()) control->AddListener(this);
}

DialogForm::~DialogForm() { mDialog.GetFormManager()->RemoveForm(this); }

void DialogForm::Run(ZA::UIA::WindowBase* owner) { RunModal(mDialog, mTitle, owner); }

void RunModal(ZA::PVX::Dialog& dialog, const char* title, ZA::UIA::WindowBase* owner) {
    using ZA::UIA::WindowParams;
    WindowParams params;
    params.SetTitle(title);
    params.parent = owner ? owner : ZA::UIA::GetApplication()->GetMainWindow();
    if (params.parent) params.flags |= WindowParams::kParent;
    params.options = WindowParams::kSystemMenu;
    dialog.Create(params, ZA::PVX::Dialog::kModal);
}
