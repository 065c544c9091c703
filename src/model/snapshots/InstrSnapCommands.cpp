/*
 * Changes an instrument's snapshot slots, its banks, the selection at hand and the table of what
 * the parent's snapshots recall, in steps that can be taken back. Small records (SnapSlotRecord,
 * SnapsAtHand, ComparedSounds) copy a part of the state and put it back later. Many commands
 * exchange their content with the instrument's, so the same Do run again reverses them. Others
 * note the state before and after and, on the way back, touch only what still is as they left it.
 * Commands keep bank and slot numbers and look the bank up when they run, so a missing bank mostly
 * makes the step do nothing.
 */
#include "model/snapshots/InstrSnapCommands.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "engine/AudioEngine.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/snapshots/ForEachStorage.h"
#include "tools/Scopes.h"

// ---- One slot

SnapSlotRecord SnapSlotRecord::Of(const InstrSnapBank& bank, int32_t slot) {
    // A bank without tempos yields -1, which SetIn and StoreInstrSnapCommand::Apply take as no
    // tempo to set.
    return {bank.mUsed[slot] != 0,    bank.mNames[slot],
            bank.mUnisonVoices[slot], bank.mMinUnisonVoices[slot],
            bank.mNoteShift[slot],    bank.mUnisonSpread[slot],
            bank.mTune[slot],         bank.mTempo ? (*bank.mTempo)[slot] : -1};
}

// The tempo is noted whether or not the bank keeps tempos; PutInto drops it for a bank that
// doesn't.
SnapSlotRecord SnapSlotRecord::OfCurrentSettings(const TInstr& instrument, const TStr& name) {
    const VoiceAllocator& voices = instrument.mVoiceAllocator;
    return {true,
            name,
            voices.mNumUnison,
            voices.mMinUnison,
            instrument.mTranspose,
            instrument.mUnisonSpread,
            instrument.mOwnTuning,
            instrument.mEnsemble->mAudioEngine->mTempo};
}

void SnapSlotRecord::PutInto(InstrSnapBank& bank, int32_t slot) const {
    bank.mUsed[slot] = used;
    bank.mNames[slot] = name;
    bank.mUnisonVoices[slot] = unisonVoices;
    bank.mMinUnisonVoices[slot] = minUnisonVoices;
    bank.mNoteShift[slot] = noteShift;
    bank.mUnisonSpread[slot] = unisonSpread;
    bank.mTune[slot] = tune;
    if (bank.mTempo) (*bank.mTempo)[slot] = tempo;
}

void SnapSlotRecord::SetIn(TInstr& instrument) const {
    instrument.SetUnisonVoices(unisonVoices, kGuiContext);
    instrument.SetMinUnisonVoices(minUnisonVoices, kGuiContext);
    instrument.SetUnisonSpread(unisonSpread, kGuiContext);
    instrument.SetTranspose(noteShift, kGuiContext);
    instrument.SetTuning(tune, false, kGuiContext);
    TEnsemble& ensemble = *instrument.mEnsemble;
    // Written as !(tempo > 0) so that -1, 0 and a NaN all leave the engine's tempo alone.
    if (!ensemble.mTempoBySnapshot || !instrument.mCurrentBank->mTempo || !(tempo > 0)) return;
    ensemble.mAudioEngine->SetTempo(tempo, kGuiContext);
    ensemble.mApp->UpdateToolbar();
}

// ---- What is at hand

SnapsAtHand SnapsAtHand::Of(const TInstr& instrument) {
    // The list values stand in the order of mSnapshotModules, and PutInto relies on that same
    // order to hand them back.
    std::vector<float> lists;
    for (const TSModul* module : *instrument.mSnapshotModules) lists.push_back(module->mpParamX->value);
    return {{SnapPlace{instrument.mSelectedBank, instrument.mSelectedSnapshot}.GetCode(), instrument.mSnapshotA,
             instrument.mSnapshotB},
            instrument.mMorphTarget,
            instrument.mRecallSide,
            instrument.mSnapshotModified,
            std::move(lists)};
}

void SnapsAtHand::PutInto(TInstr& instrument) const {
    // The morph moves first, so the recall side and the modified flag assigned below have the last
    // word, whatever the move does to them.
    if (morph != instrument.mMorphTarget) instrument.MoveMorph(morph, true, kGuiContext);
    instrument.mRecallSide = recallSide;
    instrument.mSnapshotModified = modified;
    // A code without a place selects the current bank and its first free slot, or slot 0 when the
    // bank is full. So the selection is a usable pair even after its bank has been removed.
    const SnapPlace selected = SnapPlace::Of(codes[kSelected]);
    const int32_t free = instrument.FirstFreeSnapshot();
    instrument.mSelectedBank = selected ? selected.bank : instrument.GetCurrentBankNumber();
    instrument.mSelectedSnapshot = selected ? selected.slot : free < kNumSnapshots ? free : 0;
    // The instrument has its own copy of the selected name, which has to follow the selection.
    if (const InstrSnapBank* bank = instrument.mBanks[instrument.mSelectedBank])
        instrument.mSnapshotName = bank->mNames[instrument.mSelectedSnapshot];
    instrument.mSnapshotA = codes[kSourceA];
    instrument.mSnapshotB = codes[kSourceB];
    auto list = lists.begin();
    for (TSModul* module : *instrument.mSnapshotModules)
        if (list != lists.end()) module->mpParamX->value = *list++;
}

// What a step has put at hand makes room for what was there. What the user has chosen since then stays, and goes back
// to its old place if the step has moved it.
static void TakeBack(TInstr& instrument, const SnapsAtHand& before, const SnapsAtHand& after, int32_t from = -1,
                     int32_t to = -1) {
    // Starts from the present state and replaces only single fields, so anything that differs from
    // what the step left behind passes through unchanged.
    SnapsAtHand now = SnapsAtHand::Of(instrument);
    for (int32_t use = 0; use < SnapsAtHand::kNumUses; ++use) {
        int32_t& code = now.codes[use];
        // If a step moved the selection from code 5 to 9, a present 9 becomes 5 again, while a 7
        // chosen since then stays 7. A code that equals to but wasn't put there by the step goes
        // to from. With both at their default of -1 that last rule changes nothing.
        code = code == after.codes[use] ? before.codes[use] : code == to ? from : code;
    }
    if (now.morph == after.morph) now.morph = before.morph;
    if (now.recallSide == after.recallSide) now.recallSide = before.recallSide;
    if (now.modified == after.modified) now.modified = before.modified;
    // The lists count as one: if a single one has moved since, all of them stay.
    if (now.lists == after.lists) now.lists = before.lists;
    now.PutInto(instrument);
}

// Gathers the slot's settings together with the stored values of the instrument's controls, since
// a sound is only complete with both.
static ComparedSounds::Sound CopySound(const TInstr& instrument, int32_t slot) {
    ComparedSounds::Sound sound{SnapSlotRecord::Of(*instrument.mCurrentBank, slot), {}};
    ForEachStorage(instrument, [&](const ISnapArray& storage) {
        sound.values.emplace_back(storage.owner, storage.CopyStored(storage.GetCurrentArray(), slot));
    });
    return sound;
}

// The sound comes by value because SwapStored takes the values by non-const reference, and the
// ComparedSounds that it comes from must keep its own. The storage is found through the parameter
// at this moment, and one without the current bank is passed over.
static void PutSound(TInstr& instrument, int32_t slot, ComparedSounds::Sound sound) {
    sound.settings.PutInto(*instrument.mCurrentBank, slot);
    for (auto& [parameter, values] : sound.values)
        if (ISnapArray& storage = *parameter->snapStorage; storage.HasCurrentArray())
            storage.SwapStored(storage.GetCurrentArray(), slot, values);
}

ComparedSounds ComparedSounds::Of(const TInstr& instrument) {
    return {instrument.mBackupTaken, instrument.mCompareOn, CopySound(instrument, kBackupSlot),
            CopySound(instrument, kCompareSlot)};
}

void ComparedSounds::PutInto(TInstr& instrument) const {
    PutSound(instrument, kBackupSlot, backup);
    PutSound(instrument, kCompareSlot, edited);
    instrument.mBackupTaken = backupTaken;
    instrument.mCompareOn = compareOn;
}

// Acts only while the instrument still holds others, so a backup or edited sound taken in the
// meantime isn't overwritten.
void ComparedSounds::Replace(const ComparedSounds& others, TInstr& instrument) const {
    if (Of(instrument) == others) PutInto(instrument);
}

void InstrSnapCommand::NotifyAll() const {
    mInstrument->mModule->RefreshPanelViews(kRefreshSelection);
    mInstrument->mEnsemble->mApp->NotifyHostProgramsChanged();
}

// Both records are taken here, not in Do. The command must therefore be made before the slot
// changes and while the settings to store are in effect, and the instrument needs a current bank.
StoreInstrSnapCommand::StoreInstrSnapCommand(TInstr* instrument, int32_t slot, const TStr& name)
    : InstrSnapCommand(instrument, "Store Instrument Snap"),
      mBank(instrument->GetCurrentBankNumber()),
      mSlot(slot),
      mOld(SnapSlotRecord::Of(*instrument->mCurrentBank, slot)),
      mNew(SnapSlotRecord::OfCurrentSettings(*instrument, name)) {}

void StoreInstrSnapCommand::Do() {
    // The first time, the settings come from the instrument itself and needn't be set. On Redo
    // they may have changed since, so the instrument gets them back along with the slot.
    const bool redoing = mInstrument->mEnsemble->mCommandManager->IsRedoing();
    if (redoing) mNew.SetIn(*mInstrument);
    Apply(mNew, redoing);
}

void StoreInstrSnapCommand::Undo() {
    // Like the values, what a Snapshot module has stored here meanwhile waits for Redo.
    if (const InstrSnapBank* bank = mInstrument->mBanks[mBank]) mNew = SnapSlotRecord::Of(*bank, mSlot);
    Apply(mOld, true);
}

void StoreInstrSnapCommand::Apply(const SnapSlotRecord& record, bool restoreTempo) {
    TEnsemble& ensemble = *mInstrument->mEnsemble;
    InstrSnapBank* bank = mInstrument->mBanks[mBank];
    if (!bank) return;
    record.PutInto(*bank, mSlot);
    // The instrument's copy of the name would otherwise go on showing the earlier one.
    if (mInstrument->mSelectedBank == mBank && mInstrument->mSelectedSnapshot == mSlot)
        mInstrument->mSnapshotName = record.name;
    // An old record with tempo -1 leaves the tempo as it is.
    if (bank->mTempo && restoreTempo && record.tempo > 0 && ensemble.mTempoBySnapshot) {
        ensemble.mAudioEngine->SetTempo(record.tempo, kGuiContext);
        ensemble.mApp->UpdateToolbar();
    }
    NotifyAll();
}

// Collects from the root downward, whichever instrument the command was made for, because a step
// may reach others in the ensemble too. It has to be made before that step, as this is where the
// earlier state is noted.
TakeAtHandCommand::TakeAtHandCommand(TInstr* instrument) : InstrSnapCommand(instrument, "Take Snap at Hand") {
    Collect(instrument->mEnsemble->mRoot->mpInstr);
}

void TakeAtHandCommand::Collect(TInstr* instrument) {
    const SnapsAtHand now = SnapsAtHand::Of(*instrument);
    const ComparedSounds compared = ComparedSounds::Of(*instrument);
    // before and after start out equal; Prepare fills in the later state.
    mChanges.push_back({instrument, now, now, compared, compared});
    ForEachStorage(*instrument, [this](const ISnapArray& storage) {
        mValues.push_back({storage.owner, storage.CopyCurrent(), {}});
    });
    for (TInstr* child : instrument->mChildInstruments) Collect(child);
}

// Must run once the step has happened and before Do or Undo. It reads the state again and drops
// the instruments and controls that came out the same, so that undoing leaves those alone.
void TakeAtHandCommand::Prepare() {
    for (Change& change : mChanges) {
        change.after = SnapsAtHand::Of(*change.instrument);
        change.comparedAfter = ComparedSounds::Of(*change.instrument);
    }
    std::erase_if(mChanges, [](const Change& change) {
        return change.before == change.after && change.comparedBefore == change.comparedAfter;
    });
    for (Value& value : mValues) value.after = value.parameter->snapStorage->CopyCurrent();
    std::erase_if(mValues, [](const Value& value) { return value.before == value.after; });
}

// What has been turned since then stays.
void TakeAtHandCommand::PutValues(SnapValues Value::*from, SnapValues Value::*to) {
    bool changed = false;
    for (const Value& value : mValues) {
        ISnapArray& storage = *value.parameter->snapStorage;
        int32_t& modified = value.parameter->module->mpInstr->mSnapshotModified;
        // Putting a value back could count as an edit. The flag has just been set by Do or Undo
        // and must come out of this with the same value.
        const ChangeScope keep(modified, int32_t{modified});
        // If the step took a control from 0.3 to 0.7, Undo finds 0.7 and puts 0.3; a control
        // turned to 0.5 meanwhile doesn't match and keeps 0.5.
        if (storage.CopyCurrent() == value.*from) storage.PutCurrent(value.*to, &changed, kGuiContext);
    }
    // One request after the loop serves all the wires whose path changed.
    if (changed) mInstrument->mEnsemble->RequestModuleUpdate();
}

void TakeAtHandCommand::Do() {
    for (Change& change : mChanges) {
        // Noted anew on each run, and before anything is put, so that Undo leads back to the
        // choices made just before a Redo.
        change.before = SnapsAtHand::Of(*change.instrument);
        change.after.PutInto(*change.instrument);
        change.comparedAfter.Replace(change.comparedBefore, *change.instrument);
    }
    PutValues(&Value::before, &Value::after);
}

void TakeAtHandCommand::Undo() {
    for (Change& change : mChanges) {
        // Has to be read before TakeBack changes the instrument.
        const SnapsAtHand now = SnapsAtHand::Of(*change.instrument);
        TakeBack(*change.instrument, change.before, change.after);
        change.after = now;  // Redo gives that back, also what was moved without a step
        change.comparedBefore.Replace(change.comparedAfter, *change.instrument);
    }
    PutValues(&Value::after, &Value::before);
}

RenameSnapCommand::RenameSnapCommand(TInstr* instrument, int32_t bank, int32_t slot, const TStr& name)
    : InstrSnapCommand(instrument, "Rename Snap"), mBank(bank), mSlot(slot), mName(name) {}

void RenameSnapCommand::Do() {
    // After the swap mName holds the earlier name, so running this again restores it.
    if (InstrSnapBank* bank = mInstrument->mBanks[mBank]) std::swap(bank->mNames[mSlot], mName);
    NotifyAll();
}

void ReplaceSnapCommand::Do() {
    InstrSnapBank* bank = mInstrument->mBanks[mBank];
    if (!bank) return;
    // The slot's content is saved before it is overwritten and then becomes the record, which
    // makes a second run the reverse of the first.
    const SnapSlotRecord old = SnapSlotRecord::Of(*bank, mSlot);
    mRecord.PutInto(*bank, mSlot);
    mRecord = old;
    NotifyAll();
}

// The source is read here, so its bank must exist, and later changes to the source slot don't
// reach the copy.
CopyInstrSnapCommand::CopyInstrSnapCommand(TInstr* instrument, int32_t fromBank, int32_t fromSlot, int32_t toBank,
                                           int32_t toSlot)
    : ReplaceSnapCommand(instrument, "Copy Instrument Snap", toBank, toSlot,
                         SnapSlotRecord::Of(*instrument->mBanks[fromBank], fromSlot)) {}

// The name and settings stay: an empty slot keeps its earlier name.
DeleteSnapCommand::DeleteSnapCommand(TInstr* instrument, int32_t bank, int32_t slot)
    : ReplaceSnapCommand(instrument, "Delete Instr Snap", bank, slot,
                         SnapSlotRecord::Of(*instrument->mBanks[bank], slot)) {
    mRecord.used = false;
}

// ---- What the parent's snapshots recall

void ParentRecallsBaseCommand::Do() {
    // Copies all the tables, since a change may touch entries in several of them. The reset clears
    // what an earlier run has left, so a null here means that the instrument had no table.
    for (int32_t bank = 0; bank < kNumSnapBanks; ++bank) {
        mOldTables[bank].reset();
        if (!mInstrument->mParentRecalls[bank]) continue;
        mOldTables[bank] = std::make_unique<Table>();
        std::copy_n(mInstrument->mParentRecalls[bank], kNumSnapshots, mOldTables[bank]->begin());
    }
    // The states on both sides of Change are what TakeBack compares in Undo; with nothing else in
    // between, their difference is the work of this command.
    mBefore = SnapsAtHand::Of(*mInstrument);
    Change();
    mAfter = SnapsAtHand::Of(*mInstrument);
    DropEmptyTables();
}

void ParentRecallsBaseCommand::Undo() {
    for (int32_t bank = 0; bank < kNumSnapBanks; ++bank) {
        // TableFor makes the table again if it was dropped as empty. Where there was none before,
        // one that the change has made is freed.
        if (mOldTables[bank]) {
            std::copy_n(mOldTables[bank]->begin(), kNumSnapshots, TableFor(bank));
        } else {
            delete[] std::exchange(mInstrument->mParentRecalls[bank], nullptr);
        }
    }
    TakeBack(*mInstrument, mBefore, mAfter, mFrom, mTo);
}

int32_t* ParentRecallsBaseCommand::TableFor(int32_t parentBank) {
    // A reference to the instrument's own pointer, so that a new table is stored there at once.
    // The instrument owns it as a plain array, hence the delete[] elsewhere.
    int32_t*& table = mInstrument->mParentRecalls[parentBank];
    if (!table) {
        table = new int32_t[kNumSnapshots];
        // -1 says that the parent's snapshot recalls nothing here.
        std::fill_n(table, kNumSnapshots, -1);
    }
    return table;
}

template <class Operation>
void ParentRecallsBaseCommand::ForEachEntry(const Operation& operation) {
    // The operation gets a reference and can rewrite the entry in place; banks without a table are
    // skipped by the loop's condition.
    for (int32_t* table : mInstrument->mParentRecalls)
        for (int32_t i = 0; table && i < kNumSnapshots; ++i) operation(table[i]);
}

// A table with nothing but empty entries says no more than a missing one, so it is freed.
void ParentRecallsBaseCommand::DropEmptyTables() {
    for (int32_t bank = 0; bank < kNumSnapBanks; ++bank)
        if (mInstrument->mParentRecalls[bank] && mInstrument->HasNoParentRecalls(bank))
            delete[] std::exchange(mInstrument->mParentRecalls[bank], nullptr);
}

ParentRecallsCommand::ParentRecallsCommand(TInstr* child, SnapPlace parents, int32_t code)
    : ParentRecallsBaseCommand(child, "Store ParentRecalls"), mParents(parents), mCode(code) {}

void ParentRecallsCommand::Change() {
    // A table has entries for kNumSnapshots slots only, so other slots are kept out. Storing -1
    // may create a table just for that, which DropEmptyTables then removes again.
    if (IsUserSlot(mParents.slot)) TableFor(mParents.bank)[mParents.slot] = mCode;
}

DeleteParentRecallsCommand::DeleteParentRecallsCommand(TInstr* instrument, int32_t bank, int32_t slot)
    : ParentRecallsBaseCommand(instrument, "Delete ParentRecalls for Snap"), mCode(SnapPlace{bank, slot}.GetCode()) {}

void DeleteParentRecallsCommand::Change() {
    // Several of the parent's snapshots may recall the same place, so the search goes on after a
    // match.
    ForEachEntry([this](int32_t& entry) {
        if (entry == mCode) entry = -1;
    });
}

DeleteParentBankRecallsCommand::DeleteParentBankRecallsCommand(TInstr* instrument, int32_t bank)
    : ParentRecallsBaseCommand(instrument, "Delete ParentRecalls for Bank"), mBank(bank) {}

void DeleteParentBankRecallsCommand::Change() {
    ForEachEntry([this](int32_t& entry) {
        // An entry has to be split into bank and slot first; empty ones give no place and are left
        // out.
        if (const SnapPlace place = SnapPlace::Of(entry); place && place.bank == mBank) entry = -1;
    });
}

CopyParentRecallsCommand::CopyParentRecallsCommand(TInstr* instrument, int32_t fromBank, int32_t fromSlot,
                                                   int32_t toBank, int32_t toSlot)
    : ParentRecallsBaseCommand(instrument, "Copy ParentRecalls for Snap and Bank") {
    // Undo passes these two on to TakeBack, which uses them to return codes that were chosen after
    // the step.
    mFrom = SnapPlace{fromBank, fromSlot}.GetCode();
    mTo = SnapPlace{toBank, toSlot}.GetCode();
}

void CopyParentRecallsCommand::Change() {
    ForEachEntry([this](int32_t& entry) {
        // With mFrom 3 and mTo 7, an entry of 3 becomes 7, while one that was 7 already stays.
        if (entry == mFrom) entry = mTo;
    });
    SnapsAtHand hand = SnapsAtHand::Of(*mInstrument);
    // Here the two places change roles: with 3 and 7, a selected 3 becomes 7 and a source A of 7
    // becomes 3.
    for (int32_t& code : hand.codes) code = code == mFrom ? mTo : code == mTo ? mFrom : code;  // an empty one stays so
    hand.PutInto(*mInstrument);
}

// ---- Banks

void SnapBankCommand::Add() {
    // Without a bank in hand, or with the number taken, nothing happens and the command keeps what
    // it has.
    if (!mBank || mInstrument->mBanks[mNumber]) return;
    // From here on the instrument owns the bank, until Remove takes it back.
    mInstrument->mBanks[mNumber] = mBank.release();
    ++mInstrument->mNumBanks;
    // The two differ only after a Remove that had to clear codes. The bank must be in its place by
    // now, because putting the selection back reads the name from it.
    if (mBefore != mAfter) TakeBack(*mInstrument, mBefore, mAfter);
}

void SnapBankCommand::Remove() {
    InstrSnapBank*& place = mInstrument->mBanks[mNumber];
    // The last bank can't be removed, which also guarantees that the search below finds another
    // one.
    if (!place || mInstrument->mNumBanks < 2) return;
    // The current bank is switched first, so that mCurrentBank never points to a bank the
    // instrument no longer has.
    if (place == mInstrument->mCurrentBank) {
        const auto other =
            std::find_if(std::begin(mInstrument->mBanks), std::end(mInstrument->mBanks),
                         [this](InstrSnapBank* bank) { return bank && bank != mInstrument->mCurrentBank; });
        mInstrument->SelectSnapBank(*other, false, kGuiContext);
    }
    // Noted after the switch, so that taking the codes back doesn't bring in what the switch
    // itself has changed.
    SnapsAtHand hand = mBefore = SnapsAtHand::Of(*mInstrument);
    // Codes that lead into the removed bank become -1, and PutInto then picks a slot in the bank
    // that is current now.
    for (int32_t& code : hand.codes)
        if (const SnapPlace place = SnapPlace::Of(code); place && place.bank == mNumber) code = -1;
    if (hand != mBefore) hand.PutInto(*mInstrument);
    mAfter = SnapsAtHand::Of(*mInstrument);
    // Held only while the pointer and the count change, after the selection work is done. The bank
    // isn't deleted but moves to the command, names and settings included, ready for Add.
    std::lock_guard lock(mInstrument->mEnsemble->mLock);
    mBank.reset(std::exchange(place, nullptr));
    --mInstrument->mNumBanks;
}

CreateSnapBankCommand::CreateSnapBankCommand(TInstr* instrument, int32_t bank)
    : SnapBankCommand(instrument, "Create Snap Bank") {
    mNumber = bank;
    // The bank is made ahead and waits here for Add.
    mBank = std::make_unique<InstrSnapBank>(bank, instrument->mModule->IsEnsembleRoot());
}

DeleteSnapBankCommand::DeleteSnapBankCommand(TInstr* instrument, int32_t bank)
    : SnapBankCommand(instrument, "Delete Snap Bank") {
    // mBank stays empty until Remove fills it, so an Add before that has no effect.
    mNumber = bank;
}

SelectBankCommand::SelectBankCommand(TInstr* instrument, int32_t bank)
    : InstrSnapCommand(instrument, "Select Snap Bank"), mBank(bank) {}

void SelectBankCommand::Do() {
    // With bank 0 current and mBank 2, this selects 2 and keeps 0, and the next run goes the other
    // way. The number must be read before the switch.
    const int32_t old = mInstrument->GetCurrentBankNumber();
    if (InstrSnapBank* bank = mInstrument->mBanks[mBank]) mInstrument->SelectSnapBank(bank, false, kGuiContext);
    mBank = old;
}

SetBankNameCmd::SetBankNameCmd(TInstr* instrument, int32_t bank, const TStr& name)
    : InstrSnapCommand(instrument, "Rename Bank"), mBank(bank), mName(name) {}

void SetBankNameCmd::Do() {
    // The bank's earlier name stays in mName for the next run; if the bank is missing, both remain
    // as they are.
    if (InstrSnapBank* bank = mInstrument->mBanks[mBank]) std::swap(bank->mName, mName);
}
