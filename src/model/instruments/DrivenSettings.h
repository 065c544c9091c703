#pragma once

#include <compare>
#include <optional>
#include <vector>

#include "model/Forward.h"

// Some modules set by events what the user had set: the tuning, level, channels or limits of their instrument, how it
// morphs and randomizes, the macro that a stack shows, the part of a table or display that is seen, a Snap Value, or
// controls that are connected to them. The history notes this before every step, and undo gives back what the step has
// let modules replace: whatever made them run or stop, or reached their inputs. Where it has only let them send
// something else, as an edit further up does, what was set since then stays.
class DrivenSettings {
public:
    using Numbers = std::vector<float>;

    DrivenSettings() = default;
    explicit DrivenSettings(const TSModul& root);
    DrivenSettings FindReplaced(const TSModul& root) const;  // since then
    void GiveBack(const DrivenSettings& present) const;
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
        std::optional<Numbers> sent = {};  // by the same inputs, after the step
    };
    void Collect(TSModul& module);
    bool Has(const TSModul* holder, int32_t setting, const Numbers& numbers) const;

    std::vector<Input> mInputs;  // of modules that run, sorted
    std::vector<Value> mValues;
};
