/*
 * Checks how a pool of fixed-size blocks grows, shrinks and aligns, mostly by watching the bytes
 * it holds.
 */
#include "gp/BlockPool.h"

#include <gtest/gtest.h>

#include <new>
#include <vector>

namespace ZA::GP {
namespace {

TEST(BlockPool, GrowsByDoublingAndGivesEmptyChunksBack) {
    HeapBlockPool pool;
    pool.Init(32, 4, 48 * 16, 0);  // entries of 48 bytes: at most 16 a chunk
    const int32_t empty = pool.BytesHeld();
    std::vector<void*> blocks;
    std::vector<int32_t> sizes;
    for (int i = 0; i < 4 + 8 + 16 + 16; ++i) {
        const int32_t held = pool.BytesHeld();
        blocks.push_back(pool.Allocate());
        if (pool.BytesHeld() != held) sizes.push_back((pool.BytesHeld() - held) / 48);
    }
    // The first four blocks come from what Init already holds. Further chunks take 8, 16 and again
    // 16 entries, 16 being the limit.
    EXPECT_EQ(sizes, (std::vector<int32_t>{9, 17, 17}));  // with the chunk's own header
    for (void* block : blocks) pool.Free(block);
    EXPECT_EQ(pool.BytesHeld(), empty);
    pool.Free(nullptr);
}

TEST(BlockPool, AlignsBlocksAndKeepsToOneChunk) {
    HeapBlockPool pool;
    pool.Init(4096, 3, 8192, BlockPool::kAlign32 | BlockPool::kSingleChunk);
    for (int i = 0; i < 3; ++i) {
        char* block = static_cast<char*>(pool.Allocate());
        EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 32, 0u);
        std::fill(block, block + 4096, '\1');
    }
    // Three blocks fitted although 3 * 4096 exceeds 8192; a fourth would need a second chunk.
    EXPECT_THROW(pool.Allocate(), std::bad_alloc);
}

}  // namespace
}  // namespace ZA::GP
