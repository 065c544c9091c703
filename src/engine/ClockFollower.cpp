#include "engine/ClockFollower.h"

#include <algorithm>
#include <cmath>

#include "engine/AudioEngine.h"
#include "model/instruments/TEnsemble.h"
#include "osc/TOSCPortManager.h"

static constexpr float kTicksPerBeat = 24;

// One round of the loop, for one of count ticks. The error is what the own clock is ahead.
static void SteerByTick(AudioEngine& engine, float error, int32_t count, float leastGain) {
    const float strength = 0.05f * std::fabs(error);
    const float gain = std::max(0.025f * strength + 0.97f * engine.mSyncSmoothing, leastGain);
    // Nothing takes effect between ticks that come together, so they share the gain of one.
    const float s = std::min(gain, 0.5f / static_cast<float>(count));
    const float ticks =
        engine.mTicksPerSample - 2 * engine.mNominalTicksPerSample * s * (error + (s / 2 - 1) * engine.mPrevSyncError);
    const float slowest = 10 * engine.mInvRate, fastest = 200 * engine.mInvRate;
    const bool sprints = count == 1 && ticks > fastest / 2;  // only where the next tick is near enough to end it
    engine.mTicksPerSample = sprints ? fastest : std::clamp(ticks, slowest, fastest);
    engine.mNominalTicksPerSample = 0.985f * engine.mNominalTicksPerSample + 0.015f * engine.mTicksPerSample;
    engine.mSyncSmoothing = s;
    engine.mPrevSyncError = error;
}

// Ticks that come together would look like an endless tempo if they were taken as they come. They count as spread
// evenly, with the error reached at the last of them.
static void FollowTicks(AudioEngine& engine, int32_t count, float error, float leastGain, EventContext ctx) {
    const float ahead = engine.mSyncError - static_cast<float>(count - 1);
    if (!(std::fabs(ahead) <= kTicksPerBeat)) {  // jump
        engine.mSyncError = std::isfinite(ahead) ? ahead - std::trunc(ahead + 0.5f) : 0;
        return;
    }
    const float step = (error - engine.mPrevSyncError) / static_cast<float>(count);
    for (int32_t left = count - 1; left >= 0; --left)
        SteerByTick(engine, error - step * static_cast<float>(left), count, leastGain);
    engine.mSyncError = ahead - 1;
    engine.CallTempoRoutines(ctx);
    engine.mTempo = 2.5f * engine.mNominalTicksPerSample / engine.mInvRate;
}

void FollowMidiTick(AudioEngine& engine, EventContext ctx) { FollowTicks(engine, 1, engine.mSyncError, 0, ctx); }

// Each tick is up to a block of the master early or late, and only their mean is right. So the error is smoothed, but
// never by more than a tick, which leaves changes of tempo their speed. And the gain has a floor: one that goes up and
// down with the ticks' scatter would settle beside the mean.
void FollowNetworkTicks(AudioEngine& engine) {
    constexpr float kSmoothedTicks = 8, kLeastGain = 0.01f;
    const auto [count, ages] = engine.mpEnsemble->mOscManager->TakeClockTicks();
    if (count == 0) return;
    const auto n = static_cast<float>(count);
    const float waited = static_cast<float>(ages) / n * engine.mNominalTicksPerSample / engine.mInvRate;
    const float mean = std::clamp(engine.mSyncError - waited - (n - 1) / 2, -kTicksPerBeat, kTicksPerBeat);
    const float smoothed = std::lerp(engine.mPrevSyncError, mean, std::min(n / kSmoothedTicks, 1.0f));
    FollowTicks(engine, count, std::clamp(smoothed, mean - 1, mean + 1), kLeastGain, kAudioContext);
}
