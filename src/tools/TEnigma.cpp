/*
 * Deciphers by XOR with key bytes from a feedback shift register. Begin sets the register and a
 * step counter; bytes must then pass in stream order, since each one moves both on.
 */
#include "tools/TEnigma.h"

#include <bit>

namespace {

constexpr uint32_t kCounterMask = 0x5A31C96E;
constexpr uint32_t kSeedMask = 0xC3D2E1F0;
constexpr uint32_t kFeedbackTaps = 0x80200003;
constexpr uint32_t kStepLimit = 1'000'000;
constexpr uint8_t kKeyBits[] = {1, 4, 9, 13, 18, 22, 27, 30};

}  // namespace

void TEnigma::Begin(uint32_t counterWord, uint32_t seedWord, bool reverseSeed) {
    mCounter = counterWord ^ kCounterMask;
    const uint32_t seed = seedWord ^ kSeedMask;
    mState = reverseSeed ? seed : __builtin_bswap32(seed);
}

uint8_t TEnigma::NextKey() {
    // Past the limit both restart at 0, whatever the seed was.
    if (++mCounter > kStepLimit) mState = mCounter = 0;
    const uint32_t feedback = ~std::popcount(mState & kFeedbackTaps) & 1;  // inverted, so that 0 doesn't stay 0
    mState = mState << 1 | feedback;
    uint32_t key = 0;
    // The first listed bit ends up highest: bit 1 of the state becomes bit 7 of the key.
    for (const uint8_t bit : kKeyBits) key = key << 1 | (mState >> bit & 1);
    return static_cast<uint8_t>(key);
}

void TEnigma::Decipher(void* bytes, int64_t count) {
    if (!mActive) return;
    auto* byte = static_cast<uint8_t*>(bytes);
    for (int64_t i = 0; i < count; ++i) byte[i] ^= NextKey();
}
