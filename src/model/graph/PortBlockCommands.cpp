/*
 * Moves a block of ports into and out of a module, with one class for both directions: creating is
 * Insert undone by Remove, and deleting is the reverse. Whichever side holds the ports owns them,
 * and the two vectors show which: they are filled while the ports are outside and empty while the
 * module has them. After each move the terminals are numbered again and the port types updated.
 */
#include "model/graph/PortBlockCommands.h"

#include "model/catalogue/ModuleDefinition.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"

PortBlockCreateCommand::PortBlockCreateCommand(TSModul* module, int32_t inIndex, int32_t inCount, int32_t outIndex,
                                               int32_t outCount)
    : SnapShotHelperCommand(module, "Create PortBlock"),
      mInIndex(inIndex),
      mInCount(inCount),
      mOutIndex(outIndex),
      mOutCount(outCount) {
    mUpdateFlags |= kUpdateModules;
}

PortBlockDeleteCommand::PortBlockDeleteCommand(TSModul* module, int32_t inIndex, int32_t inCount, int32_t outIndex,
                                               int32_t outCount)
    : PortBlockCreateCommand(module, inIndex, inCount, outIndex, outCount) {
    mName = "Delete PortBlock";
    // The ports exist already and come from Remove, so Insert must not make new ones on undo.
    mPortsMade = true;
}

// The terminals of a holder name its ports by index.
static void RenumberTerminals(TSModul* holder) {
    for (int32_t i = 0; i < holder->mNumChildren; ++i) {
        TSModul* child = holder->mppChild[i];
        // Ports behind the block have moved, so each terminal takes the present index of its port.
        // With two inputs inserted at 1, the terminal of former input 2 now gets 4. Children that
        // are no terminals give -1 and are left alone.
        const int32_t index = child->mpTerminalInPort    ? child->mpTerminalInPort->GetIndex()
                              : child->mpTerminalOutPort ? child->mpTerminalOutPort->GetIndex()
                                                         : -1;
        if (index >= 0) child->mTerminalIndex = index;
    }
}

void PortBlockCreateCommand::CreatePorts() {
    mPortsMade = true;
    const ModuleDefinition& definition = *mpModule->mpDefinition;
    for (int32_t i = 0; i < mInCount; ++i) {
        auto* port = new TInPort(mpModule);
        mpInPorts.push_back(port);
        port->InitFromDescriptor(*definition.InputDefinition(mInIndex + i).GetEntry());
    }
    for (int32_t i = 0; i < mOutCount; ++i) {
        auto* port = new TOutPort(mpModule);
        mpOutPorts.push_back(port);
        port->InitFromDescriptor(*definition.OutputDefinition(mOutIndex + i).GetEntry());
    }
}

void PortBlockCreateCommand::Insert() {
    // Ports are made once, on the first Do. A redo puts the same objects back, so pointers to them
    // stay good.
    if (!mPortsMade) CreatePorts();
    // A removal that the module refused left nothing here to give back.
    if (!mpInPorts.empty() && mpModule->InsertInPorts(mpInPorts.data(), mInCount, mInIndex)) {
        for (TInPort* port : mpInPorts) port->SetDefaultLabel();
        // The module owns them from here on. Were they kept in the vector, Discard would delete
        // ports in use.
        mpInPorts.clear();
    }
    if (!mpOutPorts.empty() && mpModule->InsertOutPorts(mpOutPorts.data(), mOutCount, mOutIndex)) {
        for (TOutPort* port : mpOutPorts) port->SetDefaultLabel();
        mpOutPorts.clear();
    }
    RenumberTerminals(mpModule);
    mpModule->UpdateAllInPortTypes();
    mpModule->UpdateAllOutPortTypes();
}

void PortBlockCreateCommand::Remove() {
    if (mInCount) {
        // Makes room for the pointers that the module hands out. If it refuses, the vector is
        // emptied again, so that nothing counts as owned by the command.
        mpInPorts.resize(mInCount);
        if (!mpModule->RemoveInPorts(mpInPorts.data(), mInCount, mInIndex)) mpInPorts.clear();
    }
    if (mOutCount) {
        mpOutPorts.resize(mOutCount);
        if (!mpModule->RemoveOutPorts(mpOutPorts.data(), mOutCount, mOutIndex)) mpOutPorts.clear();
    }
    RenumberTerminals(mpModule);
    mpModule->UpdateAllInPortTypes();
    mpModule->UpdateAllOutPortTypes();
}

void PortBlockCreateCommand::Discard() {
    // Deletes only ports that are outside the module at this time, as after an undone creation or
    // a deletion that stands.
    for (TInPort* port : mpInPorts) delete port;
    for (TOutPort* port : mpOutPorts) delete port;
    mpInPorts.clear();
    mpOutPorts.clear();
    SnapShotHelperCommand::Discard();
}

void PortBlockDeleteCommand::Undo() {
    // The ports go in first, so that Restore finds the module complete.
    Insert();
    Restore();
}
