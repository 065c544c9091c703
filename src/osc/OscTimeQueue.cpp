/*
 * Orders packets by time, then arrival, in a heap within a fixed capacity. Push returns whichever
 * packet finds no room, and PopDue takes the earliest once its time has come.
 */
#include "osc/OscTimeQueue.h"

#include <utility>

std::unique_ptr<OscPacket> OscTimeQueue::Push(std::unique_ptr<OscPacket> packet) {
    Entry entry{packet->GetTimeTag(), mArrivals++, std::move(packet)};
    if (mEntries.size() < mCapacity) {
        mEntries.push_back(std::move(entry));
        std::push_heap(mEntries.begin(), mEntries.end(), IsLater);
        return nullptr;
    }
    // The latest entry is always a leaf: with a capacity of 8, these are 4 to 7.
    const auto leaves = mEntries.begin() + static_cast<ptrdiff_t>(mCapacity / 2);
    const auto latest = std::min_element(leaves, mEntries.end(), IsLater);
    if (IsLater(*latest, entry)) {
        std::swap(*latest, entry);
        // A changed leaf can only be out of order with its ancestors.
        std::push_heap(mEntries.begin(), latest + 1, IsLater);
    }
    return std::move(entry.packet);
}

std::unique_ptr<OscPacket> OscTimeQueue::PopDue(OscTimeTag now) {
    if (!IsDue(now)) return nullptr;
    std::pop_heap(mEntries.begin(), mEntries.end(), IsLater);
    std::unique_ptr<OscPacket> packet = std::move(mEntries.back().packet);
    mEntries.pop_back();
    return packet;
}
