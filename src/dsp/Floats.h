#pragma once

#include <emmintrin.h>

#include <algorithm>
#include <cmath>

// Functions for different processors pass eight floats in different ways. These are all inlined; see Wide in
// KernelSet.h.
#pragma GCC diagnostic ignored "-Wpsabi"

// A register for so many floats, and the instructions that the language has no sign for. Those for eight are built in:
// their header alone would take longer to read than most sounds. Eight voices begin wherever four may begin.
template <int n>
struct Register;
template <>
struct Register<4> {
    using Float = __m128;
    typedef int Int __attribute__((vector_size(16)));

    static Float Spread(float x) { return _mm_set1_ps(x); }
    static Float Min(Float a, Float b) { return _mm_min_ps(a, b); }
    static Float Max(Float a, Float b) { return _mm_max_ps(a, b); }
    static Float And(Float a, Float b) { return _mm_and_ps(a, b); }
    static Float AndNot(Float a, Float b) { return _mm_andnot_ps(a, b); }
    static Float Or(Float a, Float b) { return _mm_or_ps(a, b); }
    static Float Reciprocal(Float x) { return _mm_rcp_ps(x); }
    static Int Truncate(Float x) { return Int(_mm_cvttps_epi32(x)); }
    static int Signs(Float x) { return _mm_movemask_ps(x); }
};
template <>
struct Register<8> {
    typedef float Float __attribute__((vector_size(32), aligned(16), may_alias));
    typedef int Int __attribute__((vector_size(32), aligned(16), may_alias));

    [[gnu::target("avx2")]] static Float Spread(float x) { return Float{x, x, x, x, x, x, x, x}; }
    [[gnu::target("avx2")]] static Float Min(Float a, Float b) { return __builtin_ia32_minps256(a, b); }
    [[gnu::target("avx2")]] static Float Max(Float a, Float b) { return __builtin_ia32_maxps256(a, b); }
#ifdef __clang__  // has no names for these, but finds them
    [[gnu::target("avx2")]] static Float And(Float a, Float b) { return Float(Int(a) & Int(b)); }
    [[gnu::target("avx2")]] static Float AndNot(Float a, Float b) { return Float(~Int(a) & Int(b)); }
    [[gnu::target("avx2")]] static Float Or(Float a, Float b) { return Float(Int(a) | Int(b)); }
#else
    [[gnu::target("avx2")]] static Float And(Float a, Float b) { return __builtin_ia32_andps256(a, b); }
    [[gnu::target("avx2")]] static Float AndNot(Float a, Float b) { return __builtin_ia32_andnps256(a, b); }
    [[gnu::target("avx2")]] static Float Or(Float a, Float b) { return __builtin_ia32_orps256(a, b); }
#endif
    [[gnu::target("avx2")]] static Float Reciprocal(Float x) { return __builtin_ia32_rcpps256(x); }
    [[gnu::target("avx2")]] static Int Truncate(Float x) { return __builtin_ia32_cvttps2dq256(x); }
    [[gnu::target("avx2")]] static int Signs(Float x) { return __builtin_ia32_movmskps256(x); }

    [[gnu::target("avx2")]] static __m128 Low(Float x) { return __builtin_shufflevector(x, x, 0, 1, 2, 3); }
    [[gnu::target("avx2")]] static __m128 High(Float x) { return __builtin_shufflevector(x, x, 4, 5, 6, 7); }
    [[gnu::target("avx2")]] static Float Join(__m128 a, __m128 b) {
        return Float{a[0], a[1], a[2], a[3], b[0], b[1], b[2], b[3]};
    }
};

// Whether this processor has registers for eight.
inline bool HasEightLanes() { return __builtin_cpu_supports("avx2"); }

// The answer of a comparison: all bits of a lane, or none.
template <int n>
struct Mask {
    using Lanes = Register<n>;
    typename Lanes::Float v;

    Mask(typename Lanes::Float x) : v(x) {}
    Mask(typename Lanes::Int x) : v(typename Lanes::Float(x)) {}
    friend Mask operator&&(Mask a, Mask b) { return Lanes::And(a.v, b.v); }
    friend Mask operator||(Mask a, Mask b) { return Lanes::Or(a.v, b.v); }
    friend Mask operator!(Mask a) { return Lanes::AndNot(a.v, Mask(~typename Lanes::Int{}).v); }
    friend bool Any(Mask m) { return Lanes::Signs(m.v) != 0; }
    // Behind the last voice there may be anything, so it can be asked of the first lanes alone.
    friend bool All(Mask m, int lanes = n) { return (Lanes::Signs(m.v) | -1 << std::min(lanes, n)) == -1; }
};

// Several voices at once. Every function here also takes single floats, so that a sound is written once for all.
template <int n>
struct Floats {
    using Lanes = Register<n>;
    using Float = typename Lanes::Float;
    using Int = typename Lanes::Int;
    Float v;

    Floats() = default;
    Floats(Float x) : v(x) {}
    Floats(float x) : v(Lanes::Spread(x)) {}
    explicit Floats(Int x) : v(__builtin_convertvector(x, Float)) {}
    // As registers: the compiler would copy eight in pieces.
    Floats(const Floats& b) : v(b.v) {}
    Floats& operator=(const Floats& b) {
        v = b.v;
        return *this;
    }

    Floats& operator+=(Floats b) { return *this = *this + b; }
    Floats& operator-=(Floats b) { return *this = *this - b; }
    Floats& operator*=(Floats b) { return *this = *this * b; }
    friend Floats operator+(Floats a, Floats b) { return a.v + b.v; }
    friend Floats operator-(Floats a, Floats b) { return a.v - b.v; }
    friend Floats operator*(Floats a, Floats b) { return a.v * b.v; }
    friend Floats operator/(Floats a, Floats b) { return a.v / b.v; }
    friend Floats operator-(Floats a) { return -a.v; }

    friend Mask<n> operator<(Floats a, Floats b) { return a.v < b.v; }
    friend Mask<n> operator<=(Floats a, Floats b) { return a.v <= b.v; }
    friend Mask<n> operator>(Floats a, Floats b) { return a.v > b.v; }
    friend Mask<n> operator>=(Floats a, Floats b) { return a.v >= b.v; }
    friend Mask<n> operator==(Floats a, Floats b) { return a.v == b.v; }
    friend Mask<n> operator!=(Floats a, Floats b) { return a.v != b.v; }

    friend Floats Select(Mask<n> m, Floats yes, Floats no) {
        return Lanes::Or(Lanes::And(m.v, yes.v), Lanes::AndNot(m.v, no.v));
    }
    // x where the mask holds, else 0.
    friend Floats KeepIf(Mask<n> m, Floats x) { return Lanes::And(m.v, x.v); }

    // As the processor does: the second one when either is not a number.
    friend Floats Min(Floats a, Floats b) { return Lanes::Min(a.v, b.v); }
    friend Floats Max(Floats a, Floats b) { return Lanes::Max(a.v, b.v); }

    friend Floats Abs(Floats x) { return Lanes::AndNot(Lanes::Spread(-0.0f), x.v); }
    // x with the sign of s.
    friend Floats CopySign(Floats x, Floats s) { return Lanes::Or(Abs(x).v, Lanes::And(Lanes::Spread(-0.0f), s.v)); }

    // 1 / x: exact for one voice, within 1.5 x 2^-12 for several.
    friend Floats Reciprocal(Floats x) { return Lanes::Reciprocal(x.v); }

    // Keeps what decays out of the range of tiny numbers that are slow to compute with. Several voices at once rely on
    // the processor, which takes such numbers for 0.
    friend Floats KeepNormal(Floats x) { return x; }

    friend Int TruncateToInt(Floats x) { return Lanes::Truncate(x.v); }
};
using Float4 = Floats<4>;
using Float8 = Floats<8>;

inline float Select(bool m, float yes, float no) { return m ? yes : no; }
inline float KeepIf(bool m, float x) { return m ? x : 0.0f; }
inline float Min(float a, float b) { return a < b ? a : b; }
inline float Max(float a, float b) { return a > b ? a : b; }
inline float Abs(float x) { return std::fabs(x); }
inline float CopySign(float x, float s) { return std::copysign(x, s); }
inline float Reciprocal(float x) { return 1.0f / x; }
inline float KeepNormal(float x) { return x + 1e-12f; }
inline bool Any(bool m) { return m; }
inline bool All(bool m) { return m; }

// For what only four voices can do at once.
template <class Function, class... Eight>
Float8 ByFours(Function function, Eight... x) {
    using Lanes = Register<8>;
    const Float4 first = function(Float4(Lanes::Low(x.v))...), second = function(Float4(Lanes::High(x.v))...);
    return Lanes::Join(first.v, second.v);
}

// Float to int as the processor does it: -2^31 for what doesn't fit and for what is no number.
inline int RoundToInt(float x) { return _mm_cvtss_si32(_mm_set_ss(x)); }
inline int TruncateToInt(float x) { return _mm_cvttss_si32(_mm_set_ss(x)); }
// 0 for what is no number, else within +-2^30.
inline int TruncToInt32(float x) { return x != x ? 0 : TruncateToInt(std::clamp(x, -1073741824.0f, 1073741824.0f)); }

// For what only single voices can do: table reads, random numbers, events.
template <class Function>
Float4 PerLane(Float4 x, Function function) {
    // One after the other, and joined in registers: four stores and one wide load would stall.
    const float a = function(x.v[0]), b = function(x.v[1]), c = function(x.v[2]), d = function(x.v[3]);
    return _mm_setr_ps(a, b, c, d);
}
template <class Function>
Float8 PerLane(Float8 x, Function function) {
    return ByFours([&](Float4 four) { return PerLane(four, function); }, x);
}
template <class Function>
float PerLane(float x, Function function) {
    return function(x);
}
