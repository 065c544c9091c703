/*
 * Keeps a switch's entries in step with the snapshots: changes just set mDirty, and the next
 * OnTick() compares names and updates the layout if they differ.
 */
#include "views/controls/SnapView.h"

#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<SnapViewData, SnapView> gSnapMaker;

std::vector<TStr> SnapView::ListSnapshots() const {
    int32_t selected = 0;
    return mpModule->mpInstr->ListSnapshots(selected);
}

void SnapView::Invalidate(uint32_t flags) {
    if (flags & kRefreshSnapshots) mDirty = true;
    if (flags != kRefreshSnapshots) SwitchView::Invalidate(flags);
}

void SnapView::Layout() {
    mNames = ListSnapshots();
    SwitchView::Layout();
}

void SnapView::OnTick() {
    if (!mDirty) return;
    if (ListSnapshots() != mNames) Update(kRefreshLayout);
    // Calls the base directly, as the override would merely set mDirty again.
    SwitchView::OnValueChanged();
    mDirty = false;
}
