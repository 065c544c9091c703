/*
 * Passes clock readings and sleeps through to the platform; the timer only stores two readings,
 * and the caller subtracts them.
 */
#pragma once
#include <cstdint>

#include "platform/Clock.h"

inline int64_t ReadPerformanceCounter() { return platform::PerformanceCounter(); }
inline uint32_t GetPerformanceFrequency() { return platform::kCounterFrequency; }  // ticks per second

// b - a. The short one wraps after 429 seconds.
inline int64_t CounterDifference64(int64_t a, int64_t b) { return b - a; }
inline uint32_t CounterDifference32(int64_t a, int64_t b) {
    // Unsigned arithmetic carries the difference across a wrap: from 0xFFFFFFF0 to 0x100000010 it
    // gives 0x10 - 0xFFFFFFF0 = 0x20.
    return static_cast<uint32_t>(b) - static_cast<uint32_t>(a);
}

inline void SleepMs(uint32_t milliseconds) { platform::Sleep(milliseconds); }

namespace ZA::GP {

struct HighResTimer {
    int64_t mEnd = 0;
    int64_t mStart = 0;

    int64_t Start() { return mStart = ReadPerformanceCounter(); }
    int64_t Stop() { return mEnd = ReadPerformanceCounter(); }
};

}  // namespace ZA::GP
