/*
 * Builds the context menu of a panel control and carries out its commands. OpenContextMenu chooses
 * the items by module type and protection and hands the menu to TrackMenu. DoCommand is asked
 * about a command in phases: it passes ranges of inserted modules and library entries to the view
 * host, checks the rest against its own list, and then either reports their state or lets
 * RunCommand act. RunCommand tests protection again for deleting and duplicating, so a command
 * that did not come from this menu obeys the same rule.
 */
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/MacroData.h"
#include "model/records/ModViewData.h"
#include "uia/display/MenuText.h"
#include "views/Command.h"
#include "views/ViewHost.h"
#include "views/controls/CtrlView.h"

using namespace ZA::UIA;

// These types get the default and MIDI items in the menu and are counted as controls in
// AddMenuCapabilities.
static bool IsPlayed(const TSModul* module) {
    switch (module->mType) {
        case ModuleType::kFader:
        case ModuleType::kButton:
        case ModuleType::kList:
        case ModuleType::kSwitch:
        case ModuleType::kXY: return true;
        default: return false;
    }
}

void CtrlView::AddMenuCapabilities(KalvoroViewContainer::MenuCapabilities& counters) const {
    // The counts are added to and never reset here, so one set of counters can be summed over
    // several views.
    if (!mpModule->mpInstr->IsProtected()) {
        ++counters.duplicate;
        ++counters.remove;
    }
    counters.controls += IsPlayed(mpModule);
}

// The macros that a stacked macro chooses from.
static void AppendMacros(HMenu& menu, const TSModul* stack) {
    // The entries use the command ids from kFirstStackedMacro up to 19 above it; a higher limit
    // needs more free ids after them.
    constexpr int32_t kMostEntries = 20;
    // Data of another type gives null, and then no entry is checked.
    const auto* data = dynamic_cast<const StackedMacroData*>(stack->mpCtrlData);
    int32_t index = 0;
    for (int32_t i = 0; i < stack->mNumChildren && index < kMostEntries; ++i) {
        const TSModul* macro = stack->mppChild[i];
        // Only macros are counted: the children knob, macro, macro give the entries 0 and 1. The
        // selected index is compared with this count, not with the child's place.
        if (macro->mType != ModuleType::kMacro) continue;
        const int32_t flags = data && data->mSelected == index ? HMenu::kChecked : 0;
        const std::string text = std::to_string(index) + " - " + platform::EscapeMenuText(macro->mName.Text());
        menu.InsertItem(-1, text.c_str(), Command::kFirstStackedMacro + index, flags);
        ++index;
    }
}

bool CtrlView::OpenContextMenu(TPoint /*point*/) {
    if (mpModule->mType == ModuleType::kInstrument) return false;
    HPopupMenu menu;
    menu.CreatePopup();
    const bool isMacro = mpModule->mType == ModuleType::kMacro, isEdited = !IsProtected();
    // Adds a line only after an item, so an empty group leaves neither a line at the top nor two
    // in a row. On a protected fader the first group is empty and the menu starts with "Set to
    // Default".
    const auto endGroup = [&] {
        const int32_t count = menu.GetItemCount();
        if (count > 0 && menu.GetItemKind(count - 1) != HMenu::kSeparator) menu.InsertSeparator(-1);
    };
    if (isMacro) menu.InsertItem(-1, "Save Macro As...", Command::kSaveModuleAs);
    if (isEdited) {
        menu.InsertItem(-1, isMacro ? "Duplicate Macro" : "Duplicate", Command::kDuplicate);
        menu.InsertItem(-1, isMacro ? "Delete Macro" : "Delete", Command::kDelete);
    }
    endGroup();
    if (isEdited && mpModule->mType == ModuleType::kStackedMacro) AppendMacros(menu, mpModule);
    if (IsPlayed(mpModule)) {
        menu.InsertItem(-1, "Set to Default", Command::kSetToDefault);
        menu.InsertItem(-1, "MIDI Learn", Command::kMidiLearnControl);
    }
    // Items of the derived view join the group of the default and MIDI items.
    AppendOwnMenuItems(menu);
    endGroup();
    if (isMacro) menu.InsertItem(-1, "Macro Structure", Command::kModuleStructure);
    menu.InsertItem(-1, "Show in Structure", Command::kShowInStructure);
    menu.InsertSeparator(-1);
    const std::string owner = isMacro ? "Macro" : '"' + mpModule->mName.Text() + '"';
    menu.InsertItem(-1, (owner + " Properties").c_str(), Command::kModuleProperties);
    // The point is moved by the view's corner, from the view's own coordinates into those of
    // mRect.
    return TrackMenu(menu, mMenuPoint + mRect.GetTopLeft());
}

// A module without a parent has no structure to be shown in, so nothing happens. The window is
// opened first, and the box is revealed only if the module has one by then.
static void ShowInStructure(TSModul& module) {
    if (!module.mpParent) return;
    module.mpParent->OpenStructureWindow(nullptr);
    module.SelectAlone();
    if (module.mpStructView->mpBox) GetDocumentViews().RevealBox(module.mpStructView->mpBox);
}

// True means that the command is known, not that it did something: deleting on a protected panel
// also returns true.
bool CtrlView::RunCommand(int32_t command) {
    TEnsemble* ensemble = mpModule->mpEnsemble;
    switch (command) {
        case Command::kDelete:
            if (!IsProtected() && mContainer) mContainer->RequestDelete(true);
            return true;
        case Command::kDuplicate: {
            // An instrument inside a parent can be duplicated even when the panel is protected;
            // other modules need an unprotected one.
            const bool isInstrument = mpModule->mType == ModuleType::kInstrument && mpModule->mpParent;
            const std::vector<TSModul*> modules = {mpModule};
            if (mpModule->mpParent && (!IsProtected() || isInstrument)) mpModule->mpParent->DuplicateSelected(&modules);
            return true;
        }
        case Command::kSaveModuleAs: GetViewHost().SaveModuleAs(mpModule); return true;
        case Command::kModuleProperties: ShowProperties(); return true;
        case Command::kModuleStructure: mpModule->OpenStructureWindow(nullptr); return true;
        case Command::kShowInStructure: ShowInStructure(*mpModule); return true;
        case Command::kInstrumentSnapshots:
            GetViewHost().ShowInstrumentInSnapshotWindow(mpModule->mpInstr, true);
            return true;
        case Command::kOpenMacro:
            GetViewHost().OpenFileIntoStructure(command, mpModule, ViewHost::kOnPanel);
            return true;
        case Command::kMidiLearnControl: GetViewHost().ToggleMidiLearn(); return true;
        case Command::kProtectEnsemble: ensemble->SetProtected(true); return true;
        case Command::kUnprotectEnsemble: ensemble->SetProtected(false); return true;
        case Command::kSetToDefault:
            if (mpModule->StoreSnapshotFlags()) ensemble->RequestModuleUpdate();
            return true;
        default: return false;
    }
}

bool CtrlView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    // Cleared first, so the caller finds 0 on each path that does not set it.
    result = 0;
    // Both ranges answer only to execution; in the other phases they return false.
    if (command >= Command::kFirstInsertedModule && command <= Command::kLastInsertedModule)
        return phase == kExecute && GetViewHost().InsertModule(command, mpModule, ViewHost::kOnPanel);
    if (command >= Command::kFirstLibraryEntry && command <= Command::kLastLibraryEntry)
        return phase == kExecute && GetViewHost().OpenLibraryEntry(command, mpModule, ViewHost::kOnPanel);
    // This list has to match the cases of RunCommand. A command added only there would be turned
    // down here, and one added only here would show as enabled and then do nothing.
    switch (command) {
        case Command::kDelete:
        case Command::kDuplicate:
        case Command::kSaveModuleAs:
        case Command::kModuleProperties:
        case Command::kModuleStructure:
        case Command::kShowInStructure:
        case Command::kInstrumentSnapshots:
        case Command::kOpenMacro:
        case Command::kMidiLearnControl:
        case Command::kProtectEnsemble:
        case Command::kUnprotectEnsemble:
        case Command::kSetToDefault: break;
        default: return false;
    }
    if (phase == kExecute) return RunCommand(command);
    if (phase == kIsEnabled) result = 1;
    // MIDI learn is the only command that can show a check mark.
    if (phase == kIsChecked) result = command == Command::kMidiLearnControl && mpModule->mpEnsemble->IsMidiLearnOn();
    return true;
}
