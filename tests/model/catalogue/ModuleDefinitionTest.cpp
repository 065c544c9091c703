#include "model/catalogue/ModuleDefinition.h"

#include <gtest/gtest.h>

#include <algorithm>

static const GIOPModuleDefinition& Growing(int32_t type) {
    return dynamic_cast<const GIOPModuleDefinition&>(*GetModuleDefinition(type));
}

TEST(Definitions, ExistForTheTypesThatGrowOrAdapt) {
    int32_t count = 0;
    for (int32_t type = -1; type <= kNumModuleTypes; ++type) {
        const ModuleDefinition* definition = GetModuleDefinition(type);
        if (!definition) continue;
        ++count;
        EXPECT_EQ(definition->TypeId(), type);
        EXPECT_EQ(definition, GetModuleDefinition(type));
        // A new module starts with the ports of the catalogue.
        const ModuleDescriptor& descriptor = *GetModuleDescriptor(type);
        for (int32_t i = 0; i < descriptor.mInPorts.Count() && type != 502; ++i) {  // which tries out odd blocks
            EXPECT_STREQ(definition->InputDefinition(i).GetEntry()->mLabel, descriptor.mInPorts[i].mLabel);
            EXPECT_EQ(definition->InputHandlerId(i), descriptor.mInPorts[i].mId) << descriptor.mName << " input " << i;
        }
        for (int32_t i = 0; i < descriptor.mOutPorts.Count(); ++i)
            EXPECT_EQ(definition->OutputDefinition(i).GetEntry(), &descriptor.mOutPorts[i]) << descriptor.mName;
    }
    EXPECT_EQ(count, 57);
    for (int32_t type : {100, 170, 501}) EXPECT_FALSE(GetModuleDefinition(type));
    EXPECT_THROW(GetModuleDefinition(112)->InputDefinition(1), std::out_of_range);
    EXPECT_THROW(GetModuleDefinition(14)->InputDefinition(0), std::out_of_range);
}

TEST(Definitions, NumberTheHandlersOfGrowingInputs) {
    const struct {
        int32_t type, input, handler;
    } cases[] = {
        {110, 7, 507},   {111, 0, 564},  {417, 3, 695},   {13, 9, 373},   {24, 2, -1},
        {134, 2, 93},    {154, 0, 9017}, {154, 16, 9033}, {155, 1, 9054}, {156, 6, 759},
        {156, 7, 3},     {157, 3, 789},  {157, 4, 810},   {157, 5, 1},    {158, 0, 9000},
        {158, 16, 9016}, {159, 8, 9066}, {160, 1, 9035},  {161, 1, 9052}, {162, 2, 9057},
        {163, 2, 343},   {340, 1, 61},   {342, 1, 62},    {529, 2, 832},  {529, 5, 835},
    };
    for (const auto& c : cases)
        EXPECT_EQ(GetModuleDefinition(c.type)->InputHandlerId(c.input), c.handler) << c.type << " input " << c.input;
}

TEST(Definitions, LimitTheBlocks) {
    const struct {
        int32_t type, most;
    } cases[] = {
        {110, 40}, {156, 20}, {157, 13}, {158, 8}, {159, 8}, {154, 16}, {161, 16}, {163, 2}, {13, 10}, {4, 40},
    };
    for (const auto& c : cases) EXPECT_EQ(Growing(c.type).MaxBlocks(nullptr), c.most) << c.type;
    EXPECT_EQ(Growing(111).MinInputBlocks(nullptr), 2);
    EXPECT_EQ(Growing(417).MinInputBlocks(nullptr), 1);
    EXPECT_EQ(Growing(9).MinInputBlocks(nullptr), 0);
}

TEST(Definitions, FindTheListOfAnEventOutput) {
    const struct {
        int32_t type, output, list;
    } cases[] = {
        {121, 0, 0}, {121, 1, 1}, {125, 3, 3}, {159, 5, 5}, {161, 2, 2}, {156, 0, -1}, {342, 0, -1}, {529, 4, 4},
    };
    for (const auto& c : cases)
        EXPECT_EQ(GetModuleDefinition(c.type)->EventOutputListIndex(c.output), c.list)
            << c.type << " output " << c.output;
}
