#pragma once

#include <cstdint>

// The pace of the processor's time-stamp counter, measured when it is constructed (this takes about 10 ms).
class CQTime {
public:
    CQTime() { MeasureCpuClock(mTicksPerMs); }

    int64_t GetTicksPerMs() const { return mTicksPerMs; }
    static void MeasureCpuClock(int64_t& ticksPerMs);

private:
    int64_t mTicksPerMs;
};

void SleepTenMs();
