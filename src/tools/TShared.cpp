/*
 * Keeps the slots of a subject and invokes them one by one. A slot may be removed by the very call
 * it makes, so whoever invokes one holds a shared reference until the call is over.
 */
#include "tools/TShared.h"

#include <algorithm>

void TNotified::Detach(TShared* subject) {
    if (subject) subject->RemoveClient(this);
}

void TShared::AddClient(std::unique_ptr<TSlot> slot, bool notify) {
    mClients.push_back(std::move(slot));
    const std::shared_ptr<TSlot> added = mClients.back();
    if (notify) NotifyClient(added.get());
}

void TShared::RemoveClient(const TNotified* client) {
    // Takes out the first slot of this client; a second one stays until the next call.
    const auto found = std::find_if(mClients.begin(), mClients.end(),
                                    [client](const auto& slot) { return slot->GetTarget() == client; });
    if (found != mClients.end()) mClients.erase(found);
}

void TShared::NotifyClient(TSlot* slot) {
    mCurrentSlot = slot;
    slot->Invoke();
    mCurrentSlot = nullptr;
}

void TShared::NotifyAllExcept(const TNotified* client) {
    // Walks a copy, so clients that come during the round aren't told in it, and changes to
    // mClients don't upset the loop. Those that left meanwhile are still in the copy, hence the
    // search for each slot.
    const auto clients = mClients;
    for (const auto& slot : clients) {
        const bool left = std::find(mClients.begin(), mClients.end(), slot) == mClients.end();
        if (!left && slot->GetTarget() != client) NotifyClient(slot.get());
    }
}

TSlot* TShared::FindSlot(const TNotified* client) const {
    for (const auto& slot : mClients) {
        if (slot->GetTarget() == client) return slot.get();
    }
    return nullptr;
}
