// A drum machine whose MIDI clock the song follows.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/MuteCommands.h"
#include "model/instruments/MidiKind.h"
#include "support/sound/TestDocument.h"

namespace {

// Plays the sound up to the moment of a tick, sends the tick, and compares the song with an ideal
// machine. due is where the next tick should come, played how far the sound has got, sent the
// number of the next tick. A test that plays doc by itself between ticks must add those samples to
// played, and one that moves the song must set sent, or the error is measured against the wrong
// place.
struct DrumMachine {
    DrumMachine() {
        doc.Add("Audio Out");
        doc.ensemble.UpdateModulesFull();
        engine.SetExternalSync(true);
        doc.host.hasAudioThread = true;
        doc.Play(44100);
    }
    // The low half of the status goes on beside kMidiSystem: 0xF8, a clock tick, becomes 8, and
    // 0xFA, a start, becomes 10. The data is split into bytes, 500 into 244 and 1. With 0xF8 the
    // tests below use it for a number of ticks that come at once.
    void Send(int32_t status, int32_t data = 0) {
        engine.mSampleIndex = 0;  // of the next block
        doc.ensemble.DispatchMidiIn(0, kMidiSystem, status & 15, data & 255, data >> 8, kAudioContext);
    }
    // Ticks on, and notes how far the song is from the beat and what tempo it shows.
    void Play(int32_t ticks, double bpm, double jitter = 0) {
        // Samples from tick to tick, with 24 ticks a beat: at 120 beats per minute 2646000 / 2880
        // = 918.75.
        const double length = 44100 * 60 / (bpm * 24);
        // Begun anew, so worst, slowest and fastest tell of the last call alone, and a test can
        // leave out a stretch in which the song may still be off.
        worst = 0;
        slowest = fastest = static_cast<float>(bpm);
        for (int32_t i = 0; i < ticks; ++i) {
            // jitter is the standard deviation in milliseconds: 0.5 gives 22.05 samples. The
            // generator has its default seed, so a run can be repeated.
            const double late = jitter / 1000 * 44100 * std::normal_distribution()(random);
            // The fraction is cut off here but stays in due, so it doesn't add up: ticks due at
            // 100, 1018.75 and 1937.5 make 100, 918 and 919 frames. A tick that jitter puts before
            // what has been played is sent at once, without a block.
            const auto frames = static_cast<int32_t>(due + late - played);
            if (frames > 0) doc.Play(frames);
            played += std::max(frames, 0);
            Send(0xF8);
            // The song should be at tick sent when the sound is at due, so the way still left to
            // due is added first. The ticks are then turned into samples and, with 44.1 a
            // millisecond, into time: a tenth of a tick at 120 is 91.875 samples, or about 2.1 ms.
            const double error =
                (engine.mClockPosition + engine.mClockFraction + (due - played) / length - sent) * length / 44.1;
            worst = std::max(worst, std::fabs(error));
            ++sent;
            due += length;
            slowest = std::min(slowest, engine.mTempo);
            fastest = std::max(fastest, engine.mTempo);
        }
    }

    TestDocument doc;
    AudioEngine& engine = *doc.ensemble.mAudioEngine;
    std::mt19937 random;
    double due = 100, played = 0, sent = 0;  // samples, and ticks
    double worst = 0;                        // milliseconds
    float slowest = 0, fastest = 0;          // beats per minute
};

}  // namespace

// Some machines send their clock also while they don't play, and the song may run already.
TEST(ExternalClock, TheFirstBeatsAreInTimeWhateverTheTempoWas) {
    const struct {
        double bpm;
        int32_t ticksBefore = 0;
        bool runs = false;
    } machines[] = {{50}, {90}, {128}, {174}, {240}, {50, 12}, {240, 12}, {50, 12, true}, {240, 12, true}};
    for (const auto& [bpm, ticksBefore, runs] : machines) {
        SCOPED_TRACE(ticksBefore + runs);
        DrumMachine machine;
        if (runs) machine.engine.ClockStart(true, kGuiContext);
        machine.doc.Play(44100);
        machine.Play(ticksBefore, bpm);
        machine.sent = 0;
        machine.Send(0xFA);
        machine.Play(1, bpm);
        // A tick lasts 110250 / bpm samples, so this is about nine tenths of one: 2000 of 2205 at
        // 50. The song has then had one tick, and whatever its tempo was, it mustn't be more than
        // half a tick past the place of the second.
        const auto untilNext = static_cast<int32_t>(100'000 / bpm);  // nearly
        machine.doc.Play(untilNext);
        machine.played += untilNext;
        EXPECT_LT(machine.engine.mClockPosition + machine.engine.mClockFraction, 1.5) << bpm;
        machine.Play(3 * 24, bpm, 0.5);
        EXPECT_LT(machine.worst, 8) << bpm;
        machine.Play(20 * 24, bpm, 3);
        // Both begin at bpm itself, so a tempo that is steady but a tenth off fails too.
        EXPECT_LT(machine.fastest - machine.slowest, bpm / 10) << bpm;
    }
}

TEST(ExternalClock, TheSongIsInTimeToItsEnd) {
    DrumMachine machine;
    machine.Send(0xFA);
    machine.Play(3 * 120 * 24, 120);  // three minutes
    EXPECT_LT(machine.worst, 0.5);
}

// The sound rests, the machine plays on: 60 ticks, or less than a beat.
TEST(ExternalClock, TheSongMovesOnWhileNothingIsPlayed) {
    for (const int32_t missed : {60, 7}) {
        DrumMachine machine;
        machine.Send(0xFA);
        machine.Play(4 * 24, 120);
        machine.Send(0xF8, missed);
        machine.sent += missed;
        machine.due += 400;  // the pause ended between two ticks
        machine.Play(4 * 24, 120);
        // While the song catches up it may be up to 25 ms off. After that another beat is measured
        // by itself, with a limit of 2 ms and a tempo that moves by less than 5.
        EXPECT_LT(machine.worst, 25) << missed;
        machine.Play(24, 120);
        EXPECT_LT(machine.worst, 2) << missed;
        EXPECT_LT(machine.fastest - machine.slowest, 5) << missed;
    }
}

TEST(ExternalClock, SequencersStayInStepWithTheSong) {
    DrumMachine machine;
    machine.doc.host.hasAudioThread = false;
    TSModul *const startStop = machine.doc.Add(ModuleType::kStartStop),
                   *const pulse = machine.doc.Add(ModuleType::kSyncPulse),
                   *const sequencer = machine.doc.Add(ModuleType::kSequencer6),
                   *const clock = machine.doc.Add(ModuleType::kClock), *const loop = machine.doc.Add("Beat Loop"),
                   *const divider = machine.doc.Add(ModuleType::kEventDivider),
                   *const divided = machine.doc.Add(ModuleType::kSequencer6), *const out = machine.doc.Add("Audio Out"),
                   *const out2 = machine.doc.Add("Audio Out");
    pulse->mSyncA = 6;
    pulse->mSyncB = 3;
    // Two sequencers get the same steps in two ways, one from the pulse, the other from the clock
    // by way of a divider that is given a six. The loop gets the clock itself.
    machine.doc.Wire(pulse, 0, sequencer, 0);
    machine.doc.Wire(startStop, 1, sequencer, 1);
    machine.doc.Wire(sequencer, 0, out, 0);
    machine.doc.Wire(clock, 0, loop, 0);
    machine.doc.Wire(startStop, 1, loop, 1);
    machine.doc.Wire(loop, 0, out, 1);
    TSModul* const four = machine.doc.Add(ModuleType::kConstant);
    four->SetRangeMin(4);
    machine.doc.Wire(four, 0, loop, 4);
    TSModul* const six = machine.doc.Add(ModuleType::kConstant);
    six->SetRangeMin(6);
    machine.doc.Wire(six, 0, divider, 0);
    machine.doc.Wire(clock, 0, divider, 2);
    machine.doc.Wire(startStop, 1, divider, 3);
    machine.doc.Wire(divider, 0, divided, 0);
    machine.doc.Wire(startStop, 1, divided, 1);
    machine.doc.Wire(divided, 0, out2, 0);
    machine.doc.host.hasAudioThread = true;
    const auto rest = [&](int32_t ticks) { machine.Send(0xF8, ticks), machine.sent += ticks; };
    // Song positions are told in sixteenths of six ticks, so 100 is tick 600.
    const auto locate = [&](int32_t sixteenths) { machine.Send(0xF2, sixteenths), machine.sent = sixteenths * 6; };
    const auto edit = [&](const std::function<void()>& change) {
        machine.doc.host.hasAudioThread = false;
        change();
        machine.doc.host.hasAudioThread = true;
    };
    const auto mute = [&](bool on) {
        edit([&] {
            for (TSModul* module : {out, out2})
                machine.doc.ensemble.mCommandManager->Execute(new SetMuteCmd(module, on));
        });
    };
    const auto start = [&] { machine.Send(0xFC), machine.Send(0xFA), machine.sent = 0; };
    // Takes four wires away and gives them back with four undos. The numbers must match, and what
    // is played meanwhile may leave nothing in the history, so mute can't be used in it.
    const auto withoutClocks = [&](const std::function<void()>& play) {
        edit([&] {
            machine.doc.Unwire(sequencer, 0), machine.doc.Unwire(loop, 0);
            machine.doc.Unwire(divider, 2), machine.doc.Unwire(divided, 0);
        });
        play();
        edit([&] {
            for (int32_t i = 0; i < 4; ++i) machine.doc.Undo();
        });
    };
    // The moves follow each other on one machine, so a move begins with the state that the one
    // before has left, and their order is part of the test. begin is the tick from which the steps
    // are expected to count: in the last move, where the start falls into a rest of 50 ticks, that
    // is 96, four beats on.
    const struct {
        const char* name;
        std::function<void()> move;
        int32_t begin = 0;
    } moves[] = {
        {"off until it plays, but for one step",
         [&] {
             mute(true), machine.Send(0xFA), machine.Play(7, 120), locate(0), machine.Play(31, 120), mute(false),
                 machine.Play(6, 120), mute(true), machine.Play(9, 120), machine.Send(0xFC), mute(false), locate(40),
                 machine.Send(0xFB);
         }},
        {"start", start},
        {"stopped within a pulse", start},
        {"on from its first tick", [&] { start(), machine.Play(2, 120), locate(100); }},
        {"a pause within the first step", [&] { start(), machine.Play(4, 120), rest(60); }},
        {"after one tick", [&] { start(), machine.Play(1, 120), start(); }},
        {"a pause of the sound", [&] { rest(60); }},
        {"a short one", [&] { rest(7); }},
        {"two of them", [&] { rest(3), machine.Play(2, 120), rest(500); }},
        {"on to another place", [&] { machine.Send(0xFC), locate(100), machine.Send(0xFB); }},
        {"back, while it plays", [&] { locate(17); }},
        {"to the beginning, while it plays", [&] { locate(0); }},
        {"there and on", [&] { locate(0), locate(9); }},
        {"by way of the beginning", [&] { machine.Send(0xFC), locate(0), locate(40), machine.Send(0xFB); }},
        {"once more", [&] { machine.Send(0xFC), locate(0), locate(81), machine.Send(0xFB); }},
        {"off for a while, twice", [&] { mute(true), machine.Play(31, 120), mute(false), mute(true), mute(false); }},
        {"without a clock for a while", [&] { withoutClocks([&] { machine.Play(31, 120); }); }},
        {"started without one", [&] { withoutClocks([&] { start(), machine.Play(31, 120); }); }},
        {"from the middle, with new clocks",
         [&] {
             withoutClocks([&] { start(), machine.Play(2, 120), machine.Send(0xFC), locate(0); });
             locate(40), machine.Send(0xFB);
         }},
        {"back before it goes on", [&] { machine.Send(0xFC), machine.Send(0xFB), locate(17); }},
        {"stop and continue", [&] { machine.Send(0xFC), machine.Send(0xFB); }},
        {"a start in a pause", [&] { machine.Send(0xFA), machine.sent = 0, rest(50), machine.Play(50, 120); }, 96},
    };
    for (const auto& [name, move, begin] : moves) {
        move();
        machine.Play(45, 120);
        // With the song at tick 44 after a start, the sequencers are at 44 / 6 % 6 + 1 = 2, the
        // loop's output 4 is at (47 / 6 + 4) % 16 = 11, and the divider is up, as 44 % 6 is 2.
        const int32_t ticks = machine.engine.mClockPosition - begin;
        EXPECT_GT(startStop->GetOutputValue(0, 0), 0) << name;
        EXPECT_EQ(sequencer->GetOutputValue(0, 2), ticks / 6 % 6 + 1) << name;
        EXPECT_EQ(loop->GetOutputValue(0, 4), ((ticks + 3) / 6 + 4) % 16) << name;  // tells it half a 16th early
        EXPECT_EQ(loop->GetOutputValue(0, 5), ticks / 6) << name;
        EXPECT_EQ(divider->GetOutputValue(0, 0) > 0, ticks % 6 < 3) << name;
        EXPECT_EQ(divided->GetOutputValue(0, 2), ticks / 6 % 6 + 1) << name;
    }
}

// By a button, long after the start. It came while the song rested elsewhere.
TEST(ExternalClock, ASequencerBeginsWithItsFirstStepWhenItsClockIsOpened) {
    DrumMachine machine;
    machine.Send(0xFA);
    machine.Play(57, 120);
    machine.Send(0xFC);
    machine.doc.host.hasAudioThread = false;
    TSModul *const pulse = machine.doc.Add(ModuleType::kSyncPulse),
                   *const button = machine.doc.Add(ModuleType::kConstant),
                   *const gate = machine.doc.Add(ModuleType::kMultiply),
                   *const sequencer = machine.doc.Add(ModuleType::kSequencer6);
    pulse->mSyncA = 6;
    pulse->mSyncB = 3;
    button->SetRangeMin(0);
    machine.doc.Wire(pulse, 0, gate, 0);
    machine.doc.Wire(button, 0, gate, 1);
    machine.doc.Wire(gate, 0, sequencer, 0);
    machine.doc.Wire(sequencer, 0, machine.doc.Root()->FindByType(ModuleType::kAudioOut), 0);
    machine.doc.host.hasAudioThread = true;
    machine.Send(0xFA);
    machine.Play(41, 120);
    button->mpMem->SetOutputAndSend(0, 1, 0, kAudioContext);
    // Ticks 0 to 40 went by with the gate closed. The next six, 41 to 46, bring the pulse of tick
    // 42 and step 1, though by the song's count it would be step 2. Ticks 48 and 54 bring the
    // other two.
    for (int32_t step = 1; step <= 3; ++step) {
        machine.Play(6, 120);
        EXPECT_EQ(sequencer->GetOutputValue(0, 2), step);
    }
}

// It was on when the document was opened, and off at the start.
TEST(ExternalClock, ASequencerBeginsWithItsFirstStepWhenASwitchBringsItsClock) {
    DrumMachine machine;
    machine.doc.host.hasAudioThread = false;
    TSModul *const pulse = machine.doc.Add(ModuleType::kSyncPulse),
                   *const choice = machine.doc.Add(ModuleType::kSwitch),
                   *const sequencer = machine.doc.Add(ModuleType::kSequencer6);
    pulse->mSyncA = 6;
    pulse->mSyncB = 3;
    choice->SetGrowMin(2);
    choice->ApplyGrowMin();
    machine.doc.Wire(pulse, 0, choice, 1);
    machine.doc.Wire(choice, 0, sequencer, 0);
    // At position 1 the pulse gets through, at 2 it doesn't. hasAudioThread is on when this
    // returns, so whoever wires something afterwards has to turn it off again first.
    const auto turn = [&](int32_t position) {
        machine.doc.host.hasAudioThread = false;
        choice->SetControlPosition(position, true, false);
        machine.doc.ensemble.UpdateModulesFull();
        machine.doc.host.hasAudioThread = true;
    };
    turn(1);
    machine.doc.host.hasAudioThread = false;
    machine.doc.Wire(sequencer, 0, machine.doc.Root()->FindByType(ModuleType::kAudioOut), 0);
    turn(2);
    machine.Send(0xFA);
    machine.Play(41, 120);
    turn(1);
    for (int32_t step = 1; step <= 3; ++step) {
        machine.Play(6, 120);
        EXPECT_EQ(sequencer->GetOutputValue(0, 2), step);
    }
}

// It may have had another tempo while it didn't play, and some begin their ticks anew.
TEST(ExternalClock, TheSongGoesOnWithTheMachinesFirstTick) {
    for (const double rested : {120, 60, 200}) {
        for (const int32_t late : {0, 200, 700}) {  // samples
            DrumMachine machine;
            machine.Send(0xFA);
            machine.Play(4 * 24, 120);
            machine.Send(0xFC);
            machine.Play(11, rested);
            machine.Send(0xFB);
            // The first tick after the continue comes this much later than the old grid says, and
            // the following ones keep the delay. 700 of 918.75 samples is about three quarters of
            // a tick.
            machine.due += late;
            machine.sent = 4 * 24;
            machine.Play(4 * 24, 120, 0.5);
            EXPECT_LT(machine.worst, 4) << rested << ' ' << late;
            EXPECT_TRUE(rested != 120 || machine.fastest - machine.slowest < 0.5f) << late;
        }
    }
}

// Many send their stop with a tick, when the own clock may not quite have got there. No step is lost or comes twice.
TEST(ExternalClock, TheSongGoesOnWhereTheMachineDoes) {
    DrumMachine machine;
    machine.doc.host.hasAudioThread = false;
    TSModul *const pulse = machine.doc.Add(ModuleType::kSyncPulse), *const steps = machine.doc.Add("Counter");
    pulse->mSyncA = 12;
    pulse->mSyncB = 6;
    machine.doc.Wire(pulse, 0, steps, 1);
    machine.doc.Wire(steps, 0, machine.doc.Root()->FindByType(ModuleType::kAudioOut), 0);
    machine.doc.host.hasAudioThread = true;
    machine.Send(0xFA);
    for (int32_t stops = 1; stops <= 8; ++stops) {
        machine.Play(48, 120, 0.7);
        // The tick before the stop is number 48 of the round, where a pulse of 12 ticks is due as
        // well, so it is there that one could get lost or come twice. A round has 48 + 1 + 23 = 72
        // ticks, which make six pulses.
        machine.Play(1, 120);
        machine.Send(0xFC);
        machine.Send(0xFB);
        machine.Play(23, 120);
        EXPECT_LT(machine.worst, 5) << stops;
        EXPECT_EQ(steps->GetOutputValue(0, 0), 6 * stops);
    }
    machine.Send(0xF2, 16);  // while it plays
    machine.sent = 16 * 6;
    machine.Play(24, 120);
    EXPECT_LT(machine.worst, 5);
    machine.Send(0xFC);  // a moment without ticks
    machine.doc.Play(3000);
    machine.Send(0xFB);
    // The samples played by hand are counted, and due is set to the same place, so the next tick
    // is sent at once and the ticks begin a new grid.
    machine.due = machine.played += 3000;
    machine.Play(24, 120);
    EXPECT_LT(machine.worst, 5);
}

// The machine is built with external sync on. Turning on one of the two turns off the other.
TEST(ExternalClock, WhoSendsAClockFollowsNone) {
    DrumMachine machine;
    machine.engine.SetMidiClockOut(true);
    EXPECT_FALSE(machine.engine.mExternalSync);
    machine.engine.SetExternalSync(true);
    EXPECT_FALSE(machine.engine.mMidiClockOut);
}
