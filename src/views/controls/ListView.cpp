/*
 * Takes a list's entries from the module's control data; without that data the count is 0, and
 * GetEntryName() must not be called.
 */
#include "views/controls/ListView.h"

#include "model/graph/TSModul.h"
#include "model/records/ICtrlData.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<ListViewData, ListView> gListMaker;
static PanelViewMaker<ReceiveTerminalViewData, ReceiveTerminalView> gReceiveMaker;

int32_t ListView::GetEntryCount() const { return mpModule->mpCtrlData ? mpModule->mpCtrlData->GetEntryCount() : 0; }
TStr ListView::GetEntryName(int32_t index) const { return mpModule->mpCtrlData->GetEntryName(index); }
