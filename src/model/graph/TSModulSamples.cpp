// Delays, samples and tapes of a module, as they follow the sample rate and what is loaded into them.

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "gp/Messages.h"
#include "media/TDelayBuffer.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

void TSModul::ApplySampleRate() {
    if (mpDelay) {
        try {
            if (mType == 340 && mAdaptState != kAudio)
                ResizeDelayState(false);    // it counts events, not samples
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
    if (mType == 341) SetupMultiTapBuffers(false);
    if (repick && mType >= 340 && mType != 341) mpEnsemble->mAudioEngine->UpdateModuleKernel(this, true);
}

void TSModul::SampleMapChanged(bool repick, bool) {
    mpCurEntry = nullptr;
    if (mpMem && mpMem->mpVoiceStates) {
        mpMem->mpVoiceStates->Refresh();
        if (repick) mpEnsemble->mAudioEngine->UpdateModuleKernel(this, true);
    }
    RefreshPanelViews(0xFFFFFFFF);
}

void TSModul::NotifySampleChanged(bool, EventContext) { RefreshPanelViews(2); }
