#pragma once
#include "uia/WindowBase.h"

namespace ZA::UIA {

struct TimerEntry;

class Window : public WindowBase {
public:
    ~Window() override;  // with its timers

    // Event kTimer comes at this period (0: every tick of the application); larger keys come first.
    TimerEntry* StartTimer(int32_t period, int32_t orderKey);
    void StopTimer(TimerEntry* timer);  // ignores null and the timers of others
};

}  // namespace ZA::UIA
