#include "tools/THeap.h"

#include <new>

#include "tools/TMessageText.h"

namespace {

constexpr size_t kLargestSmallBlock = 32768;

// What stands in front of an aligned block: the distance to the raw block's start in the last byte, and in the
// fourth to last where the raw block came from.
constexpr int kDistance = -1;
constexpr int kOrigin = -4;
enum Origin : uint8_t { kFromHeap, kFromAllocator };

}  // namespace

void* THeap::Alloc(size_t size) {
    if (void* block = mHeap.Alloc(size)) return block;
    ReportAssertion(nullptr, "THeap::Alloc Error: HeapAlloc returned NULL!", __FILE_NAME__, __LINE__);
    ThrowError("THeap: Out of Memory");
}

void THeap::Free(void* block) {
    if (!mHeap.Free(block)) {
        ReportAssertion(nullptr, "THeap::Free Error: HeapFree returned Zero!", __FILE_NAME__, __LINE__);
    }
}

void* THeap::AllocAligned(size_t size, size_t alignment) {
    Origin origin = kFromHeap;
    void* raw = size <= kLargestSmallBlock ? mHeap.Alloc(size + alignment) : nullptr;
    if (!raw) {
        origin = kFromAllocator;
        raw = ::operator new(size + alignment, std::nothrow);
    }
    if (!raw) return nullptr;
    auto* start = static_cast<uint8_t*>(raw);
    const size_t distance = alignment - reinterpret_cast<uintptr_t>(start) % alignment;
    uint8_t* block = start + distance;
    block[kDistance] = static_cast<uint8_t>(distance);
    block[kOrigin] = origin;
    return block;
}

void THeap::FreeAligned(void* block) {
    auto* aligned = static_cast<uint8_t*>(block);
    void* raw = aligned - aligned[kDistance];
    if (aligned[kOrigin] == kFromAllocator) {
        ::operator delete(raw);
    } else {
        Free(raw);
    }
}
