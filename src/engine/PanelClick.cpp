/*
 * Holds up a panel click until the engine's sample counter differs from what the previous click
 * left in mLastClick, looking about once a millisecond for at most 200 rounds.
 */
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
    constexpr int32_t kLongestWait = 200;         // milliseconds; the device may have stopped
    if (ensemble.mLockHeld[kGuiContext]) return;  // no block can come
    AudioEngine& engine = *ensemble.mAudioEngine;
    for (int32_t i = 0; i < kLongestWait; ++i) {
        if (!ensemble.mApp->IsAudioRunning()) return;
        const int64_t sample = GetSample(ensemble);
        // A wait that ran out is kept in mStandstill, so later clicks at that same sample return
        // at once.
        if (sample != engine.mLastClick || sample == engine.mStandstill) return;
        platform::Sleep(1);
    }
    engine.mStandstill = engine.mLastClick;
}

PanelClick::~PanelClick() { mEnsemble.mAudioEngine->mLastClick = GetSample(mEnsemble); }
