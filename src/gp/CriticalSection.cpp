/*
 * Keeps each lock's mutex in a block from one shared pool. Create must come before the first
 * Enter, as the locking calls don't check mpBlock.
 */
#include "gp/CriticalSection.h"

#include <mutex>
#include <new>
#include <utility>

namespace ZA::GP {

LockedBlockPool& LockPool() {
    // Never destroyed: static objects may hold locks until the very end.
    static LockedBlockPool& pool = *new LockedBlockPool;
    return pool;
}

bool CriticalSection::Create() {
    if (mpBlock) return true;
    void* block;
    {
        const std::lock_guard guard(LockPool().Guard());
        LockPool().Init(sizeof(platform::Mutex), 40, 20480, 0);
        block = LockPool().Allocate();
    }
    mpBlock = new (block) platform::Mutex;
    return true;
}

void CriticalSection::Destroy() {
    if (!mpBlock) return;
    // The mutex has to end before its block goes back, since the pool may then hand that block out
    // again.
    mpBlock->~Mutex();
    const std::lock_guard guard(LockPool().Guard());
    LockPool().Free(std::exchange(mpBlock, nullptr));
}

}  // namespace ZA::GP
