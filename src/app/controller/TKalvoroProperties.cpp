// The properties window.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"
#include "app/properties/PropertiesManager.h"
#include "model/graph/TSModul.h"

static const CommandTable kPropertiesCommands{
    {Command::kToggleProperties, Calls<&TKalvoro::ToggleProperties>, HasToolWindow<ToolWindow::kProperties>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kProperties, "Properties"); }},
    {Command::kShowProperties, Calls<&TKalvoro::ShowProperties>, HasToolWindow<ToolWindow::kProperties>},
};

void TKalvoro::CreatePropertiesWindow() { AddToolWindow(std::make_unique<PropertiesManager>(*this)); }

void TKalvoro::ShowProperties() {
    if (auto* window = GetToolWindow<PropertiesManager>()) window->Show(true);
}

void TKalvoro::ToggleProperties() {
    if (auto* window = GetToolWindow<PropertiesManager>()) window->Show(!window->IsOpen());
}

void TKalvoro::OpenProperties(TSModul* module, bool show) {
    if (module->mType == ModuleType::kAudioIn || module->mType == ModuleType::kAudioOut) return ShowAudioMidiSettings();
    SelectModule(module, show);
}

void TKalvoro::RefreshProperties(TSModul* module) {
    if (auto* window = GetToolWindow<PropertiesManager>()) window->Refresh(module);
}

void TKalvoro::ShowCoreItemProperties(const ZA::SDI::PropertySet&, bool) {}

void TKalvoro::SetPropertiesFallbackControl(ZA::UIA::Dialog* dialog) {
    if (auto* window = GetToolWindow<PropertiesManager>()) window->SetDialog(dialog);
}

bool TKalvoro::IsPropertiesEmpty() const { return false; }

void TKalvoro::ClearPropertiesEmptyFlag() {}
