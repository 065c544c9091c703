// The commands of the board, and the menus of the selection, the empty board and a pin.
#include "core/types/AvailableModuleTypesOwner.h"
#include "sde/EditorCommand.h"
#include "sde/EditorTexts.h"
#include "sde/StructureEditorForm.h"
#include "uia/display/MenuText.h"
#include "views/base/InstrumentMenuNode.h"

namespace ZA::SDE {

using UIA::HMenu;

namespace {

// A popup menu that creates itself, so that the code below can fill it as a local variable.
struct EditorMenu : UIA::HPopupMenu {
    EditorMenu() { CreatePopup(); }

    void Add(const std::string& text, int32_t command, bool enabled = true) {
        InsertItem(-1, text.c_str(), command, enabled ? 0 : kDisabled);
    }
    void Add(EditorText text, int32_t command) { Add(GetEditorText(text), command); }
    void Add(const std::string& text, EditorMenu& submenu) {  // unless it is empty
        // Release hands the submenu over to this menu. Groups and folders with nothing in them
        // thus leave no dead entry behind.
        if (submenu.GetItemCount() > 0) InsertSubmenu(-1, text.c_str(), submenu.Release());
    }
    void AddLine() { InsertSeparator(-1); }
};

// What the board's menu offers to insert.
struct InsertMenus {
    using Entries = std::vector<SD::AvailableModuleTypesOwner::Entry>;

    // Numbers the types in the order met, groups included: for A, a group of B and C, then D, the
    // commands are n, n+1, n+2 and n+3. The same number is the key in types, which is how
    // OpenBoardMenu gets from the choice back to the type.
    void AddTypes(EditorMenu& menu, const std::string& title, const Entries& entries) {
        EditorMenu submenu;
        for (const auto& entry : entries) {
            if (entry.IsGroup()) {
                AddTypes(submenu, entry.name, entry.entries);
            } else {
                types[nextCommand] = entry.type;
                submenu.Add(entry.name, nextCommand++);
            }
        }
        menu.Add(title, submenu);
    }

    void AddFolder(EditorMenu& menu, const std::string& name, const GP::FileName& base, const std::string& below) {
        if (base.GetFolder().empty()) return;
        EditorMenu submenu;
        // The node stays in folders after its menu is built, because FindFile asks it later which
        // file a command stands for.
        folders.emplace_back(base.GetFolder() + below, GetCoreMacroKind(), nextCommand, EditorCommand::kLastOwn)
            .BuildMenu(submenu);
        menu.Add(name + " Macro", submenu);
    }

    // Fills the menu for one area. Types take their commands first and the folders start from
    // where nextCommand then stands, so this order keeps the two from sharing numbers. The areas
    // of the pins offer types only, no macros.
    void Build(EditorMenu& menu, const SDI::Structure& structure, SD::PinRole area) {
        const bool isBoard = area == SD::kOrdinary;
        AddTypes(menu, isBoard ? "Built-In Module" : GetEditorText(kNewText),
                 SD::AvailableModuleTypesOwner(structure).GetNode(area));
        if (isBoard) {
            for (const std::string name : {"Expert", "Standard"})
                AddFolder(menu, name, GetMacroFolders().library, name + "\\");
            AddFolder(menu, "User", GetMacroFolders().user, "");
            menu.Add(kLoadModuleText, EditorCommand::kLoadModule);
        }
        menu.AddLine();
    }

    const GP::FileName* FindFile(int32_t command) const {
        for (const InstrumentMenuNode& folder : folders)
            if (const GP::FileName* file = folder.FindFile(command)) return file;
        return nullptr;
    }

    int32_t nextCommand = EditorCommand::kFirstInserted;
    std::map<int32_t, int32_t> types;  // by command
    std::vector<InstrumentMenuNode> folders;
};

}  // namespace

// ---- Commands

bool StructureEditorForm::IsCommandEnabled(int32_t command) const {
    const auto hasModules = [this] { return mStructure.GetSelectionBounds().has_value(); };
    switch (command) {
        case EditorCommand::kCut:
        // Wires alone can be deleted but neither cut nor copied, so these two ask for modules.
        case EditorCommand::kCopy: return IsEditable() && hasModules();
        case EditorCommand::kPaste: return IsEditable() && CanPaste();
        case EditorCommand::kDelete: return IsEditable() && (hasModules() || CountSelectedWires() > 0);
        default: return true;
    }
}

static bool IsEditCommand(int32_t command) {
    // Relies on the edit commands being numbered without a gap from kCut to kSelectAll. A new one
    // has to lie between them to get its state in UpdateMenuItem.
    return command >= EditorCommand::kCut && command <= EditorCommand::kSelectAll;
}

// The result tells whether the command belongs to the editor. Only edit commands have their
// enabled state set here; others, such as kCompactBoard, are left as they were inserted.
bool StructureEditorForm::UpdateMenuItem(const UIA::MenuItemEventData& item) const {
    if (item.command == EditorCommand::kDebugMode) SetMenuItemChecked(item, IsInDebugMode());
    if (!IsEditCommand(item.command))
        return item.command >= EditorCommand::kFirstOwn && item.command <= EditorCommand::kLastOwn;
    SetMenuItemEnabled(item, IsCommandEnabled(item.command));
    return true;
}

bool StructureEditorForm::RunCommand(int32_t command) {
    // A disabled command counts as handled, so a Delete key that has nothing to delete goes no
    // further. An unknown command, including the -1 of TrackMenu, ends in the default below and
    // returns false.
    if (!IsCommandEnabled(command)) return true;
    switch (command) {
        case EditorCommand::kCut: Cut(); break;
        case EditorCommand::kCopy: Copy(); break;
        case EditorCommand::kPaste: Paste(); break;
        case EditorCommand::kDelete: DeleteSelection("Delete Modules"); break;
        case EditorCommand::kSelectAll:
            mStructure.SelectAll();
            ShowProperties(mStructure.GetOwnerProperties(), false);  // nothing outside is selected any more
            break;
        case EditorCommand::kDebugMode: IsInDebugMode() ? mDebugRecord.Stop() : mDebugRecord.Start(mInstrument); break;
        default: return false;
    }
    return true;
}

// ---- Menus

// Timers run while it is open: nothing is chosen when the structure has gone meanwhile.
int32_t StructureEditorForm::TrackMenu(HMenu& menu) {
    // Held from before the menu opens, so that a board which meanwhile shows another structure can
    // be told from one that still shows this one.
    const SDI::Structure shown = mStructure;
    const int32_t command = menu.TrackPopup(this, GetOwnerWindow(), false, nullptr);
    return shown && shown == mStructure ? command : -1;
}

void StructureEditorForm::OpenSelectionMenu() {
    const std::vector<SDI::Module> modules = GetSelectedModules();
    const int32_t wires = CountSelectedWires();
    if (modules.empty() && wires == 0) return;
    // Single means one module and no wire. One module together with one wire leaves this null: the
    // entries for a lone module are dropped and the texts read "Cut Modules" and "Delete Modules",
    // though the wire goes too.
    const SDI::Module single = modules.size() == 1 && wires == 0 ? modules[0] : SDI::Module();
    const SDI::Structure inner = single.GetInnerStructure();
    const std::string suffix = single             ? " Module"
                               : !modules.empty() ? " Modules"
                               : wires == 1       ? " Connection"
                                                  : " Connections";
    EditorMenu menu;
    if (single) {
        menu.Add(kPropertiesText, EditorCommand::kProperties);
        // A locked structure is not offered, the same rule that RequestOpenStructure keeps.
        if (inner && !inner.IsLocked()) {
            menu.Add(kStructureText, EditorCommand::kStructure);
            menu.Add(kStructureWindowText, EditorCommand::kStructureWindow);
        }
        if (single.GetPinRole() == SD::kOrdinary) {
            menu.AddLine();
            menu.Add(kSaveAsText, EditorCommand::kSaveAs);
        }
        menu.AddLine();
    }
    if (!modules.empty()) {
        menu.Add("Cut" + suffix, EditorCommand::kCut);
        menu.Add("Copy" + suffix, EditorCommand::kCopy);
        menu.AddLine();
    }
    // Needs no condition, since an empty selection has returned above.
    menu.Add(GetEditorText(kDeleteText) + suffix, EditorCommand::kDelete);

    switch (const int32_t command = TrackMenu(menu)) {
        case EditorCommand::kProperties: return ShowProperties(single.GetProperties(), true);
        case EditorCommand::kSaveAs: return SaveModuleAs(single);
        case EditorCommand::kStructure:
        case EditorCommand::kStructureWindow:
            if (inner) OpenStructure(inner, command == EditorCommand::kStructureWindow);
            return;
        default: RunCommand(command);
    }
}

void StructureEditorForm::OpenBoardMenu(TPoint point) {
    // Converted before the menu opens, so that the insertion lands where the click was.
    const TPoint position = ToBoard(point);
    EditorMenu menu;
    InsertMenus inserts;
    SD::PinRole area = SD::kOrdinary;
    for (const SD::PinRole each : {SD::kOrdinary, SD::kInputPin, SD::kOutputPin})
        if (IsEditable() && GetAreaRect(each).Contains(point)) inserts.Build(menu, mStructure, area = each);
    menu.Add(kOwnerPropertiesText, EditorCommand::kOwnerProperties);
    menu.Add(kParentText, EditorCommand::kParent);
    menu.Add(kParentWindowText, EditorCommand::kParentWindow);
    menu.AddLine();
    menu.Add("Debug Mode", EditorCommand::kDebugMode);
    menu.AddLine();
    menu.Add("Paste", EditorCommand::kPaste);
    menu.AddLine();
    menu.Add(GetEditorText(kCompactBoardText), EditorCommand::kCompactBoard, IsEditable());

    const int32_t command = TrackMenu(menu);
    // The numbered entries are looked up before the fixed commands. Asking contains first keeps
    // operator[] from adding an entry for a command that is no type.
    if (inserts.types.contains(command)) return InsertModule(area, inserts.types[command], position);
    if (const GP::FileName* file = inserts.FindFile(command)) return InsertMacroFiles({*file}, position);
    switch (command) {
        case EditorCommand::kOwnerProperties: return ShowProperties(mStructure.GetOwnerProperties(), true);
        case EditorCommand::kParent:
        case EditorCommand::kParentWindow:
            return OpenStructure(mStructure.GetOwnerModule().GetStructure(), command == EditorCommand::kParentWindow);
        case EditorCommand::kLoadModule: return LoadModule(position);
        case EditorCommand::kCompactBoard: return CompactBoard();
        // Timer ticks go on while the menu is open and may have used up the position that
        // ClickBoard set, so it is set afresh before pasting.
        case EditorCommand::kPaste: SetInsertPosition(position); [[fallthrough]];
        default: RunCommand(command);
    }
}

// The hidden module that a choice of the pin's menu stands for; null when the structure allows none.
static SDI::Module MakeOtherEnd(const SDI::Structure& structure, const ConnectionEnds& pin, int32_t command) {
    switch (command) {
        case EditorCommand::kConnectToClock: return structure.CreateBusPickup().CreateMemberPickup(0, SD::kClockMember);
        case EditorCommand::kConnectToRate: return structure.CreateBusPickup().CreateMemberPickup(0, SD::kRateMember);
        case EditorCommand::kNewQuickConst: return structure.CreateQuickConst(pin.GetSignalType());
        // Stands for kNewQuickBus, but would also catch any command not listed above; OpenPinMenu
        // therefore turns away a missing choice first. A pin without a name gives a bus called
        // "QBus".
        default: return structure.CreateQuickBus(pin.GetName().empty() ? "QBus" : pin.GetName(), pin.GetSignalType());
    }
}

void StructureEditorForm::OpenPinMenu(const ConnectionEnds& pin) {
    if (!IsEditable()) return;
    EditorMenu menu, busMenu;
    // Clock, rate and constant are sources, so only an input can take them, and only a scalar one.
    // Outputs and arrays are left with the buses.
    if (pin.input && pin.GetSignalType().IsScalar()) {
        const bool isTop = !mStructure.HasOwnerModule();  // macros get the rate through a pin
        menu.Add("Connect to SR.C", EditorCommand::kConnectToClock, isTop);
        menu.Add("Connect to SR.R", EditorCommand::kConnectToRate, isTop);
        menu.AddLine();
        menu.Add("Connect to New QuickConst", EditorCommand::kNewQuickConst);
    }
    menu.Add("Connect to New QuickBus", EditorCommand::kNewQuickBus);
    std::map<int32_t, SDI::Module> buses;
    for (const SDI::Module& bus : mStructure.GetQuickBuses(pin.GetSignalType())) {
        // The map's size serves as the running index: the third bus gets kFirstQuickBus + 2. Buses
        // that would pass kLastOwn are left out of the menu.
        const int32_t command = EditorCommand::kFirstQuickBus + int32_t(buses.size());
        if (command > EditorCommand::kLastOwn) break;
        buses[command] = bus;
        // Bus names are free text, and an ampersand in a menu would otherwise be taken as the mark
        // of a shortcut letter.
        busMenu.Add(platform::EscapeMenuText(bus.GetShortText()), command);
    }
    menu.Add("Connect To QuickBus", busMenu);

    const int32_t command = TrackMenu(menu);
    // Without this, the -1 of TrackMenu would reach the default of MakeOtherEnd and create a bus
    // nobody chose.
    if (command <= 0) return;
    // Lives outside the lambda because its properties are shown after the gesture is over.
    SDI::Module other;
    const bool isConnected = RunGesture("Create Connection", [&] {
        other = command >= EditorCommand::kFirstQuickBus ? buses[command] : MakeOtherEnd(mStructure, pin, command);
        // Both pins of the hidden module are offered and CompletedBy takes the one that pin lacks,
        // so the same code serves inputs and outputs.
        const ConnectionEnds ends = pin.CompletedBy({other.GetInputPin(0), other.GetOutputPin(0)});
        if (!mStructure.Connect(ends.input, ends.output)) return false;
        mStructure.SelectOnlyConnection(ends.input.GetConnection());
        return true;
    });
    // A new constant or bus opens its properties at once so that it can be set up; the pickups and
    // existing buses do not.
    if (isConnected && (command == EditorCommand::kNewQuickConst || command == EditorCommand::kNewQuickBus))
        ShowProperties(other.GetProperties(), true);
}

}  // namespace ZA::SDE
