/*
 * Reads and writes single elements of a core table as doubles, picking the C++ type from the
 * table's element type on each call.
 */
#include "views/coretable/TableElements.h"

#include <algorithm>
#include <cmath>
#include <limits>

// Calls act with a zero of the element's type; whatever is neither integer nor double counts as
// float.
template <class Act>
static auto WithElementType(const ZA::SD::ArrayValue& table, const Act& act) {
    if (table.GetElementType() == ZA::SD::kIntegerSignal) return act(int32_t{});
    return table.GetElementType() == ZA::SD::kDoubleSignal ? act(double{}) : act(float{});
}

double GetTableElement(const ZA::SD::ArrayValue& table, int32_t index) {
    return WithElementType(table, [&](auto element) -> double {
        table.ReadElement(index, &element, sizeof element);
        return element;
    });
}

void SetTableElement(ZA::SD::ArrayValue& table, int32_t index, double value) {
    WithElementType(table, [&]<class T>(T element) {
        using Limits = std::numeric_limits<T>;
        // NaN passes through clamp, and casting it to an integer is undefined, so an integer
        // element stays the zero it came in as.
        if (!Limits::is_integer || !std::isnan(value))
            element = static_cast<T>(std::clamp<double>(value, Limits::lowest(), Limits::max()));
        table.WriteElement(index, &element, sizeof element);
    });
}
