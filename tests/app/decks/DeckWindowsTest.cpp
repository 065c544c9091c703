/*
 * Works the recorder, the player, the preview and the MIDI file player through their windows in a
 * running program, with a temporary folder as the user's library. Sound moves on when a test calls
 * Record or Listen, and windows follow on Tick, so loops that wait for a button to change call
 * both. Results are read from the switches, the frame counts of the files written, the engine's
 * fields and the document's unmodified state. MarkSaved clears that state before a step whose
 * effect on it is to be seen.
 */
#include <gmock/gmock.h>

#include "app/Folders.h"
#include "app/decks/PlayerboxForm.h"
#include "app/decks/RecorderSettingsForm.h"
#include "app/decks/RecorderboxForm.h"
#include "engine/AudioEngine.h"
#include "engine/decks/TPreviewPlayDeck.h"
#include "gp/Messages.h"
#include "media/files/TAudioFile.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "resources/FormIds.h"
#include "support/FullDisk.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "support/sound/MediaPatch.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/structure/OutPortView.h"

namespace {

using namespace std::string_literals;
using platform::DialogRequest;
using Recorder = RecorderboxForm;

struct DeckWindowThreads : testing::Test {
    // Runs after folder and program are constructed, so it moves the library of a program that is
    // already running. Takes then go into Audio Files below the test's folder.
    DeckWindowThreads() { SetUserLibraryFolder(folder.Path()); }

    ZA::PVX::SwitchControl* Switch(int32_t id, int32_t form = FormId::kRecorder) {
        return program.FindControl<ZA::PVX::SwitchControl>(form, id);
    }
    // It takes two clicks, first Record and then Pause, before sound goes into the file.
    void StartRecording() {
        program.Choose(Command::kToggleRecorder);
        program.Click(Switch(Recorder::kRecord));
        program.Click(Switch(Recorder::kPause));
    }
    // Opens the file anew and takes the count it states, so it also shows that the file can be
    // read.
    int32_t CountFrames(const std::string& name) { return TAudioFile::OpenForRead(folder.Path(name), 1)->frameCount; }

    const std::string take = "Audio Files\\untitled Audiofile.wav";
    TestFolder folder;
    RunningProgram program;
};

// One long note.
const std::string kSong =
    "MThd\0\0\0\6\0\0\0\1\0\x60MTrk\0\0\0\x15\0\xff\x51\3\x06\x1a\x80\0\x90\x3c\x64\x8f\xff\x7f\x80\x3c\0\0\xff\x2f\0"s;

}  // namespace

TEST_F(DeckWindowThreads, ATakeIsRecordedKeptRenamedAndPlayed) {
    program.display.KeyDown('Q');
    StartRecording();
    program.Record(20000);
    program.Click(Switch(Recorder::kStop));
    const int32_t frames = CountFrames(take);
    EXPECT_GE(frames, 20000);
    EXPECT_FALSE(program.Document().mRecordDeck->IsTargetChosen()) << "or documents would store this path";

    // The take exists by now, so Record asks before replacing it. After Cancel the button must
    // come up again.
    program.display.Answer(DialogRequest::kMessage, kButtonCancel);
    program.Click(Switch(Recorder::kRecord));
    EXPECT_THAT(program.LastMessage(), testing::StartsWith("Overwrite /"));
    EXPECT_FALSE(Switch(Recorder::kRecord)->GetValue());

    auto* const name = program.FindControl<ZA::PVX::TextEditControl>(FormId::kRecorder, Recorder::kFileName);
    program.Click(name);
    // The name has a dot in it, and .5 must not pass for the file's ending: .wav is still added.
    name->SetText("Take 1.5");
    program.Key(platform::kEnter);
    EXPECT_EQ(CountFrames("Audio Files\\Take 1.5.wav"), frames);

    program.Choose(Command::kTogglePlayer);
    program.display.Answer(DialogRequest::kOpenFile, 0, folder.Path("Audio Files\\Take 1.5.wav"));
    // Marked as saved before each of the two clicks, so that each proves by itself that it changes
    // the document.
    program.MarkSaved();
    program.Click(Switch(PlayerboxForm::kChooseFile, FormId::kPlayer));
    EXPECT_FALSE(program.Document().IsUnmodified());
    program.MarkSaved();
    program.Click(Switch(PlayerboxForm::kLoop, FormId::kPlayer));
    EXPECT_FALSE(program.Document().IsUnmodified());
    program.Click(Switch(PlayerboxForm::kPlay, FormId::kPlayer));
    EXPECT_EQ(Switch(PlayerboxForm::kFiles, FormId::kPlayer)->GetText(), "Take 1.5.wav");
    EXPECT_TRUE(program.Document().mPlayDeck->GetStatus().isPlaying);
    // The port has a view to ask for its label only while the structure window shows it.
    program.Root()->OpenStructureWindow(nullptr);
    const TOutPort& input = *program.Document().mAudioInModule->mppOutPort[0];
    EXPECT_EQ(input.mpView->GetLabel(), "Pl L");
    EXPECT_EQ(input.mLabel, "1") << "as it is saved";
    EXPECT_FALSE(Switch(PlayerboxForm::kStop, FormId::kPlayer)->GetValue());
    // Twice the length of the file: without the loop the player would have come to its end.
    program.Record(2 * frames);
    program.Tick();
    EXPECT_TRUE(Switch(PlayerboxForm::kPlay, FormId::kPlayer)->GetValue()) << "it loops";
    program.Click(Switch(PlayerboxForm::kLoop, FormId::kPlayer));
    // The stop comes late and after no fixed time, so the test waits for it, at most 100 lengths
    // of the file.
    for (int i = 0; i < 100 && !Switch(PlayerboxForm::kStop, FormId::kPlayer)->GetValue(); ++i) {
        program.Record(frames);  // what was read ahead still sounds
        program.Tick();
    }
    EXPECT_TRUE(Switch(PlayerboxForm::kStop, FormId::kPlayer)->GetValue());
    // Row 1 is the entry for no file and row 2 the file chosen before. The button shows whichever
    // was taken.
    for (const auto& [row, text] : {std::pair{1, "Select File"}, {2, "Take 1.5.wav"}}) {
        program.display.Answer(DialogRequest::kMenu, row);
        program.Click(Switch(PlayerboxForm::kFiles, FormId::kPlayer));
        EXPECT_EQ(Switch(PlayerboxForm::kFiles, FormId::kPlayer)->GetText(), text);
    }
}

TEST_F(DeckWindowThreads, APreviewIsHeardWhileNothingFeedsTheOutputs) {
    TAudioFile::Save(folder.Path("tone.wav"), *MediaPatch::ToBuffer(MediaPatch::Tone(441, 44100)));
    program.Choose(Command::kNew);
    // Without the output module nothing in the ensemble reaches the outputs, so the preview has to
    // be heard without it.
    TestDocument(program.Document()).Delete(program.Document().mAudioOutModule);
    program.Tick();
    // Fetched after the new ensemble was made, because the preview deck is reached through the
    // document.
    TPreviewPlayDeck& preview = *program.Document().mPreviewDeck;
    preview.LoadFile(ZA::GP::FileName(folder.Path("tone.wav")));
    preview.Play(TPreviewPlayDeck::kFile);
    EXPECT_GT(program.Listen(), 0.01);
}

TEST_F(DeckWindowThreads, RecordsIntoTheChosenFile) {
    program.Choose(Command::kToggleRecorder);
    program.display.Answer(DialogRequest::kSaveFile, 0, folder.Path("Solo.wav"));
    program.Click(Switch(Recorder::kChooseFile));
    EXPECT_FALSE(program.Document().IsUnmodified());
    for (const int32_t id : {Recorder::kRecord, Recorder::kPause}) program.Click(Switch(id));
    program.Record(20000);
    program.Click(Switch(Recorder::kStop));
    EXPECT_GE(CountFrames("Solo.wav"), 20000);
    EXPECT_TRUE(program.Document().mRecordDeck->IsTargetChosen());
    // The first click gives up the chosen file, which changes the document. The second finds none
    // chosen and must leave the document unmodified.
    for (const bool isSame : {false, true}) {
        program.MarkSaved();
        program.Click(Switch(Recorder::kNewFile));
        EXPECT_EQ(program.Document().IsUnmodified(), isSame);
    }
}

TEST_F(DeckWindowThreads, ARecordingIsAWholeFileAllTheTimeAndOnAFullDisk) {
    StartRecording();
    program.Record(3 * 44100);
    // A frame takes 4 bytes, so the loop below waits until 3 * 44100 frames, 529200 bytes, have
    // reached the disk.
    const std::string native = folder.native + "/Audio Files/untitled Audiofile.wav";
    while (std::filesystem::file_size(native) < 4 * 3 * 44100) program.Record(4096);
    // Copied while the recording goes on, as a crash would leave it. The copy must open and state
    // at least two of the three seconds.
    std::filesystem::copy_file(native, folder.native + "/crashed.wav");
    EXPECT_GE(CountFrames("crashed.wav"), 2 * 44100);

    // Leaves 100001 bytes more than the file has now, about 25000 frames or a little over half a
    // second.
    const size_t room = std::filesystem::file_size(native) + 100'001;
    {
        const FullDisk disk(room);
        // The recorder has to switch itself off when the disk is full. The limit keeps the loop
        // from running forever if it doesn't.
        for (int i = 0; i < 1000 && Switch(Recorder::kRecord)->GetValue(); ++i) {
            program.Record(4096);
            program.Tick(3);
        }
    }
    EXPECT_TRUE(Switch(Recorder::kStop)->GetValue());
    // Many blocks may fail to be written, but the user is told once.
    EXPECT_EQ(program.GetMessages().size(), 1u);
    // All that found room counts, less one second for what a last write may lose.
    EXPECT_GE(CountFrames(take), static_cast<int32_t>(room / 4) - 44100);
}

TEST_F(DeckWindowThreads, TheRecordersSettingsCountOnlyWithOk) {
    using Settings = RecorderSettingsForm;
    program.Choose(Command::kToggleRecorder);
    const AudioEngine& engine = *program.Document().mAudioEngine;
    // Cancel comes first. The check at the top of the second round then proves that it changed
    // nothing.
    for (const int32_t button : {Settings::kCancel, Settings::kOk}) {
        EXPECT_EQ(engine.mRecStartMode, 0);
        program.display.Click(program.Find(Switch(Recorder::kSettings)));
        // The dialog's controls exist only once it is open, so they are looked up in a step that
        // is queued for that moment and runs during the ticks below.
        program.display.Then([&] {
            program.FindControl<ZA::PVX::ValueEditControl>(FormId::kRecorderSettings, Settings::kStartOffset)
                ->SetValue(ZA::PVX::ControlValue::FromInt(2));
            // The casts give the list one type, since button is an int32_t and the others are
            // enumerators.
            for (const int32_t id : {int32_t{Settings::kStartByNote}, int32_t{Settings::kStopByClock}, button})
                program.display.Click(program.Find(Switch(id, FormId::kRecorderSettings)));
        });
        program.Tick(20);
    }
    // Opened once more and closed with OK untouched: the form must have loaded the engine's
    // values, or it would now write others back.
    program.display.Click(program.Find(Switch(Recorder::kSettings)));  // they are all still there
    program.display.Then(
        [&] { program.display.Click(program.Find(Switch(Settings::kOk, FormId::kRecorderSettings))); });
    program.Tick(20);
    EXPECT_EQ(engine.mRecStartMode, 2);
    EXPECT_EQ(engine.mRecStopMode, 1);
    // The offset of 2 entered in the form is kept as 8 beats, four for each unit.
    EXPECT_EQ(engine.mRecStartBeat, 8);
    EXPECT_FALSE(program.Document().IsUnmodified());
}

TEST_F(DeckWindowThreads, AMidiFilePlaysWhenImportedOrFoundBesideItsEnsemble) {
    folder.Write("Song.mid", kSong);
    folder.Write("None.mid", "none");
    // The ensemble is saved before anything is imported, so it can't hold the song. Later the song
    // has to be found by its name.
    program.display.Answer(DialogRequest::kSaveFile, 0, folder.Path("Song.ens"));
    program.Choose(Command::kSaveAs);
    // The good file goes first. The bad one after it must leave nothing to play, not even the song
    // from before.
    for (const bool isSong : {true, false}) {
        program.display.Answer(DialogRequest::kOpenFile, 0, folder.Path(isSong ? "Song.mid" : "None.mid"));
        program.Choose(Command::kImportMidiFile);
        if (isSong) {
            EXPECT_GT(program.Listen(), 0.01);
        }
        EXPECT_EQ(program.Choose(Command::kPlayMidiFile), isSong);
    }
    // The last import failed, so what sounds now is Song.mid, found beside Song.ens.
    ASSERT_TRUE(program.App().OpenDocument(folder.Path("Song.ens")));
    EXPECT_GT(program.Listen(), 0.01);
    EXPECT_TRUE(program.Document().IsUnmodified()) << "the tempo is the song's";

    program.Choose(Command::kNew);
    EXPECT_FALSE(program.Choose(Command::kPlayMidiFile));
    // Starting the clock must not bring the old song back. It is started twice, in case the first
    // start alone would not show it.
    for (int i = 0; i < 2; ++i) program.App().ClockStart();
    EXPECT_LT(program.Listen(), 0.001) << "the song has gone with its ensemble";
}
