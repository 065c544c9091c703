/*
 * Works on real files through paths with backslashes and Windows-1252 text, and checks that they
 * reach the right native file. Names that such a path can't express, letters of another case,
 * links, a dead network mount and a full disk are covered one by one. The tests share no folder,
 * so none relies on what another has left.
 */
#include "platform/Files.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sched.h>
#include <sys/mount.h>
#include <unistd.h>

#include "platform/Text.h"
#include "support/TestFolder.h"

namespace platform {
namespace {

using testing::ElementsAre;

TEST(Text, CarriesAnyTextInAndOut) {
    EXPECT_EQ(FromUtf8("Gr\xC3\xBC\xC3\x9F \xE2\x82\xAC"), "Gr\xFC\xDF \x80");
    for (const std::string utf8 :
         {"Gr\xC3\xBC\xC3\x9F", "\xCE\x94\xE6\xBC\xA2\xF0\x9F\x8E\xB9", "not\xFF\xC3utf8", "\xC2\x81 \xC2\x8D"}) {
        // Text that Windows-1252 can't hold, even broken UTF-8, has to come back byte for byte.
        EXPECT_EQ(ToUtf8(FromUtf8(utf8)), utf8);
    }
    // Letters beyond ASCII fold too: 0xDC and 0xFC are a pair, as are 0x8A and 0x9A.
    EXPECT_EQ(CompareNoCase("GR\xDC\x8A", "gr\xFC\x9A"), 0);
    EXPECT_LT(CompareNoCase("ab", "abc"), 0);
}

TEST(Files, OpensWhatAFolderListsWhateverItsName) {
    const TestFolder folder;
    for (const char* name :
         {"plain", "with blanks $1", "Gr\xC3\xBC\xC3\x9F", "\xE6\xBC\xA2", "a\\b", "what?*", "raw\xFF"}) {
        folder.Write(name, name);
    }
    std::filesystem::create_symlink("nowhere", folder.native + "/dangling");
    FolderReader reader(folder.Path());
    int count = 0;
    for (FolderReader::Entry entry; reader.Next(entry); ++count) {
        // These would act as separator or wildcards in a path, so the reader gives such names in
        // another form, which OpenFile has to lead back to the file.
        EXPECT_EQ(entry.name.find_first_of("\\*?"), std::string::npos);
        FILE* file = OpenFile(folder.Path(entry.name), "rb");
        ASSERT_NE(file, nullptr) << entry.name;
        std::fclose(file);
    }
    // Eight entries were made; the link that leads nowhere isn't listed.
    EXPECT_EQ(count, 7);
    EXPECT_EQ(OpenFile(folder.Path("new*.wav"), "wb"), nullptr);
    EXPECT_EQ(OpenFile(folder.Path(), "rb"), nullptr);
}

TEST(Files, FindsNamesWhateverTheirCase) {
    const TestFolder folder;
    folder.Write("Drums/Piano.WAV", "old");
    EXPECT_TRUE(GetFileInfo(folder.Path("drums\\PIANO.wav")).exists);
    // Must write into the existing file and not create a second one that differs in case.
    FILE* file = OpenFile(folder.Path("DRUMS\\Piano.wav"), "wb");
    ASSERT_NE(file, nullptr);
    std::fputs("new", file);
    std::fclose(file);
    EXPECT_EQ(folder.Read("Drums/Piano.WAV"), "new");
    EXPECT_FALSE(GetFileInfo(folder.Path("drums\\pian.wav")).exists);
}

TEST(Files, MovesWithoutLosingATarget) {
    const TestFolder folder;
    folder.Write("a", "a");
    folder.Write("b", "b");
    EXPECT_FALSE(MoveFile(folder.Path("a"), folder.Path("b")));
    EXPECT_EQ(folder.Read("b"), "b");
    // The target differs only in case, so a search for it finds the source itself; that must not
    // count as an existing target.
    EXPECT_TRUE(MoveFile(folder.Path("a"), folder.Path("A")));
    EXPECT_TRUE(std::filesystem::exists(folder.native + "/A"));
    EXPECT_TRUE(MoveFile(folder.Path("a"), folder.Path("c")));
    EXPECT_FALSE(MoveFile(folder.Path("a"), folder.Path("d")));
    EXPECT_TRUE(CopyFile(folder.Path("c"), folder.Path("b")));
    EXPECT_EQ(folder.Read("b"), "a");
}

TEST(Files, ReplacesWhatALinkLeadsTo) {
    const TestFolder folder;
    folder.Write("real", "old");
    folder.Write("next", "new");
    std::filesystem::create_symlink("real", folder.native + "/link");
    EXPECT_TRUE(ReplaceFile(folder.Path("next"), folder.Path("link")));
    EXPECT_EQ(folder.Read("real"), "new");
    EXPECT_TRUE(std::filesystem::is_symlink(folder.native + "/link"));
}

// Whoever looks there would wait for good.
TEST(Files, PassOverAShareWhoseServerIsGone) {
    const TestFolder folder;
    folder.Write("nas/Kick.wav");
    std::filesystem::create_symlink("nas", folder.native + "/Sounds");
    const int server = open("/dev/fuse", O_RDWR | O_CLOEXEC);  // never answers
    const std::string options = "rootmode=40000,user_id=0,group_id=0,fd=" + std::to_string(server);
    // Runs in the forked child of EXPECT_EXIT, so the mount and the private namespace vanish with
    // it. Exit code 77 means that mounting isn't possible here, and passes.
    const auto look = [&] {
        constexpr int kCannotMount = 77;
        if (unshare(CLONE_NEWNS) != 0 || mount("", "/", "", MS_REC | MS_PRIVATE, nullptr) != 0 ||
            mount("nas:", (folder.native + "/nas").c_str(), "fuse.sshfs", 0, options.c_str()) != 0)
            _exit(kCannotMount);
        // Should a call hang, the signal ends the child, which fails the test instead of blocking
        // it.
        alarm(60);
        usleep(1'100'000);  // shares are listed once a second
        for (const char* name : {"nas\\Kick.wav", "NAS\\Kick.wav", "sounds\\Kick.wav"})
            if (GetFileInfo(folder.Path(name)).exists) _exit(1);
        int count = 0;
        FolderReader reader(folder.Path());
        for (FolderReader::Entry entry; reader.Next(entry);) ++count;
        const std::string kick = folder.Path("nas\\Kick.wav"), snare = folder.Path("nas\\Snare.wav");
        // Two entries were made, and one of them must be left out. Paths on the share keep their
        // spelling, and two names there stay distinct.
        _exit(count == 1 && AsOnDisk(kick) == kick && ToNative(kick) != ToNative(snare) ? 0 : 2);
    };
    EXPECT_EXIT(
        look(), [](int status) { return status == 0 || WEXITSTATUS(status) == 77; }, "");
    close(server);
}

TEST(Files, NoticesAFullDisk) {
    FILE* file = OpenFile("C:\\dev\\full", "wb");
    ASSERT_NE(file, nullptr);
    std::fputs("lost", file);
    // The text is still in the buffer of the stream, so the error shows only when it is written
    // out.
    EXPECT_FALSE(SyncFile(file));
    std::fclose(file);
}

}  // namespace
}  // namespace platform
