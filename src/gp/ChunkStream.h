#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "gp/IStorage.h"

namespace ZA::GP {

class CompressedStorage;

// A tree of tagged chunks over any storage: each is its tag, the length of its content (both little-endian) and the
// content, which is either data or further chunks. A stream object reads or writes one tree.
//
// Tags: bits 25-31 version (1 to 127), bit 24 set when the content is data, bits 0-23 what it is.
//
// Nothing throws. The first failure makes every later call do nothing and return false or 0: test once, at the end.
class ChunkStream {
public:
    static constexpr uint32_t kRootTag = 0x029349BA;
    static constexpr uint32_t kAnyTag = 0x007DF7DF;  // expected by readers that take what comes; never stored
    static constexpr uint32_t kDataFlag = 1u << 24;

    ChunkStream() = default;
    ~ChunkStream();
    ChunkStream(const ChunkStream&) = delete;
    ChunkStream& operator=(const ChunkStream&) = delete;

    bool OpenRead(IStorage* storage, uint8_t byteOrderMark = 0);
    // Enters the next chunk and returns its tag. An expected version of 0 accepts any. A chunk entered with kAnyTag
    // can be searched for chunks or skipped; its data can't be read.
    uint32_t BeginReadChunk(uint32_t expectedTag);
    bool ReadData(void* destination, int64_t count);
    // False, without a failure, when nothing was marked.
    bool ReadMarkedData(void* destination, int64_t count);
    // Until the chunk ends, asking for more than it holds gives what is left, and false, without a failure.
    void AllowShortRead();
    bool EndReadChunk();  // skips the rest
    void CloseRead();

    // A compressed storage is written through a buffer (of this size, 0 for the usual one), because lengths
    // can't be filled in behind what was compressed.
    bool OpenWrite(IStorage* storage, uint8_t byteOrderMark = 0);
    bool OpenWriteBuffered(CompressedStorage* storage, int32_t bufferSize = 0, uint8_t byteOrderMark = 0);
    bool BeginWriteChunk(uint32_t tag);
    bool WriteData(const void* source, int64_t count);
    bool WriteMarkedData(const void* source, int64_t count);
    bool EndWriteChunk();
    void CloseWrite();

    // With true: marks the stream as failed, for errors that a reader finds in the content.
    bool Failed(bool mark = false);
    uint8_t GetByteOrderMark() const { return mByteOrderMark; }

private:
    // Where an open chunk's length belongs.
    struct LengthField {
        int64_t position;          // in the storage, counting what is still held back
        int64_t rawPosition = -1;  // in the compressed storage's inner storage, once the field has got there
    };

    bool Attach(IStorage* storage, uint8_t byteOrderMark);
    bool Fail();
    bool Check(const IStorage& storage);
    bool ReadRaw(void* destination, int64_t count);
    bool WriteStorage(const void* source, int64_t count);
    bool PatchLength(IStorage& storage, int64_t position, uint32_t length);

    bool Put(const void* source, int64_t count);
    bool IsAllResolved() const { return mNumResolved == mLengthFields.size(); }
    int64_t GetWritePosition();
    bool FlushOldestField();
    bool FlushHeld(int64_t count);
    bool EndBufferedChunk(const LengthField& field, int64_t end, uint32_t length, bool wasAllResolved);

    std::vector<int64_t> mUnread;            // reading: bytes left in each open chunk
    std::vector<LengthField> mLengthFields;  // writing: one for each open chunk
    bool mIsGood = false;
    uint8_t mByteOrderMark = 1;
    bool mIsInData = false;
    bool mIsShortReadAllowed = false;
    IStorage* mStorage = nullptr;

    CompressedStorage* mCompressed = nullptr;  // when writing through the buffer
    std::vector<uint8_t> mHeld;                // output held back, from the oldest length that isn't known yet
    int64_t mHeldMaximum = 0;
    size_t mNumResolved = 0;  // length fields, from the outermost, that have left the buffer
};

}  // namespace ZA::GP
