#include <gtest/gtest.h>

#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/PortBlockCommands.h"
#include "support/sound/TestDocument.h"

// A module in a document, with a constant at each input. Its output value after the start.
static float Result(const char* type, std::initializer_list<float> inputs) {
    TestDocument doc;
    TSModul* module = doc.Add(type);
    const int32_t missing = static_cast<int32_t>(inputs.size()) - module->mNumInPorts;
    if (missing > 0)
        doc.ensemble.mCommandManager->Execute(new PortBlockCreateCommand(module, module->mNumInPorts, missing, 0, 0));
    int32_t index = 0;
    for (float value : inputs) {
        TSModul* constant = doc.Add(TSModul::kConstant);
        constant->SetRangeMin(value);
        doc.Wire(constant, 0, module, index++);
    }
    doc.Wire(module, 0, doc.Add("Audio Out"), 0);
    doc.ensemble.UpdateModulesFull();
    return *module->mpMem->Word(module->mppOutPort[0]->mSlot);
}

TEST(Routing, SumsAndProductsOfEvents) {
    EXPECT_EQ(Result("+", {2, 3}), 5);
    EXPECT_EQ(Result("+", {2, 3, 4, 5}), 14);
    EXPECT_EQ(Result("X", {2, 3, 4}), 24);
}
