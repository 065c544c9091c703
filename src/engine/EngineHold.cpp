#include "engine/EngineHold.h"

#include "engine/AudioEngine.h"
#include "model/AudioPause.h"

EngineHold::EngineHold(TEnsemble& ensemble)
    : mEngine(*ensemble.mAudioEngine), mLists(mEngine.mListLock), mDocument(ensemble, kGuiContext) {
    ++AudioPause::tHolds;
}

EngineHold::~EngineHold() {
    if (--AudioPause::tHolds == 0) mEngine.MendChain();
}
