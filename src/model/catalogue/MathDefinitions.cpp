/*
 * Registers port layouts and run-time record sizes for the math types. Constructors wrap catalogue
 * entries as ports, marked either fixed or switching with the module. From then on the definitions
 * are only asked: ShapeFor reads the module's present mode and port count, and the base class
 * writes the answer into the record or compares it with what is there. A definition keeps nothing
 * about a single module, so one object serves all modules of its type.
 */
#include "model/catalogue/Definitions.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"

// Types that compute on audio or on events, whichever is wired to them. On events they remember the last value of
// every input, unless there is only one; on audio they read all inputs at every sample.

namespace MODDEFS {

class MathDef : public ModuleDefinition {
public:
    explicit MathDef(int32_t type) : ModuleDefinition(type) {
        // The descriptor is dereferenced unchecked, so the type must have a catalogue entry before
        // it gets a MathDef.
        const ModuleDescriptor& descriptor = *GetModuleDescriptor(type);
        for (int32_t i = 0; i < descriptor.mInPorts.Count(); ++i) mInputs.mPorts.push_back(Input(i, kWithModule));
        for (int32_t i = 0; i < descriptor.mOutPorts.Count(); ++i) mOutputs.mPorts.push_back(Output(i, kWithModule));
    }
    bool HasAdaptivePorts() const override { return true; }
    RecordShape ShapeFor(const TSModul* module) const override {
        const int32_t inputs = mInputs.Count(), outputs = mOutputs.Count();
        if (IsAudio(module)) return {inputs, outputs};
        // Two inputs and one output take 1 + 2 = 3 words on events; one input and one output take
        // just 1.
        return {0, inputs == 1 ? outputs : outputs + inputs};
    }
};

// One input for each wire.
class GrowingMathDef : public GIOPModuleDefinition {
public:
    GrowingMathDef(int32_t type, bool adaptive, int32_t minInputs)
        : GIOPModuleDefinition(type), mAdaptive(adaptive), mMinInputs(minInputs) {
        const Adaptation adaptation = adaptive ? kWithModule : kFixed;
        mOutputs.mPorts = {Output(0, adaptation)};
        mGrowingInputs.mPorts = {Input(0, adaptation)};
        // Has to come after the fixed ports are filled, because it takes their counts: here inputs
        // grow from index 0, outputs from 1.
        SetGrowingBlockStarts();
    }
    bool HasAdaptivePorts() const override { return mAdaptive; }
    // BlockCount raises a smaller stored count to this, so an Add with a count of 1 still has two
    // inputs.
    int32_t MinInputBlocks(const TSModul*) const override { return mMinInputs; }
    RecordShape ShapeFor(const TSModul* module) const override {
        if (mAdaptive && IsAudio(module)) return {module->mNumInPorts, 1};
        // With three inputs an adaptive type gets 3 + 1 = 4 words and kMerge 3 + 4 = 7.
        return {0, module->mNumInPorts + (mAdaptive ? 1 : 4)};
    }

private:
    bool mAdaptive;
    int32_t mMinInputs;
};

// The grid is read as audio even when events are quantized.
class QuantizeDef : public ModuleDefinition {
public:
    explicit QuantizeDef(int32_t type) : ModuleDefinition(type) {
        mInputs.mPorts = {Input(0, kFixed), Input(1, kFixed), Input(2, kWithModule)};
        mOutputs.mPorts = {Output(0, kWithModule), Output(1, kWithModule)};
    }
    bool HasAdaptivePorts() const override { return true; }
    void AssignInputHandler(TSModul* module, int32_t index) const override {
        static constexpr int32_t kAudioInputs[] = {1, 2, 0};  // the signal comes first then
        // On audio, input 2 takes place 0 and inputs 0 and 1 move to places 1 and 2. The base
        // version would give an audio port its bare index.
        module->mppInPort[index]->SetHandlerId(IsAudio(module) ? kAudioInputs[index] : InputHandlerId(index));
    }
    RecordShape ShapeFor(const TSModul* module) const override { return {IsAudio(module) ? 3 : 2, 2}; }
};

// To Voice and From Voice: the number of the voice is always read as audio.
class VoiceSelectDef : public ModuleDefinition {
public:
    explicit VoiceSelectDef(int32_t type) : ModuleDefinition(type) {
        mInputs.mPorts = {Input(0, kFixed), Input(1, kWithModule)};
        mOutputs.mPorts = {Output(0, kWithModule)};
    }
    bool HasAdaptivePorts() const override { return true; }
    RecordShape ShapeFor(const TSModul* module) const override {
        // On events the voice number remains as the one audio input.
        return IsAudio(module) ? RecordShape{2, 1} : RecordShape{1, 2};
    }
};

// Only the input follows the module; AdaptPorts passes over the output, which keeps its catalogue
// kind.
class SnapValDef : public ModuleDefinition {
public:
    explicit SnapValDef(int32_t type) : ModuleDefinition(type) {
        mInputs.mPorts = {Input(0, kWithModule)};
        mOutputs.mPorts = {Output(0, kFixed)};
    }
    bool HasAdaptivePorts() const override { return true; }
    RecordShape ShapeFor(const TSModul* module) const override {
        return IsAudio(module) ? RecordShape{1, 1} : RecordShape{0, 2};
    }
};

}  // namespace MODDEFS

void AddMathDefinitions(DefinitionTable& table) {
    using namespace MODDEFS;
    AddDefinition<GrowingMathDef>(table, ModuleType::kAdd, true, 2);
    AddDefinition<GrowingMathDef>(table, ModuleType::kMultiply, true, 2);
    AddDefinition<GrowingMathDef>(table, ModuleType::kMerge, false, 1);  // merges events only
    // Relies on the ids from kInvert to kArcTan being contiguous: a type numbered in between
    // becomes a MathDef too.
    for (int32_t type = ModuleType::kInvert; type <= ModuleType::kArcTan; ++type) AddDefinition<MathDef>(table, type);
    AddDefinition<MathDef>(table, ModuleType::kVoiceSpreader);
    AddDefinition<QuantizeDef>(table, ModuleType::kQuantize);
    AddDefinition<VoiceSelectDef>(table, ModuleType::kToVoice);
    AddDefinition<VoiceSelectDef>(table, ModuleType::kFromVoice);
    AddDefinition<SnapValDef>(table, ModuleType::kSnapValue);
}
