/*
 * Checks the math modules by numbers, mostly one module at a time on a SoundBench, where inputs
 * are set and outputs read by port. The table runs each case on audio and on events, the slew
 * limiter is followed from step to step, and the last test plays whole documents to compare one
 * voice with four.
 */
#include <cmath>

#include "SoundBench.h"
#include "support/sound/HeardDocument.h"

// The math modules compute the same on audio and on events.
TEST(Math, ComputesOnAudioAndOnEvents) {
    // Also fixes what happens outside a function's domain: division by 0 and the root of a
    // negative number give 0, and the level of amplitude 0 is -300. Angles are in turns, so the
    // arcsine of 1.5, taken as 1, is 0.25. Modulo rounds its quotient down: -1 by 4 gives -1 and
    // the remainder 3.
    const struct {
        int32_t type;
        std::vector<float> in, out;  // in port order
    } cases[] = {
        {ModuleType::kInvert, {3}, {-3}},
        {ModuleType::kReciprocal, {4}, {0.25f}},
        {ModuleType::kReciprocal, {0}, {0}},
        {ModuleType::kDivide, {3, 4}, {0.75f}},
        {ModuleType::kDivide, {3, 0}, {0}},
        {ModuleType::kSubtract, {3, 4}, {-1}},
        {ModuleType::kMultiplyAdd, {3, 4, 5}, {17}},
        {ModuleType::kPitchToFrequency, {69}, {440}},
        {ModuleType::kLevelToAmplitude, {-20}, {0.1f}},
        {ModuleType::kAmplitudeToLevel, {0.1f}, {-20}},
        {ModuleType::kAmplitudeToLevel, {0}, {-300}},
        {ModuleType::kFrequencyToPitch, {440}, {69}},
        {ModuleType::kModulo, {-1, 4}, {-1, 3}},
        {ModuleType::kModulo, {1, 0}, {0, 0}},
        {ModuleType::kRectify, {-2}, {2}},
        {ModuleType::kRectifySign, {-2}, {-1, 2}},
        {ModuleType::kCompare, {1, 1}, {0, 1}},
        {ModuleType::kCompareEqual, {1, 2}, {0, 1, 0, 1}},
        {ModuleType::kCompareEqual, {2, 2}, {0, 0, 1, 0}},
        {ModuleType::kPower, {2, 10}, {1024}},
        {ModuleType::kPower, {0, -1}, {0}},
        {ModuleType::kSquareRoot, {4}, {2}},
        {ModuleType::kSquareRoot, {-4}, {0}},
        {ModuleType::kInverseSquareRoot, {4}, {0.5f}},
        {ModuleType::kSineFunction, {-0.25f}, {-1}},
        {ModuleType::kSineCosine, {0}, {0, 1}},
        {ModuleType::kSineCosine, {-1e9f}, {0, 1}},
        {ModuleType::kArcSin, {1.5f}, {0.25f}},
        {ModuleType::kArcCos, {-1.5f}, {0.5f}},
        {ModuleType::kArcTan, {1}, {0.125f}},
    };
    for (const auto& c : cases) {
        for (bool events : {false, true}) {
            SoundBench bench(c.type, 1);
            SCOPED_TRACE(std::string(bench.Descriptor().mName) + (events ? " on events" : " on audio"));
            // Has to come before the inputs are set. On events these alone bring the result, while
            // audio needs a step.
            if (events) bench.TakeEvents();
            for (size_t i = 0; i < c.in.size(); ++i) bench.SetInput(static_cast<int32_t>(i), c.in[i]);
            if (!events) bench.Step();
            // The tolerance grows with the result: 0.001 at 0, about 1 at 1024.
            for (size_t i = 0; i < c.out.size(); ++i)
                EXPECT_NEAR(bench.Out(static_cast<int32_t>(i)), c.out[i], 0.001f * (1 + std::fabs(c.out[i])));
        }
    }
}

TEST(SlewLimiter, RisesAndFallsAtSpeedsOfTheirOwn) {
    SoundBench bench(ModuleType::kSlewLimiter, SoundBench::kSampleRate);
    // A step rises by at most 0.5 and falls by at most 0.25. From 0.75 to 0.6 is less than that,
    // so the target is met exactly.
    const std::pair<float, float> steps[] = {{1, 0.5f}, {1, 1}, {0, 0.75f}, {0.6f, 0.6f}, {2, 1.1f}};
    bench.Set("Up", 0.5f);
    bench.Set("Dn", 0.25f);
    for (const auto& [in, out] : steps) {
        bench.Set("In", in);
        bench.Step();
        EXPECT_NEAR(bench.Out(0), out, 1e-6);
    }
}

TEST(Math, FourVoicesAtOnceRoundByTheirOwnRules) {
    const auto compute = [](int32_t type, int32_t voices, const std::vector<float>& in) {
        HeardDocument doc;
        TSModul* instrument = doc.Instrument(voices);
        TSModul *module = doc.Add(type, instrument), *audio = doc.Add(ModuleType::kUnitDelay, instrument);
        doc.Wire(doc.Constant(in.back(), instrument), 0, audio, 0);
        // The last value goes through the unit delay into the last port; a first value, if there
        // are two, goes straight to port 0.
        doc.Wire(audio, 0, module, module->mNumInPorts - 1);
        if (in.size() > 1) doc.Wire(doc.Constant(in[0], instrument), 0, module, 0);
        doc.Hear(module);
        // The voices are heard as a sum, so this gives the result of one.
        return doc.Heard() / static_cast<float>(voices);
    };
    // With step 1, one voice rounds the tie 2.5 to the even 2, while four voices round it away
    // from zero. Step 0 lets the value through.
    EXPECT_EQ(compute(ModuleType::kQuantize, 1, {1, 2.5f}), 2);
    EXPECT_EQ(compute(ModuleType::kQuantize, 4, {1, 2.5f}), 3);
    EXPECT_EQ(compute(ModuleType::kQuantize, 4, {1, -2.5f}), -3);
    EXPECT_EQ(compute(ModuleType::kQuantize, 4, {0, 2.5f}), 2.5f);
    EXPECT_NEAR(compute(ModuleType::kPitchToFrequency, 4, {69}), 440, 0.005f);
}
