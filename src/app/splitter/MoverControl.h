#pragma once

#include "pvx/controls/SwitchControl.h"
#include "uia/Events.h"

// A grip. Its listeners get kPointReported for the press and for every move while it is held; the record is a
// ControlEventData whose mouse data counts in the window's coordinates, since the grip itself moves meanwhile.
class MoverControl : public ZA::PVX::SwitchControl {
public:
    bool HandleEvent(int event, void* data) override;

private:
    void Report(int event, ZA::UIA::MouseEventData mouse);
};
