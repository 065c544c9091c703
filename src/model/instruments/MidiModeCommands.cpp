/*
 * Carries out the MIDI mode commands: those for an instrument write its field directly, those for
 * a module go through the module's setter. Do and Undo of a module switch both end in its Apply,
 * with opposite values.
 */
#include "model/instruments/MidiModeCommands.h"

#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"

void SetIncrementalCmdInstr::Apply(int32_t value) { mInstrument->mIncremental = value; }
void SetPanelToMidiCmdInstr::Apply(int32_t value) { mInstrument->mPanelToMidi = value; }
void SetRemoteToMidiCmdInstr::Apply(int32_t value) { mInstrument->mRemoteToMidi = value; }
void SetSoftTakeoverCmdInstr::Apply(int32_t value) { mInstrument->mSoftTakeover = value; }

void SetIncrementalCmd::Apply(bool on) { mModule->SetRelativeRemote(on); }
void SetPanelToMidiCmd::Apply(bool on) { mModule->SetPanelToMidi(on); }
void SetRemoteToMidiCmd::Apply(bool on) { mModule->SetRemoteToMidi(on); }
void SetSoftTakeoverCmd::Apply(bool on) { mModule->SetSoftTakeover(on); }
void SetRemoteCmd::Apply(bool on) { mModule->SetMidiRemote(on); }
