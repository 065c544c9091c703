/*
 * Measures the pace of the time-stamp counter by spinning on the performance counter for at least
 * a hundredth of a second.
 */
#include "tools/CQTime.h"

#include "platform/Clock.h"

void CQTime::MeasureCpuClock(int64_t& ticksPerMs) {
    constexpr int64_t kSpan = platform::kCounterFrequency / 100;
    const int64_t start = platform::PerformanceCounter();
    const uint64_t firstStamp = platform::TimeStampCounter();
    int64_t elapsed;
    do {
        elapsed = platform::PerformanceCounter() - start;
    } while (elapsed < kSpan);
    const uint64_t stamps = platform::TimeStampCounter() - firstStamp;
    // Divides by the time that really passed, which may exceed kSpan.
    ticksPerMs = static_cast<int64_t>(stamps) * (platform::kCounterFrequency / 1000) / elapsed;
}

void SleepTenMs() { platform::Sleep(10); }
