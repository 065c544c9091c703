#pragma once
#include "uia/Window.h"

namespace ZA::UIA {

// A window inside another one; fills it unless both size and position are given.
class ChildWindow : public Window {
public:
    void Create(const WindowParams& params);
};

}  // namespace ZA::UIA
