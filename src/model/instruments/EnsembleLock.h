#pragma once

#include "model/instruments/TEnsemble.h"

// Holds the ensemble's lock for a whole call that the audio thread must not see half done. The audio thread
// itself has it already, and so has a context that is inside such a call. Event delivery gives up only one that it has
// taken itself (kHolding).
class EnsembleLock {
public:
    EnsembleLock(TEnsemble& ensemble, EventContext ctx, TEnsemble::LockState state = TEnsemble::kHoldingFirmly)
        : mEnsemble(ensemble), mCtx(ctx), mTaken(ctx != kAudioContext && !ensemble.mLockHeld[ctx]) {
        if (!mTaken) return;
        mEnsemble.mLockHeld[ctx] = 1;
        mEnsemble.mLockState[ctx] = TEnsemble::kWaiting;
        mEnsemble.mLock.Enter();
        mEnsemble.mLockState[ctx] = state;
    }
    ~EnsembleLock() {
        if (!mTaken) return;
        mEnsemble.mLock.Leave();
        mEnsemble.mLockState[mCtx] = TEnsemble::kNotInvolved;
        mEnsemble.mLockHeld[mCtx] = 0;
    }
    EnsembleLock(const EnsembleLock&) = delete;
    EnsembleLock& operator=(const EnsembleLock&) = delete;

private:
    TEnsemble& mEnsemble;
    EventContext mCtx;
    bool mTaken;
};
