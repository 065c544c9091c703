// What a user does inside core cells, in the running program.
#include <gmock/gmock.h>

#include <random>

#include "app/Folders.h"
#include "app/StructureWindow.h"
#include "core/bridge/K5XUndoManager.h"
#include "core/model/BuildStructure.h"
#include "model/graph/K5XData.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "resources/FormIds.h"
#include "sde/EditorCommand.h"
#include "sde/KXStructView.h"
#include "sde/ModuleControl_SDE.h"
#include "sde/WireControl_SDE.h"
#include "support/program/Guide.h"
#include "support/program/StructureUser.h"
#include "support/sound/CoreStructures.h"
#include "support/sound/DocumentBytes.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/pictures/KalvoroPictureManager.h"
#include "views/properties/PropertiesSelectForm.h"

using namespace ZA;
using platform::DialogRequest;
using SDE::EditorCommand;
using testing::HasSubstr;

namespace {

// Places an audio core cell in an empty instrument and opens its board. The helpers turn pins,
// wires and board positions into points of the screen, which the simulated mouse then uses. They
// compute these from the widgets as they are at the moment, so a point taken before the board
// scrolls or its layout changes is out of date afterwards.
struct CoreEditorThreads : testing::Test, StructureUser {
    static constexpr int32_t kCtrlKey = 17;

    CoreEditorThreads() {
        // These folders are shared by the whole program, so one test's choice would otherwise
        // reach into the next.
        SDE::GetMacroFolders().lastUsed.Clear();
        instrument = StartEmptyInstrument();
        cell = Insert(ModuleType::kAudioCoreCell, {200, 100});
        // A known board of 600 x 400, which later tests expect to get back to the pixel.
        Edit([&] { Top().SetBoardRect({64, 16, 664, 416}); });
        DoubleClick(Body(cell));
    }

    // Goes through `cell` at each call, so a test that points `cell` at another core cell has Top
    // and Edit work on that one.
    SDI::Structure Top() { return cell->mpK5XData->mInstrument.GetRootStructure(); }
    template <class Change>
    void Edit(const Change& change) {
        // Changes the model directly, as one gesture of this cell's undo manager. The tick
        // afterwards lets the windows catch up.
        TestCore::Gesture(*cell->mpK5XData->mpUndoManager, change);
        Tick();
    }
    KXStructView& Board(size_t window = 0) {
        // Throws if there is no such window or if it shows something other than a core structure,
        // so call this while a core board is open.
        return dynamic_cast<KXStructView&>(*App().mStructureWindows.at(window)->GetView());
    }

    // Points of the screen.
    TPoint InForm(TPoint point) { return Board().PointToScreen(point), point; }
    // Positions on the board are those of the model. With the origin at 70, 10, position 200, 40
    // lies at 270, 50 in the view.
    TPoint On(TPoint position) { return InForm(position + Board().GetBoardOrigin()); }
    // The x comes from the column of ports, 2 inside its left edge, while y is a position on the
    // board.
    TPoint InColumn(SD::PinRole side, int32_t y) {
        return {InForm(Board().GetAreaRect(side).GetTopLeft()).x + 2, On({0, y}).y};
    }
    // A point just above the lower edge of the box, by which a module can be clicked and dragged.
    // It lies in the middle for ordinary modules, near the left edge for input ports and near the
    // right edge for output ports.
    TPoint Grip(const SDI::Module& module) {
        const TRect box = Board().FindWidget(module)->GetRect();
        const SD::PinRole role = module.GetPinRole();
        return InForm({role == SD::kInputPin    ? box.left + 3
                       : role == SD::kOutputPin ? box.right - 3
                                                : (box.left + box.right) / 2,
                       box.bottom - 2});
    }
    // The pin is named by the first half of the pair and the other half stays empty. The point
    // lies 4 to the right of the wire's end; Output goes 4 to the left instead.
    TPoint Input(const SDI::Module& module, int32_t index) {
        return InForm(Board().FindWidget(module)->GetAnchor({module.GetInputPin(index), {}}) + TPoint{4, 0});
    }
    TPoint Output(const SDI::Module& module, int32_t index = 0) {
        return InForm(Board().FindWidget(module)->GetAnchor({{}, module.GetOutputPin(index)}) - TPoint{4, 0});
    }
    // The pin must be wired, since the point is that of its connection's widget.
    TPoint Middle(const SDI::InputPin& wired) { return Find(Board().FindWidget(wired.GetConnection())); }

    // Returns the first selected module, looking at ordinary ones before the ports, or an empty
    // handle. Add and AddPin use it to get hold of what they have inserted, which counts on new
    // modules being selected.
    SDI::Module Selected() {
        for (const SD::PinRole area : {SD::kOrdinary, SD::kInputPin, SD::kOutputPin})
            for (const SDI::Module& module : Board().GetStructure().GetModules(area))
                if (module.IsSelected()) return module;
        return {};
    }
    // The types stand in the menu in the order of their numbers.
    SDI::Module Add(SD::IM::TypeId type, TPoint position) {
        // The first entry is kConst, so each type's command lies as far from kFirstInserted as the
        // type lies from kConst.
        ChooseAt(On(position), EditorCommand::kFirstInserted + (type - SD::IM::kConst));
        return Selected();
    }
    SDI::Module AddPin(SD::PinRole side, int32_t y) {
        // Inside a column of ports the first entry inserts a port of that side.
        ChooseAt(InColumn(side, y), EditorCommand::kFirstInserted);
        return Selected();
    }
    void Join(const SDI::Module& from, const SDI::Module& to, int32_t input) { Drag(Output(from), Input(to, input)); }
    // Works as a user would: the pin's menu creates the constant, and its value is then typed into
    // the properties. This leaves two steps in the history, the connection and the value.
    void AddConstant(const SDI::Module& module, int32_t input, double value) {
        ChooseAt(Input(module, input), EditorCommand::kNewQuickConst);
        constexpr int32_t kValueField = 14;
        Click(FindControl(FormId::kPropertiesHeader, PropertiesSelectForm::kFunction));  // they have come up
        DoubleClick(Find(FindControl(FormId::kFunctionCore, kValueField)));
        // to_string writes six decimals, so 0.5 is typed as 0.500000.
        Type(std::to_string(value));
        Key(platform::kEnter);
        // Puts the properties window away again; a later kToggleProperties then opens it rather
        // than closing it.
        App().ApplyToolLayouts({});
    }

    std::string HintAt(TPoint point) {
        // Turns the point of the screen back into one of the view and adds the scroll position,
        // which is negative on a scrolled board: 10 in the view becomes -990 at a position of
        // -1000.
        point = point - InForm({}) + Board().GetScrollPosition();
        PVX::HintQueryData query = {point.x, point.y, {}};
        // A query that nobody answers counts as no hint.
        return Board().HandleEvent(PVX::kHintQuery, &query) ? query.text : "";
    }
    void AwaitCode() {
        // Edits are compiled in the background. Without this wait, Listen might still hear the
        // code from before the edit.
        Document().mCoreStudio->WaitUntilCompilerIdle();
        Tick(3);
    }
    double Hear() { return AwaitCode(), Listen(); }

    // Compares the widgets of the board with the model behind it. Each module needs a widget
    // inside its own area, at its own height and with a control for each pin, and there must be no
    // widgets left over.
    testing::AssertionResult ShowsTheStructure() {
        Tick();
        const SDI::Structure structure = Board().GetStructure();
        // Three widgets belong to the board itself, and one is added for each wire and each
        // module: two modules joined by one wire make 3 + 1 + 2 = 6.
        size_t widgets = 3 + structure.GetConnections().size();
        for (const SD::PinRole area : {SD::kOrdinary, SD::kInputPin, SD::kOutputPin}) {
            for (const SDI::Module& module : structure.GetModules(area)) {
                const SDE::ModuleControl_SDE* widget = Board().FindWidget(module);
                // Uniting the area with a box that lies inside it leaves the area as it is.
                // Heights are rounded to steps of 4, so a module at y = 41 is drawn at 40.
                if (!widget || Board().GetAreaRect(area).United(widget->GetRect()) != Board().GetAreaRect(area) ||
                    widget->GetRect().top != module.GetPosition().y / 4 * 4 + Board().GetBoardOrigin().y ||
                    std::ssize(widget->GetSubForm()->GetControls()) !=
                        3 + module.GetInputCount() + module.GetOutputCount())
                    return testing::AssertionFailure() << module.GetName();
                ++widgets;
            }
        }
        // Finds the widgets of deleted modules and wires, which the loop above doesn't meet
        // because it starts from the model. The text is shown when the counts differ.
        return testing::AssertionResult(Board().GetControls().size() == widgets) << "other widgets";
    }

    TSModul *instrument, *cell;
};

// Builds the filter step by step with the mouse and keeps a description of the structure after
// each step. The history is then walked back to the start and forward again, comparing each state,
// and the sound is measured at both ends and after saving and loading.
TEST_F(CoreEditorThreads, TheGuidesOnePoleFilterIsBuiltHeardUndoneRedoneAndOpenedAgain) {
    EXPECT_EQ(Board().GetTitle(), "Audio Core Cell - Structure [Root]");
    const SDI::Module in = AddPin(SD::kInputPin, 40), cutoff = AddPin(SD::kInputPin, 184);
    const SDI::Module out = AddPin(SD::kOutputPin, 88);
    Edit([&] { cutoff.GetProperties().FindNameProperty().SetString("F"); });
    // At first the cell passes its input straight on, which gives the level to compare the filter
    // with.
    Join(in, out, 0);

    // Outside, a saw of 440 Hz and a cutoff of 100 Hz.
    display.Answer(DialogRequest::kMenu, EditorCommand::kParent);
    // The press opens the menu and its answer already leads to the parent, so the release may
    // arrive in another board. The answer 0 sees to it that nothing is chosen there.
    display.Press(On({500, 300}), platform::kRightPointerButton);
    display.Answer(DialogRequest::kMenu, 0);  // a real menu would have taken the release
    display.Release(On({500, 300}), platform::kRightPointerButton);
    Tick();
    ASSERT_EQ(Shown(), instrument);
    TSModul* source = Insert(ModuleType::kAudioCoreCell, {20, 100});
    // Edit would use the undo manager of `cell`; this second cell has its own.
    TestCore::Gesture(*source->mpK5XData->mpUndoManager, [&] {
        // The phase p grows by 440 / SR.R with each sample and wraps at 1. Less 0.5 and halved, it
        // is a saw from -0.25 to 0.25. The second output is the constant 100 for the cutoff.
        SD::BuildFromText(source->mpK5XData->mInstrument.GetRootStructure(),
                          "p = Modulo (Add (Unit Delay (p), Divide (440, SR.R)), 1)"
                          "Out (Multiply (Subtract (p, 0.5), 0.5))  Out (100)");
    });
    for (TSModul* module : {source, cell}) module->SetMono();
    TSModul* port = Insert(ModuleType::kOut, {400, 100});
    for (int32_t i : {0, 1}) Wire(source, i, cell, i);
    Wire(cell, 0, port, 0);
    Show(Root());
    Wire(instrument, 0, Root()->FindByType(ModuleType::kAudioOut), 0);
    Show(cell);
    const double dry = Hear();
    // The later limits are shares of this level, so silence here would let them pass with silence
    // too.
    ASSERT_GT(dry, 0.01);

    // Holds one description for each step of the history and the start in front. A step that isn't
    // recorded would shift all comparisons after it.
    std::vector<std::string> states = {TestCore::Describe(Top())};
    const auto done = [&](const char* name) {
        EXPECT_EQ(UndoName(), name);
        states.push_back(TestCore::Describe(Top()));
    };
    // Checking the type guards the assumption that the menu follows the order of the numbers.
    const auto add = [&](SD::IM::TypeId type, TPoint position) {
        const SDI::Module module = Add(type, position);
        EXPECT_EQ(module.GetType(), type);
        EXPECT_EQ(module.GetPosition(), position);
        return done("Insert Module"), module;
    };
    const auto join = [&](const SDI::Module& from, const SDI::Module& to, int32_t input) {
        Join(from, to, input);
        done("Create Connection");
    };
    // AddConstant makes two steps. Undoing the second shows the state between them, which is
    // recorded first; then the value is redone and recorded as well.
    const auto setConstant = [&](const SDI::Module& module, double value) {
        AddConstant(module, 1, value);
        Choose(Command::kUndo);
        done("Create Connection");
        Choose(Command::kRedo);
        states.push_back(TestCore::Describe(Top()));
    };
    using namespace SD::IM;
    // Together these compute sum = delay + share, where share = (in - delay) * min(cutoff / rate *
    // 6.2831855, 1). At 100 Hz and a rate of 44100 the factor is about 0.0142. They are inserted
    // from left to right, and `states` follows that order.
    const SDI::Module ratio = add(kDivide, {120, 184}), angle = add(kMultiply, {240, 192});
    const SDI::Module limit = add(kMinimum, {320, 200}), step = add(kSubtract, {200, 40});
    const SDI::Module share = add(kMultiply, {420, 48}), sum = add(kAdd, {500, 100}),
                      delay = add(kUnitDelay, {120, 128});
    join(cutoff, ratio, 0);
    // The sample rate comes from the pin's menu and needs no module, yet it counts as one
    // connection in the history.
    ChooseAt(Input(ratio, 1), EditorCommand::kConnectToRate);
    done("Create Connection");
    join(ratio, angle, 0);
    setConstant(angle, 6.2831855);
    join(angle, limit, 0);
    setConstant(limit, 1);
    join(in, step, 0);
    join(delay, step, 1);
    join(step, share, 0);
    join(limit, share, 1);
    join(share, sum, 0);
    join(delay, sum, 1);
    // This wire closes the loop, from the sum back into the delay that feeds it.
    Drag(Input(delay, 0), Output(sum));  // either way round
    done("Create Connection");
    join(sum, out, 0);
    Click(Grip(sum));
    // Moves the selected module from x = 500 to 540 in one step of the history.
    Key(platform::kRight, platform::kCtrlDown);
    done("Move Modules");
    EXPECT_EQ(sum.GetPosition(), (TPoint{540, 100}));

    // At 440 Hz a one-pole filter with a cutoff of 100 Hz passes 1 / sqrt(1 + 4.4 * 4.4), about
    // 0.22 of the fundamental, and less of the overtones. About 0.18 of the saw's level is left.
    const auto isFiltered = testing::DoubleNear(0.18 * dry, 0.04 * dry);
    EXPECT_THAT(Hear(), isFiltered);
    // The test comes before the decrement, so with three states i runs through 1 and 0 and doesn't
    // wrap below zero. The last state is skipped, as it is the present one.
    for (size_t i = states.size() - 1; i-- > 0;) {
        Key('Z', platform::kCtrlDown);
        ASSERT_EQ(TestCore::Describe(Top()), states[i]) << i;
        ASSERT_TRUE(ShowsTheStructure());
    }
    // With all steps undone the input reaches the output directly again, as it did when `dry` was
    // measured.
    EXPECT_NEAR(Hear(), dry, 0.05 * dry);
    for (size_t i = 1; i < states.size(); ++i) {
        Choose(Command::kRedo);
        ASSERT_EQ(TestCore::Describe(Top()), states[i]) << i;
        ASSERT_TRUE(ShowsTheStructure());
    }
    EXPECT_THAT(Hear(), isFiltered);

    // The answer has to be waiting before the command runs, because the dialog asks for it while
    // the command is carried out.
    display.Answer(DialogRequest::kSaveFile, 0, library.Path("Filter.ens"));
    Choose(Command::kSaveAs);
    App().OpenDocument(library.Path("Filter.ens"));
    EXPECT_THAT(Hear(), isFiltered);
    // Takes the structure from the board and not from Top(), because `cell` points into the
    // document that was open before.
    EXPECT_EQ(TestCore::Describe(Board().GetStructure()), states.back());
    EXPECT_TRUE(ShowsTheStructure());
    // Opening the file, listening and drawing its board must not count as changes.
    EXPECT_TRUE(Document().IsUnmodified());

    // The pictures of docs/core.md.
    const auto picture = [&](const char* name, int32_t top, int32_t bottom) {
        const TPoint from = InForm({0, top}), to = InForm({Board().GetAreaRect(SD::kOutputPin).right + 4, bottom});
        guide::TakePicture(*this, name, {from.x, from.y, to.x, to.y});
    };
    guide::ChooseByWords(*this, On({400, 300}), {"Compact Board"});
    // Measured after the board has been compacted, so that the picture ends just below it.
    const int32_t bottom = Board().GetAreaRect(SD::kOrdinary).bottom + 4;
    picture("core-one-pole", 0, bottom);
    guide::ChooseByWords(*this, InForm({300, 150}), {"Built-In Module", "Memory", "Unit Delay"},
                         [&] { picture("core-menu", 0, 420); });
    // Choosing Unit Delay for the picture has really inserted one; this takes it out again.
    Choose(Command::kUndo);

    // Debug Mode shows what a wire carries.
    const SDI::Module first = Board().GetStructure().GetModules(SD::kOrdinary).at(0);
    EXPECT_EQ(HintAt(Output(first)), "");
    Choose(Command::kToggleHints);
    EXPECT_EQ(HintAt(Output(first)), "Out ->:\nThe result.");
    Click(FindControl(FormId::kStructureTools, ToolbarStructureForm::kDebugMode));
    Hear();
    // The first module divides the cutoff by the sample rate: 100 / 44100 = 0.00226757. Hear has
    // let the code run before, so there is a value to show.
    EXPECT_EQ(HintAt(Output(first)), "0.00226757");
    EXPECT_EQ(HintAt(Middle(first.GetInputPin(0))), "100");
    // Resting the pointer on the third module's output brings its hint up for the picture.
    display.Move(Output(Board().GetStructure().GetModules(SD::kOrdinary).at(2)));
    Tick(30);
    picture("core-debug", -26, bottom);
    EXPECT_EQ(LastMessage(), "");
}

TEST_F(CoreEditorThreads, WiresComeAndGoByDraggingAndByThePinsMenu) {
    const SDI::Module a = Add(SD::IM::kAdd, {100, 40}), b = Add(SD::IM::kAdd, {300, 100});
    const SDI::Module array = Add(SD::IM::kArray, {100, 200});
    const SDI::InputPin input = b.GetInputPin(0);
    // An array's output doesn't fit the number that Add expects, so the drag leaves no connection
    // and no step in the history.
    Join(array, b, 0);  // no number
    EXPECT_EQ(UndoName(), "Insert Module");
    // Three ways to remove a wire: drawing it a second time, pulling its end off onto the empty
    // board, and selecting it and pressing Delete. Each round draws the wire anew first.
    for (const std::function<void()>& remove :
         std::vector<std::function<void()>>{[&] { Join(a, b, 0); },
                                            [&] {
                                                Drag(Input(b, 0), On({400, 300}));
                                            },
                                            [&] { Click(Middle(input)), Key(platform::kDelete); }}) {
        Join(a, b, 0);
        // A drag that ends 12 beside the pin it started from leaves the wire where it was.
        Drag(Input(b, 0), Input(b, 0) + TPoint{12, 1});  // a slip of the hand
        ASSERT_TRUE(input.IsConnected());
        remove();
        EXPECT_FALSE(input.IsConnected());
        // The handles turn false when their module is gone; removing a wire must leave both ends
        // in place.
        ASSERT_TRUE(a && b && array);
    }

    EXPECT_EQ(MenuAt(Output(a)), "Connect to New QuickBus");
    ChooseAt(Output(a), EditorCommand::kNewQuickBus);
    EXPECT_EQ(MenuAt(Output(array)), "Connect to New QuickBus");
    EXPECT_EQ(
        MenuAt(Input(b, 0)),
        "Connect to SR.C|Connect to SR.R|-|Connect to New QuickConst|Connect to New QuickBus|Connect To QuickBus");
    // The bus made from a's output is the first in the list, and it now feeds b.
    ChooseAt(Input(b, 0), EditorCommand::kFirstQuickBus);
    const SDI::Module bus = input.GetConnection().GetSourcePin().GetModule();
    Edit([&] { bus.GetProperties().FindNameProperty().SetString("Sum"); });
    EXPECT_EQ(Board().FindWidget(input.GetConnection())->GetText(), "Sum");
    EXPECT_EQ(MenuAt(Middle(input)), "Delete Connection");

    const SDI::InputPin feed = bus.GetInputPin(0);
    // A drag of 7 leaves the terminal alone. One of -9 moves it by the full distance, and the
    // second adds to the first: 0 - 9 - 9 = -18.
    for (const auto& [by, offset] : {std::pair(7, 0), {-9, -9}, {-9, -18}}) {
        Drag(Middle(feed), Middle(feed) + TPoint{0, by});
        EXPECT_EQ(feed.GetConnection().GetTerminalOffset(), offset);
    }
    EXPECT_EQ(UndoName(), "Move Bus Terminal");
    EXPECT_TRUE(ShowsTheStructure());
}

TEST_F(CoreEditorThreads, AWireTakesNoClickThatLiesOnABoxAndLeadsAroundItsOwn) {
    const SDI::Module a = Add(SD::IM::kAdd, {80, 40}), b = Add(SD::IM::kAdd, {200, 40}),
                      c = Add(SD::IM::kAdd, {320, 40});
    Join(a, c, 0);
    Click(Grip(a));  // its wires are drawn in front, here over b and its dot
    // The wire from a to c runs across b, and here the press must still reach b's output and not
    // that wire.
    Join(b, c, 1);
    EXPECT_EQ(c.GetInputPin(1).GetConnection().GetSourcePin().GetModule(), b);

    Join(b, b, 0);
    const SDI::Connection loop = b.GetInputPin(0).GetConnection();
    const TRect box = Board().FindWidget(b)->GetRect();
    // The wire from b back to itself runs below the box, so a point 6 under the lower edge meets
    // it.
    Click(InForm({(box.left + box.right) / 2, box.bottom + 6}));
    EXPECT_TRUE(loop.IsSelected());
}

TEST_F(CoreEditorThreads, AClickTakesTheNearestWireOrTheLabelOnIt) {
    const SDI::Module a = Add(SD::IM::kAdd, {80, 40}), b = Add(SD::IM::kAdd, {400, 80}),
                      c = Add(SD::IM::kAdd, {200, 200});
    // Both wires leave the same output and spread towards neighbouring inputs, so near the start
    // they lie close together.
    for (const int32_t input : {0, 1}) Join(a, b, input);
    for (const int32_t input : {0, 1, 0}) {
        const TPoint way = Input(b, input) - Output(a);
        // A quarter of the way along, the wires are a quarter as far apart as the pins. Input 0
        // comes twice, so that being selected and in front isn't what decides.
        Click(Output(a) + TPoint{way.x / 4, way.y / 4});  // both are within reach
        for (const int32_t other : {0, 1})
            EXPECT_EQ(b.GetInputPin(other).GetConnection().IsSelected(), other == input) << input;
    }

    const TPoint start = Middle(b.GetInputPin(0));
    Click(start);
    // A drag that begins on a wire draws a frame. It replaces the selection by what it covers, so
    // b is selected and the wire no longer is.
    Drag(start, On({600, 300}));  // a frame may begin there
    EXPECT_TRUE(b.IsSelected() && !a.IsSelected() && !b.GetInputPin(0).GetConnection().IsSelected());
    Click(start);
    display.KeyDown(kCtrlKey);
    // With Ctrl held a frame adds to the selection. The wire stays selected, even when the frame
    // begins on it.
    for (const TPoint from : {On({180, 180}), start}) {
        Drag(from, On({340, 300}));
        EXPECT_TRUE(c.IsSelected() && b.GetInputPin(0).GetConnection().IsSelected());
    }
    display.KeyUp(kCtrlKey);

    ChooseAt(Input(c, 0), EditorCommand::kNewQuickConst);
    App().ApplyToolLayouts({});
    // Moves c by the distance between the two middles, which puts the constant's label exactly
    // onto the wire from a to b.
    Edit([&] { c.SetPosition(c.GetPosition() + Middle(b.GetInputPin(0)) - Middle(c.GetInputPin(0))); });
    Click(Grip(a));  // its wires are drawn in front
    Click(Middle(c.GetInputPin(0)));
    // The label takes the click although the wire beneath it is drawn in front.
    EXPECT_TRUE(c.GetInputPin(0).GetConnection().IsSelected());
}

TEST_F(CoreEditorThreads, TheBoardFollowsWhatIsMovedAndThePortsFollowThePins) {
    const SDI::Module first = AddPin(SD::kInputPin, 40), second = AddPin(SD::kInputPin, 80);
    const SDI::Module a = Add(SD::IM::kNegate, {100, 40}), b = Add(SD::IM::kNegate, {200, 120});
    // Ports are ordered by height: moving the second from 80 up to 20 puts it above the first at
    // 40.
    Drag(Grip(second), Grip(second) + TPoint{40, -60});
    EXPECT_EQ(Top().GetModules(SD::kInputPin), (std::vector{second, first}));
    Choose(Command::kUndo);

    // What moves nothing keeps what can be redone.
    Drag(Grip(a), Grip(a) + TPoint{3, 3});
    Click(On({400, 300}));
    Key(platform::kUp);
    // The undone move can still be redone, because a slip of 3, a click on the empty board and an
    // arrow key with nothing selected have added no step.
    EXPECT_EQ(Document().mCommandManager->GetRedoName(), "Move Modules");

    Drag(On({160, 100}), On({300, 200}));
    display.KeyDown(kCtrlKey);
    // This frame takes in just the upper left corner of a, which is enough to select it; Ctrl
    // keeps b selected.
    Drag(On({80, 20}), On({120, 48}));
    display.KeyUp(kCtrlKey);
    EXPECT_TRUE(a.IsSelected() && b.IsSelected() && !first.IsSelected());
    // Dragging one selected module takes the others along: a goes from 100, 40 to 20, -8.
    Drag(Grip(b), Grip(b) - TPoint{80, 48});
    EXPECT_EQ(a.GetPosition(), (TPoint{20, -8}));
    // The board grows to the left and to the top with the modules, while its right and lower edges
    // stay.
    EXPECT_EQ(Top().GetBoardRect(), (TRect{20, -8, 664, 416}));
    EXPECT_TRUE(ShowsTheStructure());
    ChooseAt(On({400, 300}), EditorCommand::kCompactBoard);
    // Compacting draws the right and lower edges in, to 100 and 70 past the corner of b at 120,
    // 72.
    EXPECT_EQ(Top().GetBoardRect(), (TRect{20, -8, 220, 142}));
    EXPECT_EQ(MenuAt(On({400, 300})), "Owner Properties|Parent|Parent Window|-|Debug Mode|-|Paste|-|Compact Board");
    Choose(Command::kUndo);
    // One undo for the compacting and one for the move; the board's size comes back with them.
    Choose(Command::kUndo);
    EXPECT_EQ(Top().GetBoardRect(), (TRect{64, 16, 664, 416}));
    EXPECT_TRUE(ShowsTheStructure());

    // In a protected document neither dragging, wiring nor deleting may have an effect.
    Document().SetProtected(true);
    const std::string before = TestCore::Describe(Top());
    Drag(Grip(a), Grip(a) + TPoint{40, 40});
    Join(a, b, 0);
    Key(platform::kDelete);
    EXPECT_EQ(TestCore::Describe(Top()), before);
}

TEST_F(CoreEditorThreads, ALookIntoACellChangesNothingAndItsBoardStaysAsLargeAsItIs) {
    Show(instrument);
    // From here on Top and Edit refer to this cell and no longer to the one made by the fixture.
    cell = Insert(ModuleType::kEventCoreCell, {100, 200});
    Edit([&] { TestCore::BuildFromText(Top(), "Out (Negate (1))"); });
    const SDI::Module far = Top().GetModules(SD::kOrdinary).front();
    // Set directly in the model, off the steps of 4 in which heights are drawn, so a rounded
    // position written back would show in the bytes.
    Edit([&] { far.SetPosition({603, 41}); });
    const std::string before = GetDocumentBytes(Document());
    cell->OpenStructureWindow(nullptr);
    Tick();
    // Opening and drawing the board must not write anything into the document, not even a size of
    // the board.
    EXPECT_TRUE(GetDocumentBytes(Document()) == before);

    Click(Grip(far));
    Key(platform::kDelete);
    // Without its outermost module the board could be smaller, but it keeps its width while the
    // user works on it.
    EXPECT_GT(Top().GetBoardRect()->right, 600);
    Choose(Command::kUndo);
    // Undo must also take back what the deletion noted about the board, as the bytes are compared
    // as a whole.
    EXPECT_TRUE(GetDocumentBytes(Document()) == before);
}

TEST_F(CoreEditorThreads, ThePropertiesWindowFollowsTheSelectionThroughTheHistory) {
    // The caption follows the selection at the next tick, so the tick comes before reading it.
    const auto getShown = [&] {
        Tick();
        return FindControl<PVX::LabelControl>(FormId::kPropertiesHeader, PropertiesSelectForm::kCaption)->GetText();
    };
    const SDI::Module negate = Add(SD::IM::kNegate, {100, 40}), add = Add(SD::IM::kAdd, {200, 120});
    AddConstant(add, 0, 0.5);
    // AddConstant has left the window closed, so this opens it.
    Choose(Command::kToggleProperties);
    Click(Grip(negate));
    Choose(Command::kCopy);
    Click(Grip(add));
    // The history brings back the selection along with the structure: undoing the paste selects
    // Add again. When nothing is selected after a deletion, the window shows the cell itself.
    for (const auto& [command, shown] : {std::pair{Command::kPaste, "Negate"},
                                         {Command::kUndo, "Add"},
                                         {Command::kRedo, "Negate"},
                                         {Command::kUndo, "Add"},
                                         {Command::kDelete, "Core Cell"},
                                         {Command::kUndo, "Add"}}) {
        Choose(command);
        EXPECT_EQ(getShown(), shown);
    }
    // The wire of the constant is selected here, and undoing its deletion selects it again, shown
    // as Quick Const.
    Click(Middle(Selected().GetInputPin(0)));
    Choose(Command::kDelete);
    EXPECT_EQ(getShown(), "Core Cell");
    Choose(Command::kUndo);
    EXPECT_EQ(getShown(), "Quick Const");
}

TEST_F(CoreEditorThreads, AWireIsDrawnFromAPortWhoseNameIsStillTyped) {
    const SDI::Module pin = AddPin(SD::kInputPin, 40), adder = Add(SD::IM::kAdd, {200, 40});
    DoubleClick(Grip(pin));
    constexpr int32_t kLabelField = 3;
    DoubleClick(Find(FindControl(FormId::kPropertiesLabel, kLabelField)));
    Type("Carrier Frequency");
    // The name has not been confirmed with Enter; pressing the mouse elsewhere must do that. Drag
    // would compute both points before the press, so the steps are made one by one and the target
    // is found again afterwards.
    display.Press(Output(pin));
    Tick();
    EXPECT_EQ(pin.GetName(), "Carrier Frequency");
    display.Move(Input(adder, 0));  // the longer name has moved the board
    display.Release(Input(adder, 0));
    Tick();
    EXPECT_TRUE(adder.GetInputPin(0).IsConnected());
}

TEST_F(CoreEditorThreads, TheCellsBoxAndItsWiresFollowANewOrderOfPins) {
    AddPin(SD::kInputPin, 40);
    const SDI::Module second = AddPin(SD::kInputPin, 80);
    Show(instrument);
    // The saw goes to the cell's second input, which belongs to the port `second`.
    Wire(Insert(ModuleType::kSawtooth, {40, 200}), 0, cell, 1);
    const TInPort* wired = cell->mppInPort[1];
    const TPoint upper = In(cell, 0), lower = In(cell, 1);
    DoubleClick(Body(cell));
    // From 80 to 20, above the first port, so the cell's two inputs change their order.
    Drag(Grip(second), Grip(second) + TPoint{0, -60});
    Show(instrument);

    for (const auto& [command, index] : {std::pair{Command::kUndo, 1}, {Command::kRedo, 0}}) {
        Choose(command);
        // The wire belongs to the port and not to its index, so the same object has to turn up at
        // index 1 after the undo and at 0 after the redo.
        EXPECT_EQ(cell->mppInPort[index], wired);
        // The places on the box stay the same; it is the ports that change between them.
        EXPECT_EQ(In(cell, 0), upper);
        EXPECT_EQ(In(cell, 1), lower);
        EXPECT_TRUE(ShowsTheDocument());
    }
}

TEST_F(CoreEditorThreads, CopiesStepAsideAndADamagedClipboardChangesNothing) {
    const SDI::Module module = Add(SD::IM::kAdd, {200, 40});
    AddConstant(module, 0, 0.5);
    EXPECT_EQ(MenuAt(Grip(module)), "Properties|-|Save As...|-|Cut Module|Copy Module|-|Delete Module");
    Choose(Command::kCopy);
    // Each paste lands 8 further right and down, so that no copy hides the one before: 200, 40,
    // then 208, 48, then 216, 56.
    for (const TPoint expected : {TPoint{208, 48}, {216, 56}}) {
        Key('V', platform::kCtrlDown);
        EXPECT_EQ(Selected().GetPosition(), expected);
    }
    Choose(Command::kCut);
    ChooseAt(On({400, 200}), EditorCommand::kPaste);
    // Pasting from the board's menu uses the clicked point and no step aside.
    EXPECT_EQ(Selected().GetPosition(), (TPoint{400, 200}));
    EXPECT_EQ(Board().FindWidget(Selected().GetInputPin(0).GetConnection())->GetText(), "0.5");
    // The original, the first copy and the one pasted at 400, 200; the second copy was cut.
    EXPECT_EQ(Top().GetModules(SD::kOrdinary).size(), 3u);

    const std::string before = TestCore::Describe(Top()), format = "Zorvane Audio::Kalvoro::Core Modules";
    std::string block;
    ASSERT_TRUE(display.GetClipboard(format, block));
    // Half a block still bears the right format name, so the damage shows only when it is read.
    display.SetClipboard(format, block.substr(0, block.size() / 2));
    Choose(Command::kPaste);
    EXPECT_EQ(LastMessage(), "Bad or unknown file format");
    EXPECT_EQ(TestCore::Describe(Top()), before);
}

TEST_F(CoreEditorThreads, MacrosAreEnteredSavedListedDroppedAndTakeTheirWindowAlong) {
    const SDI::Module macro = Add(SD::IM::kMacro, {200, 40});
    DoubleClick(Grip(macro));
    ASSERT_EQ(Board().GetStructure(), macro.GetInnerStructure());
    EXPECT_EQ(Board().GetBoardOrigin(), TPoint());
    const SDI::Module in = AddPin(SD::kInputPin, 40);
    Join(in, AddPin(SD::kOutputPin, 40), 0);
    Edit([&] { macro.GetProperties().FindNameProperty().SetString("Through"); });
    EXPECT_TRUE(FindWindow("Audio Core Cell - Structure [Through]"));
    display.Answer(DialogRequest::kSaveFile, 0, library.Path("Core Macros\\Through.kcm"));
    ASSERT_TRUE(Choose(Command::kSaveOwnerAs));
    // The dialog proposes the macro's own name in the folder for core macros, without an
    // extension.
    EXPECT_EQ(display.asked.back().text, library.Path("Core Macros\\Through"));
    // A double click on the empty board leads one level up.
    DoubleClick(On({150, 120}));
    ASSERT_EQ(Board().GetStructure(), Top());

    SetSystemLibraryFolder(library.Path("Factory\\"));
    library.Write("Factory/Core Macros/Standard/Filters/Copy.kxm", library.Read("Core Macros/Through.kcm"));
    // A folder that holds no macro gets no entry: the menu below goes from Standard Macro straight
    // to User Macro.
    library.Write("Factory/Core Macros/Expert/Notes.txt");
    EXPECT_THAT(MenuAt(On({400, 300})), HasSubstr("Built-In Module|Standard Macro|User Macro|Load Module...|-|Owner"));
    // Unlike in Add, kConst isn't subtracted, so the number lies beyond that of an empty macro and
    // picks one from a file.
    ChooseAt(On({400, 300}), EditorCommand::kFirstInserted + int32_t{SD::IM::kMacro});
    EXPECT_EQ(Selected().GetName(), "Through");
    EXPECT_EQ(UndoName(), "Insert Macro");

    library.Write("Torn.kcm", library.Read("Core Macros/Through.kcm").substr(0, 60));
    const std::string whole = library.native + "/Core Macros/Through.kcm", torn = library.native + "/Torn.kcm";
    display.DropFiles(On({100, 200}), {torn});
    Tick();
    EXPECT_EQ(LastMessage(), "Bad or unknown file format");
    // A file that can't be read must not leave an empty step in the history.
    EXPECT_EQ(UndoName(), "Insert Macro");
    display.DropFiles(On({100, 200}), {whole, whole});
    Tick();
    // Files dropped together make one step, so a single undo removes both.
    EXPECT_EQ(UndoName(), "Insert Macros");
    EXPECT_EQ(Top().GetSelectionBounds(), (TRect{100, 200, 140, 215}));
    // The first undo takes away the dropped pair and the second the macro from the menu, which
    // leaves `macro`.
    for (int32_t i = 0; i < 2; ++i) Choose(Command::kUndo);
    EXPECT_EQ(Top().GetModules(SD::kOrdinary).size(), 1u);

    // One board of a cell has its values.
    ChooseAt(On({400, 300}), EditorCommand::kDebugMode);
    ChooseAt(Grip(macro), EditorCommand::kStructureWindow);
    ASSERT_EQ(App().mStructureWindows.size(), 2u);
    UIA::CommandEventData debug = {Command::kToggleDebugMode};
    // Sent straight to the second board, so it doesn't matter which window is active.
    Board(1).SendEvent(UIA::kCommand, &debug);
    EXPECT_TRUE(Board(1).IsInDebugMode() && !Board(0).IsInDebugMode());

    Edit([&] { TestCore::Delete(macro); });
    // The window that showed the inside of the macro closes with it; the one on the cell stays.
    EXPECT_EQ(App().mStructureWindows.size(), 1u);
    // The keys go to the window in front. The undo then runs back until the insertion of the cell
    // itself is taken back, and the last window closes with it.
    App().mStructureWindows[0]->BringToTop();
    while (!App().mStructureWindows.empty() && Document().CanUndo()) Key('Z', platform::kCtrlDown);
    EXPECT_FALSE(instrument->FindByType(ModuleType::kAudioCoreCell));
    EXPECT_TRUE(App().mStructureWindows.empty());
}

TEST_F(CoreEditorThreads, AScrolledBoardIsEditedWhereTheMouseIs) {
    // A board of 3000 x 3000 is larger than its window and can therefore be scrolled.
    Edit([&] { Top().SetBoardRect({64, 16, 3064, 3016}); });
    Board().SetScrollPosition(-1000, -800);
    ASSERT_EQ(Board().GetScrollPosition(), (TPoint{-1000, -800}));
    const SDI::Module a = Add(SD::IM::kAdd, {1100, 900}), b = Add(SD::IM::kAdd, {1300, 960});
    EXPECT_EQ(a.GetPosition(), (TPoint{1100, 900}));
    Join(a, b, 1);
    EXPECT_TRUE(b.GetInputPin(1).IsConnected());
    Drag(Grip(a), Grip(a) + TPoint{40, 20});
    EXPECT_EQ(a.GetPosition(), (TPoint{1140, 920}));
    Choose(Command::kCopy);
    Board().SetScrollPosition(0, 0);
    Key('V', platform::kCtrlDown);
    // The copy lies beyond x = 1100, out of sight at a scroll position of 0, so pasting has to
    // scroll to it.
    EXPECT_LT(Board().GetScrollPosition().x, -500) << "What was pasted is in sight.";
    Choose(Command::kUndo);
    Board().SetScrollPosition(-1000, -800);
    // The frame covers b at 1300, 960 and leaves out a at 1140, 920.
    Drag(On({1280, 940}), On({1400, 1040}));
    EXPECT_TRUE(b.IsSelected() && !a.IsSelected());

    ChooseAt(Output(b), EditorCommand::kNewQuickBus);
    App().ApplyToolLayouts({});
    const SDI::InputPin feed = Top().GetQuickBuses(SD::kFloatSignal).at(0).GetInputPin(0);
    Drag(Middle(feed), Middle(feed) + TPoint{0, 20});
    // The distance is the one dragged on the screen; how far the board is scrolled must not enter
    // into it.
    EXPECT_EQ(feed.GetConnection().GetTerminalOffset(), 20);

    ChooseAt(On({1100, 1100}), EditorCommand::kCompactBoard);
    // The compacted board fits into its window, so the scroll position has to return to zero.
    EXPECT_EQ(Board().GetScrollPosition(), TPoint());
}

TEST_F(CoreEditorThreads, ALoadedMacroShowsItsIconInBothLooks) {
    const SDI::Module original = Add(SD::IM::kMacro, {100, 40});
    Edit([&] { SD::BuildFromText(original.GetInnerStructure(), R"(Out ("Out", In ("In")))"); });
    // The head of an uncompressed TGA picture of 24 x 24 pixels with 32 bits each. The length is
    // given because the text would otherwise end at its first zero byte.
    std::string icon("\0\0\2\0\0\0\0\0\0\0\0\0\x18\0\x18\0\x20\x08", 18);
    // A pixel is stored as blue, green, red and alpha, so these four bytes are opaque red.
    for (int32_t i = 0; i < 24 * 24; ++i) icon.append("\0\0\xFF\xFF", 4);
    library.Write("Red.tga", icon);
    const SDI::PropertySet properties = original.GetProperties();
    Edit([&] { properties.Find(SD::kIconProperty).SetPicture(ReadPictureFile(library.Path("Red.tga"))); });
    display.Answer(DialogRequest::kSaveFile, 0, library.Path("Red.kcm"));
    ChooseAt(Grip(original), EditorCommand::kSaveAs);
    display.Answer(DialogRequest::kOpenFile, 0, library.Path("Red.kcm"));
    ChooseAt(On({300, 200}), EditorCommand::kLoadModule);
    const SDI::Module macro = Selected();
    ASSERT_EQ(macro.GetPosition(), (TPoint{300, 200}));

    const auto redPixels = [&] { return std::ranges::count(Look(Find(Board().FindWidget(macro))), 0xFFFF0000); };
    // The icon has 576 pixels; in the ordinary look more than 400 of them have to be seen.
    EXPECT_GT(redPixels(), 400);
    Edit([&] { macro.GetProperties().Find(SD::kLookProperty).SetInt(SD::kSmallLook); });
    // In the small look nothing covers the icon, so all 576 pixels count.
    EXPECT_EQ(redPixels(), 24 * 24);
    Edit([&] { macro.GetProperties().Find(SD::kIconProperty).SetPicture(nullptr); });
    EXPECT_EQ(redPixels(), 0);
    EXPECT_TRUE(ShowsTheStructure());
}

TEST_F(CoreEditorThreads, AFullColumnTakesNoMorePins) {
    Edit([&] {
        while (Top().CanAddPin(SD::kInputPin)) SD::AddModule(Top(), SD::IM::kIn);
    });
    // The model has filled the column as far as it allows; this attempt with the mouse has to be
    // refused with a message.
    AddPin(SD::kInputPin, 200);
    EXPECT_EQ(LastMessage(), "Cannot insert port. The maximum port count is exceeded.");
    EXPECT_EQ(Top().GetModules(SD::kInputPin).size(), 40u);
}

TEST_F(CoreEditorThreads, AnyEditIsShown) {
    uint32_t seed = 1;
    // Both seeds are fixed, so a failure comes back at the same step.
    std::mt19937 random(1);
    for (int32_t i = 0; i < 150; ++i) {
        // The first eleven steps are edits, which gives the history something to hold. After that
        // about one step in four walks through it, two times out of three backwards.
        if (i > 10 && random() % 4 == 0)
            Choose(random() % 3 ? Command::kUndo : Command::kRedo);
        else
            Edit([&] { TestCore::EditAtRandom(Top(), seed); });
        // Stops at the first difference, and i tells after which step it arose.
        ASSERT_TRUE(ShowsTheStructure()) << i;
    }
}

}  // namespace
