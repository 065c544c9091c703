#pragma once

#include <initializer_list>

#include "pvx/base/Init_PVX.h"
#include "views/properties/PropertiesForm.h"

// What serves one form of the properties window: its bindings, or a class derived from PropertiesForm. A sub-page also
// has the name by which other forms show it.
struct PageRow {
    PageRow(int32_t form, Bindings all = {}) : formId(form), bindings(std::move(all)) {}
    PageRow(int32_t form, ZA::PVX::FormCreator creator) : formId(form), create(creator) {}
    PageRow(const char* name, int32_t form, Bindings all) : typeName(name), formId(form), bindings(std::move(all)) {}
    PageRow(const char* name, int32_t form, ZA::PVX::FormCreator creator)
        : typeName(name), formId(form), create(creator) {}

    const char* typeName = nullptr;
    int32_t formId;
    ZA::PVX::FormCreator create = ZA::PVX::MakeForm<PropertiesForm>;
    Bindings bindings;
};

// Pages register themselves, beside their code:
//
//     static const PageTable kLampPages{
//         {FormId::kFunctionPoly},  // sub-pages only
//         {FormId::kFunctionLamp, {BindSwitch(kContinuous, ModuleSetting("Continuous", get, set))}},
//         {FormId::kFunctionList, MakeForm<PrpFuncListForm>},
//         {"SubRange", FormId::kRange, {...}},
//     };
struct PageTable {
    PageTable(std::initializer_list<PageRow> rows);
};

const PageRow* FindPage(int32_t formId);  // null when nothing serves the form
void RegisterSubPages();                  // with the toolkit, before a page is loaded
