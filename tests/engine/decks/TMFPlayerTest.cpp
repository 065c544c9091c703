/*
 * Plays small Standard MIDI Files, assembled byte by byte, through an ensemble's player and checks
 * when events fall due, which notes sound and which tempo holds. Load writes the bytes to disk,
 * loads them and starts playing; most tests then step with Tick and ask NextEventClock what is due
 * next. At the usual 96 ticks and 24 clocks a quarter, four file ticks make one clock. Tempo and
 * clock position live in the audio engine, which player and tests share.
 */
#include "engine/decks/TMFPlayer.h"

#include <gtest/gtest.h>

#include "engine/AudioEngine.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/sound/HeardDocument.h"

namespace {

using namespace std::string_literals;

// The length is big-endian in four bytes, the upper two fixed at zero, so a body must stay below
// 65536 bytes.
std::string MidiChunk(const std::string& id, const std::string& body) {
    return id + "\0\0"s + static_cast<char>(body.size() >> 8) + static_cast<char>(body.size()) + body;
}

// Writes a format 1 header. The high byte of the division is zero, so it counts ticks per quarter.
std::string File(const std::vector<std::string>& tracks, char division = 96) {
    std::string file = MidiChunk("MThd", "\0\1\0"s + static_cast<char>(tracks.size()) + '\0' + division);
    for (const std::string& track : tracks) file += MidiChunk("MTrk", track);
    return file;
}

const auto kEnd = "\0\xff\x2f\0"s;

struct MidiFile : testing::Test {
    TMFPlayer& Load(const std::string& bytes) {
        folder.Write("song.mid", bytes);
        player.Load(ZA::GP::FileName(folder.Path("song.mid")));
        player.SetPlaying(true);
        return player;
    }
    float BeatsPerMinute() const { return doc.ensemble.mAudioEngine->mTempo; }

    TestFolder folder;
    HeardDocument doc;
    TMFPlayer& player = *doc.ensemble.mMidiFilePlayer;
};

TEST_F(MidiFile, PlaysNotesWhenTheClockReachesThem) {
    // A note of one quarter, its end in running status, behind a system exclusive message.
    Load(File({"\0\xf0\5\x43\x10\x4c\0\xf7\0\x90\x3c\x40\x60\x3c\0"s + kEnd}));
    // The note-off comes 0x60 = 96 ticks later, at clock 96 / 4 = 24. It has no status byte and
    // velocity 0, so running status must survive from the note-on.
    EXPECT_EQ(player.NextEventClock(), 0);
    player.Tick();
    EXPECT_EQ(player.NextEventClock(), 24);
    player.Tick();
    EXPECT_GT(player.NextEventClock(), 1e6) << "nothing is left";
}

// Switched off, the round goes on to its end. Switched on in the rest behind the last event, it counts.
TEST_F(MidiFile, LoopsWithoutAGap) {
    player.SetLoop(true);
    Load(File({"\0\x90\x3c\x40\x30\x80\x3c\0\x30\xff\x2f\0"s}));  // an eighth, and as much silence
    // Note on at 0, off at 48 ticks = clock 12, end of track at 96 ticks = clock 24; the second
    // round repeats both 24 clocks later.
    for (const double due : {0.0, 12.0, 24.0, 36.0}) {
        EXPECT_EQ(player.NextEventClock(), due);
        player.Tick();
    }
    player.SetLoop(false);
    EXPECT_GT(player.NextEventClock(), 1e6);
    player.SetLoop(true);
    EXPECT_EQ(player.NextEventClock(), 48);
    player.Tick();
    player.SetLoop(false);
    EXPECT_EQ(player.NextEventClock(), 60);
    player.Tick();
    // The third round runs from 48 to 72. At 100 it has run out with looping off, so switching it
    // on must not revive it.
    doc.ensemble.mAudioEngine->mClockPosition = 100;
    player.SetLoop(true);
    EXPECT_GT(player.NextEventClock(), 1e6) << "it is over, and waits for the next start";
}

// Stopped with forty keys and the pedal down.
TEST_F(MidiFile, EndsItsNotesAndLetsGoOfItsPedal) {
    TInstr& instrument = *doc.Add("Instrument")->mpInstr;
    instrument.SetVoices(50);
    const auto isSilent = [&] {
        bool silent = true;
        for (int32_t v = 0; v < instrument.GetVoices(); ++v) silent &= instrument.GetVoiceNote(v) < 0;
        return silent;
    };
    std::string track = "\0\xb0\x40\x7f"s;
    for (char note = 40; note < 80; ++note) track += "\0\x90"s + note + '\x40';
    // The late note-off, for a key outside the forty, keeps the file from ending before Stop.
    Load(File({track + "\x60\x80\x10\0"s + kEnd}));
    player.Tick();
    EXPECT_GE(instrument.GetVoiceNote(39), 0);
    player.Stop();
    EXPECT_TRUE(isSilent());
    // With the pedal still down, key 60 would go on sounding after its velocity 0.
    for (const int32_t velocity : {100, 0}) doc.ensemble.DispatchMidiIn(0, 1, 0, 60, velocity, kGuiContext);
    EXPECT_TRUE(isSilent()) << "a key that was played afterwards";
}

// A file ends its own notes only: who plays to it strikes a key on that sample, and triggers hear it.
TEST_F(MidiFile, LeavesTheKeysOfOthersAlone) {
    TSModul *const instrument = doc.Instrument(1), *const pluck = doc.Add(ModuleType::kEnvelopeD, instrument);
    doc.Wire(doc.Add(ModuleType::kGate, instrument), 0, pluck, 0);
    doc.Wire(doc.Constant(1, instrument), 0, pluck, 1);
    doc.Hear(pluck);
    doc.ensemble.UpdateModulesFull();
    doc.Send(0, {0x90, 60, 127});
    doc.Play(64 * 100);
    // The file brings a controller but no notes, so the key held since before the start is not its
    // to release.
    Load(File({"\0\xb0\1\0"s + kEnd}));
    doc.ensemble.mAudioEngine->ClockStart(false, kGuiContext);
    for (const uint8_t velocity : {0, 127}) doc.Send(0, {0x90, 60, velocity});
    EXPECT_GT(std::ranges::max(doc.Play(64)), 0.5f);
}

// The sound rests while another machine's clock goes on.
TEST_F(MidiFile, LeavesOutWhatAPauseHasMissed) {
    TInstr& instrument = *doc.Add("Instrument")->mpInstr;
    const auto isSounding = [&] { return instrument.GetVoiceNote(instrument.mVoiceAllocator.GetLatest()) >= 0; };
    Load(File({"\0\x90\x3c\x40\x60\x80\x3c\0\0\x90\x3e\x40\x60\x80\x3e\0\x60\x90\x40\x40"s + kEnd}));
    doc.ensemble.mAudioEngine->ClockStart(false, kGuiContext);
    player.Tick();
    EXPECT_TRUE(isSounding());
    // Passes the first note's end at 24 and the whole second note, 24 to 48. The next Tick must
    // end the first and leave no second one hanging; the third is still ahead at 288 / 4 = 72.
    doc.ensemble.mAudioEngine->SkipClockTicks(60, kGuiContext);
    player.Tick();
    EXPECT_FALSE(isSounding());
    EXPECT_EQ(player.NextEventClock(), 72);
}

// Three big-endian bytes of microseconds per quarter: 500000 gives 60000000 / 500000 = 120 beats
// per minute.
std::string Tempo(const std::string& wait, int microseconds) {
    return wait + "\xff\x51\3"s + static_cast<char>(microseconds >> 16) + static_cast<char>(microseconds >> 8) +
           static_cast<char>(microseconds);
}

TEST_F(MidiFile, FollowsTempoChangesOfAllTracks) {
    Load(File(
        {Tempo("\0"s, 500000) + Tempo("\x60"s, 470000) + kEnd, Tempo("\x30"s, 566038) + Tempo("\x01"s, 0) + kEnd}));
    // Changes at ticks 0, 48 and 96, merged from both tracks. The zero at tick 49 has no
    // equivalent in beats per minute and must not show up between them.
    for (const float bpm : {120.0f, 106.0f, 127.65957f}) {
        player.Tick();
        EXPECT_NEAR(BeatsPerMinute(), bpm, 1e-4);
    }
    player.Locate(13, kGuiContext);
    EXPECT_NEAR(BeatsPerMinute(), 106, 1e-4);
    EXPECT_EQ(player.NextEventClock(), 13);
    doc.ensemble.mAudioEngine->SetExternalSync(true);
    player.Locate(0, kGuiContext);
    EXPECT_NEAR(BeatsPerMinute(), 106, 1e-4) << "another machine leads";
}

// At once, and not the one that is due next.
TEST_F(MidiFile, ItsTempoHoldsAgainWhenItIsNoLongerIgnored) {
    AudioEngine& engine = *doc.ensemble.mAudioEngine;
    Load(File({Tempo("\0"s, 500000) + Tempo("\x60"s, 470000) + kEnd}));
    // The 90 would stay if the player waited for its next event, the 127.66 at clock 24.
    const auto ignoreForAWhile = [&] {
        player.SetIgnoreTempo(true);
        engine.SetTempo(90, kGuiContext);
        player.SetIgnoreTempo(false);
    };
    engine.SetSongPosition(0, true, kGuiContext);
    ignoreForAWhile();
    EXPECT_EQ(BeatsPerMinute(), 120) << "before the start";
    engine.ClockStart(false, kGuiContext);
    player.Tick();
    ignoreForAWhile();
    EXPECT_EQ(BeatsPerMinute(), 120);
    engine.ClockStop(kGuiContext);
    ignoreForAWhile();
    EXPECT_EQ(BeatsPerMinute(), 120) << "while the song rests";
}

// Each round begins in the tempo of the first, which is the user's where the file has none.
TEST_F(MidiFile, EachRoundHasTheSameTempos) {
    AudioEngine& engine = *doc.ensemble.mAudioEngine;
    engine.SetTempo(90, kGuiContext);
    player.SetLoop(true);
    Load(File({Tempo("\x30"s, 500000) + "\x30\xff\x2f\0"s}));
    // The change to 120 comes at clock 12 and the round ends at 24, where the 90 set before Load
    // returns.
    for (const float bpm : {120.0f, 90.0f, 120.0f, 90.0f}) {
        player.Tick();
        EXPECT_EQ(BeatsPerMinute(), bpm);
    }
    player.Tick();
    // Set while the file's 120 holds; the next round begins with it in place of 90.
    engine.SetTempo(100, kGuiContext);
    player.Tick();
    EXPECT_EQ(BeatsPerMinute(), 100) << "set by hand";
}

// 25 frames of 40 ticks: a note after half a second.
TEST_F(MidiFile, PlaysFilesThatCountTheFramesOfAFilm) {
    doc.ensemble.mAudioEngine->SetTempo(90, kGuiContext);
    // 0xe7 is -25 and 0x28 is 40, so 1000 ticks make a second. The delay 0x83 0x74 is 3 * 128 +
    // 116 = 500 ticks, at 120 beats per minute one quarter.
    Load("MThd\0\0\0\6\0\0\0\1\xe7\x28"s + MidiChunk("MTrk", "\x83\x74\x90\x3c\x40"s + kEnd));
    player.Tick();
    EXPECT_EQ(BeatsPerMinute(), 120);
    EXPECT_EQ(player.NextEventClock(), 24);
}

TEST_F(MidiFile, RefusesAndSurvivesWhatIsNone) {
    const MessageBoxes boxes;
    Load("RIFF");
    EXPECT_EQ(boxes.LastText(), "Not a Standard Midi File!");
    EXPECT_FALSE(player.IsLoaded());
    Load(File({}, 0));
    EXPECT_FALSE(player.IsLoaded());
    player.Tick();

    const std::string good = File({"\0\x90\x3c\x40\x60\x3c\0\0\xff\x51\3\1\2\3"s + kEnd, kEnd});
    // Cuts the file at each length and overwrites each byte in turn. Getting through is the whole
    // test, since a changed byte may still leave a valid file.
    for (size_t at = 0; at < good.size(); ++at) {
        Load(good.substr(0, at));
        for (const char byte : {'\0', '\x7f', '\xff'}) {
            std::string bad = good;
            bad[at] = byte;
            Load(bad).Tick();
        }
    }
}

}  // namespace
