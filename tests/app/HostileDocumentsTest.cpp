/*
 * Overwrites a few words in the library's ensembles and opens the results. A refused document ends
 * its round; one that opens is played, switched to another snapshot, saved and opened again, so
 * that damage which shows only in use or in saving is met too.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <random>

#include "app/Folders.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"

// A damaged ensemble is refused, or it is shown, played and saved like any other.
TEST(HostileDocumentThreads, AreRefusedOrShownAndPlayed) {
    RunningProgram program;
    const TestFolder folder;
    const MessageBoxes boxes;
    std::vector<std::string> documents;
    for (const auto& file :
         std::filesystem::directory_iterator(platform::ToNative(GetSystemLibraryFolder().GetFolder() + "Ensembles"))) {
        std::ifstream bytes(file.path(), std::ios::binary);
        documents.emplace_back(std::istreambuf_iterator<char>(bytes), std::istreambuf_iterator<char>());
    }
    // The order of a directory listing isn't specified; sorted, the same files meet the same
    // random numbers in each run.
    std::sort(documents.begin(), documents.end());

    constexpr uint32_t kHostileWords[] = {0, 1, 41, 0xFFFFFFFF, 0x80000000, 0x7FFFFFFF, 0x7F800000, 70000};
    std::mt19937 random(1);
    int opened = 0;
    for (int round = 0; round < 20; ++round) {
        std::string bytes = documents[round % documents.size()];
        // Two words are overwritten at any offset, aligned or not; the size less 4 keeps them
        // inside the file.
        for (int n = 0; n < 2; ++n)
            std::memcpy(&bytes[random() % (bytes.size() - 4)], &kHostileWords[random() % std::size(kHostileWords)], 4);
        const std::string name = std::to_string(round) + ".ens";
        folder.Write(name, bytes);
        if (!program.App().OpenDocument(folder.Path(name))) continue;
        ++opened;
        program.display.KeyDown('Q');
        program.Tick(2);
        program.Record(512);
        program.display.KeyUp('Q');
        program.App().GetTargetInstrument()->RecallSnapshot(1, kGuiContext);
        program.Tick();
        EXPECT_TRUE(program.App().SaveEnsemble());
        EXPECT_TRUE(program.App().OpenDocument(folder.Path(name))) << "round " << round << ": " << boxes.LastText();
    }
    // Were nearly all refused, the steps after opening would hardly be tested.
    EXPECT_GT(opened, 2);
}
