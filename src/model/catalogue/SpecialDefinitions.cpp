/*
 * Describes ports and run-time records of types whose layout follows what their wires carry, an
 * option, or their number of ports. For the delays, AssignInputHandler gives an audio input the
 * index of its pointer and an event input a handler id, and ShapeFor counts those pointers, so the
 * two must change together. The iteration picks its handler and record size by one option. The
 * value list and the core cells keep each output in the word of its own index.
 */
#include "dsp/events/EventHandlers.h"
#include "model/catalogue/Definitions.h"
#include "model/graph/K5XData.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"

// Delays, iteration, lists of snapshot values and core cells.

namespace MODDEFS {

// A number and not a bool, because the shapes add it to their count of pointers.
static int32_t IsAudioInput(const TSModul* module, int32_t index) { return !module->mppInPort[index]->IsEvent(); }

// Single Delay, for audio and for events. The delay time may be audio in both cases.
class DelayDef : public ModuleDefinition {
public:
    explicit DelayDef(int32_t type) : ModuleDefinition(type) {
        mInputs.mPorts = {Input(0, kWithWire), Input(1, kWithModule)};
        mOutputs.mPorts = {Output(0, kWithModule)};
    }
    bool HasAdaptivePorts() const override { return true; }
    void AssignInputHandler(TSModul* module, int32_t index) const override {
        // In an audio module the signal, input 1, has pointer 0 and an audio delay time pointer 1.
        // In an event module only the time can be audio, so it takes pointer 0 itself.
        const int32_t slot = index == 0 && IsAudio(module) ? 1 : 0;  // the delayed signal comes first
        module->mppInPort[index]->SetHandlerId(IsAudioInput(module, index) ? slot : InputHandlerId(index));
    }
    void AssignOutputSlot(TSModul* module, int32_t index) const override {
        module->mppOutPort[index]->mSlot = IsAudio(module) ? 4 : 0;
    }
    RecordShape ShapeFor(const TSModul* module) const override {
        // Zero to two pointers: one for an audio delay time, one for an audio signal. An event
        // delay with an audio time has 1 pointer and 20 words.
        return {IsAudioInput(module, 0) + IsAudio(module), IsAudio(module) ? 13 : 20};
    }
};

class DiffuserDef : public ModuleDefinition {
public:
    explicit DiffuserDef(int32_t type) : ModuleDefinition(type) {
        mInputs.mPorts = {Input(0, kWithWire), Input(1, kFixed), Input(2, kFixed)};
        mOutputs.mPorts = {Output(0, kFixed)};
    }
    void AssignInputHandler(TSModul* module, int32_t index) const override {
        // Input 0 follows its wire: as audio it takes pointer 1, behind the one that the record
        // has in any case; as an event input it has a handler id.
        module->mppInPort[index]->SetHandlerId(index == 0 && IsAudioInput(module, 0) ? 1 : InputHandlerId(index));
    }
    void AssignOutputSlot(TSModul* module, int32_t index) const override { module->mppOutPort[index]->mSlot = 4; }
    RecordShape ShapeFor(const TSModul* module) const override { return {1 + IsAudioInput(module, 0), 14}; }
};

// Answers an event at once, or with so many events per second that it needs a kernel.
class IterationDef : public ModuleDefinition {
public:
    explicit IterationDef(int32_t type) : ModuleDefinition(type) {
        for (int32_t i = 0; i < 4; ++i) mInputs.mPorts.push_back(Input(i, kFixed));
        for (int32_t i = 0; i < 2; ++i) mOutputs.mPorts.push_back(Output(i, kFixed));
    }
    void AssignInputHandler(TSModul* module, int32_t index) const override {
        // The other inputs are left alone here, as the option concerns only the first one's
        // handler.
        if (index == 0)
            module->mppInPort[0]->SetHandlerId(module->IsPerSecondOn() ? HandlerId::kIterationPerSecond
                                                                       : HandlerId::kIterationAtOnce);
    }
    RecordShape ShapeFor(const TSModul* module) const override {
        // The option decides handler and size together, so a record made for 2 words can't serve
        // the per-second way, which needs 7.
        return {RecordShape::kAsCatalogue, module->IsPerSecondOn() ? 7 : 2};
    }
};

class SnapValueArrayDef : public GIOPModuleDefinition {
public:
    explicit SnapValueArrayDef(int32_t type) : GIOPModuleDefinition(type) {
        mInputs.mPorts = {Input(0, kFixed), Input(1, kFixed)};
        mGrowingInputs.mPorts = {Input(2, kFixed)};
        mOutputs.mPorts = {Output(0, kFixed), Output(1, kFixed), Output(2, kFixed)};
        mGrowingOutputs.mPorts = {Output(3, kFixed)};
        SetGrowingBlockStarts();
    }
    void AssignInputHandler(TSModul* module, int32_t index) const override {
        // Inputs 0 and 1 are fixed and keep the handlers they have; the growing ones, from index 2
        // on, get theirs here.
        if (index >= mGrowingInputs.mFirst) module->mppInPort[index]->SetHandlerId(InputHandlerId(index));
    }
    void AssignOutputSlot(TSModul* module, int32_t index) const override { module->mppOutPort[index]->mSlot = index; }
    RecordShape ShapeFor(const TSModul* module) const override { return {1, module->mNumOutPorts}; }
};

// The ports are the pins of the core structure. Until its compiled code arrives the cell is silent and deaf.
class CoreCellDef : public GIOPModuleDefinition {
public:
    explicit CoreCellDef(int32_t type) : GIOPModuleDefinition(type) {
        // With no fixed ports in front, mFirst can stay 0 and the block starts needn't be set.
        mGrowingInputs.mPorts = {Input(0, kFixed)};
        mGrowingOutputs.mPorts = {Output(0, kFixed)};
    }
    // One class serves both core cells; only the audio one chooses a kernel.
    bool HasOwnKernelChoice() const override { return mType == ModuleType::kAudioCoreCell; }
    ModuleKernel ChooseKernel(const TSModul* module, int32_t) const override {
        const ZA::SEC::CompiledCodeBlock* code = module->mpK5XData ? module->mpK5XData->GetCode() : nullptr;
        // Null both without core data and while there is no code yet.
        return code ? code->mProcessAudio : nullptr;
    }
    // New code needs a new record, and the ports change only with the code.
    bool RecordInputCountChanged(const TSModul* module) const override { return module->mpK5XData->IsWaiting(); }
    bool RecordSlotCountChanged(const TSModul* module) const override { return module->mpK5XData->IsWaiting(); }
    // A wire can't add a port, since the ports are the pins. A side may also have no pins at all,
    // hence the minimum of 0 below.
    bool CanAddInputBlock(const TSModul*, int) const override { return false; }
    bool CanAddOutputBlock(const TSModul*, int) const override { return false; }
    bool BlocksGrowSeparately(const TSModul*) const override { return true; }
    int32_t MinInputBlocks(const TSModul*) const override { return 0; }
    int32_t MinOutputBlocks(const TSModul*) const override { return 0; }
    void AssignInputHandler(TSModul* module, int32_t index) const override {
        module->mppInPort[index]->SetHandlerId(index);
    }
    void AssignOutputSlot(TSModul* module, int32_t index) const override { module->mppOutPort[index]->mSlot = index; }
    RecordShape ShapeFor(const TSModul* module) const override { return {module->mNumInPorts, module->mNumOutPorts}; }
};

class GIOPTestDef : public GIOPModuleDefinition {
public:
    explicit GIOPTestDef(int32_t type) : GIOPModuleDefinition(type) {
        mInputs.mPorts = {Input(0, kFixed), Input(1, kWithWire), Input(2, kFixed)};
        // A block has four inputs and three outputs, so two blocks make 3 + 8 = 11 inputs and 2 +
        // 6 = 8 outputs. The entry numbers run on from the fixed ports.
        mGrowingInputs.mPorts = {Input(3, kWithModule), Input(4, kWithModule), Input(5, kWithWire),
                                 Input(6, kWithModule)};
        mOutputs.mPorts = {Output(0, kFixed), Output(1, kWithWire)};
        mGrowingOutputs.mPorts = {Output(2, kWithModule), Output(3, kWithWire), Output(4, kWithModule)};
        SetGrowingBlockStarts();
    }
    bool HasAdaptivePorts() const override { return true; }
};

}  // namespace MODDEFS

void AddSpecialDefinitions(DefinitionTable& table) {
    using namespace MODDEFS;
    AddDefinition<DelayDef>(table, ModuleType::kSingleDelay);
    AddDefinition<DiffuserDef>(table, ModuleType::kDiffuserDelay);
    AddDefinition<IterationDef>(table, ModuleType::kIteration);
    AddDefinition<GIOPTestDef>(table, ModuleType::kGIOPTest);
    AddDefinition<CoreCellDef>(table, ModuleType::kAudioCoreCell);
    AddDefinition<CoreCellDef>(table, ModuleType::kEventCoreCell);
    AddDefinition<SnapValueArrayDef>(table, ModuleType::kSnapValueArray);
}
