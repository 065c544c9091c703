/*
 * Answers the list's questions from its own rows and writes edited values back into them. Row
 * lookups fall back to a neutral answer when the row doesn't exist. Edit results are stored in
 * NotifyList on their way to the listeners, and mCancelling, set by CancelCellEdit, holds them
 * back.
 */
#include "pvx/lists/ListControl2.h"

#include "uia/Events.h"

namespace ZA::PVX {

using namespace DETAIL;

const CellValue& ListControl2::GetCellValue(int32_t row, int32_t column) const {
    // Static because a reference is returned: the empty value must outlive the call.
    static const CellValue nothing;
    const ListRow* found = GetRow(row);
    return found ? found->GetCellValue(column) : nothing;
}

bool ListControl2::IsRowSelected(int32_t row) const {
    const ListRow* found = GetRow(row);
    return found && found->isSelected;
}

void ListControl2::SetRowSelectedFlag(int32_t row, bool selected) {
    if (ListRow* found = GetRow(row)) found->isSelected = selected;
}

int32_t ListControl2::GetRowIcon1(int32_t row) const {
    const ListRow* found = GetRow(row);
    return found ? found->icon1 : -1;
}

int32_t ListControl2::GetRowIcon2(int32_t row) const {
    const ListRow* found = GetRow(row);
    return found ? found->icon2 : -1;
}

bool ListControl2::SetRowIcon1(int32_t row, int32_t frame) {
    ListRow* found = GetRow(row);
    if (found) found->icon1 = frame;
    return found;
}

bool ListControl2::SetRowIcon2(int32_t row, int32_t frame) {
    ListRow* found = GetRow(row);
    if (found) found->icon2 = frame;
    return found;
}

bool ListControl2::IsCellEditable(int32_t /*row*/, int32_t column) const {
    const int32_t kind = GetColumnEditKind(column);
    return kind == kTextEditor || kind == kNumberEditor;
}

void ListControl2::SetColumn(int32_t column, const std::string& title, int32_t width) {
    SetColumnTitle(column, title);
    SetColumnWidth(column, width);
}

// Appends to the vector without clearing it, so earlier entries stay in front.
void ListControl2::CollectSelectedRowData(std::vector<intptr_t>& data) const {
    for (int32_t row = 0; row < GetRowCount(); ++row) {
        if (IsRowSelected(row)) data.push_back(GetRowData(row));
    }
}

void ListControl2::CancelCellEdit(bool notify) {
    const bool wasCancelling = mCancelling;
    // A cancel nested inside a notifying one stays notifying, even if called with false. The old
    // value is put back afterwards, so the inner call can't end the outer cancel early.
    mCancelling |= notify;
    ListControlDefImpl::CancelCellEdit(mCancelling);
    mCancelling = wasCancelling;
}

// Where only what is typed so far was wanted, the edit goes on in its row, which the listeners may have moved.
bool ListControl2::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    // Taken before the base call, as a row number may mean another row afterwards. If row 2 with
    // data 70 is moved to row 5, the lookup by 70 finds it there. Rows with equal data can't be
    // told apart.
    const intptr_t row = GetRowData(mEditRow);
    if (!ListControlDefImpl::OnControlEvent(controlId, event, data)) return false;
    if (event == kEditEnded && static_cast<const ControlEventData*>(data)->event == ZA::UIA::kTextWanted)
        BeginCellEdit(GetRowData(mEditRow) == row ? mEditRow : FindRowByData(row), mEditColumn);
    return true;
}

bool ListControl2::NotifyList(int32_t event, ListEventData& data) {
    // During a cancel the value is neither stored nor passed on; other events still go through.
    if (mCancelling && (event == kCellEdited || event == kChanged)) return false;
    ListRow* row = event == kChanged ? GetRow(data.row) : nullptr;
    if (row) {
        // The column's kind decides which event type the data pointer is cast to, so the two must
        // agree.
        const int32_t kind = GetColumnEditKind(data.column);
        if (kind == kTextEditor) {
            row->SetCellText(data.column, static_cast<const TextEventData*>(data.data)->text, kind);
        } else if (kind == kNumberEditor) {
            row->SetCellValue(data.column, static_cast<const ValueEventData*>(data.data)->value, kind);
        }
        Invalidate();
    }
    return ListControlDefImpl::NotifyList(event, data);
}

}  // namespace ZA::PVX
