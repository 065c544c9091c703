#pragma once
#include "uia/Window.h"

namespace ZA::UIA {

// A top-level window that belongs to another one: tool windows, the splash.
class PopupWindow : public Window {
public:
    void Create(const WindowParams& params);
};

}  // namespace ZA::UIA
