// What all tool windows share: their life and their places.

#include <algorithm>

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"
#include "gp/Settings.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/WindowLayouts.h"

static const CommandTable kToolWindowCommands{
    {Command::kResetToolWindowPositions, Calls<&TKalvoro::ResetToolWindowPositions>},
};

// In the order of ToolWindow::Kind, as are the places that they return to.
template <class Layouts>
static auto& GetToolRecord(Layouts& layouts, int32_t kind) {
    using Record = std::conditional_t<std::is_const_v<Layouts>, const WindowStateRecord, WindowStateRecord>;
    Record* const records[] = {&layouts.mPlayer,    &layouts.mRecorder, &layouts.mProperties,
                               &layouts.mMapEditor, &layouts.mBrowser,  &layouts.mSnapshots};
    return *records[kind];
}
static constexpr TPoint kToolWindowHomes[] = {{700, 200}, {700, 300}, {470, 100}, {0, 100}, {50, 100}, {300, 100}};

void TKalvoro::CreateToolWindows() {
    CreateBrowser();
    CreateSnapshotWindow();
    CreatePropertiesWindow();
    CreateDeckWindows();
    CreateMapEditor();
}

void TKalvoro::DeleteToolWindows() {
    for (std::unique_ptr<ToolWindow>& window : mToolWindows) window.reset();
}

bool TKalvoro::RestoresToolsFromEnsemble() const {
    bool on = false;
    GlobalSettings().ReadBool("RestoreToolsFromEns", false, on);
    return on;
}

void TKalvoro::SetRestoreToolsFromEns(bool on) { GlobalSettings().WriteBool("RestoreToolsFromEns", on); }

bool TKalvoro::IsBrowserSnapOnTop() const {
    bool on = false;
    GlobalSettings().ReadBool("BrowserSnapOnTop", false, on);
    return on;
}

void TKalvoro::SetBrowserSnapOnTop(bool on) {
    if (on == IsBrowserSnapOnTop()) return;
    GlobalSettings().WriteBool("BrowserSnapOnTop", on);
    TellToolWindows(&ToolWindow::OnFloatingChanged);
}

WindowLayoutSet TKalvoro::GetStoredToolLayouts() const {
    if (RestoresToolsFromEnsemble()) return mpEnsemble->mWindowLayouts;
    WindowLayoutSet layouts;
    layouts.mPlayer.LoadSettings("Player");
    layouts.mRecorder.LoadSettings("Recorder");
    LoadPropertiesWindowState(layouts.mProperties);
    LoadSampleMapWindowState(layouts.mMapEditor);
    layouts.mBrowser.LoadSettings("Browser");
    layouts.mSnapshots.LoadSnapshotWindowSettings();
    for (int32_t kind = 0; kind < ToolWindow::kNumKinds; ++kind) {  // the first start shows none
        WindowStateRecord& record = GetToolRecord(layouts, kind);
        if (record.left == WindowStateRecord::kNotPlaced) record.state = WindowStateRecord::kHidden;
    }
    return layouts;
}

void TKalvoro::SetStoredToolLayouts(const WindowLayoutSet& layouts) {
    if (RestoresToolsFromEnsemble()) {
        mpEnsemble->mWindowLayouts = layouts;
        return;
    }
    layouts.mPlayer.SaveSettings("Player");
    layouts.mRecorder.SaveSettings("Recorder");
    SavePropertiesWindowState(layouts.mProperties);
    SaveSampleMapWindowState(layouts.mMapEditor);
    layouts.mBrowser.SaveSettings("Browser");
    layouts.mSnapshots.SaveSnapshotWindowSettings();
}

WindowLayoutSet TKalvoro::GetToolLayouts() const {
    WindowLayoutSet layouts = GetStoredToolLayouts();
    TellToolWindows(&ToolWindow::StoreLayout, layouts);
    return layouts;
}

void TKalvoro::ApplyToolLayouts(const WindowLayoutSet& layouts) {
    std::vector<int32_t> kinds;
    for (int32_t kind = 0; kind < ToolWindow::kNumKinds; ++kind)
        if (mToolWindows[kind]) kinds.push_back(kind);
    std::ranges::stable_sort(kinds, {}, [&](int32_t kind) { return GetToolRecord(layouts, kind).zPosition; });
    for (const int32_t kind : kinds) mToolWindows[kind]->ApplyLayout(layouts);
}

void TKalvoro::ResetToolWindowPositions() {
    WindowLayoutSet layouts = GetToolLayouts();
    for (int32_t kind = 0; kind < ToolWindow::kNumKinds; ++kind) {
        WindowStateRecord& record = GetToolRecord(layouts, kind);
        record.left = kToolWindowHomes[kind].x;
        record.top = kToolWindowHomes[kind].y;
        record.width = record.height = 0;
        record.minimizedLeft = record.minimizedTop = WindowStateRecord::kNotPlaced;
        if (record.state == WindowStateRecord::kMinimized) record.state = WindowStateRecord::kNormal;
    }
    SetStoredToolLayouts(layouts);  // where closed windows look when they open
    ApplyToolLayouts(layouts);
}
