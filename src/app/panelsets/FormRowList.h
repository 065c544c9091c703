#pragma once

#include <vector>

#include "model/Forward.h"
#include "pvx/forms/Form.h"
#include "pvx/lists/ListControlDefImpl.h"

// What the two lists beside the panel share: each row is a small form as wide as the list, and the rows follow the
// ensemble on the tick after they were marked.
class FormRowList : public ZA::PVX::DETAIL::ListControlDefImpl {
public:
    void SetEnsemble(TEnsemble* ensemble) { mpEnsemble = ensemble; }
    void MarkForRebuild() { mRebuildPending = true; }

    template <class T = ZA::PVX::Control>
    T* GetRowControl(int32_t row, int32_t id) const {  // by its id in the row's form; null when there is none
        if (row < 0 || row >= GetRowCount()) return nullptr;
        return mRows[row]->GetSubForm()->GetControlAs<T>(row * kIdsPerRow + id);
    }
    int32_t GetRowCount() const override { return static_cast<int32_t>(mRows.size()); }
    int32_t GetColumnCount() const override { return 1; }

    bool HandleEvent(int event, void* data) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
    void AttachToForm(ZA::PVX::Form* form) override;
    void Layout() override;

protected:
    virtual void Rebuild() = 0;
    virtual void OnRowChanged(int32_t row, int32_t id) = 0;  // one of its controls was clicked or edited

    void SetRowForms(const std::vector<int32_t>& formIds);  // rows stay, with their open edit, when these do
    PanelsetStore& GetStore() const;

    TEnsemble* mpEnsemble = nullptr;

private:
    static constexpr int32_t kRowHeight = 15, kIdsPerRow = 256;
    static constexpr int32_t kFirstRowId = 1000;  // behind those of the list's editors

    // The cells themselves are empty.
    const std::string& GetColumnTitle(int32_t /*column*/) const override { return mNothing.GetText(); }
    const std::string& GetCellText(int32_t /*row*/, int32_t /*column*/) const override { return mNothing.GetText(); }
    const ZA::PVX::DETAIL::CellValue& GetCellValue(int32_t /*row*/, int32_t /*column*/) const override {
        return mNothing;
    }
    int32_t GetColumnEditKind(int32_t /*column*/) const override { return 0; }
    void DrawCell(Picture& /*picture*/, int32_t /*row*/, int32_t /*column*/, const TRect& /*rect*/) override {}
    int32_t GetLineGap() const override { return 0; }

    const ZA::PVX::DETAIL::CellValue mNothing;
    std::vector<ZA::PVX::SubFormControl*> mRows;  // live in the inner form
    bool mRebuildPending = true;
};
