#pragma once
#include <cstdint>

namespace platform {

inline constexpr uint32_t kCounterFrequency = 10'000'000;  // ticks of PerformanceCounter per second

int64_t PerformanceCounter();
uint32_t MilliTicks();        // milliseconds since some moment; wraps
uint64_t MicroTicks();        // microseconds since the same moment
uint64_t TimeStampCounter();  // the processor's own clock
void Sleep(uint32_t milliseconds);

}  // namespace platform
