#pragma once

#include "views/controls/SwitchView.h"

// Chooses one of the entries of a List module.
class ListView : public SwitchView {
public:
    explicit ListView(ListViewData& record) : SwitchView(record) {}

protected:
    int32_t GetEntryCount() const override;
    TStr GetEntryName(int32_t index) const override;
};
