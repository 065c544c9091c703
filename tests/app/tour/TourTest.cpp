// A tour of the whole program: every command of the menus and tool bars, every window, dialog and page, every type of
// module. The lists come from the program itself, so what is new is visited too, or the tour fails.

#include <gmock/gmock.h>

#include "app/PanelWindow.h"
#include "app/SplashScreen.h"
#include "app/StructureWindow.h"
#include "app/audiosetup/AudioSetupDialog.h"
#include "app/browser/BrowserForm.h"
#include "app/decks/RecorderboxForm.h"
#include "app/preferences/PrefsManager.h"
#include "app/properties/PropertiesProgram.h"
#include "app/toolbars/ToolboxForm.h"
#include "app/tour/Tourist.h"
#include "core/bridge/K5XUndoManager.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/K5XData.h"
#include "model/graph/Wire.h"
#include "model/instruments/TInstr.h"
#include "model/records/CtrlViewData.h"
#include "model/records/ICtrlData.h"
#include "resources/FormIds.h"
#include "sde/EditorCommand.h"
#include "sde/KXStructView.h"
#include "sde/ModuleControl_SDE.h"
#include "support/ProjectFiles.h"
#include "support/sound/CoreStructures.h"
#include "uia/Events.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/controls/CtrlView.h"
#include "views/editors/MapEditorHeaderForm.h"
#include "views/lists/FixColumnListControl.h"
#include "views/structure/WireView.h"

namespace {

using namespace ZA;
using Tab = PropertiesSelectForm::ControlId;

// The insert commands lie in one unbroken range, in which a command's distance from
// kFirstInsertedModule is the module type.
bool InsertsType(const Tourist::Entry& entry) {
    return entry.command >= Command::kFirstInsertedModule && entry.command <= Command::kLastInsertedModule;
}

// The first file of a library stands for the others, which the library's own tests open.
bool IsFurtherFile(const Tourist::Entry& entry) {
    // The first comparison is strict, so the first macro stays in the tour, as do the first core
    // cell and the first instrument, which lie inside the range.
    return entry.command > Command::kFirstLibraryMacro && entry.command <= Command::kLastLibraryEntry &&
           entry.command != Command::kFirstLibraryCoreCell && entry.command != Command::kFirstLibraryInstrument;
}

// Adds to Tourist the scenes that several tests share. A scene is a function that brings a place
// into view and returns the point to click. It is handed over as a function and not as a point, so
// it can be set anew after a command has changed the windows or the document.
struct TourThreads : testing::Test, Tourist {
    static constexpr TPoint kBareGround = {700, 400};

    // The default for each test; one that must skip other entries assigns its own function.
    TourThreads() { leavesOut = IsFurtherFile; }

    // Reads the types from the menu on the instrument's ground. Entries that are disabled don't
    // count as offered, and the set hands the types out in ascending order.
    std::set<int32_t> GetTypesOfMenu() {
        Show(instrument);
        std::set<int32_t> types;
        for (const Entry& entry : ReadContextMenu(At(kBareGround)))
            if (InsertsType(entry) && entry.isEnabled) types.insert(entry.command - Command::kFirstInsertedModule);
        return types;
    }

    // Works the menus of a module's box in its parent's structure. The first input and the first
    // output stand for the other ports, and a module without ports is left with the box alone.
    void WorkBox(TSModul* module) {
        const auto show = [=, this] { Show(module->mpParent); };
        // The comma operator has the structure shown before the position of the box is asked for.
        WorkContextMenu("box", [&] { return show(), Body(module); });
        if (module->mNumInPorts > 0) WorkContextMenu("input", [&] { return show(), In(module, 0); });
        if (module->mNumOutPorts > 0) WorkContextMenu("output", [&] { return show(), Out(module, 0); });
        // Commands may have opened further structure windows, which would otherwise pile up from
        // module to module.
        Choose(Command::kCloseAllStructures);
    }

    // Works the menu of a module's control on the panel. Modules with a table get two more rounds,
    // one with the whole table selected and one after rows were inserted. The module must have
    // control data.
    void WorkControl(TSModul* module) {
        CtrlViewData& record = *module->mpCtrlData->GetViewData(1);
        // A control that is hidden on the panel couldn't be clicked.
        record.SetVisible(true);
        // A locked control has a menu of its own, which TheMenusOfThePanel visits.
        instrument->mpInstr->SetProtected(false);
        // The view is read from the record only after ShowPanel, and again on each call, so no
        // view from an earlier showing is kept.
        const auto scene = [&] { return ShowPanel(), Find(record.mpView); };
        // What is empty offers little.
        if (module->mpRecBuffer || module->mpSampleMap) ChooseAt(scene(), Command::kReplaceSample);
        if (module->Has(kHasTable)) ChooseAt(scene(), Command::kTableLoad);
        WorkContextMenu("control", scene);
        if (!module->Has(kHasTable)) return;
        ChooseAt(scene(), Command::kTableSelectMode);
        // Everything is selected anew for each call, as the command worked before may have ended
        // the selection.
        WorkContextMenu("control", [&] { return ChooseAt(scene(), Command::kTableSelectAll), scene(); });
        ChooseAt(scene(), Command::kTableInsertRows);  // to step through
        WorkContextMenu("control", scene);
    }

    // Returns a screen point in the upper right corner of a module's panel view, 4 pixels in from
    // both edges. A view with its right edge at 300 and its top at 50 gives {296, 54} before the
    // conversion to the screen.
    TPoint InHeaderOf(TSModul* module) {
        // With nothing else selected, the menu is about this module and not about a group.
        Root()->DeselectTree();
        ShowPanel();
        const CtrlView& view = *module->mpCtrlData->GetViewData(1)->mpView;
        TPoint point = {view.GetRect().right - 4, view.GetRect().top + 4};
        view.PointToScreen(point);
        return point;
    }

    // Adds an audio core cell and fills it with the structure that the text describes, plus an
    // empty macro. What modules held before is replaced; afterwards the macro is its last element,
    // which TheMenusOfCoreCells relies on.
    TSModul* AddCell(const std::string& text, std::vector<SDI::Module>& modules) {
        TSModul* const cell = Add(ModuleType::kAudioCoreCell, {800, 300});
        const SDI::Structure top = cell->mpK5XData->mInstrument.GetRootStructure();
        // The cell has an undo manager of its own, and the changes to its structure are made
        // within one gesture of it.
        TestCore::Gesture(*cell->mpK5XData->mpUndoManager, [&] {
            top.SetBoardRect({64, 16, 664, 416});
            modules = SD::BuildFromText(top, text);
            modules.push_back(SD::AddModule(top, SD::IM::kMacro));
            // The modules are stacked in a column so that none covers another: the first is at y =
            // 48, the second at 96, the third at 144.
            for (int32_t y = 0; const SDI::Module& module : modules) module.SetPosition({200, y += 48});
        });
        return cell;
    }

    void Press(int32_t form, int32_t control) {
        Click(FindControl(form, control));
        LookAround();
    }

    // Selects the module first, because the tabs show the pages of whatever is selected.
    void ShowPages(TSModul* module) {
        App().SelectModule(module, true);
        for (const Tab tab : PropertiesSelectForm::kTabs) Press(FormId::kPropertiesHeader, tab);
    }
};

TEST_F(TourThreads, TheMainMenu) {
    // Quitting would end the tour, so it is left for the last line of the test. Of the recent
    // files only the first is opened.
    leavesOut = [](const Entry& entry) {
        return entry.command == UIA::kCommandQuit ||
               (entry.command > Command::kFirstRecentFile && entry.command <= Command::kLastRecentFile);
    };
    // Commands of the main menu may replace the document. The module named Tourist tells whether
    // the tour's own document is still there; if it is gone, a new one is built.
    const auto scene = [this] {
        if (!Document().IsProtected() && !FindModule("Tourist")) {
            StartAnew();
            Add(ModuleType::kSine)->mName = "Tourist";
        }
        // Looked up by name each time, since a pointer from an earlier scene may belong to a
        // document that has been closed.
        TSModul* const module = FindModule("Tourist");
        Show(module->mpParent);
        module->Select();
    };
    const auto& menus = App().GetMainWindow()->GetHwnd()->GetMenuBar()->items;
    const int32_t count = menus.size();
    for (int32_t position = 0; position < count; ++position) {
        // The menu that can play a MIDI file is worked with one imported, so there is something to
        // play.
        if (menus[position].submenu->Find(Command::kPlayMidiFile)) scene(), Choose(Command::kImportMidiFile);
        WorkMainMenu(position, scene);
    }
    // Windows are arranged and zoomed when none fills the main window.
    for (int32_t position = 0; position < count; ++position)
        WorkMainMenu(position, [&] {
            scene();
            // Must follow the scene, which brings up the structure window that is restored here.
            App().mStructureWindows.at(0)->Restore();
        });
    EXPECT_THAT(display.opened, testing::IsEmpty());
    EXPECT_TRUE(Choose(UIA::kCommandQuit));
}

TEST_F(TourThreads, TheToolBars) {
    std::vector<SDI::Module> modules;
    TSModul* const cell = AddCell("Out (1)", modules);
    // Each bar comes with the scene in which its buttons are usable; the structure tools need the
    // inside of a core cell, opened by the double click.
    const std::pair<int32_t, std::function<void()>> bars[] = {
        {FormId::kToolbar, [&] { ShowPanel(); }},
        {FormId::kPanelTools, [&] { ShowPanel(); }},
        {FormId::kStructureTools, [&] { Show(instrument), DoubleClick(Body(cell)); }}};
    // This menu opens with the left button, unlike the context menus.
    WorkContextMenu(
        "sample rates", [&] { return Find(FindControl(FormId::kToolbar, ToolboxForm::kSampleRates)); },
        platform::kLeftPointerButton);
    for (auto bar = std::rbegin(bars); bar != std::rend(bars); ++bar) {
        const auto& [form, scene] = *bar;
        scene();
        std::vector<int32_t> buttons;
        // The ids are gathered before anything is pressed, because a press may change the form.
        // Inserting at the front turns the order round: buttons 1, 2, 3 are pressed as 3, 2, 1.
        for (PVX::Control* control : FindForm(form)->GetControls())
            if (dynamic_cast<PVX::SwitchControl*>(control)) buttons.insert(buttons.begin(), control->GetId());
        for (const int32_t id : buttons) {
            SCOPED_TRACE("form " + std::to_string(form) + " button " + std::to_string(id));
            // Set again for each button, as the one before may have closed the window or disabled
            // others.
            scene();
            const PVX::Control* const button = FindControl(form, id);
            EXPECT_TRUE(button->IsVisible() && button->IsEnabled());
            Press(form, id);
        }
    }
}

TEST_F(TourThreads, TheMenusOfStructures) {
    // Inserting each type is the work of ModuleTourThreads, so those entries are skipped here.
    leavesOut = [](const Entry& entry) { return InsertsType(entry) || IsFurtherFile(entry); };
    TSModul *const macro = Add(ModuleType::kMacro, {100, 200}), *const stack =
                                                                    Add(ModuleType::kStackedMacro, {100, 300});
    TSModul *const cell = Add(ModuleType::kEventCoreCell, {100, 400}), *const sine = Add(ModuleType::kSine, {100, 100});
    TSModul* const filter = Add(ModuleType::kLadder, {400, 100});
    Show(macro);
    Insert(ModuleType::kIn, {20, 20});
    for (TSModul* module : {instrument, cell, macro, Document().mAudioOutModule}) WorkBox(module);

    Show(instrument);
    filter->mppInPort[2]->Connect(sine->mppOutPort[0], true);
    WorkContextMenu("wire", [&] {
        const WireView& wire = *filter->mppInPort[2]->mpWire->mpView;
        // Half the sum of both ends is the middle of the wire: {100, 80} and {300, 120} add up to
        // {400, 200} and give {200, 100}.
        const TPoint ends = wire.GetFrom() + wire.GetTo();
        return At({ends.x / 2, ends.y / 2});
    });
    // Both modules are selected before the click, which lands on one of them and so concerns the
    // pair.
    const auto both = [&] { return sine->Select(), filter->Select(), Body(sine); };
    WorkContextMenu("selection", both);
    for (const int32_t command : {Command::kMuteSelection, Command::kSetSelectionToMono}) ChooseAt(both(), command);
    // The second round meets the selection after the mute and mono commands.
    WorkContextMenu("selection", both);

    for (TSModul* structure : {instrument, macro, stack})
        WorkContextMenu("ground", [&] { return Show(structure), At(kBareGround); });
    Show(Root());
    // The copied instrument gives the ensemble's ground something to paste.
    ChooseAt(Body(instrument), Command::kCopy);
    WorkContextMenu("ensemble's ground", [&] { return Show(Root()), At(kBareGround); });
}

TEST_F(TourThreads, TheMenusOfThePanel) {
    TSModul *const knob = Add(ModuleType::kFader), *const button = Add(ModuleType::kButton, {200, 200});
    TSModul *const macro = Add(ModuleType::kMacro, {100, 200}), *const stack =
                                                                    Add(ModuleType::kStackedMacro, {100, 300});
    Show(stack);
    for (const int32_t y : {20, 120}) Insert(ModuleType::kMacro, {20, y});
    Show(macro);
    Insert(ModuleType::kFader, {20, 20});

    // Has to come before the instrument is unlocked on the next line.
    WorkContextMenu("locked control", [&] { return ShowPanel(), Find(knob); });
    instrument->mpInstr->SetProtected(false);
    for (TSModul* module : {macro, stack}) WorkContextMenu("macro", [&] { return InHeaderOf(module); });
    Choose(Command::kToggleMidiLearn);  // for several controls it can only be ended
    // The click selects the knob alone, and the button is then added to the selection; the
    // returned point lies on a control that is already selected.
    WorkContextMenu("controls", [&] {
        ShowPanel();
        Click(Find(knob));
        button->Select();
        return Find(knob);
    });
    // The instrument's header is visited in both states, as locking changes what can be done on
    // the panel.
    for (const bool isLocked : {false, true}) {
        instrument->mpInstr->SetProtected(isLocked);
        WorkContextMenu("instrument", [&] { return InHeaderOf(instrument); });
    }
    WorkContextMenu("ensemble", [&] { return InHeaderOf(Root()); });
    WorkContextMenu("panel", [&] { return ShowPanel(), TPoint{1000, 600}; });
}

TEST_F(TourThreads, TheMenusOfCoreCells) {
    std::vector<SDI::Module> modules;
    TSModul* const cell = AddCell("x = In (\"x\")  Out (Add (x, 1))", modules);
    const SDI::Module macro = modules.back(), add = *std::ranges::find(modules, SD::IM::kAdd, &SDI::Module::GetType);
    // Opens the cell afresh and returns its view. The tool layouts are reset and the window is
    // maximized, so that places are found in the same arrangement each time; Tick lets the window
    // settle before it is measured.
    const auto board = [&]() -> KXStructView& {
        App().ApplyToolLayouts({});
        cell->OpenStructureWindow(nullptr);
        App().mStructureWindows.at(0)->Maximize();
        Tick();
        return dynamic_cast<KXStructView&>(*App().mStructureWindows.at(0)->GetView());
    };
    // Turns a function that finds a point in the view into a scene: it opens the board, finds the
    // point and converts it to the screen. The finder is copied because the lambda passed in is
    // gone by the time the scene is used; board lives as long as the test.
    const auto on = [&](const std::function<TPoint(KXStructView&)>& find) {
        return [&board, find] {
            KXStructView& shown = board();
            TPoint point = find(shown);
            shown.PointToScreen(point);
            return point;
        };
    };
    const auto input = on([&](KXStructView& shown) {
        return shown.FindWidget(add)->GetAnchor({add.GetInputPin(1), {}}) + TPoint{4, 0};
    });
    // The point is in the middle of the macro's box, 2 pixels above its lower edge.
    WorkContextMenu("module", on([&](KXStructView& shown) {
                        const TRect box = shown.FindWidget(macro)->GetRect();
                        return TPoint{(box.left + box.right) / 2, box.bottom - 2};
                    }));
    for (const SD::PinRole area : {SD::kOrdinary, SD::kInputPin, SD::kOutputPin})
        WorkContextMenu("area " + std::to_string(area), on([=](KXStructView& shown) {
                            const TRect rect = shown.GetAreaRect(area);
                            return TPoint{rect.left + 8, rect.top + 300};
                        }));
    // The pin gets its quick bus first, so the menu is worked on a pin that has one.
    ChooseAt(input(), SDE::EditorCommand::kNewQuickBus);
    WorkContextMenu("pin", input);
}

// Opens windows, dialogs and property pages one after another while Tourist collects the forms it
// sees in seenForms. At the end this is compared with the form files of the project, so a new form
// fails the test until a step here shows it.
TEST_F(TourThreads, EveryFormIsSeenInItsWindow) {
    // Each of these ids has a meaning only on the form it is used with below.
    constexpr int32_t kCoreTable = 18, kResize = 1, kImport = 2, kShowGraph = 11, kSetSize = 38, kSkinMenu = 28,
                      kOnColour = 19, kFirstFolder = 32;
    {
        SplashScreen splash(App().GetMainWindow());  // that of the start has gone before a test can look
        splash.Show();
        LookAround();
    }
    ShowPanel();
    Choose(Command::kFirstStorePanelset);
    App().mPanelWindow->ShowPanelsets(true);
    Tick(2);
    LookAround();

    // Presses for a dialog are queued before the command that opens it, since that command returns
    // only when the dialog has closed.
    PressInside(FormId::kAudioPages, AudioSetupDialog::kRouting);
    PressInside(FormId::kAudioPages, AudioSetupDialog::kMidi);
    Choose(Command::kShowAudioMidiSettings);
    for (const int32_t page : {PrefsManager::kOptions, PrefsManager::kCpuUsage, PrefsManager::kDirectories})
        PressInside(FormId::kPreferencesHeader, page);
    PressInside(FormId::kPreferencesDirectories, kFirstFolder);
    // The preferences must come first in this list, because the presses queued above are meant for
    // them.
    for (const int32_t command : {Command::kShowPreferences, Command::kShowOscSettings, Command::kShowAbout})
        Choose(command);

    TSModul* const sampler = Add(ModuleType::kSampler);
    ShowPanel();
    for (const int32_t command : {Command::kAddSample, Command::kAkaiImport}) ChooseAt(Find(sampler), command);
    // Each command opens its window and, given again, closes it. The buttons lead to pages or
    // forms that the window doesn't show at first.
    const struct {
        int32_t command, form;
        std::vector<int32_t> buttons = {};
    } windows[] = {{Command::kTogglePlayer, FormId::kPlayer},
                   {Command::kToggleRecorder, FormId::kRecorder, {RecorderboxForm::kSettings}},
                   {Command::kToggleBrowser, FormId::kBrowser},
                   {Command::kToggleSnapshots, FormId::kSnapshots},
                   {Command::kToggleProperties, FormId::kPropertiesHeader},
                   {Command::kToggleMapEditor,
                    FormId::kMapHeader,
                    {MapEditorHeaderForm::kListPage, MapEditorHeaderForm::kLoopEditor}}};
    for (const auto& [command, form, buttons] : windows) {
        Choose(command);
        LookAround();
        for (const int32_t button : buttons) Press(form, button);
        EXPECT_TRUE(FindForm(form)) << form;
        Choose(command);
        EXPECT_FALSE(FindForm(form)) << form;
    }

    // The browser needs a sound in the user's folder, or the list would have no such file to
    // click.
    library.Write("Ensembles/Tone.wav", files.Read("Tone.wav"));
    Choose(Command::kToggleBrowser);
    Press(FormId::kBrowser, BrowserForm::kUserEnsembles);
    const auto* const list = FindControl<FixColumnListControl>(FormId::kBrowser, BrowserForm::kList);
    // The origin of the cell counts from the corner of the list, so that corner is added; {10, 5}
    // then moves the point inside the cell.
    TPoint sound = list->GetRect().GetTopLeft() + list->GetCellOrigin(0, 1) + TPoint{10, 5};
    list->PointToScreen(sound);
    Click(sound);
    LookAround();
    Choose(Command::kToggleBrowser);

    std::set<int32_t> types = GetTypesOfMenu();
    // These two come from the libraries and so are missing from the types that the menu offers.
    types.insert({ModuleType::kMacro, ModuleType::kInstrument});
    // Relies on InsertModule leaving the new module selected, which is how it is found again.
    const auto insert = [this](int32_t type) {
        App().InsertModule(Command::Insert(type), instrument, ViewHost::kInStructure);
        return App().GetSelectedModule();
    };
    Choose(Command::kCloseAllStructures);
    ShowPages(Root());
    for (const int32_t type : types) {
        const int32_t steps = CountSteps();
        ShowPages(insert(type));
        // Each type is taken out again, so the next one meets the same instrument.
        UndoTo(steps);
    }
    TSModul* const delay = insert(ModuleType::kSingleDelay);  // it has another page with audio than without
    delay->mppInPort[1]->Connect(insert(ModuleType::kSine)->mppOutPort[0], true);
    // Inserting the sine moved the selection away from the delay; ShowPages brings it back.
    ShowPages(delay);

    const auto show = [&](int32_t type, Tab tab) {
        insert(type);
        Press(FormId::kPropertiesHeader, tab);
    };
    show(ModuleType::kEventTable, Tab::kFunction);
    Press(FormId::kFunctionTable, kSetSize);
    // Kept now, because the modules inserted next take over the selection, and the table is needed
    // again further down.
    TSModul* const table = App().GetSelectedModule();
    show(ModuleType::kLamp, Tab::kAppearance);
    Press(FormId::kLampColour, kOnColour);
    show(ModuleType::kFader, Tab::kAppearance);
    // Built from a list of characters, since the zero bytes would cut a string literal short.
    files.Write("Skin.tga", std::string{0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 32, 8, 9, 9, 9, 9});
    PropertiesProgram::Pick(*FindControl<PVX::ButtonMenuControl>(FormId::kSkin, kSkinMenu), 2);  // opens a file
    ShowPanel();
    for (const int32_t command : {Command::kTableLoad, Command::kTableSetDrawValue}) ChooseAt(Find(table), command);

    std::vector<SDI::Module> modules;
    DoubleClick(Body(AddCell("x = In (\"x\")  t = Array (; 4)  Out (Read (t, x))", modules)));
    App().ShowCoreItemProperties(std::ranges::find(modules, SD::IM::kArray, &SDI::Module::GetType)->GetProperties(),
                                 true);
    Press(FormId::kPropertiesHeader, Tab::kFunction);
    std::filesystem::remove(files.native + "/Tone.wav");  // only a text is asked about
    files.Write("Numbers.txt", "1 2 3");
    // These presses wait for the table window, which opens only with the last press on
    // kFunctionCore below.
    PressInside(FormId::kCoreTableHeader, kShowGraph);
    for (const int32_t button : {kResize, kImport}) {
        PressInside(FormId::kCoreTableHeader, button);
        // Both buttons open a further dialog on top of the table. Escape closes it, so the next
        // queued press finds the table in front again.
        Inside([this] { display.Key(platform::kEscape); });
    }
    Press(FormId::kFunctionCore, kCoreTable);

    for (const auto& file : std::filesystem::directory_iterator(SourceFile("resources/forms"))) {
        if (file.path().extension() != ".form") continue;
        // The name of a form file is its id: 28.form asks for 28 in seenForms.
        EXPECT_TRUE(seenForms.contains(std::stoi(file.path().stem()))) << file.path().stem() << " was never shown.";
    }
    std::set<int32_t> asked;
    for (const platform::DialogRequest& request : display.asked) asked.insert(request.kind);
    // Superset, because other kinds of dialog are asked for on the way as well.
    EXPECT_THAT(asked, testing::IsSupersetOf({platform::DialogRequest::kFolder, platform::DialogRequest::kColour}));
}

// Compares the insert menu with the module types that have a descriptor. A new type must appear in
// the menu or be added to the exceptions below; an exception that turns up in the menu fails too.
TEST_F(TourThreads, TheInsertMenuHasEveryType) {
    std::set<int32_t> others;
    const std::set<int32_t> offered = GetTypesOfMenu();
    for (int32_t type = 0; type < kNumModuleTypes; ++type)
        if (GetModuleDescriptor(type) && !offered.contains(type)) others.insert(type);
    using namespace ModuleType;
    EXPECT_THAT(others, testing::UnorderedElementsAre(kMacro, kInstrument,  // these come from the libraries
                                                      kAudioIn, kAudioOut,  // each ensemble has one
                                                      kComment, kOldQuantize, kGIOPTest, kVoiceSpreader, kDeco,
                                                      kSwitch2x2));  // only in files
}

// The parameter is a remainder that picks a share of the types, so the long tour is split into
// tests that can run separately. With four tours, type 10 belongs to 10 % 4 = 2.
struct ModuleTourThreads : TourThreads, testing::WithParamInterface<int32_t> {};
constexpr int32_t kNumModuleTours = 4;

TEST_P(ModuleTourThreads, EachIsInsertedAndItsMenusAreWorked) {
    for (const int32_t type : GetTypesOfMenu()) {
        if (type % kNumModuleTours != GetParam()) continue;
        SCOPED_TRACE("type " + std::to_string(type));
        const int32_t steps = CountSteps();
        TSModul* const module = Add(type);
        // The instrument starts with one child, so two means that exactly one module was added.
        ASSERT_EQ(instrument->mNumChildren, 2);
        EXPECT_TRUE(module->mType == type || !GetModuleDescriptor(type));  // a knob is a fader
        EXPECT_TRUE(ShowsTheDocument());
        WorkBox(module);
        // Structure holders and core cells are left to the tests of structures, panels and core
        // cells; modules without control data have nothing on the panel.
        if (module->mpCtrlData && !module->IsStructureHolder() && !module->IsCoreCell()) WorkControl(module);
        UndoTo(steps);
        // A module left behind would spoil the count for the next type, so the test stops here.
        ASSERT_EQ(instrument->mNumChildren, 1);
    }
}
// Range leaves out its end, so the parameters are 0 to 3, one for each possible remainder.
INSTANTIATE_TEST_SUITE_P(Types, ModuleTourThreads, testing::Range(0, kNumModuleTours));

}  // namespace
