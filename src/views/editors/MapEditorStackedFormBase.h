#pragma once

#include "pvx/forms/StackedForm.h"
#include "views/editors/ListMappingForm.h"
#include "views/editors/MatrixMappingForm.h"

// The list and the matrix of the sample map editor in one place. It listens to the switch between them.
class MapEditorStackedFormBase : public ZA::PVX::StackedForm, public ZA::PVX::ControlListener {
public:
    explicit MapEditorStackedFormBase(MapEditor& editor) : mMatrixPage(editor), mListPage(editor) {}

    void LoadPages();  // once it is in its window
    void SetModule(TSModul* module);
    void ShowEntry(bool scroll) { GetPage().ShowEntry(scroll); }
    bool IsListShown() const { return GetCurrentPage() == &mListPage; }

    bool OnControlEvent(int32_t id, int32_t event, void* data) override;

private:
    SamplerClient& GetPage() { return static_cast<SamplerClient&>(*GetCurrentPage()); }

    MatrixMappingForm mMatrixPage;
    ListMappingForm mListPage;
    TSModul* mpModule = nullptr;
};
