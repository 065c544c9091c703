/*
 * Finds the page that serves a module, creates it when it is first needed and hands it the module
 * with the remembered selector.
 */
#include "views/properties/PropertiesStackedForm.h"

#include "resources/FormIds.h"
#include "views/properties/PageTable.h"

static const PageTable kEmptyPage{{FormId::kEmpty}};

void PropertiesStackedForm::SetTarget(TSModul* module, int32_t selector) {
    if (selector != 0) mSelector = selector;
    TurnTo(module ? GetPageForModule(*module) : FormId::kEmpty).SetTarget(module, mSelector);
}

PropertiesForm& PropertiesStackedForm::TurnTo(int32_t formId) {
    const PageRow* row = FindPage(formId);
    if (!row) row = FindPage(FormId::kEmpty);
    // The key is the row's form, not the one asked for, so that all unserved forms share the one
    // empty page.
    PropertiesForm*& page = mPages[row->formId];
    if (!page) {
        page = static_cast<PropertiesForm*>(row->create());
        LoadAndAddFormAt(page, row->formId, {0, 0, GetWidth(), GetHeight()}, false);
    }
    if (page != GetPage()) {
        if (GetPage()) GetPage()->SetTarget(nullptr);
        SetFormActive(page, true);
        page->SetActive(IsActive());
    }
    return *page;
}
