// The structure windows, and the numbers that their boxes can show.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"

static const CommandTable kStructuresCommands{
    {Command::kCloseAllStructures, Calls<&TKalvoro::CloseAllStructureWindows>, NeverEnabled},
    {Command::kToggleCpuMeasure, Calls<&TKalvoro::ToggleCpuMeasure>, NeverEnabled},
    {Command::kToggleModuleSorting, Calls<&TKalvoro::ToggleShowModuleSorting>, NeverEnabled,
     [](TKalvoro& app, int32_t) { return app.ShowsModuleSorting(); }},
    {Command::kToggleEventOrder, Calls<&TKalvoro::ToggleShowEventOrder>, NeverEnabled,
     [](TKalvoro& app, int32_t) { return app.ShowsEventOrder(); }},
};

void TKalvoro::OpenStructureWindow(TSModul*, void*) {}

void TKalvoro::CloseStructureWindowsOf(TSModul*, bool) {}

void TKalvoro::CloseAllStructureWindows() {}

void TKalvoro::OpenStoredStructureWindows() {}

void TKalvoro::StoreStructureWindows() {}

void TKalvoro::UpdateStructureWindowTitles(TSModul*) {}

void TKalvoro::ToggleCpuMeasure() {}

void TKalvoro::ToggleShowModuleSorting() {}

void TKalvoro::ToggleShowEventOrder() {}
