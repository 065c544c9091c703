// The snapshot window, and the files of banks.

#include "app/Folders.h"
#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"
#include "app/snapshots/SnapshotMainForm.h"
#include "model/files/EnsembleFile.h"
#include "model/files/ModuleStream.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/snapshots/InstrSnapBank.h"
#include "tools/TMessageText.h"
#include "tools/TSaveFile.h"
#include "views/FileKinds.h"

// Runs the snapshot window and moves snapshot banks between instruments and files. Changes reach
// the window as dirty marks: MarkSnapshotWindowDirty only leaves them, while UpdateSnapshotWindow
// marks everything and has it shown at once. Bank files go through SnapBankFileCommand, which
// picks the saving or loading helper and reports its errors.
static const CommandTable kSnapshotsCommands{
    {Command::kToggleSnapshots, Calls<&TKalvoro::ToggleSnapshots>, HasToolWindow<ToolWindow::kSnapshots>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kSnapshots, "Snapshots"); }},
    {Command::kShowSnapshots, Calls<&TKalvoro::ShowSnapshots>, HasToolWindow<ToolWindow::kSnapshots>},
};

void TKalvoro::CreateSnapshotWindow() { AddToolWindow(std::make_unique<SnapshotMainForm>(*this)); }

void TKalvoro::ShowSnapshots() {
    if (auto* window = GetToolWindow<SnapshotMainForm>()) window->ShowWindow();
}

void TKalvoro::ToggleSnapshots() {
    if (auto* window = GetToolWindow<SnapshotMainForm>())
        window->IsInSight() ? window->CloseWindow() : window->ShowWindow();
}

void TKalvoro::ShowInstrumentInSnapshotWindow(TInstr* instrument, bool bringUp) {
    // Bringing the window up has to come first, because a window that isn't open isn't given the
    // instrument.
    if (bringUp) ShowSnapshots();
    if (IsToolWindowOpen(ToolWindow::kSnapshots)) GetToolWindow<SnapshotMainForm>()->SetInstrument(instrument);
}

void TKalvoro::UpdateSnapshotWindow() {
    auto* const window = GetToolWindow<SnapshotMainForm>();
    if (!window) return;
    window->MarkDirty(nullptr, SnapshotMainForm::kEverything);
    window->ShowChanges();
}

void TKalvoro::MarkSnapshotWindowDirty(TInstr* instrument, uint32_t flags) {
    if (auto* window = GetToolWindow<SnapshotMainForm>()) window->MarkDirty(instrument, flags);
}

void TKalvoro::OnInstrumentRemoved(TSModul* module) {
    if (auto* window = GetToolWindow<SnapshotMainForm>()) window->OnInstrumentRemoved(module->mpInstr);
}

static void SaveSnapBank(TKalvoro& app, const TInstr& instrument) {
    ZA::GP::FileKind* const kind = GetProgramFileKind(kSnapshotKind);
    ZA::GP::FileName file = PrepareSaveFolder(kSnapshotFolder);
    file.SetBaseName(MakeFileName(instrument.GetCurrentBankName().Text()));
    if (file.SetKind(kind)) file.ApplyKindExtension();
    // Cancelling leaves before the stream is made, so no file is touched and the remembered folder
    // stays.
    if (!app.RunSaveFileDialog("Save Snapshot Bank", file, kind->GetGroup())) return;
    TSaveFile stream(file);
    WriteStreamHeader(stream);
    instrument.WriteSnapBankFile(stream);
    // The commit follows the complete write. An exception while the header or the bank is written
    // skips it, and the folder isn't remembered either.
    CommitWithBackup(stream, file, app);
    RememberLastFolder(kSnapshotFolder, file);
}

// Behind the last snapshot that the bank has.
static void LoadSnapBank(TKalvoro& app, TInstr& instrument) {
    ZA::GP::FileName file = GetLastFolder(kSnapshotFolder);
    if (!app.RunOpenFileDialog("Load Snapshot Bank", file, GetProgramFileKind(kSnapshotKind)->GetGroup())) return;
    TFile stream;
    stream.OpenRead(file);
    // If slot 4 is the last one used, loading starts at 5 and the snapshots before it stay.
    instrument.LoadSnapBankFile(stream, instrument.LastUsedSnapshot() + 1, true);
    RememberLastFolder(kSnapshotFolder, file);
    // Clients and the host are told only after the whole load; an exception on the way skips both.
    instrument.NotifyClients();
    app.NotifyHostProgramsChanged();
}

// The instrument must not be null, as it is dereferenced at once. Errors derived from
// std::exception end here as a message, so the two helpers can simply throw.
void TKalvoro::SnapBankFileCommand(TInstr* instrument, bool save) {
    try {
        save ? SaveSnapBank(*this, *instrument) : LoadSnapBank(*this, *instrument);
    } catch (const std::exception& error) {
        ShowTextMessageOk(error.what());
    }
}
