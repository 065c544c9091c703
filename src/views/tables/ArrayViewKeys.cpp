// Moving about in a table, and in its selection, by keys and commands.
#include <cmath>

#include "uia/Keys.h"
#include "views/tables/ArrayView.h"

using namespace ZA::UIA;

// The direction is -1 for left and up.
void ArrayView::MoveByArrow(bool isUpright, int32_t direction, uint32_t modifiers) {
    const bool isValues = isUpright && !mParams.Is2DGraphType();
    if (modifiers & kCtrl && !isValues) {
        TableSpan span = isUpright ? mParams.mSelY : mParams.mSelX;
        (modifiers & kShift ? span.start : span.length) += direction;
        isUpright ? mParams.SetSelectionY(span) : mParams.SetSelectionX(span);
        return ShowSelectionText();
    }
    TableAxis& axis = isUpright ? GetUprightAxis() : mColumns;
    if (!(modifiers & kShift))
        axis.Scroll(axis.GetWindow().length / 4 * (isValues ? -direction : direction));
    else
        direction < 0 ? axis.ZoomIn() : axis.ZoomOut();
    ShowViewRangeText();
}

bool ArrayView::OnKeyDown(const KeyEventData& event) {
    if (!IsProtected()) return Param2DView::OnKeyDown(event);
    if (!IsSelected() || !HasData() || IsPressed()) return false;
    const int32_t key = event.key & 0xFFFF;
    switch (key) {
        case kKeyTab: mParams.ToggleMouseMode(); return true;
        case kKeyArrowLeft:
        case kKeyArrowRight: MoveByArrow(false, key == kKeyArrowLeft ? -1 : 1, event.key); return true;
        case kKeyArrowUp:
        case kKeyArrowDown: MoveByArrow(true, key == kKeyArrowUp ? -1 : 1, event.key); return true;
        case kKeyPageUp:
        case kKeyPageDown:
            mParams.StepRow(key == kKeyPageUp ? -1 : 1);
            ApplyViewport();
            ShowViewRangeText();
            return true;
        case 'A':
            if (event.key & kCtrl) SelectShown(true, true);
            return event.key & kCtrl;
        default: return false;
    }
}

void ArrayView::SelectShown(bool columns, bool rows) {
    const auto shown = [](const TableAxis& axis) {
        const auto round = [](double cell) {
            return static_cast<int32_t>(std::clamp<double>(cell + 0.5, 0, TRealArray::kMaxCells));
        };
        const int32_t first = round(axis.GetWindow().first);
        return TableSpan{first, round(axis.GetWindow().first + axis.GetWindow().length) - first};
    };
    ApplyViewport();
    if (columns) mParams.SetSelectionX(shown(mColumns));
    if (rows)
        mParams.SetSelectionY(mParams.Is2DGraphType() ? shown(mRows)
                                                      : TableSpan{static_cast<int32_t>(GetShownRow()), 1});
    ShowSelectionText();
}

void ArrayView::ShowAll() {
    ApplyViewport();
    mColumns.ShowAll();
    GetUprightAxis().ShowAll();
}

void ArrayView::ShowSelection() {
    ApplyViewport();
    mColumns.Show(mParams.mSelX.start, mParams.mSelX.length);
    if (mParams.Is2DGraphType()) mRows.Show(mParams.mSelY.start, mParams.mSelY.length);
}
