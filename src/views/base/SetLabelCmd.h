#pragma once

#include "model/instruments/BaseCommand.h"
#include "tools/TStr.h"

// Renames a module.
class SetLabelCmd : public BaseCommand {
public:
    SetLabelCmd(TSModul* module, const TStr& label);
    void Do() override;
    void Undo() override;

private:
    TSModul* mpModule;
    TStr mOld, mNew;
    float mOldValue;  // of a constant, whose name has only its first digits
};
