/*
 * Changes the speed of a slow random source while it runs and checks that its output neither
 * jumps, nor leaves -1 to 1, nor sticks to the limits.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "support/sound/HeardDocument.h"

TEST(ControlRate, SlowRandomStaysInItsRangeWithoutAJumpWhenItsSpeedChanges) {
    HeardDocument doc;
    TSModul *random = doc.Add(ModuleType::kSlowRandom), *speed = doc.Constant(10);
    doc.Wire(speed, 0, random, 0);
    doc.Wire(doc.Constant(1), 0, random, 1);
    doc.Hear(random);
    for (const float hertz : {10.0f, 0.1f, 3.0f, 1.0f, 10.0f, 0.3f}) {
        const float before = doc.Heard();
        speed->SetRangeMin(hertz);
        const std::vector<float> samples = doc.Play(10 * 44100);
        // At 44100 Hz sample 120 comes 2.7 ms after the change, too early for a smooth curve to
        // get far.
        EXPECT_NEAR(samples[120], before, 0.25f) << hertz;
        float atTheEdge = 0, loudest = 0;
        for (float x : samples) {
            loudest = std::max(loudest, std::fabs(x));
            atTheEdge += std::fabs(x) == 1;
        }
        EXPECT_LE(loudest, 1) << hertz;
        EXPECT_GT(loudest, 0.1f) << hertz;
        EXPECT_LT(atTheEdge / static_cast<float>(samples.size()), 0.05f) << hertz;
    }
}
