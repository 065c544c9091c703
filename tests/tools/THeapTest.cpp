/*
 * Takes aligned blocks of a small and a large size from THeap, fills and frees them, then asks a
 * heap made with 10,000 bytes for more than that.
 */
#include "tools/THeap.h"

#include <gtest/gtest.h>

#include <cstring>
#include <stdexcept>

#include "support/MessageBoxes.h"

namespace {

TEST(THeap, AlignsBlocksFromBothSources) {
    THeap heap;
    for (const size_t size : {100u, 40000u}) {
        for (const size_t alignment : {4u, 16u, 64u}) {
            auto* block = static_cast<uint8_t*>(heap.AllocAligned(size, alignment));
            ASSERT_NE(block, nullptr);
            EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % alignment, 0u);
            // The byte four before the block holds 0 for 100 bytes and 1 for 40000, which is above
            // 32768.
            EXPECT_EQ(block[-4], size > 32768) << "where it came from";
            std::memset(block, 1, size);
            heap.FreeAligned(block);
        }
    }
}

TEST(THeap, FallsBackWhenItIsFull) {
    THeap heap(10'000);
    const MessageBoxes boxes;
    EXPECT_THROW(heap.Alloc(20'000), std::logic_error);
    EXPECT_EQ(boxes.shown.size(), 1u);
    void* block = heap.AllocAligned(20'000, 16);
    ASSERT_NE(block, nullptr);
    heap.FreeAligned(block);
}

}  // namespace
