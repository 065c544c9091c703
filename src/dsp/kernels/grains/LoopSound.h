#pragma once

#include "dsp/kernels/samplers/SampleVoice.h"

// What grains must know of the sound round a loop, so that its ends aren't heard. It is found out once for each loop,
// and most of it only when somebody asks.
class LoopSound : SampleFrames, LoopPath {
public:
    static constexpr int32_t kNone = INT32_MAX;

    void Take(const SampleFrames& sound, const LoopPath& loop, float framesPerMs);

    bool EndsMeet() const { return mEndsMeet; }
    int32_t GetNextSound(float reach);  // the place that no grain should hear, up to so many frames behind the loop
    // One or more periods of what sounds in a short loop; 0: it has none, and a grain that is heard so long reads on.
    int32_t GetPeriod(float heard);

private:
    bool IsSmoothAt(int32_t end) const;
    int32_t FindNextSound(int32_t reach) const;
    int32_t FindPeriod() const;

    float mFramesPerMs = 1;
    bool mEndsMeet = false;
    int32_t mNextSound = kNone, mSearched = 0;  // frames behind the loop
    int32_t mPeriod = -1;                       // below 0: nobody has asked
};
