/*
 * Converts between double and the ten-byte extended float by shifting and scaling, without needing
 * such a type on the machine.
 */
#include "media/files/ExtendedFloat.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kBias = 16383;

}  // namespace

// Sign and exponent in two bytes, then 64 bits of mantissa, the first worth 1.
double DecodeExtended(const uint8_t* bytes) {
    const int exponent = (bytes[0] & 0x7F) << 8 | bytes[1];
    uint64_t mantissa = 0;
    for (int i = 2; i < kExtendedSize; ++i) mantissa = mantissa << 8 | bytes[i];
    // For 44100 the exponent is 0x400E, 15 above the bias, and the mantissa 44100 * 2^48; scaling
    // by 2^(15 - 63) gives 44100 again.
    const double value = std::ldexp(static_cast<double>(mantissa), exponent - kBias - 63);
    return bytes[0] & 0x80 ? -value : value;
}

void EncodeExtended(double value, uint8_t* bytes) {
    std::fill(bytes, bytes + kExtendedSize, uint8_t{0});
    // Zero is ten zero bytes; the steps below would give it an exponent of 16382.
    if (value == 0) return;
    int exponent;
    const double fraction = std::frexp(std::fabs(value), &exponent);  // 0.5 up to 1
    // The stored mantissa starts at 1, not 0.5, so the exponent is one less: 44100 is 0.67 * 2^16
    // and stores 15 + 16383.
    const int stored = exponent - 1 + kBias;
    auto mantissa = static_cast<uint64_t>(std::ldexp(fraction, 64));
    bytes[0] = static_cast<uint8_t>(stored >> 8 | (value < 0 ? 0x80 : 0));
    bytes[1] = static_cast<uint8_t>(stored);
    for (int i = kExtendedSize - 1; i > 1; --i, mantissa >>= 8) bytes[i] = static_cast<uint8_t>(mantissa);
}
