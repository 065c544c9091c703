#pragma once
#include "uia/MainWindow.h"

namespace ZA::UIA {

// The main window with a menu bar, a docked tool bar and the document windows below it.
class MDIFrameWindow : public MainWindow {
public:
    void Create(const WindowParams& params);

    WindowHandle GetClientHwnd() const;

    void SetToolbar(WindowBase* bar);
    void RemoveToolbar();
};

}  // namespace ZA::UIA
