#pragma once
#include "core/bridge/UndoManager.h"
#include "model/Forward.h"

// Makes every gesture in a core cell one step of the ensemble's history, together with what it did to the cell's ports.
class K5XUndoManager : public ZA::SDE::UndoManager {
public:
    K5XUndoManager(ZA::SDI::Handle<ZA::SD::UndoBuffer> buffer, TSModul* cell);

    void BeginTransaction() override;
    void AbortTransaction() override;
    void CommitTransaction(const std::string& name) override;

    // The ensemble's, whatever its steps are about.
    void Undo() override;
    void Redo() override;
    void ClearHistory() override;

private:
    CommandManager& GetCommandManager() const;

    TSModul* mpCell;
    int32_t mOpenGestures = 0;
};
