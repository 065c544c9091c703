/*
 * Opens a window inside a parent that already has a system window, and does nothing when the
 * parent is missing or has none yet.
 */
#include "uia/ChildWindow.h"

#include "uia/NormalWindowImpl.h"
#include "uia/display/Desktop.h"

namespace ZA::UIA {

void ChildWindow::Create(const WindowParams& params) {
    if (!(params.flags & WindowParams::kParent) || !params.parent || !params.parent->GetHwnd()) return;
    WindowParams placed = params;
    constexpr uint32_t kWhole = WindowParams::kSize | WindowParams::kPosition;
    // Size or position alone doesn't count: the parent's whole area from 0, 0 replaces both, and
    // the flags for client measures are cleared with it.
    if ((params.flags & kWhole) != kWhole) {
        Size size;
        params.parent->GetSize(size, true);
        placed.rect = {0, 0, size.width, size.height};
        placed.flags = (params.flags | kWhole) & ~uint32_t(WindowParams::kClientSize | WindowParams::kClientPosition);
    }
    auto* const impl = new NormalWindowImpl(*this);
    const platform::Desktop::Hold hold;
    mImpl = impl;
    impl->Create(placed, platform::SystemWindow::kChild);
    if (GetHwnd()) GetHwnd()->Show(true);
}

}  // namespace ZA::UIA
