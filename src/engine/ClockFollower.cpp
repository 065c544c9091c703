#include "engine/ClockFollower.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/AudioEngine.h"
#include "model/instruments/TEnsemble.h"
#include "osc/TOSCPortManager.h"

static constexpr float kTicksPerBeat = 24;
static constexpr float kSlowest = 10, kFastest = 200;  // ticks per second

// One round of the loop, for one of count ticks. The error is what the own clock is ahead.
static void SteerByTick(AudioEngine& engine, float error, int32_t count, float leastGain) {
    const float strength = 0.05f * std::fabs(error);
    const float gain = std::max(0.025f * strength + 0.97f * engine.mSyncSmoothing, leastGain);
    // Nothing takes effect between ticks that come together, so they share the gain of one.
    const float s = std::min(gain, 0.5f / static_cast<float>(count));
    const float ticks =
        engine.mTicksPerSample - 2 * engine.mNominalTicksPerSample * s * (error + (s / 2 - 1) * engine.mPrevSyncError);
    engine.mTicksPerSample = std::clamp(ticks, kSlowest * engine.mInvRate, kFastest * engine.mInvRate);
    engine.mNominalTicksPerSample = 0.985f * engine.mNominalTicksPerSample + 0.015f * engine.mTicksPerSample;
    engine.mSyncSmoothing = s;
    engine.mPrevSyncError = error;
}

// Ticks that come together would look like an endless tempo if they were taken as they come. They count as spread
// evenly, with the error reached at the last of them.
static void FollowTicks(AudioEngine& engine, int32_t count, float error, float leastGain, EventContext ctx) {
    if (engine.mClockRunning) {  // what every sample has added is rounded, and would be a tick off after an hour
        const double clock = engine.GetClock();
        engine.mSyncError = static_cast<float>(clock - std::round(clock - engine.mSyncError));
    }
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

// After a silence the tempo may be any other. The first intervals tell it, and each tick where the song is. A tempo
// that is known holds as long as the ticks come where it has them. False once all is known.
static bool MeasureTempo(AudioEngine& engine, EventContext ctx) {
    constexpr float kSilence = 0.15f;   // seconds: longer than between two ticks of the slowest tempo
    constexpr float kJitter = 0.0035f;  // seconds
    constexpr float kFarOff = 4;        // ticks: that is no matter of tempo
    constexpr int32_t kMeasuredTicks = 4, kWatchedTicks = 12;
    constexpr float kFirstGain = 0.2f;  // makes up for what jitter has left in the measurement
    AudioEngine::TempoMeasurement& measured = engine.mTempoMeasurement;
    const int64_t now = engine.mSamplesBefore + engine.mSampleIndex;
    const bool hadTicks = measured.lastTick >= 0;
    const int64_t interval = now - std::exchange(measured.lastTick, now);
    const bool begins = static_cast<float>(interval) * engine.mInvRate > kSilence;
    measured.ticks = begins ? 0 : measured.ticks + 1;
    if (!begins) {
        const bool isInTime = std::fabs(engine.mSyncError) * engine.mInvRate < kJitter * engine.mNominalTicksPerSample;
        const bool isOver = measured.ticks > (measured.knowsTempo ? kWatchedTicks : kMeasuredTicks);
        if (isOver || interval == 0 || (measured.knowsTempo && isInTime)) return false;
    }
    if (!(std::fabs(engine.mSyncError) <= kFarOff)) {
        if (engine.mClockRunning && hadTicks) {
            measured.ticks = kWatchedTicks;
            return false;
        }
        engine.mSyncError -= std::round(engine.mSyncError);  // there was no tick to be in time with
    }
    if (engine.mClockRunning) engine.mClockFraction -= engine.mSyncError;
    engine.mSyncError = -1;
    engine.mPrevSyncError = 0;
    measured.knowsTempo = measured.knowsTempo && !hadTicks;
    if (begins) {
        measured.begin = now;
        // The next tick comes when the machine sends it, not when the old tempo would have it.
        if (!measured.knowsTempo) engine.mTicksPerSample = 0;
        return true;
    }
    const float tempo = static_cast<float>(measured.ticks) / static_cast<float>(now - measured.begin);
    engine.mTicksPerSample = engine.mNominalTicksPerSample =
        std::clamp(tempo, kSlowest * engine.mInvRate, kFastest * engine.mInvRate);
    engine.mSyncSmoothing = kFirstGain;
    engine.mTempo = 2.5f * engine.mNominalTicksPerSample / engine.mInvRate;
    engine.CallTempoRoutines(ctx);
    return true;
}

void FollowMidiTick(AudioEngine& engine, EventContext ctx) {
    if (ctx != kAudioContext || !MeasureTempo(engine, ctx)) FollowTicks(engine, 1, engine.mSyncError, 0, ctx);
}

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
