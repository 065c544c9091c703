// What the connection pages show of OSC. These members live up here, where lists and menus are known.

#include "model/graph/TSModul.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"
#include "osc/TOSCPortManager.h"
#include "pvx/lists/ListData.h"
#include "pvx/menus/ButtonMenuControl.h"

// Rows come in two groups: first the active targets in the OSC record of the module's parameter,
// then the connections that FindOscConnectionsOfModule reports. The row's data holds just the
// kind, kOscTargetRow or kOscSourceRow, not a pointer. A module without a parameter or a record
// gets no target rows, but its sources are still listed.
bool TEnsCom::FillOscLinkList(const TSModul* module, ZA::PVX::DETAIL::ListData& list) const {
    const auto append = [&](intptr_t kind, const char* direction, const std::string& name) {
        const int32_t row = list.InsertRow();
        list.SetRowData(row, kind);
        list.SetCellText(row, 0, direction);
        list.SetCellText(row, 1, name);
    };
    const OscTargetList* targets = module->mpParamX ? module->mpParamX->oscRecord : nullptr;
    for (int32_t i = 0; targets && i < targets->mCount; ++i)
        if (targets->mTargets[i]->IsActive()) append(kOscTargetRow, "To OSC", targets->mTargets[i]->GetIdentifier());
    std::vector<OscConnection*> sources;
    FindOscConnectionsOfModule(module, sources);
    for (const OscConnection* source : sources) append(kOscSourceRow, "From OSC", source->GetAddress());
    return true;
}

// Gives back what the last AppendItem returned, or -1 when there is no manager or no active
// target. Each item carries the raw target pointer as its data.
int32_t TEnsCom::FillOscTargetMenu(ZA::PVX::ButtonMenuControl& menu) const {
    int32_t last = -1;
    if (!ensemble->mOscManager) return last;
    for (OscTarget* target : ensemble->mOscManager->mTargets.CollectActive())
        last = menu.GetMenu().AppendItem(target->GetIdentifier(), reinterpret_cast<intptr_t>(target));
    return last;
}
