/*
 * Checks two modules by the numbers they show: the trace of a scope, read through its preview
 * routine, and the step, bar and value of a multiplexer. Both tests keep one patch for all their
 * cases, so what an earlier case has set stays in force for the later ones.
 */
#include <gtest/gtest.h>

#include "dsp/previews/CurvePreviews.h"
#include "support/sound/MediaPatch.h"

TEST(Scope, ShowsTheWindowBehindItsTrigger) {
    MediaPatch patch(ModuleType::kScope);
    patch.Set({{"In", 0.5f}, {"Trig", 0}});
    const auto trace = [&] {
        std::vector<float> points(4);
        // Asks for 4 points on a height of 201, where 0 lies at 100, 0.5 at 150 and -0.5 at 50.
        PickCurvePreviewRoutine(patch.module)(patch.module->mpMem, points.data(), 4, 201);
        return points;
    };
    const auto capture = [&](float before, float after) {  // the signal steps after half a millisecond
        patch.Set({{"In", before}, {"Trig", 1}});
        patch.Play(22);
        patch.Set({{"In", after}, {"Trig", 1}});  // too early for another trace
        patch.Play(200);
    };
    patch.Play(100);
    EXPECT_EQ(trace(), std::vector<float>(4, kNoCurvePoint));
    capture(0.5f, -0.5f);
    EXPECT_EQ(trace(), (std::vector<float>{150, 150, 50, 50})) << "unwired, both scales are 1";
    capture(0, 0);
    EXPECT_EQ(trace()[0], 100) << "nobody has to see the one before";
    patch.module->mIsWatched = true;
    capture(1, 1);
    // Once the scope is watched, its trace stays until mRedrawPending is cleared. The new signal
    // of 1 would lie at 200.
    EXPECT_EQ(trace()[0], 100);
    patch.module->mRedrawPending = false;
    patch.Set({{"TP", -0.25f}, {"YS", 2}, {"YP", 0.5f}});
    patch.module->SetDelayLengthMs(50);
    capture(1, 0);
    // The window now begins before the trigger, where there is no point. With scale 2 and shift
    // 0.5 a signal of 1 lies at 100 + 100 * (1 / 2 + 0.5) = 200, and 0 lies at 150.
    EXPECT_EQ(trace(), (std::vector<float>{kNoCurvePoint, 200, 200, 150}));
    EXPECT_EQ(patch.module->GetScopeLevel(), 0.5f);
}

TEST(Multiplex16, TellsStepBarAndValue) {
    const struct {
        float length, position, step, bar;
    } cases[] = {{NAN, 37, 5, 2}, {4.9f, 6.9f, 2, 1}, {20, 17, 1, 1}, {0, 7, 0, 7}, {8, -3, 0, 0}, {8, 1e20f, 0, 0}};
    MediaPatch patch(ModuleType::kMultiplex16);
    for (int i = 0; i < 6; ++i) patch.Set(std::to_string(i), static_cast<float>(100 + i));
    for (const auto& c : cases) {
        // NAN, which differs from itself, leaves the length unset and so has to be the first case.
        // Position 37 is then 2 * 16 + 5. A length of 4.9 counts as 4, 20 as 16 and 0 as 1.
        if (c.length == c.length) patch.Set("Len", c.length);
        patch.Set("Pos", c.position);
        EXPECT_EQ(patch.Get("Stp"), c.step) << c.position;
        EXPECT_EQ(patch.Get("Bar"), c.bar);
        EXPECT_EQ(patch.Get("Out"), 100 + c.step);
    }
}
