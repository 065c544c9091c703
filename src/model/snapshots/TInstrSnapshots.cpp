/*
 * Stores, inserts, appends, copies, moves, deletes and names an instrument's snapshots, whose
 * values lie in its storages and whose records lie in banks. An undoable store is one command
 * group that also takes in the instruments inside, and it ends in the same finishing step as a
 * plain store. When a bank is full, the user's answer waits in mFullBankPolicy, which inserting
 * and appending act on afterwards. Making room and compressing are built from moves, a move from a
 * copy and a delete. The store path lets go of its own engine holds before it asks the user
 * anything.
 */
#include <algorithm>
#include <cctype>
#include <mutex>

#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "gp/Messages.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/snapshots/ForEachStorage.h"
#include "model/snapshots/InstrSnapCommands.h"
#include "model/snapshots/SnapshotSlots.h"
#include "tools/Scopes.h"

// Storing snapshots, and everything else that the user does with their list.

namespace {

// What FindFreeSnapshot has agreed with the user.
enum FullBankPolicy : int32_t { kOtherBank, kNewBank, kDropLast, kHasRoom, kCancelled };
// Which slot an instrument inside takes when its parent stores.
enum ChildMode : int32_t { kOwnSlot, kAppend, kParentsSlot };
// Inserting and appending return this when nothing was stored, the same value that StoreSnapshot
// gives for a slot it refuses.
constexpr int32_t kNotStored = -1;

bool Ask(const std::string& question) { return ShowMessageBox(question.c_str(), kButtonsYesNo) == kButtonYes; }

// Counts the slot itself too, so it must lie inside mUsed; the caller clamps it.
int32_t CountUsedUpTo(const InstrSnapBank& bank, int32_t slot) {
    return static_cast<int32_t>(
        std::count_if(bank.mUsed.begin(), bank.mUsed.begin() + slot + 1, [](int32_t u) { return u; }));
}

}  // namespace

// ---- Store

void TInstr::StoreSnapshotAt(int32_t slot) {
    // Held over the storages and the bank's record together, so that nobody who takes this lock
    // finds new values beside an old record.
    std::lock_guard lock(mEnsemble->mLock);
    ForEachTakingPart(*this, &ISnapArray::Participation::store,
                      [=](ISnapArray& storage) { storage.StoreInCurrentArray(slot); });
    SnapSlotRecord::OfCurrentSettings(*this, "Snap " + std::to_string(slot + 1)).PutInto(*mCurrentBank, slot);
    // The backup goes through here as well and must not become the selection.
    if (!IsUserSlot(slot)) return;
    mSelectedBank = GetCurrentBankNumber();
    mSelectedSnapshot = slot;
}

// Returns the slot that was used, which is 0 after a new bank was made. A negative result means
// refused, and kNumSnapshots or more means that the bank was full and no new one came of it.
int32_t TInstr::StoreSnapshot(int32_t slot, const TStr& name, bool undo, int32_t childMode, EventContext ctx) {
    // This hold ends with the if statement, so the question below is asked without it. A store
    // that arrives while another is being finished changes nothing and just gets its slot back.
    if (const EngineHold hold(*mEnsemble, ctx); mSnapshotDepth > 0) return slot;
    if (undo) {
        if (slot < 0) return -1;
        if (slot >= kNumSnapshots) {
            if (!Ask("No free snapshot in Bank! Create new Bank?") || !CreateNewSnapBank(ctx)) return slot;
            slot = 0;
        }
        StoreUndoable(slot, name, childMode, ctx);
        return slot;
    }
    if (!IsUserSlot(slot)) return -1;
    const EngineHold hold(*mEnsemble, ctx);
    StoreSnapshotAt(slot);
    FinishStore(slot, ctx);
    return slot;
}

// Common end of both kinds of store. The depth count makes any StoreSnapshot that is set off from
// in here return early instead of storing again.
void TInstr::FinishStore(int32_t slot, EventContext ctx) {
    const CountScope depth(mSnapshotDepth);
    bool changed = false;
    TakeSide(slot, &changed, ctx);
    // The backup becomes the sound just stored. With mBackupTaken at 0, the next
    // StoreBackupSnapshot outside Compare takes a new one.
    StoreSnapshotAt(kBackupSlot);
    mBackupTaken = 0;  // during Compare the edited sound stays on the other side
    ForEachStorage(*this, [=](ISnapArray& storage) { storage.CaptureInput(slot, ctx); });
    mSnapshotModules->AnnounceStore(slot, ctx);
    mSnapshotModified = 0;
    mEnsemble->mApp->MarkSnapshotWindowDirty(this, kSnapshotListPart);
    mModule->RefreshPanelViews(kRefreshSelection);
}

// The command for the state at hand is built before anything is stored, but registered last, when
// the instruments inside and FinishStore are done. Everything lands in one group, so it counts as
// a single step.
void TInstr::StoreUndoable(int32_t slot, const TStr& name, int32_t childMode, EventContext ctx) {
    CommandManager& manager = *mEnsemble->mCommandManager;
    const int32_t bank = GetCurrentBankNumber();
    RunGroup(manager, "Store Snapshot", [&] {
        std::unique_ptr<TakeAtHandCommand> atHand;
        {
            const EngineHold hold(*mEnsemble, ctx);
            atHand = std::make_unique<TakeAtHandCommand>(this);
            const CountScope depth(mSnapshotDepth);
            ForEachTakingPart(*this, &ISnapArray::Participation::store, [=](ISnapArray& storage) {
                // A storage may have no array for this bank yet, and StoreSnap needs one to write
                // to.
                if (!storage.HasArray(bank)) storage.AddSnapArray(bank);
                storage.StoreSnap(bank, slot);
            });
            manager.Execute(new StoreInstrSnapCommand(this, slot, name));
            mSelectedBank = bank;
            mSelectedSnapshot = slot;
            mSnapshotName = name;
        }
        StoreChildSnapshots(bank, slot, name, childMode, ctx);
        const EngineHold hold(*mEnsemble, ctx);  // only now: those inside may have had questions
        FinishStore(slot, ctx);
        manager.Register(atHand.release());
    });
}

// Instruments inside store snapshots of their own, or remember which of theirs belongs to this one.
void TInstr::StoreChildSnapshots(int32_t bank, int32_t slot, const TStr& name, int32_t mode, EventContext ctx) {
    // A child that neither stores nor recalls with its parent is passed over. One that only
    // recalls keeps its selected place, which is then noted for the parent's slot.
    for (int32_t i = 0; i < mChildInstruments.Count(); ++i) {
        TInstr* child = mChildInstruments[i];
        if (!child->mStoreByParent && !child->mRecallByParent) continue;
        SnapPlace own = child->GetSelectedPlace();
        // With mSnapChanged set, a child is stored only if it has no selected place or differs
        // from it; otherwise the existing place is noted again. Without it, the child is stored
        // each time.
        if (child->mStoreByParent && !(child->mSnapChanged && own && !child->DiffersInside(own))) {
            // Clears an old answer: a leftover kCancelled would make InsertSnapshot give up. With
            // kHasRoom, a full bank sends its last snapshot elsewhere without asking.
            child->mFullBankPolicy = kHasRoom;
            const int32_t stored = mode == kParentsSlot
                                       ? child->InsertSnapshot(slot, name, ctx)
                                       : child->StoreSnapshot(child->FindSlotForParent(bank, slot, mode == kAppend),
                                                              name, true, mode, ctx);
            // If the child's store was refused or declined, its earlier place stays the one that
            // the parent recalls.
            if (IsUserSlot(stored)) own = {child->GetCurrentBankNumber(), stored};
        }
        const EngineHold hold(*mEnsemble, ctx);
        mEnsemble->mCommandManager->Execute(new ParentRecallsCommand(child, {bank, slot}, own.GetCode()));
    }
}

// The selected snapshot is overwritten, unless it is in another bank or also sounds with other snapshots of the parent.
int32_t TInstr::FindSlotForParent(int32_t parentBank, int32_t parentSlot, bool append) const {
    // With slot 4 the last one used, this gives 5. If the very last slot is taken it falls back to
    // the first gap, and in a full bank to a number past the end, on which StoreSnapshot offers a
    // new bank.
    if (append) return LastUsedSnapshot() + 1 < kNumSnapshots ? LastUsedSnapshot() + 1 : FirstFreeSnapshot();
    const int32_t code = SnapPlace{mSelectedBank, mSelectedSnapshot}.GetCode();
    bool isFree = mSelectedBank == GetCurrentBankNumber() && IsUserSlot(mSelectedSnapshot);
    // Say the parent stores to slot 5 and this child's selected snapshot is recalled by slot 5
    // alone: it may be overwritten. If the parent's slot 7 recalls it too, slot 7 would change its
    // sound, so a free slot is taken. A bank without recalls has a null entry and is skipped.
    for (int32_t bank = 0; bank < kNumSnapBanks; ++bank)
        for (int32_t slot = 0; slot < kNumSnapshots && mParentRecalls[bank]; ++slot)
            if (mParentRecalls[bank][slot] == code && (bank != parentBank || slot != parentSlot)) isFree = false;
    return isFree ? GetSelectedSnapshot() : FirstFreeSnapshot();
}

// Outside Compare only the first call after a store takes a backup; later ones leave it alone, so
// it keeps the sound from before the edits. During Compare it ends Compare and turns the compare
// slot into the backup.
void TInstr::StoreBackupSnapshot() {
    if (!mCompareOn) {
        if (!mBackupTaken) TakeBackup();
        return;
    }
    mCompareOn = 0;
    // Who works on from the one side of Compare still has the other.
    std::lock_guard lock(mEnsemble->mLock);
    const int32_t bank = GetCurrentBankNumber();
    ForEachStorage(*this, [=](ISnapArray& storage) { storage.CarrySnap(bank, kCompareSlot, bank, kBackupSlot); });
    SnapSlotRecord::Of(*mCurrentBank, kCompareSlot).PutInto(*mCurrentBank, kBackupSlot);
    mBackupTaken = 1;
    mEnsemble->mApp->MarkSnapshotWindowDirty(this, kAllParts);
}

void TInstr::TakeBackup() {
    StoreSnapshotAt(kBackupSlot);
    mCompareOn = 0;
    mBackupTaken = 1;
}

// Panels are refreshed on the first change only, as this may be called for every small movement;
// the ensemble is told each time.
void TInstr::MarkSnapshotChanged(EventContext ctx) {
    if (!mSnapshotModified) {
        mSnapshotModified = 1;
        mModule->RefreshPanelViews(kRefreshSelection);
    }
    mEnsemble->MarkMoved(ctx);
}

void TInstr::RefreshSnapshotLists(EventContext ctx) {
    mSnapshotModules->RefreshSnapshotListValue(ctx);
    for (TInstr* child : mChildInstruments) child->RefreshSnapshotLists(ctx);
}

// ---- Room for another one

bool TInstr::FindFreeSnapshot(int32_t& slot, bool insert) {
    // Must run before InsertSnapshot or AppendSnapshot, which act on the policy left here. A slot
    // inside the bank needs no question.
    if (slot < kNumSnapshots) {
        mFullBankPolicy = slot < 0 ? kCancelled : kHasRoom;
        return slot >= 0;
    }
    const std::string what = insert ? "Move last snapshot to " : "Store snapshot to ";
    const std::string start = "No free snapshot in current bank! ";
    const int32_t free = FindFreeSlotInAnyBank();
    mFullBankPolicy = kCancelled;
    if (free == -2) {
        ShowMessageBox("No free snapshot in instrument.");
    } else if (free == -1) {
        // A no while inserting isn't a cancel: the last snapshot of the bank is given up instead.
        // While storing, it cancels.
        const bool agreed = Ask(start + (insert ? what + "new Bank?" : "Create new Bank?"));
        mFullBankPolicy = agreed ? kNewBank : insert ? kDropLast : kCancelled;
        if (agreed) slot = 0;
    } else {
        const int32_t bank = FindBankWithFreeSlot()->mNumber;
        const bool agreed =
            Ask(start + what + "Bank " + std::to_string(bank + 1) + ", snapshot " + std::to_string(free + 1) + "?");
        mFullBankPolicy = agreed ? kOtherBank : insert ? kDropLast : kCancelled;
        if (agreed) slot = free;
    }
    return mFullBankPolicy != kCancelled;
}

// The instruments inside insert at the same slot number too, because of kParentsSlot. If no room
// can be made, nothing is stored.
int32_t TInstr::InsertSnapshot(int32_t slot, const TStr& name, EventContext ctx) {
    if (mFullBankPolicy == kCancelled) return kNotStored;
    int32_t stored = kNotStored;
    RunGroup(*mEnsemble->mCommandManager, "Insert Snapshot", [&] {
        if (!MakeRoomAt(slot)) return;
        stored = StoreSnapshot(slot, name, true, kParentsSlot, ctx);
        mFullBankPolicy = kHasRoom;
    });
    return stored;
}

// Shifts the snapshots from the slot on up to the next free one; the last of a full bank goes where the user has said.
bool TInstr::MakeRoomAt(int32_t slot) {
    const int32_t bank = GetCurrentBankNumber();
    // Only slots from this one up count, so a bank with gaps further down can still be full here.
    int32_t free = mCurrentBank->FindFreeSnapshot(slot);
    if (free >= kNumSnapshots) {
        const int32_t last = kNumSnapshots - 1;
        if (mFullBankPolicy != kDropLast) {
            // The bank found may be the current one, if it has a gap below the slot.
            const InstrSnapBank* target = mFullBankPolicy == kNewBank ? nullptr : FindBankWithFreeSlot();
            const int32_t number = target ? target->mNumber : CreateSnapBank();
            if (number < 0) {
                ShowMessageBox("No free bank in instrument.");
                return false;
            }
            MoveSnapshot(bank, last, number, mBanks[number]->FindFreeSnapshot(0));
        }
        // With kDropLast nothing has rescued the last snapshot: the first move below overwrites
        // it, or the store itself does if the slot is the last.
        free = last;
    }
    // Runs from the top down so that each target has just been vacated. For slot 2 and free 5 it
    // moves 4 to 5, 3 to 4 and 2 to 3, which leaves 2 empty.
    for (; free > slot; --free) MoveSnapshot(bank, free - 1, bank, free);
    return true;
}

int32_t TInstr::AppendSnapshot(int32_t slot, const TStr& name, EventContext ctx) {
    if (mFullBankPolicy == kCancelled || mFullBankPolicy == kDropLast) return kNotStored;
    int32_t stored = kNotStored;
    RunGroup(*mEnsemble->mCommandManager, "Append Snapshot", [&] {
        if (mFullBankPolicy == kNewBank) {
            if (!CreateNewSnapBank(ctx)) return;
            slot = 0;
        } else if (mFullBankPolicy == kOtherBank) {
            // Has to come before FirstFreeSnapshot, which looks in the current bank.
            SelectSnapBank(FindBankWithFreeSlot(), true, ctx);
            slot = FirstFreeSnapshot();
        }
        stored = StoreSnapshot(slot, name, true, kAppend, ctx);
        mFullBankPolicy = kHasRoom;
    });
    return stored;
}

int32_t TInstr::FirstFreeSnapshot() const { return mCurrentBank->FindFreeSnapshot(0); }

// -1 when a new bank is needed, -2 when all 16 are full.
int32_t TInstr::FindFreeSlotInAnyBank() const {
    // The first missing bank ends the search. FindBankWithFreeSlot goes in the same order, so both
    // mean the same bank.
    for (const InstrSnapBank* bank : mBanks) {
        if (!bank) return -1;
        if (const int32_t free = bank->FindFreeSnapshot(0); free < kNumSnapshots) return free;
    }
    return -2;
}

InstrSnapBank* TInstr::FindBankWithFreeSlot() const {
    for (InstrSnapBank* bank : mBanks) {
        if (!bank) return nullptr;
        if (bank->FindFreeSnapshot(0) < kNumSnapshots) return bank;
    }
    return nullptr;
}

// ---- Order

void TInstr::CopySnapshot(int32_t fromBank, int32_t fromSlot, int32_t toBank, int32_t toSlot) {
    // Without this the delete below would remove the source itself.
    if (fromBank == toBank && fromSlot == toSlot) return;
    CommandManager& manager = *mEnsemble->mCommandManager;
    RunGroup(manager, "Copy Snapshot", [&] {
        const EngineHold hold(*mEnsemble);
        DeleteSnapshot(toBank, toSlot);
        ForEachStorage(*this, [=](ISnapArray& storage) { storage.CopySnap(fromBank, fromSlot, toBank, toSlot); });
        CopyChildRecalls(fromBank, fromSlot, toBank, toSlot);
        manager.Execute(new CopyInstrSnapCommand(this, fromBank, fromSlot, toBank, toSlot));
    });
}

// Unlike a copy it is still the same sound: what names it follows.
void TInstr::MoveSnapshot(int32_t fromBank, int32_t fromSlot, int32_t toBank, int32_t toSlot) {
    // The two places must differ, since CopySnapshot does nothing for equal ones and the delete
    // would then take the only snapshot. Parent recalls are copied after CopySnapshot, which
    // clears those of the target, and before the source's are deleted.
    CommandManager& manager = *mEnsemble->mCommandManager;
    RunGroup(manager, "Move Snapshot", [&] {
        const EngineHold hold(*mEnsemble);
        CopySnapshot(fromBank, fromSlot, toBank, toSlot);
        manager.Execute(new CopyParentRecallsCommand(this, fromBank, fromSlot, toBank, toSlot));
        DeleteSnapshot(fromBank, fromSlot);
    });
}

void TInstr::CopyChildRecalls(int32_t fromBank, int32_t fromSlot, int32_t toBank, int32_t toSlot) {
    for (TInstr* child : mChildInstruments) {
        const int32_t code = child->GetParentRecall(fromBank, fromSlot);
        if (code != child->GetParentRecall(toBank, toSlot))
            mEnsemble->mCommandManager->Execute(new ParentRecallsCommand(child, {toBank, toSlot}, code));
    }
}

// Or the next snapshot in this slot would bring their sounds back.
void TInstr::DeleteChildRecalls(int32_t bank, int32_t slot) {
    for (TInstr* child : mChildInstruments)
        if (child->GetParentRecall(bank, slot) >= 0)
            mEnsemble->mCommandManager->Execute(new ParentRecallsCommand(child, {bank, slot}, -1));
}

bool TInstr::CompressSnapshots() {
    const int32_t bank = GetCurrentBankNumber();
    bool changed = false;
    RunGroup(*mEnsemble->mCommandManager, "Compress SnapShots", [&] {
        int32_t target = 0;
        // Target never passes slot, so a moved snapshot isn't met again. Used slots 0, 3 and 5
        // become 0, 1 and 2.
        for (int32_t slot = 0; slot < kNumSnapshots; ++slot) {
            if (!mCurrentBank->mUsed[slot]) continue;
            if (slot != target) {
                MoveSnapshot(bank, slot, bank, target);
                changed = true;
            }
            ++target;
        }
    });
    return changed;
}

void TInstr::InitSnapshots() {
    RunGroup(*mEnsemble->mCommandManager, "Init Snapshots", [&] {
        for (int32_t slot = 0; slot < kNumSnapshots; ++slot) DeleteSnapshot(GetCurrentBankNumber(), slot);
    });
}

void TInstr::DeleteSnapshot(int32_t bank, int32_t slot) {
    // An empty slot makes no command, so copying and InitSnapshots can call this for any slot of a
    // bank.
    if (!mBanks[bank] || !mBanks[bank]->mUsed[slot]) return;
    CommandManager& manager = *mEnsemble->mCommandManager;
    RunGroup(manager, "Delete Snapshot", [&] {
        const EngineHold hold(*mEnsemble);
        manager.Execute(new DeleteParentRecallsCommand(this, bank, slot));
        DeleteChildRecalls(bank, slot);
        manager.Execute(new DeleteSnapCommand(this, bank, slot));
        // Also where it is left out of snapshots, or the next one here would have its values.
        ForEachStorage(*this, [=](ISnapArray& storage) { storage.DeleteSnap(bank, slot); });
    });
}

bool TInstr::RenameSnapshot(int32_t slot, const TStr& name) {
    if (!IsUserSlot(slot)) return false;
    const EngineHold hold(*mEnsemble);
    // An unchanged name leaves no step to undo, yet still counts as success.
    if (mCurrentBank->mNames[slot].Text() != name.Text())
        mEnsemble->mCommandManager->Execute(new RenameSnapCommand(this, GetCurrentBankNumber(), slot, name));
    return true;
}

// ---- Names

TStr TInstr::NextSnapshotName() const {
    const std::string& name = mSnapshotName.Text();
    if (name.empty()) return "Snap 1";
    // Ends as the index where the trailing number begins: 5 for "Lead 7", which becomes "Lead 8".
    // The first character is never taken as part of the number.
    size_t digits = name.size();
    while (digits > 1 && std::isdigit(static_cast<unsigned char>(name[digits - 1]))) --digits;
    if (digits == name.size()) return name + " 1";
    // Nine digits plus one still fit a 32-bit long, so std::stol can't overflow.
    const size_t nine = name.size() - digits;
    if (nine > 9) return name + " 1";  // no number that anybody counts with
    return name.substr(0, digits) + std::to_string(std::stol(name.substr(digits)) + 1);
}

TStr TInstr::GetSnapshotName(int32_t slot) const {
    if (!IsUserSlot(slot)) return {};
    return mCurrentBank->mUsed[slot] ? mCurrentBank->mNames[slot] : TStr("<empty>");
}

TStr TInstr::GetSnapshotLabel(int32_t bank, int32_t slot) const {
    // With several banks, bank 1 and slot 4 read "2: 5 - " and the name; with a single bank the
    // "2: " is left out.
    const InstrSnapBank* record = mBanks[bank];
    const std::string prefix = mNumBanks < 2 ? "" : std::to_string(bank + 1) + ": ";
    const bool used = record && record->mUsed[slot];
    return prefix + std::to_string(slot + 1) + " - " + (used ? record->mNames[slot].Text() : "<empty>");
}

std::vector<TStr> TInstr::ListSnapshots(int32_t& selected) const {
    const int32_t bank = GetCurrentBankNumber();
    std::vector<TStr> labels;
    // An index into the labels, not a slot: with 0, 3 and 5 used and 3 selected it is 1. It stays
    // -1 if the selection is in another bank.
    selected = -1;
    for (int32_t slot = 0; slot < kNumSnapshots; ++slot) {
        if (!mCurrentBank->mUsed[slot]) continue;
        if (mSelectedBank == bank && mSelectedSnapshot == slot) selected = static_cast<int32_t>(labels.size());
        labels.push_back(GetSnapshotLabel(bank, slot));
    }
    return labels;
}

// ---- Places in the list of used snapshots

int32_t TInstr::SnapshotListPosition(int32_t slot) const {
    return SnapshotListPositionInBank(GetCurrentBankNumber(), slot);
}

// With 0, 3 and 5 used, slot 3 gives 1. The unused slot 4 gives 1 as well, the nearest used one
// before it, and -1 means that there is none.
int32_t TInstr::SnapshotListPositionInBank(int32_t bank, int32_t slot) const {
    return mBanks[bank] && slot >= 0 ? CountUsedUpTo(*mBanks[bank], std::min(slot, kNumSnapshots - 1)) - 1 : -1;
}

// The way back: n counts down on used slots only, so with 0, 3 and 5 used, 2 gives slot 5 and 3
// gives -1.
int32_t TInstr::SnapshotAtListPosition(int32_t bank, int32_t n) const {
    if (!mBanks[bank] || n < 0) return -1;
    for (int32_t slot = 0; slot < kNumSnapshots; ++slot)
        if (mBanks[bank]->mUsed[slot] && n-- == 0) return slot;
    return -1;
}
