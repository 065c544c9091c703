/*
 * Drives the properties window from the outside: the tests insert modules, click and type into the
 * pages by form and control number, then compare the model, the undo history and the sound with
 * what the page shows. Most cases share one path: PropertiesProgram inserts a module, Show brings
 * up one of its tabs, Enter, Press or Pick changes a control, and Choose(kUndo) takes the step
 * back. Dialogs are answered in advance, since the answer has to be waiting when the command opens
 * the dialog. Changes made directly on the model are followed by a Tick where the window has to
 * catch up.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "app/properties/PropertiesProgram.h"
#include "gp/Settings.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TRecordBuffer.h"
#include "media/tables/TRealArray.h"
#include "model/graph/K5XData.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/TOutPort.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ControlViewData.h"
#include "model/records/ICtrlData.h"
#include "model/records/TArrayViewParams.h"
#include "model/snapshots/ISnapArray.h"
#include "pvx/lists/ListControl2.h"
#include "resources/FormIds.h"
#include "sde/EditorCommand.h"
#include "support/program/StructureUser.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"

namespace {

using Head = PropertiesSelectForm;
// Control numbers count only within their form: 1 is the value on the constant's page but the
// entry count on a list's page. Each of these is therefore used together with its own form id.
constexpr int32_t kLabelField = 3, kInfoField = 2, kConstantField = 1;

// Rows count from 0: with the values 0, 2.5, 5, 7.5 and 10, text for row 2 replaces the 5. Enter
// ends the editing, so a text that the list refuses has been dealt with by the time this returns.
void EnterCell(PropertiesProgram& program, int32_t form, int32_t list, int32_t row, int32_t column, const char* text) {
    program.OpenCell(form, list, row, column);
    program.TypeOver(text);
    program.Key(platform::kEnter);
}

}  // namespace

// Two programs run one after the other. The first opens, closes and reopens the window and saves
// the layout; the second starts from those settings and has to show the label field at the same
// place.
TEST(PropertiesWindowThreads, OpensOnADoubleClickAndComesBackWhereItWas) {
    TPoint place;
    {
        // The block ends this program before the next one starts; only the place and the saved
        // settings outlast it.
        RunningProgram program;
        EXPECT_FALSE(program.FindWindow("Properties"));
        TSModul* const fader = program.Root()->FindByType(ModuleType::kFader);
        ASSERT_TRUE(fader);
        program.App().OpenProperties(fader);
        program.Tick();
        EXPECT_EQ(PropertiesProgram::Read(*program.FindControl(FormId::kPropertiesLabel, kLabelField)),
                  fader->mName.Text());
        // Closing and toggling are both tried here, so the place noted below is that of a window
        // that was closed and came back.
        program.FindWindow("Properties")->Send(platform::MessageKind::kClose);
        EXPECT_FALSE(program.FindWindow("Properties"));
        ASSERT_TRUE(program.Choose(Command::kToggleProperties));
        place = program.Find(program.FindControl(FormId::kPropertiesLabel, kLabelField));
        program.App().SaveToolWindowLayout();
    }
    RunningProgram program(RunningProgram::kWithLastSettings);
    EXPECT_EQ(program.Find(program.FindControl(FormId::kPropertiesLabel, kLabelField)), place);
}

// One long session in which the selection changes in many ways. After each of them the window has
// to agree with the selection, and the selected module has to be the expected one.
TEST(PropertiesWindowThreads, ShowsWhatIsSelectedHoweverThatCameAbout) {
    constexpr int32_t kCtrlKey = 17;
    StructureUser user;
    // The tick comes before the checks, so that the window can follow a selection that was changed
    // in the model alone. A null module stands for a selection that lies inside a core structure.
    const auto expect = [&](const char* way, const TSModul* shown) {
        SCOPED_TRACE(way);
        user.Tick();
        EXPECT_TRUE(user.ShowsWhatIsSelected());
        EXPECT_EQ(user.App().GetSelectedModule(), shown);
    };
    // Gives the ensemble a file of its own, which three of the four ways below load again: by
    // opening, from the recent files and by dropping.
    const std::string file = user.library.Path("Lead.ens");
    user.display.Answer(platform::DialogRequest::kSaveFile, 0, file);
    ASSERT_TRUE(user.Choose(Command::kSaveAs));
    expect("start", user.FindModule("Poly Lead"));
    const std::pair<const char*, std::function<void()>> documents[] = {
        {"open", [&] { user.App().OpenDocument(file); }},
        {"recent file", [&] { user.Choose(Command::kFirstRecentFile); }},
        {"drop",
         [&] {
             user.display.DropFiles({640, 780}, {user.library.native + "/Lead.ens"});
         }},
        {"new", [&] { user.Choose(Command::kNew); }},
    };
    // Cutoff is selected first, so the window shows something else and has to move. Poly Lead is
    // looked up after the replacement, because the new document has modules of its own.
    for (const auto& [way, replace] : documents) {
        user.Click(user.Find(user.FindModule("Cutoff")));
        replace();
        user.Tick();
        expect(way, user.FindModule("Poly Lead"));
    }

    TSModul* const instrument = user.StartEmptyInstrument();
    TSModul* const macro = user.Insert(ModuleType::kMacro, {400, 40});
    TSModul* const cell = user.Insert(ModuleType::kAudioCoreCell, {400, 200});
    TSModul* const first = user.Insert(ModuleType::kConstant, {200, 40});
    expect("insertion", first);
    // With the macro selected, the band from (100, 20) to (300, 120) has to move the selection to
    // the constant at (200, 40); the macro at (400, 40) lies outside it.
    user.Click(user.Body(macro));
    user.Drag(user.At({100, 20}), user.At({300, 120}));
    expect("rubber band", first);
    // While Ctrl is down a click adds a module or takes it out. The module added last is the one
    // shown; when it goes, the window falls back to the one still selected, and with none left to
    // the instrument itself.
    user.display.KeyDown(kCtrlKey);
    user.Click(user.Body(cell));
    expect("one more", cell);
    user.Click(user.Body(cell));
    expect("one less", first);
    user.Click(user.Body(first));
    user.display.KeyUp(kCtrlKey);
    expect("none", instrument);
    // With several modules selected at once, the first child is the one that counts.
    user.Choose(Command::kSelectAll);
    expect("all", instrument->mppChild[0]);

    // The copy is made before entering the macro, so that the paste lands in an empty structure:
    // the pasted module is its child 0, and undoing the paste leaves only the macro to show.
    user.Click(user.Body(first));
    user.Choose(Command::kCopy);
    user.DoubleClick(user.Body(macro));
    expect("into a macro", macro);
    user.Choose(Command::kPaste);
    expect("paste", macro->mppChild[0]);
    user.Choose(Command::kUndo);
    expect("undo", macro);
    user.Choose(Command::kRedo);
    expect("redo", macro->mppChild[0]);
    // A double click on the empty board leads out of the macro, which then is the selected module
    // in its parent.
    user.DoubleClick(user.At({600, 300}));
    expect("out of the macro", macro);

    user.DoubleClick(user.Body(cell));
    expect("into a core cell", cell);
    constexpr TPoint kBoard = {640, 500};
    // A click on the board of the core structure moves the selection inside the cell. No module of
    // the ensemble is selected then, which is why null is expected and FindSelected finds none.
    user.Click(kBoard);
    expect("core structure", nullptr);
    EXPECT_FALSE(user.Root()->FindSelected());
    user.ChooseAt({300, 250}, ZA::SDE::EditorCommand::kFirstInserted);
    const ZA::SDI::Structure inside = cell->mpK5XData->mInstrument.GetRootStructure();
    EXPECT_TRUE(inside.GetSelectionBounds());
    // The core structure stays open while a module outside it is selected. Its own selection has
    // to go, or two things would be selected at once.
    first->SelectAlone();  // in another window
    expect("outside again", first);
    EXPECT_FALSE(inside.GetSelectionBounds());
    // Select All still works on the open core structure, so the selection moves back inside and
    // the constant loses it.
    user.Choose(Command::kSelectAll);
    expect("all inside", nullptr);
    EXPECT_FALSE(user.Root()->FindSelected());
    // The menu answer is set before the press that opens the menu, and reset to 0 before the
    // release, so that the release doesn't choose the parent a second time.
    user.display.Answer(platform::DialogRequest::kMenu, ZA::SDE::EditorCommand::kParent);
    user.display.Press(kBoard, platform::kRightPointerButton);
    user.display.Answer(platform::DialogRequest::kMenu, 0);  // a real menu would have taken the release
    user.display.Release(kBoard, platform::kRightPointerButton);
    expect("out of the core cell", cell);
}

// Each case types 77 into a constant's value without Enter and then takes the constant away from
// the window. The Enter that follows must not reach the old module, nor leave a step in the
// history.
TEST(PropertiesWindowThreads, OutlivesWhatItShowsAndDropsWhatWasHalfTyped) {
    const std::pair<const char*, std::function<void(PropertiesProgram&, TSModul*)>> ends[] = {
        {"deleted",
         [](PropertiesProgram& program, TSModul*) {
             // Only the instrument is selected, so the deletion takes the constant with it. With
             // the history cleared, no undo can bring either of them back.
             program.Root()->DeselectTree();
             program.instrument->Select();
             DeleteSelection(*program.Root());
             program.History().ClearHistory();
         }},
        {"undone", [](PropertiesProgram& program, TSModul*) { program.Document().Undo(); }},
        {"another ensemble",
         [](PropertiesProgram& program, TSModul*) {
             program.display.Answer(platform::DialogRequest::kMessage, 3);  // what was typed may go
             program.Choose(Command::kNew);
         }},
        {"another module",
         [](PropertiesProgram& program, TSModul* constant) {
             // The value is read while 77 is only typed. Both constants must still have it after
             // Enter: the old one because the typing was dropped, the new one because the line
             // didn't pass on to its page.
             const float value = constant->GetRangeMin();
             TSModul* const other = program.Insert(ModuleType::kConstant);
             program.Key(platform::kEnter);
             EXPECT_EQ(constant->GetRangeMin(), value);
             EXPECT_EQ(other->GetRangeMin(), value);
         }},
    };
    PropertiesProgram program;
    for (const auto& [name, end] : ends) {
        SCOPED_TRACE(name);
        // Each case starts with a new ensemble, since the one before may have deleted the
        // instrument or replaced the document.
        program.StartAnew();
        TSModul* const constant = program.Insert(ModuleType::kConstant);
        program.Show(constant, Head::kFunction);
        // The double click opens the field for editing; without Enter, 77 exists only in that
        // line.
        program.DoubleClick(program.Find(program.FindControl(FormId::kFunctionConstant, kConstantField)));
        program.Type("77");
        end(program, constant);
        program.Key(platform::kEnter);
        ASSERT_TRUE(program.FindWindow("Properties"));
        // Going through all the tabs makes the window build its pages for whatever it shows now,
        // which would fail if it still held on to the module that went.
        for (const Head::ControlId tab : Head::kTabs) program.Press(FormId::kPropertiesHeader, tab);
        EXPECT_NE(program.History().GetUndoName(), "Set Constant Value");
    }
}

// Both other modules are inserted before the loop starts. The constant brings another function
// page; the second instrument has the same kind of page, so there the menu has to close although
// its form fits the new module too.
TEST(PropertiesWindowThreads, AnOpenMenuGoesWithTheModuleThatItWasOpenedFor) {
    constexpr int32_t kSlaveMenu = 66;
    PropertiesProgram program;
    for (TSModul* other : {program.Insert(ModuleType::kConstant), program.Insert(ModuleType::kInstrument)}) {
        program.Show(program.instrument, Head::kFunction);
        auto* const button = program.FindControl<ZA::PVX::ButtonMenuControl>(FormId::kFunctionInstrument, kSlaveMenu);
        program.Click(button);
        ASSERT_TRUE(button->GetMenu().IsOpen());
        // Selected in the model and not by a click, as a click elsewhere might close the menu by
        // itself.
        other->SelectAlone();
        program.Tick();
        EXPECT_FALSE(button->GetMenu().IsOpen());
    }
}

// Keys that mean something to the program, such as notes, Delete and undo, belong to the text line
// while one is being edited. The gate is wired to the output, so a note that got through would be
// heard.
TEST(PropertiesWindowThreads, TypingPlaysNoNoteAndDeletesNoModule) {
    PropertiesProgram program;
    TSModul* const gate = program.Insert(ModuleType::kGate);
    program.Hear(gate);
    program.Show(gate, Head::kInfo);
    program.DoubleClick(program.Find(program.FindControl(FormId::kPropertiesLabel, kLabelField)));
    program.Type("x");
    // The first Ctrl+Z takes back the x. The second finds nothing more in the line and must not go
    // on to undo the wiring or the insertion of the gate.
    for (int32_t i = 0; i < 2; ++i) program.Key('Z', platform::kCtrlDown);
    EXPECT_EQ(program.Read(FormId::kPropertiesLabel, kLabelField), gate->mName.Text());
    // The key is held while listening, because a gate sounds only between key down and key up.
    program.display.KeyDown('Q');
    EXPECT_EQ(program.Listen(), 0);
    program.display.KeyUp('Q');
    program.Key(platform::kDelete);
    program.Key(platform::kEscape);
    EXPECT_EQ(program.instrument->FindByType(ModuleType::kGate), gate);
    // One redo brings the x back and leaves nothing to redo. Had the second Ctrl+Z undone a
    // further step, there would be one left.
    program.Choose(Command::kRedo);
    EXPECT_STREQ(gate->mName.c_str(), "x");
    EXPECT_FALSE(program.History().CanRedo());

    const TSModul& instrument = *program.instrument;
    const std::string info = instrument.mInfo.Text();
    program.Show(program.instrument, Head::kInfo);
    program.Click(program.FindControl(FormId::kPropertiesInfo, kInfoField));
    program.Type("Soft");
    // Escape ends the editing of the info text but keeps what was typed. The same Q that was
    // silent above now plays, and one undo removes all of "Soft".
    program.Key(platform::kEscape);  // to play again
    program.display.KeyDown('Q');
    EXPECT_GT(program.Listen(), 0);
    EXPECT_EQ(instrument.mInfo.Text(), info + "Soft");
    program.Choose(Command::kUndo);
    EXPECT_EQ(instrument.mInfo.Text(), info);
}

// Covers what becomes of a typed value: one that is heard, one that is no number, one with a
// comma, and several that come to the value already there.
TEST(PropertiesWindowThreads, ATypedValueIsHeardAndOneThatChangesNothingIsNoStep) {
    PropertiesProgram program;
    TSModul* const constant = program.Insert(ModuleType::kConstant);
    program.Hear(constant);
    program.Show(constant, Head::kFunction);
    // Zero first, so that the silence shows the wire carries this constant and the later sound can
    // only come from 0.125.
    program.Enter(FormId::kFunctionConstant, kConstantField, "0");
    EXPECT_EQ(program.Listen(), 0);
    program.Enter(FormId::kFunctionConstant, kConstantField, "0.125");
    EXPECT_GT(program.Listen(), 0.01);
    EXPECT_EQ(program.Read(FormId::kPropertiesLabel, kLabelField), "0.125");

    constexpr int32_t kResolution = 5;
    // A constant's label stands for its value, so a text that is no number isn't taken as a name;
    // the latest step is still the one that set the value.
    program.Enter(FormId::kPropertiesLabel, kLabelField, "no number");
    EXPECT_EQ(program.History().GetUndoName(), "Set Constant Value");
    // Set directly, with more digits than the label shows. The label then takes "0,2" with a comma
    // as 0.2, and the undo has to restore the exact float, not one read back from the shorter
    // text.
    constant->SetRangeMin(0.123456791f);
    program.Enter(FormId::kPropertiesLabel, kLabelField, "0,2");
    EXPECT_EQ(constant->GetRangeMin(), 0.2f);
    program.Choose(Command::kUndo);
    EXPECT_EQ(constant->GetRangeMin(), 0.123456791f) << "Its name has fewer digits.";
    TSModul* const snapshot = program.Insert(ModuleType::kSnapshot);
    // Zero is raised to the lowest resolution, 1. The steps are counted after this, so the count
    // already includes whatever this entry added.
    program.Enter(FormId::kFunctionSnapshot, kResolution, "0");
    const int32_t steps = program.History().mGroupCount;
    // Each of these ends as 1: "abc" is ignored, 0 and -5 are raised. Since the value was 1
    // before, the history must not grow.
    for (const char* text : {"abc", "1", "0", "-5"}) {
        program.Enter(FormId::kFunctionSnapshot, kResolution, text);
        EXPECT_EQ(program.Read(FormId::kFunctionSnapshot, kResolution), "1") << text;
    }
    EXPECT_EQ(snapshot->GetMouseResolution(), 1);
    EXPECT_EQ(program.History().mGroupCount, steps);
}

// The label "Off" is refused for a send and the old name stays. The name of another send is taken
// only in a changed form, so that the two still differ.
TEST(PropertiesWindowThreads, SendsKeepNamesOfTheirOwn) {
    PropertiesProgram program;
    const TSModul* const first = program.Insert(ModuleType::kSend);
    const TSModul* const second = program.Insert(ModuleType::kSend);
    const std::string name = second->mName.Text();
    program.Enter(FormId::kPropertiesLabel, kLabelField, "Off");
    EXPECT_EQ(program.Read(FormId::kPropertiesLabel, kLabelField), name);
    program.Enter(FormId::kPropertiesLabel, kLabelField, first->mName.Text());
    EXPECT_NE(second->mName.Text(), first->mName.Text());
}

TEST(PropertiesWindowThreads, ShowsACoreItemUntilItsCellGoes) {
    PropertiesProgram program;
    TSModul* const cell = program.Insert(ModuleType::kAudioCoreCell);
    // Shows the cell's own core properties instead of its module. Text typed there still arrives
    // in the module's info.
    program.App().ShowCoreItemProperties(cell->mpK5XData->GetProperties(), true);
    program.Enter(FormId::kPropertiesInfo, kInfoField, "Folds");
    EXPECT_EQ(cell->mInfo.Text(), "Folds");
    program.Choose(Command::kUndo);
    EXPECT_EQ(program.Read(FormId::kPropertiesInfo, kInfoField), "");
    // The first undo took back the info text, this one the insertion of the cell. The window can't
    // go on showing the core item and returns to the output module.
    program.Choose(Command::kUndo);
    EXPECT_EQ(program.Read(FormId::kPropertiesHeader, Head::kCaption), "Out") << "as before the cell";
}

// GetPanelRecord takes 1 for panel A and 2 for panel B. The choice of panel belongs to the window
// and not to the module, so it carries over from the list to the lamp.
TEST(PropertiesWindowThreads, EditsPanelAOrBOrBoth) {
    constexpr int32_t kPanelA = 23157, kPanelB = 23158, kBoth = 23159, kCopyBToA = 23161, kFrame = 8, kStyle = 10;
    PropertiesProgram program;
    TSModul* const list = program.Insert(ModuleType::kList);
    TSModul* const lamp = program.Insert(ModuleType::kLamp);
    program.Show(list, Head::kAppearance);
    program.Press(FormId::kPanelChoice, kPanelB);
    program.Pick(FormId::kLookList, kStyle, "Spin");
    EXPECT_NE(GetPanelRecord(*list, 1).GetStyle(), GetPanelRecord(*list, 2).GetStyle());

    program.Show(lamp, Head::kAppearance);  // still panel B
    // Switches the frame on panel B alone. With both panels chosen the switch stands for two
    // different values and reads 2, while the style menu of the list reads empty for the same
    // reason.
    program.Press(FormId::kLookLamp, kFrame);
    program.Press(FormId::kPanelChoice, kBoth);
    EXPECT_EQ(program.Read(FormId::kLookLamp, kFrame), "2");
    program.Show(list, Head::kAppearance);
    EXPECT_EQ(program.Read(FormId::kLookList, kStyle), "");

    constexpr int32_t kLength = 1;
    program.Show(program.Insert(ModuleType::kFader), Head::kAppearance);
    program.Press(FormId::kPanelChoice, kPanelB);
    program.Enter(FormId::kSizeFader, kLength, "37");
    program.Press(FormId::kPanelChoice, kBoth);
    // Panel B has the length 37 and A still its own, so the field has no single number to show.
    // Entering "?" must not turn into a length for both.
    program.Enter(FormId::kSizeFader, kLength, "?");
    EXPECT_EQ(program.Read(FormId::kSizeFader, kLength), "?");

    program.Show(list, Head::kAppearance);
    // The place on panel A is noted before the copy: the style goes over from B, the position has
    // to stay.
    const TPoint place = GetPanelRecord(*list, 1).mRect.GetTopLeft();
    program.Press(FormId::kPanelChoice, kCopyBToA);
    program.Press(FormId::kPanelChoice, kPanelA);
    EXPECT_EQ(program.Read(FormId::kLookList, kStyle), "Spin");
    EXPECT_EQ(GetPanelRecord(*list, 1).mRect.GetTopLeft(), place);
}

// Hiding the control in the top left corner makes the macro shrink to what is left. The remaining
// control must not move on the display, and undo must restore each rectangle.
TEST(PropertiesWindowThreads, HidingTheCornerControlOfAMacroLeavesTheOthersInPlace) {
    PropertiesProgram program;
    TSModul* const neighbour = program.Insert(ModuleType::kFader);
    TSModul* const macro = program.Insert(ModuleType::kMacro);
    TSModul* const corner = program.Insert(ModuleType::kFader, macro);
    TSModul* const other = program.Insert(ModuleType::kFader, macro);
    // Measured against a fader outside the macro, so a shift of the whole panel doesn't count as a
    // move.
    const auto distance = [&] { return program.Find(other) - program.Find(neighbour); };
    const TPoint before = distance();
    // Puts the rectangles of all four modules on both panels into one text, 8 rectangles in all,
    // so that a single comparison after the undo covers them.
    const auto places = [&] {
        std::string text;
        for (const TSModul* module : {neighbour, macro, corner, other})
            for (const int32_t panel : {1, 2}) {
                const TRect& r = GetPanelRecord(*module, panel).mRect;
                text += TStr::ConstructFormatted("%d,%d,%d,%d ", r.left, r.top, r.right, r.bottom).Text();
            }
        return text;
    };
    const std::string placed = places();
    const TPoint origin = GetPanelRecord(*corner, 1).mRect.GetTopLeft();
    program.History().Execute(new CtrlViewDataVisibleCmd(corner, kBothPanels, false));
    program.Tick();
    EXPECT_EQ(distance(), before);
    // The position within the macro did change: the other fader now has the place that the hidden
    // one had. As the display shows no move, the macro itself must have moved the other way.
    EXPECT_EQ(GetPanelRecord(*other, 1).mRect.GetTopLeft(), origin);
    program.Choose(Command::kUndo);
    EXPECT_EQ(distance(), before);
    EXPECT_EQ(places(), placed);
}

TEST(PropertiesWindowThreads, InstrumentColoursAreTypedChosenAndKeptAsCustom) {
    constexpr int32_t kForm = FormId::kLookInstrument, kScheme = 17, kColours = 33, kChoose = 34, kIndicatorCell = 9;
    PropertiesProgram program;
    // A reference to the colour itself, so each check below sees the current value without
    // fetching it again.
    const uint32_t& indicator = *program.instrument->mpInstr->mColors[kIndicatorCell];
    const uint32_t usual = indicator;
    program.Show(program.instrument, Head::kAppearance);
    program.display.Answer(platform::DialogRequest::kColour, 1, "", 0xFF405060);
    program.Press(kForm, kChoose);  // no row yet: the first
    EXPECT_EQ(*program.instrument->mpInstr->mColors[0], 0xFF405060);
    // Row 1 is the indicator, although its colour is cell 9 of the array. Column 2 is green, and
    // 300 is cut to 255, which sets all the bits of 0xFF00 and leaves the other parts alone.
    EnterCell(program, kForm, kColours, 1, 2, "300");
    EXPECT_EQ(indicator, usual | 0xFF00);
    EXPECT_EQ(program.History().GetUndoName(), "Set Instrument Indicator Color");
    program.display.Answer(platform::DialogRequest::kColour, 1, "", 0xFF102030);
    // The edited row is still the current one, so this time the chosen colour goes to the
    // indicator and not to the first row.
    program.Press(kForm, kChoose);
    EXPECT_EQ(indicator, 0xFF102030);

    // The default is set in between, so that the custom scheme has something to change. One undo
    // then leads back to the default, as loading a scheme is a single step.
    program.Pick(kForm, kScheme, "Save as Custom");
    program.Pick(kForm, kScheme, "Set to Default");
    EXPECT_EQ(indicator, usual);
    program.Pick(kForm, kScheme, "Set to Custom");
    EXPECT_EQ(indicator, 0xFF102030);
    program.Choose(Command::kUndo);
    EXPECT_EQ(indicator, usual);
}

TEST(PropertiesWindowThreads, AListGetsItsValuesFromTheGenerator) {
    constexpr int32_t kForm = FormId::kFunctionList, kCount = 1, kStep = 7, kMax = 9, kDelete = 16, kEntries = 31,
                      kSet = 36;
    PropertiesProgram program;
    TSModul* const list = program.Insert(ModuleType::kList);
    // Reads the values from the module's data and not from the page, so the checks see what was
    // really stored.
    const auto values = [list] {
        std::vector<float> all;
        for (int32_t i = 0; i < list->mpCtrlData->GetEntryCount(); ++i)
            all.push_back(list->mpCtrlData->GetEntryValue(i));
        return all;
    };
    program.Show(list, Head::kFunction);
    // A single entry leaves no interval to divide, so the step is 1 even with a maximum of 3.
    program.Enter(kForm, kCount, "1");
    program.Enter(kForm, kMax, "3");
    EXPECT_EQ(program.Read(kForm, kStep), "1");
    // Five entries from 0 to 10 have four gaps: 10 / 4 = 2.5 for each step.
    program.Enter(kForm, kCount, "5");
    program.Enter(kForm, kMax, "10");
    program.Press(kForm, kSet);
    EXPECT_THAT(values(), testing::ElementsAre(0, 2.5, 5, 7.5, 10));
    // "x" is no number, so row 1 keeps its 2.5; "-1,5" is read with a decimal comma. The name goes
    // into column 1 of row 3, which is the current row when Delete is pressed, so 7.5 disappears.
    // Undo must bring back the name too.
    EnterCell(program, kForm, kEntries, 1, 2, "x");
    EnterCell(program, kForm, kEntries, 2, 2, "-1,5");
    EnterCell(program, kForm, kEntries, 3, 1, "Loud");
    program.Press(kForm, kDelete);
    EXPECT_THAT(values(), testing::ElementsAre(0, 2.5, -1.5, 10));
    program.Choose(Command::kUndo);
    EXPECT_EQ(list->mpCtrlData->GetEntryName(3).Text(), "Loud");
}

TEST(PropertiesWindowThreads, AReceiveKeepsItsSendWhileEntriesMoveOrAreSwitchedOff) {
    constexpr int32_t kForm = FormId::kFunctionReceive, kConnect = 10, kDown = 16, kSends = 31, kUseColumn = 3;
    PropertiesProgram program;
    std::vector<std::string> names;
    // One send carries 0.125 and the other 0, so listening tells which of them the receive is
    // connected to. The name of the audible one comes first.
    for (const float value : {0.125f, 0.0f}) {
        TSModul* const constant = program.Insert(ModuleType::kConstant);
        constant->SetRangeMin(value);
        TSModul* const send = program.Insert(ModuleType::kSend);
        send->mppInPort[0]->Connect(constant->mppOutPort[0], true);
        names.push_back(send->mName.Text());
    }
    TSModul* const receive = program.Insert(ModuleType::kReceive);
    program.Hear(receive);
    program.Show(receive, Head::kFunction);
    // The silent send is chosen first, so the sound after the next pick shows that the menu really
    // changed the connection.
    program.Pick(kForm, kConnect, names[1]);
    EXPECT_EQ(program.Listen(), 0);
    program.Pick(kForm, kConnect, names[0]);
    const auto expectFirst = [&] {
        EXPECT_EQ(program.Read(kForm, kConnect), names[0]);
        EXPECT_GT(program.Listen(), 0.01);
    };
    expectFirst();

    // Moves the connected send from row 0 to row 1. The connection must follow the send and not
    // the row number, or the silent one would take its place.
    program.Click(program.FindCell(kForm, kSends, 0, 1));
    program.Press(kForm, kDown);
    EXPECT_EQ(receive->mpCtrlData->GetEntryName(1).Text(), names[0]);
    expectFirst();
    // Switching the connected send off removes it from the entries, which leaves 1 of 2, and the
    // receive falls silent instead of taking the other send.
    program.Click(program.FindCell(kForm, kSends, 1, kUseColumn));
    EXPECT_EQ(receive->mpCtrlData->GetEntryCount(), 1);
    EXPECT_EQ(program.Listen(), 0);
    // The first undo switches the send on again, the second moves it back up. It has to be
    // connected and heard after each.
    for (int32_t steps = 0; steps < 2; ++steps) {
        program.Choose(Command::kUndo);
        expectFirst();
    }

    program.Click(program.FindCell(kForm, kSends, 0, 1));
    // Row 0 holds the connected send again. The first click takes it out and leaves 1 entry, the
    // second puts it back for 2, after which the menu has to offer it as before.
    for (const int32_t used : {1, 2}) {
        program.Click(program.FindCell(kForm, kSends, 0, kUseColumn));
        EXPECT_EQ(receive->mpCtrlData->GetEntryCount(), used);
    }
    program.Pick(kForm, kConnect, names[0]);
    expectFirst();
}

// The texts are typed with no Enter, so the next button press or change of number has to store
// each one in the entry that was shown while typing.
TEST(PropertiesWindowThreads, WhatIsTypedIntoAMultiTextGoesToTheTextThatWasShown) {
    constexpr int32_t kForm = FormId::kFunctionMultiText, kNumber = 1, kAppend = 2, kInsert = 3, kText = 7;
    PropertiesProgram program;
    TSModul* const module = program.Insert(ModuleType::kMultiText);
    program.Show(module, Head::kFunction);
    const int32_t count = module->mpCtrlData->GetEntryCount();
    // Numbers go on from the entries that a new module already has. Changing the number shows
    // another text, so the Sine read last is also the one on the page when undo is chosen.
    const auto readText = [&](int32_t number) {
        program.Enter(kForm, kNumber, std::to_string(count + number));
        return program.Read(kForm, kText);
    };
    program.Press(kForm, kAppend);
    program.Type("Saw");
    // Insert puts a new text before the shown one: Saw moves from place 1 to place 2 and Sine
    // takes place 1. Saw must be stored before the move, or it would end up in the new entry.
    program.Press(kForm, kInsert);
    program.Type("Sine");
    EXPECT_EQ(readText(2), "Saw");
    EXPECT_EQ(readText(1), "Sine");
    program.Choose(Command::kUndo);
    EXPECT_EQ(program.Read(kForm, kText), "");
}

// Follows a tape through its page with a recording of 44100 frames, which is one second: load,
// save under another name, erase by a new length, reload, and start a new file on disk.
TEST(PropertiesWindowThreads, ATapeIsLoadedSavedAndErasedOnItsPage) {
    constexpr int32_t kForm = FormId::kFunctionTapedeck, kOnDisk = 7, kFile = 12, kSelect = 13, kNew = 14, kLength = 15,
                      kSaveAs = 17, kReload = 18, kFrames = 44100;
    PropertiesProgram program;
    const std::string take = program.folder.Path("Take.wav");
    TAudioFile::Save(ZA::GP::FileName(take), TAudioBuf(false, true, 16, 1, kFrames, kFrames, 0), {}, nullptr, kFrames);
    TSModul* const deck = program.Insert(ModuleType::kMonoTape);
    const TRecordBuffer& tape = *deck->mpRecBuffer;
    program.Show(deck, Head::kFunction);
    // The document is marked as saved just before the press, so a change found afterwards comes
    // from that button alone.
    const auto changesDocument = [&](int32_t button) {
        program.MarkSaved();
        program.Press(kForm, button);
        return !program.Document().IsUnmodified();
    };
    program.display.Answer(platform::DialogRequest::kOpenFile, 0, take);
    EXPECT_TRUE(changesDocument(kSelect));
    program.Enter(kForm, kLength, "1.2");
    EXPECT_EQ(tape.recordedLength, kFrames) << "the same length erases nothing";
    program.display.Answer(platform::DialogRequest::kSaveFile, 0, program.folder.Path("Copy.wav"));
    EXPECT_TRUE(changesDocument(kSaveAs));
    EXPECT_EQ(program.Read(kForm, kFile), "Copy.wav");

    // The length is rounded to whole seconds: 1.2 above gave the same 1, while 2.6 gives 3, or
    // 132300 frames. A new length empties the tape.
    program.Enter(kForm, kLength, "2.6");
    EXPECT_EQ(tape.buffer.length, 3 * kFrames);
    EXPECT_FALSE(tape.HasData());
    // Copy.wav is the tape's file since the save, so the recording comes back from there. Once the
    // file holds something else, reloading gives a message and leaves the recording in memory as
    // it was.
    program.Press(kForm, kReload);
    EXPECT_EQ(tape.recordedLength, kFrames);
    EXPECT_EQ(program.LastMessage(), "");
    program.folder.Write("Copy.wav", "no sound");
    program.Press(kForm, kReload);
    EXPECT_NE(program.LastMessage(), "");
    EXPECT_EQ(tape.recordedLength, kFrames);

    program.display.Answer(platform::DialogRequest::kOpenFile, 0, take);
    program.Press(kForm, kSelect);
    program.Press(kForm, kOnDisk);
    // With the tape on disk, a new file is there as soon as the button is pressed, before anything
    // is recorded.
    EXPECT_TRUE(changesDocument(kNew));
    EXPECT_EQ(program.Read(kForm, kFile), "untitled.wav");
    EXPECT_TRUE(tape.fileName.Exists());
}

TEST(PropertiesWindowThreads, ATablesStepsDivideItsRangeAndItsGridTakesNumbersOnly) {
    constexpr int32_t kSetSize = 38, kApply = 34, kMax = 40, kStepSize = 46, kStepCount = 48, kGrid = 31, kGridX = 33;
    PropertiesProgram program;
    TSModul* const module = program.Insert(ModuleType::kEventTable);
    program.Show(module, Head::kFunction);
    // Queued before the press, because the size dialog is open while Press is still running. The
    // undo key must have no effect there, and Apply then closes the dialog.
    program.display.Then([&] {
        program.display.Key('Z', platform::kCtrlDown);  // would take the module away from under the dialog
        program.display.Click(program.Find(program.FindControl(FormId::kTableSize, kApply)));
    });
    program.Press(FormId::kFunctionTable, kSetSize);
    EXPECT_EQ(program.Root()->FindByType(ModuleType::kEventTable), module);
    ASSERT_TRUE(module->mpTable);
    // The typed 0.3 is adjusted so that a whole number of steps fits, which is 3. The count then
    // stays when the maximum changes: 6 / 3 = 2 for each step. stoi reads only the number at the
    // start of the text.
    program.Enter(FormId::kFunctionTable, kStepSize, "0.3");
    EXPECT_EQ(std::stoi(program.Read(FormId::kFunctionTable, kStepCount)), 3);
    program.Enter(FormId::kFunctionTable, kMax, "6");
    EXPECT_FLOAT_EQ(module->mpTable->stepSize, 2);

    program.Show(module, Head::kAppearance);
    const TGridParams& grid = module->mpArrayViewParams->mGridX;
    // The button is a switch, so it is pressed only when the grid is off; otherwise it would turn
    // the grid off.
    if (!grid.mEnabled) program.Press(FormId::kLookTable, kGridX);
    // A negative basis ends as 0 and a division of 0 as 1, while "abc" changes nothing and leaves
    // 1000.
    EnterCell(program, FormId::kLookTable, kGrid, 0, 1, "-2.5");
    EnterCell(program, FormId::kLookTable, kGrid, 0, 4, "0");
    EnterCell(program, FormId::kLookTable, kGrid, 0, 5, "abc");
    EXPECT_EQ(grid.mBasis, 0);
    EXPECT_THAT(grid.mDivisions, testing::ElementsAre(1, 10, 1, 1000));
}
