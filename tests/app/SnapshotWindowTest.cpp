// The snapshot window in the running program, on the instrument of a new ensemble.

#include <gmock/gmock.h>

#include "app/PanelWindow.h"
#include "app/snapshots/SnapshotMainForm.h"
#include "engine/EngineHold.h"
#include "gp/Messages.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ICtrlData.h"
#include "model/snapshots/InstrSnapBank.h"
#include "resources/FormIds.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/lists/SnapshotsListControl.h"
#include "views/panel/InstrHeaderForm.h"
#include "views/panel/InstrView.h"

// The tests are the running program themselves, so they call its helpers directly. The helpers
// below reach the controls through the snapshot window, which therefore has to be open when they
// are used.
class SnapshotWindowThreads : public testing::Test, public RunningProgram {
protected:
    using Form = SnapshotMainForm;
    using Keys = platform::VirtualKey;

    // The command is a toggle, so this opens the window because a new program starts without it.
    void SetUp() override { ASSERT_TRUE(Choose(Command::kToggleSnapshots)); }
    // A bank of its own with "a", "b" and "c", at a volume of 0.2, 0.4 and 0.6.
    void MakeThree() {
        // A new bank starts empty, so the list shows just what is stored here, and the slots count
        // from 1.
        Pick(Form::kBankMenu, Form::kNewBank);
        for (int i = 0; i < 3; ++i) {
            // The volume is set before storing because the snapshot takes the sound as it is at
            // that moment.
            SetVolume(0.2f * static_cast<float>(i + 1));
            Store(Form::kAppend, std::string(1, static_cast<char>('a' + i)));
        }
    }

    template <class T = ZA::PVX::SwitchControl>
    T& Get(Form::ControlId id) {
        return *FindControl<T>(FormId::kSnapshots, id);
    }
    SnapshotsListControl& List() { return Get<SnapshotsListControl>(Form::kList); }
    TInstr& Shown() { return *App().GetToolWindow<Form>()->GetInstrument(); }
    TSrcVar& Knob() { return *FindModule("Volume")->mpParamX; }
    float Volume() { return Knob().value; }
    // Turns the knob in the model, without the mouse, and holds the engine until the value is set.
    void SetVolume(float value) {
        const EngineHold hold(Document());
        Knob().SetNormalizedValue(value, TSrcVar::kToAllButHost, kGuiContext);
    }
    void Press(Form::ControlId id) { Click(&Get<ZA::PVX::Control>(id)); }
    // Pressing the button opens a name to type. Enter stores under that name, and Escape drops the
    // whole action.
    void Store(Form::ControlId id, const std::string& name, int32_t key = Keys::kEnter) {
        Press(id);
        Type(name);
        Key(key);
    }
    // A point 8 to the right and 4 below the corner of the cell, in screen coordinates. Column 1
    // holds the name.
    TPoint Cell(int32_t row, int32_t column = 1) {
        TPoint point = List().GetRect().GetTopLeft() + List().GetCellRect(row, column).GetTopLeft() + TPoint{8, 4};
        List().PointToScreen(point);
        return point;
    }
    void ClickRow(int32_t row, int32_t column = 1) { Click(Cell(row, column)); }
    // Picks from the menu without opening it: the entry is selected first, and then the control is
    // sent the event that a choice would cause.
    void Pick(Form::ControlId id, int32_t itemId) {
        auto& button = Get<ZA::PVX::ButtonMenuControl>(id);
        ASSERT_TRUE(button.GetMenu().SelectById(itemId));
        ZA::PVX::MenuEventData choice{{}, button.GetMenu().GetSelectedIndex(), nullptr};
        button.OnControlEvent(id, ZA::PVX::kChanged, &choice);
        Tick();
    }
    // Writes the list as slot, name and a star if selected, each row followed by a space. "2new 4c
    // " means that slots 1 and 3 are empty. It ticks first so that the list has caught up with the
    // model.
    std::string Rows() {
        Tick();
        std::string text;
        for (int32_t row = 0; row < List().GetRowCount(); ++row)
            text += std::to_string(List().GetSlot(row) + 1) + List().GetCellText(row, 1) +
                    (List().IsRowSelected(row) ? "* " : " ");
        return text;
    }
};

TEST_F(SnapshotWindowThreads, StoresRecallsRenamesAndDeletes) {
    EXPECT_GT(List().GetRowCount(), 1);
    // Just opening the window mustn't count as a change.
    EXPECT_TRUE(Document().IsUnmodified());
    MakeThree();
    EXPECT_EQ(Rows(), "1a 2b 3c* ");
    // Changed in between, also when it was turned back, it comes back, and no name is opened.
    for (const auto& [column, turnedTo] : {std::pair{1, 0.9f}, {0, 0.4f}, {1, 0.9f}}) {
        // The later clicks fall on a row that is selected already, where a click would open the
        // name if nothing had changed. In the second round the volume goes to 0.9 and back to 0.4,
        // and that still counts as a change.
        ClickRow(1, column);
        EXPECT_NEAR(Volume(), 0.4, 0.01);
        Type("q");
        SetVolume(0.9f);
        SetVolume(turnedTo);
    }
    // Cell gives a point 4 below the top of row 2. Taking off 5 lands 1 above it, in row 1, and
    // adding 5 again lands back in row 2. The pair must not be taken for a double click that opens
    // a name.
    const TPoint border = Cell(2) - TPoint{0, 5};  // quick clicks on neighbours recall both
    for (const int32_t way : {0, 5}) display.Click(border + TPoint{0, way});
    EXPECT_EQ(Rows(), "1a 2b 3c* ");
    EXPECT_NEAR(Volume(), 0.6, 0.01);
    EXPECT_FALSE(List().IsEditingCell());
    ClickRow(1);
    SetVolume(0.9f);
    // Inserting goes in front of the selected b, so b and c each move up one slot.
    Store(Form::kInsert, "new");
    EXPECT_EQ(Rows(), "1a 2new* 3b 4c ");
    Store(Form::kOverwrite, "no", Keys::kEscape);
    EXPECT_EQ(Rows(), "1a 2new* 3b 4c ");
    // The switches stay down while a name is awaited, so both must be up again after Escape.
    EXPECT_FALSE(Get(Form::kOverwrite).GetValue() || Get(Form::kAppend).GetValue());

    Key(Keys::kUp);
    EXPECT_NEAR(Volume(), 0.2, 0.01);
    // The row is selected and its sound unchanged, so this click opens the name, and Backspace
    // clears it.
    ClickRow(0);
    Key(Keys::kBackspace);
    Type("first");
    ClickRow(2);  // ends the renaming, and recalls
    EXPECT_EQ(Rows(), "1first 2new 3b* 4c ");

    constexpr int32_t kCtrlKey = 17;
    display.KeyDown(kCtrlKey);
    // Adds row 0 to the selected row 2. With two rows selected there is no single one to
    // overwrite.
    ClickRow(0);
    display.KeyUp(kCtrlKey);
    EXPECT_FALSE(Get(Form::kOverwrite).IsEnabled());
    Key(Keys::kDelete);
    // Deleting leaves gaps: the others keep their slots. Undo brings back both snapshots but just
    // the one selection.
    EXPECT_EQ(Rows(), "2new 4c ");
    EXPECT_EQ(Document().mCommandManager->GetUndoName(), "Delete Snapshots");
    Choose(Command::kUndo);
    EXPECT_EQ(Rows(), "1first 2new 3b* 4c ");

    ClickRow(1);
    Key(Keys::kDelete);
    ClickRow(0);
    Key(Keys::kDown);
    EXPECT_EQ(Rows(), "1first 3b* 4c ") << "an arrow key goes over the gap";
    Press(Form::kAppend);
    Type("last");
    Press(Form::kAppend);  // the second time it confirms
    // Append takes the first free slot, here the gap at 2, and not the one after the last.
    EXPECT_EQ(Rows(), "1first 2last* 3b 4c ");
    EXPECT_EQ(LastMessage(), "");
}

TEST_F(SnapshotWindowThreads, ThePanelNamesTheSoundThatUndoLeaves) {
    MakeThree();
    // Finds the header inside the instrument's panel and returns the text of its snapshot button,
    // or an empty text if there is no such header.
    const auto getCaption = [&] {
        Tick();
        for (auto* control :
             static_cast<InstrView*>(Shown().mModule->mpCtrlData->GetViewData(1)->mpView)->GetSubForm()->GetControls())
            if (const auto* holder = dynamic_cast<ZA::PVX::SubFormControl*>(control))
                if (const auto* header = dynamic_cast<InstrHeaderForm*>(holder->GetSubForm()))
                    return header->GetControlAs<ZA::PVX::ButtonMenuControl>(InstrHeaderForm::kSnapshots)->GetText();
        return std::string();
    };
    // The caption reads as bank, slot and name.
    EXPECT_EQ(getCaption(), "2: 3 - c");
    Choose(Command::kUndo);
    // A star marks a sound that differs from its snapshot: b is selected again, but the volume is
    // still the 0.6 that was set for c.
    EXPECT_EQ(getCaption(), "2: 2 - b *");
    ClickRow(0);
    Press(Form::kDelete);
    EXPECT_EQ(getCaption(), "2: 1 - <empty>");
    Choose(Command::kUndo);
    // There is no star here, as deleting a and bringing it back never touched the sound.
    EXPECT_EQ(getCaption(), "2: 1 - a");
    SetVolume(0.9f);
    Store(Form::kOverwrite, "x");
    EXPECT_EQ(getCaption(), "2: 1 - x");
    Choose(Command::kUndo);
    // Undo restores the stored sound of a, at 0.2, while the knob stays at 0.9.
    EXPECT_EQ(getCaption(), "2: 1 - a *");
}

TEST_F(SnapshotWindowThreads, FreeGroundIsNotTheEnsemble) {
    App().mPanelWindow->Maximize();
    Tick();
    TInstr* const lead = &Shown();
    // Turns a point relative to the module's panel view into one on the screen.
    const auto find = [](const TSModul* module, TPoint from) {
        const CtrlView& view = *module->mpCtrlData->GetViewData(1)->mpView;
        TPoint point = view.GetRect().GetTopLeft() + from;
        view.PointToScreen(point);
        return point;
    };
    // Free ground lies 30 below the bottom edge of the instrument's panel.
    const TPoint ground = find(lead->mModule, {300, lead->mModule->mpCtrlData->GetViewData(1)->mRect.GetHeight() + 30});
    Click(ground);
    EXPECT_EQ(App().GetSelectedModule(), Root());
    // The click selects the ensemble, yet the window stays with the instrument it showed.
    EXPECT_EQ(&Shown(), lead);
    DoubleClick(ground);
    EXPECT_EQ(&Shown(), lead);
    App().InsertModule(Command::Insert(ModuleType::kInstrument), Root(), ViewHost::kInStructure);
    EXPECT_NE(&Shown(), lead);
    Choose(Command::kUndo);
    EXPECT_EQ(&Shown(), lead);
    App().ShowEnsemblePanel();
    // In contrast to free ground, a click on the ensemble's own panel does switch the window to
    // it.
    Click(find(Root(), {100, 8}));
    EXPECT_EQ(&Shown(), Root()->mpInstr);
}

TEST_F(SnapshotWindowThreads, ANameThatIsBeingTypedFollowsTheClick) {
    MakeThree();
    // The second round starts from the rows the first one left. The clicked row becomes the
    // target, so the append lands at slot 1 and pushes the others up instead of going behind c.
    for (const auto& [store, rows] : {std::pair{Form::kOverwrite, "1x* 2b 3c "}, {Form::kAppend, "1x* 2x 3b 4c "}}) {
        ClickRow(2, 0);
        SetVolume(0.9f);
        Press(store);
        Type("x");
        ClickRow(0);
        Key(Keys::kEnter);
        EXPECT_EQ(Rows(), rows);
        // While a name is open, a click moves the target but must not recall, or the sound about
        // to be stored would be lost.
        EXPECT_NEAR(Volume(), 0.9, 0.01);
    }
}

TEST_F(SnapshotWindowThreads, ATypedNameCountsWhenAnotherSwitchIsPressed) {
    // With text typed, pressing the next switch confirms both the renaming and the append. Without
    // it, the append is dropped and the bank stays as it was.
    for (const bool isTyped : {true, false}) {
        SCOPED_TRACE(isTyped);
        MakeThree();
        ClickRow(0), ClickRow(0);  // opens its name
        if (isTyped) Key(Keys::kEnd), Type("!");
        Press(Form::kAppend);
        if (isTyped) Type("d");
        Press(Form::kInsert);
        Key(Keys::kEscape);
        EXPECT_EQ(Rows(), isTyped ? "1a! 2b 3c 4d* " : "1a* 2b 3c ");
    }
}

TEST_F(SnapshotWindowThreads, AFullBankGoesOnInANewOne) {
    // Fills the bank up to its last slot, so that the append finds no free one.
    for (int32_t slot = Shown().FirstFreeSnapshot(); slot < kNumSnapshots; ++slot) {
        const EngineHold hold(Document());
        Shown().StoreSnapshotAt(slot);
    }
    // Agrees to the question that a full bank raises.
    display.Answer(platform::DialogRequest::kMessage, kButtonYes);
    Store(Form::kAppend, "more");
    EXPECT_EQ(Rows(), "1more* ");
    Choose(Command::kUndo);
    // A single undo takes back the snapshot and its new bank together, and the full bank is shown
    // again.
    EXPECT_EQ(List().GetRowCount(), kNumSnapshots);
}

TEST_F(SnapshotWindowThreads, MorphsRandomisesAndCompares) {
    MakeThree();
    // With no morph time the volumes below can be read at once.
    Get<ZA::PVX::ValueEditControl>(Form::kMorphTime).SetValue(ZA::PVX::ControlValue::FromFloat(0), true);
    // The switch waits for the next click on a row and then comes up again. A becomes a, with 0.2,
    // and B becomes c, with 0.6.
    for (const auto& [side, row] : {std::pair{Form::kSelectA, 0}, {Form::kSelectB, 2}}) {
        Press(side);
        ClickRow(row);
        EXPECT_FALSE(Get(side).GetValue());
    }
    EXPECT_EQ(Get<ZA::PVX::TextEditControl>(Form::kNameB).GetText(), "2: 3 - c");
    const TPoint middle = Find(&Get<ZA::PVX::Control>(Form::kMorph));
    // Ends in the middle of the control, halfway between 0.2 and 0.6, hence 0.4.
    Drag(middle - TPoint{74, 0}, middle);
    EXPECT_NEAR(Volume(), 0.4, 0.05);
    const std::string last = Document().mCommandManager->GetUndoName();
    SetVolume(0.9f);
    Drag(middle, middle + TPoint{40, 0});
    EXPECT_EQ(Document().mCommandManager->GetUndoName(), "Morph");
    Choose(Command::kUndo);
    EXPECT_NEAR(Volume(), 0.9, 0.01) << "a drag is one step";
    EXPECT_EQ(Document().mCommandManager->GetUndoName(), last);

    ClickRow(1, 0);
    SetVolume(0.9f);
    // Compare swaps the changed sound with the stored one: first 0.4 is heard, and the second
    // press brings the 0.9 back.
    Press(Form::kCompare);
    EXPECT_NEAR(Volume(), 0.4, 0.01);
    Press(Form::kCompare);
    EXPECT_NEAR(Volume(), 0.9, 0.01);
    // Recalls b first, so that a difference can only come from randomising.
    ClickRow(1, 0);
    Press(Form::kRandomize);
    EXPECT_TRUE(Shown().DiffersFromSnapshot(1, 1));
}

// With Alt, a second recall would cut the morph short.
TEST_F(SnapshotWindowThreads, AClickOnOneOfSeveralRecallsItOnce) {
    MakeThree();
    // Long enough that the volume is still at c's 0.6 when it is checked. A recall at once would
    // already give a's 0.2.
    Shown().SetMorphTime(1000, kGuiContext);
    for (const int32_t column : {0, 1}) {
        // Each round starts with c recalled, and Shift then extends the selection from there to
        // row 0.
        ClickRow(2, 0);
        display.KeyDown(Keys::kShiftKey);
        ClickRow(0);
        display.KeyUp(Keys::kShiftKey);
        EXPECT_EQ(Rows(), "1a* 2b* 3c* ");
        display.KeyDown(Keys::kAltKey);
        ClickRow(0, column);
        display.KeyUp(Keys::kAltKey);
        EXPECT_EQ(Rows(), "1a* 2b 3c ");
        EXPECT_NEAR(Volume(), 0.6, 0.01) << "it has only begun to morph";
    }
}

TEST_F(SnapshotWindowThreads, ABankFileComesBackWholeOrNotAtAll) {
    const TestFolder folder;
    MakeThree();
    ClickRow(1);
    // Leaves a gap at slot 2, which the file has to keep.
    Press(Form::kDelete);
    display.Answer(platform::DialogRequest::kSaveFile, 0, folder.Path("Bank.ssf"));
    Pick(Form::kBankMenu, Form::kSaveBank);
    const std::string bytes = folder.Read("Bank.ssf");
    // A file without its last 9 bytes, to be refused as a whole.
    folder.Write("Cut.ssf", bytes.substr(0, bytes.size() - 9));
    for (const char* name : {"Bank.ssf", "Cut.ssf"}) {
        EXPECT_EQ(LastMessage(), "");
        display.Answer(platform::DialogRequest::kOpenFile, 0, folder.Path(name));
        Pick(Form::kBankMenu, Form::kLoadBank);
        // The loaded bank goes behind the last snapshot with its gap kept: slots 1 and 3 become 4
        // and 6. The cut file adds nothing, so the rows are the same in both rounds.
        EXPECT_EQ(Rows(), "1a 3c 4a 6c ");
    }
    EXPECT_NE(LastMessage(), "");
    ClickRow(3);
    EXPECT_NEAR(Volume(), 0.6, 0.01);
}

TEST_F(SnapshotWindowThreads, RenamingABankIsUndoneInThatBank) {
    const std::string before = Shown().mCurrentBank->mName.Text();
    Pick(Form::kBankMenu, Form::kCloneBank);
    // Empties the field so that the typed text becomes the whole name.
    Get<ZA::PVX::TextEditControl>(Form::kBankName).SetText("");
    Store(Form::kBankName, "Live");
    EXPECT_EQ(Get(Form::kBankMenu).GetText(), "2: Live");
    EXPECT_EQ(Get<ZA::PVX::ButtonMenuControl>(Form::kBankMenu).GetMenu().GetSelectedIndex(), 1);
    Shown().SelectSnapBank(Shown().mBanks[0], false, kGuiContext);  // as MIDI does
    Choose(Command::kUndo);
    EXPECT_EQ(Get(Form::kBankMenu).GetText(), "1: " + before);
    // Undo works on the bank that was renamed, although another one is current by now.
    EXPECT_NE(Shown().mBanks[1]->mName.Text(), "Live");
    Press(Form::kBankName);
    Key(platform::kEnter);
    // Confirming an unchanged name must not add a step, since a new step would end the chance to
    // redo.
    EXPECT_TRUE(Document().mCommandManager->CanRedo()) << "nothing was typed";

    Choose(Command::kToggleProtection);
    Tick();
    EXPECT_FALSE(Get(Form::kAppend).IsEnabled() || Get(Form::kDelete).IsEnabled());
    // Under protection the bank menu is down to two entries, as many as there are banks.
    EXPECT_EQ(Get<ZA::PVX::ButtonMenuControl>(Form::kBankMenu).GetMenu().GetItemCount(), 2);
}

TEST_F(SnapshotWindowThreads, ANameGoesWhereItWasTypedWhenMidiChoosesAnotherBankMeanwhile) {
    MakeThree();
    // The bank changes between typing and Enter. The name must still go to the bank in which it
    // was begun, and that bank is shown again.
    const auto type = [&](Form::ControlId store, const std::string& name) {
        Press(store);
        Type(name);
        Shown().SelectSnapBank(Shown().mBanks[0], false, kGuiContext);
        Tick();
        Key(Keys::kEnter);
    };
    Shown().SelectSnapBank(Shown().mBanks[0], false, kGuiContext);
    // Kept to prove at the end that nothing was stored in the bank chosen meanwhile.
    const std::string other = Rows();
    Shown().SelectSnapBank(Shown().mBanks[1], false, kGuiContext);
    Tick();
    type(Form::kAppend, "d");
    EXPECT_EQ(Rows(), "1a 2b 3c 4d* ");
    type(Form::kOverwrite, "x");
    EXPECT_EQ(Rows(), "1a 2b 3c 4x* ");
    type(Form::kInsert, "n");
    EXPECT_EQ(Rows(), "1a 2b 3c 4n* 5x ");
    Shown().SelectSnapBank(Shown().mBanks[0], false, kGuiContext);
    EXPECT_EQ(Rows(), other);
}

TEST_F(SnapshotWindowThreads, ClosingTheWindowKeepsTheNameThatIsBeingTyped) {
    MakeThree();
    // One round closes the window during an append, the other during a renaming. The second click
    // on a selected row is what opens its name.
    for (const auto& [begin, rows] :
         {std::pair<std::function<void()>, std::string>{[&] { Press(Form::kAppend); }, "1a 2b 3c 4x* "},
          {[&] { ClickRow(1), ClickRow(1); }, "1a 2x* 3c 4x "}}) {
        begin();
        // Selects the whole text, so that x replaces the name instead of being added to it.
        Key(Keys::kEnd), Key(Keys::kHome, platform::kShiftDown);
        Type("x");
        Choose(Command::kToggleSnapshots);
        ASSERT_FALSE(FindWindow("Snapshots"));
        Choose(Command::kToggleSnapshots);
        EXPECT_EQ(Rows(), rows);
    }
}

TEST_F(SnapshotWindowThreads, OutlivesItsInstrumentItsEnsembleAndItsWindow) {
    TInstr* const instrument = &Shown();
    // The entries of this menu are identified by module ids. The choice is a step that can be
    // undone, as the next lines show.
    Pick(Form::kInstrumentMenu, Root()->mId);
    EXPECT_EQ(&Shown(), Root()->mpInstr);
    Choose(Command::kUndo);
    ASSERT_EQ(&Shown(), instrument);

    // Leaves a name open on purpose while the instrument it belongs to is deleted. The window has
    // to fall back to the ensemble's own instrument, which has no snapshots to list.
    Press(Form::kAppend);
    // Everything is deselected first so that the deletion takes nothing but this instrument.
    Root()->DeselectTree();
    instrument->mModule->Select();
    DeleteSelection(*Root());
    EXPECT_EQ(&Shown(), Root()->mpInstr);
    EXPECT_EQ(Rows(), "");
    // Again a name is open, this time while the whole ensemble is replaced.
    Press(Form::kAppend);
    display.Answer(platform::DialogRequest::kMessage, kButtonNo);
    ASSERT_TRUE(Choose(Command::kNew));
    EXPECT_EQ(&Shown(), Root()->mpInstr->mChildInstruments[0]);

    const TRect place = FindWindow("Snapshots")->GetRect();
    Choose(Command::kToggleSnapshots);
    EXPECT_FALSE(FindWindow("Snapshots"));
    // A window opened anew shows the instrument that belongs to the selected module, whatever it
    // showed before.
    Root()->SelectAlone();
    Tick();
    Choose(Command::kToggleSnapshots);
    EXPECT_EQ(&Shown(), Root()->mpInstr);
    Choose(Command::kToggleSnapshots);
    Root()->mpInstr->mChildInstruments[0]->mModule->SelectAlone();
    Tick();
    Choose(Command::kToggleSnapshots);
    // The place on the screen outlasts closing, even when another instrument was shown in between.
    EXPECT_EQ(FindWindow("Snapshots")->GetRect(), place);
    ClickRow(1);
    EXPECT_EQ(Shown().GetSelectedSnapshot(), 1);
}
