/*
 * Checks how events travel through small patches: that endless or exploding rows of them are cut,
 * that a limited Iteration keeps its course through edits, and that control ticks are evenly
 * spaced. Most tests move a constant with SetRangeMin, which sends an event, and then read the
 * value that is heard. A row that was cut leaves a module in mEventLoopModule. A test that wants
 * to see a new report has to clear the old one first.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "dsp/events/EventHandlers.h"
#include "engine/AudioEngine.h"
#include "support/sound/HeardDocument.h"

TEST(EventDelivery, ALoopWithTwoBranchesIsCut) {
    HeardDocument doc;
    doc.Root()->SetBreakEventLoopsTree(false);
    TSModul* merge = doc.Add(ModuleType::kMerge);
    merge->SetGrowMin(3);
    merge->ApplyGrowMin();
    TSModul* source = doc.Constant(1);
    doc.Wire(source, 0, merge, 0);
    doc.Hear(merge);
    // Both inverters hear the merge and feed it again, so each event that passes the merge makes
    // two more. Without a cut their number would double with each round.
    for (int32_t i : {1, 2}) {
        TSModul* invert = doc.Add(ModuleType::kInvert);
        doc.Wire(merge, 0, invert, 0);
        doc.Wire(invert, 0, merge, i);
    }
    doc.ensemble.mEventLoopModule = nullptr;
    doc.ensemble.UpdateModulesFull();
    source->SetRangeMin(2);
    EXPECT_TRUE(doc.ensemble.mEventLoopModule);
    // The sign depends on how often the value went through an inverter before the cut, so only its
    // size is checked.
    EXPECT_EQ(std::abs(doc.Heard()), 2);
}

TEST(EventDelivery, ALoopIsReportedAgainWhenItIsWiredAgain) {
    HeardDocument doc;
    TSModul *const source = doc.Constant(0), *const fade = doc.Add(ModuleType::kCrossfade),
                   *const invert = doc.Add(ModuleType::kInvert);
    doc.Wire(source, 0, fade, 1);
    doc.Wire(fade, 0, invert, 0);
    doc.Hear(invert);
    for (const float value : {1.0f, 2.0f}) {
        doc.Wire(invert, 0, fade, 2);
        source->SetRangeMin(value);
        // The exchange reads the report and clears it in one step, so the second round can't pass
        // on the first one's report.
        EXPECT_TRUE(doc.ensemble.mEventLoopModule.exchange(nullptr)) << value;
        doc.Unwire(fade, 2);
    }
}

TEST(EventDelivery, OneIterationRunsWholeAndTwoInARowAreCut) {
    HeardDocument doc;
    TSModul *count = doc.Constant(65536), *first = doc.Add(ModuleType::kIteration), *last = doc.Add(ModuleType::kMerge);
    TSModul* start = doc.Constant(0);
    doc.Wire(start, 0, first, 0);
    doc.Wire(doc.Constant(1), 0, first, 1);
    doc.Wire(count, 0, first, 2);
    doc.Wire(first, 0, last, 0);
    doc.Hear(last);
    // Starts at 0 and adds 1 for 65536 times, so the last value proves that no step was dropped.
    EXPECT_EQ(doc.Heard(), 65536);
    EXPECT_FALSE(doc.ensemble.mEventLoopModule);

    TSModul* second = doc.Add(ModuleType::kIteration);
    doc.Wire(count, 0, second, 2);
    doc.Wire(first, 0, second, 0);
    doc.Wire(second, 0, last, 0);
    // Wiring alone hasn't set off the two in a row. The event from start does: 65536 for each of
    // 65536 would be about four thousand million events.
    EXPECT_FALSE(doc.ensemble.mEventLoopModule);
    start->SetRangeMin(1);
    EXPECT_TRUE(doc.ensemble.mEventLoopModule);
}

// Each of the 40 stages sends its event on twice, which would make 2 to the power of 40 at the
// end. The update has to cut this and still deliver the other patch's value, -3, on the second
// channel.
TEST(EventDelivery, ARowThatDoublesEventsHoldsUpNoStart) {
    HeardDocument doc;
    doc.host.busy = true;
    TSModul* last = doc.Constant(1);
    for (int i = 0; i < 40; ++i) {
        TSModul *order = doc.Add(ModuleType::kOrder), *merge = doc.Add(ModuleType::kMerge);
        merge->SetGrowMin(2);
        merge->ApplyGrowMin();
        // Wires the previous merge into this stage and makes the new one the source for the next.
        doc.Wire(std::exchange(last, merge), 0, order, 0);
        doc.Wire(order, 0, merge, 0);
        doc.Wire(order, 1, merge, 1);
    }
    doc.Hear(last);
    TSModul* other = doc.Add(ModuleType::kInvert);
    doc.Wire(doc.Constant(3), 0, other, 0);
    doc.Hear(other, 0, 1);
    doc.host.busy = false;
    doc.ensemble.UpdateModulesFull();
    EXPECT_TRUE(doc.ensemble.mEventLoopModule);
    EXPECT_EQ(doc.Heard(1), -3);
}

TEST(EventDelivery, IterationsInARowAreCutAlsoWhenTheLastFeedsOnlyAudio) {
    HeardDocument doc;
    TSModul *count = doc.Constant(65536), *last = doc.Constant(0);
    for (int i = 0; i < 2; ++i) {
        TSModul* iteration = doc.Add(ModuleType::kIteration);
        doc.Wire(count, 0, iteration, 2);
        doc.Wire(std::exchange(last, iteration), 0, iteration, 0);
    }
    doc.Hear(last);
    EXPECT_TRUE(doc.ensemble.mEventLoopModule);
}

TEST(EventDelivery, AnIterationGoesOnWhenItsSpeedIsLimited) {
    HeardDocument doc;
    TSModul *start = doc.Constant(0), *iteration = doc.Add(ModuleType::kIteration);
    doc.Wire(start, 0, iteration, 0);
    doc.Wire(doc.Constant(1), 0, iteration, 1);
    doc.Wire(doc.Constant(5), 0, iteration, 2);
    doc.Hear(iteration);
    TSModul* listener = doc.Add(ModuleType::kAdd);
    // Output 1 of the iteration is its gate, heard on the second channel through a module that
    // listens to events.
    doc.Wire(iteration, 1, listener, 0);
    doc.Hear(listener, 0, 1);
    iteration->SetLimitSpeed(true);
    doc.ensemble.UpdateModulesFull();
    start->SetRangeMin(10);
    // 10 and five steps of 1 make 15. The next row, from 20, is still running when its gate is
    // read.
    EXPECT_EQ(doc.Play(441).back(), 15);
    start->SetRangeMin(20);
    EXPECT_EQ(doc.Heard(1), 1);
    iteration->SetLimitSpeed(false);
    doc.ensemble.UpdateModulesFull();
    EXPECT_EQ(doc.Heard(1), 0) << "its gate ends with the limit";
}

TEST(EventDelivery, ARowIsStartedByACopyButNotByOtherEdits) {
    HeardDocument doc;
    TSModul *instrument = doc.Instrument(1), *iteration = doc.Add(ModuleType::kIteration, instrument);
    iteration->SetLimitSpeed(true);
    iteration->SetPerSecond(1000);
    doc.Wire(doc.Constant(1, instrument), 0, iteration, 1);
    doc.Wire(doc.Constant(5, instrument), 0, iteration, 2);
    TSModul* start = doc.Constant(0, instrument);
    doc.Wire(start, 0, iteration, 0);
    doc.Hear(iteration);
    start->SetRangeMin(10);
    // At 1000 steps a second the five take about 220 frames, so the change of the sample rate
    // falls into the middle of the row. It must still end at 15.
    doc.Play(100);
    for (const int32_t rate : {48000, 44100}) {  // during the row and after it
        doc.ensemble.SetSampleRate(rate, true);
        EXPECT_EQ(doc.Play(441).back(), 15);
    }
    start->SetRangeMin(20);
    doc.Play(100);
    doc.Unwire(iteration, 0);
    EXPECT_EQ(doc.Play(441).back(), 0) << "it ends with its wire";
    doc.Undo();
    // Undo brings the value back but starts no row, which would have ended at 25. The copy below
    // does start one and gets there.
    EXPECT_EQ(doc.Play(441).back(), 20) << "without a row";

    doc.Duplicate(instrument);
    doc.ensemble.OnIdle();
    TSModul* copy = doc.Root()->mppChild[doc.Root()->mNumChildren - 1];
    doc.Wire(copy, 0, doc.Root()->FindByType(ModuleType::kAudioOut), 1);
    EXPECT_EQ(doc.Play(441, 1).back(), 25) << "as when it is opened";
}

TEST(EventDelivery, AModuleThatTurnsToEventsStillFeedsAllVoices) {
    HeardDocument doc;
    TSModul *add = doc.Add(ModuleType::kAdd), *instrument = doc.Instrument(4);
    doc.Hear(doc.Add(ModuleType::kIn, instrument));
    TSModul* delay = doc.Add(ModuleType::kUnitDelay, instrument);
    doc.Wire(instrument->mppChild[0], 0, delay, 0);
    doc.Hear(delay);
    doc.Wire(doc.Add(ModuleType::kNoise), 0, add, 0);
    doc.Wire(add, 0, instrument, 0);
    TSModul* constant = doc.Constant(1);
    // Takes the place of the noise at the same input, so add turns from audio to events. Four
    // voices with 2 each must then sum to 8.
    doc.Wire(constant, 0, add, 0);
    constant->SetRangeMin(2);
    EXPECT_FLOAT_EQ(doc.Heard(), 8);
}

TEST(EventDelivery, TheChangeFilterPassesWhatDiffersFromTheOutput) {
    HeardDocument doc;
    TSModul* merge = doc.Add(ModuleType::kMerge);
    doc.Hear(merge);
    const auto send = GetEventHandler(HandlerId::kFirstChangeMergeIn);
    send(merge->mpMem, 0, 3, kGuiContext);
    *merge->mpMem->Word(1) = 0;
    // The 3 is what the output already has. NaN differs from everything, so a plain comparison
    // would let it through. Word 1 was set to 0 after the first event, and it must still be 0
    // after these.
    for (const float dropped : {3.0f, NAN}) send(merge->mpMem, 0, dropped, kGuiContext);
    EXPECT_EQ(doc.Heard(), 3);
    EXPECT_EQ(*merge->mpMem->Word(1), 0);
}

TEST(EventDelivery, ControlTicksComeOnTimeForAnyNumberOfModules) {
    HeardDocument doc;
    doc.host.busy = true;
    for (int32_t channel : {0, 1}) {
        TSModul* macro = doc.Add(ModuleType::kMacro);
        TSModul* last = doc.Constant(1, macro);
        // Each LFO is fed by the one before it, so all 110 in a macro are needed for the last to
        // be heard. The two macros make 220.
        for (int i = 0; i < 110; ++i) {
            TSModul* next = doc.Add(ModuleType::kLFO, macro);
            doc.Wire(std::exchange(last, next), 0, next, 0);
        }
        doc.Hear(last, 0, channel);
    }
    doc.host.busy = false;
    doc.ensemble.UpdateModulesFull();
    EXPECT_EQ(doc.ensemble.mAudioEngine->mControlRoutines.size(), 220u);
    for (const int32_t rate : {22050, 44100, 48000, 88200, 96000}) {
        for (const int32_t hz : {25, 50}) {
            doc.ensemble.mAudioEngine->SetControlRate(hz);
            doc.ensemble.SetSampleRate(rate, true);
            // All these rates divide without a remainder: 22050 at 50 Hz gives 441 samples for a
            // tick, 96000 at 25 Hz gives 3840. The number of modules must not change this.
            EXPECT_EQ(doc.ensemble.mAudioEngine->mSamplesPerControlTick, rate / hz);
        }
    }
}
