// Inputs that leave a running module, or come back to it. The module then says what one says that was built so.
#include <gtest/gtest.h>

#include "engine/EngineHold.h"
#include "model/graph/MuteCommands.h"
#include "model/graph/PortBlockCommands.h"
#include "model/instruments/LegacyMode.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/VoiceCommands.h"
#include "model/parameters/TSrcVar.h"
#include "support/sound/HeardDocument.h"

namespace {

constexpr int32_t kPort = 1, kKey = 60;

// A note on with velocity 0 counts as the release of the key in MIDI.
void PlayKey(HeardDocument& doc, bool down) {
    doc.ensemble.DispatchMidiIn(kPort, kMidiNoteOn, 0, kKey, down ? 127 : 0, kGuiContext);
}

// Adds a module and then, in one command, the ports it lacks, behind those it has. Numbers that
// the type has from the start add nothing.
TSModul* AddGrown(HeardDocument& doc, int32_t type, int32_t inputs, int32_t outputs, TSModul* structure) {
    TSModul* module = doc.Add(type, structure);
    const int32_t ins = module->mNumInPorts, outs = module->mNumOutPorts;
    if (inputs > ins || outputs > outs)
        doc.ensemble.mCommandManager->Execute(
            new PortBlockCreateCommand(module, ins, inputs - ins, outs, outputs - outs));
    return module;
}

// Plays a block first, so that what was changed before the call can reach the outputs. Voice 0
// alone is read. The vector is as long as the module has outputs now, so a comparison also shows
// an output that has left.
std::vector<float> Outputs(HeardDocument& doc, const TSModul& module) {
    doc.Play(64);
    std::vector<float> values;
    for (int32_t i = 0; i < module.mNumOutPorts; ++i) values.push_back(module.GetOutputValue(0, i));
    return values;
}

}  // namespace

TEST(GrowingPorts, ThatStayKeepTheirValues) {
    const struct {
        int32_t type, first, block, outputs;  // before the blocks, in each, and of the module
    } cases[] = {{ModuleType::kAdd, 0, 1, 1},       {ModuleType::kMultiply, 0, 1, 1},
                 {ModuleType::kMixer, 0, 2, 1},     {ModuleType::kStereoMixer, 0, 3, 2},
                 {ModuleType::kStereoPan, 1, 1, 6}, {ModuleType::kCrossfade, 1, 2, 3},
                 {ModuleType::kSelector, 1, 1, 1},  {ModuleType::kRouterM1, 1, 1, 1}};
    for (const auto& c : cases) {
        // i holds the mode, the block that goes and the position: 11 is legacy, block 2, position
        // 1. The position is wired where an input stands before the blocks; for the other types it
        // changes nothing.
        for (int32_t i = 0; i < 18; ++i) {
            const int32_t gone = i / 2 % 3;
            const float position = static_cast<float>(i / 6);
            HeardDocument doc;
            SetLegacyMode(doc.ensemble, i % 2);
            TSModul* const instrument = doc.Instrument(1);
            TSModul* const module = AddGrown(doc, c.type, c.first + 3 * c.block, c.outputs, instrument);
            SCOPED_TRACE(module->mName.Text() + ", block " + std::to_string(gone) + " at " + std::to_string(position) +
                         (i % 2 ? ", legacy" : ""));
            // An input of the blocks says a value of its own, 0.5 + 0.25 * k, so a selector shows
            // which one it passes.
            for (int32_t k = 0; k < module->mNumInPorts; ++k)
                doc.Wire(doc.Constant(k < c.first ? position : 0.5f + 0.25f * k, instrument), 0, module, k);
            for (int32_t k = 0; k < std::min(c.outputs, 2); ++k) doc.Hear(module, k, k);
            const std::vector<float> before = Outputs(doc, *module);
            // From the last input of the block down: an input that leaves moves those behind it,
            // and this way the numbers still to come stay right. For block 1 of the stereo mixer
            // they are 5, 4 and 3.
            for (int32_t k = c.block - 1; k >= 0; --k) doc.Unwire(module, c.first + gone * c.block + k);
            const std::vector<float> after = Outputs(doc, *module);
            // Saved with the block gone, before undo and redo. The opened document must say the
            // same as the module that lost its inputs while it ran. It has modules of its own, so
            // the module is looked up again by its type.
            const std::string bytes = doc.Save();
            for (int32_t k = 0; k < c.block; ++k) doc.Undo();
            EXPECT_EQ(Outputs(doc, *module), before);
            for (int32_t k = 0; k < c.block; ++k) doc.Redo();
            EXPECT_EQ(Outputs(doc, *module), after);
            doc.Open(bytes);
            EXPECT_EQ(after, Outputs(doc, *doc.Root()->FindByType(ModuleType::kInstrument)->FindByType(c.type)));
        }
    }
}

TEST(GrowingPorts, OutputsThatLeaveUnderAKeyEndTheirOwnNoteOnly) {
    for (int32_t i = 0; i < 36; ++i) {
        const int32_t position = i / 4 % 3, gone = i / 12;
        HeardDocument doc;
        SetLegacyMode(doc.ensemble, i % 2);
        TSModul* const instrument = doc.Instrument(2);
        TSModul* const module =
            AddGrown(doc, i / 2 % 2 ? ModuleType::kRouter1M : ModuleType::kDistributor, 2, 3, instrument);
        SCOPED_TRACE(module->mName.Text() + " at " + std::to_string(position) + ", output " + std::to_string(gone) +
                     (i % 2 ? ", legacy" : ""));
        module->SetOptionFlag(true, true);  // with two ways left, the last position is the first again
        doc.Wire(doc.Constant(static_cast<float>(position), instrument), 0, module, 0);
        doc.Wire(doc.Add("Gate", instrument), 0, module, 1);
        TSModul* const sum = AddGrown(doc, ModuleType::kAdd, 3, 1, instrument);
        // Each way has an envelope of its own and their sum is heard, so a note that goes on, ends
        // or begins on some way shows in one value.
        TSModul* envelopes[3];
        for (int32_t k = 0; k < 3; ++k) {
            envelopes[k] = doc.Add("ADSR - Env", instrument);
            doc.Wire(module, k, envelopes[k], 0);
            doc.Wire(doc.Constant(1, instrument), 0, envelopes[k], 3);
            doc.Wire(envelopes[k], 0, sum, k);
        }
        doc.Hear(sum);
        PlayKey(doc, true);
        const std::vector<float> before = Outputs(doc, *module);
        const float level = doc.Heard();
        ASSERT_GT(level, 0);

        doc.Unwire(envelopes[gone], 0);
        const int32_t way = position % 2;
        EXPECT_EQ(Outputs(doc, *module), (std::vector<float>{way == 0 ? 1.0f : 0.0f, way == 1 ? 1.0f : 0.0f}));
        // The note goes on if its output stands before the one that left: position 0 with output 1
        // gone keeps its level. If its own output left, its envelope has lost the wire and ends.
        // If its output moved down, the position opens another way: 2 with output 0 gone now opens
        // way 0, which says 1, yet the envelope there mustn't begin a note.
        EXPECT_NEAR(doc.Play(2000).back(), position < gone ? level : 0, 1e-6);
        doc.Undo();
        EXPECT_EQ(Outputs(doc, *module), before);
        doc.Redo();
        // Let go after the redo, when the wire is away again. No envelope may be left sounding.
        PlayKey(doc, false);
        EXPECT_NEAR(doc.Play(2000).back(), 0, 1e-6);
    }
}

TEST(GrowingPorts, ThatSayNothingYetLeaveWhatAnotherHasSaid) {
    for (int32_t i = 0; i < 4; ++i) {
        const bool legacy = i % 2, isRunning = i / 2;
        SCOPED_TRACE(std::string(isRunning ? "a running module" : "a new module") + (legacy ? ", legacy" : ""));
        HeardDocument doc;
        SetLegacyMode(doc.ensemble, legacy);
        TSModul *const merge = doc.Add(ModuleType::kMerge), *const hold = doc.Add("Hold");
        doc.Wire(doc.Constant(5), 0, merge, 0);
        doc.Hear(merge);
        if (isRunning) doc.Hear(hold, 0, 1);
        EXPECT_EQ(doc.Heard(), 5);
        // The new input and its wire are one step of the history. The hold has said nothing yet,
        // so the merge must keep the 5, also after opening.
        RunGroup(*doc.ensemble.mCommandManager, "Wire to a new input", [&] {
            doc.ensemble.mCommandManager->Execute(new PortBlockCreateCommand(merge, 1, 1, 1, 0));
            doc.Wire(hold, 0, merge, 1);
        });
        EXPECT_EQ(doc.Heard(), 5);
        doc.Open(doc.Save());
        EXPECT_EQ(doc.Heard(), 5);
    }
}

// It says what the input says that has spoken last. When that goes, another takes its place, as after opening.
TEST(GrowingPorts, OfAMergeAreHeardInTheirOrder) {
    // The first three take one knob away from the merge. The check after opening relies on their
    // order, with edit < kWire.
    enum Edit { kUnwire, kMute, kDelete, kWire, kDeleteMerge, kMoreVoices, kNumEdits };
    // 108 rounds: i holds the mode, the edit, the input it concerns and, as i / 36, the knob that
    // speaks last.
    for (int32_t i = 0; i < 2 * kNumEdits * 3 * 3; ++i) {
        const int32_t legacy = i % 2, edit = i / 2 % kNumEdits, edited = i / 2 / kNumEdits % 3;
        const int32_t last = i / 2 / kNumEdits / 3, since = (edited + 1) % 3;
        SCOPED_TRACE("edit " + std::to_string(edit) + " at " + std::to_string(edited) + ", last " +
                     std::to_string(last) + (legacy ? ", legacy" : ""));
        HeardDocument doc;
        SetLegacyMode(doc.ensemble, legacy);
        TSModul* const instrument = doc.Instrument(1);
        TSModul *const merge = AddGrown(doc, ModuleType::kMerge, 3, 1, instrument), *const behind =
                                                                                        doc.Add("M", instrument);
        TSModul* knobs[4];
        for (TSModul*& knob : knobs) knob = doc.Constant(4, instrument);
        for (int32_t k = 0; k < 3; ++k) doc.Wire(knobs[k], 0, merge, k);
        doc.Wire(merge, 0, behind, 0);
        doc.Hear(behind);
        const auto value = [](int32_t k) { return static_cast<float>(k + 1); };
        // Turns the knobs so that number last comes at the end: for last = 0 the order is 1, 2, 0
        // with the values 2, 3, 1. The one turned just before it is (last + 2) % 3, and that is
        // whom the merge falls back on when last goes.
        for (int32_t k = 1; k < 4; ++k) knobs[(last + k) % 3]->SetRangeMin(value((last + k) % 3));
        EXPECT_EQ(doc.Heard(), value(last));

        float after = value(edited != last ? last : (last + 2) % 3);
        if (edit == kUnwire) doc.Unwire(merge, edited);
        if (edit == kMute) doc.ensemble.mCommandManager->Execute(new SetMuteCmd(knobs[edited], true));
        if (edit == kDelete) doc.Delete(knobs[edited]);
        if (edit == kDeleteMerge) doc.Delete(merge), after = 0;
        if (edit == kMoreVoices) {
            doc.ensemble.mCommandManager->Execute(new SetNumVoicesUndoCmd(instrument->mpInstr, 1, 2));
            after = 2 * value(last);
        }
        if (edit == kWire) {
            RunGroup(*doc.ensemble.mCommandManager, "Wire to a new input", [&] {
                // The fourth knob has said 4 since it was made. Its arrival at the merge counts as
                // speaking, so it is heard before the three that were turned.
                doc.ensemble.mCommandManager->Execute(new PortBlockCreateCommand(merge, 3, 1, 1, 0));
                doc.Wire(knobs[3], 0, merge, 3);
            });
            after = 4;
        }
        EXPECT_EQ(doc.Heard(), after);
        doc.Undo();
        EXPECT_EQ(doc.Heard(), value(last)) << "undone";
        doc.Redo();
        EXPECT_EQ(doc.Heard(), after) << "done again";
        const std::string bytes = doc.Save();
        // A deleted knob can't be turned; otherwise the last one says 5 from here on. Turning
        // isn't a step of the history, so the following undo takes back the edit and leaves the 5.
        const bool isGone = edit == kDelete && edited == last;
        if (!isGone) knobs[last]->SetRangeMin(5);
        doc.Undo();
        EXPECT_EQ(doc.Heard(), isGone ? value(last) : 5) << "turned since, perhaps without a wire";
        doc.Redo();
        // since is a knob that the edit doesn't touch, so it can be turned in each case. It speaks
        // after the edit, and the undo must not put the older order above it.
        knobs[since]->SetRangeMin(6);
        doc.Undo();
        EXPECT_EQ(doc.Heard(), 6) << "another turned since";
        doc.Open(bytes);
        // After opening, the past is gone and the last input that still has its knob is expected:
        // 3, or 2 if input 2 was the edited one. This is compared where the knob that spoke last
        // was edited, or where an input was added.
        const float lastInput = value(edited == 2 ? 1 : 2);
        if (edit == kWire || (edited == last && edit != kMoreVoices)) {
            EXPECT_EQ(doc.Heard(), edit < kWire ? lastInput : after) << "opened";
        }
    }
}

TEST(GrowingPorts, OfMergesInAChainAreGivenBack) {
    for (const bool isReversed : {false, true}) {
        HeardDocument doc;
        TSModul *first = AddGrown(doc, ModuleType::kMerge, 2, 1, doc.Root()),
                *second = AddGrown(doc, ModuleType::kMerge, 2, 1, doc.Root());
        // Swapped, the merge that comes first in the signal is the one made later, so the result
        // can't lean on the order in which they were made.
        if (isReversed) std::swap(first, second);
        TSModul* const knob = doc.Constant(2);
        doc.Wire(doc.Constant(1), 0, first, 0);
        doc.Wire(knob, 0, first, 1);
        doc.Wire(first, 0, second, 0);
        doc.Wire(knob, 0, second, 1);
        doc.Hear(second);
        // The knob reaches the second merge twice, directly and through the first. Muting it must
        // silence both ways, which leaves the constant 1, and the undo must bring both back.
        knob->SetRangeMin(3);
        EXPECT_EQ(doc.Heard(), 3);
        doc.ensemble.mCommandManager->Execute(new SetMuteCmd(knob, true));
        EXPECT_EQ(doc.Heard(), 1);
        doc.Undo();
        EXPECT_EQ(doc.Heard(), 3);
    }
}

// Also where that was said while one of them was off, and whatever lies between.
TEST(GrowingPorts, OfMergesInAChainSayWhatWasSaidLast) {
    enum Muted { kInner, kOuter, kAll, kProduct, kNumMuted };
    for (int32_t i = 0; i < 2 * 2 * kNumMuted * 4; ++i) {
        // turned goes up to 3, which means that no knob is turned while the module is off.
        const int32_t legacy = i % 2, isUndone = i / 2 % 2, muted = i / 4 % kNumMuted, turned = i / 4 / kNumMuted;
        SCOPED_TRACE("muted " + std::to_string(muted) + ", turned " + std::to_string(turned) +
                     (isUndone ? ", undone" : "") + (legacy ? ", legacy" : ""));
        HeardDocument doc;
        SetLegacyMode(doc.ensemble, legacy);
        TSModul *const instrument = doc.Instrument(1), *const product = doc.Add(ModuleType::kMultiply, instrument);
        TSModul* const inner = AddGrown(doc, ModuleType::kMerge, 2, 1, instrument);
        TSModul* const outer = AddGrown(doc, ModuleType::kMerge, 2, 1, instrument);
        TSModul* knobs[3];
        for (TSModul*& knob : knobs) knob = doc.Constant(1, instrument);
        doc.Wire(knobs[0], 0, product, 0);
        // Times 1 the product passes knob 0 on as it is, so this knob speaks through a module that
        // isn't a merge.
        doc.Wire(doc.Constant(1, instrument), 0, product, 1);
        doc.Wire(product, 0, inner, 0);
        doc.Wire(knobs[1], 0, inner, 1);
        doc.Wire(inner, 0, outer, 0);
        doc.Wire(knobs[2], 0, outer, 1);
        doc.Hear(outer);
        // Knob 0 comes last and says 2, after 3 and 4 from the others. It has the longest way,
        // through product, inner and outer.
        for (const int32_t k : {1, 2, 0}) knobs[k]->SetRangeMin(static_cast<float>(2 + k));
        EXPECT_EQ(doc.Heard(), 2);
        TSModul* const module = std::array{inner, outer, instrument, product}[muted];
        doc.ensemble.mCommandManager->Execute(new SetMuteCmd(module, true));
        if (turned < 3) knobs[turned]->SetRangeMin(5);
        if (isUndone)
            doc.Undo();
        else
            doc.ensemble.mCommandManager->Execute(new SetMuteCmd(module, false));
        // What was turned while the module was off counts as said last, whichever way it comes.
        // With nothing turned the old order stands and 2 is heard, whether the module came back by
        // an undo or by a second command.
        EXPECT_EQ(doc.Heard(), turned < 3 ? 5 : 2);
    }
}

TEST(GrowingPorts, OfAMergeHearARouterAsOldAsWhatItPasses) {
    for (const int32_t turnedSince : {0, 2}) {  // its position, and what it doesn't pass
        HeardDocument doc;
        TSModul* const router = AddGrown(doc, ModuleType::kRouterM1, 3, 1, doc.Root());
        TSModul* const merge = AddGrown(doc, ModuleType::kMerge, 2, 1, doc.Root());
        TSModul* const knob = doc.Constant(1);
        TSModul* const inputs[] = {doc.Constant(0), doc.Constant(1), doc.Constant(1)};
        for (int32_t i = 0; i < 3; ++i) doc.Wire(inputs[i], 0, router, i);
        doc.Wire(router, 0, merge, 0);
        doc.Wire(knob, 0, merge, 1);
        doc.Hear(merge);
        inputs[1]->SetRangeMin(2);
        knob->SetRangeMin(3);
        // The router has last passed on the 2 of inputs[1], which is older than the knob's 3. A
        // turn of the position or of the closed input mustn't make the router look younger than
        // the knob, also not when it is muted and comes back.
        inputs[turnedSince]->SetRangeMin(0.25f);
        for (TSModul* const module : {router, inputs[1]})
            for (const bool isMuted : {true, false}) {
                doc.ensemble.mCommandManager->Execute(new SetMuteCmd(module, isMuted));
                EXPECT_EQ(doc.Heard(), 3) << turnedSince;
            }
    }
}

// The first voice hears the knob last, the second its note.
TEST(GrowingPorts, OfAMergeOfNotesAndAKnobSayWhatWasSaidLastInEachVoice) {
    for (int32_t i = 0; i < 2 * 2; ++i) {
        const bool isUndone = i % 2, isStruckMeanwhile = i / 2;
        SCOPED_TRACE(std::string(isStruckMeanwhile ? "struck while it was off" : "") + (isUndone ? ", undone" : ""));
        HeardDocument doc;
        TSModul *const instrument = doc.Instrument(2), *const knob = doc.Constant(1, instrument);
        TSModul* const merge = AddGrown(doc, ModuleType::kMerge, 2, 1, instrument);
        doc.Wire(doc.Add("NotePitch", instrument), 0, merge, 0);
        doc.Wire(knob, 0, merge, 1);
        doc.Hear(merge);
        PlayKey(doc, true);
        knob->SetRangeMin(2);
        const auto strikeSecond = [&] { doc.ensemble.DispatchMidiIn(kPort, kMidiNoteOn, 0, 72, 127, kGuiContext); };
        if (!isStruckMeanwhile) strikeSecond();
        doc.ensemble.mCommandManager->Execute(new SetMuteCmd(merge, true));
        if (isStruckMeanwhile) strikeSecond();
        if (isUndone)
            doc.Undo();
        else
            doc.ensemble.mCommandManager->Execute(new SetMuteCmd(merge, false));
        // The knob was turned after key 60 and before key 72, so the first voice says 2 and the
        // second its pitch, 72. The merge has to get this back for each voice by itself: one order
        // for both would give 2 + 2 or 60 + 72.
        EXPECT_EQ(doc.Heard(), 2 + 72);
    }
}

TEST(GrowingPorts, ThatAnUndoTakesAwayLeaveWhoHasSpokenBefore) {
    enum Step { kWireKnob, kWireMergeOfAKnob, kWireKnobToAnotherMerge, kReplaceKnob, kWireAgain, kNumSteps };
    for (int32_t i = 0; i < 2 * kNumSteps; ++i) {
        const int32_t legacy = i % 2, step = i / 2;
        SCOPED_TRACE("step " + std::to_string(step) + (legacy ? ", legacy" : ""));
        HeardDocument doc;
        SetLegacyMode(doc.ensemble, legacy);
        TSModul *const merge = AddGrown(doc, ModuleType::kMerge, 3, 1, doc.Root()),
                       *other = doc.Add(ModuleType::kMerge);
        TSModul *const first = doc.Constant(1), *const second = doc.Constant(2), *const late = doc.Constant(3);
        doc.Wire(first, 0, merge, 0);
        doc.Wire(second, 0, merge, 1);
        doc.Hear(merge);
        if (step == kWireMergeOfAKnob) doc.Wire(first, 0, other, 0);
        if (step == kWireKnobToAnotherMerge) doc.Wire(other, 0, merge, 2);
        second->SetRangeMin(4);

        if (step == kWireKnob) doc.Wire(late, 0, merge, 2);
        if (step == kWireMergeOfAKnob) doc.Wire(other, 0, merge, 2);
        if (step == kWireKnobToAnotherMerge) doc.Wire(late, 0, other, 0);
        if (step == kReplaceKnob) doc.Wire(late, 0, merge, 1);
        // The new wire takes the place of that of second and is undone at once. The undo further
        // below then takes back the unwire, which leaves the wiring of the beginning.
        if (step == kWireAgain) doc.Unwire(merge, 0), doc.Wire(first, 0, merge, 1), doc.Undo();
        // After the last undo late has no way to the merge, so its 6 mustn't be heard. If first
        // was turned meanwhile, it is the last to have spoken and 5 is heard, otherwise the 4 of
        // second.
        if (step < kWireKnobToAnotherMerge) first->SetRangeMin(5);
        late->SetRangeMin(6);
        doc.Undo();
        EXPECT_EQ(doc.Heard(), step < kWireKnobToAnotherMerge ? 5 : 4);
    }
}

TEST(GrowingPorts, ThatComeBackSayWhatTheirKnobSaysNow) {
    for (const int32_t place : {0, 1}) {
        HeardDocument doc;
        TSModul *const merge = AddGrown(doc, ModuleType::kMerge, 2, 1, doc.Root()), *const knob = doc.Constant(1);
        doc.Wire(knob, 0, merge, place);
        doc.Hear(merge);
        EXPECT_EQ(doc.Heard(), 1);
        doc.Unwire(merge, place);
        // Turned without a wire, the knob has told the merge nothing. The undo must fetch what it
        // says now, not bring back the 1 from before.
        knob->SetRangeMin(2);
        doc.Undo();
        EXPECT_EQ(doc.Heard(), 2);
    }
}

// In legacy mode a knob tells its modules in the order of the tree, whichever was wired last, as after opening.
TEST(GrowingPorts, OfAMergeKeepTheLastOfTheTree) {
    HeardDocument doc;
    SetLegacyMode(doc.ensemble, true);
    TSModul *const merge = AddGrown(doc, ModuleType::kMerge, 2, 1, doc.Root()), *const knob = doc.Add("Fader");
    doc.Hear(merge);
    // The products multiply by 2 and by 3. With the fader at 1 both speak from a single turn, and
    // the second, which comes later in the tree, is heard.
    for (int32_t i = 0; i < 2; ++i) {
        TSModul* const product = doc.Add(ModuleType::kMultiply);
        doc.Wire(doc.Constant(static_cast<float>(2 + i)), 0, product, 1);
        doc.Wire(knob, 0, product, 0);
        doc.Wire(product, 0, merge, i);
    }
    knob->mpParamX->SetNormalizedValue(1, TSrcVar::kToAll, kGuiContext);
    EXPECT_EQ(doc.Heard(), 3);
}

TEST(GrowingPorts, ThatAnUndoTakesAwayAreSilentInAllVoices) {
    HeardDocument doc;
    TSModul *const instrument = doc.Instrument(3), *const merge = AddGrown(doc, ModuleType::kMerge, 2, 1, instrument);
    doc.Wire(doc.Add("Gate", instrument), 0, merge, 0);
    doc.Hear(merge);
    TSModul* const knob = doc.Constant(0.5f, instrument);
    doc.Wire(knob, 0, merge, 1);
    EXPECT_EQ(doc.Heard(), 1.5f);
    // The key makes the gate speak in one voice, where it says 0 after the release; the other two
    // voices still say the knob's 0.5, which makes 1. The undo must take it from those as well,
    // though no key was played in them.
    for (const bool down : {true, false}) PlayKey(doc, down);
    EXPECT_EQ(doc.Heard(), 1);
    doc.Undo();
    EXPECT_EQ(doc.Heard(), 0);
}

// Whatever else is wired there, and whoever has spoken since. That of another gate goes on.
TEST(GrowingPorts, OfAMergeEndTheNoteOfAGateThatLeaves) {
    enum Other { kKnob, kKnobTurnedSince, kEarlierGate, kLaterGate, kNumOthers };
    enum Edit { kUnwire, kMute, kDelete, kNumEdits };
    for (int32_t i = 0; i < 2 * 2 * kNumOthers * kNumEdits * 2; ++i) {
        const int32_t legacy = i % 2, place = i / 2 % 2, other = i / 4 % kNumOthers;
        const int32_t edit = i / 4 / kNumOthers % kNumEdits, isUndone = i / 4 / kNumOthers / kNumEdits;
        SCOPED_TRACE("edit " + std::to_string(edit) + ", other " + std::to_string(other) + ", input " +
                     std::to_string(place) + (isUndone ? ", undone" : "") + (legacy ? ", legacy" : ""));
        HeardDocument doc;
        SetLegacyMode(doc.ensemble, legacy);
        TSModul *const instrument = doc.Instrument(1), *const merge =
                                                           AddGrown(doc, ModuleType::kMerge, 2, 1, instrument);
        TSModul *gate = doc.Add("Gate", instrument), *const knob = doc.Constant(0.5f, instrument), *second = knob;
        if (other >= kEarlierGate) second = doc.Add("Gate", instrument);
        // Now the gate that leaves is the one made later, and the one that stays was there before
        // it.
        if (other == kEarlierGate) std::swap(gate, second);
        doc.Wire(second, 0, merge, 1 - place);
        doc.Wire(gate, 0, merge, place);
        doc.Hear(merge);
        PlayKey(doc, true);
        if (other == kKnobTurnedSince) knob->SetRangeMin(0.75f);
        ASSERT_GT(doc.Heard(), 0);
        if (edit == kUnwire) doc.Unwire(merge, place);
        if (edit == kMute) doc.ensemble.mCommandManager->Execute(new SetMuteCmd(gate, true));
        if (edit == kDelete) doc.Delete(gate);
        // Another gate still says 1 for the held key. A knob isn't heard in place of the gate, not
        // even if it was turned since: the note ends with 0.
        EXPECT_EQ(doc.Heard(), other >= kEarlierGate ? 1 : 0);
        // With the undo the gate is back under a held key, and the release must reach it there.
        if (isUndone) doc.Undo();
        PlayKey(doc, false);
        EXPECT_EQ(doc.Heard(), 0);
    }
}

// A position that is turned says nothing, so what they say depends on the past.
TEST(GrowingPorts, OfRoutersSayAfterUndoWhatTheySaidBefore) {
    for (const int32_t type : {ModuleType::kRouterM1, ModuleType::kRouter12, ModuleType::kRouter1M}) {
        for (int32_t i = 0; i < 2 * 2 * 3 * 2; ++i) {
            const int32_t legacy = i % 2, from = i / 2 % 2, muted = i / 4 % 3, isSilent = i / 12;
            // The input that the first position lets through. For kRouter1M from 0 this gives 2,
            // which it doesn't have with its two inputs, so both of them are wired even in the
            // silent case.
            const int32_t open = type == ModuleType::kRouterM1 ? 1 + from : 2 - from;  // at first
            HeardDocument doc;
            SetLegacyMode(doc.ensemble, legacy);
            const bool splits = type == ModuleType::kRouter1M;
            TSModul* const module = AddGrown(doc, type, splits ? 2 : 3, splits ? 2 : 1, doc.Root());
            SCOPED_TRACE(module->mName.Text() + " from " + std::to_string(from) + ", muted " + std::to_string(muted) +
                         (isSilent ? ", has said nothing" : "") + (legacy ? ", legacy" : ""));
            std::vector<TSModul*> sources;
            for (int32_t k = 0; k < module->mNumInPorts; ++k) {
                sources.push_back(doc.Constant(0));
                if (!isSilent || k != open) doc.Wire(sources[k], 0, module, k);
            }
            for (int32_t k = 0; k < module->mNumOutPorts; ++k) doc.Hear(module, k, k);
            // The way that is open at first speaks, then the position goes over to the other one.
            // What the module says now comes from before that turn, and a mere look at its inputs
            // wouldn't tell it.
            sources[0]->SetRangeMin(static_cast<float>(from));
            for (size_t k = 1; k < sources.size(); ++k) sources[k]->SetRangeMin(static_cast<float>(k + 1));
            sources[0]->SetRangeMin(static_cast<float>(1 - from));
            const std::vector<float> before = Outputs(doc, *module);
            doc.ensemble.mCommandManager->Execute(new SetMuteCmd(sources[muted % sources.size()], true));
            const std::vector<float> after = Outputs(doc, *module);
            doc.Undo();
            EXPECT_EQ(Outputs(doc, *module), before);
            doc.Redo();
            EXPECT_EQ(Outputs(doc, *module), after);
        }
    }
}

TEST(GrowingPorts, MoveAlsoWhenAsManyComeAsLeave) {
    HeardDocument doc;
    TSModul* const sum = AddGrown(doc, ModuleType::kAdd, 3, 1, doc.Root());
    for (int32_t i = 0; i < 3; ++i) doc.Wire(doc.Constant(static_cast<float>(1 << i)), 0, sum, i);
    doc.Hear(sum);
    EXPECT_EQ(doc.Heard(), 7);
    {
        // The engine is held up to the closing brace, so it meets the end result: three inputs as
        // before, but the 4 has moved from input 2 to 1 and the 8 is new. The number of inputs
        // alone wouldn't show that. 1 + 4 + 8 makes 13.
        const EngineHold step(doc.ensemble);
        doc.ensemble.mCommandManager->BeginGroup("Replace");
        doc.Unwire(sum, 1);
        doc.ensemble.mCommandManager->Execute(new PortBlockCreateCommand(sum, 2, 1, 1, 0));
        doc.Wire(doc.Constant(8), 0, sum, 2);
        doc.ensemble.mCommandManager->EndGroup();
    }
    doc.ensemble.UpdateModulesFull();
    EXPECT_EQ(doc.Heard(), 13);
    doc.Undo();
    EXPECT_EQ(doc.Heard(), 7);
    doc.Redo();
    EXPECT_EQ(doc.Heard(), 13);
}

TEST(GrowingPorts, ThatLeaveUnderAKeyEndTheirOwnNoteOnly) {
    const struct {
        int32_t type;
        float others = 0;    // what the other inputs say
        int32_t opener = 0;  // the input that is heard while the first one says 1; 0: all are
    } cases[] = {{ModuleType::kAdd},         {ModuleType::kMultiply, 1},    {ModuleType::kMerge},
                 {ModuleType::kRelay, 0, 1}, {ModuleType::kRouter12, 0, 1}, {ModuleType::kSelector, 0, 2}};
    enum Way { kGateUnwired, kGateDeleted, kFaderUnwired, kOtherUnwired, kNumWays };
    for (const auto& c : cases) {
        constexpr int32_t kInputs = 3;
        for (int32_t i = 0; i < 4 * kNumWays * kInputs; ++i) {
            const bool legacy = i % 2, isTurned = i / 2 % 2;
            const int32_t way = i / 4 % kNumWays, input = i / 4 / kNumWays;
            const int32_t other = input == kInputs - 1 ? input - 1 : input + 1;
            // Where there is an opener, input 0 is what turns the module and isn't tested itself.
            // Without an opener there is nothing to turn.
            if (c.opener ? input == 0 : isTurned) continue;
            HeardDocument doc;
            SetLegacyMode(doc.ensemble, legacy);
            TSModul* const instrument = doc.Instrument(2);
            TSModul* const module = AddGrown(doc, c.type, kInputs, 1, instrument);
            SCOPED_TRACE(module->mName.Text() + ", input " + std::to_string(input) + ", way " + std::to_string(way) +
                         (isTurned ? ", turned" : "") + (legacy ? ", legacy" : ""));
            const auto set = [](TSModul* fader, float x) {
                fader->mpParamX->SetNormalizedValue(x, TSrcVar::kToAll, kGuiContext);
            };
            std::vector<TSModul*> sources;
            for (int32_t k = 0; k < kInputs; ++k) {
                sources.push_back(doc.Add(k == input && way != kFaderUnwired ? "Gate" : "Fader", instrument));
                doc.Wire(sources[k], 0, module, k);
                if (k != input) set(sources[k], c.others);
            }
            TSModul* const envelope = doc.Add("ADSR - Env", instrument);
            doc.Wire(module, 0, envelope, 0);
            doc.Wire(doc.Constant(1, instrument), 0, envelope, 3);
            doc.Hear(module);
            doc.Hear(envelope, 0, 1);
            // Opens the way to the tested input. With isTurned it is closed again while the note
            // is held: for input 1 of kRelay the first input goes to 1 and then to 0.
            if (c.opener) set(sources[0], input == c.opener);
            way == kFaderUnwired ? set(sources[input], 1) : PlayKey(doc, true);
            ASSERT_GT(doc.Heard(), 0);
            if (isTurned) set(sources[0], input != c.opener);
            const float before = doc.Heard(), level = doc.Heard(1);

            if (way == kGateDeleted)
                doc.Delete(sources[input]);
            else
                doc.Unwire(module, way == kOtherUnwired ? other : input);
            if (way != kOtherUnwired) {  // a Router holds what a fader has said on a way that is closed now
                const bool stays = c.type == ModuleType::kRouter12 && way == kFaderUnwired && isTurned;
                // Two voices say what the other inputs give without the one that left: 2 * 1 for
                // the product, 0 for the other types.
                EXPECT_EQ(doc.Heard(), stays ? before : 2 * c.others);
            } else if (before > 0 && (!c.opener || input < other)) {  // it is still in its place
                // The envelope mustn't dip when a neighbour goes, so the lowest of 1000 samples
                // still has to be its level. With an opener this is asked of an input in front of
                // the one that left, as one behind it would move.
                const std::vector<float> sound = doc.Play(1000, 1);
                EXPECT_EQ(*std::min_element(sound.begin(), sound.end()), level);
            }
            if (way == kFaderUnwired) {
                doc.Undo();
                EXPECT_EQ(doc.Heard(), before);
            } else {
                PlayKey(doc, false);
                // A gate that is still wired says 0 now, which silences the product too. If it has
                // gone, the other inputs speak alone, as before the release.
                EXPECT_EQ(doc.Heard(), way == kOtherUnwired ? 0 : 2 * c.others);
            }
        }
    }
}
