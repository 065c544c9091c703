/*
 * Builds by hand the states that loading leaves behind, applies the fixups for them and checks the
 * new wiring. The fixture offers two faders and an adder in one macro, and SourceOf follows a wire
 * backwards from an input to the module that feeds it. A fixup can put modules into a wire, so the
 * tests ask for the source again afterwards.
 */
#include "model/files/LoadFixups.h"

#include <gtest/gtest.h>

#include "support/MessageBoxes.h"
#include "support/sound/TestDocument.h"

namespace {

// The members are initialised in this order, so doc must stay first. In the macro a, b and level
// are the children 0, 1 and 2.
struct LoadFixups : testing::Test {
    TestDocument doc;
    TSModul* macro = doc.Add("Macro");
    TSModul* a = doc.Add(ModuleType::kFader, macro);
    TSModul* b = doc.Add(ModuleType::kFader, macro);
    TSModul* level = doc.Add(ModuleType::kAdd, macro);

    // Gives null for an open input. The input number itself isn't checked.
    static TSModul* SourceOf(TSModul* module, int32_t input = 0) {
        TOutPort* source = module->mppInPort[input]->mpSource;
        return source ? source->mpModule : nullptr;
    }
};

}  // namespace

TEST_F(LoadFixups, AMergeCollectsTheSourcesOfOneInput) {
    TSModul* before = doc.Add(ModuleType::kMerge, macro);
    doc.Wire(a, 0, level, 0);
    const auto numberOf = [&](TSModul* module) { return macro->IndexOfChild(module); };
    // Each pair is a child number and an output. There is no child 99 and child 0 has no output 7,
    // so these two are dropped and three of five sources remain. They arrive in reverse: before at
    // input 0, b at 1 and a at 2.
    doc.ensemble.mMergeFixups = {
        {level->mppInPort[0], {{numberOf(a), 0}, {numberOf(b), 0}, {numberOf(before), 0}, {99, 0}, {0, 7}}}};
    doc.Root()->mFileVersion = 400;  // its panels are today's
    ApplyLoadFixups(doc.ensemble, doc.Root());
    TSModul* merge = SourceOf(level);
    ASSERT_TRUE(merge);
    ASSERT_EQ(merge->mType, ModuleType::kMerge);
    ASSERT_EQ(merge->mNumInPorts, 3);
    EXPECT_EQ(SourceOf(merge, 1), b);
    EXPECT_EQ(SourceOf(merge, 2), a);
    ASSERT_EQ(SourceOf(merge, 0)->mType, ModuleType::kStepFilter);  // between two Merges
    EXPECT_EQ(SourceOf(SourceOf(merge, 0)), before);
    EXPECT_TRUE(doc.ensemble.mMergeFixups.empty());
}

TEST_F(LoadFixups, AMergeTakesFortySources) {
    MessageBoxes boxes;
    // One source more than a Merge takes: the last is left out and a message tells about it.
    const std::vector<std::pair<int32_t, int32_t>> sources(41, {macro->IndexOfChild(a), 0});
    ResolveMergeFixup({level->mppInPort[0], sources});
    EXPECT_EQ(SourceOf(level)->mNumInPorts, 40);
    EXPECT_FALSE(boxes.LastText().empty());
}

TEST_F(LoadFixups, FiltersAndValuesTakeOverWires) {
    TSModul* merge = doc.Add(ModuleType::kMerge, macro);
    doc.Wire(a, 0, merge, 0);
    doc.Wire(merge, 0, level, 0);
    // The filter goes behind the Merge and takes over its wire to level.
    ApplyStepFilterFixup(merge);
    TSModul* filter = SourceOf(level);
    ASSERT_EQ(filter->mType, ModuleType::kStepFilter);
    EXPECT_EQ(SourceOf(filter), merge);

    // Counted after the filter was added, so the replacement must leave the number as it is.
    const int32_t count = macro->mNumChildren;
    InsertValueModuleFixup(merge);  // it has one input: the Value replaces it
    ASSERT_EQ(SourceOf(filter)->mType, ModuleType::kValue);
    EXPECT_EQ(SourceOf(SourceOf(filter)), a);
    EXPECT_EQ(macro->mNumChildren, count);
}
