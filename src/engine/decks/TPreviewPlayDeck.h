#pragma once

#include "engine/decks/DeckStream.h"
#include "gp/FileName.h"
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

    DeckStatus GetStatus(Side side) const;
    const ZA::GP::FileName& GetFile() const { return mFile; }  // empty when none is loaded
    TSModul* GetModule() const { return mModule; }

    void Poll();  // now and then, while a listener is shown
    void Play(Side side);
    void StopSide(Side side);
    void LoadFile(const ZA::GP::FileName& name);
    void UnloadFile();
    void LoadModuleSample(TSModul* module);
    void UnloadModuleSample();
    void StopIfPlayingModule(const TSModul* module);

    // Volumes in decibels. All are kept in the settings.
    float GetVolume(Side side) const { return mVolumes[side]; }
    void SetVolume(Side side, float decibels);
    bool GetAutoPlay(Side side) const { return mAutoPlay[side]; }
    void SetAutoPlay(Side side, bool on);  // as soon as something is loaded

    void SetListener(Side side, PreviewListener* listener) { mListeners[side] = listener; }

private:
    EngineDecks& Decks() const;
    const TAudioFileMapEntry* GetEntry() const;
    void Activate(Side side);
    void StopSound(Side side);
    void TellChange(Side side);

    TEnsemble* mEnsemble;
    PreviewListener* mListeners[2] = {};
    Side mActive = kFile;
    float mVolumes[2] = {};
    bool mAutoPlay[2] = {};
    ZA::GP::FileName mFile;
    TSModul* mModule = nullptr;
};
