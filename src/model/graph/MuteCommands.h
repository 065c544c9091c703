/*
 * Undoable switches for mute, mono, solo and the muting of a single port. The tree class fixes the
 * steps of noting, switching and restoring, while its subclasses supply only how a state is read
 * and set. Solo goes its own way, since the module to give it back to may lie outside the one
 * switched.
 */
#pragma once

#include <string>
#include <unordered_set>

#include "model/instruments/MidiModeCommands.h"

// Switches something of a module and of all that lies inside it. Undo gives each of them the state it had.
class TreeSwitchCmd : public ModuleSwitchCmd {
public:
    TreeSwitchCmd(const char* label, TSModul* module, bool on);
    void Do() override;
    void Undo() override { Restore(*mModule); }

protected:
    // Must report the very state that SwitchTree sets, since Restore compares it with the noted
    // one.
    virtual bool IsOn(const TSModul& module) const = 0;
    // Has to reach the content too, as Apply calls it for the outermost module alone.
    virtual void SwitchTree(TSModul& module, bool on) = 0;

private:
    void Apply(bool on) override { SwitchTree(*mModule, on); }
    void Remember(const TSModul& module);
    void Restore(TSModul& module);

    // Filled anew by each Do, so a redo notes the state it finds. A module missing here was off.
    std::unordered_set<const TSModul*> mWereOn;
};

class SetMuteCmd : public TreeSwitchCmd {
public:
    SetMuteCmd(TSModul* module, bool mute) : TreeSwitchCmd("Mute", module, mute) {}

protected:
    bool IsOn(const TSModul& module) const override;
    void SwitchTree(TSModul& module, bool on) override;
};

class SetMonoCmd : public TreeSwitchCmd {
public:
    SetMonoCmd(TSModul* module, bool mono) : TreeSwitchCmd("Mono", module, mono) {}

protected:
    bool IsOn(const TSModul& module) const override;
    void SwitchTree(TSModul& module, bool on) override;
};

// One instrument at a time plays solo: undo gives it back to the one before.
class SetSoloCmd : public ModuleSwitchCmd {
public:
    SetSoloCmd(TSModul* module, bool solo) : ModuleSwitchCmd("Solo", module, solo) {
        mUpdateFlags |= kUpdateModules;
        mIsStored = false;
    }
    void Do() override;
    void Undo() override;

private:
    void Apply(bool on) override;

    // Found by Do. If it is null, Undo just switches the solo of mModule off.
    TSModul* mFormer = nullptr;
};

class MutePortCmd : public BaseCommand {
public:
    MutePortCmd(Port* port, bool mute, const std::string& label)
        : BaseCommand(label + (mute ? " on" : " off"), kUpdateProperties | kUpdateModules), mPort(port), mMute(mute) {}
    void Do() override { Apply(mMute); }
    // The former state isn't kept but taken to be the opposite of mMute, so the command belongs to
    // a port whose state really changes.
    void Undo() override { Apply(!mMute); }

private:
    void Apply(bool mute);

    Port* mPort;
    bool mMute;
};
