#pragma once
#include <cstddef>
#include <mutex>
#include <unordered_map>

namespace platform {

// A heap of one's own: whatever was not given back goes with it. Any thread may use it.
class PrivateHeap {
public:
    explicit PrivateHeap(size_t maximum = 0) : mMaximum(maximum) {}  // 0: no limit
    ~PrivateHeap();
    PrivateHeap(const PrivateHeap&) = delete;
    PrivateHeap& operator=(const PrivateHeap&) = delete;

    void* Alloc(size_t size);  // 16-byte aligned; null when the heap is full
    bool Free(void* block);    // false for a block that is not of this heap

private:
    std::mutex mLock;
    std::unordered_map<void*, size_t> mBlocks;
    size_t mMaximum;
    size_t mUsed = 0;
};

}  // namespace platform
