// The sample map editor.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"

static const CommandTable kMapEditorCommands{
    {Command::kToggleMapEditor, Calls<&TKalvoro::ToggleMapEditor>, HasToolWindow<ToolWindow::kMapEditor>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kMapEditor, "Map Editor"); }},
};

void TKalvoro::CreateMapEditor() {}

void TKalvoro::ShowMapEditor(TSModul*) {}

void TKalvoro::ToggleMapEditor() {}

void TKalvoro::SetMapEditorModule(TSModul*) {}

void TKalvoro::QueueMapEntryForEditor(TAudioFileMapEntry*) {}

void TKalvoro::ShowMapEntryInEditor(TAudioFileMapEntry*) {}
