/*
 * Checks a storage that packs data into blocks inside another storage and reads them back as one
 * continuous stream. Tests write through storage, close it so that the last bytes reach inner,
 * then open a copy of the stored bytes for reading and seeking. Trouble shows as a short read, as
 * the error state after a seek, or in the answer of Close.
 */
#include "gp/CompressedStorage.h"

#include <gtest/gtest.h>

#include <cstring>
#include <numeric>
#include <string>
#include <vector>

#include "gp/MemoryStorage.h"

namespace {

using ZA::GP::CompressedStorage;
using ZA::GP::IStorage;
using ZA::GP::MemoryStorage;
using namespace std::string_literals;

struct Compressed : testing::Test {
    Compressed() { inner.Create(IStorage::kReadWrite, 1, 1.0f); }

    std::string Stored() const { return {reinterpret_cast<const char*>(inner.GetBuffer()), static_cast<size_t>(end)}; }
    void Close() {
        EXPECT_TRUE(storage.Close());
        end = inner.Tell();
    }
    // Takes a copy because Attach gives inner a new buffer; held keeps the bytes alive while inner
    // reads them.
    void OpenOn(std::string bytes) {
        held = std::move(bytes);
        inner.Attach(IStorage::kRead, held.data(), static_cast<int64_t>(held.size()));
        storage.Open(&inner, false);
    }
    std::string Read(int64_t count) {
        std::string text(count, '\0');
        text.resize(storage.Read(text.data(), count));
        return text;
    }

    MemoryStorage inner;
    CompressedStorage storage;
    std::string held;
    int64_t end = 0;
};

// Twenty header bytes, with the packed size at offset 12 and the unpacked size at 16, then the
// data.
const auto kPlainBlock = "-AZ-\1\0\0\0\0\0\0\0\3\0\0\0\3\0\0\0abc"s;

TEST_F(Compressed, WritesPlainBlocksByteForByte) {
    storage.Open(&inner, false);
    storage.SetMethod(CompressedStorage::kPlain);
    storage.Write("abc", 3);
    Close();
    EXPECT_EQ(Stored(), kPlainBlock);
}

TEST_F(Compressed, ReadsAndSeeksAcrossBlocksOfBothMethods) {
    std::string text(300'000, ' ');
    for (size_t i = 0; i < text.size(); ++i) text[i] = static_cast<char>(i * i >> 7);
    storage.Open(&inner, false);
    storage.Write(text.data(), 100'000);
    storage.SetMethod(CompressedStorage::kPlain);
    storage.Write(text.data() + 100'000, 10);
    storage.SetMethod(CompressedStorage::kZlib);
    storage.Write(text.data() + 100'010, 199'990);
    Close();
    EXPECT_LT(end, 300'000);

    OpenOn(Stored());
    EXPECT_EQ(Read(300'000), text);
    EXPECT_EQ(Read(1), "");
    // 100'003 falls among the ten plain bytes, so the 500 bytes read there run on into the next
    // block.
    for (const int64_t at : {299'000, 5, 100'003, 250'000, 0}) {
        storage.Seek(at);
        EXPECT_EQ(storage.Tell(), at);
        EXPECT_EQ(Read(500), text.substr(at, 500)) << at;
    }
    storage.Seek(300'001);
    EXPECT_EQ(storage.GetState(), IStorage::kError);
}

TEST_F(Compressed, ReadsBothByteOrdersAndSkipsFurtherHeaderBytes) {
    // The sizes are big-endian here, and the 4 at offset 9 counts the dots to skip before the
    // data.
    const auto swapped = "-ZA-\1\0\0\0\0\4\0\0\0\0\0\3\0\0\0\3....xyz"s;
    OpenOn(kPlainBlock + swapped + kPlainBlock);
    EXPECT_EQ(Read(100), "abcxyzabc");
    storage.Seek(7);
    EXPECT_EQ(Read(2), "bc");
}

TEST_F(Compressed, EndsAtDamagedHeaders) {
    const auto damaged = [](size_t at, char byte) {
        std::string block = kPlainBlock;
        block[at] = byte;
        return block;
    };
    // The 0xff at offset 15 makes the packed size negative as a signed number; the last case is
    // one byte short of a header.
    for (const std::string& block : {damaged(0, 'x'), damaged(4, 2), damaged(8, 2), damaged(12, 0), damaged(15, '\xff'),
                                     kPlainBlock.substr(0, 19)}) {
        OpenOn(kPlainBlock + block);
        EXPECT_EQ(Read(100), "abc");
        OpenOn(kPlainBlock + block);
        storage.Seek(50);
        EXPECT_EQ(storage.GetState(), IStorage::kError);
    }
    // A packed size that would lead back to the same header.
    OpenOn("-AZ-\1\0\0\0\0\0\0\0\xec\xff\xff\xff\3\0\0\0abc"s);
    // -20 plus the 20 header bytes is a step of 0, which would never move on.
    EXPECT_EQ(Read(100), "");
}

TEST_F(Compressed, ReportsAFullInnerStorage) {
    char block[40];
    MemoryStorage full;
    full.Attach(IStorage::kReadWrite, block, sizeof block);
    storage.Open(&full, false);
    std::vector<int> noise(1000);
    // Distinct numbers, so that even packed they do not fit into 40 bytes.
    std::iota(noise.begin(), noise.end(), 1);
    storage.Write(noise.data(), 4000);
    EXPECT_FALSE(storage.Close());
}

}  // namespace
