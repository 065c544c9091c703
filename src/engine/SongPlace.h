#pragma once

#include <cstdint>

class AudioEngine;
class EventVoice;

// Where a voice is that the song's clock drives: a sequencer, a divider, a beat loop. It stays in step where the song
// moves without being played, and finds its step again after it has stood still.
struct SongPlace {
    int32_t mSteps = 0;        // since its reset, or in this round
    int32_t mLastPulse = -1;   // clock position
    int32_t mDistance = 0;     // from one pulse to the next; 0: not known yet
    int32_t mWaited = 0;       // for the first pulse, when it came in late: the second tells it its step
    int32_t mMoves = 0;        // the song's, at the last pulse; 0: that wasn't the song's, or it has stood still since
    bool mStandsStill = true;  // it is off or has no clock

    int32_t mPos16 = 0;  // of a Beat Loop: the 16th that it plays

    // Its clock has come, or come back. The distance is known when that is the song's own, else 0.
    void JoinSong(const AudioEngine& engine, int32_t distance);
    int32_t CountSteps(EventVoice v);                // that it moves on with this pulse
    int32_t TakeStep(EventVoice v, int32_t number);  // moves on, in rounds of so many; from 0
    void BeginAnew() { mSteps = mDistance = mWaited = 0; }
};
