// The player, the recorder and the MIDI file.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"

static const CommandTable kDecksCommands{
    {Command::kTogglePlayer, Calls<&TKalvoro::TogglePlayer>, HasToolWindow<ToolWindow::kPlayer>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kPlayer, "Playerbox"); }},
    {Command::kToggleRecorder, Calls<&TKalvoro::ToggleRecorder>, HasToolWindow<ToolWindow::kRecorder>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kRecorder, "Recorderbox"); }},
    {Command::kImportMidiFile, Calls<&TKalvoro::ImportMidiFile>, NeverEnabled},
    {Command::kPlayMidiFile, Calls<&TKalvoro::PlayMidiFile>, NeverEnabled},
    {Command::kToggleMidiFileLoop, Calls<&TKalvoro::ToggleMidiFileLoop>, NeverEnabled},
    {Command::kToggleMidiFileTempo, Calls<&TKalvoro::ToggleMidiFileTempo>, NeverEnabled},
};

void TKalvoro::CreateDeckWindows() {}

void TKalvoro::TogglePlayer() {}

void TKalvoro::ToggleRecorder() {}

void TKalvoro::ImportMidiFile() {}

void TKalvoro::PlayMidiFile() {}

void TKalvoro::ToggleMidiFileLoop() {}

void TKalvoro::ToggleMidiFileTempo() {}
