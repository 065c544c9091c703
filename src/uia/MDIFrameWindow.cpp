/*
 * Builds the frame in a fixed order: implementation, system window, registration as the
 * application's main window, menu, and then the client, which is given a submenu of that menu.
 * Tool bar calls reach the implementation only once a system window exists.
 */
#include "uia/MDIFrameWindow.h"

#include "uia/Application.h"
#include "uia/MDIFrameImpl.h"
#include "uia/display/Desktop.h"

namespace ZA::UIA {

using platform::SystemWindow;

void MDIFrameWindow::Create(const WindowParams& params) {
    auto* const impl = new MDIFrameImpl(*this);
    const platform::Desktop::Hold hold;
    mImpl = impl;
    uint32_t style = SystemWindow::kDesktopFrame | SystemWindow::kCloseBox | SystemWindow::kMinimizeBox;
    if (!(params.options & WindowParams::kFixedSize)) style |= SystemWindow::kSizing | SystemWindow::kMaximizeBox;
    impl->Create(params, style);
    Application* const application = GetApplication();
    // Without an application the frame stays without a client, and no document window can be
    // created in it.
    if (!GetHwnd() || !application) return;

    application->SetMainWindow(this);
    const HMenu menu = application->GetMainMenu();
    MenuHandle windowMenu = nullptr;
    if (menu.GetHandle()) {
        impl->SetMenu(menu.GetHandle());
        const int32_t position = params.windowMenuPosition;
        // A negative position counts from the end: with 5 items, -1 gives submenu 4.
        windowMenu = menu.GetSubmenu(position >= 0 ? position : menu.GetItemCount() + position).GetHandle();
    }
    impl->CreateClient(windowMenu, params.firstChildId);
}

WindowHandle MDIFrameWindow::GetClientHwnd() const {
    const auto* const impl = static_cast<MDIFrameImpl*>(mImpl);
    return impl && impl->GetClient() ? impl->GetClient()->GetWindow() : nullptr;
}

void MDIFrameWindow::SetToolbar(WindowBase* bar) {
    if (GetHwnd()) static_cast<MDIFrameImpl*>(mImpl)->SetToolbar(bar);
}

void MDIFrameWindow::RemoveToolbar() { SetToolbar(nullptr); }

}  // namespace ZA::UIA
