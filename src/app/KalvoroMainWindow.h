#pragma once

#include "uia/MDIFrameWindow.h"

class TKalvoro;

// The program's main window. Its ticks drive the controller.
class KalvoroMainWindow : public ZA::UIA::MDIFrameWindow {
public:
    explicit KalvoroMainWindow(TKalvoro* controller) : mpController(controller) {}

    void Create();
    bool HandleEvent(int event, void* data) override;

private:
    TKalvoro* mpController;
    ZA::UIA::TimerEntry* mpTimer = nullptr;
};
