/*
 * Runs an object's Run on a platform thread and keeps the thread's handle and id in the object.
 * Start stores both and sets the priority before it resumes the thread, so Run finds them in
 * place; ThreadEntry then calls Run and, for an object that deletes itself, cleans up on that same
 * thread.
 */
#include "gp/Thread.h"

#include <atomic>
#include <utility>

namespace ZA::GP {
namespace {

std::atomic<Thread*> sMainThread = nullptr;

}  // namespace

int32_t Thread::MapPriority(int32_t code) {
    switch (code) {
        case 1: return platform::kPriorityHighest;
        case 2: return platform::kPriorityLowest;
        case 3:
        case 4: return platform::kPriorityTimeCritical;
        case 5: return platform::kPriorityIdle;
        case 6:
        case 7: return platform::kPriorityBelowNormal;
        default: return platform::kPriorityNormal;
    }
}

uint32_t Thread::ThreadEntry(void* object) {
    if (!object) return 0xFFFFFFFF;
    Thread* thread = static_cast<Thread*>(object);
    thread->Run();
    if (thread->mAutoDelete) {
        // Thread's destructor doesn't close the handle, so this has to come before the delete.
        thread->CloseHandle();
        delete thread;
    }
    return 0;
}

bool Thread::Start(int32_t systemPriority, uint32_t stackSize, bool staySuspended) {
    platform::ThreadHandle* handle = platform::StartThread(ThreadEntry, this, stackSize);
    if (!handle) return false;
    mpHandle = handle;
    mThreadId = platform::GetThreadId(handle);
    SetPriority(systemPriority);
    if (!staySuspended) platform::ResumeThread(handle);  // from here on the object may be gone
    return true;
}

void Thread::Resume() {
    if (mpHandle) platform::ResumeThread(mpHandle);
}

void Thread::SetPriority(int32_t systemPriority) {
    if (mpHandle) platform::SetThreadPriority(mpHandle, systemPriority);
}

void Thread::Join() {
    if (mpHandle) platform::JoinThread(mpHandle);
}

bool Thread::CloseHandle() {
    if (!mpHandle) return false;
    // The member is null before the handle is closed, and a second call returns false.
    platform::CloseThread(std::exchange(mpHandle, nullptr));
    mThreadId = 0;
    return true;
}

MainThread::MainThread() {
    mpHandle = platform::OpenCurrentThread();
    mThreadId = platform::CurrentThreadId();
    sMainThread = this;
}

MainThread::~MainThread() {
    CloseHandle();
    Thread* self = this;
    // Clears the pointer only if it still means this object; a MainThread made later keeps its
    // place.
    sMainThread.compare_exchange_strong(self, nullptr);
}

Thread* MainThread::Current() { return sMainThread; }

}  // namespace ZA::GP
