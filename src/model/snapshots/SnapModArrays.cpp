/*
 * Keeps each instrument's array of modules with snapshot values in line with the module tree, and
 * lets snapshot modules report what happens to snapshots. The Announce methods walk the array they
 * are called on and send through Send, which does nothing for a module without a running record.
 * Numbers of snapshots and banks count from 0 inside and from 1 at the outputs.
 * RefreshSnapshotListValue instead brings the list up to date and has the modules repeat their
 * output values.
 */
#include <algorithm>
#include <mutex>

#include "engine/EngineHold.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/OrderedModArray.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/InstrSnapBank.h"
#include "tools/Scopes.h"

// ---- Modules with snapshot values

// The arrays follow from the tree: commands that change it have them built anew, so they need no history of their own.
static void CollectSnapModules(TSModul* module) {
    // Each instrument's array is emptied on arrival and then filled from below. Started beneath an
    // instrument, the walk would append to an array it hasn't cleared.
    if (module->mType == ModuleType::kInstrument) module->mpInstr->mSnapModules->Clear();
    for (int32_t i = 0; i < module->mNumChildren; ++i) {
        TSModul* child = module->mppChild[i];
        // Appending before descending puts a module ahead of those inside it.
        if (child->HasSnapshotValue()) child->mpInstr->mSnapModules->Append(child);
        CollectSnapModules(child);
    }
}

// The lock spans the whole walk, since the arrays are incomplete between clearing and the last
// append.
void RebuildSnapModArray(TSModul* module) {
    std::lock_guard lock(module->mpEnsemble->mLock);  // morphs walk the arrays
    CollectSnapModules(module);
}

// ---- Snapshot modules

namespace {

// The values are the output port numbers handed to SetOutputAndSend, so their order must match the
// module's ports.
enum Output : int32_t {
    kSnapshot,
    kBank,
    kRecall,
    kStore,
    kSourceA,
    kSourceB,
    kMorphPosition,
    kSwitchPosition,
    kMorphTime,
    kRandomize,
    kRandomAmount,
    kRandomMerge,
};

void Send(const TSModul* module, Output output, float value, EventContext ctx) {
    if (ModuleRuntimeRecord* record = module->GetRunningRecord()) record->SetOutputAndSend(output, value, output, ctx);
}

// Callers send the place ahead of the trigger, so both numbers are already out when the trigger
// arrives.
void SendPlace(const TSModul* module, int32_t snap, EventContext ctx) {
    Send(module, kSnapshot, static_cast<float>(snap + 1), ctx);
    Send(module, kBank, static_cast<float>(module->mpInstr->GetCurrentBankNumber() + 1), ctx);
}

// The list shows the first used snapshot on top.
void SetListValue(TSModul* module, int32_t snap, EventContext ctx) {
    const TInstr& instrument = *module->mpInstr;
    const int32_t used = instrument.mCurrentBank->CountUsed();
    // A snapshot that isn't in the list has a negative position and is treated like the first.
    const int32_t rank = std::max(instrument.SnapshotListPosition(snap), 0);
    // With four used snapshots, ranks 0 to 3 give 1, 0.75, 0.5 and 0.25. So 0 is left for an empty
    // list.
    const float value = used ? 1 - static_cast<float>(rank) / static_cast<float>(used) : 0;
    module->mpParamX->SetValue(ctx, value, TSrcVar::kToAllButHost);
    module->RefreshPanelViews(kRefreshSnapshots);
}

// What Undo, a morph or another bank has brought. Else the next edit anywhere would be heard in it.
void TellNews(TSModul& module, EventContext ctx) {
    const EngineHold hold(*module.mpEnsemble, ctx);
    // While the depth is raised, ValueSnapArray::MarkModified does nothing, so repeating the
    // values doesn't mark the snapshot as changed.
    const CountScope replay(module.mpEnsemble->mReplayDepth);
    if (module.GetRunningRecord()) module.SendOutputValues(ctx);
}

}  // namespace

void OrderedSnapShotModArray::AnnounceRecall(int32_t snap, EventContext ctx) {
    for (TSModul* module : *this) {
        SendPlace(module, snap, ctx);
        Send(module, kRecall, 1, ctx);
        // The recalled snapshot becomes the source on the side the morph aims at; a target of
        // exactly 0.5 counts as B.
        Send(module, module->mpInstr->mMorphTarget >= 0.5f ? kSourceB : kSourceA, static_cast<float>(snap + 1), ctx);
        SetListValue(module, snap, ctx);
    }
}

void OrderedSnapShotModArray::AnnounceStore(int32_t snap, EventContext ctx) {
    for (TSModul* module : *this) {
        SendPlace(module, snap, ctx);
        Send(module, kStore, 1, ctx);
        SetListValue(module, snap, ctx);
    }
}

// No snapshot number comes in here, so the selected one is reported. The list value stays as it
// is.
void OrderedSnapShotModArray::AnnounceRandomize(EventContext ctx) {
    for (TSModul* module : *this) {
        SendPlace(module, module->mpInstr->mSelectedSnapshot, ctx);
        Send(module, kRandomize, 1, ctx);
    }
}

void OrderedSnapShotModArray::AnnounceRandomMerge(EventContext ctx) {
    for (TSModul* module : *this) {
        SendPlace(module, module->mpInstr->mSelectedSnapshot, ctx);
        Send(module, kRandomMerge, 1, ctx);
    }
}

void OrderedSnapShotModArray::AnnounceRandomAmount(int32_t percent, EventContext ctx) {
    for (TSModul* module : *this) Send(module, kRandomAmount, static_cast<float>(percent), ctx);
}

void OrderedSnapShotModArray::AnnounceMorphTime(EventContext ctx) {
    // The time goes out multiplied by 1000, so 0.25 is sent as 250.
    for (TSModul* module : *this) Send(module, kMorphTime, module->mpInstr->GetMorphTime() * 1000, ctx);
}

void OrderedSnapShotModArray::AnnounceMorphPosition(EventContext ctx) {
    for (TSModul* module : *this) Send(module, kMorphPosition, module->mpInstr->mMorphPosition, ctx);
}

void OrderedSnapShotModArray::AnnounceSwitchPosition(bool isA, EventContext ctx) {
    for (TSModul* module : *this) Send(module, kSwitchPosition, isA ? 0.0f : 1.0f, ctx);
}

void OrderedSnapShotModArray::AnnounceMorphSource(int32_t snap, bool isA, EventContext ctx) {
    for (TSModul* module : *this) Send(module, isA ? kSourceA : kSourceB, static_cast<float>(snap + 1), ctx);
}

void OrderedSnapShotModArray::RefreshSnapshotListValue(EventContext ctx) {
    for (TSModul* module : *this) {
        const TInstr& instrument = *module->mpInstr;
        if (instrument.mSelectedBank == instrument.GetCurrentBankNumber()) {
            SetListValue(module, instrument.mSelectedSnapshot, ctx);
        } else {
            // The selected snapshot lies in another bank, so the value is the 0 that no listed
            // snapshot has.
            module->mpParamX->SetValue(ctx, 0, TSrcVar::kToAllButHost);
            module->RefreshPanelViews(kRefreshSnapshots);
        }
        TellNews(*module, ctx);
    }
}
