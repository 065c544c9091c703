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
#include "views/FileKinds.h"

using namespace ZA::UIA;

namespace {

constexpr int32_t kControlRates[] = {25, 50, 100, 200, 400, 800, 1600, 2400, 3200};

using App = TKalvoro;
using Run = void (*)(App&, int32_t index);
using Ask = bool (*)(App&, int32_t index);

bool Never(App&, int32_t) { return false; }

// Commands with numbers from first to last; the functions get how many come before it.
struct Entry {
    int32_t first, last;
    Run run;
    Ask isEnabled = nullptr;  // none: always
    Ask isChecked = nullptr;  // none: never
};

int32_t CountPanelsets(App& app) {
    return static_cast<int32_t>(app.GetEnsemble()->mPanelsetStore->CollectPanelsets().size());
}
AudioEngine& GetEngine(App& app) { return *app.GetEnsemble()->mAudioEngine; }

const Entry kEntries[] = {
    {1010, 1017, [](App& app, int32_t i) { app.OpenRecentFile(i); }},
    {30201, 30201, [](App& app, int32_t) { app.NewEnsemble(); }},
    {30202, 30202, [](App& app, int32_t) { app.OpenEnsembleDialog(); }},
    {30204, 30204, [](App& app, int32_t) { app.SaveEnsemble(); }},
    {30205, 30205, [](App& app, int32_t) { app.SaveEnsembleAs(); }},

    {30101, 30101, [](App& app, int32_t) { app.UndoLast(); },
     [](App& app, int32_t) { return app.GetEnsemble()->CanUndo(); }},
    {30102, 30102, [](App& app, int32_t) { app.RedoLast(); },
     [](App& app, int32_t) { return app.GetEnsemble()->CanRedo(); }},

    {1050, 1060, [](App& app, int32_t i) { app.SetRateFactor(i); }, nullptr,
     [](App& app, int32_t i) { return app.IsRateFactor(i); }},
    {1061, 1069, [](App& app, int32_t i) { app.SetControlRate(kControlRates[i]); }, nullptr,
     [](App& app, int32_t i) { return GetEngine(app).mControlRate == kControlRates[i]; }},
    {1080, 1080, [](App& app, int32_t) { app.ToggleMidiLearn(); }, nullptr,
     [](App& app, int32_t) { return app.GetEnsemble()->IsMidiLearnOn(); }},
    {1081, 1081, [](App& app, int32_t) { app.ToggleProtection(); }, nullptr,
     [](App& app, int32_t) { return app.GetEnsemble()->IsProtected(); }},
    {1082, 1082, [](App& app, int32_t) { app.ToggleAutomaticLayout(); }, nullptr,
     [](App& app, int32_t) { return app.GetEnsemble()->IsAutomaticLayout(); }},
    {1083, 1083, [](App& app, int32_t) { app.ToggleExternalSync(); }, nullptr,
     [](App& app, int32_t) { return GetEngine(app).mExternalSync && !GetEngine(app).mMidiClockOut; }},
    {1084, 1084, [](App& app, int32_t) { app.ToggleMidiClockOut(); }, nullptr,
     [](App& app, int32_t) { return GetEngine(app).mMidiClockOut && !GetEngine(app).mExternalSync; }},
    {1085, 1085, [](App& app, int32_t) { app.ClockStart(); }, nullptr,
     [](App& app, int32_t) { return GetEngine(app).mClockRunning != 0; }},
    {1086, 1086, [](App& app, int32_t) { app.ClockStop(); }, nullptr,
     [](App& app, int32_t) { return !GetEngine(app).mClockRunning && GetEngine(app).mClockAtStart; }},
    {1087, 1087, [](App& app, int32_t) { app.TempoUp(); }},
    {1088, 1088, [](App& app, int32_t) { app.TempoDown(); }},

    {1200, 1200, [](App& app, int32_t) { app.ToggleAudio(); }},
    {1204, 1204, [](App& app, int32_t) { app.ToggleOptimization(); },
     [](App& app, int32_t) { return app.IsOptimizationAvailable(); }},
    {1205, 1205, [](App& app, int32_t) { app.ToggleProblemMergers(); }, nullptr,
     [](App& app, int32_t) { return app.ShowsProblemMergers(); }},
    {1206, 1206, [](App& app, int32_t) { app.ToggleEventOption(); }, nullptr,
     [](App& app, int32_t) { return app.GetEnsemble()->mSwitchReceiveSources != 0; }},

    {1230, 1230, [](App& app, int32_t) { app.ShowEnsemblePanel(); }},
    {1231, 1231, [](App& app, int32_t) { app.ToggleToolbar(); }},
    {1234, 1234, [](App& app, int32_t) { app.ToggleHints(); }},
    {1251, 1258, [](App& app, int32_t i) { app.StorePanelset(i); },
     [](App& app, int32_t i) { return CountPanelsets(app) >= i; }},
    {1261, 1268, [](App& app, int32_t i) { app.RecallPanelset(i); },
     [](App& app, int32_t i) { return CountPanelsets(app) > i; }},

    // In the menu, but this program can't do them.
    {1002, 1002, nullptr, Never},  // MIDI files
    {1089, 1091, nullptr, Never},
    {1201, 1203, nullptr, Never},  // measuring, order of modules and events
    {1207, 1210, nullptr, Never},  // set-up, OSC, preferences, libraries
    {1224, 1224, nullptr, Never},
    {1232, 1233, nullptr, Never},  // player, recorder
    {1235, 1239, nullptr, Never},  // properties, map editor, browser
    {1241, 1244, nullptr, Never},  // snapshots, positions of these, structures
    {30001, 30001, nullptr, Never},
    {30003, 30003, nullptr, Never},
};

const Entry* FindEntry(int32_t command) {
    for (const Entry& entry : kEntries)
        if (command >= entry.first && command <= entry.last) return &entry;
    return nullptr;
}

// Texts that follow what the program does; empty: the menu's own text stays.
std::string GetLabel(const App& app, int32_t command) {
    const TEnsemble& ensemble = *app.GetEnsemble();
    switch (command) {
        case 30101: return ensemble.CanUndo() ? "&Undo " + ensemble.mCommandManager->GetUndoName() : "&Undo";
        case 30102: return ensemble.CanRedo() ? "&Redo " + ensemble.mCommandManager->GetRedoName() : "&Redo";
        case 1081: return ensemble.IsProtected() ? "Set Unprotected" : "Set Protected";
        case 1200: return app.IsAudioRunning() ? "Stop &Audio" : "Run &Audio";
        case 1204: return app.IsOptimizationOn() ? "Optimization Off" : "Optimization On";
        case 1231: return app.IsToolboxVisible() ? "Hide Toolbox" : "Show Toolbox";
        case 1234: return app.AreHintsShown() ? "Hide Hints" : "Show Hints";
        default: return {};
    }
}

}  // namespace

bool TKalvoro::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    result = 0;
    const Entry* const entry = FindEntry(command);
    if (!entry || !mpEnsemble) return entry;
    const int32_t index = command - entry->first;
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
