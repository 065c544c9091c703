/*
 * Keeps an instrument's registers of sends and receives, and finds sends by name. Both registers
 * are filled from a walk through the module tree or one module at a time, and adding a module that
 * is registered already changes nothing. Sends are keyed by the id in their parameters, and one
 * with an empty or taken name is renamed on entry. Receives sit in a plain list and are offered
 * the registered sends as entries.
 */
#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ICtrlData.h"

namespace {

template <class Operation>
void ForEachBelow(TSModul* module, int32_t type, const Operation& operation) {
    // The walk includes the module itself but does not enter nested instruments. Only children are
    // tested for that, so mModule may be an instrument.
    if (module->mType == type) operation(module);
    for (int32_t i = 0; i < module->mNumChildren; ++i)
        if (module->mppChild[i]->mType != ModuleType::kInstrument) ForEachBelow(module->mppChild[i], type, operation);
}

}  // namespace

bool TInstr::IsSendRegistered(const TSModul* send) const {
    const auto found = mSendMap.find(send->mpParamX->sendId);
    return found != mSendMap.end() && found->second == send;
}

bool TInstr::SendNameExists(const std::string& name) const {
    return std::any_of(mSendMap.begin(), mSendMap.end(),
                       [&](auto& entry) { return entry.second->mName.Text() == name; });
}

std::string TInstr::NewSendName(const std::string& base) const {
    const std::string first = base.empty() ? "New Send" : base;
    std::string name = first;
    // With "Delay" and "Delay 1" taken, a base of "Delay" gives "Delay 2".
    for (int32_t n = 1; SendNameExists(name); ++n) name = first + " " + std::to_string(n);
    return name;
}

void TInstr::AddSend(TSModul* send) {
    if (IsSendRegistered(send)) return;
    // Must come before the send enters the map, or it would meet its own name there and be
    // renamed.
    if (send->mName.IsEmpty() || SendNameExists(send->mName.Text())) send->SetName(NewSendName(send->mName.Text()));
    int32_t& id = send->mpParamX->sendId;
    if (id <= 0) id = ++mLastSendId;
    mSendMap.try_emplace(id, send);
}

void TInstr::RemoveSend(TSModul* send) {
    if (IsSendRegistered(send)) mSendMap.erase(send->mpParamX->sendId);
}

TSModul* TInstr::FindSendByName(const std::string& name, const TSModul* after) const {
    if (name == "None" || name == "Off") return nullptr;
    const auto hasName = [&](const auto& entry) { return entry.second->mName.Text() == name; };
    // Starts behind the given send's id and wraps around, so repeated calls step through sends of
    // equal name: if ids 1 and 3 match, 1 leads to 3 and 3 back to 1.
    const auto start = after ? mSendMap.upper_bound(after->mpParamX->sendId) : mSendMap.begin();
    auto found = std::find_if(start, mSendMap.end(), hasName);
    if (found == mSendMap.end()) found = std::find_if(mSendMap.begin(), start, hasName);
    // If the second search fails, found equals start, which can be an entry of another name; hence
    // the second test.
    return found != mSendMap.end() && hasName(*found) ? found->second : nullptr;
}

void TInstr::RegisterSendsBelow(TSModul* module) {
    ForEachBelow(module, ModuleType::kSend, [this](TSModul* send) { AddSend(send); });
}

void TInstr::RebuildSendList() {
    mSendMap.clear();
    RegisterSendsBelow(mModule);
}

bool TInstr::IsReceiveRegistered(const TSModul* receive) const {
    return std::find(mReceives.begin(), mReceives.end(), receive) != mReceives.end();
}

void TInstr::AddReceive(TSModul* receive) {
    if (IsReceiveRegistered(receive)) return;
    if (receive->mSendName.empty()) receive->mSendName = "Off";
    mReceives.push_back(receive);
}

void TInstr::RemoveReceive(TSModul* receive) {
    mReceives.erase(std::remove(mReceives.begin(), mReceives.end(), receive), mReceives.end());
}

void TInstr::RegisterReceivesBelow(TSModul* module) {
    ForEachBelow(module, ModuleType::kReceive, [this](TSModul* receive) { AddReceive(receive); });
}

void TInstr::RebuildReceiveList() {
    mReceives.clear();
    RegisterReceivesBelow(mModule);
}

void TInstr::OfferSendsToReceive(TSModul* receive) {
    if (mStreamMode == kReading || !IsReceiveRegistered(receive)) return;
    int32_t index = 0;
    // The index has no gaps although the ids may: ids 1 and 4 get 0 and 1.
    for (const auto& [id, send] : mSendMap) receive->AddReceiveEntry(send, index++, id);
}

void TInstr::RefreshReceiveViews() {
    for (TSModul* receive : mReceives) {
        if (!receive->mpCtrlData) continue;
        for (int32_t panel : {1, 2}) receive->mpCtrlData->GetViewData(panel)->Update(CtrlViewData::kEverything);
    }
}
