/*
 * Ties the instrument commands to the setters they call. Do and Undo of the setting commands both
 * end in Apply, with the new or the old value, so an Apply only sets what it is given. Undoing a
 * change of voice or unison number also brings back the unison settings.
 */
#include "model/instruments/VoiceCommands.h"

#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"

// Notes the unison settings as they are now, so the command must be made before the change.
VoiceCountCmd::VoiceCountCmd(std::string name, TInstr* instrument, int32_t oldValue, int32_t newValue)
    : InstrSettingCmd(std::move(name), instrument, oldValue, newValue),
      mUnison(instrument->mVoiceAllocator.mNumUnison),
      mMinUnison(instrument->mVoiceAllocator.mMinUnison) {}

void VoiceCountCmd::Undo() {
    // The voice count comes back first, since unison is limited to the voices there are: if 8
    // voices with unison 4 and minimum 3 were cut to 2, undo sets 8, then 4, then 3.
    Apply(mOldValue);
    mInstrument->SetUnisonVoices(mUnison, kGuiContext);
    mInstrument->SetMinUnisonVoices(mMinUnison, kGuiContext);
}

void SetNumVoicesUndoCmd::Apply(int32_t value) { mInstrument->SetVoices(value); }
void SetNumUnisonUndoCmd::Apply(int32_t value) { mInstrument->SetUnisonVoices(value, kGuiContext); }
void SetMinUnisonUndoCmd::Apply(int32_t value) { mInstrument->SetMinUnisonVoices(value, kGuiContext); }
void SetLockVoicesCmd::Apply(int32_t value) { mInstrument->SetLockVoices(value); }
void SetVoiceAssignCmd::Apply(int32_t value) { mInstrument->SetAssignMode(value); }
void SetReceiveChannelCmd::Apply(int32_t value) { mInstrument->SetReceiveChannel(value, kGuiContext); }
void SetSendChannelCmd::Apply(int32_t value) { mInstrument->SetSendChannel(value, kGuiContext); }
void SetMidiInActiveCmd::Apply(int32_t value) { mInstrument->SetMidiInActive(value); }
void SetMidiOutActiveCmd::Apply(int32_t value) { mInstrument->mMidiOutActive = value; }
void SetSustainCtrlCmd::Apply(int32_t value) { mInstrument->SetSustainController(value, kGuiContext); }
void SetHoldCtrlCmd::Apply(int32_t value) { mInstrument->SetHoldController(value, kGuiContext); }
void SetLowerNoteLimitCmd::Apply(int32_t value) { mInstrument->SetLowerNoteLimit(value, kGuiContext); }
void SetUpperNoteLimitCmd::Apply(int32_t value) { mInstrument->SetUpperNoteLimit(value, kGuiContext); }

SetAutoVoiceReductionCmd::SetAutoVoiceReductionCmd(TSModul* module, bool on)
    : BaseCommand(std::string("Automatic Voice Reduction ") + (on ? "on" : "off")), mModule(module), mOn(on) {}

void SetAutoVoiceReductionCmd::Do() { mModule->SetAutoVoiceReduction(mOn); }
// Undo flips the value and knows no former one, so the command fits only where the setting really
// changes.
void SetAutoVoiceReductionCmd::Undo() { mModule->SetAutoVoiceReduction(!mOn); }
