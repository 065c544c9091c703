/*
 * Holds the objects from GetModuleDefinition against the static catalogue and against tables of
 * expected numbers. The first test walks the whole range of type numbers and compares each
 * definition with its descriptor. The others look up single cases: which handler serves an input,
 * how many blocks a module may have, and which list belongs to an event output. The expected
 * values are written out by hand, so a change in the numbering or in a limit has to be repeated
 * here.
 */
#include "model/catalogue/ModuleDefinition.h"

#include <gtest/gtest.h>

#include <algorithm>

// Takes only types that have a definition, because the pointer is dereferenced unchecked. A
// definition of another class makes the cast throw std::bad_cast, which fails the calling test.
static const GIOPModuleDefinition& Growing(int32_t type) {
    return dynamic_cast<const GIOPModuleDefinition&>(*GetModuleDefinition(type));
}

TEST(Definitions, ExistForTheTypesThatGrowOrAdapt) {
    int32_t count = 0;
    // The loop starts one below the first number and includes kNumModuleTypes itself, so numbers
    // just outside the table are asked for too.
    for (int32_t type = -1; type <= kNumModuleTypes; ++type) {
        const ModuleDefinition* definition = GetModuleDefinition(type);
        if (!definition) continue;
        ++count;
        EXPECT_EQ(definition->TypeId(), type);
        // Asking twice must give the same object, not a new one for each call.
        EXPECT_EQ(definition, GetModuleDefinition(type));
        // A new module starts with the ports of the catalogue.
        const ModuleDescriptor& descriptor = *GetModuleDescriptor(type);
        for (int32_t i = 0; i < descriptor.mInPorts.Count() && type != ModuleType::kGIOPTest;
             ++i) {  // which tries out odd blocks
            EXPECT_STREQ(definition->InputDefinition(i).GetEntry()->mLabel, descriptor.mInPorts[i].mLabel);
            EXPECT_EQ(definition->InputHandlerId(i), descriptor.mInPorts[i].mId) << descriptor.mName << " input " << i;
        }
        // Outputs are compared by address, so the definition has to hand out the catalogue's own
        // entry. For inputs an equal label and id are enough.
        for (int32_t i = 0; i < descriptor.mOutPorts.Count(); ++i)
            EXPECT_EQ(definition->OutputDefinition(i).GetEntry(), &descriptor.mOutPorts[i]) << descriptor.mName;
    }
    // The loop skips types without a definition, so one that got lost would only be noticed by
    // this total.
    EXPECT_EQ(count, 57);
    for (int32_t type : {ModuleType::kConstant, ModuleType::kSawtooth, ModuleType::kAudioOut})
        EXPECT_FALSE(GetModuleDefinition(type));
    // An index behind the last input throws: kInvert ends before 1, and kOscReceive doesn't even
    // have an input 0.
    EXPECT_THROW(GetModuleDefinition(ModuleType::kInvert)->InputDefinition(1), std::out_of_range);
    EXPECT_THROW(GetModuleDefinition(ModuleType::kOscReceive)->InputDefinition(0), std::out_of_range);
}

// The number comes from the block and the place in it, after any fixed inputs in front. In kMixer
// input 6 is the first of block 6 / 2 = 3, a level, and input 7 is the second, which has the plain
// number 3. In kStereoMixer a block has three inputs, so 3, 4 and 5 are the level, pan and signal
// of block 1. kSelector has its position in front, which makes input 16 the signal 15. The -1 of
// kSwitch means no handler.
TEST(Definitions, NumberTheHandlersOfGrowingInputs) {
    const struct {
        int32_t type, input, handler;
    } cases[] = {
        {ModuleType::kAdd, 7, HandlerId::kFirstAddIn + 7},
        {ModuleType::kMultiply, 0, HandlerId::kFirstMultiplyIn},
        {ModuleType::kMerge, 3, HandlerId::kFirstMergeIn + 3},
        {ModuleType::kOscSend, 9, HandlerId::kFirstOscSendIn + 9},
        {ModuleType::kSwitch, 2, -1},
        {ModuleType::kQuantize, 2, HandlerId::kQuantize},
        {ModuleType::kSelector, 0, HandlerId::kSelectorPosition},
        {ModuleType::kSelector, 16, HandlerId::kFirstSelectorIn + 15},
        {ModuleType::kDistributor, 1, HandlerId::kDistributorIn},
        {ModuleType::kMixer, 6, HandlerId::kFirstMixerLevel + 3},
        {ModuleType::kMixer, 7, 3},
        {ModuleType::kStereoMixer, 3, HandlerId::kFirstStereoMixerLevel + 1},
        {ModuleType::kStereoMixer, 4, HandlerId::kFirstStereoMixerPan + 1},
        {ModuleType::kStereoMixer, 5, 1},
        {ModuleType::kCrossfade, 0, HandlerId::kCrossfadePosition},
        {ModuleType::kCrossfade, 16, HandlerId::kFirstCrossfadeIn + 15},
        {ModuleType::kStereoPan, 8, HandlerId::kFirstStereoPanIn + 7},
        {ModuleType::kRouterM1, 1, HandlerId::kFirstRouterM1In},
        {ModuleType::kRouter1M, 1, HandlerId::kRouter1MIn},
        {ModuleType::kRelay, 2, HandlerId::kFirstRelayIn + 1},
        {ModuleType::kRouter12, 2, HandlerId::kFirstRouter12In + 1},
        {ModuleType::kSingleDelay, 1, HandlerId::kDelayIn},
        {ModuleType::kDiffuserDelay, 1, HandlerId::kDiffusion},
        {ModuleType::kSnapValueArray, 2, HandlerId::kFirstSnapValueArrayWrite},
        {ModuleType::kSnapValueArray, 5, HandlerId::kFirstSnapValueArrayWrite + 3},
    };
    for (const auto& c : cases)
        EXPECT_EQ(GetModuleDefinition(c.type)->InputHandlerId(c.input), c.handler) << c.type << " input " << c.input;
}

// The limits count blocks, not ports: 20 blocks of kMixer with two inputs each make 40 inputs, and
// 13 of kStereoMixer with three make 39. The argument is null, so for these types the answer can't
// depend on it.
TEST(Definitions, LimitTheBlocks) {
    const struct {
        int32_t type, most;
    } cases[] = {
        {ModuleType::kAdd, 40},      {ModuleType::kMixer, 20},    {ModuleType::kStereoMixer, 13},
        {ModuleType::kCrossfade, 8}, {ModuleType::kStereoPan, 8}, {ModuleType::kSelector, 16},
        {ModuleType::kRouter1M, 16}, {ModuleType::kRouter12, 2},  {ModuleType::kOscSend, 10},
        {ModuleType::kMacro, 40},
    };
    for (const auto& c : cases) EXPECT_EQ(Growing(c.type).MaxBlocks(nullptr), c.most) << c.type;
    // The smallest number differs by type: kMultiply keeps two blocks, kMerge one, and kInstrument
    // can lose them all.
    EXPECT_EQ(Growing(ModuleType::kMultiply).MinInputBlocks(nullptr), 2);
    EXPECT_EQ(Growing(ModuleType::kMerge).MinInputBlocks(nullptr), 1);
    EXPECT_EQ(Growing(ModuleType::kInstrument).MinInputBlocks(nullptr), 0);
}

// In these cases an output has either the list with its own number or -1 for no list, as the one
// of kMixer.
TEST(Definitions, FindTheListOfAnEventOutput) {
    const struct {
        int32_t type, output, list;
    } cases[] = {
        {ModuleType::kModulo, 0, 0},         {ModuleType::kModulo, 1, 1},         {ModuleType::kCompareEqual, 3, 3},
        {ModuleType::kStereoPan, 5, 5},      {ModuleType::kRouter1M, 2, 2},       {ModuleType::kMixer, 0, -1},
        {ModuleType::kDiffuserDelay, 0, -1}, {ModuleType::kSnapValueArray, 4, 4},
    };
    for (const auto& c : cases)
        EXPECT_EQ(GetModuleDefinition(c.type)->EventOutputListIndex(c.output), c.list)
            << c.type << " output " << c.output;
}
