/*
 * Notes which modules in a tree are on, then switches the outermost one. Undo walks the tree again
 * and touches only modules whose state differs from the note. Solo keeps just the former solo
 * module, and a port gets the opposite state back.
 */
#include "model/graph/MuteCommands.h"

#include "model/graph/Port.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

TreeSwitchCmd::TreeSwitchCmd(const char* label, TSModul* module, bool on) : ModuleSwitchCmd(label, module, on) {
    mUpdateFlags |= kUpdateModules;
}

void TreeSwitchCmd::Do() {
    mWereOn.clear();
    Remember(*mModule);
    Apply(mOn);
}

void TreeSwitchCmd::Remember(const TSModul& module) {
    if (IsOn(module)) mWereOn.insert(&module);
    for (int32_t i = 0; i < module.mNumChildren; ++i) Remember(*module.mppChild[i]);
}

// From the outside in, since switching a module takes its content along.
void TreeSwitchCmd::Restore(TSModul& module) {
    const bool wasOn = mWereOn.contains(&module);
    // Say Mute was applied to an unmuted module that holds a muted one: undo unmutes the outer
    // one, which takes the inner one along, and then mutes the inner one again.
    if (IsOn(module) != wasOn) SwitchTree(module, wasOn);
    for (int32_t i = 0; i < module.mNumChildren; ++i) Restore(*module.mppChild[i]);
}

bool SetMuteCmd::IsOn(const TSModul& module) const { return module.mStateBits & TSModul::kMuted; }
void SetMuteCmd::SwitchTree(TSModul& module, bool on) {
    if (on) module.mpEnsemble->mSentNotes.EndAllIn(module, kGuiContext);
    module.SetMute(on);
}

bool SetMonoCmd::IsOn(const TSModul& module) const { return module.IsForcedMono(); }
void SetMonoCmd::SwitchTree(TSModul& module, bool on) { on ? module.SetMono() : module.ClearMono(); }

void SetSoloCmd::Apply(bool on) { mModule->SetSolo(on); }

void SetSoloCmd::Do() {
    // Has to come before Apply, which changes who is solo.
    mFormer = FindSoloInstrument(mModule->mpEnsemble->mRoot);
    Apply(mOn);
}

void SetSoloCmd::Undo() {
    if (mFormer)
        mFormer->SetSolo(true);
    else
        Apply(false);
}

void MutePortCmd::Apply(bool mute) { mute ? mPort->Mute() : mPort->Unmute(); }
