#pragma once

#include <atomic>

#include "dsp/FadingStep.h"
#include "media/files/THDStreaming.h"

// What a deck shows of its file.
struct DeckStatus {
    bool isLoaded = false;
    bool isPlaying = false;
    bool isPaused = false;
    float position = 0;  // seconds
    float length = 0;
    int32_t sampleRate = 44100;
    int32_t channels = 2;
    int32_t bits = 16;
};

// A sound file that plays beside the ensemble, at the ensemble's rate.
class DeckStream {
public:
    ~DeckStream() { stream.Release(); }

    THDStreaming& stream = *new THDStreaming;

    // ---- GUI thread
    bool Load(const ZA::GP::FileName& name, bool loop);  // the user is told when that fails
    void Unload();
    void Start();  // from the beginning
    void SetPaused(bool on);
    void Stop();
    void SetLoop(bool on) { mLoops = on; }
    bool IsLoaded() const { return stream.GetMode() == THDStreaming::kPlaying; }
    bool IsPlaying() const { return mState == kPlaying; }
    bool IsPaused() const { return mState == kPaused; }
    bool IsActive() const { return mState != kStopped; }
    DeckStatus GetStatus() const;

    // ---- Audio thread
    bool IsAtStart() const { return mMustRestart && IsPlaying(); }
    // Adds the next frames to both channels, each of which may be null. Returns how many there were; the deck stops
    // when the file ends.
    int32_t Play(float* left, float* right, int32_t frames, int32_t engineRate);
    // The same without a click, whatever happens to the deck. A file that begins has its whole attack.
    void PlaySoftly(float* left, float* right, int32_t frames, int32_t engineRate);
    bool IsHeard() const { return IsActive() || mSounds || mStep.IsHeard(); }

private:
    enum State : int32_t { kStopped, kPlaying, kPaused };

    std::atomic<State> mState = kStopped;
    std::atomic<double> mPosition = 0;      // frames of the file
    std::atomic<bool> mMustRestart = true;  // with the next block
    std::atomic<bool> mLoops = false;

    bool mSounds = false;
    float mOut[2] = {};  // came last
    FadingStep mStep;
};
