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

    // ---- Audio thread, as in DeckStream
    bool IsAtStart() const { return mEntry && mPosition == 0; }
    int32_t Play(float* left, float* right, int32_t frames, int32_t engineRate);

private:
    const TAudioFileMapEntry* mEntry = nullptr;
    double mPosition = 0;  // frames
};
