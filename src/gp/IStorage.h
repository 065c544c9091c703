#pragma once

#include <cstdint>
#include <cstring>

namespace ZA::GP {

// Bytes that can be read, written and sought, whatever holds them. The state tells how the last operation went:
// callers test it once after a group of operations. Read and Write do nothing unless the state is kOk or kEnd; a
// successful seek brings a storage back from kError.
class IStorage {
public:
    enum Mode : int32_t { kNoMode, kRead, kWrite, kReadWrite };
    enum State : int32_t { kClosed, kOk, kEnd, kError };
    enum Origin : int32_t { kFromStart, kFromHere, kFromEnd };

    IStorage() = default;
    virtual ~IStorage() = default;
    IStorage(const IStorage&) = delete;
    IStorage& operator=(const IStorage&) = delete;

    bool IsOpen() const { return mState != kClosed; }
    bool IsGood() const { return mState == kOk || mState == kEnd; }
    Mode GetMode() const { return mMode; }
    State GetState() const { return mState; }
    // For readers that refuse what they find.
    void SetFailed() {
        mState = kError;
        mReadEnd = mWriteEnd = mAt;
    }

    // Both return the number of bytes moved.
    int64_t Read(void* buffer, int64_t count) {
        if (count < 0 || count >= mReadEnd - mAt) return ReadMore(buffer, count);
        std::memcpy(buffer, mAt, count);
        mAt += count;
        return count;
    }
    int64_t Write(const void* buffer, int64_t count) {
        if (count < 0 || count >= mWriteEnd - mAt) return WriteMore(buffer, count);
        std::memcpy(mAt, buffer, count);
        mAt += count;
        return count;
    }
    virtual int64_t Tell() = 0;  // -1 when unknown
    virtual void Seek(int64_t offset, Origin origin = kFromStart) = 0;
    virtual int64_t GetSize() = 0;  // -1 when unknown

    // The most that can still be read; a very large number when the size is unknown.
    int64_t GetRemaining() {
        const int64_t size = GetSize();
        return size < 0 ? INT64_MAX : size > Tell() ? size - Tell() : 0;
    }

protected:
    // Transfers that don't end inside the window.
    virtual int64_t ReadMore(void* buffer, int64_t count) = 0;
    virtual int64_t WriteMore(const void* buffer, int64_t count) = 0;

    // The window: what lies in memory around the current position. Typed streams move a few bytes at a time, which
    // is fast because it needs no call. There is none unless the state is good; storages may do without.
    uint8_t* mAt = nullptr;
    uint8_t* mReadEnd = nullptr;
    uint8_t* mWriteEnd = nullptr;

    Mode mMode = kNoMode;
    State mState = kClosed;
};

}  // namespace ZA::GP
