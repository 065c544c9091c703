#include "views/tables/TableDialogForm.h"

#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "uia/Application.h"
#include "views/ViewHost.h"

TableDialogForm::TableDialogForm(TSModul& module, int32_t formId, const char* title) : mModule(module), mTitle(title) {
    SetResourceManager(GetViewHost().GetResourceManager());
    mDialog.SetResourceManager(GetResourceManager());
    mDialog.GetFormManager()->LoadAndAddForm(this, formId, true);
    for (ZA::PVX::Control* control : GetControls()) control->AddListener(this);
}

TableDialogForm::~TableDialogForm() { mDialog.GetFormManager()->RemoveForm(this); }

void TableDialogForm::Run() {
    using ZA::UIA::WindowParams;
    WindowParams params;
    params.SetTitle(mTitle);
    params.parent = ZA::UIA::GetApplication()->GetMainWindow();
    if (params.parent) params.flags |= WindowParams::kParent;
    params.options = WindowParams::kSystemMenu;
    mDialog.Create(params, ZA::PVX::Dialog::kModal);
}

void TableDialogForm::MarkDocumentChanged() { mModule.mpEnsemble->SetModifiedOutsideHistory(true, true); }
