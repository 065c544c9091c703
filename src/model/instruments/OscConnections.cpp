#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"
#include "tools/TInOut.h"
#include "tools/TMessageText.h"

OscTargetSource gOscTargets;

// ---- One address and the modules that follow it

bool OscConnection::AddModule(TSModul* module) {
    if (HasModule(module)) return true;
    if (mCount == kMaxModules) return false;
    mModules[mCount++] = module;
    return true;
}

void OscConnection::RemoveModule(const TSModul* module) {
    mCount = static_cast<int32_t>(std::remove(mModules, mModules + mCount, module) - mModules);
}

bool OscConnection::HasModule(const TSModul* module) const {
    return std::find(mModules, mModules + mCount, module) != mModules + mCount;
}

// ---- All addresses

OscConnection* TEnsCom::CreateOscRecord(int32_t kind, const std::string& address) {
    if (numOscRecords == kMaxOscRecords) return nullptr;
    return oscRecords[numOscRecords++] = new OscConnection(kind, address);
}

// Null when there are too many.
OscConnection* TEnsCom::FindOrCreateOscRecord(int32_t kind, const std::string& address) {
    std::lock_guard lock(oscLock);
    const auto found = oscAddressMap.find(address);
    if (found != oscAddressMap.end()) return found->second;
    OscConnection* record = CreateOscRecord(kind, address);
    if (record) oscAddressMap[address] = record;
    return record;
}

OscConnection* TEnsCom::GetOrCreateOscEntry(int32_t kind, const std::string& address) {
    OscConnection* record = FindOrCreateOscRecord(kind, address);
    if (!record) ShowTextMessageOk("Too many OSC connections (max. 128)");
    return record;
}

void TEnsCom::AddOscSource(TSModul* module, const std::string& address) {
    OscConnection* record = GetOrCreateOscEntry(1, address);
    if (!record) return;
    std::lock_guard lock(oscLock);
    record->AddModule(module);
}

void TEnsCom::RemoveOscSource(TSModul* module, const std::string& address) {
    std::lock_guard lock(oscLock);
    if (const auto found = oscAddressMap.find(address); found != oscAddressMap.end())
        found->second->RemoveModule(module);
}

void TEnsCom::FindOscConnectionsOfModule(const TSModul* module, std::vector<OscConnection*>& list) const {
    std::copy_if(oscRecords, oscRecords + numOscRecords, std::back_inserter(list),
                 [module](const OscConnection* record) { return record->HasModule(module); });
}

// ---- Where one parameter's values go

void OscTargetList::Add(OscTarget* target) {
    if (mCount < kMaxTargets && !HasTarget(target)) mTargets[mCount++] = target;
}

void OscTargetList::Remove(const OscTarget* target) {
    mCount = static_cast<int32_t>(std::remove(mTargets, mTargets + mCount, target) - mTargets);
    if (mCount == 0) mActive = false;
}

bool OscTargetList::HasTarget(const OscTarget* target) const {
    return std::find(mTargets, mTargets + mCount, target) != mTargets + mCount;
}

void OscTargetList::Read(TInOut& stream) {
    TEnsemble* ensemble = mParameter->module->mpEnsemble;
    constexpr int32_t kTextSize = sizeof(int32_t);
    int32_t version = 0;
    stream.ReadInt32(version);
    const int32_t targets = ReadCount(stream, 0, INT32_MAX, kTextSize);
    for (int32_t i = 0; i < targets; ++i) {
        TStr identifier;
        stream.ReadStr(identifier);
        if (i >= kMaxTargets) continue;
        OscTarget* target = gOscTargets.find ? gOscTargets.find(ensemble, identifier) : nullptr;
        if (target)
            Add(target);
        else
            mPending.push_back(identifier);
    }
    if (version < 2) return;
    const int32_t sources = ReadCount(stream, 0, INT32_MAX, 2 * kTextSize);
    bool tooMany = false;
    for (int32_t i = 0; i < sources; ++i) {
        TStr address;
        int32_t kind = 1;
        stream.ReadStr(address).ReadInt32(kind);
        tooMany = tooMany || !ensemble->mEnsCom->FollowOscAddress(mParameter->module, kind, address.Text());
    }
    if (tooMany) ShowTextMessageOk("Too many OSC connections (max. 128)");
}

void OscTargetList::Write(TInOut& stream) const {
    constexpr int32_t kVersion = 2;
    const TSModul* module = mParameter->module;
    stream.WriteInt32(kVersion).WriteInt32(mCount + static_cast<int32_t>(mPending.size()));
    for (int32_t i = 0; i < mCount; ++i) stream.WriteStr(gOscTargets.identifier(mTargets[i]));
    for (const TStr& identifier : mPending) stream.WriteStr(identifier);
    std::vector<OscConnection*> sources;
    module->mpEnsemble->mEnsCom->FindOscConnectionsOfModule(module, sources);
    stream.WriteInt32(static_cast<int32_t>(sources.size()));
    for (const OscConnection* source : sources) stream.WriteStr(source->mAddress).WriteInt32(source->mKind);
}

// False when there are too many addresses.
bool TEnsCom::FollowOscAddress(TSModul* module, int32_t kind, const std::string& address) {
    OscConnection* record = FindOrCreateOscRecord(kind, address);
    if (!record) return false;
    std::lock_guard lock(oscLock);
    record->AddModule(module);
    return true;
}

// ---- What a parameter tells its targets

static void Send(const TSrcVar& parameter, const float* values, int32_t count, EventContext ctx) {
    if (!parameter.oscRecord || !gOscTargets.send) return;
    for (int32_t i = 0; i < parameter.oscRecord->mCount; ++i)
        gOscTargets.send(parameter.oscRecord->mTargets[i], parameter, values, count, ctx);
}

void TSrcVar::SendToOscTargets(float value, int32_t ctx) { Send(*this, &value, 1, static_cast<EventContext>(ctx)); }

void TSrcVar::SendTripleToOscTargets(float a, float b, float c, int32_t ctx) {
    const float values[] = {a, b, c};
    Send(*this, values, 3, static_cast<EventContext>(ctx));
}

void TSrcVar::SendListToOscTargets(int32_t count, const float* values, int32_t ctx) {
    Send(*this, values, count, static_cast<EventContext>(ctx));
}
