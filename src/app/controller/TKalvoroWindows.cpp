// The windows that show the document, and the tool bar.

#include <algorithm>
#include <functional>

#include "app/PanelWindow.h"
#include "app/controller/TKalvoro.h"
#include "app/toolbars/ToolboxForm.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsemble.h"
#include "views/structure/StructureViews.h"

static constexpr const char* kToolbarKey = "Toolbar";

void TKalvoro::CreateWindows() {
    mPanelViews = std::make_unique<StructureViews>();
    mPanelWindow = std::make_unique<PanelWindow>(this);
    mPanelViews->SetEnsemblePanel(mPanelWindow->GetView());
    mToolbox = std::make_unique<ToolboxForm>(this);
    CreateToolWindows();
}

void TKalvoro::LoadToolWindowLayout() {
    WindowStateRecord placement;
    placement.LoadSettings(kToolbarKey);  // shown at the first start
    mToolbox->SetPlacement(placement);
    if (!RestoresToolsFromEnsemble()) ApplyToolLayouts(GetStoredToolLayouts());
}

void TKalvoro::SaveToolWindowLayout() {
    if (!mToolbox) return;
    WindowStateRecord placement;
    mToolbox->GetPlacement(placement);
    placement.SaveSettings(kToolbarKey);
    if (!RestoresToolsFromEnsemble()) SetStoredToolLayouts(GetToolLayouts());
}

void TKalvoro::SaveMainWindowPlacement() {
    if (!mpMainWindow) return;
    WindowStateRecord placement;
    mpMainWindow->GetState(placement);
    placement.SaveSettings("Main Window");
}

void TKalvoro::ToggleToolbar() {
    WindowStateRecord placement;
    placement.state = IsToolboxVisible() ? WindowStateRecord::kHidden : WindowStateRecord::kNormal;
    mToolbox->OpenWindow(placement);
    SaveToolWindowLayout();
}

bool TKalvoro::IsToolboxVisible() const { return mToolbox && mToolbox->IsWindowOpen(); }

void TKalvoro::ShowEnsemblePanel() {
    if (mPanelWindow) mPanelWindow->Open();
}

// The document windows open from the lowest to the topmost.
void TKalvoro::ApplyWindowLayout() {
    if (RestoresToolsFromEnsemble()) ApplyToolLayouts(GetStoredToolLayouts());
    const ToolWindowLayout panel = mpEnsemble->mWindowLayouts.mPanel;
    std::vector<StructureWindowStateRecord> structures = std::exchange(mpEnsemble->mWindowLayouts.mStructures, {});
    std::ranges::stable_sort(structures, std::greater(), &WindowStateRecord::zPosition);
    bool panelWaits = panel.state != WindowStateRecord::kHidden;
    for (const StructureWindowStateRecord& record : structures) {
        if (record.zPosition <= panel.zPosition && std::exchange(panelWaits, false)) ShowEnsemblePanel();
        OpenStructureWindowFromRecord(record);
    }
    if (panelWaits || mStructureWindows.empty()) ShowEnsemblePanel();
}

void TKalvoro::StoreWindowLayout() {
    if (mPanelWindow) mPanelWindow->StoreLayout();
    StoreStructureWindows();
    if (RestoresToolsFromEnsemble()) SetStoredToolLayouts(GetToolLayouts());
}

void TKalvoro::ClosePanelWindow() {
    if (mPanelWindow) mPanelWindow->Destroy();
}

void TKalvoro::RefreshPanelsets(bool compact) {
    if (compact) mpEnsemble->mPanelsetStore->Compact();
    if (mPanelWindow) mPanelWindow->RefreshPanelsets();
}

void TKalvoro::UpdateMainWindowTitle(bool onlyModifiedMark) {
    if (!mpMainWindow) return;
    if (!onlyModifiedMark) {
        std::string title = "Kalvoro";
        if (HasPath()) title += " - " + mDocumentName.GetFileName();
        if (!mDeviceMessage.empty()) title += " - " + mDeviceMessage;
        mpMainWindow->SetTitle(title.c_str());
    }
    mpMainWindow->SetModified(mpEnsemble && !mpEnsemble->IsUnmodified());
}
