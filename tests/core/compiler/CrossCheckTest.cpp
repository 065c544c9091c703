/*
 * Compares compiled code with the interpreter and with itself, on random cells. CrossCheck feeds
 * one TestCell and one Interpreter per voice the same inputs and causes, and demands equal bits.
 * The second test changes a playing cell for one with extra entries that nobody hears, and checks
 * that the sound goes on as if nothing had happened. Each round draws from a generator seeded with
 * its number, so a failing seed can be repeated as long as the order of draws stays the same.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/compiler/Interpreter.h"
#include "support/sound/RandomCell.h"
#include "support/sound/TestCell.h"

namespace ZA::SEC {
namespace {

// Numbers that are not a number have many bit patterns, so they all become one here. Everything
// else is compared by its bits, which keeps 0 and -0 apart.
Bits Comparable(float value) { return std::isnan(value) ? ~Bits{0} : BitsOf(value); }

// One random cell, compiled and interpreted side by side.
class CrossCheck {
public:
    CrossCheck(RandomCell& random, const FlatList& list, int32_t voices, const CompileOptions& options)
        : mRandom(random), mGraph(list, {}), mCell(list, voices, options), mVoices(voices, Interpreter(mGraph)) {}

    void Play() {
        const bool watched = mRandom.Chance(30);
        mCell.mState.Watch(watched);
        for (size_t port = 0; port < mCell.mIn.size(); ++port) Scramble(port);
        mCell.EndInit();
        CheckAllVoices({Cause::kStart});
        // The assertions in Check leave only Check, so the loop asks for failures before it goes
        // on.
        for (int32_t step = 0; step < 60 && !testing::Test::HasFailure(); ++step) {
            const int32_t port = mRandom.Below(int32_t(mCell.mIn.size())),
                          voice = mRandom.Below(int32_t(mVoices.size()));
            // A cell without audio gets an event at every step. In an audio cell, an event port
            // that was drawn gets one in 60 of 100 cases; otherwise a sample is played.
            if (IsEvent(port) && (!mGraph.isAudio || mRandom.Chance(60))) {
                mCell.Event(port, mRandom.Value(), voice);
                Check({Cause::kEvent, port}, voice);
            } else if (mGraph.isAudio) {
                // Only audio inputs may change silently. An event input has to go through Event,
                // or the interpreter would see a value that the cell was never told of.
                for (int32_t k = 0; k < int32_t(mCell.mIn.size()); ++k)
                    if (!IsEvent(k)) Scramble(k);
                mCell.Sample();
                CheckAllVoices({Cause::kSample});
            }
            if (mRandom.Chance(5)) {
                mCell.mState.mSampleRate += 1000;
                mCell.EndInit();
                CheckAllVoices({Cause::kRate});
            }
            // Check takes away each message that the interpreter predicts, so one left over is one
            // too many from the compiled code.
            EXPECT_TRUE(mCell.mSent.empty());
        }
        if (watched || !mGraph.isAudio) CheckShownValues();
    }

private:
    bool IsEvent(int32_t port) const { return mCell.mCode->mInputs[port].flag >= 0; }
    void Scramble(size_t port) {  // the spare lanes too
        for (float& value : mCell.mIn[port]) value = mRandom.Value();
    }

    void CheckAllVoices(Cause cause) {
        // Ascending order matters for event cells: Check expects the messages of voice 0 at the
        // front of mSent, then those of voice 1.
        for (int32_t voice = 0; voice < int32_t(mVoices.size()); ++voice) Check(cause, voice);
    }

    void Check(Cause cause, int32_t voice) {
        std::vector<float> inputs;
        for (const std::vector<float>& values : mCell.mIn) inputs.push_back(values[voice]);
        for (const auto& [port, value] : mVoices[voice].Run(cause, inputs, mCell.mState.mSampleRate)) {
            if (mGraph.isAudio) {
                ASSERT_EQ(Comparable(mCell.mOut[port][voice]), Comparable(value))
                    << "port " << port << ", voice " << voice;
                continue;
            }
            ASSERT_FALSE(mCell.mSent.empty());
            const TestCell::Sent sent = mCell.mSent.front();
            mCell.mSent.erase(mCell.mSent.begin());
            ASSERT_EQ(std::tuple(sent.voice, sent.output, Comparable(sent.value)),
                      std::tuple(voice, port, Comparable(value)));
        }
    }

    void CheckShownValues() {
        for (int32_t i = 0; i < mGraph.entryCount; ++i) {
            const Node& node = mGraph.nodes[i];
            // The comparison counts as 1 for an array, so its output 0, the table itself, is
            // passed over, as it has no single number to show.
            for (int32_t output = node.op == Op::kArray; output < OutputCountOf(node.op); ++output) {
                const double value = NumberOf(node.OutputSignal(), mVoices[0].Value({i, output}));
                const double shown = std::strtod(mCell.mState.ValueText({i, output}).c_str(), nullptr);
                // Equality is tested first, because for 0 or infinity the quotient would not be a
                // number. The small tolerance allows for digits that the text leaves out.
                EXPECT_TRUE(std::isnan(value) ? std::isnan(shown)
                                              : shown == value || std::abs(shown / value - 1) < 1e-5)
                    << "entry " << i << " shows " << shown << " for " << value;
            }
        }
    }

    RandomCell& mRandom;
    // Has to stay above mVoices: members are built in the order of their declaration, and the
    // interpreters are made from the graph.
    Graph mGraph;
    TestCell mCell;
    std::vector<Interpreter> mVoices;
};

TEST(CrossCheck, GeneratedCodeGivesTheInterpretersBits) {
    for (uint32_t seed = 1; seed <= 1000 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        RandomCell random(seed);
        // Every fiftieth seed gives 300 modules, the others 5 to 50.
        const int32_t modules = seed % 50 == 0 ? 300 : 5 + random.Below(46);  // the large ones run out of registers
        const FlatList list = random.List(modules, seed % 4 != 1, seed % 3 * 5, random.Chance(30));
        // Braces evaluate their values from left to right, so the draws keep their order with
        // every compiler.
        const CompileOptions options{random.Chance(85), random.Chance(50) ? 1 + random.Below(4) : 24};
        CrossCheck(random, list, 1 + random.Below(9), options).Play();
    }
}

// More entries that listen to the others, and to which nobody listens.
FlatList WithDeadEnds(FlatList list, RandomCell& random) {
    const FlatList more = random.List(12, list.isAudio, 10, false);
    // The new entries go behind the old ones, so the old keep their numbers. With 20 entries in
    // the list, a link to the added entry 3 becomes one to 23; table numbers shift in the same
    // way.
    const auto count = int32_t(list.entries.size()), tables = int32_t(list.tables.size());
    for (FlatEntry entry : more.entries) {
        // More inputs or outputs would change the ports of the cell, and it could no longer be
        // compared with the old one.
        if (entry.op == Op::kIn || entry.op == Op::kOut) entry.op = Op::kNegate;
        if (entry.op == Op::kArray) entry.index += tables;
        entry.solid = 0;
        for (int32_t k = 0; k < kMaxInputs; ++k) {
            // The first input of Read and Write must stay on an array, so it isn't led to a random
            // entry.
            const bool takesTable = k == 0 && (entry.op == Op::kRead || entry.op == Op::kWrite);
            if (entry.inputs[k].IsConnected()) entry.inputs[k] = {entry.inputs[k].entry + count, 0};
            if (!takesTable && random.Chance(40)) entry.inputs[k] = {random.Below(count), 0};
        }
        list.entries.push_back(entry);
    }
    list.tables.insert(list.tables.end(), more.tables.begin(), more.tables.end());
    return list;
}

TEST(CrossCheck, NewCodeWhoseLivePartIsTheSameGoesOnWhereTheOldStood) {
    constexpr int32_t kMostVoices = 9;
    int32_t successions = 0;
    for (uint32_t seed = 1; seed <= 400 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        RandomCell random(seed);
        const FlatList list = random.List(5 + random.Below(46), seed % 4 != 1, seed % 3 * 5, random.Chance(30));
        const int32_t voices = 1 + random.Below(kMostVoices),
                      nextVoices = random.Chance(50) ? voices : 1 + random.Below(kMostVoices);
        // The reference cells have the most voices that can be drawn, so whichever count follows,
        // there is a voice to compare with.
        TestCell untouched(list, kMostVoices), old(list, voices), next(WithDeadEnds(list, random), nextVoices),
            fresh(list, kMostVoices);  // as the voices are that come new
        const auto play = [&](TestCell& cell) {
            for (int32_t step = 0; step < 30; ++step) {
                const int32_t port = random.Below(int32_t(cell.mIn.size())), voice = random.Below(cell.mState.mVoices);
                const float value = random.Value();
                for (TestCell* each : {&untouched, &fresh, &cell}) {
                    // Drops older messages, so that the counts below compare this step alone.
                    each->mSent.clear();
                    if (cell.mCode->mInputs[port].flag >= 0)
                        each->Event(port, value, voice);
                    else
                        each->mIn[port][voice] = value;
                    if (list.isAudio) each->Sample();
                }
                // Voices that the old cell had must continue like the untouched cell, and voices
                // beyond them must sound like those of a cell just started.
                const auto like = [&](int32_t v) -> const TestCell& { return v < voices ? untouched : fresh; };
                for (size_t out = 0; out < cell.mOut.size(); ++out)
                    for (int32_t v = 0; v < cell.mState.mVoices; ++v)
                        ASSERT_EQ(Comparable(cell.mOut[out][v]), Comparable(like(v).mOut[out][v])) << "step " << step;
                ASSERT_EQ(cell.mSent.size(), like(voice).mSent.size());
                for (size_t i = 0; i < cell.mSent.size(); ++i)
                    ASSERT_EQ(Comparable(cell.mSent[i].value), Comparable(like(voice).mSent[i].value));
            }
        };
        untouched.EndInit(), old.EndInit();
        play(old);
        // The takeover is prepared first, and both come before next.EndInit, which then finds the
        // state of the old cell in place.
        next.mState.PrepareTakeover(old.mState);
        if (!next.mState.TakeOver(old.mState)) continue;  // the delay of a loop has moved
        ++successions;
        fresh.mIn = untouched.mIn;
        // The new cell must start from the same inputs as its references; it may have fewer lanes,
        // so its own size sets the number copied.
        for (size_t port = 0; port < next.mIn.size(); ++port)
            std::copy_n(untouched.mIn[port].begin(), next.mIn[port].size(), next.mIn[port].begin());
        fresh.EndInit(), next.EndInit();
        play(next);
    }
    // Seeds whose takeover is refused are skipped, so this makes sure that more than half of the
    // 400 were really compared.
    EXPECT_GT(successions, 200);
}

}  // namespace
}  // namespace ZA::SEC
