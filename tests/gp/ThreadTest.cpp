/*
 * Exercises threads, a lock that its owner can enter repeatedly, and events that wake one waiter.
 * The work is passed as functions that refer to locals of the test, so each test waits for its
 * threads to finish before it returns. Where timing matters, the test watches for the other thread
 * to fall asleep instead of pausing for a fixed time.
 */
#include "gp/Thread.h"

#include <gtest/gtest.h>

#include <atomic>
#include <fstream>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

#include "gp/CriticalSection.h"
#include "gp/Event.h"

namespace ZA::GP {
namespace {

class Worker : public Thread {
public:
    explicit Worker(std::function<void()> work) : mWork(std::move(work)) {}
    void Run() override { mWork(); }

private:
    std::function<void()> mWork;
};

// The third field of this Linux file is the state, and S means asleep. A thread name with a space
// in it would shift the fields and break this.
bool IsWaiting(uint32_t threadId) {
    std::ifstream stat("/proc/self/task/" + std::to_string(threadId) + "/stat");
    std::string id, name, state;
    stat >> id >> name >> state;
    return state == "S";
}

TEST(GpThreads, StartSuspendedRunAndJoin) {
    bool ran = false;
    Worker worker([&] { ran = true; });
    ASSERT_TRUE(worker.Start(Thread::MapPriority(6), 256 << 10, true));
    // A plain bool will do, because the thread can't run before Resume and Join comes before the
    // next read.
    EXPECT_FALSE(ran);
    worker.Resume();
    worker.Join();
    EXPECT_TRUE(ran);
    EXPECT_TRUE(worker.CloseHandle());
    EXPECT_FALSE(worker.IsStarted());
    EXPECT_EQ(Thread::ThreadEntry(nullptr), 0xFFFFFFFFu);
}

TEST(GpThreads, DeleteThemselvesWhenAskedTo) {
    struct Gone : Worker {
        Gone(Event& gone) : Worker([] {}), mGone(gone) { mAutoDelete = true; }
        ~Gone() override { mGone.Set(); }
        // A copy that must signal the same event as the original, or the Wait below would hang.
        // The thread deletes its own object, so nobody may join it or touch it after Start.
        Event mGone;
    };
    Event gone;
    gone.Create(false);
    ASSERT_TRUE((new Gone(gone))->Start());
    gone.Wait();
}

TEST(GpThreads, LockIsHandedToWhoWaits) {
    CriticalSection lock;
    lock.Create();
    std::atomic<bool> entered = false, asks = false;
    Worker waiter([&] {
        asks = true;
        const std::lock_guard guard(lock);
        entered = true;
    });
    lock.Enter();
    lock.Enter();
    lock.Leave();  // still held
    ASSERT_TRUE(waiter.Start());
    while (!asks || !IsWaiting(waiter.mThreadId)) std::this_thread::yield();
    // The loop ends once the waiter has asked and sleeps. Having asked alone wouldn't prove that
    // it waits for the lock.
    EXPECT_FALSE(entered);
    lock.Leave();
    // Leave passes the lock straight to the waiter, so this Enter must wait until the guard there
    // has gone. If the lock were merely freed, this thread could take it back first and find
    // entered still false.
    lock.Enter();
    EXPECT_TRUE(entered);
    lock.Leave();
    waiter.Join();
    waiter.CloseHandle();
}

TEST(GpThreads, TryEnterNeverWaits) {
    CriticalSection lock;
    lock.Create();
    lock.Enter();
    bool got = true;
    Worker other([&] { got = lock.TryEnter(); });
    other.Start();
    other.Join();
    other.CloseHandle();
    EXPECT_FALSE(got);
    // The owner may enter again, which is why two calls of Leave follow.
    EXPECT_TRUE(lock.TryEnter());
    lock.Leave();
    lock.Leave();
}

TEST(GpThreads, AutomaticEventLetsOneWaiterPass) {
    Event event;
    event.Create(false);
    std::atomic<int> passed = 0;
    const auto wait = [&] {
        event.Wait();
        ++passed;
        // Passing uses up the signal, so each thread sets it again for the other. Without this one
        // of them would wait forever.
        event.Set();
    };
    Worker a(wait), b(wait);
    a.Start();
    b.Start();
    event.Set();
    for (Worker* worker : {&a, &b}) {
        worker->Join();
        worker->CloseHandle();
    }
    EXPECT_EQ(passed, 2);
}

}  // namespace
}  // namespace ZA::GP
