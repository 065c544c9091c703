// The windows that show the document, and the tool bar.

#include <functional>
#include <map>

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
    // Needs the panel window's view, so the panel window has to be created before this.
    mPanelViews->SetEnsemblePanel(mPanelWindow->GetView());
    mToolbox = std::make_unique<ToolboxForm>(this);
    CreateToolWindows();
}

void TKalvoro::LoadToolWindowLayout() {
    WindowStateRecord placement;
    placement.LoadSettings(kToolbarKey);  // shown at the first start
    mToolbox->SetPlacement(placement);
    LoadToolLayouts();
    // The ensemble's own layout is applied later, by ApplyWindowLayout, when its windows open.
    if (RestoresToolsFromEnsemble()) return;
    const WindowLayoutSet layouts = GetStoredToolLayouts();
    ApplyToolLayouts(layouts);
    NoteToolsInFront(layouts);
}

void TKalvoro::SaveToolWindowLayout() {
    if (!mToolbox) return;
    WindowStateRecord placement;
    mToolbox->GetPlacement(placement);
    placement.SaveSettings(kToolbarKey);
    // In the other mode the tool places belong to the ensemble, and StoreWindowLayout puts them
    // there.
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
    // Each opener is keyed by its position from the top, and std::greater puts the largest first,
    // so position 0 opens last. A multimap keeps windows whose positions are equal.
    std::multimap<int32_t, std::function<void()>, std::greater<>> windows;
    // Has to be a copy: the next line clears the ensemble's list of structure windows, and the
    // openers below refer to the records in this one. They must therefore run before the function
    // returns.
    const WindowLayoutSet layouts = mpEnsemble->mWindowLayouts;
    mpEnsemble->mWindowLayouts.mStructures.clear();
    if (RestoresToolsFromEnsemble()) ApplyToolLayouts(layouts);
    const auto addTool = [&](ToolWindow::Kind kind, const WindowStateRecord& record) {
        if (IsToolWindowOpen(kind))
            windows.emplace(record.zPosition, [&, kind] { GetToolWindow(kind)->ApplyLayout(layouts); });
    };
    const bool showsPanel = layouts.mPanel.state != WindowStateRecord::kHidden;
    if (showsPanel) windows.emplace(layouts.mPanel.zPosition, [this] { ShowEnsemblePanel(); });
    for (const StructureWindowStateRecord& record : layouts.mStructures)
        windows.emplace(record.zPosition, [&] { OpenStructureWindowFromRecord(record); });
    // Both were already placed with the other tools above. Applying them again in turn with the
    // panel and structure windows puts them at their depth among these.
    if (RestoresToolsFromEnsemble() && !IsBrowserSnapOnTop()) {
        addTool(ToolWindow::kBrowser, layouts.mBrowser);
        addTool(ToolWindow::kSnapshots, layouts.mSnapshots);
    }
    for (const auto& [position, open] : windows) open();
    // A layout that hides the panel and opens no structure window would leave the document without
    // a window, so the panel is shown after all.
    if (!showsPanel && mStructureWindows.empty()) ShowEnsemblePanel();
    if (!RestoresToolsFromEnsemble()) BringToolsToFront();
}

void TKalvoro::StoreWindowLayout() {
    // Panel and structure windows store first. In ensemble mode GetToolLayouts copies the
    // ensemble's set and the last line writes the whole copy back, so a change made to that set in
    // between would be lost.
    if (mPanelWindow) mPanelWindow->StoreLayout();
    StoreStructureWindows();
    const WindowLayoutSet layouts = GetToolLayouts();
    // This value goes into the ensemble in both modes, even when the tool places go to the
    // settings.
    mpEnsemble->mWindowLayouts.mSnapshots.mSplitter = layouts.mSnapshots.mSplitter;  // the instrument that it shows
    if (RestoresToolsFromEnsemble()) SetStoredToolLayouts(layouts);
}

void TKalvoro::ClosePanelWindow() {
    if (mPanelWindow) mPanelWindow->Destroy();
}

void TKalvoro::RefreshPanelsets() {
    if (mPanelWindow) mPanelWindow->RefreshPanelsets();
}

void TKalvoro::UpdateMainWindowTitle(bool onlyModifiedMark) {
    if (!mpMainWindow) return;
    if (!onlyModifiedMark) {
        std::string title = "Kalvoro";
        // Name and device message are each added after a dash, and left out when there is none.
        if (HasPath()) title += " - " + mDocumentName.GetFileName();
        if (!mDeviceMessage.empty()) title += " - " + mDeviceMessage;
        mpMainWindow->SetTitle(title.c_str());
    }
    // Without an ensemble the mark is off.
    mpMainWindow->SetModified(mpEnsemble && !mpEnsemble->IsUnmodified());
}
