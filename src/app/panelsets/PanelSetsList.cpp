/*
 * Shows the store's panel sets, one row each, followed by a row for making a new one. Rebuild
 * records the slot number of each set row in mSlots, and clicks and edits go through that to the
 * store. The highlight is worked out from the store's state, and a timer check redraws the list
 * when it has moved.
 */
#include "app/panelsets/PanelSetsList.h"

#include <utility>

#include "model/instruments/PanelsetStore.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/forms/Form.h"
#include "resources/FormIds.h"
#include "uia/Events.h"

using ZA::PVX::TextEditControl;

void PanelSetsList::Rebuild() {
    const std::vector<Panelset*> sets = GetStore().CollectPanelsets();
    std::vector<int32_t> forms(sets.size(), FormId::kPanelSetRow);
    // This last row gets no entry in mSlots, so IsSetRow is false for it.
    forms.push_back(FormId::kNewPanelSetRow);
    SetRowForms(forms);
    mSlots.clear();
    for (const Panelset* set : sets) {
        GetRowControl<TextEditControl>(static_cast<int32_t>(mSlots.size()), kName)->UpdateText(set->name);
        mSlots.push_back(set->number);
    }
}

int32_t PanelSetsList::GetShownSlot() const {
    const PanelsetStore& store = GetStore();
    // Solo or a changed panel hides the highlight although the store still has a current set.
    return store.GetCurrent() < 0 || store.IsSolo() || store.IsDirty() ? -1 : store.GetCurrent();
}

bool PanelSetsList::IsRowSelected(int32_t row) const {
    return IsSetRow(row) && mSlots[row] == GetStore().GetCurrent() && GetShownSlot() >= 0;
}

// Nobody tells when the panel changes.
bool PanelSetsList::HandleEvent(int event, void* data) {
    if (event == ZA::UIA::kTimer && mpEnsemble)
        if (const int32_t slot = GetShownSlot(); std::exchange(mDrawnSlot, slot) != slot) Invalidate();
    return FormRowList::HandleEvent(event, data);
}

void PanelSetsList::SetRowSelectedFlag(int32_t row, bool selected) {
    // Deselecting a row does nothing, nor does selecting the row for a new set.
    if (selected && IsSetRow(row)) GetStore().RecallPanelset(mSlots[row]);
}

// One that is shown already may have been scrolled out of sight.
bool PanelSetsList::NotifyList(int32_t event, ZA::PVX::DETAIL::ListEventData& data) {
    if (event == ZA::PVX::kListButton && IsRowSelected(data.row)) GetStore().RecallPanelset(mSlots[data.row]);
    return FormRowList::NotifyList(event, data);
}

// A single click on a name is the list's.
bool PanelSetsList::OffersEventToSubForm(int event, void* data) {
    if (event != ZA::UIA::kMouseButton) return true;
    const auto& button = *static_cast<const ZA::UIA::MouseButtonEventData*>(data);
    int32_t row = -1, column = -1;
    GetCellAt({button.x, button.y}, row, column);
    // Releases, moves with a button action other than a press, and presses outside the set rows go
    // to the row's form.
    if (button.action != ZA::UIA::kPress || !IsSetRow(row)) return true;
    const auto& name = *GetRowControl<TextEditControl>(row, kName);
    // Returning false keeps the press for the list, which then selects the row. With the view's
    // left at 20 and the name's right edge at 100, x = 119 stays here and x = 120 goes to the
    // form, where the buttons are. A name being edited gets its own clicks.
    return name.IsEditing() || button.x - GetViewRect().left >= name.GetRect().right;
}

void PanelSetsList::OnRowChanged(int32_t row, int32_t id) {
    PanelsetStore& store = GetStore();
    // kNew and kName are both 1, so the row has to be tested before the id.
    if (!IsSetRow(row)) {
        // With three sets present the new one is called "Panelset-4". It is stored before it is
        // recalled, so that the recall finds the present panel in it.
        const int32_t slot = store.CreatePanelset("Panelset-" + std::to_string(store.CollectPanelsets().size() + 1));
        store.StorePanelset(slot);
        store.RecallPanelset(slot);
    } else if (id == kStore) {
        store.StorePanelset(mSlots[row]);
    } else if (id == kDelete) {
        store.DeletePanelset(mSlots[row]);
    } else if (const Panelset* set = store.GetPanelset(mSlots[row])) {
        const std::string& name = GetRowControl<TextEditControl>(row, kName)->GetText();
        // An edit that leaves the name as it was doesn't reach the store.
        if (name != set->name) store.RenamePanelset(mSlots[row], name);
    }
}
