#pragma once

#include <list>
#include <memory>
#include <string>
#include <vector>

#include "model/instruments/BaseCommand.h"

class DocumentPlaces;
class DrivenSettings;

// Does, records, groups, undoes and redoes commands. GUI thread only.
//
//     RunGroup (*manager, "Paste", [&] { manager->Execute (...); ... });
class CommandManager {
public:
    explicit CommandManager(TEnsemble* ensemble);
    ~CommandManager();

    void Execute(BaseCommand* command);  // takes it over; throws BadDoCmdException
    // An edit that has happened already, with the places before it; inside a group that knows them already. Throws
    // BadInitCmdException.
    void Register(BaseCommand* command, std::shared_ptr<DocumentPlaces> before = nullptr);
    std::shared_ptr<DocumentPlaces> NotePlaces() const;
    // Without recording: for one that is registered only if it turns out to have changed something.
    void Do(BaseCommand& command);
    void Undo(BaseCommand& command);
    void RunPart(std::unique_ptr<BaseCommand> part);  // of the command that runs, which undoes and redoes it
    void BeginGroup(const std::string& name);         // without a name: that of what comes first in it
    void EndGroup();
    void EndGroupRenamed(const std::string& name);
    void Rollback();  // undoes what the group that was opened last has done

    void Undo();
    void Redo();
    bool CanUndo() const { return !mUndoList.empty(); }
    bool CanRedo() const { return !mRedoList.empty(); }
    int32_t GetLastNumber() const { return mUndoList.empty() ? 0 : mUndoList.back()->mNumber; }
    bool IsUndoing() const { return mUndoing; }
    bool IsRedoing() const { return mRedoing; }
    bool IsRunning() const { return mRunning || mUndoing || mRedoing; }  // a command, in either direction
    bool IsInStep() const;                                               // what is changed now is undone with a step
    const std::string& GetUndoName() const;
    const std::string& GetRedoName() const;
    void RunUpdates();

    bool IsAtSavedState() const;
    void MarkSaved();

    static constexpr int64_t kMaxBytes = 256 << 20;  // of what the steps keep
    int32_t GetHistoryLimit() const { return mHistoryLimit; }
    void SetHistoryLimit(int32_t n);  // in steps; the oldest go
    void ClearHistory();              // counts as saved then: for an open document call SetModifiedOutsideHistory
    void DropOldestGroup();

    TEnsemble* mEnsemble;
    int32_t mRecordDepth = 0;
    int32_t mGroupDepth = 0;
    std::string mGroupName;
    bool mRedoing = false;
    bool mUndoing = false;
    int32_t mHistoryLimit = 10;
    int32_t mGroupCount = 0;
    int32_t mNumRecorded = 0;
    uint32_t mPendingUpdates = 0;
    std::list<BaseCommand*> mUndoList;  // oldest first
    std::list<BaseCommand*> mRedoList;  // the last is redone first
    int32_t mGroupState = 0;
    BaseCommand* mOpenGroupBegin = nullptr;
    BaseCommand* mRunning = nullptr;
    bool mBaseIsSaved = true;  // whether the file holds the state below the oldest command

private:
    template <class MoveStep>
    void GoOneStep(bool& direction, const MoveStep& moveStep);
    void LimitMemory();
    void UpdateLists();
    BaseCommand* FindLastStored() const;
    bool IsRecording() const;
    bool Record(BaseCommand* command);
    bool TakeBack(BaseCommand* command, bool recorded);
    void Forget(BaseCommand* command, bool recorded);
    void KeepMoved(BaseCommand* first);
    void KeepSettings(const DrivenSettings& settings);

    std::shared_ptr<DocumentPlaces> mPlacesBefore;  // of the open step
    std::vector<int32_t> mGroupStarts;              // the last command before each group that is open
};

// Runs a command through the manager, or once and unrecorded when there is none.
void RunCommand(std::unique_ptr<BaseCommand> command, CommandManager* manager);

// Makes one step of everything that the operation executes. What fails half-way is undone; false then.
template <class Operation>
bool RunGroup(CommandManager& manager, const std::string& name, const Operation& operation) {
    bool done = true;
    manager.BeginGroup(name);
    try {
        operation();
    } catch (const std::exception&) {
        manager.Rollback();
        done = false;
    }
    manager.EndGroup();
    return done;
}
