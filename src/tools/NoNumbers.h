#pragma once

#include <emmintrin.h>

#include <bit>
#include <cstddef>
#include <cstdint>

// Sets to 0 what arithmetic makes of impossible sums: infinity, and what is no number. The words, a multiple of four at
// an address that is one of 16, may also be integers: hardly any looks like that. True when there was something.
inline bool ClearNoNumbers(uint32_t* words, size_t count) {
    const __m128i shape = _mm_set1_epi32(0x7FBFFFFF), infinity = _mm_set1_epi32(0x7F800000);
    bool found = false;
    for (size_t i = 0; i < count; i += 4) {
        const __m128i four = _mm_load_si128(reinterpret_cast<const __m128i*>(words + i));
        const int which = _mm_movemask_ps(_mm_castsi128_ps(_mm_cmpeq_epi32(_mm_and_si128(four, shape), infinity)));
        if (!which) continue;
        for (int k = 0; k < 4; ++k)  // others may be writing their neighbours
            if (which >> k & 1) words[i + k] = 0;
        found = true;
    }
    return found;
}

// Of floats alone, any number of them at any address.
inline void ClearNoNumbers(float* samples, int32_t count) {
    constexpr uint32_t kExponent = 0x7F800000;
    const __m128i exponent = _mm_set1_epi32(kExponent);
    int32_t i = 0;
    const auto clear = [&](int32_t end) {
        for (; i < end; ++i)
            if ((std::bit_cast<uint32_t>(samples[i]) & kExponent) == kExponent) samples[i] = 0;
    };
    while (i + 4 <= count) {
        const __m128i four = _mm_loadu_si128(reinterpret_cast<const __m128i*>(samples + i));
        if (_mm_movemask_epi8(_mm_cmpeq_epi32(_mm_and_si128(four, exponent), exponent)))
            clear(i + 4);
        else
            i += 4;
    }
    clear(count);
}
