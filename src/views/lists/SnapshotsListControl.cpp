/*
 * Sets up a list with a number and a name column, and keeps a selected snapshot in view after each
 * sort.
 */
#include "views/lists/SnapshotsListControl.h"

using namespace ZA::PVX::DETAIL;

void SnapshotsListControl::AttachToForm(ZA::PVX::Form* form) {
    constexpr int32_t kNumberWidth = 24, kAscending = 1;
    FixColumnListControl::AttachToForm(form);
    SetStretchColumn(kName);
    SetSelectionMode(kSeveralRows);
    SetColumn(kNumber, "#", kNumberWidth);
    // Starts with the width that the number column and one gap leave.
    SetColumn(kName, "Name", GetRect().GetWidth() - GetColumnGap() - kNumberWidth);
    SetColumnEditKind(kName, kTextEditor);
    SetSortColumn(kNumber, kAscending);
}

void SnapshotsListControl::SetRow(int32_t row, int32_t slot, const std::string& name) {
    // GetSlot() reads this cell and takes the 1 off again, while FindRow() searches the row data,
    // so both must be set from the same slot.
    if (ListRow* cells = GetRow(row)) cells->SetCellInt(kNumber, slot + 1, kNoEditor);
    SetRowData(row, slot);
    SetCellText(row, kName, name);
}

void SnapshotsListControl::ShowFirstSelected() {
    for (int32_t row = 0; row < GetRowCount(); ++row)
        if (IsRowSelected(row)) return ScrollRowIntoView(row);
}

void SnapshotsListControl::Sort(const std::vector<SortKey>& keys) {
    FixColumnListControl::Sort(keys);
    // Sorting moves rows, and the selected one may have left the visible part.
    ShowFirstSelected();
}
