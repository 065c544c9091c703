/*
 * Keeps the OSC links of modules both ways. For incoming messages TEnsCom holds one record for an
 * address, in a map for lookup and in an array in order of age; the record lists the modules that
 * follow it. Addresses heard but not followed pass through a queue and become empty records, which
 * may be forgotten again. For outgoing values a parameter may own an OscTargetList, whose address
 * comes from the module's name. Links are added and removed under the ensemble's lock, and
 * removing one also ends what it still held.
 */
#include "model/instruments/OscConnections.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "engine/AudioEngine.h"
#include "engine/GateRelease.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/OscLinkCommands.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "osc/TOSCPortManager.h"
#include "tools/TInOut.h"
#include "tools/TMessageText.h"

static constexpr size_t kMaxLearnedOscAddresses = 101;  // the rest of the records is left for links

// ---- One address and the modules that follow it

bool OscConnection::AddModule(TSModul* module) {
    if (mCount == kMaxModules || HasModule(module)) return false;
    mModules[mCount++] = module;
    return true;
}

bool OscConnection::RemoveModule(const TSModul* module) {
    // Closes the gap and keeps the order: of A, B, C without B, left is 2, the old count 3
    // differs, and the result is true. If the module isn't there both are 3, and it is false.
    const auto left = static_cast<int32_t>(std::remove(mModules, mModules + mCount, module) - mModules);
    return std::exchange(mCount, left) != left;
}

bool OscConnection::HasModule(const TSModul* module) const {
    return std::find(mModules, mModules + mCount, module) != mModules + mCount;
}

// ---- All addresses

OscConnection* TEnsCom::CreateOscRecord(int32_t kind, const std::string& address) {
    if (numOscRecords == kMaxOscRecords) {
        ShowTextMessageOk("Too many OSC connections (max. 128)");
        return nullptr;
    }
    auto* record = new OscConnection(kind, address);
    std::lock_guard lock(ensemble->mLock);
    // Appended at the end, so a lower index means an older record; ForgetOldestOscAddress relies
    // on that. The map holds the same pointer as the array.
    return oscAddressMap[address] = oscRecords[numOscRecords++] = record;
}

// The kind counts only for a new record; a known address keeps its own. Null when a new one finds
// no room.
OscConnection* TEnsCom::GetOrCreateOscEntry(int32_t kind, const std::string& address) {
    const auto found = oscAddressMap.find(address);
    return found != oscAddressMap.end() ? found->second : CreateOscRecord(kind, address);
}

bool TEnsCom::AddOscSource(TSModul* module, const std::string& address) {
    // Stands before the lock, since it may show the user a message.
    OscConnection* record = GetOrCreateOscEntry(1, address);
    std::lock_guard lock(ensemble->mLock);
    return record && record->AddModule(module);
}

// No message will.
static void ReleaseHeld(const TSModul& module) {
    if (module.mType == ModuleType::kInstrument) module.mpInstr->ReleaseKeysFrom(nullptr, kGuiContext);
    if (module.mType == ModuleType::kButton) module.mpInstr->LetGo(module.mpParamX, TInstr::kNetwork, kGuiContext);
}

bool TEnsCom::RemoveOscSource(TSModul* module, const std::string& address) {
    const auto found = oscAddressMap.find(address);
    {
        std::lock_guard lock(ensemble->mLock);
        if (found == oscAddressMap.end() || !found->second->RemoveModule(module)) return false;
    }
    // Only after the link is gone, or a message could press again behind the release.
    ReleaseHeld(*module);
    return true;
}

void TEnsCom::FindOscConnectionsOfModule(const TSModul* module, std::vector<OscConnection*>& list) const {
    std::copy_if(oscRecords, oscRecords + numOscRecords, std::back_inserter(list),
                 [module](const OscConnection* record) { return record->HasModule(module); });
}

// Not before the module is whole: the sound runs while modules are pasted, and messages would reach it.
void TEnsCom::RegisterOscSource(TSModul* module, OscConnection* record) { readOscSources.emplace_back(module, record); }

void TEnsCom::ConnectReadOscSources(bool undo) {
    for (const auto& [module, record] : readOscSources)
        RunCommand(std::make_unique<ConnectOscSourceCommand>(module, record->GetAddress()),
                   undo ? ensemble->mCommandManager : nullptr);
}

// The root lives on into the next document, and that needs the room for its own addresses.
void TEnsCom::ClearOscConnections() {
    if (TSrcVar* parameter = ensemble->mRoot->mpParamX) delete std::exchange(parameter->oscRecord, nullptr);
    std::lock_guard lock(ensemble->mLock);
    // Map and array are emptied under one lock, since the map's pointers end with the records.
    oscAddressMap.clear();
    while (numOscRecords > 0) delete std::exchange(oscRecords[--numOscRecords], nullptr);
}

// Addresses that nothing follows are remembered, so that the user can choose them.
void TEnsCom::NoteHeardOscAddress(int32_t kind, std::string_view address) {
    // The address is dropped when the queue has no free slot or the slot's buffer is too short.
    // Commit comes last, when both fields are written.
    HeardOscAddress* slot = heardOscAddresses.FreeSlot();
    if (!slot || address.size() > slot->address.kCapacity) return;
    slot->kind = kind;
    slot->address.Set(address);
    heardOscAddresses.Commit();
}

void TEnsCom::LearnHeardOscAddresses() {
    heardOscAddresses.Drain([this](const HeardOscAddress& heard) {
        // Also catches an address that was queued twice: the first one made the record.
        if (oscAddressMap.contains(heard.address.View())) return;
        // Linked addresses count here too. With 101 in the map, one that nothing follows is
        // deleted before the new one comes in, and the total stays 101; if all are followed, the
        // new one is dropped.
        if (oscAddressMap.size() < kMaxLearnedOscAddresses || ForgetOldestOscAddress())
            CreateOscRecord(heard.kind, std::string(heard.address.View()));
    });
}

// Of those that nothing follows; false when there is none.
bool TEnsCom::ForgetOldestOscAddress() {
    OscConnection** const end = oscRecords + numOscRecords;
    OscConnection** const oldest = std::find_if(oscRecords, end, [](const OscConnection* r) { return !r->mCount; });
    if (oldest == end) return false;
    std::lock_guard lock(ensemble->mLock);
    // The key is read from the record, so the map entry has to go before the record does.
    oscAddressMap.erase((*oldest)->GetAddress());
    delete *oldest;
    // Of A, B, C, D without B, C and D move down to 1 and 2 and slot 3 is emptied, which keeps the
    // order of age.
    std::move(oldest + 1, end, oldest);
    oscRecords[--numOscRecords] = nullptr;
    return true;
}

void TEnsCom::ReleaseOscKeys() {
    for (int32_t i = 0; i < numOscRecords; ++i)
        for (int32_t k = 0; k < oscRecords[i]->mCount; ++k) ReleaseHeld(*oscRecords[i]->mModules[k]);
}

void TEnsCom::SetOscSending(bool on) {
    TOSCPortManager* const osc = ensemble->mOscManager;
    if (!osc || osc->IsEnabled() == on) return;
    std::unique_lock noBlock(ensemble->mLock, std::defer_lock);
    // Switching on takes no lock. Switching off goes ahead only if the lock is free at once, and
    // holds it until the return.
    if (on || noBlock.try_lock()) osc->SetEnabled(on);  // else the next tick does it
}

OscTarget* TEnsCom::FindOscTarget(const std::string& identifier) const {
    return ensemble->mOscManager ? ensemble->mOscManager->mTargets.Find(identifier) : nullptr;
}

// ---- Where one parameter's values go

OscTargetList& OscTargetList::Of(TSrcVar& parameter) {
    if (!parameter.oscRecord) {
        // Made under the lock, because the sending methods read this pointer and also run in the
        // audio context.
        std::lock_guard lock(parameter.module->mpEnsemble->mLock);
        parameter.oscRecord = new OscTargetList(&parameter);
    }
    return *parameter.oscRecord;
}

bool OscTargetList::Add(OscTarget* target) {
    if (mCount == kMaxTargets || HasTarget(target)) return false;
    std::lock_guard lock(mParameter->module->mpEnsemble->mLock);
    // Takes the same lock again when the name has changed, so mLock must let its holder lock it
    // twice. The address is up to date before the first value goes to the new target.
    TakeModuleName();
    mTargets[mCount++] = target;
    return true;
}

bool OscTargetList::Remove(const OscTarget* target) {
    if (!HasTarget(target)) return false;
    // Has to run while the target is still in the list, where Tell looks for it.
    EndHeld(target);
    std::lock_guard lock(mParameter->module->mpEnsemble->mLock);
    mCount = static_cast<int32_t>(std::remove(mTargets, mTargets + mCount, target) - mTargets);
    return true;
}

bool OscTargetList::HasTarget(const OscTarget* target) const {
    return std::find(mTargets, mTargets + mCount, target) != mTargets + mCount;
}

// A note, an open gate, or a press on a button that goes on here: they would not hear its end.
void OscTargetList::EndHeld(const OscTarget* target) const {
    const TSModul& module = *mParameter->module;
    const EnsembleLock lock(*module.mpEnsemble, kGuiContext);
    module.mpEnsemble->mSentNotes.EndOsc(*this, target, kGuiContext);
    constexpr float kUp = 0;
    // Only a press that was sent by OSC is ended, with a single 0.
    const bool isHeld = mParameter->IsHeldDown() && mParameter->pressHeardBy & TSrcVar::kToOsc;
    if (isHeld && !GateRelease().SentBy(*module.mppOutPort[0]).empty()) Tell({&kUp, 1}, target, kGuiContext);
}

void OscTargetList::Tell(std::span<const float> values, const OscTarget* target, EventContext ctx) const {
    TOSCPortManager* const manager = mParameter->module->mpEnsemble->mOscManager;
    for (int32_t i = 0; manager && i < mCount; ++i)
        if (!target || target == mTargets[i]) manager->SendFloats(ctx, mTargets[i], mAddress.View(), values);
}

void OscTargetList::TakeModuleName() {
    OscAddressBuffer address;
    address.SetName(mParameter->module->mName.Text());
    if (address.View() == mAddress.View()) return;
    // Comes before the new address is set: the end must go out under the address that the start
    // was sent to.
    EndHeld();
    std::lock_guard lock(mParameter->module->mpEnsemble->mLock);
    mAddress = address;
}

void OscTargetList::Read(TInOut& stream) {
    TEnsemble& ensemble = *mParameter->module->mpEnsemble;
    constexpr int32_t kTextSize = sizeof(int32_t);
    int32_t version = 0;
    stream.ReadInt32(version);
    const int32_t targets = ReadCount(stream, 0, INT32_MAX, kTextSize);
    for (int32_t i = 0; i < targets; ++i) {
        TStr identifier;
        stream.ReadStr(identifier);
        // The text is read even when there is no room for it, or the stream would stand in the
        // wrong place for what follows.
        if (i >= kMaxTargets) continue;
        if (OscTarget* known = ensemble.mEnsCom->FindOscTarget(identifier.Text()))
            Add(known);
        else if (ensemble.mOscManager)
            Add(ensemble.mOscManager->mTargets.Set(identifier.Text(), {}));  // "missing" until the user names its host
        else
            mPending.push_back(identifier);
    }
    if (version < 2) return;
    const int32_t sources = ReadCount(stream, 0, INT32_MAX, 2 * kTextSize);
    bool hasRoom = true;  // the user is told once
    for (int32_t i = 0; i < sources; ++i) {
        TStr address;
        int32_t kind = 1;
        stream.ReadStr(address).ReadInt32(kind);
        OscConnection* record = hasRoom ? ensemble.mEnsCom->GetOrCreateOscEntry(kind, address.Text()) : nullptr;
        // After the first null no more records are asked for, but the rest is still read. The
        // links themselves are left to ConnectReadOscSources.
        hasRoom = record;
        if (record) ensemble.mEnsCom->RegisterOscSource(mParameter->module, record);
    }
}

void OscTargetList::Write(TInOut& stream) const {
    constexpr int32_t kVersion = 2;
    const TSModul* module = mParameter->module;
    // The order is that of Read. Pending names are counted and written along with the known
    // targets, so saving without a port manager loses none. mAddress isn't written, as it comes
    // from the module's name.
    stream.WriteInt32(kVersion).WriteInt32(mCount + static_cast<int32_t>(mPending.size()));
    for (int32_t i = 0; i < mCount; ++i) stream.WriteStr(mTargets[i]->GetIdentifier());
    for (const TStr& identifier : mPending) stream.WriteStr(identifier);
    std::vector<OscConnection*> sources;
    module->mpEnsemble->mEnsCom->FindOscConnectionsOfModule(module, sources);
    stream.WriteInt32(static_cast<int32_t>(sources.size()));
    for (const OscConnection* source : sources) stream.WriteStr(source->mAddress).WriteInt32(source->mKind);
}

// ---- What a parameter tells its targets

OscSendValues::OscSendValues(const TSModul& sender) : count(std::min<int32_t>(sender.mNumInPorts, std::size(values))) {
    // Without runtime memory the values stay 0 but keep their count. 12 inputs give 10 values, 3
    // give 3.
    for (int32_t i = 0; i < count && sender.mpMem && sender.mpMem->mpState; ++i) values[i] = *sender.mpMem->Word(i);
}

static void SendToTargets(const TSrcVar& parameter, std::span<const float> values, double offset, EventContext ctx,
                          bool answers = true) {
    const OscTargetList* list = parameter.oscRecord;
    TOSCPortManager* manager = parameter.module->mpEnsemble->mOscManager;
    if (!list || !manager || !manager->IsRunning()) return;
    for (int32_t i = 0; i < list->mCount; ++i)
        if (answers || !manager->IsAnswering(*list->mTargets[i]))
            manager->SendFloats(ctx, list->mTargets[i], list->mAddress.View(), values, offset);
}

// Two knobs that follow each other would never come to rest if each sent back what it hears. What else the message has
// moved tells its sender.
void TSrcVar::SendToOscTargets(float x, EventContext ctx) {
    // True only in the audio context, and then just the targets that the manager is answering are
    // left out; a change from elsewhere goes to all.
    const bool isTold = ctx == kAudioContext && module->mpEnsemble->mEnsCom->toldParameter == this;
    SendToTargets(*this, {&x, 1}, 0, ctx, !isTold);
}

void TSrcVar::SendTripleToOscTargets(float a, float b, float c, EventContext ctx) {
    const float values[] = {a, b, c};
    SendToTargets(*this, values, 0, ctx);
}

// Its time tag names the sample that is being computed.
void TSrcVar::SendListToOscTargets(int32_t count, const float* values, EventContext ctx) {
    const TEnsemble& ensemble = *module->mpEnsemble;
    if (ensemble.mReplayDepth && ensemble.mOscManager && !ensemble.mOscManager->IsEnabled()) return;  // nothing ends
    // As an offset in seconds: sample 24000 at a rate of 48000 gives 0.5. Outside the audio
    // context it is 0.
    const double sample = ctx == kAudioContext ? ensemble.mAudioEngine->mSampleIndex : 0;
    SendToTargets(*this, {values, values + count}, sample / ensemble.mSampleRate, ctx);
}
