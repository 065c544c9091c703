/*
 * Reads and writes a block of memory through the window that IStorage keeps. MoveTo lays the
 * window over the whole block, so the inline Read and Write handle what stops short of its end,
 * while ReadMore and WriteMore take transfers that reach or pass it. Those two settle on kEnd or
 * kError, and WriteMore asks Grow for a larger block first.
 */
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
    // At least one byte is asked for, since calloc may answer null for none.
    auto* buffer = static_cast<uint8_t*>(std::calloc(std::max<int64_t>(size, 1), 1));
    if (!buffer) return false;
    Attach(mode, buffer, size);
    // Set after Attach, whose Close would otherwise clear it again.
    mOwnsBuffer = true;
    return true;
}

bool MemoryStorage::Attach(Mode mode, void* buffer, int64_t size) {
    Close();
    mBuffer = static_cast<uint8_t*>(buffer);
    mSize = size;
    mMode = mode;
    MoveTo(0);
    mState = kOk;
    return true;
}

void MemoryStorage::Close() {
    if (mOwnsBuffer) std::free(mBuffer);
    mOwnsBuffer = false;
    mBuffer = mAt = mReadEnd = mWriteEnd = nullptr;
    mSize = mGrowthStep = 0;
    mGrowthFactor = 0;
    mMode = kNoMode;
    mState = kClosed;
}

void MemoryStorage::MoveTo(int64_t position) {
    mAt = mBuffer + position;
    mReadEnd = mBuffer + mSize;
    // For reading only, this end lies at or before mAt, which sends each Write to WriteMore to be
    // refused.
    mWriteEnd = mMode == kRead ? mBuffer : mReadEnd;
    mState = position == mSize ? kEnd : kOk;
}

int64_t MemoryStorage::ReadMore(void* buffer, int64_t count) {
    if (!IsGood() || count <= 0) return 0;
    const int64_t available = std::min(count, mSize - Tell());
    if (available) std::memcpy(buffer, mAt, available);
    MoveTo(Tell() + available);
    if (available < count) SetFailed();
    return available;
}

int64_t MemoryStorage::WriteMore(const void* buffer, int64_t count) {
    if (!IsGood() || mMode == kRead || count <= 0) return 0;
    const int64_t room = mSize - Tell();
    // Grow may move the block and refreshes mAt, so the copy must follow it. When it fails, what
    // fits is still written: 10 bytes with room for 4 store 4 and end in kError.
    const int64_t accepted = count <= room || Grow(Tell() + count) ? count : room;
    if (accepted) std::memcpy(mAt, buffer, accepted);
    MoveTo(Tell() + accepted);
    if (accepted < count) SetFailed();
    return accepted;
}

bool MemoryStorage::Grow(int64_t needed) {
    if (!mOwnsBuffer) return false;
    int64_t size = mSize;
    if (mGrowthStep > 0) {
        // The need exceeds mSize here, so rounding up doesn't shrink the block: 130 with a step of
        // 64 gives 192.
        size = (needed + mGrowthStep - 1) / mGrowthStep * mGrowthStep;
    } else if (mGrowthFactor > 0) {
        while (size < needed) {
            // From 100 with a factor of 0.5, a need of 180 goes through 150 to 225.
            const double grown = size + static_cast<double>(mGrowthFactor) * size;
            // A factor that gets a small buffer nowhere, or a large one much too far.
            size = grown < size + 1.0 || grown > INT32_MAX ? needed : static_cast<int64_t>(grown);
        }
    } else {
        return false;
    }
    const int64_t position = Tell();
    auto* buffer = static_cast<uint8_t*>(std::realloc(mBuffer, size));
    if (!buffer) return false;
    std::memset(buffer + mSize, 0, size - mSize);
    mBuffer = buffer;
    mSize = size;
    MoveTo(position);
    return true;
}

void MemoryStorage::Seek(int64_t offset, Origin origin) {
    if (!IsOpen() || (origin == kFromHere && !IsGood())) return;
    const int64_t base = origin == kFromStart ? 0 : origin == kFromHere ? Tell() : mSize;
    // Compared before adding, so that a huge offset can't overflow. The position right at the end
    // is allowed and gives kEnd.
    if (offset < -base || offset > mSize - base) {
        SetFailed();
    } else {
        MoveTo(base + offset);
    }
}

}  // namespace ZA::GP
