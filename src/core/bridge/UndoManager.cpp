/*
 * Forwards an editor's transactions and history calls to an instrument's undo buffer. The buffer
 * points back to its manager, which is how FromBuffer finds it. With a null buffer the actions do
 * nothing and the queries answer false.
 */
#include "core/bridge/UndoManager.h"

#include "core/model/Instrument.h"

namespace ZA::SDE {

UndoManager::UndoManager(SDI::Handle<SD::UndoBuffer> buffer) : mBuffer(std::move(buffer)) {
    if (!mBuffer) return;
    // The buffer knows one manager: a later one on the same buffer takes the place of an earlier
    // one.
    GetBuffer()->mpUndoManager = this;
    GetBuffer()->SetRecording(true);
}

UndoManager::~UndoManager() {
    // Only the registered manager takes itself out, so one that was replaced doesn't cut off its
    // successor.
    if (FromBuffer(mBuffer) == this) GetBuffer()->mpUndoManager = nullptr;
}

UndoManager* UndoManager::FromBuffer(const SDI::Handle<SD::UndoBuffer>& buffer) {
    return buffer ? buffer.Get()->mpUndoManager : nullptr;
}

SD::UndoBuffer* UndoManager::GetBuffer() const { return mBuffer.Get(); }

void UndoManager::BeginTransaction() {
    if (mBuffer) GetBuffer()->BeginTransaction();
}

void UndoManager::AbortTransaction() {
    if (mBuffer) GetBuffer()->AbortTransaction();
}

void UndoManager::CommitTransaction(const std::string& name) {
    if (mBuffer) GetBuffer()->EndTransaction(name);
}

void UndoManager::Undo() {
    if (mBuffer) GetBuffer()->Undo();
}

void UndoManager::Redo() {
    if (mBuffer) GetBuffer()->Redo();
}

void UndoManager::ClearHistory() {
    if (mBuffer) GetBuffer()->ClearHistory();
}

bool UndoManager::CanUndo() const { return mBuffer && GetBuffer()->CanUndo(); }
bool UndoManager::CanRedo() const { return mBuffer && GetBuffer()->CanRedo(); }
bool UndoManager::IsInTransaction() const { return mBuffer && GetBuffer()->IsInTransaction(); }
bool UndoManager::IsUndoing() const { return mBuffer && GetBuffer()->IsUndoing(); }

}  // namespace ZA::SDE
