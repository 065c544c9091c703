// The browser.

#include "app/browser/BrowserForm.h"
#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"

// Puts the browser window on the menu and opens, closes and refreshes it, with commands going
// through this table to methods that look the form up by its type and, for showing and refreshing,
// do nothing as long as CreateBrowser hasn't added it.
static const CommandTable kBrowserCommands{
    {Command::kToggleBrowser, Calls<&TKalvoro::ToggleBrowser>, HasToolWindow<ToolWindow::kBrowser>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kBrowser, "Browser"); }},
    {Command::kShowBrowser, Calls<&TKalvoro::ShowBrowser>, HasToolWindow<ToolWindow::kBrowser>},
};

void TKalvoro::CreateBrowser() { AddToolWindow(std::make_unique<BrowserForm>(*this)); }

void TKalvoro::ShowBrowser() {
    if (auto* browser = GetToolWindow<BrowserForm>()) browser->Show();
}

void TKalvoro::ToggleBrowser() {
    if (IsToolWindowInSight(ToolWindow::kBrowser))
        GetToolWindow<BrowserForm>()->CloseWindow();
    else
        ShowBrowser();
}

void TKalvoro::RefreshBrowser() {
    if (auto* browser = GetToolWindow<BrowserForm>()) browser->Refresh();
}
