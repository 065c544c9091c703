/*
 * Decides which wires an output, real or pending, can take and which frame its marker shows,
 * leaving the rest to PortView.
 */
#include "views/structure/OutPortView.h"

#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"

OutPortView::OutPortView(ModView& box, TOutPort& output) : PortView(box, false, output.GetDefinition()) {
    mpOutPort = &output;
    output.mpView = this;
}

OutPortView::OutPortView(ModView& box, const OPDefinition& definition) : PortView(box, false, &definition) {}

bool OutPortView::Accepts(const PortView& dragged) const {
    TInPort* input = dragged.GetInPort();
    if (!input) return false;
    if (mpOutPort) return input->CanConnectFrom(mpOutPort);
    // A placeholder has no port to ask, so only an input in event mode sets a condition.
    return !input->IsInEventMode() || CanCarry(true);
}

int32_t OutPortView::GetMarkerFrame() const {
    constexpr int32_t kCross = 3, kNoMarker = 4;
    if (!mpOutPort) return GetSignal();
    // Tested before muting, so an inactive output shows no cross.
    if (mpOutPort->mFlags & TOutPort::kInactive) return kNoMarker;
    if (mpOutPort->mFlags & TOutPort::kMuted) return kCross;
    return GetSignal();
}
