#pragma once
#include <atomic>
#include <bit>
#include <cstdint>
#include <vector>

// Hands items from one thread to another without a lock. Both work on the slots in place, and one slot stays empty.
template <class T>
class OscRing {
public:
    explicit OscRing(uint32_t capacity) : mSlots(std::bit_ceil(capacity)), mMask(std::bit_ceil(capacity) - 1) {}

    // The producer fills the free slot, null when the ring is full, and commits it.
    T* FreeSlot() { return Waiting() == mMask ? nullptr : &mSlots[mWrite.load(std::memory_order_relaxed)]; }
    void Commit() { Advance(mWrite); }

    // The consumer reads the front while something waits, and pops it.
    uint32_t Waiting() const {
        return (mWrite.load(std::memory_order_acquire) - mRead.load(std::memory_order_acquire)) & mMask;
    }
    T& Front() { return mSlots[mRead.load(std::memory_order_relaxed)]; }
    void Pop() { Advance(mRead); }

    // Pops what waits now, and not what comes meanwhile.
    template <class Take>
    void Drain(Take take) {
        for (uint32_t n = Waiting(); n > 0; --n, Pop()) take(Front());
    }

private:
    void Advance(std::atomic<uint32_t>& index) {
        index.store((index.load(std::memory_order_relaxed) + 1) & mMask, std::memory_order_release);
    }

    std::vector<T> mSlots;
    const uint32_t mMask;
    std::atomic<uint32_t> mRead{0}, mWrite{0};
};
