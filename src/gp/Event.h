#pragma once
#include <condition_variable>
#include <memory>
#include <mutex>

namespace ZA::GP {

// Wakes a thread. One with manual reset stays signalled, another lets a single waiter pass.
class Event {
public:
    bool Create(bool manualReset);
    void Wait();  // without time-out; returns at once when there is no event
    void Set();
    void Reset();
    void Close();

private:
    struct State {
        std::mutex lock;
        std::condition_variable changed;
        bool signalled = false;
        bool manualReset = false;
    };
    std::shared_ptr<State> mpState;
};

}  // namespace ZA::GP
