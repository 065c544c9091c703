#pragma once

#include "dsp/Floats.h"

// What is no number counts as the lower limit.
inline float LimitTo(float x, float low, float high) { return x > low ? Min(x, high) : low; }

// What a grain gives the two outputs, or its gains on them.
struct Stereo {
    float mLeft = 0, mRight = 0;

    // From -1, left, to 1. In the middle both sides get three quarters.
    static Stereo Pan(float pan, float amplitude) {
        const float right = LimitTo((pan + 1) * 0.5f, 0, 1), left = 1 - right;
        return {(1 - right * right) * amplitude, (1 - left * left) * amplitude};
    }

    friend Stereo operator+(Stereo a, Stereo b) { return {a.mLeft + b.mLeft, a.mRight + b.mRight}; }
    friend Stereo operator*(Stereo a, Stereo b) { return {a.mLeft * b.mLeft, a.mRight * b.mRight}; }
    friend Stereo operator*(Stereo a, float x) { return {a.mLeft * x, a.mRight * x}; }
};
