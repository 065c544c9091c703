// Controls of panels in the whole program, while the sound runs.
#include <gmock/gmock.h>

#include "app/properties/PropertiesProgram.h"
#include "app/toolbars/ToolboxForm.h"
#include "engine/EngineHold.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TAudioFileMap.h"
#include "media/samples/TRecordBuffer.h"
#include "media/tables/TRealArray.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/PanelsetStore.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/InstrData.h"
#include "model/records/PanelStyles.h"
#include "model/records/TArrayViewParams.h"
#include "resources/FormIds.h"
#include "support/ProjectFiles.h"
#include "support/TestFolder.h"
#include "support/sound/MediaPatch.h"
#include "support/sound/OscPeer.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/base/SetLabelCmd.h"
#include "views/panel/InstrHeaderForm.h"
#include "views/panel/InstrView.h"

namespace {

struct PanelControlsThreads : testing::Test {
    PropertiesProgram program;
    TestFolder folder;

    // The toggle closes the properties window that the insertion has opened. With the window
    // closed it would open it instead, so it has to follow an insertion, and just once.
    TSModul* Insert(int32_t type) {
        TSModul* module = program.Insert(type);
        program.Choose(Command::kToggleProperties);  // out of the way
        return module;
    }
};

TEST_F(PanelControlsThreads, ATableTakesADroppedFileAndIsDrawnOnSavedAndReloadedByItsMenu) {
    folder.Write("steps.txt", "0.25 0.5 0.75 1");
    TSModul* module = Insert(ModuleType::kAudioTable);
    program.Hear(module);
    const TPoint middle = program.Find(module);
    program.display.DropFiles(middle, {folder.native + "/steps.txt"});
    program.Tick();
    ASSERT_TRUE(module->mpTable);
    EXPECT_GT(program.Listen(), 0.01);

    const std::string sound = folder.native + "/Tone.wav";
    TAudioFile::Save(folder.Path("Tone.wav"), *MediaPatch::ToBuffer(MediaPatch::Tone(441, 100)));
    // Two files in one drop add two rows to the one that is there, 1 + 2 = 3, and a single undo
    // takes both away.
    program.display.DropFiles(middle, {sound, sound});
    program.Tick();
    EXPECT_EQ(module->mpTable->sizeY, 3);
    program.Choose(Command::kUndo);
    EXPECT_EQ(module->mpTable->sizeY, 1) << "one step for both";

    program.ChooseAt(middle, Command::kTableDrawMode);
    program.Drag(middle, middle + TPoint{-180, 0});
    const std::vector<float> drawn = module->mpTable->data;
    EXPECT_NE(drawn[0], 0.25f);
    // Both answers are queued before the click: the menu takes the first, and the save dialog that
    // it opens takes the second. The drawn table goes to steps.ntf, so the dropped steps.txt stays
    // as it was.
    program.display.Answer(platform::DialogRequest::kMenu, Command::kTableSave);
    program.display.Answer(platform::DialogRequest::kSaveFile, 0, folder.Path("steps.ntf"));
    program.Click(middle, platform::kRightPointerButton);
    EXPECT_EQ(folder.Read("steps.txt"), "0.25 0.5 0.75 1");

    // Undo brings the dropped 0.25 back. Reload then reads steps.ntf, which was saved after the
    // drawing, so the drawn values return.
    program.ChooseAt(middle, Command::kTableUndo);
    EXPECT_EQ(module->mpTable->data[0], 0.25f);
    program.ChooseAt(middle, Command::kTableReload);
    EXPECT_EQ(module->mpTable->data, drawn);
    EXPECT_EQ(program.LastMessage(), "");
}

TEST_F(PanelControlsThreads, EditsOfATableAreStepsOfTheHistory) {
    TSModul* const module = Insert(ModuleType::kAudioTable);
    (new TRealArray(&program.Document()))->AttachTo(module);
    module->mpTable->maxValue = 100;
    module->mpArrayViewParams->SetMouseMode(TArrayViewParams::kDraw);
    TSModul* const knob = Insert(ModuleType::kKnob);
    const TPoint place = program.Find(module);
    const auto draw = [&](int32_t y) {
        program.Tick(30);  // no double click
        program.Click(place - TPoint{0, y});
        return module->mpTable->data[0];
    };
    // Braces are evaluated from left to right, so the drawing at 20 is the older step and the one
    // at 40 the newer. The map turns an exact table value into the digit of its drawing. For a
    // value that belongs to none of them at() throws, which would mean that undo has given back
    // something else.
    const std::map<float, char> drawings = {{0, '0'}, {draw(20), '1'}, {draw(40), '2'}};
    // Drawing 2 is on the table at the start, so the first Z leads to 1 and the second to 0. The
    // label is edited after one Y, while drawing 2 could still be redone, and that redo is
    // dropped. The click on the knob adds no step, so its line equals the one before.
    const std::pair<char, const char*> steps[] = {
        // the gesture; what is drawn, whether the knob has another name, and what the Edit menu offers next
        {'Z', "1 - &Undo Draw Table|&Redo Draw Table"},
        {'Z', "0 - &Undo Insert Module|&Redo Draw Table"},
        {'Y', "1 - &Undo Draw Table|&Redo Draw Table"},
        {'e', "1 e &Undo Label|&Redo"},  // nothing is left to be done again
        {'b', "1 - &Undo Draw Table|&Redo Label"},
        {'k', "1 - &Undo Draw Table|&Redo Label"},
        {'Z', "0 - &Undo Insert Module|&Redo Draw Table"},
        {'Y', "1 - &Undo Draw Table|&Redo Label"},
        {'Y', "1 e &Undo Label|&Redo"},
    };
    for (const auto& [gesture, expected] : steps) {
        switch (gesture) {
            case 'e': program.History().Execute(new SetLabelCmd(knob, "Edited")); break;
            case 'b': program.Click(program.FindControl(FormId::kToolbar, ToolboxForm::kUndo)); break;
            case 'k': program.Click(program.Find(knob)); break;
            default: program.Key(gesture, platform::kCtrlDown);
        }
        const auto read = [&](int32_t command) {
            const std::string text = program.GetMenuItem(command).text;
            return text.substr(0, text.find('\t'));
        };
        std::string state = {drawings.at(module->mpTable->data[0]), ' ', knob->mName == TStr("Edited") ? 'e' : '-',
                             ' '};
        state += read(Command::kUndo) + "|" + read(Command::kRedo);
        EXPECT_EQ(state, expected) << "after " << gesture;
    }
}

TEST_F(PanelControlsThreads, NoWindowOpensForWhoTurnsOrDrawsByLittle) {
    TSModul* const fader = Insert(ModuleType::kFader);
    TSModul* const table = Insert(ModuleType::kAudioTable);
    (new TRealArray(&program.Document()))->AttachTo(table);
    table->mpArrayViewParams->SetMouseMode(TArrayViewParams::kDraw);
    // A row is a click and then a second press that is moved before it is let go. On the fader a
    // slip of 3 pixels still makes a double click, while 4 is a turn, and so is 1 pixel after the
    // press was held for 600. On the table the presses may lie 1 pixel apart but not 5, where two
    // dots are meant, though 5 is near enough on the fader.
    const struct {
        const char* name;
        TSModul* module;
        TPoint apart, moved;  // from one press to the next, and while that is held
        int32_t heldFor;
        bool opens;
    } cases[] = {
        {"a double click that slips", fader, {0, 5}, {0, -3}, 0, true},
        {"a tap and a turn", fader, {0, 0}, {0, -4}, 0, false},
        {"a tap and a careful turn", fader, {0, 0}, {0, -1}, 600, false},
        {"a double click on a table", table, {1, 0}, {0, 0}, 0, true},
        {"two dots side by side", table, {5, 0}, {0, 0}, 0, false},
    };
    for (const auto& [name, module, apart, moved, heldFor, opens] : cases) {
        // Keeps the first click of a row from pairing with the last one of the row before.
        program.Tick(30);
        const TPoint first = program.Find(module), second = first + apart;
        program.display.Click(first);
        program.display.Press(second);
        program.display.Tick(heldFor);
        program.display.Move(second + moved);
        program.display.Release(second + moved);
        program.Tick();
        EXPECT_EQ(program.FindWindow("Properties") != nullptr, opens) << name;
        // The command toggles, so it is chosen only while the window is open. Left open, the
        // window would count as opened by the next row.
        if (program.FindWindow("Properties")) program.Choose(Command::kToggleProperties);
    }
}

TEST_F(PanelControlsThreads, AnInstrumentThatIsDroppedOnAListGoesToThePanelBehindIt) {
    TSModul* list = Insert(ModuleType::kList);
    GetPanelRecord(*list, 1).SetStyle(SwitchStyle::kList);
    program.Tick();
    const int32_t count = program.Root()->mNumChildren;
    program.display.DropFiles(program.Find(list), {BuiltFile("Library/Instruments/Mixer.ism")});
    program.Tick();
    EXPECT_EQ(program.Root()->mNumChildren, count + 1);
}

TEST_F(PanelControlsThreads, ADroppedSoundIsUnsavedWorkAndIsThereWhenTheDocumentIsOpenedAgain) {
    constexpr int32_t kFrames = 441;
    TAudioFile::Save(folder.Path("Tone.wav"), *MediaPatch::ToBuffer(MediaPatch::Tone(441, kFrames)));
    for (const int32_t type : {ModuleType::kAudioTable, ModuleType::kEventTable, ModuleType::kSampler,
                               ModuleType::kSampleLookup, ModuleType::kMonoTape}) {
        program.StartAnew();
        TSModul* module = Insert(type);
        // The insertion is a change too. It is marked as saved, so that the drop alone can make
        // the document modified.
        program.MarkSaved();
        program.display.DropFiles(program.Find(module), {folder.native + "/Tone.wav"});
        program.Tick();
        EXPECT_FALSE(program.Document().IsUnmodified()) << type;

        ASSERT_TRUE(program.SaveAndOpen(folder.Path("Dropped.ens")));
        // Opening replaces the modules, so the old pointer is void and the module is looked up by
        // its type. Where the sound lies depends on that type: in a table, a sample map or a
        // record buffer.
        module = program.instrument->FindByType(type);
        const auto frames = module->mpTable       ? static_cast<int32_t>(module->mpTable->data.size())
                            : module->mpSampleMap ? module->mpSampleMap->entries.at(0)->sample->buffer->length
                                                  : static_cast<int32_t>(module->mpRecBuffer->recordedLength);
        EXPECT_EQ(frames, kFrames) << type;
    }
}

TEST_F(PanelControlsThreads, AnXYTakesKeysAndTypedValues) {
    TSModul* xy = Insert(ModuleType::kXY);
    program.Hear(xy);
    const TPoint middle = program.Find(xy);
    program.Click(middle);
    const int32_t position = xy->GetValuePositionY();
    program.Key(platform::kPageUp);
    EXPECT_EQ(xy->GetValuePositionY(), position + 10);
    // The double click, 40 to the right of the middle and 70 above it, opens a field for the Y
    // value, and Enter takes over what was typed.
    program.DoubleClick(middle + TPoint{40, -70});
    program.Type("1");
    program.Key(platform::kEnter);
    EXPECT_EQ(xy->GetValueY(), 1);
}

// And all that has heard it go down hears it come up, whoever lifts it.
TEST_F(PanelControlsThreads, AButtonComesUpWithTheLastThatHoldsIt) {
    constexpr int32_t kGate = 2, kNumber = 60;
    enum Holder { kController, kMouse, kKey, kNetwork, kOther };
    // A message to leader passes through between to button, so kOther holds the button from two
    // links away. The other holders act on the button itself.
    TSModul *const leader = Insert(ModuleType::kButton), *const between = Insert(ModuleType::kButton),
                   *const button = Insert(ModuleType::kButton);
    program.Hear(button);
    button->SetName("Light");
    button->SetMode(kGate);
    button->SetMidiRemote(true);
    button->SetNoteNumber(kNumber);
    OscPeer desk, lights;
    TOSCPortManager& osc = *program.Document().mOscManager;
    osc.mLocalPort = 0;
    ASSERT_TRUE(StartOsc(*program.Document().mEnsCom));
    for (TSModul* other : {leader, between}) other->SetMode(kGate);
    program.History().Execute(new ConnectOscSourceCommand(leader, "/other"));
    ConnectParams(leader->mpParamX, between->mpParamX, true);
    ConnectParams(between->mpParamX, button->mpParamX, true);
    program.History().Execute(new ConnectOscSourceCommand(button, "/touch"));
    program.History().Execute(new ConnectOscTargetCommand(button, osc.mTargets.Set("Lights", lights.Address())));
    const TPoint middle = program.Find(button);
    // Presses or lifts the button by way of one holder. The network sends 1 or 0; key and
    // controller send 100 or 0, and a note-on of 0 counts as the release. Tick and Listen then let
    // both the windows and the sound take the change in before a value is read.
    const auto hold = [&](Holder holder, bool down) {
        if (holder == kMouse)
            down ? program.display.Press(middle) : program.display.Release(middle);
        else if (holder == kNetwork)
            desk.Send(osc, OscBytes("/touch", {down * 1.0f}));
        else if (holder == kOther)
            desk.Send(osc, OscBytes("/other", {down * 1.0f}));
        else
            program.Document().DispatchMidiIn(0, holder == kKey ? kMidiNoteOn : kMidiController, 0, kNumber,
                                              down ? 100 : 0, kGuiContext);
        program.Tick();
        program.Listen();
    };
    const auto value = [&] {
        const EngineHold engine(program.Document());
        return button->mpParamX->value;
    };
    // Key and controller don't meet in a pair, because the button has one remote type at a time,
    // which is set at the top of the inner loop. A pair runs in both orders, so either holder is
    // once the first to go down and the first to come up.
    for (const auto& [first, second] : {std::pair(kMouse, kKey),
                                        {kMouse, kController},
                                        {kNetwork, kMouse},
                                        {kNetwork, kKey},
                                        {kNetwork, kController},
                                        {kOther, kMouse},
                                        {kOther, kKey},
                                        {kOther, kNetwork}})
        for (const auto& [one, other] : {std::pair(first, second), {second, first}}) {
            button->SetRemoteType(first == kKey || second == kKey ? TSModul::kNoteRemote : TSModul::kControllerRemote);
            // Reads off what earlier rounds have sent, so that the check at the end is about this
            // round.
            lights.Heard();
            hold(one, true);
            hold(other, true);
            hold(one, false);
            EXPECT_GT(value(), 0) << one << other;
            hold(other, false);
            EXPECT_EQ(value(), 0) << one << other;
            EXPECT_THAT(lights.Heard(), testing::EndsWith("/Light 0")) << one << other;
        }
    // With the link cut, no release from leader can reach the button, so the cut itself has to
    // lift it.
    hold(kOther, true);
    DisconnectParams(leader->mpParamX, between->mpParamX, false);
    EXPECT_EQ(value(), 0) << "It isn't told when the other comes up.";
    hold(kNetwork, true);
    // Takes back the last two commands: first the target Lights, then the source /touch, through
    // which the release would have come.
    program.History().Undo();
    program.History().Undo();
    EXPECT_EQ(value(), 0) << "No message will lift it.";
    osc.Stop();
}

// Both ends of a tap mostly lie in one block, and two fast taps are a double click.
TEST_F(PanelControlsThreads, ATriggerHearsEveryTap) {
    constexpr int32_t kGate = 2, kTaps = 5;
    // The number is the output that carries the gate: 0 at the button, 2 at the XY and 4 at the
    // mouse area.
    for (const auto& [type, output] :
         {std::pair(ModuleType::kButton, 0), {ModuleType::kXY, 2}, {ModuleType::kMouseArea, 4}}) {
        program.StartAnew();
        TSModul* const control = Insert(type);
        TestDocument document(program.Document());
        TSModul *const trigger = document.Add(ModuleType::kAudioToEventTrig, program.instrument),
                       *const counter = document.Add(ModuleType::kCounter, program.instrument),
                       *const level = document.Add(ModuleType::kConstant, program.instrument);
        control->SetMode(kGate);
        level->SetRangeMin(1);
        document.Wire(control, output, trigger, 0);
        document.Wire(level, 0, trigger, 1);
        document.Wire(trigger, 0, counter, 1);
        program.Hear(counter);
        // Five double clicks are ten taps, and the test doesn't listen until they are over. A
        // trigger that saw just one value of the gate per block would lose taps, and the counter
        // would stay below 2 * 5 = 10.
        for (int32_t i = 0; i < kTaps; ++i) program.DoubleClick(program.Find(control));
        program.Listen();
        const EngineHold hold(program.Document());
        EXPECT_EQ(counter->GetOutputValue(0, 0), 2 * kTaps) << type;
    }
}

TEST_F(PanelControlsThreads, AHeaderShowsItsConnectionsAndSwitchesPanels) {
    TSModul* knob = Insert(ModuleType::kKnob);
    PanelsetStore& sets = *program.Document().mPanelsetStore;
    // A set that has just been stored and recalled matches the panel. IsDirty therefore starts as
    // false, and the click below is what turns it true.
    const int32_t set = sets.CreatePanelset("A");
    sets.StorePanelset(set);
    sets.RecallPanelset(set);
    program.Tick();
    ASSERT_FALSE(sets.IsDirty());
    InstrView& view = *static_cast<InstrView*>(program.instrument->mpCtrlData->GetViewData(1)->mpView);
    const ZA::PVX::Form* header = nullptr;
    // Modules show up as CtrlView, which is a sub-form control too. The header is the sub-form
    // control that is no CtrlView; if there were several, the last would be taken.
    for (ZA::PVX::Control* control : view.GetSubForm()->GetControls())
        if (const auto* holder = dynamic_cast<ZA::PVX::SubFormControl*>(control);
            holder && !dynamic_cast<CtrlView*>(control))
            header = holder->GetSubForm();
    ASSERT_TRUE(header);
    EXPECT_TRUE(header->GetControl(InstrHeaderForm::kExternalIn)->IsEnabled());
    EXPECT_FALSE(header->GetControl(InstrHeaderForm::kInternalIn)->IsEnabled());

    // The knob has no place on panel B, so its view goes away. The set was stored with the other
    // panel showing, so the switch makes it dirty.
    program.Click(header->GetControl(InstrHeaderForm::kPanelB));
    EXPECT_FALSE(knob->mpCtrlData->GetViewData(1)->mpView);
    EXPECT_TRUE(sets.IsDirty());
}

}  // namespace
