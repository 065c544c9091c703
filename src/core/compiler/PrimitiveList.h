#pragma once
#include <memory_resource>
#include <vector>

#include "core/compiler/Primitives.h"

namespace ZA::SEC {

// Operands are the positions of earlier primitives; -1: none.
struct Primitive {
    Code code = Code::kConst;
    Signal signal = Signal::kFloat;
    int32_t a = -1, b = -1;
    int32_t guard = -1;  // a mask; where it is clear, nobody cares for the result
    int32_t index = 0;
    Bits bits = 0;  // kConst

    Signal Result() const { return ResultOf(code, signal); }
    bool operator==(const Primitive&) const = default;
};

// The backend that lists. It folds constants, and gives what it has listed before in place of a repetition.
class PrimitiveList {
public:
    using Value = int32_t;

    Value Const(Signal signal, Bits bits);
    Value Do(Code code, Signal signal, Value a, Value b = -1);
    Value Load(Signal signal, int32_t word) { return Find({Code::kLoad, signal, -1, -1, -1, word}); }
    Value Access(Code code, Signal signal, int32_t index, Value a = -1, Value b = -1);  // the other codes with an index

    // Everything listed from now on has this guard, but for constants, loads and effects. Answers the one before.
    Value SetGuard(Value mask);

    const Primitive& operator[](Value value) const { return mPrimitives[value]; }
    bool IsConst(Value value) const { return mPrimitives[value].code == Code::kConst; }
    std::pmr::vector<Primitive> Take(std::pmr::memory_resource& memory);  // and begins a new list

private:
    Value Find(const Primitive& primitive);
    Value& PlaceOf(const Primitive& primitive);
    Value Simplified(Code code, Signal signal, Value a, Value b);
    bool Is(Value value, Bits bits) const { return IsConst(value) && mPrimitives[value].bits == bits; }
    Value Inverted(Value value) const;
    bool IsMask(Value value) const;

    std::pmr::vector<Primitive> mPrimitives;
    std::vector<Value> mPlaces;  // a hash table of them
    Value mGuard = -1;
};

}  // namespace ZA::SEC
