/*
 * Checks the numbers and places that edits in a structure give to modules: controls created for
 * inputs, places for new modules, boxes moved beyond the edge, and box sizes. Results are compared
 * with the module catalogue, with the rectangles of the other boxes or with a table of expected
 * sizes.
 */
#include "model/graph/StructureEdits.h"

#include <gtest/gtest.h>

#include "model/graph/ModulMoveCommand.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/BoxLayout.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"
#include "support/sound/HeardDocument.h"

TEST(StructureEdits, EveryInputsControlHasTheCataloguesNumbers) {
    for (int32_t type = 0; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* descriptor = GetModuleDescriptor(type);
        if (!descriptor || !descriptor->mInPorts.Count() || type == ModuleType::kAudioOut) continue;
        TestDocument doc;
        doc.host.busy = true;
        TSModul* module = doc.Add(type, doc.Add(ModuleType::kInstrument));
        for (int32_t i = 0; i < module->mNumInPorts; ++i) {
            TInPort& input = *module->mppInPort[i];
            CreateControlFor(input);
            // A control appears exactly where CanCreateControlFor allows one; inputs without one
            // are skipped.
            ASSERT_EQ(input.mpSource != nullptr, CanCreateControlFor(input));
            if (!input.mpSource) continue;
            SCOPED_TRACE(std::to_string(type) + " " + input.mLabel.Text());
            const InputPortEntry& entry = *input.GetDescriptorEntry();
            const TSModul& control = *input.mpSource->mpModule;
            EXPECT_EQ(control.GetRangeMin(), entry.mMin);
            EXPECT_EQ(control.GetRangeMax(), entry.mMax);
            EXPECT_EQ(control.mpParamX->defaultValue, control.mpParamX->value);
            if (control.mType != ModuleType::kFader) continue;
            // The catalogue's default may lie outside its range, so it is clamped first. The
            // tolerance grows with the range: 0.001 for a range of 100.
            EXPECT_NEAR(control.GetDisplayValue(), std::clamp(entry.mDefault, entry.mMin, entry.mMax),
                        1e-5 * (entry.mMax - entry.mMin));
        }
    }
}

TEST(StructureEdits, NewThingsTakeFreePlaces) {
    TestDocument doc;
    TSModul* instrument = doc.Add(ModuleType::kInstrument);
    doc.Add(ModuleType::kKnob, doc.Add(ModuleType::kMacro, instrument));
    for (int32_t i = 0; i < 12; ++i)
        for (const int32_t type : {ModuleType::kIn, ModuleType::kOut, ModuleType::kKnob}) doc.Add(type, instrument);
    const TSModul* filter = doc.Add(ModuleType::kLadderFM, instrument);
    for (int32_t i = 0; i < filter->mNumInPorts; ++i) CreateControlFor(*filter->mppInPort[i]);

    std::vector<TRect> controls;
    for (int32_t i = 0; i < instrument->mNumChildren; ++i) {
        const TSModul& module = *instrument->mppChild[i];
        // Knobs are let off as the module under test, but the other modules still have to keep
        // clear of them.
        for (const TRect& other : GetSiblingBoxRects(module))
            EXPECT_TRUE(module.mType == ModuleType::kKnob || !other.Intersects(GetBoxRect(module))) << i;
        if (!module.IsShownOnPanel(1)) continue;
        const TPoint corner = module.mpCtrlData->GetViewData(1)->mRect.GetTopLeft();
        const TRect control = {corner.x, corner.y, corner.x + 44, corner.y + 60};  // the macro's knob is as large
        // Compared with the controls before it, so that each pair is looked at once.
        for (const TRect& other : controls) EXPECT_FALSE(other.Intersects(control)) << i;
        controls.push_back(control);
    }
}

// No window could show one there. Whatever moves for it belongs to the step, or has happened before a file is open.
TEST(StructureEdits, NoBoxStandsBeyondTheEdge) {
    for (const bool isInMacro : {false, true}) {
        HeardDocument doc;
        if (isInMacro) doc.Add("Fader", doc.Add("Macro"));
        // Asked anew at each use, because doc.Open below loads the modules again.
        const auto getStructure = [&] { return isInMacro ? doc.Root()->FindByType(ModuleType::kMacro) : doc.Root(); };
        const auto getCorners = [&] {
            std::vector<TPoint> corners;
            for (int32_t i = 0; i < getStructure()->mNumChildren; ++i)
                corners.push_back(getStructure()->mppChild[i]->mpStructView->mRect.GetTopLeft());
            return corners;
        };
        doc.Add("Fader", getStructure());
        const std::vector<TPoint> before = getCorners();
        const auto place = [&] { getStructure()->mppChild[1]->mpStructView->SetRect({-40, 60, 0, 100}, false); };
        // Bringing the left edge from -40 to 8 takes a shift by 48, and the neighbour moves by the
        // same amount to keep their distance; the heights stay.
        const std::vector<TPoint> inside = {before[0] + TPoint{48, 0}, {8, 60}};
        RunGroup(*doc.ensemble.mCommandManager, "Move", [&] {
            // Executed before the box is placed, so that undo can put back both corners, also the
            // one that place doesn't touch.
            doc.ensemble.mCommandManager->Execute(new ModulMoveCommand);
            place();
        });
        EXPECT_EQ(getCorners(), inside);
        doc.Undo();
        EXPECT_EQ(getCorners(), before);
        // Without a command this time: the correction has to come from opening the file.
        place();
        doc.Open(doc.Save());
        EXPECT_EQ(getCorners(), inside);
    }
}

TEST(StructureEdits, BoxesAreAsLargeAsTheirPortsNeed) {
    // lastInput and firstOutput are the tops of those ports. The numbers fit ports 16 apart and a
    // single output level with the middle of the inputs: SawFM would have inputs at 4, 20 and 36,
    // and its output is at 20.
    const struct {
        int32_t type, inputs, outputs, width, height, lastInput, firstOutput;
    } cases[] = {{ModuleType::kSawtooth, 1, 1, 87, 55, 12, 12}, {ModuleType::kSawFM, 3, 1, 87, 71, 36, 20},
                 {ModuleType::kMacro, 10, 10, 87, 183, 148, 4}, {ModuleType::kSwitch, 2, 1, 71, 55, 20, 12},
                 {ModuleType::kAdd, 2, 1, 31, 47, 16, 8},       {ModuleType::kMultiplyAdd, 3, 1, 31, 63, 32, 16},
                 {ModuleType::kInvert, 1, 1, 31, 39, 4, 4},     {ModuleType::kGate, 1, 1, 87, 15, 0, 0}};
    for (const auto& c : cases) {
        const BoxLayout box(c.type, c.inputs, c.outputs);
        EXPECT_EQ(std::tuple(box.width, box.height, box.GetPortTop(true, c.inputs - 1), box.GetPortTop(false, 0)),
                  std::tuple(c.width, c.height, c.lastInput, c.firstOutput))
            << c.type;
    }
}
