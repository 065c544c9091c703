/*
 * A memory resource that passes requests on to new and delete, but aligns blocks of 2 MiB or more
 * to 2 MiB and asks the kernel to back them with huge pages.
 */
#include "platform/LargePages.h"

#include <sys/mman.h>

namespace platform {
namespace {

class LargePageMemory : public std::pmr::memory_resource {
    static constexpr size_t kLargePage = 2 << 20;

    // Allocating and freeing must both go through this, because delete has to get the same
    // alignment as new.
    static size_t Align(size_t size, size_t alignment) { return size < kLargePage ? alignment : kLargePage; }

    void* do_allocate(size_t size, size_t alignment) override {
        void* block = std::pmr::new_delete_resource()->allocate(size, Align(size, alignment));
        if (size >= kLargePage) madvise(block, size, MADV_HUGEPAGE);  // only a wish
        return block;
    }
    void do_deallocate(void* block, size_t size, size_t alignment) override {
        std::pmr::new_delete_resource()->deallocate(block, size, Align(size, alignment));
    }
    bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
};

}  // namespace

std::pmr::memory_resource* GetLargePageMemory() {
    static LargePageMemory memory;
    return &memory;
}

}  // namespace platform
