#include "views/base/PortLabelCmd.h"

#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/records/CtrlViewData.h"

PortLabelCmd::PortLabelCmd(TInPort* port, const TStr& label)
    : BaseCommand("Rename Port"), mpPort(port), mOld(port->mLabel), mNew(label) {}

void PortLabelCmd::SetLabel(const TStr& label) {
    mpPort->mLabel = label;
    mpPort->mpModule->RefreshPanelViews(CtrlViewData::kLayout);
    mpPort->mpModule->RefreshStructView(CtrlViewData::kEverything);
}
