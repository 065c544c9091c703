/*
 * Keeps a one-column list whose rows are small forms in the inner form, and turns what happens in
 * them into a row and an id. A change reaches OnControlEvent, which calls OnRowChanged and marks
 * the list; the next timer event runs Rebuild, and that calls SetRowForms. The ensemble must be
 * set before a rebuild can happen.
 */
#include "app/panelsets/FormRowList.h"

#include <algorithm>
#include <utility>

#include "model/instruments/TEnsemble.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/forms/Form.h"
#include "uia/Events.h"

using namespace ZA::PVX;

PanelsetStore& FormRowList::GetStore() const { return *mpEnsemble->mPanelsetStore; }

void FormRowList::AttachToForm(Form* form) {
    ListControlDefImpl::AttachToForm(form);
    SetHorizontalBarMode(kNever);
    SetHeaderHidden(true);
    SetDefaultLineHeight(kRowHeight);
    SetLineHeight(0, kRowHeight);
}

void FormRowList::Layout() {
    ListControlDefImpl::Layout();
    // The default column width follows the view, and cell rectangles are only right after a second
    // layout with the new width.
    if (const int32_t width = GetViewRect().GetWidth(); width != GetDefaultColumnWidth()) {
        SetDefaultColumnWidth(width);
        ListControlDefImpl::Layout();
    }
    for (int32_t row = 0; row < GetRowCount(); ++row) mRows[row]->SetRect(GetCellRect(row, 0));
}

void FormRowList::SetRowForms(const std::vector<int32_t>& formIds) {
    if (std::ranges::equal(mRows, formIds, {}, [](auto* row) { return int32_t(row->GetFormResourceId()); })) return;
    // The exchange empties mRows before the first deletion, so GetRowCount is 0 when the loop
    // below starts to number the rows.
    for (const SubFormControl* row : std::exchange(mRows, {})) mSubForm->DeleteControl(row->GetId());
    for (const int32_t formId : formIds) {
        const int32_t index = GetRowCount();
        auto* const row = new SubFormControl;
        row->SetId(kFirstRowId + index);
        row->SetFormResourceId(formId);
        row->SetRect(GetCellRect(index, 0));
        mSubForm->AddControl(row);
        mRows.push_back(row);
        for (Control* control : row->GetSubForm()->GetControls()) {
            // Control 3 of row 2 becomes 2 * 256 + 3 = 515, which OnControlEvent splits into 2 and
            // 3 again. Ids in a row's form must therefore stay below 256.
            control->SetId(index * kIdsPerRow + control->GetId());
            control->AddListener(this);
        }
    }
}

bool FormRowList::HandleEvent(int event, void* data) {
    if (event == ZA::UIA::kTimer && mpEnsemble && std::exchange(mRebuildPending, false)) {
        Rebuild();
        Invalidate();
    }
    return ListControlDefImpl::HandleEvent(event, data);
}

bool FormRowList::OnControlEvent(int32_t controlId, int32_t event, void* /*data*/) {
    if (event != kChanged) return false;
    OnRowChanged(controlId / kIdsPerRow, controlId % kIdsPerRow);
    // Rebuilding here could delete the very control that is sending the event, so it waits for the
    // timer.
    MarkForRebuild();
    return true;
}
