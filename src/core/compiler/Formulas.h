/*
 * Builds each operation from primitives without branching: where a case must be chosen, both sides
 * are computed and a mask of all ones or all zeros keeps one. An object works in one signal type;
 * Ints and Floats give its counterparts on the same backend, which can also treat the bits of a
 * float as an integer. Apply picks the formula, and the helpers below it are shared between the
 * operations.
 */
#pragma once
#include <initializer_list>
#include <limits>

#include "core/compiler/Primitives.h"

namespace ZA::SEC {

// What the operations compute, in one signal type. It is written once for the backend that computes and the one that
// lists primitives for the code generator.
template <class Backend>
class Formulas {
public:
    using V = typename Backend::Value;

    Formulas(Backend& backend, Signal signal) : mBackend(backend), mSignal(signal) {}

    // The operations that remember nothing and fire with any input.
    V Apply(Op op, Comparison comparison, V a, V b, V c) {
        switch (op) {
            case Op::kAdd: return Add(a, b);
            case Op::kSubtract: return Subtract(a, b);
            case Op::kMultiply: return Multiply(a, b);
            // The quotient is computed for a zero divisor too and then cleared, so x / 0 gives 0.
            // The backend's integer division must therefore get through a zero divisor without a
            // trap.
            case Op::kDivide: return UnlessZero(b, Do(Code::kDivide, a, b));
            case Op::kModulo: return UnlessZero(b, Modulo(a, b));
            // Flipping the sign bit turns 0 into -0, which 0 - a would not do.
            case Op::kNegate: return IsInt() ? Subtract(Number(0), a) : Do(Code::kXor, a, Number(-0.0));
            case Op::kAbsolute: return Absolute(a);
            case Op::kMinimum: return IsInt() ? Pick(Do(Code::kGreater, b, a), a, b) : Do(Code::kMinimum, a, b);
            case Op::kMaximum: return IsInt() ? Pick(Do(Code::kGreater, a, b), a, b) : Do(Code::kMaximum, a, b);
            // A negative input counts as 0, as its root would be NaN.
            case Op::kSquareRoot: return mBackend.Do(Code::kSquareRoot, mSignal, Do(Code::kMaximum, a, Number(0)));
            // Exp and Log work on the bit layout of a float, so doubles pass through float here
            // and lose precision.
            case Op::kExp: return From(Signal::kFloat, Floats().Exp(Floats().From(mSignal, a)));
            case Op::kLog: return From(Signal::kFloat, Floats().Log(Floats().From(mSignal, a)));
            case Op::kAnd: return And(a, b);
            case Op::kOr: return Do(Code::kOr, a, b);
            case Op::kXor: return Do(Code::kXor, a, b);
            case Op::kNot: return Not(a);
            case Op::kShiftLeft: return Do(Code::kShiftLeft, a, b);
            case Op::kShiftRight: return Do(Code::kShiftRight, a, b);
            // The mask has 32 bits whatever type was compared, so And with 1 makes it the integer
            // 1 or 0.
            case Op::kCompare: return Ints().And(Compare(comparison, a, b), Ints().Number(1));
            // A control of 0 takes A, any other value B.
            case Op::kSelect: return Blend(Ints().IsZero(c), a, b);
            default: return a;
        }
    }

    V Number(double value) {
        const Code code = IsInt() ? Code::kToInt : Code::kToFloat;
        // Converted right here, so the backend gets a finished constant and no conversion to run.
        return Const(IsDouble() ? BitsOf(value) : Computer::Do(code, Signal::kDouble, BitsOf(value)));
    }

    V From(Signal source, V x) {
        if (source == mSignal) return x;
        return mBackend.Do(IsInt() ? Code::kToInt : IsDouble() ? Code::kToDouble : Code::kToFloat, source, x);
    }

    // The mask has 32 bits.
    V Blend(V mask, V set, V clear) {
        // A double needs a mask of 64 bits, or half of its bits would come from the other value.
        return Pick(IsDouble() ? mBackend.Do(Code::kWidenMask, Signal::kInt, mask) : mask, set, clear);
    }

    // Infinities and NaN become 0.
    V Finite(V x) {
        if (IsInt()) return x;
        const V infinity = Number(std::numeric_limits<double>::infinity());
        // Infinity has all exponent bits set and no others. A float NaN 0x7FC00000 leaves
        // 0x7F800000, which matches; 1.0 leaves 0x3F800000, which doesn't. What is left is never
        // NaN itself, so comparing it as a double works too.
        const V exponent = And(x, infinity);
        return AndNot(mBackend.Do(Code::kEqual, IsDouble() ? mSignal : Signal::kInt, exponent, infinity), x);
    }

    // What a Write of the given type leaves in an array of this one.
    V Element(Signal source, V x) {
        // Cleaned before the conversion, so that no NaN reaches an integer. A double such as 1e300
        // is finite but becomes infinite as a float, hence the second pass.
        const V finite = From(source, Formulas(mBackend, source).Finite(x));
        return source == Signal::kDouble && mSignal == Signal::kFloat ? Finite(finite) : finite;
    }

    // Integers
    V IsZero(V x) { return Do(Code::kEqual, x, Number(0)); }
    V IsIndex(V x, int32_t count) {
        // With a count of 4, 3 passes, while 4 fails the first test and -1 the second. With a
        // count of 0 nothing passes.
        return AndNot(Do(Code::kGreater, x, Number(count - 1)), Do(Code::kGreater, x, Number(-1)));
    }

    V Do(Code code, V a, V b) { return mBackend.Do(code, mSignal, a, b); }
    V And(V a, V b) { return Do(Code::kAnd, a, b); }
    V AndNot(V inverted, V b) { return Do(Code::kAndNot, inverted, b); }
    V Not(V x) { return Do(Code::kXor, x, Const(AllOnes(mSignal))); }

private:
    bool IsInt() const { return mSignal == Signal::kInt; }
    bool IsDouble() const { return mSignal == Signal::kDouble; }
    Formulas Ints() { return Formulas(mBackend, Signal::kInt); }
    Formulas Floats() { return Formulas(mBackend, Signal::kFloat); }

    V Const(Bits bits) { return mBackend.Const(mSignal, bits); }
    V Add(V a, V b) { return Do(Code::kAdd, a, b); }
    V Subtract(V a, V b) { return Do(Code::kSubtract, a, b); }
    V Multiply(V a, V b) { return Do(Code::kMultiply, a, b); }
    V Pick(V mask, V set, V clear) {
        const V taken = And(mask, set);
        return Do(Code::kOr, taken, AndNot(mask, clear));
    }
    V UnlessZero(V divisor, V x) { return AndNot(IsZero(divisor), x); }
    // The sign is put in by Or, so the magnitude must not be negative.
    V WithSignOf(V x, double magnitude) { return Do(Code::kOr, And(x, Number(-0.0)), Number(magnitude)); }

    V Absolute(V x) {
        if (!IsInt()) return And(x, Const(AllOnes(mSignal) >> 1));
        // The sign is 0 or -1. For -5, the Xor gives 4 and subtracting -1 gives 5. The lowest
        // integer stays as it is.
        const V sign = Do(Code::kShiftSigned, x, Number(31));
        return Subtract(Do(Code::kXor, x, sign), sign);
    }

    // Adding the number from which on all are whole rounds a smaller one; where that went up, one comes off.
    V Floor(V x) {
        const double whole = IsDouble() ? 0x1p52 : 0x1p23;
        const V isSmall = Do(Code::kLess, Absolute(x), Number(whole));
        // The shift has the sign of x, so that the sum gets larger in size and loses its fraction.
        // For -2.3 it rounds to -8388610, which leaves -2; x is less, so the result is -3. Large
        // numbers and NaN get a shift of 0.
        const V shift = And(WithSignOf(x, whole), isSmall);
        const V rounded = Subtract(Add(x, shift), shift);
        return Subtract(rounded, And(Do(Code::kLess, x, rounded), Number(1)));
    }

    V Modulo(V a, V b) {
        const V quotient = Do(Code::kDivide, a, b);
        // The result takes the sign of the divisor: -7 modulo 3 has the quotient -2.33, its floor
        // is -3, and -7 + 9 gives 2.
        if (!IsInt()) return Subtract(a, Multiply(Floor(quotient), b));
        const V rest = Subtract(a, Multiply(quotient, b));
        const V signsDiffer = Do(Code::kShiftSigned, Do(Code::kXor, rest, b), Number(31));
        // An integer quotient cut toward zero leaves a rest of -1 for -7 modulo 3; the signs
        // differ, so 3 is added. A rest of 0 must be left out, or 6 modulo -3 would give -3.
        return Add(rest, And(UnlessZero(rest, signsDiffer), b));
    }

    V Compare(Comparison comparison, V a, V b) {
        if (comparison == Comparison::kGreater) return Compare(Comparison::kLess, b, a);
        if (comparison == Comparison::kGreaterOrEqual) return Compare(Comparison::kLessOrEqual, b, a);
        V mask = a;
        switch (comparison) {
            case Comparison::kLess: mask = IsInt() ? Do(Code::kGreater, b, a) : Do(Code::kLess, a, b); break;
            case Comparison::kEqual: mask = Do(Code::kEqual, a, b); break;
            case Comparison::kNotEqual: mask = IsInt() ? Not(Do(Code::kEqual, a, b)) : Do(Code::kNotEqual, a, b); break;
            // Only integers may use the negated opposite: with a NaN, "not greater" would be true
            // for floats.
            default: mask = IsInt() ? Not(Do(Code::kGreater, a, b)) : Do(Code::kLessOrEqual, a, b);
        }
        return IsDouble() ? mBackend.Do(Code::kNarrowMask, mSignal, mask) : mask;
    }

    V Polynomial(V x, std::initializer_list<float> highestFirst) {
        // Horner's scheme: the coefficients a, b, c give (a * x + b) * x + c.
        V sum = Number(*highestFirst.begin());
        for (auto k = highestFirst.begin() + 1; k != highestFirst.end(); ++k) sum = Add(Multiply(sum, x), Number(*k));
        return sum;
    }

    V Limited(V x, float lowest, float highest) {
        return Do(Code::kMinimum, Do(Code::kMaximum, x, Number(lowest)), Number(highest));
    }

    V Exp(V in) {
        // The result is 2 to the power of x. The upper limit stays below 128, where the exponent
        // field would reach that of infinity; the lower one gives the smallest normal float.
        const V x = Limited(in, -126, 127.99999f);
        const V whole = Ints().From(mSignal, Add(x, WithSignOf(x, 0.5)));
        const V power = Polynomial(Subtract(x, From(Signal::kInt, whole)),
                                   {0.00132647215f, 0.00967151299f, 0.0555073358f, 0.240222424f, 0.693147004f, 1});
        // Adds to the exponent bits, which multiplies by a power of two. For 3.7, whole is 4, the
        // polynomial gives about 0.812 for -0.3, and the result is about 13.
        return Ints().Add(power, Ints().Do(Code::kShiftLeft, whole, Const(kMantissaBits)));
    }

    V Log(V in) {
        constexpr Bits kRootOfHalf = 0x3F3504F3;
        // Zero and negative inputs become the smallest normal float, whose logarithm to base 2 is
        // -126.
        const V x = Limited(in, std::numeric_limits<float>::min(), std::numeric_limits<float>::max());
        // Splits x so that the mantissa lies between about 0.707 and 1.414, where the series is
        // short. For 12, whole is 4 and the mantissa 0.75; the result is about -0.415 + 4 = 3.585.
        const V whole = Ints().Do(Code::kShiftSigned, Ints().Subtract(x, Const(kRootOfHalf)), Const(kMantissaBits));
        const V mantissa = Ints().Subtract(x, Ints().Do(Code::kShiftLeft, whole, Const(kMantissaBits)));
        const V below = Subtract(mantissa, Number(1));
        const V t = Do(Code::kDivide, below, Add(mantissa, Number(1)));
        const V series = Polynomial(Multiply(t, t), {0.412198583f, 0.577078016f, 0.961796694f, 2.88539008f});
        const V fraction = Multiply(series, t);
        return Add(fraction, From(Signal::kInt, whole));
    }

    // Goes through Const as raw bits; Number would make it the float 23.0, whose bits are no shift
    // count.
    static constexpr Bits kMantissaBits = 23;

    Backend& mBackend;
    Signal mSignal;
};

}  // namespace ZA::SEC
