// The snapshot window.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"

static const CommandTable kSnapshotsCommands{
    {Command::kToggleSnapshots, Calls<&TKalvoro::ToggleSnapshots>, HasToolWindow<ToolWindow::kSnapshots>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kSnapshots, "Snapshots"); }},
    {Command::kShowSnapshots, Calls<&TKalvoro::ShowSnapshots>, HasToolWindow<ToolWindow::kSnapshots>},
};

void TKalvoro::CreateSnapshotWindow() {}

void TKalvoro::ShowSnapshots() {}

void TKalvoro::ToggleSnapshots() {}

void TKalvoro::ShowInstrumentInSnapshotWindow(TInstr*, bool) {}

void TKalvoro::UpdateSnapshotWindow() {}

void TKalvoro::MarkSnapshotWindowDirty(TInstr*, uint32_t) {}

void TKalvoro::OnInstrumentRemoved(TSModul*) {}

void TKalvoro::SnapBankFileCommand(TInstr*, bool) {}
