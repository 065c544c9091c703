#pragma once

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "dsp/tables/DspTables.h"

// Time inputs count logarithmically: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is a second. The rate constant of
// envelopes is the length of a sample in seconds.

// The part of a full step that one sample makes.
inline float TimeToRate(float time, float secondsPerSample) {
    return ReadExpTable(1797.947f - 9.965784f * time) * secondsPerSample;
}
// What stays after one sample of a decay. Nothing keeps it from ending at 0: what it triggers waits for that.
inline float TimeToDecay(float time, float secondsPerSample) {
    const float rate = TimeToRate(time, secondsPerSample);
    return rate > 1 ? 0 : 1 - rate;
}
inline int32_t TimeToSamples(float time, float secondsPerSample) {
    return TruncToInt32(ReadExpTable(9.965784f * time + 602.0529f) / secondsPerSample);
}
