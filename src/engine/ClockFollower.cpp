#include "engine/ClockFollower.h"

#include <algorithm>
#include <cmath>

#include "engine/AudioEngine.h"

// One round of the loop, for one of count ticks. The error is what the own clock is ahead.
static void SteerByTick(AudioEngine& engine, float error, int32_t count) {
    // Nothing takes effect between ticks that come together, so they share the gain of one.
    const float strength = 0.05f * std::fabs(error);
    const float s = std::min(0.025f * strength + 0.97f * engine.mSyncSmoothing, 0.5f / static_cast<float>(count));
    const float ticks =
        engine.mTicksPerSample - 2 * engine.mNominalTicksPerSample * s * (error + (s / 2 - 1) * engine.mPrevSyncError);
    const float slowest = 10 * engine.mInvRate, fastest = 200 * engine.mInvRate;
    const bool sprints = count == 1 && ticks > fastest / 2;  // only where the next tick is near enough to end it
    engine.mTicksPerSample = sprints ? fastest : std::clamp(ticks, slowest, fastest);
    engine.mNominalTicksPerSample = 0.985f * engine.mNominalTicksPerSample + 0.015f * engine.mTicksPerSample;
    engine.mSyncSmoothing = s;
    engine.mPrevSyncError = error;
}

// Ticks that come together were held up, and taken as they come would look like an endless tempo. The last one tells
// the error; the others count as spread evenly over the time before it.
void FollowClockTicks(AudioEngine& engine, int32_t count, EventContext ctx) {
    if (count < 1) return;
    const float error = engine.mSyncError - static_cast<float>(count - 1);
    if (!(std::fabs(error) <= 24)) {  // more than a beat: jump
        engine.mSyncError = std::isfinite(error) ? error - std::trunc(error + 0.5f) : 0;
        return;
    }
    const float step = (error - engine.mPrevSyncError) / static_cast<float>(count);
    for (int32_t left = count - 1; left >= 0; --left)
        SteerByTick(engine, error - step * static_cast<float>(left), count);
    engine.mSyncError = error - 1;
    engine.CallTempoRoutines(ctx);
    engine.mTempo = 2.5f * engine.mNominalTicksPerSample / engine.mInvRate;
}
