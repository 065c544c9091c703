/*
 * Tests the settings store, which keeps named values in a user file and a machine file and shares
 * them with other writers. Each test starts with both files removed and a fresh store. Reopen()
 * drops what the store holds in memory, so that later reads must come from disk. A second
 * SettingsFile on the same path plays the other program, and its writes fall between those of the
 * store.
 */
#include "gp/Settings.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <bit>
#include <limits>

#include "platform/SettingsFile.h"
#include "support/TestFolder.h"

namespace ZA::GP {
namespace {

class SettingsStore : public testing::Test {
protected:
    void SetUp() override {
        // Removed before the store is created, so that it can't pick up values from an earlier
        // test.
        platform::RemoveFile(platform::UserSettingsPath());
        platform::RemoveFile(platform::MachineSettingsPath());
        CreateSettingsStore("Product");
    }
    void TearDown() override { DestroySettingsStore(); }

    static void Reopen() {
        DestroySettingsStore();
        CreateSettingsStore("Product");
    }
    static std::string ReadText(const char* name, int32_t scope = kBothScopes) {
        std::string text;
        // "absent" shows that the read failed, while "default" would show a default reported as a
        // success. ReadInt separates -2 and -1 in the same way.
        return GlobalSettings().ReadString(name, "default", text, scope) ? text : "absent";
    }
    static int32_t ReadInt(const char* name, int32_t scope = kBothScopes) {
        int32_t number;
        return GlobalSettings().ReadInt(name, -1, number, scope) ? number : -2;
    }
};

TEST_F(SettingsStore, KeepsValuesOfEveryKind) {
    // The texts hold what a text file could confuse: nothing at all, a backslash before x, quotes,
    // brackets, line breaks, a trailing space and bytes outside ASCII. The names "Text = 0" and
    // "[On]" do the same for names.
    const std::string texts[] = {"", "C:\\x86\\xylophone\\", "C:\\Gr\xFC\xDF\\\"$1\" = [x]\r\n# \x81\xFF ",
                                 std::string(5000, 'x')};
    const float numbers[] = {
        0.1f, -0.0f, 16777216.0f, 1e-40f, std::numeric_limits<float>::infinity(), std::bit_cast<float>(0x7FC12345)};
    for (size_t i = 0; i < std::size(texts); ++i) {
        GlobalSettings().WriteString(("Text = " + std::to_string(i)).c_str(), texts[i]);
    }
    for (size_t i = 0; i < std::size(numbers); ++i) GlobalSettings().WriteFloat(std::to_string(i).c_str(), numbers[i]);
    GlobalSettings().WriteInt("MaxUsage", -95);
    GlobalSettings().WriteBool("[On]", true);

    Reopen();
    for (size_t i = 0; i < std::size(texts); ++i)
        EXPECT_EQ(ReadText(("Text = " + std::to_string(i)).c_str()), texts[i]);
    for (size_t i = 0; i < std::size(numbers); ++i) {
        float number;
        EXPECT_TRUE(GlobalSettings().ReadFloat(std::to_string(i).c_str(), 0, number));
        // Compared as bits, because a NaN is unequal to itself and -0 equals 0.
        EXPECT_EQ(std::bit_cast<uint32_t>(number), std::bit_cast<uint32_t>(numbers[i]));
    }
    bool on = false;
    EXPECT_TRUE(GlobalSettings().ReadBool("[On]", false, on) && on);
    EXPECT_EQ(ReadInt("MaxUsage"), -95);
}

TEST_F(SettingsStore, TheUsersValuesComeBeforeTheMachines) {
    EXPECT_EQ(ReadInt("X"), -2);
    GlobalSettings().WriteInt("X", 5, kMachineScope);
    EXPECT_EQ(ReadInt("X"), 5);
    EXPECT_EQ(ReadInt("X", kUserScope), -2);
    GlobalSettings().WriteInt("X", 6);
    EXPECT_EQ(ReadInt("X"), 6);
    // Deletes the user's 6 alone. The machine's 5 shows through again, though a second deletion
    // finds nothing.
    EXPECT_TRUE(GlobalSettings().DeleteValue("X"));
    EXPECT_FALSE(GlobalSettings().DeleteValue("X"));
    EXPECT_EQ(ReadInt("X"), 5);
}

TEST_F(SettingsStore, NumbersAndShortTextsAreTheSameBytes) {
    GlobalSettings().WriteString("Short", "ab");
    // "ab" and its closing zero take three bytes, which fit into a number: 0x61 + 0x62 * 256 =
    // 25185. "abcd" needs five and can't be read as one.
    EXPECT_EQ(ReadInt("Short"), 'a' | 'b' << 8);
    GlobalSettings().WriteString("Long", "abcd");
    EXPECT_EQ(ReadInt("Long"), -2);
    GlobalSettings().WriteInt("Number", 'a' | 'b' << 8);
    EXPECT_EQ(ReadText("Number"), "ab");
}

TEST_F(SettingsStore, TakesOverWhatOthersWrite) {
    GlobalSettings().WriteInt("Mine", 1);
    platform::SettingsFile other(platform::UserSettingsPath());
    other.Write("Product", "Theirs", {platform::SettingsFile::Value::kText, std::string("x") + '\0'});
    other.Write("Product\\a\\b", "Deep", {platform::SettingsFile::Value::kText, std::string("x") + '\0'});
    // The store writes after the other program did and must merge, or "Theirs" would be lost.
    GlobalSettings().WriteInt("Mine", 2);
    EXPECT_EQ(ReadText("Theirs"), "x");
    // Takes the nested key a\b along. An empty name is refused, so it can't wipe the product's
    // whole tree, and "Mine" survives.
    EXPECT_TRUE(GlobalSettings().DeleteKeyTree("a"));
    EXPECT_FALSE(GlobalSettings().DeleteKeyTree("a"));
    EXPECT_FALSE(GlobalSettings().DeleteKeyTree(""));
    EXPECT_FALSE(other.Read("Product\\a\\b", "Deep"));
    EXPECT_EQ(ReadInt("Mine"), 2);
}

// A write counts as news if it differs from what the program last read or wrote. The other program
// puts 50 (0x32) in between. Writing 20 again leaves that 50 alone, while 30 replaces it.
TEST_F(SettingsStore, WritesOnlyNewsOverWhatOthersWrote) {
    platform::SettingsFile other(platform::UserSettingsPath());
    for (const char* name : {"Read", "Absent", "Written", "Changed"}) {
        if (name != std::string("Absent")) GlobalSettings().WriteInt(name, 20);
        int32_t mine;
        // For "Absent" the default of 20 is what the program has seen, so writing 20 is no news
        // there either.
        if (name != std::string("Written")) GlobalSettings().ReadInt(name, 20, mine);
        other.Write("Product", name, {platform::SettingsFile::Value::kInteger, std::string("\x32\0\0\0", 4)});
        GlobalSettings().WriteInt(name, name == std::string("Changed") ? 30 : 20);
        EXPECT_EQ(ReadInt(name), name == std::string("Changed") ? 30 : 50) << name;
    }
    // The check in the loop has read 50, so 20 now differs from the last known value and is
    // written.
    GlobalSettings().WriteInt("Read", 20);
    EXPECT_EQ(ReadInt("Read"), 20) << "The user has seen theirs and wants another.";
    GlobalSettings().Claim("Writ");
    GlobalSettings().WriteInt("Written", 20);
    EXPECT_EQ(ReadInt("Written"), 20);
}

TEST_F(SettingsStore, ReportsWhatCannotBeWritten) {
    const std::string path = platform::ToNative(platform::UserSettingsPath());
    GlobalSettings().WriteInt("X", 1);
    std::filesystem::remove(path);
    // A directory in the file's place makes writing fail.
    std::filesystem::create_directories(path);
    EXPECT_FALSE(GlobalSettings().WriteInt("X", 2));
    std::filesystem::remove_all(path);
    // A socket exists but can't be opened as a file, so the store can't know what it would
    // overwrite. It must still be there afterwards.
    ASSERT_EQ(mknod(path.c_str(), S_IFSOCK | 0600, 0), 0);
    EXPECT_FALSE(GlobalSettings().WriteInt("X", 2)) << "What can't be read isn't written over.";
    EXPECT_TRUE(std::filesystem::is_socket(path));
    std::filesystem::remove(path);
    EXPECT_TRUE(GlobalSettings().WriteInt("X", 3));
    std::filesystem::create_directories(path + ".new");
    // The second try has the same value as the first. It must still report the failure and not
    // pass as old news.
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(GlobalSettings().WriteInt("X", 4));
    EXPECT_EQ(ReadInt("X"), 4) << "It holds as long as the program runs,";
    std::filesystem::remove(path + ".new");
    // Writing Y succeeds and carries the pending 4 for X to disk with it.
    EXPECT_TRUE(GlobalSettings().WriteInt("Y", 5));
    Reopen();
    EXPECT_EQ(ReadInt("X"), 4) << "and is written with the next one.";
    DestroySettingsStore();
    // Without a store writes fail and reads find nothing. TearDown then destroys it a second time.
    EXPECT_FALSE(GlobalSettings().WriteInt("X", 4));
    EXPECT_EQ(ReadInt("X"), -2);
}

}  // namespace
}  // namespace ZA::GP
