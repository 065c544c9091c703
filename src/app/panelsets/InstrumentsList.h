#pragma once

#include "app/panelsets/FormRowList.h"

// The ensemble's instruments by name. A click on a name shows that instrument alone, until the next; the eye shows or
// hides it.
class InstrumentsList : public FormRowList {
public:
    enum RowControlId : int32_t { kName = 1, kEye = 3 };

    bool IsRowSelected(int32_t row) const override;  // the soloed one
    void SetRowSelectedFlag(int32_t /*row*/, bool /*selected*/) override {}

private:
    void Rebuild() override;
    void OnRowChanged(int32_t row, int32_t id) override;
    void ToggleShown(TSModul& instrument);

    std::vector<int32_t> mModuleIds;  // one for each row
    int32_t mSoloedId = -1;
};
