/*
 * Runs the program from start to exit by keys, mouse clicks and prepared dialog answers, and
 * judges it by the sound level, the screen's pixels and the messages it shows. The first test
 * carries one folder and one picture of a knob from a first program to a second. The next saves
 * two songs with equally named samples, moves them and opens each of them twice. The last checks
 * how a path reads in a message. A dialog's answer has to be prepared before the step that opens
 * the dialog.
 */
#include <gtest/gtest.h>

#include "app/properties/PropertiesProgram.h"
#include "app/toolbars/ToolboxForm.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TAudioFileMap.h"
#include "model/graph/TSModul.h"
#include "resources/FormIds.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "support/sound/MediaPatch.h"
#include "uia/Keys.h"
#include "views/Command.h"

// Start, play a key, turn a knob, save, quit, start again: it is heard and seen as it was.
TEST(WholeRoadThreads, FromTheFirstStartToTheNext) {
    // The folder is declared outside the inner block, so the ensemble saved by the first program
    // is still there for the second.
    const TestFolder folder;
    std::vector<uint32_t> turned;
    {
        RunningProgram program;
        const TSModul* knob = program.FindModule("Volume");
        ASSERT_TRUE(knob);
        program.Key(ZA::UIA::kKeyEnter, platform::kCtrlDown);  // the panel window takes all the room
        program.Tick(4);
        const TPoint middle = program.Find(knob);
        const double silence = program.Listen();
        // The level is taken while the key is down and the key is let go before returning, so each
        // strike starts a new note.
        const auto strike = [&] {
            program.display.KeyDown('Q');
            const double level = program.Listen();
            program.display.KeyUp('Q');
            return level;
        };
        const double quiet = strike();
        // Screen y grows downwards, so taking 24 from it drags up and turns the knob louder.
        program.Drag(middle, middle - TPoint{0, 24});
        const double loud = strike();
        EXPECT_LT(silence, 1e-4);
        EXPECT_GT(quiet, 0.01);
        EXPECT_GT(loud, 1.5 * quiet);
        int32_t rests = 0;  // the release and the room behind it end too
        // Each Listen in the condition moves the sound on. A note that never ends stops the loop
        // at 1000 and fails below instead of hanging the test.
        while (program.Listen() >= 1e-4 && ++rests < 1000) {
        }
        EXPECT_LT(rests, 1000);

        program.Tick(3);
        turned = program.Look(middle);
        program.display.Answer(platform::DialogRequest::kSaveFile, 0, folder.Path("Lead.ens"));
        program.Click(program.FindControl(FormId::kToolbar, ToolboxForm::kSave));
        ASSERT_TRUE(program.FindWindow("Kalvoro - Lead.ens"));
        program.App().UpdateLastEnsembleValid();
        EXPECT_EQ(program.LastMessage(), "");
    }
    // No path is given here: the settings the first program left must lead to Lead.ens.
    RunningProgram program(RunningProgram::kWithLastSettings);
    EXPECT_EQ(program.App().GetDocumentTitle(), "Lead");
    const TSModul* knob = program.FindModule("Volume");
    ASSERT_TRUE(knob);
    // The knob is looked up and located again, because the first program's modules are gone. Only
    // its picture is compared.
    EXPECT_EQ(program.Look(program.Find(knob)), turned);
    EXPECT_EQ(program.LastMessage(), "");
}

// Two songs have sounds of the same names beside them, and the folder above both is renamed.
TEST(WholeRoadThreads, EachSongAsksOnceForItsOwnSamplesAndKeepsThem) {
    using platform::DialogRequest;
    PropertiesProgram program;
    const auto path = [&](const std::string& name) { return program.folder.Path(name); };
    const auto sampler = [&] { return program.Root()->FindByType(ModuleType::kSampler); };
    // Lengths tell the equally named files apart: Solo gets 1001 and 1002, Duet 1003 and 1004.
    int32_t length = 1000;
    for (const std::string song : {"Solo", "Duet"}) {
        program.folder.Write("old/" + song + "/notes");
        // The second song reuses the first one's sampler, so its map must be cleared or Duet would
        // be saved with four samples.
        TSModul* const module = sampler() ? sampler() : program.Insert(ModuleType::kSampler);
        module->mpSampleMap->Clear();
        for (const char* name : {"\\Kick.wav", "\\Snare.wav"}) {
            const std::string file = path("old\\" + song + name);
            TAudioFile::Save(file, *MediaPatch::ToBuffer(MediaPatch::Tone(441, ++length)));
            module->SamplerAddSample(file);
        }
        program.display.Answer(DialogRequest::kSaveFile, 0, path("old\\" + song + "\\Song.ens"));
        program.Choose(Command::kSaveAs);
    }
    std::filesystem::rename(program.folder.native + "/old", program.folder.native + "/new");
    length = 1000;
    for (const std::string song : {"Solo", "Duet"}) {
        // The first opening asks, the second must not, because the ensemble was saved in between
        // with the places found.
        for (const bool isFirstTime : {true, false}) {
            const size_t before = program.GetMessages().size();
            if (isFirstTime) {
                program.display.Answer(DialogRequest::kMessage, kButtonYes);
                // Only the kick's new place is given. The snare has to be found beside it without
                // a second question.
                program.display.Answer(DialogRequest::kOpenFile, 0, path("new\\" + song + "\\Kick.wav"));
            }
            program.App().OpenDocument(path("new\\" + song + "\\Song.ens"));
            EXPECT_EQ(program.GetMessages().size() - before, size_t{isFirstTime}) << song << program.LastMessage();
            EXPECT_EQ(program.Document().IsUnmodified(), !isFirstTime) << song;
            ASSERT_EQ(sampler()->mpSampleMap->GetCount(), 2);
            // For Duet length is 1002 by now, so the entries must have 1003 and 1004 frames.
            // Solo's files would give 1001 and 1002.
            for (int32_t i = 0; i < 2; ++i)
                EXPECT_EQ(sampler()->mpSampleMap->entries[i]->sample->buffer->length, length + i + 1) << song;
            EXPECT_TRUE(program.App().SaveEnsemble());
        }
        length += 2;
    }
}

TEST(WholeRoadThreads, MessagesShowPathsAsTheSystemWritesThem) {
    const TestFolder folder;
    folder.Write("Letter.ens");
    RunningProgram program;
    program.App().OpenDocument(folder.Path("Letter.ens"));
    EXPECT_NE(program.LastMessage().find(folder.native + "/Letter.ens"), std::string::npos) << program.LastMessage();
}
