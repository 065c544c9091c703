/*
 * Lists the instruments that are available in panel sets, sorted by name, and solos or toggles
 * them. Rebuild fills the rows and notes each module id in mModuleIds; OnRowChanged goes back from
 * row to id to module. Solo is shared between mSoloedId here and the panel set store, and both
 * have to agree before a row counts as selected.
 */
#include "app/panelsets/InstrumentsList.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/records/InstrData.h"
#include "pvx/base/Text.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/forms/Form.h"
#include "resources/FormIds.h"

using ZA::PVX::SwitchControl;

static constexpr int32_t kPanelA = 1;

// The cast is unchecked and the result is dereferenced, so mpCtrlData must be set. The filter
// below tests that first.
static InstrData& GetInstrData(const TSModul& instrument) { return *static_cast<InstrData*>(instrument.mpCtrlData); }

static std::vector<TSModul*> GetListedInstruments(const TEnsemble& ensemble) {
    std::vector<TSModul*> instruments;
    CollectInstrumentsTree(ensemble.mRoot, instruments);
    std::erase_if(instruments, [](const TSModul* module) {
        return !module->mpCtrlData || !GetInstrData(*module).mRecords[0].mAvailableInPanelset;
    });
    std::ranges::sort(instruments, [](const TSModul* a, const TSModul* b) {
        const int order = ZA::PVX::CompareIgnoringCase(a->mName.Text(), b->mName.Text());
        // Names that differ only in case compare equal; the id then decides, so that their order
        // is the same at every rebuild.
        return order ? order < 0 : a->mId < b->mId;
    });
    return instruments;
}

void InstrumentsList::Rebuild() {
    const std::vector<TSModul*> instruments = GetListedInstruments(*mpEnsemble);
    // With an unchanged number of instruments the row controls are reused and merely get new texts
    // and values.
    SetRowForms(std::vector<int32_t>(instruments.size(), FormId::kInstrumentRow));
    mModuleIds.clear();
    for (const TSModul* instrument : instruments) {
        const auto row = static_cast<int32_t>(mModuleIds.size());
        GetRowControl<SwitchControl>(row, kName)->SetText(instrument->mName.Text());
        GetRowControl<SwitchControl>(row, kEye)->SetValue(instrument->IsShownOnPanel(kPanelA));
        mModuleIds.push_back(instrument->mId);
    }
}

bool InstrumentsList::IsRowSelected(int32_t row) const {
    // mSoloedId keeps its value after a solo has ended, hence the question to the store.
    return row >= 0 && row < std::ssize(mModuleIds) && mModuleIds[row] == mSoloedId && GetStore().IsSolo();
}

void InstrumentsList::OnRowChanged(int32_t row, int32_t id) {
    const std::vector<TSModul*> instruments = GetListedInstruments(*mpEnsemble);
    // The rows date from the last rebuild, so the module is looked up anew by its id. One that has
    // been deleted or is no longer listed is ignored.
    const auto found = std::ranges::find(instruments, mModuleIds[row], &TSModul::mId);
    if (found == instruments.end()) return;
    if (id == kEye) return ToggleShown(**found);
    if (IsRowSelected(row)) return GetStore().EndSolo(true);
    mSoloedId = mModuleIds[row];
    GetStore().SoloInstrument(*found);
}

void InstrumentsList::ToggleShown(TSModul& instrument) {
    // Solo ends before the visibility is read, so the toggle starts from the state without it.
    GetStore().EndSolo(false);
    const bool shown = !instrument.IsShownOnPanel(kPanelA);
    instrument.SetPanelVisible(kPanelA, shown);
    mpEnsemble->MarkChanged();
    if (!shown) return;
    GetInstrData(instrument).SetMinimized(false);
    instrument.SelectAlone();
}
