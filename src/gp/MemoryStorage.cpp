#include "gp/MemoryStorage.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace ZA::GP {

bool MemoryStorage::Create(Mode mode, int64_t size, float growthFactor) {
    if (!Allocate(mode, size)) return false;
    mGrowthFactor = growthFactor;
    return true;
}

bool MemoryStorage::CreateStepped(Mode mode, int64_t initialSize, int64_t step) {
    if (!Allocate(mode, initialSize ? initialSize : step)) return false;
    mGrowthStep = step;
    return true;
}

bool MemoryStorage::Allocate(Mode mode, int64_t size) {
    Close();
    if (size < 0) return false;
    auto* buffer = static_cast<uint8_t*>(std::calloc(std::max<int64_t>(size, 1), 1));
    if (!buffer) return false;
    Attach(mode, buffer, size);
    mOwnsBuffer = true;
    return true;
}

bool MemoryStorage::Attach(Mode mode, void* buffer, int64_t size) {
    Close();
    mBuffer = static_cast<uint8_t*>(buffer);
    mSize = size;
    mMode = mode;
    mState = kOk;
    return true;
}

void MemoryStorage::Close() {
    if (mOwnsBuffer) std::free(mBuffer);
    mOwnsBuffer = false;
    mBuffer = nullptr;
    mSize = mGrowthStep = mPosition = 0;
    mGrowthFactor = 0;
    mMode = kNoMode;
    mState = kClosed;
}

int64_t MemoryStorage::Read(void* buffer, int64_t count) {
    if (!IsGood() || count < 0) return 0;
    const bool isShort = count > mSize - mPosition;
    if (isShort) count = mSize - mPosition;
    if (count) std::memcpy(buffer, mBuffer + mPosition, count);
    mPosition += count;
    if (isShort) {
        mState = kError;
    } else if (mPosition == mSize) {
        mState = kEnd;
    }
    return count;
}

int64_t MemoryStorage::Write(const void* buffer, int64_t count) {
    if (!IsGood() || mMode == kRead || count < 0) return 0;
    const bool fits = count <= mSize - mPosition || Grow(mPosition + count);
    if (!fits) count = mSize - mPosition;
    if (count) std::memcpy(mBuffer + mPosition, buffer, count);
    mPosition += count;
    if (!fits) {
        mState = kError;
    } else {
        SetEnd(mPosition == mSize);
    }
    return count;
}

bool MemoryStorage::Grow(int64_t needed) {
    if (!mOwnsBuffer) return false;
    int64_t size = mSize;
    if (mGrowthStep > 0) {
        size = (needed + mGrowthStep - 1) / mGrowthStep * mGrowthStep;
    } else if (mGrowthFactor > 0) {
        while (size < needed) {
            const double grown = size + static_cast<double>(mGrowthFactor) * size;
            // A factor that gets a small buffer nowhere, or a large one much too far.
            size = grown < size + 1.0 || grown > INT32_MAX ? needed : static_cast<int64_t>(grown);
        }
    } else {
        return false;
    }
    auto* buffer = static_cast<uint8_t*>(std::realloc(mBuffer, size));
    if (!buffer) return false;
    std::memset(buffer + mSize, 0, size - mSize);
    mBuffer = buffer;
    mSize = size;
    return true;
}

void MemoryStorage::Seek(int64_t offset, Origin origin) {
    if (!IsOpen() || (origin == kFromHere && !IsGood())) return;
    const int64_t base = origin == kFromStart ? 0 : origin == kFromHere ? mPosition : mSize;
    if (offset < -base || offset > mSize - base) {
        mState = kError;
        return;
    }
    mPosition = base + offset;
    SetEnd(mPosition == mSize);
}

}  // namespace ZA::GP
