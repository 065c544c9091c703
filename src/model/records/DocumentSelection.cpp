/*
 * Notes the selected modules, the wires selected by themselves, the module shown and the current
 * instrument, and selects them again later. The constructor collects the items from the tree and
 * sorts them. SelectAgain rebuilds the selection only if the items differ from those of now, and
 * then checks the other two by themselves, since comparison leaves them out.
 */
#include "model/records/DocumentSelection.h"

#include <algorithm>

#include "model/DocumentHost.h"
#include "model/graph/ForEachModule.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/Wire.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"

// The wires at a selected box are highlighted with it.
static bool IsSelectedAlone(const Wire* wire) {
    return wire && wire->mHighlighted && !wire->mpDest->mpModule->mSelected && !wire->mpSource->mpModule->mSelected;
}

DocumentSelection::DocumentSelection(const TSModul& root) {
    ForEachModule(root, [this](const TSModul& module) {
        if (module.mSelected) mItems.push_back({module.mId, kModule});
        for (int32_t i = 0; i < module.mNumInPorts; ++i)
            if (IsSelectedAlone(module.mppInPort[i]->mpWire)) mItems.push_back({module.mId, i});
    });
    // Sorted, so that equal selections compare as equal and SelectItems can search; a module comes
    // before its own inputs, as kModule is -1.
    std::ranges::sort(mItems);
    const DocumentHost& app = *root.mpEnsemble->mApp;
    const TSModul* const shown = app.GetSelectedModule();
    mShownModuleId = shown ? shown->mId : kModule;
    const TInstr* const current = app.GetCurrentInstrument();
    mInstrumentId = current ? current->mModule->mId : kModule;
}

void DocumentSelection::SelectAgain(TSModul& root) const {
    if (DocumentSelection(root) != *this) SelectItems(root);
    DocumentHost& app = *root.mpEnsemble->mApp;
    // If the module is not found, the one shown now stays.
    TSModul* const shown = root.FindById(mShownModuleId, TSModul::kAnyKind);
    if (shown && shown != app.GetSelectedModule()) app.SelectModule(shown, false);
    const TSModul* const current = root.FindById(mInstrumentId, TSModul::kAnyKind);
    if (current && current->mpInstr != app.GetCurrentInstrument()) app.SetCurrentInstrument(current->mpInstr);
}

void DocumentSelection::SelectItems(TSModul& root) const {
    root.DeselectTree();
    ForEachModule(root, [this](TSModul& module) {
        // Starts at the module's first item: with {4, -1}, {4, 2}, {9, 0}, module 4 takes two and
        // module 9 one.
        for (auto item = std::ranges::lower_bound(mItems, Item{module.mId, kModule});
             item != mItems.end() && item->moduleId == module.mId; ++item) {
            // The input or its wire may have gone since.
            if (item->input == kModule)
                module.Select();
            else if (item->input < module.mNumInPorts && module.mppInPort[item->input]->mpWire)
                module.mppInPort[item->input]->mpWire->SetHighlight(true);
        }
    });
}
