/*
 * Draws numbers from one shared state, which each draw multiplies and reduces modulo a prime; a
 * state of 1 counts as unseeded.
 */
#include "dsp/kernels/grains/Jitter.h"

#include <atomic>
#include <ctime>

static constexpr uint32_t kRandomModulus = 2147483647;
static std::atomic<uint32_t> sRandomState = 1;

static uint32_t NextRandom() {
    const auto next =
        static_cast<uint32_t>(uint64_t{sRandomState.load(std::memory_order_relaxed)} * 16807 % kRandomModulus);
    sRandomState.store(next, std::memory_order_relaxed);
    return next;
}

void SeedRandom(uint32_t seed) { sRandomState = seed; }

void SeedRandomOnce() {
    if (sRandomState == 1) SeedRandom(1 + static_cast<uint32_t>(std::time(nullptr) % (kRandomModulus - 1)));
}

float RandomBipolar(float range) { return range * 2 * static_cast<float>(NextRandom() * 0x1p-31) - range; }

// Two draws below 2^31 add up to less than 2^32, so the sum can't overflow.
double RandomUnit() { return (NextRandom() + NextRandom()) * 0x1p-32; }

// With n = 3, the numbers 0 to 4 become -2 to 2, then halves of range.
float RandomSteps(float range, int32_t n) {
    if (n <= 1) return 0;
    const int32_t step = static_cast<int32_t>((2 * n - 1) * RandomUnit()) - (n - 1);
    return static_cast<float>(step) * range / static_cast<float>(n - 1);
}
