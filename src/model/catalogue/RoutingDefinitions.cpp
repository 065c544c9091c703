/*
 * Lays out the ports, event handlers and run-time records of types that switch, scan, crossfade,
 * pan, mix or route signals. Each constructor lists the fixed ports and one growing block as
 * entries of the type's descriptor. From the module's present ports, kind and curve, ShapeFor
 * gives the input pointers and state words that a record needs, and AssignOutputSlot picks an
 * output's word among them. The two must agree on the layout, so a change to one needs the
 * matching change in the other.
 */
#include "engine/ModuleRuntimeRecord.h"
#include "model/catalogue/Definitions.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"

// Types that switch, fade, pan and mix a growing number of signals. Which sound and which event handlers an
// instance gets depends on its ports and its curve; both are chosen beside the sounds.

namespace MODDEFS {

static int32_t CurveOf(const TSModul* module) { return module->mOptionBits & TSModul::kModeMask; }

enum Curve { kLinear = 0, kSine = 1, kNoCurve = 3 };

class RoutingDef : public GIOPModuleDefinition {
public:
    // The limit counts blocks, not ports: a Crossfade with 8 blocks has 1 + 8 * 2 = 17 inputs and
    // 8 outputs.
    RoutingDef(int32_t type, int32_t maxBlocks) : GIOPModuleDefinition(type), mMaxBlocks(maxBlocks) {}
    bool HasAdaptivePorts() const override { return true; }
    int32_t MaxBlocks(const TSModul*) const override { return mMaxBlocks; }

private:
    int32_t mMaxBlocks;
};

// Selector and Distributor: with a curve they scan across their signals, without one they switch.
class RelayDef : public RoutingDef {
public:
    using RoutingDef::RoutingDef;
    void ApplyDefaultOptions(TSModul* module) const override {
        module->SetOptionFlag(false, false);
        module->SetXFadeCurve(kLinear, false);
    }
    // The state's layout follows the curve, also where its size stays the same.
    bool RecordSlotCountChanged(const TSModul* module) const override {
        if (RoutingDef::RecordSlotCountChanged(module)) return true;
        // Only the step between a curve and none counts; linear to sine passes as unchanged. An
        // audio Selector shows why size alone isn't enough: it has one word per output either way.
        // Without a record there is nothing to compare.
        return module->mpMem && (module->mpMem->mTypeData == kNoCurve) != (CurveOf(module) == kNoCurve);
    }
};

class SelectorDef : public RelayDef {
public:
    explicit SelectorDef(int32_t type) : RelayDef(type, 16) {
        mInputs.mPorts = {Input(0, kWithModule)};
        mOutputs.mPorts = {Output(0, kWithModule)};
        mGrowingInputs.mPorts = {Input(1, kWithModule)};
        SetGrowingBlockStarts();
    }
    // Index 0 is the position and the signals follow, so 16 signals need 17 handler ids in a row
    // from kSelectorPosition on.
    int32_t InputHandlerId(int32_t index) const override { return HandlerId::kSelectorPosition + index; }
    RecordShape ShapeFor(const TSModul* module) const override {
        const int32_t inputs = module->mNumInPorts, outputs = module->mNumOutPorts;
        if (IsAudio(module)) return {inputs, outputs};
        // Event inputs have a word each instead of a pointer. With a position, four signals and
        // one output, audio takes 5 pointers and 1 word, events no pointer and 6 words, or 9 with
        // a curve.
        return {0, outputs + inputs + (CurveOf(module) == kNoCurve ? 0 : 3)};
    }
};

class DistributorDef : public RelayDef {
public:
    explicit DistributorDef(int32_t type) : RelayDef(type, 16) {
        mInputs.mPorts = {Input(0, kWithModule), Input(1, kWithModule)};
        mGrowingOutputs.mPorts = {Output(0, kWithModule)};
        SetGrowingBlockStarts();
    }
    int32_t InputHandlerId(int32_t index) const override { return HandlerId::kDistributorPosition + index; }
    void AssignOutputSlot(TSModul* module, int32_t index) const override {
        // An audio Distributor with a curve puts output 2 in word 2 + 2 = 4. The slot depends on
        // kind and curve, so it has to be assigned again when either changes.
        module->mppOutPort[index]->mSlot = index + WordsBeforeOutputs(module);
    }
    RecordShape ShapeFor(const TSModul* module) const override {
        return {IsAudio(module) ? module->mNumInPorts : 0, module->mNumOutPorts + WordsBeforeOutputs(module)};
    }

private:
    // Shared by the slots and the record's size, which keeps them in step: an event Distributor
    // with a curve and four outputs has 4 + 5 = 9 words, and its outputs fill words 5 to 8.
    static int32_t WordsBeforeOutputs(const TSModul* module) {
        const bool switches = CurveOf(module) == kNoCurve;
        if (IsAudio(module)) return switches ? 1 : 2;
        return switches ? 2 : 5;
    }
};

// Routers let events through; only the position may be audio.
class RouterDef : public RoutingDef {
public:
    using RoutingDef::RoutingDef;
    void ApplyDefaultOptions(TSModul* module) const override { module->SetOptionFlag(false, false); }

protected:
    static int32_t AudioPositions(const TSModul* module) {
        // The count is tested first because a module without inputs has no first one to ask. The
        // result doubles as the number of input pointers.
        return module->mNumInPorts && !module->mppInPort[0]->IsEvent() ? 1 : 0;
    }
};

class RouterManyOneDef : public RouterDef {
public:
    explicit RouterManyOneDef(int32_t type) : RouterDef(type, 16) {
        mInputs.mPorts = {Input(0, kWithModule)};
        mOutputs.mPorts = {Output(0, kFixed)};
        mGrowingInputs.mPorts = {Input(1, kFixed)};
        SetGrowingBlockStarts();
    }
    int32_t InputHandlerId(int32_t index) const override { return HandlerId::kRouterM1Position + index; }
    RecordShape ShapeFor(const TSModul* module) const override {
        // The position is among the inputs counted: with four signals that makes 5 + 3 = 8 words,
        // whether the position is audio or not.
        return {AudioPositions(module), module->mNumInPorts + 3};
    }
};

class RouterOneManyDef : public RouterDef {
public:
    explicit RouterOneManyDef(int32_t type) : RouterDef(type, 16) {
        mInputs.mPorts = {Input(0, kWithModule), Input(1, kFixed)};
        mGrowingOutputs.mPorts = {Output(0, kFixed)};
        SetGrowingBlockStarts();
    }
    int32_t InputHandlerId(int32_t index) const override { return HandlerId::kRouter1MPosition + index; }
    void AssignOutputSlot(TSModul* module, int32_t index) const override {
        // Word 0 stays in front of the outputs, hence the one extra word in ShapeFor.
        module->mppOutPort[index]->mSlot = index + 1;
    }
    RecordShape ShapeFor(const TSModul* module) const override {
        return {AudioPositions(module), module->mNumOutPorts + 1};
    }
};

class Router21Def : public RouterDef {
public:
    explicit Router21Def(int32_t type) : RouterDef(type, 2) {
        mInputs.mPorts = {Input(0, kWithModule)};
        mOutputs.mPorts = {Output(0, kFixed)};
        mGrowingInputs.mPorts = {Input(1, kFixed)};
        SetGrowingBlockStarts();
    }
    // Replaces the routers' default, so this type leaves the option flag as it is.
    void ApplyDefaultOptions(TSModul*) const override {}
    int32_t InputHandlerId(int32_t index) const override { return HandlerId::kRouter12Control + index; }
    RecordShape ShapeFor(const TSModul* module) const override {
        return {AudioPositions(module), module->mNumInPorts + 3};  // a new record when an input comes or goes
    }
};

class Relay21Def : public RoutingDef {
public:
    explicit Relay21Def(int32_t type) : RoutingDef(type, 2) {
        mInputs.mPorts = {Input(0, kWithModule)};
        mOutputs.mPorts = {Output(0, kWithModule)};
        mGrowingInputs.mPorts = {Input(1, kWithModule)};
        SetGrowingBlockStarts();
    }
    int32_t InputHandlerId(int32_t index) const override { return HandlerId::kRelayControl + index; }
    RecordShape ShapeFor(const TSModul* module) const override {
        // As audio, each input has a pointer and one word is enough; as events, three inputs make
        // 3 + 1 = 4 words.
        return IsAudio(module) ? RecordShape{module->mNumInPorts, 1} : RecordShape{0, module->mNumInPorts + 1};
    }
};

// Crossfade and Stereo Pan: one position for up to eight channels.
class GainLawDef : public RoutingDef {
public:
    explicit GainLawDef(int32_t type) : RoutingDef(type, 8) {}
    void ApplyDefaultOptions(TSModul* module) const override { module->SetXFadeCurve(kSine, false); }
    RecordShape ShapeFor(const TSModul* module) const override {
        const int32_t inputs = module->mNumInPorts, outputs = module->mNumOutPorts;
        // An event Crossfade with two channels has 5 inputs and 2 outputs, so 7 words: one in
        // front and three for each channel, which the slots below rely on.
        return IsAudio(module) ? RecordShape{inputs, outputs} : RecordShape{0, outputs + inputs};
    }
};

class CrossfadeDef : public GainLawDef {
public:
    explicit CrossfadeDef(int32_t type) : GainLawDef(type) {
        mInputs.mPorts = {Input(0, kWithModule)};
        mGrowingInputs.mPorts = {Input(1, kWithModule), Input(2, kWithModule)};
        mGrowingOutputs.mPorts = {Output(0, kWithModule)};
        SetGrowingBlockStarts();
    }
    int32_t InputHandlerId(int32_t index) const override { return HandlerId::kCrossfadePosition + index; }
    void AssignOutputSlot(TSModul* module, int32_t index) const override {
        // With events the outputs stand three words apart behind word 0, so channel 1 has its
        // output in word 4. With audio the record holds the outputs alone.
        module->mppOutPort[index]->mSlot = IsAudio(module) ? index : 3 * index + 1;
    }
};

class StereoPanDef : public GainLawDef {
public:
    explicit StereoPanDef(int32_t type) : GainLawDef(type) {
        mInputs.mPorts = {Input(0, kWithModule)};
        mGrowingInputs.mPorts = {Input(1, kWithModule)};
        mGrowingOutputs.mPorts = {Output(0, kWithModule), Output(1, kWithModule)};
        SetGrowingBlockStarts();
    }
    int32_t InputHandlerId(int32_t index) const override { return HandlerId::kStereoPanPosition + index; }
    void AssignOutputSlot(TSModul* module, int32_t index) const override {
        // index / 2 is the channel and index % 2 the side. Output 3 belongs to channel 1, whose
        // words start at 4, so it gets 3 * 1 + 1 + 1 = 5.
        module->mppOutPort[index]->mSlot = IsAudio(module) ? index : 3 * (index / 2) + index % 2 + 1;
    }
};

// Mixer and Stereo Mixer: the last input of each block is audio, the others take events.
class MixerDef : public GIOPModuleDefinition {
public:
    MixerDef(int32_t type, int32_t wordsPerChannel, int32_t wordsOfMix)
        : GIOPModuleDefinition(type), mWordsPerChannel(wordsPerChannel), mWordsOfMix(wordsOfMix) {
        const ModuleDescriptor& descriptor = *GetModuleDescriptor(type);
        for (int32_t i = 0; i < descriptor.mOutPorts.Count(); ++i) mOutputs.mPorts.push_back(Output(i, kFixed));
        // All inputs of the descriptor form one block, so there are no fixed inputs and index 0
        // already belongs to channel 0.
        for (int32_t i = 0; i < descriptor.mInPorts.Count(); ++i) mGrowingInputs.mPorts.push_back(Input(i, kFixed));
        SetGrowingBlockStarts();
    }
    int32_t InputHandlerId(int32_t index) const override {
        // The entry's mId is that of channel 0, and each further channel adds one. With two inputs
        // to a block, index 5 is the second input of channel 2 and gets its mId + 2.
        return InputDefinition(index).GetEntry()->mId + index / mGrowingInputs.Count();
    }
    void AssignInputHandler(TSModul* module, int32_t index) const override {
        module->mppInPort[index]->SetHandlerId(InputHandlerId(index));
    }
    void AssignOutputSlot(TSModul* module, int32_t index) const override {
        // With four channels the gains take words 0 to 3 and the mix word 4, so the slot moves
        // with the number of channels. With more words per channel no slot is set here.
        if (mWordsPerChannel == 1) module->mppOutPort[index]->mSlot = Channels(module);  // behind the gains
    }
    RecordShape ShapeFor(const TSModul* module) const override {
        // Only the audio input of each channel has a pointer. Three channels of a Stereo Mixer
        // need 4 * 3 + 2 = 14 words.
        return {Channels(module), mWordsPerChannel * Channels(module) + mWordsOfMix};
    }

private:
    int32_t Channels(const TSModul* module) const { return module->mNumInPorts / mGrowingInputs.Count(); }

    int32_t mWordsPerChannel, mWordsOfMix;
};

}  // namespace MODDEFS

void AddRoutingDefinitions(DefinitionTable& table) {
    using namespace MODDEFS;
    AddDefinition<SelectorDef>(table, ModuleType::kSelector);
    AddDefinition<DistributorDef>(table, ModuleType::kDistributor);
    AddDefinition<MixerDef>(table, ModuleType::kMixer, 1, 1);
    AddDefinition<MixerDef>(table, ModuleType::kStereoMixer, 4, 2);
    AddDefinition<CrossfadeDef>(table, ModuleType::kCrossfade);
    AddDefinition<StereoPanDef>(table, ModuleType::kStereoPan);
    AddDefinition<RouterManyOneDef>(table, ModuleType::kRouterM1);
    AddDefinition<RouterOneManyDef>(table, ModuleType::kRouter1M);
    AddDefinition<Relay21Def>(table, ModuleType::kRelay);
    AddDefinition<Router21Def>(table, ModuleType::kRouter12);
}
