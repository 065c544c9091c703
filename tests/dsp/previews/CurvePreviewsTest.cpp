/*
 * Checks the preview curves of envelopes and filters column by column. Each test writes state
 * words straight into a small runtime record, picks the drawing routine for a module type and lets
 * it fill 100 points. Heights run from 0 to 100, so an envelope level of 1 is drawn at 100, while
 * a filter gain of 1 lies at 60. On the time axis of the envelopes 10 ms take an eighth of the
 * width, and each tenfold time adds another eighth.
 */
#include "dsp/previews/CurvePreviews.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "dsp/previews/EnvelopePreviews.h"
#include "dsp/previews/FilterPreviews.h"
#include "engine/ModuleRuntimeRecord.h"

namespace {

// Draws a curve of 100 columns, 101 high, from the state words of a module with one voice.
class Curve {
public:
    // The record points into this object's own words, so a copied Curve would still draw from the
    // words of the first one.
    explicit Curve(float rate) : mRecord() {
        mRecord.mNumVoices = 1;
        mRecord.mRateConstant = rate;
        mRecord.mpState = mWords;
    }
    float& operator[](int word) { return mWords[word]; }
    void SetInt(int word, int32_t value) { *mRecord.Word<int32_t>(word) = value; }
    std::vector<float> Draw(CurvePreviewRoutine routine) {
        std::vector<float> points(100);
        routine(&mRecord, points.data(), 100, 101);
        return points;
    }

private:
    float mWords[16] = {};
    ModuleRuntimeRecord mRecord;
};

constexpr float kRate = 1 / 44100.0f;

}  // namespace

TEST(CurvePreviews, DrawHoldsOnALogarithmicAxis) {
    Curve curve(kRate);
    curve.SetInt(4, 44100);  // 1 s lies at 37.5 % of the width
    const auto points = curve.Draw(PickEnvelopePreview(ModuleType::kEnvelopeH));
    EXPECT_EQ(points[0], 100);
    // Column 37 stands at 0.37 of the width, just before the end of the hold at 0.375; column 38
    // is the first one past it.
    EXPECT_EQ(points[37], 100);
    EXPECT_NEAR(points[38], 0, 1e-3);
}

TEST(CurvePreviews, DrawTheStagesOfAnEnvelope) {
    Curve curve(kRate);
    curve[3] = kRate / 0.01f;             // attack 10 ms: an eighth of the width
    curve[1] = std::exp(-kRate / 0.01f);  // decay 10 ms
    curve[4] = 0.5f;
    curve[2] = std::exp(-kRate / 0.1f);  // release 100 ms: a quarter of the width, from the middle on
    const auto points = curve.Draw(PickEnvelopePreview(ModuleType::kEnvelopeADSR));
    // Column 6 is 0.06 / 0.125 = 48 % through the attack, so the height is 48.
    EXPECT_NEAR(points[6], 100 * 0.06f / 0.125f, 0.1);
    EXPECT_GT(points[13], 95);
    // The decay starts at 0.125 and has a time constant of an eighth of the width: after 0.365
    // about 5 % of the way from 100 to 50 is left, which gives roughly 52.7.
    EXPECT_NEAR(points[49], 100 * (0.5f + 0.5f * std::exp(-(0.49f - 0.125f) / 0.125f)), 0.1);
    // 25 columns are one time constant of the release, so the level falls by a factor of e
    // whatever it started from.
    EXPECT_NEAR(points[75] / points[50], std::exp(-1.0f), 0.01);

    curve[3] = 0;  // never arrives at its peak
    for (float point : curve.Draw(PickEnvelopePreview(ModuleType::kEnvelopeADSR))) EXPECT_NEAR(point, 0, 1);
}

TEST(CurvePreviews, FallToTheBreakpointInTheFirstDecay) {
    Curve curve(kRate);
    curve[12] = kRate;  // 1 s: to 37.5 % of the width
    curve[13] = 0.6f;
    curve[1] = std::exp(-kRate / 0.01f);
    const auto points = curve.Draw(PickEnvelopePreview(ModuleType::kEnvelopeDBDR));
    EXPECT_NEAR(points[0], 100, 0.1);
    // The straight fall from 100 to 60 takes 37.5 columns: 100 - 40 * 19 / 37.5 is about 79.7.
    // Column 50 is one decay constant past the breakpoint, at about 60 / e = 22.
    EXPECT_NEAR(points[19], 80, 1);
    EXPECT_NEAR(points[37], 60, 1);
    EXPECT_LT(points[50], 30);
}

TEST(CurvePreviews, JoinRampsAtTheirLevels) {
    Curve curve(kRate);
    // Four ramps of 10 ms, each an eighth or 12.5 columns wide; words 7, 9 and 11 are the levels
    // the first three arrive at.
    curve[6] = curve[8] = curve[10] = curve[5] = kRate / 0.01f;
    curve[7] = 1;
    curve[9] = 0.2f;
    curve[11] = 0.6f;
    const auto points = curve.Draw(PickEnvelopePreview(ModuleType::kEnvelope4Ramp));
    EXPECT_NEAR(points[12], 96, 0.5);
    EXPECT_NEAR(points[25], 20, 0.5);
    EXPECT_NEAR(points[60], 60, 0.5);
    // The last ramp fills the final eighth from 87.5 on. Column 94 is 52 % through it, so 60 has
    // come down to about 29.
    EXPECT_NEAR(points[94], 30, 3);
}

TEST(CurvePreviews, DrawFlatFiltersFlatAndLeaveGapsAboveTheSampleRate) {
    Curve flat(6.283f / 44100);
    flat[0] = 1;
    for (int32_t type : {ModuleType::kOnePole, ModuleType::kPeakEq, ModuleType::kPeakEqFM, ModuleType::kHighShelf,
                         ModuleType::kHighShelfFM, ModuleType::kLowShelf, ModuleType::kLowShelfFM})  // no boost
        for (float point : flat.Draw(PickFilterPreview(type))) EXPECT_NEAR(point, 60, 0.01) << type;

    Curve slow(6.283f / 22050);
    slow[0] = 1;
    const auto points = slow.Draw(PickFilterPreview(ModuleType::kOnePole));
    EXPECT_NE(points[91], kNoCurvePoint);
    EXPECT_EQ(points[93], kNoCurvePoint);
}

TEST(CurvePreviews, FallAboveTheCutoffOfALowPass) {
    Curve curve(2 / 44100.0f);
    curve[0] = 0.05f;
    curve[4] = 1.4f;
    const auto two = curve.Draw(PickFilterPreview(ModuleType::kTwoPole)),
               four = curve.Draw(PickFilterPreview(ModuleType::kFourPole));
    EXPECT_NEAR(two[0], 60, 0.5);
    EXPECT_LT(two[99], 30);
    EXPECT_LT(four[99], two[99]);
    // With all state words at zero a routine must not divide its way to infinity or NaN. The loop
    // relies on the type numbers being consecutive and leaves out the range from kOvix9 to
    // kLadderFM.
    for (int32_t type = ModuleType::kOnePole; type <= ModuleType::kLowShelfFM;
         ++type) {  // a module that has heard nothing yet
        if (type >= ModuleType::kOvix9 && type <= ModuleType::kLadderFM) continue;
        Curve silent(2 / 44100.0f);
        for (float point : silent.Draw(PickFilterPreview(type))) EXPECT_TRUE(std::isfinite(point)) << type;
    }
}
