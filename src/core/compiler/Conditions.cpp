/*
 * Keeps each firing condition as a sorted set of flags and makes a mask from it when one is
 * needed. Split halves a condition, Either unites two and folds halves back into their whole, and
 * Implies climbs from a flag to its whole to prove that one condition covers another. Ids are
 * indices into mConditions, which only grows, so they stay valid.
 */
#include "core/compiler/Conditions.h"

#include <algorithm>

namespace ZA::SEC {

Conditions::Conditions(PrimitiveList& list) : mList(list), mConditions(2) {
    // Never and always both hold no flags, so the set can't tell them apart: the other methods go
    // by their ids.
    mConditions[kNever].mask = list.Const(Signal::kInt, 0);
    mConditions[kAlways].mask = list.Const(Signal::kInt, AllOnes(Signal::kInt));
}

Conditions::Id Conditions::Flag(Value mask) {
    const Id id = Id(mConditions.size());
    mConditions.push_back({.flags = {id}, .count = 1, .mask = mask});
    return id;
}

std::array<Conditions::Id, 2> Conditions::Split(Id whole, Value isFirst) {
    // A control known while compiling makes no flags: one side gets the whole, the other never
    // fires.
    if (mList.IsConst(isFirst)) return mList[isFirst].bits ? std::array{whole, kNever} : std::array{kNever, whole};
    const Value mask = MaskOf(whole);
    const Value guard = mList.SetGuard(-1);
    const Id first = Flag(mList.Do(Code::kAnd, Signal::kInt, isFirst, mask));
    const Id second = Flag(mList.Do(Code::kAndNot, Signal::kInt, isFirst, mask));
    mList.SetGuard(guard);
    mConditions[first].whole = mConditions[second].whole = whole;
    mConditions[first].sibling = second;
    mConditions[second].sibling = first;
    return {first, second};
}

Conditions::Id Conditions::Either(Id a, Id b) {
    if (Implies(a, b)) return b;
    if (Implies(b, a)) return a;
    mFlags.clear();
    AddFlagsOf(a);
    AddFlagsOf(b);
    // One join can make the next possible. If always splits into 2 and 3, and 2 into 4 and 5, then
    // 3, 4, 5 become 2, 3 and at last always.
    while (JoinSiblings()) {
    }
    if (mFlags.front() == kAlways) return kAlways;
    if (mFlags.size() == 1) return mFlags.front();
    // The new flag forgets its parts, so Implies can't see any more that they lead to it.
    if (mFlags.size() > kMostFlags) return Flag(MaskOfAny(mFlags.data(), mFlags.size()));
    Condition& made = mConditions.emplace_back();
    made.count = mFlags.size();
    std::ranges::copy(mFlags, made.flags.begin());
    return Id(mConditions.size()) - 1;
}

void Conditions::AddFlagsOf(Id id) {
    if (id == kAlways) mFlags.insert(mFlags.begin(), kAlways);
    const Condition& condition = mConditions[id];
    for (size_t i = 0; i < condition.count; ++i) {
        const auto place = std::ranges::lower_bound(mFlags, condition.flags[i]);
        if (place == mFlags.end() || *place != condition.flags[i]) mFlags.insert(place, condition.flags[i]);
    }
}

// Replaces both outputs of one Router by what they came from.
bool Conditions::JoinSiblings() {
    // Split makes siblings one right after the other, so in the sorted set they are neighbours.
    const auto pair = std::ranges::adjacent_find(mFlags, [&](Id a, Id b) { return mConditions[a].sibling == b; });
    if (pair == mFlags.end()) return false;
    const Id whole = mConditions[*pair].whole;
    mFlags.erase(pair, pair + 2);
    AddFlagsOf(whole);
    return true;
}

bool Conditions::Implies(Id a, Id b) const {
    // Shared by the whole recursion; when it is used up, the answer is no.
    int32_t patience = 32;
    return Implies(a, b, patience);
}

bool Conditions::Implies(Id a, Id b, int32_t& patience) const {
    if (a == b || a == kNever || b == kAlways) return true;
    if (a == kAlways || b == kNever || --patience < 0) return false;
    const Condition &cause = mConditions[a], &effect = mConditions[b];
    return std::all_of(cause.flags.begin(), cause.flags.begin() + cause.count, [&](Id flag) {
        return std::binary_search(effect.flags.begin(), effect.flags.begin() + effect.count, flag) ||
               Implies(mConditions[flag].whole, b, patience);
    });
}

Conditions::Value Conditions::MaskOf(Id id) {
    Condition& condition = mConditions[id];
    // Made at the first request and kept.
    if (condition.mask < 0) condition.mask = MaskOfAny(condition.flags.data(), condition.count);
    return condition.mask;
}

Conditions::Value Conditions::MaskOfAny(const Id* flags, size_t count) {
    const Value guard = mList.SetGuard(-1);
    Value mask = mConditions[flags[0]].mask;
    for (size_t i = 1; i < count; ++i) mask = mList.Do(Code::kOr, Signal::kInt, mask, mConditions[flags[i]].mask);
    mList.SetGuard(guard);
    return mask;
}

}  // namespace ZA::SEC
