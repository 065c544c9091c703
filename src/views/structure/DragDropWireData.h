#pragma once

#include "uia/DragDrop.h"
#include "uia/Events.h"

class PortView;

// A wire on its way from a port. The drag ends when that port's view goes.
class DragDropWireData : public ZA::UIA::DragDropData {
public:
    explicit DragDropWireData(PortView& source);
    ~DragDropWireData() override;

    static PortView* GetSource(const ZA::UIA::DragEventData& drag);  // null when something else is dragged

private:
    PortView& mSource;
};
