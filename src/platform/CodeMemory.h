#pragma once
#include <cstddef>
#include <cstdint>

namespace platform {

// Room for generated code, within 2 GB of the program's own, so that it calls functions and reads tables directly.
// It is written first and run after Seal; it is never both at once.
class CodeMemory {
public:
    CodeMemory() = default;
    explicit CodeMemory(size_t size);  // throws std::bad_alloc
    ~CodeMemory();
    CodeMemory(CodeMemory&& other) noexcept;
    CodeMemory& operator=(CodeMemory&& other) noexcept;

    uint8_t* Data() const { return mData; }
    size_t Size() const { return mSize; }
    void Seal();  // to run it; throws std::runtime_error when the system forbids it

private:
    uint8_t* mData = nullptr;
    size_t mSize = 0;
};

}  // namespace platform
