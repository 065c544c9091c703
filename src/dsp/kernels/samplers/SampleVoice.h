#pragma once

#include "dsp/tables/DspTables.h"
#include "engine/ModuleRuntimeRecord.h"
#include "media/samples/TAudioFileMapEntry.h"

class TAudioFileMap;

// One voice that plays a sample of a module's map: which sample, where in it, how fast and in which direction, and the
// loop. A voice without a sample reads silence, so nothing has to test for one.
struct SampleVoice {
    const TAudioFileMapEntry* mEntry = nullptr;
    const float* mChannels[2] = {SilenceBlock.mValues, SilenceBlock.mValues};
    int32_t mLength = 1;  // in frames
    float mFramesPerMs = 1;

    float mPitch = 0;  // of the last event
    float mHertz = 0;
    float mBaseStep = 0;  // forwards: frames per output sample and Hz
    float mStepPerHertz = 0;
    int32_t mDirection = 0;  // 1, -1, or 0 while it stands
    int32_t mPosition = 0;
    float mPart = 0;  // of the way to the next frame

    bool mLoops = false, mMirrors = false, mLoopsInRelease = false;
    bool mIsOscillator = false;  // plays its loop once per period of the pitch
    int32_t mLoopStart = 0, mLoopEnd = 1;
    float mGate = 0;
    int32_t mKey = -1, mVelocity = -1;  // of the last selection

    // A new sound starts from the last output, and the difference fades.
    float mOut[2] = {}, mClick[2] = {};

    void SetPitch(float pitch);
    // Goes on at the same place in another sample. Null stops it.
    void Attach(const TAudioFileMapEntry* entry, bool isOscillator, float secondsPerSample);
    void StartAt(float frames);
    void Release();
    void Stop();
    void KeepClick() { std::copy_n(mOut, 2, mClick); }

    // The loop of the sample; a start and length in milliseconds, where given, take the place of its own.
    struct LoopInput {
        const float* mStart = nullptr;
        const float* mLength = nullptr;
        int32_t mUnusedFrames = 0;  // at the end of a sample without a loop
    };
    void UpdateLoop(const LoopInput& input, bool wrap);
    // Moves on by so many frames, round the loop or to its end.
    void Advance(float frames, const LoopInput& input);

private:
    void SetDirection(int32_t direction);
    void ReachEnd(int32_t lastPosition, const LoopInput& input);

    float mSecondsPerSample = 0;
};

// The voices of a module. They keep what they play when the module gets another map.
struct SampleVoices : VoiceStatesOf<SampleVoice> {
    SampleVoices(TSModul* module, int32_t voices) : VoiceStatesOf(voices), mModule(module) {}
    void Refresh() override;
    float GetPlayPosition(int32_t voice) const override {
        return static_cast<float>(mVoices[voice].mPosition) + mVoices[voice].mPart;
    }

    TSModul* mModule;
};

const TAudioFileMapEntry* FindSample(const TSModul* module, float key, float velocity);
// Attaches it, shows it on the module's panel, and tells the length on the output, if there is one.
void SelectSample(ModuleRuntimeRecord* record, int32_t voice, const TAudioFileMapEntry* entry, EventContext ctx);
