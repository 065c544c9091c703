#pragma once
#include <cstdint>

#include "ab/TransportTimeInfo.h"

// Follows an external MIDI clock: its tempo, whether it can be relied on, and where in the song it is. Positions are in
// samples, songs are counted in clock ticks, 24 a quarter note.
class MidiClockFollower {
public:
    virtual ~MidiClockFollower() = default;

    virtual void SetSampleRate(int32_t rate);
    virtual bool SongPosition(int32_t position, int32_t ticks);
    virtual void ClockTick(int32_t position, int32_t blockFrames, int32_t offset, int32_t time);
    virtual bool Start(int32_t position);
    virtual void Stop();
    virtual bool Continue() { return Start(0); }
    virtual void BeginBlock(int32_t position, int32_t frames);
    virtual const ZA::AB::TransportTimeInfo& GetTimeInfo();

    int32_t mLatency = 0;  // frames that the reported position is ahead

private:
    double SamplesPerTick(double tempo) const { return mSampleRate / (tempo / 60) / 24; }
    double FollowPosition();

    int32_t mTicks = 0;  // since the start of the song
    int32_t mLastTickTime = -1;
    int32_t mLastTickOffset = 0;
    bool mLocked = false;
    int32_t mDeviations = 0;  // ticks in a row that were far from the tempo
    bool mClockSeen = false;  // in this block
    int32_t mBlockFrames = 0;
    int32_t mBlockPosition = 0;
    int32_t mLockOffset = 0;
    bool mPlaying = false;
    bool mTransportChanged = false;
    int32_t mPendingPosition = 0;
    double mTempo = 120;
    double mSampleRate = 44100;
    double mNextBlock = 0;  // quarter notes
    ZA::AB::TransportTimeInfo mInfo;
};
