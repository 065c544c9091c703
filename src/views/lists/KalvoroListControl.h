#pragma once

#include "pvx/lists/ListControl2.h"

// The list of the program's windows. A column that becomes the first sort key starts in ascending order.
class KalvoroListControl : public ZA::PVX::ListControl2 {
public:
    void Sort(const std::vector<ZA::PVX::DETAIL::SortKey>& keys) override;
    void FitColumnToWidth(int32_t column);  // it takes what the others leave, if they leave anything

private:
    int32_t mLastPrimaryColumn = -1;
};

// The grid levels on a table's appearance page.
class TableGridListControl : public KalvoroListControl {};
