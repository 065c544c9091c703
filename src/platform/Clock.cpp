/*
 * Counter, milliseconds and microseconds all come from one steady clock, so changing the system's
 * time doesn't move them.
 */
#include "platform/Clock.h"

#include <x86intrin.h>

#include <chrono>
#include <thread>

namespace platform {

int64_t PerformanceCounter() {
    using Ticks = std::chrono::duration<int64_t, std::ratio<1, kCounterFrequency>>;
    return std::chrono::duration_cast<Ticks>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Wraps after about 49.7 days; unsigned differences stay right across one wrap.
uint32_t MilliTicks() { return static_cast<uint32_t>(PerformanceCounter() / (kCounterFrequency / 1000)); }

uint64_t MicroTicks() { return static_cast<uint64_t>(PerformanceCounter() / (kCounterFrequency / 1'000'000)); }

uint64_t TimeStampCounter() { return __rdtsc(); }

void Sleep(uint32_t milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

}  // namespace platform
