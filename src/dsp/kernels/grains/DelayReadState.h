#pragma once

#include "dsp/kernels/Stereo.h"
#include "dsp/kernels/memory/DelayRing.h"

// A grain that reads from delay memory. Its place counts from the frame that is written next, so nothing grows while
// the module runs. One that catches up with the writer has a place below 0 and meets it at 0. One that falls behind
// has it a ring's length higher, and meets the oldest frame there.
struct DelayReadState {
    static constexpr int32_t kShortestRing = 4;

    int32_t mHeadPos = 0;
    float mHeadFrac = 0;
    float mHeadStep = 0;  // frames per sample
    Stereo mGain;

    void Start(const DelayRing& ring, int32_t delay, float step, Stereo gain) {
        *this = {step < 1 ? ring.Length() - delay : -delay, 0, step, gain};
    }
    void Move() {
        const float part = mHeadFrac + mHeadStep;
        const int32_t truncated = TruncateToInt(part);
        const int32_t whole = truncated - (part < static_cast<float>(truncated));
        mHeadPos += whole;
        mHeadFrac = part - static_cast<float>(whole);
    }
    template <Interpolation quality>
    Stereo Read(const DelayRing& ring) const {
        return mGain * ring.ReadAhead<quality>(mHeadPos, mHeadFrac);
    }
};
