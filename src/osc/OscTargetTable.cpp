/*
 * Keeps peers in a list that only grows, linked by atomic pointers so that other threads can walk
 * it. Set creates or revives a record and notifies the listeners. SetHost goes through it at once,
 * and again through FinishLookUps when a name had to be looked up in the background. Deactivate
 * clears a record but leaves it linked.
 */
#include "osc/OscTargetTable.h"

#include <algorithm>
#include <thread>

OscPlace OscTarget::GetPlace() const {
    // Loaded once, so that the check and the text use the same address.
    const OscNetAddress address = mAddress;
    return mEntered.IsKnown() || !address.IsUsable() ? mEntered : OscPlace{address.ToText(), address.port};
}

std::string OscTargetTable::CleanIdentifier(std::string_view text) {
    // Identifiers that differ only after 233 characters share one record.
    std::string identifier(text.substr(0, kMaxIdentifier));
    std::replace(identifier.begin(), identifier.end(), '|', '_');
    return identifier;
}

OscTarget* OscTargetTable::FindRecord(const std::string& identifier) const {
    OscTarget* target = mpFirst;
    while (target && target->mIdentifier != identifier) target = target->mpNext;
    return target;
}

OscTarget* OscTargetTable::Find(std::string_view identifier) const {
    OscTarget* target = FindRecord(CleanIdentifier(identifier));
    return target && target->IsActive() ? target : nullptr;
}

// A peer that was deleted gets its old record back, and with it the links that still point there.
OscTarget* OscTargetTable::Set(std::string_view identifier, const OscNetAddress& address) {
    const std::string clean = CleanIdentifier(identifier);
    OscTarget* target = FindRecord(clean);
    if (!target) {
        std::atomic<OscTarget*>& end = mRecords.empty() ? mpFirst : mRecords.back().mpNext;
        // The record is fully built before the link shows it to other threads, and std::list never
        // moves it.
        end = target = &mRecords.emplace_back(clean);
    }
    target->mLookUp = {};
    // An answer from the same address keeps the name that the user entered.
    if (target->GetAddress() != address) target->mEntered = {};
    target->mAddress = address;
    target->mActive = true;
    mChangeListeners.Notify(*this);
    return target;
}

void OscTargetTable::SetHost(std::string_view identifier, const std::string& host, int32_t port) {
    const auto resolve = [host, port] {
        OscNetAddress address;
        address.Resolve(host, port);
        return address;
    };
    const bool isKnown = !OscNetAddress::NeedsLookUp(host);
    OscTarget* const target = Set(identifier, isKnown ? resolve() : OscNetAddress());
    // Comes after Set, which may clear it.
    target->mEntered = {host, port};
    if (isKnown) return;
    // Nobody ever waits for this thread, not even at the end of the program.
    std::packaged_task<OscNetAddress()> lookUp(resolve);
    // Dropping a packaged_task's future doesn't block, so a newer Set can abandon a slow look-up.
    target->mLookUp = lookUp.get_future();
    std::thread(std::move(lookUp)).detach();
}

void OscTargetTable::FinishLookUps() {
    for (OscTarget& target : mRecords) {
        if (!target.mLookUp.valid() || target.mLookUp.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
            continue;
        // Saved first, because Set clears it when the address changes.
        const OscPlace entered = target.mEntered;
        Set(target.mIdentifier, target.mLookUp.get())->mEntered = entered;
    }
}

void OscTargetTable::Deactivate(std::string_view identifier) {
    OscTarget* target = Find(identifier);
    if (!target) return;
    // Otherwise FinishLookUps would make the deleted peer active again.
    target->mLookUp = {};
    target->mActive = false;
    target->mEntered = {};
    target->mAddress = OscNetAddress();
}

std::vector<OscTarget*> OscTargetTable::CollectActive() const {
    std::vector<OscTarget*> targets;
    ForEachActive([&](OscTarget* target) { targets.push_back(target); });
    return targets;
}
