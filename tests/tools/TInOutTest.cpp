/*
 * Writes typed values into a memory stream and reads them back, or lays out raw bytes by hand and
 * reads those. The fixture keeps one stream and one string: Written copies what lies before the
 * current position, and Holds puts bytes under the stream for reading.
 */
#include "tools/TInOut.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

#include "tools/MemoryFile.h"

namespace {

using namespace std::string_literals;

struct TypedStream : testing::Test {
    TypedStream() { file.Create(ZA::GP::IStorage::kReadWrite, 1, 1.0f); }
    std::string Written() {
        return {reinterpret_cast<const char*>(file.GetBuffer()), static_cast<size_t>(file.Tell())};
    }
    // The string moves into a member first, since the stream is given a pointer to its bytes and
    // is read after this call has returned.
    void Holds(std::string text) {
        bytes = std::move(text);
        file.Attach(ZA::GP::IStorage::kRead, bytes.data(), static_cast<int64_t>(bytes.size()));
    }

    MemoryFile file;
    std::string bytes;
};

TEST_F(TypedStream, WritesAndReadsBothByteOrders) {
    for (const int order : {0, 1}) {
        const int16_t shorts[] = {0x0102, 0x0304};
        file.Create(ZA::GP::IStorage::kReadWrite, 1, 1.0f);
        file.SetByteOrder(order);
        file.WriteInt32(0x01020304).WriteStr("Hello").WriteFloat(1.5f).WriteDouble(-2.25).WriteRect(1, 2, 3, 4);
        EXPECT_EQ(file.WriteInt16Array(shorts, 2), 2);
        // Writing in the other order must leave the caller's array as it was.
        EXPECT_EQ(shorts[0], 0x0102);
        const std::string start = order ? "\1\2\3\4\0\0\0\5Hello"s : "\4\3\2\1\5\0\0\0Hello"s;
        EXPECT_EQ(Written().substr(0, start.size()), start);
        EXPECT_EQ(Written().substr(Written().size() - 4), order ? "\1\2\3\4" : "\2\1\4\3");

        // The order set above has to outlive the new buffer, or the values written with order 1
        // would come back swapped.
        Holds(Written());
        int32_t number;
        TStr text;
        float f;
        double d;
        TRect rect;
        int16_t back[2];
        file.ReadInt32(number).ReadStr(text).ReadFloat(f).ReadDouble(d).ReadRect(rect);
        EXPECT_EQ(file.ReadInt16Array(back, 2), 2);
        EXPECT_EQ(number, 0x01020304);
        EXPECT_EQ(text, "Hello");
        EXPECT_EQ(f, 1.5f);
        EXPECT_EQ(d, -2.25);
        EXPECT_EQ(rect, (TRect{1, 2, 3, 4}));
        EXPECT_EQ(back[1], 0x0304);
    }
}

TEST_F(TypedStream, ReadsTextsOfAnyLengthAndDamagedOnes) {
    const std::string longText(200'000, 'x');
    file.WriteStr(longText);
    Holds(Written());
    TStr text;
    file.ReadStr(text);
    EXPECT_EQ(text.Text(), longText);

    // Each text starts with a four-byte length. Zero and -1 give nothing, a length far beyond the
    // end gives what is there, a length cut short gives nothing, and a zero byte ends the text
    // early.
    for (const auto& [stored, expected] : {std::pair{"\0\0\0\0abc"s, ""},
                                           {"\xff\xff\xff\xff"
                                            "abc"s,
                                            ""},
                                           {"\xff\xff\xff\x7f"
                                            "abc"s,
                                            "abc"},
                                           {"\3\0"s, ""},
                                           {"\3\0\0\0a\0c"s, "a"}}) {
        Holds(stored);
        file.ReadStr(text);
        EXPECT_EQ(text.Text(), expected);
    }
}

TEST_F(TypedStream, ConvertsTextsOfTheOtherPlatform) {
    file.SetTextConversion(1);
    Holds("\3\0\0\0a\x0a\x8a"s);
    TStr text;
    file.ReadStr(text);
    EXPECT_EQ(text, "a\r\n\xe4");
}

TEST_F(TypedStream, CountsWholeValuesOnly) {
    Holds("0123456789");
    int32_t numbers[3];
    // Ten bytes hold two whole numbers; the two bytes left over are not counted.
    EXPECT_EQ(file.ReadInt32Array(numbers, 3), 2);
    Holds("\1\2\3");
    char triple[3];
    file.SetByteOrder(1);
    EXPECT_EQ(file.ReadInt24Array(triple, 1), 1);
    EXPECT_EQ(std::string(triple, 3), "\3\2\1");
}

TEST_F(TypedStream, RefusesCountsThatCannotBe) {
    const std::string four = "\4\0\0\0"s;
    Holds(four + "12345678");
    EXPECT_EQ(ReadCount(file, 0, 100, 2), 4);
    // Refused in turn: 7 bytes where 4 items of 2 need 8, a count of 4 above the maximum of 3, -1
    // below the minimum of 0, and a count cut short.
    for (const auto& [stored, max, itemSize] :
         {std::tuple{four + "1234567", 100, 2}, {four, 3, 0}, {"\xff\xff\xff\xff"s, 100, 0}, {"\4\0"s, 100, 0}}) {
        Holds(stored);
        EXPECT_THROW(ReadCount(file, 0, max, itemSize), std::logic_error);
    }
}

}  // namespace
