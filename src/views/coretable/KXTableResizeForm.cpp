/*
 * Asks for an element type, a size and a fill value, and rebuilds the caller's table from them.
 * The type menu picks a row of kElementChoices, which sets the kind and limits of the value field
 * and later the type of the table. Table and "Initialize All" flag are references that change only
 * in Apply, so after a cancel both are as before.
 */
#include "views/coretable/KXTableResizeForm.h"

#include <algorithm>
#include <cfloat>

#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FormIds.h"
#include "views/coretable/TableElements.h"

using namespace ZA::PVX;

namespace {

struct ElementChoice {
    ZA::SD::SignalType type;
    ValueEditControl::ValueType fieldType;
    double minimum, maximum;
};
// The menu's index is used directly as an index here, so both must change together.
constexpr ElementChoice kElementChoices[] = {  // as in the menu
    {ZA::SD::kIntegerSignal, ValueEditControl::kInteger, INT32_MIN, INT32_MAX},
    {ZA::SD::kFloatSignal, ValueEditControl::kFloat, -FLT_MAX, FLT_MAX},
    {ZA::SD::kDoubleSignal, ValueEditControl::kDouble, -DBL_MAX, DBL_MAX}};

}  // namespace

KXTableResizeForm::KXTableResizeForm(ZA::SD::ArrayValue& table, bool& initializeAll)
    : DialogForm(FormId::kCoreTableSize, "Create/Resize Table", kOk), mTable(table), mInitializeAll(initializeAll) {
    // The table's type must be one of the listed ones, as its place in the array becomes the menu
    // index.
    const auto choice = std::ranges::find(kElementChoices, table.GetElementType(), &ElementChoice::type);
    GetControlAs<ButtonMenuControl>(kType)->SetSelectedIndex(static_cast<int32_t>(choice - kElementChoices));
    GetControlAs<SwitchControl>(kInitializeAll)->SetValue(initializeAll);
    GetField(kSize).SetValue(ControlValue::FromInt(table.GetCount()));
    GetField(kValue).SetValue(ControlValue::FromDouble(0));
    // Comes last, since it reads both the chosen type and the value set above.
    RetypeValue();
}

void KXTableResizeForm::RetypeValue() {
    const ElementChoice& choice = kElementChoices[GetControlAs<ButtonMenuControl>(kType)->GetSelectedIndex()];
    ValueEditControl& field = GetField(kValue);
    // The number is read and clamped before the field changes its kind and limits. 3000000000
    // typed as a float becomes 2147483647 when the type changes to integer.
    const double value = std::clamp(field.GetValue().AsDouble(), choice.minimum, choice.maximum);
    field.SetValueType(choice.fieldType);
    field.SetMinimum(ControlValue::FromDouble(choice.minimum));
    field.SetMaximum(ControlValue::FromDouble(choice.maximum));
    field.SetValue(ControlValue::FromDouble(value));
}

void KXTableResizeForm::Apply() {
    mHost->EndEditsIn(this);
    mInitializeAll = GetControlAs<SwitchControl>(kInitializeAll)->GetValue();
    // The old elements are needed after Resize has changed the table.
    const ZA::SD::ArrayValue old = mTable;
    // Elements below this index keep their number, the rest get the value. Going from 4 to 6
    // without "Initialize All", 0 to 3 are kept and 4 and 5 filled; going to 2, the loop ends
    // after two. Numbers pass through double, which converts them to a new type.
    const int32_t kept = mInitializeAll ? 0 : old.GetCount();
    const double value = GetField(kValue).GetValue().AsDouble();
    mTable.Resize(GetField(kSize).GetValue().AsInt(),
                  kElementChoices[GetControlAs<ButtonMenuControl>(kType)->GetSelectedIndex()].type);
    for (int32_t i = 0; i < mTable.GetCount(); ++i)
        SetTableElement(mTable, i, i < kept ? GetTableElement(old, i) : value);
    mConfirmed = true;
}

// OK applies before it closes, so WasConfirmed is already true when the caller's Run returns.
bool KXTableResizeForm::OnControlEvent(int32_t id, int32_t event, void* /*data*/) {
    if (event != kChanged) return false;
    if (id == kType) RetypeValue();
    if (id == kOk) Apply();
    if (id == kOk || id == kCancel) Close();
    return true;
}
