#pragma once
#include "core/model/Handles.h"

namespace ZA::SDE {

// Brackets the editor's gestures. By itself it keeps their history in the instrument's own buffer.
class UndoManager {
public:
    explicit UndoManager(SDI::Handle<SD::UndoBuffer> buffer);
    virtual ~UndoManager();
    UndoManager(const UndoManager&) = delete;
    UndoManager& operator=(const UndoManager&) = delete;
    static UndoManager* FromBuffer(const SDI::Handle<SD::UndoBuffer>& buffer);

    // Every begin is followed by one commit or abort before the next.
    virtual void BeginTransaction();
    virtual void AbortTransaction();  // the structure is as it was
    virtual void CommitTransaction(const std::string& name);

    virtual void Undo();
    virtual void Redo();
    virtual void ClearHistory();
    bool CanUndo() const;  // these two speak of this cell alone
    bool CanRedo() const;
    bool IsInTransaction() const;
    bool IsUndoing() const;

protected:
    SD::UndoBuffer* GetBuffer() const;

private:
    SDI::Handle<SD::UndoBuffer> mBuffer;
};

}  // namespace ZA::SDE
