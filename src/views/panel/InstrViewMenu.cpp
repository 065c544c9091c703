// An instrument's menu, and what can be dropped on it.
#include "model/DocumentHost.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/CtrlViewDataCommands.h"
#include "uia/DragDrop.h"
#include "views/Command.h"
#include "views/FileKinds.h"
#include "views/ViewHost.h"
#include "views/base/LibraryMenus.h"
#include "views/panel/InstrView.h"

using namespace ZA::UIA;

// The ensemble's own view gets a separate menu and returns early; an instrument gets its panel
// items first, then saving, structure and properties. The menu is built anew on each call, so
// labels and items follow the state at that moment.
bool InstrView::OpenContextMenu(TPoint /*point*/) {
    HPopupMenu menu;
    menu.CreatePopup();
    const bool isEnsembleLocked = mpModule->mpEnsemble->IsProtected();
    if (IsRoot()) {
        menu.InsertItem(-1, "Automatic Layout", Command::kToggleAutomaticLayout);
        menu.InsertSeparator(-1);
        menu.InsertItem(-1, "Ensemble Snapshots", Command::kInstrumentSnapshots);
        menu.InsertSeparator(-1);
        menu.InsertItem(-1, "Save Ensemble As...", Command::kSaveModuleAs);
        if (isEnsembleLocked)
            menu.InsertItem(-1, "Set Unprotected", Command::kUnprotectEnsemble);
        else
            menu.InsertItem(-1, "Set Protected", Command::kProtectEnsemble);
        menu.InsertSeparator(-1);
        menu.InsertItem(-1, "Ensemble Structure", Command::kModuleStructure);
        menu.InsertItem(-1, "Ensemble Properties", Command::kModuleProperties);
        return TrackMenu(menu, {-1, -1});
    }
    AppendPanelItems(menu);
    menu.InsertItem(-1, "Save Instrument As...", Command::kSaveModuleAs);
    if (!isEnsembleLocked) {
        menu.InsertItem(-1, "Duplicate Instrument", Command::kDuplicate);
        menu.InsertItem(-1, "Delete Instrument", Command::kDelete);
    }
    menu.InsertSeparator(-1);
    menu.InsertItem(-1, "Instrument Structure", Command::kModuleStructure);
    menu.InsertSeparator(-1);
    menu.InsertItem(-1, "Instrument Properties", Command::kModuleProperties);
    return TrackMenu(menu, {-1, -1});
}

void InstrView::AppendPanelItems(HMenu& menu) {
    constexpr int32_t kPanelB = 2;
    // The label names the panel one would get, not the one shown. The bit test ignores the
    // minimised flag, so it holds for a minimised view too.
    menu.InsertItem(-1, mRecord.mPanel & kPanelB ? "View A" : "View B", Command::kOtherPanel);
    menu.InsertItem(-1, IsMinimized() ? "Restore View" : "Minimize View", Command::kMinimizeView);
    menu.InsertSeparator(-1);
    // An unlocked panel gets the editing items and returns; the snapshots item below is for a
    // locked one.
    if (!IsLocked()) {
        menu.InsertItem(-1, "Lock Panel", Command::kToggleInstrumentLock);
        menu.InsertSeparator(-1);
        AppendInsertItems(menu);
        menu.InsertSeparator(-1);
        menu.InsertItem(-1, "Select All", Command::kSelectAllControls);
        menu.InsertItem(-1, "Copy Controls From Other Panel", Command::kCopyControlsFromOtherPanel);
        menu.InsertItem(-1, "Copy Controls To Other Panel", Command::kCopyControlsToOtherPanel);
        menu.InsertSeparator(-1);
        return;
    }
    menu.InsertItem(-1, "Snapshots", Command::kInstrumentSnapshots);
    menu.InsertSeparator(-1);
    // While the ensemble is protected, no item to unlock a single instrument is offered.
    if (!mpModule->mpEnsemble->IsProtected()) {
        menu.InsertItem(-1, "Unlock Panel", Command::kToggleInstrumentLock);
        menu.InsertSeparator(-1);
    }
}

void InstrView::AppendInsertItems(HMenu& menu) {
    HMenu controls;
    controls.CreatePopup();
    mpModule->BuildPanelControlMenu(&controls);
    menu.InsertSubmenu(-1, "Insert Built-In Module", controls);
    AppendInsertMacroMenu(menu, *mpModule->mpEnsemble);
}

bool InstrView::RunInstrumentCommand(int32_t command) {
    constexpr int32_t kOtherPanel = 3;
    // The flag is masked out first, then the two panel numbers swap: 1 ^ 3 = 2 and 2 ^ 3 = 1. The
    // local kOtherPanel is this mask, not the command of the same name.
    const int32_t shown = mRecord.mPanel & ~InstrViewData::kMinimized, other = shown ^ kOtherPanel;
    switch (command) {
        case Command::kCopyControlsFromOtherPanel: CopyPanelLayout(*mpModule, other, shown); return true;
        case Command::kCopyControlsToOtherPanel: CopyPanelLayout(*mpModule, shown, other); return true;
        case Command::kOtherPanel: mRecord.SetShownPanel(other); return true;
        // Flips the flag alone and keeps the panel number, whereas the case above hands over a
        // number without the flag.
        case Command::kMinimizeView: mRecord.SetShownPanel(mRecord.mPanel ^ InstrViewData::kMinimized); return true;
        case Command::kSelectAllControls: mpModule->mpInstr->SelectAllControls(); return true;
        case Command::kToggleInstrumentLock:
            // The ensemble itself is not locked this way, yet the command counts as handled.
            if (!IsRoot()) mpModule->mpInstr->SetProtected(!IsLocked());
            return true;
        case Command::kToggleAutomaticLayout: GetViewHost().ToggleAutomaticLayout(); return true;
        default: return false;
    }
}

// Only the commands listed here reach RunInstrumentCommand; the rest of the menu goes to the base
// class. A new case there has to be listed here as well.
bool InstrView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    switch (command) {
        case Command::kOtherPanel:
        case Command::kMinimizeView:
        case Command::kSelectAllControls:
        case Command::kCopyControlsFromOtherPanel:
        case Command::kCopyControlsToOtherPanel:
        case Command::kToggleInstrumentLock:
        case Command::kToggleAutomaticLayout:
            // Each listed command is enabled, but only the automatic layout can have a check mark.
            // Queries return true without running anything.
            result = phase == kIsEnabled || (phase == kIsChecked && command == Command::kToggleAutomaticLayout &&
                                             mpModule->mpEnsemble->IsAutomaticLayout());
            return phase != kExecute || RunInstrumentCommand(command);
        default: return KalvoroViewContainerControl::DoCommand(command, phase, result);
    }
}

// ---- Drag and drop

static DragDropFileNameData* GetMacroFiles(const DragEventData& drag) {
    // The type decides what the payload points to, so it is tested before the cast. Other payloads
    // and file lists without a macro give null.
    auto* files = drag.type == DragDropData::kFileNames ? static_cast<DragDropFileNameData*>(drag.payload) : nullptr;
    return files && files->ContainsKind(GetProgramFileKind(kMacroKind)) ? files : nullptr;
}

static std::vector<int32_t> GetInsertCommands(const DragEventData& drag) {
    if (drag.type != GetModuleDragType()) return {};
    return static_cast<const DragDropModuleData*>(drag.payload)->commands;
}

bool InstrView::OnDragOver(DragEventData& drag) {
    // A drag is taken below the header of an unlocked panel: macro files on the ensemble's view as
    // well, modules only on an instrument's.
    if (IsLocked() || drag.y < kHeaderHeight || (!GetMacroFiles(drag) && (IsRoot() || GetInsertCommands(drag).empty())))
        return KalvoroViewContainerControl::OnDragOver(drag);
    // The place is noted during the drag, since OnDrop passes no point on.
    SetInsertPoint({drag.x, drag.y});
    drag.target = this;
    return true;
}

bool InstrView::OnDrop(DragEventData& drag) {
    const DragDropFileNameData* files = GetMacroFiles(drag);
    if (!files && drag.type != GetModuleDragType()) return KalvoroViewContainerControl::OnDrop(drag);
    RunGroup(*mpModule->mpEnsemble->mCommandManager, "", [&] {
        // A drag has one type, so at most one of the two loops does anything: for files this list
        // is empty, for modules files is null.
        for (const int32_t command : GetInsertCommands(drag))
            GetViewHost().InsertModule(command, mpModule, ViewHost::kOnPanel);
        ZA::GP::FileName file;
        // position carries the search on from one file to the next; the loop ends when no further
        // macro is found.
        for (int32_t position = 0; files && files->NextOfKind(GetProgramFileKind(kMacroKind), position, file);)
            GetViewHost().OpenIntoStructure(file, mpModule, ViewHost::kOnPanel);
    });
    return true;
}
