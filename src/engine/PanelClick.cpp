#include "engine/PanelClick.h"

#include "engine/AudioEngine.h"
#include "model/DocumentHost.h"
#include "model/instruments/EnsembleLock.h"
#include "platform/Clock.h"

static int64_t GetSample(TEnsemble& ensemble) {
    const EnsembleLock betweenBlocks(ensemble, kGuiContext);
    return ensemble.mAudioEngine->GetSample();
}

PanelClick::PanelClick(TEnsemble& ensemble) : mEnsemble(ensemble) {
    constexpr int32_t kLongestWait = 200;                    // milliseconds; a device may have stopped
    const bool isHolding = ensemble.mLockHeld[kGuiContext];  // no block can come
    for (int32_t i = 0; i < kLongestWait && !isHolding && ensemble.mApp->IsAudioRunning(); ++i) {
        if (GetSample(ensemble) != ensemble.mAudioEngine->mLastClick) return;
        platform::Sleep(1);
    }
}

PanelClick::~PanelClick() { mEnsemble.mAudioEngine->mLastClick = GetSample(mEnsemble); }
