// What the mouse does in a table's graph: draw, select, and rotate, raise or scale what is selected.
#include <cmath>
#include <utility>

#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "uia/DragDrop.h"
#include "uia/display/Desktop.h"
#include "views/tables/ArrayView.h"

using namespace ZA::UIA;
using Mode = TArrayViewParams;

static int32_t ToWhole(double position) {
    constexpr double kFarthest = 1 << 29;  // differences fit too
    return static_cast<int32_t>(std::clamp(std::floor(position), -kFarthest, kFarthest));
}

static int32_t WrapIndex(int32_t index, int32_t size) { return (index % size + size) % size; }

void ArrayView::BeginEdit(const char* step) {
    if (!mStep) mStep.emplace(*GetTable(), step);
}

// ---- By mode

void ArrayView::OnGraphDown(TPoint point, uint32_t modifiers) {
    ApplyViewport();
    mIsBesideLast = platform::Desktop::IsDrag(point - mPressPoint, platform::Desktop::kClickTime);
    mPressPoint = point;
    if (mParams.mMouseMode != Mode::kControl) mpModule->Select();  // Shift and Ctrl choose what the mouse does here
    if (mParams.mMouseMode == Mode::kSelect && CanCopyData() && modifiers & (kShift | kCtrl))
        mParams.SetMouseMode(!(modifiers & kCtrl) ? Mode::kRotate : modifiers & kShift ? Mode::kScale : Mode::kAdd);
    switch (mParams.mMouseMode) {
        case Mode::kDraw: return DrawBegin(point, modifiers);
        case Mode::kSelect: return SelectBegin(point);
        case Mode::kScale: return ScaleBegin();
        case Mode::kRotate: mRotated = {}; return ShowStatus("Rotate Mode");
        case Mode::kAdd: mAdded = 0; return ShowStatus("Add Mode");
    }
}

void ArrayView::OnGraphDrag(TPoint point, uint32_t modifiers) {
    if (mParams.mMouseMode >= Mode::kAdd && !IsPressDragged()) return;
    switch (mParams.mMouseMode) {
        case Mode::kDraw: return DrawDrag(point, modifiers);
        case Mode::kSelect: return SelectDrag(point);
        case Mode::kRotate: return RotateDrag(point);
        case Mode::kAdd: return AddDrag(point);
        case Mode::kScale: return ScaleDrag(point);
    }
}

void ArrayView::OnGraphUp(TPoint point, uint32_t modifiers) {
    if (mParams.mMouseMode == Mode::kDraw)
        DrawEnd(point, modifiers);
    else
        OnGraphDrag(point, modifiers);
    if (mConstraint != kPickedOnly) mStatusTicks = 0;
    OnGraphCancelled();
}

void ArrayView::OnGraphCancelled() {
    mStep.reset();
    mConstraint = kFreehand;
    mUnscaled = {};
    if (mParams.mMouseMode >= Mode::kAdd && mParams.mMouseMode <= Mode::kScale) mParams.SetMouseMode(Mode::kSelect);
}

bool ArrayView::OnGraphDoubleClick() {
    if (mParams.mMouseMode == Mode::kSelect) SelectShown(true, true);
    OnGraphCancelled();
    return mParams.mMouseMode != Mode::kDraw || mIsBesideLast;  // dots are drawn one after the other
}

// ---- Drawing

int32_t ArrayView::ToCell(double position, int32_t size) const {
    return GetReading().clip ? std::clamp(ToWhole(position), 0, size - 1) : ToWhole(position);
}

float ArrayView::Quantized(double value) const {
    return mParams.mQuantizeDraw ? GetTable()->Quantize(static_cast<float>(value)) : static_cast<float>(value);
}

// With the value that drawing there would write. Column and row may lie outside a table that counts round.
ArrayView::Cell ArrayView::FindCell(TPoint point, const int32_t* heldRow) const {
    const TRealArray& table = *GetTable();
    const double least = std::min(table.minValue, table.maxValue), most = std::max(table.minValue, table.maxValue);
    const double column = mColumns.ToValue(point.x), row = mRows.ToValue(point.y);
    if (!mParams.Is2DGraphType()) {
        const double value = std::clamp(mValues.ToValue(mGraph.height - 1 - point.y), least, most);
        return {ToCell(column + (GetReading().InterpolatesX() ? 0.5 : 0), table.sizeX),
                ToCell(GetShownRow() + 0.5, table.sizeY), Quantized(value)};
    }
    Cell cell = {ToCell(column, table.sizeX), heldRow ? *heldRow : ToCell(row, table.sizeY), mParams.m2DDrawValue};
    if (heldRow || mParams.mGraphType == Mode::kManyLines)
        cell.value = Quantized(most + (least - most) * std::clamp(row - cell.row, 0.0, 1.0));
    return cell;
}

void ArrayView::WriteCell(const Cell& cell) {
    TRealArray& table = *GetTable();
    table.Cell(WrapIndex(cell.column, table.sizeX), WrapIndex(cell.row, table.sizeY)) = cell.value;
    table.changed = true;
}

void ArrayView::WriteRamp(Cell from, const Cell& to) {
    const int32_t size = GetTable()->sizeX, distance = to.column - from.column;
    if (std::abs(distance) > size) {  // only its last round would be left
        from.value =
            to.value + (from.value - to.value) * static_cast<float>(size) / static_cast<float>(std::abs(distance));
        from.column = to.column - (distance > 0 ? size : -size);
    }
    GetTable()->DrawLine(from.column, from.value, to.column, to.value, to.row, mParams.mQuantizeDraw);
    WriteCell(to);
}

void ArrayView::WritePath(const Cell& from, const Cell& to) {
    const double across = to.column - from.column, down = to.row - from.row,
                 steps = std::max(std::abs(across), std::abs(down));
    const int32_t most = std::max(GetTable()->sizeX, GetTable()->sizeY);
    for (int32_t i = 0; i < steps && i < most; ++i)
        WriteCell({from.column + ToWhole(across * i / steps), from.row + ToWhole(down * i / steps), to.value});
    WriteCell(to);
}

void ArrayView::DrawBegin(TPoint point, uint32_t modifiers) {
    const TRealArray& table = *GetTable();
    mLastCell = FindCell(point);
    if (mParams.Is2DGraphType() && modifiers & kCtrl) {
        mConstraint = kPickedOnly;
        mParams.m2DDrawValue =
            table.Cell(WrapIndex(mLastCell.column, table.sizeX), WrapIndex(mLastCell.row, table.sizeY));
        return ShowStatus(TStr::ConstructFormatted("New Draw Value = %.6f", double{mParams.m2DDrawValue}).Text());
    }
    mConstraint = mParams.Is2DGraphType() ? kFreehand
                  : modifiers & kShift    ? kStraightLine
                  : modifiers & kCtrl     ? kHeldValue
                                          : kFreehand;
    BeginEdit("Draw Table");
    WriteCell(mLastCell);
    ShowCellText(mLastCell);
}

void ArrayView::DrawDrag(TPoint point, uint32_t modifiers) {
    if (mConstraint == kPickedOnly) return;
    const bool isPainting = mParams.mGraphType == Mode::kColourField && !(modifiers & kShift);
    Cell cell = FindCell(point, isPainting ? nullptr : &mLastCell.row);
    if (mConstraint == kHeldValue) cell.value = mLastCell.value;
    ShowCellText(cell);
    if (mConstraint == kStraightLine) return;
    if (isPainting)
        WritePath(mLastCell, cell);
    else
        WriteRamp(mLastCell, cell);
    mLastCell = cell;
}

void ArrayView::DrawEnd(TPoint point, uint32_t modifiers) {
    if (mConstraint != kStraightLine) return DrawDrag(point, modifiers);
    Cell cell = FindCell(point);
    const int32_t size = GetTable()->sizeX, round = mLastCell.column - WrapIndex(mLastCell.column, size);
    cell.column = std::clamp(cell.column, round, round + size - 1);  // a line ends at the table's edge
    WriteRamp(mLastCell, cell);
}

// ---- Selecting

TPoint ArrayView::FindSelectionEdge(TPoint point) const {
    const double row = mParams.Is2DGraphType() ? mRows.ToValue(point.y) : GetShownRow();
    return {std::clamp(ToWhole(mColumns.ToValue(point.x)), 0, GetTable()->sizeX),
            std::clamp(ToWhole(row), 0, GetTable()->sizeY)};
}

void ArrayView::SelectBegin(TPoint point) {
    mSelectionAnchor = FindSelectionEdge(point);
    mParams.SetSelectionX({mSelectionAnchor.x, 0});
    mParams.SetSelectionY({mSelectionAnchor.y, 0});
    ShowSelectionText();
}

// Outwards to the lines of a grid's level, if there is one.
static TableSpan SpanBetween(int32_t a, int32_t b, bool withLast, const TGridParams& grid, int32_t level) {
    int32_t first = std::min(a, b), end = std::max(a, b) + withLast;
    if (level >= 0) {
        first = ToWhole(grid.FloorLine(level, first) + 0.5);
        end = ToWhole(grid.NextLine(level, std::max(a, b)) + 0.5);
    }
    return {first, std::max(end - first, 1)};
}

void ArrayView::SelectDrag(TPoint point) {
    const TPoint edge = FindSelectionEdge(point);
    const bool snaps = mParams.mSnapSelection;
    const int32_t columnLevel = snaps ? mParams.mGridX.FinestVisibleLevel(mColumns.GetScale()) : -1;
    const int32_t rowLevel =
        snaps && mParams.Is2DGraphType() ? mParams.mGridY.FinestVisibleLevel(mRows.GetScale()) : -1;
    mParams.SetSelectionX(SpanBetween(mSelectionAnchor.x, edge.x, false, mParams.mGridX, columnLevel));
    mParams.SetSelectionY(SpanBetween(mSelectionAnchor.y, edge.y, true, mParams.mGridY, rowLevel));
    ShowSelectionText();
}

// ---- Changing the selection

void ArrayView::RotateDrag(TPoint point) {
    const TableSpan across = mParams.mSelX, down = mParams.mSelY;
    const bool is2D = mParams.Is2DGraphType();
    const TPoint moved = point - mPressPoint;
    const TPoint amount = {ToWhole(moved.x / mColumns.GetScale() + 0.5),
                           is2D ? ToWhole(moved.y / mRows.GetScale() + 0.5) : 0};
    if (amount != mRotated) {
        BeginEdit("Rotate Table");
        GetTable()->Rotate(across.start, across.length, amount.x - mRotated.x, down.start, down.length,
                           amount.y - mRotated.y);
    }
    mRotated = amount;
    ShowStatus((is2D ? TStr::ConstructFormatted("Rotation Amount = [X: %d, Y: %d]", amount.x, amount.y)
                     : TStr::ConstructFormatted("Rotation Amount = %d", amount.x))
                   .Text());
}

void ArrayView::AddDrag(TPoint point) {
    const TableSpan across = mParams.mSelX, down = mParams.mSelY;
    const double perPixel =
        mParams.Is2DGraphType() ? mValues.GetSpan() / std::max(mGraph.height - 1, 1) : 1 / mValues.GetScale();
    const double total = (mPressPoint.y - point.y) * perPixel, step = mParams.mQuantizeDraw ? GetTable()->stepSize : 0;
    const auto amount = static_cast<float>(step > 0 ? std::floor(total / step + 0.5) * step : total);
    if (amount != mAdded) {
        BeginEdit("Add to Table");
        GetTable()->AddValue(amount - mAdded, across.start, across.length, down.start, down.length);
    }
    mAdded = amount;
    ShowStatus(TStr::ConstructFormatted("Add Amount = %.4g", double{amount}).Text());
}

template <class Operation>
static void ForSelectedCells(TRealArray& table, const TArrayViewParams& params, const Operation& operation) {
    const TableSpan across = params.mSelX.Within(table.sizeX), down = params.mSelY.Within(table.sizeY);
    for (int32_t y = down.start; y < down.GetEnd(); ++y)
        for (int32_t x = across.start; x < across.GetEnd(); ++x) operation(table.Cell(x, y));
}

void ArrayView::ScaleBegin() {
    mUnscaled.clear();
    ForSelectedCells(*GetTable(), mParams, [&](float cell) { mUnscaled.push_back(cell); });
    ShowStatus("Scale Mode");
}

void ArrayView::ScaleDrag(TPoint point) {
    const float factor = 1 + static_cast<float>(mPressPoint.y - point.y) / 100;
    BeginEdit("Scale Table");
    size_t next = 0;
    ForSelectedCells(*GetTable(), mParams, [&](float& cell) {
        if (next < mUnscaled.size()) cell = mUnscaled[next++] * factor;
    });
    GetTable()->changed = true;
    ShowStatus(TStr::ConstructFormatted("Scale Amount = %4.0f %%", factor * 100.0).Text());
}
