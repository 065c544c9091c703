/*
 * Checks what an instrument shows to the host and to its neighbours: automation names, ids and
 * ranges, sends, tuning, panel colours and voice reduction. The fixture starts with a document
 * holding one instrument; the tests add modules, call the instrument or the ensemble directly and
 * compare the results with fixed values. Ids inside an instrument count from 1, while the lookups
 * by index count from 0 and the ensemble lays the instruments' ranges end to end. Several tests
 * also undo a step and expect the earlier numbering back.
 */
#include <gtest/gtest.h>

#include "engine/ModuleRuntimeRecord.h"
#include "model/instruments/AutomationInfo.h"
#include "model/parameters/TSrcVar.h"
#include "support/MessageBoxes.h"
#include "support/sound/TestDocument.h"

namespace {

struct Instruments : testing::Test {
    // Members initialise in this order, and each needs the one before: module comes from doc,
    // instrument from module.
    TestDocument doc;
    TSModul* module = doc.Add("Instrument");
    TInstr& instrument = *module->mpInstr;

    TSModul* AddNamed(const char* type, const char* name, TSModul* structure) {
        TSModul* added = doc.Add(type, structure);
        added->SetName(name);
        return added;
    }
    // Takes an id that counts from 1 and passes the index that counts from 0. The buffer holds
    // size characters plus a terminator and is filled with '#', so a name written without a
    // terminator comes back longer than size and fails the length check.
    std::string HostName(int32_t id, int32_t size) {
        std::string name(size + 1, '#');
        instrument.GetAutomationName(id - 1, name.data(), size);
        return name.c_str();
    }
};

}  // namespace

TEST_F(Instruments, HostNamesFitWhateverLengthTheHostHas) {
    module->SetName("Synth");
    TSModul* outer = AddNamed("Macro", "Osc", module);
    TSModul* control = AddNamed("Fader", "Freq", AddNamed("Macro", "Mod", outer));
    instrument.SetHideNameInAutomation(false);
    const int32_t id = control->mpParamX->automationId;
    ASSERT_GT(id, 0);
    EXPECT_EQ(HostName(id, 32), "Synth:Osc:Mod:Freq");
    // The full name has 18 characters. With room for 12 the middle levels give way to two dots,
    // "Synth:" + ".." + "Freq" being exactly 12, and with room for 4 just the control's own name
    // is left.
    EXPECT_EQ(HostName(id, 12), "Synth:..Freq");
    EXPECT_EQ(HostName(id, 4), "Freq");
    instrument.SetHideNameInAutomation(true);
    // An id without a parameter is shown by its place in the whole ensemble: base 40 + id 90 =
    // 130. That text needs 13 characters, so at 8 the short form without a number has to do.
    instrument.mAutomationBase = 40;
    EXPECT_EQ(HostName(90, 24), "{reserved130}");
    EXPECT_EQ(HostName(90, 8), "{resrvd}");
    for (int32_t size = 1; size < 40; ++size) EXPECT_LE(HostName(id, size).size(), size_t(size));
}

TEST_F(Instruments, ADeletedOneComesBackToTheHostWhereItWas) {
    TSModul* next = doc.Add("Instrument");
    const int32_t own = instrument.mAutomationBase, others = next->mpInstr->mAutomationBase;
    // The instrument reference is read again after the undo, so the test relies on undo bringing
    // back the same object and not a copy.
    doc.Delete(instrument.mModule);
    EXPECT_EQ(next->mpInstr->mAutomationBase, own);
    doc.Undo();
    EXPECT_EQ(instrument.mAutomationBase, own);
    EXPECT_EQ(next->mpInstr->mAutomationBase, others);
}

TEST_F(Instruments, AutomationIdsSwapAndCloseUpWithUndo) {
    TSrcVar* first = doc.Add("Fader", module)->mpParamX;
    TSrcVar* pad = doc.Add("XY", module)->mpParamX;
    TSrcVar* last = doc.Add("Button", module)->mpParamX;
    const auto ids = [&] {
        return std::vector<int32_t>{first->automationId, pad->automationId, pad->module->mpParamY->automationId,
                                    last->automationId};
    };
    const std::vector<int32_t> before = ids();
    // The wanted id is already taken by the button, so the two trade places and no id occurs
    // twice.
    instrument.SetAutomationId(first->module, last->automationId, false);
    EXPECT_EQ(first->automationId, before[3]);
    EXPECT_EQ(last->automationId, before[0]);
    instrument.SetAutomationId(first->module, 50, false);
    const std::vector<int32_t> scattered = ids();
    // Closing up does not sort by the old ids: the fader held 50 and still becomes 1. The range
    // shrinks to 5, one more than the highest id, and a single undo brings back both the scattered
    // ids and the range of 100.
    instrument.CompressAutomationIds();
    EXPECT_EQ(ids(), (std::vector<int32_t>{1, 2, 3, 4}));
    EXPECT_EQ(instrument.mMaxAutomationId, 5);
    doc.Undo();
    EXPECT_EQ(ids(), scattered);
    EXPECT_EQ(instrument.mMaxAutomationId, 100);
    // Index 49 is id 50, which the fader has again after the undo.
    EXPECT_EQ(instrument.FindAutomationParam(49), first);
}

TEST_F(Instruments, HostRangesLieSideBySide) {
    TInstr& second = *doc.Add("Instrument")->mpInstr;
    TInstr& third = *doc.Add("Instrument")->mpInstr;
    TEnsemble& ensemble = doc.ensemble;
    for (TInstr* each : {&instrument, &second, &third}) ensemble.AddToAutomationOrder(each);
    const auto bases = [&] {
        return std::vector<int32_t>{instrument.mAutomationBase, second.mAutomationBase, third.mAutomationBase};
    };
    EXPECT_EQ(bases(), (std::vector<int32_t>{0, 100, 200}));
    // Each range is 100 wide, so moving the second instrument up exchanges bases 0 and 100 and
    // leaves the third at 200.
    ensemble.MoveAutomationInstrumentUp(&second);
    EXPECT_EQ(bases(), (std::vector<int32_t>{100, 0, 200}));
    doc.Undo();
    EXPECT_EQ(bases(), (std::vector<int32_t>{0, 100, 200}));
    // A smaller range pulls the later ones down: 20, then 20 + 100 = 120, with 20 + 100 + 100 =
    // 220 ids in all.
    instrument.SetMaxAutomationId(20);
    EXPECT_EQ(bases(), (std::vector<int32_t>{0, 20, 120}));
    EXPECT_EQ(ensemble.GetAutomationIdCount(), 220);
    ensemble.RemoveFromAutomationOrder(&second);
    EXPECT_EQ(third.mAutomationBase, 20);
    char name[17];
    // Index 500 lies beyond the 120 ids that are left, so the name carries the number counted from
    // 1, which is 501.
    ensemble.GetAutomationName(500, name, 16);
    EXPECT_STREQ(name, "{unused501}");
    EXPECT_EQ(ensemble.GetAutomationIdCount(), 120);
    ensemble.Clear();
    EXPECT_EQ(ensemble.GetAutomationIdCount(), 0);
}

TEST_F(Instruments, SendsHaveNamesOfTheirOwn) {
    TSModul* a = AddNamed("Send", "Lfo", module);
    TSModul* b = AddNamed("Send", "Lfo", module);
    // Names are made distinct here: the first send keeps "Lfo" and the second gets a number, so
    // that a search by name has one answer.
    instrument.RebuildSendList();
    EXPECT_EQ(b->mName.Text(), "Lfo 1");
    EXPECT_EQ(instrument.FindSendByName("Lfo"), a);
    EXPECT_EQ(instrument.FindSendByName("Off"), nullptr);
    // A nested instrument keeps its sends to itself, so neither the search nor the count of the
    // outer one includes "Inside".
    TSModul* nested = doc.Add("Instrument", module);
    AddNamed("Send", "Inside", nested);
    instrument.RebuildSendList();
    EXPECT_EQ(instrument.FindSendByName("Inside"), nullptr);
    EXPECT_EQ(instrument.CountSends(), 2);
}

TEST_F(Instruments, TuningReachesInstrumentsInsideMacros) {
    TInstr& inner = *doc.Add("Instrument", doc.Add("Macro", module))->mpInstr;
    inner.SetTuning(0.5f, false, kGuiContext);
    // The outer tuning is added to what the inner instrument has of its own, 0.5 + 2 = 2.5,
    // although a macro lies between them.
    instrument.SetTuning(2, false, kGuiContext);
    EXPECT_FLOAT_EQ(inner.GetTuning(), 2.5f);
}

TEST_F(Instruments, ColoursFollowTheNineThatAreChosen) {
    *instrument.mColors[0] = 0xFF808080;
    *instrument.mColors[9] = 0xFFFF0000;
    instrument.DerivePanelColors();
    // Pairs of cell and derived colour. Alpha stays at 0xFF throughout; in cell 10 the red of cell
    // 9 drops from 0xFF to 0xB2, about 70 per cent.
    const std::pair<int32_t, uint32_t> expected[] = {{1, 0xFFCCCCCC},  {2, 0xFF6A6A6A},  {4, 0xFF6C6C6C},
                                                     {5, 0xFF4B4B4B},  {10, 0xFFB20000}, {15, 0xFFD5B4B4},
                                                     {21, 0xFFBBBBBB}, {22, 0xFF343434}};
    for (const auto& [cell, color] : expected) EXPECT_EQ(*instrument.mColors[cell], color) << cell;
}

TEST_F(Instruments, AnOverloadTakesVoicesInTurn) {
    TInstr& second = *doc.Add("Instrument")->mpInstr;
    for (TInstr* each : {&instrument, &second}) {
        each->mModule->SetAutoVoiceReduction(true);
        each->SetVoices(3);
    }
    TSModul *sound = doc.Add("Noise", module), *sum = doc.Add("}", module), *out = doc.Add(ModuleType::kOut, module);
    doc.Wire(sound, 0, sum, 0);
    doc.Wire(sum, 0, out, 0);
    doc.Wire(module, 0, doc.Add(ModuleType::kAudioOut), 0);
    MessageBoxes boxes;
    std::string voices;
    // Both start with 3 voices and each call takes one voice from one of them, alternating, down
    // to 1 each. The noise must follow at once, or voices would still be computed that the
    // instrument no longer has.
    for (int32_t i = 0; i < 4; ++i) {
        doc.ensemble.ReduceVoicesAfterOverload();
        EXPECT_EQ(sound->mpMem->mNumVoices, instrument.GetVoices()) << "That many are computed.";
        voices += std::to_string(instrument.GetVoices()) + std::to_string(second.GetVoices()) + " ";
    }
    EXPECT_EQ(voices, "23 22 12 11 ");
    EXPECT_TRUE(boxes.shown.empty());
    // With one voice each there is nothing left to take, so the user is told instead.
    doc.ensemble.ReduceVoicesAfterOverload();
    EXPECT_EQ(boxes.shown.size(), 1u);
}

TEST_F(Instruments, ADocumentCanBeClearedAndUsedAgain) {
    doc.Add("Fader", doc.Add("Macro", module));
    doc.ensemble.UpdateModulesFull();
    // Clearing also drops the undo history. The fixture's module and instrument are not used from
    // here on, and the root is initialised again before anything is added.
    doc.ensemble.Clear();
    EXPECT_EQ(doc.Root()->mNumChildren, 0);
    EXPECT_FALSE(doc.ensemble.CanUndo());
    doc.Root()->InitEnsembleRoot();
    EXPECT_NE(doc.Add("Instrument")->mpInstr, nullptr);
}
