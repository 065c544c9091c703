#pragma once
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "core/model/Object.h"

namespace ZA::SDE {
class UndoManager;
}

namespace ZA::SD {

class Instrument;
class Module;
class UndoBuffer;

// Keeps the other state of something and exchanges it with the model's, so it both undoes and redoes.
struct Change {
    virtual ~Change() = default;
    virtual void Swap() = 0;
};

// What is selected in a cell and its macros: wires by their input, boxes with kBox in its place.
using CoreSelection = std::set<std::pair<const Module*, int32_t>>;

// The changes of one transaction, and if it has changed the selection, all that was selected before.
class UndoGroup : public Object {
public:
    explicit UndoGroup(UndoBuffer& buffer) : mBuffer(buffer) {}

    // For those who keep the order of the steps themselves. The caller holds the compile lock.
    void Apply(bool undo);
    void Remove();  // deletes it

    UndoBuffer& mBuffer;
    std::string mName;
    std::vector<std::unique_ptr<Change>> mChanges;
    std::optional<CoreSelection> mSelection;
};

// The history of one instrument.
class UndoBuffer : public Object {
public:
    enum State : int32_t { kIdle, kRecording, kUndoing };
    static constexpr int32_t kUnlimited = -1;

    explicit UndoBuffer(Instrument& instrument) : mInstrument(instrument) {}

    // Transactions nest. The outermost holds the compile lock, and its end gives the group: also an empty one.
    void BeginTransaction();
    UndoGroup* EndTransaction(const std::string& name);
    void AbortTransaction();  // the structure and the history are as they were
    bool IsInTransaction() const { return mState == kRecording; }
    UndoGroup* GetOpenGroup() const { return mpOpenGroup.get(); }

    void Undo();
    void Redo();
    bool CanUndo() const { return mNumDone > 0; }
    bool CanRedo() const { return mNumDone < mGroups.size(); }
    bool IsUndoing() const { return mState == kUndoing; }
    void ClearHistory();

    void SetRecording(bool on) { mIsRecording = on; }
    void SetMaxDepth(int32_t depth);  // clears the history

    Instrument& mInstrument;
    SDE::UndoManager* mpUndoManager = nullptr;

private:
    friend class UndoGroup;
    size_t IndexOf(const UndoGroup& group) const;
    void SwapAll(UndoGroup& group, bool undo);

    State mState = kIdle;
    bool mIsRecording = false;
    int32_t mNesting = 0;
    int32_t mMaxDepth = kUnlimited;
    std::unique_ptr<UndoGroup> mpOpenGroup;
    std::vector<std::unique_ptr<UndoGroup>> mGroups;  // oldest first
    size_t mNumDone = 0;                              // the others can be redone
};

}  // namespace ZA::SD
