/*
 * Checks that messages shown during an edit wait until the outermost EngineHold has ended. By then
 * the engine's locks must be free, so sound can go on while the user reads.
 */
#include "engine/EngineHold.h"

#include <gtest/gtest.h>

#include <thread>

#include "engine/AudioEngine.h"
#include "gp/Messages.h"
#include "support/MessageBoxes.h"
#include "support/sound/TestDocument.h"

TEST(EngineHoldThreads, TheSoundGoesOnWhileTheUserReadsWhatAnEditHadToSay) {
    TestDocument doc;
    const MessageBoxes restoresTheHandler;
    std::string told;
    platform::SetMessageBoxHandler([&](const platform::MessageBoxRequest& request) {
        told += request.text;
        // Tries the lock from another thread, because a try by a thread that already owns it would
        // prove nothing.
        std::thread([&] {
            const std::unique_lock lists(doc.ensemble.mAudioEngine->mListLock, std::try_to_lock);
            EXPECT_TRUE(lists.owns_lock());
        }).join();
        EXPECT_FALSE(doc.ensemble.mLockHeld[kGuiContext]);
        return 0;
    });
    {
        const EngineHold step(doc.ensemble);
        {
            const EngineHold command(doc.ensemble);
            ShowMessageBox("a");
        }
        ShowMessageBox("b");
        EXPECT_EQ(told, "");
    }
    ShowMessageBox("c");
    EXPECT_EQ(told, "abc");
}
