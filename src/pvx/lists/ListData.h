#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "pvx/base/CellValue.h"
#include "pvx/lists/ListControlBase.h"

namespace ZA::PVX::DETAIL {

// Which editor a cell opens.
enum EditKind : int32_t { kNoEditor = 1, kTextEditor, kNumberEditor, kSwitchEditor, kMenuEditor = 6 };

// Cells outside the row read as empty and take nothing.
class ListRow {
public:
    struct Cell {
        CellValue value;
        int32_t editKind = kNoEditor;
    };

    intptr_t userData = 0;
    int32_t icon1 = -1;  // frames of the list's icon pictures
    int32_t icon2 = -1;
    bool isSelected = false;

    void SetCellCount(int32_t count);  // another count empties them
    int32_t GetCellCount() const { return static_cast<int32_t>(mCells.size()); }

    void SetCellText(int32_t column, const std::string& text, int32_t kind);
    void SetCellInt(int32_t column, int32_t value, int32_t kind);
    void SetCellFloat(int32_t column, float value, int32_t kind);
    void SetCellValue(int32_t column, const CellValue& value, int32_t kind);  // the cell keeps its own kind of value
    const std::string& GetCellText(int32_t column) const { return GetCellValue(column).GetText(); }
    int32_t GetCellInt(int32_t column) const { return GetCellValue(column).AsInt(); }
    const CellValue& GetCellValue(int32_t column) const;

private:
    Cell* FindCell(int32_t column);

    std::vector<Cell> mCells;
};

// The rows of a list with their column titles. Rows and columns that don't exist read as empty and take nothing.
class ListData {
public:
    ListData() = default;
    ListData(const ListData&) = delete;
    ListData& operator=(const ListData&) = delete;
    virtual ~ListData() = default;

    int32_t InsertRow();  // at the end; answers its index
    void RemoveRow(int32_t index);
    void SetRowCount(int32_t count, bool keep);
    void RemoveAllRows();
    ListRow* GetRow(int32_t index) const;
    int32_t GetRowCount() const { return static_cast<int32_t>(mRows.size()); }
    int32_t GetColumnCount() const { return static_cast<int32_t>(mColumns.size()); }

    void SetColumnCount(int32_t count);
    void SetColumnTitle(int32_t column, const std::string& text);  // adds the column when it is new
    const std::string& GetColumnTitle(int32_t column) const;
    void SetColumnEditMode(int32_t column, int32_t mode);  // 0 none, 1 text, else number
    void SetColumnEditKind(int32_t column, int32_t kind);
    int32_t GetColumnEditKind(int32_t column) const;

    intptr_t GetRowData(int32_t row) const;
    bool SetRowData(int32_t row, intptr_t data);
    int32_t FindRowByData(intptr_t data) const;  // the first; -1 when there is none
    const std::string& GetCellText(int32_t row, int32_t column) const;
    bool SetCellText(int32_t row, int32_t column, const std::string& text);

    void Sort(const std::vector<SortKey>& keys);  // rows that are equal keep their order

protected:
    virtual void DataChanged() = 0;
    virtual void AboutToChange(bool notify) = 0;  // rows or columns come, go or move

private:
    struct Column {
        std::string title;
        int32_t editKind = kNoEditor;
    };
    std::unique_ptr<ListRow> MakeRow() const;

    std::vector<std::unique_ptr<ListRow>> mRows;
    std::vector<Column> mColumns;
};

}  // namespace ZA::PVX::DETAIL
