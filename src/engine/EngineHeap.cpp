#include "engine/EngineHeap.h"

#include <cstring>
#include <memory_resource>

// A block's size stands before it.
static constexpr size_t kBlockAlignment = 16;

static std::pmr::memory_resource& EnginePool() {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)  // they see nothing inside a pool
    return *std::pmr::new_delete_resource();
#else
    static auto* const pool = new std::pmr::synchronized_pool_resource;  // outlives every document
    return *pool;
#endif
}

void* NewEngineBlock(size_t bytes) {
    const size_t size = bytes + kBlockAlignment;
    void* const whole = std::memset(EnginePool().allocate(size, kBlockAlignment), 0, size);
    *static_cast<size_t*>(whole) = size;
    return static_cast<char*>(whole) + kBlockAlignment;
}

void FreeEngineBlock(void* block) {
    if (!block) return;
    void* const whole = static_cast<char*>(block) - kBlockAlignment;
    EnginePool().deallocate(whole, *static_cast<size_t*>(whole), kBlockAlignment);
}
