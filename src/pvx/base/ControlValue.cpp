/*
 * Keeps one number in a union, with mTag telling which member is in use. The From methods set both
 * together, the As methods convert on reading, and AssignConverted uses them to fill the member of
 * its own kind. Comparisons convert nothing, so both sides should have the same kind before they
 * are compared.
 */
#include "pvx/base/ControlValue.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace ZA::PVX {

namespace {

int32_t RoundToInt(double value) {
    // The negated test also catches NaN. Whatever doesn't fit gives INT32_MIN, at the upper end
    // too: 3e9 becomes INT32_MIN. 2147483647.5 is excluded because it would round up to
    // 2147483648.
    if (!(value > -2147483648.5 && value < 2147483647.5)) return INT32_MIN;
    return static_cast<int32_t>(std::nearbyint(value));
}

}  // namespace

ControlValue ControlValue::FromFloat(float value) {
    // A new value already has the tag kFloat, so only the number is set.
    ControlValue result;
    result.mFloat = value;
    return result;
}

ControlValue ControlValue::FromInt(int32_t value, int32_t tag) {
    ControlValue result;
    result.mTag = tag;
    result.mInt = value;
    return result;
}

ControlValue ControlValue::FromDouble(double value) {
    ControlValue result;
    result.mTag = kDouble;
    result.mDouble = value;
    return result;
}

ControlValue ControlValue::MinimumOf(int32_t tag) {
    switch (tag) {
        // FLT_MIN would be the smallest positive number, so the lowest one is the negated maximum.
        case kFloat: return FromFloat(-FLT_MAX);
        case kInt: return FromInt(INT32_MIN);
        case kChannel: return FromInt(1, kChannel);
        case kDouble: return FromDouble(-DBL_MAX);
        // kMidiValue comes here as well and gets 0 with its own tag.
        default: return FromInt(0, tag);
    }
}

ControlValue ControlValue::MaximumOf(int32_t tag) {
    switch (tag) {
        case kFloat: return FromFloat(FLT_MAX);
        case kInt: return FromInt(INT32_MAX);
        case kMidiValue: return FromInt(127, kMidiValue);
        // Editors offer 1 to 16, although SetChannel also lets 0 through.
        case kChannel: return FromInt(16, kChannel);
        case kDouble: return FromDouble(DBL_MAX);
        default: return FromInt(0, tag);
    }
}

void ControlValue::SetMidiValue(int32_t value) { *this = FromInt(std::clamp(value, 0, 127), kMidiValue); }

void ControlValue::SetChannel(int32_t value) { *this = FromInt(std::clamp(value, 0, 16), kChannel); }

float ControlValue::AsFloat() const {
    switch (mTag) {
        case kFloat: return mFloat;
        case kInt:
        case kMidiValue:
        case kChannel: return static_cast<float>(mInt);
        case kDouble:
            // Converting a double beyond the range of float is undefined, so 1e300 is turned into
            // infinity by hand, with its sign. NaN fails the comparison too and, not being above
            // 0, becomes minus infinity.
            return std::fabs(mDouble) <= FLT_MAX ? static_cast<float>(mDouble)
                                                 : std::copysign(HUGE_VALF, static_cast<float>(mDouble > 0 ? 1 : -1));
        default: return 0;
    }
}

int32_t ControlValue::AsInt() const {
    switch (mTag) {
        case kFloat: return RoundToInt(mFloat);
        case kInt:
        case kMidiValue:
        case kChannel: return mInt;
        case kDouble: return RoundToInt(mDouble);
        default: return 0;
    }
}

double ControlValue::AsDouble() const {
    switch (mTag) {
        case kFloat: return mFloat;
        case kInt:
        case kMidiValue:
        case kChannel: return mInt;
        case kDouble: return mDouble;
        default: return 0;
    }
}

// The limits are those of the setters, so 300.0 put into a kMidiValue gives 127. A kText value
// matches no case and stays unchanged; CellValue::Assign deals with texts before it calls this.
void ControlValue::AssignConverted(const ControlValue& source) {
    switch (mTag) {
        case kFloat: mFloat = source.AsFloat(); break;
        case kInt: mInt = source.AsInt(); break;
        case kMidiValue: mInt = std::clamp(source.AsInt(), 0, 127); break;
        case kChannel: mInt = std::clamp(source.AsInt(), 0, 16); break;
        case kDouble: mDouble = source.AsDouble(); break;
    }
}

bool ControlValue::IsGreater(const ControlValue& other) const {
    switch (mTag) {
        case kFloat: return mFloat > other.mFloat;
        case kInt:
        case kMidiValue:
        case kChannel: return mInt > other.mInt;
        case kDouble: return mDouble > other.mDouble;
        default: return false;
    }
}

bool ControlValue::IsLess(const ControlValue& other) const {
    switch (mTag) {
        case kFloat: return !(mFloat >= other.mFloat);  // true for anything that is not a number
        case kInt:
        case kMidiValue:
        case kChannel: return mInt < other.mInt;
        // As with floats, NaN on either side gives true here, while IsGreater gives false for the
        // same pair.
        case kDouble: return !(mDouble >= other.mDouble);
        default: return false;
    }
}

}  // namespace ZA::PVX
