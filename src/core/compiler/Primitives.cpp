/*
 * Computes single primitives on plain bits, as the counterpart of the generated code. Do handles
 * the bitwise codes itself, since they are the same for every signal, and passes the rest to
 * ComputeInt or ComputeReal by operand type. Results of 32 bits leave the upper half 0, on which
 * comparing and hashing of constants rely.
 */
#include "core/compiler/Primitives.h"

#include <emmintrin.h>

#include <climits>

namespace ZA::SEC {
namespace {

// The processor's own instructions, where C++ leaves NaN, overflow or the smallest numbers open.
float Least(float a, float b) { return _mm_cvtss_f32(_mm_min_ss(_mm_set_ss(a), _mm_set_ss(b))); }
// The instruction answers b when either is NaN or both are zeros: (NaN, 1) gives 1, but (1, NaN)
// gives NaN. So the operands must not be swapped.
float Greatest(float a, float b) { return _mm_cvtss_f32(_mm_max_ss(_mm_set_ss(a), _mm_set_ss(b))); }
float Root(float a) { return _mm_cvtss_f32(_mm_sqrt_ss(_mm_set_ss(a))); }
// Cuts towards zero, -2.9 to -2. NaN and what does not fit give -2^31.
int32_t CutToInt(float a) { return _mm_cvttss_si32(_mm_set_ss(a)); }
double Least(double a, double b) { return _mm_cvtsd_f64(_mm_min_sd(_mm_set_sd(a), _mm_set_sd(b))); }
double Greatest(double a, double b) { return _mm_cvtsd_f64(_mm_max_sd(_mm_set_sd(a), _mm_set_sd(b))); }
double Root(double a) { return _mm_cvtsd_f64(_mm_sqrt_pd(_mm_set_sd(a))); }
int32_t CutToInt(double a) { return _mm_cvttsd_si32(_mm_set_sd(a)); }

template <class Real>
Bits ComputeReal(Code code, Real a, Real b, Bits yes) {
    switch (code) {
        case Code::kAdd: return BitsOf(a + b);
        case Code::kSubtract: return BitsOf(a - b);
        case Code::kMultiply: return BitsOf(a * b);
        case Code::kDivide: return BitsOf(a / b);
        case Code::kMinimum: return BitsOf(Least(a, b));
        case Code::kMaximum: return BitsOf(Greatest(a, b));
        case Code::kSquareRoot: return BitsOf(Root(a));
        case Code::kLess: return a < b ? yes : 0;
        case Code::kLessOrEqual: return a <= b ? yes : 0;
        case Code::kEqual: return a == b ? yes : 0;
        // With a NaN this is the one comparison that holds.
        case Code::kNotEqual: return a != b ? yes : 0;
        case Code::kToFloat: return BitsOf(static_cast<float>(a));
        case Code::kToDouble: return BitsOf(static_cast<double>(a));
        case Code::kToInt: return BitsOf(CutToInt(a));
        default: return 0;
    }
}

Bits ComputeInt(Code code, uint32_t a, uint32_t b) {
    const auto x = static_cast<int32_t>(a), y = static_cast<int32_t>(b);
    switch (code) {
        // Unsigned numbers wrap around, where signed overflow would be undefined.
        case Code::kAdd: return a + b;
        case Code::kSubtract: return a - b;
        case Code::kMultiply: return a * b;
        // Both exceptions would be undefined in C++. Otherwise the quotient is cut towards zero: 7
        // / -2 gives -3.
        case Code::kDivide: return BitsOf(y == 0 || (x == INT_MIN && y == -1) ? INT_MIN : x / y);
        case Code::kEqual: return a == b ? AllOnes(Signal::kInt) : 0;
        case Code::kGreater: return x > y ? AllOnes(Signal::kInt) : 0;
        // Only the low five bits of the distance count, so 33 shifts by 1.
        case Code::kShiftLeft: return a << b % 32;
        case Code::kShiftRight: return a >> b % 32;
        case Code::kShiftSigned: return BitsOf(x >> b % 32);
        case Code::kToFloat: return BitsOf(static_cast<float>(x));
        case Code::kToDouble: return BitsOf(static_cast<double>(x));
        default: return 0;
    }
}

}  // namespace

Bits Computer::Do(Code code, Signal signal, Bits a, Bits b) {
    switch (code) {
        case Code::kAnd: return a & b;
        // ~a sets the upper half of a 32-bit value, but the 0 there in b clears it again.
        case Code::kAndNot: return ~a & b;
        case Code::kOr: return a | b;
        case Code::kXor: return a ^ b;
        // 0xFFFFFFFF becomes 64 ones, and 0 stays 0.
        case Code::kWidenMask: return a << 32 | a;
        case Code::kNarrowMask: return static_cast<uint32_t>(a);
        default: break;
    }
    if (signal == Signal::kInt) return ComputeInt(code, static_cast<uint32_t>(a), static_cast<uint32_t>(b));
    if (signal == Signal::kFloat) return ComputeReal(code, AsFloat(a), AsFloat(b), AllOnes(signal));
    return ComputeReal(code, std::bit_cast<double>(a), std::bit_cast<double>(b), AllOnes(signal));
}

double NumberOf(Signal signal, Bits bits) {
    // Integers and floats convert to double without loss.
    return std::bit_cast<double>(signal == Signal::kDouble ? bits : Computer::Do(Code::kToDouble, signal, bits));
}

FlushToZero::FlushToZero() : mBefore(_mm_getcsr()) {
    constexpr uint32_t kFlushResults = 0x8000, kFlushOperands = 0x40;
    // Setting bits on top of the old state keeps the rounding mode and the exception masks.
    _mm_setcsr(mBefore | kFlushResults | kFlushOperands);
}

// The register belongs to the thread, so this must run in the thread that constructed it. Nested
// objects have to end in reverse order.
FlushToZero::~FlushToZero() { _mm_setcsr(mBefore); }

}  // namespace ZA::SEC
