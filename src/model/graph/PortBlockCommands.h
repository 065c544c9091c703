#pragma once

#include <vector>

#include "model/graph/SnapShotHelperCommand.h"

// Adds ports to a module, side by side among its inputs and among its outputs. While they are out of the module,
// the command owns them.
class PortBlockCreateCommand : public SnapShotHelperCommand {
public:
    PortBlockCreateCommand(TSModul* module, int32_t inIndex, int32_t inCount, int32_t outIndex, int32_t outCount);
    void Do() override { Insert(); }
    void Undo() override { Remove(); }
    void Discard() override;

protected:
    void Insert();
    void Remove();

    std::vector<TInPort*> mpInPorts;  // empty while the module has them
    int32_t mInIndex, mInCount;
    std::vector<TOutPort*> mpOutPorts;
    int32_t mOutIndex, mOutCount;

    bool mPortsMade = false;

private:
    void CreatePorts();
};

class PortBlockDeleteCommand : public PortBlockCreateCommand {
public:
    PortBlockDeleteCommand(TSModul* module, int32_t inIndex, int32_t inCount, int32_t outIndex, int32_t outCount);
    void Do() override { Remove(); }
    void Undo() override;
};
