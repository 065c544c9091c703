#include "engine/OutputConnectionList.h"

#include "engine/ModuleRuntimeRecord.h"
#include "engine/routines/Routines.h"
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
    const bool ends = value <= 0 && voice < to.mpDestRecord->mSettledVoices && to.mpPort->GetTraits().mIsGate;
    int32_t& depth = to.mpDestRecord->mpModule->mpEnsemble->mReplayDepth;
    const ChangeScope<int32_t> scope(depth, ends ? 0 : depth);
    to.mHandler(to.mpDestRecord, voice, value, ctx);
}

// Calls one handler for one voice. Threads other than the audio thread hold the ensemble's lock around modules that
// need it, and give it up first when the audio thread waits for it.
static void CallHandler(const OutputConnectionEntry& to, int32_t voice, float value, EventContext ctx) {
    const TSModul* module = to.mpDestRecord->mpModule;
    TEnsemble& ensemble = *module->mpEnsemble;
    const auto call = [&] {
        if (ensemble.mReplayDepth)
            TellAgain(to, voice, value, ctx);
        else
            to.mHandler(to.mpDestRecord, voice, value, ctx);
    };
    if (ctx == kAudioContext) return call();
    std::atomic<int32_t>& state = ensemble.mLockState[ctx];
    if (ensemble.mLockState[kAudioContext] == TEnsemble::kWaiting && state == TEnsemble::kHolding) {
        ensemble.mLock.Leave();
        state = TEnsemble::kWaiting;
        ensemble.mLock.Enter();
        state = TEnsemble::kHolding;
    }
    if (!module->mNeedsEnsembleLock) return call();
    const EnsembleLock lock(ensemble, ctx, TEnsemble::kHolding);
    call();
}

// Two threads at once may take the same time. Every event takes one, so a locked counter would be dear.
int64_t GetNextTime() {
    static std::atomic<int64_t> last{0};
    const int64_t next = last.load(std::memory_order_relaxed) + 1;
    last.store(next, std::memory_order_relaxed);
    return next;
}

// What is said in an edit is as old as what the module hears.
static void NoteTime(TOutPort& output, EventContext ctx) {
    const TSModul& module = *output.mpModule;
    if (!module.mpEnsemble->IsEdit(ctx)) return output.mSpokenAt.store(GetNextTime(), std::memory_order_relaxed);
    if (RoutinesOf(module.mType).notesTime) return;
    for (int32_t i = 0; i < module.mNumInPorts; ++i)
        if (const TOutPort* const source = module.mppInPort[i]->GetFeedingOutput())
            output.mSpokenAt = std::max(output.mSpokenAt.load(), source->mSpokenAt.load());
}

// Walks the connections in order. An event that comes back to a module that is still receiving ends the walk where
// loops are not allowed; where they nest without end, it ends the walks around this one too.
template <class Deliver>
static void ForEachDestination(OutputConnectionList& list, EventContext ctx, Deliver deliver) {
    const EventCascade cascade;
    if (list.output) NoteTime(*list.output, ctx);
    for (size_t i = 0; i < list.connections.size() && !cascade.IsStopped(); ++i) {
        const OutputConnectionEntry to = list.connections[i];
        TSModul* module = to.mpDestRecord->mpModule;
        if (!cascade.Count()) return MarkModuleLooped(module);
        int32_t& busy = module->mEventBusy[ctx];
        if (busy) {
            TEnsemble& ensemble = *module->mpEnsemble;
            int32_t& nested = ensemble.mNestedDeliveries[ctx];
            if (module->mNoEventLoops || ensemble.mApp->IsEventLoopDisabled() || nested >= kMaxNestedDeliveries) {
                if (nested >= kMaxNestedDeliveries) cascade.Stop();
                MarkModuleLooped(module);
                return;
            }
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
    ForEachDestination(*this, ctx, [&](const OutputConnectionEntry& to) {
        if (queued)
            to.mpPort->mpEventQueue->Post(to.mpPort, voice, value);
        else if (voice < to.mpDestRecord->mNumVoices)
            CallHandler(to, voice, value, ctx);
    });
}

void OutputConnectionList::SendToAllVoices(float value, EventContext ctx) {
    ForEachDestination(*this, ctx, [&](const OutputConnectionEntry& to) {
        for (int32_t voice = 0; voice < to.mpDestRecord->mNumVoices; ++voice) {
            if (queued)
                to.mpPort->mpEventQueue->Post(to.mpPort, voice, value);
            else
                CallHandler(to, voice, value, ctx);
        }
    });
}
