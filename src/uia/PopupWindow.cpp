/*
 * Turns the option bits of the parameters into a system window style, then creates the window with
 * it through a new NormalWindowImpl. Later options override or extend what earlier ones chose, so
 * the order of the tests matters.
 */
#include "uia/PopupWindow.h"

#include "uia/NormalWindowImpl.h"
#include "uia/display/Desktop.h"

namespace ZA::UIA {

using platform::SystemWindow;

void PopupWindow::Create(const WindowParams& params) {
    const uint32_t options = params.options;
    uint32_t style = SystemWindow::kTitleBar | SystemWindow::kCloseBox;
    if (options & WindowParams::kNoTitleBar) style = SystemWindow::kBorder;
    if (options & WindowParams::kNoSystemMenu) style &= ~uint32_t(SystemWindow::kCloseBox);
    // Drops any title bar, border and close box chosen so far; the bits added below still apply.
    if (options & WindowParams::kBorderless) style = 0;
    if (options & WindowParams::kResizable) {
        style |= SystemWindow::kSizing;
    } else if (!(options & WindowParams::kPassive)) {
        style |= SystemWindow::kTool;
    }
    if (options & WindowParams::kPassive) {
        style |= SystemWindow::kPassive;
    } else if (options & WindowParams::kTopmost) {
        style |= SystemWindow::kTopmost;
    }
    auto* const impl = new NormalWindowImpl(*this);
    const platform::Desktop::Hold hold;
    // Stored before its Create runs, so that calls coming back to this object meanwhile find it.
    mImpl = impl;
    impl->Create(params, style);
}

}  // namespace ZA::UIA
