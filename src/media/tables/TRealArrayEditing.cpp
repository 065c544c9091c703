/*
 * Edits regions of a table and exchanges its state for undo and redo. Edits that keep the size
 * write straight into the cells and set the changed flag, leaving it to the caller to notify the
 * modules. Those that change the size prepare a new vector, hand it to Replace, which swaps it in
 * under the lock, and then notify the clients. Regions are checked by IsInside, which refuses what
 * sticks out, or by Cut, which shortens it.
 */
#include <algorithm>
#include <memory>
#include <utility>

#include "media/tables/TRealArray.h"
#include "model/RefreshFlags.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "tools/TMessageText.h"

bool TRealArray::IsInside(const Region& r) const {
    // The width is compared with the room that is left, not added to x0, so a huge width can't
    // overflow.
    return r.x0 >= 0 && r.x0 < sizeX && r.y0 >= 0 && r.y0 < sizeY && r.w <= sizeX - r.x0 && r.h <= sizeY - r.y0;
}

// Only the start has to lie in the table. With 8 columns, a region of 5 from column 6 is cut to 2.
// A width or height below 1 passes unchanged, so callers that need cells test for it.
bool TRealArray::Cut(Region& r) const {
    if (r.x0 < 0 || r.x0 >= sizeX || r.y0 < 0 || r.y0 >= sizeY) return false;
    r.w = std::min(r.w, sizeX - r.x0);
    r.h = std::min(r.h, sizeY - r.y0);
    return true;
}

// Beyond the edge the nearest cells repeat.
std::vector<float> TRealArray::CopyCells(int32_t x0, int32_t w, int32_t y0, int32_t h) const {
    if (x0 == 0 && y0 == 0 && w == sizeX && h == sizeY) return data;
    std::vector<float> cells;
    cells.reserve(size_t(w) * h);
    for (int32_t y = y0; y < y0 + h; ++y) {
        for (int32_t x = x0; x < x0 + w; ++x) {
            cells.push_back(Cell(std::clamp(x, 0, sizeX - 1), std::clamp(y, 0, sizeY - 1)));
        }
    }
    return cells;
}

void TRealArray::CopySettings(const TRealArray& other) {
    static_cast<TableSettings&>(*this) = other;
    fileName = other.fileName;
}

// The region may reach beyond the table, as CopyCells repeats the edge. The copy is listed in the
// ensemble from its construction; on failure the unique_ptr destroys it, which takes it off the
// list. It carries the same file name, but without clients FindByPath doesn't return it.
TRealArray* TRealArray::CopyRegion(int32_t x0, int32_t w, int32_t y0, int32_t h) const {
    auto copy = std::make_unique<TRealArray>(ensemble);
    copy->CopySettings(*this);
    if (w < 1 || h < 1) return nullptr;
    try {
        copy->Replace(CopyCells(x0, w, y0, h), w, h);
    } catch (const std::bad_alloc&) {
        ShowTextMessageOk("Not enough Memory!");
        return nullptr;
    }
    // This has to follow Replace, which sets the flag in the copy.
    copy->changed = changed;
    copy->unsaved = unsaved;
    copy->mFile = mFile;
    return copy.release();
}

bool TRealArray::Paste(const TRealArray& source, int32_t x0, int32_t w, int32_t y0, int32_t h) {
    // A width of 0 stands for the whole table's and is then cut to what lies right of x0. Cells of
    // the region that the source doesn't reach keep their values.
    Region r = {x0, w ? w : sizeX, y0, h ? h : sizeY};
    if (!Cut(r)) return false;
    for (int32_t y = 0; y < std::min(source.sizeY, r.h); ++y) {
        for (int32_t x = 0; x < std::min(source.sizeX, r.w); ++x) Cell(x0 + x, y0 + y) = source.Cell(x, y);
    }
    return changed = true;
}

bool TRealArray::Rotate(int32_t x0, int32_t w, int32_t dx, int32_t y0, int32_t h, int32_t dy) {
    if (!IsInside({x0, w, y0, h})) return false;
    // Reads come from a copy, since cells written earlier in the loop would otherwise be read
    // again.
    const std::vector<float> cells = CopyCells(x0, w, y0, h);
    const auto wrap = [](int64_t index, int64_t size) { return static_cast<size_t>((index % size + size) % size); };
    for (int32_t y = 0; y < h; ++y) {
        for (int32_t x = 0; x < w; ++x) {
            // Each cell takes the value dx columns before it, so a positive dx moves the content
            // right: with w = 4 and dx = 1, column 0 reads -1, which wraps to 3. The subtraction
            // is done in 64 bits so that it can't overflow.
            Cell(x0 + x, y0 + y) = cells[wrap(int64_t{x} - dx, w) + wrap(int64_t{y} - dy, h) * w];
        }
    }
    return changed = true;
}

bool TRealArray::AddValue(float value, int32_t x0, int32_t w, int32_t y0, int32_t h) {
    if (!IsInside({x0, w, y0, h})) return false;
    for (int32_t y = y0; y < y0 + h; ++y) {
        for (int32_t x = x0; x < x0 + w; ++x) Cell(x, y) += value;
    }
    return changed = true;
}

// The factor runs in a line from first to last, both included: over 5 columns from 1 to 0 it is 1,
// 0.75, 0.5, 0.25, 0. A single column gets first. Two factors of 1 succeed without marking the
// table as changed.
bool TRealArray::ScaleRamp(float first, float last, int32_t x0, int32_t w, int32_t y0, int32_t h) {
    if (!IsInside({x0, w, y0, h})) return false;
    if (first == 1 && last == 1) return true;
    const float slope = w >= 2 ? (last - first) / static_cast<float>(w - 1) : 0;
    for (int32_t y = y0; y < y0 + h; ++y) {
        for (int32_t x = 0; x < w; ++x) Cell(x0 + x, y) *= first + static_cast<float>(x) * slope;
    }
    return changed = true;
}

bool TRealArray::Fill(float value, int32_t x0, int32_t w, int32_t y0, int32_t h) {
    if (!IsInside({x0, w, y0, h})) return false;
    for (int32_t y = y0; y < y0 + h; ++y) {
        for (int32_t x = x0; x < x0 + w; ++x) Cell(x, y) = value;
    }
    return changed = true;
}

bool TRealArray::Crop(int32_t x0, int32_t w, int32_t y0, int32_t h) {
    Region r = {x0, w, y0, h};
    if (!Cut(r) || r.w < 1 || r.h < 1) return false;
    // The cells are copied out before Replace touches the table, and the cut region needs no
    // repeated edge.
    Replace(CopyCells(r.x0, r.w, r.y0, r.h), r.w, r.h);
    NotifyClients();
    return true;
}

// Of 10 rows, deleting 5 from row 7 on removes 3 and leaves 7. A table has at least one row, so
// deleting them all is refused; deleting none succeeds and changes nothing.
bool TRealArray::DeleteRows(int32_t y0, int32_t n) {
    if (y0 < 0 || y0 >= sizeY) return false;
    n = std::min(n, sizeY - y0);
    if (n <= 0) return true;
    if (n == sizeY) return false;
    // The work is done on a copy, so kernels go on reading complete old cells until Replace swaps.
    std::vector<float> cells = data;
    const auto first = cells.begin() + ptrdiff_t{y0} * sizeX;
    cells.erase(first, first + ptrdiff_t{n} * sizeX);
    Replace(std::move(cells), sizeX, sizeY - n);
    NotifyClients();
    return true;
}

// The new rows go before row y0, which must exist, so none can be added after the last one.
bool TRealArray::InsertRows(int32_t y0, int32_t n) {
    if (y0 < 0 || y0 >= sizeY) return false;
    if (n <= 0) return true;
    if ((int64_t{sizeY} + n) * sizeX > kMaxCells) return false;
    std::vector<float> cells = data;
    cells.insert(cells.begin() + ptrdiff_t{y0} * sizeX, size_t(n) * sizeX, defaultValue);
    Replace(std::move(cells), sizeX, sizeY + n);
    NotifyClients();
    return true;
}

bool TRealArray::ReverseX(int32_t x0, int32_t w, int32_t y0, int32_t h) {
    Region r = {x0, w, y0, h};
    if (!Cut(r)) return false;
    for (int32_t y = y0; y < y0 + r.h; ++y) {
        // Half the width is enough, as each swap settles two cells. Of 5 columns, 0 and 4 and then
        // 1 and 3 change places, and the middle one stays.
        for (int32_t x = 0; x < r.w / 2; ++x) std::swap(Cell(x0 + x, y), Cell(x0 + r.w - 1 - x, y));
    }
    return changed = true;
}

bool TRealArray::ReverseY(int32_t x0, int32_t w, int32_t y0, int32_t h) {
    Region r = {x0, w, y0, h};
    if (!Cut(r)) return false;
    for (int32_t x = x0; x < x0 + r.w; ++x) {
        for (int32_t y = 0; y < r.h / 2; ++y) std::swap(Cell(x, y0 + y), Cell(x, y0 + r.h - 1 - y));
    }
    return changed = true;
}

void TRealArray::DrawLine(int32_t x0, float startValue, int32_t x1, float endValue, int32_t row, bool quantize) {
    changed = true;
    if (x1 == x0) return;
    const int32_t direction = x1 > x0 ? 1 : -1;
    // Multiplying by the direction makes the distance positive both ways. From column 2 at 0 to
    // column 6 at 1 the step is 0.25, and five cells are written, as the loop includes x1.
    const float step = (endValue - startValue) / static_cast<float>((x1 - x0) * direction);
    const auto wrap = [](int32_t index, int32_t size) { return (index % size + size) % size; };
    float value = startValue;
    for (int32_t x = x0; x != x1 + direction; x += direction, value += step) {
        Cell(wrap(x, sizeX), wrap(row, sizeY)) = quantize ? Quantize(value) : value;
    }
}

// Afterwards the state holds what the table had, so the same call with the same state takes the
// exchange back. That serves both undo and redo.
void TRealArray::Exchange(TableState& state) {
    {
        const EnsembleLock lock(*ensemble, kGuiContext);
        // Only the settings part is swapped, not sizes or cells. It comes before Replace, which
        // sets the total lengths in the units that the table has by then.
        std::swap<TableSettings>(*this, state);
        if (state.sizeX == sizeX && state.sizeY == sizeY) {
            std::swap_ranges(state.cells.begin(), state.cells.end(), data.begin() + ptrdiff_t(state.first));
        } else if (state.cells.size() == size_t(state.sizeX) * state.sizeY) {  // a part of them fits no other size
            // The state takes the present size while x and y keep the one to restore. Replace
            // takes the ensemble's lock again, so that lock must allow nesting on one thread.
            const int32_t x = std::exchange(state.sizeX, sizeX), y = std::exchange(state.sizeY, sizeY);
            state.cells = Replace(std::move(state.cells), x, y);
        }
        changed = true;
    }
    NotifyClients();
    for (TSModul* client : clients) client->RefreshPanelViews(kRefreshAllAndLayout);
}
