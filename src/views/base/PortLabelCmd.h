#pragma once

#include "model/instruments/BaseCommand.h"
#include "tools/TStr.h"

// Renames a port. Where an input and an output are two ends of one value, both get the name.
class PortLabelCmd : public BaseCommand {
public:
    PortLabelCmd(TInPort* port, const TStr& label);
    PortLabelCmd(TOutPort* port, const TStr& label);
    void Do() override { SetLabels(mNewLabel, mNewLabel); }
    void Undo() override { SetLabels(mOldInLabel, mOldOutLabel); }

private:
    PortLabelCmd(TInPort* input, TOutPort* output, const TStr& label);
    void SetLabels(const TStr& ofInput, const TStr& ofOutput);

    TInPort* mpInPort;  // one of them may be null
    TOutPort* mpOutPort;
    TStr mOldInLabel, mOldOutLabel, mNewLabel;
};
