/*
 * Keeps tables registered with their ensemble, finds them by path, reads and writes cells at
 * fractional positions, and changes a table's size. A table is listed from construction to
 * destruction, but counts as in use only while it has clients. Reading and writing both turn a
 * position into cell indices through Between, so they agree on clipping and wrapping. New cells
 * are built outside the lock and go in through Replace, so a failed allocation leaves the table as
 * it was.
 */
#include "media/tables/TRealArray.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/Floats.h"
#include "media/tables/TArrayModParams.h"
#include "media/tables/TableCommand.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/CtrlViewData.h"
#include "tools/TMessageText.h"

TRealArray::TRealArray(TEnsemble* owner) : data(1), ensemble(owner) {
    unitsX.SetUnitLength(static_cast<float>(ensemble->mSampleRate));
    ensemble->tables.push_back(this);
}

TRealArray::~TRealArray() {
    std::erase(ensemble->tables, this);
    if (ensemble->mEditTable == this) ensemble->mEditTable = nullptr;
}

void TEnsemble::SetEditTable(TRealArray* table) {
    // The ensemble owns this table. Deleting the old one makes its destructor clear mEditTable, so
    // the new pointer has to be set afterwards.
    delete mEditTable;
    mEditTable = table;
}

// ---- Clients

std::shared_ptr<TRealArray> TRealArray::Share() {
    // Before the first call no shared pointer exists and the lock gives null; the table is then
    // put under shared ownership. It must have been made with new and have no other owner by then,
    // or it would be deleted twice.
    const auto shared = weak_from_this().lock();
    return shared ? shared : std::shared_ptr<TRealArray>(this);
}

void TRealArray::AttachTo(TSModul* module, const char* step) {
    if (module->mpTable != this) TableCommand::GiveTable(step, *module, Share());
}

void TRealArray::NotifyClients() {
    for (TSModul* client : clients) {
        client->ApplyTableParams(true);
        client->SendDerivedOutputs(kGuiContext);
    }
}

void TRealArray::RefreshClientViews() {
    for (TSModul* client : clients) client->RefreshPanelViews(CtrlViewData::kValue);
}

TRealArray* TRealArray::FindByPath(const TStr& path, const TEnsemble& ensemble) {
    if (path.IsEmpty()) return nullptr;
    for (TRealArray* table : ensemble.tables) {
        // Those of the history and the clipboard carry the name too, but belong to no module.
        if (!table->clients.empty() && table->fileName.GetPath() == path.Text()) return table;
    }
    return nullptr;
}

void TRealArray::ClearWrittenFlags(const TEnsemble& ensemble) {
    for (TRealArray* table : ensemble.tables) table->writtenToStream = table->isStored = false;
}

void TRealArray::SetFileName(const TStr& path) {
    fileName.SetPath(path.Text());
    RefreshClientViews();
}

// ---- Reading

namespace {

// The remainder of a negative number is negative in C++: for size 8, -1 becomes 7 and -9 also
// becomes 7.
int32_t Wrap(int32_t index, int32_t size) {
    index %= size;
    return index < 0 ? index + size : index;
}

// The cells between which a position lies on one axis, and how far it is from the first.
struct Between {
    int32_t index, next;
    float fraction;

    // With size 8, position 7.5 clips to cell 7 with fraction 0; unclipped it lies halfway between
    // cell 7 and cell 0. Unclipped -0.25 gives cell 7 and fraction 0.75. A position that is no
    // number fails the comparison and clips to 0.
    Between(float position, int32_t size, bool interpolate, bool clip) {
        if (clip) position = position > 0 ? std::min(position, static_cast<float>(size - 1)) : 0;
        const float whole = std::floor(position);
        index = Wrap(TruncToInt32(whole), size);
        next = (index + 1) % size;
        fraction = interpolate ? position - whole : 0;
    }
};

float Blend(float a, float b, float fraction) { return a + (b - a) * fraction; }

float MapIndex(float position, int32_t size, bool interpolate, bool clip) {
    const Between between(position, size, true, clip);
    const float mapped = static_cast<float>(between.index) + between.fraction;
    // Just below 0 the fraction can round up to 1: in a table of 8 that gives 7 + 1 = 8, which is
    // the same place as 0.
    if (mapped >= static_cast<float>(size)) return 0;
    return interpolate ? mapped : std::floor(mapped);
}

}  // namespace

// Blends along the row first, then between two rows. For rows {0, 1} and {2, 3}, position (0.5,
// 0.5) gives 0.5 and 2.5, and so 1.5. With a fraction of 0 the neighbour isn't read, so an
// infinite value there can't spoil the result.
float TRealArray::ReadValue(float x, float y, int32_t interpolation, bool clip) const {
    const Between column(x, sizeX, interpolation & TArrayModParams::kAlongX, clip);
    const Between row(y, sizeY, interpolation & TArrayModParams::kAlongY, clip);
    const auto along = [&](int32_t line) {
        const float value = Cell(column.index, line);
        return column.fraction != 0 ? Blend(value, Cell(column.next, line), column.fraction) : value;
    };
    const float value = along(row.index);
    return row.fraction != 0 ? Blend(value, along(row.next), row.fraction) : value;
}

void TRealArray::WriteValue(float x, float y, float value, bool clip) {
    const Between column(x, sizeX, false, clip), row(y, sizeY, false, clip);
    // The exchange stores the value and returns the old one, so the ensemble is marked only when
    // the cell really differs.
    if (std::exchange(Cell(column.index, row.index), value) != value) ensemble->MarkRecorded();
    changed = true;
}

float TRealArray::MapIndexX(float position, const TArrayModParams& params) const {
    return MapIndex(position, sizeX, params.InterpolatesX(), params.clip);
}

float TRealArray::MapIndexY(float position, const TArrayModParams& params) const {
    return MapIndex(position, sizeY, params.InterpolatesY(), params.clip);
}

// Adding half a step before cutting off rounds to the nearest step: with minimum 0 and step 0.25,
// 0.3 becomes 1.7 steps, then 1, and so 0.25.
float TRealArray::Quantize(float value) const {
    if (!(stepSize > 0)) return value;
    return minValue + stepSize * std::trunc((value - minValue + 0.5f * stepSize) / stepSize);
}

int32_t TRealArray::ColourIndex(int32_t x, int32_t y, const int32_t* palette) const {
    constexpr int32_t kLast = 512, kEmpty = 513;
    if (x < 0 || y < 0 || x >= sizeX || y >= sizeY || Cell(x, y) == defaultValue || std::isnan(Cell(x, y)))
        return palette[kEmpty];
    // For a range from 0 to 1, 0.5 gives 256.5 and so colour 256. The maximum gives 513, which the
    // clamp brings back to 512; entry 513 is for empty cells.
    const float colour = (Cell(x, y) - minValue) * (513 / GetRange());
    return palette[std::clamp(TruncToInt32(colour), 0, kLast)];
}

// ---- Size

// Kernels and handlers run under the ensemble's lock, so they see the old cells or the new ones.
std::vector<float> TRealArray::Replace(std::vector<float> cells, int32_t x, int32_t y) {
    // Only the swap and the sizes need the lock. The caller has allocated the new cells before,
    // and the old ones leave with the return value.
    const EnsembleLock lock(*ensemble, kGuiContext);
    data.swap(cells);
    sizeX = x;
    sizeY = y;
    unitsX.SetTotalLength(static_cast<float>(x));
    unitsY.SetTotalLength(static_cast<float>(y));
    changed = true;
    return cells;
}

// The product is taken in 64 bits: 65536 by 65536 would overflow 32.
static bool IsSize(int32_t x, int32_t y) { return x >= 1 && y >= 1 && int64_t{x} * y <= TRealArray::kMaxCells; }

// The clients aren't notified here, unlike in ResizeKeep.
bool TRealArray::Resize(int32_t x, int32_t y) {
    if (!IsSize(x, y)) return false;
    try {
        Replace(std::vector<float>(size_t(x) * y, defaultValue), x, y);
        return true;
    } catch (const std::bad_alloc&) {
        ShowTextMessageOk("Not enough Memory!");
        return false;
    }
}

bool TRealArray::ResizeKeep(int32_t x, int32_t y) {
    if (!IsSize(x, y)) return false;
    try {
        std::vector<float> cells(size_t(x) * y, defaultValue);
        // Rows are copied one by one since their length changes. From 4 x 2 to 3 x 3, the first
        // three cells of both rows stay, and the third row keeps the default value.
        for (int32_t row = 0; row < std::min(y, sizeY); ++row) {
            std::copy_n(&data[size_t(row) * sizeX], std::min(x, sizeX), &cells[size_t(row) * x]);
        }
        Replace(std::move(cells), x, y);
    } catch (const std::bad_alloc&) {
        ShowTextMessageOk("Not enough Memory!");
        return false;
    }
    NotifyClients();
    return true;
}
