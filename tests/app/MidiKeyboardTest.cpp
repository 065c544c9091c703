// MIDI as a keyboard sends it: bytes at a port, heard from the sound card.
#include <gtest/gtest.h>

#include "app/properties/PropertiesProgram.h"
#include "engine/AudioEngine.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "support/TestMidi.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"

namespace {

class MidiKeyboardThreads : public testing::Test {
protected:
    MidiKeyboardThreads() { program.Hear(program.Insert(ModuleType::kGate)); }

    void Send(const std::vector<uint8_t>& bytes) { midi.Arrive(0, bytes, platform::MicroTicks() - 50'000); }
    bool Sounds() { return program.Listen() > 0.01; }

    TestMidi midi;
    PropertiesProgram program;
};

}  // namespace

TEST_F(MidiKeyboardThreads, KeysAndPedalsHoldANote) {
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
    program.display.Then([this] {
        Send({0x80, 60, 0});
        program.Tick(3);
        program.display.Key(platform::kEscape);
    });
    ASSERT_TRUE(program.Choose(Command::kShowAudioMidiSettings));
    EXPECT_FALSE(Sounds());
}

TEST_F(MidiKeyboardThreads, PressureReachesTheVoicesOfASlave) {
    TSModul* const slave = program.Insert(ModuleType::kInstrument, program.Root());
    TSModul* const pressure = program.Insert(ModuleType::kPolyAftertouch, slave);
    program.Hear(pressure);
    slave->mpInstr->mVoicesSlave->SetMaster(program.instrument->mpInstr, true);
    Send({0x90, 60, 100});
    Send({0xA0, 60, 127});
    program.Listen();
    EXPECT_EQ(pressure->GetOutputValue(program.instrument->mpInstr->GetLatestVoice(), 0), 1);
}

TEST_F(MidiKeyboardThreads, TheSongGoesOnWhereTheSequencerSays) {
    AudioEngine& engine = *program.Document().mAudioEngine;
    engine.SetExternalSync(true);
    Send({0xF2, 16, 1});  // 144 sixteenths
    Send({0xFB});
    program.Listen();
    EXPECT_TRUE(engine.mClockRunning);
    EXPECT_GE(engine.mSongPosition, 144 * 6);
    EXPECT_LT(engine.mSongPosition, 144 * 6 + 24);

    program.App().SuspendAudio();
    for (int32_t tick = 0; tick < 60; ++tick) Send({0xF8});
    program.Listen();
    program.App().ResumeAudio();
    program.Listen();
    EXPECT_GE(engine.mSongPosition, 144 * 6 + 60);
    Send({0xFC});
    program.Listen();
    EXPECT_FALSE(engine.mClockRunning);
}
