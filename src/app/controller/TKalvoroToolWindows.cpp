// What all tool windows share: their life and their places.

#include <algorithm>
#include <functional>

#include "app/PanelWindow.h"
#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"
#include "gp/Settings.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/WindowLayouts.h"
#include "uia/MDIFrameWindow.h"
#include "uia/display/SystemWindow.h"

static const CommandTable kToolWindowCommands{
    {Command::kResetToolWindowPositions, Calls<&TKalvoro::ResetToolWindowPositions>},
};

// In the order of ToolWindow::Kind.
template <class Layouts>
static auto& GetToolRecord(Layouts& layouts, int32_t kind) {
    using Record = std::conditional_t<std::is_const_v<Layouts>, const WindowStateRecord, WindowStateRecord>;
    // The kind is used as an index without a check, so a new kind needs an entry both here and in
    // kHomes.
    Record* const records[] = {&layouts.mPlayer,    &layouts.mRecorder, &layouts.mProperties,
                               &layouts.mMapEditor, &layouts.mBrowser,  &layouts.mSnapshots};
    return *records[kind];
}

// Below the menus and tool bars, wherever the main window stands. Browser, snapshots, map editor and properties lie
// side by side.
bool TKalvoro::PlaceFirstTime(ToolWindow::Kind kind, WindowStateRecord& place) const {
    constexpr TPoint kHomes[] = {{700, 200}, {700, 300}, {982, 100}, {420, 60}, {0, 100}, {210, 100}};
    // A place counts as set only if both coordinates lie above kNotPlaced; when one is missing,
    // both are replaced.
    if (place.left > WindowStateRecord::kNotPlaced && place.top > WindowStateRecord::kNotPlaced) return false;
    const auto* frame = dynamic_cast<const ZA::UIA::MDIFrameWindow*>(mpMainWindow);
    // Browser and snapshots, the kinds from kBrowser on, take their home unconverted unless they
    // float on top. The others have it converted from the frame's client area to the screen, as
    // long as there is a frame with a client window.
    const bool isDocument = kind >= ToolWindow::kBrowser && !IsBrowserSnapOnTop();
    const TPoint home = isDocument || !frame || !frame->GetClientHwnd()
                            ? kHomes[kind]
                            : frame->GetClientHwnd()->ClientToScreen(kHomes[kind]);
    place.left = home.x;
    place.top = home.y;
    return true;
}

void TKalvoro::CreateToolWindows() {
    CreateBrowser();
    CreateSnapshotWindow();
    CreatePropertiesWindow();
    CreateDeckWindows();
    CreateMapEditor();
}

void TKalvoro::DeleteToolWindows() {
    // The slots stay and become null, which is why ApplyToolLayouts tests each pointer.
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
    // Written before the windows are told, so that one asking IsBrowserSnapOnTop during the call
    // gets the new value.
    GlobalSettings().WriteBool("BrowserSnapOnTop", on);
    TellToolWindows(&ToolWindow::OnFloatingChanged);
}

// Once: at its end the program stores only what has changed since.
void TKalvoro::LoadToolLayouts() {
    mToolLayouts.mPlayer.LoadSettings("Player");
    mToolLayouts.mRecorder.LoadSettings("Recorder");
    LoadPropertiesWindowState(mToolLayouts.mProperties);
    LoadSampleMapWindowState(mToolLayouts.mMapEditor);
    mToolLayouts.mBrowser.LoadSettings("Browser");
    mToolLayouts.mSnapshots.LoadSnapshotWindowSettings();
    for (int32_t kind = 0; kind < ToolWindow::kNumKinds; ++kind) {  // the first start shows none
        WindowStateRecord& record = GetToolRecord(mToolLayouts, kind);
        if (record.left == WindowStateRecord::kNotPlaced) record.state = WindowStateRecord::kHidden;
    }
}

// Returns a copy: a change to it counts only once it is handed to SetStoredToolLayouts. When the
// ensemble is the source, mpEnsemble must not be null.
WindowLayoutSet TKalvoro::GetStoredToolLayouts() const {
    return RestoresToolsFromEnsemble() ? mpEnsemble->mWindowLayouts : mToolLayouts;
}

void TKalvoro::SetStoredToolLayouts(const WindowLayoutSet& layouts) {
    if (RestoresToolsFromEnsemble()) {
        // This replaces the ensemble's whole set, panel and structure windows included, so the
        // argument should be built from GetToolLayouts, which starts from that same set. The
        // global settings stay untouched in this mode.
        mpEnsemble->mWindowLayouts = layouts;
        return;
    }
    mToolLayouts = layouts;
    layouts.mPlayer.SaveSettings("Player");
    layouts.mRecorder.SaveSettings("Recorder");
    SavePropertiesWindowState(layouts.mProperties);
    SaveSampleMapWindowState(layouts.mMapEditor);
    layouts.mBrowser.SaveSettings("Browser");
    layouts.mSnapshots.SaveSnapshotWindowSettings();
}

WindowLayoutSet TKalvoro::GetToolLayouts() const {
    // Starting from the stored set lets a window that does not exist keep its last record, while
    // the others write theirs over it.
    WindowLayoutSet layouts = GetStoredToolLayouts();
    TellToolWindows(&ToolWindow::StoreLayout, layouts);
    return layouts;
}

void TKalvoro::ApplyToolLayouts(const WindowLayoutSet& layouts) {
    std::vector<int32_t> kinds;
    for (int32_t kind = 0; kind < ToolWindow::kNumKinds; ++kind)
        if (mToolWindows[kind]) kinds.push_back(kind);
    // The largest position is applied first and the topmost window last. With player at 2,
    // recorder at 0 and browser at 1 the order is player, browser, recorder; equal positions keep
    // the order of their kinds.
    std::ranges::stable_sort(kinds, std::greater(),  // positions count from the top
                             [&](int32_t kind) { return GetToolRecord(layouts, kind).zPosition; });
    for (const int32_t kind : kinds) mToolWindows[kind]->ApplyLayout(layouts);
}

// Browser and snapshots lie among the document windows. A new document's windows come up in front of them, and go
// behind those that had no other document window above them.
void TKalvoro::NoteToolsInFront(const WindowLayoutSet& layouts) {
    mToolsInFront.clear();
    // Floating tools need no raising, so the list stays empty and BringToolsToFront does nothing.
    if (IsBrowserSnapOnTop()) return;
    const auto isOn = [&](ToolWindow::Kind kind, size_t position) {
        const WindowStateRecord& record = GetToolRecord(layouts, kind);
        return record.state == WindowStateRecord::kNormal && record.zPosition == static_cast<int32_t>(position);
    };
    // Collects the unbroken run of tools from the top, lowest first, so that raising them in list
    // order restores their order. Snapshots at 0 and browser at 1 give browser, snapshots. A
    // browser at 1 with a document window at 0 gives nothing, because the list is still empty when
    // position 1 is tested.
    for (size_t position = 0; position < 2; ++position) {
        for (const ToolWindow::Kind kind : {ToolWindow::kBrowser, ToolWindow::kSnapshots})
            if (isOn(kind, position) && mToolsInFront.size() == position)
                mToolsInFront.insert(mToolsInFront.begin(), kind);
    }
}

// One that would hide the whole panel stays behind it.
void TKalvoro::BringToolsToFront() {
    const WindowLayoutSet layouts = GetToolLayouts();
    WindowStateRecord panel;
    if (mPanelWindow) mPanelWindow->GetState(panel);
    for (const ToolWindow::Kind kind : mToolsInFront) {
        const WindowStateRecord& tool = GetToolRecord(layouts, kind);
        // A tool hides the panel when it is maximized or covers it on all four sides, equal edges
        // included. A tool at 0,0 of 800 by 600 covers a normal panel at 100,100 of 400 by 300,
        // since 800 >= 500 and 600 >= 400.
        const bool hidesPanel =
            tool.state == WindowStateRecord::kMaximized ||
            (panel.state == WindowStateRecord::kNormal && tool.left <= panel.left && tool.top <= panel.top &&
             tool.left + tool.width >= panel.left + panel.width && tool.top + tool.height >= panel.top + panel.height);
        if (IsToolWindowOpen(kind) && !hidesPanel) mToolWindows[kind]->BringToTop();
    }
}

void TKalvoro::ResetToolWindowPositions() {
    WindowLayoutSet layouts = GetToolLayouts();
    for (int32_t kind = 0; kind < ToolWindow::kNumKinds; ++kind) {
        WindowStateRecord& record = GetToolRecord(layouts, kind);
        // PlaceFirstTime leaves a placed record alone, so the coordinates must be cleared before
        // it can assign the home.
        record.left = record.top = record.minimizedLeft = record.minimizedTop = WindowStateRecord::kNotPlaced;
        record.width = record.height = 0;
        PlaceFirstTime(static_cast<ToolWindow::Kind>(kind), record);
        // A minimized window would not be seen at its new place; hidden ones stay hidden.
        if (record.state == WindowStateRecord::kMinimized) record.state = WindowStateRecord::kNormal;
    }
    layouts.mBrowser.mSplitter = -1;  // it belonged to the old height
    SetStoredToolLayouts(layouts);    // where closed windows look when they open
    ApplyToolLayouts(layouts);
}
