#include "platform/CodeMemory.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <new>
#include <stdexcept>
#include <utility>

namespace platform {
namespace {

constexpr uintptr_t kReach = 0x70000000;  // leaves some of the 2 GB for the program itself
constexpr uintptr_t kLargestStep = 1 << 20;

void* MapAt(uintptr_t address, size_t size) {
    void* wanted = reinterpret_cast<void*>(address);
    void* got = mmap(wanted, size, PROT_READ | PROT_WRITE,
                     MAP_PRIVATE | MAP_ANONYMOUS | MAP_POPULATE | MAP_FIXED_NOREPLACE, -1, 0);
    if (got == wanted) return got;
    if (got != MAP_FAILED) munmap(got, size);
    return nullptr;
}

// Goes down from as far above the program as calls reach, on from the last place and round again at the end, so that
// the first try mostly fits. Across what is taken the steps grow.
void* MapNearProgram(size_t size, size_t page) {
    static std::atomic<uintptr_t> lastPlace = 0;
    const uintptr_t program = reinterpret_cast<uintptr_t>(&MapNearProgram) & ~(kLargestStep - 1);
    const uintptr_t top = program + kReach, bottom = std::max(program, kReach + kLargestStep) - kReach;
    uintptr_t end = lastPlace;
    for (uintptr_t passed = 0, step = page; passed < top - bottom; passed += step) {
        if (end < bottom + size) end = top;
        if (void* got = MapAt(end - size, size)) {
            lastPlace = end - size;
            return got;
        }
        end -= step;
        step = std::min(2 * step, kLargestStep);
    }
    return nullptr;
}

}  // namespace

CodeMemory::CodeMemory(size_t size) {
    const size_t page = static_cast<size_t>(sysconf(_SC_PAGESIZE));
    mSize = (size + page - 1) / page * page;
    mData = mSize < kReach - kLargestStep && mSize > 0 ? static_cast<uint8_t*>(MapNearProgram(mSize, page)) : nullptr;
    if (!mData) throw std::bad_alloc();
}

CodeMemory::~CodeMemory() {
    if (mData) munmap(mData, mSize);
}

CodeMemory::CodeMemory(CodeMemory&& other) noexcept
    : mData(std::exchange(other.mData, nullptr)), mSize(std::exchange(other.mSize, 0)) {}

CodeMemory& CodeMemory::operator=(CodeMemory&& other) noexcept {
    std::swap(mData, other.mData);
    std::swap(mSize, other.mSize);
    return *this;
}

void CodeMemory::Seal() {
    if (mData && mprotect(mData, mSize, PROT_READ | PROT_EXEC) != 0)
        throw std::runtime_error("Cannot run generated code.");
}

}  // namespace platform
