/*
 * Clicks through the panel sets window of a running program and checks what becomes of the
 * instruments on the panel. One list holds the sets, with a last row that makes a new one, so n
 * sets give n + 1 rows; the other holds the instruments, each with an eye to show or hide it and a
 * name that solos it. A set counts as selected while the panel still matches it, and clicking its
 * name brings back visibility, layout and scroll position. The tests usually press a control, let
 * the program tick, and then compare the model, the rows or the screen.
 */
#include <gtest/gtest.h>

#include "app/PanelWindow.h"
#include "app/panelsets/InstrumentsList.h"
#include "app/panelsets/PanelSetsList.h"
#include "model/graph/TSModul.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/TextEditControl.h"
#include "resources/FormIds.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/panel/InstrView.h"

namespace {

// The start-up ensemble with a second instrument, "a bass", which is listed first.
struct PanelsetFormThreads : testing::Test {
    // The second instrument is a copy of the first, made by saving it to a file and opening that
    // into the ensemble. The send module goes in before saving so that the copy has one too. The
    // ticks at the end let the window fill its lists before a test looks for rows.
    PanelsetFormThreads() {
        lead = program.FindModule("Poly Lead");
        program.App().InsertModule(Command::Insert(ModuleType::kICSend), lead, ViewHost::kOnPanel);  // a coloured one
        ZA::GP::FileName file = folder.Path("Lead.ism");
        // The kind is taken from the ".ism" ending and has to be set before the file is saved or
        // opened.
        file.SetKindFromExtension();
        lead->SaveToFile(file);
        bass = program.App().OpenIntoStructure(file, program.Root(), ViewHost::kOnPanel);
        bass->SetName("a bass");
        program.App().mPanelWindow->ShowPanelsets(true);
        program.Tick(2);
    }

    FormRowList& Sets() { return *program.FindControl<FormRowList>(FormId::kPanelSets, PanelsetForm::kSets); }
    FormRowList& Instruments() {
        return *program.FindControl<FormRowList>(FormId::kPanelSets, PanelsetForm::kInstruments);
    }
    void Press(FormRowList& list, int32_t row, int32_t id) { program.Click(list.GetRowControl(row, id)); }
    // Gives "bl" with both on the panel, "b" or "l" with one, and an empty string with neither.
    std::string Shown() const {
        return std::string(bass->IsShownOnPanel(1) ? "b" : "") + (lead->IsShownOnPanel(1) ? "l" : "");
    }

    // Declared before the program so that it is destroyed after it: the files outlast the program
    // that uses them.
    TestFolder folder;
    RunningProgram program;
    TSModul *lead, *bass;
};

}  // namespace

TEST_F(PanelsetFormThreads, SetsAreMadeRecalledRenamedAndDeleted) {
    Press(Sets(), 0, PanelSetsList::kNew);
    // Hiding the bass makes the panel differ from set 0, which loses its highlight. The next set
    // is then made with the lead alone.
    Press(Instruments(), 0, InstrumentsList::kEye);
    EXPECT_FALSE(Sets().IsRowSelected(0));
    Press(Sets(), 1, PanelSetsList::kNew);
    Press(Sets(), 0, PanelSetsList::kName);
    EXPECT_EQ(Shown(), "bl");
    EXPECT_TRUE(Instruments().GetRowControl<ZA::PVX::SwitchControl>(0, InstrumentsList::kEye)->GetValue());

    auto* const name = Sets().GetRowControl<ZA::PVX::TextEditControl>(1, PanelSetsList::kName);
    // The double click does two things: it recalls set 1, which leaves just the lead, and it opens
    // the name for editing.
    program.DoubleClick(program.Find(name));
    EXPECT_EQ(Shown(), "l");
    ASSERT_TRUE(name->IsEditing());
    name->SetText("Solo");
    program.Key(platform::kEnter);
    // Deleting set 0 moves "Solo" up to row 0, still highlighted because the panel matches it. Two
    // rows remain: that set and the row for a new one.
    Press(Sets(), 0, PanelSetsList::kDelete);
    ASSERT_EQ(Sets().GetRowCount(), 2);
    EXPECT_TRUE(Sets().IsRowSelected(0));
    EXPECT_EQ(program.Document().mPanelsetStore->CollectPanelsets()[0]->name, "Solo");

    // The answer must be waiting before the command runs, because the command opens the dialog.
    program.display.Answer(platform::DialogRequest::kSaveFile, 0, folder.Path("Two.ens"));
    program.Choose(Command::kSaveAs);
    program.Choose(Command::kNew);
    program.App().mPanelWindow->ShowPanelsets(true);
    program.Tick();
    // A new document has no sets, which leaves the row that makes one. This also ensures that
    // "Solo" below comes from the file.
    EXPECT_EQ(Sets().GetRowCount(), 1);
    program.App().OpenDocument(folder.Path("Two.ens"));
    program.Tick();
    EXPECT_EQ(Sets().GetRowControl<ZA::PVX::TextEditControl>(0, PanelSetsList::kName)->GetText(), "Solo");
    program.Root()->SetPanelVisible(1, false);
    Press(Sets(), 0, PanelSetsList::kName);
    EXPECT_TRUE(program.Root()->IsShownOnPanel(1)) << "the ensemble's own strip belongs to the set";
}

TEST_F(PanelsetFormThreads, ASoloStaysWithItsInstrumentAndEndsAsItBegan) {
    // Read before the renaming, which moves the bass from the first row to this one.
    const int32_t last = Instruments().GetRowCount() - 1;
    Press(Instruments(), 0, InstrumentsList::kName);
    EXPECT_EQ(Shown(), "b");
    // Renaming sorts the soloed instrument to the end, and the solo has to move with it instead of
    // staying on row 0.
    bass->SetName("zz");
    program.Tick(2);
    EXPECT_TRUE(Instruments().IsRowSelected(last));
    Press(Instruments(), last, InstrumentsList::kName);
    EXPECT_EQ(Shown(), "bl");

    // The solo and the direct renaming are not undo steps, so Undo takes back the insertion of the
    // bass and the list is one row shorter.
    program.Choose(Command::kUndo);
    program.Tick();
    EXPECT_EQ(Instruments().GetRowCount(), last);
}

TEST_F(PanelsetFormThreads, WhatShowsOrHidesInstrumentsMarksTheDocument) {
    Press(Sets(), 0, PanelSetsList::kNew);
    // Serves the first save, when the document has no file yet; the later ones reuse the name.
    program.display.Answer(platform::DialogRequest::kSaveFile, 0, folder.Path("Two.ens"));
    // Saves first so that the document counts as unmodified, then tells whether the press alone
    // changed that.
    const auto marks = [&](FormRowList& list, int32_t id) {
        program.Choose(Command::kSave);
        EXPECT_TRUE(program.Document().IsUnmodified());
        Press(list, 0, id);
        return !program.Document().IsUnmodified();
    };
    EXPECT_TRUE(marks(Instruments(), InstrumentsList::kEye));
    // The eye was used just before, so this recall has something to change.
    EXPECT_TRUE(marks(Sets(), PanelSetsList::kName));
    EXPECT_TRUE(marks(Instruments(), InstrumentsList::kName));  // solo
    EXPECT_TRUE(marks(Instruments(), InstrumentsList::kName));  // and its end
}

TEST_F(PanelsetFormThreads, ASetIsRecalledAfterTheAutomaticLayoutWasSwitched) {
    Press(Sets(), 0, PanelSetsList::kNew);
    ASSERT_TRUE(Sets().IsRowSelected(0));
    program.App().ToggleAutomaticLayout();
    program.Tick();
    EXPECT_FALSE(Sets().IsRowSelected(0));
    // A reference to the live record, while place below is a copy of its rectangle, so the
    // comparison notices whether making a set moved the instrument.
    const CtrlViewData& record = *lead->mpCtrlData->GetViewData(1);
    const TRect place = record.mRect;
    Press(Sets(), 1, PanelSetsList::kNew);
    EXPECT_EQ(record.mRect, place) << "also off the grid";
    Press(Sets(), 0, PanelSetsList::kName);
    // A set remembers the layout mode too: recalling the first one turns the automatic layout back
    // on.
    EXPECT_TRUE(program.Document().IsAutomaticLayout());
}

TEST_F(PanelsetFormThreads, ASetIsRecalledAfterAnInstrumentCame) {
    Press(Sets(), 0, PanelSetsList::kNew);
    ASSERT_TRUE(Sets().IsRowSelected(0));
    const CtrlView* const view = lead->mpCtrlData->GetViewData(1)->mpView;
    // A spot in the instrument's header, 100 pixels in and 8 down from its corner, converted to
    // screen coordinates in place.
    TPoint header = view->GetRect().GetTopLeft() + TPoint{100, 8};
    view->PointToScreen(header);
    program.ChooseAt(header, Command::kDuplicate);
    program.Tick();
    const TSModul* const copy = program.Root()->mppChild[program.Root()->mNumChildren - 1];
    ASSERT_TRUE(copy != lead && copy != bass && copy->IsShownOnPanel(1));
    EXPECT_FALSE(Sets().IsRowSelected(0));
    Press(Sets(), 0, PanelSetsList::kName);
    EXPECT_TRUE(Sets().IsRowSelected(0));
    // The set was made before the copy existed, so recalling it hides the copy.
    EXPECT_FALSE(copy->IsShownOnPanel(1));
    EXPECT_EQ(Shown(), "bl");
}

TEST_F(PanelsetFormThreads, ASetIsInSightWhereverThePanelWasScrolled) {
    const auto corner = [&] {
        const CtrlView* const view = bass->mpCtrlData->GetViewData(1)->mpView;
        TPoint point = view->GetRect().GetTopLeft();
        view->PointToScreen(point);
        return point;
    };
    program.App().ToggleAutomaticLayout();
    // This eye is pressed once before the set is made and again after it, so the recall has a
    // change to undo besides the scrolling.
    Press(Instruments(), 2, InstrumentsList::kEye);
    Press(Sets(), 0, PanelSetsList::kNew);
    const TPoint place = corner();
    Press(Instruments(), 2, InstrumentsList::kEye);
    program.display.Turn(place + TPoint{100, 8}, -20);
    program.Tick();
    // Makes sure that the wheel really scrolled; otherwise the last check would prove nothing.
    ASSERT_LT(corner().y, place.y);
    Press(Sets(), 0, PanelSetsList::kName);
    EXPECT_EQ(corner(), place);
}

// The panel is as the set has left it, only scrolled.
TEST_F(PanelsetFormThreads, AClickOnTheHighlightedSetBringsItBackIntoSight) {
    program.App().ToggleAutomaticLayout();
    for (const int32_t row : {1, 2}) Press(Instruments(), row, InstrumentsList::kEye);
    const auto corner = [&] {
        const CtrlView* const view = bass->mpCtrlData->GetViewData(1)->mpView;
        TPoint point = view->GetRect().GetTopLeft();
        view->PointToScreen(point);
        return point;
    };
    // The corner is looked up for each drag, since the one before has moved it.
    const auto drag = [&](TPoint way) {
        const TPoint header = corner() + TPoint{100, 8};
        program.Drag(header, header + way);
        program.Tick(3);
    };
    drag({-50, -50});
    Press(Sets(), 0, PanelSetsList::kNew);
    const TPoint place = corner();
    ASSERT_TRUE(Sets().IsRowSelected(0));
    for (const TPoint way : {TPoint{-2000, 0}, {0, -2000}, {-2000, -2000}}) {
        drag(way);
        ASSERT_TRUE(Sets().IsRowSelected(0));
        ASSERT_NE(corner(), place);
        // Clears the mark so that the check below speaks for this click alone: bringing a matching
        // set back into sight must not count as a change to the document.
        program.Document().SetModifiedOutsideHistory(false, true);
        Press(Sets(), 0, PanelSetsList::kName);
        EXPECT_EQ(corner(), place);
        EXPECT_FALSE(program.Document().mModifiedOutsideHistory);
    }
    drag({900, 600});
    ASSERT_GT(corner().x, place.x + 800);
    // Storing overwrites the set while the instrument lies more than 800 pixels off. Recalling it
    // must still bring the instrument within 100 pixels of its old place.
    Press(Sets(), 0, PanelSetsList::kStore);
    Press(Sets(), 0, PanelSetsList::kName);
    EXPECT_LT(corner().x, place.x + 100) << "stored out of sight";
}

TEST_F(PanelsetFormThreads, ASetIsHighlightedWhileThePanelIsAsItHasLeftIt) {
    // The same command minimises the view and restores it, so an even number of calls gives back
    // the panel that the set has stored.
    const auto minimise = [&] {
        const CtrlView* const view = lead->mpCtrlData->GetViewData(1)->mpView;
        TPoint header = view->GetRect().GetTopLeft() + TPoint{100, 8};
        view->PointToScreen(header);
        program.ChooseAt(header, Command::kMinimizeView);
        program.Tick(2);
    };
    Press(Sets(), 0, PanelSetsList::kNew);
    minimise();
    const TPoint name = program.Find(Sets().GetRowControl(0, PanelSetsList::kName));
    // Taken while the panel differs from the set, so these are the pixels of a row without
    // highlight. Comparing pixels tests what is drawn and not just the selection flag.
    const std::vector<uint32_t> plain = program.Look(name);
    minimise();
    EXPECT_NE(program.Look(name), plain);
    minimise();
    EXPECT_EQ(program.Look(name), plain);
}
