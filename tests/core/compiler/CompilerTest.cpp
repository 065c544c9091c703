/*
 * Compiles small cells from a text form and compares their behaviour with expected numbers.
 * ReadTextForm gives a FlatList, TestCell compiles and holds it, EndInit starts it, and then
 * Sample and Event drive it; results are read from mOut for audio cells and from mSent for event
 * cells. Some tests look instead at the loop marks, the error texts or the refusal of records that
 * don't belong to the code.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <limits>

#include "support/sound/TestCell.h"

namespace ZA::SEC {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
constexpr float kEndless = std::numeric_limits<float>::infinity(), kNoNumber = std::numeric_limits<float>::quiet_NaN();

FlatList AudioList(const std::string& text) { return ReadTextForm(text, true).list; }
FlatList EventList(const std::string& text) { return ReadTextForm(text, false).list; }

// Plays the samples one after the other in the same cell, so each result depends on the state that
// those before it left.
std::vector<float> Played(TestCell& cell, std::vector<float> samples) {
    for (float& sample : samples) sample = cell.Sample(sample);
    return samples;
}

// Empties mSent as it reads, so a call returns only what was sent since the last one.
std::vector<float> TakeSent(TestCell& cell) {
    std::vector<float> values;
    for (const TestCell::Sent& sent : std::exchange(cell.mSent, {})) values.push_back(sent.value);
    return values;
}

// The position among the names is also the entry's index in the list. An unknown name gives the
// number of names, which is no valid index.
int32_t EntryNamed(const TextForm& form, const char* name) {
    return int32_t(std::ranges::find(form.names, name) - form.names.begin());
}

TEST(CoreCompiler, OperationsGiveWhatUsersAreTold) {
    // The lowest 32-bit integer, which a float holds exactly. Its negative doesn't fit, so the
    // rows expect it back from Absolute and from division by -1. Other rows fix wrapping and
    // signs: 65537 * 65536 is 2^32 + 65536, of which 65536 remains; a shift by 33 acts like one by
    // 1; Modulo takes the sign of the divisor, so 5 and -3 give -1, while integer division cuts
    // towards zero, so -7 / 2 is -3.
    constexpr float kLeastInt = -2147483648.0f;
    const struct {
        const char* text;
        float a, b, result;
    } rows[] = {
        {"Divide (a, b)", 1, 0, 0},
        {"Divide (a, b; Integer)", -7, 2, -3},
        {"Divide (a, b; Integer)", 7, 0, 0},
        {"Divide (a, b; Integer)", kLeastInt, -1, kLeastInt},
        {"Modulo (a, b)", -0.25f, 1, 0.75f},
        {"Modulo (a, b)", 5, -3, -1},
        {"Modulo (a, b)", 8388609, 1, 0},
        {"Modulo (a, b)", 5, 0, 0},
        {"Modulo (a, b; 64 Bit)", -2.5f, 2, 1.5f},
        {"Modulo (a, b; Integer)", -7, 3, 2},
        {"Modulo (a, b; Integer)", 7, -3, -2},
        {"Modulo (a, b; Integer)", 6, -3, 0},
        {"Modulo (a, b; Integer)", kLeastInt, -1, 0},
        {"Multiply (a, b; Integer)", 65537, 65536, 65536},
        {"Negate (a; Integer)", 3, 0, -3},
        {"Absolute (a; Integer)", -3, 0, 3},
        {"Absolute (a; Integer)", kLeastInt, 0, kLeastInt},
        {"Absolute (Negate (a; 64 Bit); 64 Bit)", 3, 0, 3},
        {"Minimum (a, b)", kNoNumber, 2, 2},
        {"Minimum (a, b; Integer)", -1, 2, -1},
        {"Maximum (a, b; Integer)", -1, 2, 2},
        {"Square Root (a)", -4, 0, 0},
        {"Square Root (a; 64 Bit)", 9, 0, 3},
        {"Exp (a)", -3, 0, 0.125f},
        {"Exp (a; 64 Bit)", kNoNumber, 0, 0x1p-126f},
        {"Log (a)", 1024, 0, 10},
        {"Log (a)", -1, 0, -126},
        {"Xor (Or (a, b), And (Not (a), 6))", 3, 8, 15},
        {"Shift Left (a, b)", 3, 33, 6},
        {"Shift Right (a, b)", -1, 28, 15},
        {"Or (a, 0)", -2.9f, 0, -2},
        {"Or (a, 0)", 3e9f, 0, kLeastInt},
        {"Compare (a, b; >=)", kNoNumber, 0, 0},
        {"Compare (a, b; !=)", kNoNumber, 0, 1},
        {"Compare (a, b; >, 64 Bit)", 2, 1, 1},
        {"Compare (a, b; <=, Integer)", 2.5f, 2, 1},
        {"Select (10, 20, a)", 0.9f, 0, 10},
        {"Select (10, 20, Compare (a, b; =); 64 Bit)", 1, 1, 20},
        {"Subtract (Add (a, b; 64 Bit), a; 64 Bit)", 1e9f, 1, 1},
    };
    for (const auto& row : rows) {
        // Three voices, of which only the last gets the operands, so the row is also checked away
        // from voice 0.
        TestCell cell(AudioList(std::string("a = In () b = In () Out (") + row.text + ")"), 3);
        cell.EndInit();
        cell.mIn[0][2] = row.a;
        cell.mIn[1][2] = row.b;
        cell.Sample();
        EXPECT_EQ(cell.mOut[0][2], row.result) << row.text << " of " << row.a << ", " << row.b;
    }
}

TEST(CoreCompiler, ExpAndLogAreExactToTheLastBitsOrSo) {
    TestCell cell(AudioList("x = In () Out (Exp (x)) Out (Log (x))"), 1);
    cell.EndInit();
    for (float x = -30; x < 30; x += 0.0137f) {
        // Exp is held to a relative error, as its results span many magnitudes, and Log below to
        // an absolute one. The Log output comes from this same Sample call.
        EXPECT_NEAR(cell.Sample(x) / std::exp2(double{x}), 1, 2.5e-7) << x;
        if (x > 0) {
            EXPECT_NEAR(cell.mOut[1][0], std::log2(double{x}), 5e-7) << x;
        }
    }
    EXPECT_TRUE(std::isfinite(cell.Sample(kEndless)));
}

// For Debug Mode. What is never clocked keeps its 0, also where the code gets ready to take over a running cell.
TEST(CoreCompiler, ALatchWithoutAClockShowsNothing) {
    TestCell cell(AudioList("clock = Negate (_)  Out (clock)  Latch (5, clock)"), 1);
    cell.EndInit();
    cell.Sample();
    // The entries count from 0 in the order of the text: clock, Out, Latch. So {2, 0} is the first
    // output of the latch.
    EXPECT_EQ(cell.mState.ValueText({2, 0}), "0");
}

TEST(CoreCompiler, OnePoleFilterIsTheSameWithAndWithoutItsDelayAndRecoversFromInfinity) {
    // With "o" the feedback runs through the written Unit Delay. With "y" the text has a bare
    // loop, which the compiler has to break by itself, and both must sound alike.
    for (const std::string old : {"o", "y"}) {
        const TextForm form = ReadTextForm(R"(x = In ("In"; Audio)  f = In ("F"; Event)
            a = Minimum (Multiply (Divide (f, SR.R), 6.2831855), 1)
            o = Unit Delay (y)  d = Subtract (x, )" +
                                               old + ")  y = Add (Multiply (d, a), " + old + ")  Out (y)",
                                           true);
        TestCell cell(form.list, 1);
        cell.EndInit();
        // No event has set F yet, so the coefficient is 0 and the input doesn't get through.
        EXPECT_EQ(cell.Sample(1), 0);
        cell.Event(1, 1000);
        // At 44100 Hz the coefficient is 1000 / 44100 * 6.2831855 = 0.142475873, which is the
        // first output. The second adds the same share of what is missing to 1, giving
        // 0.264652371; with input 0 the value then decays by that share.
        EXPECT_THAT(Played(cell, {1, 1, 0, 0}), ElementsAre(0.142475873f, 0.264652371f, 0.226945788f, 0.19461149f));
        cell.Event(1, 44100);
        // The coefficient is now limited to 1, so the output equals the input. After infinity,
        // plain arithmetic would give 0.25 - infinity + infinity, which is not a number; 0.25
        // shows that the infinity doesn't stay in the loop.
        EXPECT_THAT(Played(cell, {0.5f, kEndless, 0.25f, 0.25f}), ElementsAre(0.5f, kEndless, 0.25f, 0.25f));
        std::vector<LoopMark> marks;
        // Only the bare loop is marked, at the second inputs of d and y, where the old value of y
        // is read.
        if (old == "y") marks = {{EntryNamed(form, "d"), 1, 1}, {EntryNamed(form, "y"), 1, 1}};
        EXPECT_THAT(cell.mCode->mLoopMarks, testing::UnorderedElementsAreArray(marks));
    }
}

TEST(CoreCompiler, WaveFolderFollowsItsEventInput) {
    TestCell cell(AudioList(R"(v = Multiply (In ("In"; Audio), In ("Drive"; Event))
        Out (Subtract (1, Absolute (Subtract (Modulo (Add (v, 1), 4), 2)))))"),
                  1);
    cell.EndInit();
    EXPECT_EQ(cell.Sample(0.75f), 0);
    cell.Event(1, 3);
    // With drive 3, an input of 0.75 gives v = 2.25; (2.25 + 1) modulo 4 is 3.25, less 2 is 1.25,
    // and 1 - 1.25 is -0.25.
    EXPECT_THAT(Played(cell, {0.25f, 0.5f, 0.75f, 1, -0.5f, -1}), ElementsAre(0.75f, 0.5f, -0.25f, -1, -0.5f, 1));
}

TEST(CoreCompiler, StepCounterCountsPerVoiceAndOutlivesRestartsAndReplays) {
    enum Port { kStep, kReset, kLength };
    TestCell cell(EventList(R"(step = In ("Step")  reset = In ("Reset")  len = In ("Len")
        pos = Unit Delay (Merge (new, Latch (0, reset; Integer); Integer), Merge (step, reset); Integer)
        next = Add (pos, 1; Integer)  new = Select (0, next, Compare (next, len; <, Integer); Integer)
        Out (Latch (pos, step; Integer)))"),
                  4);
    // Returns everything sent since the last call, including what a restart in between may have
    // sent.
    const auto steps = [&](int32_t count, int32_t voice = 2) {
        while (count-- > 0) cell.Event(kStep, 1, voice);
        return TakeSent(cell);
    };
    EXPECT_THAT(steps(1), IsEmpty()) << "before the start";
    cell.mIn[kLength] = {3, 3, 3, 3};
    cell.EndInit();
    // Starting sends one value for each of the four voices; these are taken here so that they
    // don't mix with the steps.
    EXPECT_THAT(TakeSent(cell), ElementsAre(0, 0, 0, 0));
    EXPECT_THAT(steps(5), ElementsAre(0, 1, 2, 0, 1));
    cell.Event(kReset, 1, 2);
    EXPECT_THAT(steps(2), ElementsAre(0, 1));
    cell.Event(kLength, 2, 2);
    // The 2 still comes out after the length has dropped from 3 to 2; the return to 0 follows one
    // step later.
    EXPECT_THAT(steps(2), ElementsAre(2, 0));

    // The inputs are flagged, but hold values that the voice has already received. The restart
    // must send nothing for them.
    for (int32_t port : {kStep, kReset, kLength}) cell.mState.SetEventFlag(port, 2, true);
    cell.EndInit();
    // During a replay the step sends nothing.
    cell.mReplayDepth = 1;
    EXPECT_THAT(steps(1), IsEmpty());
    cell.mReplayDepth = 0;
    EXPECT_THAT(steps(1), ElementsAre(1));
    // Voice 3 begins at 0, although voice 2 has counted on.
    EXPECT_THAT(steps(2, 3), ElementsAre(0, 1));

    cell.mIn[kStep][3] = 5;
    cell.EndInit();
    EXPECT_THAT(TakeSent(cell), IsEmpty()) << "changed, but not flagged";
    cell.mState.SetEventFlag(kStep, 3, true);
    cell.EndInit();
    // Voice 3 has given 0 and 1, so the input that is now both changed and flagged counts as its
    // third step.
    EXPECT_THAT(TakeSent(cell), ElementsAre(2));
}

TEST(CoreCompiler, SynthVoiceSoundsTheSameInBothWidths) {
    for (const bool wide : {true, false}) {
        TestCell cell(AudioList(kSynthVoiceText), 6, {.allowWide = wide});
        StartSynthVoices(cell);
        for (int32_t i = 0; i < 1000; ++i) cell.Sample();
        // Compared exactly, not within a tolerance, so both widths have to agree with the same
        // numbers.
        EXPECT_EQ(cell.mOut[0][0], -0.0477041528f);
        EXPECT_EQ(cell.mOut[0][1], -0.0474079363f);
    }
}

TEST(CoreCompiler, AnEventClocksTheSamplePartOnceInTheNextSample) {
    TestCell cell(AudioList("x = In () Out (Latch (x, In (Event)))"), 1);
    cell.EndInit();
    EXPECT_EQ(cell.Sample(1), 0);
    // The value 0 clocks the latch too: it is the event that counts. The latch takes the 2 of the
    // next sample and keeps it when 3 follows.
    cell.Event(1, 0);
    EXPECT_THAT(Played(cell, {2, 3}), ElementsAre(2, 2));
}

TEST(CoreCompiler, ReadsSeeTheArrayOfBeforeTheRunAndTheLastWriteWins) {
    TestCell cell(AudioList("i = In () t = Array (4) Write (t, i, 1) Out (Read (t, i)) Write (t, i, Add (i, t.1))"), 1);
    cell.EndInit();
    // The first read at index 3 finds 0. Then both writes go there, and the second leaves 3 + 4 =
    // 7 for the next sample. The indices 4, -1 and 1e20 lie outside the array and read 0 without
    // disturbing it, so index 0 gives 0 and then 0 + 4 = 4.
    EXPECT_THAT(Played(cell, {3, 3, 4, 4, -1, -1, 1e20f, 0, 0}), ElementsAre(0, 7, 0, 0, 0, 0, 0, 0, 4));
}

TEST(CoreCompiler, ALoopThroughASolidMacroIsBrokenOutsideIt) {
    TextForm form = ReadTextForm("x = In () a = Add (x, c) b = Multiply (a, a) c = Add (b, 1) Out (a)", false);
    const int32_t a = EntryNamed(form, "a"), b = EntryNamed(form, "b"), c = EntryNamed(form, "c");
    constexpr int32_t kBits = LoopMark::kDelayed | LoopMark::kInEventPart;
    // Compiles the list anew at each call, so the second call sees the entries as changed below.
    const auto marks = [&] { return TestCell(form.list, 1).mCode->mLoopMarks; };
    EXPECT_THAT(marks(), ElementsAre(LoopMark{b, 0, kBits}, LoopMark{b, 1, kBits}));

    std::vector<FlatEntry>& entries = form.list.entries;
    form.list.solidParents = {0, 0};
    entries[a].solid = entries[b].solid = entries[c].solid = 1;
    // These links run inside the macro. The one from c back to a isn't set, so it passes outside,
    // and that is where the loop is now expected to break.
    entries[b].inputs[0].within = entries[b].inputs[1].within = entries[c].inputs[0].within = 1;
    EXPECT_THAT(marks(), ElementsAre(LoopMark{a, 1, kBits}));
}

TEST(CoreCompiler, EntriesRefuseForeignStateAndVoices) {
    const FlatList list = AudioList("Out (Add (In (), In (Event)))");
    TestCell cell(list, 2), other(list, 2);
    cell.EndInit();
    cell.mIn[0] = {1, 1, 1, 1};
    ModuleRuntimeRecord empty{};
    // Runs the code of one cell on a blank record and on the record of another cell built from the
    // same list. Both have to be refused without touching the state.
    for (ModuleRuntimeRecord* record : {&empty, static_cast<ModuleRuntimeRecord*>(&cell)}) {
        EXPECT_EQ(other.mCode->mEndInit(record, kAudioContext), 0);
        other.mCode->mProcessAudio(record);
        other.mCode->mProcessEventIn[0](record, 0, 5, kAudioContext);
    }
    // The cell has two voices, so valid numbers are 0 and 1.
    for (int32_t voice : {-1, 2, 1000}) cell.mCode->mProcessEventIn[0](&cell, voice, 5, kAudioContext);
    EXPECT_EQ(cell.mState.mRunState, CellState::kStarted);
    // The audio input is 1 and the event input still 0. Had a 5 got through to this voice, the sum
    // would be 6.
    EXPECT_EQ(cell.Sample(1), 1);
}

// Each has 40 MB: one finds room.
TEST(CoreCompiler, AnArrayThatFindsNoRoomSilencesOnlyItself) {
    // One array takes 10,000,000 * 4 bytes, so two exceed the limit of 64 MB. An array counts only
    // when an output depends on it: with Out (s) alone b fits, while with both outputs a keeps its
    // room and b reads 0.
    const std::string arrays =
        "a = Array (10000000) Write (a, 0, 1) b = Array (10000000) Write (b, 0, 2) "
        "r = Read (a, 0) s = Read (b, 0) Out (3) ";
    const struct {
        const char* outs;
        std::vector<float> heard;
        bool fits;
    } cases[] = {{"", {3}, true}, {"Out (s)", {3, 2}, true}, {"Out (r) Out (s)", {3, 1, 0}, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.outs);
        const FlatList list = AudioList(arrays + c.outs);
        EXPECT_EQ(Compile(list, "Echo", TestCell::Target()).error,
                  c.fits ? ""
                         : "Core Cell \"Echo\": its tables need more than 64 MB for each voice, so not all of them are "
                           "written.");
        TestCell cell(list, 1);
        cell.EndInit();
        // The first sample writes the arrays and the second reads what was written.
        for (int32_t i = 0; i < 2; ++i) cell.Sample();
        for (size_t out = 0; out < c.heard.size(); ++out) EXPECT_EQ(cell.mOut[out][0], c.heard[out]);
        EXPECT_EQ(CellState::Create(*cell.mCode, 32, 44100, nullptr, nullptr), nullptr);
    }
}

TEST(CoreCompiler, RefusesACellThatWouldOverrunTheStack) {
    // Two sums of the same 17,000 values: all of them wait for the second.
    FlatList list = AudioList("x = In () Out (x) Out (x)");
    Source value{0}, sums[2];
    // Hands out indices rather than pointers, since adding an entry may move the whole vector.
    const auto add = [&](Op op, Source a, Source b) {
        list.entries.emplace_back().op = op;
        list.entries.back().inputs = {a, b};
        return Source{int32_t(list.entries.size()) - 1};
    };
    for (int32_t i = 0; i < 17000; ++i) {
        value = add(Op::kAdd, value, {0});
        // The right side of an assignment is evaluated first, so entries[1] is looked up after add
        // has grown the vector. Each round hangs the output on the latest sum.
        list.entries[1].inputs[0] = sums[0] = add(Op::kAdd, sums[0], value);
        list.entries[2].inputs[0] = sums[1] = add(Op::kSubtract, sums[1], value);
    }
    EXPECT_EQ(Compile(list, "Huge", TestCell::Target()).error, "Core Cell \"Huge\": not enough memory.");
}

TEST(CoreCompiler, TextFormRefusesWhatItCannotRead) {
    // In turn: an unknown name, too many inputs, an open bracket, a name for a bare number, an
    // open quote, a name given twice and an unknown option.
    for (const char* text :
         {"Out (x)", "Add (1, 2, 3)", "Add (1", "x = 3", "In (\"x)", "x = In () x = In ()", "In (Loud)"})
        EXPECT_THROW(ReadTextForm(text, true), std::logic_error) << text;
}

}  // namespace
}  // namespace ZA::SEC
