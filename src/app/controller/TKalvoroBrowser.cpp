// The browser.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"

static const CommandTable kBrowserCommands{
    {Command::kToggleBrowser, Calls<&TKalvoro::ToggleBrowser>, HasToolWindow<ToolWindow::kBrowser>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kBrowser, "Browser"); }},
    {Command::kShowBrowser, Calls<&TKalvoro::ShowBrowser>, HasToolWindow<ToolWindow::kBrowser>},
};

void TKalvoro::CreateBrowser() {}

void TKalvoro::ShowBrowser() {}

void TKalvoro::ToggleBrowser() {}

void TKalvoro::RefreshBrowser() {}
