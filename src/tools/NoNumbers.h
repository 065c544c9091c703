#pragma once

#include <emmintrin.h>

#include <bit>
#include <cstddef>
#include <cstdint>

// Sets to 0 what arithmetic makes of impossible sums: infinity, and what is no number. The words, a multiple of four at
// an address that is one of 16, may also be integers: hardly any looks like that. True when there was something.
inline bool ClearNoNumbers(uint32_t* words, size_t count) {
    constexpr int kShape = 0x7FBFFFFF, kInfinity = 0x7F800000;
    __m128i found = _mm_setzero_si128();
    for (size_t i = 0; i < count; i += 4) {
        const __m128i four = _mm_load_si128(reinterpret_cast<const __m128i*>(words + i));
        found |= _mm_cmpeq_epi32(four & _mm_set1_epi32(kShape), _mm_set1_epi32(kInfinity));
    }
    if (!_mm_movemask_epi8(found)) return false;
    for (size_t i = 0; i < count; ++i)  // others may be writing their neighbours
        if ((words[i] & kShape) == kInfinity) words[i] = 0;
    return true;
}

// Of sound that may come back: also what a feedback has made more than a million times too loud. It would go on at full
// level for a minute after the feedback is turned down.
inline void ClearRunaways(float* samples, int32_t count) {
    constexpr int kExponent = 0x7F800000, kLoudest = 0x49000000;  // of less than 2^20
    __m128i found = _mm_setzero_si128();
    int32_t i = 0;
    for (; i + 4 <= count; i += 4) {
        const __m128i four = _mm_loadu_si128(reinterpret_cast<const __m128i*>(samples + i));
        found |= _mm_cmpgt_epi32(four & _mm_set1_epi32(kExponent), _mm_set1_epi32(kLoudest));
    }
    if (_mm_movemask_epi8(found)) i = 0;
    for (; i < count; ++i)
        if ((std::bit_cast<int>(samples[i]) & kExponent) > kLoudest) samples[i] = 0;
}
