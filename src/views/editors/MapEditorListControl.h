/*
 * Declares a list whose columns fall into numbers and the rest. HoldsNumbers makes that division,
 * and editing, resizing and alignment all follow it.
 */
#pragma once

#include "views/lists/KalvoroListControl.h"

// The columns of the zones' list. The last one takes what the others leave.
class MapEditorListControl : public KalvoroListControl {
public:
    using SortKeys = std::vector<ZA::PVX::DETAIL::SortKey>;
    // The values index the table of titles and widths in AttachToForm, so both must keep the same
    // order.
    enum Column : int32_t {
        kLowKey,
        kHighKey,
        kName,
        kTranspose,
        kLowVelocity,
        kHighVelocity,
        kRootKey,
        kData,
        kFile,
        kLocation,
        kNumColumns
    };

    const SortKeys& GetSortKeys() const { return mSortKeys; }
    void RestoreSortKeys(const SortKeys& keys);  // the first one may be descending

    void AttachToForm(ZA::PVX::Form* form) override;
    void Layout() override;
    bool IsColumnResizable(int32_t column) const override { return !HoldsNumbers(column); }
    void DrawCell(Picture& picture, int32_t row, int32_t column, const TRect& rect) override;
    void DrawHeaderCell(Picture& picture, int32_t column, const TRect& rect) override;

private:
    // Relies on the order of Column: a number column added after kRootKey would count as text.
    static bool HoldsNumbers(int32_t column) { return column <= kRootKey && column != kName; }
    static void Align(ZA::PVX::DETAIL::TextPanelItem& item, int32_t column);

    bool mIsFitting = false;
};
