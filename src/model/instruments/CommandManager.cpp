/*
 * Runs the edits of an ensemble and keeps them for undo and redo. Execute records a command, runs
 * it and then runs the updates its flags ask for; in a group the updates wait for EndGroup, which
 * closes the step. The back of mUndoList is the next command to undo and the back of mRedoList the
 * next to redo, and GoOneStep moves one whole step between them. The first command of a step also
 * carries, in mMoved, the places and selection that changed with it. mGroupCount counts steps, not
 * commands.
 */
#include "model/instruments/CommandManager.h"

#include <algorithm>
#include <functional>
#include <new>
#include <numeric>
#include <utility>

#include "core/model/Studio.h"
#include "engine/EngineHold.h"
#include "gp/Messages.h"
#include "model/AudioPause.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/BoxLayout.h"
#include "model/records/DocumentPlaces.h"
#include "model/records/DocumentViews.h"
#include "model/records/PanelLayout.h"
#include "tools/Scopes.h"

namespace {

// A group waits until its first command, opens while its begin mark is recorded, is then in
// progress, and closes while its end mark is recorded.
enum GroupState : int32_t { kNoGroup, kGroupWaiting, kInGroup, kGroupOpening, kGroupClosing };

// The first and the last command of a step that several commands make up.
class BeginGroupCommand : public BaseCommand {
public:
    explicit BeginGroupCommand(const std::string& name) : BaseCommand(name) {}
    void Do() override {}
    void Undo() override {}
};
class EndGroupCommand : public BaseCommand {
public:
    explicit EndGroupCommand(const std::string& name) : BaseCommand(name) {}
    void Do() override {}
    void Undo() override {}
};

void DiscardCommand(BaseCommand* command) {
    command->Discard();
    delete command;
}

void Clear(std::list<BaseCommand*>& commands) {
    // All are told before the first is deleted, so no Discard runs after another command of the
    // list has gone.
    for (BaseCommand* command : commands) command->Discard();
    for (const BaseCommand* command : commands) delete command;
    commands.clear();
}

bool StartsStep(const BaseCommand* command) {
    return command->mGroupMark == BaseCommand::kAlone || command->mGroupMark == BaseCommand::kGroupBegin;
}

const std::string kNoName;

}  // namespace

void RunCommand(std::unique_ptr<BaseCommand> command, CommandManager* manager) {
    if (manager) {
        manager->Execute(command.release());
        return;
    }
    command->Prepare();
    command->Do();
    command->Discard();
}

CommandManager::CommandManager(TEnsemble* ensemble) : mEnsemble(ensemble) {}

CommandManager::~CommandManager() { ClearHistory(); }

void CommandManager::Do(BaseCommand& command) {
    const ChangeScope running(mRunning, &command);
    command.Do();
}

void CommandManager::Undo(BaseCommand& command) {
    const ChangeScope running(mRunning, &command);
    for (auto part = command.mParts.rbegin(); part != command.mParts.rend(); ++part) (*part)->Undo();
    command.mParts.clear();  // Do makes them anew
    command.Undo();
}

// A part is run before it is kept. It stays only with a command that runs forward; during an undo,
// or outside a command, it is deleted on return and its Undo is not called.
void CommandManager::RunPart(std::unique_ptr<BaseCommand> part) {
    part->Do();
    mPendingUpdates |= part->mUpdateFlags;
    if (mRunning && !mUndoing) mRunning->mParts.push_back(std::move(part));
}

void CommandManager::Execute(BaseCommand* command) {
    // A command that runs inside another's Do or Undo belongs to that one, which repeats it each time.
    if (mUndoing || mRedoing) {
        std::unique_ptr<BaseCommand> owned(command);
        Do(*command);
        mPendingUpdates |= command->mUpdateFlags;
        return;
    }
    bool recorded;
    try {
        recorded = Record(command);
    } catch (const BadInitCmdException&) {
        throw BadDoCmdException();
    }
    try {
        Do(*command);
        mPendingUpdates |= command->mUpdateFlags;
        if (!recorded) DiscardCommand(command);
    } catch (const std::bad_alloc&) {
        ShowMessageBox(command->GetDoErrorText().c_str());
        // A lone command that is taken back ends here with only the message; inside a group the
        // exception goes on, so that the code that makes the step learns of it.
        if (!TakeBack(command, recorded)) throw BadDoCmdException();
        recorded = false;  // it has gone
    } catch (...) {
        Forget(command, recorded);
        throw;
    }
    if (mPendingUpdates && mGroupState == kNoGroup) RunUpdates();
    if (recorded && command->mGroupMark == BaseCommand::kAlone) KeepMoved(command);
}

// Undoes a command that ran out of memory half-way; true when it was a step of its own.
bool CommandManager::TakeBack(BaseCommand* command, bool recorded) {
    try {
        const ChangeScope undoing(mUndoing, true);
        Undo(*command);
    } catch (const std::bad_alloc&) {
        const std::string text =
            "Fatal error !!!\n Couldn't rollback command : " + command->GetName() + "\n Please restart Kalvoro !";
        ShowMessageBox(text.c_str());
    }
    mPendingUpdates |= command->mUpdateFlags;
    const bool alone = command->mGroupMark == BaseCommand::kAlone;
    Forget(command, recorded);
    return alone;
}

void CommandManager::Forget(BaseCommand* command, bool recorded) {
    if (recorded) {
        auto it = std::find(mUndoList.rbegin(), mUndoList.rend(), command);
        // A reverse iterator's base() points one element further on, so the base of the next one
        // is the command itself.
        if (it != mUndoList.rend()) mUndoList.erase(std::next(it).base());
        if (command->mGroupMark == BaseCommand::kAlone) {
            --mGroupCount;
            mPlacesBefore = nullptr;
        }
    }
    DiscardCommand(command);
}

// Records a command without running it. The places from before must be set first, or Record would
// note them as they stand now; a group that has noted its own keeps those.
void CommandManager::Register(BaseCommand* command, std::shared_ptr<DocumentPlaces> before) {
    if (mUndoing || mRedoing) {
        delete command;
        return;
    }
    if (IsRecording() && !mPlacesBefore) mPlacesBefore = std::move(before);
    if (!Record(command)) return DiscardCommand(command);
    if (command->mGroupMark == BaseCommand::kAlone) KeepMoved(command);
}

bool CommandManager::IsInStep() const { return IsRunning() || mGroupState == kInGroup; }
bool CommandManager::IsRecording() const { return mHistoryLimit >= 1 && !mRedoing && !mUndoing; }

// False when nothing is recorded at present; the command stays the caller's then.
bool CommandManager::Record(BaseCommand* command) {
    if (!IsRecording()) return false;
    // The first command of a waiting group records the begin mark through a nested Execute. The
    // state changes first, or that call would come here again; the mark's own Record then moves it
    // on to kInGroup.
    if (mGroupState == kGroupWaiting) {
        if (mGroupName.empty()) mGroupName = command->GetName();
        mGroupState = kGroupOpening;
        mOpenGroupBegin = new BeginGroupCommand(mGroupName);
        Execute(mOpenGroupBegin);
    }
    // Counts from here, so the begin mark above gets level 1 as well; a command that is recorded
    // during another's Prepare gets 2.
    const CountScope depth(mRecordDepth);
    Clear(mRedoList);

    if (mGroupState == kInGroup) {
        command->mGroupMark = BaseCommand::kInside;
    } else if (mGroupState == kGroupClosing) {
        command->mGroupMark = BaseCommand::kGroupEnd;
        mGroupState = kNoGroup;
    } else {
        // Makes room before counting the new step: at a limit of 50 with 50 steps, one goes and
        // the count returns to 50.
        if (mGroupCount >= mHistoryLimit) DropOldestGroup();
        const bool opens = mGroupState == kGroupOpening;
        command->mGroupMark = opens ? BaseCommand::kGroupBegin : BaseCommand::kAlone;
        if (opens) mGroupState = kInGroup;
        ++mGroupCount;
        if (!mPlacesBefore) mPlacesBefore = NotePlaces();
    }
    try {
        command->Prepare();
    } catch (...) {
        // A step whose first command fails in Prepare never enters the list, so its count and
        // places are taken back. The inner rethrow sorts the exception by type: lack of memory
        // becomes BadInitCmdException, others pass unchanged.
        if (StartsStep(command)) {
            --mGroupCount;
            mPlacesBefore = nullptr;
        }
        DiscardCommand(command);
        try {
            throw;
        } catch (const std::bad_alloc&) {
            throw BadInitCmdException();
        }
    }
    command->mNumber = ++mNumRecorded;
    command->mRecordLevel = mRecordDepth;
    mUndoList.push_back(command);
    if (command->mGroupMark == BaseCommand::kAlone) mEnsemble->SetModified(true);
    return true;
}

// The step that is just made always stays.
void CommandManager::LimitMemory() {
    const auto getSize = [this] {
        return std::transform_reduce(mUndoList.begin(), mUndoList.end(), int64_t{0}, std::plus(),
                                     std::mem_fn(&BaseCommand::GetSize));
    };
    while (mGroupCount > 1 && getSize() > kMaxBytes) DropOldestGroup();
}

// Each level notes the last number, which tells Rollback how far back to go. Inner groups join the
// outer step, and their name counts only if the outer has none.
void CommandManager::BeginGroup(const std::string& name) {
    mGroupStarts.push_back(GetLastNumber());
    if (++mGroupDepth == 1 || mGroupName.empty()) mGroupName = name;
    if (mGroupDepth != 1) return;
    // The step begins with its first command: an edit that is refused leaves the history as it is.
    if (!IsRecording()) return;
    mGroupState = kGroupWaiting;
    mPlacesBefore = NotePlaces();
}

void CommandManager::EndGroup() {
    if (mGroupDepth == 0) return;
    mGroupStarts.pop_back();
    if (--mGroupDepth != 0) return;
    if (mGroupState == kNoGroup) return;  // nothing was recorded
    // Updates run while the group is open, so commands that they execute still join the step. For
    // the same reason mOpenGroupBegin is read only afterwards.
    RunUpdates();
    BaseCommand* const begin = std::exchange(mOpenGroupBegin, nullptr);
    // With the begin mark last, everything after it was rolled back, so the mark goes too and no
    // empty step remains. Forget lowers the count only for lone commands, hence the separate
    // decrement.
    const bool isRolledBack = !mUndoList.empty() && mUndoList.back() == begin;
    if (isRolledBack) {
        Forget(begin, true);
        --mGroupCount;
    }
    if (isRolledBack || mGroupState == kGroupWaiting) {
        mGroupState = kNoGroup;
        mPlacesBefore = nullptr;
        return;
    }
    mGroupState = kGroupClosing;
    Execute(new EndGroupCommand(mGroupName));
    KeepMoved(begin);
    mEnsemble->SetModified(true);
}

void CommandManager::EndGroupRenamed(const std::string& name) {
    // Only the outermost level may rename. Both marks need the name, as GetUndoName finds the end
    // mark at the back of its list and GetRedoName the begin mark.
    if (mGroupDepth == 1) {
        mGroupName = name;
        if (mOpenGroupBegin) mOpenGroupBegin->SetName(name);
    }
    EndGroup();
}

void CommandManager::Rollback() {
    const EngineHold hold(*mEnsemble);
    const LayoutHold layout;
    const auto isInside = [this] { return !mUndoList.empty() && mUndoList.back()->mGroupMark == BaseCommand::kInside; };
    // Undoes only what the innermost group has recorded: if an outermost one began after number 7,
    // commands 10 and 9 go, while the begin mark 8 isn't kInside and stays for EndGroup.
    while (isInside() && GetLastNumber() > mGroupStarts.back()) {
        BaseCommand* command = mUndoList.back();
        {
            const ChangeScope undoing(mUndoing, true);
            Undo(*command);
        }
        mPendingUpdates |= command->mUpdateFlags;
        mUndoList.pop_back();
        DiscardCommand(command);
    }
    if (mPlacesBefore && !isInside()) mPlacesBefore->FindMoved(*mEnsemble->mRoot).PutBack(*mEnsemble->mRoot);
    UpdateLists();
}

// ---- Places

std::shared_ptr<DocumentPlaces> CommandManager::NotePlaces() const {
    return std::make_shared<DocumentPlaces>(*mEnsemble->mRoot);
}

void CommandManager::KeepMoved(BaseCommand* first) {
    LayOutHiddenPanels(*mEnsemble->mRoot);
    GetDocumentViews().SettleLayout();  // what the step makes the windows move belongs to it
    KeepBoxesInside(*mEnsemble->mRoot);
    if (mPlacesBefore) first->mMoved = std::make_shared<MovedModules>(mPlacesBefore->FindChanges(*mEnsemble->mRoot));
    mPlacesBefore = nullptr;
    LimitMemory();
}

// A step's places go back, while its commands are undone or done again. What those have moved by themselves doesn't
// count.
static DrivenSettings PutPlaces(const TSModul& root, const DocumentPlaces& present, const BaseCommand& first) {
    // Takes back what the commands moved as a side effect, so that the recorded places are applied
    // to where things stood before.
    present.FindMoved(root).PutBack(root);
    if (!first.mMoved) return {};
    DrivenSettings settings = present.GiveBackSettings(*first.mMoved, root);
    first.mMoved->PutBack(root);
    return settings;
}

// Likewise. A step that leaves the selection alone leaves it alone when it is undone, too.
static void SelectAgain(TSModul& root, const DocumentPlaces& present, const BaseCommand& first) {
    const bool hasChanged = first.mMoved && first.mMoved->GetSelection();
    (hasChanged ? *first.mMoved->GetSelection() : present.GetSelection()).SelectAgain(root);
}

void CommandManager::KeepSettings(const DrivenSettings& settings) {
    // With mUndoing set, commands that this causes run without being recorded, also when it
    // follows a redo.
    const ChangeScope undoing(mUndoing, true);
    const EngineHold hold(*mEnsemble);
    settings.Keep(*mEnsemble->mRoot);
}

// The way back is from where everything stood just now, also what was moved without a step.
static void KeepWayBack(const TSModul& root, const DocumentPlaces& before, BaseCommand& first) {
    first.mMoved = std::make_shared<MovedModules>(before.FindChanges(root));
}

// `moveStep` does the work, takes its commands from one list to the other, and tells the first of them.
template <class MoveStep>
void CommandManager::GoOneStep(bool& direction, const MoveStep& moveStep) {
    TSModul& root = *mEnsemble->mRoot;
    const bool wasSaved = IsAtSavedState();
    // Noted before a command of the step runs, as PutPlaces, SelectAgain and KeepWayBack all
    // measure against it.
    const DocumentPlaces present(root);
    DrivenSettings settings;
    BaseCommand* first = nullptr;
    {
        const EngineHold hold(*mEnsemble);
        const ChangeScope going(direction, true);
        const LayoutHold layout;
        first = moveStep();
        settings = PutPlaces(root, present, *first);
        LayOutHiddenPanels(root);  // instruments may have been locked or unlocked since
        UpdateLists();
    }
    SelectAgain(root, present, *first);
    RunUpdates();
    KeepSettings(settings);
    mEnsemble->mApp->RefreshProperties();  // they may show one of these
    // Replaces the step's moves with the opposite ones, so the next pass over it, in the other
    // direction, finds its places in the same command.
    KeepWayBack(root, present, *first);
    if (IsAtSavedState() != wasSaved) mEnsemble->SetModified(true);
}

void CommandManager::Undo() {
    if (mUndoList.empty()) return;
    GoOneStep(mUndoing, [this] {
        // Goes back from the end mark to the begin mark. A step of begin, x and end thus lies in
        // mRedoList as end, x, begin, with the first to redo at the back; the last command handled
        // is the step's first.
        BaseCommand* command = nullptr;
        do {
            command = mUndoList.back();
            Undo(*command);
            mPendingUpdates |= command->mUpdateFlags;
            mRedoList.splice(mRedoList.end(), mUndoList, std::prev(mUndoList.end()));
        } while (!mUndoList.empty() && !StartsStep(command));
        mGroupCount = mUndoList.empty() ? 0 : mGroupCount - 1;
        return command;
    });
}

void CommandManager::Redo() {
    if (mRedoList.empty()) return;
    GoOneStep(mRedoing, [this] {
        BaseCommand* const first = mRedoList.back();
        do {
            BaseCommand* command = mRedoList.back();
            // A level above 1 means that it was recorded during another's Prepare; it is moved but
            // not run again.
            if (command->mRecordLevel == 1) {
                Do(*command);
                mPendingUpdates |= command->mUpdateFlags;
            }
            mUndoList.splice(mUndoList.end(), mRedoList, std::prev(mRedoList.end()));
        } while (!mRedoList.empty() && !StartsStep(mRedoList.back()));
        ++mGroupCount;
        return first;
    });
    if (mGroupCount > mHistoryLimit) DropOldestGroup();  // fewer are kept since they were undone
}

const std::string& CommandManager::GetUndoName() const {
    return mUndoList.empty() ? kNoName : mUndoList.back()->GetName();
}

const std::string& CommandManager::GetRedoName() const {
    return mRedoList.empty() ? kNoName : mRedoList.back()->GetName();
}

// The lists that follow from the tree. The audio thread walks them for MIDI and snapshots.
void CommandManager::UpdateLists() {
    constexpr uint32_t kLists = BaseCommand::kUpdateInstrumentLists | BaseCommand::kUpdateSnapshotModules |
                                BaseCommand::kUpdateSnapValueModules;
    const uint32_t updates = mPendingUpdates & kLists;
    if (!updates) return;
    mPendingUpdates &= ~kLists;
    const EngineHold hold(*mEnsemble);
    TSModul* root = mEnsemble->mRoot;
    if (updates & BaseCommand::kUpdateInstrumentLists) TSModul::RebuildChildInstrumentLists(root);
    if (updates & BaseCommand::kUpdateSnapshotModules) {
        root->CollectSnapshotModules();
        // RunUpdates picks this up, as it calls UpdateLists before it takes the flags.
        mPendingUpdates |= BaseCommand::kUpdateSnapshotWindow;
    }
    if (updates & BaseCommand::kUpdateSnapValueModules) RebuildSnapModArray(root);
}

void CommandManager::RunUpdates() {
    if (!AudioPause::IsEngineHeld()) mEnsemble->mCoreStudio->DeliverExpectedCode();
    UpdateLists();
    // Taken and cleared together, so flags set while these updates run are left for the next time.
    const uint32_t updates = std::exchange(mPendingUpdates, 0);
    DocumentHost* app = mEnsemble->mApp;
    if (updates & BaseCommand::kUpdateProperties) app->RefreshProperties();
    if (updates & BaseCommand::kUpdateModules)
        mEnsemble->UpdateModulesFull();
    else if (updates & BaseCommand::kUpdateWires)
        mEnsemble->UpdateAfterWires();
    if (updates & BaseCommand::kUpdateSnapshotWindow) {
        {
            const EngineHold hold(*mEnsemble);  // a recall by MIDI may be about it too
            mEnsemble->mRoot->mpInstr->RefreshSnapshotLists(kGuiContext);
        }
        app->UpdateSnapshotWindow();
    }
    if (updates & BaseCommand::kUpdateMapEditor) app->SetMapEditorModule(app->GetMapEditorModule());
}

// What has made the document as a file would hold it now; null where that is the state below the oldest command.
BaseCommand* CommandManager::FindLastStored() const {
    const auto last = std::ranges::find_if(mUndoList.rbegin(), mUndoList.rend(), &BaseCommand::mIsStored);
    return last == mUndoList.rend() ? nullptr : *last;
}

bool CommandManager::IsAtSavedState() const {
    const BaseCommand* const last = FindLastStored();
    return last ? last->mSavedMark : mBaseIsSaved;
}

void CommandManager::MarkSaved() {
    // At most one place holds the mark: a command in either list, or the base.
    for (BaseCommand* command : mUndoList) command->mSavedMark = false;
    for (BaseCommand* command : mRedoList) command->mSavedMark = false;
    BaseCommand* const last = FindLastStored();
    mBaseIsSaved = !last;
    if (last) last->mSavedMark = true;
}

// Below 1 nothing is recorded any more, so the steps to redo go as well as those to undo.
void CommandManager::SetHistoryLimit(int32_t n) {
    mHistoryLimit = n;
    while (CanUndo() && mGroupCount > n) DropOldestGroup();
    if (n < 1) Clear(mRedoList);
}

void CommandManager::ClearHistory() {
    mPlacesBefore = nullptr;
    mOpenGroupBegin = nullptr;
    // An open group goes on, but its begin mark is about to be deleted, so the next command must
    // record a new one.
    if (mGroupState == kInGroup) mGroupState = kGroupWaiting;  // what is done in it from now on
    Clear(mUndoList);
    Clear(mRedoList);
    mGroupCount = 0;
    mBaseIsSaved = true;
}

void CommandManager::DropOldestGroup() {
    if (mUndoList.empty()) return;
    do {
        BaseCommand* command = mUndoList.front();
        mUndoList.pop_front();
        // The state below the oldest command moves up past this one and takes over its mark. A
        // command that isn't stored leaves a file unchanged, so the base keeps what it had.
        if (command->mIsStored) mBaseIsSaved = command->mSavedMark;
        DiscardCommand(command);
    } while (!mUndoList.empty() && !StartsStep(mUndoList.front()));
    mGroupCount = mUndoList.empty() ? 0 : mGroupCount - 1;
}
