#pragma once
#include "uia/Window.h"

namespace ZA::UIA {

// Closing it asks the application first, and its end is the end of the program.
class MainWindow : public Window {
public:
    bool HandleEvent(int event, void* data) override;
};

}  // namespace ZA::UIA
