/*
 * These tests load the library's Looper ensemble, play it without a sound card and judge the
 * samples it returns. A test presses the tape's Record control, starts the clock and asks the
 * HeardDocument for sound in bars or parts of a bar, so the frames already played decide where in
 * the loop it stands. Recording is armed before the clock starts, which makes the first bar played
 * the recorded round and the bars after it the repeats. Pitch and loudness are measured per
 * quarter of a bar, because a note is placed in a known quarter.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "app/Folders.h"
#include "engine/AudioEngine.h"
#include "gp/FileKind.h"
#include "gp/FileName.h"
#include "media/samples/TRecordBuffer.h"
#include "model/files/EnsembleFile.h"
#include "model/parameters/TSrcVar.h"
#include "support/TestFolder.h"
#include "support/sound/HeardDocument.h"
#include "support/sound/MediaPatch.h"

namespace {

// The library's looper with its beat turned down, and a loop of one short bar.
struct LibraryLooper : testing::Test {
    // At 44100 frames a second one beat lasts 44100 * 60 / 400 = 6615 frames, and four beats make
    // 26460. A quarter of a bar is therefore a whole number of frames.
    static constexpr int32_t kBar = 26460;  // frames, at 400 beats a minute

    void SetUp() override {
        LoadLibraryFolders();
        doc.ensemble.Clear();
        ReadEnsembleFile(doc.ensemble,
                         ZA::GP::FileName(GetSystemLibraryFolder().GetFolder() + "Ensembles\\Looper.ens"));
        doc.ensemble.UpdateModulesFull();
        Engine().SetTempo(400, kGuiContext);
        Engine().SetSongPosition(0, true, kGuiContext);
        // Beat and reverb would add sound of their own to the quarters being measured, and a
        // reverb tail would carry a note into the next quarter.
        Set("Beat", "Level", 0);
        Set("Effects", "Reverb", 0);
        Set("Tape 1", "Bars", 0);
    }
    // Searches depth first, the module itself included, and returns the first match of both name
    // and kind, or null. The kind test matters where a macro and a control share a name.
    static TSModul* Find(TSModul* module, const std::string& name, bool (TSModul::*isOfKind)() const) {
        if (name == module->mName.Text() && (module->*isOfKind)()) return module;
        for (int32_t i = 0; i < module->mNumChildren; ++i)
            if (TSModul* found = Find(module->mppChild[i], name, isOfKind)) return found;
        return nullptr;
    }
    // The control is looked up inside its section, as names such as "Level" occur in several. Both
    // names must exist, since the results of Find are used unchecked.
    void Set(const char* section, const char* control, float position) {
        Find(Find(doc.Root(), section, &TSModul::IsMacro), control, &TSModul::IsPanelControl)
            ->mpParamX->SetValue(kGuiContext, position, TSrcVar::kToAll);
    }
    void PressRecord() {
        for (float position : {1.0f, 0.0f}) Set("Tape 1", "Record", position);
    }
    AudioEngine& Engine() { return *doc.ensemble.mAudioEngine; }

    // A bar in whose second quarter a key is down.
    std::vector<float> PlayNote(int32_t key) {
        TInstr& keys = *doc.Root()->mpInstr->mChildInstruments[0];
        std::vector<float> bar = doc.Play(kBar / 4);
        keys.NoteOn(key, 1, false, kGuiContext);
        std::ranges::copy(doc.Play(kBar / 4), std::back_inserter(bar));
        keys.NoteOff(key, 0, false, kGuiContext);
        std::ranges::copy(doc.Play(kBar / 2), std::back_inserter(bar));
        return bar;
    }
    // Correlates one quarter with a sine and a cosine, so the phase of the tone does not matter. A
    // tone of amplitude a sums to about a * kBar / 8 over kBar / 4 frames, and the factor 8 / kBar
    // turns that back into a.
    static double Level(const std::vector<float>& bar, int32_t quarter, double hertz) {
        double sine = 0, cosine = 0;
        for (int32_t i = quarter * kBar / 4; i < (quarter + 1) * kBar / 4; ++i) {
            sine += bar[i] * std::sin(2 * std::numbers::pi * hertz * i / 44100);
            cosine += bar[i] * std::cos(2 * std::numbers::pi * hertz * i / 44100);
        }
        return std::hypot(sine, cosine) * 8 / kBar;
    }

    HeardDocument doc;
};

}  // namespace

TEST_F(LibraryLooper, RecordsOneRoundAndRepeatsItInTime) {
    PressRecord();
    Engine().ClockStart(true, kGuiContext);
    const double played = Level(PlayNote(69), 1, 440);
    ASSERT_GT(played, 0.02);

    // What is played over it stays off the tape. Neither a snapshot nor a press that is taken back disturbs it.
    EXPECT_NEAR(Level(PlayNote(72), 1, 440), played, played / 5);
    PressRecord();
    PressRecord();
    doc.Root()->mpInstr->mChildInstruments[0]->RecallSnapshot(0, kGuiContext);
    // Recalling the snapshot may bring back the beat and the reverb, so both are turned down again
    // before the next bar is measured.
    Set("Beat", "Level", 0);
    Set("Effects", "Reverb", 0);
    const std::vector<float> again = doc.Play(kBar);
    EXPECT_NEAR(Level(again, 1, 440), played, played / 5);
    EXPECT_LT(Level(again, 0, 440), played / 10);
    EXPECT_LT(Level(again, 1, 523.25), played / 10);
}

TEST_F(LibraryLooper, ANoteThatIsHeldOverTheEndOfARoundGoesOn) {
    TInstr& keys = *doc.Root()->mpInstr->mChildInstruments[0];
    Set("Keys", "Decay", 1);
    keys.NoteOn(69, 1, false, kGuiContext);
    doc.Play(kBar);
    PressRecord();
    Engine().ClockStart(true, kGuiContext);
    doc.Play(kBar);
    keys.NoteOff(69, 0, false, kGuiContext);
    doc.Play(kBar);
    const std::vector<float> round = doc.Play(kBar);
    // The 110 frames from 80 to 190 hold a little more than one period of 440 Hz (about 100
    // frames), so a full peak must lie in them unless the start of the round is faded in for too
    // long.
    EXPECT_GT(MediaPatch::Peak({round.begin() + 80, round.begin() + 190}), 0.9f * MediaPatch::Peak(round));
}

TEST_F(LibraryLooper, TakesTwoRoundsAtHalfSpeedAndRecordsAnew) {
    PressRecord();
    Engine().ClockStart(true, kGuiContext);
    doc.Play(kBar / 2);
    Set("Tape 1", "Speed", 1);  // the top of the list
    PressRecord();
    doc.Play(kBar / 2);
    const double played = Level(PlayNote(69), 1, 440);

    // At half speed the recorded bar lasts two. Its second quarter, where the note lies, is spread
    // over the last two quarters of the first bar and sounds an octave lower, at 220 Hz.
    const std::vector<float> firstHalf = doc.Play(kBar), secondHalf = doc.Play(kBar);
    EXPECT_GT(Level(firstHalf, 2, 220), played / 2);
    EXPECT_LT(Level(secondHalf, 2, 220), played / 3);  // only the end of the note
}

TEST_F(LibraryLooper, AKeptLoopStaysInTheSongAndShortensNoLaterTake) {
    RegisterStandardFileKinds();
    const TestFolder folder;
    // The tape is looked up at each call, so no reference is held across doc.Open.
    const auto tape = [&]() -> TRecordBuffer& {
        return *Find(doc.Root(), "Tape 1", &TSModul::IsMacro)->FindByType(ModuleType::kMonoTape)->mpRecBuffer;
    };
    const auto record = [&](float tempo) {
        Engine().SetTempo(tempo, kGuiContext);
        Engine().SetSongPosition(0, true, kGuiContext);
        PressRecord();
        Engine().ClockStart(true, kGuiContext);
        // At tempo 200 a bar is 26460 * 400 / 200 = 52920 frames. The extra quarter bar lets the
        // round come to its end before the length is read.
        doc.Play(static_cast<int32_t>(kBar * 400 / tempo));
        doc.Play(kBar / 4);
        return static_cast<float>(tape().recordedLength);
    };
    EXPECT_NEAR(record(400), kBar, 64);
    const int32_t kept = tape().recordedLength;
    ASSERT_TRUE(tape().SaveFile(ZA::GP::FileName(folder.Path("loop.wav"))));
    EXPECT_NEAR(record(200), 2 * kBar, 64) << "It is never saved.";
    doc.Open(doc.Save());
    EXPECT_EQ(tape().recordedLength, kept);
    EXPECT_EQ(tape().buffer.length, kept) << "It fills the picture.";
    // The reopened buffer is just as long as the kept loop, so a take of twice that length shows
    // that it can grow again.
    EXPECT_NEAR(record(200), 2 * kBar, 64);
}

TEST_F(LibraryLooper, KnobsOfATapeTurnWithoutAClickWhileItPlays) {
    TInstr& keys = *doc.Root()->mpInstr->mChildInstruments[0];
    keys.NoteOn(57, 1, false, kGuiContext);
    PressRecord();
    Engine().ClockStart(true, kGuiContext);
    doc.Play(kBar);
    keys.NoteOff(57, 0, false, kGuiContext);
    doc.Play(kBar + 2000);
    // Each knob uses 500 + 5 * 1050 = 5750 frames. Four knobs take 23000, and with the 2000 frames
    // already played that stays inside one bar of 26460, so the seam of the loop is not part of
    // the sound.
    for (const auto& [knob, usual] : {std::pair("Tone", 1.0f), {"Pan", 0.5f}, {"Level", 0.9f}, {"Mute", 0.0f}}) {
        std::vector<float> sound = doc.Play(500);
        const float loud = MediaPatch::Peak(sound);
        EXPECT_GT(loud, 0.01f) << knob;
        for (const float position : {0.0f, 1.0f, 0.0f, 1.0f, usual}) {
            Set("Tape 1", knob, position);
            std::ranges::copy(doc.Play(1050), std::back_inserter(sound));
        }
        // A 220 Hz sine moves by about 0.03 of its peak from one frame to the next. A fifth of the
        // peak leaves room for overtones but not for a jump of the knob.
        EXPECT_LT(MediaPatch::LargestStep(sound), loud / 5) << knob;
    }
}
