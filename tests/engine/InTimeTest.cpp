// Everything that runs with the song, in one document. At 120 BPM each begins anew every second.
#include <gtest/gtest.h>

#include "engine/AudioEngine.h"
#include "engine/decks/TMFPlayer.h"
#include "engine/decks/TPlayDeck.h"
#include "engine/decks/TRecordDeck.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TRecordBuffer.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/sound/MediaPatch.h"

namespace {

using namespace std::string_literals;

// Gives each of the five things in kNames an output channel of its own, in that order, so that
// Beginnings() can compare them by index. A test calls Arm() first, then starts the clock, then
// lets Beginnings() run the engine.
struct InTime : testing::Test, MediaPatch {
    // Used both as the sample rate and as the number of frames in a second. The low rate keeps ten
    // minutes down to 6,615,000 frames.
    static constexpr int32_t kSecond = 11025;
    static constexpr const char* kNames[] = {"tape", "player", "Sync Pls.", "sequencer", "MIDI file"};

    // The comma expression registers the file kinds before the MediaPatch base is built; the
    // constructor body would run only after it.
    InTime() : MediaPatch((RegisterStandardFileKinds(), ModuleType::kMonoTape)) {
        doc.host.numOutputs = 5;
        engine.UpdateAudioPorts();
        doc.ensemble.SetSampleRate(kSecond, true);
        // One second long with a single 1 at its start, so that when looped it rises once a
        // second, on one exact frame.
        TAudioBuf click(true, false, 32, 1, kSecond, kSecond, 0);
        click.SetSample(0, 1, 0);
        TAudioFile::Save(folder.Path("click.wav"), click);
        const ZA::GP::FileName sound(folder.Path("click.wav"));
        module->mpRecBuffer->SetFile(sound);
        doc.ensemble.mPlayDeck->SetFolderFromFile(sound);
        doc.ensemble.mPlayDeck->SetLoop(true);

        TSModul *startStop = doc.Add(ModuleType::kStartStop), *pulse = doc.Add(ModuleType::kSyncPulse);
        pulse->mSyncA = 48;
        pulse->mSyncB = 24;
        sequencer = doc.Add(ModuleType::kSequencer8);
        doc.Wire(startStop, 0, module, Input("Play"));
        doc.Wire(pulse, 0, sequencer, 0);
        doc.Wire(startStop, 1, sequencer, 1);
        doc.Wire(Constant(1), 0, sequencer, 2);
        Set("Lp", 1);

        TSModul* player = doc.Add(ModuleType::kInstrument);
        TSModul *gate = doc.Add(ModuleType::kGate, player), *sum = doc.Add(ModuleType::kAudioVoiceCombiner, player),
                *terminal = doc.Add(ModuleType::kOut, player);
        player->mpInstr->SetVoices(1);
        doc.Wire(gate, 0, sum, 0);
        doc.Wire(sum, 0, terminal, 0);
        doc.Wire(doc.Add(ModuleType::kAudioIn), 0, out, 1);
        doc.Wire(pulse, 0, out, 2);
        doc.Wire(sequencer, 1, out, 3);
        doc.Wire(player, 0, out, 4);
        // The s suffix keeps the full length; as a plain C string the data would end at its first
        // zero byte.
        folder.Write("song.mid",
                     "MThd\0\0\0\6\0\0\0\1\0\x60MTrk\0\0\0\x0c"
                     "\0\x90\x3c\x7f\x60\x80\x3c\0\x60\xff\x2f\0"s);
        file.Load(ZA::GP::FileName(folder.Path("song.mid")));
        file.SetLoop(true);
        file.SetPlaying(true);

        engine.mRecStartMode = 1;
        engine.mPlayerFollowsRecorder = true;
        doc.ensemble.UpdateModulesFull();
    }

    // For each of them the frames at which it began.
    std::array<std::vector<int32_t>, 5> Beginnings(int32_t frames) {
        std::array<std::vector<int32_t>, 5> all;
        std::array<float, 5> last = level;
        std::vector<float> block[5];
        float* outputs[5];
        // Runs whole blocks of 100, so a length is rounded up: 9922 frames become 10000, still
        // less than a second.
        for (int32_t done = 0; done < frames; done += 100) {
            for (int c = 0; c < 5; ++c) outputs[c] = (block[c].assign(100, 0), block[c].data());
            engine.ProcessBlock(nullptr, outputs, 0, 5, 100);
            doc.host.framesPlayed += 100;
            for (int c = 0; c < 5; ++c) {
                for (int32_t i = 0; i < 100; ++i) {
                    // Counts only the rise through 0.9, so a level that stays high is one
                    // beginning.
                    if (block[c][i] > 0.9f && last[c] < 0.9f) all[c].push_back(done + i);
                    last[c] = block[c][i];
                }
            }
        }
        // Kept for the next call, so that a level still high at the end of this one is not taken
        // for a new beginning.
        level = last;
        return all;
    }
    // Sets up a recording into a new file for each call, so no take overwrites an earlier one. The
    // audio thread flag is down only while the deck is being changed.
    void Arm() {
        doc.host.hasAudioThread = false;
        TRecordDeck& recorder = *doc.ensemble.mRecordDeck;
        recorder.Stop();
        ZA::GP::FileName take(folder.Path("take" + std::to_string(++numTakes) + ".wav"));
        take.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
        recorder.SetTargetFile(take);
        recorder.Record();
        doc.host.hasAudioThread = true;
    }

    TestFolder folder;
    TSModul* sequencer;
    AudioEngine& engine = *doc.ensemble.mAudioEngine;
    TMFPlayer& file = *doc.ensemble.mMidiFilePlayer;
    std::array<float, 5> level = {};
    int numTakes = 0;
};

TEST_F(InTime, AllBeginOnTheSameSampleHoweverTheyAreStarted) {
    // The order matters, as the ways run one after another on the same engine: the second needs a
    // running clock, and the external sync switched on in the fourth still holds for those after
    // it.
    const struct {
        const char* how;
        std::function<void()> start;
        bool fromStart = true;
    } ways[] = {
        {"the first time", [&] { engine.ClockStart(false, kGuiContext); }},
        {"while it runs", [&] { engine.ClockRestart(kGuiContext); }},
        {"stopped, taken back and started at once",
         [&] {
             engine.ClockStop(kGuiContext);
             engine.SetSongPosition(0, true, kGuiContext);
             engine.ClockStart(false, kGuiContext);
         }},
        {"by another machine, while it runs",
         [&] {
             engine.SetExternalSync(true);
             doc.Send(137, {0xFA, 0, 0});
         }},
        {"by another machine, in step with its clock",
         [&] {
             for (int i = 0; i < 40; ++i) {
                 // The start falls between two clocks: clock 19 is at frame 4364, the start at
                 // 4493 and clock 20 at 4593.
                 if (i == 20) doc.Send(i * kSecond / 48 - 100, {0xFA, 0, 0});
                 doc.Send(i * kSecond / 48, {0xF8, 0, 0});
             }
         }},
        {"after a jump to the second bar",
         [&] {
             doc.Send(50, {0xFC, 0, 0});
             // A MIDI song position counts units of six clocks, so 24 of them are 144 clocks. At
             // 48 clocks a second that is exactly 3 seconds, where all five begin anew.
             doc.Send(50, {0xF2, 24, 0});
             doc.Send(50, {0xFB, 0, 0});
         },
         false},
    };
    for (const auto& way : ways) {
        Arm();
        way.start();
        const auto all = Beginnings(kSecond * 9 / 10);
        // The last beginning is compared, since the run before may still go on until the new start
        // and add earlier ones. The check for empty comes first because back() needs an element.
        for (int c = 0; c < 5; ++c) {
            ASSERT_FALSE(all[c].empty()) << kNames[c] << ' ' << way.how;
            EXPECT_EQ(all[c].back(), all[0].back()) << kNames[c] << ' ' << way.how;
        }
        // Less than a second has passed, so a sequencer that was taken back is still on its first
        // step. After the jump it may be on another.
        EXPECT_TRUE(!way.fromStart || sequencer->GetOutputValue(0, 2) == 1) << way.how;
        const auto take = doc.ensemble.mRecordDeck->GetTarget();
        doc.ensemble.mRecordDeck->Stop();
        TAudioBuf heard(true, false, 32, 2, kSecond, kSecond, 0);
        TAudioFile::OpenForRead(take)->LoadInto(heard);
        // The click is a single sample, so a take that began even one frame off would miss it.
        EXPECT_GT(heard.GetSample(0, 0), 0.9f) << way.how;
        EXPECT_GT(heard.GetSample(0, 1), 0.9f) << way.how;
    }
}

TEST_F(InTime, AllAgreeAfterTenMinutes) {
    Arm();
    engine.ClockStart(false, kGuiContext);
    const auto all = Beginnings(600 * kSecond);
    std::vector<int32_t> seconds(600);
    for (int32_t i = 0; i < 600; ++i) seconds[i] = i * kSecond;
    // The lists must match exactly, from frame 0 to 599 * 11025 = 6603975, so a drift of one frame
    // fails as surely as a missing or additional beginning.
    for (int c = 0; c < 5; ++c) EXPECT_EQ(all[c], seconds) << kNames[c];
}

}  // namespace
