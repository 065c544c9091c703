#pragma once
#include "gp/BlockPool.h"
#include "platform/Mutex.h"

namespace ZA::GP {

// The lock that everything uses. Its owner calls Create in the constructor. The thread that holds it may enter again
// and leaves as often as it entered. Leave hands it to whoever waits longest, so "Leave, Enter" lets others in.
class CriticalSection {
public:
    CriticalSection() = default;
    ~CriticalSection() { Destroy(); }
    CriticalSection(const CriticalSection&) = delete;
    CriticalSection& operator=(const CriticalSection&) = delete;

    bool Create();
    void Destroy();
    void Enter() { mpBlock->lock(); }
    bool TryEnter() { return mpBlock->try_lock(); }
    bool TryEnterFor(int32_t ms) { return mpBlock->TryLockFor(ms); }
    void Leave() { mpBlock->unlock(); }

    // For std::lock_guard and std::unique_lock.
    void lock() { Enter(); }
    bool try_lock() { return TryEnter(); }
    void unlock() { Leave(); }

private:
    platform::Mutex* mpBlock = nullptr;
};

// The pool that all locks come from. It starts with the library or with the first lock.
LockedBlockPool& LockPool();

}  // namespace ZA::GP
