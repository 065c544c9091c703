#pragma once

#include "views/tables/TableDialogForm.h"

// Asks for the columns and rows of a module's table, and makes the table if there is none.
class TableSizeForm : public TableDialogForm {
public:
    enum ControlId : int32_t { kColumns = 30, kRows = 32, kApply = 34, kCancel = 35 };

    explicit TableSizeForm(TSModul& module);
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

private:
    bool Apply();  // false: the user was told why not
};
