#pragma once

#include <array>
#include <utility>
#include <vector>

#include "model/Forward.h"

// Some modules set by events what the user had set: the tuning, level, channels or limits of their instrument, how it
// morphs and randomizes, the macro that a stack shows, the part of a table or display that is seen, or controls that
// are connected to them. The history notes this before every step, and undo gives back what the step has let modules
// replace: whatever made them run, or reached their inputs.
class DrivenSettings {
public:
    using Numbers = std::array<float, 3>;

    DrivenSettings() = default;
    explicit DrivenSettings(const TSModul& root);
    DrivenSettings FindReplaced(const TSModul& root) const;  // since then
    void GiveBack() const;
    bool IsEmpty() const { return mValues.empty(); }

private:
    enum Drive : int8_t { kNone, kRuns, kIsFed };
    struct Input {
        int32_t moduleId, setting;
        TSModul* holder;
        Drive drive;
        std::pair<int32_t, int32_t> GetKey() const { return {moduleId, setting}; }
    };
    struct Value {
        TSModul* holder;
        int32_t setting;
        Numbers numbers;
    };
    void Collect(TSModul& module);

    std::vector<Input> mInputs;  // by their keys
    std::vector<Value> mValues;
};
