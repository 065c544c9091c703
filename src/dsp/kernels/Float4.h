#pragma once

#include <emmintrin.h>

#include <algorithm>
#include <cmath>

// Four voices at once. Every function here also takes single floats, so that a sound is written once for both.
struct Float4 {
    __m128 v;

    Float4() = default;
    Float4(__m128 x) : v(x) {}
    Float4(float x) : v(_mm_set1_ps(x)) {}

    Float4& operator+=(Float4 b) { return *this = _mm_add_ps(v, b.v); }
    Float4& operator-=(Float4 b) { return *this = _mm_sub_ps(v, b.v); }
    Float4& operator*=(Float4 b) { return *this = _mm_mul_ps(v, b.v); }
    friend Float4 operator+(Float4 a, Float4 b) { return _mm_add_ps(a.v, b.v); }
    friend Float4 operator-(Float4 a, Float4 b) { return _mm_sub_ps(a.v, b.v); }
    friend Float4 operator*(Float4 a, Float4 b) { return _mm_mul_ps(a.v, b.v); }
    friend Float4 operator/(Float4 a, Float4 b) { return _mm_div_ps(a.v, b.v); }
    friend Float4 operator-(Float4 a) { return _mm_xor_ps(a.v, _mm_set1_ps(-0.0f)); }
};

// The answer of a comparison, one per lane.
struct Mask4 {
    __m128 v;
    Mask4(__m128 x) : v(x) {}
    friend Mask4 operator&&(Mask4 a, Mask4 b) { return _mm_and_ps(a.v, b.v); }
    friend Mask4 operator||(Mask4 a, Mask4 b) { return _mm_or_ps(a.v, b.v); }
    friend Mask4 operator!(Mask4 a) { return _mm_xor_ps(a.v, _mm_castsi128_ps(_mm_set1_epi32(-1))); }
};
inline Mask4 operator<(Float4 a, Float4 b) { return _mm_cmplt_ps(a.v, b.v); }
inline Mask4 operator<=(Float4 a, Float4 b) { return _mm_cmple_ps(a.v, b.v); }
inline Mask4 operator>(Float4 a, Float4 b) { return _mm_cmpgt_ps(a.v, b.v); }
inline Mask4 operator>=(Float4 a, Float4 b) { return _mm_cmpge_ps(a.v, b.v); }
inline Mask4 operator==(Float4 a, Float4 b) { return _mm_cmpeq_ps(a.v, b.v); }
inline Mask4 operator!=(Float4 a, Float4 b) { return _mm_cmpneq_ps(a.v, b.v); }

inline bool Any(Mask4 m) { return _mm_movemask_ps(m.v) != 0; }
inline bool All(Mask4 m) { return _mm_movemask_ps(m.v) == 15; }
inline bool Any(bool m) { return m; }
inline bool All(bool m) { return m; }

inline Float4 Select(Mask4 m, Float4 yes, Float4 no) {
    return _mm_or_ps(_mm_and_ps(m.v, yes.v), _mm_andnot_ps(m.v, no.v));
}
inline float Select(bool m, float yes, float no) { return m ? yes : no; }

// x where the mask holds, else 0.
inline Float4 KeepIf(Mask4 m, Float4 x) { return _mm_and_ps(m.v, x.v); }
inline float KeepIf(bool m, float x) { return m ? x : 0.0f; }

// As the processor does: the second one when either is not a number.
inline Float4 Min(Float4 a, Float4 b) { return _mm_min_ps(a.v, b.v); }
inline Float4 Max(Float4 a, Float4 b) { return _mm_max_ps(a.v, b.v); }
inline float Min(float a, float b) { return a < b ? a : b; }
inline float Max(float a, float b) { return a > b ? a : b; }

inline Float4 Abs(Float4 x) { return _mm_andnot_ps(_mm_set1_ps(-0.0f), x.v); }
inline float Abs(float x) { return std::fabs(x); }

// x with the sign of s.
inline Float4 CopySign(Float4 x, Float4 s) {
    const __m128 sign = _mm_set1_ps(-0.0f);
    return _mm_or_ps(_mm_andnot_ps(sign, x.v), _mm_and_ps(sign, s.v));
}
inline float CopySign(float x, float s) { return std::copysign(x, s); }

inline Float4 Sqrt(Float4 x) { return _mm_sqrt_ps(x.v); }
inline float Sqrt(float x) { return std::sqrt(x); }

// 1 / x: exact for one voice, within 1.5 x 2^-12 for four.
inline Float4 Reciprocal(Float4 x) { return _mm_rcp_ps(x.v); }
inline float Reciprocal(float x) { return 1.0f / x; }

// Float to int as the processor does it: -2^31 for what doesn't fit and for what is no number.
inline int RoundToInt(float x) { return _mm_cvtss_si32(_mm_set_ss(x)); }
inline int TruncateToInt(float x) { return _mm_cvttss_si32(_mm_set_ss(x)); }
// 0 for what is no number, else within +-2^30.
inline int TruncToInt32(float x) { return x != x ? 0 : TruncateToInt(std::clamp(x, -1073741824.0f, 1073741824.0f)); }

// Keeps what decays out of the range of tiny numbers that are slow to compute with. Four voices at once rely on the
// processor, which takes such numbers for 0.
inline Float4 KeepNormal(Float4 x) { return x; }
inline float KeepNormal(float x) { return x + 1e-12f; }

// For what only single voices can do: table reads, random numbers, events.
template <class Function>
Float4 PerLane(Float4 x, Function function) {
    // One after the other, and joined in registers: four stores and one wide load would stall.
    const float a = function(x.v[0]), b = function(x.v[1]), c = function(x.v[2]), d = function(x.v[3]);
    return _mm_setr_ps(a, b, c, d);
}
template <class Function>
float PerLane(float x, Function function) {
    return function(x);
}
