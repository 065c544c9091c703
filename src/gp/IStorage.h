#pragma once

#include <cstdint>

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
    void SetFailed() { mState = kError; }

    // Both return the number of bytes moved.
    virtual int64_t Read(void* buffer, int64_t count) = 0;
    virtual int64_t Write(const void* buffer, int64_t count) = 0;
    virtual int64_t Tell() = 0;  // -1 when unknown
    virtual void Seek(int64_t offset, Origin origin = kFromStart) = 0;
    virtual int64_t GetSize() = 0;  // -1 when unknown

    // The most that can still be read; a very large number when the size is unknown.
    int64_t GetRemaining() {
        const int64_t size = GetSize();
        return size < 0 ? INT64_MAX : size > Tell() ? size - Tell() : 0;
    }

protected:
    void SetEnd(bool atEnd) { mState = atEnd ? kEnd : kOk; }

    Mode mMode = kNoMode;
    State mState = kClosed;
};

}  // namespace ZA::GP
