/*
 * Hands out malloc blocks and records their sizes, to enforce the limit and free the leftovers at
 * the end.
 */
#include "platform/Heap.h"

#include <cstdlib>

namespace platform {

PrivateHeap::~PrivateHeap() {
    for (const auto& [block, size] : mBlocks) std::free(block);
}

void* PrivateHeap::Alloc(size_t size) {
    const std::lock_guard guard(mLock);
    // Subtracting can't overflow as mUsed + size could, since mUsed never exceeds a set maximum.
    if (mMaximum && size > mMaximum - mUsed) return nullptr;
    void* block = std::malloc(size ? size : 1);
    if (!block) return nullptr;
    mBlocks.emplace(block, size);
    mUsed += size;
    return block;
}

bool PrivateHeap::Free(void* block) {
    const std::lock_guard guard(mLock);
    const auto found = mBlocks.find(block);
    if (found == mBlocks.end()) return false;
    mUsed -= found->second;
    mBlocks.erase(found);
    std::free(block);
    return true;
}

}  // namespace platform
