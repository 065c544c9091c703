#pragma once

#include "app/panelsets/FormRowList.h"

// The ensemble's panel sets, and a last row that makes a new one. A click recalls a set, a double click renames it.
class PanelSetsList : public FormRowList {
public:
    enum RowControlId : int32_t { kName = 1, kStore = 2, kDelete = 3, kNew = 1 };

    bool IsRowSelected(int32_t row) const override;  // while the panel is as that set has it
    void SetRowSelectedFlag(int32_t row, bool selected) override;
    bool OffersEventToSubForm(int event, void* data) override;
    bool HandleEvent(int event, void* data) override;
    bool NotifyList(int32_t event, ZA::PVX::DETAIL::ListEventData& data) override;

private:
    void Rebuild() override;
    void OnRowChanged(int32_t row, int32_t id) override;
    int32_t GetShownSlot() const;  // of the set that the panel shows; -1: none
    bool IsSetRow(int32_t row) const { return row >= 0 && row < std::ssize(mSlots); }

    std::vector<int32_t> mSlots;  // of the store, one for each row but the last
    int32_t mDrawnSlot = -1;      // highlighted
};
