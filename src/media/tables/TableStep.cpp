/*
 * Records an edit by comparing before and after: the constructor copies the table's state, and the
 * destructor trims the copy to what differs and registers it as a TableCommand. The edit itself
 * has already happened by then. Without memory for the copy the edit goes on, but no step is
 * registered.
 */
#include "media/tables/TableStep.h"

#include <algorithm>
#include <bit>
#include <iterator>
#include <utility>

#include "media/tables/TRealArray.h"
#include "media/tables/TableCommand.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "tools/TMessageText.h"

TableStep::TableStep(TRealArray& table, const char* name)
    : mTable(table.Share()), mName(name), mPlaces(table.ensemble->mCommandManager->NotePlaces()) {
    try {
        mBefore = std::make_unique<TableState>(TableState{table, table.sizeX, table.sizeY, 0, table.data});
    } catch (const std::bad_alloc&) {
        ShowTextMessageOk("Not enough Memory!");
    }
}

// One stroke in a long table is little to keep.
static void KeepWhatDiffers(TableState& before, const std::vector<float>& now) {
    // Bits are compared, so a NaN equals itself and 0 differs from -0.
    const auto isSame = [](float a, float b) { return std::bit_cast<uint32_t>(a) == std::bit_cast<uint32_t>(b); };
    const std::vector<float>& cells = before.cells;
    // Both lists must be equally long. When 1 2 3 4 5 has become 1 9 3 8 5, this keeps 2 3 4 with
    // first = 1. The backward search stops at first, so equal lists keep nothing.
    const auto first = std::mismatch(cells.begin(), cells.end(), now.begin(), isSame).first;
    const auto end =
        std::mismatch(cells.rbegin(), std::make_reverse_iterator(first), now.rbegin(), isSame).first.base();
    before.first = static_cast<size_t>(first - cells.begin());
    before.cells = std::vector<float>(first, end);
}

TableStep::~TableStep() {
    TEnsemble& ensemble = *mTable->ensemble;
    if (!mBefore) {
        ensemble.MarkChanged();
        return;
    }
    if (mBefore->sizeX == mTable->sizeX && mBefore->sizeY == mTable->sizeY) KeepWhatDiffers(*mBefore, mTable->data);
    if (mBefore->cells.empty() && static_cast<const TableSettings&>(*mBefore) == *mTable) return;
    ensemble.mCommandManager->Register(new TableCommand(mName, std::move(mTable), std::move(*mBefore)),
                                       std::move(mPlaces));
}
