/*
 * Defines types whose ports mostly mirror something else: terminals inside a macro or instrument,
 * a send or receive of the same name, or the values of a message. When a terminal adapts, the base
 * class changes its own port first, and SetKindOfPeers then carries the resulting kind over to its
 * counterparts. In and Out reach one holder's port through a pointer; Send and Receive find each
 * other by name within their instrument.
 */
#include "model/catalogue/Definitions.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"
#include "model/records/ReceiveTerminalCtrlData.h"

// Macros, instruments, their terminals, sends and receives, and the panel switch.

namespace MODDEFS {

// One port for each terminal inside, with the texts of the template entries.
class StructFatherDef : public GIOPModuleDefinition {
public:
    explicit StructFatherDef(int32_t type) : GIOPModuleDefinition(type) {
        // Each port adapts by its own wire, and as there are no fixed ports, the block starts stay
        // 0.
        mGrowingInputs.mPorts = {Input(0, kWithWire)};
        mGrowingOutputs.mPorts = {Output(0, kWithWire)};
    }
    void AssignInputHandler(TSModul*, int32_t) const override {}
    // Inputs and outputs stand for separate terminals, so either side may grow alone or be empty.
    bool BlocksGrowSeparately(const TSModul*) const override { return true; }
    int32_t MinInputBlocks(const TSModul*) const override { return 0; }
    int32_t MinOutputBlocks(const TSModul*) const override { return 0; }
};

class SwitchDef : public GIOPModuleDefinition {
public:
    explicit SwitchDef(int32_t type) : GIOPModuleDefinition(type) {
        mOutputs.mPorts = {Output(0, kWithModule)};
        mGrowingInputs.mPorts = {Input(0, kWithModule)};
        SetGrowingBlockStarts();
    }
    bool HasAdaptivePorts() const override { return true; }
    // -1 stands for neither a handler nor an input pointer, and the empty override below leaves
    // the ports' ids untouched.
    int32_t InputHandlerId(int32_t) const override { return -1; }
    void AssignInputHandler(TSModul*, int32_t) const override {}
};

// A port that stands for another one, which takes over whether it carries audio or events.
class TerminalDef : public ModuleDefinition {
public:
    explicit TerminalDef(int32_t type) : ModuleDefinition(type) {
        const ModuleDescriptor& descriptor = *GetModuleDescriptor(type);
        // Count leaves out templates, so a terminal gets a port only on a side where its type
        // really has one.
        if (descriptor.mInPorts.Count()) mInputs.mPorts = {Input(0, kWithModule)};
        if (descriptor.mOutPorts.Count()) mOutputs.mPorts = {Output(0, kWithModule)};
    }
    bool HasAdaptivePorts() const override { return true; }
    bool AdaptPorts(TSModul* module, bool audio) const override {
        const bool changed = ModuleDefinition::AdaptPorts(module, audio);
        // Read after the base class has adapted the port, so this is the new kind. The module must
        // have a port by now; an input goes before an output.
        const int32_t kind = module->mNumInPorts ? module->mppInPort[0]->mKind : module->mppOutPort[0]->mKind;
        const bool isHolders = module->mType == ModuleType::kIn || module->mType == ModuleType::kOut;
        if (changed && isHolders) module->SetVoiceMode(kind);  // a Send or Receive is mono if the user has made it so
        SetKindOfPeers(module, kind);  // also unchanged: a holder's ports come from a file with the catalogue's kind
        return changed;
    }

protected:
    virtual void SetKindOfPeers(TSModul* module, int32_t kind) const = 0;
};

class InTerminalDef : public TerminalDef {
public:
    using TerminalDef::TerminalDef;
    void SetKindOfPeers(TSModul* module, int32_t kind) const override {
        // Without a holder's port there is nobody to tell.
        if (module->mpTerminalInPort) module->mpTerminalInPort->SetKind(kind);
    }
};

class OutTerminalDef : public TerminalDef {
public:
    using TerminalDef::TerminalDef;
    void SetKindOfPeers(TSModul* module, int32_t kind) const override {
        if (module->mpTerminalOutPort) module->mpTerminalOutPort->mKind = kind;
    }
};

class SendTerminalDef : public TerminalDef {
public:
    using TerminalDef::TerminalDef;
    void AssignInputHandler(TSModul*, int32_t) const override {}
    void SetKindOfPeers(TSModul* module, int32_t kind) const override {
        for (TSModul* receive : module->mpInstr->mReceives) {
            // Several receives may name one send, so the loop goes on after a match. The kind is
            // written straight to each one's port, without running its AdaptPorts.
            if (receive->mSendName != module->mName.Text()) continue;
            receive->mppOutPort[0]->mKind = kind;
        }
    }
};

class ReceiveTerminalDef : public TerminalDef {
public:
    using TerminalDef::TerminalDef;
    bool AdaptPorts(TSModul* module, bool audio) const override {
        const bool changed = TerminalDef::AdaptPorts(module, audio);
        // Comes after the kinds are settled on both sides, and also when nothing changed.
        if (auto* sends = EntriesOf(module)) sends->UpdateAvailability();
        return changed;
    }
    void SetKindOfPeers(TSModul* module, int32_t kind) const override {
        TSModul* send = module->mpInstr->FindSendByName(module->mSendName);
        // A receive whose name matches no send in its instrument adapts alone.
        if (!send) return;
        send->mppInPort[0]->SetKind(kind);
    }
};

// One port for each value of the message.
class OscDef : public GIOPModuleDefinition {
public:
    explicit OscDef(int32_t type) : GIOPModuleDefinition(type) {
        const ModuleDescriptor& descriptor = *GetModuleDescriptor(type);
        // The descriptor decides the direction, so one class serves both OSC types; a side without
        // entries gets no growing ports.
        if (descriptor.mInPorts.Count()) mGrowingInputs.mPorts = {Input(0, kFixed)};
        if (descriptor.mOutPorts.Count()) mGrowingOutputs.mPorts = {Output(0, kFixed)};
    }
    int32_t MaxBlocks(const TSModul*) const override { return 10; }
    void AssignOutputSlot(TSModul* module, int32_t index) const override { module->mppOutPort[index]->mSlot = index; }
    RecordShape ShapeFor(const TSModul* module) const override {
        // One word for each port and no input pointers: ten values on one side, the most allowed,
        // make 10 words.
        return {0, module->mNumInPorts + module->mNumOutPorts};
    }
};

}  // namespace MODDEFS

void AddStructureDefinitions(DefinitionTable& table) {
    using namespace MODDEFS;
    // These three share their rules, but each gets an object of its own, filled from its own
    // descriptor.
    for (int32_t type : {ModuleType::kMacro, ModuleType::kStackedMacro, ModuleType::kInstrument})
        AddDefinition<StructFatherDef>(table, type);
    AddDefinition<SwitchDef>(table, ModuleType::kSwitch);
    AddDefinition<InTerminalDef>(table, ModuleType::kIn);
    AddDefinition<OutTerminalDef>(table, ModuleType::kOut);
    AddDefinition<SendTerminalDef>(table, ModuleType::kSend);
    AddDefinition<ReceiveTerminalDef>(table, ModuleType::kReceive);
    AddDefinition<OscDef>(table, ModuleType::kOscSend);
    AddDefinition<OscDef>(table, ModuleType::kOscReceive);
}
