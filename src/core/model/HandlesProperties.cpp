/*
 * Implements the properties that editors show and change. A Property joins an owner with a
 * template that tells its type, its entries and, for some, the integer field it stands for. The
 * getters read the owner's settings; the setters check the value and end in Set, which hands a
 * changed copy of the settings to the owner. PropertySet offers the properties that the owner's
 * mask allows.
 */
#include <algorithm>
#include <cmath>

#include "core/model/Handles.h"
#include "core/model/Instrument.h"
#include "uia/Picture.h"

namespace ZA::SDI {

Property::Property(SD::PropertyOwner* owner, SD::PropertyId id)
    : mOwner(owner), mpTemplate(SD::FindPropertyTemplate(id)) {}

const SD::Settings& Property::GetSettings() const {
    // Lets the getters of a null property answer with default settings instead of testing the
    // owner one by one.
    static const SD::Settings none;
    return mOwner ? mOwner.Get()->mSettings : none;
}

std::string Property::GetName() const { return mOwner ? mpTemplate->name : ""; }

SD::ValueType Property::GetValueType() const {
    // The value property can hold an integer, though its template has one fixed type. Set compares
    // with the template's type, not with this one.
    return mpTemplate->id == SD::kValueProperty && GetSettings().isInteger ? SD::kIntegerValue : mpTemplate->type;
}

SD::EditorKind Property::GetEditorKind() const { return GetEntryCount() ? SD::kListEditor : SD::kRangeEditor; }
SD::Placement Property::GetPlacement() const { return mpTemplate->placement; }
bool Property::IsHidden() const { return mpTemplate->id == SD::kInfoProperty; }
// A null property counts as read-only, so Set turns back before it uses the owner.
bool Property::IsReadOnly() const { return !mOwner || mOwner.Get()->IsLocked(); }

int32_t Property::GetEntryCount() const { return int32_t(mpTemplate->entries.size()); }

int32_t Property::GetEntryValue(int32_t index) const {
    return index >= 0 && index < GetEntryCount() ? mpTemplate->entries[index].value : 0;
}

std::string Property::GetEntryText(int32_t value) const {
    for (const SD::PropertyTemplate::Entry& entry : mpTemplate->entries)
        if (entry.value == value) return entry.text;
    return "";
}

// The first and last entries serve as the limits, so they must be in ascending order: entries 0, 3
// and 7 give 0 to 7.
int32_t Property::GetIntMin() const { return mpTemplate->number ? GetEntryValue(0) : INT32_MIN; }

int32_t Property::GetIntMax() const {
    // Without entries GetEntryValue(-1) gives 0, which max raises to 1, so the range is 0 to 1.
    return mpTemplate->number ? std::max(GetEntryValue(GetEntryCount() - 1), 1) : INT32_MAX;
}

template <class T>
bool Property::Set(SD::ValueType type, T SD::Settings::*field, T value) const {
    if (IsReadOnly() || mpTemplate->type != type) return false;
    SD::Settings settings = GetSettings();
    if constexpr (std::equality_comparable<T>) {
        // An equal value succeeds without a call to ChangeSettings. Pictures compare by pointer,
        // so an equal copy still counts as a change, and so does NaN each time.
        if (settings.*field == value) return true;
    }
    settings.*field = std::move(value);
    mOwner.Get()->ChangeSettings(mpTemplate->id, std::move(settings));
    return true;
}

int32_t Property::GetInt() const {
    return mpTemplate->number ? GetSettings().*mpTemplate->number : GetSettings().GetIntegerValue();
}

bool Property::SetInt(int32_t value) const {
    // The value property has no integer field and stores integers as a double. For other types,
    // such as a name, Set finds the wrong type and answers false.
    if (!mpTemplate->number) return SetFloat(value);
    return mpTemplate->Allows(value) && Set(SD::kIntegerValue, mpTemplate->number, value);
}

double Property::GetFloat() const { return GetValueType() == SD::kFloatValue ? GetSettings().value : GetInt(); }
bool Property::SetFloat(double value) const { return Set(SD::kFloatValue, &SD::Settings::value, value); }

std::string Property::GetString() const {
    return mpTemplate->id == SD::kInfoProperty ? GetSettings().info : GetSettings().name;
}

bool Property::SetString(const std::string& text) const {
    if (mpTemplate->id == SD::kInfoProperty) return Set(SD::kStringValue, &SD::Settings::info, text);
    // The owner decides how long a name may be, so it has to be there before the text is cut. The
    // info text above is stored whole.
    return mOwner && Set(SD::kStringValue, &SD::Settings::name, text.substr(0, mOwner.Get()->GetMaxName()));
}

SD::ArrayValue Property::GetArray() const { return GetSettings().table; }

bool Property::SetArray(const SD::ArrayValue& table) const {
    if (table.GetCount() < 1 || table.GetCount() > SD::ArrayValue::kMaxCount) return false;
    return Set(SD::kTableValue, &SD::Settings::table, table);
}

std::shared_ptr<const UIA::Picture> Property::GetPicture() const { return GetSettings().icon; }

bool Property::SetPicture(std::shared_ptr<const UIA::Picture> picture) const {
    const auto fits = [](int32_t side) { return side >= 1 && side <= SD::kMaxIconSide; };
    // Null skips the check and clears the icon; otherwise both sides must be from 1 to
    // kMaxIconSide.
    if (picture && !(fits(picture->width) && fits(picture->height))) return false;
    return Set(SD::kPictureValue, &SD::Settings::icon, std::move(picture));
}

// ---- Sets

std::string PropertySet::GetDisplayName() const { return Get() ? Get()->GetDisplayName() : ""; }

std::vector<Property> PropertySet::GetProperties() const {
    std::vector<Property> properties;
    // The order of the templates is the order in the list, whatever the owner.
    for (const SD::PropertyTemplate& each : SD::GetPropertyTemplates())
        if (Property property = Find(each.id)) properties.push_back(std::move(property));
    return properties;
}

Property PropertySet::Find(SD::PropertyId id) const {
    // The mask is tested before the conditional, and a null set gives a null property just like a
    // missing one.
    return Get() && Get()->GetPropertyMask() & SD::MaskOf(id) ? Property(Get(), id) : Property();
}

SDE::UndoManager* PropertySet::GetUndoManager() const {
    return Get() ? Get()->GetInstrument().mUndoBuffer.mpUndoManager : nullptr;
}

}  // namespace ZA::SDI
