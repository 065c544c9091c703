/*
 * Resets the direction when the primary sort column changes, and computes the width a column can
 * fill.
 */
#include "views/lists/KalvoroListControl.h"

void KalvoroListControl::Sort(const std::vector<ZA::PVX::DETAIL::SortKey>& keys) {
    // The same column again goes straight to the base class, with the direction it was given.
    if (keys.empty() || keys[0].column == mLastPrimaryColumn) return ListControl2::Sort(keys);
    constexpr int32_t kAscending = 0;
    // Stored before SetSortKey(), whose call back into Sort() would otherwise end up here again
    // without end.
    mLastPrimaryColumn = keys[0].column;
    SetSortKey(mLastPrimaryColumn, kAscending);  // comes back here
}

void KalvoroListControl::FitColumnToWidth(int32_t column) {
    int32_t width = GetViewRect().GetWidth();
    for (int32_t other = 0; other < GetColumnCount(); ++other)
        if (other != column) width -= GetColumnWidth(other) + GetColumnGap();
    // A negative rest leaves the column alone, and an equal width avoids a needless change.
    if (width >= 0 && width != GetColumnWidth(column)) SetColumnWidth(column, width);
}
