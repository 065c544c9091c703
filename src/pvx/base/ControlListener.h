#pragma once
#include <cstdint>

namespace ZA::PVX {

// Hears what the user does to a control. Events and their records are in ControlEvents.h.
class ControlListener {
public:
    virtual ~ControlListener() = default;

    virtual bool OnControlEvent(int32_t controlId, int32_t event, void* data) = 0;  // true: handled
};

}  // namespace ZA::PVX
