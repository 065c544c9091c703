#include "gp/BlockPool.h"

#include <algorithm>
#include <new>

namespace ZA::GP {
namespace {

constexpr int32_t kDefaultChunkLimit = 0x10000000;

int32_t RoundUp(int32_t size, int32_t alignment) { return (size + alignment - 1) / alignment * alignment; }

}  // namespace

void BlockPool::ChunkList::Append(Chunk* chunk) {
    chunk->*links = {last, nullptr};
    (last ? (last->*links).next : first) = chunk;
    last = chunk;
}

void BlockPool::ChunkList::Remove(Chunk* chunk) {
    const Links around = chunk->*links;
    (around.previous ? (around.previous->*links).next : first) = around.next;
    (around.next ? (around.next->*links).previous : last) = around.previous;
}

bool BlockPool::Init(int32_t blockSize, int32_t initialBlocks, int32_t chunkByteLimit, int32_t flags) {
    if (mInitialised) return true;
    const int32_t alignment = flags & kAlign32 ? 32 : 16;
    mFlags = flags;
    mBlockSize = blockSize;
    mBlockHeaderSize = alignment;
    mChunkHeaderSize = RoundUp(sizeof(Chunk), alignment) + (flags & kAlign32 ? 16 : 0);  // chunks begin at 16 bytes
    mStride = RoundUp(mBlockHeaderSize + blockSize, alignment);
    mBytesHeld = 0;
    mMostChunkBlocks = std::max(1, (chunkByteLimit > 0 ? chunkByteLimit : kDefaultChunkLimit) / mStride);
    mNextChunkBlocks = mLargestChunkBlocks = std::max(1, initialBlocks);
    AddChunk();
    mInitialised = true;
    return true;
}

bool BlockPool::AddChunk() {
    if ((mFlags & kSingleChunk) && mChunks.first) return false;
    const int32_t count = mNextChunkBlocks;
    Chunk* chunk = nullptr;
    try {
        chunk = static_cast<Chunk*>(AllocateRaw(ChunkBytes(count)));
    } catch (const std::bad_alloc&) {
    }
    if (!chunk) return false;
    new (chunk) Chunk{{}, {}, nullptr, 0, count};
    mBytesHeld += ChunkBytes(count);
    mChunks.Append(chunk);
    mFreeChunks.Append(chunk);

    const uintptr_t begin = reinterpret_cast<uintptr_t>(chunk + 1);
    const uintptr_t alignment = static_cast<uintptr_t>(mBlockHeaderSize);
    char* block = reinterpret_cast<char*>((begin + alignment - 1) / alignment * alignment) + mBlockHeaderSize;
    for (int32_t i = 0; i < count; ++i, block += mStride) {
        Header(block) = chunk->freeBlocks;
        chunk->freeBlocks = block;
    }
    mLargestChunkBlocks = std::max(mLargestChunkBlocks, count);
    if (mNextChunkBlocks >= mLargestChunkBlocks)
        mNextChunkBlocks = std::min(mNextChunkBlocks, mMostChunkBlocks / 2) * 2;
    mNextChunkBlocks = std::clamp(mNextChunkBlocks, 1, mMostChunkBlocks);
    return true;
}

void* BlockPool::Allocate() {
    if (!mFreeChunks.first && !AddChunk()) throw std::bad_alloc();
    Chunk* chunk = mFreeChunks.first;
    void* block = chunk->freeBlocks;
    chunk->freeBlocks = Header(block);
    Header(block) = chunk;
    if (++chunk->used == chunk->capacity) mFreeChunks.Remove(chunk);
    return block;
}

void BlockPool::Free(void* block) {
    if (!block) return;
    Chunk* chunk = static_cast<Chunk*>(Header(block));
    Header(block) = chunk->freeBlocks;
    chunk->freeBlocks = block;
    if (chunk->used-- == chunk->capacity) mFreeChunks.Append(chunk);
    if (chunk->used > 0 || chunk == mChunks.first) return;
    mBytesHeld -= ChunkBytes(chunk->capacity);
    if (chunk->capacity >= mLargestChunkBlocks) mNextChunkBlocks = mLargestChunkBlocks;
    mChunks.Remove(chunk);
    mFreeChunks.Remove(chunk);
    FreeRaw(chunk);
}

void BlockPool::ReleaseAll() {
    if (!mInitialised) return;
    while (Chunk* chunk = mChunks.first) {
        mChunks.Remove(chunk);
        FreeRaw(chunk);
    }
    mFreeChunks.first = mFreeChunks.last = nullptr;
    mInitialised = false;
}

int32_t BlockPool::CountUsedBlocks() const {
    int32_t used = 0;
    for (const Chunk* chunk = mChunks.first; chunk; chunk = chunk->all.next) used += chunk->used;
    return used;
}

void* HeapBlockPool::AllocateRaw(size_t bytes) { return ::operator new(bytes); }

void HeapBlockPool::FreeRaw(void* chunk) { ::operator delete(chunk); }

}  // namespace ZA::GP
