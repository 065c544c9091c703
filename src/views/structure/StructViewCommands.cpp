// The menus and commands of a structure window.
#include <algorithm>

#include "engine/EngineHold.h"
#include "model/DocumentHost.h"
#include "model/graph/MuteCommands.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/ModViewData.h"
#include "views/Command.h"
#include "views/ViewHost.h"
#include "views/base/LibraryMenus.h"
#include "views/structure/ModView.h"
#include "views/structure/StructView.h"

using namespace ZA::UIA;

// ---- Mono and mute of the selection

namespace {

// One menu command that switches mono or mute for the selected children of a structure. IsOfUse
// and Run both rely on Concerns, so a command with a fixed direction is offered exactly when Run
// would find a child to change.
struct SelectionSwitch {
    enum Direction { kToggle, kOn, kOff };

    int32_t command;
    const char* name;
    bool isMono;  // else mute
    Direction direction;

    bool IsOn(const TSModul& module) const {
        return isMono ? module.IsForcedMono() : module.mStateBits & TSModul::kMuted;
    }

    bool Concerns(const TSModul& module) const {
        if (!module.mSelected) return false;
        // Instruments, and modules without a mono switch, take no part in mono commands, not even
        // in the toggle.
        if (isMono && (module.mType == ModuleType::kInstrument || !module.HasMonoSwitch())) return false;
        // A toggle changes whatever state it finds, so neither the present state nor the box
        // matters.
        if (direction == kToggle) return true;
        // Relies on each selected child having its view data. The box itself may be null, and then
        // the child is left out.
        const ModView* box = module.mpStructView->mpBox;
        // Lets through only children in the opposite state: kOff wants those that are on (true ==
        // true), kOn those that are off (false == false).
        return IsOn(module) == (direction == kOff) && box &&
               (box->GetCommandMask() & (isMono ? ModView::kOffersMono : ModView::kOffersMute));
    }

    bool IsOfUse(const TSModul& structure) const {
        // A toggle always counts as useful, even with nothing selected. The fixed directions need
        // at least one child that would change, so an empty structure gives false.
        return direction == kToggle || std::any_of(structure.mppChild, structure.mppChild + structure.mNumChildren,
                                                   [&](const TSModul* child) { return Concerns(*child); });
    }

    void Run(TSModul& structure) const {
        CommandManager& history = *structure.mpEnsemble->mCommandManager;
        RunGroup(history, name, [&] {
            // One hold spans the whole loop instead of one for each command.
            const EngineHold hold(*structure.mpEnsemble);
            for (int32_t i = 0; i < structure.mNumChildren; ++i) {
                TSModul* child = structure.mppChild[i];
                if (!Concerns(*child)) continue;
                // Inverting fits the fixed directions too, since Concerns passed only children in
                // the opposite state. A toggle turns each child on its own: with A on and B off,
                // it leaves A off and B on.
                if (isMono)
                    history.Execute(new SetMonoCmd(child, !IsOn(*child)));
                else
                    history.Execute(new SetMuteCmd(child, !IsOn(*child)));
            }
        });
    }
};

// Returns null for a command that isn't in the table, which is how DoCommand tells these switches
// from other commands. The table is static, so the pointer stays valid.
const SelectionSwitch* FindSelectionSwitch(int32_t command) {
    static constexpr SelectionSwitch kSwitches[] = {
        {Command::kToggleMonoOfSelection, "Mono", true, SelectionSwitch::kToggle},
        {Command::kSetSelectionToPoly, "Set Selection to Poly", true, SelectionSwitch::kOff},
        {Command::kSetSelectionToMono, "Set Selection to Mono", true, SelectionSwitch::kOn},
        {Command::kToggleMuteOfSelection, "Mute", false, SelectionSwitch::kToggle},
        {Command::kUnmuteSelection, "Unmute Selection", false, SelectionSwitch::kOff},
        {Command::kMuteSelection, "Mute Selection", false, SelectionSwitch::kOn}};
    const SelectionSwitch* found = std::ranges::find(kSwitches, command, &SelectionSwitch::command);
    return found == std::end(kSwitches) ? nullptr : found;
}

}  // namespace

// ---- Commands

void StructView::Paste() {
    // The count before pasting is the index of the first new child: with 3 children, the first one
    // pasted is number 3. If nothing was added, first equals the new count and nothing is
    // revealed.
    const int32_t first = mpModule->mNumChildren;
    try {
        mpModule->mpEnsemble->PasteFromClipboard(mpModule, true);
    } catch (const BadDoCmdException&) {  // the user was told
    }
    const ModView* box = first < mpModule->mNumChildren ? mpModule->mppChild[first]->mpStructView->mpBox : nullptr;
    if (box) Reveal(box->GetRect());
}

// Runs only after DoCommand has found the command known and enabled. The default case depends on
// that, as it uses the result of FindSelectionSwitch without testing for null; a command added to
// DoCommand needs a case here as well.
void StructView::RunStructureCommand(int32_t command) {
    TSModul& structure = *mpModule;
    TEnsemble& ensemble = *structure.mpEnsemble;
    switch (command) {
        case Command::kSaveOwnerAs: return GetViewHost().SaveModuleAs(&structure);
        // The result of the copy goes to RequestDelete, where a plain delete passes true, so the
        // deletion hangs on the copy.
        case Command::kCut: DeselectLooseWires(structure); return RequestDelete(CopySelectionToClipboard(structure));
        case Command::kCopy: CopySelectionToClipboard(structure); return;
        case Command::kDelete: return RequestDelete(true);
        case Command::kSelectAll:
            // Clears the selection in the whole ensemble first, so that afterwards only this
            // structure's direct children are selected.
            ensemble.mRoot->DeselectTree();
            std::for_each_n(structure.mppChild, structure.mNumChildren, std::mem_fn(&TSModul::Select));
            return;
        case Command::kOwnerProperties: return structure.OpenProperties();
        case Command::kParent: return OpenParent(false);
        case Command::kParentWindow: return OpenParent(true);
        case Command::kLockEnsemble: return ensemble.SetProtected(true);
        case Command::kUnlockEnsemble: return ensemble.SetProtected(false);
        case Command::kOpenMacro:
        case Command::kOpenInstrument:
        case Command::kOpenCoreCell:
            return GetViewHost().OpenFileIntoStructure(command, &structure, ViewHost::kInStructure);
        case Command::kPaste: return Paste();
        case Command::kDuplicate: return structure.DuplicateSelected(nullptr);
        default: return FindSelectionSwitch(command)->Run(structure);
    }
}

// The return value tells whether the command belongs to this window, not whether it did anything:
// a disabled command returns true and is dropped. The answer to kIsEnabled goes into result, which
// stays 0 in other phases.
bool StructView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    result = 0;
    if (!mpModule) return false;
    const TSModul& structure = *mpModule;
    const bool inserts = (command >= Command::kFirstInsertedModule && command <= Command::kLastInsertedModule) ||
                         (command >= Command::kFirstLibraryEntry && command <= Command::kLastLibraryEntry);
    // Editing is the starting condition. Cases that use &= narrow it, while those that assign
    // replace it, so opening the parent or unlocking also works in a protected ensemble.
    bool enabled = IsEditable();
    switch (command) {
        case Command::kSaveOwnerAs: enabled = structure.mType != ModuleType::kStackedMacro; break;
        case Command::kCut:
        case Command::kCopy:
        case Command::kDuplicate: enabled &= HasSelectedModule(structure); break;
        case Command::kPaste: enabled &= CanPasteInto(structure); break;
        case Command::kDelete: enabled &= HasSomethingToDelete(structure); break;
        case Command::kParent:
        case Command::kParentWindow: enabled = !structure.IsEnsembleRoot(); break;
        case Command::kSelectAll:
        case Command::kOwnerProperties:
        case Command::kLockEnsemble:
        case Command::kUnlockEnsemble: enabled = true; break;
        case Command::kOpenMacro:
        case Command::kOpenInstrument:
        // These keep the starting condition as it is.
        case Command::kOpenCoreCell: break;
        default:
            // The switches are tried before the insert ranges, and what is in neither goes back as
            // not ours. At the ensemble's root only commands from kFirstLibraryInstrument upwards
            // may insert, so this test depends on the order of the command numbers.
            if (const SelectionSwitch* found = FindSelectionSwitch(command))
                enabled &= found->IsOfUse(structure);
            else if (inserts)
                enabled &= !structure.IsEnsembleRoot() || command >= Command::kFirstLibraryInstrument;
            else
                return false;
    }
    if (phase == kIsEnabled) result = enabled;
    if (phase != kExecute || !enabled) return true;
    // OpenLibraryEntry gets its turn only if InsertModule returns false.
    if (inserts)
        return GetViewHost().InsertModule(command, mpModule, ViewHost::kInStructure) ||
               GetViewHost().OpenLibraryEntry(command, mpModule, ViewHost::kInStructure);
    RunStructureCommand(command);
    return true;
}

// ---- Menus

static void AppendEnsembleItems(HMenu& menu, const TEnsemble& ensemble) {
    // Protection removes only the items that would change the content. Those for saving and
    // protecting stay.
    if (!ensemble.IsProtected()) {
        AppendInsertInstrumentMenu(menu, ensemble);
        menu.InsertItem(-1, "Paste", Command::kPaste);
        menu.InsertSeparator(-1);
    }
    AppendSaveAndProtectItems(menu, ensemble);
    menu.InsertSeparator(-1);
    menu.InsertItem(-1, "Ensemble Pr&operties", Command::kOwnerProperties);
}

static void AppendStructureItems(HMenu& menu, TSModul& structure) {
    const bool isStacked = structure.mType == ModuleType::kStackedMacro;
    if (!structure.mpEnsemble->IsProtected()) {
        structure.BuildInsertMenu(&menu, !isStacked);
        menu.InsertItem(-1, "Paste", Command::kPaste);
        menu.InsertSeparator(-1);
        menu.InsertItem(-1, "Select All", Command::kSelectAll);
    }
    // Whatever is neither kind of macro is called an instrument; the root never gets here, as
    // OpenBackgroundMenu sends it to AppendEnsembleItems.
    const std::string kind = isStacked                               ? "Stacked Macro"
                             : structure.mType == ModuleType::kMacro ? "Macro"
                                                                     : "Instrument";
    // Matches DoCommand, which disables kSaveOwnerAs for a stacked macro.
    if (!isStacked) {
        menu.InsertItem(-1, ("Save " + kind + " As...").c_str(), Command::kSaveOwnerAs);
        menu.InsertSeparator(-1);
    }
    menu.InsertItem(-1, "Parent", Command::kParent);
    menu.InsertItem(-1, "Parent Window", Command::kParentWindow);
    menu.InsertSeparator(-1);
    menu.InsertItem(-1, (kind + " Properties").c_str(), Command::kOwnerProperties);
}

void StructView::OpenBackgroundMenu(TPoint point) {
    HPopupMenu menu;
    menu.CreatePopup();
    if (mpModule->IsEnsembleRoot())
        AppendEnsembleItems(menu, *mpModule->mpEnsemble);
    else
        AppendStructureItems(menu, *mpModule);
    TrackMenu(menu, point);
}

// The capabilities go unused: the list is the same for every selection, and DoCommand judges each
// entry.
void StructView::OpenSelectionMenu(TPoint point, const MenuCapabilities& /*capabilities*/) {
    HPopupMenu menu;
    menu.CreatePopup();
    menu.InsertItem(-1, "Set Selection to Poly", Command::kSetSelectionToPoly);
    menu.InsertItem(-1, "Set Selection to Mono", Command::kSetSelectionToMono);
    menu.InsertItem(-1, "Un-Mute Selection", Command::kUnmuteSelection);
    menu.InsertItem(-1, "Mute Selection", Command::kMuteSelection);
    menu.InsertSeparator(-1);
    menu.InsertItem(-1, "Cut Selection", Command::kCut);
    menu.InsertItem(-1, "Copy Selection", Command::kCopy);
    menu.InsertItem(-1, "Duplicate Selection", Command::kDuplicate);
    menu.InsertItem(-1, "Delete Selection", Command::kDelete);
    TrackMenu(menu, point);
}
