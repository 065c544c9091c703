#pragma once

#include "engine/PreviewCommands.h"
#include "model/Forward.h"

// Follows the preview deck: the file browser's player and the sample map editor.
class PreviewListener {
public:
    virtual ~PreviewListener() = default;
    virtual void OnPreviewStatus(TPreviewPlayDeck& deck) = 0;   // position and what plays
    virtual void OnPreviewChanged(TPreviewPlayDeck& deck) = 0;  // something was loaded, unloaded or stopped
};

// Lets the user listen to a sound file, or to the current sample of a sampler, beside the ensemble. One at a time.
class TPreviewPlayDeck {
public:
    enum Side : int32_t { kFile, kSample };

    explicit TPreviewPlayDeck(TEnsemble* ensemble);
    ~TPreviewPlayDeck();

    DiskPreviewCommand file;
    SamplePreviewCommand sample;

    void Poll();  // now and then, while a listener is shown
    void Play(Side side);
    void StopSide(Side side);
    void LoadFile(const ZA::GP::FileName& name);
    void UnloadFile();
    void LoadModuleSample(TSModul* module);
    void UnloadModuleSample();
    void StopIfPlayingModule(const TSModul* module);

    // Kept in the settings.
    void SetPreviewVolume(float decibels);
    void SetPreviewAutoPlay(bool on);
    void SetSamplePreviewVolume(float decibels);
    void SetSamplePreviewAutoPlay(bool on);
    bool GetPreviewAutoPlay() const { return mPlaysFiles; }
    bool GetSamplePreviewAutoPlay() const { return mPlaysSamples; }

    void SetFormListener(PreviewListener* listener) { mListeners[kFile] = listener; }
    void SetEditorListener(PreviewListener* listener) { mListeners[kSample] = listener; }

private:
    void Activate(Side side);
    void Send(Side side, PreviewCommand::Code code);
    void TellChange(Side side);

    TEnsemble* mEnsemble;
    PreviewListener* mListeners[2] = {};
    Side mActive = kFile;
    bool mPlaysFiles = false;  // as soon as they are loaded
    bool mPlaysSamples = false;
};
