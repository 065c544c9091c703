// The sample map editor.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"
#include "app/mapeditor/MapEditorManager.h"
#include "model/graph/TSModul.h"

// Connects the rest of the program to the sample map editor, which is kept among the tool windows.
// The methods look the window up on each call and do nothing, or answer null, when there is none,
// so CreateMapEditor has to run before they have an effect. Toggling it open goes through
// ShowMapEditor with the selected module.
static const CommandTable kMapEditorCommands{
    {Command::kToggleMapEditor, Calls<&TKalvoro::ToggleMapEditor>, HasToolWindow<ToolWindow::kMapEditor>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kMapEditor, "Map Editor"); }},
};

void TKalvoro::CreateMapEditor() { AddToolWindow(std::make_unique<MapEditorManager>(*this)); }

void TKalvoro::ShowMapEditor(TSModul* sampler) {
    auto* const editor = GetToolWindow<MapEditorManager>();
    if (!editor) return;
    editor->Show(true);
    // Any module but a sampler empties the editor, so it doesn't go on showing the one from
    // before.
    editor->SetModule(sampler && sampler->IsSampler() ? sampler : nullptr);
}

void TKalvoro::ToggleMapEditor() {
    auto* const editor = GetToolWindow<MapEditorManager>();
    if (editor && editor->IsOpen())
        editor->Show(false);
    else
        ShowMapEditor(GetSelectedModule());
}

TSModul* TKalvoro::GetMapEditorModule() const {
    const auto* const editor = GetToolWindow<MapEditorManager>();
    return editor ? editor->GetModule() : nullptr;
}

// A sampler that is being read loads its map before it belongs to the document.
void TKalvoro::SetMapEditorModule(TSModul* module) {
    auto* const editor = GetToolWindow<MapEditorManager>();
    // During a file operation the call is dropped, not put off.
    if (editor && GetFileOperation() == kNoFileOperation) editor->SetModule(module);
}

void TKalvoro::QueueMapEntryForEditor(TAudioFileMapEntry* entry) {
    if (auto* editor = GetToolWindow<MapEditorManager>()) editor->QueuePlayedEntry(entry);
}

void TKalvoro::ShowMapEntryInEditor(TAudioFileMapEntry* entry) {
    if (auto* editor = GetToolWindow<MapEditorManager>()) editor->SelectPlayedEntry(entry);
}
