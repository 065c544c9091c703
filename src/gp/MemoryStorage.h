#pragma once

#include "gp/IStorage.h"

namespace ZA::GP {

// A storage over a block of memory: its own, which may grow, or a caller's. It ends where the block ends, not behind
// the last byte written: writers take the length of what they wrote from Tell.
class MemoryStorage : public IStorage {
public:
    ~MemoryStorage() override { Close(); }

    // Grows by this fraction of its size, or to a multiple of the step. False when there is no memory.
    bool Create(Mode mode, int64_t size, float growthFactor);
    bool CreateStepped(Mode mode, int64_t initialSize, int64_t step);
    // Works in the caller's block, which must outlive the use.
    bool Attach(Mode mode, void* buffer, int64_t size);
    void Close();

    int64_t Tell() override { return IsOpen() ? mAt - mBuffer : -1; }
    void Seek(int64_t offset, Origin origin = kFromStart) override;
    int64_t GetSize() override { return IsOpen() ? mSize : -1; }

    const uint8_t* GetBuffer() const { return mBuffer; }

protected:
    int64_t ReadMore(void* buffer, int64_t count) override;
    int64_t WriteMore(const void* buffer, int64_t count) override;

private:
    bool Allocate(Mode mode, int64_t size);
    bool Grow(int64_t needed);
    void MoveTo(int64_t position);

    bool mOwnsBuffer = false;
    uint8_t* mBuffer = nullptr;
    int64_t mSize = 0;
    int64_t mGrowthStep = 0;
    float mGrowthFactor = 0;
};

}  // namespace ZA::GP
