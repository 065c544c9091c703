#pragma once

#include <atomic>
#include <vector>

#include "engine/decks/DeckStream.h"
#include "engine/decks/SamplePreviewVoice.h"
#include "model/Forward.h"

// What plays and records beside the ensemble's modules. The player takes the place of the device's inputs 1 and 2, the
// recorder hears what goes to outputs 1 and 2 and can play it back there, a preview is heard instead of them.
class EngineDecks {
public:
    explicit EngineDecks(AudioEngine* engine);

    DeckStream player;
    DeckStream recorder;  // its stream also records
    DeckStream filePreview;
    SamplePreviewVoice samplePreview;
    std::atomic<float> previewGain = 1;

    // ---- Recorder. Armed means that the file is there; it takes up what is heard while it runs.
    bool IsArmed() const { return recorder.stream.GetMode() == THDStreaming::kRecording; }
    bool IsRunning() const { return mIsRecording; }
    void Arm(const ZA::GP::FileName& target);  // the user is told when that fails
    void Finish();                             // completes the file
    void Run(bool inBlock);
    void Pause(bool inBlock);
    struct Settings {
        int32_t startMode = 0, stopMode = 0, startBeat = 0, lengthBeats = 4;
        bool playerFollows = false;
    };
    void SetSettings(const Settings& settings);
    // With the clock: at the start offset after this moment, and up to the loop length.
    void RunWithClock();

    // ---- Audio thread, in this order
    // May give the ensemble other channels than the device's.
    void BeginBlock(float* const* inputs, float* const* outputs, int32_t numInputs, int32_t numOutputs, int32_t frames);
    void FollowClock();  // it has moved
    void MixPlayback();  // before the master gain
    void EndBlock();     // after it

private:
    static constexpr int32_t kNumChannels = 16;

    void Start(bool inBlock);
    void Switch();
    void FeedInputs(int32_t from);  // with the player, from a sample of this block on
    void Record();
    bool PlayPreview();
    float MeasureEnsemble() const;

    AudioEngine* mEngine;
    std::atomic<bool> mIsRecording = false;
    std::atomic<bool> mStartsWithClock = false;
    std::atomic<bool> mStopsWithClock = false;

    int32_t mFrames = 0;  // of this block
    bool mFeedsInputs = false;
    std::vector<int32_t> mSwitched;  // the samples of this block at which the recorder started and paused, in turn
    float* mInputs[kNumChannels] = {};
    float* mOutputs[kNumChannels] = {};
    std::vector<float> mPlayed[2];  // the player's channels
    std::vector<float> mHeard[2];   // what is recorded when the device has no such outputs
    std::vector<float> mPreviewed[2];

    // ---- The preview. What is cut off fades while the next one fades in, and the ensemble makes room and comes back.
    bool mPreviewSounds = false;
    float mGainBefore = 1;
    float mEnsembleShare = 1, mCutOffShare = 0;
    float mEnsembleLevel = 0;  // when the preview began
    float mLastPreviewed[2] = {}, mCutOff[2] = {};
};
