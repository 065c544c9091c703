/*
 * Keeps a voice's place in its sample: attaches it to frames, lays the loop, moves the position
 * and handles the ends. The methods meet in mPlainEnd: below it a voice reads and steps directly,
 * from there on CopySeam gathers its frames one by one and Advance looks for the ends. So a change
 * of direction, loop bounds or mIsRound has to be followed by FindPlainEnd, mostly by way of
 * SetDirection. Advance hands an end to ReachEnd, which stops the voice, folds its position or
 * lets Turn reflect it.
 */
#include "dsp/kernels/samplers/SampleVoice.h"

#include "media/samples/TAudioFileBuf.h"
#include "model/RefreshFlags.h"

SampleFrames::SampleFrames(const TAudioFileMapEntry* entry) {
    if (!entry || !entry->sample->buffer->HasData()) return;
    const TAudioBuf& buffer = *entry->sample->buffer;
    // With one channel the second pass takes channel 0 again, so both pointers name the same
    // frames.
    for (int c = 0; c < 2; ++c)
        mChannels[c] = reinterpret_cast<const float*>(buffer.SampleAddress(0, std::min(c, buffer.channelCount - 1)));
    mLength = buffer.length;
}

int32_t LoopPath::Fold(int32_t frame) const {
    if (!GoesOn()) return mLoopStart;
    // The remainder has the sign of the distance, so a frame before the loop gets one round added.
    // Mirrored from 10 to 14 a round is 6 frames: frame 14 has phase 4 and gives 10 + 6 - 4 = 12,
    // frame 9 has phase -1, then 5, and gives 11.
    const int32_t round = GetRound(), phase = static_cast<int32_t>((int64_t{frame} - mLoopStart) % round);
    const int32_t way = phase < 0 ? phase + round : phase;
    return mLoopStart + (way < mLoopEnd - mLoopStart ? way : round - way);
}

void SampleVoice::SetDirection(int32_t direction) {
    mDirection = direction;
    // The step is a product kept for the audio loop, so a new mBaseStep takes effect only through
    // another call of this.
    mStepPerHertz = static_cast<float>(direction) * mBaseStep;
    FindPlainEnd();
}

void SampleVoice::SetPitch(float pitch) {
    mPitch = pitch;
    mHertz = PitchToHz(pitch);
}

void SampleVoice::Stop() {
    SetDirection(0);
    mPart = 0;
}

static void MakeCurrentEntry(TSModul& module, const TAudioFileMapEntry* entry) {
    // Without this test the panel would be refreshed at each sound, even when the entry stays the
    // same.
    if (module.mpCurEntry == entry) return;
    module.mpCurEntry = const_cast<TAudioFileMapEntry*>(entry);
    module.RefreshPanelViews(kRefreshContent);
}

void SampleVoice::Attach(EventVoice v, const TAudioFileMapEntry* entry) {
    TSModul& module = *v.Module();
    MakeCurrentEntry(module, entry);
    // Assigns the base part alone: frames and length change, while position, direction and fade go
    // on.
    static_cast<SampleFrames&>(*this) = SampleFrames(entry);
    mEntry = entry;
    mIsOscillator = module.mOptionBits & TSModul::kOscillatorMode;
    mSecondsPerSample = v.Rate();
    if (!entry) {
        mFramesPerMs = 1;
        mPosition = mLoopStart = 0;
        mLoopEnd = 1;
        Stop();
        return;
    }
    mFramesPerMs = static_cast<float>(entry->GetSampleRate()) * 0.001f;
    mBaseStep = entry->pitchFactor;
    mLoops = entry->loopOn;
    mMirrors = entry->loopAlternate;
    mLoopsInRelease = entry->loopInRelease;
    // The old loop and position may lie beyond the end of a shorter sample, so they are cut to fit
    // before anything reads there.
    mLoopEnd = std::min(mLoopEnd, mLength);
    mLoopStart = std::min(mLoopStart, mLoopEnd);
    mPosition = std::clamp(mPosition, 0, mLength - 1);
    if (mLoops && mLoopsInRelease && mDirection == 0) {  // it sounds by itself
        // The direction has to be set first, because UpdateLoop ends in SetDirection with the
        // value it finds.
        mDirection = entry->backward ? -1 : 1;
        UpdateLoop({}, false);
    }
    SetDirection(mDirection);
}

void SampleVoice::ReportLength(EventVoice v) const {
    if (mEntry) v.Send(kLen, static_cast<float>(mLength) * 1000 / static_cast<float>(mEntry->GetSampleRate()));
}

void SampleVoice::Replace(EventVoice v, const TAudioFileMapEntry* entry) {
    // Attach overwrites the frames, step and rate that are compared below, hence the copy.
    const SampleVoice before = *this;
    Attach(v, entry);
    if (mIsOscillator && mLoops && before.mDirection != 0) {  // the loop that it plays has set its speed
        // The step holds seconds per sample as a factor. When that halves, from 1/48000 to
        // 1/96000, the step halves too and the pitch stays.
        mBaseStep = before.mBaseStep * (mSecondsPerSample / before.mSecondsPerSample);
        SetDirection(mDirection);
    }
    if (before.mEntry && !IsSameSound(before)) MarkReplaced();
    ReportLength(v);
}

Stereo SampleVoice::FadeIn(Stereo sound) {
    constexpr float kUnheard = 0.001f;
    // Exactly 1 is what MarkReplaced sets, so this runs once, for the first sample after a
    // replacement. The old output becomes the click, or after silence the negated new sound, which
    // starts near 0 and then rises as that click fades.
    if (mOldShare == 1) {
        mClick = mOut;
        if (mOut.mLeft == 0 && mOut.mRight == 0) {  // a sound that begins keeps its attack
            mClick = sound * -1;
            mOldShare = 0;
        }
    }
    // From 1 it takes about 3450 samples to fall to 0.001. Then the share becomes 0, and the next
    // Advance can make the voice plain again.
    mOldShare = mOldShare > kUnheard ? mOldShare * 0.998f : 0;  // as the click fades
    return sound * (1 - mOldShare);
}

void SampleVoice::ShowInMapEditor(EventVoice v) const {
    if (!mEntry) return;
    mEntry->map->lastPlayed = mEntry->listPosition;
    MakeCurrentEntry(*v.Module(), mEntry);  // another voice may have chosen since this one did
    v.Module()->NotifySampleMapEdited();
}

// These modules leave out the last frame.
SampleVoice::LoopInput SampleVoice::LoopAtInputs(EventVoice v) {
    const auto wired = [&](int input) {
        // An input without a wire gives null, and UpdateLoop then takes the value of the entry.
        return IsWired(v, input) ? v.Record()->mppInputs[input] + v.Index() : nullptr;
    };
    return {wired(SamplerInput::kLoopStart), wired(SamplerInput::kLoopLength), 1};
}

void SampleVoice::UpdateLoop(const LoopInput& input, bool wrap) {
    if (!mEntry) {
        mPosition = 0;
        mPart = 0;
        return;
    }
    if (!mLoops) {
        mLoopStart = 0;
        mLoopEnd = std::max(mLength - input.mUnusedFrames, 0);
        return FindPlainEnd();
    }
    const auto toFrames = [this](const float* ms) { return TruncToInt32(*ms * mFramesPerMs); };
    int32_t start = input.mStart ? toFrames(input.mStart) : mEntry->loopStart;
    int32_t length = input.mLength ? toFrames(input.mLength) : mEntry->loopEnd - mEntry->loopStart;
    length = std::clamp(length, 0, mLength);
    // Length is limited before start, so that start + length stays within the sample: of 1000
    // frames, a length of 600 moves a start of 700 to 400.
    start = std::clamp(start, 0, mLength - length);
    // The start snaps down to a multiple of the length: 700 with a length of 300 becomes 600.
    if (mIsOscillator && length > 0) start = start / length * length;
    mLoopStart = start;
    mLoopEnd = start + length;
    if (wrap) mPosition = Fold(mPosition);
    // One pass of the loop per period: 100 frames at 48000 samples per second and 440 Hz give 440
    // * 100 / 48000, about 0.92 frames per sample. A mirrored pass has one step less. A length
    // that becomes 0 at the loop's end keeps the former step.
    if (mIsOscillator && mBaseStep != 0 && !(wrap && length == 0))
        mBaseStep = mSecondsPerSample * static_cast<float>(std::max(length - mMirrors, 1));
    SetDirection(mDirection);
}

// Before the start of its loop lies what it has come from: after a turn that is the loop.
bool SampleVoice::IsBeforeLoop() const { return mMirrors && mIsRound && mPosition < mLoopStart && IsLooping(); }

// A sound that starts behind its loop reads what lies there.
void SampleVoice::FindPlainEnd() {
    // kNowhere is below every position a voice takes, so the direct path is closed. Elsewhere the
    // frames read ahead are subtracted: with a loop end of 1000 and 3 frames ahead, 996 is the
    // last plain position, as it reads up to 999.
    if (mDirection == 0 || mOldShare > 0 || IsBeforeLoop())
        mPlainEnd = kNowhere;
    else if (!IsLooping())
        mPlainEnd = BeginsInSilence() ? mLoopEnd : std::min(mLoopEnd, mLength - mFramesAhead);
    else if (mIsRound || mDirection > 0)
        mPlainEnd = mLoopEnd - std::max<int32_t>(mFramesAhead, mMirrors);
    else
        mPlainEnd = mLength;
}

SampleVoice::SeamFrames SampleVoice::CopySeam(int channel) const {
    SeamFrames frames;
    for (int32_t k = 0; k < 4; ++k) {
        const int32_t place = mPosition + k;
        // Forwards in a loop from 100 to 200, position 198 reads 198, 199, 100 and 101.
        const bool isOutside = IsLooping() && (place >= mLoopEnd || (place < mLoopStart && IsBeforeLoop()));
        frames[k] = mChannels[channel][isOutside ? Fold(place) : BeginsInSilence() ? place : HoldEnd(place)];
    }
    return frames;
}

void SampleVoice::ReachEnd(bool forwards, const LoopInput& input) {
    if (!IsLooping()) {
        mPosition = std::clamp(forwards ? mLoopEnd - 1 : mLoopStart, 0, mLength - 1);
        Stop();
        return;
    }
    // Has to be set before UpdateLoop, whose FindPlainEnd depends on it. A mirrored loop isn't
    // folded there, as Turn needs to know how far the position has overshot.
    mIsRound = true;
    UpdateLoop(input, !mMirrors);
    if (mMirrors) Turn(forwards);
}

// The way to the end and back is as long as a round.
void SampleVoice::Turn(bool forwards) {
    const int32_t first = FirstTurn(), length = mLoopEnd - 1 - mLoopStart;
    if (length <= 0) {
        mPosition = mLoopStart;
        mPart = 0;
        return;
    }
    // Way is the distance run since the turn opposite to this end, modulo a round, so a step
    // longer than the loop comes out right too. With first 100 and length 10, going forwards to
    // 112 gives way 12 of 20, hence frame 108 on the way down.
    const double round = 2.0 * length, place = mPosition - first + double{mPart};
    double way = std::fmod(forwards ? place : -place, round);
    if (way < 0) way += round;
    const bool goesUp = way < length;
    const double frame = first + (goesUp ? way : round - way);
    mPosition = static_cast<int32_t>(std::floor(frame));
    mPart = static_cast<float>(frame - mPosition);
    // The sign is flipped, not set, since a negative frequency moves a voice against its
    // direction.
    SetDirection(goesUp == forwards ? mDirection : -mDirection);
}

void SampleVoice::Advance(float frames, const LoopInput& input) {
    mPart += frames;
    // Floor keeps the part positive on the way back too: 0.25 - 0.5 gives -1 whole frame and a
    // part of 0.75.
    const int32_t whole = TruncToInt32(std::floor(mPart));
    mPart -= static_cast<float>(whole);
    if (!(mPart >= 0 && mPart <= 1)) mPart = 0;
    mPosition += whole;
    const bool forwards = frames == 0 ? mDirection >= 0 : frames > 0;
    int32_t first = mLoopStart, end = mLoopEnd;
    if (mMirrors && IsLooping()) {
        first = FirstTurn();
        end = first + mLoopEnd - 1 - mLoopStart;
    }
    if (forwards ? mPosition >= end : mPosition < first)
        ReachEnd(forwards, input);
    else if (mPlainEnd == kNowhere || IsBeforeLoop())
        FindPlainEnd();
}

void SampleVoice::StartAt(float frames) {
    mPosition = TruncToInt32(frames);
    mPart = frames - static_cast<float>(mPosition);
    if (!(mPart >= 0 && mPart < 1)) mPart = 0;
    mIsRound = false;
    if (mEntry->backward) {
        // Played backward, a start at or before the loop's start means its end. From inside the
        // loop the voice counts as having been round, from behind it not yet.
        if (mPosition <= mLoopStart) mPosition = mLoopEnd;
        mIsRound = mPosition <= mLoopEnd;
        mPosition = std::clamp(mPosition, 0, mLength - 1);
        SetDirection(-1);
    } else {
        if (mPosition > mLoopEnd) mPosition = mLoopStart;
        mPosition = std::clamp(mPosition, 0, mLength - 1);
        SetDirection(1);
    }
}

// A loop that ends with the gate lets the rest of the sample sound.
void SampleVoice::Release() {
    if (mLoops && mLoopsInRelease) return;
    mLoopStart = 0;
    mLoopEnd = mLength - 1;
    // A mirrored loop at frame 0 can turn at -1 with the cubic curve. Once the loop is gone
    // nothing folds that place any more.
    mPosition = std::max(mPosition, 0);
    FindPlainEnd();
}

void SampleVoice::GetPlayPositions(EventVoice, float& start, float& end) const {
    const auto marker = [this](int32_t frame) {
        return static_cast<float>(frame >= 0 && frame < mLength ? frame : -1);
    };
    start = marker(mLoopStart);
    end = marker(mLoopEnd);
}

const TAudioFileMapEntry* FindSample(const TSModul* module, float key, float velocity) {
    // What isn't a number becomes 0, a negative value loses its sign and fractions are cut off: -5
    // gives 5, 60.9 gives 60, 200 gives 127.
    const auto toGrid = [](float x) { return TruncToInt32(x == x ? std::clamp(std::fabs(x), 0.0f, 127.0f) : 0); };
    return module->mpSampleMap ? module->mpSampleMap->EntryForKeyVelocity(toGrid(key), toGrid(velocity)) : nullptr;
}
