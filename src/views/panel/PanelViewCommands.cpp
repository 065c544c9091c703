// Menus, commands and dropped files of the ensemble's panel.
#include <algorithm>

#include "engine/EngineHold.h"
#include "model/DocumentHost.h"
#include "model/graph/ModulCommands.h"
#include "model/graph/ShowInVisibleViewsCommand.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "uia/Application.h"
#include "uia/DragDrop.h"
#include "views/Command.h"
#include "views/FileKinds.h"
#include "views/ViewHost.h"
#include "views/base/LibraryMenus.h"
#include "views/panel/InstrView.h"
#include "views/panel/PanelView.h"

using namespace ZA::UIA;

// ---- The mouse on the background

void PanelView::SetClickPoint(TPoint point) {
    // The snapped point is kept twice: in the panel, and as the insert point of the module's
    // control data. The second is skipped when there is no module or it has no such data, so this
    // can also be called on an empty panel.
    mClickPoint = SnapViewPoint(point);
    if (mpModule && mpModule->mpCtrlData) mpModule->mpCtrlData->mInsertPoint = mClickPoint;
}

// Unlike the left button, the right one moves only the click point and leaves the selection alone.
void PanelView::OnRightDown(const MouseButtonEventData& mouse) { SetClickPoint({mouse.x, mouse.y}); }

void PanelView::OnLeftDown(const MouseButtonEventData& mouse) {
    const TPoint point = {mouse.x, mouse.y};
    SetClickPoint(point);
    // The panel's own module is the fallback, so a click beside all views selects that. The loop
    // runs on after a hit: where views overlap, the last one in the list that contains the point
    // is selected.
    TSModul* clicked = mpModule;
    for (const KalvoroViewControl* view : GetViews())
        if (view->GetRect().Contains(point)) clicked = view->GetModule();
    mpModule->mpEnsemble->mApp->SelectModule(clicked, false);
}

bool PanelView::OnDoubleClick(const MouseButtonEventData& mouse) {
    // The & binds tighter than the ?:, so this tests the Alt bit. Without Alt the argument is
    // null, the same as for kOwnerStructure in RunPanelCommand.
    mpModule->OpenStructureWindow(mouse.modifiers & kAlt ? kNewStructureWindow : nullptr);
    return true;
}

// ---- Menus

void PanelView::OpenBackgroundMenu(TPoint point) {
    HPopupMenu menu;
    menu.CreatePopup();
    menu.InsertItem(-1, "Automatic Layout", Command::kToggleAutomaticLayout);
    menu.InsertSeparator(-1);
    menu.InsertItem(-1, "Snapshots", Command::kOwnerSnapshots);
    menu.InsertSeparator(-1);
    // DoCommand reports the library entries as disabled by the same test, so menu and command
    // state have to change together.
    if (!mpModule->mpEnsemble->IsProtected()) {
        AppendInsertInstrumentMenu(menu, *mpModule->mpEnsemble);
        menu.InsertSeparator(-1);
    }
    AppendSaveAndProtectItems(menu, *mpModule->mpEnsemble);
    menu.InsertSeparator(-1);
    menu.InsertItem(-1, "Ensemble &Structure", Command::kOwnerStructure);
    menu.InsertItem(-1, "Ensemble Pr&operties", Command::kOwnerProperties);
    TrackMenu(menu, point);
}

void PanelView::OpenSelectionMenu(TPoint point, const MenuCapabilities& /*capabilities*/) {
    HPopupMenu menu;
    menu.CreatePopup();
    menu.InsertItem(-1, "Set to Default", Command::kSelectedToDefault);
    menu.InsertItem(-1, "MIDI Learn", Command::kToggleMidiLearn);
    // IsTargetLocked is also true when nothing is selected, so these two items need a selection in
    // an unlocked instrument. DoCommand asks the same before it runs them.
    if (!IsTargetLocked()) {
        menu.InsertSeparator(-1);
        menu.InsertItem(-1, "Duplicate selected Controls", Command::kDuplicate);
        menu.InsertItem(-1, "Delete selected Controls", Command::kDelete);
    }
    TrackMenu(menu, point);
}

// ---- Commands

TInstr* PanelView::GetTargetInstrument() const {
    // The target follows the application's selection, not the views of this panel. It is null when
    // the panel has no module, when nothing is selected, or when the selected module has no
    // instrument, so callers have to test it.
    const TSModul* selected = mpModule ? mpModule->mpEnsemble->mApp->GetSelectedModule() : nullptr;
    return selected ? selected->mpInstr : nullptr;
}

bool PanelView::IsTargetLocked() const {
    const TInstr* target = GetTargetInstrument();
    // No target counts as locked, which keeps duplicating and deleting switched off.
    if (!target) return true;
    // For the root the protection of the ensemble decides, for other instruments their own.
    return target->mModule->IsEnsembleRoot() ? mpModule->mpEnsemble->IsProtected() : target->IsProtected();
}

// While the ensemble is protected, the lock of a single instrument can't be changed here.
// DoCommand lets this run only with an unprotected ensemble, so for the root the command can only
// switch protection on; kUnlockEnsemble takes it off.
void PanelView::TogglePanelLock() {
    TEnsemble* ensemble = mpModule->mpEnsemble;
    TInstr* target = GetTargetInstrument();
    if (!target) return;
    if (target->mModule->IsEnsembleRoot())
        ensemble->SetProtected(!ensemble->IsProtected());
    else if (!ensemble->IsProtected())
        target->SetProtected(!target->IsProtected());
}

// The selected controls that can give their data, or take what was copied.
static std::vector<CtrlView*> CollectSelectedDataViews(const KalvoroViewContainer& container, bool forPasting) {
    // The search goes depth first in the order of the views. A view that has a container is only
    // searched and never collected itself, even when it is selected. The cast is unchecked, so
    // each view reached here must be a CtrlView.
    std::vector<CtrlView*> found;
    for (KalvoroViewControl* view : container.GetViews()) {
        auto* control = static_cast<CtrlView*>(view);
        if (const KalvoroViewContainer* inner = view->GetViewContainer())
            std::ranges::copy(CollectSelectedDataViews(*inner, forPasting), std::back_inserter(found));
        else if (view->IsSelected() && (forPasting ? control->CanPasteData() : control->CanCopyData()))
            found.push_back(control);
    }
    return found;
}

bool PanelView::RunPanelCommand(int32_t command) {
    TEnsemble* ensemble = mpModule->mpEnsemble;
    constexpr uint32_t kLeftHeld = 1;
    switch (command) {
        case Command::kDelete:
            // With the left button down nothing is deleted, yet the command still counts as
            // handled. Duplicating follows the same rule.
            if (!(Application::GetMouseButtons() & kLeftHeld)) DeleteSelectedControls();
            return true;
        case Command::kDuplicate:
            if (!(Application::GetMouseButtons() & kLeftHeld)) DuplicateSelectedControls();
            return true;
        // No null test is needed here: DoCommand enables the command only when there is a target,
        // and calls this method only for enabled commands.
        case Command::kSelectAll: GetTargetInstrument()->SelectAllControls(); return true;
        // front() needs a list that isn't empty, which DoCommand has checked with the same
        // arguments. Cut and copy use the first view found, while paste goes to each selected view
        // that can take the data.
        case Command::kCut: CollectSelectedDataViews(*this, false).front()->CutData(); return true;
        case Command::kCopy: CollectSelectedDataViews(*this, false).front()->CopyData(); return true;
        case Command::kPaste:
            for (CtrlView* view : CollectSelectedDataViews(*this, true)) view->PasteData();
            return true;
        case Command::kOwnerStructure: mpModule->OpenStructureWindow(nullptr); return true;
        case Command::kOwnerProperties: mpModule->OpenProperties(); return true;
        case Command::kOwnerSnapshots:
            GetViewHost().ShowInstrumentInSnapshotWindow(mpModule->mpInstr, true);
            return true;
        case Command::kOpenInstrument:
            GetViewHost().OpenFileIntoStructure(command, mpModule, ViewHost::kOnPanel);
            return true;
        case Command::kTogglePanelLock: TogglePanelLock(); return true;
        case Command::kLockEnsemble: ensemble->SetProtected(true); return true;
        case Command::kUnlockEnsemble: ensemble->SetProtected(false); return true;
        case Command::kToggleAutomaticLayout: GetViewHost().ToggleAutomaticLayout(); return true;
        case Command::kSaveOwnerAs: GetViewHost().SaveModuleAs(mpModule); return true;
        case Command::kToggleMidiLearn: GetViewHost().ToggleMidiLearn(); return true;
        case Command::kSelectedToDefault: ensemble->SetSelectedToDefault(); return true;
        default: return false;
    }
}

// One switch serves all phases: it works out whether the command is enabled and checked. Then
// kExecute runs it, kIsEnabled puts the enabled state into result, and another phase gets the
// checked state. A return of false means that the command isn't handled here.
bool PanelView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    result = 0;
    if (!mpModule) return false;
    const TEnsemble* ensemble = mpModule->mpEnsemble;
    KalvoroViewControl* single = nullptr;
    MenuCapabilities selected;
    FindSelectedViews(single, selected);
    bool enabled = true, checked = false;
    switch (command) {
        case Command::kCut:
        case Command::kCopy: enabled = single && !CollectSelectedDataViews(*this, false).empty(); break;
        case Command::kPaste: enabled = !CollectSelectedDataViews(*this, true).empty(); break;
        case Command::kDelete:
        // HasSelectedModule collects with the same arguments as the two actions, so an enabled
        // command starts with at least one module. Deleting may still end up with none, as it
        // leaves voice spreaders out.
        case Command::kDuplicate: enabled = !IsTargetLocked() && HasSelectedModule(); break;
        case Command::kSelectAll: enabled = GetTargetInstrument() && !GetTargetInstrument()->IsProtected(); break;
        case Command::kTogglePanelLock: enabled = !ensemble->IsProtected(); break;
        case Command::kToggleAutomaticLayout: checked = ensemble->IsAutomaticLayout(); break;
        case Command::kToggleMidiLearn:
            // Only the question for the enabled state can be answered with no; in the other phases
            // the first test is already true, so the toggle always runs. While learning is on, the
            // item stays enabled without a selection, so it can be switched off again.
            enabled = phase != kIsEnabled || single || ensemble->IsMidiLearnOn();
            checked = ensemble->IsMidiLearnOn();
            break;
        case Command::kSelectedToDefault: enabled = phase != kIsEnabled || selected.controls > 0; break;
        // These have no condition, but must be listed: otherwise they would fall to the default
        // branch and its test of the library range.
        case Command::kLockEnsemble:
        case Command::kUnlockEnsemble:
        case Command::kOwnerStructure:
        case Command::kOwnerProperties:
        case Command::kOwnerSnapshots:
        case Command::kOpenInstrument:
        case Command::kSaveOwnerAs: break;
        default:
            if (command < Command::kFirstLibraryInstrument || command > Command::kLastLibraryEntry) return false;
            if (phase == kExecute) return GetViewHost().OpenLibraryEntry(command, mpModule, ViewHost::kOnPanel);
            enabled = !ensemble->IsProtected();
    }
    // A disabled command returns true without running, so it counts as handled.
    if (phase == kExecute) return !enabled || RunPanelCommand(command);
    result = phase == kIsEnabled ? enabled : checked;
    return true;
}

// ---- Changes of the selected controls

bool PanelView::HasSelectedModule() {
    std::vector<TSModul*> modules;
    CollectSelectedModules(modules, true);
    return !modules.empty();
}

void PanelView::DeleteSelectedControls() {
    std::vector<TSModul*> modules;
    CollectSelectedModules(modules, true);
    // Voice spreaders are taken out of the list first. If nothing else was selected, the method
    // ends before it opens a group or touches the selection.
    std::erase_if(modules, [](const TSModul* module) { return module->mType == ModuleType::kVoiceSpreader; });
    if (modules.empty()) return;
    TEnsemble* ensemble = mpModule->mpEnsemble;
    CommandManager& history = *ensemble->mCommandManager;
    RunGroup(history, "Delete Controls", [&] {
        // The hold lives until the end of the lambda and so spans both loops.
        const EngineHold hold(*ensemble);
        // This needs a pass of its own: every module gets its dequeue command before the first one
        // is deleted. In a single loop, modules would be deleted while later ones still waited for
        // theirs.
        for (TSModul* module : modules) history.Execute(new ModulAudioDeQueueCommand(module));
        for (TSModul* module : modules) {
            // The views come first because this command is still given the module, which the next
            // line deletes.
            history.Execute(new RemoveFromVisibleViewsCommand(module));
            ModulDeleteCommand::doDelete(ensemble, module, true);
        }
    });
    // The selected module may be among the deleted ones, so the selection moves to the root.
    ensemble->mApp->SelectModule(ensemble->mRoot, false);
}

void PanelView::DuplicateSelectedControls() {
    std::vector<TSModul*> modules;
    CollectSelectedModules(modules, true);
    // Neighbours in the list with the same parent are duplicated in one call. For parents A, A, B
    // the first pass takes 0 to 2 and the second 2 to 3. For A, B, A there are three calls, since
    // only adjacent modules are joined. Each pass takes at least one module, so the loop ends.
    for (size_t first = 0; first < modules.size();) {
        size_t last = first;
        TSModul* parent = modules[first]->mpParent;
        while (last < modules.size() && modules[last]->mpParent == parent) ++last;
        const std::vector<TSModul*> siblings(modules.begin() + first, modules.begin() + last);
        // A run without a parent is skipped. The list is a local that ends with this pass, so its
        // address must not be kept.
        if (parent) parent->DuplicateSelected(&siblings);
        first = last;
    }
}

// ---- Files

bool PanelView::HandleFiles(int event, DragEventData& drag) {
    // The payload is cast only when the type says file names; for other data false is returned and
    // the event stays unhandled.
    auto* files = drag.type == DragDropData::kFileNames ? static_cast<DragDropFileNameData*>(drag.payload) : nullptr;
    if (!files || !mpModule) return false;
    ZA::GP::FileKind *ensembles = GetProgramFileKind(kEnsembleKind), *instruments = GetProgramFileKind(kInstrumentKind);
    if (!files->ContainsKind(ensembles) && !files->ContainsKind(instruments)) return false;
    if (event == kDragOver) {
        // Each move sets the insert point anew, so at the drop it holds the last place. Scrolling
        // to the right makes the position negative: drag.x 50 at scroll -200 gives 250 before
        // snapping.
        SetClickPoint(TPoint{drag.x, drag.y} - GetScrollPosition());
        drag.target = this;
        return true;
    }
    int32_t position = 0;
    ZA::GP::FileName file;
    // An ensemble takes precedence: the first one found is opened and the other files, instruments
    // included, are left.
    if (files->NextOfKind(ensembles, position, file)) {
        GetViewHost().OpenFile(file);
        return true;
    }
    RunGroup(*mpModule->mpEnsemble->mCommandManager, "", [&] {
        // The search for an ensemble used the same position, so this one starts again from 0. All
        // instruments of the drop share one group.
        for (position = 0; files->NextOfKind(instruments, position, file);)
            GetViewHost().OpenIntoStructure(file, mpModule, ViewHost::kOnPanel);
    });
    return true;
}

bool PanelView::HandleEvent(int event, void* data) {
    bool handled = WindowViewImpl::HandleEvent(event, data);
    // A control can't delete itself while it handles its own menu.
    if (mDeleteRequested) {
        // The request is cleared before the work, so an event that arrives during the deletion
        // doesn't start it a second time.
        mDeleteRequested = false;
        DeleteSelectedControls();
    }
    // Files are looked at only when the base class has left the event alone. The cast relies on
    // both events carrying DragEventData.
    if (!handled && (event == kDragOver || event == kDrop))
        handled = HandleFiles(event, *static_cast<DragEventData*>(data));
    return handled;
}
