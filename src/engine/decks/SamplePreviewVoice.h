#pragma once

#include "model/Forward.h"

// Plays the sample of a map's entry once, at its own pitch. All calls come while no block is computed, but for those
// of the audio thread.
class SamplePreviewVoice {
public:
    void Start(const TAudioFileMapEntry* entry);
    void Stop() { Start(nullptr); }
    bool IsPlaying() const { return mEntry != nullptr; }
    float GetPosition() const;  // seconds

    // ---- Audio thread
    bool IsHeard() const;  // plays or fades out, as a sound that is cut off or replaced does
    void Silence() { *this = {}; }
    // As DeckStream::Play.
    int32_t Play(float* left, float* right, int32_t frames, int32_t engineRate);

private:
    const TAudioFileMapEntry* mEntry = nullptr;
    double mPosition = 0;  // frames
    float mLast[2] = {};   // the last output, and what is left of it when it breaks off
    float mFade[2] = {};
};
