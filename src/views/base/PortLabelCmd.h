#pragma once

#include "model/instruments/BaseCommand.h"
#include "tools/TStr.h"

// Renames an input of a module.
class PortLabelCmd : public BaseCommand {
public:
    PortLabelCmd(TInPort* port, const TStr& label);
    void Do() override { SetLabel(mNew); }
    void Undo() override { SetLabel(mOld); }

private:
    void SetLabel(const TStr& label);

    TInPort* mpPort;
    TStr mOld, mNew;
};
