#include <gtest/gtest.h>

#include <algorithm>

#include "engine/AudioEngine.h"
#include "support/sound/TestDocument.h"

static int CountRisingZeroCrossings(const std::vector<float>& samples) {
    int count = 0;
    for (size_t i = 1; i < samples.size(); ++i) count += samples[i - 1] < 0 && samples[i] >= 0;
    return count;
}

TEST(AudioEngine, PlaysASawtoothAtItsPitch) {
    TestDocument doc;
    TSModul* saw = doc.Add("Sawtooth");
    TSModul* pitch = doc.Add(TSModul::kConstant);
    TSModul* level = doc.Add(TSModul::kConstant);
    pitch->SetRangeMin(69);
    level->SetRangeMin(0.5f);
    doc.Wire(pitch, 0, saw, 0);
    doc.Wire(level, 0, saw, 1);
    doc.Wire(saw, 0, doc.Add("Audio Out"), 0);
    doc.ensemble.UpdateModulesFull();

    const std::vector<float> samples = doc.Play(44100);
    EXPECT_NEAR(CountRisingZeroCrossings(samples), 440, 1);
    EXPECT_NEAR(*std::max_element(samples.begin(), samples.end()), 0.5f, 0.06f);
}
