#pragma once

#include <memory>

#include "model/Forward.h"

class DocumentPlaces;
struct TableState;

// Makes a step of the history of what happens to a table's cells and settings while it lives, if that changes anything.
class TableStep {
public:
    TableStep(TRealArray& table, const char* name);
    ~TableStep();
    TableStep(const TableStep&) = delete;
    TableStep& operator=(const TableStep&) = delete;

private:
    std::shared_ptr<TRealArray> mTable;
    const char* mName;
    std::shared_ptr<DocumentPlaces> mPlaces;  // an edit may move what hears of the table's size
    std::unique_ptr<TableState> mBefore;      // null: there was no memory for it
};
