#pragma once
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "core/types/ArrayValue.h"

namespace ZA::UIA {
class Picture;
}

namespace ZA::SD {

// Files hold these numbers.
enum PropertyId : int32_t {
    kNameProperty = 1,
    kInfoProperty,
    kSignalTypeProperty,
    kPrecisionProperty,
    kSignalModeProperty,
    kValueProperty,
    kComparisonProperty,
    kTableProperty,
    kSolidProperty,
    kLookProperty,
    kIconProperty,
    kPinAlignmentProperty,
    kCarriesArrayProperty,  // of a quick bus
    kMemberProperty,        // of a member pickup
};

using PropertyMask = uint32_t;
template <class... Ids>
constexpr PropertyMask MaskOf(Ids... ids) {
    return ((PropertyMask{1} << ids) | ... | 0);
}

enum ValueType : int32_t { kIntegerValue = 1, kStringValue = 2, kFloatValue = 4, kTableValue = 5, kPictureValue = 6 };
enum EditorKind : int32_t { kRangeEditor = 1, kListEditor = 2 };
enum Placement : int32_t { kListPlace, kSignalPlace, kValuePlace, kLookPlace, kTablePlace };
enum Look : int32_t { kSmallLook = 1, kLargeLook = 2 };
enum PinAlignment : int32_t { kPinsAtTop = 1, kPinsAtCentre = 2, kPinsAtBottom = 3 };
enum BusMember : int32_t { kClockMember, kRateMember };

constexpr size_t kMaxName = 39;
constexpr size_t kMaxPinName = 23;
constexpr int32_t kMaxIconSide = 512;

// The values of all properties. Its type says which of them an object has.
struct Settings {
    std::string name, info;
    int32_t isInteger = 0;
    int32_t precision = SignalType::k32Bit;
    int32_t isEvent = 0;
    double value = 0;
    int32_t comparison = 0;
    ArrayValue table;
    int32_t isSolid = 0;
    int32_t look = kLargeLook;
    std::shared_ptr<const UIA::Picture> icon;
    int32_t pinAlignment = kPinsAtCentre;
    int32_t carriesArray = 0;
    int32_t member = kClockMember;

    int32_t GetIntegerValue() const;  // the value, cut toward zero and to what fits
    void SetSignalType(const SignalType& type);
};

struct PropertyTemplate {
    struct Entry {
        int32_t value;
        const char* text;
    };

    PropertyId id;
    const char* name;
    ValueType type;
    Placement placement = kListPlace;
    int32_t Settings::*number = nullptr;  // integers
    std::vector<Entry> entries = {};      // none: 0 or 1

    bool Allows(int32_t value) const;
};

std::span<const PropertyTemplate> GetPropertyTemplates();  // in the order in which they are listed
const PropertyTemplate* FindPropertyTemplate(int32_t id);

}  // namespace ZA::SD
