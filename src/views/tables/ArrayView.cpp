#include "views/tables/ArrayView.h"

#include <cmath>
#include <utility>

#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"
#include "pvx/base/Clipping.h"
#include "views/controls/Pixels.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<AudioArrayViewData, AudioArrayView> gAudioTableMaker;
static PanelViewMaker<EventArrayViewData, EventArrayView> gEventTableMaker;

ArrayView::ArrayView(EventArrayViewData& record, int32_t readPort, int32_t writePort)
    : Param2DView(record), mReadPort(readPort), mWritePort(writePort) {
    mpModule->ApplyTableParams(false);
}

TRealArray* ArrayView::GetTable() const { return mpModule->mpTable; }
const TArrayModParams& ArrayView::GetReading() const { return *mpModule->mpArrayParams; }
float ArrayView::GetShownRow() const {
    return GetTable()->MapIndexY(std::clamp(mParams.mRangeY.mPos, -1e9f, 1e9f), GetReading());
}

// ---- Following the table

void ArrayView::Invalidate(uint32_t flags) {
    mRedrawPending |= (flags & (kRefreshPicture | kRefreshContent)) != 0;
    Param2DView::Invalidate(flags);
}

void ArrayView::Layout() {
    Param2DView::Layout();
    mRedrawPending = true;
    OnTick();
}

void ArrayView::ApplyViewport() {
    const TRealArray* table = GetTable();
    const double columns = table ? table->sizeX : 1, rows = table ? table->sizeY : 1;
    mColumns.Apply({0, columns, 1, columns * (mGraph.width - 1)}, mGraph.width);
    mRows.Apply({0, rows, 1, rows * (mGraph.height - 1)}, mGraph.height);
    mValues.Apply(table ? TableAxis::Bounds{table->minValue, table->maxValue, table->stepSize, 0} : TableAxis::Bounds{},
                  mGraph.height - 1);
    if (!table) return;
    mParams.mGridX.mScale = table->unitsX.GetDivisor(GetReading().clip);
    mParams.mGridY.mScale = table->unitsY.GetDivisor(GetReading().clip);
    mParams.mSelX = mParams.mSelX.Within(table->sizeX);
    mParams.mSelY = mParams.mSelY.Within(table->sizeY);
}

ArrayView::Look ArrayView::ReadLook() const {
    const TRealArray* table = GetTable();
    if (!table) return {};
    return {
        table,
        {mColumns.GetWindow(), mRows.GetWindow(), mValues.GetWindow()},
        {table->sizeX, table->sizeY, GetReading().interpolType, GetReading().clip, mParams.mGraphType,
         mParams.mMouseMode, mParams.mGridX.mEnabled, mParams.GetSecondGrid().mEnabled, table->unitsX.GetUnitKind()},
        {table->minValue, table->maxValue, table->defaultValue, GetShownRow(), mParams.mGridX.mScale,
         mParams.mGridY.mScale},
        mParams.mSelX,
        mParams.mSelY};
}

void ArrayView::OnTick() {
    TRealArray* table = GetTable();
    if (table && table->changed) {  // all who show it hear of that from the first who looks
        table->changed = false;
        table->unsaved = true;
        for (TSModul* client : table->clients) client->RefreshPanelViews(kRefreshPicture);
        mRedrawPending = true;
    }
    if (!IsPressed() && mStatusTicks > 0) --mStatusTicks;
    if (mStatusTicks == 0) SetInfoText(table ? table->fileName.GetFileName() : "");
    if (mGraph.width == 0 || mGraph.height == 0) return;

    ApplyViewport();
    for (TGridParams* grid : {&mParams.mGridX, &mParams.mGridY, &mParams.mGridValue})
        mRedrawPending |= std::exchange(grid->mChanged, false);
    const Look look = ReadLook();
    if (look != mLook) InvalidateArea(mUnionArea);
    if (std::exchange(mRedrawPending, false) || look != mLook) RenderAll();
    mLook = look;
    UpdatePositionLines();
}

void ArrayView::RenderAll() {
    const auto opaque = [&](PanelColour colour) { return GetColour(colour) | 0xFF000000; };
    InvalidateArea(mControlArea);
    mColumnMarks.clear();
    if (!GetTable()) return mGraph.Clear(opaque(kGraphBackground));
    if (mParams.mGridX.mEnabled || mParams.mShowPosLine)
        mColumnMarks = mColumns.MakeMarks(mParams.mGridX, mGraph.width, true);
    const TableGraph::Colours colours = {opaque(kGraphLine), opaque(kGraphFill),  opaque(kGraphBackground),
                                         opaque(kGraphGrid), opaque(kTableLeast), opaque(kTableMost),
                                         opaque(kTableEmpty)};
    TableGraph{mGraph, *GetTable(), GetReading(), mParams, mColumns, mRows, mValues, GetShownRow(), colours}.Draw(
        mColumnMarks);
}

// ---- Where the module reads and writes

void ArrayView::AddMarker(std::vector<Marker>& markers, int32_t voice, int32_t port, uint32_t colour) const {
    const TRealArray& table = *GetTable();
    const float column = table.MapIndexX(mpModule->GetInputValue(voice, port) * GetReading().scaleX, GetReading());
    const float row = table.MapIndexY(mpModule->GetInputValue(voice, port + 1) * GetReading().scaleY, GetReading());
    const int32_t x = LimitPixel(mColumns.ToPixel(column) + 0.5);
    TRect rect = {x, 0, x + 1, mGraph.height};
    if (mParams.Is2DGraphType()) {
        rect.top = LimitPixel(mRows.ToPixel(row) + 0.5);
        rect.SetHeight(std::max(1, LimitPixel(mRows.GetScale() + 0.5)));
    } else if (!(std::abs(row - GetShownRow()) < 1)) {
        return;
    }
    rect.Offset(mControlArea.GetTopLeft());
    if (rect.Intersects(mControlArea)) markers.push_back({ZA::PVX::GetIntersection(rect, mControlArea), colour});
}

void ArrayView::UpdatePositionLines() {
    constexpr uint32_t kReadLine = 0xFFC0FFC0, kWriteLine = 0xFFC0C0FF;
    const bool showsAll = mParams.Is2DGraphType();
    const int32_t first = showsAll ? 0 : std::max(mpModule->mpInstr->GetDisplayVoice(), 0);
    const int32_t end = !GetTable() ? 0 : showsAll ? mpModule->NumVoices() : first + 1;
    std::vector<Marker> markers;
    for (int32_t voice = first; voice < end; ++voice) {
        if (mParams.mShowWritePos) AddMarker(markers, voice, mWritePort, kWriteLine);
        if (mParams.mShowReadPos) AddMarker(markers, voice, mReadPort, kReadLine);
    }
    markers.swap(mMarkers);
    for (size_t i = 0; i < std::max(markers.size(), mMarkers.size()); ++i) {
        if (i < markers.size() && i < mMarkers.size() && markers[i] == mMarkers[i]) continue;
        if (i < markers.size()) InvalidateArea(markers[i].rect);
        if (i < mMarkers.size()) InvalidateArea(mMarkers[i].rect);
    }
}

void ArrayView::DrawPositionLines(ViewPainter& painter) {
    for (const Marker& marker : mMarkers) painter.FillRect(marker.rect, marker.colour);
}

// ---- The line of text

TStr ArrayView::FormatColumn(double column) const {
    return GetTable() ? GetTable()->unitsX.FormatValue(static_cast<float>(column), GetReading().clip) : TStr("?");
}

std::string ArrayView::FormatRow(double row) const {
    return GetTable()->unitsY.FormatValue(static_cast<float>(row), GetReading().clip).Text();
}

std::string ArrayView::FormatCellValue(double value) const {
    switch (GetTable()->displayFormat) {
        case TRealArray::kMidiNote: return TStr::ConstructNoteName(LimitPixel(value + 0.5)).Text();
        case TRealArray::kPercent: return TStr::ConstructFormatted("%.6g %%", value * 100 / mValues.GetSpan()).Text();
        default: return TStr::ConstructFormatted("%.6g", value).Text();
    }
}

void ArrayView::ShowStatus(const std::string& text) {
    constexpr int32_t kTicksToRead = 40;
    SetInfoText(text);
    mStatusTicks = kTicksToRead;
}

static std::string InBrackets(const std::string& from, const std::string& to) { return "[" + from + " - " + to + "]"; }

void ArrayView::ShowViewRangeText() {
    const TableAxis::Window &across = mColumns.GetWindow(), &upright = GetUprightAxis().GetWindow();
    const double end = upright.first + upright.length;
    const bool hasRows = GetTable()->sizeY > 1;
    std::string text =
        "X Range = " +
        InBrackets(FormatColumn(across.first).Text(), FormatColumn(across.first + across.length).Text()) + " ";
    if (!mParams.Is2DGraphType()) {
        if (hasRows) text += "Y Pos = " + FormatRow(GetShownRow());
        text += " Value Range = " + InBrackets(FormatCellValue(upright.first), FormatCellValue(end));
    } else if (hasRows) {
        text += "Y Range = " + InBrackets(FormatRow(upright.first), FormatRow(end));
    }
    ShowStatus(text);
}

void ArrayView::ShowSelectionText() {
    const TableSpan across = mParams.mSelX, down = mParams.mSelY;
    std::string text =
        "Select X Range = " + InBrackets(FormatColumn(across.start).Text(), FormatColumn(across.GetEnd()).Text()) + " ";
    if (GetTable()->sizeY > 1) text += "Y Range = " + InBrackets(FormatRow(down.start), FormatRow(down.GetEnd()));
    ShowStatus(text);
}

void ArrayView::ShowCellText(const Cell& cell) {
    const std::string row = GetTable()->sizeY > 1 ? ", " + FormatRow(cell.row) : "";
    ShowStatus("Pos = [" + FormatColumn(cell.column).Text() + row + "], Value = " + FormatCellValue(cell.value));
}
