#pragma once
#include <bit>
#include <cstdint>

#include "core/compiler/FlatList.h"

namespace ZA::SEC {

// What operations are made of. Each has the signal type of its operands. A mask is all ones or all zeros, and as wide
// as what was compared.
enum class Code : uint8_t {
    kAdd,
    kSubtract,
    kMultiply,
    kDivide,  // integers: -2^31 where there is no quotient
    kMinimum,
    kMaximum,
    kSquareRoot,
    kLess,
    kLessOrEqual,
    kEqual,
    kNotEqual,
    kGreater,  // integers; they have only this and kEqual
    kAnd,
    kAndNot,  // ~a & b
    kOr,
    kXor,
    kShiftLeft,
    kShiftRight,
    kShiftSigned,
    kToFloat,
    kToDouble,
    kToInt,
    kWidenMask,
    kNarrowMask,

    // The rest exists only in lists. `index` names the word, the port or the array.
    kConst,
    kLoad,
    kInput,
    kEventValue,
    kSampleRate,
    kReadElement,  // a: where; outside the array it gives element 0
    kStore,
    kWriteElement,  // a: where, b: what; outside the array it goes to the spare element
    kOutput,
    kSend,  // a: value, b: mask
};

constexpr bool HasEffect(Code code) { return code >= Code::kStore; }
constexpr bool IsComparison(Code code) { return code >= Code::kLess && code <= Code::kGreater; }

constexpr Signal ResultOf(Code code, Signal operands) {
    switch (code) {
        case Code::kToFloat: return Signal::kFloat;
        case Code::kToDouble:
        case Code::kWidenMask: return Signal::kDouble;
        case Code::kToInt:
        case Code::kNarrowMask: return Signal::kInt;
        default: return operands;
    }
}

// A value of any signal type; those of 32 bits leave the upper half 0.
using Bits = uint64_t;

constexpr Bits BitsOf(float value) { return std::bit_cast<uint32_t>(value); }
constexpr Bits BitsOf(double value) { return std::bit_cast<uint64_t>(value); }
constexpr Bits BitsOf(int32_t value) { return static_cast<uint32_t>(value); }
constexpr Bits AllOnes(Signal signal) { return signal == Signal::kDouble ? ~Bits{0} : 0xFFFFFFFF; }
constexpr float AsFloat(Bits bits) { return std::bit_cast<float>(static_cast<uint32_t>(bits)); }
double NumberOf(Signal signal, Bits bits);

// The backend that computes, to the bit what the generated code does.
struct Computer {
    using Value = Bits;
    static Bits Const(Signal, Bits bits) { return bits; }
    static Bits Do(Code code, Signal signal, Bits a, Bits b = 0);
};

// While it lives, the smallest numbers count as 0 in this thread, as they do wherever cells run.
class FlushToZero {
public:
    FlushToZero();
    ~FlushToZero();
    FlushToZero(const FlushToZero&) = delete;
    FlushToZero& operator=(const FlushToZero&) = delete;

private:
    uint32_t mBefore;
};

}  // namespace ZA::SEC
