#pragma once

#include <cstddef>
#include <cstdint>

// Infinity and what is no number, in words that may be integers or floats.
constexpr bool MayBeNoNumber(uint32_t word) { return (word & 0x7F800000) == 0x7F800000; }  // -1 may, too

// Sets to 0 what arithmetic makes of impossible sums, which hardly any integer equals, and everything like the example.
inline void ClearNoNumbers(uint32_t* words, size_t count, uint32_t example = 0x7F800000) {
    for (size_t i = 0; i < count; ++i)
        if ((words[i] & 0x7FBFFFFF) == 0x7F800000 || words[i] == example) words[i] = 0;
}
