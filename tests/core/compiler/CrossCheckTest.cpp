#include <gtest/gtest.h>

#include <cmath>

#include "core/compiler/Interpreter.h"
#include "support/sound/RandomCell.h"
#include "support/sound/TestCell.h"

namespace ZA::SEC {
namespace {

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
        for (int32_t step = 0; step < 60 && !testing::Test::HasFailure(); ++step) {
            const int32_t port = mRandom.Below(int32_t(mCell.mIn.size())),
                          voice = mRandom.Below(int32_t(mVoices.size()));
            if (IsEvent(port) && (!mGraph.isAudio || mRandom.Chance(60))) {
                mCell.Event(port, mRandom.Value(), voice);
                Check({Cause::kEvent, port}, voice);
            } else if (mGraph.isAudio) {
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
            EXPECT_TRUE(mCell.mSent.empty());
        }
        if (watched || !mGraph.isAudio) CheckShownValues();
    }

private:
    bool IsEvent(int32_t port) const { return mCell.mCode->mInputs[port].flag >= 0; }
    void Scramble(size_t port) {  // the spare lanes too
        for (float& value : mCell.mIn[port]) value = mRandom.Value();
    }
    static Bits Comparable(float value) { return std::isnan(value) ? ~Bits{0} : BitsOf(value); }

    void CheckAllVoices(Cause cause) {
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
            for (int32_t output = node.op == Op::kArray; output < OutputCountOf(node.op); ++output) {
                const double value = NumberOf(node.OutputSignal(), mVoices[0].Value({i, output}));
                const double shown = std::strtod(mCell.mState.ValueText({i, output}).c_str(), nullptr);
                EXPECT_TRUE(std::isnan(value) ? std::isnan(shown)
                                              : shown == value || std::abs(shown / value - 1) < 1e-5)
                    << "entry " << i << " shows " << shown << " for " << value;
            }
        }
    }

    RandomCell& mRandom;
    Graph mGraph;
    TestCell mCell;
    std::vector<Interpreter> mVoices;
};

TEST(CrossCheck, GeneratedCodeGivesTheInterpretersBits) {
    for (uint32_t seed = 1; seed <= 1000 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        RandomCell random(seed);
        const int32_t modules = seed % 50 == 0 ? 300 : 5 + random.Below(46);  // the large ones run out of registers
        const FlatList list = random.List(modules, seed % 4 != 1, seed % 3 * 5, random.Chance(30));
        const CompileOptions options{random.Chance(85), random.Chance(50) ? 1 + random.Below(4) : 24};
        CrossCheck(random, list, 1 + random.Below(9), options).Play();
    }
}

}  // namespace
}  // namespace ZA::SEC
