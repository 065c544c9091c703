/*
 * Passes preview commands for a sound file or a sampler's sample to the audio engine and tells the
 * two listeners what came of them. Public actions fill in the command object of their side, then
 * Send puts the code into it and hands it to the engine. mActive remembers the side in use, and
 * loading or playing on the other side stops that one first. Without an engine commands go
 * nowhere, while the fields change and the listeners are still told.
 */
#include "media/TPreviewPlayDeck.h"

#include "engine/AudioEngine.h"
#include "gp/Settings.h"
#include "media/THDStreaming.h"
#include "model/instruments/TEnsemble.h"

// Reads the same keys that the setters below write.
TPreviewPlayDeck::TPreviewPlayDeck(TEnsemble* ensemble) : mEnsemble(ensemble) {
    ZA::GP::ISettings& settings = GlobalSettings();
    settings.ReadBool("PreviewAutoPlay", false, mPlaysFiles);
    settings.ReadFloat("PreviewVolume", 0, file.mVolume);
    settings.ReadBool("SamplePreviewAutoPlay", false, mPlaysSamples);
    settings.ReadFloat("SamplePreviewVolume", 0, sample.mVolume);
}

TPreviewPlayDeck::~TPreviewPlayDeck() {
    // StopSide would otherwise call listeners with a deck that is being destroyed.
    mListeners[kFile] = mListeners[kSample] = nullptr;
    StopSide(mActive);
}

void TPreviewPlayDeck::Send(Side side, PreviewCommand::Code code) {
    // Fetched anew for each command, as the ensemble may have no engine.
    AudioEngine* engine = mEnsemble->mAudioEngine;
    if (!engine) return;
    if (side == kFile) {
        file.mCommand = code;
        engine->HandleDiskPreviewCommand(file);
    } else {
        sample.mCommand = code;
        engine->HandleSamplePreviewCommand(sample);
    }
}

void TPreviewPlayDeck::TellChange(Side side) {
    if (mListeners[side]) mListeners[side]->OnPreviewChanged(*this);
}

void TPreviewPlayDeck::Activate(Side side) {
    // Playing or loading again on the active side must not send it a stop first.
    if (side == mActive) return;
    Send(mActive, PreviewCommand::kStop);
    mActive = side;
}

void TPreviewPlayDeck::Poll() {
    // Only the active side is asked for its status. The other was stopped when it lost its place,
    // so its flag is cleared here instead of keeping its last value.
    Send(mActive, PreviewCommand::kUpdateStatus);
    (mActive == kFile ? static_cast<PreviewCommand&>(sample) : file).mPlaying = false;
    for (PreviewListener* listener : mListeners) {
        if (listener) listener->OnPreviewStatus(*this);
    }
}

void TPreviewPlayDeck::Play(Side side) {
    Activate(side);
    Send(side, PreviewCommand::kStart);
}

void TPreviewPlayDeck::StopSide(Side side) {
    Send(side, PreviewCommand::kStop);
    TellChange(side);
}

void TPreviewPlayDeck::LoadFile(const ZA::GP::FileName& name) {
    Activate(kFile);
    file.mFile = name;
    Send(kFile, PreviewCommand::kLoad);
    // The engine's stream tells whether loading worked. If it has no file, or there is no engine,
    // the name is cleared, so that listeners don't show a file that isn't loaded.
    const THDStreaming* stream = mEnsemble->mAudioEngine ? mEnsemble->mAudioEngine->mpDiskPreview : nullptr;
    if (!stream || !stream->GetFile()) file.mFile.Clear();
    if (mPlaysFiles) Play(kFile);
    TellChange(kFile);
}

void TPreviewPlayDeck::UnloadFile() {
    file.mFile.Clear();
    Send(kFile, PreviewCommand::kUnload);
    TellChange(kFile);
}

void TPreviewPlayDeck::LoadModuleSample(TSModul* module) {
    Activate(kSample);
    sample.mpSamplerModule = module;
    Send(kSample, PreviewCommand::kLoad);
    if (mPlaysSamples) Play(kSample);
    TellChange(kSample);
}

void TPreviewPlayDeck::UnloadModuleSample() {
    if (mActive != kSample) return;
    sample.mpSamplerModule = nullptr;
    Send(kSample, PreviewCommand::kUnload);
    TellChange(kSample);
}

// The module serves only for comparing addresses and is not accessed here.
void TPreviewPlayDeck::StopIfPlayingModule(const TSModul* module) {
    if (mActive == kSample && sample.mpSamplerModule == module) UnloadModuleSample();
}

// ---- Settings

void TPreviewPlayDeck::SetPreviewVolume(float decibels) {
    // No command is sent; the new volume goes along with the next one.
    file.mVolume = decibels;
    GlobalSettings().WriteFloat("PreviewVolume", decibels);
}

void TPreviewPlayDeck::SetPreviewAutoPlay(bool on) {
    // Looked at when a file is loaded, so switching it on doesn't start the present one.
    mPlaysFiles = on;
    GlobalSettings().WriteBool("PreviewAutoPlay", on);
}

void TPreviewPlayDeck::SetSamplePreviewVolume(float decibels) {
    sample.mVolume = decibels;
    GlobalSettings().WriteFloat("SamplePreviewVolume", decibels);
}

void TPreviewPlayDeck::SetSamplePreviewAutoPlay(bool on) {
    mPlaysSamples = on;
    GlobalSettings().WriteBool("SamplePreviewAutoPlay", on);
}
