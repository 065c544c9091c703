#pragma once

#include <memory>
#include <string>

#include "media/tables/TRealArray.h"
#include "model/instruments/BaseCommand.h"

// An edit of a table, or another table for a module. What the document hasn't now lies in the command.
class TableCommand : public BaseCommand {
public:
    TableCommand(const char* name, std::shared_ptr<TRealArray> table, TableState before);
    static void GiveTable(const char* name, TSModul& module, std::shared_ptr<TRealArray> table);

    void Do() override;
    void Undo() override { Do(); }
    int64_t GetSize() const override;
    bool IsAbout(const TSModul& module) const;

private:
    TableCommand(const char* name, TSModul& module, std::shared_ptr<TRealArray> table);

    std::shared_ptr<TRealArray> mTable;  // that was edited, or the one that the module hasn't now
    TableState mState;
    TSModul* mModule = nullptr;  // null: it is about the table itself
    std::string mMissingFile;    // of the module, while it has none
};
