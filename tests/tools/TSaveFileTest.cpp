/*
 * Saves over an existing file through TSaveFile and checks what the folder holds afterwards. The
 * new content gathers in a temporary file beside the target; Commit puts it in the target's place,
 * and an object destroyed without Commit takes its temporary file along. Each test starts with one
 * file, Lead.mid holding "old", so the number of files shows whether something stayed behind.
 */
#include "tools/TSaveFile.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <stdexcept>
#include <tuple>

#include "support/FullDisk.h"
#include "support/TestFolder.h"

namespace {

struct SaveFile : testing::Test {
    SaveFile() {
        RegisterStandardFileKinds();
        folder.Write("Lead.mid", "old");
        name = folder.Path("Lead.mid");
        name.DetectKind();
    }
    ~SaveFile() override { UnregisterFileKinds(); }

    size_t CountFiles() const {
        return std::distance(std::filesystem::directory_iterator(folder.native), std::filesystem::directory_iterator());
    }

    TestFolder folder;
    ZA::GP::FileName name;
};

TEST_F(SaveFile, TakesTheTargetsPlaceWhenItIsWhole) {
    {
        TSaveFile file(name);
        file.RawWrite("new", 3);
        EXPECT_EQ(folder.Read("Lead.mid"), "old");
        EXPECT_TRUE(file.Commit(true));
    }
    EXPECT_EQ(folder.Read("Lead.mid"), "new");
    EXPECT_EQ(folder.Read("Backup of Lead.mid"), "old");
    EXPECT_EQ(CountFiles(), 2u);
}

TEST_F(SaveFile, LeavesTheTargetAloneWithoutCommit) {
    { TSaveFile(name).RawWrite("new", 3); }
    EXPECT_EQ(folder.Read("Lead.mid"), "old");
    EXPECT_EQ(CountFiles(), 1u);
}

TEST_F(SaveFile, ReportsAFullDiskAndKeepsTheOldFile) {
    for (const size_t size : {11u, 1'000'000u}) {  // held back by the buffer, and not
        std::string message;
        {
            TSaveFile file(name);
            const FullDisk full;
            // RawWrite stands outside the try, so even a disk that fills up during it must be
            // reported by Commit.
            file.RawWrite(std::string(size, 'x').data(), static_cast<int64_t>(size));
            try {
                file.Commit(true);
            } catch (const std::logic_error& error) {
                message = error.what();
            }
        }
        EXPECT_EQ(message, "Not enough space to write file " + name.GetShownPath() + " !");
        EXPECT_EQ(folder.Read("Lead.mid"), "old");
        EXPECT_EQ(CountFiles(), 1u);
    }
}

TEST_F(SaveFile, LeavesProtectedFilesAlone) {
    std::filesystem::permissions(folder.native + "/Lead.mid", std::filesystem::perms::owner_read);
    // With round brackets this would declare a new variable called name instead of using the file
    // name.
    EXPECT_THROW(TSaveFile{name}, std::logic_error);
    EXPECT_EQ(CountFiles(), 1u);
}

TEST_F(SaveFile, KeepsOwnerGroupAndRights) {
    const std::string path = folder.native + "/Lead.mid";
    std::ignore = chown(path.c_str(), 4321, 8765);  // only the administrator can
    chmod(path.c_str(), 0666);
    const auto describe = [&] {
        struct stat info = {};
        stat(path.c_str(), &info);
        return std::tuple(info.st_uid, info.st_gid, info.st_mode);
    };
    // Read back from the file, so the comparison holds whether or not chown worked.
    const auto before = describe();
    TSaveFile(name).Commit();
    // Nothing was written, so the empty file proves that the old one was replaced.
    EXPECT_EQ(folder.Read("Lead.mid"), "");
    EXPECT_EQ(describe(), before);
}

TEST_F(SaveFile, WritesBehindLinksAndTidiesUpThere) {
    // Process 1 is there on each running Unix system, while 999999999 is above the highest number
    // Linux gives out. The leftover of the first stays and that of the second goes.
    const std::string ofLiving = "far/~saving-1-1.tmp";
    for (const std::string& file : {ofLiving, std::string("far/~saving-999999999-1.tmp")}) folder.Write(file, "half");
    // The link leads to a file that does not exist yet, so Commit has to make it.
    std::filesystem::create_symlink("far/Bass.mid", folder.native + "/Link.mid");
    name.SetBaseName("Link");
    TSaveFile file(name);
    // These are Lead.mid, far and Link.mid; what lies inside far is not counted.
    EXPECT_EQ(CountFiles(), 3u) << "nothing is made beside the link";
    file.RawWrite("new", 3);
    file.Commit();
    EXPECT_EQ(folder.Read("far/Bass.mid"), "new");
    EXPECT_EQ(folder.Read(ofLiving), "half");
    EXPECT_EQ(folder.Read("far/~saving-999999999-1.tmp"), "");
}

TEST_F(SaveFile, NamesTheFileThatCannotBeOpened) {
    const auto textOf = [](auto open) -> std::string {
        try {
            open();
        } catch (const std::logic_error& error) {
            return error.what();
        }
        // Nothing thrown gives an empty text, which fails the comparisons below.
        return "";
    };
    const ZA::GP::FileName missing(folder.Path("no folder\\a.map"));
    EXPECT_EQ(textOf([&] { TFile().OpenRead(missing); }),
              "Can not open file '" + missing.GetShownPath() + "' for reading!");
    EXPECT_EQ(textOf([&] { TSaveFile file(missing); }),
              "Can not open file '" + missing.GetShownPath() + "' for writing!");
}

}  // namespace
