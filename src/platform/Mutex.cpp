#include "platform/Mutex.h"

namespace platform {

Mutex::Mutex() {
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
    // With priority inheritance the kernel itself passes the lock to the first waiter.
    pthread_mutexattr_setprotocol(&attributes, PTHREAD_PRIO_INHERIT);
    pthread_mutex_init(&mMutex, &attributes);
    pthread_mutexattr_destroy(&attributes);
}

bool Mutex::TryLockFor(int32_t ms) {
    constexpr int64_t kSecond = 1'000'000'000;
    timespec until;
    clock_gettime(CLOCK_REALTIME, &until);
    const int64_t nanoseconds = until.tv_nsec + ms * int64_t{1'000'000};
    until = {until.tv_sec + nanoseconds / kSecond, nanoseconds % kSecond};
    return pthread_mutex_timedlock(&mMutex, &until) == 0;
}

}  // namespace platform
