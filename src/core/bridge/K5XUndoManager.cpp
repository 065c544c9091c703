/*
 * Ties the core cell's transactions to the ensemble's command history. Begin opens a command group
 * and a buffer transaction; commit wraps the resulting undo group in a K5XCommand, and abort rolls
 * both back.
 */
#include "core/bridge/K5XUndoManager.h"

#include "core/bridge/K5XCommand.h"
#include "core/model/Instrument.h"
#include "model/graph/K5XData.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"

K5XUndoManager::K5XUndoManager(ZA::SDI::Handle<ZA::SD::UndoBuffer> buffer, TSModul* cell)
    : UndoManager(std::move(buffer)), mpCell(cell) {
    GetBuffer()->SetMaxDepth(ZA::SD::UndoBuffer::kUnlimited);  // the groups go with their commands
}

CommandManager& K5XUndoManager::GetCommandManager() const { return *mpCell->mpEnsemble->mCommandManager; }

void K5XUndoManager::BeginTransaction() {
    GetCommandManager().BeginGroup("");
    ++mOpenGestures;
    UndoManager::BeginTransaction();
}

void K5XUndoManager::CommitTransaction(const std::string& name) {
    // The buffer's transaction ends first, since the command needs its undo group. Without an open
    // gesture nothing enters the history.
    ZA::SD::UndoGroup* group = GetBuffer()->EndTransaction(name);
    if (!mOpenGestures) return;
    --mOpenGestures;
    auto command = std::make_unique<K5XCommand>(mpCell, group, name);
    if (mpCell->mpK5XData->IsWaiting()) command->mUpdateFlags |= BaseCommand::kUpdateModules;
    GetCommandManager().Execute(command.release());
    // The group was opened without a name, because the gesture's name is known only now.
    GetCommandManager().EndGroupRenamed(name);
}

void K5XUndoManager::AbortTransaction() {
    UndoManager::AbortTransaction();
    if (!mOpenGestures) return;
    --mOpenGestures;
    GetCommandManager().Rollback();
    mpCell->mpK5XData->ExpectCode();
    GetCommandManager().EndGroup();
}

void K5XUndoManager::Undo() { mpCell->mpEnsemble->Undo(); }
void K5XUndoManager::Redo() { mpCell->mpEnsemble->Redo(); }

void K5XUndoManager::ClearHistory() {
    // Asked before the history goes: afterwards no undo step could lead back to the saved state,
    // so the change has to be marked outside it.
    if (!GetCommandManager().IsAtSavedState()) mpCell->mpEnsemble->SetModifiedOutsideHistory(true, true);
    GetCommandManager().ClearHistory();
}
