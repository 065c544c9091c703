/*
 * Describes each editable property in one static table and looks its rows up by number. A row for
 * an integer property points to the member of Settings that holds it, and the other rows leave
 * that pointer null. Settings turns its stored double into an integer, and takes its signal fields
 * over from a SignalType.
 */
#include "core/types/Properties.h"

#include <algorithm>
#include <cmath>

namespace ZA::SD {

int32_t Settings::GetIntegerValue() const {
    // The cast is undefined for what is no number and for what doesn't fit, so both are settled
    // first: 3e9 gives 2147483647, and -2.7 gives -2.
    return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}

void Settings::SetSignalType(const SignalType& type) {
    isInteger = type.kind == SignalType::kInteger;
    // Integers and buses come with other precisions, which the property's entries don't have, so
    // they are stored as 32 bit.
    precision = type.precision == SignalType::k64Bit ? SignalType::k64Bit : SignalType::k32Bit;
    carriesArray = type.IsArray();
}

bool PropertyTemplate::Allows(int32_t value) const {
    if (entries.empty()) return value == 0 || value == 1;
    return std::ranges::find(entries, value, &Entry::value) != entries.end();
}

std::span<const PropertyTemplate> GetPropertyTemplates() {
    // clang-format off
    static const PropertyTemplate templates[] = {
        {kNameProperty, "Name", kStringValue},
        {kInfoProperty, "Info", kStringValue},
        {kSignalTypeProperty, "Signal Type", kIntegerValue, kSignalPlace, &Settings::isInteger,
         {{0, "Float"}, {1, "Integer"}}},
        {kPrecisionProperty, "FP Precision", kIntegerValue, kSignalPlace, &Settings::precision,
         {{SignalType::k32Bit, "32 Bit"}, {SignalType::k64Bit, "64 Bit"}}},
        {kSignalModeProperty, "Signal Mode", kIntegerValue, kSignalPlace, &Settings::isEvent,
         {{0, "Audio"}, {1, "Event"}}},
        {kValueProperty, "Value", kFloatValue, kValuePlace},
        {kComparisonProperty, "Type", kIntegerValue, kValuePlace, &Settings::comparison,
         {{0, "<"}, {1, "<="}, {2, "="}, {3, "!="}, {4, ">="}, {5, ">"}}},
        {kTableProperty, "Table", kTableValue, kTablePlace},
        {kSolidProperty, "Solid", kIntegerValue, kLookPlace, &Settings::isSolid},
        {kLookProperty, "Look", kIntegerValue, kLookPlace, &Settings::look,
         {{kSmallLook, "Small"}, {kLargeLook, "Large"}}},
        {kIconProperty, "Icon", kPictureValue, kLookPlace},
        {kPinAlignmentProperty, "Pin Alignment", kIntegerValue, kListPlace, &Settings::pinAlignment,
         {{kPinsAtTop, "Top"}, {kPinsAtCentre, "Centre"}, {kPinsAtBottom, "Bottom"}}},
        {kCarriesArrayProperty, "Array", kIntegerValue, kListPlace, &Settings::carriesArray},
        {kMemberProperty, "Member", kIntegerValue, kListPlace, &Settings::member,
         {{kClockMember, "C"}, {kRateMember, "R"}}},
    };
    // clang-format on
    return templates;
}

const PropertyTemplate* FindPropertyTemplate(int32_t id) {
    const auto all = GetPropertyTemplates();
    // A row's place is its id less 1, so the table must keep the order of PropertyId without gaps:
    // kSolidProperty, 9, is all[8].
    return id >= 1 && id <= std::ssize(all) ? &all[id - 1] : nullptr;
}

}  // namespace ZA::SD
