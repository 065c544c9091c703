/*
 * Shows the elements of a table as rows and writes typed numbers straight back into it. The table
 * is fetched anew through the form for each access, so a resized or replaced one is picked up.
 * Reading and writing both follow the table's element type, and after each write the holder is
 * told, so that it can update what depends on the values.
 */
#include "views/coretable/KXValuesListControl.h"

#include "pvx/forms/Form.h"
#include "pvx/lists/ListData.h"
#include "tools/Scopes.h"
#include "uia/Events.h"
#include "uia/Keys.h"

using namespace ZA::PVX;
using namespace ZA::PVX::DETAIL;

// Gives null if the list lies on no form or on one that is no Holder. GetTable then gives null as
// well, and the list has no rows.
KXValuesListControl::Holder* KXValuesListControl::GetHolder() const { return dynamic_cast<Holder*>(mForm); }

ZA::SD::ArrayValue* KXValuesListControl::GetTable() const {
    return GetHolder() ? GetHolder()->GetArrayValue() : nullptr;
}

int32_t KXValuesListControl::GetRowCount() const { return GetTable() ? GetTable()->GetCount() : 0; }

const std::string& KXValuesListControl::GetColumnTitle(int32_t column) const {
    static const std::string kTitles[] = {"#", "Value"};
    return kTitles[column == kValueColumn];
}

// T must be the C++ type of the table's elements, because its size is the number of bytes asked
// for.
template <class T>
static T ReadTableElement(const ZA::SD::ArrayValue& table, int32_t row) {
    T value = 0;
    table.ReadElement(row, &value, sizeof value);
    return value;
}

// The editor takes its limits from the kind of this value.
const CellValue& KXValuesListControl::GetCellValue(int32_t row, int32_t column) const {
    const ZA::SD::ArrayValue* table = GetTable();
    // The index column shows the row itself, counted from 0. The result lies in mCell, which the
    // next call overwrites, so a caller must not keep the reference.
    if (column != kValueColumn || !table)
        mCell.SetInt(row);
    else if (table->GetElementType() == ZA::SD::kIntegerSignal)
        mCell.SetInt(ReadTableElement<int32_t>(*table, row));
    else if (table->GetElementType() == ZA::SD::kDoubleSignal)
        mCell.SetDouble(ReadTableElement<double>(*table, row));
    else
        mCell.SetFloat(ReadTableElement<float>(*table, row));
    return mCell;
}

const std::string& KXValuesListControl::GetCellText(int32_t row, int32_t column) const {
    return GetCellValue(row, column).GetText();
}

int32_t KXValuesListControl::GetColumnEditKind(int32_t column) const {
    return column == kValueColumn ? kNumberEditor : kNoEditor;
}

// At most one row is selected. If row 5 is selected while 3 was, a later call that deselects 3
// changes nothing, as mSelectedRow is already 5.
void KXValuesListControl::SetRowSelectedFlag(int32_t row, bool selected) {
    if (selected || row == mSelectedRow) mSelectedRow = selected ? row : -1;
}

void KXValuesListControl::WriteElement(int32_t row, const ControlValue& value) {
    ZA::SD::ArrayValue* table = GetTable();
    if (!table) return;
    // Writes as many bytes as its argument's type has, so each case below must pass the type that
    // the table holds.
    const auto write = [&](auto element) { table->WriteElement(row, &element, sizeof element); };
    // The tag of the present cell follows the table's element type, so the new number is converted
    // to that, whatever kind the editor delivered.
    switch (GetCellValue(row, kValueColumn).GetTag()) {
        case ControlValue::kInt: write(value.AsInt()); break;
        case ControlValue::kDouble: write(value.AsDouble()); break;
        default: write(value.AsFloat());
    }
    Invalidate();
    GetHolder()->OnValueEdited();
}

bool KXValuesListControl::NotifyList(int32_t event, ListEventData& data) {
    if (event == kChanged && data.column == kValueColumn) {
        WriteElement(data.row, static_cast<const ValueEventData*>(data.data)->value);
        return true;
    }
    // Return moves on to the next row and opens its editor, so a column can be typed in one go. If
    // the next cell cannot be selected, the base class gets the event.
    const bool endedByReturn = event == kCellEdited && data.event == ZA::UIA::kKeyDown &&
                               IsEnter(static_cast<const ZA::UIA::KeyEventData*>(data.data)->key);
    if (endedByReturn && SelectCell(data.row + 1, data.column, false, false, false))
        return BeginCellEdit(data.row + 1, data.column);
    return ListControlDefImpl::NotifyList(event, data);
}

// The values take what the numbers and the scroll bar leave.
void KXValuesListControl::Layout() {
    constexpr int32_t kIndexWidth = 50;
    ListControlDefImpl::Layout();
    // Setting a column width can lead back into Layout. The flag ends such an inner call after the
    // base class's part, which prevents endless recursion.
    if (mIsFittingColumns) return;
    const ChangeScope fitting(mIsFittingColumns, true);
    SetColumnWidth(kIndexColumn, kIndexWidth);
    // With a view 200 wide and a gap of 1, the values get 149. The base class then lays out again
    // with the new widths.
    SetColumnWidth(kValueColumn, GetViewRect().GetWidth() - GetColumnGap() - kIndexWidth);
    ListControlDefImpl::Layout();
}
