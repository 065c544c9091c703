/*
 * Sets up the columns of the zones' list and keeps their widths, alignment and sorting in order.
 * AttachToForm creates the columns, and from then on each Layout refits the last one. The two draw
 * methods align the item they are about to reuse and leave the drawing to the base class.
 */
#include "views/editors/MapEditorListControl.h"

#include "tools/Scopes.h"

void MapEditorListControl::AttachToForm(ZA::PVX::Form* form) {
    KalvoroListControl::AttachToForm(form);
    constexpr struct {
        const char* title;
        int32_t width;
    } kColumns[kNumColumns] = {{"  L", 28},  {"  R", 28},  {"Name", 104}, {" Trp", 32}, {"LVel", 32},
                               {"HVel", 32}, {"Root", 32}, {"Data", 40},  {"File", 60}, {"Location", 100}};
    for (int32_t column = 0; column < kNumColumns; ++column) {
        SetColumn(column, kColumns[column].title, kColumns[column].width);
        if (HoldsNumbers(column)) SetColumnEditKind(column, ZA::PVX::DETAIL::kTextEditor);
    }
    SetColumnMinimumWidth(kLocation, kColumns[kLocation].width);
    SetSelectionMode(kSeveralRows);
    SetScrollSelectionIntoView(true);
    SetAcceptsDrops(true);
}

void MapEditorListControl::Layout() {
    KalvoroListControl::Layout();
    // Before AttachToForm has made the columns there is nothing to fit. The flag stops a Layout
    // that runs inside FitColumnToWidth from fitting again.
    if (mIsFitting || GetColumnCount() < kNumColumns) return;
    const ChangeScope fitting(mIsFitting, true);
    FitColumnToWidth(kLocation);
}

void MapEditorListControl::RestoreSortKeys(const SortKeys& keys) {
    SetSortKey(keys.front().column, keys.front().direction);
    // SetSortKey takes a single key, so the whole list is stored after it. keys must not be empty.
    mSortKeys = keys;
    Resort();
}

void MapEditorListControl::Align(ZA::PVX::DETAIL::TextPanelItem& item, int32_t column) {
    using ZA::PVX::DETAIL::TextItem;
    item.text.SetHorizontalAlign(HoldsNumbers(column) ? TextItem::kRight : TextItem::kLeft);
}

void MapEditorListControl::DrawCell(Picture& picture, int32_t row, int32_t column, const TRect& rect) {
    Align(mCellItem, column);
    KalvoroListControl::DrawCell(picture, row, column, rect);
}

void MapEditorListControl::DrawHeaderCell(Picture& picture, int32_t column, const TRect& rect) {
    Align(mHeaderItem, column);
    KalvoroListControl::DrawHeaderCell(picture, column, rect);
}
