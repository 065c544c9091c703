// The structure windows, and the numbers that their boxes can show.

#include <algorithm>
#include <utility>

#include "app/StructureWindow.h"
#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"
#include "engine/AudioEngine.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/ModViewData.h"
#include "tools/Scopes.h"

// Keeps the list of open structure windows and the switches for the figures that boxes show. A
// request for a certain structure ends in OpenStructure, which brings up a window that already
// shows it, reuses another or makes a new one. OnStructureWindowClosed takes a window off the list
// and keeps its record for the next. Between sessions of the windows, StoreStructureWindows writes
// their records into the ensemble's layouts.
static const CommandTable kStructuresCommands{
    {Command::kCloseAllStructures, Calls<&TKalvoro::CloseAllStructureWindows>},
    {Command::kToggleCpuMeasure, Calls<&TKalvoro::ToggleCpuMeasure>, nullptr,
     [](TKalvoro& app, int32_t) { return app.MeasuresCpu(); }},
    {Command::kToggleModuleSorting, Calls<&TKalvoro::ToggleShowModuleSorting>, nullptr,
     [](TKalvoro& app, int32_t) { return app.ShowsModuleSorting(); }},
    {Command::kToggleEventOrder, Calls<&TKalvoro::ToggleShowEventOrder>, nullptr,
     [](TKalvoro& app, int32_t) { return app.ShowsEventOrder(); }},
};

// ---- Opening

bool TKalvoro::OpenStructure(const StructureProxy& wanted, void* target) {
    StructureProxy structure = wanted;
    if (structure.NeedsResolve()) structure.Resolve(mpEnsemble);
    if (!structure.mpModule || !structure.mpModule->LiesInside(nullptr)) return false;  // a mark may name a deleted one
    const ModViewWithStructureData* record = structure.mpModule->GetStructViewData();
    // Where there is a view record, its lock decides. Without one, only the structure of a core
    // cell can be opened.
    if (record ? record->mLocked : !structure.mIsCoreCell) return false;

    // A window that already shows the structure wins, even if a new one was asked for. Otherwise a
    // null target takes the first window and a given target its own, if it is still listed. When
    // none of these is found, a new window is made.
    auto found = std::ranges::find(mStructureWindows, structure, &StructureWindow::GetProxy);
    if (found == mStructureWindows.end() && target != kNewStructureWindow) {
        found = target ? std::ranges::find(mStructureWindows, target) : mStructureWindows.begin();
        if (found != mStructureWindows.end() && !(*found)->ShowStructure(structure)) return false;
    }
    if (found != mStructureWindows.end()) {
        (*found)->BringUp();
        return true;
    }
    auto window = std::make_unique<StructureWindow>(this);
    if (!window->ShowStructure(structure)) return false;
    // Taking the record out empties it, so the placement serves one window and the next doesn't
    // open on top of it.
    window->Open(std::exchange(mpEnsemble->mWindowLayouts.mCurrentStructure, {}));
    if (!window->HasWindow()) return false;
    // Up to here a failed return deletes the window through the unique_ptr. From here on the list
    // holds a plain pointer, and erasing it from there deletes nothing.
    mStructureWindows.push_back(window.release());
    return true;
}

void TKalvoro::OpenStructureWindow(TSModul* module, void* window) { OpenStructure(StructureProxy(module), window); }

bool TKalvoro::OpenStructureWindowFromRecord(const StructureWindowStateRecord& record) {
    // The record goes where OpenStructure looks for the placement of a new window.
    const ChangeScope pending(mpEnsemble->mWindowLayouts.mCurrentStructure, record);
    return OpenStructure(record.mStructure, kNewStructureWindow);
}

void TKalvoro::ShowStructureWindow() {
    if (mStructureWindows.empty())
        OpenStructureWindow(mpEnsemble->mRoot, nullptr);
    else
        mStructureWindows.front()->BringUp();
}

// ---- Closing and remembering

void TKalvoro::CloseStructureWindowsOf(TSModul* module, bool children) {
    // The loop runs over a copy, because closing a window erases it from the list.
    for (StructureWindow* window : std::vector(mStructureWindows)) {
        const TSModul* shown = window->GetProxy().mpModule;
        while (children && shown && shown != module) shown = shown->mpParent;
        // With children, the climb has stopped at the module or run out at null, so a window that
        // shows something deeper inside it closes too.
        if (shown == module) window->Destroy();
    }
}

void TKalvoro::CloseAllStructureWindows() {
    for (StructureWindow* window : std::vector(mStructureWindows)) window->Destroy();
    if (mpEnsemble) mpEnsemble->mWindowLayouts.mStructures.clear();
}

// The next one opens where this one was.
void TKalvoro::OnStructureWindowClosed(StructureWindow* window) {
    // While the ensemble is being cleared the record isn't kept, so the old document's window
    // doesn't set the place for the next.
    if (!mpEnsemble->mClearing) mpEnsemble->mWindowLayouts.mCurrentStructure = window->GetRecord();
    std::erase(mStructureWindows, window);
}

void TKalvoro::StoreStructureWindows() {
    std::vector<StructureWindowStateRecord>& records = mpEnsemble->mWindowLayouts.mStructures;
    // The records are built anew from the open windows, so those of closed ones don't linger.
    records.clear();
    for (const StructureWindow* window : mStructureWindows) records.push_back(window->GetRecord());
}

void TKalvoro::UpdateStructureWindowTitles() {
    for (StructureWindow* window : mStructureWindows) window->UpdateTitle();
}

// ---- Figures in place of names. One sort is shown at a time.

bool TKalvoro::MeasuresCpu() const { return mpEnsemble->mAudioEngine->mProfiling; }

// Whether CPU use is measured is held by the engine, not by a flag here, so the other two toggles
// switch it off through this function.
static void MeasureCpu(TEnsemble& ensemble, bool on) {
    ensemble.mAudioEngine->SetProfiling(on);
    if (!on) ensemble.mRoot->UpdateCpuUsage(false);
}

void TKalvoro::ToggleCpuMeasure() {
    MeasureCpu(*mpEnsemble, !MeasuresCpu());
    mShowModuleSorting = mShowEventOrder = false;
}

void TKalvoro::ToggleShowModuleSorting() {
    MeasureCpu(*mpEnsemble, false);
    // The other two are off by now, so a second toggle turns off the last one and the names come
    // back.
    mShowModuleSorting = !mShowModuleSorting;
    mShowEventOrder = false;
}

void TKalvoro::ToggleShowEventOrder() {
    MeasureCpu(*mpEnsemble, false);
    mShowEventOrder = !mShowEventOrder;
    mShowModuleSorting = false;
}
