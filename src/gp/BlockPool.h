#pragma once
#include <cstddef>
#include <cstdint>

#include "platform/Mutex.h"

namespace ZA::GP {

// Many blocks of one size, taken from the general heap a chunk at a time; chunks grow until a limit. Taking and giving
// back a block is quick. The pool locks nothing: LockedBlockPool brings the lock, its users hold it.
class BlockPool {
public:
    enum Flags : int32_t { kSingleChunk = 1, kAlign32 = 4 };

    BlockPool() = default;
    virtual ~BlockPool() = default;
    BlockPool(const BlockPool&) = delete;
    BlockPool& operator=(const BlockPool&) = delete;

    bool Init(int32_t blockSize, int32_t initialBlocks, int32_t chunkByteLimit, int32_t flags);
    void* Allocate();  // throws std::bad_alloc; 16-byte aligned, or 32 with kAlign32
    void Free(void* block);
    void ReleaseAll();  // blocks still handed out become invalid

    bool IsInitialised() const { return mInitialised; }
    int32_t BytesHeld() const { return mBytesHeld; }
    int32_t CountUsedBlocks() const;

protected:
    virtual void* AllocateRaw(size_t bytes) = 0;  // 16-byte aligned
    virtual void FreeRaw(void* chunk) = 0;

private:
    struct Chunk;
    struct Links {
        Chunk* previous = nullptr;
        Chunk* next = nullptr;
    };
    struct ChunkList {
        Links Chunk::*links;
        Chunk* first = nullptr;
        Chunk* last = nullptr;
        void Append(Chunk* chunk);
        void Remove(Chunk* chunk);
    };
    struct Chunk {
        Links all;
        Links withFree;
        void* freeBlocks;
        int32_t used;
        int32_t capacity;
    };
    bool AddChunk();
    int32_t ChunkBytes(int32_t blocks) const { return mChunkHeaderSize + mStride * blocks; }
    // In front of every block: the next free one while it is free, its chunk while it is handed out.
    void*& Header(void* block) const { return *reinterpret_cast<void**>(static_cast<char*>(block) - mBlockHeaderSize); }

    int32_t mBlockSize = 0;
    int32_t mStride = 0;
    int32_t mNextChunkBlocks = 0;
    int32_t mLargestChunkBlocks = 0;
    int32_t mMostChunkBlocks = 0;
    int32_t mBytesHeld = 0;
    int32_t mChunkHeaderSize = 0;
    int32_t mBlockHeaderSize = 0;
    int32_t mFlags = 0;
    bool mInitialised = false;
    ChunkList mChunks{&Chunk::all};
    ChunkList mFreeChunks{&Chunk::withFree};
};

class HeapBlockPool : public BlockPool {
public:
    ~HeapBlockPool() override { ReleaseAll(); }

protected:
    void* AllocateRaw(size_t bytes) override;
    void FreeRaw(void* chunk) override;
};

// A pool with its lock: std::lock_guard guard(pool.Guard()) around Allocate and Free.
class LockedBlockPool : public HeapBlockPool {
public:
    platform::Mutex& Guard() { return mGuard; }

private:
    platform::Mutex mGuard;
};

}  // namespace ZA::GP
