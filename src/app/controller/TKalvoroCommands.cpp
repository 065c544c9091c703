// What the menus of the main window do, and what reaches the application when no window wanted it.

#include "app/RecentFileList.h"
#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"
#include "engine/AudioEngine.h"
#include "model/graph/SendTerminalCommands.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/DocumentViews.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"
#include "uia/WindowBase.h"
#include "views/Command.h"
#include "views/FileKinds.h"

using namespace ZA::UIA;

namespace {

// Known, and without any effect.
constexpr int32_t kUndoPlaceholder = 1040, kFirstSpareCommand = 1220, kLastSpareCommand = 1223;

using App = TKalvoro;

// The count decides which menu places are live: with three sets, places 0 to 2 can be recalled,
// and place 3 can be stored to as well, which adds a set.
int32_t CountPanelsets(App& app) {
    return static_cast<int32_t>(app.GetEnsemble()->mPanelsetStore->CollectPanelsets().size());
}
bool IsPanelOpen() { return GetDocumentViews().GetEnsemblePanel(); }  // panel sets are taken from it and put on it
AudioEngine& GetEngine(App& app) { return *app.GetEnsemble()->mAudioEngine; }

// Without a step to name, the label stands alone and gets no trailing space; "&Undo" with the step
// "Open Macro" becomes "&Undo Open Macro".
std::string NameStep(const std::string& label, const std::string& step) {
    return step.empty() ? label : label + " " + step;
}

// An entry holds a command id or a range of ids, then what runs it, whether it is enabled, whether
// it is checked, and its label. The functions get the place within the range, not the id. They use
// the ensemble without a test of their own, so callers must make sure that there is one, as
// DoCommand and HandleEvent do.
const CommandTable kMainCommands{
    {{Command::kFirstRecentFile, Command::kLastRecentFile}, [](App& app, int32_t i) { app.OpenRecentFile(i); }},
    {Command::kNew, Calls<&App::NewEnsemble>},
    {Command::kOpen, Calls<&App::OpenEnsembleDialog>},
    {Command::kSave, Calls<&App::SaveEnsemble>},
    {Command::kSaveAs, Calls<&App::SaveEnsembleAs>},

    {Command::kUndo, [](App& app, int32_t) { app.GetEnsemble()->Undo(); },
     [](App& app, int32_t) { return app.GetEnsemble()->CanUndo(); }, nullptr,
     [](App& app) { return NameStep("&Undo", app.GetEnsemble()->mCommandManager->GetUndoName()); }},
    {Command::kRedo, [](App& app, int32_t) { app.GetEnsemble()->Redo(); },
     [](App& app, int32_t) { return app.GetEnsemble()->CanRedo(); }, nullptr,
     [](App& app) { return NameStep("&Redo", app.GetEnsemble()->mCommandManager->GetRedoName()); }},
    {kUndoPlaceholder, [](App&, int32_t) {}, [](App& app, int32_t) { return app.GetEnsemble()->CanUndo(); }},
    {{kFirstSpareCommand, kLastSpareCommand}, [](App&, int32_t) {}},

    {{Command::kFirstSampleRate, Command::kLastSampleRate},
     [](App& app, int32_t i) { app.SetRateFactor(i); },
     nullptr,
     [](App& app, int32_t i) { return app.IsRateFactor(i); }},
    {{Command::kFirstControlRate, Command::kLastControlRate},
     [](App& app, int32_t i) { app.SetControlRate(App::kControlRates[i]); },
     nullptr,
     [](App& app, int32_t i) { return GetEngine(app).mControlRate == App::kControlRates[i]; }},
    {Command::kToggleMidiLearn, Calls<&App::ToggleMidiLearn>, nullptr,
     [](App& app, int32_t) { return app.GetEnsemble()->IsMidiLearnOn(); }},
    {Command::kToggleProtection, Calls<&App::ToggleProtection>, nullptr,
     [](App& app, int32_t) { return app.GetEnsemble()->IsProtected(); },
     [](App& app) -> std::string { return app.GetEnsemble()->IsProtected() ? "Set Unprotected" : "Set Protected"; }},
    {Command::kToggleAutomaticLayout, Calls<&App::ToggleAutomaticLayout>, nullptr,
     [](App& app, int32_t) { return app.GetEnsemble()->IsAutomaticLayout(); }},
    {Command::kToggleExternalSync, Calls<&App::ToggleExternalSync>, nullptr,
     [](App& app, int32_t) { return GetEngine(app).mExternalSync && !GetEngine(app).mMidiClockOut; }},
    {Command::kToggleMidiClockOut, Calls<&App::ToggleMidiClockOut>, nullptr,
     [](App& app, int32_t) { return GetEngine(app).mMidiClockOut && !GetEngine(app).mExternalSync; }},
    {Command::kClockStart, Calls<&App::ClockStart>, nullptr,
     [](App& app, int32_t) { return GetEngine(app).mClockRunning != 0; }},
    {Command::kClockStop, Calls<&App::ClockStop>, nullptr,
     [](App& app, int32_t) { return !GetEngine(app).mClockRunning && GetEngine(app).mClockAtStart; }},
    {Command::kTempoUp, Calls<&App::TempoUp>},
    {Command::kTempoDown, Calls<&App::TempoDown>},

    {Command::kToggleAudio, Calls<&App::ToggleAudio>, nullptr, nullptr,
     [](App& app) -> std::string { return app.IsAudioRunning() ? "Stop &Audio" : "Run &Audio"; }},
    {Command::kToggleOptimization, Calls<&App::ToggleOptimization>,
     [](App& app, int32_t) { return app.IsOptimizationAvailable(); }, nullptr,
     [](App& app) -> std::string { return app.IsOptimizationOn() ? "Optimization Off" : "Optimization On"; }},
    {Command::kToggleProblemMergers, Calls<&App::ToggleProblemMergers>, nullptr,
     [](App& app, int32_t) { return app.ShowsProblemMergers(); }},
    {Command::kToggleEventOption, Calls<&App::ToggleEventOption>, nullptr,
     [](App& app, int32_t) { return app.GetEnsemble()->mSwitchReceiveSources != 0; }},

    {Command::kShowPanel, Calls<&App::ShowEnsemblePanel>},
    {Command::kToggleToolbox, Calls<&App::ToggleToolbar>, nullptr, nullptr,
     [](App& app) -> std::string { return app.IsToolboxVisible() ? "Hide Toolbox" : "Show Toolbox"; }},
    {Command::kToggleHints, Calls<&App::ToggleHints>, nullptr, nullptr,
     [](App& app) -> std::string { return app.AreHintsShown() ? "Hide Hints" : "Show Hints"; }},
    {{Command::kFirstStorePanelset, Command::kLastStorePanelset},
     [](App& app, int32_t i) { app.StorePanelset(i); },
     [](App& app, int32_t i) { return IsPanelOpen() && CountPanelsets(app) >= i; }},
    {{Command::kFirstRecallPanelset, Command::kLastRecallPanelset},
     [](App& app, int32_t i) { app.RecallPanelset(i); },
     [](App& app, int32_t i) { return IsPanelOpen() && CountPanelsets(app) > i; }},
};

}  // namespace

// One lookup serves the three phases. The return value says whether the command is known here at
// all, while the answer to "enabled?" or "checked?" goes into result, which stays 0 after running.
bool TKalvoro::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    result = 0;
    const CommandEntry* const entry = CommandTable::Find(command);
    // Without an ensemble a known command is still claimed, but it neither runs nor shows as
    // enabled or checked. An unknown one returns false, so that somebody else may take it.
    if (!entry || !mpEnsemble) return entry;
    // The third id of a range gives index 2; a command that stands alone gives 0.
    const int32_t index = command - entry->commands.first;
    if (phase == kExecute) entry->run(*this, index);
    // An entry without a test is enabled, whereas below, one without a check function is
    // unchecked.
    if (phase == kIsEnabled) result = !entry->isEnabled || entry->isEnabled(*this, index);
    if (phase == kIsChecked) result = entry->isChecked && entry->isChecked(*this, index);
    return true;
}

// The order matters: requests to open a file are settled first, menu texts are set on the way,
// then the base class has its turn, and what it claims never gets as far as the menu and quit
// handling at the end.
bool TKalvoro::HandleEvent(int event, void* data) {
    if (event == kOpenRequest) {
        const auto& file = *static_cast<ZA::GP::FileName*>(data);
        // Files of another kind are refused before the base class has seen the event.
        if (file.GetKind() != GetProgramFileKind(kEnsembleKind)) return false;
        OpenDocument(file);
        return true;
    }
    // Setting the text doesn't settle the event: it goes on to the base class, also when the entry
    // has a label.
    if (event == kUpdateMenuItem && mpEnsemble) {
        const auto& item = *static_cast<MenuItemEventData*>(data);
        const CommandEntry* const entry = CommandTable::Find(item.command);
        if (entry && entry->label) SetMenuItemText(item, entry->label(*this).c_str());
    }
    if (KalvoroCmdHandler::HandleEvent(event, data)) return true;
    // The event arrives for whichever menu opens, so the handles are compared to find out whether
    // it is the one with the recent files.
    if (event == kMenuOpening && mRecentFiles &&
        static_cast<MenuItemEventData*>(data)->menu->GetHandle() == mRecentFiles->GetMenu().GetHandle()) {
        mRecentFiles->RefreshMenu();
        return true;
    }
    if (event != kQueryQuit) return false;
    // Layout and placement are saved before the question is asked, and therefore also when the
    // user then decides to stay.
    SaveToolWindowLayout();
    SaveMainWindowPlacement();
    auto& query = *static_cast<QueryEventData*>(data);
    query.allowed = ConfirmDiscard();
    // Has to follow the question: saving from there runs StoreLastEnsemble, which sets the flag to
    // false, and may give the document another path.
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
    // One ensemble is taken from the dropped files, however many there are; without one the drop
    // is left to others.
    if (!files.NextOfKind(GetProgramFileKind(kEnsembleKind), position, file)) return false;
    // While the files are still being dragged, the window just offers itself as the target;
    // opening waits for the drop.
    if (event == kDragOver)
        drag.target = mpMainWindow;
    else
        OpenDocument(file);
    return true;
}

void TKalvoro::OpenRecentFile(int32_t index) {
    // The range of menu ids can reach past the present list: with three entries, index 3 does
    // nothing.
    if (!mRecentFiles || index >= static_cast<int32_t>(mRecentFiles->mEntries.size())) return;
    const ZA::GP::FileName file = mRecentFiles->mEntries[index];  // opening it changes the list
    OpenDocument(file);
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

// Goes through the command manager as a command, where the switches around it set their state
// directly.
void TKalvoro::ToggleAutomaticLayout() {
    mpEnsemble->mCommandManager->Execute(new AutomaticLayoutCommand(mpEnsemble, !mpEnsemble->IsAutomaticLayout()));
}

// Flips the engine's flag as it stands. The check mark in the menu asks for more, namely that the
// MIDI clock output is off: with both on, neither item is checked.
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

// The modules are brought up to date after the flag has changed, so that the update works with the
// new value.
void TKalvoro::ToggleEventOption() {
    mpEnsemble->mSwitchReceiveSources = !mpEnsemble->mSwitchReceiveSources;
    mpEnsemble->UpdateModulesFull();
}

// An index below the count overwrites that set, one equal to it adds a set, and a higher one is
// ignored. With three sets, 1 overwrites the second, 3 creates "Panelset-4" and 4 does nothing.
void TKalvoro::StorePanelset(int32_t index) {
    PanelsetStore& store = *mpEnsemble->mPanelsetStore;
    const int32_t count = static_cast<int32_t>(store.CollectPanelsets().size());
    if (index > count || !IsPanelOpen()) return;
    if (index < count) {
        // The index is a place in the list, while the store wants its own number for the set; the
        // two needn't agree.
        store.StorePanelset(store.GetPanelsetNumber(index));
        return;
    }
    const int32_t slot = store.CreatePanelset("Panelset-" + std::to_string(index + 1));
    // Filled before it is recalled, as otherwise the panel would be set from a slot into which
    // nothing has been stored yet.
    store.StorePanelset(slot);
    store.RecallPanelset(slot);  // it is the current one now
}

void TKalvoro::RecallPanelset(int32_t index) {
    PanelsetStore& store = *mpEnsemble->mPanelsetStore;
    const int32_t slot = store.GetPanelsetNumber(index);
    // A negative number means that there is no set at this place. The test is repeated here
    // because the method can be called without the menu's own check.
    if (slot < 0 || !IsPanelOpen()) return;
    store.RecallPanelset(slot);
}
