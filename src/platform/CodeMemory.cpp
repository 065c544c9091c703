#include "platform/CodeMemory.h"

#include <sys/mman.h>
#include <unistd.h>

#include <new>
#include <stdexcept>
#include <utility>

namespace platform {
namespace {

constexpr uintptr_t kReach = 0x70000000;  // leaves some of the 2 GB for the program itself
constexpr uintptr_t kStep = 1 << 20;

void* MapAt(uintptr_t address, size_t size) {
    void* wanted = reinterpret_cast<void*>(address);
    void* got = mmap(wanted, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED_NOREPLACE, -1, 0);
    if (got == wanted) return got;
    if (got != MAP_FAILED) munmap(got, size);
    return nullptr;
}

// Takes free room below the program, or else as far above it as calls reach: right above it grows the heap.
void* MapNearProgram(size_t size) {
    const uintptr_t program = reinterpret_cast<uintptr_t>(&MapNearProgram) & ~(kStep - 1);
    const uintptr_t room = (size + kStep - 1) & ~(kStep - 1);
    for (uintptr_t distance = room + kStep; distance < kReach && distance < program; distance += kStep) {
        if (void* got = MapAt(program - distance, size)) return got;
    }
    for (uintptr_t distance = kReach - room; distance > kStep; distance -= kStep) {
        if (void* got = MapAt(program + distance, size)) return got;
    }
    return nullptr;
}

}  // namespace

CodeMemory::CodeMemory(size_t size) {
    const size_t page = static_cast<size_t>(sysconf(_SC_PAGESIZE));
    mSize = (size + page - 1) / page * page;
    mData = mSize < kReach - kStep && mSize > 0 ? static_cast<uint8_t*>(MapNearProgram(mSize)) : nullptr;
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

void CodeMemory::Unseal() {
    if (mData && mprotect(mData, mSize, PROT_READ | PROT_WRITE) != 0) throw std::bad_alloc();
}

}  // namespace platform
