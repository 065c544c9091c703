#pragma once

#include <vector>

#include "model/Forward.h"
#include "model/catalogue/ModuleDescriptor.h"

// One port of a definition. An adaptive port switches between audio and event: with its whole module,
// or (not module-led) with what its own wire carries.
class PDefinition {
public:
    bool IsAdaptive() const { return mAdaptive; }
    bool IsModuleLed() const { return mModuleLed; }

protected:
    PDefinition(bool adaptive, bool moduleLed) : mAdaptive(adaptive), mModuleLed(moduleLed) {}

private:
    bool mAdaptive, mModuleLed;
};

class IPDefinition : public PDefinition {
public:
    IPDefinition(const InputPortEntry& entry, bool adaptive, bool moduleLed)
        : PDefinition(adaptive, moduleLed), mEntry(&entry) {}
    const InputPortEntry* GetEntry() const { return mEntry; }

private:
    const InputPortEntry* mEntry;
};

class OPDefinition : public PDefinition {
public:
    OPDefinition(const OutputPortEntry& entry, bool adaptive, bool moduleLed)
        : PDefinition(adaptive, moduleLed), mEntry(&entry) {}
    const OutputPortEntry* GetEntry() const { return mEntry; }

private:
    const OutputPortEntry* mEntry;
};

// Ports that stand together; mFirst is the index of the first one among all ports of that direction.
template <class Definition>
struct PBlockDefinition {
    std::vector<Definition> mPorts;
    int32_t mFirst = 0;

    int32_t Count() const { return static_cast<int32_t>(mPorts.size()); }
};
using IPBlockDefinition = PBlockDefinition<IPDefinition>;
using OPBlockDefinition = PBlockDefinition<OPDefinition>;

// What a type needs beyond its descriptor: ports that grow or adapt, kernels, handlers or a run-time record
// of its own. One constant object per such type; every answer follows the module's present state.
class ModuleDefinition {
public:
    explicit ModuleDefinition(int32_t type) : mType(type) {}
    virtual ~ModuleDefinition() = default;
    ModuleDefinition(const ModuleDefinition&) = delete;
    ModuleDefinition& operator=(const ModuleDefinition&) = delete;

    virtual void ApplyDefaultOptions(TSModul* module) const;
    virtual bool OptionChangesPorts(const TSModul* module, int option) const;  // 0 the mode, 1 the option flag
    virtual bool HasOwnKernelChoice() const;
    virtual ModuleKernel ChooseKernel(const TSModul* module, int32_t voices) const;
    virtual bool HasAdaptivePorts() const;
    virtual bool HasGrowingInputs() const;
    virtual bool HasGrowingOutputs() const;
    virtual const IPDefinition& InputDefinition(int32_t index) const;   // throws std::out_of_range
    virtual const OPDefinition& OutputDefinition(int32_t index) const;  // throws std::out_of_range
    virtual int32_t InputHandlerId(int32_t index) const;
    virtual void AssignInputHandler(TSModul* module, int32_t index) const;
    virtual void AssignOutputSlot(TSModul* module, int32_t index) const;
    int32_t TypeId() const { return mType; }
    virtual void ShapeRuntimeRecord(ModuleRuntimeRecord* record) const;
    virtual int32_t EventOutputListIndex(int32_t output) const;  // -1 for an audio output
    virtual bool RecordOutputListsChanged(const TSModul* module) const;
    virtual bool RecordInputCountChanged(const TSModul* module) const;
    virtual bool RecordSlotCountChanged(const TSModul* module) const;
    virtual bool AdaptPorts(TSModul* module, bool audio) const;  // these three: whether anything changed
    virtual bool AdaptInput(TSModul* module, bool audio, int32_t index) const;
    virtual bool AdaptOutput(TSModul* module, bool audio, int32_t index) const;

protected:
    enum Adaptation { kFixed, kWithModule, kWithWire };
    // Entries count over the type's whole list; the one behind the counted ones is the template.
    IPDefinition Input(int32_t entry, Adaptation adaptation) const;
    OPDefinition Output(int32_t entry, Adaptation adaptation) const;

    // How much room the module's run-time record needs now.
    struct RecordShape {
        int32_t mInputs = kAsCatalogue;
        int32_t mWords = kAsCatalogue;
        static constexpr int32_t kAsCatalogue = -1;
    };
    virtual RecordShape ShapeFor(const TSModul* module) const;

    int32_t mType;
    IPBlockDefinition mInputs;
    OPBlockDefinition mOutputs;
};

// Behind the fixed ports whole blocks of ports come and go.
class GIOPModuleDefinition : public ModuleDefinition {
public:
    using ModuleDefinition::ModuleDefinition;

    bool HasGrowingInputs() const override;
    bool HasGrowingOutputs() const override;
    const IPDefinition& InputDefinition(int32_t index) const override;
    const OPDefinition& OutputDefinition(int32_t index) const override;
    int32_t InputHandlerId(int32_t index) const override;

    // The filter names the wire that asks for the block: 1 audio, 2 event, 0 any.
    virtual bool CanAddInputBlock(const TSModul* module, int filter) const;
    virtual bool CanAddOutputBlock(const TSModul* module, int filter) const;
    virtual bool BlocksGrowSeparately(const TSModul* module) const;
    virtual int32_t MinInputBlocks(const TSModul* module) const;
    virtual int32_t MinOutputBlocks(const TSModul* module) const;
    virtual int32_t BlockCount(const TSModul* module) const;
    virtual int32_t MaxInputBlocks(const TSModul* module) const;
    virtual int32_t MaxOutputBlocks(const TSModul* module) const;
    virtual int32_t MaxBlocks(const TSModul* module) const;

    const IPBlockDefinition& GrowingInputs() const { return mGrowingInputs; }
    const OPBlockDefinition& GrowingOutputs() const { return mGrowingOutputs; }

    // Whole blocks within their limit, and as many on both sides where these grow together.
    bool HasWholeBlocks(const TSModul* module) const;
    bool HasRoomForBlock(const TSModul* module, bool inputSide) const;

    // A block may go while none of its ports has a wire.
    bool IsInputBlockFree(const TSModul* module, int32_t block) const;
    bool IsOutputBlockFree(const TSModul* module, int32_t block) const;
    bool IsPortBlockFree(const TSModul* module, int32_t block) const;

protected:
    void SetGrowingBlockStarts();

    IPBlockDefinition mGrowingInputs;
    OPBlockDefinition mGrowingOutputs;
};

// Null for a type that its descriptor describes whole. The same object every time.
const ModuleDefinition* GetModuleDefinition(int32_t type);
