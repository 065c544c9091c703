/*
 * Plays small patches through to the audio output and compares the last of 64 samples with a value
 * worked out by hand. Both tests build an instrument with one or five voices, lead constants
 * through a "T" module into the module under test, and let a "}" module add up the voices before
 * the instrument's output. The expected value therefore counts what the voices give together. A
 * new TestDocument for each combination keeps the cases apart.
 */
#include <gtest/gtest.h>

#include "support/sound/TestDocument.h"

// Sums and products of few and of many signals, in one voice and in several.
TEST(Mixers, TakeAnyNumberOfSignals) {
    struct Case {
        int32_t type, portsPerSignal;
        float expected[2];  // for 3 and for 7 signals: 1, 2, 3 ...
    };
    for (const Case& c : {Case{ModuleType::kAdd, 1, {6, 28}}, Case{ModuleType::kMultiply, 1, {6, 5040}},
                          Case{ModuleType::kMixer, 2, {6, 28}}, Case{ModuleType::kStereoMixer, 3, {6, 28}}}) {
        for (int32_t voices : {1, 5}) {
            for (int32_t signals : {3, 7}) {
                TestDocument doc;
                TSModul* instrument = doc.Add(ModuleType::kInstrument);
                instrument->mpInstr->SetVoices(voices);
                TSModul* mixer = doc.Add(c.type, instrument);
                // The input ports have to exist before signals are wired to them, so the count is
                // set and applied first: 7 signals make 21 ports on the stereo mixer.
                mixer->SetGrowMin(signals);
                mixer->ApplyGrowMin();
                ASSERT_EQ(mixer->mNumInPorts, signals * c.portsPerSignal) << c.type;
                for (int32_t i = 0; i < signals; ++i) {
                    TSModul* signal = doc.Add(ModuleType::kConstant, instrument);
                    signal->SetRangeMin(static_cast<float>(i + 1));
                    TSModul* delay = doc.Add("T", instrument);  // makes audio of it
                    doc.Wire(signal, 0, delay, 0);
                    // A signal takes the last port of its group. With three ports a group, the
                    // first goes to port 2 and the second to port 5. The ports before it stay
                    // unwired and must leave the sum as it is.
                    doc.Wire(delay, 0, mixer, (i + 1) * c.portsPerSignal - 1);  // behind its level and pan
                }
                TSModul* sum = doc.Add("}", instrument);
                TSModul* out = doc.Add(ModuleType::kOut, instrument);
                doc.Wire(mixer, 0, sum, 0);
                doc.Wire(sum, 0, out, 0);
                doc.Wire(instrument, 0, doc.Add(ModuleType::kAudioOut), 0);
                EXPECT_NEAR(doc.Play(64).back(), voices * c.expected[signals > 3], 1e-2)
                    << "type " << c.type << ", " << signals << " signals, " << voices << " voices";
            }
        }
    }
}

// The signals 1, 2, 3, 4 lie at the positions 0 to 3.
TEST(Selectors, FadeBetweenSignals) {
    // The values are handed to SetXFadeCurve as they are, so they have to agree with its
    // numbering.
    enum Curve { kLinear, kNone = 3 };
    struct Case {
        Curve curve;
        bool wraps;
        float position, expected;
    };
    // Without wrapping a position is held at the ends: 9 gives signal 4, and -1 gives signal 1.
    // With it 5 comes round to 1 and gives signal 2, while 3.5 lies halfway between the last
    // signal and the first, (4 + 1) / 2 = 2.5.
    for (const Case& c :
         {Case{kNone, false, 0, 1}, Case{kNone, false, 2, 3}, Case{kNone, false, 9, 4}, Case{kNone, true, 5, 2},
          Case{kLinear, false, 1.5f, 2.5f}, Case{kLinear, false, -1, 1}, Case{kLinear, true, 3.5f, 2.5f}}) {
        for (const int32_t voices : {1, 5}) {
            TestDocument doc;
            TSModul* const instrument = doc.Add(ModuleType::kInstrument);
            instrument->mpInstr->SetVoices(voices);
            const auto constant = [&](float value) {
                TSModul* module = doc.Add(ModuleType::kConstant, instrument);
                module->SetRangeMin(value);
                return module;
            };
            const auto feed = [&](TSModul* module, TSModul* to, int32_t input) {
                TSModul* audio = doc.Add("T", instrument);
                doc.Wire(module, 0, audio, 0);
                doc.Wire(audio, 0, to, input);
            };
            TSModul* selector = doc.Add(ModuleType::kSelector, instrument);
            selector->SetGrowMin(4);
            selector->ApplyGrowMin();
            selector->SetXFadeCurve(c.curve, false);
            selector->SetOptionFlag(c.wraps, false);
            TSModul* position = constant(c.position);
            if (voices > 1) {  // only the last one has it, the others are at 0
                TSModul* const toVoice = doc.Add(ModuleType::kToVoice, instrument);
                doc.Wire(constant(static_cast<float>(voices)), 0, toVoice, 0);
                doc.Wire(position, 0, toVoice, 1);
                position = toVoice;
            }
            feed(position, selector, 0);
            for (int32_t i = 1; i <= 4; ++i) feed(constant(static_cast<float>(i)), selector, i);
            TSModul *sum = doc.Add("}", instrument), *out = doc.Add(ModuleType::kOut, instrument);
            doc.Wire(selector, 0, sum, 0);
            doc.Wire(sum, 0, out, 0);
            doc.Wire(instrument, 0, doc.Add(ModuleType::kAudioOut), 0);
            // The other voices stay at position 0 and hear signal 1, so each of them adds 1.
            // Position 2 with 5 voices gives 3 + 4 = 7.
            EXPECT_NEAR(doc.Play(64).back(), c.expected + static_cast<float>(voices - 1), 1e-3)
                << "position " << c.position << (c.wraps ? ", wrapped, " : ", ") << voices << " voices";
        }
    }
}
