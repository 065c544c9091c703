#include "model/instruments/InstrVoicesSlave.h"

#include <algorithm>
#include <memory>

#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/instruments/VoiceCommands.h"

// Takes the instrument out of one master's list and puts it into another's; undo gives it its old place.
class InstrVoicesSlave::SetMasterInstrCommand : public BaseCommand {
public:
    SetMasterInstrCommand(InstrVoicesSlave* record, TInstr* master)
        : BaseCommand("Set Voice Slave To"),
          mRecord(record),
          mOther(master),
          mPlace(master ? master->mVoicesSlave->mSlaves.Count() : 0) {}
    void Do() override {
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
        if (mOther) {
            PointerArray<TInstr>& slaves = mOther->mVoicesSlave->mSlaves;
            slaves.InsertAt(mRecord->mpInstr, std::min(mPlace, slaves.Count()));
        }
        mRecord->mpMaster = mOther;
        instrument.mVoiceAllocator.Reset();
        instrument.ReleasePressed(kGuiContext);
        mOther = old;
        mPlace = place;
    }
    void Undo() override { Do(); }

private:
    InstrVoicesSlave* mRecord;
    TInstr* mOther;
    int32_t mPlace;
};

void InstrVoicesSlave::SetMaster(TInstr* master, bool undo) {
    RunCommand(std::make_unique<SetMasterInstrCommand>(this, master),
               undo ? mpInstr->mEnsemble->mCommandManager : nullptr);
}

void InstrVoicesSlave::CopyVoiceSettings() {
    if (mpMaster) TakeOverSettings(*mpMaster);
    for (TInstr* slave : mSlaves) slave->mVoicesSlave->CopyVoiceSettings();
}

void InstrVoicesSlave::TakeOverSettings(const TInstr& master) {
    CommandManager* manager = mpInstr->mEnsemble->mCommandManager;
    const VoiceAllocator& from = master.mVoiceAllocator;
    const VoiceAllocator& to = mpInstr->mVoiceAllocator;
    if (from.mNumVoices != to.mNumVoices) {
        auto* command = new SetNumVoicesUndoCmd(mpInstr, to.mNumVoices, from.mNumVoices);
        command->mUpdateFlags |= BaseCommand::kUpdateModules;
        manager->Execute(command);
        mpInstr->mModule->ApplyVoiceCount(true);
    }
    if (from.mNumUnison != to.mNumUnison)
        manager->Execute(new SetNumUnisonUndoCmd(mpInstr, to.mNumUnison, from.mNumUnison));
    if (from.mMinUnison != to.mMinUnison)
        manager->Execute(new SetMinUnisonUndoCmd(mpInstr, to.mMinUnison, from.mMinUnison));
    if (master.mLockVoices != mpInstr->mLockVoices)
        manager->Execute(new SetLockVoicesCmd(mpInstr, mpInstr->mLockVoices, master.mLockVoices));
    if (mpInstr->mModule->mFlags & TSModul::kVoiceReduction)  // voices go with the master's
        manager->Execute(new SetAutoVoiceReductionCmd(mpInstr->mModule, false));
    if (from.mAssignMode != to.mAssignMode)
        manager->Execute(new SetVoiceAssignCmd(mpInstr, to.mAssignMode, from.mAssignMode));
    if (master.mReceiveChannel != mpInstr->mReceiveChannel)
        manager->Execute(new SetReceiveChannelCmd(mpInstr, mpInstr->mReceiveChannel + 1, master.mReceiveChannel + 1));
    if (master.mMidiInActive != mpInstr->mMidiInActive)
        manager->Execute(new SetMidiInActiveCmd(mpInstr, mpInstr->mMidiInActive, master.mMidiInActive));
    if (master.mSustainCtrl != mpInstr->mSustainCtrl)
        manager->Execute(new SetSustainCtrlCmd(mpInstr, mpInstr->mSustainCtrl, master.mSustainCtrl));
    if (master.mHoldCtrl != mpInstr->mHoldCtrl)
        manager->Execute(new SetHoldCtrlCmd(mpInstr, mpInstr->mHoldCtrl, master.mHoldCtrl));
    if (master.mLowerNoteLimit != mpInstr->mLowerNoteLimit)
        manager->Execute(new SetLowerNoteLimitCmd(mpInstr, mpInstr->mLowerNoteLimit, master.mLowerNoteLimit));
    if (master.mUpperNoteLimit != mpInstr->mUpperNoteLimit)
        manager->Execute(new SetUpperNoteLimitCmd(mpInstr, mpInstr->mUpperNoteLimit, master.mUpperNoteLimit));
}

bool IsMasterOf(const TInstr* master, const TInstr* instrument) {
    for (const TInstr* above = instrument->mVoicesSlave->mpMaster; above; above = above->mVoicesSlave->mpMaster)
        if (above == master) return true;
    return false;
}

void DetachVoiceSlaves(TInstr* instrument, bool undo) {
    InstrVoicesSlave& record = *instrument->mVoicesSlave;
    if (record.mpMaster) record.SetMaster(nullptr, undo);
    while (record.mSlaves.Count() > 0) record.mSlaves[0]->mVoicesSlave->SetMaster(nullptr, undo);
}

void SyncVoiceCounts(TInstr* instrument, bool undo) {
    const InstrVoicesSlave& record = *instrument->mVoicesSlave;
    if (record.mpMaster && record.mpMaster->GetVoices() != instrument->GetVoices()) {
        instrument->SetVoices(record.mpMaster->GetVoices());
        instrument->SetUnisonVoices(-1, kGuiContext);
        instrument->SetMinUnisonVoices(-1, kGuiContext);
        instrument->mModule->ApplyVoiceCount(undo);
    }
    for (TInstr* slave : record.mSlaves) SyncVoiceCounts(slave, undo);
}

void SyncVoiceCountsTree(TSModul* module, bool undo) {
    if (module->mType == ModuleType::kInstrument) SyncVoiceCounts(module->mpInstr, undo);
    for (int32_t i = 0; i < module->mNumChildren; ++i) SyncVoiceCountsTree(module->mppChild[i], undo);
}

// Links the instruments of a tree that was read to the masters that their records name. A damaged file may name
// anything: only another instrument will do, and only one that doesn't follow this one already.
void ResolveVoiceMasters(TSModul* module, bool undo) {
    if (module->mType == ModuleType::kInstrument) {
        TInstr* instrument = module->mpInstr;
        TSModul* root = module->mpEnsemble->mRoot;
        TSModul* master = nullptr;
        if (instrument->mMasterId == kRootAsMaster)
            master = root;
        else if (instrument->mMasterId)
            master = root->FindById(instrument->mMasterId, TSModul::kInstruments);
        else if (instrument->mMasterSerial)
            master = root->FindBySaveNumber(instrument->mMasterSerial);
        instrument->mMasterId = instrument->mMasterSerial = 0;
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
        if (note >= 0) note = VoiceAllocator::kNeverPlayed - note;
        slave->mVoicesSlave->MarkSlaveVoiceReleased(voice);
    }
}

// ---- Deliveries: a slave serves its own modules, then its slaves.

void InstrVoicesSlave::StartVoice(int32_t voice, float velocity, EventContext ctx) {
    for (TInstr* slave : mSlaves) slave->StartVoice(voice, velocity, ctx);
}
void InstrVoicesSlave::StopVoice(int32_t voice, float velocity, EventContext ctx) {
    for (TInstr* slave : mSlaves) slave->StopVoice(voice, velocity, ctx);
}
void InstrVoicesSlave::ReleasePressed(EventContext ctx) {
    for (TInstr* slave : mSlaves) slave->ReleasePressed(ctx);
}
void InstrVoicesSlave::DispatchPitchBend(float value, EventContext ctx) {
    for (TInstr* slave : mSlaves) slave->DispatchPitchBend(value, ctx);
}
void InstrVoicesSlave::DispatchChannelPressure(float value, EventContext ctx) {
    for (TInstr* slave : mSlaves) slave->DispatchChannelPressure(value, ctx);
}
void InstrVoicesSlave::DispatchProgramChange(int32_t program, EventContext ctx) {
    for (TInstr* slave : mSlaves) slave->DispatchProgramChange(program, ctx);
}
void InstrVoicesSlave::DispatchController(int32_t cc, float value, EventContext ctx) {
    for (TInstr* slave : mSlaves) slave->DispatchController(cc, value, ctx);
}
void InstrVoicesSlave::DispatchPolyPressure(int32_t note, float value, EventContext ctx) {
    for (TInstr* slave : mSlaves) slave->DispatchPolyPressure(note, value, ctx);
}
void InstrVoicesSlave::HandleInstrumentController(int32_t cc, int32_t value, EventContext ctx) {
    for (TInstr* slave : mSlaves) slave->HandleInstrumentController(cc, value, ctx);
}
void InstrVoicesSlave::SendToChannelMessageModules(int32_t kind, int32_t channel, int32_t d1, float value,
                                                   EventContext ctx) {
    for (TInstr* slave : mSlaves) slave->SendToChannelMessageModules(kind, channel, d1, value, ctx);
}
