#include <gtest/gtest.h>

#include "support/sound/TestDocument.h"

// Sums and products of few and of many signals, in one voice and in several.
TEST(Mixers, TakeAnyNumberOfSignals) {
    struct Case {
        int32_t type, portsPerSignal;
        float expected[2];    // for 3 and for 7 signals: 1, 2, 3 ...
    };
    for (const Case& c : {Case{110, 1, {6, 28}}, Case{111, 1, {6, 5040}}, Case{156, 2, {6, 28}}, Case{157, 3, {6, 28}}}) {
        for (int32_t voices : {1, 5}) {
            for (int32_t signals : {3, 7}) {
                TestDocument doc;
                TSModul* instrument = doc.Add(TSModul::kInstrument);
                instrument->mpInstr->SetVoices(voices);
                TSModul* mixer = doc.Add(c.type, instrument);
                mixer->SetGrowMin(signals);
                mixer->ApplyGrowMin();
                ASSERT_EQ(mixer->mNumInPorts, signals * c.portsPerSignal) << c.type;
                for (int32_t i = 0; i < signals; ++i) {
                    TSModul* signal = doc.Add(TSModul::kConstant, instrument);
                    signal->SetRangeMin(static_cast<float>(i + 1));
                    TSModul* delay = doc.Add("T", instrument);    // makes audio of it
                    doc.Wire(signal, 0, delay, 0);
                    doc.Wire(delay, 0, mixer, (i + 1) * c.portsPerSignal - 1);    // behind its level and pan
                }
                TSModul* sum = doc.Add("}", instrument);
                TSModul* out = doc.Add(TSModul::kOut, instrument);
                doc.Wire(mixer, 0, sum, 0);
                doc.Wire(sum, 0, out, 0);
                doc.Wire(instrument, 0, doc.Add(TSModul::kAudioOut), 0);
                EXPECT_NEAR(doc.Play(64).back(), voices * c.expected[signals > 3], 1e-2)
                    << "type " << c.type << ", " << signals << " signals, " << voices << " voices";
            }
        }
    }
}
