#include <gtest/gtest.h>

#include <algorithm>

#include "engine/AudioEngine.h"
#include "support/sound/TestDocument.h"

static TSModul* AddConstant(TestDocument& doc, float value, TSModul* structure = nullptr) {
    TSModul* module = doc.Add(TSModul::kConstant, structure);
    module->SetRangeMin(value);
    return module;
}

static int CountRisingZeroCrossings(const std::vector<float>& samples) {
    int count = 0;
    for (size_t i = 1; i < samples.size(); ++i) count += samples[i - 1] < 0 && samples[i] >= 0;
    return count;
}

TEST(AudioEngine, PlaysASawtoothAtItsPitch) {
    TestDocument doc;
    TSModul* saw = doc.Add("Sawtooth");
    doc.Wire(AddConstant(doc, 69), 0, saw, 0);
    doc.Wire(AddConstant(doc, 0.5f), 0, saw, 1);
    doc.Wire(saw, 0, doc.Add("Audio Out"), 0);
    doc.ensemble.UpdateModulesFull();

    const std::vector<float> samples = doc.Play(44100);
    EXPECT_NEAR(CountRisingZeroCrossings(samples), 440, 1);
    EXPECT_NEAR(*std::max_element(samples.begin(), samples.end()), 0.5f, 0.06f);
}

// Each sample of a loop through a Unit Delay adds its input once: the loop is exactly one sample long.
TEST(AudioEngine, UnitDelayClosesALoopOfOneSample) {
    TestDocument doc;
    TSModul* sum = doc.Add("+");
    TSModul* delay = doc.Add("T");
    doc.Wire(AddConstant(doc, 1), 0, sum, 0);
    doc.Wire(delay, 0, sum, 1);
    doc.Wire(sum, 0, delay, 0);
    doc.Wire(sum, 0, doc.Add("Audio Out"), 0);
    doc.ensemble.UpdateModulesFull();

    const std::vector<float> counted = doc.Play(8);
    for (int i = 0; i < 8; ++i) EXPECT_NEAR(counted[i], i + 1, 1e-4) << i;
}
