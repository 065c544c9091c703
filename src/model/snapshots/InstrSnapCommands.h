#pragma once

#include <array>
#include <memory>
#include <utility>
#include <vector>

#include "model/instruments/BaseCommand.h"
#include "model/snapshots/InstrSnapBank.h"
#include "model/snapshots/SnapSlots.h"
#include "model/snapshots/SnapshotSlots.h"

// Edits of what an instrument knows about its snapshots: names, settings, banks, and which of them its parent's
// snapshots recall. The values of the controls change through commands of their storages in the same group.

// What one slot holds beside the values.
struct SnapSlotRecord {
    bool used = false;
    TStr name;
    int32_t unisonVoices = 1, minUnisonVoices = 1, noteShift = 0;
    float unisonSpread = 0.05f, tune = 0, tempo = -1;

    static SnapSlotRecord Of(const InstrSnapBank& bank, int32_t slot);
    static SnapSlotRecord OfCurrentSettings(const TInstr& instrument, const TStr& name);
    void PutInto(InstrSnapBank& bank, int32_t slot) const;
    void SetIn(TInstr& instrument) const;
    bool operator==(const SnapSlotRecord&) const = default;
};

// The codes of the snapshots that an instrument has at hand: the selected one, and the morph's sources. With
// them go the morph, and whether the controls have moved since.
struct SnapsAtHand {
    enum Use : int32_t { kSelected, kSourceA, kSourceB, kNumUses };
    std::array<int32_t, kNumUses> codes;
    float morph;
    int32_t recallSide, modified;
    std::vector<float> lists;  // where the lists of Snapshot modules stand
    bool operator==(const SnapsAtHand&) const = default;

    static SnapsAtHand Of(const TInstr& instrument);
    void PutInto(TInstr& instrument) const;
};

// Both sides of Compare. They are the instrument's, whatever its bank.
struct ComparedSounds {
    struct Sound {
        SnapSlotRecord settings;
        std::vector<std::pair<TSrcVar*, SnapValues>> values;
        bool operator==(const Sound&) const = default;
    };
    int32_t backupTaken, compareOn;
    Sound backup, edited;
    bool operator==(const ComparedSounds&) const = default;

    static ComparedSounds Of(const TInstr& instrument);
    void PutInto(TInstr& instrument) const;
    void Replace(const ComparedSounds& others, TInstr& instrument) const;  // unless these have gone since
};

class InstrSnapCommand : public BaseCommand {
protected:
    InstrSnapCommand(TInstr* instrument, const char* name)
        : BaseCommand(name, kUpdateProperties | kUpdateSnapshotWindow), mInstrument(instrument) {}
    void NotifyAll() const;  // the panel's header and the host

    TInstr* mInstrument;
};

class StoreInstrSnapCommand : public InstrSnapCommand {
public:
    StoreInstrSnapCommand(TInstr* instrument, int32_t slot, const TStr& name);
    void Do() override;
    void Undo() override;

private:
    void Apply(const SnapSlotRecord& record, bool restoreTempo);

    int32_t mBank, mSlot;
    SnapSlotRecord mOld, mNew;
};

// What storing takes at hand in any instrument, and the values that it changes where modules hear of it. Made before,
// registered afterwards.
class TakeAtHandCommand : public InstrSnapCommand {
public:
    explicit TakeAtHandCommand(TInstr* instrument);
    void Prepare() override;
    void Do() override;
    void Undo() override;

private:
    struct Change {
        TInstr* instrument;
        SnapsAtHand before, after;
        ComparedSounds comparedBefore, comparedAfter;
    };
    struct Value {
        TSrcVar* parameter;
        SnapValues before, after;
    };
    void Collect(TInstr* instrument);
    void PutValues(SnapValues Value::*from, SnapValues Value::*to);

    std::vector<Change> mChanges;
    std::vector<Value> mValues;
};

class RenameSnapCommand : public InstrSnapCommand {
public:
    RenameSnapCommand(TInstr* instrument, int32_t bank, int32_t slot, const TStr& name);
    void Do() override;
    void Undo() override { Do(); }

private:
    int32_t mBank, mSlot;
    TStr mName;
};

// Exchanges the records of two times: after Do the slot is empty, or as another one is.
class ReplaceSnapCommand : public InstrSnapCommand {
public:
    ReplaceSnapCommand(TInstr* instrument, const char* name, int32_t bank, int32_t slot, SnapSlotRecord record)
        : InstrSnapCommand(instrument, name), mBank(bank), mSlot(slot), mRecord(std::move(record)) {}
    void Do() override;
    void Undo() override { Do(); }

protected:
    int32_t mBank, mSlot;
    SnapSlotRecord mRecord;
};

class CopyInstrSnapCommand : public ReplaceSnapCommand {
public:
    CopyInstrSnapCommand(TInstr* instrument, int32_t fromBank, int32_t fromSlot, int32_t toBank, int32_t toSlot);
};

class DeleteSnapCommand : public ReplaceSnapCommand {
public:
    DeleteSnapCommand(TInstr* instrument, int32_t bank, int32_t slot);
};

// Edits of the tables that say what this instrument recalls with its parent's snapshots, and of what it has at hand.
class ParentRecallsBaseCommand : public InstrSnapCommand {
public:
    void Do() override;
    void Undo() override;

protected:
    using Table = std::array<int32_t, kNumSnapshots>;
    using InstrSnapCommand::InstrSnapCommand;
    virtual void Change() = 0;
    int32_t* TableFor(int32_t parentBank);
    template <class Operation>
    void ForEachEntry(const Operation& operation);

    int32_t mFrom = -1, mTo = -1;  // where a snapshot has moved

private:
    void DropEmptyTables();

    std::array<std::unique_ptr<Table>, kNumSnapBanks> mOldTables;
    SnapsAtHand mBefore{}, mAfter{};
};

class ParentRecallsCommand : public ParentRecallsBaseCommand {
public:
    ParentRecallsCommand(TInstr* child, SnapPlace parents, int32_t code);

private:
    void Change() override;
    SnapPlace mParents;
    int32_t mCode;
};

class DeleteParentRecallsCommand : public ParentRecallsBaseCommand {
public:
    DeleteParentRecallsCommand(TInstr* instrument, int32_t bank, int32_t slot);

private:
    void Change() override;
    int32_t mCode;
};

class DeleteParentBankRecallsCommand : public ParentRecallsBaseCommand {
public:
    DeleteParentBankRecallsCommand(TInstr* instrument, int32_t bank);

private:
    void Change() override;
    int32_t mBank;
};

// A snapshot has moved: whatever names it follows.
class CopyParentRecallsCommand : public ParentRecallsBaseCommand {
public:
    CopyParentRecallsCommand(TInstr* instrument, int32_t fromBank, int32_t fromSlot, int32_t toBank, int32_t toSlot);

private:
    void Change() override;
};

// Keeps the bank while the instrument doesn't have it, and what was at hand from it.
class SnapBankCommand : public InstrSnapCommand {
protected:
    using InstrSnapCommand::InstrSnapCommand;
    void Add();
    void Remove();

    int32_t mNumber = 0;
    std::unique_ptr<InstrSnapBank> mBank;

private:
    SnapsAtHand mBefore{}, mAfter{};
};

class CreateSnapBankCommand : public SnapBankCommand {
public:
    CreateSnapBankCommand(TInstr* instrument, int32_t bank);
    void Do() override { Add(); }
    void Undo() override { Remove(); }
};

class DeleteSnapBankCommand : public SnapBankCommand {
public:
    DeleteSnapBankCommand(TInstr* instrument, int32_t bank);
    void Do() override { Remove(); }
    void Undo() override { Add(); }
};

class SelectBankCommand : public InstrSnapCommand {
public:
    SelectBankCommand(TInstr* instrument, int32_t bank);
    void Do() override;
    void Undo() override { Do(); }

private:
    int32_t mBank;
};

class SetBankNameCmd : public InstrSnapCommand {
public:
    SetBankNameCmd(TInstr* instrument, int32_t bank, const TStr& name);
    void Do() override;
    void Undo() override { Do(); }

private:
    int32_t mBank;
    TStr mName;
};
