// The page of a module inside a core cell. Well-known properties have controls of their own; the others are rows of a
// list.

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <map>

#include "gp/Messages.h"
#include "model/DocumentHost.h"
#include "platform/Text.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/lists/ListControl2.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FormIds.h"
#include "tools/TStr.h"
#include "uia/HMenu.h"
#include "views/ViewHost.h"
#include "views/coretable/KXTableDialog.h"
#include "views/pictures/KalvoroPictureManager.h"
#include "views/properties/KXPropertiesForm.h"
#include "views/properties/PageTable.h"
#include "views/properties/pictures/PropertiesPictureForm.h"

using namespace ZA::PVX;

namespace {

// Refresh sorts the properties of mCoreTarget into mDedicated and mListed and fills the controls
// from them. OnControlEvent goes the other way: it finds the property by control id or row number,
// changes it and refreshes the page. The two containers are therefore valid just until the next
// Refresh.
class PrpFuncKXModForm : public KXPropertiesForm {
public:
    enum ControlId : int32_t {
        kListTitle = 3,
        kList = 4,
        kListFrame = 5,
        kPrecision = 6,
        kPrecisionLabel = 7,
        kLook = 8,
        kRadiosLabel = 9,
        kType = 10,
        kSolid = 11,
        kSolidLabel = 12,
        kTypeLabel = 13,
        kValue = 14,
        kValueLabel = 15,
        kTable = 18,
        kBottomLine = 20,
        kSecondRadio = 21,
        kFirstRadioLabel = 22,
        kSecondRadioLabel = 23,
        kFirstRadio = 24,
        kLookLabel = 25,
        kLoadIcon = 26,
        kIconLine = 27,
        kIconPreview = 28,
        kClearIcon = 29,
        kIconLabel = 30,
        kBracket = 42,
        kIconFrame = 901,
    };

protected:
    void BindAll() override;
    void Refresh() override;
    bool OnControlEvent(int32_t id, int32_t event, void* data) override;

private:
    using Property = ZA::SDI::Property;
    enum Column : int32_t { kNameColumn, kValueColumn };

    static std::string FormatValue(const Property& property);

    // Fills the control as well as recording it in mDedicated, so Refresh needs no second pass for
    // these properties.
    bool AssignDedicatedControl(const Property& property);  // false: it belongs in the list
    void Assign(const Property& property, std::initializer_list<int32_t> ids);
    void FillRadios(const Property& property);
    void FillMenu(const Property& property, int32_t id);
    void FillValue(const Property& property);
    void ShowIcon(const Property& property);
    void FillList();
    void StackRows();

    void OnDedicatedControl(int32_t id, const Property& property, const void* data);
    void OnCellClicked(const Property& property);
    void ChooseEntry(const Property& property);
    void ParseValue(const std::string& text, const Property& property);
    void SetNumber(const Property& property, double value);
    void EditTable(const Property& property);
    void LoadIcon(const Property& property);

    // One property can stand under two ids, as the radios and the two icon buttons do. A missing
    // id means that the module lacks the property, which StackRows uses to hide controls.
    std::map<int32_t, Property> mDedicated;  // by control
    // The index is the row number in the list, so the order must stay that of the rows.
    std::vector<Property> mListed;           // by row
    // Shares ownership of the picture because the preview is given a bare pointer to it.
    std::shared_ptr<const ZA::UIA::Picture> mIcon;
};

void PrpFuncKXModForm::BindAll() {
    ListControl2& list = Get<ListControl2>(kList);
    list.SetColumn(kNameColumn, "Property", 80);
    list.SetColumn(kValueColumn, "Value", 100);
    list.SetColumnEditMode(kValueColumn, true);
    // A row number is used as an index into mListed, so sorting the rows would make edits hit the
    // wrong property.
    list.SetSortable(false);
    list.SetSelectionMode(ListControl2::kSingleRow);
    Get<LabelControl>(kIconPreview).SetBackgroundKind(DETAIL::PanelItem::kPicture);
    // Besides the list, these are the ids that can become keys of mDedicated. A new dedicated
    // control must be added here too.
    Listen({kList, kFirstRadio, kSecondRadio, kPrecision, kType, kValue, kTable, kSolid, kLook, kLoadIcon, kClearIcon});
}

// ---- Showing

std::string PrpFuncKXModForm::FormatValue(const Property& property) {
    switch (property.GetValueType()) {
        case ZA::SD::kIntegerValue:
            // An integer with a list editor shows the text of its entry instead of the bare
            // number.
            return property.GetEditorKind() == ZA::SD::kListEditor ? property.GetEntryText(property.GetInt())
                                                                   : std::to_string(property.GetInt());
        case ZA::SD::kFloatValue: return TStr::ConstructFormatted("%.16g", property.GetFloat()).Text();
        case ZA::SD::kStringValue: return property.GetString();
        case ZA::SD::kTableValue: return "<table>";
        default: return "???";
    }
}

// Rebuilds the page from the current state of mCoreTarget. FillList and StackRows read the two
// containers, so they must run after the loop has filled them.
void PrpFuncKXModForm::Refresh() {
    mDedicated.clear();
    mListed.clear();
    for (const Property& property : mCoreTarget.GetProperties()) {
        // Hidden properties and the name get neither a control nor a row.
        if (property.IsHidden() || property == mCoreTarget.FindNameProperty()) continue;
        if (!AssignDedicatedControl(property)) mListed.push_back(property);
    }
    FillList();
    StackRows();
    // A signal type other than 0 locks the precision menu, even if the precision property itself
    // is writable.
    const bool isInteger = mCoreTarget.Find(ZA::SD::kSignalTypeProperty).GetInt() != 0;
    for (const auto& [id, property] : mDedicated)
        Get(id).SetEnabled(!property.IsReadOnly() && !(id == kPrecision && isInteger));
}

// Placement decides first, then the name or the editor kind. Names are compared literally, so
// renaming a property moves it to another control.
bool PrpFuncKXModForm::AssignDedicatedControl(const Property& property) {
    const std::string name = property.GetName();
    switch (property.GetPlacement()) {
        case ZA::SD::kListPlace: return false;
        case ZA::SD::kSignalPlace:
            // Both names use the same pair of radios. Other properties in this place go to the
            // precision menu.
            if (name == "Signal Type" || name == "Signal Mode")
                FillRadios(property);
            else
                FillMenu(property, kPrecision);
            break;
        case ZA::SD::kValuePlace:
            // A value with fixed choices becomes a menu with its own label; other values get the
            // typed field.
            if (property.GetEditorKind() == ZA::SD::kListEditor) {
                Get<LabelControl>(kTypeLabel).SetText(name);
                FillMenu(property, kType);
            } else {
                FillValue(property);
            }
            break;
        case ZA::SD::kLookPlace:
            if (name == "Solid") {
                Get<SwitchControl>(kSolid).SetValue(property.GetInt());
                Assign(property, {kSolid});
            } else if (name == "Look") {
                FillMenu(property, kLook);
            } else if (name == "Icon") {
                ShowIcon(property);
            }
            break;
        case ZA::SD::kTablePlace:
            // The table button shares this label with the value field, which is why StackRows puts
            // both controls in one spot.
            Get<LabelControl>(kValueLabel).SetText(name);
            Assign(property, {kTable});
            break;
    }
    return true;
}

// An id that is already taken is overwritten, so the last property assigned to a control is the
// one it edits.
void PrpFuncKXModForm::Assign(const Property& property, std::initializer_list<int32_t> ids) {
    for (const int32_t id : ids) mDedicated[id] = property;
}

// Expects at least two entries, since entries 0 and 1 are read without a check. The radios compare
// entry values, not positions: if the entries have the values 0 and 2 and the property holds 2,
// the second radio is on. A value that matches neither leaves both off.
void PrpFuncKXModForm::FillRadios(const Property& property) {
    Get<LabelControl>(kRadiosLabel).SetText(property.GetName());
    for (const int32_t index : {0, 1}) {
        const int32_t value = property.GetEntryValue(index);
        Get<LabelControl>(index ? kSecondRadioLabel : kFirstRadioLabel).SetText(property.GetEntryText(value));
        Get<SwitchControl>(index ? kSecondRadio : kFirstRadio).SetValue(property.GetInt() == value);
    }
    Assign(property, {kFirstRadio, kSecondRadio});
}

// Joins the entry texts with commas, so "A", "B" and "C" become "A,B,C". The selection is a
// position, found by comparing entry values; a value without an entry selects position 0.
void PrpFuncKXModForm::FillMenu(const Property& property, int32_t id) {
    std::string items;
    int32_t selected = 0;
    for (int32_t i = 0; i < property.GetEntryCount(); ++i) {
        items += (i ? "," : "") + property.GetEntryText(property.GetEntryValue(i));
        if (property.GetEntryValue(i) == property.GetInt()) selected = i;
    }
    ButtonMenuControl& menu = Get<ButtonMenuControl>(id);
    if (menu.GetMenu().GetItemCount() == 0) menu.SetMenuItems(items);  // a menu always serves the same property
    menu.SetSelectedIndex(selected);
    Assign(property, {id});
}

// The type decides the format and the limits. The value itself is passed as a double for integers
// too, so GetFloat is read in both cases.
void PrpFuncKXModForm::FillValue(const Property& property) {
    ValueEditControl& field = Get<ValueEditControl>(kValue);
    const bool isInteger = property.GetValueType() == ZA::SD::kIntegerValue;
    field.SetValueType(isInteger ? ValueEditControl::kInteger : ValueEditControl::kDouble);
    field.SetFormat(isInteger ? "" : "%.15G");
    // The lower limit is -DBL_MAX because DBL_MIN is the smallest positive normal number, not the
    // most negative one.
    field.SetMinimum(isInteger ? ControlValue::FromInt(property.GetIntMin()) : ControlValue::FromDouble(-DBL_MAX));
    field.SetMaximum(isInteger ? ControlValue::FromInt(property.GetIntMax()) : ControlValue::FromDouble(DBL_MAX));
    field.SetValue(ControlValue::FromDouble(property.GetFloat()));
    Get<LabelControl>(kValueLabel).SetText(property.GetName());
    Assign(property, {kValue});
}

void PrpFuncKXModForm::ShowIcon(const Property& property) {
    LabelControl& preview = Get<LabelControl>(kIconPreview);
    // The rectangle is kept and put back after the picture is set, so the preview holds its place
    // and size in the layout even if loading a picture resizes it.
    const TRect rect = preview.GetRect();
    mIcon = property.GetPicture();
    // The cast just satisfies the parameter type; mIcon keeps the picture alive while the preview
    // points to it.
    preview.SetLoadedPicture(const_cast<ZA::UIA::Picture*>(mIcon.get()));
    preview.SetRect(rect);
    Assign(property, {kLoadIcon, kClearIcon});
}

void PrpFuncKXModForm::FillList() {
    ListControl2& list = Get<ListControl2>(kList);
    const auto rows = static_cast<int32_t>(mListed.size());
    // The row count is touched only when it differs; otherwise the existing rows are kept and
    // their texts overwritten.
    if (list.GetRowCount() != rows) list.SetRowCount(rows, true);
    for (int32_t row = 0; row < rows; ++row) {
        const Property& property = mListed[row];
        list.SetCellText(row, kNameColumn, property.GetName() + (property.IsReadOnly() ? " [R]" : ""));
        list.SetCellText(row, kValueColumn, FormatValue(property));
    }
}

// Moves the visible groups up against each other. Each shift is measured from where a group stands
// now, so running this again on an unchanged page moves nothing. Example: the first group has its
// top at 20 and its bottom at 40. It moves by 6 - 20 = -14, ends at 26, and the next group starts
// at 32.
void PrpFuncKXModForm::StackRows() {
    constexpr int32_t kGap = 6;
    const auto has = [this](int32_t id) { return mDedicated.contains(id); };
    const auto offset = [this](int32_t id, TPoint by) {
        TRect rect = Get(id).GetRect();
        rect.Offset(by);
        Get(id).SetRect(rect);
    };
    int32_t top = kGap;
    const auto stack = [&](bool shown, const std::vector<int32_t>& ids) {  // the first of them is the highest
        ShowControls(ids, shown);
        // A hidden group leaves top as it is and so takes no room.
        if (!shown) return;
        // Worked out once, before top changes, so that the whole group moves by the same distance
        // and keeps its inner layout.
        const int32_t down = top - Get(ids.front()).GetRect().top;
        for (const int32_t id : ids) {
            offset(id, {0, down});
            // Controls of a group can stand side by side, so the lowest bottom edge counts, not
            // that of the last control.
            top = std::max(top, Get(id).GetRect().bottom + kGap);
        }
    };
    stack(has(kFirstRadio), {kRadiosLabel, kBracket, kFirstRadioLabel, kFirstRadio, kSecondRadioLabel, kSecondRadio});
    stack(has(kPrecision), {kPrecisionLabel, kPrecision});
    // kValue is moved even if the module has just a table, because the table button takes its
    // position from it below. The two calls after this one then hide the control that is not
    // needed.
    stack(has(kValue) || has(kTable), {kValueLabel, kValue});
    ShowControls({kValue}, has(kValue));
    ShowControls({kTable}, has(kTable));
    offset(kTable, Get(kValue).GetRect().GetTopLeft() - Get(kTable).GetRect().GetTopLeft());  // no module has both
    stack(has(kType), {kTypeLabel, kType});
    // Look, solid and icon controls form one block, and the solid property decides whether it is
    // shown.
    stack(has(kSolid), {kLookLabel, kLook, kSolidLabel, kSolid, kIconLine, kIconLabel, kIconFrame, kIconPreview,
                        kLoadIcon, kClearIcon});
    stack(!mDedicated.empty(), {kBottomLine});
    stack(!mListed.empty(), {kListTitle, kListFrame, kList});
    Invalidate();
    InvalidateAll();
}

// ---- Editing. Properties are copied first: every step refreshes the page.

bool PrpFuncKXModForm::OnControlEvent(int32_t id, int32_t event, void* data) {
    if (id != kList) {
        // The contains test also keeps the lookup below from inserting an empty property, which
        // operator[] does for a missing key.
        if (event != kChanged || !mDedicated.contains(id)) return false;
        // Unfinished input is swallowed here, so a property changes once per finished entry and
        // not while the user types.
        if (id == kValue && !static_cast<const ValueEventData*>(data)->final) return true;
        OnDedicatedControl(id, Property(mDedicated[id]), data);
        RefreshAll();
        return true;
    }
    if (event != kCellClicked && event != kCellEdited) return false;
    const auto& cell = *static_cast<const DETAIL::ListEventData*>(data);
    if (cell.column != kValueColumn || cell.row < 0 || cell.row >= std::ssize(mListed)) return false;
    // Refresh clears mListed, so a reference into it would dangle as soon as the change refreshes
    // the page.
    const Property property = mListed[cell.row];
    if (event == kCellClicked)
        OnCellClicked(property);
    else
        ParseValue(std::string(Get<ListControl2>(kList).GetCellText(cell.row, kValueColumn)), property);
    RefreshAll();
    return true;
}

void PrpFuncKXModForm::OnDedicatedControl(int32_t id, const Property& property, const void* data) {
    switch (id) {
        case kFirstRadio:
        // The comparison serves as the entry index: false is entry 0 for the first radio, true is
        // entry 1 for the second.
        case kSecondRadio: return SetNumber(property, property.GetEntryValue(id == kSecondRadio));
        case kSolid: return SetNumber(property, Get<SwitchControl>(id).GetValue());
        case kValue: return SetNumber(property, static_cast<const ValueEventData*>(data)->value.AsDouble());
        case kTable: return EditTable(property);
        case kLoadIcon: return LoadIcon(property);
        case kClearIcon:
            // Without a picture there is nothing to clear, so no change is made.
            if (property.GetPicture()) ChangeCoreProperty(mCoreTarget, property, [&] { property.SetPicture(nullptr); });
            return;
        // Serves the precision, type and look menus. The position is turned back into an entry
        // value, which works because FillMenu adds the entries in index order.
        default: return SetNumber(property, property.GetEntryValue(Get<ButtonMenuControl>(id).GetSelectedIndex()));
    }
}

// Splits the properties into those typed in the cell and those edited through a menu or a dialog.
// The typed ones return here and come back later as kCellEdited.
void PrpFuncKXModForm::OnCellClicked(const Property& property) {
    const ZA::SD::ValueType type = property.GetValueType();
    const bool isChosen = property.GetEditorKind() == ZA::SD::kListEditor;
    const bool isTyped = !isChosen && type != ZA::SD::kTableValue && type != ZA::SD::kPictureValue;
    // Edit mode belongs to the whole column, so it is set anew for the property of each clicked
    // row. Read-only rows switch it off.
    Get<ListControl2>(kList).SetColumnEditMode(kValueColumn, isTyped && !property.IsReadOnly());
    if (isTyped || property.IsReadOnly()) return;
    if (isChosen)
        ChooseEntry(property);
    else if (type == ZA::SD::kTableValue)
        EditTable(property);
    else
        LoadIcon(property);
}

void PrpFuncKXModForm::ChooseEntry(const Property& property) {
    // Item ids start well above 0 so that a result without a choice cannot be mistaken for the
    // first entry. The third entry has the id 1002, and 1002 - 1000 gives index 2 again. Results
    // below 1000 leave the property alone.
    constexpr int32_t kFirstItem = 1000;
    ZA::UIA::HPopupMenu menu;
    menu.CreatePopup();
    for (int32_t i = 0; i < property.GetEntryCount(); ++i) {
        const int32_t value = property.GetEntryValue(i);
        menu.InsertItem(-1, property.GetEntryText(value).c_str(), kFirstItem + i,
                        value == property.GetInt() ? menu.kChecked : 0);
    }
    const int32_t item = menu.TrackPopup(nullptr, GetWindow(), false, nullptr);
    if (item >= kFirstItem) SetNumber(property, property.GetEntryValue(item - kFirstItem));
}

// Strings are taken as typed. Text that is not a number is ignored, and so is a number that does
// not suit an integer property. With limits 0 and 10, for example, 3.5 fails the trunc test and 12
// the range test; neither is rounded or clamped.
void PrpFuncKXModForm::ParseValue(const std::string& text, const Property& property) {
    if (property.GetValueType() == ZA::SD::kStringValue) {
        if (text != property.GetString()) ChangeCoreProperty(mCoreTarget, property, [&] { property.SetString(text); });
        return;
    }
    const std::optional<double> number = platform::ParseNumber(text);
    if (!number) return;
    const bool isAllowedInteger =
        *number == std::trunc(*number) && *number >= property.GetIntMin() && *number <= property.GetIntMax();
    if (property.GetValueType() == ZA::SD::kFloatValue || isAllowedInteger) SetNumber(property, *number);
}

// The common way in for radios, switches, menus, the value field and typed cells. An equal value
// returns early, so no change is made for it. Integers are compared through GetFloat as well,
// which lets one test serve both types.
void PrpFuncKXModForm::SetNumber(const Property& property, double value) {
    if (value == property.GetFloat()) return;
    ChangeCoreProperty(mCoreTarget, property, [&] {
        if (property.GetValueType() == ZA::SD::kIntegerValue)
            property.SetInt(ControlValue::FromDouble(value).AsInt());
        else
            property.SetFloat(value);
    });
}

// The dialog gets the undo manager itself, so this edit does not go through ChangeCoreProperty.
void PrpFuncKXModForm::EditTable(const Property& property) {
    KXTableDialog().Run(GetWindow(), property, mCoreTarget.GetUndoManager());
}

void PrpFuncKXModForm::LoadIcon(const Property& property) {
    // A copy, so that the icon goes to the module that was shown when the file dialog opened, even
    // if the page turns to another one meanwhile.
    const ZA::SDI::PropertySet item = mCoreTarget;
    ZA::GP::FileName file;
    // The cast is to a reference and throws std::bad_cast if the view host is not a DocumentHost.
    // A cancelled dialog ends here without a change.
    if (!AskForImageFile(dynamic_cast<DocumentHost&>(GetViewHost()), file)) return;
    const std::shared_ptr<const ZA::UIA::Picture> picture = ReadPictureFile(file);
    if (!picture) return;
    // The longer side decides, so a wide but low picture is refused too. A side exactly at the
    // limit is accepted.
    if (std::max(picture->width, picture->height) > ZA::SD::kMaxIconSide)
        ShowMessageBox("An icon can be at most 512 pixels wide and high.");
    else
        ChangeCoreProperty(item, property, [&] { property.SetPicture(picture); });
}

// Ties this form to the id that PropertiesFunctionForm::ShowCoreModule turns to. The form must
// stay a KXPropertiesForm, or the cast there fails.
const PageTable kCorePage{{FormId::kFunctionCore, MakeForm<PrpFuncKXModForm>}};

}  // namespace
