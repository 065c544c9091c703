/*
 * Opens, places and closes the snapshot window and decides whose snapshots it shows. The form and
 * its controls outlive the window: opening puts the same form into a new popup or MDI child
 * window, as the app's setting asks, and the place goes to and from the stored layouts. Events
 * about the current, removed or reopened instrument lead to Bind, which moves the form's slot from
 * one instrument's notifier to the next and marks everything dirty, to be drawn later.
 */
#include "app/snapshots/SnapshotMainForm.h"

#include "app/controller/TKalvoro.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/instruments/WindowLayouts.h"
#include "pvx/forms/Window.h"
#include "resources/FormIds.h"
#include "resources/IconIds.h"
#include "uia/MDIChildWindow.h"
#include "uia/PopupWindow.h"
#include "views/lists/SnapshotsListControl.h"

using namespace ZA::PVX;
using ZA::UIA::WindowParams;

SnapshotMainForm::~SnapshotMainForm() {
    Bind(nullptr);
    if (mpWindow) mpWindow->Destroy();
}

SnapshotsListControl& SnapshotMainForm::List() const { return *GetControlAs<SnapshotsListControl>(kList); }
SwitchControl& SnapshotMainForm::Switch(ControlId id) const { return *GetControlAs<SwitchControl>(id); }
TextEditControl& SnapshotMainForm::Text(ControlId id) const { return *GetControlAs<TextEditControl>(id); }

void SnapshotMainForm::Initialize() {
    const bool wasInitialised = mInitialised;
    Form::Initialize();
    if (wasInitialised || mControls.empty()) return;
    for (Control* control : mControls) control->AddListener(this);
    for (const ControlId id : {kNameA, kNameB}) Text(id).SetReadOnly(true);
    for (const ControlId id : {kAppend, kOverwrite, kInsert}) Switch(id).SetToggle(true);
    for (const ControlId id : {kRandomize, kRandomMerge, kCompare}) Switch(id).SetDoubleClickAsPress(true);
    for (const ControlId id : {kInstrumentMenu, kBankMenu})
        GetControlAs<ButtonMenuControl>(id)->SetCaptionFromChoice(false);
    Switch(kDelete).SetMode(SwitchControl::kOnRelease);
}

// ---- The window

template <class Kind>
static void CreateSnapshotsWindow(Form& form, ZA::UIA::WindowBase*& holder, TKalvoro& app,
                                  const WindowStateRecord& place) {
    auto* const window = new ZA::PVX::Window<Kind>;
    holder = window;
    window->SetResourceManager(app.GetResourceManager());
    // A form that already has controls comes from an earlier window. It isn't loaded again, only
    // brought back to its design size and added to the new window.
    if (form.GetControls().empty()) {
        window->GetFormManager()->LoadAndAddForm(&form, FormId::kSnapshots, true);
    } else {
        form.SetSize(form.GetDesignSize());
        window->GetFormManager()->AddFormBelow(&form, true);
    }
    WindowParams params;
    params.flags |= WindowParams::kParent;
    params.parent = app.GetMainWindow();
    params.options |= WindowParams::kResizable | WindowParams::kTool;
    params.ApplyState(place);
    params.SetTitle("Snapshots");
    window->Create(params);
    window->SetIcon(nullptr, IconId::kSnapshots);
}

bool SnapshotMainForm::OpenWindow(const WindowStateRecord& placement) {
    if (placement.state == WindowStateRecord::kHidden || mpWindow) return true;
    if (mApp.IsBrowserSnapOnTop())
        CreateSnapshotsWindow<ZA::UIA::PopupWindow>(*this, mpWindow, mApp, placement);
    else
        CreateSnapshotsWindow<ZA::UIA::MDIChildWindow>(*this, mpWindow, mApp, placement);
    mpWindow->Show(true);
    UpdateControls(kEverything);
    return true;
}

void SnapshotMainForm::ShowWindow() {
    WindowStateRecord place = mApp.GetStoredToolLayouts().mSnapshots;
    // CloseWindow stores the state as hidden, and with that OpenWindow would create nothing and
    // leave no window for the calls below.
    place.state = WindowStateRecord::kNormal;
    mApp.PlaceFirstTime(kKind, place);
    OpenWindow(place);
    if (mpWindow->IsMinimized()) mpWindow->Restore();
    mpWindow->BringIntoReach();
    HelperWindowForm::ShowWindow();
}

void SnapshotMainForm::CloseWindow() {
    if (!mpWindow) return;
    // The layouts are fetched while the window still exists, so that its last place can go into
    // them. Only then is it marked hidden and destroyed.
    WindowLayoutSet layouts = mApp.GetToolLayouts();
    layouts.mSnapshots.state = WindowStateRecord::kHidden;
    mApp.SetStoredToolLayouts(layouts);
    mpWindow->Destroy();
}

void SnapshotMainForm::BringToTop() { mpWindow->BringToTop(); }

// The kind of window is fixed when it is created, so a change between popup and MDI child means
// closing it and building another. CloseWindow stores the place and ShowWindow takes it from
// there.
void SnapshotMainForm::OnFloatingChanged() {
    if (!IsOpen()) return;
    CloseWindow();
    ShowWindow();
}

void SnapshotMainForm::StoreLayout(WindowLayoutSet& layouts) const {
    GetPlacement(layouts.mSnapshots);
    // Two fields of the record are put to other use: mSplitter keeps the id of the instrument's
    // module, -1 without one, and mCurrentPage keeps whether the window follows the current
    // instrument. ApplyLayout reads back the second, OnEnsembleOpened the first.
    layouts.mSnapshots.mSplitter = GetInstrumentId();
    layouts.mSnapshots.mCurrentPage = mApp.GetSnapshotWindowFollows();
}

void SnapshotMainForm::ApplyLayout(const WindowLayoutSet& layouts) {
    PanedWindowStateRecord place = layouts.mSnapshots;
    mApp.SetSnapshotWindowFollows(place.mCurrentPage);
    if (place.state == WindowStateRecord::kHidden) {
        if (mpWindow) mpWindow->Destroy();
        return;
    }
    OpenWindow(place);
    // One missing measure replaces both: 0 by 400 becomes the full design size, not the design
    // width by 400.
    if (place.width <= 0 || place.height <= 0)
        place.width = GetDesignSize().width, place.height = GetDesignSize().height;
    SetPlacement(place);
    mpWindow->BringToTop();
    UpdateControls(kEverything);
}

// ---- Its instrument

static void CollectInstrumentsTree(const TSModul& module, std::vector<TInstr*>& instruments) {
    // A module may point to an instrument that sits in another module. Only the instrument's own
    // module adds it, so it is listed once, and before those in its children.
    if (module.mpInstr && module.mpInstr->mModule == &module) instruments.push_back(module.mpInstr);
    for (int32_t i = 0; i < module.mNumChildren; ++i) CollectInstrumentsTree(*module.mppChild[i], instruments);
}

std::vector<TInstr*> SnapshotMainForm::CollectInstruments() const {
    std::vector<TInstr*> instruments;
    CollectInstrumentsTree(*mApp.GetEnsemble()->mRoot, instruments);
    return instruments;
}

bool SnapshotMainForm::IsDocumentWhole() const { return !mApp.GetEnsemble()->mClearing && !mApp.IsBusy(); }

void SnapshotMainForm::Bind(TInstr* instrument) {
    // Binding the same instrument again changes nothing, so a name being typed survives it. For
    // another one the naming ends first, as its row, slot and bank belong to the old instrument.
    if (instrument == GetInstrument()) return;
    EndNaming(false);
    if (GetInstrument()) Detach(&GetInstrument()->GetNotifier());
    mpInstrument = instrument;
    mIsNewInstrument = true;
    if (instrument)
        instrument->GetNotifier().AddClientSilently(
            std::make_unique<Slot<SnapshotMainForm>>(this, &SnapshotMainForm::OnInstrumentNotify));
    MarkDirty(nullptr, kEverything);
}

void SnapshotMainForm::SetInstrument(TInstr* instrument) {
    if (IsDocumentWhole() && (instrument || !GetInstrument())) Bind(instrument ? instrument : FindDefaultInstrument());
}

// The current one. An ensemble without snapshots of its own gives way to the first instrument that has some.
TInstr* SnapshotMainForm::FindDefaultInstrument() const {
    TInstr* const current = mApp.GetCurrentInstrument() ? mApp.GetCurrentInstrument() : mApp.GetTargetInstrument();
    if (current != mApp.GetEnsemble()->mRoot->mpInstr) return current;
    // The list starts with the root's own instrument, so that one wins if it has snapshots.
    for (TInstr* instrument : CollectInstruments())
        if (instrument->LastUsedSnapshot() >= 0) return instrument;
    return current;
}

int32_t SnapshotMainForm::GetInstrumentId() const { return GetInstrument() ? GetInstrument()->mModule->mId : -1; }

void SnapshotMainForm::SetInstrumentById(int32_t id) {
    for (TInstr* instrument : CollectInstruments())
        if (instrument->mModule->mId == id) SetInstrument(instrument);
}

void SnapshotMainForm::OnInstrumentRemoved(const TInstr* instrument) {
    // While the ensemble is being cleared the root isn't touched, and the window is left without
    // an instrument.
    if (instrument == GetInstrument()) Bind(IsDocumentWhole() ? mApp.GetEnsemble()->mRoot->mpInstr : nullptr);
    MarkDirty(nullptr, kEverything);
}

void SnapshotMainForm::OnEnsembleOpened() {
    Bind(nullptr);
    // The stored id counts only if the window doesn't follow, or if there is no current instrument
    // to follow.
    if (!mApp.GetSnapshotWindowFollows() || !mApp.GetCurrentInstrument())
        SetInstrumentById(mApp.GetEnsemble()->mWindowLayouts.mSnapshots.mSplitter);
    UpdateControls(kEverything);
}

void SnapshotMainForm::OnCurrentInstrumentChanged(TInstr* instrument) {
    if (instrument && mApp.GetSnapshotWindowFollows()) SetInstrument(instrument);
}

void SnapshotMainForm::OnModuleNameChanged(TSModul* module) {
    if (module->mType == ModuleType::kInstrument) MarkDirty(nullptr, kEverything);
}
