/*
 * Tests the player, the recorder and the previews of an ensemble by what is heard, by their status
 * and by the files they leave. The fixture wires the audio inputs to the outputs and writes small
 * sounds into a folder of its own. A test gives commands to a deck and then plays frames, as sound
 * moves on only while the document plays. To record without a start mode, a target is set, Record
 * arms, Pause starts, and Stop must come before the file is read. Questions to the user are
 * answered or collected by a MessageBoxes object that lives while they may come.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/AudioEngine.h"
#include "engine/decks/EngineDecks.h"
#include "engine/decks/TPlayDeck.h"
#include "engine/decks/TPreviewPlayDeck.h"
#include "engine/decks/TRecordDeck.h"
#include "gp/Messages.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TAudioFileMap.h"
#include "media/samples/TRecordBuffer.h"
#include "model/files/EnsembleFile.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/sound/AudioThread.h"
#include "support/sound/MediaPatch.h"
#include "support/sound/TestDocument.h"
#include "uia/Events.h"

namespace {

// An ensemble whose outputs 1 and 2 carry what comes in at 1 and 2.
struct Decks : testing::Test {
    // The kinds of files are registered first, because Take looks one of them up.
    Decks() {
        RegisterStandardFileKinds();
        TSModul *in = doc.Add("Audio In"), *out = doc.Add("Audio Out");
        for (int i = 0; i < 2; ++i) doc.Wire(in, i, out, i);
        doc.ensemble.UpdateModulesFull();
    }

    // One value in both channels throughout, so that a single sample tells which file is heard and
    // how loud.
    ZA::GP::FileName Sound(const std::string& name, float value, int32_t frames) const {
        TAudioBuf samples(true, false, 32, 2, 44100, frames, 0);
        for (int i = 0; i < frames; ++i) samples.SetSample(i, value, -1);
        TAudioFile::Save(folder.Path(name), samples);
        return folder.Path(name);
    }
    // From 0 to 0.5 while 4000 frames are played. It has another rate than they.
    ZA::GP::FileName Rising() const {
        // 4354 frames at 48000 Hz last as long as 4000 at 44100 Hz. The level climbs by about
        // 0.000125 per frame played, so any cut stands out as a far larger step.
        TAudioBuf samples(true, false, 32, 2, 48000, 4354, 0);
        for (int32_t i = 0; i < samples.length; ++i) samples.SetSample(i, static_cast<float>(i) / 8708, -1);
        TAudioFile::Save(folder.Path("rising.wav"), samples);
        return folder.Path("rising.wav");
    }
    // Gives the same path at each call and creates nothing, so it serves to set the target as well
    // as to read it afterwards.
    ZA::GP::FileName Take() const {
        ZA::GP::FileName take(folder.Path("take.wav"));
        take.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
        return take;
    }
    // Plays on and returns the last sample, so asking also moves the decks. More frames give a
    // fade the time to end before the level is looked at.
    float Heard(int32_t frames = 64) { return doc.Play(frames).back(); }
    AudioEngine& Engine() { return *doc.ensemble.mAudioEngine; }

    // Declared before the document, so that it is destroyed after it, when no deck can have a file
    // open in it any more.
    TestFolder folder;
    TestDocument doc;
};

TEST_F(Decks, ThePlayerTakesThePlaceOfTheInputs) {
    TPlayDeck& player = *doc.ensemble.mPlayDeck;
    Sound("a.wav", 0.25f, 1000);
    // The player takes the whole folder and selects the file named here, which is why a.wav counts
    // too.
    player.SetFolderFromFile(Sound("b.wav", 0.5f, 3000));
    EXPECT_EQ(player.GetFiles().size(), 2u);
    EXPECT_EQ(player.GetFile().GetFileName(), "b.wav");
    doc.ensemble.UpdateModulesFull();
    // A selected file replaces the inputs without being started; it is silent until Play.
    EXPECT_EQ(Heard(), 0);
    player.Play();
    EXPECT_NEAR(Heard(), 0.5f, 1e-3);
    // Pause is a switch: the first call stops, the second goes on from there. So far at most 1264
    // of the 3000 frames are used up, and the 4000 further down pass the end.
    player.Pause();
    EXPECT_EQ(Heard(600), 0);
    player.Pause();
    EXPECT_NEAR(Heard(600), 0.5f, 1e-3);
    EXPECT_EQ(Heard(4000), 0) << "the file is over";
    EXPECT_FALSE(player.GetStatus().isPlaying);
}

TEST_F(Decks, TheRecorderTakesUpWhatIsHeard) {
    TPlayDeck& player = *doc.ensemble.mPlayDeck;
    TRecordDeck& recorder = *doc.ensemble.mRecordDeck;
    player.SetFolderFromFile(Sound("a.wav", 0.25f, 100'000));
    const ZA::GP::FileName take = Take();
    recorder.SetTargetFile(take);
    doc.ensemble.UpdateModulesFull();
    player.Play();
    // Now the recorder is armed, and the next 100 frames must not get into the file.
    recorder.Record();
    Heard(100);
    EXPECT_TRUE(recorder.GetStatus().isPaused) << "armed, not running yet";
    // Starts the take, and the next Pause interrupts it. Only the 441 frames between them count,
    // which are 0.01 s, while the 100 after them are left out.
    recorder.Pause();
    Heard(441);
    recorder.Pause();
    Heard(100);
    recorder.Stop();
    EXPECT_NEAR(recorder.GetStatus().length, 0.01f, 1e-5);
    const auto file = TAudioFile::OpenForRead(take);
    EXPECT_EQ(file->frameCount, 441);

    // With the player silent, what is heard next can come only from the recording. It has 441
    // frames, so 1000 more pass its end.
    player.Stop();
    EXPECT_EQ(Heard(600), 0);
    recorder.PlayRecording();
    EXPECT_NEAR(Heard(), 0.25f, 1e-3);
    EXPECT_EQ(Heard(1000), 0);
    recorder.UpdateStatus();
    EXPECT_FALSE(recorder.GetStatus().isPlayingBack);

    // The take exists now, so Record asks first. The answer 1 declines, and nothing may start.
    const MessageBoxes boxes({1});
    recorder.Record();
    EXPECT_EQ(boxes.LastText(), "Overwrite " + take.GetShownPath() + " (will delete its contents)?");
    EXPECT_FALSE(recorder.GetStatus().isRecording);
}

TEST_F(Decks, WhatLeavesByOneOutputIsRecordedOnBothSides) {
    TSModul* const out = doc.Root()->FindByType(ModuleType::kAudioOut);
    doc.ensemble.mPlayDeck->SetFolderFromFile(Sound("a.wav", 0.25f, 100'000));
    doc.ensemble.mRecordDeck->SetTargetFile(Take());
    // Takes away one side after the other; the one that is left must appear in both channels of
    // the file. Undo at the end of the round puts the wire back for the next.
    for (const int32_t unused : {0, 1}) {
        const MessageBoxes boxes({kButtonOk});  // the second take replaces the first
        doc.Unwire(out, unused);
        doc.ensemble.mPlayDeck->Play();
        doc.ensemble.mRecordDeck->Record();
        doc.ensemble.mRecordDeck->Pause();
        Heard(441);
        doc.ensemble.mRecordDeck->Stop();
        TAudioBuf take(true, false, 32, 2, 44100, 441, 0);
        TAudioFile::OpenForRead(Take())->LoadInto(take);
        // The last of the 441 frames, where a fade at the start is long over.
        for (const int32_t side : {0, 1}) EXPECT_NEAR(take.GetSample(440, side), 0.25f, 1e-3) << unused << side;
        doc.Undo();
    }
}

// Also those that follow each other within a block. The player begins with the first.
TEST_F(Decks, TheRecorderTakesUpEveryNoteWhole) {
    // Each sample tells its own place: frame 250 holds 0.25. So a recorded sample times 1000 is
    // the frame of the file that the player was at.
    TAudioBuf ramp(true, false, 32, 2, 44100, 1000, 0);
    for (int i = 0; i < 1000; ++i) ramp.SetSample(i, static_cast<float>(i) / 1000, -1);
    TAudioFile::Save(folder.Path("ramp.wav"), ramp);
    doc.ensemble.mPlayDeck->SetFolderFromFile(ZA::GP::FileName(folder.Path("ramp.wav")));
    doc.ensemble.UpdateModulesFull();
    doc.Add("Instrument");
    // With mode 2 for both, notes start and end what is recorded.
    Engine().mRecStartMode = Engine().mRecStopMode = 2;
    Engine().mPlayerFollowsRecorder = true;
    doc.ensemble.mRecordDeck->SetTargetFile(Take());
    doc.ensemble.mRecordDeck->Record();
    std::vector<int32_t> expected;
    // The player starts with the note at 10 and runs on through the pauses, so frame i carries
    // place i - 10. The note at 40 therefore begins with place 30, and places 20 to 29 are
    // missing, as no key was down. In all 10 + 10 + 10 + 70 + 9 = 109 frames are expected.
    for (const auto& [from, to] : {std::pair(10, 20), {20, 30}, {40, 50}, {60, 130}, {131, 140}}) {
        doc.Send(from, {0x90, 60, 100});
        doc.Send(to, {0x80, 60, 0});
        for (int32_t i = from; i < to; ++i) expected.push_back(i - 10);
    }
    doc.Play(200);
    doc.ensemble.mRecordDeck->Stop();
    const auto file = TAudioFile::OpenForRead(Take());
    ASSERT_EQ(file->frameCount, static_cast<int32_t>(expected.size()));
    TAudioBuf take(true, false, 32, 2, 44100, file->frameCount, 0);
    file->LoadInto(take);
    // Neighbours differ by 1 here, so a tolerance of 0.1 finds a shift by a single frame.
    for (int32_t i = 0; i < take.length; ++i) ASSERT_NEAR(take.GetSample(i, 0) * 1000, expected[i], 0.1) << i;
}

// The second one waits a sample for the end of the first.
TEST_F(Decks, TheRecorderWaitsForANoteThatIsHeard) {
    // Of the three notes just the last one starts the recording. The first sounds already when
    // Record is called, and the second comes in on a channel that the instrument doesn't receive.
    // That leaves the 64 frames of the last round.
    doc.Add("Instrument")->mpInstr->SetReceiveChannel(1, kGuiContext);
    Engine().mRecStartMode = 2;
    doc.ensemble.mRecordDeck->SetTargetFile(Take());
    doc.Send(0, {0x90, 60, 100});
    doc.Play(64);
    doc.ensemble.mRecordDeck->Record();
    for (const uint8_t channel : {1, 0}) {
        doc.Send(0, {0x80, 60, 0});
        doc.Send(0, {uint8_t(0x90 | channel), 60, 100});
        doc.Play(64);
    }
    doc.ensemble.mRecordDeck->Stop();
    EXPECT_EQ(TAudioFile::OpenForRead(Take())->frameCount, 64);
}

TEST_F(Decks, ARecordingEndsWithItsSampleRate) {
    MessageBoxes boxes;
    TRecordDeck& recorder = *doc.ensemble.mRecordDeck;
    recorder.SetTargetFile(Take());
    recorder.Record();
    recorder.Pause();
    // Nothing has been recorded yet, so the take simply gets the new rate. Setting the same rate
    // again, as below, is no change and must not end it either.
    doc.ensemble.SetSampleRate(88200, true);  // before the first block
    doc.Play(882);
    doc.ensemble.SetSampleRate(88200, true);
    doc.Play(882);
    EXPECT_EQ(boxes.LastText(), "");
    // Now there are frames at another rate, which can't go on in the same file. The length is
    // still counted at the old rate: 2 * 882 / 88200 = 0.02 s.
    doc.ensemble.SetSampleRate(44100, true);
    EXPECT_NE(boxes.LastText().find("The sample rate has changed."), std::string::npos);
    EXPECT_FALSE(recorder.GetStatus().isRecording);
    EXPECT_FLOAT_EQ(recorder.GetStatus().length, 0.02f);
}

// Two beats after the clock has started, for one bar.
TEST_F(Decks, TheRecorderFollowsTheClock) {
    TRecordDeck& recorder = *doc.ensemble.mRecordDeck;
    recorder.SetTargetFile(Take());
    // A beat lasts 22050 frames at this tempo. The recording runs from beat 2, after 1 s, for four
    // beats or 88200 frames, and so is over after 3 s.
    Engine().SetTempo(120, kGuiContext);
    Engine().mRecStartMode = 1;
    Engine().mRecStopMode = 3;
    Engine().mRecStartBeat = 2;
    Engine().mRecLengthBeats = 4;
    recorder.Record();
    Engine().SetSongPosition(0, true, kGuiContext);
    Engine().ClockStart(true, kGuiContext);
    // Plays 4 s, one more than needed. If the recorder didn't end by itself, Stop would leave 3 s
    // in the file instead of 2.
    for (int i = 0; i < 40; ++i) doc.Play(4410);
    recorder.Stop();
    EXPECT_EQ(TAudioFile::OpenForRead(Take())->frameCount, 2 * 44100);
}

TEST_F(Decks, PreviewsAreHeardInsteadOfTheEnsemble) {
    TPreviewPlayDeck& preview = *doc.ensemble.mPreviewDeck;
    preview.LoadFile(Sound("a.wav", 0.5f, 1000));
    // -20 dB is a tenth, so 0.5 is heard as 0.05, from the first frame on.
    preview.SetVolume(TPreviewPlayDeck::kFile, -20);
    preview.Play(TPreviewPlayDeck::kFile);
    EXPECT_THAT(doc.Play(64), testing::Each(testing::FloatNear(0.05f, 1e-4)));
    EXPECT_EQ(Heard(2000), 0);

    TSModul* sampler = doc.Add("Sampler");
    sampler->mpSampleMap->AddSampleFile(Sound("b.wav", 0.25f, 1000));
    // Chosen before the preview loads from the sampler, which it is given without any word on
    // which sample to take.
    sampler->mpSampleMap->currentPosition = 0;
    // Each side has a volume of its own. The file is back at full level here, while the sample
    // below is heard at a tenth of 0.25.
    preview.SetVolume(TPreviewPlayDeck::kFile, 0);
    preview.Play(TPreviewPlayDeck::kFile);
    EXPECT_NEAR(Heard(), 0.5f, 1e-4);
    preview.StopSide(TPreviewPlayDeck::kFile);
    Heard(1000);
    preview.SetVolume(TPreviewPlayDeck::kSample, -20);
    preview.LoadModuleSample(sampler);
    preview.Play(TPreviewPlayDeck::kSample);
    EXPECT_THAT(doc.Play(64), testing::Each(testing::FloatNear(0.025f, 1e-4)));
    // The sample goes away while its preview is still playing. The deck must not go on reading it.
    sampler->mpSampleMap->RemoveSamples(false);
    EXPECT_EQ(Heard(1000), 0);
    preview.SetVolume(TPreviewPlayDeck::kSample, 0);
}

TEST_F(Decks, PlayerAndRecorderAreNotCutOff) {
    TPlayDeck& player = *doc.ensemble.mPlayDeck;
    TRecordDeck& recorder = *doc.ensemble.mRecordDeck;
    player.SetFolderFromFile(Rising());
    recorder.SetTargetFile(Take());
    player.Play();
    recorder.Record();
    recorder.Pause();
    // The take holds 3500 of the 4000 frames and so ends at about 0.44. Played back to its end, it
    // would stop with a large step if nothing faded it.
    std::vector<float> sound = doc.Play(3500);
    recorder.Stop();
    // The order matters, as each command meets the state that the one before it left: the first
    // two pause and go on, then the file is selected again while it plays, and so on. The last
    // state of a round is also the first of the next.
    const std::function<void()> commands[] = {[&] { player.Pause(); },
                                              [&] { player.Pause(); },
                                              [&] { player.SelectFile(0); },
                                              [&] { player.Stop(); },
                                              [&] { player.Play(); },
                                              [&] { player.SelectFile(-1); },
                                              [&] { recorder.PlayRecording(); },
                                              [&] { recorder.Pause(); },
                                              [&] { recorder.Pause(); },
                                              [&] { recorder.Stop(); },
                                              [&] { recorder.PlayRecording(); },
                                              [&] {
                                                  // The player was left without a file by
                                                  // SelectFile(-1). It gets it back while the take is
                                                  // being played, so the two change places.
                                                  player.SelectFile(0);
                                                  player.Play();
                                              }};
    // After 3000 frames a ramp is high when the command comes, and a cut would be a step of more
    // than 0.3. After 100 the next command may fall into a fade that still runs.
    for (const int32_t frames : {3000, 100, 700}) {
        for (const auto& command : commands) {
            command();
            const std::vector<float> more = doc.Play(frames);
            sound.insert(sound.end(), more.begin(), more.end());
        }
    }
    // Makes sure that there was sound at all, since silence would pass the test for steps as well.
    EXPECT_GT(MediaPatch::Peak(sound), 0.4f);
    EXPECT_LT(MediaPatch::LargestStep(sound), 0.01f);
}

TEST_F(Decks, LoopIsSwitchedWithoutAClickNearTheEnd) {
    TPlayDeck& player = *doc.ensemble.mPlayDeck;
    TRecordDeck& recorder = *doc.ensemble.mRecordDeck;
    player.SetFolderFromFile(Rising());
    // Both decks go through the same steps. They differ in the call that starts them, which is
    // handed in.
    const auto test = [&](auto& deck, const auto& play) {
        for (const bool on : {true, false}) {
            deck.SetLoop(!on);
            play();
            // Leaves 50 frames until the end, so the deck has to change its mind shortly before it
            // gets there. A bare jump back to the start would be a step of 0.5.
            std::vector<float> sound = doc.Play(3950);
            deck.SetLoop(on);
            const std::vector<float> more = doc.Play(500);
            // With the loop on, the file is 450 frames into its second round by now, at about
            // 0.056. With it off there is silence.
            EXPECT_EQ(more.back() > 0.01f, on);
            sound.insert(sound.end(), more.begin(), more.end());
            EXPECT_LT(MediaPatch::LargestStep(sound), 0.02f) << on;
            deck.Stop();
            // Lets the sound fade out, so that the next round starts from silence.
            doc.Play(200);
        }
    };
    test(player, [&] { player.Play(); });
    // Without a file the player is silent, and only the recorder is measured. Its target is an
    // existing file, which it can play without having recorded it.
    player.SelectFile(-1);
    recorder.SetTargetFile(Rising());
    test(recorder, [&] { recorder.PlayRecording(); });
}

// Neither the preview nor the ensemble, whatever follows what.
TEST_F(Decks, PreviewsAreNotCutOff) {
    // A steady level under the previews, so that both the way into a preview and the way back can
    // be checked for steps.
    doc.ensemble.mPlayDeck->SetFolderFromFile(Sound("ensemble.wav", 0.25f, 100'000));
    doc.ensemble.mPlayDeck->Play();
    EXPECT_NEAR(Heard(), 0.25f, 1e-4);
    const ZA::GP::FileName file = Rising();
    TSModul* sampler = doc.Add("Sampler");
    sampler->mpSampleMap->AddSampleFile(file);
    sampler->mpSampleMap->currentPosition = 0;

    TPreviewPlayDeck& preview = *doc.ensemble.mPreviewDeck;
    preview.LoadFile(file);
    preview.LoadModuleSample(sampler);
    // A first frame of the ensemble, so that the step into the first preview is measured too.
    std::vector<float> sound = doc.Play(1);
    // Collects everything for the test of the steps at the end, but returns the peak of just the
    // new part.
    const auto play = [&](int32_t frames) {
        const std::vector<float> more = doc.Play(frames);
        sound.insert(sound.end(), more.begin(), more.end());
        return MediaPatch::Peak(more);
    };
    // All four pairs of sides, including a side that is started again over itself. Each change
    // comes after 3500 frames, when the ramp is at about 0.44.
    for (const auto side : {TPreviewPlayDeck::kFile, TPreviewPlayDeck::kSample}) {
        for (const auto next : {TPreviewPlayDeck::kFile, TPreviewPlayDeck::kSample}) {
            preview.Play(side);
            play(3500);
            preview.Play(next);
            play(3500);
            preview.StopSide(next);
            play(100);
        }
    }
    preview.Play(TPreviewPlayDeck::kFile);
    EXPECT_GT(play(4000), 0.45f);
    // The ramp gets to its top of 0.5 in this part, so it isn't faded out early. Afterwards the
    // ensemble is back at its 0.25.
    EXPECT_NEAR(play(1000), 0.5f, 0.01f) << "at its own end";
    EXPECT_NEAR(Heard(), 0.25f, 1e-4);
    EXPECT_LT(MediaPatch::LargestStep(sound), 0.003f);
}

// What is replaced fades out while the new sound fades in. Over silence that has its whole attack.
TEST_F(Decks, LoudPreviewsDontAddUp) {
    TPreviewPlayDeck& preview = *doc.ensemble.mPreviewDeck;
    const ZA::GP::FileName files[] = {Sound("a.wav", 0.9f, 100'000), Sound("b.wav", 0.8f, 100'000)};
    const auto play = [&](const ZA::GP::FileName& file) {
        preview.LoadFile(file);
        preview.Play(TPreviewPlayDeck::kFile);
        return doc.Play(2000);
    };
    // Nothing is heard before the first preview, so its first sample has the full level already.
    EXPECT_NEAR(play(files[0]).front(), 0.9f, 0.001f);
    // Takes b, a and b in turn. Without a fade the two would add up to 1.7 for a moment; the peak
    // must stay at that of the louder one.
    for (int i = 1; i < 4; ++i) {
        const std::vector<float> sound = play(files[i % 2]);
        EXPECT_LT(MediaPatch::Peak(sound), 0.901f);
        EXPECT_LT(MediaPatch::LargestStep(sound), 0.005f);
    }
    preview.StopSide(TPreviewPlayDeck::kFile);
    doc.ensemble.mPlayDeck->SetFolderFromFile(files[0]);
    doc.ensemble.mPlayDeck->Play();
    // Gives the stopped preview time to go and the ensemble time to come back, before a preview
    // starts over it.
    Heard(2000);
    EXPECT_LT(MediaPatch::Peak(play(files[1])), 1) << "over a loud ensemble";
}

TEST_F(Decks, TapesMoveBetweenMemoryAndDisk) {
    TRecordBuffer tape(doc.Add("Tapedeck 1-Ch"), 1);
    // The length is limited to an hour: 5000 s would be 220,500,000 frames, but 3600 * 44100 =
    // 158,760,000 are given.
    tape.SetLengthMs(5'000'000);
    EXPECT_EQ(tape.buffer.length, 158'760'000);
    tape.SetFile(Sound("a.wav", 0.5f, 1000));
    EXPECT_EQ(tape.recordedLength, 1000);
    EXPECT_NEAR(tape.buffer.GetSample(999, 0), 0.5f, 1e-4);
    // Each of the next three calls would throw away what is on the tape, so each one asks. The
    // answer 3 refuses, and the call returns false and leaves the tape alone.
    tape.isUnsaved = true;
    const MessageBoxes boxes({3, 3, 3});  // the user keeps the recording
    EXPECT_FALSE(tape.SetOnDisk(true));
    EXPECT_FALSE(tape.SetLengthMs(10));
    EXPECT_FALSE(tape.LoadFile(Sound("b.wav", 0.25f, 10)));
    // Saving clears the mark, so the move to disk below needs no further answer; the three are
    // used up.
    tape.SaveFile(folder.Path("saved.wav"));
    EXPECT_FALSE(tape.isUnsaved);
    EXPECT_TRUE(tape.SetOnDisk(true));
    // On disk the buffer holds only 20 ms, or 882 frames, while the recorded length still tells of
    // all 1000. Back in memory the last of them must be there again.
    EXPECT_EQ(tape.buffer.length, 882);
    EXPECT_EQ(tape.recordedLength, 1000);
    EXPECT_TRUE(tape.SetOnDisk(false));
    EXPECT_NEAR(tape.buffer.GetSample(999, 0), 0.5f, 1e-4);
}

}  // namespace

// Three rounds of 441 frames make 0.03 s. The second Play comes while the file is running and the
// third after a pause, and neither may go back to the start.
TEST_F(Decks, PlayGoesOnWhereThePlayerIs) {
    TPlayDeck& player = *doc.ensemble.mPlayDeck;
    player.SetFolderFromFile(Sound("a.wav", 0.5f, 10000));
    for (int i = 0; i < 3; ++i) {
        if (i == 2) player.Pause();
        player.Play();
        Heard(441);
    }
    EXPECT_NEAR(player.GetStatus().position, 0.03f, 1e-4);
}

TEST_F(Decks, EachDocumentHasItsOwnFilesAlsoWhenTheyAreMissing) {
    TPlayDeck& player = *doc.ensemble.mPlayDeck;
    TRecordDeck& recorder = *doc.ensemble.mRecordDeck;
    // The untitled target is noted before anything is restored, as the recorder falls back to it
    // when a path can't be used.
    const std::string found = Sound("a.wav", 0.5f, 1000).GetPath(), untitled = recorder.GetTarget().GetPath();
    // No path, one in a folder that doesn't exist, and one in a folder that does but without the
    // file. The player can open none of them, but the recorder can create the last.
    for (const std::string& other : {std::string(), std::string("C:\\nowhere\\b.wav"), folder.Path("b.wav")}) {
        const bool canRecord = other == folder.Path("b.wav");
        for (const std::string& path : {found, other}) {
            player.RestoreFile(path);
            recorder.RestoreFile(path);
            // The stored path is the one the document named, even if nothing is there, so saving
            // the document doesn't lose it. GetFilePath and GetTarget tell what is really in use.
            EXPECT_EQ(player.GetStoredPath(), path);
            EXPECT_EQ(recorder.GetStoredPath(), path);
            EXPECT_EQ(player.GetFilePath(), path == found ? found : "");
            EXPECT_EQ(recorder.GetTarget().GetPath(), path == found || canRecord ? path : untitled);
        }
        player.RestoreFile(found);
        recorder.RestoreFile(found);
        // Otherwise Record would go into a.wav, the very file that the player is playing.
        recorder.NewUntitledFile();
        player.Play();
        Heard();
        player.RestoreFile(found);
        EXPECT_GT(player.GetStatus().position, 0) << "it doesn't start again";
        recorder.Record();
        // Neither deck may be torn from its work: the sound that is playing stays, while the new
        // paths are already the stored ones.
        player.RestoreFile(other);
        recorder.RestoreFile(other);
        EXPECT_EQ(player.GetFilePath(), found) << "it plays on";
        EXPECT_EQ(player.GetStoredPath(), other);
        EXPECT_EQ(recorder.GetStoredPath(), other) << "also while it records into another file";
        recorder.Stop();
        // Marks the document as unmodified, so that the last check shows that taking the file away
        // counts as a change.
        doc.ensemble.SetModifiedOutsideHistory(false, true);
        player.SelectFile(-1);
        EXPECT_EQ(player.GetStoredPath(), "");
        EXPECT_FALSE(doc.ensemble.IsUnmodified());
    }
    // Everything gets a value other than its default first, so that Clear has something to put
    // back.
    player.RestoreFile(found);
    recorder.RestoreFile(found);
    Engine().mRecStartMode = 1;
    player.SetLoop(true);
    doc.ensemble.Clear();
    EXPECT_EQ(player.GetStoredPath() + player.GetFilePath() + recorder.GetStoredPath(), "");
    EXPECT_FALSE(player.GetLoop() || Engine().mRecStartMode) << "a file of an old version says nothing of them";
}

TEST_F(Decks, AFileOfTheSameNameOnlyStandsInForTheSongsOwn) {
    TPlayDeck& player = *doc.ensemble.mPlayDeck;
    const std::string other = Sound("a.wav", 0.5f, 1000).GetPath();
    player.SetFolderFromFile(ZA::GP::FileName(other));
    // That path can't be opened, but the folder chosen before has a file of the same name. It is
    // played in place of the missing one, while the stored path remains that of the song.
    player.RestoreFile("C:\\unmounted\\a.wav");
    EXPECT_EQ(player.GetFilePath(), other);
    EXPECT_EQ(player.GetStoredPath(), "C:\\unmounted\\a.wav");
}

TEST_F(Decks, ATakeGoesToTheDocumentsWhileTheFolderForRecordingsIsAway) {
    TRecordDeck& recorder = *doc.ensemble.mRecordDeck;
    const MessageBoxes boxes;
    // A folder that isn't there, set as the default of the host, which the recorder is told to
    // follow.
    doc.host.audioFolder = "C:\\unmounted\\";
    recorder.FollowDefaultFolder();
    recorder.Record();
    recorder.Pause();
    doc.Play(1000);
    // Nothing may interrupt the take. The message about the folder comes with the timer after
    // Stop, which the test calls by hand.
    EXPECT_EQ(boxes.LastText(), "");
    recorder.Stop();
    Engine().mpDecks->recorder.stream.HandleEvent(ZA::UIA::kTimer, nullptr);
    const ZA::GP::FileName take = recorder.GetTarget();
    EXPECT_NE(boxes.LastText().find("/unmounted can't be written"), std::string::npos) << boxes.LastText();
    EXPECT_EQ(TAudioFile::OpenForRead(take)->frameCount, 1000);
    EXPECT_EQ(recorder.GetStoredPath(), "") << "the document names no other folder";
    // The take went to a place that the test didn't choose, so it is removed here.
    take.Delete();
}

TEST_F(Decks, RenamingLosesNoFile) {
    TRecordDeck& recorder = *doc.ensemble.mRecordDeck;
    ZA::GP::FileName take = Sound("take.wav", 0.5f, 100);
    take.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
    recorder.SetTargetFile(take);
    const std::string bytes = folder.Read("take.wav");
    // Creates a folder whose name looks like that of a sound. Renaming the take to it must fail
    // and leave alone what is inside.
    folder.Write("folder.wav/kept", "kept");
    folder.Write("old.wav", "old");
    const MessageBoxes boxes;
    recorder.Rename("folder.wav");
    EXPECT_EQ(folder.Read("folder.wav/kept"), "kept");
    // This name belongs to a file, which the take replaces. That the bytes arrive also shows that
    // the failed attempt before has lost neither the take nor the target.
    recorder.Rename("old.wav");
    EXPECT_EQ(folder.Read("old.wav"), bytes);
    EXPECT_FALSE(take.Exists());
}

// Setting the target, renaming it, and writing and checking the ensemble could each complain about
// the same file. The boxes of all these steps are counted together and must be one.
TEST_F(Decks, TheUserHearsOnceOfADamagedTake) {
    folder.Write("take.wav", "damaged");
    const MessageBoxes boxes;
    doc.ensemble.mRecordDeck->SetTargetFile(Take());
    doc.ensemble.mRecordDeck->Rename("other.wav");
    ZA::GP::FileName file(folder.Path("doc.ens"));
    file.SetKind(GetStandardFileKind(ZA::GP::kUnknownKind));
    WriteEnsembleFile(doc.ensemble, file);
    CheckEnsembleFile(file, true);
    EXPECT_EQ(boxes.shown.size(), 1u);
}

using DeckThreads = Decks;

// The alias of the fixture gives this test a suite name of its own, so a filter can pick it apart
// from the others.
TEST_F(DeckThreads, TakeCommandsWhileBlocksRun) {
    TRecordDeck& recorder = *doc.ensemble.mRecordDeck;
    TPreviewPlayDeck& preview = *doc.ensemble.mPreviewDeck;
    recorder.SetTargetFile(Take());
    TSModul* sampler = doc.Add("Sampler");
    sampler->mpSampleMap->AddSampleFile(Sound("a.wav", 0.25f, 200));
    sampler->mpSampleMap->currentPosition = 0;
    preview.LoadModuleSample(sampler);
    // Arms the recorder. The 30 calls of Pause below then start and interrupt it in turn, so some
    // of the blocks get recorded.
    recorder.Record();
    {
        // Plays blocks on another thread for as long as it lives. The scope ends before
        // recorder.Stop, so the checks after it run without that thread.
        const AudioThread audio(doc);
        for (int i = 0; i < 30; ++i) {
            i % 2 ? Engine().ClockStop(kGuiContext) : Engine().ClockStart(true, kGuiContext);
            Engine().SetControlRate(100 + i);
            recorder.Pause();
            preview.Play(TPreviewPlayDeck::kSample);
            // Two more blocks must pass before the next round, so that the commands really meet a
            // running engine and don't all fall between two blocks.
            audio.AwaitBlocks(2);
            // The sample has 200 frames, about 0.0045 s. A position beyond 0.01 would be one that
            // the sample never had.
            EXPECT_LT(preview.GetStatus(TPreviewPlayDeck::kSample).position, 0.01f);
            EXPECT_GE(Engine().GetOutputPeakEven(), 0);
        }
    }
    recorder.Stop();
    EXPECT_GT(recorder.GetStatus().length, 0);
}
