/*
 * Shows or hides a module in the open views of its structure, along with the views of the
 * instruments nested in it. The removing command uses the same two steps with Do and Undo swapped.
 */
#include "model/graph/ShowInVisibleViewsCommand.h"

#include "model/graph/TSModul.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"

// Their views stand on the ensemble's panel, not inside the module's.
static std::vector<CtrlViewData*> GetInnerInstrumentViews(TSModul* module) {
    std::vector<TSModul*> instruments;
    CollectInstrumentsTree(module, instruments);
    std::vector<CtrlViewData*> records;
    // The module itself is left out, as Show and Hide treat its own views separately.
    for (const TSModul* instrument : instruments)
        if (instrument != module && instrument->mpCtrlData) records.push_back(instrument->mpCtrlData->GetViewData(1));
    return records;
}

void ShowInVisibleViewsCommand::Show() {
    mpModule->ShowInParentViews();
    for (CtrlViewData* record : GetInnerInstrumentViews(mpModule)) record->ShowInParentPanel();
}

void ShowInVisibleViewsCommand::Hide() {
    // Hiding runs in the reverse order of Show.
    for (CtrlViewData* record : GetInnerInstrumentViews(mpModule)) record->DestroyView();
    mpModule->HideInParentViews();
}
