/*
 * Sends values into single modules on a SoundBench and compares the events they send with a text.
 * Each event reads as output, colon, value and a space, and TakeEventsSent hands over what has
 * gathered since it was last called. So a test calls it once to drop what it doesn't care about
 * and again for what it checks. Modules that answer events directly need no samples; the clocks
 * and audio converters have to be stepped.
 */
#include "../kernels/SoundBench.h"

// One value set at the input with this label. Modules whose inputs have no label are addressed
// with an empty one.
struct Arrival {
    const char* input;
    float value;
};

// What comes in, and what goes out on which of the outputs.
TEST(EventProcessing, AnswersEvents) {
    // The divider with N at 4 opens on the first pulse, closes on the third and opens again on the
    // fifth. When N drops to 2 after three pulses, the fourth is silent and the fifth opens; a
    // count begun anew would open on the fourth. The step filter drops 1.4 after 1, a change below
    // its tolerance of 0.5, but lets 0 through after 0.4, though only once. The iteration sends N
    // values after the first, between a 1 and a 0 on its second output, and Brk leaves just the
    // first.
    const struct {
        int32_t type;
        std::vector<Arrival> arrivals;
        const char* sent;
    } cases[] = {
        {ModuleType::kAccumulator, {{"In", 2}, {"In", 3}, {"Set", 1}, {"In", 2}}, "0:2 0:5 0:1 0:3 "},
        {ModuleType::kCounter, {{"Set", 5}, {"Up", 1}, {"Up", 0}, {"Up", 1}, {"Dn", 1}}, "0:5 0:6 0:7 0:6 "},
        {ModuleType::kRandomizer, {{"Rng", 0}, {"In", 3}}, "0:3 "},
        {ModuleType::kEventDivider,
         {{"N", 4}, {"Trig", 0.5f}, {"Trig", 1}, {"Trig", 1}, {"Trig", 1}, {"Trig", 1}},
         "0:0.5 0:0 0:1 "},
        {ModuleType::kEventDivider, {{"N", 3}, {"Trig", 1}, {"Trig", 1}, {"Rst", 1}, {"Trig", 1}}, "0:1 0:1 "},
        {ModuleType::kEventDivider,  // turned within a pulse
         {{"N", 4}, {"W", 0.5f}, {"Trig", 1}, {"Trig", 1}, {"W", -0.5f}, {"Trig", 1}},
         "0:1 0:0 "},
        {ModuleType::kEventDivider,  // every second one stays on the grid of every fourth
         {{"N", 4}, {"Trig", 1}, {"Trig", 1}, {"Trig", 1}, {"N", 2}, {"Trig", 1}, {"Trig", 1}},
         "0:1 0:0 0:1 "},
        {ModuleType::kControlShaper1,
         {{"0", 1}, {"50", 3}, {"100", 9}, {"In", 0.25f}, {"In", 0.75f}, {"In", 7}},
         "0:2 0:6 0:9 "},
        {ModuleType::kSeparator, {{"Thld", 2}, {"In", 1}, {"In", 3}}, "0:1 1:3 "},
        {ModuleType::kStepFilter,
         {{"Tol", 0.5f}, {"In", 1}, {"In", 1.4f}, {"In", 2}, {"In", 0.4f}, {"In", 0}, {"In", 0}, {"In", 0.4f}},
         "0:1 0:2 0:0.4 0:0 "},
        {ModuleType::kNot, {{"", 1}, {"", 0}}, "0:0 1:1 0:1 1:0 "},
        {ModuleType::kOrder, {{"", 4}}, "0:4 1:4 2:4 "},
        {ModuleType::kIteration, {{"Inc", 2}, {"N", 2}, {"In", 5}}, "1:1 0:5 0:7 0:9 1:0 "},
        {ModuleType::kIteration, {{"Inc", 2}, {"N", 2}, {"Brk", 1}, {"In", 5}}, "1:1 0:5 1:0 "},
    };
    for (const auto& c : cases) {
        // A new bench for each case, so no count or last value carries over.
        SoundBench bench(c.type, 1);
        SCOPED_TRACE(bench.Descriptor().mName);
        for (const Arrival& arrival : c.arrivals) bench.Set(arrival.input, arrival.value);
        EXPECT_EQ(bench.TakeEventsSent(), c.sent);
    }
}

TEST(EventProcessing, LogicKnowsBothInputs) {
    const struct {
        int32_t type;
        const char* sent[4];  // for 0 0, 0 1, 1 0 and 1 1
    } cases[] = {
        {ModuleType::kAnd, {"0:0 1:1 ", "0:0 1:1 ", "0:0 1:1 ", "0:1 1:0 "}},
        {ModuleType::kOr, {"0:0 1:1 ", "0:1 1:0 ", "0:1 1:0 ", "0:1 1:0 "}},
        {ModuleType::kExor, {"0:0 1:1 ", "0:1 1:0 ", "0:1 1:0 ", "0:0 1:1 "}},
    };
    for (const auto& c : cases) {
        SoundBench bench(c.type, 1);
        for (int i = 0; i < 4; ++i) {
            bench.SetInput(0, static_cast<float>(i / 2));
            // Drops the answer to the first input, so that what is compared is the answer to the
            // second one alone.
            bench.TakeEventsSent();
            bench.SetInput(1, static_cast<float>(i % 2));
            EXPECT_EQ(bench.TakeEventsSent(), c.sent[i]) << bench.Descriptor().mName << " " << i;
        }
    }
}

// Sources send their values again when an ensemble starts. Nothing is counted then.
TEST(EventProcessing, RepeatsDoNotCount) {
    SoundBench bench(ModuleType::kCounter, 1);
    bench.Set("Set", 5);
    bench.Set("Up", 1);
    // Makes the ensemble look as if it were sending its values again. The depth is counted back
    // down at the end of the test.
    ++bench.Module().mpEnsemble->mReplayDepth;
    bench.TakeEventsSent();
    // The same 5 as before is a repeat: the count stays at 6 and is just sent again, and so it is
    // for Up. A different value, 2, is taken as new.
    bench.Set("Set", 5);
    bench.Set("Up", 1);
    EXPECT_EQ(bench.TakeEventsSent(), "0:6 0:6 ");
    bench.Set("Set", 2);  // no repeat
    EXPECT_EQ(bench.TakeEventsSent(), "0:2 ");
    --bench.Module().mpEnsemble->mReplayDepth;
}

TEST(Clocks, TheSequencerPlaysAStepForEachRise) {
    SoundBench bench(ModuleType::kSequencer6, 1);
    bench.Set("GA", 1);
    // The six step values 0 to 50 are at the inputs from 3 on.
    for (int i = 0; i < 6; ++i) bench.SetInput(3 + i, static_cast<float>(10 * i));
    std::string sent;
    for (int i = 0; i < 7; ++i) {
        // The second 1 is no rise, so it must not move the sequencer on.
        for (float clock : {1.0f, 1.0f, 0.0f}) {
            bench.Set("Clk", clock);
            bench.Step();
        }
        if (i != 1 && i != 6) bench.TakeEventsSent();
    }
    // The seventh rise plays the first step again: its value 0, the gate, the step number 1, then
    // the gate closing as the clock falls.
    EXPECT_EQ(bench.TakeEventsSent(), "0:0 1:1 2:1 1:0 ");  // round after six
    bench.Set("Rst", 1);
    // Without the reset this rise would play the second step, with 10 and the number 2.
    bench.Set("Clk", 1);
    bench.Step();
    EXPECT_EQ(bench.TakeEventsSent(), "0:0 1:1 2:1 ");
}

TEST(Clocks, KeepTimeForAMinute) {
    for (const int32_t type : {ModuleType::kClockOsc, ModuleType::kAudioToEventPerm}) {
        SoundBench clock(type, 2);
        clock.Set("F", 2.33f);
        clock.Set("A", 1);
        int32_t last = 0, count = 0;
        for (int32_t i = 0; i < 60 * 44100; ++i) {
            clock.Step();
            if (clock.TakeEventsSent() == "0:1 ") last = i, ++count;
        }
        // The first event comes after half a period, hence the 0.5. A period is about 18927
        // samples, so after some 140 events in 2.6 million samples the clock may be off by 2
        // samples and no more.
        EXPECT_NEAR(last, (count - 0.5) * 44100 / 2.33, 2) << type;
    }
}

TEST(Clocks, SignalsBecomeEvents) {
    const auto run = [](SoundBench& bench, int samples) {
        for (int i = 0; i < samples; ++i) bench.Step();
        return bench.TakeEventsSent();
    };
    SoundBench clock(ModuleType::kClockOsc, 2), gate(ModuleType::kAudioToGate, 1),
        permanent(ModuleType::kAudioToEventPerm, 2), timer(ModuleType::kTimer, 1000);
    clock.Set("F", 441);
    clock.Set("A", 0.5f);
    // At 441 Hz a period has 100 samples, so the clock rises near 50 and 150 and falls near 100.
    EXPECT_EQ(run(clock, 155), "0:0.5 0:0 0:0.5 ");

    gate.Set("A", 0.7f);
    gate.Set("In", 1);
    EXPECT_EQ(run(gate, 10), "0:0.7 ");
    gate.Set("In", -1);
    EXPECT_EQ(run(gate, 10), "0:0 ");

    permanent.Set("F", 441);
    permanent.Set("A", 3);
    EXPECT_EQ(run(permanent, 260), "0:3 0:3 0:3 ");

    timer.Set("Trig", 1);
    // 22050 samples are half a second, which the second trigger reports as 500 ms and 2 Hz.
    run(timer, 22050);
    timer.Set("Trig", 1);
    EXPECT_EQ(timer.TakeEventsSent(), "0:500 1:2 ");
}
