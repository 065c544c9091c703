// The player, the recorder and the MIDI file.

#include "app/Folders.h"
#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"
#include "app/decks/PlayerboxForm.h"
#include "app/decks/RecorderboxForm.h"
#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "engine/decks/TMFPlayer.h"
#include "model/instruments/TEnsemble.h"

// Opens and closes the player and recorder windows, and plays a MIDI file with the ensemble's
// player. Importing and loading beside an ensemble both end in LoadMidiFile, which closes the old
// file, reads the new one and starts it at once. They share mMidiFileLoaded: the commands for
// playing, loop and tempo are enabled only while it is set.
static TMFPlayer& GetMidiPlayer(TKalvoro& app) { return *app.GetEnsemble()->mMidiFilePlayer; }

static bool HasMidiFile(TKalvoro& app, int32_t) { return app.mMidiFileLoaded; }

static const CommandTable kDecksCommands{
    {Command::kTogglePlayer, Calls<&TKalvoro::TogglePlayer>, HasToolWindow<ToolWindow::kPlayer>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kPlayer, "Playerbox"); }},
    {Command::kToggleRecorder, Calls<&TKalvoro::ToggleRecorder>, HasToolWindow<ToolWindow::kRecorder>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kRecorder, "Recorderbox"); }},
    {Command::kImportMidiFile, Calls<&TKalvoro::ImportMidiFile>},
    {Command::kPlayMidiFile, Calls<&TKalvoro::PlayMidiFile>, HasMidiFile,
     [](TKalvoro& app, int32_t) { return GetMidiPlayer(app).IsPlaying(); }},
    {Command::kToggleMidiFileLoop, Calls<&TKalvoro::ToggleMidiFileLoop>, HasMidiFile,
     [](TKalvoro& app, int32_t) { return GetMidiPlayer(app).GetLoop(); }},
    {Command::kToggleMidiFileTempo, Calls<&TKalvoro::ToggleMidiFileTempo>, HasMidiFile,
     [](TKalvoro& app, int32_t) { return GetMidiPlayer(app).GetIgnoreTempo(); }},
};

void TKalvoro::CreateDeckWindows() {
    AddToolWindow(std::make_unique<PlayerboxForm>(*this));
    AddToolWindow(std::make_unique<RecorderboxForm>(*this));
}

void TKalvoro::TogglePlayer() { GetToolWindow<PlayerboxForm>()->Toggle(); }

void TKalvoro::ToggleRecorder() { GetToolWindow<RecorderboxForm>()->Toggle(); }

// ---- The MIDI file

static void StartMidiFile(TKalvoro& app) {
    // The hold lasts to the end of the function and so spans both the start of the player and the
    // restart of the clock.
    const EngineHold hold(*app.GetEnsemble());
    GetMidiPlayer(app).SetPlaying(true);
    app.GetEnsemble()->mAudioEngine->ClockRestart(kGuiContext);
}

void TKalvoro::ImportMidiFile() {
    ZA::GP::FileName file = ::GetLastFolder(kEnsembleFolder);
    if (RunOpenFileDialog("Open", file, GetStandardFileKindGroup(ZA::GP::kMidiGroup))) LoadMidiFile(file);
}

void TKalvoro::LoadMidiFile(const ZA::GP::FileName& file) {
    CloseMidiFile();
    // A failed load leaves the flag false and nothing playing, since the old file is closed
    // already.
    mMidiFileLoaded = GetMidiPlayer(*this).Load(file);
    if (mMidiFileLoaded) StartMidiFile(*this);
    UpdateToolbar();
}

// An ensemble called "Song" brings along the file "Song" with the MIDI extension from the same
// folder; without such a file nothing changes.
void TKalvoro::LoadMidiFileBeside(const ZA::GP::FileName& ensemble) {
    ZA::GP::FileName file = ensemble;
    file.SetKind(GetStandardFileKind(ZA::GP::kMidiKind));
    file.ApplyKindExtension();
    if (file.Exists()) LoadMidiFile(file);
}

void TKalvoro::CloseMidiFile() {
    GetMidiPlayer(*this).Stop();
    mMidiFileLoaded = false;
}

void TKalvoro::PlayMidiFile() {
    // Stopping leaves the file loaded, unlike CloseMidiFile, so the same command can start it
    // again.
    if (GetMidiPlayer(*this).IsPlaying())
        GetMidiPlayer(*this).Stop();
    else
        StartMidiFile(*this);
    UpdateToolbar();
}

void TKalvoro::ToggleMidiFileLoop() { GetMidiPlayer(*this).SetLoop(!GetMidiPlayer(*this).GetLoop()); }

void TKalvoro::ToggleMidiFileTempo() { GetMidiPlayer(*this).SetIgnoreTempo(!GetMidiPlayer(*this).GetIgnoreTempo()); }
