#pragma once

#include <vector>

#include "views/controls/SwitchView.h"

// Recalls one of the snapshots in its instrument's current bank. However many of them change between two ticks, the
// list is made anew once.
class SnapView : public SwitchView {
public:
    explicit SnapView(SnapViewData& record) : SwitchView(record) {}

    void Invalidate(uint32_t flags = 0) override;
    void Layout() override;

protected:
    int32_t GetEntryCount() const override { return static_cast<int32_t>(mNames.size()); }
    TStr GetEntryName(int32_t index) const override { return mNames[index]; }
    void OnValueChanged() override { mDirty = true; }
    void OnTick() override;

private:
    std::vector<TStr> ListSnapshots() const;

    std::vector<TStr> mNames;
    bool mDirty = false;
};
