/*
 * Builds a list in which equal operations without effect share one position. Do folds constants
 * first, then tries Simplified, and only then asks Find, which looks in a hash table and appends
 * what is new. Effects bypass the table. A Value is a position in the current list, so those
 * handed out before Take mean nothing afterwards.
 */
#include "core/compiler/PrimitiveList.h"

#include <algorithm>
#include <utility>

namespace ZA::SEC {

using ListValue = PrimitiveList::Value;

ListValue PrimitiveList::Const(Signal signal, Bits bits) {
    // A float constant is listed as an integer, so 1.0f and the integer 0x3F800000 share one
    // entry. Without a guard it serves everywhere.
    return Find({Code::kConst, signal == Signal::kDouble ? signal : Signal::kInt, -1, -1, -1, 0, bits});
}

ListValue PrimitiveList::Do(Code code, Signal signal, Value a, Value b) {
    if (IsConst(a) && (b < 0 || IsConst(b)))
        return Const(ResultOf(code, signal),
                     Computer::Do(code, signal, mPrimitives[a].bits, b < 0 ? 0 : mPrimitives[b].bits));
    if (const Value simpler = Simplified(code, signal, a, b); simpler >= 0) return simpler;
    // The guard is part of the identity: a result made under one mask is not reused under another.
    return Find({code, signal, a, b, mGuard});
}

ListValue PrimitiveList::Access(Code code, Signal signal, int32_t index, Value a, Value b) {
    if (!HasEffect(code)) return Find({code, signal, a, b, mGuard, index});
    // An effect counts each time, so it is never looked up. It has no position to refer to, hence
    // -1.
    mPrimitives.push_back({code, signal, a, b, -1, index});
    return -1;
}

ListValue PrimitiveList::SetGuard(Value mask) { return std::exchange(mGuard, mask); }

std::pmr::vector<Primitive> PrimitiveList::Take(std::pmr::memory_resource& memory) {
    std::pmr::vector<Primitive> list(mPrimitives, &memory);
    mPrimitives.clear();
    std::ranges::fill(mPlaces, -1);
    mGuard = -1;
    return list;
}

ListValue PrimitiveList::Find(const Primitive& primitive) {
    // The table stays at least half free, so a search always ends. At 128 primitives its 256
    // places become 1024, a power of two as PlaceOf needs for its mask.
    if (2 * mPrimitives.size() >= mPlaces.size()) {
        mPlaces.assign(std::bit_ceil(std::max<size_t>(8 * mPrimitives.size(), 256)), -1);
        for (Value i = 0; i < Value(mPrimitives.size()); ++i)
            if (!HasEffect(mPrimitives[i].code)) PlaceOf(mPrimitives[i]) = i;
    }
    Value& place = PlaceOf(primitive);
    if (place < 0) {
        place = Value(mPrimitives.size());
        mPrimitives.push_back(primitive);
    }
    return place;
}

ListValue& PrimitiveList::PlaceOf(const Primitive& primitive) {
    constexpr uint64_t kScatter = 0x9E3779B97F4A7C15;
    uint64_t hash = (primitive.bits ^ primitive.bits >> 32) + uint64_t(primitive.code);
    for (int32_t part : {primitive.a, primitive.b, primitive.guard, primitive.index})
        hash = (hash + uint32_t(part)) * kScatter;
    // The upper half of the product is the better mixed one. The search goes on to the next place
    // until it meets an equal primitive or a free place.
    for (size_t i = hash >> 32;; ++i) {
        Value& place = mPlaces[i & (mPlaces.size() - 1)];
        if (place < 0 || mPrimitives[place] == primitive) return place;
    }
}

// x, when the value is ~x; else -1.
ListValue PrimitiveList::Inverted(Value value) const {
    const Primitive& primitive = mPrimitives[value];
    return primitive.code == Code::kXor && Is(primitive.b, AllOnes(primitive.signal)) ? primitive.a : -1;
}

bool PrimitiveList::IsMask(Value value) const {
    // One inversion is looked through, as an inverted mask is still a mask.
    const Code code = mPrimitives[Inverted(value) >= 0 ? Inverted(value) : value].code;
    return IsComparison(code) || code == Code::kNarrowMask;
}

// Only logic is simplified: arithmetic would change in its last bit or the sign of 0. Answers -1 when nothing is
// gained.
ListValue PrimitiveList::Simplified(Code code, Signal signal, Value a, Value b) {
    const Bits ones = AllOnes(signal);
    // With the constant in b, the cases below need to test one side only.
    if ((code == Code::kAnd || code == Code::kOr) && IsConst(a)) std::swap(a, b);
    switch (code) {
        case Code::kAnd:
            if (Is(b, 0)) return b;
            if (Is(b, ones)) return a;
            // With a constant b it stays kAnd, the form that kEqual looks for below.
            return Inverted(a) >= 0 && !IsConst(b) ? Do(Code::kAndNot, signal, Inverted(a), b) : -1;
        case Code::kAndNot:
            if (Is(a, 0) || Is(b, 0)) return b;
            if (Is(a, ones)) return Const(signal, 0);
            if (Inverted(a) >= 0) return Do(Code::kAnd, signal, Inverted(a), b);
            // Inversion has one form, kXor with ones, which Inverted recognizes.
            return Is(b, ones) ? Do(Code::kXor, signal, a, b) : -1;
        case Code::kOr: return Is(b, 0) ? a : Is(b, ones) ? b : -1;
        case Code::kXor: return Is(b, ones) ? Inverted(a) : -1;
        case Code::kEqual: {  // a Compare at a Ctl: its mask serves as it is
            // This is a copy because Const may append and move the list. (m & 1) == 0 becomes ~m,
            // and (~m & 1) == 0 becomes m itself through the kXor case.
            const Primitive truth = mPrimitives[a];
            if (signal != Signal::kInt || !Is(b, 0) || truth.code != Code::kAnd) return -1;
            return Is(truth.b, 1) && IsMask(truth.a) ? Do(Code::kXor, signal, truth.a, Const(signal, ones)) : -1;
        }
        default: return -1;
    }
}

}  // namespace ZA::SEC
