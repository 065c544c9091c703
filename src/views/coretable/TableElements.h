#pragma once

#include "core/types/ArrayValue.h"

// The elements of a core table, whatever their type. A double holds each of them exactly.
double GetTableElement(const ZA::SD::ArrayValue& table, int32_t index);
// Limited to what the type holds. Integers are cut toward zero; NaN is 0 there.
void SetTableElement(ZA::SD::ArrayValue& table, int32_t index, double value);
