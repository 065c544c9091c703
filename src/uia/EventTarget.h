#pragma once

namespace ZA::UIA {

// Everything that reacts to input or to changes of a window. Events are numbers with a record of Events.h; the record
// lives only during the call. True means handled: the sender does nothing more with the event.
class EventTarget {
public:
    EventTarget() = default;
    EventTarget(const EventTarget&) = default;
    EventTarget& operator=(const EventTarget&) = default;
    virtual ~EventTarget();  // a drag under way forgets the target

    virtual bool SendEvent(int event, void* data) { return HandleEvent(event, data); }
    virtual bool HandleEvent(int /*event*/, void* /*data*/) { return false; }
};

}  // namespace ZA::UIA
