#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/Heap.h"

// A heap of its own for sample memory: what is still in it goes with it. Any thread may use it.
class THeap {
public:
    static constexpr size_t kUsualMaximum = 4'000'000;

    explicit THeap(size_t maximum = kUsualMaximum) : mHeap(maximum) {}  // 0: no limit

    // Reports a full heap to the user and throws std::logic_error.
    void* Alloc(size_t size);
    void Free(void* block);

    // Small blocks come from the heap, large ones and those it has no room for from the general allocator. Null when
    // both fail. The alignment is a multiple of 4 up to 252.
    void* AllocAligned(size_t size, size_t alignment);
    void FreeAligned(void* block);

private:
    platform::PrivateHeap mHeap;
};
