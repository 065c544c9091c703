/*
 * Checks storage in memory, both growing by itself and attached to a caller's block, and a window
 * that confines access to part of another storage. Writes and reads deliver as much as fits and
 * then set the error state, and a valid seek clears it again. The window moves the position of its
 * source, so the two must agree before it opens.
 */
#include "gp/MemoryStorage.h"

#include <gtest/gtest.h>

#include <vector>

#include "gp/SubStorage.h"

namespace {

using ZA::GP::IStorage;
using ZA::GP::MemoryStorage;
using ZA::GP::SubStorage;

TEST(MemoryStorage, GrowsByStepOrFactorUntilTheDataFit) {
    // GetSize tells the capacity, not the bytes written. Steps of 1024 reach 2048 for 1500 bytes,
    // and a factor of 1.0 adds the whole size once, from 10240 to 20480. Half of 1 rounds down to
    // no growth, so the capacity becomes the 10 bytes needed.
    const struct {
        int64_t size, step;
        float factor;
        int64_t written, expectedSize;
    } cases[] = {
        {0, 1024, 0, 1500, 2048}, {10240, 0, 1.0f, 15000, 20480}, {1, 0, 0.5f, 10, 10},  // a factor that leads nowhere
    };
    for (const auto& c : cases) {
        MemoryStorage storage;
        ASSERT_TRUE(c.step ? storage.CreateStepped(IStorage::kReadWrite, c.size, c.step)
                           : storage.Create(IStorage::kReadWrite, c.size, c.factor));
        const std::vector<char> data(c.written, 'x');
        EXPECT_EQ(storage.Write(data.data(), c.written), c.written);
        EXPECT_EQ(storage.Tell(), c.written);
        EXPECT_EQ(storage.GetSize(), c.expectedSize);
    }
}

TEST(MemoryStorage, WritesWhatFitsWhenItCannotGrow) {
    MemoryStorage storage;
    // With neither a step nor a factor the four bytes are final.
    storage.Create(IStorage::kReadWrite, 4, 0);
    EXPECT_EQ(storage.Write("abcdef", 6), 4);
    EXPECT_EQ(storage.GetState(), IStorage::kError);
    EXPECT_EQ(storage.Write("x", 1), 0);
    storage.Seek(0);
    EXPECT_EQ(storage.GetState(), IStorage::kOk);
}

TEST(MemoryStorage, ReadsAndSeeksInsideTheCallersBlock) {
    char block[100] = {};
    char to[100];
    MemoryStorage storage;
    storage.Attach(IStorage::kRead, block, sizeof block);
    EXPECT_EQ(storage.Read(to, 60), 60);
    EXPECT_EQ(storage.Read(to, 60), 40);
    EXPECT_EQ(storage.GetState(), IStorage::kError);
    // The position just behind the last byte is valid and counts as the end. One further is
    // refused and leaves the position at 100.
    storage.Seek(100);
    EXPECT_EQ(storage.GetState(), IStorage::kEnd);
    storage.Seek(101);
    EXPECT_EQ(storage.GetState(), IStorage::kError);
    EXPECT_EQ(storage.Tell(), 100);
}

TEST(SubStorage, ConfinesReadingToItsWindow) {
    std::vector<char> block(2000);
    char to[100];
    MemoryStorage source;
    source.Attach(IStorage::kReadWrite, block.data(), 2000);
    SubStorage window;
    EXPECT_FALSE(window.Open(1000, 50, &source, false)) << "the source stands before the window";
    // The source must already stand at the window's start, because Open doesn't move it there.
    source.Seek(1000);
    ASSERT_TRUE(window.Open(1000, 50, &source, false));
    EXPECT_EQ(window.Tell(), 0);
    EXPECT_EQ(window.GetSize(), 50);
    EXPECT_EQ(window.Read(to, 80), 50);
    // A positive distance counts backwards from the end here: 50 - 10 = 40 in the window, which is
    // 1040 in the source.
    window.Seek(10, IStorage::kFromEnd);
    EXPECT_EQ(source.Tell(), 1040);
    window.Seek(51);
    EXPECT_EQ(window.GetState(), IStorage::kError);
}

}  // namespace
