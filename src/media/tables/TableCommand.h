#pragma once

#include <memory>
#include <string>

#include "model/instruments/BaseCommand.h"

// An edit of a table's cells, or another table for a module. What the document hasn't now lies in the command. A
// table's settings are outside the history, but for those that a file has brought with the cells.
class TableCommand : public BaseCommand {
public:
    // Registered before the cells are edited, with a copy of them.
    TableCommand(const char* name, std::shared_ptr<TRealArray> table, std::unique_ptr<TRealArray> copy,
                 bool withSettings);
    ~TableCommand() override;
    static void GiveTable(const char* name, TSModul& module, std::shared_ptr<TRealArray> table);

    void Do() override;
    void Undo() override { Do(); }
    int64_t GetSize() const override;
    bool IsAbout(const TSModul& module) const;

private:
    TableCommand(const char* name, TSModul& module, std::shared_ptr<TRealArray> table);

    std::shared_ptr<TRealArray> mTable;  // whose cells these are, or the one that the module hasn't now
    std::unique_ptr<TRealArray> mCopy;
    bool mWithSettings = false;
    TSModul* mModule = nullptr;  // null: it is about the cells
    std::string mMissingFile;    // of the module, while it has none
};
