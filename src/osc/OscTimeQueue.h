#pragma once
#include <memory>
#include <vector>

#include "osc/OscPacket.h"

// Received packets until their time has come; those of one time in the order of their arrival. It neither allocates nor
// frees while it is used.
class OscTimeQueue {
public:
    explicit OscTimeQueue(size_t capacity) : mCapacity(capacity) { mEntries.reserve(capacity); }

    // A full queue gives the latest packet back, so that those of a far future never keep others out.
    std::unique_ptr<OscPacket> Push(std::unique_ptr<OscPacket> packet);
    std::unique_ptr<OscPacket> PopDue(OscTimeTag now);
    bool IsEmpty() const { return mEntries.empty(); }
    bool IsFull() const { return mEntries.size() >= mCapacity; }
    bool IsDue(OscTimeTag now) const { return !IsEmpty() && mEntries.front().time <= now; }

private:
    struct Entry {
        OscTimeTag time;
        uint64_t arrival;
        std::unique_ptr<OscPacket> packet;
    };
    static bool IsLater(const Entry& a, const Entry& b) {
        return a.time != b.time ? a.time > b.time : a.arrival > b.arrival;
    }

    std::vector<Entry> mEntries;  // a heap, the earliest first
    size_t mCapacity;
    uint64_t mArrivals = 0;
};
