/*
 * Drives file-backed storage against files in a temporary folder, covering reads, seeks,
 * alternating access, write errors that surface late and typed values. The fixture registers the
 * file kinds before each test and drops them afterwards. Name() relies on that, since it attaches
 * the WAV kind without which a file can't be opened for writing. Each test is one sequence of
 * calls on a shared position and state, so reordering its lines changes what it proves.
 */
#include "gp/FileStorage.h"

#include <gtest/gtest.h>

#include "gp/FileStream.h"
#include "support/TestFolder.h"

namespace ZA::GP {
namespace {

struct StoredFile : testing::Test {
    StoredFile() { RegisterStandardFileKinds(); }
    ~StoredFile() override { UnregisterFileKinds(); }

    FileName Name(const char* name) const {
        FileName result(folder.Path(name));
        result.SetKind(GetStandardFileKind(kWavKind));
        return result;
    }

    TestFolder folder;
};

TEST_F(StoredFile, TellHowReadingWent) {
    folder.Write("a.wav", "0123456789");
    FileStorage file;
    char to[10];
    ASSERT_TRUE(file.Open(Name("a.wav"), IStorage::kRead));
    file.Seek(6);
    EXPECT_EQ(file.GetRemaining(), 4);
    // Four bytes lie behind offset 6 of ten, so asking for ten delivers those four and sets the
    // error state, which then blocks further reading.
    EXPECT_EQ(file.Read(to, 10), 4);
    EXPECT_EQ(file.GetState(), IStorage::kError);
    EXPECT_EQ(file.Read(to, 1), 0);
    // Seeking lifts the error. The distance is signed here: 10 - 3 = 7, so the next three bytes
    // are "789".
    file.Seek(-3, IStorage::kFromEnd);
    EXPECT_EQ(file.GetState(), IStorage::kOk);
    EXPECT_EQ(file.Read(to, 3), 3);
    EXPECT_EQ(std::string(to, 3), "789");
}

TEST_F(StoredFile, OpenForWritingOnlyWithAKind) {
    FileStorage file;
    EXPECT_FALSE(file.Open(FileName(folder.Path("b.wav")), IStorage::kWrite));
    EXPECT_FALSE(file.Open(FileName(folder.Path("b.wav")), IStorage::kReadWrite));
    // A refused open must not leave an empty file behind.
    EXPECT_FALSE(Name("b.wav").Exists());
    EXPECT_TRUE(file.Open(Name("b.wav"), IStorage::kReadWrite));
    EXPECT_TRUE(file.Close());
    EXPECT_TRUE(Name("b.wav").Exists());
}

TEST_F(StoredFile, ReadAndWriteInTurn) {
    folder.Write("c.wav", "0123456789");
    FileStorage file;
    char to[3];
    file.Open(Name("c.wav"), IStorage::kReadWrite);
    // Both directions share one position: the read ends at 2, "ab" replaces bytes 2 and 3, and the
    // next read starts at 4.
    file.Read(to, 2);
    file.Write("ab", 2);
    file.Read(to, 2);
    EXPECT_EQ(std::string(to, 2), "45");
    file.Seek(0, IStorage::kFromEnd);
    file.Write("!", 1);
    EXPECT_EQ(file.GetSize(), 11);
    EXPECT_TRUE(file.Close());
    EXPECT_EQ(folder.Read("c.wav"), "01ab456789!");
}

TEST_F(StoredFile, KeepAFailedWriteUntilClosed) {
    FileStorage file;
    // Relies on this name reaching the system's /dev/full device, where writing fails for lack of
    // space.
    FileName full("C:\\dev\\full");
    full.SetKind(GetStandardFileKind(kWavKind));
    ASSERT_TRUE(file.Open(full, IStorage::kWrite));
    EXPECT_EQ(file.Write("x", 1), 1) << "held back";
    EXPECT_FALSE(file.Flush());
    // A seek clears a read error, but it must not hide the lost byte from Close.
    file.Seek(0);
    EXPECT_FALSE(file.Close());
    EXPECT_TRUE(file.Close()) << "nothing open any more";
}

TEST_F(StoredFile, HoldTypedValuesInBothByteOrders) {
    for (const int order : {0, 1}) {
        FileStream stream;
        stream.Open(Name("d.wav"), IStorage::kWrite);
        stream.SetByteOrder(order);
        stream.WriteInt32(0x01020304);
        stream.WriteFloat(1.5f);
        stream.WriteString("text");
        stream.WriteBool(true);
        EXPECT_TRUE(stream.Close());
        EXPECT_EQ(folder.Read("d.wav").substr(0, 4), order ? "\4\3\2\1" : "\1\2\3\4");
        // The byte order isn't set again, so it has to survive closing and reopening.
        stream.Open(Name("d.wav"), IStorage::kRead);
        EXPECT_EQ(stream.ReadInt32(), 0x01020304);
        EXPECT_EQ(stream.ReadFloat(), 1.5f);
        EXPECT_EQ(stream.ReadString(), "text");
        EXPECT_EQ(stream.ReadUInt8(), 1);
        EXPECT_EQ(stream.ReadInt32(), 0);
        EXPECT_EQ(stream.GetState(), IStorage::kError);
    }
    folder.Write("e.wav",
                 "\x7f\xff\xff\xff"
                 "abc");  // a length that isn't there
    FileStream stream;
    stream.Open(Name("e.wav"), IStorage::kRead);
    // With the high byte first the length reads as 0x7FFFFFFF, and the string has to shrink to the
    // three bytes that exist.
    stream.SetByteOrder(0);
    EXPECT_EQ(stream.ReadString(), "abc");
}

}  // namespace
}  // namespace ZA::GP
