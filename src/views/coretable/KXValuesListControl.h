#pragma once
#include "core/types/ArrayValue.h"
#include "pvx/lists/ListControlDefImpl.h"

// The elements of a core table, numbered, to be typed over in place. It keeps none of them: the form that it lies on
// derives from Holder.
class KXValuesListControl : public ZA::PVX::DETAIL::ListControlDefImpl {
public:
    class Holder {
    public:
        virtual ZA::SD::ArrayValue* GetArrayValue() = 0;  // may be null
        virtual void OnValueEdited() = 0;

    protected:
        ~Holder() = default;
    };

    using CellValue = ZA::PVX::DETAIL::CellValue;
    enum Column : int32_t { kIndexColumn, kValueColumn, kNumColumns };

    int32_t GetRowCount() const override;
    int32_t GetColumnCount() const override { return kNumColumns; }
    const std::string& GetColumnTitle(int32_t column) const override;
    const std::string& GetCellText(int32_t row, int32_t column) const override;
    const CellValue& GetCellValue(int32_t row, int32_t column) const override;
    int32_t GetColumnEditKind(int32_t column) const override;
    bool IsCellEditable(int32_t /*row*/, int32_t column) const override { return column == kValueColumn; }
    bool IsColumnSortable(int32_t /*column*/) const override { return false; }
    void SetRowSelectedFlag(int32_t row, bool selected) override;
    bool IsRowSelected(int32_t row) const override { return row == mSelectedRow; }

    bool NotifyList(int32_t event, ZA::PVX::DETAIL::ListEventData& data) override;
    void Layout() override;

private:
    Holder* GetHolder() const;
    ZA::SD::ArrayValue* GetTable() const;
    void WriteElement(int32_t row, const ZA::PVX::ControlValue& value);

    int32_t mSelectedRow = -1;
    bool mIsFittingColumns = false;
    mutable CellValue mCell;
};
