// Delays, samples and tapes of a module, as they follow the sample rate and what is loaded into them.

#include "dsp/kernels/memory/Scope.h"
#include "dsp/kernels/tapes/TapeDeck.h"
#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "gp/Messages.h"
#include "media/files/THDStreaming.h"
#include "media/samples/MediaLock.h"
#include "media/samples/TAudioFileMap.h"
#include "media/samples/TDelayBuffer.h"
#include "media/samples/TRecordBuffer.h"
#include "media/samples/TSampleBlock.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "tools/TMessageText.h"

// Keeps a module's delay, samples and tape in step with the sample rate and with what was loaded,
// and reports positions to the views. After a new sample, tape or delay size the voice states are
// refreshed under a lock, and panels are redrawn once it is released. RunningDeck gives the tape
// state of voice 0, or null when the buffer, the memory or the voice states are missing, so its
// callers need just one test.
static TapeDeckState* RunningDeck(const TSModul& module) {
    const bool runs = module.mpRecBuffer && module.mpMem && module.mpMem->mpVoiceStates;
    return runs ? &module.mpMem->Voice<TapeDeckState>(0) : nullptr;
}

void TSModul::ApplySampleRate() {
    const int32_t rate = mpEnsemble->mSampleRate;
    if (mpSampleMap) mpSampleMap->UpdateAllEntries();
    if (mpRecBuffer) {
        // The deck is asked before FollowSampleRate touches the buffer; NotifySampleChanged then
        // refreshes the voices for the buffer as it is afterwards.
        if (TapeDeckState* deck = RunningDeck(*this); deck && deck->EndsWithSampleRate({mpMem, 0, kGuiContext}))
            ShowTextMessageOk("The sample rate has changed. The recording in " + mName + " has ended.");
        mpRecBuffer->FollowSampleRate();
        NotifySampleChanged(false, kGuiContext);
    }
    for (TSampleBlock* block : {mpPlayBlock, mpRecBlock})
        if (block) block->sampleRate = rate;
    if (mpDelay) {
        try {
            if (mType == ModuleType::kSingleDelay && mAdaptState != kAudio)
                ResizeDelayState(false);  // it counts events, not samples
            else
                mpDelay->ApplySampleRate();
        } catch (const std::exception& error) {
            ShowMessageBox(error.what());
        }
    }
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->ApplySampleRate();
}

// The new kernel is asked for outside the lock: that waits for the audio thread.
static void RefreshVoices(TSModul& module, bool repick) {
    {
        const MediaLock lock(module.mpEnsemble);
        module.mpCurEntry = nullptr;
        // Leaves the whole function, not just the block: without voice states no new kernel is
        // asked for, even with repick set.
        if (!module.mpMem || !module.mpMem->mpVoiceStates) return;
        module.mpMem->mpVoiceStates->Refresh(lock.Context());
    }
    if (repick) module.mpEnsemble->mAudioEngine->UpdateModuleKernel(&module, true);
}

// The memory has as many voices as the record.
void TSModul::ResizeDelayState(bool repick) {
    if (!mpMem || !mpDelay) return;
    mpDelay->SetNumVoices(mpMem->mNumVoices);
    RefreshVoices(*this, repick);
}

void TSModul::SampleMapChanged(bool repick) {
    RefreshVoices(*this, repick);
    RefreshPanelViews(kRefreshAllAndLayout);
}

// ---- Tape decks

void TSModul::NotifySampleChanged(bool onlyRefresh, EventContext ctx) {
    // This path leaves the voices alone and takes no lock.
    if (onlyRefresh) return RefreshPanelViews(kRefreshValue);
    {
        const EnsembleLock lock(*mpEnsemble, ctx);
        if (RunningDeck(*this)) mpMem->mpVoiceStates->Refresh(ctx);
    }
    RefreshPanelViews(kRefreshTape | kRefreshPicture | kRefreshValue);
}

void TSModul::ResetTapeDeck() {
    const EnsembleLock lock(*mpEnsemble, kGuiContext);
    if (TapeDeckState* deck = RunningDeck(*this)) deck->Stop(EventVoice(mpMem, 0, kGuiContext));
}

void TSModul::StopTapeDeck() {
    // The deck stops before its streaming job is closed, and ResetTapeDeck has given up its lock
    // by then.
    ResetTapeDeck();
    if (mpStreaming) mpStreaming->CloseJob(true);
}

// ---- Positions for the views. They are read while the sound runs, and may be a sample old.

static int32_t ShownVoice(const TSModul& module) {
    // With 4 voices a display voice of 6 gives 3, and -1 gives 0. Callers must have checked mpMem,
    // and std::clamp needs at least one voice.
    return std::clamp(module.mpInstr->GetDisplayVoice(), 0, module.mpMem->mNumVoices - 1);
}

float TSModul::GetPlayPosition() const {
    return mpMem && mpMem->mpVoiceStates ? mpMem->mpVoiceStates->GetPlayPosition(ShownVoice(*this)) : -1;
}

void TSModul::GetPlayPositions(float& first, float& second) const {
    if (mpMem && mpMem->mpVoiceStates)
        mpMem->mpVoiceStates->GetPlayPositions(ShownVoice(*this), first, second);
    else
        first = second = VoiceStates::kNoPosition;
}

float TSModul::GetRecordPosition() const {
    const TapeDeckState* deck = RunningDeck(*this);
    return deck ? deck->RecordedFrames() : -1;
}

// GetPlayPosition would give -1 without voice states; a tape that is not running shows 0 here.
float TSModul::GetTapePosition() const { return RunningDeck(*this) ? GetPlayPosition() : 0; }

float TSModul::GetScopeLevel() const {
    // The type is tested first because the voice memory is then read as a ScopeState.
    const bool runs = mType == ModuleType::kScope && mpMem && mpMem->mpVoiceStates;
    return runs ? mpMem->Voice<ScopeState>(0).mYPos : 0;
}
