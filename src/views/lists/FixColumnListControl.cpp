/*
 * Refits one chosen column whenever the list is laid out, by way of FitColumnToWidth().
 */
#include "views/lists/FixColumnListControl.h"

void FixColumnListControl::SetStretchColumn(int32_t column) {
    mStretchColumn = column;
    if (GetOwnerForm()) Layout();
}

void FixColumnListControl::Layout() {
    KalvoroListControl::Layout();
    // Changing a column's width can lead back into Layout(); mFitting stops that second round.
    if (mFitting || !GetOwnerForm() || mStretchColumn < 0 || mStretchColumn >= GetColumnCount()) return;
    mFitting = true;
    FitColumnToWidth(mStretchColumn);
    mFitting = false;
}
