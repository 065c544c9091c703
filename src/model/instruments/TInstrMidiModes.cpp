/*
 * Switches a MIDI option for an instrument and its controls in one go, and teaches selected
 * controls to follow a MIDI message. The switches share one template, which turns the differences
 * it finds into commands and runs them as a group. Learning does not go through the command
 * manager: it writes straight into the controls and has the application refresh their properties.
 * Both work on a copy of mControls, since the calls they make can change that list.
 */
#include <string>
#include <vector>

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/MidiModeCommands.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"

// ---- One setting for all controls, as one step

template <class InstrCommand, class ControlCommand, class IsOn>
void TInstr::SetForAllControls(const char* label, int32_t own, bool on, bool alsoOwn, const IsOn& isOn) {
    CommandManager& manager = *mEnsemble->mCommandManager;
    RunGroup(manager, std::string(on ? "All " : "None ") + label, [&] {
        // own is both compared and handed to the command as the old value, so it must be the
        // instrument's present setting.
        if (alsoOwn && own != on) manager.Execute(new InstrCommand(this, own, on));
        const std::vector<TSModul*> controls(mControls.begin(), mControls.end());  // listeners come and go meanwhile
        for (TSModul* control : controls)
            if (control->mpParamX && isOn(*control) != on) manager.Execute(new ControlCommand(control, on));
    });
}

void TInstr::SetIncrementalAll(bool on) {
    SetForAllControls<SetIncrementalCmdInstr, SetIncrementalCmd>(
        "Incremental", mIncremental, on, true,
        [](const TSModul& m) { return (m.mFlags & TSModul::kIncremental) != 0; });
}

void TInstr::SetPanelToMidiAll(bool on) {
    SetForAllControls<SetPanelToMidiCmdInstr, SetPanelToMidiCmd>(
        "Panel to Midi", mPanelToMidi, on, true,
        [](const TSModul& m) { return (m.mOptionBits & TSModul::kPanelToMidi) != 0; });
}

void TInstr::SetRemoteToMidiAll(bool on) {
    SetForAllControls<SetRemoteToMidiCmdInstr, SetRemoteToMidiCmd>(
        "Remote to Midi", mRemoteToMidi, on, true,
        [](const TSModul& m) { return (m.mFlags & TSModul::kRemoteToMidi) != 0; });
}

void TInstr::SetSoftTakeoverAll(bool on) {
    SetForAllControls<SetSoftTakeoverCmdInstr, SetSoftTakeoverCmd>(
        "SoftTakeover", mSoftTakeover, on, true, [](const TSModul& m) { return m.GetSoftTakeover() != 0; });
}

// An instrument whose voices slave has a master keeps its own setting; then only its controls are
// switched.
void TInstr::SetMidiInActiveAll(bool on) {
    SetForAllControls<SetMidiInActiveCmd, SetRemoteCmd>(
        "Midi In Active", mMidiInActive, on, !mVoicesSlave->mpMaster,
        [](const TSModul& m) { return (m.mStateBits & TSModul::kRemote) != 0; });
}

// ---- MIDI learn: every selected control gets the message, whoever had it before loses it.

bool TInstr::Learn(int32_t remoteType, int32_t number, bool incremental) {
    const std::vector<TSModul*> controls(mControls.begin(), mControls.end());  // learning changes the list's order
    bool learned = false;
    for (auto it = controls.rbegin(); it != controls.rend(); ++it) {
        TSModul* control = *it;
        if (!control->mSelected || !control->mpCtrlData) continue;
        // Only buttons can learn notes: with no button selected, LearnNote changes nothing and
        // returns false.
        if (remoteType == TSModul::kNoteRemote && control->mType != ModuleType::kButton) continue;
        control->SetMidiRemote(true);
        if (!(control->mStateBits & TSModul::kRemote)) continue;  // too many listen already
        control->SetRemoteType(remoteType);
        control->SetNoteNumber(number);
        control->SetRelativeRemote(incremental);
        mEnsemble->mApp->RefreshProperties(control);
        learned = true;
    }
    // Stops before the second pass, which would otherwise take the message from its owner with no
    // control to follow it instead.
    if (!learned) return false;
    for (TSModul* control : controls) {
        // Type and number must both match: if a selected control learns controller 7, an
        // unselected one on controller 7 is switched off, while one on note 7 stays.
        const bool hadIt = control->mpCtrlData && !control->mSelected && (control->mStateBits & TSModul::kRemote) &&
                           control->GetRemoteType() == remoteType && control->GetNoteNumber() == number;
        if (!hadIt) continue;
        control->SetMidiRemote(false);
        mEnsemble->mApp->RefreshProperties(control);
    }
    return true;
}

// The arguments come in another order than in Learn; bool and int32_t convert into each other
// silently, so a swap would still compile.
bool TInstr::LearnController(bool incremental, int32_t cc) {
    return Learn(TSModul::kControllerRemote, cc, incremental);
}
bool TInstr::LearnPolyPressure(int32_t note) { return Learn(TSModul::kPressureRemote, note, false); }
bool TInstr::LearnNote(int32_t note) { return Learn(TSModul::kNoteRemote, note, false); }
