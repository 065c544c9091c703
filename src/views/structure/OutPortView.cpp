#include "views/structure/OutPortView.h"

#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"

OutPortView::OutPortView(ModView& box, TOutPort& output)
    : PortView(box, false, output.GetDefinition()),
      mpEntry(output.GetDefinition() ? output.GetDefinition()->GetEntry() : nullptr) {
    mpOutPort = &output;
    output.mpView = this;
}

OutPortView::OutPortView(ModView& box, const OPDefinition& definition)
    : PortView(box, false, &definition), mpEntry(definition.GetEntry()) {}

TStr OutPortView::GetLabel() const { return mpOutPort ? mpOutPort->mLabel : TStr(mpEntry ? mpEntry->mLabel : ""); }
TStr OutPortView::GetInfo() const { return mpOutPort ? mpOutPort->mInfo : TStr(mpEntry ? mpEntry->mHelp : ""); }
bool OutPortView::HasCatalogueLabel() const { return mpEntry && *mpEntry->mLabel; }

bool OutPortView::Accepts(const PortView& dragged) const {
    TInPort* input = dragged.GetInPort();
    if (!input) return false;
    if (mpOutPort) return input->CanConnectFrom(mpOutPort);
    return !input->IsInEventMode() || CanCarry(true, mpEntry->mKind >= kMonoEvent);
}

int32_t OutPortView::GetMarkerFrame() const {
    constexpr int32_t kCross = 3, kNoMarker = 4;
    if (!mpOutPort) return GetSignal(mpEntry && mpEntry->mKind >= kMonoEvent, nullptr);
    if (mpOutPort->mFlags & TOutPort::kInactive) return kNoMarker;
    if (mpOutPort->mFlags & TOutPort::kMuted) return kCross;
    return GetSignal(mpOutPort->IsEvent(), mpOutPort->mpInnerTerminal);
}
