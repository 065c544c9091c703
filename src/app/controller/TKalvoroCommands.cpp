// What the menus of the main window do, and what reaches the application when no window wanted it.

#include "app/RecentFileList.h"
#include "app/controller/TKalvoro.h"
#include "engine/AudioEngine.h"
#include "model/graph/SendTerminalCommands.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsemble.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"
#include "uia/WindowBase.h"
#include "views/Command.h"
#include "views/FileKinds.h"

using namespace ZA::UIA;

namespace {

constexpr int32_t kControlRates[] = {25, 50, 100, 200, 400, 800, 1600, 2400, 3200};

using App = TKalvoro;
using Run = void (*)(App&, int32_t index);
using Ask = bool (*)(App&, int32_t index);

bool Never(App&, int32_t) { return false; }

struct CommandRange {
    CommandRange(int32_t only) : first(only), last(only) {}
    CommandRange(int32_t from, int32_t to) : first(from), last(to) {}

    int32_t first, last;
};

// The functions get the command's place in its range.
struct Entry {
    CommandRange commands;
    Run run;
    Ask isEnabled = nullptr;  // none: always
    Ask isChecked = nullptr;  // none: never
};

int32_t CountPanelsets(App& app) {
    return static_cast<int32_t>(app.GetEnsemble()->mPanelsetStore->CollectPanelsets().size());
}
AudioEngine& GetEngine(App& app) { return *app.GetEnsemble()->mAudioEngine; }

const Entry kEntries[] = {
    {{Command::kFirstRecentFile, Command::kLastRecentFile}, [](App& app, int32_t i) { app.OpenRecentFile(i); }},
    {Command::kNew, [](App& app, int32_t) { app.NewEnsemble(); }},
    {Command::kOpen, [](App& app, int32_t) { app.OpenEnsembleDialog(); }},
    {Command::kSave, [](App& app, int32_t) { app.SaveEnsemble(); }},
    {Command::kSaveAs, [](App& app, int32_t) { app.SaveEnsembleAs(); }},

    {Command::kUndo, [](App& app, int32_t) { app.UndoLast(); },
     [](App& app, int32_t) { return app.GetEnsemble()->CanUndo(); }},
    {Command::kRedo, [](App& app, int32_t) { app.RedoLast(); },
     [](App& app, int32_t) { return app.GetEnsemble()->CanRedo(); }},

    {{Command::kFirstSampleRate, Command::kLastSampleRate},
     [](App& app, int32_t i) { app.SetRateFactor(i); },
     nullptr,
     [](App& app, int32_t i) { return app.IsRateFactor(i); }},
    {{Command::kFirstControlRate, Command::kLastControlRate},
     [](App& app, int32_t i) { app.SetControlRate(kControlRates[i]); },
     nullptr,
     [](App& app, int32_t i) { return GetEngine(app).mControlRate == kControlRates[i]; }},
    {Command::kToggleMidiLearn, [](App& app, int32_t) { app.ToggleMidiLearn(); }, nullptr,
     [](App& app, int32_t) { return app.GetEnsemble()->IsMidiLearnOn(); }},
    {Command::kToggleProtection, [](App& app, int32_t) { app.ToggleProtection(); }, nullptr,
     [](App& app, int32_t) { return app.GetEnsemble()->IsProtected(); }},
    {Command::kToggleAutomaticLayout, [](App& app, int32_t) { app.ToggleAutomaticLayout(); }, nullptr,
     [](App& app, int32_t) { return app.GetEnsemble()->IsAutomaticLayout(); }},
    {Command::kToggleExternalSync, [](App& app, int32_t) { app.ToggleExternalSync(); }, nullptr,
     [](App& app, int32_t) { return GetEngine(app).mExternalSync && !GetEngine(app).mMidiClockOut; }},
    {Command::kToggleMidiClockOut, [](App& app, int32_t) { app.ToggleMidiClockOut(); }, nullptr,
     [](App& app, int32_t) { return GetEngine(app).mMidiClockOut && !GetEngine(app).mExternalSync; }},
    {Command::kClockStart, [](App& app, int32_t) { app.ClockStart(); }, nullptr,
     [](App& app, int32_t) { return GetEngine(app).mClockRunning != 0; }},
    {Command::kClockStop, [](App& app, int32_t) { app.ClockStop(); }, nullptr,
     [](App& app, int32_t) { return !GetEngine(app).mClockRunning && GetEngine(app).mClockAtStart; }},
    {Command::kTempoUp, [](App& app, int32_t) { app.TempoUp(); }},
    {Command::kTempoDown, [](App& app, int32_t) { app.TempoDown(); }},

    {Command::kToggleAudio, [](App& app, int32_t) { app.ToggleAudio(); }},
    {Command::kToggleOptimization, [](App& app, int32_t) { app.ToggleOptimization(); },
     [](App& app, int32_t) { return app.IsOptimizationAvailable(); }},
    {Command::kToggleProblemMergers, [](App& app, int32_t) { app.ToggleProblemMergers(); }, nullptr,
     [](App& app, int32_t) { return app.ShowsProblemMergers(); }},
    {Command::kToggleEventOption, [](App& app, int32_t) { app.ToggleEventOption(); }, nullptr,
     [](App& app, int32_t) { return app.GetEnsemble()->mSwitchReceiveSources != 0; }},

    {Command::kShowPanel, [](App& app, int32_t) { app.ShowEnsemblePanel(); }},
    {Command::kToggleToolbox, [](App& app, int32_t) { app.ToggleToolbar(); }},
    {Command::kToggleHints, [](App& app, int32_t) { app.ToggleHints(); }},
    {{Command::kFirstStorePanelset, Command::kLastStorePanelset},
     [](App& app, int32_t i) { app.StorePanelset(i); },
     [](App& app, int32_t i) { return CountPanelsets(app) >= i; }},
    {{Command::kFirstRecallPanelset, Command::kLastRecallPanelset},
     [](App& app, int32_t i) { app.RecallPanelset(i); },
     [](App& app, int32_t i) { return CountPanelsets(app) > i; }},

    // In the menu, but this program can't do them.
    {Command::kImportMidiFile, nullptr, Never},
    {Command::kPlayMidiFile, nullptr, Never},
    {Command::kToggleMidiFileLoop, nullptr, Never},
    {Command::kToggleMidiFileTempo, nullptr, Never},
    {Command::kToggleCpuMeasure, nullptr, Never},
    {Command::kToggleModuleSorting, nullptr, Never},
    {Command::kToggleEventOrder, nullptr, Never},
    {Command::kShowAudioMidiSettings, nullptr, Never},
    {Command::kShowOscSettings, nullptr, Never},
    {Command::kShowPreferencesAlias, nullptr, Never},
    {Command::kShowPreferences, nullptr, Never},
    {Command::kRescanLibraries, nullptr, Never},
    {Command::kShowAboutAlias, nullptr, Never},
    {Command::kShowAbout, nullptr, Never},
    {Command::kTogglePlayer, nullptr, Never},
    {Command::kToggleRecorder, nullptr, Never},
    {Command::kToggleProperties, nullptr, Never},
    {Command::kShowProperties, nullptr, Never},
    {Command::kToggleMapEditor, nullptr, Never},
    {Command::kToggleBrowser, nullptr, Never},
    {Command::kShowBrowser, nullptr, Never},
    {Command::kToggleSnapshots, nullptr, Never},
    {Command::kShowSnapshots, nullptr, Never},
    {Command::kResetToolWindowPositions, nullptr, Never},
    {Command::kCloseAllStructures, nullptr, Never},
};

const Entry* FindEntry(int32_t command) {
    for (const Entry& entry : kEntries)
        if (command >= entry.commands.first && command <= entry.commands.last) return &entry;
    return nullptr;
}

// Texts that follow what the program does; empty: the menu's own text stays.
std::string GetLabel(const App& app, int32_t command) {
    const TEnsemble& ensemble = *app.GetEnsemble();
    switch (command) {
        case Command::kUndo: return ensemble.CanUndo() ? "&Undo " + ensemble.mCommandManager->GetUndoName() : "&Undo";
        case Command::kRedo: return ensemble.CanRedo() ? "&Redo " + ensemble.mCommandManager->GetRedoName() : "&Redo";
        case Command::kToggleProtection: return ensemble.IsProtected() ? "Set Unprotected" : "Set Protected";
        case Command::kToggleAudio: return app.IsAudioRunning() ? "Stop &Audio" : "Run &Audio";
        case Command::kToggleOptimization: return app.IsOptimizationOn() ? "Optimization Off" : "Optimization On";
        case Command::kToggleToolbox: return app.IsToolboxVisible() ? "Hide Toolbox" : "Show Toolbox";
        case Command::kToggleHints: return app.AreHintsShown() ? "Hide Hints" : "Show Hints";
        default: return {};
    }
}

}  // namespace

bool TKalvoro::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    result = 0;
    const Entry* const entry = FindEntry(command);
    if (!entry || !mpEnsemble) return entry;
    const int32_t index = command - entry->commands.first;
    if (phase == kExecute && entry->run) entry->run(*this, index);
    if (phase == kIsEnabled) result = !entry->isEnabled || entry->isEnabled(*this, index);
    if (phase == kIsChecked) result = entry->isChecked && entry->isChecked(*this, index);
    return true;
}

bool TKalvoro::HandleEvent(int event, void* data) {
    if (event == kOpenRequest) {
        const auto& file = *static_cast<ZA::GP::FileName*>(data);
        if (file.GetKind() != GetProgramFileKind(kEnsembleKind)) return false;
        OpenDocument(file);
        return true;
    }
    if (event == kUpdateMenuItem && mpEnsemble) {
        const auto& item = *static_cast<MenuItemEventData*>(data);
        const std::string label = GetLabel(*this, item.command);
        if (!label.empty()) SetMenuItemText(item, label.c_str());
    }
    if (KalvoroCmdHandler::HandleEvent(event, data)) return true;
    if (event == kMenuOpening && mRecentFiles &&
        static_cast<MenuItemEventData*>(data)->menu->GetHandle() == mRecentFiles->GetMenu().GetHandle()) {
        mRecentFiles->RefreshMenu();
        return true;
    }
    if (event != kQueryQuit) return false;
    SaveToolWindowLayout();
    SaveMainWindowPlacement();
    auto& query = *static_cast<QueryEventData*>(data);
    query.allowed = ConfirmDiscard();
    if (query.allowed) UpdateLastEnsembleValid();
    return true;
}

// Ensembles that are dropped on the main window replace the present one.
bool TKalvoro::HandleMainWindowDrop(int event, void* data) {
    if (event != kDragOver && event != kDrop) return false;
    auto& drag = *static_cast<DragEventData*>(data);
    if (drag.type != DragDropData::kFileNames) return false;
    const auto& files = *static_cast<DragDropFileNameData*>(drag.payload);
    ZA::GP::FileName file;
    int32_t position = 0;
    if (!files.NextOfKind(GetProgramFileKind(kEnsembleKind), position, file)) return false;
    if (event == kDragOver)
        drag.target = mpMainWindow;
    else
        OpenDocument(file);
    return true;
}

void TKalvoro::OpenRecentFile(int32_t index) {
    if (!mRecentFiles || index >= static_cast<int32_t>(mRecentFiles->mEntries.size())) return;
    const ZA::GP::FileName file = mRecentFiles->mEntries[index];  // opening it changes the list
    OpenDocument(file);
}

void TKalvoro::UndoLast() {
    if (mpEnsemble) mpEnsemble->Undo();
}

void TKalvoro::RedoLast() {
    if (mpEnsemble) mpEnsemble->Redo();
}

void TKalvoro::ToggleMidiLearn() {
    mpEnsemble->SetMidiLearn(!mpEnsemble->IsMidiLearnOn());
    UpdateToolbar();
}

void TKalvoro::ToggleProtection() {
    mpEnsemble->SetProtected(!mpEnsemble->IsProtected());
    UpdateToolbar();
    RefreshProperties(mpEnsemble->mRoot);
}

void TKalvoro::ToggleAutomaticLayout() { AutomaticLayoutCommand(mpEnsemble, !mpEnsemble->IsAutomaticLayout()).Do(); }

void TKalvoro::ToggleExternalSync() {
    AudioEngine& engine = *mpEnsemble->mAudioEngine;
    engine.SetExternalSync(!engine.mExternalSync);
    UpdateToolbar();
    RefreshProperties(mpEnsemble->mRoot);
}

void TKalvoro::ToggleMidiClockOut() {
    AudioEngine& engine = *mpEnsemble->mAudioEngine;
    engine.SetMidiClockOut(!engine.mMidiClockOut);
    UpdateToolbar();
    RefreshProperties(mpEnsemble->mRoot);
}

void TKalvoro::ToggleEventOption() {
    mpEnsemble->mSwitchReceiveSources = !mpEnsemble->mSwitchReceiveSources;
    mpEnsemble->UpdateModulesFull();
}

void TKalvoro::StorePanelset(int32_t index) {
    PanelsetStore& store = *mpEnsemble->mPanelsetStore;
    const int32_t count = static_cast<int32_t>(store.CollectPanelsets().size());
    if (index > count) return;
    if (index < count) {
        store.StorePanelset(store.GetPanelsetNumber(index));
        return;
    }
    const int32_t slot = store.CreatePanelset("Panelset-" + std::to_string(index + 1));
    store.StorePanelset(slot);
    store.RecallPanelset(slot);  // it is the current one now
}

void TKalvoro::RecallPanelset(int32_t index) {
    PanelsetStore& store = *mpEnsemble->mPanelsetStore;
    const int32_t slot = store.GetPanelsetNumber(index);
    if (slot >= 0) store.RecallPanelset(slot);
}
