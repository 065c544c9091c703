/*
 * Checks a tagged binary format, first against fixed bytes, then by writing random trees and
 * reading them back. A chunk is a tag and a length, both little-endian, followed by data or
 * further chunks, and a root chunk encloses them all. Begin and End calls must pair up, and ending
 * a chunk while reading moves past whatever was left unread. An error stays with the stream, so a
 * test can make many calls and look at Failed once at the end.
 */
#include "gp/ChunkStream.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "gp/CompressedStorage.h"
#include "gp/MemoryStorage.h"

namespace {

using ZA::GP::ChunkStream;
using ZA::GP::CompressedStorage;
using ZA::GP::IStorage;
using ZA::GP::MemoryStorage;
using namespace std::string_literals;

// The upper seven bits are the version, the lower 25 the identifier: this is version 1 of
// 0x01A32928.
constexpr uint32_t kNumber = 0x03A32928;  // data
constexpr uint32_t kList = 0x02D23A70;    // chunks

struct Memory : MemoryStorage {
    Memory() { Create(kReadWrite, 1, 1.0f); }
    // The storage works on mBytes in place, so a test can damage bytes after construction, but
    // must not resize the string.
    explicit Memory(std::string bytes) : mBytes(std::move(bytes)) {
        Attach(kReadWrite, mBytes.data(), static_cast<int64_t>(mBytes.size()));
    }
    // Reaches up to the current position, so it is meant for use right after writing.
    std::string Bytes() { return {reinterpret_cast<const char*>(GetBuffer()), static_cast<size_t>(Tell())}; }
    std::string mBytes;
};

// The root's length 12 covers the child's 8 header bytes and its 4 bytes of data.
const auto kOneNumber = "\xBA\x49\x93\x02\x0C\0\0\0\x28\x29\xA3\x03\4\0\0\0\5\0\0\0"s;

TEST(ChunkStream, WritesTagsAndLengths) {
    Memory memory;
    ChunkStream out;
    const int32_t five = 5;
    ASSERT_TRUE(out.OpenWrite(&memory));
    out.BeginWriteChunk(kNumber);
    out.WriteData(&five, 4);
    out.EndWriteChunk();
    out.CloseWrite();
    EXPECT_FALSE(out.Failed());
    EXPECT_EQ(memory.Bytes(), kOneNumber);
}

TEST(ChunkStream, EntersExpectedChunksAndSkipsTheRest) {
    // A list holding a number and an empty list, then a number.
    const auto content =
        "\x70\x3A\xD2\x02\x14\0\0\0"s + kOneNumber.substr(8) + "\x70\x3A\xD2\x02\0\0\0\0"s + kOneNumber.substr(8);
    Memory memory("\xBA\x49\x93\x02\x28\0\0\0"s + content);
    ChunkStream in;
    ASSERT_TRUE(in.OpenRead(&memory));
    EXPECT_EQ(in.BeginReadChunk(ChunkStream::kAnyTag), kList);
    // Nothing inside the list was read; this skips its 20 bytes, a number of 12 and an empty list
    // of 8.
    in.EndReadChunk();
    EXPECT_EQ(in.BeginReadChunk(kNumber & 0x01FFFFFF), kNumber) << "any version";
    int32_t number[2] = {};
    // Without this, asking for 8 bytes where 4 are left would fail the stream, as the end of the
    // next test shows.
    in.AllowShortRead();
    EXPECT_FALSE(in.ReadData(number, 8));
    EXPECT_EQ(number[0], 5);
    EXPECT_TRUE(in.EndReadChunk());
    in.CloseRead();
    EXPECT_FALSE(in.Failed());
}

TEST(ChunkStream, FailsForGoodAtTheFirstError) {
    const struct {
        const char* what;
        size_t at;
        char byte;
    } damages[] = {{"root version", 3, 4},
                   {"child longer than its parent", 12, 5},
                   {"child of 2 GB", 15, '\x80'},
                   {"other identifier", 8, 0},
                   {"version 0", 11, 1}};
    for (const auto& d : damages) {
        Memory memory(kOneNumber);
        memory.mBytes[d.at] = d.byte;
        ChunkStream in;
        in.OpenRead(&memory);
        EXPECT_EQ(in.BeginReadChunk(kNumber), 0u) << d.what;
        EXPECT_TRUE(in.Failed()) << d.what;
        int32_t number;
        EXPECT_FALSE(in.ReadData(&number, 4));
    }
    Memory memory(kOneNumber);
    ChunkStream in;
    in.OpenRead(&memory);
    in.BeginReadChunk(kNumber);
    char bytes[5];
    EXPECT_FALSE(in.ReadData(bytes, 5));
    EXPECT_TRUE(in.Failed());
}

// A random tree, described by the same seed for writing and reading.
void WriteTree(ChunkStream& out, std::mt19937& random, int depth) {
    // Writer and reader must draw from the generator in the same order, down to leaving out the
    // list draw at depth 6, or all later values shift.
    for (uint32_t n = random() % 5; n; --n) {
        if (depth < 6 && random() % 2) {
            out.BeginWriteChunk(kList);
            WriteTree(out, random, depth + 1);
        } else {
            std::vector<uint32_t> data(random() % (random() % 8 ? 20 : 4000));
            for (auto& word : data) word = random();
            out.BeginWriteChunk(kNumber);
            out.WriteData(data.data(), static_cast<int64_t>(data.size() * 4));
        }
        out.EndWriteChunk();
    }
}

void ReadTree(ChunkStream& in, std::mt19937& random, int depth) {
    for (uint32_t n = random() % 5; n; --n) {
        if (depth < 6 && random() % 2) {
            in.BeginReadChunk(kList);
            ReadTree(in, random, depth + 1);
        } else {
            std::vector<uint32_t> data(random() % (random() % 8 ? 20 : 4000));
            in.BeginReadChunk(kNumber);
            in.ReadData(data.data(), static_cast<int64_t>(data.size() * 4));
            for (const auto word : data) {
                // Marks the stream as failed, so the caller's one check also catches wrong
                // contents.
                if (word != random()) in.Failed(true);
            }
        }
        in.EndReadChunk();
    }
}

TEST(ChunkStream, CompressedTreesComeBackWhateverTheirShape) {
    for (int seed = 0; seed < 200; ++seed) {
        Memory memory;
        CompressedStorage compressed;
        compressed.Open(&memory, false);
        ChunkStream out;
        std::mt19937 random(seed);
        ASSERT_TRUE(out.OpenWriteBuffered(&compressed, seed % 3 ? 1024 : 0));
        WriteTree(out, random, 0);
        out.CloseWrite();
        ASSERT_FALSE(out.Failed()) << seed;
        ASSERT_TRUE(compressed.Close());

        // Taken only after Close, when the position marks the end of the compressed bytes.
        Memory stored(memory.Bytes());
        compressed.Open(&stored, false);
        ChunkStream in;
        // Starts the same sequence again, from which the tree was written.
        random.seed(seed);
        ASSERT_TRUE(in.OpenRead(&compressed)) << seed;
        ReadTree(in, random, 0);
        in.CloseRead();
        ASSERT_FALSE(in.Failed()) << seed;
    }
}

}  // namespace
