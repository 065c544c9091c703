/*
 * Plays a sound file into the caller's buffers, resampled to the engine's rate. Start, Stop and
 * SetPaused just change atomics, which the audio thread picks up with its next block. Play adds
 * the raw frames and moves the position; PlaySoftly calls it in parts of 64 frames and smooths the
 * jumps with mStep.
 */
#include "engine/decks/DeckStream.h"

#include <algorithm>
#include <utility>

bool DeckStream::Load(const ZA::GP::FileName& name, bool loop) {
    Unload();
    mLoops = loop;
    stream.StartPlayback(name, 2, loop, true);
    return IsLoaded();
}

void DeckStream::Unload() {
    Stop();
    stream.CloseJob(true);
}

void DeckStream::Start() {
    if (!IsLoaded()) return;
    // Set before the state, so a block that sees this kPlaying also begins at 0.
    mMustRestart = true;
    mState = kPlaying;
}

void DeckStream::SetPaused(bool on) {
    // Pausing takes hold of a playing deck and resuming of a paused one; a stopped deck stays
    // stopped.
    State expected = on ? kPlaying : kPaused;
    mState.compare_exchange_strong(expected, on ? kPaused : kPlaying);
}

void DeckStream::Stop() { mState = kStopped; }

DeckStatus DeckStream::GetStatus() const {
    DeckStatus status;
    status.isLoaded = IsLoaded();
    if (!status.isLoaded) return status;
    status.isPlaying = IsPlaying();
    status.isPaused = IsPaused();
    // Until the restart has happened, mPosition still holds the old place.
    status.position = IsActive() && !mMustRestart ? static_cast<float>(mPosition / stream.GetSampleRate()) : 0;
    status.length = stream.GetLengthMs() / 1000;
    status.sampleRate = static_cast<int32_t>(stream.GetSampleRate());
    status.channels = stream.GetChannelCount();
    status.bits = stream.GetBitsPerSample();
    return status;
}

int32_t DeckStream::Play(float* left, float* right, int32_t frames, int32_t engineRate) {
    if (!IsPlaying()) return 0;
    // A file at 44100 in an engine at 48000 moves on by 0.91875 frames per output frame.
    const double step = static_cast<double>(stream.GetSampleRate()) / engineRate;
    double position = mMustRestart.exchange(false) ? 0 : mPosition.load();
    int32_t played = 0;
    for (; played < frames; ++played, position += step) {
        float sample;
        if (!stream.ReadInterpolated(sample, position, 0)) break;
        if (left) left[played] += sample;
        stream.ReadInterpolated(sample, position, 1);
        if (right) right[played] += sample;
    }
    mPosition = position;
    // A pause or stop that came in during the block keeps its state, and a pending restart keeps
    // the deck playing.
    State expected = kPlaying;
    if (played < frames && !mMustRestart) mState.compare_exchange_strong(expected, kStopped);
    return played;
}

void DeckStream::PlaySoftly(float* left, float* right, int32_t frames, int32_t engineRate) {
    constexpr int32_t kPart = 64;
    for (int32_t from = 0; from < frames; from += kPart) {
        const int32_t size = std::min(kPart, frames - from);
        float played[2][kPart] = {};
        // Read before Play, which clears the restart flag.
        bool begins = IsAtStart();
        const bool loops = mLoops;
        const bool isNearEnd = mPosition >= stream.GetLengthFrames() - CountFadeFrames(stream.GetSampleRate());
        const bool isSwitched = isNearEnd && loops != stream.IsLooping();  // it sounds different there
        stream.SetLoop(loops);
        const int32_t end = Play(played[0], played[1], size, engineRate);
        for (int32_t i = 0; i < size; ++i) {
            float frame[] = {played[0][i], played[1][i]};
            // If Play gives 40 of 64 frames, mSounds flips at frame 40 and the step starts there
            // from the last frame heard.
            const bool sounded = std::exchange(mSounds, i < end);
            if (std::exchange(begins, false))
                mStep.StartAttack(mOut, frame);
            else if (sounded != mSounds || (isSwitched && i == 0))
                mStep.Start(mOut, frame);
            mStep.AddTo(frame, static_cast<float>(engineRate));
            mStep.Hear(frame);
            std::copy(frame, frame + 2, mOut);
            if (left) left[from + i] += frame[0];
            if (right) right[from + i] += frame[1];
        }
    }
}
