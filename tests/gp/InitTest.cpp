/*
 * Checks message boxes and fatal errors, starting and stopping the library, the emergency memory
 * and the volume list. Much of this is state of the whole process, so the tests put back or shut
 * down what they start. Calls that end the program run in a child process through EXPECT_EXIT,
 * which leaves the state of the test program itself as it was.
 */
#include "gp/Init_GP.h"

#include <gmock/gmock.h>

#include "gp/CriticalSection.h"
#include "gp/FileKind.h"
#include "gp/Messages.h"
#include "gp/VolumeManager.h"
#include "support/MessageBoxes.h"

namespace {

using testing::ExitedWithCode;

TEST(Messages, BoxesHaveTheirButtonsAndCaption) {
    MessageBoxes boxes({3, 5});
    SetMessageBoxCaption(std::string(300, 'x').c_str());
    // The preferred answer becomes the position of its button, counted from 0: answer 1 is the
    // third button of set 3 but the second of set 4. The unknown set 9 is shown as set 0 with its
    // first button as the default.
    const struct {
        int32_t set, preferred, shownSet, shownDefault;
    } cases[] = {{3, 1, 3, 2}, {4, 1, 4, 1}, {4, 6, 4, 0}, {9, 7, 0, 0}, {5, 6, 5, 2}, {2, 3, 2, 1}};
    for (const auto& c : cases) {
        ShowMessageBox("text", c.set, c.preferred);
        EXPECT_EQ(boxes.shown.back().buttonSet, c.shownSet) << c.set;
        EXPECT_EQ(boxes.shown.back().defaultButton, c.shownDefault) << c.set;
    }
    EXPECT_EQ(boxes.shown[0].caption, std::string(255, 'x'));
    // Null brings back the built-in caption, which the last check of this test expects.
    SetMessageBoxCaption(nullptr);
    ReportOutOfMemory("Cannot initialize application!");
    EXPECT_EQ(boxes.LastText(), "Out of memory:\nCannot initialize application!\n");
    EXPECT_EQ(boxes.shown.back().caption, "Zorvane Audio");
}

TEST(Messages, FatalErrorInsideItsOwnBoxEndsTheProgramToo) {
    const auto fail = [] {
        platform::SetMessageBoxHandler([](const platform::MessageBoxRequest& request) -> int32_t {
            std::fprintf(stderr, "%s|", request.text.c_str());
            // This second fatal error arrives while the box of the first is still open.
            FatalError("b", 8);
        });
        FatalError("a", 7, "m");
    };
    // The output holds the first text once and no "b", so the nested call ends the program without
    // opening another box.
    EXPECT_EXIT(fail(), ExitedWithCode(1), "^Error a:7\n\nm[|]$");
}

TEST(Messages, TraceIsCutToItsLength) {
    testing::internal::CaptureStderr();
    // Of 600 characters 511 come out, and the rest is dropped without an error.
    DebugTrace("%s", std::string(600, 'x').c_str());
    EXPECT_EQ(testing::internal::GetCapturedStderr(), std::string(511, 'x'));
}

TEST(GeneralLibrary, StartsOnceAndOnlyWithItsOwnBuild) {
    ASSERT_TRUE(InitGeneralLibrary());
    EXPECT_TRUE(GetSystemInfo().mFeatures & kSse2);
    EXPECT_FALSE(GetSystemInfo().mProcessorName.empty());
    EXPECT_NE(GetStandardFileKind(0), nullptr);
    // The number after the colon tells which check ended the program, so these expectations change
    // when the calls in that source file move.
    const char* file = "Error gp/src/Common/Init_GP:";
    EXPECT_EXIT(InitGeneralLibrary(), ExitedWithCode(1), file + std::string("51"));
    // The three calls vary the first argument, then the low half and then the high half of the
    // second, and each has to fail at a check of its own.
    EXPECT_EXIT(CheckLibraryBuild(0x01040003, 0x00060031), ExitedWithCode(1), file + std::string("121"));
    EXPECT_EXIT(CheckLibraryBuild(0x01040002, 0x00060032), ExitedWithCode(1), file + std::string("124"));
    EXPECT_EXIT(CheckLibraryBuild(0x01040002, 0x00070031), ExitedWithCode(1), file + std::string("127"));
    EXPECT_TRUE(ShutdownGeneralLibrary());
    // Stopping a library that is already stopped counts as success.
    EXPECT_TRUE(ShutdownGeneralLibrary());
    EXPECT_EQ(GetStandardFileKind(0), nullptr);
}

TEST(GeneralLibrary, ReserveHelpsOnce) {
    ReserveEmergencyMemory(2048);
    // A second reservation adds nothing, so one release empties the reserve.
    ReserveEmergencyMemory(2048);
    EXPECT_EQ(ReleaseEmergencyMemory(), 1);
    EXPECT_EQ(ReleaseEmergencyMemory(), 0);
}

TEST(VolumeManager, TellsItsListenersWhatCameAndWent) {
    using ZA::GP::DriveEntry;
    struct Listener : ZA::GP::VolumeManagerListener {
        void OnVolumeEvent(int32_t event, const DriveEntry& drive) override {
            heard += std::to_string(event) + drive.mRoot + std::to_string(drive.mClass) + ' ';
            // The listener leaves while the event is still being handed round, and the second one
            // must get that event all the same.
            if (event == kRemoved) RemoveVolumeListener(this);
        }
        std::string heard;
    } first, second;
    // Comes before the manager is started and must do no harm.
    OnVolumesChanged(0, {"C:", 0, 'C'});
    StartVolumeManager();
    AddVolumeListener(&first);
    AddVolumeListener(&second);
    OnVolumesChanged(0, {"?:", 0, '?'});
    const int32_t count = GetVolumeCount();
    // The drive is passed with class 0 but heard with class 1, so listeners get the entry from the
    // list and not the argument.
    OnVolumesChanged(1, {"C:", 0, 'C'});
    DriveEntry drive;
    // After the removal the old last index lies one past the end.
    EXPECT_FALSE(GetVolumeEntry(count - 1, drive));
    // Both listeners have left by now, so this arrival doesn't show up in what they heard.
    OnVolumesChanged(0, {"C:", 0, 'C'});
    EXPECT_TRUE(GetVolumeEntry(0, drive));
    EXPECT_EQ(first.heard, "0?:0 1C:1 ");
    EXPECT_EQ(second.heard, first.heard);
    StopVolumeManager();
    EXPECT_EQ(GetVolumeCount(), 0);
}

}  // namespace
