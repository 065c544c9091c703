/*
 * Declares undoable commands for the settings of an instrument and for the voice reduction of a
 * module. For a setting, the caller hands in the old and the new value; the base class passes one
 * of them to Apply, where the derived class sets it. Commands whose change can lower the unison
 * settings keep copies of these as well.
 */
#pragma once

#include <string>

#include "model/instruments/BaseCommand.h"

// Changes one number of an instrument, and back.
class InstrSettingCmd : public BaseCommand {
public:
    // Nothing here compares oldValue with the instrument, so a wrong one would be set on undo.
    InstrSettingCmd(std::string name, TInstr* instrument, int32_t oldValue, int32_t newValue)
        : BaseCommand(std::move(name)), mInstrument(instrument), mOldValue(oldValue), mNewValue(newValue) {}
    void Do() override { Apply(mNewValue); }
    void Undo() override { Apply(mOldValue); }

protected:
    virtual void Apply(int32_t value) = 0;

    // Not deleted here; the instrument must still exist at each Do and Undo.
    TInstr* mInstrument;
    int32_t mOldValue, mNewValue;
};

// Declares Apply without defining it: a new setting needs its line below and an Apply in
// VoiceCommands.cpp, or it will not link.
#define INSTR_SETTING_CMD(Class, title)                                 \
    class Class : public InstrSettingCmd {                              \
    public:                                                             \
        Class(TInstr* instrument, int32_t oldValue, int32_t newValue)   \
            : InstrSettingCmd(title, instrument, oldValue, newValue) {} \
                                                                        \
    protected:                                                          \
        void Apply(int32_t value) override;                             \
    }

// Fewer voices can lower the unison settings; undo brings these back too.
class VoiceCountCmd : public InstrSettingCmd {
public:
    VoiceCountCmd(std::string name, TInstr* instrument, int32_t oldValue, int32_t newValue);
    void Undo() override;

private:
    int32_t mUnison, mMinUnison;
};

class SetNumVoicesUndoCmd : public VoiceCountCmd {
public:
    SetNumVoicesUndoCmd(TInstr* instrument, int32_t oldValue, int32_t newValue)
        : VoiceCountCmd("Voice Number", instrument, oldValue, newValue) {
        // Added to the flags the base may have set, not put in their place.
        mUpdateFlags |= kUpdateModules;
    }

protected:
    void Apply(int32_t value) override;
};

// A lower unison number can pull the minimum down with it, hence the base that restores both.
class SetNumUnisonUndoCmd : public VoiceCountCmd {
public:
    SetNumUnisonUndoCmd(TInstr* instrument, int32_t oldValue, int32_t newValue)
        : VoiceCountCmd("Unison Voice Number", instrument, oldValue, newValue) {}

protected:
    void Apply(int32_t value) override;
};

INSTR_SETTING_CMD(SetMinUnisonUndoCmd, "Min Unison Voice Number");
INSTR_SETTING_CMD(SetLockVoicesCmd, "Lock Voices");
INSTR_SETTING_CMD(SetVoiceAssignCmd, "Voice Assign Mode");
INSTR_SETTING_CMD(SetReceiveChannelCmd, "Receive Channel");  // 1 to 16, 0 all
INSTR_SETTING_CMD(SetSendChannelCmd, "Send Channel");        // 1 to 16
INSTR_SETTING_CMD(SetMidiInActiveCmd, "Midi In Active");
INSTR_SETTING_CMD(SetMidiOutActiveCmd, "Midi Out Active");
INSTR_SETTING_CMD(SetSustainCtrlCmd, "Sustain Control");
INSTR_SETTING_CMD(SetHoldCtrlCmd, "Hold Control");
INSTR_SETTING_CMD(SetLowerNoteLimitCmd, "Lower Note Limit");
INSTR_SETTING_CMD(SetUpperNoteLimitCmd, "Upper Note Limit");

// Whether an overload may take voices from the instrument.
class SetAutoVoiceReductionCmd : public BaseCommand {
public:
    SetAutoVoiceReductionCmd(TSModul* module, bool on);
    void Do() override;
    void Undo() override;

private:
    TSModul* mModule;
    bool mOn;
};
