#include "engine/SongPlace.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/Floats.h"
#include "dsp/events/EventHandlers.h"
#include "engine/AudioEngine.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

void SongPlace::JoinSong(const AudioEngine& engine, int32_t distance) {
    mMoves = 0;  // the next pulse looks where the song is
    if (mDistance || mWaited) return;
    if (distance) {  // as if it had begun with the song
        mDistance = distance;
        mSteps = 0;
        mLastPulse = -distance;
        if (engine.mClockPosition < 0) mMoves = engine.mNumMoves;  // it starts with the song
    } else {
        mWaited = 1;
        mLastPulse = engine.mClockRunning ? engine.mClockPosition : -1;  // a song that rests may yet move
    }
}

int32_t SongPlace::CountSteps(EventVoice v) {
    const AudioEngine& engine = *v.Module()->mpEnsemble->mAudioEngine;
    if (v.Context() != kAudioContext || !engine.IsAtTick()) {  // not the song's, though the next may fall on a tick
        mDistance = mWaited = mMoves = 0;
        return 1;
    }
    const int32_t position = engine.mClockPosition, last = std::exchange(mLastPulse, position);
    const int32_t passed = position - last;
    const int32_t moves = std::exchange(mMoves, engine.mNumMoves);
    const bool mayHaveMissedSome = !moves || (moves != engine.mNumMoves && !engine.mBeginsAnew);
    if (mayHaveMissedSome) {
        if (mDistance) return RoundToInt(static_cast<float>(passed) / static_cast<float>(mDistance));
        const int32_t begin = last < 0 ? static_cast<int32_t>(std::ceil(engine.mStartClock)) - 1 : last;
        if (mWaited) mWaited = std::max(position - begin, 0);
        if (last == 0) mWaited = 1;  // it has begun with the song, which has moved within its first step
        return 1;
    }
    const int32_t waited = std::exchange(mWaited, 0);
    if (passed <= 0) return 1;
    mDistance = passed;
    // Who has waited for longer than a step hasn't joined the song: somebody has opened its clock since.
    return waited && waited <= passed ? position / passed + 1 - mSteps : 1;
}

int32_t SongPlace::TakeStep(EventVoice v, int32_t number) {
    const int32_t step = ((mSteps + CountSteps(v) - 1) % number + number) % number;
    mSteps = (step + 1) % number;
    return step;
}
