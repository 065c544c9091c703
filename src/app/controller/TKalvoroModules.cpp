// Inserting modules, and what the windows show of the selection.

#include "app/StructureWindow.h"
#include "app/controller/TKalvoro.h"
#include "model/graph/ModulCommands.h"
#include "model/graph/SendTerminalCommands.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/ICtrlData.h"
#include "views/Command.h"

// Inserts modules by command, and keeps the selected module and the current instrument that the
// windows follow. A change of selection sets mSelectionChanged, and FollowSelection later settles
// which module counts and tells the tool windows and structure views. When a module is deleted or
// the ensemble is cleared, the stored pointers are moved or reset before the tool windows hear of
// it.
bool TKalvoro::InsertModule(int32_t command, TSModul* structure, int32_t placement) {
    if (command < Command::kFirstInsertedModule || command > Command::kLastInsertedModule) return false;
    const int32_t type = command - Command::kFirstInsertedModule;
    // True means that the command was one of these, not that a module was added, so a full
    // structure still uses it up.
    if (!HasRoomForModule(*structure, type)) return true;
    CommandManager& commands = *mpEnsemble->mCommandManager;
    TSModul* module = nullptr;
    const bool done = RunGroup(commands, "Insert Module", [&] {
        module = InsertShownModule(*structure, type, placement);
        if (module) {
            module->SelectAlone();
            ConnectSendsAndReceives(module);
            if (type != ModuleType::kVoiceSpreader) commands.Execute(new ModulAudioEnQueueCommand(module));
        }
    });
    // The warning waits until the group has ended, and is skipped if the group failed or made no
    // module.
    if (done && module && module->IsCoreCell()) WarnOfCoreCells(*module, "while a Core Cell Module was inserted.\n");
    return true;
}

// The text in what ends a sentence begun here, so it should start in lower case, as "while a ..."
// does. The module counts if it is a core cell itself or if a search by type finds one in it.
void WarnOfCoreCells(TSModul& added, const char* what) {
    if (added.mpEnsemble->mLegacyModeOff) return;
    if (!added.IsCoreCell() && !added.FindByType(ModuleType::kAudioCoreCell) &&
        !added.FindByType(ModuleType::kEventCoreCell))
        return;
    added.mpEnsemble->OfferLegacyModeOff(
        TStr("Currently the Ensemble has set the \"KALVORO 4 LEGACY MODE\"-Property ON,\n") + what);
}

// ---- The selection, which the windows follow whatever has changed it

void TKalvoro::SelectModule(TSModul* module, bool show) {
    if (!module) return;
    if (show && !module->mSelected) mpEnsemble->mRoot->DeselectTree();
    // With show, the old selection has just been cleared, so this module becomes the shown one.
    // Without it, an unselected module doesn't take the place of one that is selected elsewhere.
    if (module->mSelected || !mpEnsemble->mRoot->FindSelected()) mpSelectedModule = module;
    mSelectionChanged = true;
    FollowSelection();
    if (show) ShowProperties();
}

void TKalvoro::OnSelectionChanged(TSModul* module) {
    mSelectionChanged = true;
    // A shown module that loses its selection hands over to its parent. The root has none and
    // stays.
    if (!module->mSelected && module == mpSelectedModule && module->mpParent) mpSelectedModule = module->mpParent;
}

// Gives the right answer even before FollowSelection has run. The stored module stands if nothing
// has changed or if it is still selected; otherwise the tree is searched, and the stored one is
// the fallback when nothing is selected.
TSModul* TKalvoro::GetSelectedModule() const {
    if (!mSelectionChanged || (mpSelectedModule && mpSelectedModule->mSelected)) return mpSelectedModule;
    TSModul* const selected = mpEnsemble->mRoot->FindSelected();
    return selected ? selected : mpSelectedModule;
}

void TKalvoro::FollowSelection() {
    if (!mSelectionChanged) return;
    mpSelectedModule = GetSelectedModule();
    // The flag is cleared before the windows are told, so a change of selection that one of them
    // makes sets it again and isn't lost.
    mSelectionChanged = false;
    if (!mpSelectedModule) return;
    // Free ground is the ensemble's, but a click there doesn't choose it.
    if (mpSelectedModule->mSelected || !mpSelectedModule->IsEnsembleRoot() || !mpCurrentInstrument)
        SetCurrentInstrument(mpSelectedModule->mpInstr);
    TellToolWindows(&ToolWindow::OnModuleSelected, mpSelectedModule);
    if (!mpSelectedModule->mSelected) return;
    for (const StructureWindow* window : mStructureWindows)
        if (StructureWindowView* view = window->GetView()) view->OnModuleSelected();
}

void TKalvoro::SetCurrentInstrument(TInstr* instrument) {
    mpCurrentInstrument = instrument;
    TellToolWindows(&ToolWindow::OnCurrentInstrumentChanged, instrument);
}

// The snapshot master goes before the ensemble's own instrument. Callers have to expect null,
// which comes back when there is no ensemble or no root.
TInstr* TKalvoro::GetTargetInstrument() const {
    if (mpSnapMaster) return mpSnapMaster;
    return mpEnsemble && mpEnsemble->mRoot ? mpEnsemble->mRoot->mpInstr : nullptr;
}

void TKalvoro::OnModuleNameChanged(TSModul* module) {
    if (module->mType == ModuleType::kInstrument) RefreshPanelsets();
    UpdateStructureWindowTitles();
    TellToolWindows(&ToolWindow::OnModuleNameChanged, module);
}

// Climbs from the instrument's module towards the root, so it also finds a module several levels
// above. A module counts as inside itself, and a null instrument is inside nothing.
static bool IsInside(const TInstr* instrument, const TSModul* module) {
    const TSModul* at = instrument ? instrument->mModule : nullptr;
    while (at && at != module) at = at->mpParent;
    return at;
}

void TKalvoro::OnModuleDeleted(TSModul* module) {
    if (mpSelectedModule == module) {
        mpSelectedModule = module->mpParent;
        mSelectionChanged = true;
    }
    if (IsInside(mpCurrentInstrument, module)) mpCurrentInstrument = nullptr;
    if (IsInside(mpSnapMaster, module)) mpSnapMaster = nullptr;
    TellToolWindows(&ToolWindow::OnModuleDeleted, module);
}

void TKalvoro::OnEnsembleClearing() {
    mpEnsemble->mRoot->DeselectTree();  // the root stays, and isn't to be shown while the next document is read
    mpSelectedModule = nullptr;
    mpCurrentInstrument = mpSnapMaster = nullptr;
    TellToolWindows(&ToolWindow::OnEnsembleClearing);
}

// Goes down through modules of other types too, so an instrument nested in one of them is reached.
static void RefreshInstrumentPanels(TSModul& module) {
    if (module.mType == ModuleType::kInstrument) module.RefreshPanelViews(CtrlViewData::kEverything);
    for (int32_t i = 0; i < module.mNumChildren; ++i) RefreshInstrumentPanels(*module.mppChild[i]);
}

void TKalvoro::RefreshSnapshotsAfterLoad() { RefreshInstrumentPanels(*mpEnsemble->mRoot); }
