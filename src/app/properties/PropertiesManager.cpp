/*
 * Runs the properties window, which shows either a module or an element of a core structure on
 * four tabbed pages. SetShown records what to show and TargetPages hands it to the pages; opening,
 * hiding, changing tabs and refreshing all end there too. Closing the window hides it, so window
 * and pages are made once and kept. Requests from other threads set mStale, which the program's
 * tick turns into a refresh.
 */
#include "app/properties/PropertiesManager.h"

#include "app/controller/TKalvoro.h"
#include "core/model/Messages.h"
#include "model/graph/K5XData.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/WindowLayouts.h"
#include "resources/FormIds.h"
#include "uia/Dialog.h"
#include "views/properties/PropertiesSelectForm.h"
#include "views/properties/PropertiesTextForms.h"
#include "views/properties/appearance/PropertiesAppearanceForm.h"
#include "views/properties/connections/PropertiesSendReceiveForm.h"
#include "views/properties/function/PropertiesFunctionForm.h"

using namespace ZA::UIA;
using Head = PropertiesSelectForm;

// Stored in the layout in place of a module id when no module is shown.
static constexpr int32_t kNoModule = -1;

struct PropertiesManager::Pages {
    ZA::PVX::Form* GetTab(int32_t id) {
        if (id == Head::kFunction) return &function;
        if (id == Head::kAppearance) return &appearance;
        if (id == Head::kConnections) return &connections;
        // Any id that isn't one of the three above, kInfo among them, gives the info page.
        return &info;
    }

    Head head;
    PropertiesLabelForm label;
    ZA::PVX::StackedForm stack;
    PropertiesInfoForm info;
    PropertiesFunctionForm function;
    PropertiesAppearanceForm appearance;
    PropertiesSendReceiveForm connections;
};

PropertiesManager::PropertiesManager(TKalvoro& app) : mApp(app), mTab(Head::kInfo) {}

// The pages are destroyed with the members, after this body. Window and manager have to let go of
// them before that.
PropertiesManager::~PropertiesManager() {
    mWindow.reset();
    RemoveAllForms();
}

// ---- The window

void PropertiesManager::CreatePages() {
    mPages = std::make_unique<Pages>();
    Pages& pages = *mPages;
    LoadAndAddForm(&pages.head, FormId::kPropertiesHeader, true);
    LoadAndAddForm(&pages.label, FormId::kPropertiesLabel, true);
    // The info page is loaded by hand ahead of the stack, because its size becomes the area for
    // all tabs.
    EnsureResourceManager(&pages.info);
    pages.info.Load(FormId::kPropertiesInfo);
    const TRect area = {0, 0, pages.info.GetWidth(), pages.info.GetHeight()};
    pages.stack.SetSize(pages.info.GetSize());
    AddFormBelow(&pages.stack, true);
    for (const int32_t id : Head::kTabs) {
        pages.stack.AddForm(pages.GetTab(id), area, false);
        pages.head.GetControl(id)->AddListener(this);
    }
    // Every page was added inactive; this one matches the tab in mTab.
    pages.stack.SetFormActive(pages.GetTab(mTab), true);
}

// Works in two steps: the window object and its pages are made on the first call only, the
// system's window whenever there is none. The place is a copy, as PlaceFirstTime may adjust it.
void PropertiesManager::Open(WindowStateRecord place) {
    if (!mWindow) {
        mWindow = std::make_unique<ZA::PVX::Window<PopupWindow>>(nullptr, this);
        SetManagerContainer(mWindow.get());
        mWindow->SetResourceManager(mApp.GetResourceManager());
        // Needs the resource manager set just above, since the pages are loaded through it.
        CreatePages();
    }
    if (mWindow->HasWindow()) return;
    WindowParams params;
    params.flags = WindowParams::kParent;
    params.parent = mApp.GetMainWindow();
    mApp.PlaceFirstTime(kKind, place);
    params.ApplyState(place);
    // Has to follow ApplyState, which fills the parameters from a stored state.
    params.flags &= ~(WindowParams::kSize | WindowParams::kClientSize);  // the pages have theirs
    params.SetTitle("Properties");
    mWindow->Create(params);
}

void PropertiesManager::Show(bool show) {
    if (show) Open(mApp.GetStoredToolLayouts().mProperties);
    // Hiding a window that was never opened has nothing to do.
    if (!mWindow) return;
    // Has to come before hiding, while the pages still have their module: TargetPages takes it
    // away once the window is closed.
    if (!show) DropKeyboardCapture();  // what was typed counts
    mWindow->Show(show);
    if (show) mWindow->BringToTop();
    TargetPages();
}

void PropertiesManager::StoreLayout(WindowLayoutSet& layouts) const {
    if (mWindow && mWindow->HasWindow())
        mWindow->GetState(layouts.mProperties);
    else
        layouts.mProperties.state = WindowStateRecord::kHidden;
    // The module's id is stored even when the window is hidden.
    layouts.mProperties.mExtraWord = mpModule ? mpModule->mId : kNoModule;
}

void PropertiesManager::ApplyLayout(const WindowLayoutSet& layouts) {
    ExtendedWindowStateRecord place = layouts.mProperties;
    // A layout that has the window hidden doesn't create it; one that exists goes on and takes the
    // hidden state.
    if (place.state == WindowStateRecord::kHidden && !mWindow) return;
    Open(place);
    // The stored size gives way to what the forms need now.
    const Size size = GetFormsExtent();
    place.width = size.width;
    place.height = size.height;
    mWindow->SetState(place);
    TargetPages();
}

bool PropertiesManager::HandleEvent(int event, void* data) {
    // Comes before the event is passed on, so that a click or key works on what is selected by
    // then.
    if (event == kMouseButton || event == kKeyDown) mApp.FollowSelection();
    if (event != kQueryClose) return FormManager::HandleEvent(event, data);
    // The close is refused and the window hidden instead, which keeps the pages for the next Show.
    static_cast<QueryEventData*>(data)->allowed = 0;
    Show(false);
    return true;
}

bool PropertiesManager::OnControlEvent(int32_t id, int32_t event, void* /*data*/) {
    if (event != ZA::PVX::kChanged) return false;
    // A click on the tab that is already active skips the switch but still targets the pages
    // again.
    if (id != mTab)
        mPages->stack.SetFormActive(mPages->GetTab(id), true);  // ends an edit while its page has the module
    mTab = id;
    TargetPages();
    return true;
}

// ---- What it shows

void PropertiesManager::ShowModule(TSModul* module) { SetShown(module, {}); }
// Module and core item exclude each other: each of these two calls clears the other's.
void PropertiesManager::ShowCoreElement(const ZA::SDI::PropertySet& item) { SetShown(nullptr, item); }

void PropertiesManager::SetShown(TSModul* module, const ZA::SDI::PropertySet& coreItem) {
    // A dialog opened for the former target is closed while mpModule and mCoreItem still hold it.
    // Showing the same target again leaves the dialog open.
    if (mpDialog && (module != mpModule || coreItem != mCoreItem)) mpDialog->CloseOk();
    mpModule = module;
    mCoreItem = coreItem;
    // The old subscription goes in every case, and a new one is made only for a core item that is
    // set.
    mSubscription.Unsubscribe();
    if (coreItem) mSubscription.Subscribe(coreItem, this);
    TargetPages();
}

void PropertiesManager::TargetPages() {
    if (!mPages) return;
    // Noted so that OnProgramTick can tell when audio has started or stopped since.
    mShowsSound = mApp.IsAudioRunning();
    Pages& pages = *mPages;
    // With the window closed the pages get null and hold on to no module.
    TSModul* const module = IsOpen() ? mpModule : nullptr;
    const bool showsCore = IsOpen() && mCoreItem;
    // Only the page of the current tab gets the module, the others null. With mTab at kAppearance,
    // for example, info, function and connections have no target.
    const auto on = [&](int32_t tab) { return tab == mTab ? module : nullptr; };
    pages.head.ShowTab(mTab);
    pages.head.ShowCaption(module      ? module->GetTypeName().Text()
                           : showsCore ? mCoreItem.GetDisplayName()
                                       : "Properties");
    // The core item goes to label, info and function whatever the tab. Appearance and connections
    // get null below, as there is no module in this case.
    if (showsCore) {
        pages.label.SetCoreTarget(mCoreItem);
        pages.info.SetCoreTarget(mCoreItem);
        pages.function.ShowCoreModule(mCoreItem);
    } else {
        pages.label.SetTarget(module);
        pages.info.SetTarget(on(Head::kInfo));
        pages.function.SetTarget(on(Head::kFunction));
    }
    pages.appearance.SetTarget(on(Head::kAppearance));
    pages.connections.SetTarget(on(Head::kConnections));
}

void PropertiesManager::Refresh(TSModul* module) {
    // Pages may only be touched on the GUI thread. Elsewhere the request is reduced to a flag, and
    // which module it was for is lost, so the tick refreshes without asking.
    if (!IsGuiThread())
        mStale = true;
    else if (IsOpen() && (!module || module == mpModule))
        TargetPages();
}

void PropertiesManager::OnProgramTick() {
    if (mShowsSound != mApp.IsAudioRunning()) mStale = true;
    // The flag is cleared before the refresh, so a request that comes in meanwhile is kept for the
    // next tick.
    if (mStale.exchange(false)) Refresh(nullptr);
}

void PropertiesManager::OnModuleDeleted(TSModul* module) {
    // A core item is recognised as part of the module by their common undo manager. It has to be
    // dropped with the module even though mpModule is null then.
    const bool holdsItem = mCoreItem && module->mpK5XData &&
                           module->mpK5XData->GetProperties().GetUndoManager() == mCoreItem.GetUndoManager();
    if (module == mpModule || holdsItem) ShowModule(nullptr);
}

bool PropertiesManager::Notify(const ZA::SDI::AnyHandle&, int32_t, int32_t id, const ZA::SDI::Message&) {
    // The item is about to go; showing nothing also ends the subscription to it.
    if (id == ZA::SDI::kGoing) ShowModule(nullptr);
    return id == ZA::SDI::kGoing;
}
