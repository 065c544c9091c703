/*
 * Lets the user hear a sound file or the current sample of a module, one side at a time. The file
 * side runs on a stream, the sample side on a voice that is touched under the ensemble's lock.
 * Playing and loading go through Activate, which silences the other side and applies the volume of
 * the new one. Volume and automatic play are kept per side in the settings.
 */
#include "engine/decks/TPreviewPlayDeck.h"

#include <cmath>

#include "engine/AudioEngine.h"
#include "engine/decks/EngineDecks.h"
#include "gp/Settings.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"

namespace {

constexpr const char* kVolumeNames[] = {"PreviewVolume", "SamplePreviewVolume"};
constexpr const char* kAutoPlayNames[] = {"PreviewAutoPlay", "SamplePreviewAutoPlay"};

}  // namespace

TPreviewPlayDeck::TPreviewPlayDeck(TEnsemble* ensemble) : mEnsemble(ensemble) {
    for (const Side side : {kFile, kSample}) {
        // Without a stored value the volume is 0 dB, a gain of 1.
        GlobalSettings().ReadFloat(kVolumeNames[side], 0, mVolumes[side]);
        GlobalSettings().ReadBool(kAutoPlayNames[side], false, mAutoPlay[side]);
    }
}

// Stopping the active side is enough, as Activate has silenced the other.
TPreviewPlayDeck::~TPreviewPlayDeck() { StopSound(mActive); }

EngineDecks& TPreviewPlayDeck::Decks() const { return *mEnsemble->mAudioEngine->mpDecks; }

// The map's current one, when it has data.
const TAudioFileMapEntry* TPreviewPlayDeck::GetEntry() const {
    const TAudioFileMap* map = mModule ? mModule->mpSampleMap : nullptr;
    const TAudioFileMapEntry* entry = map ? map->GetEntry(map->currentPosition) : nullptr;
    return entry && entry->sample->location != TAudioFileBuf::kNoData ? entry : nullptr;
}

DeckStatus TPreviewPlayDeck::GetStatus(Side side) const {
    if (side == kFile) return Decks().filePreview.GetStatus();
    DeckStatus status;
    const TAudioFileMapEntry* entry = GetEntry();
    if (!entry) return status;
    const TAudioBuf& buffer = *entry->sample->buffer;
    // The audio thread moves the voice's position, so it is read while no block is computed.
    const EnsembleLock lock(*mEnsemble, kGuiContext);
    status.isLoaded = true;
    status.isPlaying = Decks().samplePreview.IsPlaying();
    status.position = Decks().samplePreview.GetPosition();
    status.length = static_cast<float>(buffer.length) / static_cast<float>(buffer.sampleRate);
    status.sampleRate = buffer.sampleRate;
    status.channels = buffer.channelCount;
    status.bits = buffer.bitsPerSample;
    return status;
}

void TPreviewPlayDeck::TellChange(Side side) {
    if (mListeners[side]) mListeners[side]->OnPreviewChanged(*this);
}

void TPreviewPlayDeck::Activate(Side side) {
    if (side != mActive) StopSound(mActive);
    // Set before SetVolume, which passes the gain on for the active side alone.
    mActive = side;
    SetVolume(side, mVolumes[side]);
}

void TPreviewPlayDeck::StopSound(Side side) {
    if (side == kFile) {
        Decks().filePreview.Stop();
    } else {
        const EnsembleLock lock(*mEnsemble, kGuiContext);
        Decks().samplePreview.Stop();
    }
}

void TPreviewPlayDeck::Poll() {
    for (PreviewListener* listener : mListeners) {
        if (listener) listener->OnPreviewStatus(*this);
    }
}

void TPreviewPlayDeck::Play(Side side) {
    Activate(side);
    if (side == kFile) {
        Decks().filePreview.Start();
    } else {
        const EnsembleLock lock(*mEnsemble, kGuiContext);
        // Without an entry this amounts to a stop, since the voice takes null for nothing to play.
        Decks().samplePreview.Start(GetEntry());
    }
}

void TPreviewPlayDeck::StopSide(Side side) {
    StopSound(side);
    TellChange(side);
}

void TPreviewPlayDeck::LoadFile(const ZA::GP::FileName& name) {
    Activate(kFile);
    // Stays empty if the load fails.
    mFile.Clear();
    if (Decks().filePreview.Load(name, false)) {
        mFile = name;
        if (mAutoPlay[kFile]) Play(kFile);
    }
    TellChange(kFile);
}

void TPreviewPlayDeck::UnloadFile() {
    mFile.Clear();
    Decks().filePreview.Unload();
    TellChange(kFile);
}

void TPreviewPlayDeck::LoadModuleSample(TSModul* module) {
    Activate(kSample);
    // Activate doesn't stop a side that is active already, and the voice would go on with the
    // former module's entry.
    StopSound(kSample);
    mModule = module;
    if (mAutoPlay[kSample]) Play(kSample);
    TellChange(kSample);
}

void TPreviewPlayDeck::UnloadModuleSample() {
    StopSound(kSample);
    mModule = nullptr;
    TellChange(kSample);
}

void TPreviewPlayDeck::StopIfPlayingModule(const TSModul* module) {
    // The sample of another module plays on.
    if (mModule == module) UnloadModuleSample();
}

void TPreviewPlayDeck::SetVolume(Side side, float decibels) {
    // Compared before the old value is replaced. Activate passes the value already held, so it
    // writes no setting.
    if (decibels != mVolumes[side]) GlobalSettings().WriteFloat(kVolumeNames[side], decibels);
    mVolumes[side] = decibels;
    // -20 dB gives a gain of 0.1. The volume of the other side waits for Activate.
    if (side == mActive) Decks().previewGain = std::pow(10.0f, decibels / 20);
}

void TPreviewPlayDeck::SetAutoPlay(Side side, bool on) {
    // Counts from the next load on; what is loaded now isn't started.
    mAutoPlay[side] = on;
    GlobalSettings().WriteBool(kAutoPlayNames[side], on);
}
