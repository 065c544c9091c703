#pragma once

#include <memory>
#include <vector>

#include "media/samples/TAudioBuf.h"
#include "model/Forward.h"

// The memory of a delay module: one mono float buffer per voice, as long as the module's maximum delay, kept matched
// to the voice count and the ensemble's sample rate. Kernels use the voice buffers directly.
class TDelayBuffer {
public:
    // Throws when there is no memory.
    TDelayBuffer(TSModul* owner, int32_t voices, int32_t length, bool isInMs);

    int32_t GetNumVoices() const { return static_cast<int32_t>(mVoices.size()); }
    int32_t GetLength() const { return mLength; }  // of each voice, in frames
    int32_t GetSampleRate() const { return mSampleRate; }
    TAudioBuf* GetVoice(int32_t voice) const { return mVoices[voice].mMemory.get(); }

    int32_t MsToSamples(int32_t ms) const;
    // Tell the user when there is no memory; the old length and content stay then.
    void SetLength(int32_t frames);
    void SetLengthMs(int32_t ms) { SetLength(MsToSamples(ms)); }
    // Throws when there is no memory: there are no voices then.
    void SetNumVoices(int32_t count);
    // What a voice holds while it is frozen also outlasts that the module is off: it is as if it had been recorded.
    static constexpr int32_t kNotFrozen = -1;
    int32_t GetFrozenPosition(int32_t voice) const { return mVoices[voice].mFrozenAt; }  // of the writer
    void SetFrozenPosition(int32_t voice, int32_t position) { mVoices[voice].mFrozenAt = position; }
    // What still sounds in so many voices, or what is frozen there; there may be memory for more.
    void TakeOver(TDelayBuffer& old, int32_t voices, bool onlyFrozen = false);
    // Keeps the length in milliseconds. Throws when there is no memory: everything stays as it was then.
    void ApplySampleRate();

    // The voice that SaveToFile writes, counted from 1.
    int32_t GetSelectedVoice() const { return mSelectedVoice; }
    void SetSelectedVoice(int32_t number);
    void SaveToFile(const ZA::GP::FileName& target) const;

private:
    struct Voice {
        std::unique_ptr<TAudioBuf> mMemory;
        int32_t mFrozenAt = kNotFrozen;
    };
    using Voices = std::vector<Voice>;

    Voices MakeVoices(int32_t count) const;
    void Install(Voices voices);

    TSModul* mOwner;
    int32_t mLength = 0;
    int32_t mSampleRate;
    Voices mVoices;
    int32_t mSelectedVoice = 1;
};
