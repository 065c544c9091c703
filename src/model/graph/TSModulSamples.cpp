// Delays, samples and tapes of a module, as they follow the sample rate and what is loaded into them.

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "gp/Messages.h"
#include "media/samples/TAudioFileMap.h"
#include "media/samples/TDelayBuffer.h"
#include "media/samples/TRecordBuffer.h"
#include "media/samples/TSampleBlock.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

void TSModul::ApplySampleRate() {
    const int32_t rate = mpEnsemble->mSampleRate;
    if (mpSampleMap) mpSampleMap->UpdateAllEntries();
    if (mpRecBuffer) mpRecBuffer->FollowSampleRate(rate);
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

// The memory has as many voices as the record; what computes on it finds it through the module.
void TSModul::ResizeDelayState(bool repick) {
    if (!mpMem || !mpDelay) return;
    mpDelay->SetNumVoices(mpMem->mNumVoices);
    if (mpMem->mpVoiceStates) mpMem->mpVoiceStates->Reset();
    if (mType == ModuleType::kMultiTapDelay) SetupMultiTapBuffers(false);
    if (repick && mType >= ModuleType::kSingleDelay && mType != ModuleType::kMultiTapDelay)
        mpEnsemble->mAudioEngine->UpdateModuleKernel(this, true);
}

void TSModul::SampleMapChanged(bool repick, bool) {
    mpCurEntry = nullptr;
    if (mpMem && mpMem->mpVoiceStates) {
        mpMem->mpVoiceStates->Refresh();
        if (repick) mpEnsemble->mAudioEngine->UpdateModuleKernel(this, true);
        if (mType == ModuleType::kSampler || mType == ModuleType::kSamplerLoop) RefreshPanelViews(kRefreshAll);
    }
    RefreshPanelViews(kRefreshAllAndLayout);
}

void TSModul::NotifySampleChanged(bool, EventContext) { RefreshPanelViews(kRefreshValue); }
