#include <gtest/gtest.h>

#include "app/toolbars/ToolboxForm.h"
#include "model/graph/TSModul.h"
#include "resources/FormIds.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "uia/Keys.h"

// Start, play a key, turn a knob, save, quit, start again: it is heard and seen as it was.
TEST(WholeRoadThreads, FromTheFirstStartToTheNext) {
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
        const auto strike = [&] {
            program.display.KeyDown('Q');
            const double level = program.Listen();
            program.display.KeyUp('Q');
            return level;
        };
        const double quiet = strike();
        program.Drag(middle, middle - TPoint{0, 24});
        const double loud = strike();
        EXPECT_LT(silence, 1e-4);
        EXPECT_GT(quiet, 0.01);
        EXPECT_GT(loud, 1.5 * quiet);
        int32_t rests = 0;  // the release and the room behind it end too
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
    RunningProgram program(RunningProgram::kWithLastSettings);
    EXPECT_EQ(program.App().GetDocumentTitle(), "Lead");
    const TSModul* knob = program.FindModule("Volume");
    ASSERT_TRUE(knob);
    EXPECT_EQ(program.Look(program.Find(knob)), turned);
    EXPECT_EQ(program.LastMessage(), "");
}

TEST(WholeRoadThreads, MessagesShowPathsAsTheSystemWritesThem) {
    const TestFolder folder;
    folder.Write("Letter.ens");
    RunningProgram program;
    program.App().OpenDocument(folder.Path("Letter.ens"));
    EXPECT_NE(program.LastMessage().find(folder.native + "/Letter.ens"), std::string::npos) << program.LastMessage();
}
