/*
 * Decides which wires an input takes and which marker it shows. A view stands either for a real
 * port, which then answers through its own state, or for a placeholder, which has only a
 * definition, so each method must cope with a null mpInPort.
 */
#include "views/structure/InPortView.h"

#include <algorithm>

#include "model/graph/FeedingWireConnection.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/TEnsemble.h"

InPortView::InPortView(ModView& box, TInPort& input) : PortView(box, true, input.GetDefinition()) {
    mpInPort = &input;
    // The port points back to its view, which is how ModView finds and reuses it.
    input.mpView = this;
}

InPortView::InPortView(ModView& box, const IPDefinition& definition) : PortView(box, true, &definition) {}

bool InPortView::Accepts(const PortView& dragged) const {
    TOutPort* output = dragged.GetOutPort();
    if (!output) return false;
    if (mpInPort) return mpInPort->CanConnectFrom(output);
    // A placeholder takes event outputs in any case, and others only if CanCarry(false) agrees.
    return output->IsEvent() || CanCarry(false);
}

// For a terminal, one mismatched connection among those feeding its wire is enough; without a wire
// only the blocked state counts.
static bool IsCutOff(const TInPort& input) {
    if (input.IsBlocked()) return true;
    // A terminal has no connection of its own, but it is where many voices should have been combined.
    return input.mpModule->mType == ModuleType::kOut && input.mpWire &&
           std::ranges::any_of(input.mpWire->mpFeedingList, [](const FeedingWireConnection* connection) {
               return connection->mFlags & FeedingWireConnection::kMismatch;
           });
}

// The order sets the priority: inactive hides the marker even on a cut-off port, and a cross wins
// over the feedback marker, which replaces only the audio one.
int32_t InPortView::GetMarkerFrame() const {
    constexpr int32_t kFeedbackMarker = 3, kCross = 4, kNoMarker = 5;
    if (!mpInPort) return GetSignal();
    if (mpInPort->mFlags & TInPort::kInactive) return kNoMarker;
    if (IsCutOff(*mpInPort)) return kCross;
    const int32_t signal = GetSignal();
    return signal == kAudioMarker && (mpInPort->mFlags & TInPort::kImplicitDelay) ? kFeedbackMarker : signal;
}
