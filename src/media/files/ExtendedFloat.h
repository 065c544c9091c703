#pragma once

#include <cstdint>

// The 80-bit floats, big-endian, in which AIFF files give their sample rate.
constexpr int32_t kExtendedSize = 10;

double DecodeExtended(const uint8_t* bytes);
void EncodeExtended(double value, uint8_t* bytes);
