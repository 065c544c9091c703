#pragma once

#include <array>
#include <compare>
#include <vector>

#include "model/Forward.h"

// Some modules set by events what the user had set: the tuning, level, channels or limits of their instrument, how it
// morphs and randomizes, the macro that a stack shows, the part of a table or display that is seen, or controls that
// are connected to them. The history notes this before every step, and undo gives back what the step has let modules
// replace: whatever made them run or stop, or reached their inputs.
class DrivenSettings {
public:
    using Numbers = std::array<float, 3>;

    DrivenSettings() = default;
    explicit DrivenSettings(const TSModul& root);
    DrivenSettings FindReplaced(const TSModul& root) const;  // since then
    void GiveBack() const;
    bool IsEmpty() const { return mValues.empty(); }

private:
    struct Input {
        int32_t moduleId, setting;
        TSModul* holder;
        const TOutPort* source;
        auto operator<=>(const Input&) const = default;
    };
    struct Value {
        TSModul* holder;
        int32_t setting;
        Numbers numbers;
    };
    void Collect(TSModul& module);

    std::vector<Input> mInputs;  // of modules that run, sorted
    std::vector<Value> mValues;
};
