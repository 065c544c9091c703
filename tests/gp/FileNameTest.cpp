/*
 * Checks Windows-style paths held as separate parts, the file kinds attached to them, and the
 * lists and folder walks that filter by kind. A path is split into drive, folder, name and
 * extension; setters replace single parts and GetPath joins them again. Kinds come from a shared
 * registry, which the fixture fills before each test and empties afterwards. Tests that need real
 * files work in a TestFolder.
 */
#include "gp/FileName.h"

#include <gtest/gtest.h>

#include "gp/DirectoryIterator.h"
#include "gp/PathText.h"
#include "support/TestFolder.h"

namespace ZA::GP {
namespace {

class FileNames : public testing::Test {
protected:
    void SetUp() override { RegisterStandardFileKinds(); }
    void TearDown() override { UnregisterFileKinds(); }
};

TEST_F(FileNames, SplitIntoParts) {
    const struct {
        const char *path, *drive, *folder, *name, *extension;
        int32_t type;
    } cases[] = {
        {"C:\\Samples\\Kick.wav", "C:", "\\Samples\\", "Kick", ".wav", FileName::kFile},
        {"C:/Samples/", "C:", "\\Samples\\", "", "", FileName::kFolder},
        {"C:", "C:", "", "", "", FileName::kVolume},
        {"C:\\", "C:", "\\", "", "", FileName::kFolder},
        {"\\\\srv\\share\\dir\\a.txt", "\\\\srv\\share", "\\dir\\", "a", ".txt", FileName::kFile},
        {"\\\\srv\\share", "\\\\srv\\share", "", "", "", FileName::kVolume},
        {"C:\\x\\.hidden", "C:", "\\x\\", ".hidden", "", FileName::kFile},
        {"C:\\x.y\\a.b.c", "C:", "\\x.y\\", "a.b", ".c", FileName::kFile},
    };
    // A closing separator tells a folder from a file, and a bare drive or share is a volume. The
    // last dot splits off the extension unless it starts the name.
    for (const auto& c : cases) {
        const FileName name(c.path);
        EXPECT_EQ(name.mDrive, c.drive) << c.path;
        EXPECT_EQ(name.mFolder, c.folder) << c.path;
        EXPECT_EQ(name.mName, c.name) << c.path;
        EXPECT_EQ(name.mExtension, c.extension) << c.path;
        EXPECT_EQ(name.mPathType, c.type) << c.path;
    }
    EXPECT_EQ(FileName("C:").mpKind, GetStandardFileKind(kVolumeKind));
    EXPECT_EQ(FileName("C:\\").mpKind, GetStandardFileKind(kDirectoryKind));
}

TEST_F(FileNames, SettersChangeOnePart) {
    FileName name("C:\\a\\b.wav");
    name.SetExtension("aif", false);
    EXPECT_EQ(name.GetPath(), "C:\\a\\b.aif");
    name.SetBaseName("c");
    name.SetFolder("D:/other");
    EXPECT_EQ(name.GetPath(), "D:\\other\\c.aif");
    // A path without a drive leaves D: in place, whereas SetFolder above replaced the drive too.
    name.SetFolderFromSystem("\\x");
    EXPECT_EQ(name.GetPath(), "D:\\x\\c.aif");
    name.SetKind(GetStandardFileKind(kWavKind));
    // Answers false although the extension does change, from aif to wav.
    EXPECT_FALSE(name.ApplyKindExtension());
    EXPECT_EQ(name.GetFileName(), "c.wav");

    FileName folder;
    folder.SetFolder("C:\\" + std::string(300, 'x'));
    EXPECT_EQ(folder.mPathType, FileName::kFolder);
    folder.SetFileName("a");
    // 3 for the drive and its separator, 300 letters, and the closing separator that SetFolder
    // adds.
    EXPECT_EQ(folder.GetFolder().size(), 304u);
    EXPECT_EQ(folder.mpKind, nullptr);

    // The type stays as it was: a file refuses a folder's path, while a folder takes y.z as a
    // folder name and closes it with a separator.
    EXPECT_FALSE(FileName("C:\\x\\y").SetPathChecked("C:\\x\\"));
    FileName typed("C:\\x\\");
    EXPECT_TRUE(typed.SetPathChecked("C:\\x\\y.z"));
    EXPECT_EQ(typed.GetPath(), "C:\\x\\y.z\\");
}

TEST_F(FileNames, WalkTheirFolder) {
    const FileName name("C:\\a\\bc\\");
    std::string element;
    // Positions are those of the separators in the folder part, here 0, 2 and 5, and -1 says that
    // no element is left. Walking backwards, -1 as the start means from the end.
    EXPECT_EQ(name.NextPathElement(0, element), 2);
    EXPECT_EQ(element, "a");
    EXPECT_EQ(name.NextPathElement(2, element), 5);
    EXPECT_EQ(element, "bc");
    EXPECT_EQ(name.NextPathElement(5, element), -1);
    EXPECT_EQ(name.NextPathElement(-1, element, true), 2);
    EXPECT_EQ(element, "bc");
    EXPECT_EQ(name.NextPathElement(2, element, true), 0);
    EXPECT_EQ(element, "a");
    EXPECT_EQ(name.NextPathElement(0, element, true), -1);
}

TEST_F(FileNames, AskTheDisk) {
    const TestFolder folder;
    FileName name(folder.Path("new.wav"));
    EXPECT_TRUE(name.IsFolder());
    // The first call answers false but leaves the file behind, so the second answers true.
    EXPECT_FALSE(name.EnsureFileExists());
    // Answers false here and true below, where it replaces the unknown kind with wav.
    EXPECT_FALSE(name.DetectKind());
    name.SetKind(GetStandardFileKind(kUnknownKind));
    EXPECT_TRUE(name.EnsureFileExists());
    EXPECT_TRUE(name.DetectKind());
    EXPECT_EQ(name.mpKind, GetStandardFileKind(kWavKind));
    FileName moved = name;
    moved.SetBaseName("moved");
    EXPECT_TRUE(name.MoveTo(moved));
    EXPECT_FALSE(name.Exists());
    EXPECT_TRUE(moved.Delete());
    EXPECT_TRUE(FileName(folder.Path()).Exists());
}

TEST_F(FileNames, FilterListsByKind) {
    const TestFolder folder;
    folder.Write("a.aiff");
    FileName unknown(folder.Path("a.aiff"));
    unknown.SetKind(GetStandardFileKind(kUnknownKind));
    FileName wave("C:\\b.wav");
    wave.SetKind(GetStandardFileKind(kWavKind));
    const FileNameColl names{FileName("C:\\c.txt"), unknown, wave};
    FileName found;
    int32_t position = 0;
    // The entry counts as audio although its kind is set to unknown, and found keeps that kind.
    // The position moves behind the hit, so the next search goes on from there.
    EXPECT_TRUE(names.NextOfGroup(GetStandardFileKindGroup(kAudioGroup), position, found));
    EXPECT_EQ(found, unknown);
    EXPECT_EQ(found.mpKind, unknown.mpKind);
    EXPECT_TRUE(names.NextOfKind(GetStandardFileKind(kWavKind), position, found));
    EXPECT_EQ(found, wave);
    EXPECT_FALSE(names.NextOfGroup(nullptr, position, found));
    EXPECT_TRUE(names.ContainsKindOfGroup(nullptr));
}

TEST_F(FileNames, FoldersAreWalkedByKind) {
    const TestFolder folder;
    for (const char* name : {"a.wav", "b.txt", "s/c.wav", "s/t/d.WAV"}) folder.Write(name);
    // Leads back to the test folder. The walk lists the link but must not enter it, or it would go
    // round without end.
    std::filesystem::create_directory_symlink("..", folder.native + "/s/up");
    const auto walk = [&](int32_t kind, bool recursive) {
        DirectoryIterator iterator(GetStandardFileKind(kind), folder.Path("ignored.txt"), recursive);
        std::string found;
        int32_t depth;
        for (FileName name; iterator.Next(name, &depth);) {
            // Joins the path below the test folder with its depth: c.wav inside s gives s\c.wav1.
            found += name.GetPath().substr(folder.Path().size()) + std::to_string(depth) + ' ';
        }
        return found;
    };
    EXPECT_EQ(walk(kWavKind, true), "a.wav0 s\\c.wav1 s\\t\\d.WAV2 ");
    EXPECT_EQ(walk(kDirectoryKind, true), "s\\0 s\\t\\1 s\\up\\1 ");
    EXPECT_EQ(walk(kUnknownKind, false), "a.wav0 b.txt0 s\\0 ");
}

TEST_F(FileNames, KindsAreRegisteredInScopes) {
    EXPECT_EQ(FindFileKindByExtension("WaV"), GetStandardFileKind(kWavKind));
    EXPECT_EQ(FindFileKindByExtension("wave"), GetStandardFileKind(kUnknownKind));
    EXPECT_EQ(FindUniqueFileKindByExtension("*"), nullptr);
    EXPECT_EQ(RegisterFileKind("Take", "Takes", "wav"), nullptr);

    const FileKindScope first = BeginFileKindScope();
    EXPECT_EQ(first.mId, 1);
    EXPECT_EQ(first.mKindMark, 12);
    EXPECT_EQ(first.mGroupMark, 16);
    // A second scope cannot be opened while the first is still open.
    EXPECT_EQ(BeginFileKindScope().mId, -1);
    const FileKind* take = RegisterFileKind("Take", "Takes", "wav", "ZaTk");
    EXPECT_EQ(take->GetGroup()->mMembers, (std::vector<FileKind*>{const_cast<FileKind*>(take)}));
    EndFileKindScope(first);
    // Ending a scope keeps its kinds, so two kinds now claim wav and neither is unique.
    EXPECT_EQ(FindUniqueFileKindByExtension("wav"), nullptr);

    const FileKindScope second = BeginFileKindScope();
    EndFileKindScope(second);
    // Changes nothing yet: scopes have to be rolled back in reverse order, second before first.
    RollbackFileKindScope(first);
    EXPECT_EQ(FindUniqueFileKindByExtension("wav"), nullptr) << "a later scope is still there";
    RollbackFileKindScope(second);
    RollbackFileKindScope(first);
    EXPECT_EQ(FindUniqueFileKindByExtension("wav"), GetStandardFileKind(kWavKind));
}

TEST(PathText, ParentsAndCase) {
    EXPECT_EQ(GetParentFolder("C:\\a\\b"), "C:\\a\\");
    EXPECT_EQ(GetParentFolder("C:\\a\\b\\"), "C:\\a\\");
    EXPECT_EQ(GetParentFolder("name"), "name");
    EXPECT_EQ(CompareNames("abc", "ABC", false), 0);
    // With case counted, the lower-case letters have the greater codes, so abc comes after ABC.
    EXPECT_EQ(CompareNames("abc", "ABC", true), 1);
}

}  // namespace
}  // namespace ZA::GP
