/*
 * Loads two pages into one place and passes the module to the one that shows. A switch shows the
 * other page, takes the module from the former and gives it to the new one.
 */
#include "views/editors/MapEditorStackedFormBase.h"

#include "resources/FormIds.h"

void MapEditorStackedFormBase::LoadPages() {
    EnsureResourceManager(&mMatrixPage);
    mMatrixPage.Load(FormId::kMapMatrix);
    SetSize(mMatrixPage.GetSize());
    AddFormBelow(&mMatrixPage, false);
    LoadAndAddForm(&mListPage, FormId::kMapList, true);
}

// Only the page that shows has the module.
void MapEditorStackedFormBase::SetModule(TSModul* module) {
    mpModule = module;
    GetPage().SetModule(module);
}

bool MapEditorStackedFormBase::OnControlEvent(int32_t /*id*/, int32_t event, void* /*data*/) {
    if (event != ZA::PVX::kChanged) return false;
    // Fetched before ShowPage, because GetPage answers with the new page afterwards.
    SamplerClient& former = GetPage();
    ShowPage(IsListShown() ? FormId::kMapMatrix : FormId::kMapList);
    former.SetModule(nullptr);
    SetModule(mpModule);
    return true;
}
