#pragma once

#include <optional>

#include "model/instruments/EnsembleLock.h"
#include "model/records/CtrlViewData.h"

// The document's lock around a change of what voices play from: samples, zones, delay memory, a tape. The audio thread
// gets here too, when it takes an edit over, and has the lock already. Without an ensemble nothing plays.
class MediaLock {
public:
    explicit MediaLock(TEnsemble* ensemble) : mContext(IsGuiThread() ? kGuiContext : kAudioContext) {
        if (ensemble) mLock.emplace(*ensemble, mContext);
    }
    EventContext Context() const { return mContext; }

private:
    EventContext mContext;
    std::optional<EnsembleLock> mLock;
};
