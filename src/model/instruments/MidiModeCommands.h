#pragma once

#include <string>

#include "model/instruments/VoiceCommands.h"

// How the controls of an instrument listen and answer to MIDI: one command for the instrument's own setting, one for
// each control that had another.

INSTR_SETTING_CMD(SetIncrementalCmdInstr, "Incremental");
INSTR_SETTING_CMD(SetPanelToMidiCmdInstr, "Panel to Midi");
INSTR_SETTING_CMD(SetRemoteToMidiCmdInstr, "Remote to Midi");
INSTR_SETTING_CMD(SetSoftTakeoverCmdInstr, "SoftTakeover");

// Switches something of a module that was the other way before.
class ModuleSwitchCmd : public BaseCommand {
public:
    ModuleSwitchCmd(const char* label, TSModul* module, bool on)
        : BaseCommand(std::string(label) + (on ? " on" : " off")), mModule(module), mOn(on) {}
    void Do() override { Apply(mOn); }
    void Undo() override { Apply(!mOn); }

protected:
    virtual void Apply(bool on) = 0;

    TSModul* mModule;
    bool mOn;
};

#define MODULE_SWITCH_CMD(Class, label)                                         \
    class Class : public ModuleSwitchCmd {                                      \
    public:                                                                     \
        Class(TSModul* module, bool on) : ModuleSwitchCmd(label, module, on) {} \
                                                                                \
    protected:                                                                  \
        void Apply(bool on) override;                                           \
    }

MODULE_SWITCH_CMD(SetIncrementalCmd, "Incremental");
MODULE_SWITCH_CMD(SetPanelToMidiCmd, "Panel to Midi");
MODULE_SWITCH_CMD(SetRemoteToMidiCmd, "Remote to Midi");
MODULE_SWITCH_CMD(SetSoftTakeoverCmd, "SoftTakeover");
MODULE_SWITCH_CMD(SetRemoteCmd, "Remote");
