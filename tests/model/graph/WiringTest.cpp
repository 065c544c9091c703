/*
 * Checks which wires may be drawn and where the signals they carry arrive. Two things are told
 * apart: the wires themselves, counted at the ports, and the feeding lists, which name the inputs
 * a signal finally reaches after passing macros and switches. Several edits are undone and redone,
 * and the text from Describe has to come back unchanged. Other tests cover deleting, the limit on
 * children and legacy mode.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "model/graph/FeedingWireConnection.h"
#include "model/instruments/LegacyMode.h"
#include "support/MessageBoxes.h"
#include "support/sound/TestDocument.h"

TEST(Wiring, EventsGoAnywhereAudioOnlyWhereItIsUnderstood) {
    TestDocument doc;
    TSModul* saw = doc.Add(ModuleType::kSawtooth);  // audio out; inputs: pitch (event), amplitude (audio)
    TSModul* fader = doc.Add("Fader");
    TSModul* add = doc.Add("+");
    TSModul* macro = doc.Add("Macro");
    // The In inside gives the macro its input 0, which one of the cases needs.
    doc.Add("In", macro);
    TSModul* lamp = doc.Add("Lamp");
    struct Case {
        TSModul* from;
        TSModul* to;
        int32_t input;
        bool allowed;
    };
    TSModul* other = doc.Add(ModuleType::kSawtooth);
    // The cases share one document, so an accepted wire stays for the next ones: other takes input
    // 1 over from the fader. The same input refuses the Sawtooth's own output, though it takes
    // audio from another.
    for (const Case& c :
         {Case{fader, saw, 0, true}, Case{fader, saw, 1, true}, Case{other, saw, 1, true}, Case{other, saw, 0, false},
          Case{saw, add, 0, true}, Case{saw, macro, 0, true}, Case{saw, saw, 1, false}})
        EXPECT_EQ(doc.Wire(c.from, 0, c.to, c.input), c.allowed)
            << c.from->mName.c_str() << " to " << c.to->mName.c_str() << "." << c.input;
    EXPECT_TRUE(lamp);
}

TEST(Wiring, ANewWireReplacesTheOldOneAndUndoPutsItBackInItsPlace) {
    TestDocument doc;
    TSModul* a = doc.Add(ModuleType::kSawtooth);
    TSModul* b = doc.Add(ModuleType::kSawtooth);
    TSModul* target[3];
    for (TSModul*& t : target) {
        t = doc.Add(ModuleType::kSawtooth);
        doc.Wire(a, 0, t, 1);
    }
    const std::string before = doc.Describe();
    // The middle one of a's three wires goes, so adding it at the end on undo would give another
    // order.
    doc.Wire(b, 0, target[1], 1);
    EXPECT_EQ(a->mppOutPort[0]->mNumWires, 2);
    EXPECT_EQ(target[1]->mppInPort[1]->mpSource, b->mppOutPort[0]);
    const std::string after = doc.Describe();
    doc.Undo();
    EXPECT_EQ(doc.Describe(), before);
    doc.Redo();
    EXPECT_EQ(doc.Describe(), after);
}

TEST(Wiring, AnOutputTakesFortyWires) {
    TestDocument doc;
    MessageBoxes boxes;
    TSModul* source = doc.Add(ModuleType::kSawtooth);
    for (int i = 0; i < 40; ++i) ASSERT_TRUE(doc.Wire(source, 0, doc.Add(ModuleType::kSawtooth), 1));
    TSModul* last = doc.Add(ModuleType::kSawtooth);
    EXPECT_FALSE(doc.Wire(source, 0, last, 1));
    EXPECT_THAT(boxes.LastText(), testing::HasSubstr("Too many wires"));
    // A refusal must leave no trace at either end.
    EXPECT_EQ(last->mppInPort[1]->mpWire, nullptr);
    EXPECT_EQ(source->mppOutPort[0]->mNumWires, 40);
    doc.Undo();
    doc.Redo();
    EXPECT_EQ(source->mppOutPort[0]->mNumWires, 40);
}

static std::vector<TSModul*> FedBy(const TSModul* module) {
    std::vector<TSModul*> fed;
    // One entry per connection, in the order of the list, so a test can check both who is fed and
    // in what order.
    for (const FeedingWireConnection* connection : *module->mppOutPort[0]->mpFeedingList)
        fed.push_back(connection->mpTarget->mpModule);
    return fed;
}

TEST(Wiring, SignalsPassMacros) {
    TestDocument doc;
    TSModul* source = doc.Add(ModuleType::kSawtooth);
    TSModul* macro = doc.Add("Macro");
    TSModul* in = doc.Add("In", macro);
    TSModul* out = doc.Add("Out", macro);
    TSModul* inside = doc.Add(ModuleType::kSawtooth, macro);
    TSModul* outside = doc.Add(ModuleType::kSawtooth);
    doc.Wire(source, 0, macro, 0);
    doc.Wire(in, 0, inside, 1);
    EXPECT_THAT(FedBy(source), testing::ElementsAre(inside));
    // Now the signal has a second way: through the In straight to the Out, and from the macro's
    // output to outside.
    doc.Wire(in, 0, out, 0);
    doc.Wire(macro, 0, outside, 1);
    EXPECT_THAT(FedBy(source), testing::ElementsAre(inside, outside));

    const std::string wired = doc.Describe();
    doc.Unwire(macro, 0);
    // The one wire before the macro carried both ways.
    EXPECT_THAT(FedBy(source), testing::IsEmpty());
    doc.Undo();
    EXPECT_EQ(doc.Describe(), wired);

    // A macro fed by itself ends the search.
    doc.Unwire(macro, 0);
    doc.Wire(macro, 0, macro, 0);
    TSModul* second = doc.Add("Macro");
    TSModul* secondIn = doc.Add("In", second);
    TSModul* secondOut = doc.Add("Out", second);
    doc.Wire(secondIn, 0, secondOut, 0);
    doc.Wire(macro, 0, second, 0);
    // Takes the place of the macro's wire to itself, so the circle now leads through two macros.
    // No source feeds it, and the search has to end with an empty list.
    doc.Wire(second, 0, macro, 0);
    EXPECT_TRUE(inside->mppInPort[1]->mpFeedingList->Count() == 0);
}

// Each Switch doubles the ways from the oscillator to the lamp.
TEST(Wiring, ManyWaysToOnePortAreWalkedOnce) {
    TestDocument doc;
    TSModul* saw = doc.Add("Sawtooth");
    TSModul* last = saw;
    // Sixty Switches make 2^60 ways, too many to walk one by one, yet the feeding list may hold
    // the lamp just once.
    for (int i = 0; i < 60; ++i) {
        TSModul* next = doc.Add(ModuleType::kSwitch);
        next->SetGrowMin(2);
        next->ApplyGrowMin();
        for (int input : {0, 1}) ASSERT_TRUE(doc.Wire(last, 0, next, input));
        last = next;
    }
    TSModul* lamp = doc.Add("Lamp");
    doc.Wire(last, 0, lamp, 0);
    EXPECT_EQ(saw->mppOutPort[0]->mpFeedingList->Count(), 1);
    doc.Unwire(lamp, 0);
    EXPECT_EQ(saw->mppOutPort[0]->mpFeedingList->Count(), 0);
}

TEST(Modules, DeletingAMacroTakesItsWiresAlongAndUndoBringsAllBack) {
    TestDocument doc;
    TSModul* source = doc.Add(ModuleType::kSawtooth);
    TSModul* macro = doc.Add("Macro");
    TSModul* in = doc.Add("In", macro);
    TSModul* inside = doc.Add(ModuleType::kSawtooth, macro);
    doc.Wire(source, 0, macro, 0);
    doc.Wire(in, 0, inside, 1);
    const std::string before = doc.Describe();
    doc.Delete(macro);
    EXPECT_EQ(doc.Root()->mNumChildren, 1);
    EXPECT_EQ(source->mppOutPort[0]->mNumWires, 0);
    const std::string after = doc.Describe();
    doc.Undo();
    EXPECT_EQ(doc.Describe(), before);
    doc.Redo();
    EXPECT_EQ(doc.Describe(), after);
}

TEST(Modules, AStructureHolds128) {
    TestDocument doc;
    TSModul* macro = doc.Add("Macro");
    for (int i = 0; i < kMaxChildren; ++i) ASSERT_TRUE(doc.Add("Fader", macro));
    EXPECT_EQ(doc.Add("Fader", macro), nullptr);
    // An In terminal is a child as well, so it is refused too and must not leave a port on the
    // macro.
    EXPECT_EQ(macro->AddInTerminal(0, true), nullptr);
    EXPECT_EQ(macro->mNumInPorts, 0);
}

TEST(Wiring, WhatOpenInputsMeanIsHeardAlsoInLegacyMode) {
    for (const bool legacy : {false, true}) {
        TestDocument doc;
        SetLegacyMode(doc.ensemble, legacy);
        TSModul *const power = doc.Add("Exp"), *const sum = doc.Add(ModuleType::kAdd);
        doc.Wire(power, 0, sum, 0);
        doc.Wire(sum, 0, doc.Add("Audio Out"), 0);
        // Nothing is wired to the Exp or to the second input of the sum, so a value above 1 comes
        // from what open inputs stand for.
        EXPECT_GT(doc.Play(64).back(), 1) << legacy;
    }
}

TEST(Wiring, LegacyModeEndsWithTheSameSound) {
    TestDocument doc;
    doc.ensemble.mLegacyModeOff = 0;
    TSModul* saw = doc.Add(ModuleType::kSawtooth);
    TSModul* macro = doc.Add("Macro");
    TSModul* pitch = doc.Add(ModuleType::kConstant, macro);
    doc.Wire(pitch, 0, doc.Add("Out", macro), 0);
    doc.Wire(macro, 0, saw, 0);
    pitch->SetNormalizedX(69);
    TSModul* level = doc.Add(ModuleType::kConstant);
    level->SetNormalizedX(1);
    doc.Wire(level, 0, saw, 1);
    doc.Wire(saw, 0, doc.Add("Audio Out"), 0);
    const auto peak = [&] {
        const std::vector<float> sound = doc.Play(44100);
        return *std::max_element(sound.begin(), sound.end());
    };
    const float before = peak();
    // Rules out silence, which would compare equal before and after.
    EXPECT_GT(before, 0.5f);
    MessageBoxes boxes;
    doc.ensemble.OfferLegacyModeOff("");
    EXPECT_FALSE(doc.ensemble.IsUnmodified());
    EXPECT_EQ(doc.ensemble.mLegacyModeOff, 1);
    EXPECT_NEAR(peak(), before, 0.01f);
    // The pitch still arrives once, through the macro.
    EXPECT_EQ(saw->mppInPort[0]->mpFeedingList->Count(), 1);
}
