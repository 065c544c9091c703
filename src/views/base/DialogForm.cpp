/*
 * Loads a form from the resources into a modal dialog of its own, makes the form listen to its
 * controls, and turns the Return key into a press of one chosen button. The constructor ties the
 * form to the dialog's form manager and the destructor unties it, with Run in between.
 */
#include "views/base/DialogForm.h"

#include "uia/Application.h"
#include "uia/Events.h"
#include "views/ViewHost.h"

DialogForm::DialogForm(int32_t formId, const char* title, int32_t returnButton)
    : mTitle(title), mReturnButton(returnButton) {
    SetResourceManager(GetViewHost().GetResourceManager());
    mDialog.SetResourceManager(GetResourceManager());
    mDialog.GetFormManager()->LoadAndAddForm(this, formId, true);
    // The form has its controls only after loading, so this has to come last.
    for (ZA::PVX::Control* control : GetControls()) control->AddListener(this);
}

// Members are destroyed after this body, so the form leaves the manager while mDialog still
// exists.
DialogForm::~DialogForm() { mDialog.GetFormManager()->RemoveForm(this); }

void DialogForm::Run(ZA::UIA::WindowBase* owner) { RunModal(mDialog, mTitle, owner); }

bool DialogForm::HandleEvent(int event, void* data) {
    if (Form::HandleEvent(event, data)) return true;
    if (event != ZA::UIA::kKeyDown || !mReturnButton) return false;
    const auto& press = *static_cast<const ZA::UIA::KeyEventData*>(data);
    // Repeats of a key held down don't count, so one press of Return can't fire the button twice.
    return press.firstPress && ZA::PVX::IsEnter(press.key) && OnControlEvent(mReturnButton, ZA::PVX::kChanged, nullptr);
}

void RunModal(ZA::PVX::Dialog& dialog, const char* title, ZA::UIA::WindowBase* owner) {
    using ZA::UIA::WindowParams;
    WindowParams params;
    params.SetTitle(title);
    params.parent = owner ? owner : ZA::UIA::GetApplication()->GetMainWindow();
    // The flag goes with the pointer: without an owner and a main window the dialog has no parent.
    if (params.parent) params.flags |= WindowParams::kParent;
    params.options = WindowParams::kSystemMenu;
    dialog.Create(params, ZA::PVX::Dialog::kModal);
}
