#pragma once
#include <cstdint>

// Threads and events as the operating system gives them. ZA::GP::Thread, CriticalSection and Event are what
// the rest of the program uses.
namespace platform {

struct ThreadHandle;

enum ThreadPriority : int32_t {
    kPriorityIdle = -15,
    kPriorityLowest = -2,
    kPriorityBelowNormal = -1,
    kPriorityNormal = 0,
    kPriorityHighest = 2,
    kPriorityTimeCritical = 15
};

// Starts a thread that waits until ResumeThread. A stack size of 0 is 8 MB. Null when there is no thread to be had.
ThreadHandle* StartThread(uint32_t (*entry)(void*), void* argument, uint32_t stackSize);
ThreadHandle* OpenCurrentThread();  // a handle to the calling thread, for priorities only
void ResumeThread(ThreadHandle* thread);
void JoinThread(ThreadHandle* thread);
void CloseThread(ThreadHandle* thread);  // the thread itself runs on
uint32_t GetThreadId(const ThreadHandle* thread);
uint32_t CurrentThreadId();

// Priorities above normal need rights that not every user has; without them the thread keeps what it has.
void SetThreadPriority(ThreadHandle* thread, int32_t priority);

}  // namespace platform
