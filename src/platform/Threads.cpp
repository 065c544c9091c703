/*
 * Runs POSIX threads behind a handle that other code can't look into. StartThread passes a shared
 * Launch to Run, waits until the new thread has put its kernel id there, and returns while that
 * thread is held back; ResumeThread lets it go on to its entry function. So a started thread has
 * to be resumed before JoinThread, which would otherwise wait forever.
 */
#include "platform/Threads.h"

#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <memory>
#include <semaphore>

namespace platform {
namespace {

constexpr size_t kDefaultStack = 8 << 20;

// Shared by the thread and its handle: either may go first.
struct Launch {
    uint32_t (*entry)(void*);
    void* argument;
    uint32_t id = 0;
    std::binary_semaphore started{0};
    std::binary_semaphore resumed{0};
};

void* Run(void* argument) {
    // Takes over the heap copy of the shared pointer, so the Launch outlives a handle that is
    // closed while the thread runs.
    const std::unique_ptr<std::shared_ptr<Launch>> launch(static_cast<std::shared_ptr<Launch>*>(argument));
    (*launch)->id = CurrentThreadId();
    (*launch)->started.release();
    (*launch)->resumed.acquire();
    (*launch)->entry((*launch)->argument);
    return nullptr;
}

}  // namespace

struct ThreadHandle {
    pthread_t thread;
    uint32_t id;
    std::shared_ptr<Launch> launch;  // null for a thread that was not started here
    bool joined = false;
};

ThreadHandle* StartThread(uint32_t (*entry)(void*), void* argument, uint32_t stackSize) {
    auto launch = std::make_shared<Launch>();
    launch->entry = entry;
    launch->argument = argument;

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    const size_t stack = stackSize == 0 ? kDefaultStack : std::max<size_t>(stackSize, 64 << 10);
    // Rounded up to whole pages of 4096 bytes: 100000 becomes 102400.
    pthread_attr_setstacksize(&attributes, (stack + 4095) / 4096 * 4096);
    pthread_t thread;
    auto passed = std::make_unique<std::shared_ptr<Launch>>(launch);
    const int failed = pthread_create(&thread, &attributes, Run, passed.get());
    pthread_attr_destroy(&attributes);
    if (failed) return nullptr;
    // From here the new thread frees the copy; had pthread_create failed, it would have been freed
    // here.
    passed.release();
    launch->started.acquire();
    const uint32_t id = launch->id;
    return new ThreadHandle{thread, id, std::move(launch)};
}

ThreadHandle* OpenCurrentThread() { return new ThreadHandle{pthread_self(), CurrentThreadId(), nullptr}; }

void ResumeThread(ThreadHandle* thread) {
    if (thread->launch) thread->launch->resumed.release();
}

void JoinThread(ThreadHandle* thread) {
    if (!thread->launch || thread->joined) return;
    thread->joined = pthread_join(thread->thread, nullptr) == 0;
}

void CloseThread(ThreadHandle* thread) {
    // Without a join or a detach, an ended thread would keep its stack.
    if (thread->launch && !thread->joined) pthread_detach(thread->thread);
    delete thread;
}

uint32_t GetThreadId(const ThreadHandle* thread) { return thread->id; }

uint32_t CurrentThreadId() {
    static thread_local uint32_t id = 0;  // the audio thread asks for every event that a panel shows
    if (!id) id = static_cast<uint32_t>(syscall(SYS_gettid));
    return id;
}

void SetThreadPriority(ThreadHandle* thread, int32_t priority) {
    const pid_t id = static_cast<pid_t>(thread->id);
    if (priority >= kPriorityTimeCritical) {
        // Threads started from this one don't inherit the real-time schedule. If it is refused,
        // the ordinary one below follows, with a nice value of -15.
        const sched_param realTime{.sched_priority = 15};
        if (sched_setscheduler(id, SCHED_RR | SCHED_RESET_ON_FORK, &realTime) == 0) return;
    }
    const sched_param ordinary{.sched_priority = 0};
    sched_setscheduler(id, priority <= kPriorityIdle ? SCHED_IDLE : SCHED_OTHER, &ordinary);
    // Nice values run the other way: priority 2 gives -10, and -15 gives 75, cut to 15.
    setpriority(PRIO_PROCESS, thread->id, std::clamp(-priority * 5, -15, 15));
}

}  // namespace platform
