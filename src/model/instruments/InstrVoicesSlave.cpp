/*
 * Links an instrument to a master on whose voices it plays, and keeps the two in step. A link has
 * two sides, the slave's mpMaster and the master's mSlaves, and the command's Exchange changes
 * both together. Voice events then run down the tree of slaves by recursion, so the links must
 * never form a loop: ResolveVoiceMasters tests for that with IsMasterOf, while SetMaster leaves
 * the test to its caller.
 */
#include "model/instruments/InstrVoicesSlave.h"

#include <algorithm>
#include <iterator>
#include <memory>

#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"

namespace {

// What a voice slave has from its master. The number of voices limits those that follow it.
struct VoiceSetting {
    int32_t (*get)(const TInstr&);
    void (*set)(TInstr&, int32_t, EventContext);
};

// Copying and undoing go through this table from the top, so the number of voices has to stay
// first: a unison of 4 set while the slave still had 2 voices could be cut down.
constexpr VoiceSetting kVoiceSettings[] = {
    {[](const TInstr& i) { return i.GetVoices(); }, [](TInstr& i, int32_t n, EventContext) { i.SetVoices(n); }},
    {[](const TInstr& i) { return i.mVoiceAllocator.mNumUnison; },
     [](TInstr& i, int32_t n, EventContext ctx) { i.SetUnisonVoices(n, ctx); }},
    {[](const TInstr& i) { return i.mVoiceAllocator.mMinUnison; },
     [](TInstr& i, int32_t n, EventContext ctx) { i.SetMinUnisonVoices(n, ctx); }},
    {[](const TInstr& i) { return i.mVoiceAllocator.mAssignMode; },
     [](TInstr& i, int32_t mode, EventContext) { i.SetAssignMode(mode); }},
    {[](const TInstr& i) { return i.mLockVoices; }, [](TInstr& i, int32_t on, EventContext) { i.SetLockVoices(on); }},
    {[](const TInstr& i) { return i.mReceiveChannel + 1; },
     [](TInstr& i, int32_t channel, EventContext ctx) { i.SetReceiveChannel(channel, ctx); }},
    {[](const TInstr& i) { return i.mMidiInActive; },
     [](TInstr& i, int32_t on, EventContext) { i.SetMidiInActive(on); }},
    {[](const TInstr& i) { return i.mSustainCtrl; },
     [](TInstr& i, int32_t cc, EventContext ctx) { i.SetSustainController(cc, ctx); }},
    {[](const TInstr& i) { return i.mHoldCtrl; },
     [](TInstr& i, int32_t cc, EventContext ctx) { i.SetHoldController(cc, ctx); }},
    {[](const TInstr& i) { return i.mLowerNoteLimit; },
     [](TInstr& i, int32_t note, EventContext ctx) { i.SetLowerNoteLimit(note, ctx); }},
    {[](const TInstr& i) { return i.mUpperNoteLimit; },
     [](TInstr& i, int32_t note, EventContext ctx) { i.SetUpperNoteLimit(note, ctx); }},
};

}  // namespace

// Takes the instrument out of one master's list and puts it into another's, whose voices it has from then on. Undo
// gives it its old place, and its own voices.
class InstrVoicesSlave::SetMasterInstrCommand : public BaseCommand {
public:
    // A new slave goes to the end of the master's list: with 3 slaves there, mPlace is 3.
    SetMasterInstrCommand(InstrVoicesSlave* record, TInstr* master)
        : BaseCommand("Set Voice Slave To", kUpdateProperties | kUpdateModules),
          mRecord(record),
          mOther(master),
          mPlace(master ? master->mVoicesSlave->mSlaves.Count() : 0) {}
    void Do() override {
        const TInstr& instrument = *mRecord->mpInstr;
        // Taken before Exchange, which overwrites the settings with the master's, and anew at each
        // redo, as they may have changed since the undo.
        mOwnReduction = instrument.mModule->mFlags & TSModul::kVoiceReduction;
        for (size_t i = 0; i < std::size(kVoiceSettings); ++i) mOwn[i] = kVoiceSettings[i].get(instrument);
        Exchange();
        if (mRecord->mpMaster) instrument.mModule->SetAutoVoiceReduction(false);  // voices go with the master's
    }
    void Undo() override {
        Exchange();
        TInstr& instrument = *mRecord->mpInstr;
        instrument.mModule->SetAutoVoiceReduction(mOwnReduction);
        // Exchange has already copied the settings of a master that is back, so the stored ones
        // are set only when the instrument stands alone again.
        if (mRecord->mpMaster) return;
        for (size_t i = 0; i < std::size(kVoiceSettings); ++i) kVoiceSettings[i].set(instrument, mOwn[i], kGuiContext);
    }

private:
    // Swaps the current master and place with mOther and mPlace, so the same call does and undoes.
    // From place 1 at A to B with 2 slaves: it leaves A, goes in at 2, and mOther and mPlace
    // become A and 1, which the next call puts back.
    void Exchange() {
        TInstr& instrument = *mRecord->mpInstr;
        const EnsembleLock lock(*instrument.mEnsemble, kGuiContext);
        instrument.EndAllNotes(kGuiContext);  // no key that is down now would reach them any more
        TInstr* const old = mRecord->mpMaster;
        int32_t place = 0;
        if (old) {
            PointerArray<TInstr>& slaves = old->mVoicesSlave->mSlaves;
            place = slaves.Find(mRecord->mpInstr);
            slaves.RemoveAt(place);
        }
        mRecord->mpMaster = mOther;
        if (mOther) {
            PointerArray<TInstr>& slaves = mOther->mVoicesSlave->mSlaves;
            // The list may be shorter now than when the place was noted.
            slaves.InsertAt(mRecord->mpInstr, std::min(mPlace, slaves.Count()));
        }
        instrument.mVoiceAllocator.Reset();
        instrument.ReleasePressed(kGuiContext);
        // Works only after the insertion, since it goes through mSlaves.
        if (mOther) mOther->mVoicesSlave->CopyVoiceSettings(kGuiContext);
        mOther = old;
        mPlace = place;
    }

    InstrVoicesSlave* mRecord;
    TInstr* mOther;
    int32_t mPlace;
    int32_t mOwn[std::size(kVoiceSettings)] = {};
    bool mOwnReduction = false;
};

void InstrVoicesSlave::SetMaster(TInstr* master, bool undo) {
    RunCommand(std::make_unique<SetMasterInstrCommand>(this, master),
               undo ? mpInstr->mEnsemble->mCommandManager : nullptr);
}

// Only values that differ are set. A setter passes its change on to the slave's own slaves, so
// equal values end the descent.
void InstrVoicesSlave::CopyVoiceSettings(EventContext ctx) {
    for (TInstr* slave : mSlaves)
        for (const VoiceSetting& setting : kVoiceSettings)
            if (const int32_t value = setting.get(*mpInstr); value != setting.get(*slave))
                setting.set(*slave, value, ctx);
}

bool IsMasterOf(const TInstr* master, const TInstr* instrument) {
    for (const TInstr* above = instrument->mVoicesSlave->mpMaster; above; above = above->mVoicesSlave->mpMaster)
        if (above == master) return true;
    return false;
}

void DetachVoiceSlaves(TInstr* instrument, bool undo) {
    InstrVoicesSlave& record = *instrument->mVoicesSlave;
    // Each SetMaster takes its slave out of mSlaves at once, so the loop takes the first until
    // none is left; an index that counted up would skip every other one.
    if (record.mpMaster) record.SetMaster(nullptr, undo);
    while (record.mSlaves.Count() > 0) record.mSlaves[0]->mVoicesSlave->SetMaster(nullptr, undo);
}

// Links the instruments of a tree that was read to the masters that their records name. A damaged file may name
// anything: only another instrument will do, and only one that doesn't follow this one already.
void ResolveVoiceMasters(TSModul* module, bool undo) {
    if (module->mType == ModuleType::kInstrument) {
        TInstr* instrument = module->mpInstr;
        // The search starts at the ensemble's root, so a master may lie outside the tree that was
        // read.
        TSModul* root = module->mpEnsemble->mRoot;
        TSModul* master = nullptr;
        if (instrument->mMasterId == kRootAsMaster)
            master = root;
        else if (instrument->mMasterId)
            master = root->FindById(instrument->mMasterId, TSModul::kInstruments);
        else if (instrument->mMasterSerial)
            master = root->FindBySaveNumber(instrument->mMasterSerial);
        instrument->mMasterId = instrument->mMasterSerial = 0;
        // If A names B and B names A, the first to be visited gets its link. At the second,
        // IsMasterOf finds it above its would-be master, and the loop isn't closed.
        if (master && master->mType == ModuleType::kInstrument && master != module && master->mpInstr != instrument &&
            !IsMasterOf(instrument, master->mpInstr)) {
            instrument->mVoicesSlave->SetMaster(master->mpInstr, undo);
        }
    }
    for (int32_t i = 0; i < module->mNumChildren; ++i) ResolveVoiceMasters(module->mppChild[i], undo);
}

// ---- The master's voices, in every slave. Each applies its own transposition to the note that was played.

void InstrVoicesSlave::ClearSlaveVoice(int32_t voice) {
    for (TInstr* slave : mSlaves) {
        slave->mVoiceAllocator.mNote[voice] = VoiceAllocator::kNeverPlayed;
        slave->mVoicesSlave->ClearSlaveVoice(voice);
    }
}

// The note goes down untransposed: with 60 played, a slave that adds 12 stores 72, and its own
// slave that takes off 5 stores 55, not 67.
void InstrVoicesSlave::StartSlaveVoice(int32_t voice, int32_t note, int32_t unison, bool transpose) {
    for (TInstr* slave : mSlaves) {
        slave->mVoiceAllocator.mNote[voice] = slave->TransposeNote(note, transpose);
        slave->mVoiceAllocator.mUnison[voice] = unison;
        slave->mVoicesSlave->StartSlaveVoice(voice, note, unison, transpose);
    }
}

void InstrVoicesSlave::MarkSlaveVoiceReleased(int32_t voice) {
    for (TInstr* slave : mSlaves) {
        int32_t& note = slave->mVoiceAllocator.mNote[voice];
        // 60 becomes kNeverPlayed - 60, from which the same subtraction gives 60 back. Entries
        // below 0 are left as they are.
        if (note >= 0) note = VoiceAllocator::kNeverPlayed - note;
        slave->mVoicesSlave->MarkSlaveVoiceReleased(voice);
    }
}
