/*
 * Creates, copies, selects and deletes banks, with commands that go through the undo history. A
 * bank exists twice: as an entry in mBanks, null where the number is free, and as an array under
 * the same number in the storages, so creating and deleting have to see to both. mCurrentBank
 * points to the bank in use, and SelectSnapBank moves it.
 */
#include <algorithm>
#include <mutex>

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

// An instrument's banks of snapshots.

namespace {

int32_t FindFreeBank(const TInstr& instrument) {
    // The lowest free number is taken, so that of a deleted bank can come back: with 0, 1 and 3 in
    // use it is 2.
    const auto free = std::find(std::begin(instrument.mBanks), std::end(instrument.mBanks), nullptr);
    return free == std::end(instrument.mBanks) ? -1 : static_cast<int32_t>(free - instrument.mBanks);
}

}  // namespace

int32_t TInstr::CreateSnapBank() {
    const int32_t number = FindFreeBank(*this);
    if (number < 0) return -1;
    RunGroup(*mEnsemble->mCommandManager, "Create Snap Bank", [&] {
        const EngineHold hold(*mEnsemble);
        mEnsemble->mCommandManager->Execute(new CreateSnapBankCommand(this, number));
        ForEachStorage(*this, [=](ISnapArray& storage) { storage.AddSnapArray(number); });
    });
    mEnsemble->mApp->MarkSnapshotWindowDirty(this, kBanksPart);
    return number;
}

bool TInstr::CreateNewSnapBank(EventContext ctx) {
    // CreateSnapBank returns -1 without a free bank, which must not reach mBanks as an index.
    if (FindFreeBank(*this) < 0) {
        ShowMessageBox("No free bank in instrument.");
        return false;
    }
    return RunGroup(*mEnsemble->mCommandManager, "Create New Snap Bank",
                    [&] { SelectSnapBank(mBanks[CreateSnapBank()], true, ctx); });
}

bool TInstr::CloneSnapBank() {
    if (FindFreeBank(*this) < 0) {
        ShowMessageBox("No free bank in instrument.");
        return false;
    }
    return RunGroup(*mEnsemble->mCommandManager, "Clone Bank", [&] {
        const int32_t source = GetCurrentBankNumber(), clone = CreateSnapBank();
        // Only the user's slots are copied here; the program's own two belong to the instrument
        // and are carried over by SelectSnapBank.
        for (int32_t slot = 0; slot < kNumSnapshots; ++slot)
            if (mBanks[source]->mUsed[slot]) CopySnapshot(source, slot, clone, slot);
        SelectSnapBank(mBanks[clone], true, kGuiContext);
    });
}

void TInstr::SelectSnapBank(InstrSnapBank* bank, bool undo, EventContext ctx) {
    if (undo) return mEnsemble->mCommandManager->Execute(new SelectBankCommand(this, bank->mNumber));
    if (bank != mCurrentBank) mEnsemble->MarkChanged();
    {
        std::lock_guard lock(mEnsemble->mLock);
        for (const int32_t reserved : {kBackupSlot, kCompareSlot}) {  // they are the instrument's, whatever its bank
            if (bank == mCurrentBank) break;
            // mCurrentBank must still be the old bank here, as both copies read from it.
            SnapSlotRecord::Of(*mCurrentBank, reserved).PutInto(*bank, reserved);
            ForEachStorage(*this, [=, from = GetCurrentBankNumber()](ISnapArray& storage) {
                storage.CarrySnap(from, bank->mNumber, reserved);
            });
        }
        mCurrentBank = bank;
    }
    mEnsemble->mApp->MarkSnapshotWindowDirty(this, kCurrentBankPart);
    mModule->RefreshPanelViews(kRefreshSelection);
    mSnapshotModules->RefreshSnapshotListValue(ctx);
}

bool TInstr::DeleteSnapBank(InstrSnapBank* bank) {
    const int32_t number = bank->mNumber;
    if (mNumBanks < 2) {
        ShowMessageBox("You must not remove your last Bank.");
        return false;
    }
    CommandManager& manager = *mEnsemble->mCommandManager;
    return RunGroup(manager, "Delete Snap Bank", [&] {
        const EngineHold hold(*mEnsemble);
        // mCurrentBank must not be left pointing to a bank that goes. With at least two banks,
        // another one is found.
        if (bank == mCurrentBank) {
            const auto other =
                std::find_if(std::begin(mBanks), std::end(mBanks), [&](auto* b) { return b && b != bank; });
            SelectSnapBank(*other, true, kGuiContext);
        }
        // What parents and children have assigned for this bank is removed before the bank itself,
        // in the same group.
        manager.Execute(new DeleteParentBankRecallsCommand(this, number));
        for (int32_t slot = 0; slot < kNumSnapshots; ++slot) DeleteChildRecalls(number, slot);
        manager.Execute(new DeleteSnapBankCommand(this, number));
        ForEachStorage(*this, [=](ISnapArray& storage) {
            // A storage may have no array for this bank.
            if (storage.HasArray(number)) storage.DeleteSnapArray(number);
        });
    });
}

void TInstr::SetBankName(const TStr& name, InstrSnapBank* bank) { bank->mName = name; }
