/*
 * Turns positions into text in each unit and back into raw values, and checks how tempo, unit
 * length and ticks depend on each other. The last test reads a record full of unusable numbers.
 */
#include "model/parameters/TParamUnitsParams.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tools/MemoryFile.h"

namespace {

TEST(TParamUnitsParams, ShowsPositionsInEachUnit) {
    TParamUnitsParams units;
    // With 100 raw units to a second, 1.25 is 12.5 ms, and 100 of 201 - 1 is the fraction 0.5. A
    // tick is 50 / 10 = 5 units, so 266 is five beats, three ticks and one unit over: bar 2, beat
    // 2, tick 3.
    units.SetTotalLength(201);
    units.SetUnitLength(100);
    units.SetTempo(120);  // a beat is 50 raw units
    units.SetTicksPerBeat(10);
    const struct {
        int32_t kind;
        float value;
        bool flag;
        const char* text;
    } cases[] = {
        {TParamUnitsParams::kInteger, 12.9f, false, "12"},
        {TParamUnitsParams::kFraction, 100, true, "0.5000"},
        {TParamUnitsParams::kMilliseconds, 1.25f, false, "12.5 ms"},
        {TParamUnitsParams::kMusicalTime, 0, false, "1:1:0"},
        {TParamUnitsParams::kMusicalTime, 5 * 50 + 3 * 5 + 1, false, "2:2:3"},
        {TParamUnitsParams::kNoteName, 60, false, "C3"},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(units.SetUnitKind(c.kind));
        EXPECT_STREQ(units.FormatValue(c.value, c.flag).c_str(), c.text);
        // The text drops the odd unit of 266, but the number behind it must not.
        EXPECT_FLOAT_EQ(units.FromDisplay(units.ToDisplay(c.value, c.flag), c.flag), c.value);
    }
    EXPECT_FLOAT_EQ(units.GetBeatsInTotal(), 201 / 50.0f);
    // 201 units in 2.01 beats make 100 a beat, which is one second and so a tempo of 60.
    units.SetTempoFromBeats(2.01f);
    EXPECT_FLOAT_EQ(units.GetTempo(), 60);
}

TEST(TParamUnitsParams, ANewRateChangesTheTicksOnlyWhileTheyAreShown) {
    TParamUnitsParams units;
    units.SetUnitLength(100);
    EXPECT_EQ(units.GetTickLength(), 1);
    units.SetTicksPerBeat(10);
    units.SetTempo(120);
    units.SetUnitKind(TParamUnitsParams::kMusicalTime);
    units.SetUnitLength(200);
    // At 200 units a second a beat of half a second has 100, divided into 10 ticks.
    EXPECT_FLOAT_EQ(units.GetTickLength(), 10);
}

TEST(TParamUnitsParams, LimitsWhatIsRead) {
    float record[9] = {1e30f, -1, 0, NAN, 0, 0, 0, 1, 1};
    MemoryFile file;
    file.Attach(ZA::GP::IStorage::kRead, record, sizeof record);
    TParamUnitsParams units;
    // Bad values do not shorten the reading: the full size is reported, and the values are brought
    // into range.
    EXPECT_EQ(units.Read(file), TParamUnitsParams::kRecordSize);
    EXPECT_EQ(units.GetUnitKind(), TParamUnitsParams::kFraction);
    EXPECT_EQ(units.GetUnitLength(), 1);
    EXPECT_GT(units.GetTempo(), 0);
    EXPECT_GT(units.GetTickLength(), 0);
    EXPECT_EQ(units.GetTicksPerBeat(), 1);
}

}  // namespace
