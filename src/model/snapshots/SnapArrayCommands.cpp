/*
 * Undoable edits of a parameter's snapshot storage: single slots, whole banks, and the number of
 * entries or parameters. A command keeps what the storage doesn't hold at the moment and exchanges
 * the two, so that Do and Undo can mostly share one routine and depend on being run alternately.
 * The ISnapArray methods and the free functions below test whether there is anything to do, build
 * the command and give it to a command manager. StoreInCurrentArray and CarrySnap write to the
 * slots directly and leave nothing to undo by themselves.
 */
#include <numeric>
#include <optional>

#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/ISnapArray.h"
#include "model/snapshots/InstrSnapBank.h"

// The audio thread recalls, morphs and captures: every change of a storage holds the ensemble's lock.

class SnapArrayCommand : public BaseCommand {
protected:
    SnapArrayCommand(TSrcVar* parameter, const char* name, uint32_t updates = kUpdateSnapshotWindow)
        : BaseCommand(name, updates), mParameter(parameter) {}
    // Looked up anew at each use, because ReadSnapArray deletes a parameter's storage and puts
    // another in its place: a command that kept the pointer would be left with a dead one.
    ISnapArray& Storage() const { return *mParameter->snapStorage; }
    // The caller must hold the result in a variable while it works on the storage. An unnamed one
    // would be gone at the end of its statement.
    EnsembleLock Lock() const { return {*mParameter->module->mpEnsemble, kGuiContext}; }

    TSrcVar* mParameter;
};

// Exchanges one slot with the value that it keeps.
class StoreSnapCommand : public SnapArrayCommand {
public:
    StoreSnapCommand(TSrcVar* parameter, int32_t bank, int32_t snap, SnapValues value, const char* name)
        : SnapArrayCommand(parameter, name), mBank(bank), mSnap(snap), mValue(std::move(value)) {}
    void Do() override {
        EnsembleLock lock = Lock();
        // With A in the slot and B in mValue, Do leaves B in the slot and A here; the next call
        // turns that round. An empty value stands for an empty slot, which is how DeleteSnap
        // clears one.
        Storage().SwapStored(mBank, mSnap, mValue);
    }
    void Undo() override { Do(); }

private:
    int32_t mBank, mSnap;
    SnapValues mValue;
};

// Keeps a bank's slots while they are out of the storage.
class SnapArrayBankCommand : public SnapArrayCommand {
protected:
    using SnapArrayCommand::SnapArrayCommand;
    void Add() {
        EnsembleLock lock = Lock();
        ISnapArray& storage = Storage();
        // Null on the first Do of an added bank, which then stays as CreateArray makes it. After a
        // Remove it holds the slots to put back.
        const std::unique_ptr<SnapSlots> slots = std::move(mSlots);
        storage.CreateArray(mBank);
        if (!slots) return;
        for (int32_t snap = 0; snap < kNumSnapSlots; ++snap) {
            const float* stored = slots->Get(snap);
            if (!stored) continue;
            // The values go in with the shape of the kept slots, not with one asked from the
            // storage.
            SnapValues value{slots->GetShape(), {stored, stored + slots->GetShape().Count()}};
            storage.SwapStored(mBank, snap, value);
        }
    }
    void Remove() {
        EnsembleLock lock = Lock();
        // Moving the pointer out leaves the storage without this bank. If it had none, mSlots
        // becomes null.
        mSlots = std::move(Storage().mBanks[mBank]);
    }

    int32_t mBank = 0;
    std::unique_ptr<SnapSlots> mSlots;
};

class AddSnapArrayCommand : public SnapArrayBankCommand {
public:
    AddSnapArrayCommand(TSrcVar* parameter, int32_t bank) : SnapArrayBankCommand(parameter, "Add Snap Array") {
        mBank = bank;
    }
    void Do() override { Add(); }
    void Undo() override { Remove(); }
};

class DelSnapArrayCommand : public SnapArrayBankCommand {
public:
    DelSnapArrayCommand(TSrcVar* parameter, int32_t bank) : SnapArrayBankCommand(parameter, "Delete Snap Array") {
        mBank = bank;
    }
    void Do() override { Remove(); }
    void Undo() override {
        // Add creates the bank even when nothing was kept, so without this test Undo would leave a
        // bank where Do had found none.
        if (mSlots) Add();
    }
};

// Gives the storage another number of entries or parameters. What is cut off waits here for Undo.
class ReshapeCommand : public SnapArrayCommand {
public:
    // For each new parameter, columns names the old one that it continues, or -1 if it is new. Its
    // size has to be shape.parameters.
    ReshapeCommand(TSrcVar* parameter, const char* name, SnapShape shape, std::vector<int32_t> columns,
                   ISnapArray::Definition added = {})
        : SnapArrayCommand(parameter, name, kUpdateModules | kUpdateSnapshotWindow),
          mShape(shape),
          mColumns(std::move(columns)),
          mAdded(added) {}
    void Do() override { Change(); }
    void Undo() override { Change(); }

private:
    // The way back is the same change with source and target exchanged.
    void Change() {
        ISnapArray& storage = Storage();
        const SnapShape old = storage.GetShape();
        // Inverts the mapping. Inserting at 1 among three parameters has columns {0, -1, 1, 2} and
        // gives back {0, 2, 3}; deleting 1 of three has {0, 2} and gives {0, -1, 1}, where -1
        // marks the parameter that must come from mRest.
        std::vector<int32_t> back(old.parameters, -1);
        for (int32_t p = 0; p < mShape.parameters; ++p)
            if (mColumns[p] >= 0) back[mColumns[p]] = p;
        {
            EnsembleLock lock = Lock();
            // Has to be copied before Reshape, which may cut values off. The first run has no
            // mRest and passes null; later runs pass the contents from before the previous change.
            ISnapArray::Contents before = storage.CopyContents();
            storage.Reshape(mShape, mColumns, mRest ? &*mRest : nullptr, mAdded);
            mRest = std::move(before);
        }
        mShape = old;
        mColumns = std::move(back);
        // From here on the lock is released, and the storage already has its new shape when the
        // module and its ports are told.
        if (old.entries != storage.entryCount) storage.SendEntryCount(kGuiContext);
        mParameter->module->UpdateAllInPortTypes();
        mParameter->module->UpdateAllOutPortTypes();
    }

    SnapShape mShape;
    std::vector<int32_t> mColumns;
    ISnapArray::Definition mAdded;
    std::optional<ISnapArray::Contents> mRest;
};

static std::vector<int32_t> SameColumns(int32_t count) {
    std::vector<int32_t> columns(count);
    std::iota(columns.begin(), columns.end(), 0);
    return columns;
}

// ---- Edits of the storage

void ISnapArray::StoreInCurrentArray(int32_t snap) {
    // If mCurrent is empty, the one present value comes from the parameter itself.
    if (!HasCurrentArray()) CreateArray(GetCurrentArray());
    const float single = owner->GetValueToKeep();
    mBanks[GetCurrentArray()]->Set(snap, mCurrent.empty() ? &single : mCurrent.data());
}

void ISnapArray::CarrySnap(int32_t fromBank, int32_t fromSnap, int32_t toBank, int32_t toSnap) {
    // An empty source is passed on as null, but no bank is created merely to hold an empty slot.
    const float* stored = GetStored(fromBank, fromSnap);
    if (!HasArray(toBank) && stored) CreateArray(toBank);
    if (HasArray(toBank)) mBanks[toBank]->Set(toSnap, stored);
}

void ISnapArray::StoreSnap(int32_t bank, int32_t snap) {
    // The present values are copied now, so a later redo stores these and not what the controls
    // show by then.
    owner->GetCommandManager(true)->Execute(new StoreSnapCommand(owner, bank, snap, CopyCurrent(), "Store Snap"));
}

void ISnapArray::RegisterStored(int32_t bank, int32_t snap, SnapValues before) {
    // The slot has already changed, so the command is only registered, with the old values as a
    // finished Do would leave them. Empty before and empty now needs no step.
    if (before.values.empty() && !GetStored(bank, snap)) return;
    owner->GetCommandManager(true)->Register(new StoreSnapCommand(owner, bank, snap, std::move(before), "Load Snap"));
}

void ISnapArray::DeleteSnap(int32_t bank, int32_t snap) {
    if (GetStored(bank, snap))
        owner->GetCommandManager(true)->Execute(new StoreSnapCommand(owner, bank, snap, {}, "Delete Snap"));
}

void ISnapArray::CopySnap(int32_t fromBank, int32_t fromSnap, int32_t toBank, int32_t toSnap) {
    // Copying an empty slot empties the target, so that both are alike afterwards.
    if (!GetStored(fromBank, fromSnap)) return DeleteSnap(toBank, toSnap);
    SnapValues value = CopyStored(fromBank, fromSnap);
    owner->GetCommandManager(true)->Execute(new StoreSnapCommand(owner, toBank, toSnap, std::move(value), "Copy Snap"));
}

void ISnapArray::AddSnapArray(int32_t bank) {
    owner->GetCommandManager(true)->Execute(new AddSnapArrayCommand(owner, bank));
}
void ISnapArray::DeleteSnapArray(int32_t bank) {
    owner->GetCommandManager(true)->Execute(new DelSnapArrayCommand(owner, bank));
}

// ---- Its shape

static std::unique_ptr<BaseCommand> ResizeCommand(TSrcVar* parameter, int32_t entries) {
    const int32_t parameters = parameter->snapStorage->parameterCount;
    return std::make_unique<ReshapeCommand>(parameter, "Change Size of Snap Value Array",
                                            SnapShape{std::max(entries, 1), parameters}, SameColumns(parameters));
}

void ResizeSnapValueArray(TSrcVar* parameter, int32_t entries, bool undo) {
    // Compares the count after raising it to 1, as ResizeCommand does: asking for 0 when there is
    // one entry makes no command.
    if (std::max(entries, 1) != parameter->snapStorage->entryCount)
        RunCommand(ResizeCommand(parameter, entries), parameter->GetCommandManager(undo));
}

void SetSnapEntryCount(TSrcVar* parameter, int32_t entries) {
    if (std::max(entries, 1) != parameter->snapStorage->entryCount)
        parameter->module->mpEnsemble->mCommandManager->RunPart(ResizeCommand(parameter, entries));
}

void InsertSnapValueParam(TSrcVar* parameter, int32_t index, float defaultValue, float min, float max, float clipping,
                          bool undo) {
    const ISnapArray& storage = *parameter->snapStorage;
    std::vector<int32_t> columns = SameColumns(storage.parameterCount);
    // The index may equal the parameter count, which appends. Inserting at 1 among two gives {0,
    // -1, 1}.
    columns.insert(columns.begin() + index, -1);
    RunCommand(std::make_unique<ReshapeCommand>(
                   parameter, "Insert Parameter", SnapShape{storage.entryCount, storage.parameterCount + 1},
                   std::move(columns), ISnapArray::Definition{defaultValue, min, max, clipping}),
               parameter->GetCommandManager(undo));
}

void DeleteSnapValueParam(TSrcVar* parameter, int32_t index, bool undo) {
    const ISnapArray& storage = *parameter->snapStorage;
    // The last parameter can't be deleted. Below, the index has to be one of an existing
    // parameter.
    if (storage.parameterCount < 2) return;
    std::vector<int32_t> columns = SameColumns(storage.parameterCount);
    columns.erase(columns.begin() + index);
    RunCommand(
        std::make_unique<ReshapeCommand>(parameter, "Delete Parameter",
                                         SnapShape{storage.entryCount, storage.parameterCount - 1}, std::move(columns)),
        parameter->GetCommandManager(undo));
}

// ---- Its settings

ISnapArray::ParamDefChanges::ParamDefChanges(TSrcVar* parameter, float Definition::*field, float value, int32_t index)
    : BaseCommand(""), mParameter(parameter), mField(field), mValue(value), mIndex(index) {}

void ISnapArray::ParamDefChanges::Do() {
    ISnapArray& storage = *mParameter->snapStorage;
    Definition definition = storage.GetDefinition(mIndex);
    // Leaves the old setting in mValue, so running this again brings it back. The other fields of
    // the definition pass through unchanged.
    std::swap(definition.*mField, mValue);
    storage.SetDefinition(mIndex, definition);
}

void ISnapArray::SetSelfIteratingCommand::Apply(bool on) { mParameter->snapStorage->selfIteration = on; }
