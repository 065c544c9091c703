/*
 * Keeps a list control equal to the rows that `getRows` makes from the module. An update writes
 * only cells whose text differs; an edited cell is compared with fresh rows, handed to `edit` if
 * it differs, and followed by a refresh.
 */
#include "views/properties/PageLists.h"

#include "views/properties/PropertiesForm.h"

using namespace ZA::PVX;

static void SetUpColumns(ListControl2& list, const std::vector<ListColumn>& columns) {
    constexpr int32_t kScrollBarRoom = 12;
    // A width of 200, a gap of 2 and columns of 50 and 0 leave 200 - 12 - 52 - 2 = 134 for the
    // second column.
    int32_t rest = list.GetRect().GetWidth() - kScrollBarRoom;
    for (const ListColumn& column : columns) rest -= column.width + list.GetColumnGap();
    for (int32_t i = 0; i < std::ssize(columns); ++i) {
        list.SetColumn(i, columns[i].title, columns[i].width > 0 ? columns[i].width : rest);
        list.SetColumnEditMode(i, columns[i].editable);
    }
    list.SetSortable(false);
    list.SetSelectionMode(ListControl2::kSingleRow);
}

ControlEventHandler BindList(int32_t id, std::vector<ListColumn> columns, std::function<ListRows(TSModul&)> getRows,
                             std::function<void(PropertiesForm&, int32_t, int32_t, const std::string&)> edit) {
    const auto update = [=](PropertiesForm& page) {
        ListControl2& list = page.Get<ListControl2>(id);
        // A list without columns hasn't been set up yet, so this happens once, at the first
        // update.
        if (list.GetColumnCount() == 0) SetUpColumns(list, columns);
        const ListRows rows = getRows(*page.GetTarget());
        if (list.GetRowCount() != std::ssize(rows)) list.SetRowCount(static_cast<int32_t>(rows.size()), true);
        for (int32_t row = 0; row < std::ssize(rows); ++row)
            for (int32_t column = 0; column < std::ssize(columns); ++column)
                if (list.GetCellText(row, column) != rows[row][column])
                    list.SetCellText(row, column, rows[row][column]);
    };
    const auto hear = [=](PropertiesForm& page, int32_t, int32_t event, void* data) {
        if (event != kCellEdited || !edit) return;
        const auto& cell = *static_cast<const DETAIL::ListEventData*>(data);
        const std::string text = page.Get<ListControl2>(id).GetCellText(cell.row, cell.column);
        // Read anew, because the row of the event must exist in the module as it is now.
        const ListRows rows = getRows(*page.GetTarget());
        if (cell.row < 0 || cell.row >= std::ssize(rows)) return;
        if (text != rows[cell.row][cell.column]) edit(page, cell.row, cell.column, text);
        // Also when nothing was changed or `edit` didn't take the text: the cell then shows the
        // module's own text again.
        page.RefreshAll();
    };
    return {{id}, update, hear};
}

// "%g" keeps six significant digits and drops trailing zeros: 0.5 stays "0.5", 1234567 becomes
// "1.23457e+06".
std::string FormatCellNumber(float number) { return TStr::ConstructFormatted("%g", number).Text(); }
