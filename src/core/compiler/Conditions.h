#pragma once
#include <array>
#include <vector>

#include "core/compiler/PrimitiveList.h"

namespace ZA::SEC {

// When the outputs of one run fire: never, always, or when one of some flags is set. A flag is a mask that only the
// running code knows.
class Conditions {
public:
    using Id = int32_t;
    using Value = PrimitiveList::Value;
    static constexpr Id kNever = 0, kAlways = 1;

    explicit Conditions(PrimitiveList& list);

    Id Flag(Value mask);
    std::array<Id, 2> Split(Id whole, Value isFirst);  // a Router's: together they are the whole
    Id Either(Id a, Id b);
    bool Implies(Id a, Id b) const;  // may say no in doubt
    Value MaskOf(Id id);

private:
    static constexpr size_t kMostFlags = 8;  // more become one new flag
    struct Condition {
        std::array<Id, kMostFlags> flags{};  // sorted; a flag is the condition that holds only itself
        size_t count = 0;
        Id whole = kAlways;
        Id sibling = kNever;
        Value mask = -1;
    };

    bool Implies(Id a, Id b, int32_t& patience) const;
    void AddFlagsOf(Id id);
    bool JoinSiblings();
    Value MaskOfAny(const Id* flags, size_t count);

    PrimitiveList& mList;
    std::vector<Condition> mConditions;
    std::vector<Id> mFlags;  // of the condition being made
};

}  // namespace ZA::SEC
