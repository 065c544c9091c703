/*
 * Drives the panel window of the whole program by keys, mouse and commands, and compares what is
 * shown with what the document holds. The tests share a start: a fresh program whose root holds an
 * instrument. They note its place, act at a point of its header or choose a command, and look
 * again after undo, after the recall of a panel set, or after saving and opening. Answers to
 * dialogs, and keys that are pressed inside them, are queued before the command that opens the
 * dialog.
 */
#include "app/PanelWindow.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>

#include "app/toolbars/ToolboxForm.h"
#include "engine/AudioEngine.h"
#include "engine/decks/TPlayDeck.h"
#include "engine/decks/TRecordDeck.h"
#include "model/graph/StructureEdits.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/UserPictures.h"
#include "resources/FormIds.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/panel/InstrHeaderForm.h"
#include "views/panel/InstrView.h"

namespace {

struct PanelWindowThreads : testing::Test {
    PanelWindow& Window() { return *program.App().mPanelWindow; }
    // Looked up at each call, since opening a file replaces the modules.
    TSModul* Lead() { return program.Root()->mpInstr->mChildInstruments[0]->mModule; }
    static InstrViewData& Record(const TSModul* instrument) {
        return *static_cast<InstrViewData*>(instrument->mpCtrlData->GetViewData(1));
    }
    // A point of the header to click or drag: 100 to the right of the view's top left corner and 8
    // below it, turned into screen coordinates. The instrument must have a view at that moment.
    TPoint Header(const TSModul* instrument) {
        TPoint point = Record(instrument).mpView->GetRect().GetTopLeft() + TPoint{100, 8};
        Record(instrument).mpView->PointToScreen(point);
        return point;
    }
    void SaveAs(const std::string& name) {
        program.display.Answer(platform::DialogRequest::kSaveFile, 0, folder.Path(name));
        program.Choose(Command::kSaveAs);
    }

    // Declared before the program, so the folder with the saved files outlives it.
    TestFolder folder;
    RunningProgram program;
};

}  // namespace

TEST_F(PanelWindowThreads, ComesBackWithTheWholePanel) {
    const TRect before = Record(Lead()).mpView->GetRect();
    Window().Destroy();
    EXPECT_FALSE(program.Choose(Command::kFirstStorePanelset)) << "it would be an empty one";
    program.display.KeyDown('Q');
    EXPECT_GT(program.Listen(), 0.01);
    program.Choose(Command::kShowPanel);
    EXPECT_EQ(Record(Lead()).mpView->GetRect(), before);
    Window().Minimize();
    program.Choose(Command::kShowPanel);
    EXPECT_TRUE(Window().IsNormal());
}

TEST_F(PanelWindowThreads, KeepsItsPlaceBeforeOrBehindAStructureInTheFile) {
    for (const int32_t windowsAbove : {0, 1}) {
        Lead()->OpenStructureWindow(nullptr);
        // The structure window opens on top. Showing the panel brings it to the front again, at
        // position 0; otherwise the structure stays as the one window above it.
        if (!windowsAbove) program.Choose(Command::kShowPanel);
        const std::string name = "Lead " + std::to_string(windowsAbove) + ".ens";
        SaveAs(name);
        program.App().OpenDocument(folder.Path(name));
        program.Tick();
        WindowStateRecord state;
        Window().GetState(state);
        EXPECT_EQ(state.zPosition, windowsAbove);
    }
}

TEST_F(PanelWindowThreads, ANoteEndsWithItsKeyWhoeverHasTheKeyboard) {
    constexpr int32_t kCtrlKey = 17;
    platform::MemoryDisplay& display = program.display;
    // Both steps run inside the menu or dialog that the next key opens: Q comes up first, then
    // Escape closes it. They have to be queued before that key is pressed, as the press returns
    // only when the menu or dialog is gone.
    const auto letGoInside = [&] {
        display.Then([&] { display.KeyUp('Q'); });
        display.Then([&] { display.Key(platform::kEscape); });
    };
    const auto letGoWith = [&](int32_t key) {
        display.KeyDown(key);
        display.KeyUp('Q');
        display.KeyUp(key);
    };
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"menu", [&] { letGoInside(), display.Key(platform::kF10); }},
        {"dialog", [&] { letGoInside(), display.Key('O', platform::kCtrlDown); }},
        {"Ctrl", [&] { letGoWith(kCtrlKey); }},
        {"Alt", [&] { letGoWith(platform::kAltKey); }},
        {"field",
         [&] {
             // The double click opens the tempo for typing, so the key-up goes to the field and
             // not to the panel.
             program.DoubleClick(program.Find(program.FindControl(FormId::kPanelTools, ToolbarPanelForm::kTempo)));
             display.KeyUp('Q');
         }},
    };
    for (const auto& [name, letGo] : ways) {
        display.KeyDown('Q');
        program.Tick();
        // The entry of a key is the note that it holds, or -1 while it holds none.
        ASSERT_GE(program.Document().mQwertyNotes[int{'Q'}], 0) << name;
        letGo();
        program.Tick();
        EXPECT_EQ(program.Document().mQwertyNotes[int{'Q'}], -1) << name;
    }
}

TEST_F(PanelWindowThreads, WhatChangesTheFileMarksTheDocument) {
    program.Choose(Command::kFirstStorePanelset);
    SaveAs("Lead.ens");
    program.Click(program.FindControl(FormId::kPanelTools, ToolbarPanelForm::kTempoUp));
    EXPECT_FALSE(program.Document().IsUnmodified());
    program.Choose(Command::kSave);
    // Protection is toggled there and back, and both ways count as a change. The automatic layout
    // is toggled around the recall, and the second toggle leaves it as it was at the start.
    for (const int32_t command :
         {Command::kFirstSampleRate, Command::kFirstControlRate, Command::kToggleProtection, Command::kToggleProtection,
          Command::kToggleAutomaticLayout, Command::kFirstRecallPanelset, Command::kToggleAutomaticLayout}) {
        // The save that ends a round lets the next one start unmodified. The command is tried only
        // if that holds, and it has to be accepted as well.
        ASSERT_TRUE(program.Document().IsUnmodified() && program.Choose(command)) << command;
        EXPECT_FALSE(program.Document().IsUnmodified()) << command;
        program.Choose(Command::kSave);
    }
    EXPECT_EQ(
        program.FindControl<ZA::PVX::ButtonMenuControl>(FormId::kToolbar, ToolboxForm::kSampleRateMenu)->GetText(),
        "11025");
    TInstr& lead = *Lead()->mpInstr;
    TPlayDeck& player = *program.Document().mPlayDeck;
    TRecordDeck& recorder = *program.Document().mRecordDeck;
    const std::function<void()> settings[] = {
        [&] {
            program.Drag(Header(Lead()), Header(Lead()) + TPoint{40, 40});
        },
        [&] { player.SetLoop(!player.GetLoop()); },
        [&] { recorder.SetLoop(!recorder.GetLoop()); },
        [&] { lead.SetMorphTime(3, kGuiContext); },
        [&] { lead.SetRandomAmount(7, false, kGuiContext); },
        [&] { lead.SetDefaultsFromCurrent(); },
    };
    for (const auto& change : settings) {
        SCOPED_TRACE(&change - settings);
        EXPECT_TRUE(program.Document().IsUnmodified());
        change();
        EXPECT_FALSE(program.Document().IsUnmodified());
        program.Choose(Command::kSave);
    }
}

TEST_F(PanelWindowThreads, WhatChangesThePanelLeavesItsSet) {
    TSModul* const lead = Lead();
    program.App().InsertModule(Command::Insert(ModuleType::kInstrument), program.Root(), ViewHost::kOnPanel);
    program.Choose(Command::kToggleAutomaticLayout);
    program.Choose(Command::kFirstStorePanelset);
    const PanelsetStore& sets = *program.Document().mPanelsetStore;
    const InstrViewData& record = Record(lead);
    const TPoint place = record.mRect.GetTopLeft();
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"minimised", [&] { program.ChooseAt(Header(lead), Command::kMinimizeView); }},
        {"by its outermost control",
         [&] {
             // The controls of a protected instrument can't be selected. With its modules
             // selected, one key to the left takes the outermost control along, and the place of
             // the instrument changes with it.
             lead->mpInstr->SetProtected(false);
             for (int32_t i = 0; i < lead->mNumChildren; ++i) lead->mppChild[i]->Select();
             program.Key(platform::kLeft);
         }},
        {"by undo of what has moved it",
         [&] {
             // Takes back what the row before has left in the history, so it has to come after
             // that row.
             for (int32_t i = 0; i < 2; ++i) program.Choose(Command::kUndo);
         }},
    };
    for (const auto& [name, change] : changes) {
        SCOPED_TRACE(name);
        EXPECT_FALSE(sets.IsDirty());
        change();
        program.Tick(2);
        EXPECT_TRUE(sets.IsDirty());
        EXPECT_TRUE(record.mPanel != 1 || record.mRect.GetTopLeft() != place);
        // The recall cleans the set and puts the instrument back on panel 1 at its old place,
        // which the next row starts from.
        program.Choose(Command::kFirstRecallPanelset);
        program.Tick(2);
        EXPECT_EQ(record.mPanel, 1);
        EXPECT_EQ(record.mRect.GetTopLeft(), place);
    }
}

TEST_F(PanelWindowThreads, SelectsAllControlsOfAnUnlockedInstrument) {
    for (const int32_t type : {ModuleType::kLamp, ModuleType::kMacro, ModuleType::kAudioCoreCell})
        program.App().InsertModule(Command::Insert(type), Lead(), ViewHost::kInStructure);
    program.Click(Header(Lead()));
    Lead()->mpInstr->SetProtected(true);
    EXPECT_FALSE(program.Choose(Command::kSelectAll));
    Lead()->mpInstr->SetProtected(false);
    EXPECT_TRUE(program.Choose(Command::kSelectAll));
    EXPECT_TRUE(program.Choose(Command::kDelete));
    for (int32_t i = 0; i < Lead()->mNumChildren; ++i) {
        const TSModul& left = *Lead()->mppChild[i];
        // Both sides must agree for each module that is left: what the delete has kept on the
        // panel is a core cell, and a core cell is still there.
        EXPECT_EQ(left.IsShownOnPanel(1), left.IsCoreCell()) << left.mName.Text() << ": it has no frame to be seen";
    }
}

TEST_F(PanelWindowThreads, AnInstrumentThatIsLetGoOverItsControlsStays) {
    const TRect before = Record(Lead()).mpView->GetRect();
    const TPoint header = Header(Lead());
    // Five grips across the header, from 0 to 80 by 20, each let go 18 pixels lower. The move that
    // follows has no button down, so it shows that the drag is really over.
    for (int32_t x = 0; x <= 80; x += 20) {
        program.Drag(header + TPoint{x, 10}, header + TPoint{x, 28});
        program.display.Move(header + TPoint{x, 90});
        program.Tick();
        EXPECT_EQ(Record(Lead()).mpView->GetRect(), before) << x;
    }
}

TEST_F(PanelWindowThreads, AnInstrumentHasABrightEdgeOnlyWhileItIsHeld) {
    Lead()->mpInstr->SetProtected(false);
    program.Tick();
    // Header() lies at (100, 8) from the corner of the view, so this is (100 - 100, 8 + 60) = (0,
    // 68), a pixel in the leftmost column.
    const TPoint header = Header(Lead()), edge = header + TPoint{-100, 60};
    const auto look = [&] { return program.display.GetScreen().GetPixel(edge.x, edge.y); };
    const uint32_t before = look();
    program.display.Press(header);
    program.Tick();
    EXPECT_NE(look(), before);
    program.display.Release(header);
    program.Tick();
    EXPECT_EQ(look(), before);
}

TEST_F(PanelWindowThreads, AnInstrumentThatComesBackIsCurrentAgain) {
    // Undo brings back the same object and not a copy, so the pointer can be compared after the
    // delete.
    TInstr* const instrument = Lead()->mpInstr;
    program.Click(Header(Lead()));
    DeleteSelection(*program.Root());
    EXPECT_NE(program.App().GetCurrentInstrument(), instrument);
    program.Choose(Command::kUndo);
    EXPECT_EQ(program.App().GetCurrentInstrument(), instrument);
    EXPECT_EQ(program.App().GetSelectedModule(), instrument->mModule);
    program.Choose(Command::kRedo);
    EXPECT_EQ(program.App().GetSelectedModule(), program.Root());
}

TEST_F(PanelWindowThreads, OpensWhereInstrumentsStood) {
    program.Choose(Command::kToggleAutomaticLayout);
    const TRect before = Record(Lead()).mpView->GetRect();
    SaveAs("Lead.ens");
    program.App().OpenDocument(folder.Path("Lead.ens"));
    program.Tick();
    EXPECT_EQ(Record(Lead()).mpView->GetRect(), before);
}

TEST_F(PanelWindowThreads, UndoGivesBackThePlacesThatTheAutomaticLayoutHasTaken) {
    program.App().InsertModule(Command::Insert(ModuleType::kInstrument), program.Root(), ViewHost::kOnPanel);
    program.Choose(Command::kToggleAutomaticLayout);
    Window().Maximize();
    program.Drag(Header(Lead()), Header(Lead()) + TPoint{-40, 200});  // beyond the edge, so the panel scrolls
    const TPoint place = Header(Lead());
    // Switching on moves the instruments, and switching off leaves them where they then are. Two
    // undos take back both toggles, and the one redo repeats just the switching on.
    for (int32_t i = 0; i < 2; ++i) program.Choose(Command::kToggleAutomaticLayout);
    ASSERT_NE(Header(Lead()), place);
    for (int32_t i = 0; i < 2; ++i) program.Choose(Command::kUndo);
    EXPECT_EQ(Header(Lead()), place);
    program.Choose(Command::kRedo);
    EXPECT_TRUE(program.Document().IsAutomaticLayout());
}

TEST_F(PanelWindowThreads, InnerInstrumentsComeAndGoWithTheOuterOne) {
    const auto count = [&] { return Window().GetView()->GetViews().size(); };
    const size_t alone = count();
    program.App().InsertModule(Command::Insert(ModuleType::kInstrument), Lead(), TKalvoro::kInStructure);
    program.Tick();
    ASSERT_EQ(count(), alone + 1);
    // The copy has an inner instrument of its own, so two views are added to the one more there
    // was: 1 + 2 = 3. Deleting the outer one further down takes two away: 1 - 2 = -1.
    program.ChooseAt(Header(Lead()), Command::kDuplicate);
    EXPECT_EQ(count(), alone + 3);
    program.Choose(Command::kUndo);
    program.Tick();
    program.ChooseAt(Header(Lead()), Command::kDelete);
    EXPECT_EQ(count(), alone - 1);
    program.Choose(Command::kUndo);
    EXPECT_EQ(count(), alone + 1);
}

TEST_F(PanelWindowThreads, BothLampsShowMidiInput) {
    program.Key('Q');
    EXPECT_TRUE(program.FindControl<ZA::PVX::SwitchControl>(FormId::kToolbar, ToolboxForm::kMidiIn)->GetValue());
    // The header is the last control of the root's form. The cast to a reference throws if some
    // other kind of control stands there.
    const auto* header = static_cast<InstrView*>(Record(program.Root()).mpView)->GetSubForm()->GetControls().back();
    const ZA::PVX::Form* form = dynamic_cast<const ZA::PVX::SubFormControl&>(*header).GetSubForm();
    EXPECT_TRUE(form->GetControlAs<ZA::PVX::SwitchControl>(InstrHeaderForm::kExternalIn)->GetValue());
}

TEST_F(PanelWindowThreads, ShowsAFileWithHostileNumbersAndLeavesItsPictures) {
    program.Choose(Command::kToggleAutomaticLayout);
    program.Choose(Command::kFirstStorePanelset);
    // These numbers lie at the ends of the 32-bit range, where adding a width or taking a
    // difference would overflow. They go into the set, the borders and the layout of the window,
    // and the instrument still has to come out with a width above 0.
    for (auto& [id, entry] : program.Document().mPanelsetStore->GetPanelset(0)->entries) entry.x = entry.y = INT32_MAX;
    Window().Destroy();
    Record(Lead()).mBorders = {INT32_MAX, INT32_MAX, INT32_MAX, INT32_MIN};
    program.Document().mWindowLayouts.mPanel.width = program.Document().mWindowLayouts.mPanel.left = INT32_MAX;
    // The options are zeroed before the save and must still be 0 after the load, so opening may
    // not fill in others.
    for (const auto& [id, entry] : GetUserPictures().GetAll()) entry.picture->options = 0;
    SaveAs("Hostile.ens");
    program.App().OpenDocument(folder.Path("Hostile.ens"));
    ASSERT_TRUE(program.Choose(Command::kFirstRecallPanelset));
    EXPECT_GT(Record(Lead()).mpView->GetRect().GetWidth(), 0);
    for (const auto& [id, entry] : GetUserPictures().GetAll()) EXPECT_EQ(entry.picture->options, 0u);
}

TEST_F(PanelWindowThreads, AFileWithAnotherEndingIsSavedUnderANewName) {
    SaveAs("x.ens");
    std::filesystem::rename(folder.native + "/x.ens", folder.native + "/x.bak");
    program.App().OpenDocument(folder.Path("x.bak"));
    // Save asks for a name here, because the file doesn't end in .ens, and it offers the old name
    // with .ens added. The answer has to be queued before that.
    program.display.Answer(platform::DialogRequest::kSaveFile, 0, folder.Path("y.ens"));
    program.Choose(Command::kSave);
    EXPECT_EQ(program.display.asked.back().text, folder.Path("x.bak.ens"));
    EXPECT_TRUE(program.FindWindow("y.ens"));
    EXPECT_EQ(program.LastMessage(), "");
}

TEST_F(PanelWindowThreads, AnInstrumentThatWasDraggedComesBackThereWithRedo) {
    program.Choose(Command::kToggleAutomaticLayout);
    program.App().InsertModule(Command::Insert(ModuleType::kInstrument), program.Root(), ViewHost::kOnPanel);
    const auto inserted = [&] { return program.FindModule("Instrument"); };
    // The drag is no step of the history, so the redo of the insertion alone has to bring the
    // dragged place back.
    program.Drag(Header(inserted()), Header(inserted()) + TPoint{80, 120});
    const TRect before = Record(inserted()).mpView->GetRect();
    program.Choose(Command::kUndo);
    program.Choose(Command::kRedo);
    EXPECT_EQ(Record(inserted()).mpView->GetRect(), before);
}

// Dragging an instrument is no step, so what the user has put somewhere stays there.
TEST_F(PanelWindowThreads, ADraggedInstrumentStaysWhenAnEarlierStepIsUndone) {
    const auto insert = [&] {
        program.App().InsertModule(Command::Insert(ModuleType::kInstrument), program.Root(), ViewHost::kOnPanel);
        return program.Root()->mppChild[program.Root()->mNumChildren - 1];
    };
    using Rows = std::map<std::pair<int32_t, int32_t>, const TSModul*>;
    // Maps row and column to the instrument below the root that stands there. Two in one cell
    // would share a key, so the map would lack one of them and the comparison would fail.
    const auto getRows = [&] {
        Rows rows;
        for (const TInstr* instrument : program.Root()->mpInstr->mChildInstruments) {
            const auto& data = static_cast<const InstrData&>(*instrument->mModule->mpCtrlData);
            rows[{data.mRow, data.mColumn}] = instrument->mModule;
        }
        return rows;
    };
    // Declarators run from left to right, so second is inserted before first. A new instrument
    // takes row 0 and pushes the others down.
    const TSModul *const lead = Lead(), *const second = insert(), *const first = insert();
    ASSERT_EQ(getRows(), (Rows{{{0, 0}, first}, {{1, 0}, second}, {{2, 0}, lead}}));
    // second leaves row 1, which closes up, and lands to the left of lead in what is now row 1.
    program.Drag(Header(second), Header(lead));
    const Rows dragged = {{{0, 0}, first}, {{1, 0}, second}, {{1, 1}, lead}};
    ASSERT_EQ(getRows(), dragged);
    // Takes the insertion of first back and not the drag: row 0 closes up, and second and lead
    // still share a row.
    program.Choose(Command::kUndo);
    EXPECT_EQ(getRows(), (Rows{{{0, 0}, second}, {{0, 1}, lead}}));
    program.Choose(Command::kRedo);
    EXPECT_EQ(getRows(), dragged);

    program.Click(Header(first));
    DeleteSelection(*program.Root());
    // Dropped on the header of the root, lead gets row 0 to itself, and second goes to row 1. Undo
    // of the delete then puts first into a row above both, so they move down to 1 and 2.
    program.Drag(Header(lead), Header(program.Root()));
    ASSERT_EQ(getRows(), (Rows{{{0, 0}, lead}, {{1, 0}, second}}));
    program.Choose(Command::kUndo);
    EXPECT_EQ(getRows(), (Rows{{{0, 0}, first}, {{1, 0}, lead}, {{2, 0}, second}})) << "in a row of its own again";

    program.Choose(Command::kToggleAutomaticLayout);
    insert();
    program.Drag(Header(lead), Header(lead) + TPoint{80, 60});
    const TPoint place = Record(lead).mRect.GetTopLeft();
    // Undo, redo and undo act on the insertion just before the drag, and lead keeps the place it
    // was dragged to.
    for (const int32_t command : {Command::kUndo, Command::kRedo, Command::kUndo}) {
        program.Choose(command);
        EXPECT_EQ(Record(lead).mRect.GetTopLeft(), place);
    }
}
