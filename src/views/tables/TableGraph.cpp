/*
 * Renders a table into a picture as a field of colours, as a band for each row that gets room, or
 * as the curve of a single row, then lays grid and selection over it. The axes translate between
 * pixels and table positions and must have been applied for the picture's size. Reading goes from
 * pixel to cell, so the work depends mainly on the picture and not on the size of the table.
 * Values are counted upwards from the bottom edge, rows downwards from the top.
 */
#include "views/tables/TableGraph.h"

#include <array>
#include <cmath>

#include "pvx/base/Clipping.h"
#include "views/controls/Pixels.h"

void TableGraph::Draw(const std::vector<TableAxis::Mark>& columnMarks) {
    // Bands leave pixels untouched between their lines, so the old picture has to go first. Grid
    // and selection blend with what is already there and must come last.
    picture.Clear(colours.background);
    if (params.mGraphType == TArrayViewParams::kColourField)
        DrawColourField();
    else if (params.mGraphType == TArrayViewParams::kManyLines)
        DrawManyLines();
    else
        DrawCurve();
    DrawGrids(columnMarks);
    DrawSelection();
}

// ---- One row

// What is no number lies below the graph.
TableGraph::Span TableGraph::ReadSpan(int32_t x) const {
    // With several columns to a pixel, a single sample would miss peaks. The pixel is then sampled
    // kSubSteps times and the span covers the lowest to the highest sample; interpolation between
    // columns is dropped.
    const bool isDense = columns.GetScale() < 1;
    const int32_t interpolation =
        reading.interpolType & (isDense ? TArrayModParams::kAlongY : TArrayModParams::kAlongBoth);
    Span span = {INT32_MAX, INT32_MIN};
    for (int32_t k = 0; k < (isDense ? kSubSteps : 1); ++k) {
        const auto column = static_cast<float>(columns.ToValue(x + double(k) / kSubSteps));
        const float value = table.ReadValue(column, row, interpolation, reading.clip);
        const int32_t pixel = LimitPixel(std::floor(values.ToPixel(value) + 0.5));
        span = {std::min(span.low, pixel), std::max(span.high, pixel)};
    }
    return span;
}

void TableGraph::DrawCurve() {
    using Type = TArrayViewParams;
    // A span whose low end lies above its high end holds no pixel, so columns without a line or
    // fill need no test of their own.
    constexpr Span kNothing = {1, 0};
    // Fills reach from the curve to the level of the table's default value, which need not be the
    // bottom edge.
    const int32_t type = params.mGraphType, zero = LimitPixel(std::floor(values.ToPixel(table.defaultValue) + 0.5));
    std::vector<Span> fills(picture.width, kNothing), lines = fills;
    // The first column is its own predecessor, so no joining stroke is drawn at the left edge.
    Span former = ReadSpan(0);
    for (int32_t x = 0; x < picture.width; ++x) {
        const Span span = ReadSpan(x);
        if (type == Type::kFilled || type == Type::kFilledLines)
            fills[x] = {std::min(span.low, zero), std::max(span.high, zero)};
        if (type == Type::kPixels) lines[x] = span;
        if (type == Type::kLines || type == Type::kFilledLines)
            lines[x] = {std::min(span.low, former.high + 1), std::max(span.high, former.low - 1)};
        former = span;
    }
    // Row by row, as the pixels lie in memory: that is many times faster than by columns.
    const Colours with = colours;
    for (int32_t y = 0, width = picture.width; y < picture.height; ++y) {
        // Spans count from the bottom and the picture's rows from the top, hence the reversal.
        uint32_t* pixels = picture.GetRow(picture.height - 1 - y);
        for (int32_t x = 0; x < width; ++x) {
            const uint32_t behind = fills[x].Holds(y) ? with.fill : with.background;
            pixels[x] = lines[x].Holds(y) ? with.line : behind;
        }
    }
}

// ---- All rows

std::vector<int32_t> TableGraph::MapColumns(int32_t perPixel) const {
    // The samples of pixel x start at x * perPixel: with two per pixel, entry 5 is the second
    // sample of pixel 2, at position 2.5.
    std::vector<int32_t> cells(size_t(picture.width) * perPixel);
    for (size_t i = 0; i < cells.size(); ++i) {
        const auto position = static_cast<float>(columns.ToValue(static_cast<double>(i) / perPixel));
        // The cell is held to the last column, so that it can index the table directly.
        cells[i] = std::min(static_cast<int32_t>(table.MapIndexX(position, reading)), table.sizeX - 1);
    }
    return cells;
}

int32_t TableGraph::MapRow(double position) const {
    return std::min(static_cast<int32_t>(table.MapIndexY(static_cast<float>(position), reading)), table.sizeY - 1);
}

void TableGraph::DrawColourField() {
    constexpr int32_t kLast = 512;
    // Entries 0 to 512 blend from the least to the most colour; the one after them is the colour
    // of empty cells.
    std::array<int32_t, kLast + 2> palette;
    for (int32_t i = 0; i <= kLast; ++i)
        palette[i] = static_cast<int32_t>(MixColours(colours.least, colours.most, static_cast<float>(i) / kLast));
    palette.back() = static_cast<int32_t>(colours.empty);

    const std::vector<int32_t> cells = MapColumns(1);
    // No table row is -1, so the first line is computed and never copied from a line above the
    // picture.
    for (int32_t y = 0, formerRow = -1; y < picture.height; ++y) {
        const int32_t tableRow = MapRow(rows.ToValue(y));
        uint32_t* pixels = picture.GetRow(y);
        if (tableRow == formerRow) {
            // Enlarged rows repeat the line above, which saves looking up their cells again.
            std::copy_n(picture.GetRow(y - 1), picture.width, pixels);
            continue;
        }
        for (int32_t x = 0; x < picture.width; ++x)
            pixels[x] = x > 0 && cells[x] == cells[x - 1] ? pixels[x - 1]
                                                          : table.ColourIndex(cells[x], tableRow, palette.data());
        formerRow = tableRow;
    }
}

void TableGraph::DrawBand(const std::vector<int32_t>& cells, int32_t tableRow, int32_t top, int32_t bottom) {
    // The greatest value lies one pixel below the top of the band and the least on its last pixel:
    // a band from 10 to 30 has height 18 and uses 11 to 29. With a range of zero, all values lie
    // at the upper end.
    const float range = table.GetRange(), height = static_cast<float>(std::max(bottom - top - 2, 0));
    const auto toPixel = [&](float value) {
        const float depth = range > 0 ? (table.maxValue - value) / range : 0;
        return std::min(top + 1, bottom - 1) +
               static_cast<int32_t>((depth > 0 ? std::min(depth, 1.0f) : 0) * height + 0.5f);
    };
    // Only pixels over real columns are drawn, although the cells were mapped for the full width.
    const int32_t left = std::max(0, LimitPixel(std::ceil(columns.ToPixel(0))));
    const int32_t right = std::min(picture.width, LimitPixel(std::ceil(columns.ToPixel(table.sizeX))));
    // A band of one or two pixels has no room for a shape and becomes a straight line.
    if (height == 0) return picture.DrawHLine(left, toPixel(0), right - left, colours.line);
    Span former = {INT32_MIN, INT32_MAX};  // rows of the picture; this one touches any
    for (int32_t x = left; x < right; ++x) {
        float least = INFINITY, most = -INFINITY;
        for (int32_t k = 0; k < kSubSteps; ++k) {
            const float value = table.Cell(cells[x * kSubSteps + k], tableRow);
            // With the running value as first argument, std::min and std::max pass over a sample
            // that is no number; swapped, they would take it over.
            least = std::min(least, value);
            most = std::max(most, value);
        }
        // The former span is kept across such a gap, so the next number is joined to the last one
        // before it.
        if (least > most) continue;  // no numbers
        const Span span = {toPixel(most), toPixel(least)};
        // Reaches back to the former span, so steep changes leave no holes: after 20, a value at
        // 25 draws 20 to 25.
        const int32_t from = std::min(span.low, former.high), to = std::max(span.high, former.low);
        // Pixels are written directly here, so the limits of the picture have to be kept by hand.
        for (int32_t y = std::max(from, 0); y <= std::min(to, picture.height - 1); ++y)
            picture.GetRow(y)[x] = colours.line;
        former = span;
    }
}

// Rows that get no pixel of their own are left out.
void TableGraph::DrawManyLines() {
    const std::vector<int32_t> cells = MapColumns(kSubSteps);
    const auto toPixel = [&](double position) { return LimitPixel(std::floor(rows.ToPixel(position) + 0.5)); };
    for (int32_t y = 0; y < picture.height; ++y) {
        const double position = std::floor(rows.ToValue(y + 0.5));
        if (position >= table.sizeY) break;
        if (position < 0 && reading.clip) continue;
        // At least one pixel further than y, so that the loop moves on when rows are thinner than
        // a pixel. At a quarter of a pixel per row, rows 2, 6, 10 and so on are drawn.
        const int32_t bottom = std::max(toPixel(position + 1), y + 1);
        DrawBand(cells, MapRow(position), std::min(toPixel(position), y), bottom);
        y = bottom - 1;
    }
}

// ---- Over the graph

void TableGraph::DrawGrids(const std::vector<TableAxis::Mark>& columnMarks) {
    // Indexed by the level of a mark, where 0 means no line. There must be an entry for the
    // highest level that a mark can have.
    static constexpr uint32_t kAlphas[] = {0, 0x30, 0x60, 0x80, 0xC0};
    const auto colourOf = [&](const TableAxis::Mark& mark) {
        return (colours.grid & 0xFFFFFF) | kAlphas[mark.level] << 24;
    };
    if (const TGridParams& grid = params.GetSecondGrid(); grid.mEnabled) {
        const bool isRows = params.Is2DGraphType();
        // The second grid belongs to the rows in two-dimensional graphs and to the values in the
        // others; value marks count from the bottom and are flipped when drawn.
        const std::vector<TableAxis::Mark> marks = (isRows ? rows : values).MakeMarks(grid, picture.height, false);
        for (int32_t i = 0; i < picture.height; ++i)
            if (marks[i].level)
                picture.DrawHLine(0, isRows ? i : picture.height - 1 - i, picture.width, colourOf(marks[i]));
    }
    for (int32_t x = 0; params.mGridX.mEnabled && x < std::ssize(columnMarks); ++x)
        if (columnMarks[x].level) picture.DrawVLine(x, 0, picture.height, colourOf(columnMarks[x]));
}

void TableGraph::DrawSelection() {
    constexpr uint32_t kSelectionColour = 0x40C0C0C0;
    constexpr int32_t kDash = 4;
    const TableSpan across = params.mSelX, down = params.mSelY;
    const bool is2D = params.Is2DGraphType();
    if (!params.IsSelectionActive() || across.length <= 0 || down.length <= 0) return;
    // A graph of one row shows the selection only while its row is among the selected ones.
    if (!is2D && (row < static_cast<float>(down.start) || row >= static_cast<float>(down.GetEnd()))) return;
    // Rounding up gives the first pixel whose position lies in the cell: a cell that starts at
    // 10.3 begins at pixel 11.
    const auto edge = [](const TableAxis& axis, int32_t cell) { return LimitPixel(std::ceil(axis.ToPixel(cell))); };
    TRect rect = {edge(columns, across.start), 0, edge(columns, across.GetEnd()), picture.height};
    if (is2D && table.sizeY > 1) rect = {rect.left, edge(rows, down.start), rect.right, edge(rows, down.GetEnd())};
    // Cells narrower than a pixel would otherwise have an empty, invisible selection.
    rect.SetWidth(std::max(rect.GetWidth(), 1));
    rect.SetHeight(std::max(rect.GetHeight(), 1));
    // Line graphs are tinted. A tint would falsify the colours of a field, which gets a dashed,
    // inverted frame instead.
    if (params.mGraphType != TArrayViewParams::kColourField)
        return picture.FillRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), kSelectionColour);
    // Dashes are stepped only through the visible part, so a selection far larger than the picture
    // costs no extra rounds.
    const TRect seen = ZA::PVX::GetIntersection(rect, picture.clipRect);
    for (int32_t x = seen.left; x < seen.right; x += 2 * kDash) {
        picture.InvertRect(x, rect.top, std::min(kDash, seen.right - x), 1);
        // In a selection one pixel high both edges are the same line, and inverting it twice would
        // erase it.
        if (rect.GetHeight() > 1) picture.InvertRect(x, rect.bottom - 1, std::min(kDash, seen.right - x), 1);
    }
    // The corners are left out because the horizontal dashes already cover those lines.
    for (int32_t y = seen.top + 1; y < seen.bottom - 1; y += 2 * kDash) {
        picture.InvertRect(rect.left, y, 1, std::min(kDash, seen.bottom - 1 - y));
        if (rect.GetWidth() > 1) picture.InvertRect(rect.right - 1, y, 1, std::min(kDash, seen.bottom - 1 - y));
    }
}
