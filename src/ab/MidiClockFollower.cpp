/*
 * Turns the ticks of an external MIDI clock into a tempo and a position for each audio block.
 * ClockTick smooths the tempo and decides when it is steady enough to lock; GetTimeInfo then
 * reports where the block begins and works out where the next one should. BeginBlock has to come
 * before a block's ticks, as it clears the sign that one arrived, and GetTimeInfo once after them,
 * as a call while locked moves the expected position on.
 */
#include "ab/MidiClockFollower.h"

#include <algorithm>
#include <cmath>

using ZA::AB::TransportTimeInfo;

void MidiClockFollower::SetSampleRate(int32_t rate) { mSampleRate = mInfo.sampleRate = rate; }

bool MidiClockFollower::SongPosition(int32_t, int32_t ticks) {
    mPendingPosition = ticks;
    if (mPlaying) mTicks = ticks;
    return mPlaying;
}

void MidiClockFollower::ClockTick(int32_t position, int32_t blockFrames, int32_t offset, int32_t time) {
    mClockSeen = true;
    mBlockFrames = blockFrames;
    mLastTickOffset = offset;
    if (position == 0) return;
    ++mTicks;
    // Unsigned, so that the difference stays right when the millisecond counter wraps.
    const uint32_t interval = static_cast<uint32_t>(time) - static_cast<uint32_t>(mLastTickTime);
    if (interval == 0) return;
    mLastTickTime = time;
    const double estimate = 60000.0 / (24.0 * interval);
    const double ratio = estimate / mTempo;  // infinite without a tempo
    if (mLocked) {
        mDeviations = ratio > 1.1 || ratio < 0.9 ? mDeviations + 1 : 0;
        if (mDeviations > 10) {
            mTempo = mNextBlock = 0;
            mDeviations = 0;
            mLocked = false;
            return;
        }
    }
    // With a tempo of 120 and an interval of 21 ms the estimate is 119.05, a ratio of 0.992, which
    // is near enough to lock.
    if (mLocked || (ratio <= 1.03 && ratio >= 0.97 && offset != 0)) {
        if (!mLocked) {
            mNextBlock = 0;
            mLockOffset = offset;
        }
        mTempo = std::clamp(0.01 * estimate + 0.99 * mTempo, 30.0, 240.0);
        mLocked = true;
    } else {
        mTempo = mTempo == 0 ? estimate : 0.7 * mTempo + 0.3 * estimate;
    }
}

bool MidiClockFollower::Start(int32_t) {
    mTicks = mPendingPosition;
    mPendingPosition = 0;
    mLocked = false;
    mPlaying = mTransportChanged = true;
    return true;
}

void MidiClockFollower::Stop() {
    mPlaying = false;
    mTransportChanged = true;
}

void MidiClockFollower::BeginBlock(int32_t position, int32_t frames) {
    mBlockPosition = position;
    mBlockFrames = frames;
    mClockSeen = false;
}

// Where this block begins, in quarter notes. Small differences to the clock are made up for by the tempo.
double MidiClockFollower::FollowPosition() {
    const double samplesPerTick = SamplesPerTick(mTempo);
    // The tick came some frames into the block, so the block began earlier: at 120 and 44100 Hz a
    // tick is 918.75 samples, and an offset of 459 takes off about half a tick.
    const double now = (mTicks - mLastTickOffset / samplesPerTick) / 24;
    double expected = mNextBlock != 0 ? mNextBlock : (mTicks - mLockOffset / samplesPerTick) / 24;
    double difference = now - expected;
    if (std::abs(difference) > 0.1) {
        difference = 0;
        expected = now;
    }
    const bool isClose = std::abs(difference) < 0.01 || mLastTickOffset == 0;
    mInfo.tempo = mTempo + (isClose ? 0 : mTempo * (difference / 0.09) / 50);
    return expected;
}

const TransportTimeInfo& MidiClockFollower::GetTimeInfo() {
    mInfo.samplePosition = mBlockPosition;
    mInfo.flags = 0;
    if (!mLocked) return mInfo;
    double begin = mNextBlock;
    if (mClockSeen) {
        begin = FollowPosition();
    } else {
        mInfo.tempo = mTempo;
        if (mTicks / 24.0 + 2 < mNextBlock) {  // the clock has stopped coming
            mInfo.quarterNotes = mNextBlock;
            mLocked = false;
            return mInfo;
        }
    }
    const double samplesPerTick = SamplesPerTick(mInfo.tempo);
    mNextBlock = begin + mBlockFrames / samplesPerTick / 24;
    // The latency goes into the report but not into mNextBlock, or it would add up from block to
    // block.
    mInfo.quarterNotes = begin + mLatency / samplesPerTick / 24;
    mInfo.flags = TransportTimeInfo::kHasPosition | TransportTimeInfo::kHasTempo;
    if (mPlaying) mInfo.flags |= TransportTimeInfo::kPlaying;
    if (mTransportChanged) mInfo.flags |= TransportTimeInfo::kChanged;
    // Cleared past the early returns, so a change made while unlocked is still reported after the
    // lock.
    mTransportChanged = false;
    return mInfo;
}
