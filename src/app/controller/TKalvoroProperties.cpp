// The properties window.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"

static const CommandTable kPropertiesCommands{
    {Command::kToggleProperties, Calls<&TKalvoro::ToggleProperties>, HasToolWindow<ToolWindow::kProperties>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kProperties, "Properties"); }},
    {Command::kShowProperties, Calls<&TKalvoro::ShowProperties>, HasToolWindow<ToolWindow::kProperties>},
};

void TKalvoro::CreatePropertiesWindow() {}

void TKalvoro::ShowProperties() {}

void TKalvoro::ToggleProperties() {}

void TKalvoro::OpenProperties(TSModul*, bool) {}

void TKalvoro::RefreshProperties(TSModul*) {}

void TKalvoro::ShowCoreItemProperties(const ZA::SDI::PropertySet&, bool) {}

void TKalvoro::SetPropertiesFallbackControl(ZA::UIA::Dialog*) {}

bool TKalvoro::IsPropertiesEmpty() const { return false; }

void TKalvoro::ClearPropertiesEmptyFlag() {}
