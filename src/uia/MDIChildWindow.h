#pragma once
#include "uia/Window.h"

namespace ZA::UIA {

class MDIFrameWindow;

// A document window. Commands and menu updates that it doesn't handle go to the frame.
class MDIChildWindow : public Window {
public:
    void Create(const WindowParams& params);
    bool HandleEvent(int event, void* data) override;

    MDIFrameWindow* GetFrame() const { return mFrame; }

private:
    MDIFrameWindow* mFrame = nullptr;
};

}  // namespace ZA::UIA
