/*
 * Tests core cells, modules whose sound is compiled from a small graph inside them, by playing
 * them sample by sample and comparing exact numbers. CellDocument builds an ensemble with one
 * instrument, fills cells from a short text notation and wires them to the output. Edits run as
 * undoable gestures, and a following tick waits for the compiler and lets the idle pass put the
 * new code into use. Many tests rest on memory: a counter or filter that goes on shows that a cell
 * was left alone, one that begins anew shows a restart. The rest cover ports, saving, the shared
 * undo history, debug values and playing while code is replaced.
 */
#include <gmock/gmock.h>

#include "core/bridge/K5XUndoManager.h"
#include "core/model/Instrument.h"
#include "core/model/Messages.h"
#include "core/model/RuntimeValueRecord.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/files/EnsembleFile.h"
#include "model/graph/K5XData.h"
#include "model/graph/PortBlockCommands.h"
#include "model/instruments/VoiceCommands.h"
#include "support/MessageBoxes.h"
#include "support/sound/AudioThread.h"
#include "support/sound/CoreStructures.h"
#include "tools/MemoryFile.h"

namespace CoreCellTests {

using namespace TestCore;
using namespace ZA::SD::IM;
namespace ModuleType = ::ModuleType;  // not the core's
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

// One-pole low-pass: each sample moves the output by the fraction a of its distance to the input.
// a is 2 pi f / rate, held to at most 1 so that a high frequency cannot make it overshoot.
constexpr char kOnePole[] = R"(
    x = In ("In"; Audio)      f = In ("F"; Event)
    a = Minimum (Multiply (Divide (f, SR.R), 6.2831855), 1)
    o = Unit Delay (y)        y = Add (Multiply (Subtract (x, o), a), o)
    Out (y))";
// Gives 1, 2, 3 and so on, one step per sample, so the next value tells whether the cell kept its
// memory or started again.
constexpr char kSampleCounter[] = "n = Add (Unit Delay (n), 1)  Out (n)";
// Counts the events that arrive at Step, whatever their value, as the delay is clocked by that
// input. Offset is merely added to the result, so an event there sends a new output without
// counting.
constexpr char kStepCounter[] = R"(
    step = In ("Step")  n = Add (Unit Delay (n, step), 1)  Out (Add (n, In ("Offset"))))";

SDI::Structure RootOf(TSModul* cell) { return cell->mpK5XData->mInstrument.GetRootStructure(); }

// An instrument whose output is heard.
struct CellDocument : TestDocument {
    // The instrument is wired to the audio out here, but nothing inside it is heard until a test
    // connects a module to output, usually through Hear.
    CellDocument() {
        instrument = Add(ModuleType::kInstrument);
        output = Add(ModuleType::kOut, instrument);
        Wire(instrument, 0, Add(ModuleType::kAudioOut), 0);
    }

    // The wait comes first so that the idle pass finds the compiler's finished result. Without a
    // tick, a cell whose sound was edited still plays its old code.
    void Tick() {
        ensemble.mCoreStudio->WaitUntilCompilerIdle();
        ensemble.OnIdle();
    }
    // Runs the edit as one gesture, hence one undo step under the given name, and ticks afterwards
    // so that what is played next comes from the edited graph. Tests that look at the time before
    // the tick call Gesture directly or play within the edit.
    template <class Edit>
    void Do(TSModul* cell, const Edit& edit, const std::string& name = "Edit") {
        Gesture(*cell->mpK5XData->mpUndoManager, edit, name);
        Tick();
    }
    // Builds the graph as an undoable edit and overwrites modules with what it built. Find
    // therefore searches the cell that was added last; a test with several cells must copy modules
    // before adding the next.
    TSModul* AddCell(const std::string& text, bool isAudio = true) {
        TSModul* cell = Add(isAudio ? ModuleType::kAudioCoreCell : ModuleType::kEventCoreCell, instrument);
        Do(cell, [&] { modules = BuildFromText(RootOf(cell), text, isAudio); });
        return cell;
    }
    // A constant takes its value from its name, so the number is passed on as text. The module is
    // returned because renaming it later is how the tests send a new value as an event.
    TSModul* Feed(float value, TSModul* to, int32_t input) {
        TSModul* constant = Add(ModuleType::kConstant, instrument);
        constant->SetName(std::to_string(value));
        EXPECT_TRUE(Wire(constant, 0, to, input));
        return constant;
    }
    // Goes through the ensemble's command manager with the old and the new count, so that the
    // change is a command like one made by a user.
    void SetVoices(int32_t voices) {
        TInstr* instr = instrument->mpInstr;
        RunGroup(*ensemble.mCommandManager, "Voices", [&] {
            ensemble.mCommandManager->Execute(new SetNumVoicesUndoCmd(instr, instr->GetVoices(), voices));
        });
    }
    void Hear(TSModul* cell) { Wire(cell, 0, output, 0); }
    // Plays one sample at a time because an output port only offers its current value. The count
    // must not be negative; zero gives an empty list.
    std::vector<float> Run(TSModul* cell, int32_t samples, int32_t voice = 0) {
        std::vector<float> values;
        while (samples--) Play(1), values.push_back(cell->GetOutputValue(voice, 0));
        return values;
    }
    // Gives the first module of this type from the last text that was built. The type must occur
    // there, as the result of the search is dereferenced unchecked. Modules added by later edits
    // are not found.
    SDI::Module Find(int32_t type) { return *std::ranges::find(modules, type, &SDI::Module::GetType); }

    // The buffer is larger than what was written, so only the bytes up to the stream's position
    // are returned. The length is passed along since the data is binary and may contain zeros.
    std::string Save() {
        MemoryFile stream;
        stream.Create(MemoryFile::kReadWrite, 1 << 16, 1.0f);
        WriteEnsemble(ensemble, stream);
        return {reinterpret_cast<const char*>(stream.GetBuffer()), size_t(stream.Tell())};
    }
    // Replaces the whole ensemble and returns its first audio core cell. The members instrument,
    // output and modules are not set again, so after this only the returned cell should be used.
    // The bytes are taken by value so that the stream has its own buffer to read for as long as
    // the call lasts.
    TSModul* Open(std::string bytes) {
        MemoryFile stream;
        stream.Attach(MemoryFile::kRead, bytes.data(), int64_t(bytes.size()));
        ensemble.Clear();
        ReadEnsemble(ensemble, stream);
        ensemble.UpdateModulesFull();
        return Root()->FindByType(ModuleType::kAudioCoreCell);
    }

    // Collects the messages shown during a test, so that it can check their text and number or
    // that there were none.
    MessageBoxes boxes;
    TSModul *instrument, *output;
    std::vector<SDI::Module> modules;  // of the last cell
};

// The first two samples of the filter for an input of 1 at 1000 Hz and a rate of 44100. a = 1000 /
// 44100 * 6.2831855 = 0.142476, which is the first sample; the second is a + (1 - a) * a =
// 0.264652. Meeting both values also proves that the filter began with an empty memory.
const auto kStepAnswer = ElementsAre(0.142475873f, 0.264652371f);

// The cell sums its events. Once infinity is in the sum, adding to it could never give a finite
// number again, so the memory has to fall back to zero for the next event to count alone.
TEST(CoreCellThreads, AnEventCellForgetsWhatIsNoNumber) {
    CellDocument doc;
    doc.SetVoices(1);
    TSModul* const cell = doc.AddCell(R"(x = In ("X")  sum = Add (Unit Delay (sum, x), x)  Out (sum))", false);
    TSModul* const x = doc.Feed(1, cell, 0);
    doc.Hear(cell);
    // Changes the constant's value directly and updates the ensemble, which hands the value to the
    // cell as an event. One sample is then played to read the sum.
    const auto send = [&](float value) {
        x->SetRangeMin(value);
        doc.ensemble.UpdateModulesFull();
        return doc.Run(cell, 1)[0];
    };
    // The sum is taken as the starting point, so the test doesn't depend on how many events the
    // setup itself has sent.
    const float before = send(2);
    EXPECT_EQ(send(3), before + 3);
    send(std::numeric_limits<float>::infinity());
    EXPECT_EQ(send(4), 4);
}

// Takes one filter through its whole life, in both modes. After opening, copying and each undo the
// step answer must come out exactly, which needs the graph, the ports, the wires and a fresh
// memory to be right together.
TEST(CoreCellThreads, AFilterPlaysIsSavedOpenedCopiedAndUndone) {
    for (const bool legacy : {false, true}) {
        CellDocument doc, reopened;
        doc.ensemble.mLegacyModeOff = !legacy;
        doc.SetVoices(1);
        TSModul* cell = doc.AddCell(kOnePole);
        doc.Do(cell, [&] { cell->mpK5XData->GetProperties().FindNameProperty().SetString("Smooth"); });
        doc.Feed(1, cell, 0);
        TSModul* frequency = doc.Feed(1000, cell, 1);
        doc.Hear(cell);
        EXPECT_THAT(doc.Run(cell, 2), kStepAnswer);
        EXPECT_GT(doc.Play(100).back(), 0.9f);
        frequency->SetName("0");  // an event: the filter stands still
        // With a frequency of 0 the fraction a is 0 too, so y = o and the output repeats its last
        // value.
        const float held = cell->GetOutputValue(0, 0);
        EXPECT_THAT(doc.Run(cell, 3), Each(held));
        frequency->SetName("1000");

        TSModul* read = reopened.Open(doc.Save());
        EXPECT_EQ(reopened.Describe(), doc.Describe());
        // The name given inside the cell and the label of its second pin must show up on the
        // module and its port after reading.
        EXPECT_EQ(read->mName.Text() + read->mppInPort[1]->mLabel.Text(), "SmoothF");
        EXPECT_THAT(reopened.Run(read, 2), kStepAnswer);

        doc.Duplicate(cell);
        doc.Tick();
        // The duplicate is appended to the instrument's children, so it is the last one.
        TSModul* copy = doc.instrument->mppChild[doc.instrument->mNumChildren - 1];
        EXPECT_EQ(Describe(RootOf(copy)), Describe(RootOf(cell)));
        doc.Hear(copy);
        EXPECT_THAT(doc.Run(copy, 2), kStepAnswer);

        doc.Do(
            copy, [&] { RootOf(copy).SelectAll(), RootOf(copy).DeleteSelected(); }, "Delete Modules");
        // Deleting the pins inside takes away the matching ports outside, and undoing must bring
        // back both along with the wires, or the filter would have no input.
        EXPECT_EQ(copy->mNumInPorts + copy->mNumOutPorts, 0);
        EXPECT_EQ(doc.ensemble.mCommandManager->GetUndoName(), "Delete Modules");
        doc.Undo();
        doc.Tick();
        EXPECT_THAT(doc.Run(copy, 2), kStepAnswer);
        doc.Delete(copy);
        doc.Undo();
        EXPECT_THAT(doc.Run(copy, 2), kStepAnswer);
        EXPECT_TRUE(doc.boxes.shown.empty() && reopened.boxes.shown.empty());
    }
}

// The count tells what happened: edits that leave the sound alone must let it go on, while a
// changed constant starts it again.
TEST(CoreCellThreads, OnlyAnEditOfItsSoundRestartsACell) {
    CellDocument doc;
    TSModul* cell = doc.AddCell(kSampleCounter);
    doc.Hear(cell);
    EXPECT_THAT(doc.Run(cell, 2), ElementsAre(1, 2));
    // Moving a module, undoing that, and adding and deleting a module elsewhere in the instrument
    // don't touch the sound, so the third sample is still 3.
    doc.Do(cell, [&] { doc.Find(kAdd).SetPosition({40, 40}); });
    doc.Undo();
    doc.Tick();
    doc.Delete(doc.Add("Sawtooth", doc.instrument));
    doc.ensemble.UpdateModulesFull();
    EXPECT_THAT(doc.Run(cell, 1), ElementsAre(3));

    doc.Do(cell, [&] {
        SetNumber(doc.Find(kQuickConst), SD::kValueProperty, 10);
        EXPECT_THAT(doc.Run(cell, 1), ElementsAre(4));  // the old code plays on
    });
    // The new constant is both the step and the first value: 0 + 10, then 10 + 10. Had the memory
    // been kept, the first value would be 14.
    EXPECT_THAT(doc.Run(cell, 2), ElementsAre(10, 20));
    doc.Undo();
    doc.Tick();
    EXPECT_THAT(doc.Run(cell, 1), ElementsAre(1));

    // Uses Gesture without a tick: the unconnected input changes the ports but not the sound, so
    // the count goes on through adding, undoing and redoing.
    Gesture(*cell->mpK5XData->mpUndoManager, [&] { TestCore::AddModule(RootOf(cell), kIn); });
    EXPECT_THAT(doc.Run(cell, 2), ElementsAre(2, 3));  // new ports wait for no tick
    doc.Undo();
    EXPECT_THAT(doc.Run(cell, 2), ElementsAre(4, 5));
    doc.Redo();
    EXPECT_THAT(doc.Run(cell, 2), ElementsAre(6, 7));
}

// The cell itself writes only element 0 and reads element 1, so what is heard can come from the
// edited table alone. The very first sample after the edit must have it.
TEST(CoreCellThreads, AnEditedTableIsHeardAtOnce) {
    CellDocument doc;
    TSModul* cell = doc.AddCell("t = Array (; 2)  Write (t, 0, 1)  Out (Read (t, 1))");
    doc.Hear(cell);
    for (const float value : {3.0f, 4.0f}) {
        doc.Run(cell, 10);
        SD::ArrayValue table(2, SD::kFloatSignal);
        table.WriteElement(1, &value, sizeof value);
        doc.Do(cell, [&] { doc.Find(kArray).GetProperties().Find(SD::kTableProperty).SetArray(table); });
        EXPECT_THAT(doc.Run(cell, 1), ElementsAre(value));
    }
}

// A mark set in the pass counter survives only if no update of the ensemble has run. The two edits
// use 5 and 10, so that each changes the constant and really leads to new code.
TEST(CoreCellThreads, OnlyACellThatIsHeardUpdatesTheEnsemble) {
    CellDocument doc;
    TSModul* const cell = doc.AddCell(kSampleCounter);
    for (const bool isHeard : {false, true}) {
        if (isHeard) doc.Hear(cell);
        constexpr int32_t kMark = 77;  // an update counts its passes anew
        doc.Root()->mReachPass = kMark;
        doc.Do(cell, [&] { SetNumber(doc.Find(kQuickConst), SD::kValueProperty, isHeard ? 10 : 5); });
        EXPECT_EQ(doc.Root()->mReachPass == kMark, !isHeard);
    }
}

// Builds beside what is heard: it may listen to that, but nothing of it leads to an output.
void BuildBeside(const SDI::Structure& root, const std::vector<SDI::Module>& heard, uint32_t& seed) {
    // A small generator that moves the caller's seed on, so a failing run can be repeated from its
    // number. The low bits, which vary least in such a generator, are dropped. For a count of 0 it
    // gives 0 and leaves the seed alone.
    const auto pick = [&](size_t count) {
        return count ? int32_t(((seed = seed * 1664525 + 1013904223) >> 8) % count) : 0;
    };
    std::vector<SDI::Module> all, added;
    for (SD::PinRole role : {SD::kOrdinary, SD::kInputPin, SD::kOutputPin})
        for (const SDI::Module& module : root.GetModules(role)) all.push_back(module);
    // Only modules that aren't part of the heard graph may be changed or deleted. Outputs are left
    // out as well, so that an added output never gets a source and stays without influence.
    std::ranges::copy_if(all, std::back_inserter(added), [&](const SDI::Module& module) {
        return std::ranges::find(heard, module) == heard.end() && module.GetType() != kOut;
    });
    const SDI::Module a = added.empty() ? SDI::Module() : added[pick(added.size())], from = all[pick(all.size())];
    // A connection from a heard table is allowed only into a Read, since another kind of module
    // attached to it might write into it and so change the sound.
    const bool isHeardTable = from.GetType() == kArray && std::ranges::find(heard, from) != heard.end();
    switch (pick(10)) {
        case 0:
        case 1:
        case 2: TestCore::AddModule(root, 1 + pick(kOut)); break;
        // A macro is edited inside rather than deleted, which also tries nested structures.
        case 3: a.IsMacro() ? EditAtRandom(a.GetInnerStructure(), seed) : Delete(a); break;
        case 4: root.MovePinAfter(from, pick(2) ? all.back() : SDI::Module()); break;
        default:
            if (!isHeardTable || a.GetType() == kRead)
                root.Connect(a.GetInputPin(pick(a.GetInputCount())), from.GetOutputPin(pick(from.GetOutputCount())));
    }
}

// An echo, a loop that the cell delays by itself, and counters of samples and of events.
constexpr char kMemories[] = R"(
    x = In ("In"; Audio)  e = In ("E"; Event)  t = Array (; 7)
    n = Modulo (Add (Unit Delay (n), 1), 7; Integer)  echo = Read (t, n)  Write (t, n, Add (x, Multiply (echo, 0.5)))
    a = Add (x, Multiply (b, 0.5))  b = Subtract (a, 0.25)
    s = Add (Unit Delay (s, e), e)  Out (Add (Add (b, echo), s))  Out (echo))";

// Two cells with the same graph get the same inputs. One is edited at random beside its sound, and
// every sample must still equal that of the untouched one. If an edit moves the point where the
// loop is delayed, the comparison changes over to a freshly opened copy.
TEST(CoreCellThreads, WhatIsBuiltBesideTheSoundIsNotHeard) {
    int32_t restarts = 0;
    for (uint32_t first = 1; first <= 24 && !HasFailure(); ++first) {
        SCOPED_TRACE(first);
        CellDocument doc, reopened;
        doc.ensemble.mLegacyModeOff = first % 4 != 3;
        doc.SetVoices(first % 3 ? first % 7 : 1);
        TSModul* cell = doc.AddCell(kMemories);
        // Copied now because adding the next cell overwrites modules.
        const std::vector<SDI::Module> heard = doc.modules;
        TSModul* untouched = doc.AddCell(kMemories);
        TSModul* event = doc.Feed(2, cell, 1);
        doc.Wire(event, 0, untouched, 1);
        for (TSModul* each : {untouched, cell}) doc.Feed(1, each, 0);
        doc.Hear(cell);
        TSModul* lamp = doc.Add(ModuleType::kLamp, doc.instrument);
        // The untouched cell has no way to the output. The lamp, which is set to be active in any
        // case, keeps it running so that there is something to compare with.
        lamp->mAlwaysActive = true;
        EXPECT_TRUE(doc.Wire(untouched, 0, lamp, 0));
        // The cells were built one after the other, so their memories are reset here to start on
        // the same sample.
        doc.ensemble.mRoot->ResetRuntimeStateTree();
        doc.ensemble.UpdateModulesFull();

        const SDI::Instrument instrument = cell->mpK5XData->mInstrument;
        // The random edits can add outputs and reorder pins. The port's id is therefore remembered
        // and its present index looked up for each sample.
        const int32_t out = instrument.GetPortId(SD::kOutputPin, 0);
        const auto play = [&] {
            doc.Play(1);
            return cell->GetOutputValue(0, instrument.FindPort(SD::kOutputPin, out));
        };
        // Plays one sample in this document before comparing. A cell from another document must
        // have been advanced by the caller already, as is done for the reopened one.
        const auto expectSameAs = [&](TSModul* other, int32_t output) {
            const float value = play();
            ASSERT_EQ(value, other->GetOutputValue(0, output));
        };
        // The compile marks on the inputs of the heard modules show where the compiler has put the
        // delay of a loop. If they differ from those at the start, the sound itself has changed
        // and the untouched cell is no measure any more.
        const auto marks = [&] {
            std::vector<int32_t> all;
            for (const SDI::Module& module : heard)
                for (int32_t i = 0; i < module.GetInputCount(); ++i)
                    all.push_back(module.GetInputPin(i).GetCompileMarks());
            return all;
        };
        const std::vector<int32_t> delays = marks();
        uint32_t seed = first;
        for (int32_t step = 0; step < 40 && marks() == delays; ++step) {
            for (int32_t i = 0; i < 3 && !HasFailure(); ++i) expectSameAs(untouched, 0);
            // From time to time both cells get the same new event, so that the event counter is
            // compared while it moves and not only at rest.
            if (step % 5 == 4) event->SetName(std::to_string(step));
            if (step % 7 == 6)
                doc.Undo(), doc.Tick();
            else
                doc.Do(cell, [&] { BuildBeside(RootOf(cell), heard, seed); });
        }
        // If the delay moved, the cell has restarted by itself. Otherwise a heard constant is
        // changed to force this, since the reopened cell begins with empty memories and could not
        // match one that has been playing.
        restarts += marks() != delays;
        // Where the delay of a loop lies is heard, as any other edit is: then the cell starts as it does when it is
        // opened.
        if (marks() == delays)
            doc.Do(cell, [&] {
                SetNumber(*std::ranges::find(heard, kQuickConst, &SDI::Module::GetType), SD::kValueProperty, 5);
            });
        TSModul* read = reopened.Open(doc.Save());
        for (int32_t i = 0; i < 10; ++i) {
            reopened.Play(1);
            expectSameAs(read, instrument.FindPort(SD::kOutputPin, out));
        }
    }
    // At least one seed must have moved the delay, or that case would have gone untested.
    EXPECT_GT(restarts, 0);
}

// Suspending is tied to a running compile. The setting is switched on and off while the compiler
// is kept busy, and the host must be suspended once at most and released when the work is done.
TEST(CoreCellThreads, MutingForACompileEndsWithItWhateverHappensToTheSetting) {
    // Keeps the compiler at work: every result that is delivered brings about another edit.
    struct Meddler : SDI::Subscriber {
        bool Notify(const SDI::AnyHandle&, int32_t, int32_t id, const SDI::Message&) override {
            // The edit makes the result just delivered out of date, so another compile follows.
            // This goes on until the subscription ends.
            if (id == SDI::kCompiled) Edit();
            return false;
        }
        void Edit() { SetNumber(constant, SD::kValueProperty, ++value); }
        SDI::Module constant;
        double value = 1;
    } meddler;
    CellDocument doc;
    TSModul* cell = doc.AddCell(kSampleCounter);
    doc.Hear(cell);
    meddler.constant = doc.Find(kQuickConst);
    SDI::Subscription subscription;
    subscription.Subscribe(cell->mpK5XData->mInstrument, &meddler);
    meddler.Edit();
    // Pairs of setting and expected number of suspensions: switching on suspends once, a second
    // tick doesn't add to it, and switching off in mid-compile still leaves 1 until the compile
    // ends.
    for (const auto& [setting, suspended] : {std::pair{false, 0}, {true, 1}, {true, 1}, {false, 1}}) {
        doc.host.mutesDuringCompilation = setting;
        doc.Tick();
        EXPECT_EQ(doc.host.suspended, suspended);
    }
    subscription.Unsubscribe();
    doc.Tick();
    EXPECT_EQ(doc.host.suspended, 0);
    // The counter's first sample equals its constant, so this also shows that the last of the
    // edits was the one put into use.
    EXPECT_THAT(doc.Run(cell, 1), ElementsAre(meddler.value));
}

// The counter runs on events before anything audible is connected. A module wired to it later must
// get the present value of each voice, although no new event arrives.
TEST(CoreCellThreads, AnEventCellCountsPerVoiceAndTellsWhoeverIsWiredToItLater) {
    CellDocument doc;
    doc.SetVoices(6);
    TSModul *counter = doc.AddCell(kStepCounter, false), *hold = doc.AddCell("Out (In (\"E\"; Event))");
    TSModul *step = doc.Feed(1, counter, 0), *offset = doc.Feed(100, counter, 1);
    TSModul* lamp = doc.Add(ModuleType::kLamp, doc.instrument);
    lamp->mAlwaysActive = true;
    doc.Wire(counter, 0, lamp, 0);
    doc.Hear(hold);
    EXPECT_EQ(counter->GetOutputValue(5, 0), 101);
    step->SetName("2");
    step->SetName("3");
    // Sends an event straight to the port's handler for voice 4 alone. The count is 2 in the other
    // voices and 3 there, hence 102 and 103 with the offset of 100.
    counter->mppInPort[0]->mpHandler(counter->mpMem, 4, 3, kGuiContext);
    doc.Wire(counter, 0, hold, 0);
    EXPECT_THAT(doc.Run(hold, 1, 5), ElementsAre(102));
    EXPECT_THAT(doc.Run(hold, 1, 4), ElementsAre(103));
    // Without its wire Offset counts as 0, which leaves the bare count of 2; the next step makes
    // it 3.
    doc.Delete(offset);
    EXPECT_THAT(doc.Run(hold, 1, 5), ElementsAre(2));
    step->SetName("4");
    EXPECT_THAT(doc.Run(hold, 1, 0), ElementsAre(3));
}

// The expected value is the rate plus the input, 48000 + 5. Reading the highest voice after each
// change shows that voices just added are set up as well.
TEST(CoreCellThreads, FollowsTheRateAndTheVoices) {
    CellDocument doc;
    TSModul* cell = doc.AddCell("Out (Add (SR.R, In (\"In\"; Audio)))");
    doc.Feed(5, cell, 0);
    doc.Hear(cell);
    doc.ensemble.SetSampleRate(48000, true);
    EXPECT_THAT(doc.Run(cell, 1), ElementsAre(48005));
    for (const int32_t voices : {9, 1, 4}) {
        doc.SetVoices(voices);
        EXPECT_THAT(doc.Run(cell, 1, voices - 1), ElementsAre(48005));
    }
}

// Voice 0 survives each change and counts on from 3 to 4, 5 and 6. A voice that is added starts at
// 1; with a single voice the last one is voice 0 itself, so it shows the full count.
TEST(CoreCellThreads, GoesOnInTheVoicesThatStay) {
    CellDocument doc;
    doc.SetVoices(4);
    TSModul* cell = doc.AddCell(kSampleCounter);
    doc.Hear(cell);
    float count = doc.Run(cell, 3).back();
    for (const int32_t voices : {6, 1, 5}) {
        doc.SetVoices(voices);
        EXPECT_THAT(doc.Run(cell, 1), ElementsAre(++count));
        EXPECT_EQ(cell->GetOutputValue(voices - 1, 0), voices > 1 ? 1 : count);
    }
}

// Reordering pins must carry the wires along, and only a wire that no longer fits its port may go.
// The output d - a, 8 - 1 = 7, shows whether the constants still reach the right pins.
TEST(CoreCellThreads, PortsFollowTheirPinsWithTheirWires) {
    CellDocument doc;
    doc.SetVoices(1);
    TSModul* cell = doc.AddCell(R"(a = In ("a") b = In ("b") c = In ("c") d = In ("d"; Event) Out (Subtract (d, a)))");
    doc.Feed(1, cell, 0);
    doc.Feed(8, cell, 3);
    doc.Wire(doc.Add("Sawtooth", doc.instrument), 0, cell, 1);
    doc.Hear(cell);
    const std::vector<SDI::Module> pins = RootOf(cell).GetModules(SD::kInputPin);
    // Writes the ports in order as text: "!" marks an event port and "-" a wired one, so "d!- c "
    // is a wired event input d followed by an open audio input c.
    const auto ports = [&] {
        std::string text;
        for (const TInPort* port : std::span(cell->mppInPort, cell->mNumInPorts))
            text += port->mLabel.Text() + (port->IsEvent() ? "!" : "") + (port->mpWire ? "-" : "") + " ";
        return text;
    };
    doc.Do(cell, [&] { RootOf(cell).MovePinAfter(pins[3], {}); });
    EXPECT_EQ(ports(), "d!- a- b- c ");
    EXPECT_THAT(doc.Run(cell, 1), ElementsAre(7));
    doc.Do(cell,
           [&] { SetNumber(pins[0], SD::kSignalModeProperty, 1), SetNumber(pins[1], SD::kSignalModeProperty, 1); });
    // As event inputs a keeps its wire, since a constant can feed it, while b loses the one from
    // the oscillator, which delivers audio.
    EXPECT_EQ(ports(), "d!- a!- b! c ");
    EXPECT_THAT(doc.Run(cell, 1), ElementsAre(7));
    doc.Do(cell, [&] { Delete(pins[0]); });
    // The pin is gone, so nothing is subtracted and 8 remains.
    EXPECT_THAT(doc.Run(cell, 1), ElementsAre(8));
    for (int32_t i = 0; i < 3; ++i) doc.Undo();
    doc.Tick();
    EXPECT_EQ(ports(), "a- b- c d!- ");
    EXPECT_THAT(doc.Run(cell, 1), ElementsAre(7));

    cell->mpK5XData->mpUndoManager->BeginTransaction();  // an abandoned gesture doesn't cost what can be redone
    TestCore::AddModule(RootOf(cell), kAdd);
    cell->mpK5XData->mpUndoManager->AbortTransaction();
    for (int32_t i = 0; i < 3; ++i) doc.Redo();
    doc.Tick();
    EXPECT_EQ(ports(), "d!- b! c ");
    EXPECT_THAT(doc.Run(cell, 1), ElementsAre(8));
}

// The adder has a third input for this test. When the first output goes, the input it fed goes
// too, leaving 2 + 3 = 5 instead of 1 + 2 + 3 = 6. Undo has to restore both the input and its
// wire.
TEST(CoreCellThreads, AnOutputThatGoesLeavesNoOpenInput) {
    CellDocument doc;
    doc.SetVoices(1);
    TSModul *cell = doc.AddCell("Out (1) Out (2)"), *sum = doc.Add(ModuleType::kAdd, doc.instrument);
    doc.ensemble.mCommandManager->Execute(new PortBlockCreateCommand(sum, 2, 1, 1, 0));
    for (const int32_t input : {0, 1}) doc.Wire(cell, input, sum, input);
    doc.Feed(3, sum, 2);
    doc.Hear(sum);
    doc.Do(cell, [&] { Delete(RootOf(cell).GetModules(SD::kOutputPin)[0]); });
    EXPECT_EQ(sum->mNumInPorts, 2);
    EXPECT_THAT(doc.Run(sum, 1), ElementsAre(5));
    doc.Undo();
    doc.Tick();
    EXPECT_THAT(doc.Run(sum, 1), ElementsAre(6));
    doc.Redo();
    doc.Tick();
    EXPECT_THAT(doc.Run(sum, 1), ElementsAre(5));
}

// Random edits inside the cell alternate with wiring outside it. A description is kept for each
// undo group, and walking the whole history back and forth must reproduce them one by one.
TEST(CoreCellThreads, AnyEditsInsideAndAroundACellShareOneHistory) {
    for (uint32_t first = 1; first <= 6; ++first) {
        CellDocument doc, reopened;
        doc.ensemble.mLegacyModeOff = first != 3;
        doc.SetVoices(first);
        TSModul* cell = doc.AddCell("Out (In (\"In\"))", first % 2);
        TSModul* sources[] = {doc.Add("Sawtooth", doc.instrument), doc.Add(ModuleType::kKnob, doc.instrument)};
        doc.Hear(cell);
        CommandManager& manager = *doc.ensemble.mCommandManager;
        manager.ClearHistory();
        // A step records at most two groups, so 120 steps stay well below the limit and no early
        // state drops out.
        manager.SetHistoryLimit(1000);
        const auto state = [&] { return doc.Describe() + Describe(RootOf(cell)); };
        // The rule throughout is one state more than there are groups, as the first state stands
        // before any edit.
        std::vector<std::string> states = {state()};
        uint32_t seed = first;
        for (int32_t step = 0; step < 120; ++step) {
            // An aborted gesture must leave neither a change nor a group behind. It still moves
            // the seed on, so the edit that follows is a different one.
            cell->mpK5XData->mpUndoManager->BeginTransaction();
            EditAtRandom(RootOf(cell), seed);
            cell->mpK5XData->mpUndoManager->AbortTransaction();
            ASSERT_EQ(state(), states.back());
            ASSERT_EQ(manager.mGroupCount + 1, std::ssize(states));

            doc.Do(cell, [&] { EditAtRandom(RootOf(cell), seed); });
            states.push_back(state());
            if (step % 4 == 0 && cell->mNumInPorts) doc.Wire(sources[seed >> 9 & 1], 0, cell, seed % cell->mNumInPorts);
            if (step % 4 == 2 && cell->mNumOutPorts) doc.Wire(cell, seed % cell->mNumOutPorts, doc.output, 0);
            // The wiring may be skipped or refused. Only if the group count has caught up with the
            // number of states was a further group recorded, and then its state is stored as well.
            if (manager.mGroupCount == std::ssize(states)) states.push_back(state());
            doc.Play(8);
        }
        reopened.Open(doc.Save());
        if (doc.ensemble.mLegacyModeOff) {  // else the connections are made anew in the order of the ports
            EXPECT_EQ(reopened.Describe(), doc.Describe());
        }
        for (size_t i = states.size() - 1; i-- > 0;) {
            doc.Undo();
            // Ticks after every other undo only, so that states are reached both with the
            // compiler's result taken over and with it still pending.
            if (i % 2) doc.Tick();
            doc.Play(8);
            ASSERT_EQ(state(), states[i]);
        }
        for (size_t i = 1; i < states.size(); ++i) {
            doc.Redo();
            doc.Play(8);
            ASSERT_EQ(state(), states[i]);
        }
        doc.ensemble.SetModifiedOutsideHistory(false, true);
        manager.MarkSaved();
        doc.Undo();
        // The undo has led away from the saved state. Clearing the history through the cell's
        // manager must not make the ensemble look unmodified again.
        cell->mpK5XData->mpUndoManager->ClearHistory();
        EXPECT_FALSE(cell->mpK5XData->mpUndoManager->CanUndo());
        EXPECT_FALSE(doc.ensemble.IsUnmodified());
    }
}

TEST(CoreCellThreads, ATableThatIsTooLargeSaysSoOnceAndIsWrittenAgainAfterUndo) {
    CellDocument doc;
    TSModul* cell = doc.AddCell("t = Array (; 4)  Write (t, 1, 5)  Out (Read (t, 1))");
    doc.Hear(cell);
    const SDI::Property table = doc.Find(kArray).GetProperties().Find(SD::kTableProperty);
    // 10,000,000 doubles of 8 bytes are 80 MB, which is over the limit of 64 MB.
    doc.Do(cell, [&] { table.SetArray({10'000'000, SD::kDoubleSignal}); });
    EXPECT_THAT(doc.boxes.LastText(), HasSubstr("more than 64 MB"));
    EXPECT_THAT(doc.Run(cell, 2), Each(0));
    // Moving a module is an edit too, but it must not bring up the message a second time.
    doc.Do(cell, [&] { doc.Find(kArray).SetPosition({4, 4}); });
    EXPECT_EQ(doc.boxes.shown.size(), 1u);
    EXPECT_THAT(doc.Run(cell, 2), Each(0));
    doc.Undo(), doc.Undo();
    doc.Tick();
    // The table starts with zeros and is read before the cell's own write shows, so the 5 is heard
    // from the second sample on.
    EXPECT_THAT(doc.Run(cell, 2), ElementsAre(0, 5));
}

TEST(CoreCellThreads, ADamagedCellOrOneWithForeignPortsIsRefused) {
    CellDocument doc, other;
    TSModul* cell = doc.AddCell(kOnePole);
    std::string damaged = doc.Save();
    // Flipping bits with a mask that isn't zero changes the byte whatever it held.
    damaged[damaged.find("KXMF") + 33] ^= 0x55;
    EXPECT_THROW(other.Open(damaged), std::logic_error);
    // The pin inside stands for a polyphonic audio port. A port of another kind no longer fits the
    // structure and must be refused, not adapted.
    for (const int32_t kind : {kMonoAudio, kPolyEvent}) {
        cell->mppInPort[0]->mKind = kind;
        EXPECT_THROW(other.Open(doc.Save()), std::logic_error);
    }
    cell->mppInPort[0]->mKind = kPolyAudio;
    MemoryFile stream;
    stream.Create(MemoryFile::kReadWrite, 1 << 16, 1.0f);
    EXPECT_THROW(cell->mpK5XData->WriteCoreStructure(stream), std::logic_error);
}

// A window remembers its macro by identity, not by pointer. It must find it in a newly read
// ensemble, and must report -1 once the macro has been deleted.
TEST(CoreCellThreads, AWindowFindsItsMacroAgainAfterOpening) {
    CellDocument doc, reopened;
    TSModul* cell = doc.AddCell(kSampleCounter);
    SDI::Module macro;
    doc.Do(cell, [&] {
        // One macro is made and deleted before the one that stays, so the latter isn't simply the
        // first to have been made.
        Delete(TestCore::AddModule(RootOf(cell), kMacro)), macro = TestCore::AddModule(RootOf(cell), kMacro, "Env");
    });
    StructureProxy proxy(cell, macro.GetInnerStructure());
    proxy.mpModule = nullptr;  // as a layout is read
    TSModul* read = reopened.Open(doc.Save());
    ASSERT_EQ(proxy.Resolve(&reopened.ensemble), 0);
    EXPECT_EQ(proxy.GetStructure().GetOwnerModule().GetName(), "Env");
    reopened.Do(read, [&] { Delete(proxy.GetStructure().GetOwnerModule()); });
    EXPECT_EQ(proxy.Resolve(&reopened.ensemble), -1);

    for (int32_t earlier = 1; earlier <= 4; ++earlier) {  // whichever ids the session has given out before
        CellDocument used;
        for (int32_t i = 0; i < earlier; ++i) used.Add(ModuleType::kEventCoreCell, used.instrument);
        // The macro was added last, so it is the last ordinary module. Its structure must keep the
        // saved id however many cells this document made before.
        EXPECT_EQ(RootOf(used.Open(doc.Save())).GetModules(SD::kOrdinary).back().GetInnerStructure().GetId(),
                  macro.GetInnerStructure().GetId());
    }
}

// Starting a second record on the same instrument ends the first, and stopping the first
// afterwards must not disturb the second.
TEST(CoreCellThreads, DebugModeShowsValuesAsLongAsTheCellRuns) {
    CellDocument doc;
    TSModul* cell = doc.AddCell("n = Add (Unit Delay (n), 1)  Out (Multiply (n, 0.5))");
    doc.Hear(cell);
    SDI::RuntimeValueRecord first, second;
    first.Start(cell->mpK5XData->mInstrument);
    second.Start(cell->mpK5XData->mInstrument);
    EXPECT_FALSE(first.IsStarted());
    first.Stop();
    const SDI::OutputPin delay = doc.Find(kUnitDelay).GetOutputPin(0);
    doc.Play(5);
    // In the fifth sample n is 5 and the delay still gives the value before it, 4. Three samples
    // later it is 7, as the added input doesn't restart the cell.
    EXPECT_EQ(second.GetValueText(delay), "4");
    doc.Do(cell, [&] { TestCore::AddModule(RootOf(cell), kIn); });
    doc.Play(3);
    EXPECT_EQ(second.GetValueText(delay), "7");
    doc.Delete(cell);
    EXPECT_EQ(second.GetValueText(delay), "");
}

// The added module hangs on an event sum that is at rest. Its value has to be worked out from what
// the cell holds, 7 + 2 = 9 and twice that, without waiting for an event or starting the cell
// anew.
TEST(CoreCellThreads, DebugModeShowsAtOnceWhatIsBuiltBesideTheSound) {
    CellDocument doc;
    TSModul* cell = doc.AddCell("e = In (\"E\"; Event)  sum = Add (Unit Delay (sum, e), e)  Out (sum)");
    TSModul* event = doc.Feed(5, cell, 0);
    doc.Hear(cell);
    for (const char* value : {"7", "2"}) doc.Play(1), event->SetName(value);
    SDI::RuntimeValueRecord values;
    values.Start(cell->mpK5XData->mInstrument);
    SDI::Module twice;
    doc.Do(cell, [&] {
        twice = TestCore::AddModule(RootOf(cell), kAdd);
        for (int32_t input : {0, 1}) Connect(doc.Find(kAdd), 0, twice, input);
    });
    EXPECT_EQ(values.GetValueText(twice.GetOutputPin(0)), "18");  // no event has come since
    EXPECT_THAT(doc.Run(cell, 1), ElementsAre(9));
}

// Each cell's output is the other's step, so a single event would go round for ever. The kick
// enters at Offset, which makes the first cell send without being stepped.
TEST(CoreCellThreads, TwoCellsInAnEventLoopAreStopped) {
    CellDocument doc;
    doc.Root()->SetBreakEventLoopsTree(false);
    TSModul *a = doc.AddCell(kStepCounter, false), *b = doc.AddCell(kStepCounter, false);
    TSModul* kick = doc.Feed(1, a, 1);
    doc.Wire(a, 0, b, 0), doc.Wire(b, 0, a, 0);
    doc.Hear(b);
    doc.Tick();
    // Making the loop may already have raised messages and flags. They are cleared so that the
    // result can only stem from the kick.
    doc.boxes.shown.clear();
    a->mLooped = b->mLooped = 0;
    kick->SetName("2");
    doc.Tick();
    EXPECT_THAT(doc.boxes.LastText(), HasSubstr("Core Cells are never allowed"));
}

// The output is the sum of two positive numbers in every state, so a silent block can only mean
// that playing was interrupted while code was exchanged.
TEST(CoreCellThreads, CodeIsReplacedAgainAndAgainWithoutAGap) {
    CellDocument doc;
    doc.SetVoices(1);
    TSModul* cell = doc.AddCell("Out (Add (In (\"In\"; Event), 0.25))");
    TSModul* constant = doc.Feed(0.125, cell, 0);
    doc.Hear(cell);
    doc.Play(4410);
    const SDI::Module offset = doc.Find(kQuickConst);
    SDI::RuntimeValueRecord values;
    values.Start(cell->mpK5XData->mInstrument);
    // Declared last and thus destroyed first, before the value record and the document it plays.
    AudioThread audio(doc);
    for (int32_t i = 0; i < 200; ++i) {
        doc.Do(cell, [&] { SetNumber(offset, SD::kValueProperty, 0.25 + i / 1024.0); });
        constant->SetName(i % 2 ? "0.125" : "0.25");
        values.GetValueText(offset.GetOutputPin(0));
        // Every twentieth round also changes the ports, so the exchange is tried with a new port
        // layout and not just with new code.
        if (i % 20 == 0) doc.Do(cell, [&] { TestCore::AddModule(RootOf(cell), kIn); });
    }
    EXPECT_EQ(audio.SilentBlocks(), 0);
}

}  // namespace CoreCellTests
