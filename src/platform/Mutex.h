#pragma once
#include <pthread.h>

#include <cstdint>

namespace platform {

// A recursive lock that is handed over: who leaves while others wait gives it to the first of them, so that
// "leave, enter again" lets the audio thread in. The holder runs with the priority of whoever waits.
class Mutex {
public:
    Mutex();
    ~Mutex() { pthread_mutex_destroy(&mMutex); }
    Mutex(const Mutex&) = delete;
    Mutex& operator=(const Mutex&) = delete;

    void lock() { pthread_mutex_lock(&mMutex); }
    bool try_lock() { return pthread_mutex_trylock(&mMutex) == 0; }
    bool TryLockFor(int32_t ms);
    void unlock() { pthread_mutex_unlock(&mMutex); }

private:
    pthread_mutex_t mMutex;
};

}  // namespace platform
