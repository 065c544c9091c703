/*
 * Joins two bases: one supplies the behaviour of the list, the other holds columns and rows. Most
 * overrides simply forward a question of the first base to the second. Changes of the data come
 * back through DataChanged and AboutToChange, which redraw the list and end an open edit.
 */
#pragma once
#include "pvx/lists/ListControlDefImpl.h"
#include "pvx/lists/ListData.h"

namespace ZA::PVX {

// A multi-column list with its own rows. Edited values go into the cells before the listeners hear of them.
class ListControl2 : public DETAIL::ListControlDefImpl, public DETAIL::ListData {
public:
    static const char* GetKindName() { return "List2"; }

    // The rows answer the questions of the list.
    int32_t GetColumnCount() const override { return ListData::GetColumnCount(); }
    // Both bases have a method of this name, so the class qualifies the call to say which one
    // answers.
    int32_t GetRowCount() const override { return ListData::GetRowCount(); }
    const std::string& GetColumnTitle(int32_t column) const override { return ListData::GetColumnTitle(column); }
    const std::string& GetCellText(int32_t row, int32_t column) const override {
        return ListData::GetCellText(row, column);
    }
    const DETAIL::CellValue& GetCellValue(int32_t row, int32_t column) const override;
    int32_t GetColumnEditKind(int32_t column) const override { return ListData::GetColumnEditKind(column); }
    bool IsRowSelected(int32_t row) const override;
    void SetRowSelectedFlag(int32_t row, bool selected) override;
    int32_t GetRowIcon1(int32_t row) const override;
    int32_t GetRowIcon2(int32_t row) const override;
    bool SetRowIcon1(int32_t row, int32_t frame) override;
    bool SetRowIcon2(int32_t row, int32_t frame) override;
    void SetSortable(bool sortable) override { mSortable = sortable; }
    bool IsCellEditable(int32_t row, int32_t column) const override;
    void Sort(const std::vector<DETAIL::SortKey>& keys) override { ListData::Sort(keys); }

    void SetColumn(int32_t column, const std::string& title, int32_t width);
    void CollectSelectedRowData(std::vector<intptr_t>& data) const;  // in row order

    using ListControlDefImpl::CancelCellEdit;
    // Declaring this would hide the overload without arguments, which the using line above keeps
    // callable; in ListControlBase that one passes true.
    void CancelCellEdit(bool notify) override;
    bool NotifyList(int32_t event, DETAIL::ListEventData& data) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

protected:
    void DataChanged() override { Invalidate(); }
    // An open edit is remembered by row and column number, which could point at another cell once
    // the data has changed.
    void AboutToChange(bool notify) override { CancelCellEdit(notify); }

private:
    bool mCancelling = false;  // the editor's text isn't wanted
};

}  // namespace ZA::PVX
