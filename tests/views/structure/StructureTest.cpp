// What a user does in structure windows, in the running program.
#include <gmock/gmock.h>

#include <random>

#include "app/Folders.h"
#include "app/PanelWindow.h"
#include "app/StructureWindow.h"
#include "engine/AudioEngine.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/Wire.h"
#include "model/instruments/CommandManager.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"
#include "resources/FormIds.h"
#include "support/program/StructureUser.h"
#include "support/sound/RandomEditor.h"
#include "tools/MemoryFile.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/structure/InPortView.h"
#include "views/structure/ModView.h"
#include "views/structure/StructView.h"
#include "views/structure/WireView.h"

using platform::DialogRequest;
using testing::HasSubstr;

namespace {

// Joins the test fixture with the simulated user. Place gives a corner in the coordinates of the
// structure, while Body, In, Out and Find give points for the mouse; At turns the former into the
// latter.
struct StructureThreads : testing::Test, StructureUser {
    static TPoint Place(const TSModul* module) { return module->mpStructView->mRect.GetTopLeft(); }
    // Null for an input without a wire, so tests use it both to ask who feeds an input and whether
    // anything does.
    static TSModul* SourceOf(const TSModul* module, int32_t input) {
        const TOutPort* source = module->mppInPort[input]->mpSource;
        return source ? source->mpModule : nullptr;
    }
    // Ports are looked up by label so that tests don't depend on their order. The label has to
    // exist on the module: the search ends only when it is found.
    static int32_t InputNamed(const TSModul* module, const std::string& label) {
        int32_t index = 0;
        while (module->mppInPort[index]->mLabel.Text() != label) ++index;
        return index;
    }
    TPoint MiddleOfWire(const TSModul* module, int32_t input) { return Find(module->mppInPort[input]->mpWire->mpView); }
    std::string Describe() { return TestDocument::Describe(Root()); }

    // The gesture is one step with this name; it is taken back and done again, and the windows follow.
    template <class Gesture>
    void ExpectStep(const std::string& name, const Gesture& gesture) {
        SCOPED_TRACE(name);
        const int32_t steps = Document().mCommandManager->mGroupCount;
        const std::string before = Describe();
        gesture();
        const std::string after = Describe();
        EXPECT_EQ(UndoName(), name);
        EXPECT_EQ(Document().mCommandManager->mGroupCount, steps + 1);
        EXPECT_TRUE(ShowsTheDocument());
        Choose(Command::kUndo);
        EXPECT_EQ(Describe(), before);
        EXPECT_TRUE(ShowsTheDocument());
        Choose(Command::kRedo);
        EXPECT_EQ(Describe(), after);
        EXPECT_TRUE(ShowsTheDocument());
    }

    // The gesture changes nothing, not even what can be done again.
    template <class Gesture>
    void ExpectRefused(const std::string& message, const Gesture& gesture) {
        SCOPED_TRACE(message);
        // A recorded step would drop what can be redone, so something to redo makes even a step
        // without effect visible. Callers therefore undo something first. A failed ASSERT leaves
        // only this helper, and the test goes on.
        ASSERT_TRUE(Document().CanRedo());
        const std::string before = Describe(), undo = UndoName();
        const size_t messages = GetMessages().size();
        gesture();
        EXPECT_EQ(Describe(), before);
        EXPECT_EQ(UndoName(), undo);
        EXPECT_TRUE(Document().CanRedo());
        // An empty message means that none may appear: the sum adds 0 then and 1 otherwise. The
        // substring check below holds for any text in that case, so the count is what decides.
        EXPECT_EQ(GetMessages().size(), messages + !message.empty());
        EXPECT_THAT(LastMessage(), HasSubstr(message));
        EXPECT_TRUE(ShowsTheDocument());
    }
};

}  // namespace

TEST_F(StructureThreads, AnInstrumentIsBuiltHeardSavedAndUsedElsewhere) {
    TSModul* instrument = StartEmptyInstrument();
    instrument->SetName("Reed");
    EXPECT_EQ(App().mStructureWindows[0]->GetHwnd()->GetTitle(), "Reed - Structure");
    TSModul* gate = Insert(ModuleType::kGate, {120, 200});
    TSModul* saw = Insert(ModuleType::kSawtooth, {300, 100});
    TSModul* combiner = Insert(ModuleType::kAudioVoiceCombiner, {440, 100});
    TSModul* out = Insert(ModuleType::kOut, {540, 112});
    EXPECT_EQ(Place(out), (TPoint{540, 112}));
    Wire(gate, 0, saw, InputNamed(saw, "A"));
    Drag(In(combiner, 0), Out(saw, 0));  // from either end
    Wire(combiner, 0, out, 0);
    // The knob is made and wired by one command, and its view on the panel has to exist at once,
    // though a structure window is in front.
    ChooseAt(In(saw, InputNamed(saw, "P")), Command::kCreateControl);
    const TSModul* knob = SourceOf(saw, InputNamed(saw, "P"));
    ASSERT_TRUE(knob);
    EXPECT_TRUE(knob->mpCtrlData->GetViewData(1)->mpView);

    // The level with no key held is measured first, so the check asks for sound that the key
    // causes and not for noise that was there. Releasing the key at the end lets a later call
    // start from silence again.
    const auto plugIn = [&](const TSModul* module) {
        Wire(module, 0, Root()->FindByType(ModuleType::kAudioOut), 0);
        const double silence = Listen();
        display.KeyDown('Q');
        EXPECT_GT(Listen(), 0.02 + silence);
        display.KeyUp('Q');
    };
    DoubleClick(At({700, 400}));  // up
    ASSERT_EQ(Shown(), Root());
    plugIn(instrument);

    // Answers are laid ready before the command, because the dialog opens and ends within the call
    // that chooses it.
    display.Answer(DialogRequest::kSaveFile, 0, library.Path("Instruments\\Reed.ism"));
    ChooseAt(Body(instrument), Command::kBoxSaveAs);
    EXPECT_THAT(display.asked.back().text, HasSubstr(library.Path("Instruments\\Reed")));

    // A new document would discard the changes, so the program asks; this is the one message that
    // the count at the end allows.
    display.Answer(DialogRequest::kMessage, kButtonNo);
    Choose(Command::kNew);
    EXPECT_TRUE(App().mStructureWindows.empty());
    Click(FindControl(FormId::kPanelTools, ToolbarPanelForm::kStructure));
    Show(Root());
    Click(Body(FindModule("Poly Lead")) + TPoint{0, 4});
    // The new document brings this instrument along. It is removed so that the sound measured at
    // the end can't come from it.
    Key(platform::kDelete);
    ASSERT_FALSE(FindModule("Poly Lead"));
    ZA::UIA::HPopupMenu menu;
    menu.CreatePopup();
    ASSERT_TRUE(App().BuildLibraryMenu(DocumentHost::kInstrumentLibrary, menu));
    // The saved file stands last in the library menu, and its item id works as a command like
    // those of the built-in menus. Choosing it at a point of the structure inserts the instrument
    // there.
    ChooseAt(At({700, 400}), menu.GetItemId(menu.GetItemCount() - 1));
    EXPECT_EQ(UndoName(), "Open Instrument");
    ASSERT_TRUE(FindModule("Reed"));
    plugIn(FindModule("Reed"));
    EXPECT_EQ(GetMessages().size(), 1u);
}

TEST_F(StructureThreads, NewControlsStandInARowAndUndoGivesTheirRoomBack) {
    TSModul* const built = StartEmptyInstrument();
    Choose(Command::kCloseAllStructures);
    App().mPanelWindow->Restore();
    platform::SystemWindow& window = *App().mPanelWindow->GetHwnd();
    const TRect before = {10, 10, 810, 190};
    // Only 180 high, so the controls don't fit and the window has to grow. The exact rectangle is
    // compared again after the undos.
    window.SetRect(before);
    const auto insert = [&] {
        App().InsertModule(Command::Insert(ModuleType::kFader), built, ViewHost::kInStructure);
        Tick(2);
        return App().GetSelectedModule();
    };
    const TSModul* const first = insert();
    const TPoint place = Find(first);
    // The same y for each means one row. The first control may not shift either when others join
    // it.
    for (int32_t i = 0; i < 2; ++i) EXPECT_EQ(Find(insert()).y, place.y);
    EXPECT_EQ(Find(first), place);
    EXPECT_GT(window.GetRect().bottom, before.bottom);
    // One undo for each of the three inserts; the room has to go back with the controls and not as
    // a step of its own.
    for (int32_t i = 0; i < 3; ++i) Choose(Command::kUndo);
    EXPECT_EQ(window.GetRect(), before);
}

TEST_F(StructureThreads, DraggingAWireMovesNoBox) {
    StartEmptyInstrument();
    TSModul *saw = Insert(ModuleType::kSawtooth, {40, 40}), *filter = Insert(ModuleType::kTwoPole, {400, 100});
    const int32_t in = InputNamed(filter, "In");
    Wire(saw, 0, filter, in);
    EXPECT_TRUE(filter->mppInPort[in]->mpWire->mHighlighted) << "like all wires of the selected box";
    // With the box selected, a drag that took the wire for part of the selection would move it.
    // The newest step must still be the wire's creation, so the drag may not record anything.
    Click(Body(saw));
    Drag(MiddleOfWire(filter, in), MiddleOfWire(filter, in) + TPoint{40, 40});
    EXPECT_EQ(Place(saw), (TPoint{40, 40}));
    EXPECT_EQ(UndoName(), "Create Wire");
}

TEST_F(StructureThreads, AFrameMayBeginOnAWire) {
    StartEmptyInstrument();
    TSModul *saw = Insert(ModuleType::kSawtooth, {40, 40}), *filter = Insert(ModuleType::kTwoPole, {400, 100});
    const int32_t in = InputNamed(filter, "In");
    Wire(saw, 0, filter, in);
    const TPoint start = MiddleOfWire(filter, in);
    // Three pixels count as a click and not as a frame, so the wire under the pointer is chosen
    // and no box.
    Drag(start, start + TPoint{3, 3});  // a slip
    EXPECT_TRUE(filter->mppInPort[in]->mpWire->mHighlighted && !filter->mSelected);
    // The frame opens from the middle of the wire to the lower right, around the filter at {400,
    // 100}, and leaves out the saw at {40, 40}.
    Drag(start, At({600, 300}));
    EXPECT_TRUE(filter->mSelected && !saw->mSelected);
    display.KeyDown(17);  // Ctrl
    // Now the frame goes to the upper left around the saw. With Ctrl held it adds to the
    // selection, so the filter stays in it.
    Drag(start, At({10, 10}));
    display.KeyUp(17);
    EXPECT_TRUE(filter->mSelected && saw->mSelected);
}

TEST_F(StructureThreads, DeleteTakesOnlyWhatWasClicked) {
    TSModul* instrument = StartEmptyInstrument();
    TSModul *saw = Insert(ModuleType::kSawtooth, {40, 40}), *filter = Insert(ModuleType::kTwoPole, {400, 100});
    const int32_t in = InputNamed(filter, "In");
    Wire(saw, 0, filter, in);
    // The box is selected first so that the click on the wire has to take the selection away from
    // it. Otherwise the key would delete the saw too and one child would be left instead of two.
    Click(Body(saw));
    Click(MiddleOfWire(filter, in));
    Key(platform::kDelete);
    EXPECT_FALSE(SourceOf(filter, in));
    ASSERT_EQ(instrument->mNumChildren, 2);

    Choose(Command::kUndo);
    ASSERT_EQ(SourceOf(filter, in), saw);
    EXPECT_TRUE(filter->mppInPort[in]->mpWire->mHighlighted) << "as before";
    Click(At({300, 300}));
    // With nothing selected the command must not be available, although the undo before had left
    // the wire lit.
    EXPECT_FALSE(Choose(Command::kDelete)) << "It would take the wire along.";
}

TEST_F(StructureThreads, AClickTakesTheNearestWire) {
    StartEmptyInstrument();
    TSModul *saw = Insert(ModuleType::kSawtooth, {40, 40}), *sum = Insert(ModuleType::kMultiplyAdd, {400, 100});
    // All three wires leave the same output, so they lie close together near their start and
    // spread towards the inputs.
    for (const int32_t input : {0, 1, 2}) Wire(saw, 0, sum, input);
    // The 0 at the end returns to a wire after another was lit, so being lit may not win over
    // being nearest.
    for (const int32_t input : {0, 1, 2, 0}) {
        const WireView& wire = *sum->mppInPort[input]->mpWire->mpView;
        const TPoint way = wire.GetTo() - wire.GetFrom();
        // A quarter of the way along, neighbours have a quarter of the distance of their inputs: 4
        // pixels if these are 16 apart.
        Click(At(wire.GetFrom() + TPoint{way.x / 4, way.y / 4}));  // all are within reach
        for (const int32_t other : {0, 1, 2})
            EXPECT_EQ(sum->mppInPort[other]->mpWire->mHighlighted, other == input) << input;
    }
}

TEST_F(StructureThreads, CutLeavesWiresThatPassBy) {
    StartEmptyInstrument();
    TSModul *saw = Insert(ModuleType::kSawtooth, {40, 40}), *filter = Insert(ModuleType::kTwoPole, {600, 100});
    const int32_t in = InputNamed(filter, "In");
    Wire(saw, 0, filter, in);
    const WireView& wire = *filter->mppInPort[in]->mpWire->mpView;
    const TPoint middle = {(wire.GetFrom().x + wire.GetTo().x) / 2, (wire.GetFrom().y + wire.GetTo().y) / 2};
    // The box is laid over the middle of the wire, which then runs through it without belonging to
    // it.
    TSModul* sine = Insert(ModuleType::kSine, middle - TPoint{40, 30});
    Drag(At(Place(sine) - TPoint{10, 10}), At(middle + TPoint{80, 80}));
    // Makes sure of the situation first: the wire crosses the selected box. If it missed the box,
    // the cuts below would prove nothing.
    ASSERT_TRUE(sine->mSelected && wire.IntersectsRect(sine->mpStructView->mRect));
    EXPECT_FALSE(wire.IsSelected());
    for (const bool isLit : {false, true}) {  // with Ctrl a wire is chosen as well
        filter->mppInPort[in]->mpWire->SetHighlight(isLit);
        Choose(Command::kCut);
        EXPECT_EQ(SourceOf(filter, in), saw);
        Choose(Command::kUndo);
        // The second round needs the box selected alone again; the wire is then lit by hand at the
        // top of the loop.
        Click(Body(sine));
    }
}

// Marking a box lights its wires, which are drawn over the other boxes then.
TEST_F(StructureThreads, ABoxIsClickedAlsoWhereALitWirePasses) {
    StartEmptyInstrument();
    TSModul *saw = Insert(ModuleType::kSawtooth, {40, 40}), *filter = Insert(ModuleType::kTwoPole, {600, 100});
    const int32_t in = InputNamed(filter, "In");
    Wire(saw, 0, filter, in);
    const TPoint middle = MiddleOfWire(filter, in);
    // Insert takes structure coordinates, but the middle is a point for the mouse. Subtracting the
    // point of {0, 0} removes the offset between the two.
    TSModul* sine = Insert(ModuleType::kSine, middle - At({0, 0}) - TPoint{40, 30});
    filter->Select();
    const std::string menu = MenuAt(middle);
    // The end of the menu tells whose it is: a selection of boxes is offered for deletion, so the
    // click went to the box and not to the lit wire above it.
    EXPECT_TRUE(menu.ends_with("|Delete Selection")) << menu;
    EXPECT_TRUE(sine->mSelected && filter->mSelected);
    EXPECT_EQ(App().GetSelectedModule(), sine);
    // A press at the same point has to take hold of the box too, not only open its menu.
    Drag(middle, middle + TPoint{0, 80});
    EXPECT_EQ(UndoName(), "Move Module");
}

TEST_F(StructureThreads, UndoInATypedNameTakesBackTheName) {
    const TSModul* instrument = StartEmptyInstrument();
    const TSModul* selector = Insert(ModuleType::kSwitch, {40, 40});
    DoubleClick(In(selector, 0));
    Type("Saw");
    // While the name is typed, undo belongs to the text field. If it reached the document, the
    // switch just inserted would vanish, which the count of children would show.
    Key('Z', platform::kCtrlDown);
    ASSERT_EQ(instrument->mNumChildren, 1);
    // The port keeps its old label until Enter is pressed; what is typed before lives only in the
    // field.
    EXPECT_EQ(selector->mppInPort[0]->mLabel.Text(), "In");
    Key('Y', platform::kCtrlDown);
    Key(platform::kEnter);
    EXPECT_EQ(selector->mppInPort[0]->mLabel.Text(), "Saw");
}

TEST_F(StructureThreads, EscapeDropsTheTypedNameOfAPortAndAClickOnTheGroundTakesIt) {
    StartEmptyInstrument();
    const TSModul* selector = Insert(ModuleType::kSwitch, {40, 40});
    // Escape comes first because it has to leave the label the port was born with; after Enter it
    // is "Saw".
    for (const auto& [key, label] : {std::pair{platform::kEscape, "In"}, {platform::kEnter, "Saw"}}) {
        DoubleClick(In(selector, 0));
        Type("Saw");
        Key(key);
        EXPECT_EQ(selector->mppInPort[0]->mLabel.Text(), label);
    }
    DoubleClick(In(selector, 0));
    Type("Pulse");
    Click(At({300, 200}));  // on the ground
    // The click has ended the typing, so this letter must not be added to the name.
    Type("q");
    EXPECT_EQ(selector->mppInPort[0]->mLabel.Text(), "Pulse");
}

TEST_F(StructureThreads, EveryGestureIsOneStep) {
    TSModul* instrument = StartEmptyInstrument();
    TSModul *sine = nullptr, *saw = Insert(ModuleType::kSawtooth, {40, 40});
    TSModul* filter = Insert(ModuleType::kTwoPole, {400, 100});
    const int32_t in = InputNamed(filter, "In");
    // The module is assigned inside the gesture and used after its undo and redo, so a redo has to
    // bring back the same object and not a new one.
    ExpectStep("Insert Module", [&] { sine = Insert(ModuleType::kSine, {40, 240}); });
    ExpectStep("Create Wire", [&] { Wire(saw, 0, filter, in); });
    // The input is taken already. The new wire replaces the old one, and both changes together are
    // one step; the saw's output must be left with none.
    ExpectStep("Create Wire", [&] { Wire(sine, 0, filter, in); });
    EXPECT_EQ(saw->mppOutPort[0]->mNumWires, 0);
    // Wiring the same two ports a second time removes the wire.
    ExpectStep("Delete Wire", [&] { Wire(sine, 0, filter, in); });
    Wire(saw, 0, filter, in);
    ExpectStep("Delete Wire", [&] { Drag(In(filter, in), At({300, 500})); });
    Wire(saw, 0, filter, in);
    // A click on the ground drops the selection, so the menu command has to find its wire by the
    // place of the click.
    Click(At({700, 500}));
    ExpectStep("Delete Wire", [&] { ChooseAt(MiddleOfWire(filter, in), Command::kDeleteWire); });
    Wire(saw, 0, filter, in);
    Click(MiddleOfWire(filter, in));
    ExpectStep("Delete Modules/Wires", [&] { Key(platform::kDelete); });
    // Only the wire was deleted: saw, filter and sine are still there.
    EXPECT_EQ(instrument->mNumChildren, 3);
    Wire(saw, 0, filter, in);

    ExpectStep("Create Constant", [&] { ChooseAt(In(filter, 0), Command::kCreateConstant); });
    ExpectStep("Create Control", [&] { ChooseAt(In(saw, 0), Command::kCreateControl); });
    EXPECT_EQ(Place(SourceOf(saw, 0)).x, 8);  // the others have made room
    ExpectStep("Mute Inport on", [&] { ChooseAt(In(filter, in), Command::kMutePort); });
    ExpectStep("Mute", [&] { ChooseAt(Body(saw), Command::kBoxMute); });
    ExpectStep("Mono", [&] { ChooseAt(Body(sine), Command::kBoxMono); });

    Drag(At(Place(saw) - TPoint{3, 20}), At(Place(sine) + TPoint{40, 20}));  // a rubber band
    ASSERT_TRUE(saw->mSelected && sine->mSelected && !filter->mSelected);
    ExpectStep("Mute Selection", [&] { ChooseAt(Body(sine), Command::kMuteSelection); });
    ExpectStep("Set Selection to Poly", [&] { ChooseAt(Body(sine), Command::kSetSelectionToPoly); });
    // The saw was muted alone before, so muting the selection sets both boxes and doesn't toggle
    // them. The sine was made mono, which the poly command must take back.
    EXPECT_TRUE((saw->mStateBits & sine->mStateBits & TSModul::kMuted) && !sine->IsForcedMono());
    // Counted before the duplicate, so what is cut and pasted afterwards is one module more.
    const int32_t modules = instrument->mNumChildren;
    Click(Body(filter));
    ExpectStep("Duplicate", [&] { Choose(Command::kDuplicate); });
    Choose(Command::kSelectAll);
    ExpectStep("Delete Modules/Wires", [&] { Choose(Command::kCut); });
    EXPECT_EQ(instrument->mNumChildren, 0);
    ExpectStep("Paste", [&] { ChooseAt(At({200, 200}), Command::kPaste); });
    EXPECT_EQ(instrument->mNumChildren, modules + 1);
    EXPECT_EQ(LastMessage(), "");
}

TEST_F(StructureThreads, BoxesMoveAndComeBackAlsoFromBeyondTheCorner) {
    StartEmptyInstrument();
    TSModul *saw = Insert(ModuleType::kSawtooth, {40, 40}), *filter = Insert(ModuleType::kTwoPole, {400, 100});
    Wire(saw, 0, filter, InputNamed(filter, "In"));
    const TPoint apart = Place(filter) - Place(saw);
    ExpectStep("Move Module", [&] { Drag(Body(saw), Body(saw) + TPoint{40, 20}); });
    // Ways of 3 pixels in either direction are slips; the box stays at {40 + 40, 40 + 20}.
    for (const TPoint slip : {TPoint{3, 3}, {-3, -3}}) Drag(Body(saw), Body(saw) + slip);  // clicks
    EXPECT_EQ(Place(saw), (TPoint{80, 60}));
    ExpectStep("Move Module", [&] { Key(platform::kLeft, platform::kCtrlDown); });
    EXPECT_EQ(Place(saw), (TPoint{40, 60}));
    const TPoint sawBefore = Body(saw), filterInSight = Body(filter);
    // From 40 the saw would come to -24, so it stops at 8 and everything is shifted by 32: the
    // filter goes from 400 to 432. Their distance grows from 360 to 424, which are the 64 of the
    // drag.
    Drag(Body(saw), Body(saw) - TPoint{64, 20});
    EXPECT_EQ(Place(saw).x, 8);
    EXPECT_EQ(Place(filter) - Place(saw), (apart + TPoint{64, 0}));
    const TPoint sawAfter = Body(saw);
    for (const auto& [command, place] : {std::pair{Command::kUndo, sawBefore}, {Command::kRedo, sawAfter}}) {
        // Shifting the structure may not show: the window scrolls along, so the filter stays at
        // the same point for the eye before and after each undo and redo.
        EXPECT_EQ(Body(filter), filterInSight);
        Choose(command);
        Tick();
        EXPECT_EQ(Body(saw), place);
        EXPECT_EQ(Body(filter), filterInSight);
    }
    Choose(Command::kUndo);
    // Upwards there was room, so only the 20 of the first drag remain as a difference: the saw is
    // back at {40, 60}, the filter at {400, 100}.
    EXPECT_EQ(Place(filter) - Place(saw), (apart - TPoint{0, 20}));
    EXPECT_TRUE(ShowsTheDocument());
}

TEST_F(StructureThreads, AScrollBarGoesWithWhatItLedTo) {
    StartEmptyInstrument();
    StructureWindow& window = *App().mStructureWindows.at(0);
    ZA::PVX::ScrollableForm& view = window.GetView()->GetScrollableForm();
    window.Restore();
    window.SetSize({600, 400}, true);
    const TSModul* const saw = Insert(ModuleType::kSawtooth, {40, 40});
    // Brings the box to {520, 320}, far enough to the lower right to need both bars in a window of
    // 600 by 400.
    Drag(Body(saw), Body(saw) + TPoint{480, 280});
    ASSERT_TRUE(view.IsHorizontalBarShown() && view.IsVerticalBarShown());
    // Undo puts the box back to the upper left while the view is scrolled away from it. Bars that
    // vanished now would leave no way back, so they may go only when the view is at its origin
    // again.
    view.SetScrollPosition(-1000, -1000);
    Choose(Command::kUndo);
    Tick();
    EXPECT_TRUE(view.IsHorizontalBarShown() && view.IsVerticalBarShown()) << "the box is still out of sight";
    view.SetScrollPosition(0, 0);
    Tick();
    EXPECT_FALSE(view.IsHorizontalBarShown() || view.IsVerticalBarShown());
}

TEST_F(StructureThreads, WhatIsPastedIsInSight) {
    StartEmptyInstrument();
    ZA::PVX::ScrollableForm& view = App().mStructureWindows.at(0)->GetView()->GetScrollableForm();
    TSModul* const saw = Insert(ModuleType::kSawtooth, {40, 40});
    saw->mpStructView->SetRect({4000, 40, 4100, 140}, true);
    Tick();
    // The click on the ground sets the place for pasting. Scrolling away and clicking a box
    // afterwards may not change it, so the copy lands 4 right and 4 below this point.
    Click(At({40, 200}));
    view.SetScrollPosition(-3600, 0);
    Click(Body(saw));
    Choose(Command::kCopy);
    Key('V', platform::kCtrlDown);
    EXPECT_EQ(Place(saw->mpParent->mppChild[1]), (TPoint{44, 204}));
    // The view has to return from -3600 on its own to show what was pasted at the left.
    EXPECT_EQ(view.GetScrollPosition(), TPoint());
}

TEST_F(StructureThreads, PortsGrowWhereAWireIsDroppedWithCtrl) {
    StartEmptyInstrument();
    TSModul *add = Insert(ModuleType::kAdd, {400, 100}), *macro = Insert(ModuleType::kMacro, {400, 300});
    std::vector<TSModul*> sources;
    for (int32_t i = 0; i < 4; ++i) sources.push_back(Insert(ModuleType::kSine, {40, 40 + 80 * i}));
    // Ports are rows of 16, and 8 more reaches the middle of one: row 2 is hit at y = 40, under
    // the upper edge of the box.
    const auto onAdder = [&](int32_t row) { return At(Place(add) + TPoint{15, 16 * row + 8}); };
    while (add->mNumInPorts < 3 || !SourceOf(add, 2)) {  // free inputs are taken first
        const auto wired =
            std::count_if(add->mppInPort, add->mppInPort + add->mNumInPorts, std::mem_fn(&TInPort::mpWire));
        // Each round must add a wire. The limit ends the test when one doesn't, before the loop
        // goes on for ever or reads beyond the sources meant for it.
        ASSERT_LT(wired, 3);
        DragWithCtrl(Out(sources[wired], 0), {onAdder(int32_t(wired))});
    }
    // However fast the pointer is, the others keep their order.
    ExpectStep("Create Wire", [&] { DragWithCtrl(Out(sources[3], 0), {onAdder(0), onAdder(3), onAdder(1)}); });
    ASSERT_EQ(add->mNumInPorts, 4);
    EXPECT_THAT((std::vector{SourceOf(add, 0), SourceOf(add, 1), SourceOf(add, 2), SourceOf(add, 3)}),
                testing::ElementsAre(sources[0], sources[3], sources[1], sources[2]));
    // The dots lie on the last port.
    const TPoint dots = Place(add) + TPoint{4, 16 * 4 - 2};
    ExpectStep("Create Wire", [&] { DragWithCtrl(Out(sources[3], 0), {At(dots), At(dots + TPoint{1, 0})}); });
    EXPECT_THAT((std::vector{SourceOf(add, 3), SourceOf(add, 4)}), testing::ElementsAre(sources[2], sources[3]));
    // An input that has grown goes with its wire. The next one moves up to index 0, so the same
    // line removes two different wires and leaves 5 - 2 = 3 inputs.
    ExpectStep("Delete Wire", [&] { Drag(In(add, 0), At({300, 600})); });
    ExpectStep("Delete Wire", [&] { Drag(In(add, 0), At({300, 600})); });
    EXPECT_EQ(add->mNumInPorts, 3);

    ExpectStep("Create Wire", [&] { DragWithCtrl(Out(sources[1], 0), {Body(macro)}); });
    ExpectStep("Create Wire", [&] { DragWithCtrl(Out(add, 0), {Body(macro)}); });
    EXPECT_EQ(macro->mNumInPorts, 2) << "the first wire keeps its input";
    // Both wires are taken back so that the sum gets a fresh input, which is renamed below.
    Choose(Command::kUndo);
    Choose(Command::kUndo);
    ExpectStep("Create Wire", [&] { DragWithCtrl(Out(add, 0), {Body(macro)}); });
    // From an input the drag works the other way round: the macro gets an output. Each of its two
    // ports has a module inside, hence two children.
    ExpectStep("Create Wire", [&] { DragWithCtrl(In(sources[0], 1), {Body(macro)}); });
    EXPECT_EQ(macro->mNumChildren, 2);
    ExpectStep("Rename Port", [&] {
        DoubleClick(In(macro, 0));
        Type("Sum");
        Key(platform::kEnter);
    });
    EXPECT_EQ(macro->mppInPort[0]->mpInnerTerminal->mName.Text(), "Sum");

    // Gives ExpectRefused the redo that it asks for.
    Choose(Command::kUndo);
    // The adder grows while the pointer is over it, but the wire ends on empty ground, so the port
    // has to go again without a step.
    ExpectRefused("", [&] { DragWithCtrl(Out(sources[0], 0), {onAdder(0), At({700, 500})}); });
    ExpectRefused("", [&] {
        // The last argument leaves the button pressed. Four port views stand on three inputs then:
        // the new port is only shown, and the document doesn't know it yet. Escape drops it, and
        // the later release may not create it after all.
        DragWithCtrl(Out(sources[0], 0), {onAdder(1)}, false);
        EXPECT_EQ(add->mpStructView->mpBox->GetPortViews(true).size(), 4u);
        Key(platform::kEscape);
        display.Release(onAdder(1));
        Tick();
    });
}

TEST_F(StructureThreads, RefusedGesturesChangeNothing) {
    TSModul* instrument = StartEmptyInstrument();
    TSModul *saw = Insert(ModuleType::kSawtooth, {40, 40}), *filter = Insert(ModuleType::kTwoPole, {400, 40});
    TSModul* macro = Insert(ModuleType::kMacro, {400, 200});
    // Inserts without the mouse, which would take long for the hundreds of calls that fill limits,
    // and always at the same point. A new module is the last child.
    const auto add = [&](int32_t type) {
        instrument->GetStructViewData()->SetInsertPoint({600, 300});
        App().InsertModule(Command::Insert(type), instrument, ViewHost::kInStructure);
        return instrument->mppChild[instrument->mNumChildren - 1];
    };
    // Fills the saw's output up to the limit, so that each further wire from it must be refused.
    for (int32_t i = 0; i < kMaxWires; ++i) add(ModuleType::kInvert)->mppInPort[0]->Connect(saw->mppOutPort[0], true);
    Click(Body(filter));
    Choose(Command::kCopy);
    // Inserting and undoing leaves something to redo, as ExpectRefused demands. The refused
    // gestures that follow don't use it up.
    add(ModuleType::kSine);
    Choose(Command::kUndo);

    ExpectRefused("", [&] { Drag(Out(filter, 0), In(saw, InputNamed(saw, "P"))); });  // audio into an event input
    ExpectRefused("", [&] { Drag(Out(filter, 0), Out(saw, 0)); });
    ExpectRefused("Too many wires", [&] { Wire(saw, 0, filter, InputNamed(filter, "In")); });
    ExpectRefused("Too many wires", [&] { DragWithCtrl(Out(saw, 0), {Body(macro)}); });
    library.Write("Torn.mdl", "no macro");
    display.Answer(DialogRequest::kOpenFile, 0, library.Path("Torn.mdl"));
    ExpectRefused("Torn.mdl", [&] { ChooseAt(At({200, 400}), Command::kOpenMacro); });
    // Overwrites 160 bytes in the midst of the copied filter, from byte 60 on. Pasting starts and
    // fails on the way, so whatever was read until then has to be dropped again.
    Document().GetClipboardFile()->Seek(60);
    for (int32_t i = 0; i < 40; ++i) Document().GetClipboardFile()->WriteInt32(-7);
    ExpectRefused("Pasting structure failed", [&] { Choose(Command::kPaste); });

    while (instrument->mNumChildren < kMaxChildren) add(ModuleType::kConstant);
    // The inserts above have dropped the redo. Muting gives a new one without needing room for
    // another module.
    ChooseAt(Body(saw), Command::kBoxMute);
    Choose(Command::kUndo);
    ExpectRefused("Too many modules", [&] { Insert(ModuleType::kSine, {200, 400}); });
    ExpectRefused("Too many modules", [&] { ChooseAt(In(filter, 0), Command::kCreateControl); });
    ExpectRefused("Too many modules", [&] { ChooseAt(Body(filter), Command::kDuplicate); });

    // Selects a box in a structure that is left right afterwards; Select All in the root may then
    // not reach into it.
    Click(Body(saw));
    Show(Root());
    Choose(Command::kSelectAll);
    EXPECT_FALSE(saw->mSelected) << "what isn't in sight isn't meant";
    // Everything in the root includes the audio modules, which can't be removed, so the whole cut
    // is refused and not just their part.
    ExpectRefused("Audio In or Out", [&] { Choose(Command::kCut); });
    Show(instrument);
    Document().SetProtected(true);
    const TPoint place = Place(filter);
    // Wiring, moving and deleting are tried one after the other; protection refuses all three
    // silently.
    ExpectRefused("", [&] {
        Wire(filter, 0, saw, InputNamed(saw, "A"));
        Drag(Body(filter), Body(filter) + TPoint{40, 40});
        Key(platform::kDelete);
    });
    EXPECT_EQ(Place(filter), place);
}

TEST_F(StructureThreads, MenusOfferWhatFits) {
    TSModul* instrument = StartEmptyInstrument();
    TSModul *selector = Insert(ModuleType::kSelector, {200, 40}), *stack = Insert(ModuleType::kStackedMacro, {400, 40});
    TSModul* knob = Insert(ModuleType::kKnob, {40, 40});
    EXPECT_EQ(MenuAt(Body(selector)), "Mono|Mute|-|Cut|Copy|Duplicate|Delete|-|Renumber Port-Labels|-|Properties");
    stack->Select();
    // Takes the stack as the current module without marking it alone, so the menu has to make the
    // selector current although its mark may already be there.
    App().SelectModule(stack, false);
    MenuAt(Body(selector));
    EXPECT_EQ(App().GetSelectedModule(), selector);  // the properties window follows, also to what is marked already
    EXPECT_EQ(MenuAt(Body(knob)), "MIDI Learn|-|Cut|Copy|Duplicate|Delete|-|Properties");
    EXPECT_EQ(MenuAt(In(selector, 0)), "Create Control|Create Constant|-|Mute Port");
    Show(stack);
    EXPECT_EQ(MenuAt(At({600, 400})),
              "Built-In Module|Core Cell|Macro|Paste|-|Select All|Parent|Parent Window|-|Stacked Macro Properties");
    Show(Root());
    const TSModul* out = Root()->FindByType(ModuleType::kAudioOut);
    EXPECT_EQ(MenuAt(Body(out)), "Mute|-|Properties");
    EXPECT_EQ(MenuAt(In(out, 0)), "Mute Port");
    EXPECT_EQ(MenuAt(At({600, 400})),
              "Insert Instrument|Paste|-|Sav&e Ensemble As...|Set Protected|-|Ensemble Pr&operties");
    // Chosen from the menu itself. Afterwards the commands that edit, such as Cut and Delete, must
    // be missing from the instrument's menu, while those that only look, save or mute stay.
    ChooseAt(At({600, 400}), Command::kLockEnsemble);
    EXPECT_EQ(MenuAt(Body(instrument)), "Mute|Solo|-|Save Instrument As...|-|Structure|Structure Window|-|Properties");
}

TEST_F(StructureThreads, ABoxLoadsAMapButNotIntoAProtectedEnsemble) {
    StartEmptyInstrument();
    ModView& box = *Insert(ModuleType::kSampler, {200, 40})->mpStructView->mpBox;
    const size_t before = display.asked.size();
    display.Answer(DialogRequest::kOpenFile, 0, library.Path("Missing.map"));
    int32_t result = 0;
    // The result tells that the command was handled, not that a map was loaded. Whether it went
    // ahead is seen from the dialogs, which must grow in number here.
    EXPECT_TRUE(box.DoCommand(Command::kLoadMap, ModView::kExecute, result));
    const size_t after = display.asked.size();
    EXPECT_GT(after, before);
    Document().SetProtected(true);
    // Still handled, but refused before a file is asked for, so the count stays.
    EXPECT_TRUE(box.DoCommand(Command::kLoadMap, ModView::kExecute, result));
    EXPECT_EQ(display.asked.size(), after);
}

TEST_F(StructureThreads, WindowsAreReusedClosedWithTheirModuleAndRemembered) {
    TSModul *lead = FindModule("Poly Lead"), *filter = FindModule("Filter");
    std::vector<StructureWindow*>& windows = App().mStructureWindows;
    Show(lead);
    Click(FindControl(FormId::kStructureTools, ToolbarStructureForm::kMark));
    DoubleClick(Body(filter));
    EXPECT_EQ(Shown(), filter);
    // The button changes places with the mark: it leads to the lead, then back to where the user
    // was, then to the lead again.
    for (TSModul* next : {lead, filter, lead}) {
        Click(FindControl(FormId::kStructureTools, ToolbarStructureForm::kJump));
        EXPECT_EQ(Shown(), next);
    }
    ChooseAt(Body(filter), Command::kBoxStructureWindow);
    // The filter has a window of its own now. Opening it once more must show that one, so there
    // are still two.
    filter->OpenStructureWindow(nullptr);
    ASSERT_EQ(windows.size(), 2u);
    windows[1]->Restore();
    windows[1]->SetRect({100, 60, 500, 360}, false);
    windows[1]->GetView()->GetScrollableForm().SetScrollPosition(-20, -12);
    App().ShowEnsemblePanel();
    windows[1]->BringToTop();
    // Taken after the window was placed, scrolled and raised, because this is the state that the
    // saved document has to bring back.
    const StructureWindowStateRecord stored = windows[1]->GetRecord();

    display.Answer(DialogRequest::kSaveFile, 0, library.Path("Lead.ens"));
    Choose(Command::kSaveAs);
    App().OpenDocument(library.Path("Lead.ens"));
    Tick();
    ASSERT_EQ(windows.size(), 2u);
    // The module is looked up again: the pointers from above belong to the document that was
    // closed.
    EXPECT_EQ(windows[1]->GetProxy().mpModule, FindModule("Filter"));
    EXPECT_EQ(WindowStateRecord(windows[1]->GetRecord()), WindowStateRecord(stored));
    EXPECT_EQ(windows[1]->GetRecord().mWordB, stored.mWordB);
    EXPECT_TRUE(Document().IsUnmodified());

    // An undo closes the window that has the keyboard, and a mark leads nowhere while its module is gone.
    App().InsertModule(Command::Insert(ModuleType::kMacro), FindModule("Filter"), ViewHost::kInStructure);
    // The new macro is shown and marked in the second window. The undo removes it, so this window
    // has to close and the mark may not lead to the deleted module.
    App().GetSelectedModule()->OpenStructureWindow(windows[1]);
    windows[1]->Mark();
    Key('Z', platform::kCtrlDown);
    ASSERT_EQ(windows.size(), 1u);
    windows[0]->JumpToMark();
    EXPECT_EQ(Shown(), FindModule("Poly Lead"));
    Root()->OpenStructureWindow(kNewStructureWindow);
    EXPECT_EQ(windows.at(1)->GetRecord().left, stored.left);  // where the last one was closed
    Choose(Command::kCloseAllStructures);
    EXPECT_TRUE(windows.empty());
}

TEST_F(StructureThreads, ThePanelLeadsIntoStructuresAndCopiesItsLayout) {
    TSModul *lead = FindModule("Poly Lead"), *cutoff = FindModule("Cutoff");
    App().mPanelWindow->Maximize();
    Tick();
    EXPECT_EQ(MenuAt(Find(cutoff)), "Set to Default|MIDI Learn|-|Show in Structure|-|\"Cutoff\" Properties");
    ChooseAt(Find(cutoff), Command::kShowInStructure);
    EXPECT_EQ(Shown(), cutoff->mpParent);
    Choose(Command::kCloseAllStructures);

    lead->mpInstr->SetProtected(false);
    // Record 1 holds the control's place on panel A and record 2 that on panel B. They are set 40
    // apart, so a copy from B to A can be told from none.
    CtrlViewData &onA = *cutoff->mpCtrlData->GetViewData(1), &onB = *cutoff->mpCtrlData->GetViewData(2);
    const TPoint before = onA.mRect.GetTopLeft(), other = before - TPoint{0, 40};
    onB.SetPosition(other, false);
    TPoint margin = {3, 200};
    // Turns a point at the left margin of the last view into one for the mouse, in place. Menu and
    // double click there belong to the instrument and not to a control.
    dynamic_cast<ZA::PVX::Control*>(App().mPanelWindow->GetView()->GetViews().back())->PointToScreen(margin);
    ChooseAt(margin + TPoint{4, 0}, Command::kCopyControlsFromOtherPanel);
    EXPECT_EQ(UndoName(), "Copy 'Poly Lead' Panel B->A");
    EXPECT_EQ(onA.mRect.GetTopLeft(), other);
    Choose(Command::kUndo);
    EXPECT_EQ(onA.mRect.GetTopLeft(), before);
    EXPECT_TRUE(onA.mpView);
    DoubleClick(margin + TPoint{4, 0});
    EXPECT_EQ(Shown(), lead);
}

TEST_F(StructureThreads, ANarrowBoxShowsTheLastLetterOfItsName) {
    StartEmptyInstrument();
    // Each name is given without its last letter. If the box had no room for that letter, the two
    // pictures would be equal.
    for (const auto& [type, without] : {std::pair{ModuleType::kReciprocal, "1/"}, {ModuleType::kAudioToEvent, "A/"}}) {
        TSModul* const module = Insert(type, {200, 40});
        const TPoint label = Body(module) + TPoint{0, 20};
        const std::vector<uint32_t> whole = Look(label);
        module->SetName(without);
        Tick();
        EXPECT_TRUE(Look(label) != whole) << without;
        Choose(Command::kDelete);
    }
}

TEST_F(StructureThreads, MarkersHintsAndFiguresTellWhatRuns) {
    TSModul* instrument = StartEmptyInstrument();
    instrument->mpInstr->SetVoices(2);
    TSModul *saw = Insert(ModuleType::kSawtooth, {200, 40}), *out = Insert(ModuleType::kOut, {400, 60});
    ChooseAt(In(saw, 0), Command::kCreateControl);
    ChooseAt(In(saw, 1), Command::kCreateConstant);
    Wire(saw, 0, out, 0);
    // The selection is dropped before each picture, so a difference can come only from the marker
    // at the port.
    Click(At({600, 400}));
    const std::vector<uint32_t> fitting = Look(In(out, 0));
    // Only now is the instrument wired to the output, and its two voices meet in one terminal.
    // Making the saw mono removes the reason for the marker, and the first picture must return.
    Root()->FindByType(ModuleType::kAudioOut)->mppInPort[0]->Connect(instrument->mppOutPort[0], true);
    Tick();
    EXPECT_NE(Look(In(out, 0)), fitting) << "many voices in one terminal";
    ChooseAt(Body(saw), Command::kBoxMono);
    Click(At({600, 400}));
    EXPECT_EQ(Look(In(out, 0)), fitting);

    const auto hint = [](const TSModul* module, int32_t input) {
        std::string text;
        module->mppInPort[input]->mpWire->mpView->GetHintText(text);
        return text;
    };
    EXPECT_EQ(hint(saw, 0), TStr::ConstructFormatted("% G", SourceOf(saw, 0)->GetDisplayValue()).Text());
    // Called for its effect and not for its text: the audio wire is watched from here on, and the
    // hint after Listen can show a range.
    hint(out, 0);
    Listen();
    EXPECT_THAT(hint(out, 0), HasSubstr(" ..."));

    const ModView& box = *saw->mpStructView->mpBox;
    for (const int32_t command :
         {Command::kToggleModuleSorting, Command::kToggleEventOrder, Command::kToggleCpuMeasure}) {
        Choose(command);
        // The load needs sound to be computed before there is a figure; sorting and event order
        // are known without it.
        if (command == Command::kToggleCpuMeasure) Record(44100);
        Tick();
        EXPECT_TRUE(GetMenuItem(command).checked);
        // A load above 0 but under 0.05 may leave the figure empty, so a fast machine doesn't fail
        // the test.
        EXPECT_TRUE(!box.GetFigure().empty() || (saw->mCpuLoad > 0 && saw->mCpuLoad < 0.05f)) << command;
    }
    // Switching on one kind of figure switches off the others, though nobody toggled them back.
    EXPECT_FALSE(App().ShowsModuleSorting() || App().ShowsEventOrder());
    Choose(Command::kToggleCpuMeasure);
    EXPECT_EQ(box.GetFigure(), "");
    ChooseAt(Body(saw), Command::kBoxMute);
    EXPECT_EQ(hint(out, 0), "Inactive");
}

TEST_F(StructureThreads, ACoreCellOpensByDoubleClickAndQuestionsLegacyModeWhenLoaded) {
    TSModul* instrument = StartEmptyInstrument();
    TSModul* cell = Insert(ModuleType::kAudioCoreCell, {200, 100});
    DoubleClick(Body(cell));
    EXPECT_EQ(Shown(), cell);
    Show(instrument);

    const std::string path = library.Path("Core Cells\\Cell.kcc");
    display.Answer(DialogRequest::kSaveFile, 0, path);
    ChooseAt(Body(cell), Command::kBoxSaveAs);
    // Reset so that the question comes up. The file is asked for first and the question follows
    // while loading, so the answers are laid ready in this order.
    Document().mLegacyModeOff = 0;
    display.Answer(DialogRequest::kOpenFile, 0, path);
    display.Answer(DialogRequest::kMessage, kButtonYes);
    ChooseAt(At({600, 400}), Command::kOpenCoreCell);
    EXPECT_THAT(LastMessage(), HasSubstr("while a Core Cell Module was loaded."));
    EXPECT_TRUE(Document().mLegacyModeOff);
    ASSERT_EQ(instrument->mNumChildren, 2);
    EXPECT_EQ(App().GetSelectedModule(), instrument->mppChild[1]);
    EXPECT_TRUE(ShowsTheDocument());

    // Inserting asks the same question with another text, and here it is answered with no.
    Document().mLegacyModeOff = 0;
    display.Answer(DialogRequest::kMessage, kButtonNo);
    Insert(ModuleType::kEventCoreCell, {600, 200});
    EXPECT_THAT(LastMessage(), HasSubstr("while a Core Cell Module was inserted."));
}

TEST_F(StructureThreads, LibraryMenusFollowTheirFolders) {
    // Folders are followed down to Zeta/1/2/3 but no deeper, and one that holds no macro gets no
    // submenu.
    for (const char* file : {"b.mdl", "A.mdl", "Zeta/1/2/3/Deep.mdl", "Zeta/1/2/3/4/Too deep.mdl", "Empty/Notes.txt"})
        library.Write(std::string("Macros/") + file);
    SetSystemLibraryFolder(library.Path("none\\"));
    // The files were written while the program was running, so it has to look at the folders
    // again.
    Choose(Command::kRescanLibraries);
    ZA::UIA::HPopupMenu menu;
    menu.CreatePopup();
    ASSERT_TRUE(App().BuildLibraryMenu(DocumentHost::kMacroLibrary, menu));
    // A submenu is written in brackets after its name and a plain item with a comma. The function
    // calls itself, hence std::function instead of auto.
    const std::function<std::string(const platform::SystemMenu&)> describe = [&](const platform::SystemMenu& items) {
        std::string text;
        for (const auto& item : items.items)
            text += item.text + (item.submenu ? "(" + describe(*item.submenu) + ")" : ",");
        return text;
    };
    EXPECT_EQ(describe(*menu.GetHandle()), "Zeta(1(2(3(Deep,))))A,b,");
    // No core cell was written, so there is nothing to list and the result is false.
    EXPECT_FALSE(App().BuildLibraryMenu(DocumentHost::kCoreCellLibrary, menu));
}

TEST_F(StructureThreads, WindowsFollowRandomEditsAndTheirUndoing) {
    StartEmptyInstrument();
    App().mStructureWindows[0]->Restore();
    Choose(Command::kToggleAudio);  // edits need not wait for a block
    // Wraps the running program's own document, so the random edits and their undoing happen in
    // what the windows show.
    TestDocument doc(Document());
    for (uint32_t seed = 1; seed <= 3; ++seed) {
        // Fixed seeds make a run repeatable; seed and step in the message lead back to the edit
        // that failed.
        RandomEditor editor(doc, seed);
        for (int32_t step = 0; step < 200; ++step) {
            TSModul* structure = Root();
            // Goes down one level as long as there are children and the pick of four isn't 0, so
            // deep structures get their share of windows.
            while (structure->mNumChildren && editor.Pick(4))
                structure = structure->mppChild[editor.Pick(structure->mNumChildren)];
            // Up to four windows are opened; after that existing ones are reused.
            if (editor.Pick(3) == 0)
                structure->OpenStructureWindow(App().mStructureWindows.size() < 4 ? kNewStructureWindow : nullptr);
            editor.Edit();
            ASSERT_TRUE(ShowsTheDocument()) << seed << ' ' << step;
            // Mostly 0; otherwise up to five steps back and as many forward. With 2 the loop runs
            // undo, undo, redo, redo and checks the windows after each.
            const size_t back = editor.Pick(8) == 0 ? editor.Pick(6) : 0;
            for (size_t i = 0; i < 2 * back; ++i) {
                i < back ? doc.Undo() : doc.Redo();
                ASSERT_TRUE(ShowsTheDocument()) << seed << ' ' << step << " undo " << i;
            }
            // Time passes only now and then, so the windows have to be right without waiting for
            // it.
            if (step % 10 == 0) Tick();
        }
    }
}
