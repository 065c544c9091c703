// Links between controls, OSC links, and what instruments hand on to each other, made on their pages.

#include <gtest/gtest.h>

#include "app/properties/PropertiesProgram.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/OscReceiveHandler.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "pvx/lists/ListControl2.h"
#include "resources/FormIds.h"
#include "support/TestMidi.h"
#include "support/sound/OscPeer.h"
#include "views/Command.h"

// PropertiesProgram is a base class, so its helpers and the running program are at hand as
// members, fresh for each test.
class ConnectionPagesThreads : public testing::Test, public PropertiesProgram {
protected:
    // The two unnumbered ids count on from kSource: kOscSource is 12 and kOscTarget 13.
    enum LinksId : int32_t { kList = 2, kDelete = 8, kTarget = 9, kSource = 11, kOscSource, kOscTarget, kPath = 18 };

    void ShowLinks(TSModul* module) { Show(module, Tab::kConnections); }
    ZA::PVX::ListControl2& List() { return *FindControl<ZA::PVX::ListControl2>(FormId::kConnections, kList); }
    // Puts the rows together as "direction name;", which covers their order as well; no links give
    // an empty string.
    std::string Links() {
        std::string text;
        for (int32_t row = 0; row < List().GetRowCount(); ++row)
            text += List().GetCellText(row, 0) + " " + List().GetCellText(row, 1) + ";";
        return text;
    }
    // Sets the value as if from the interface, then runs the sound so that links and OSC can pass
    // it on before the test reads the other end.
    void Move(TSModul* control, float value) {
        control->mpParamX->SetValue(kGuiContext, value, TSrcVar::kToAll);
        Listen();
    }
};

TEST_F(ConnectionPagesThreads, TwoClicksLinkControlsUntilTheLinkIsDeleted) {
    constexpr int32_t kTargetY = 41;
    TSModul *knob = Insert(ModuleType::kFader), *pad = Insert(ModuleType::kXY, Insert(ModuleType::kMacro));
    instrument->SetName("Lead");
    pad->mpParent->SetName("Box");
    pad->SetName("Pad");
    ShowLinks(knob);
    // The first click marks the knob as source on its own page; the second, on the pad's page,
    // completes the link to the Y axis.
    Press(FormId::kConnections, kSource);
    ShowLinks(pad);
    Press(FormId::kConnectionsXy, kTargetY);
    Move(knob, 1);
    EXPECT_EQ(pad->mpParamY->value, 1);

    ShowLinks(knob);
    EXPECT_EQ(Read(FormId::kConnections, kSource), "0");
    EXPECT_EQ(Links(), "To Pad Y;");
    // A press that deletes nothing must not leave an empty undo step behind.
    const int32_t steps = History().mGroupCount;
    Press(FormId::kConnections, kDelete);
    EXPECT_EQ(History().mGroupCount, steps) << "with nothing selected";
    List().SelectRow(0, true, true);
    // Turning the knob updates its page, and the selected row has to survive that; the path is
    // read to prove it.
    Drag(Find(knob), Find(knob) + TPoint{0, 20});
    // Puts the knob and the pad back at 1, so that moving the knob to 0 after the deletion would
    // show if the link were still working.
    Move(knob, 1);
    EXPECT_EQ(Read(FormId::kConnections, kPath), "Lead : Box : Pad") << "also once the knob was turned";
    // Time passes so that this press and the earlier one on the same button don't make a double
    // click.
    Tick(15);
    Press(FormId::kConnections, kDelete);
    EXPECT_EQ(Links(), "");
    Move(knob, 0);
    EXPECT_EQ(pad->mpParamY->value, 1);
    Choose(Command::kUndo);
    EXPECT_EQ(Links(), "To Pad Y;");
}

TEST_F(ConnectionPagesThreads, AControlSendsAndFollowsOsc) {
    TSModul* const knob = Insert(ModuleType::kFader);
    knob->SetName("Cut");
    Hear(knob);
    ShowLinks(knob);
    EXPECT_EQ(Read(FormId::kConnections, kOscSource), "disabled");

    OscPeer desk;
    TOSCPortManager& osc = *Document().mOscManager;
    osc.mLocalPort = 0;
    ASSERT_TRUE(StartOsc(*Document().mEnsCom));
    // OSC was started behind the page's back, so the page is told to read its state again.
    App().RefreshProperties(nullptr);
    EXPECT_EQ(Read(FormId::kConnections, kOscTarget), "no Osc Target");
    osc.mTargets.Set("Desk", desk.Address());
    const int32_t steps = History().mGroupCount;
    // Picking the same target and source a second time must change nothing: two undo steps in
    // total, not four, and no double rows.
    for (int32_t time = 0; time < 2; ++time) {
        Pick(FormId::kConnections, kOscTarget, "Desk");
        Pick(FormId::kConnections, kOscSource, "/Cut");
    }
    EXPECT_EQ(History().mGroupCount, steps + 2);
    EXPECT_EQ(Links(), "To OSC Desk;From OSC /Cut;");
    Move(knob, 1);
    EXPECT_EQ(DescribeOsc(desk.Receive().bytes), "/Cut 1");
    // The knob stands at 1 from the move before, so a value of 0 can only have come from the desk.
    desk.Send(osc, OscBytes("/Cut", {0}));
    Listen();
    EXPECT_EQ(knob->mpParamX->value, 0);

    // Both rows are selected together; one press deletes both links and one Undo brings both back.
    for (const int32_t row : {0, 1}) List().SelectRow(row, true, true);
    Press(FormId::kConnections, kDelete);
    EXPECT_EQ(Links(), "");
    Choose(Command::kUndo);
    EXPECT_EQ(Links(), "To OSC Desk;From OSC /Cut;");
}

TEST_F(ConnectionPagesThreads, AnInstrumentIsPlayedOverOsc) {
    constexpr int32_t kForm = FormId::kConnectionsInstrument, kSourceMenu = 23, kTargetMenu = 28, kLinks = 56;
    Hear(Insert(ModuleType::kGate));
    OscPeer desk;
    TOSCPortManager& osc = *Document().mOscManager;
    osc.mLocalPort = 0;
    ASSERT_TRUE(StartOsc(*Document().mEnsCom));
    osc.mTargets.Set("Desk", desk.Address());
    const std::string note = OscBytes("/Keys", {kMidiNoteOn, 60, 1});
    // Sent before any link exists: it must stay silent, but it makes "/Keys" known to the program,
    // so that the menu can offer it below.
    desk.Send(osc, note);
    EXPECT_EQ(Listen(), 0);
    Tick(15);
    ShowLinks(instrument);
    Pick(kForm, kSourceMenu, "/Keys");
    Pick(kForm, kTargetMenu, "Desk");
    EXPECT_EQ(FindControl<ZA::PVX::ListControl2>(kForm, kLinks)->GetRowCount(), 2);
    desk.Send(osc, note);
    EXPECT_GT(Listen(), 0.01);
    // The release arrives while the sound is suspended. It must still take effect on resuming, or
    // the note would hang.
    App().SuspendAudio();
    desk.Send(osc, OscBytes("/Keys", {kMidiNoteOff, 60, 0}));
    App().ResumeAudio();
    EXPECT_LT(Listen(), 0.01) << "the key came up while nothing was played";
}

TEST(MidiDeviceChoiceThreads, AnInstrumentHearsItsOwnDeviceAndTheComputersKeys) {
    constexpr int32_t kForm = FormId::kConnectionsInstrument, kDevice = 22;
    // Declared before the program so that the devices exist when it starts and outlast it. A
    // fixture derived from PropertiesProgram would start the program first.
    TestMidi midi;
    PropertiesProgram program;
    program.Hear(program.Insert(ModuleType::kGate));
    program.Show(program.instrument, PropertiesProgram::Tab::kConnections);
    program.Pick(kForm, kDevice, "Keys 2");
    // While the sound is off the menu shows that instead of the device, but the choice is kept and
    // returns with the sound.
    program.Choose(Command::kToggleAudio);
    EXPECT_EQ(program.Read(kForm, kDevice), "Audio Off");
    program.Choose(Command::kToggleAudio);
    EXPECT_EQ(program.Read(kForm, kDevice), "Keys 2");
    program.App().SuspendAudio();  // as an overload does
    program.Tick();
    EXPECT_EQ(program.Read(kForm, kDevice), "Audio Off");
    program.App().ResumeAudio();
    program.CancelNextDialog();
    program.Choose(Command::kShowAudioMidiSettings);
    EXPECT_EQ(program.Read(kForm, kDevice), "Keys 2");
    // Plays note 60 on one port and tells whether it sounded. The time stamps lie 50,000
    // microseconds back so that the events are already due. The release and the second Listen end
    // the note before the next call.
    const auto hears = [&](int32_t port) {
        midi.Arrive(port, {0x90, 60, 100}, platform::MicroTicks() - 50'000);
        const bool heard = program.Listen() > 0.01;
        midi.Arrive(port, {0x80, 60, 0}, platform::MicroTicks() - 50'000);
        program.Listen();
        return heard;
    };
    EXPECT_FALSE(hears(0));
    EXPECT_TRUE(hears(1));
    program.Choose(Command::kUndo);
    EXPECT_EQ(program.Read(kForm, kDevice), "All");
    EXPECT_TRUE(hears(0));

    // Brings back the choice of "Keys 2", which shuts out port 0, and shows that the computer's
    // own keys still play the instrument.
    program.Choose(Command::kRedo);
    program.display.KeyDown('Q');
    EXPECT_GT(program.Listen(), 0.01);
}

TEST_F(ConnectionPagesThreads, AVoiceSlaveFollowsItsMasterInTheSameStep) {
    constexpr int32_t kVoices = 46, kMaster = 66, kSustainOn = 24, kSustain = 17, kChannel = 42;
    TSModul* const slave = Insert(ModuleType::kInstrument, Root());
    instrument->SetName("Lead");
    slave->SetName("Echo");
    Show(slave, Tab::kFunction);
    Pick(FormId::kFunctionInstrument, kMaster, "Lead");
    EXPECT_FALSE(FindControl(FormId::kFunctionInstrument, kVoices)->IsEnabled());

    Show(instrument, Tab::kFunction);
    // Pick throws when the menu has no such entry; offering the slave as master would let the two
    // follow each other in a circle.
    EXPECT_ANY_THROW(Pick(FormId::kFunctionInstrument, kMaster, "Echo")) << "its own slave isn't offered";
    const int32_t voices = slave->mpInstr->GetVoices();
    Enter(FormId::kFunctionInstrument, kVoices, "13");
    EXPECT_EQ(slave->mpInstr->GetVoices(), 13);
    // One Undo restores the slave as well, so its change belongs to the master's step.
    Choose(Command::kUndo);
    EXPECT_EQ(slave->mpInstr->GetVoices(), voices);

    ShowLinks(instrument);
    // Channels are shown from 1 and stored from 0, so 5 becomes 4. Both "0" and "Omni" are stored
    // as -1.
    for (const char* omni : {"0", "Omni"}) {
        Enter(FormId::kConnectionsInstrument, kChannel, "5");
        EXPECT_EQ(slave->mpInstr->mReceiveChannel, 4);
        Enter(FormId::kConnectionsInstrument, kChannel, omni);
        EXPECT_EQ(Read(FormId::kConnectionsInstrument, kChannel), "Omni");
        EXPECT_EQ(slave->mpInstr->mReceiveChannel, -1);
    }
    Press(FormId::kConnectionsInstrument, kSustainOn);
    // Switched off, the controller number is kept as its complement: ~64 is -65, which is negative
    // and so marks it as off, and a second complement gives 64 back.
    EXPECT_EQ(slave->mpInstr->mSustainCtrl, ~64);
    Tick(15);
    Press(FormId::kConnectionsInstrument, kSustainOn);
    EXPECT_EQ(Read(FormId::kConnectionsInstrument, kSustain), " 64");
}
