// MIDI as a keyboard sends it: bytes at a port, heard from the sound card.
#include <gmock/gmock.h>

#include "ab/DeviceBridge.h"
#include "app/KalvoroAudioBridge.h"
#include "app/properties/PropertiesProgram.h"
#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/OscLinkCommands.h"
#include "support/TestMidi.h"
#include "support/sound/OscPeer.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"

namespace {

// A port and a whole program with one gate module that the sound card hears. The members are made
// in the order in which they stand, so the gate comes last: it is inserted into the program.
class MidiKeyboardThreads : public testing::Test {
protected:
    MidiKeyboardThreads() : gate(program.Insert(ModuleType::kGate)) { program.Hear(gate); }

    // The stamp lies 50,000 microseconds, that is 50 ms, before now, so no message carries a time
    // that is still to come.
    void Send(const std::vector<uint8_t>& bytes) { midi.Arrive(0, bytes, platform::MicroTicks() - 50'000); }
    bool Sounds() { return program.Listen() > 0.01; }

    TestMidi midi;
    PropertiesProgram program;
    TSModul* const gate;
};

}  // namespace

TEST_F(MidiKeyboardThreads, KeysAndPedalsHoldANote) {
    // The rows build on each other. Controller 64 is the sustain pedal, which holds a note after
    // its key has come up; 66 is the sostenuto pedal, which holds just the keys that are down when
    // it goes down. Row 7, counted from 0, ends the note by a note-on of velocity 0, which MIDI
    // takes as a note-off. Row 14 is a reset with the sustain pedal still down: if the pedal were
    // remembered, note 62 would go on sounding in row 16.
    const struct {
        std::vector<uint8_t> bytes;
        bool sounds;
    } steps[] = {
        {{0x90, 60, 100}, true},
        {{0xB0, 64, 127}, true},
        {{0x80, 60, 0}, true},
        {{0xB0, 64, 0}, false},
        {{0x90, 60, 100}, true},
        {{0xB0, 66, 127}, true},
        {{0xB0, 66, 0}, true},
        {{0x90, 60, 0}, false},
        {{0x90, 60, 100}, true},
        {{0xB0, 66, 127}, true},
        {{0x80, 60, 64}, true},
        {{0xB0, 66, 0}, false},
        {{0x90, 60, 100}, true},
        {{0xB0, 64, 127}, true},
        {{0xFF}, false},  // the keyboard is pulled out, and comes
                          // back
        {{0x90, 62, 100}, true},
        {{0x80, 62, 0}, false},
    };
    for (const auto& step : steps) {
        Send(step.bytes);
        EXPECT_EQ(Sounds(), step.sounds) << "step " << &step - steps;
    }
}

TEST_F(MidiKeyboardThreads, ANoteEndsThoughItsKeyComesUpInTheAudioSettings) {
    Send({0x90, 60, 100});
    EXPECT_TRUE(Sounds());
    // Queued first, because Choose returns only after Escape has closed the settings. The key thus
    // comes up while the dialog is open.
    program.display.Then([this] {
        Send({0x80, 60, 0});
        program.Tick(3);
        program.display.Key(platform::kEscape);
    });
    ASSERT_TRUE(program.Choose(Command::kShowAudioMidiSettings));
    EXPECT_FALSE(Sounds());
}

// No block follows that could take them along.
TEST_F(MidiKeyboardThreads, GearAndNetworkHearTheirNotesEndWhenTheSoundDoes) {
    TInstr& player = *program.instrument->mpInstr;
    player.mAllMidiInPorts = player.mAllMidiOutPorts = 0;
    player.mMidiInPort = 0;
    player.mMidiOutPort = 1;
    ZA::AB::DeviceBridge& bridge = *program.App().mpAudioBridge->GetBridge();
    const int32_t open[] = {0, 1};
    bridge.SetMidiPortFlags(bridge.GetMidiDevice(), open, 2, true);
    TSModul* const note = program.Insert(ModuleType::kNoteOut);
    note->mAlwaysActive = true;
    note->mppInPort[1]->Connect(gate->mppOutPort[0], true);
    OscPeer desk;
    TOSCPortManager& osc = *program.Document().mOscManager;
    OscTarget* const target = osc.mTargets.Set("Desk", desk.Address());
    program.History().Execute(new ConnectOscTargetCommand(program.instrument, target));

    // Where endsGearToo is false, just the network is cut, and the gear keeps its note until the
    // key-up at the end of the round. StartAnew has to stay last, since osc and target belong to
    // the document that it replaces.
    const struct {
        std::function<void()> end;
        bool endsGearToo = true;
    } ends[] = {
        {[&] { program.Choose(Command::kToggleAudio); }},
        {[&] {
            program.display.Then([this] { program.display.Key(platform::kEscape); });
            program.Choose(Command::kShowAudioMidiSettings);
        }},
        {[&] { program.Document().ReduceVoicesAfterOverload(); }},  // none is left to take
        {[&] {
             program.History().Execute(new DisconnectOscTargetCommand(program.instrument, target));
             program.Choose(Command::kUndo);
             program.Listen();
         },
         false},
        {[&] { osc.Stop(); }, false},
        {[&] { program.StartAnew(); }},
    };
    for (const auto& row : ends) {
        SCOPED_TRACE(&row - ends);
        // The row before may have stopped the sound or the OSC port, so both are started again.
        // Local port 0 lets the system pick a free one.
        if (!program.App().IsAudioRunning()) program.Choose(Command::kToggleAudio);
        osc.mLocalPort = 0;
        ASSERT_TRUE(osc.start());
        Send({0x90, 60, 100});
        EXPECT_TRUE(Sounds());
        EXPECT_EQ(midi.CountSounding(), 1u);
        // The velocity is sent as a fraction: 100 / 127 = 0.787402.
        EXPECT_THAT(desk.Heard(), testing::EndsWith(" 1 0 0.787402"));
        row.end();
        EXPECT_THAT(desk.Heard(), testing::EndsWith(" 0 0 0"));
        EXPECT_EQ(midi.CountSounding(), row.endsGearToo ? 0u : 1u);
        Send({0x80, 60, 0});
    }
}

TEST_F(MidiKeyboardThreads, PressureReachesTheVoicesOfASlave) {
    TSModul* const slave = program.Insert(ModuleType::kInstrument, program.Root());
    TSModul* const pressure = program.Insert(ModuleType::kPolyAftertouch, slave);
    program.Hear(pressure);
    slave->mpInstr->mVoicesSlave->SetMaster(program.instrument->mpInstr, true);
    Send({0x90, 60, 100});
    Send({0xA0, 60, 127});
    program.Listen();
    // The voice number is asked of the master, whose voices the slave follows. Pressure 127 of 127
    // reads as 1.
    EXPECT_EQ(pressure->GetOutputValue(program.instrument->mpInstr->GetMasterVoices().GetLatest(), 0), 1);
}

TEST_F(MidiKeyboardThreads, TheSongGoesOnWhereTheSequencerSays) {
    AudioEngine& engine = *program.Document().mAudioEngine;
    const auto position = [&] {
        const EngineHold hold(program.Document());
        return engine.mClockRunning ? engine.mSongPosition : -1;
    };
    engine.SetExternalSync(true);
    // The low seven bits come first: 16 + 1 * 128 = 144. A sixteenth is six MIDI clocks, so 0xFB
    // goes on from clock 864.
    Send({0xF2, 16, 1});  // 144 sixteenths
    Send({0xFB});
    program.Listen();
    EXPECT_THAT(position(), testing::AllOf(testing::Ge(144 * 6), testing::Lt(144 * 6 + 24)));

    program.App().SuspendAudio();
    // Clocks that arrive while the sound is suspended still count, so the position is at least 864
    // + 60 = 924 afterwards.
    for (int32_t tick = 0; tick < 60; ++tick) Send({0xF8});
    program.Listen();
    program.App().ResumeAudio();
    program.Listen();
    EXPECT_GE(position(), 144 * 6 + 60);
    Send({0xFC});
    program.Listen();
    EXPECT_EQ(position(), -1);
}
