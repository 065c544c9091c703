/*
 * Collects the rows of all page tables in one map by form number, for the pages to look up.
 */
#include "views/properties/PageTable.h"

#include <map>

static std::map<int32_t, PageRow>& GetPageRows() {
    // Built at first use, so static tables in other source files can register in whatever order
    // they are constructed.
    static std::map<int32_t, PageRow> rows;
    return rows;
}

PageTable::PageTable(std::initializer_list<PageRow> rows) {
    // For a form number that is already there, emplace keeps the earlier row.
    for (const PageRow& row : rows) GetPageRows().emplace(row.formId, row);
}

const PageRow* FindPage(int32_t formId) {
    const auto found = GetPageRows().find(formId);
    return found == GetPageRows().end() ? nullptr : &found->second;
}

void RegisterSubPages() {
    for (const auto& [id, row] : GetPageRows())
        if (row.typeName) ZA::PVX::RegisterFormType(row.typeName, row.create);
}
