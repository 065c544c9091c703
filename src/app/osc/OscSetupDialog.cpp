/*
 * Puts the setup form and a form with the two buttons into one dialog and decides whether the
 * edits stay. ShowOscSetup builds it and calls Run, which waits for the end and calls mTakeBack
 * unless OK has confirmed.
 */
#include "app/osc/OscSetupDialog.h"

#include "pvx/controls/Control.h"
#include "resources/FormIds.h"

OscSetupDialog::OscSetupDialog(TOSCPortManager& manager) : mSetup(manager) {
    constexpr uint32_t kResourceMaps = 9100;
    mResources.Init(kResourceMaps, kResourceMaps);
    SetResourceManager(&mResources);
    mSetup.SetResourceManager(&mResources);
    mButtons.SetResourceManager(&mResources);
    GetFormManager()->LoadAndAddForm(&mSetup, FormId::kOsc, true);
    GetFormManager()->LoadAndAddForm(&mButtons, FormId::kOscButtons, true);
    for (int32_t id : {kOk, kCancel}) mButtons.GetControl(id)->AddListener(this);
}

OscSetupDialog::~OscSetupDialog() {
    // The window goes first, then the forms leave their manager and lose their controls, and the
    // resources they were loaded from go last.
    Destroy();
    GetFormManager()->RemoveAllForms();
    for (ZA::PVX::Form* form : std::initializer_list<ZA::PVX::Form*>{&mSetup, &mButtons}) {
        form->Uninitialize();
        form->RemoveAllControls();
    }
    mResources.Deinit();
}

bool OscSetupDialog::OnControlEvent(int32_t controlId, int32_t event, void* /*data*/) {
    if (event != ZA::PVX::kChanged) return true;
    // If the port can't be opened, OK doesn't confirm, and the dialog stays open for another try.
    mIsConfirmed = controlId == kOk && mSetup.ApplyLocalSettings();
    if (mIsConfirmed || controlId == kCancel) CloseOk();
    return true;
}

void OscSetupDialog::Run(const ZA::UIA::WindowParams& params) {
    if (Create(params) && !mIsConfirmed) mSetup.mTakeBack();
}

void ShowOscSetup(ZA::UIA::WindowBase* owner, TOSCPortManager& manager) {
    ZA::UIA::WindowParams params;
    params.SetTitle("OSC Setup");
    params.parent = owner;
    params.flags |= ZA::UIA::WindowParams::kParent;
    OscSetupDialog(manager).Run(params);
}
