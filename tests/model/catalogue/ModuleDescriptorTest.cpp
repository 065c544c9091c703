/*
 * Checks the module catalogue as plain data, without building a document. AllTypes collects the
 * numbers that have a descriptor, and most tests loop over them, so a new module is covered as
 * soon as it is in the catalogue. The first test pins totals instead: adding a module or changing
 * a port there means counting again. The rest looks at port ids, pictures, help texts and the
 * ranges of the controls that are made for inputs.
 */
#include "model/catalogue/ModuleDescriptor.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <vector>
#include "platform/Resources.h"

namespace {

// The type numbers have holes, so a null descriptor decides what is left out. The result is in
// ascending order.
std::vector<int32_t> AllTypes() {
    std::vector<int32_t> types;
    for (int32_t type = 0; type < kNumModuleTypes; ++type)
        if (GetModuleDescriptor(type)) types.push_back(type);
    return types;
}

bool IsAudio(PortKind kind) { return kind == kMonoAudio || kind == kPolyAudio; }

}  // namespace

// Files, kernels and event handlers know types and ports by these numbers.
TEST(Catalogue, HoldsEveryTypeWithItsPorts) {
    EXPECT_EQ(AllTypes().size(), 268u);
    // The first and the last number lie outside the table and must give null like the unused ones,
    // so the lookup has to check its range before it reads.
    for (int32_t absent : {-1, 0, 3, 8, 403, 521, 535, 2147483647}) EXPECT_FALSE(GetModuleDescriptor(absent)) << absent;
    EXPECT_STREQ(GetModuleDescriptor(ModuleType::kMacro)->mName, "Macro");
    EXPECT_STREQ(GetModuleDescriptor(ModuleType::kVoiceShift)->mName, "Voice Shift");

    // The maps are compared as a whole later, so a kind that isn't expected fails as an additional
    // key.
    std::map<int, int> inputs, outputs, controls;
    int monoOnly = 0, monoAllowed = 0, fixedNames = 0, editableInfos = 0, renamable = 0;
    for (int32_t type : AllTypes()) {
        const ModuleDescriptor& descriptor = *GetModuleDescriptor(type);
        for (const InputPortEntry& port : descriptor.mInPorts) {
            ++inputs[port.mKind];
            ++controls[port.mCreateControl];
            renamable += port.mRenamable;
        }
        for (const OutputPortEntry& port : descriptor.mOutPorts) ++outputs[port.mKind];
        // A comparison adds 1 when it is true and 0 when not, so these sums count modules.
        monoOnly += descriptor.mMonoRule == kMonoOnly;
        monoAllowed += descriptor.mMonoRule == kMonoBySwitch;
        fixedNames += !descriptor.mLabelEditable;
        editableInfos += descriptor.mInfoEditable;
    }
    using Counts = std::map<int, int>;
    EXPECT_EQ(inputs, (Counts{{kMonoAudio, 39}, {kPolyAudio, 424}, {kMonoEvent, 72}, {kPolyEvent, 346}}));
    EXPECT_EQ(outputs, (Counts{{kMonoAudio, 23}, {kPolyAudio, 174}, {kMonoEvent, 91}, {kPolyEvent, 138}}));
    // Each input is counted once by its kind and once by its control, so both maps add up to 881:
    // 39 + 424 + 72 + 346 and 40 + 35 + 22 + 758 + 4 + 8 + 14.
    EXPECT_EQ(controls, (Counts{{kTriggerButton, 40},
                                {kGateButton, 35},
                                {kToggleButton, 22},
                                {kFader, 758},
                                {kFaderAlternative, 4},
                                {kLevelFader, 8},
                                {kGrainTimeFader, 14}}));
    // Together with the 200 of the next line this leaves 12 of the 268 types with another rule.
    EXPECT_EQ(monoOnly, 56);
    EXPECT_EQ(monoAllowed, 200);
    EXPECT_EQ(fixedNames, 41);
    EXPECT_EQ(editableInfos, 69);
    EXPECT_EQ(renamable, 17);
}

// A port whose id lies outside the run-time record would read or write the memory of another module.
TEST(Catalogue, RecordsHaveRoomForEveryPort) {
    for (int32_t type : AllTypes()) {
        const ModuleDescriptor& descriptor = *GetModuleDescriptor(type);
        SCOPED_TRACE(descriptor.mName);
        const bool hasNoRecord = type == ModuleType::kIn || type == ModuleType::kReceive ||
                                 type == ModuleType::kSwitch;  // their signals pass through
        int32_t eventOutputs = 0;
        // Input ids can be handler numbers as well as places in the record, as the gate of
        // kGrainCloud shows, so they aren't measured against the size of the record.
        for (const InputPortEntry& port : descriptor.mInPorts) EXPECT_LT(port.mId, 10000) << port.mLabel;
        for (const OutputPortEntry& port : descriptor.mOutPorts) {
            // Ids count from 0: a record of 4 words has room for the ids 0 to 3.
            EXPECT_LT(port.mId, descriptor.mNumStateWords) << port.mLabel;
            eventOutputs += !IsAudio(port.mKind) && !hasNoRecord;
        }
        // The three types without a record must report no lists, even if they have event outputs.
        EXPECT_EQ(descriptor.CountEventOutputLists(), eventOutputs);
    }
}

TEST(Catalogue, EveryIconHasItsPicture) {
    for (int32_t type : AllTypes()) {
        const int32_t icon = GetModuleDescriptor(type)->mIconPicture;
        // Icon 0 means that the module has no picture. For other numbers an empty result means
        // that the resource is missing.
        EXPECT_TRUE(!icon || !platform::FindResource("PICTURE", icon).empty()) << type;
    }
}

// The order of audio inputs in the record differs from the order on the box.
TEST(Catalogue, GivesTheCloudItsSlots) {
    // The index is the place on the box, the value the id: input 8 has slot 9, while slot 7
    // belongs to input 12. Each slot from 0 to 15 occurs once, so no two inputs share one.
    const int32_t slots[] = {HandlerId::kGrainCloudGate, 0, 1, 2, 3, 4, 5, 6, 9, 10, 11, 12, 7, 8, 13, 14, 15};
    const auto& ports = GetModuleDescriptor(ModuleType::kGrainCloud)->mInPorts;
    // This has to stop the test, because with more ports the loop would read behind the end of
    // slots.
    ASSERT_EQ(ports.Count(), static_cast<int32_t>(std::size(slots)));
    for (int32_t i = 0; i < ports.Count(); ++i) EXPECT_EQ(ports[i].mId, slots[i]) << ports[i].mLabel;
}

TEST(Catalogue, ExplainsEverythingAndMakesUsableControls) {
    for (int32_t type : AllTypes()) {
        const ModuleDescriptor& descriptor = *GetModuleDescriptor(type);
        SCOPED_TRACE(descriptor.mName);
        EXPECT_NE(*descriptor.mInfo, 0);
        for (const InputPortEntry& port : descriptor.mInPorts) {
            EXPECT_NE(*port.mHelp, 0) << port.mLabel;
            EXPECT_NE(*port.mLongName, 0) << port.mLabel;
            EXPECT_LT(port.mMin, port.mMax) << port.mLabel;
            // The step is a divisor below, so 0 would leave no usable number of steps.
            EXPECT_GT(port.mStep, 0) << port.mLabel;
            EXPECT_LE(port.mStep, port.mMax - port.mMin) << port.mLabel;
            EXPECT_TRUE(port.mDefault >= port.mMin && port.mDefault <= port.mMax) << port.mLabel;
            // The default has to lie a whole number of steps above the minimum. With a range from
            // 0 to 1 in steps of 0.25, a default of 0.5 gives 2 and passes, but 0.6 gives 2.4 and
            // fails. The small tolerance allows for rounding in floats.
            const float steps = (port.mDefault - port.mMin) / port.mStep;
            EXPECT_NEAR(steps, std::round(steps), 0.001f) << port.mLabel << " can't come back to its default";
        }
        for (const OutputPortEntry& port : descriptor.mOutPorts) EXPECT_NE(*port.mHelp, 0) << port.mLabel;
    }
    // Growing ports take their texts from the entry behind the counted ones.
    EXPECT_EQ(GetModuleDescriptor(ModuleType::kMacro)->mInPorts.Count(), 0);
    // With a count of 0, index 0 is already the entry behind the counted ones, so the index
    // operator has to accept it.
    EXPECT_STREQ(GetModuleDescriptor(ModuleType::kMacro)->mInPorts[0].mLabel, "In");
    EXPECT_TRUE(GetModuleDescriptor(ModuleType::kMacro)->mInPorts[0].mInfoEditable);
}
