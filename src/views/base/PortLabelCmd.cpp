/*
 * Renames a port together with the port at the other end of the same value. The constructor looks
 * for that partner and notes the old labels, so Do and Undo need only pass two labels to
 * SetLabels. Outside a Snap Value Array there is no partner, and one port pointer stays null.
 */
#include "views/base/PortLabelCmd.h"

#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"

// The first port of the same group on the other side of a Snap Value Array; -1 when there is none.
static int32_t FindPairedPort(const TSModul& module, bool fromInput, int32_t index) {
    if (module.mType != ModuleType::kSnapValueArray) return -1;
    const auto& growing = static_cast<const GIOPModuleDefinition&>(*module.mpDefinition);
    const auto pair = [index](const auto& own, const auto& other, int32_t count) {
        // The division gives the group, the product the group's first port opposite. With own
        // ports from 1 in groups of 2 and the others from 0 in groups of 3, port 5 is in group 2
        // and leads to port 6.
        const int32_t paired = other.mFirst + (index - own.mFirst) / own.Count() * other.Count();
        return index >= own.mFirst && paired < count ? paired : -1;
    };
    return fromInput ? pair(growing.GrowingInputs(), growing.GrowingOutputs(), module.mNumOutPorts)
                     : pair(growing.GrowingOutputs(), growing.GrowingInputs(), module.mNumInPorts);
}

PortLabelCmd::PortLabelCmd(TInPort* port, const TStr& label) : PortLabelCmd(port, nullptr, label) {}
PortLabelCmd::PortLabelCmd(TOutPort* port, const TStr& label) : PortLabelCmd(nullptr, port, label) {}

PortLabelCmd::PortLabelCmd(TInPort* input, TOutPort* output, const TStr& label)
    : BaseCommand("Rename Port"), mpInPort(input), mpOutPort(output), mNewLabel(label) {
    const TSModul& module = input ? *input->mpModule : *output->mpModule;
    const int32_t paired = FindPairedPort(module, input, input ? input->GetIndex() : output->GetIndex());
    if (paired >= 0 && input) mpOutPort = module.mppOutPort[paired];
    if (paired >= 0 && output) mpInPort = module.mppInPort[paired];
    // Read after the pairing: the two labels may differ, and Undo gives each port its own back.
    if (mpInPort) mOldInLabel = mpInPort->mLabel;
    if (mpOutPort) mOldOutLabel = mpOutPort->mLabel;
}

void PortLabelCmd::SetLabels(const TStr& ofInput, const TStr& ofOutput) {
    if (mpOutPort) mpOutPort->SetLabel(ofOutput);
    if (!mpInPort) return;
    mpInPort->SetLabel(ofInput);
    mpInPort->mpModule->RefreshPanelViews(kRefreshLayout);  // a Switch shows the labels of its inputs
}
