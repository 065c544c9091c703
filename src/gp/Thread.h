#pragma once
#include <cstdint>

#include "platform/Threads.h"

namespace ZA::GP {

class ThreadDefinitions {};

// A worker thread: a subclass supplies Run. Its owner makes Run return, then calls Join and CloseHandle before it
// deletes the object; an object with mAutoDelete deletes itself when Run returns and is not touched after Start.
class Thread : public ThreadDefinitions {
public:
    explicit Thread(int32_t priorityCode = 0)
        : mPriorityCode(priorityCode), mSystemPriority(MapPriority(priorityCode)) {}
    virtual ~Thread() = default;
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;

    virtual void Run() = 0;

    // 1 highest, 2 lowest, 3 and 4 time-critical, 5 idle, 6 and 7 below normal, any other normal.
    static int32_t MapPriority(int32_t code);

    bool Start() { return Start(mSystemPriority, 0, false); }
    bool Start(int32_t systemPriority, uint32_t stackSize, bool staySuspended);
    void Resume();  // after a start that stayed suspended
    void SetPriority(int32_t systemPriority);
    void Join();
    bool CloseHandle();  // leaves the object idle: it can be started again

    bool IsStarted() const { return mpHandle != nullptr; }
    platform::ThreadHandle* UsableHandle() const { return mpHandle; }

    int32_t mPriorityCode;
    int32_t mSystemPriority;
    platform::ThreadHandle* mpHandle = nullptr;
    uint32_t mThreadId = 0;
    bool mAutoDelete = false;

    static uint32_t ThreadEntry(void* thread);  // what every thread runs first
};

// Stands for the thread that started the library.
class MainThread : public Thread {
public:
    MainThread();
    ~MainThread() override;
    void Run() override {}

    static Thread* Current();
};

}  // namespace ZA::GP
