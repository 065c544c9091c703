#include "engine/EngineHeap.h"

#include <cstring>
#include <memory_resource>

// A block's size stands before it.
static constexpr size_t kBlockAlignment = 32;

static std::pmr::memory_resource& EnginePool() {
#ifdef SANITIZED  // a sanitizer sees nothing inside a pool
    return *std::pmr::new_delete_resource();
#else
    static auto* const pool = new std::pmr::synchronized_pool_resource;  // outlives every document
    return *pool;
#endif
}

void* NewEngineBlock(size_t bytes) {
    // Rounded up, since the pool aligns its blocks only as well as their size.
    const size_t size = (bytes + 2 * kBlockAlignment - 1) / kBlockAlignment * kBlockAlignment;
    void* const whole = std::memset(EnginePool().allocate(size, kBlockAlignment), 0, size);
    *static_cast<size_t*>(whole) = size;
    return static_cast<char*>(whole) + kBlockAlignment;
}

void FreeEngineBlock(void* block) {
    if (!block) return;
    void* const whole = static_cast<char*>(block) - kBlockAlignment;
    EnginePool().deallocate(whole, *static_cast<size_t*>(whole), kBlockAlignment);
}
