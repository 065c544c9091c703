#pragma once

#include <functional>
#include <string>
#include <vector>

#include "pvx/lists/ListControl2.h"
#include "views/properties/ControlEventHandler.h"

struct ListColumn {
    const char* title;
    int32_t width;  // 0: what the others leave
    bool editable = false;
};

// A list whose rows stand in the order of the module's. `getRows` answers the texts of all cells; `edit` hears of a
// cell whose text the user has changed.
using ListRows = std::vector<std::vector<std::string>>;
ControlEventHandler BindList(
    int32_t id, std::vector<ListColumn> columns, std::function<ListRows(TSModul&)> getRows,
    std::function<void(PropertiesForm&, int32_t row, int32_t column, const std::string&)> edit = {});

std::string FormatCellNumber(float number);
