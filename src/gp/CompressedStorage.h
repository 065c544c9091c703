#pragma once

#include "gp/IStorage.h"
#include "gp/SubStorage.h"
#include "gp/ZlibStorage.h"

namespace ZA::GP {

// A sequence of compressed or plain blocks on an inner storage, which reads and writes like one run of plain bytes.
// Writing appends; seeking re-reads from the start. Each block has a header of 20 bytes:
//   "-AZ-" (or "-ZA-": sizes big-endian), version 1, 3 zeros, method, number of further header bytes, 2 zeros,
//   packed size, unpacked size
class CompressedStorage : public IStorage {
public:
    enum Method : int32_t { kPlain, kZlib };

    ~CompressedStorage() override { Close(); }

    // The first block starts at position 0 of the inner storage.
    bool Open(IStorage* inner, bool ownsInner);
    // False when what was written isn't complete.
    bool Close();

    // A change ends the current block. Returns the method that holds afterwards.
    Method SetMethod(Method method);
    Method GetMethod() const { return mMethod; }
    IStorage* GetInner() const { return mInner; }

    int64_t Tell() override { return IsOpen() ? mPosition : -1; }
    // From the end isn't possible: nothing moves.
    void Seek(int64_t offset, Origin origin = kFromStart) override;
    int64_t GetSize() override { return -1; }

protected:
    int64_t ReadMore(void* buffer, int64_t count) override;
    // Writing 0 bytes opens a block without putting anything into it.
    int64_t WriteMore(const void* buffer, int64_t count) override;

private:
    bool StartBlock();
    bool FinishBlock();
    bool ReadHeader();
    bool OpenBlockStore(int64_t length);
    bool CloseBlockStore();
    void SeekFromStart(int64_t target);
    bool MoveInner(int64_t position);

    SubStorage mWindow;  // the current block's content in the inner storage
    ZlibStorage mZlib;   // over the window, in a zlib block
    IStorage* mInner = nullptr;
    IStorage* mBlock = nullptr;  // the window or the zlib stream; null when no block is open
    bool mOwnsInner = false;
    bool mIsWriting = false;  // a block has been started and has no header yet
    bool mIsReading = false;  // a block has bytes left
    Method mMethod = kZlib;
    int64_t mHeaderPosition = 0;  // in the inner storage, of the block being written
    int64_t mNextHeader = 0;      // in the inner storage, of the block behind the one being read
    int64_t mPackedSize = 0;
    int64_t mBlockStart = 0;  // the rest counts plain bytes
    int64_t mBlockEnd = 0;
    int64_t mPosition = 0;
};

}  // namespace ZA::GP
