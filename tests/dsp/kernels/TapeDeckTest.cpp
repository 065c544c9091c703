/*
 * Records a sine on a tape module, in memory or on disk, and compares what it plays with what was
 * heard during the take. The fixture wires the sine to the left input and a constant to the right
 * one; tests then alternate between setting inputs, playing frames and calling Tick, which does
 * the timer's work on the streaming by hand. That order matters, because a take or its playback
 * may start before the disk has been served. Later tests cover sample rates, file names, copies,
 * missing files and a second thread.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <numeric>

#include "media/files/TAudioFile.h"
#include "media/files/THDStreaming.h"
#include "media/samples/TRecordBuffer.h"
#include "support/FullDisk.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/sound/AudioThread.h"
#include "support/sound/HeardDocument.h"
#include "support/sound/MediaPatch.h"
#include "tools/TMessageText.h"
#include "uia/Events.h"

namespace {

struct TapeDeck : testing::Test, MediaPatch {
    // The comma runs the registration before the base is constructed, so the file kinds are known
    // when the extension is looked up below.
    TapeDeck() : MediaPatch((RegisterStandardFileKinds(), ModuleType::kStereoTape)) {
        Tape().fileName = file;
        Tape().fileName.SetKindFromExtension();
        Wire(sine, "In L");
        // The right input is a constant above full scale. The tape clips it to 1, so "R" tells the
        // two sources apart: 1 is the tape, 1.5 the input.
        Set({{"In R", 1.5f}, {"Rec", 0}, {"Play", 0}, {"Lp", 0}, {"Pse", 0}, {"Pos", 0}, {"Spd", 1}});
    }
    TRecordBuffer& Tape() { return *module->mpRecBuffer; }
    // Stands for the timer, so that a test decides when the disk is served.
    void Tick() { module->mpStreaming->HandleEvent(ZA::UIA::kTimer, nullptr); }
    // Returns what was heard while recording, which is the input and therefore what the take
    // should hold. The take has to fit on the tape: if recording stopped by itself, the checks of
    // the position and of "Rec" would fail.
    Sound Record(int32_t frames) {
        Set("Rec", 1);
        Tick();
        const Sound heard = Play(frames);
        EXPECT_EQ(module->GetRecordPosition(), frames);
        EXPECT_EQ(Get("Rec"), 1);
        Set("Rec", 0);
        return heard;
    }
    void RecordsAndPlays(bool onDisk);

    static constexpr int32_t kFade = 128;  // over what was heard before

    TSModul* sine = Sine(69, 0.5f);
    MessageBoxes boxes;
    TestFolder folder;
    ZA::GP::FileName file{folder.Path("take.wav")};
};

// Runs the same course for both kinds of tape, so that they can't drift apart in behaviour.
void TapeDeck::RecordsAndPlays(bool onDisk) {
    ASSERT_TRUE(Tape().SetOnDisk(onDisk));
    for (const int32_t frames : {44100, 4410}) {  // the second take is shorter
        const Sound take = Record(frames);
        Set("Play", 1);  // at once, as a looper does
        Tick();
        const Sound played = Play(frames);
        // The first frames still blend with the input that was heard before, so the comparison
        // starts after the fade.
        for (int32_t i = kFade; i < frames; ++i) ASSERT_NEAR(played[i], take[i], 1e-4) << i;
        EXPECT_NEAR(Get("R"), 1, 1e-3) << "clipped, to the last frame";
        // The length is in milliseconds: 44100 frames give 1000 and 4410 give 100.
        EXPECT_EQ(Get("Len"), frames * 10 / 441);
        EXPECT_EQ(Get("Play") - Get("Rec"), 1);
        // Enough frames for the fade back to the input after the end of the take.
        Play(200);
        EXPECT_EQ(Get("Play"), 0);
        EXPECT_EQ(Get("R"), 1.5f) << "the input again";
    }
    Set({{"Lp", 1}, {"Spd", 0.5f}, {"Pos", 50}, {"Play", 1}});
    // Half speed turns the 440 Hz of the sine into 220.
    EXPECT_NEAR(Strength(Play(4000), 220), 0.5, 0.01);
    // 4000 frames at half speed move the tape by 2000, or 45.3 ms, from 50 to 95.3. That is still
    // short of the end at 100 ms, so "Wrp" has to be 0.
    EXPECT_NEAR(Get("Pos"), 95.3, 0.1);
    EXPECT_EQ(Get("Wrp"), 0);
    Play(1000);
    EXPECT_EQ(Get("Wrp"), 1);
    Set("Pse", 1);
    // The pause fades out, so silence is expected after these frames.
    Play(200);
    EXPECT_EQ(Peak(Play(100)), 0);
    // Start and way add up to 2205 + 2000 + 500 = 4705 frames, and less one round of 4410 that is
    // 295. The pause doesn't move the tape.
    EXPECT_NEAR(module->GetTapePosition(), 295, 1);
    // A take on the disk is in its file already, one in memory isn't saved yet.
    EXPECT_EQ(Tape().isUnsaved, !onDisk);
    EXPECT_EQ(boxes.LastText(), "");
}

TEST_F(TapeDeck, RecordsAndPlaysInMemory) { RecordsAndPlays(false); }
TEST_F(TapeDeck, RecordsAndPlaysOnTheDisk) { RecordsAndPlays(true); }

// As on a tape in memory, whenever the disk gets to it.
TEST_F(TapeDeck, ATakeOnTheDiskIsWholeAndItsLoopInTime) {
    Tape().SetOnDisk(true);
    Set("Lp", 1);
    for (const bool isOpenInTime : {true, false}) {
        Set("Rec", 1);
        Sound take = Play(1000);
        // In the second round the timer first comes when the take is over and has been playing for
        // 1500 frames.
        if (isOpenInTime) Tick();
        const Sound more = Play(3410);
        take.insert(take.end(), more.begin(), more.end());
        Set({{"Rec", 0}, {"Play", 1}});
        Play(1500);
        Tick();
        const Sound played = Play(10000);
        // 1500 frames have been played before, so the comparison starts there and passes the loop
        // point twice, at 4410 and 8820.
        for (int32_t i = kFade; i < 10000; ++i) ASSERT_NEAR(played[i], take[(1500 + i) % 4410], 1e-4) << i;
        EXPECT_EQ(Get("Len"), 100);
        Set("Play", 0);
        Play(200);
    }
    // One take right after the other, before the first has a file: each is its own.
    for (const int32_t frames : {300, 200, 100}) {
        Set("Rec", 1);
        Play(frames);
        Set("Rec", 0);
    }
    Tick();
    // The file has to hold the last of the three takes, without a rest of the longer ones.
    EXPECT_EQ(TAudioFile::OpenForRead(file)->frameCount, 100);
    EXPECT_EQ(boxes.LastText(), "");
}

TEST_F(TapeDeck, LoopsWithoutASeamAfterALongerTake) {
    // Leaves older sound behind the end of the next take, which a loop must not touch.
    Record(5000);
    Record(2205);  // 22 periods
    Set({{"Lp", 1}, {"Spd", 0.7f}, {"Play", 1}});
    // A sine of 440 Hz and strength 0.5 changes by at most 0.031 a frame, and by 0.022 at speed
    // 0.7. The limit is just above that, so even a small jump shows.
    EXPECT_LT(LargestStep(Play(20000)), 0.023f);
    Set("Lp", 0);
    // 20000 frames at speed 0.7 are 14000 on the tape, which is 770 into the seventh round. The
    // remaining 1435 take 2050 frames, so the tape stops within these 2205.
    Play(2205);
    EXPECT_EQ(Get("Play"), 0);
    // 10 ms before the start are 441 frames on the tape, or 630 heard at speed 0.7, so the 400
    // frames played here stay within them.
    Set({{"Pos", -10}, {"Play", 1}});
    Play(200);
    EXPECT_GT(Peak(Play(200)), 0.4f) << "its end lies before its start";
}

// Its start keeps its attack: only the end of a round leads over to it, as if it went on with what came before it.
TEST_F(TapeDeck, ATakeThatWasStoppedAtAnyMomentLoopsWithoutASeam) {
    for (const bool onDisk : {false, true}) {
        Tape().SetOnDisk(onDisk);
        // These are about 44, 44.25, 44.5 and 44.7 periods of the sine, so the end meets the start
        // in different phases.
        for (const int32_t frames : {4410, 4435, 4460, 4480}) {
            // The input just before the take is what the end of each round has to lead over to.
            const Sound before = Play(kFade);
            Sound take = Record(frames);
            for (int32_t i = 0; i < kFade; ++i) {
                const float share = static_cast<float>(i) / kFade;
                float& sample = take[frames - kFade + i];
                // Builds the expected loop: over the last 128 frames the take gives way to what
                // came before it, on a curve that is flat at both ends. The share is 0 at i = 0
                // and a half at i = 64.
                sample = std::lerp(sample, before[i], share * share * (3 - 2 * share));
            }
            Set({{"Lp", 1}, {"Play", 1}});
            Tick();
            const Sound played = Play(3 * frames);
            for (int32_t i = kFade; i < 3 * frames; ++i)
                ASSERT_NEAR(played[i], take[i % frames], 0.01f) << frames << ' ' << i;
            Set("Play", 0);
            // Lets the tape fade out, so that the next round's "before" holds nothing but the
            // input.
            Play(kFade);
        }
    }
}

TEST_F(TapeDeck, ATakeThatBeginsInANoteAndEndsInSilenceLoopsWithoutASeam) {
    // 30 frames are about 0.3 periods, so the take begins near the peak of the sine, where a hard
    // seam would be a jump of almost 0.5.
    Play(30);
    Set("Rec", 1);
    Play(2000);
    doc.Delete(sine);
    Play(2410);
    Set({{"Rec", 0}, {"Lp", 1}, {"Play", 1}});
    Play(4000);
    // The take has 4410 frames, so its loop point lies within these 800.
    EXPECT_LT(LargestStep(Play(800)), 0.05f);
}

// As a looper does. Its clock is a little early or late.
TEST_F(TapeDeck, ALoopThatIsStartedAgainWithEachRoundHasNoSeam) {
    Record(4410);
    Set({{"Lp", 1}, {"Play", 1}});
    Play(4410);
    Sound rises;
    for (const int32_t frames : {4410, 4413, 4407, 4410}) {
        // Starts the tape again while it is still going, on time, three frames late or three
        // frames early.
        Set("Play", 1);
        std::ranges::copy(Play(frames), std::back_inserter(rises));
    }
    // Takes the differences between neighbours, so that LargestStep finds kinks in the slope as
    // well as jumps. A clean sine of this strength stays near 0.002. The first element is no
    // difference but the first sample itself, and is left out.
    std::adjacent_difference(rises.begin(), rises.end(), rises.begin());
    EXPECT_LT(LargestStep({rises.begin() + 1, rises.end()}), 0.004f);
}

TEST_F(TapeDeck, LpIsSwitchedWithoutAClickNearTheEnd) {
    for (const bool onDisk : {false, true}) {
        Tape().SetOnDisk(onDisk);
        // About 44.5 periods, so the end and the start are in opposite phase.
        Record(4460);
        for (const bool on : {true, false}) {
            Set({{"Play", 0}, {"Lp", !on}, {"Play", 1}});
            Tick();
            // Stops 60 frames before the end, so the switch comes when the 128 frames of the fade
            // have already begun.
            Sound sound = Play(4400);
            Set("Lp", on);
            const Sound more = Play(500);
            sound.insert(sound.end(), more.begin(), more.end());
            EXPECT_LT(LargestStep(sound), 0.05f) << on << (onDisk ? " on the disk" : "");
            EXPECT_EQ(Get("Play"), on) << "only a loop goes on" << (onDisk ? " on the disk" : "");
        }
    }
}

// Whatever is done to it, and where it ends by itself. Nor does it get louder than before.
TEST_F(TapeDeck, IsNotCutOff) {
    for (const bool onDisk : {false, true}) {
        Tape().SetOnDisk(onDisk);
        // The take then has about 44.25 periods and neither end lies at a zero crossing.
        Play(30);  // so that it begins and ends loud
        Record(4435);
        // "Rec" comes last because it starts a new take over the one that the other cases play.
        for (const auto& [input, value] : {std::pair("Pse", 1.0f),
                                           {"Pos", 50},
                                           {"Pos", 50.6f},
                                           {"Pos", -10},
                                           {"Play", 1},
                                           {"Lp", 1},
                                           {"Play", 0},
                                           {"Rec", 1}}) {
            // Begins with the input alone, so that the change to the tape is measured too.
            Sound sound = Play(25);
            const auto play = [&](int32_t frames) {
                const Sound more = Play(frames);
                sound.insert(sound.end(), more.begin(), more.end());
            };
            Set({{"Lp", 0}, {"Pos", 0}, {"Play", 1}});
            Tick();
            play(1026);
            Set(input, value);
            play(50);
            // Ends the pause of the first case and changes nothing in the others. The 6000 frames
            // after it are longer than the take, so a tape that doesn't loop also reaches its end.
            Set("Pse", 0);
            play(6000);
            EXPECT_LT(LargestStep(sound), 0.05f) << input << ' ' << value << (onDisk ? " on the disk" : "");
            // The sine peaks at 0.5. A fade that added two sounds at too much weight would go
            // above it.
            EXPECT_LT(Peak(sound), 0.501f) << input << ' ' << value << (onDisk ? " on the disk" : "");
        }
        Set("Rec", 0);
    }
}

TEST_F(TapeDeck, BeginsOverSilenceWithItsWholeAttack) {
    Play(30);
    const Sound take = Record(4410);
    doc.Delete(sine);
    Set("In R", 0);
    // Gives the sound that was heard before time to die away.
    Play(kFade);
    Set("Play", 1);
    const Sound played = Play(300);
    EXPECT_GT(std::fabs(take[0]), 0.3f);
    // Compared from frame 0, unlike the other tests: over silence there is nothing to blend with,
    // and a fade would blunt the loud start.
    for (int32_t i = 0; i < 300; ++i) ASSERT_NEAR(played[i], take[i], 1e-4) << i;
}

TEST_F(TapeDeck, BeginsSoftlyWhereALoudInputCrosses0) {
    Play(30);
    Record(4410);
    // Goes on frame by frame until the sine is almost at 0. 440 Hz at 44100 comes by 2205
    // different phases, whose values near 0 are about 0.0014 apart, so one of them falls within
    // the limit. The input is as loud as ever there, though its current sample looks like silence.
    Sound sound = Play(1);
    while (std::fabs(sound[0]) >= 0.001f) sound = Play(1);
    Set("Play", 1);
    std::ranges::copy(Play(300), std::back_inserter(sound));
    EXPECT_LT(LargestStep(sound), 0.05f);
}

TEST_F(TapeDeck, StopsAtTheEndOfItsMemory) {
    // 10 ms are 441 frames, so the tape is full long before the 1000 frames are over.
    Tape().SetLengthMs(10);
    Set("Rec", 1);
    Play(1000);
    EXPECT_EQ(Get("Rec"), 0);
    EXPECT_EQ(Tape().recordedLength, 441);
    doc.ensemble.UpdateModulesFull();  // tells "Rec" again
    Play(10);
    // The input still says 1, but hearing the same value again must not start another take.
    EXPECT_EQ(Get("Rec"), 0);
    EXPECT_EQ(Get("Len"), 10);
}

TEST_F(TapeDeck, KeepsWhatItHasRecordedWhenItIsDeleted) {
    for (const bool onDisk : {true, false}) {
        Tape().SetOnDisk(onDisk);
        Set("Rec", 1);
        Tick();
        Play(44100);
        // The module is deleted in the middle of its take. Undo brings it back, and the fixture
        // goes on with the same pointer.
        doc.Delete(module);
        doc.Undo();
        Tick();
        // One frame lets the outputs catch up.
        Play(1);
        // 44100 frames are 1000 ms. Up to 25 ms may be missing.
        EXPECT_NEAR(Get("Len"), 1000, 25) << onDisk;
        Set("Rec", 0);
    }
}

TEST_F(TapeDeck, AFullDiskLeavesAWholeFile) {
    Tape().SetOnDisk(true);
    Set("Rec", 1);
    Tick();
    {
        const FullDisk disk(100'001);
        // Records until the deck gives up by itself and its position falls back to 0.
        for (Play(1); module->GetRecordPosition() > 0;) Play(4410);
    }
    Tick();
    Tick();
    // One message for the whole take, however often the timer comes.
    ASSERT_EQ(boxes.shown.size(), 1u);
    EXPECT_NE(boxes.LastText().find("Not enough space"), std::string::npos) << boxes.LastText();
    // 99889 bytes at 4 a frame make 24972 whole frames with one byte over, which the file must not
    // count. The 20000 frames played below fit into that.
    EXPECT_EQ(TAudioFile::OpenForRead(file)->frameCount, (100'001 - 112) / 4);
    Set("Play", 1);
    EXPECT_NEAR(Strength(Play(20000), 440), 0.5, 0.01);
}

TEST_F(TapeDeck, ATakeEndsWithItsSampleRate) {
    for (const bool onDisk : {true, false}) {
        Tape().SetOnDisk(onDisk);
        Tape().SetLengthMs(1000);
        Set("Rec", 1);
        Tick();
        Play(2205);
        // Setting the rate that is already there must not end the take: the 2205 frames before and
        // after it make up the 4410 of the length below.
        doc.ensemble.SetSampleRate(44100, true);
        Play(2205);
        EXPECT_EQ(boxes.LastText(), "");
        doc.ensemble.SetSampleRate(88200, true);
        EXPECT_NE(boxes.LastText().find("The sample rate has changed."), std::string::npos) << onDisk;
        boxes.shown.clear();
        Tick();
        Play(10);
        EXPECT_EQ(Get("Rec"), 0);
        Set("Play", 1);
        Play(10);
        // 4410 frames at the old rate. Counted at 88200 they would be just 50 ms.
        EXPECT_EQ(Get("Len"), 100) << onDisk;
        Set({{"Rec", 0}, {"Play", 0}});
        // The next round has to start from the usual rate again.
        doc.ensemble.SetSampleRate(44100, true);
    }
}

TEST_F(TapeDeck, ATakeHasItsTimeAtEveryRate) {
    Tape().SetLengthMs(100);
    // The rate goes up and then down. The take made at 176400 has 17639 frames, twice what 100 ms
    // hold at 88200, and must still be kept whole.
    for (const int32_t rate : {44100, 176400, 88200}) {
        const int32_t before = Tape().recordedLength;
        const float last = Tape().buffer.GetSample(before - 1, 0);
        doc.ensemble.SetSampleRate(rate, true);
        EXPECT_EQ(Tape().recordedLength, before);
        EXPECT_EQ(Tape().buffer.GetSample(before - 1, 0), last) << "It isn't saved anywhere.";
        EXPECT_EQ(Tape().HasUnsavedTake(), before > 0);
        // One frame short of the 100 ms, so that the tape doesn't fill up and end the take before
        // Record has checked it.
        Record(rate / 10 - 1);
    }
}

TEST_F(TapeDeck, HearsWhatSpdAndPosSayAlready) {
    enum { kPlay = 1, kPos = 5, kSpd };
    TAudioFile::Save(file, *ToBuffer(Tone(441, 44100)));
    for (const float speed : {0.5f, 0.0f}) {
        HeardDocument song;
        TSModul* deck = song.Add(ModuleType::kMonoTape);
        // The inputs are wired before a file is loaded, so the deck has to take up values that
        // don't change afterwards.
        song.Wire(song.Constant(0), 0, deck, kPlay);
        song.Wire(song.Constant(50), 0, deck, kPos);
        song.Wire(song.Constant(speed), 0, deck, kSpd);
        song.Hear(deck);
        ASSERT_TRUE(deck->TapedeckLoadAudioFile(file));
        for (const bool isOpened : {false, true}) {
            if (isOpened) song.Open(song.Save());
            // Opening the document replaces its modules, so the deck is looked up again.
            deck = song.Root()->FindByType(ModuleType::kMonoTape);
            song.Play(100);
            // Starts the tape by raising the constant that feeds "Play". It is lowered again at
            // the end of the round.
            deck->mppInPort[kPlay]->GetFeedingOutput()->mpModule->SetRangeMin(1);
            // Speed 0.5 is heard as it is. Speed 0 becomes 1 when the file has just been loaded,
            // but stays 0 in a document that was opened.
            const double heard = speed > 0 || isOpened ? speed : 1;  // loading has set a tape that stood going
            const Sound sound = song.Play(4000);
            if (heard > 0) {
                EXPECT_NEAR(Strength(sound, 441 * heard), 0.5, 0.02) << speed << isOpened;
            }
            // 4000 frames are 90.7 ms at full speed: from 50 the tape gets to 95.35 at speed 0.5,
            // to 140.7 at 1, and stays at 50 at 0.
            EXPECT_NEAR(deck->GetOutputValue(0, 5), 50 + 90.7 * heard, 0.1) << speed << isOpened;
            deck->mppInPort[kPlay]->GetFeedingOutput()->mpModule->SetRangeMin(0);
        }
    }
}

TEST_F(TapeDeck, LoadsAndSavesFiles) {
    EXPECT_FALSE(module->SaveTapeToFile()) << "nothing is recorded";
    Record(2205);
    folder.Write("bad.wav", "RIFF");
    // A file that can't be read must leave the take alone, which the save below shows.
    EXPECT_FALSE(module->TapedeckLoadAudioFile(ZA::GP::FileName(folder.Path("bad.wav"))));
    EXPECT_EQ(boxes.shown.size(), 1u);
    EXPECT_TRUE(module->SaveTapeToFile()) << "the take is still there";
    // The name changes in its case alone, and that is enough for the save to be refused.
    std::filesystem::rename(folder.native + "/take.wav", folder.native + "/Take.wav");
    EXPECT_FALSE(module->SaveTapeToFile()) << "the user gave it no other name";
    std::filesystem::rename(folder.native + "/Take.wav", folder.native + "/take.wav");
    Tape().SetLengthMs(10);
    doc.host.chosenFile = file;
    EXPECT_TRUE(module->SamplerAddOrReplaceSample(false));
    // The file has 2205 frames, or 0.05 seconds. Loading it makes the 10 ms tape longer instead of
    // cutting the sound.
    EXPECT_FLOAT_EQ(module->mpParamX->rangeMax, 0.05f);
    EXPECT_EQ(Get("Len"), 50);
    // The same bytes under an unusual extension have to load too.
    folder.Write("take.old", folder.Read("take.wav"));
    EXPECT_TRUE(module->TapedeckLoadAudioFile(ZA::GP::FileName(folder.Path("take.old"))));
    Set({{"Spd", 2}, {"Play", 1}});
    // At double speed 1100 frames use 2200 of the 2205 on the tape, and 440 Hz become 880.
    EXPECT_NEAR(Strength(Play(1100), 880), 0.5, 0.01);
}

TEST_F(TapeDeck, RecordsOverNoFileThatItDidNotMake) {
    Record(2205);
    ASSERT_TRUE(module->SaveTapeToFile());
    const std::string master = folder.Read("take.wav");
    // Records a short take and returns the name of the file it went to. The frame count proves
    // that the file holds this take.
    const auto recordsInto = [&] {
        Record(441);
        Tick();
        EXPECT_EQ(TAudioFile::OpenForRead(Tape().fileName)->frameCount, 441);
        return Tape().fileName.GetFileName();
    };
    Tape().SetOnDisk(true);  // a tape that was loaded from it
    EXPECT_EQ(recordsInto(), "untitled.wav");
    EXPECT_EQ(recordsInto(), "untitled.wav") << "the next take";
    module->TapedeckLoadAudioFile(file);  // dropped
    EXPECT_EQ(recordsInto(), "untitled1.wav");
    Tape().SetFile(file);  // as a document does
    EXPECT_EQ(recordsInto(), "untitled2.wav");
    folder.Write("library/a.wav", master);
    // Takes away the right to write in the folder, so that the deck has to go elsewhere.
    std::filesystem::permissions(folder.native + "/library", std::filesystem::perms(0555));
    Tape().SetFile(ZA::GP::FileName(folder.Path("library\\a.wav")));
    recordsInto();
    EXPECT_NE(Tape().fileName.GetFolder(), folder.Path("library\\")) << "nobody may write there";
    boxes.shown.clear();
    // Restored so that the folder can be changed and removed again.
    std::filesystem::permissions(folder.native + "/library", std::filesystem::perms(0755));
    Tape().SetFile(file);
    // The document counts as unmodified from here, so the check below shows that the new file name
    // alone modifies it.
    doc.ensemble.mCommandManager->MarkSaved();
    doc.ensemble.SetModifiedOutsideHistory(false, true);
    recordsInto();
    // None of the takes so far may have touched the user's file.
    EXPECT_EQ(folder.Read("take.wav"), master);
    EXPECT_FALSE(doc.ensemble.IsUnmodified()) << "It holds the name.";
    doc.host.chosenFile = file;
    // A file that the user has chosen may be recorded over, even the one that was spared until
    // now.
    Tape().ChooseFile();
    EXPECT_EQ(recordsInto(), "take.wav") << "where the user wants it";
    doc.Duplicate(module);
    EXPECT_NE(recordsInto(), "take.wav") << "The copy has that take.";
    EXPECT_EQ(boxes.LastText(), "");
}

// What the document says of a tape, a copy has heard too.
TEST_F(TapeDeck, ADocumentNamesTheFileThatItsTapeHasHad) {
    // Duplicates whatever module points to at the time and returns the tape of the newest child.
    const auto copy = [&]() -> TRecordBuffer& {
        doc.Duplicate(module);
        return *doc.Root()->mppChild[doc.Root()->mNumChildren - 1]->mpRecBuffer;
    };
    Tape().SetLengthMs(3000);
    Tape().NewFile();
    Record(2205);
    folder.Write("untitled.wav", "somebody else's");
    // A file has taken the tape's name in the meantime, and it must not be replaced.
    EXPECT_FALSE(module->SaveTapeToFile());
    EXPECT_EQ(folder.Read("untitled.wav"), "somebody else's");
    doc.ensemble.mCommandManager->MarkSaved();
    doc.ensemble.SetModifiedOutsideHistory(false, true);
    ASSERT_TRUE(Tape().SaveFile(file));
    EXPECT_FALSE(doc.ensemble.IsUnmodified()) << "It names the file now.";
    EXPECT_EQ(copy().recordedLength, 2205);
    EXPECT_EQ(boxes.LastText(), "");
    const std::string sound = folder.Read("take.wav");
    file.Delete();
    TRecordBuffer& empty = copy();
    doc.ensemble.OnIdle();
    EXPECT_EQ(boxes.LastText(), "Couldn't load " + file.GetShownPath() + "!\n");
    // The copy is empty but keeps the length that was set: 3000 ms are 132300 frames.
    EXPECT_EQ(empty.buffer.length, 3 * 44100);
    EXPECT_FALSE(empty.fileName == file) << "What is there next may be another's.";
    // From here on the empty copy is the one that gets duplicated, so the last check needs it to
    // remember a file that it couldn't load.
    module = doc.Root()->mppChild[doc.Root()->mNumChildren - 1];
    doc.ensemble.SetSampleRate(88200, true);
    folder.Write("take.wav", sound);
    EXPECT_EQ(copy().recordedLength, 2205) << "It is there again.";
}

TEST_F(TapeDeck, ACopyHasTheTakeThatNoFileHas) {
    Record(2205);
    doc.Duplicate(module);
    TSModul* const copy = doc.Root()->mppChild[doc.Root()->mNumChildren - 1];
    EXPECT_TRUE(copy->mpRecBuffer->HasUnsavedTake());
    ASSERT_EQ(copy->mpRecBuffer->recordedLength, 2205);
    // Compares the last frame of both channels, which a copy that is cut short would miss.
    for (const int32_t channel : {0, 1})
        EXPECT_EQ(copy->mpRecBuffer->buffer.GetSample(2204, channel), Tape().buffer.GetSample(2204, channel));
}

TEST_F(TapeDeck, AsksBeforeItReplacesTheUsersFile) {
    TAudioFile::Save(file, *ToBuffer(Tone(441, 5000)));
    const std::string own = folder.Read("take.wav");
    ASSERT_TRUE(module->TapedeckLoadAudioFile(file));
    Record(441);
    // The first question is answered with no and the second with yes. The third save must not ask
    // at all, so two boxes are expected.
    const MessageBoxes answers({kButtonNo, kButtonYes});
    EXPECT_FALSE(module->SaveTapeToFile());
    EXPECT_EQ(folder.Read("take.wav"), own);
    EXPECT_TRUE(module->SaveTapeToFile());
    Record(882);
    EXPECT_TRUE(module->SaveTapeToFile()) << "it is the tape's now";
    EXPECT_EQ(answers.shown.size(), 2u);
}

TEST_F(TapeDeck, AMissingFileStaysNamedAndATakeThatWentElsewhereIsTold) {
    Record(2205);
    // Creates the folder that will play the part of a disk.
    folder.Write("disk/notes");
    ASSERT_TRUE(Tape().SaveFile(ZA::GP::FileName(folder.Path("disk\\take.wav"))));
    Tape().SetOnDisk(true);
    // Lets go of the file before its folder is renamed.
    module->mpStreaming->CloseJob(true);
    std::filesystem::rename(folder.native + "/disk", folder.native + "/unmounted");
    for (int32_t i = 0; i < 2; ++i) doc.Duplicate(module);
    doc.ensemble.OnIdle();
    EXPECT_EQ(boxes.LastText(), "Couldn't load " + Tape().fileName.GetShownPath() + "!\n") << "once for all";
    EXPECT_EQ(boxes.shown.size(), 1u);
    EXPECT_EQ(doc.Root()->mppChild[doc.Root()->mNumChildren - 1]->mpRecBuffer->fileName, Tape().fileName);
    const ZA::GP::FileName named = Tape().fileName;
    // Switching to memory and back must neither forget the name nor create the missing folder.
    for (const bool onDisk : {false, true}) Tape().SetOnDisk(onDisk);
    EXPECT_EQ(Tape().fileName, named);
    EXPECT_FALSE(std::filesystem::exists(folder.native + "/disk"));
    const auto play = [&] {  // as a sequencer does
        Set("Play", 1);
        Tick();
        return Strength(Play(2000), 440);
    };
    for (int32_t i = 0; i < 3; ++i) play();
    // Three starts without the file add one message, not three.
    EXPECT_EQ(boxes.shown.size(), 2u);
    std::filesystem::rename(folder.native + "/unmounted", folder.native + "/disk");
    // Without the sine, what is heard below can come from the tape alone.
    doc.Delete(sine);
    EXPECT_NEAR(play(), 0.5, 0.05) << "It is back.";
    std::filesystem::rename(folder.native + "/disk", folder.native + "/unmounted");
    Set("Play", 0);
    Record(441);
    // The take itself is quiet about its new place. The message comes with the next Tick.
    EXPECT_EQ(boxes.shown.size(), 2u);
    Tick();
    EXPECT_NE(boxes.LastText().find("The recording goes to "), std::string::npos);
    EXPECT_EQ(TAudioFile::OpenForRead(Tape().fileName)->frameCount, 441);
    Tape().fileName.Delete();
}

using TapeDeckThreads = TapeDeck;
// Has no expectations on the sound: it passes if nothing crashes or hangs while the main thread
// changes the tape under a running deck.
TEST_F(TapeDeckThreads, TheTapeChangesWhileEventsWorkTheDeck) {
    TAudioFile::Save(file, *ToBuffer(Tone(441, 5000)));
    Tape().SetLengthMs(100);
    MessageBoxes yes(std::deque<int32_t>(100, 2));
    int blocks = 0;
    AudioThread audio(doc, [&] {
        ++blocks;
        // Every fifth block sets one of the two inputs in turn, over a cycle of 30: "Rec" gets 5,
        // 0 and 10 at blocks 5, 15 and 25, "Play" gets 10, 5 and 0 at 10, 20 and 30.
        if (blocks % 5 == 0) Set(blocks % 2 ? "Rec" : "Play", static_cast<float>(blocks % 15), kAudioContext);
    });
    for (int round = 0; round < 30; ++round) {
        // In each three rounds the tape changes its place once and its length once, to between 1
        // and 28 ms, and is left alone once.
        if (round % 3 == 0) Tape().SetOnDisk(!Tape().isOnDisk);
        if (round % 3 == 1) Tape().SetLengthMs(round);
        for (int i = 0; i < 3; ++i) {
            audio.AwaitBlocks(7);
            Tick();
        }
    }
}

}  // namespace
