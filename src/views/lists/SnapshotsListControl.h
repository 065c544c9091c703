#pragma once

#include "views/lists/FixColumnListControl.h"

// The snapshots of a bank, by number and name. Slots count from 0 and are shown from 1.
class SnapshotsListControl : public FixColumnListControl {
public:
    enum Column : int32_t { kNumber, kName };

    void SetRow(int32_t row, int32_t slot, const std::string& name);
    int32_t GetSlot(int32_t row) const { return GetCellValue(row, kNumber).AsInt() - 1; }
    int32_t FindRow(int32_t slot) const { return FindRowByData(slot); }  // -1 when it has none
    int32_t CountSelected() const { return GetSelectedRowCount(); }
    void ShowFirstSelected();

    void AttachToForm(ZA::PVX::Form* form) override;
    void Sort(const std::vector<ZA::PVX::DETAIL::SortKey>& keys) override;
};
