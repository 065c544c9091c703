/*
 * Declares undoable edits of automation ids, their limits and bases, and the order of instruments.
 * The commands hold plain pointers to the module or instrument they change, so that object must
 * still exist whenever Do or Undo runs.
 */
#pragma once

#include "model/instruments/BaseCommand.h"

// Gives a control another automation id (an XY two in a row); a control that had it takes the old one.
class ChangeAutomationIdCmd : public BaseCommand {
public:
    ChangeAutomationIdCmd(TSModul* module, int32_t id, bool notifyHost);
    void Do() override;
    void Undo() override;

private:
    void Apply(int32_t id, int32_t second);

    TSModul* mModule;
    // mOldSecond is the old id of an XY's second parameter, or -1 for other modules, where Apply
    // leaves it unused.
    int32_t mOldId, mOldSecond, mNewId;
    bool mNotifyHost;
};

// Reaches the instrument through the module each time it runs, rather than keeping a pointer to
// it.
class SetLastAutomationIdCmd : public BaseCommand {
public:
    SetLastAutomationIdCmd(TSModul* module, int32_t oldId, int32_t newId);
    void Do() override;
    void Undo() override;

private:
    TSModul* mModule;
    int32_t mOldId, mNewId;
};

class SetMaxNumAutomationParametersCmd : public BaseCommand {
public:
    SetMaxNumAutomationParametersCmd(TInstr* instrument, int32_t oldMax, int32_t newMax);
    void Do() override;
    void Undo() override;

private:
    TInstr* mInstrument;
    int32_t mOldMax, mNewMax;
};

class SetBaseAutomationIdCmd : public BaseCommand {
public:
    SetBaseAutomationIdCmd(TInstr* instrument, int32_t base);
    void Do() override { Apply(mNewBase); }
    void Undo() override { Apply(mOldBase); }

private:
    void Apply(int32_t base);

    TInstr* mInstrument;
    int32_t mOldBase, mNewBase;
};

class SwapAutomationInstrCmd : public BaseCommand {
public:
    SwapAutomationInstrCmd(TInstr* instrument, TInstr* other) : mInstrument(instrument), mOther(other) {}
    void Do() override;
    void Undo() override { Do(); }

private:
    TInstr* mInstrument;
    TInstr* mOther;
};
