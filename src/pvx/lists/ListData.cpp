/*
 * Keeps the values and user data of a list in rows of cells, under columns that hold a title and
 * an editor kind. The rows are owned through pointers, so sorting moves pointers and not cells. A
 * new row gets one cell for each column, and a new column count is passed on to the rows there
 * are. Changes to the rows or the column count call AboutToChange before they touch the vectors
 * and DataChanged afterwards, so a derived list can react on both sides.
 */
#include "pvx/lists/ListData.h"

#include <algorithm>
#include <bit>

#include "pvx/base/Text.h"

namespace ZA::PVX::DETAIL {

namespace {

const std::string kNoText;
constexpr int32_t kMostColumns = 1000;

// Below 0 when a stands before b.
int CompareRows(const ListRow& a, const ListRow& b, const std::vector<SortKey>& keys) {
    // A later key counts only when the earlier ones tie. Direction 0 is ascending, anything else
    // turns the sign round: for the values 3 and 5 the order is -1 ascending and 1 descending.
    for (const SortKey& key : keys) {
        const CellValue& left = a.GetCellValue(key.column);
        const CellValue& right = b.GetCellValue(key.column);
        const int order = right.IsGreater(left) ? -1 : left.IsGreater(right) ? 1 : 0;
        if (order) return key.direction == 0 ? order : -order;
    }
    return 0;
}

// Most pairs differ in the first few characters behind what all texts begin with, or in their number. Comparing one
// word for those keeps long lists quick.
class FirstKey {
public:
    FirstKey(const std::vector<std::unique_ptr<ListRow>>& rows, int32_t column) : mColumn(column) {
        if (rows.empty()) return;
        const CellValue& first = rows[0]->GetCellValue(column);
        mTag = first.GetTag();
        const std::string* shared = mTag == ControlValue::kText ? &first.GetText() : nullptr;
        mSkipped = shared ? shared->size() : 0;
        for (const auto& row : rows) {
            const CellValue& cell = row->GetCellValue(column);
            // With mixed kinds operator() answers 0 for each row, which leaves the whole sort to
            // CompareRows.
            if (cell.GetTag() != mTag) mTag = -1;  // no common order
            if (mTag == -1) return;
            if (!shared) continue;
            const std::string& text = cell.GetText();
            size_t same = 0;
            while (same < std::min(mSkipped, text.size()) && ToUpper(text[same]) == ToUpper((*shared)[same])) ++same;
            // Only shrinks, down to the start that all texts share whatever their case. For "Item
            // 10", "item 2" and "Item 30" it ends at 5, so the words begin with 1, 2 and 3.
            mSkipped = same;
        }
    }

    uint64_t operator()(const ListRow& row) const {
        if (mTag == -1) return 0;
        const CellValue& cell = row.GetCellValue(mColumn);
        if (mTag != ControlValue::kText) {
            // Adding 0.0 turns -0.0 into 0.0, so both zeros get one word. Negative numbers have
            // all bits flipped and the others get the top bit set, which makes unsigned order
            // follow numeric order: -2 gives 0x3FFF..., -1 gives 0x400F... and 1 gives 0xBFF0...
            const auto bits = std::bit_cast<uint64_t>(cell.AsDouble() + 0.0);
            return bits >> 63 ? ~bits : bits | uint64_t{1} << 63;
        }
        const std::string& text = cell.GetText();
        uint64_t word = 0;
        // The first character behind the shared start lands in the highest byte and weighs most.
        // Zeros stand in behind the end of a short text.
        for (size_t i = mSkipped; i < mSkipped + 8; ++i) word = word << 8 | (i < text.size() ? ToUpper(text[i]) : 0);
        return word;
    }

private:
    int32_t mColumn;
    int32_t mTag = -1;
    size_t mSkipped = 0;
};

}  // namespace

void ListRow::SetCellCount(int32_t count) {
    // The same count must leave the cells alone, since SetColumnCount calls this for each row even
    // when nothing changes.
    if (count == GetCellCount()) return;
    mCells.clear();
    mCells.resize(std::max(count, 0));
}

ListRow::Cell* ListRow::FindCell(int32_t column) {
    return column >= 0 && column < GetCellCount() ? &mCells[column] : nullptr;
}

void ListRow::SetCellText(int32_t column, const std::string& text, int32_t kind) {
    Cell* cell = FindCell(column);
    if (!cell) return;
    cell->value.SetText(text);
    cell->editKind = kind;
}

void ListRow::SetCellInt(int32_t column, int32_t value, int32_t kind) {
    if (Cell* cell = FindCell(column)) *cell = {ControlValue::FromInt(value), kind};
}

void ListRow::SetCellFloat(int32_t column, float value, int32_t kind) {
    if (Cell* cell = FindCell(column)) *cell = {ControlValue::FromFloat(value), kind};
}

void ListRow::SetCellValue(int32_t column, const CellValue& value, int32_t kind) {
    Cell* cell = FindCell(column);
    if (!cell) return;
    cell->value.Assign(value);
    cell->editKind = kind;
}

const CellValue& ListRow::GetCellValue(int32_t column) const {
    // Static, because the caller gets a reference that has to outlive the call.
    static const CellValue nothing;
    return column >= 0 && column < GetCellCount() ? mCells[column].value : nothing;
}

std::unique_ptr<ListRow> ListData::MakeRow() const {
    auto row = std::make_unique<ListRow>();
    row->SetCellCount(GetColumnCount());
    return row;
}

int32_t ListData::InsertRow() {
    AboutToChange(true);
    mRows.push_back(MakeRow());
    DataChanged();
    return GetRowCount() - 1;
}

void ListData::RemoveRow(int32_t index) {
    if (!GetRow(index)) return;
    AboutToChange(true);
    mRows.erase(mRows.begin() + index);
    DataChanged();
}

void ListData::SetRowCount(int32_t count, bool keep) {
    AboutToChange(true);
    count = std::max(count, 0);
    if (count == GetRowCount()) return;
    if (!keep) mRows.clear();
    const size_t kept = std::min<size_t>(mRows.size(), count);
    mRows.resize(count);
    // The resize leaves null pointers in new slots, and other methods use the rows without a
    // check. Growing from 5 to 8 with keep fills slots 5 to 7; without keep all 8 are new.
    for (size_t i = kept; i < mRows.size(); ++i) mRows[i] = MakeRow();
    DataChanged();
}

void ListData::RemoveAllRows() {
    AboutToChange(true);
    mRows.clear();
    DataChanged();
}

ListRow* ListData::GetRow(int32_t index) const {
    return index >= 0 && index < GetRowCount() ? mRows[index].get() : nullptr;
}

void ListData::SetColumnCount(int32_t count) {
    AboutToChange(true);
    mColumns.resize(std::clamp(count, 0, kMostColumns));
    // A different count empties the cells of all rows, so columns have to be set up before rows
    // are filled.
    for (const auto& row : mRows) row->SetCellCount(GetColumnCount());
    DataChanged();
}

void ListData::SetColumnTitle(int32_t column, const std::string& text) {
    if (column < 0 || column >= kMostColumns) return;
    // Columns skipped over come into being with empty titles, and the new count empties the cells
    // of existing rows.
    if (column >= GetColumnCount()) SetColumnCount(column + 1);
    mColumns[column].title = text;
    DataChanged();
}

const std::string& ListData::GetColumnTitle(int32_t column) const {
    return column >= 0 && column < GetColumnCount() ? mColumns[column].title : kNoText;
}

void ListData::SetColumnEditMode(int32_t column, int32_t mode) {
    SetColumnEditKind(column, mode == 0 ? kNoEditor : mode == 1 ? kTextEditor : kNumberEditor);
}

void ListData::SetColumnEditKind(int32_t column, int32_t kind) {
    if (column >= 0 && column < GetColumnCount()) mColumns[column].editKind = kind;
}

int32_t ListData::GetColumnEditKind(int32_t column) const {
    return column >= 0 && column < GetColumnCount() ? mColumns[column].editKind : int32_t{kNoEditor};
}

intptr_t ListData::GetRowData(int32_t row) const {
    const ListRow* found = GetRow(row);
    return found ? found->userData : 0;
}

bool ListData::SetRowData(int32_t row, intptr_t data) {
    if (ListRow* found = GetRow(row)) found->userData = data;
    return true;
}

int32_t ListData::FindRowByData(intptr_t data) const {
    const auto found =
        std::find_if(mRows.begin(), mRows.end(), [data](const auto& row) { return row->userData == data; });
    return found == mRows.end() ? -1 : static_cast<int32_t>(found - mRows.begin());
}

const std::string& ListData::GetCellText(int32_t row, int32_t column) const {
    const ListRow* found = GetRow(row);
    return found ? found->GetCellText(column) : kNoText;
}

bool ListData::SetCellText(int32_t row, int32_t column, const std::string& text) {
    ListRow* found = GetRow(row);
    if (!found) return false;
    found->SetCellText(column, text, GetColumnEditKind(column));
    DataChanged();
    return true;
}

void ListData::Sort(const std::vector<SortKey>& keys) {
    AboutToChange(true);
    if (!keys.empty()) {
        struct Item {
            uint64_t order;
            size_t row;
        };
        const FirstKey getOrder(mRows, keys[0].column);
        std::vector<Item> items;
        items.reserve(mRows.size());
        // The words are worked out once per row, not once per comparison. Sorting these items
        // keeps mRows whole while CompareRows reads it; the rows move only when the order is
        // settled.
        for (size_t row = 0; row < mRows.size(); ++row) items.push_back({getOrder(*mRows[row]), row});
        const bool descending = keys[0].direction != 0;
        std::stable_sort(items.begin(), items.end(), [&](const Item& a, const Item& b) {
            // Different words decide at once, turned round for descending. Equal words may hide a
            // difference further on, so CompareRows then goes through the keys from the first and
            // applies the directions itself.
            if (a.order != b.order) return (a.order < b.order) != descending;
            return CompareRows(*mRows[a.row], *mRows[b.row], keys) < 0;
        });
        std::vector<std::unique_ptr<ListRow>> sorted;
        sorted.reserve(mRows.size());
        for (const Item& item : items) sorted.push_back(std::move(mRows[item.row]));
        mRows = std::move(sorted);
    }
    DataChanged();
}

}  // namespace ZA::PVX::DETAIL
