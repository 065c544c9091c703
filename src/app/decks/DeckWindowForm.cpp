/*
 * Opens, places and fills the small window of a deck. Toggle and ApplyLayout both go through
 * Place, which settles the position, hands it to SetPlacement and then has the derived class
 * refresh its controls if the window is open. OpenWindow builds the window object and its form
 * once, but creates the system window whenever there is none.
 */
#include "app/decks/DeckWindowForm.h"

#include "app/controller/TKalvoro.h"
#include "app/decks/DeckTime.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/SwitchControl.h"

using ZA::UIA::WindowParams;

bool DeckWindowForm::OpenWindow(const WindowStateRecord& placement) {
    if (!mWindow) {
        mWindow = std::make_unique<ZA::PVX::Window<ZA::UIA::PopupWindow>>();
        mWindow->SetResourceManager(mApp.GetResourceManager());
        mWindow->GetFormManager()->LoadAndAddForm(this, mWindowKind.formId, true);
        mpWindow = mWindow.get();
        for (ZA::PVX::Control* control : GetControls()) control->AddListener(this);
    }
    if (mWindow->HasWindow()) return true;
    WindowParams params;
    params.flags = WindowParams::kParent | WindowParams::kPosition;
    params.parent = mApp.GetMainWindow();
    params.ApplyState(placement);
    params.SetTitle(mWindowKind.title);
    mWindow->Create(params);
    return mWindow->HasWindow();
}

void DeckWindowForm::DeleteWindow() {
    // mpWindow points to the object that mWindow owns, so it is cleared before that object goes.
    mpWindow = nullptr;
    mWindow.reset();
}

void DeckWindowForm::Place(WindowStateRecord place) {
    // A window that was never built need not be built just to stay hidden.
    if (place.state == WindowStateRecord::kHidden && !mWindow) return;
    mApp.PlaceFirstTime(mWindowKind.kind, place);
    place.width = place.height = 0;  // the form has its own
    SetPlacement(place);
    if (IsOpen()) Refresh();
}

void DeckWindowForm::ApplyLayout(const WindowLayoutSet& layouts) {
    WindowStateRecord place = layouts.*mWindowKind.record;
    if (place.layer == WindowStateRecord::kOrdinary) place.state = WindowStateRecord::kHidden;  // it was never open
    Place(place);
}

void DeckWindowForm::Toggle() {
    if (IsOpen()) return CloseWindow();
    // The record may say hidden, and Place would then not open the window; hence the state is set
    // to normal.
    WindowStateRecord place = mApp.GetToolLayouts().*mWindowKind.record;
    place.state = WindowStateRecord::kNormal;
    Place(place);
    ShowWindow();
}

void DeckWindowForm::OnEnsembleOpened() {
    if (IsOpen()) Refresh();
}

void DeckWindowForm::ShowSwitch(int32_t id, bool on) { GetControlAs<ZA::PVX::SwitchControl>(id)->SetValue(on); }

void DeckWindowForm::ShowTime(int32_t id, float seconds) {
    GetControlAs<ZA::PVX::LabelControl>(id)->SetText(FormatDeckTime(seconds));
}
