/*
 * Sends an output's event to each connected input, by a direct handler call or, while the list is
 * queued, through the destination port's event queue. Both send methods pass ForEachDestination a
 * lambda that does the delivering. The walk around it stamps the output's time, spends the
 * cascade's shared budget and keeps each module's busy flag. Direct calls off the audio thread
 * pass through the lock handling before Call picks the normal or the replay path.
 */
#include "engine/OutputConnectionList.h"

#include "engine/ModuleRuntimeRecord.h"
#include "model/DocumentHost.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "tools/Scopes.h"

void MarkModuleLooped(TSModul* module) {
    if (!module->mLooped) module->mpEnsemble->mEventLoopModule = module;
    module->mLooped = 1;
}

void TellAgain(const OutputConnectionEntry& to, int32_t voice, float value, EventContext ctx) {
    // With 4 settled voices, a 0 for voice 2 of a gate sets the depth to 0, so what the handler
    // sends on goes out as normal events. A value of 0.5, or voice 4, leaves the depth as it is.
    const bool ends = value <= 0 && voice < to.mpDestRecord->mSettledVoices && to.mpPort->GetTraits().mIsGate;
    int32_t& depth = to.mpDestRecord->mpModule->mpEnsemble->mReplayDepth;
    const ChangeScope<int32_t> scope(depth, ends ? 0 : depth);
    to.mHandler(to.mpDestRecord, voice, value, ctx);
}

static void Call(const OutputConnectionEntry& to, int32_t voice, float value, EventContext ctx) {
    if (to.mpDestRecord->mpModule->mpEnsemble->mReplayDepth) return TellAgain(to, voice, value, ctx);
    to.mHandler(to.mpDestRecord, voice, value, ctx);
}

// Threads other than the audio thread hold the ensemble's lock around modules that need it, and give it up first when
// the audio thread waits for it.
static void CallWithLock(const OutputConnectionEntry& to, int32_t voice, float value, EventContext ctx) {
    const TSModul& module = *to.mpDestRecord->mpModule;
    TEnsemble& ensemble = *module.mpEnsemble;
    std::atomic<int32_t>& state = ensemble.mLockState[ctx];
    // Comes before the test for modules that need the lock, so a long run of modules that don't
    // need it still lets the audio thread in. The state says kHolding again only once Enter has
    // returned.
    if (ensemble.mLockState[kAudioContext] == TEnsemble::kWaiting && state == TEnsemble::kHolding) {
        ensemble.mLock.Leave();
        state = TEnsemble::kWaiting;
        ensemble.mLock.Enter();
        state = TEnsemble::kHolding;
    }
    if (!module.mNeedsEnsembleLock) return Call(to, voice, value, ctx);
    const EnsembleLock lock(ensemble, ctx, TEnsemble::kHolding);
    Call(to, voice, value, ctx);
}

static void CallHandler(const OutputConnectionEntry& to, int32_t voice, float value, EventContext ctx) {
    if (ctx == kAudioContext)
        Call(to, voice, value, ctx);
    else
        CallWithLock(to, voice, value, ctx);
}

static void NoteTime(TOutPort& output, int32_t voice, EventContext ctx) {
    TEnsemble& ensemble = *output.mpModule->mpEnsemble;
    if (ensemble.IsEdit(ctx)) return output.RepeatInEdit(voice);
    output.mSpokenAt[voice].store(ensemble.TakeNextTime(ctx), std::memory_order_relaxed);
}

// Walks the connections in order. An event that comes back to a module that is still receiving ends the walk where
// loops are not allowed; where they nest without end, it ends the walks around this one too.
template <class Deliver>
static void ForEachDestination(OutputConnectionList& list, int32_t voice, EventContext ctx, Deliver deliver) {
    const EventCascade cascade;
    if (list.output) NoteTime(*list.output, voice, ctx);
    for (size_t i = 0; i < list.connections.size() && !cascade.IsStopped(); ++i) {
        // A copy, and the size is read anew each round, so a delivery that changes the vector
        // leaves no dangling reference here.
        const OutputConnectionEntry to = list.connections[i];
        TSModul* module = to.mpDestRecord->mpModule;
        if (!cascade.Count()) return MarkModuleLooped(module);
        int32_t& busy = module->mEventBusy[ctx];
        if (busy) {
            TEnsemble& ensemble = *module->mpEnsemble;
            int32_t& nested = ensemble.mNestedDeliveries[ctx];
            // Stop empties the budget that the outer walks share, so they end too. The other two
            // cases end just this walk, and the connections after this one get nothing.
            if (module->mNoEventLoops || ensemble.mApp->IsEventLoopDisabled() || nested >= kMaxNestedDeliveries) {
                if (nested >= kMaxNestedDeliveries) cascade.Stop();
                MarkModuleLooped(module);
                return;
            }
            // The outer delivery still owns the busy flag, so a nested one counts itself and
            // leaves the flag set.
            ++nested;
            if (!(module->mStateBits & TSModul::kOff)) deliver(to);
            --nested;
        } else {
            busy = 1;
            if (!(module->mStateBits & TSModul::kOff)) deliver(to);
            busy = 0;
        }
    }
}

void OutputConnectionList::SendToVoice(float value, int32_t voice, EventContext ctx) {
    ForEachDestination(*this, voice, ctx, [&](const OutputConnectionEntry& to) {
        if (queued)
            to.mpPort->mpEventQueue->Post(to.mpPort, voice, value);
        else if (voice < to.mpDestRecord->mNumVoices)
            CallHandler(to, voice, value, ctx);
    });
}

void OutputConnectionList::SendToAllVoices(float value, EventContext ctx) {
    // Each destination costs one delivery of the budget, however many voices it has.
    ForEachDestination(*this, 0, ctx, [&](const OutputConnectionEntry& to) {
        for (int32_t voice = 0; voice < to.mpDestRecord->mNumVoices; ++voice) {
            if (queued)
                to.mpPort->mpEventQueue->Post(to.mpPort, voice, value);
            else
                CallHandler(to, voice, value, ctx);
        }
    });
}
