/*
 * Counts the holds that took the lists lock; the last to end mends the chain, both locks still
 * held.
 */
#include "engine/EngineHold.h"

#include "engine/AudioEngine.h"
#include "model/AudioPause.h"

EngineHold::EngineHold(TEnsemble& ensemble, EventContext ctx)
    : mEngine(*ensemble.mAudioEngine), mLists(mEngine.LockLists(ctx)), mDocument(ensemble, ctx) {
    if (mLists) ++AudioPause::tHolds;
}

EngineHold::~EngineHold() {
    if (mLists && --AudioPause::tHolds == 0) mEngine.MendChain();
}
