/*
 * Checks how control values and table cells convert, clamp and compare, and how numbers are turned
 * into text by a format. The cases concentrate on the borders: halves, NaN, values out of range,
 * and formats that ask for another kind of argument than the one passed.
 */
#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>

#include "pvx/base/CellValue.h"
#include "pvx/controls/ValueFormat.h"

using namespace ZA::PVX;
using ZA::PVX::DETAIL::CellValue;

TEST(ControlValue, RoundsHalvesToTheEvenNeighbour) {
    const struct {
        double value;
        int32_t rounded;
    } cases[] = {{0.5, 0}, {1.5, 2}, {2.5, 2}, {-2.5, -2}, {1e300, INT32_MIN}, {NAN, INT32_MIN}};
    // A number that int32_t can't hold, and NaN as well, comes out as INT32_MIN.
    for (const auto& c : cases) EXPECT_EQ(ControlValue::FromDouble(c.value).AsInt(), c.rounded) << c.value;
}

TEST(ControlValue, KeepsItsKindAndLimits) {
    ControlValue midi = ControlValue::FromInt(0, ControlValue::kMidiValue);
    // The target keeps its tag and its range: 300 becomes 127, the upper limit of a MIDI value.
    midi.AssignConverted(ControlValue::FromDouble(300));
    EXPECT_EQ(midi.GetTag(), ControlValue::kMidiValue);
    EXPECT_EQ(midi.AsInt(), 127);
    EXPECT_EQ(ControlValue::MinimumOf(ControlValue::kChannel).AsInt(), 1);
    midi.SetChannel(-3);
    // The MIDI kind's lower limit of 0 applies here, not the 1 at which channels begin.
    EXPECT_EQ(midi.AsInt(), 0);
}

TEST(CellValue, ComparesTextsWithoutCaseAndNumbersByValue) {
    CellValue a;
    CellValue b;
    const auto compare = [&](const char* left, const char* right) {
        a.SetText(left);
        b.SetText(right);
        return a.IsGreater(b) - a.IsLess(b);
    };
    // As texts, "10" comes before "9" because '1' sorts before '9'; the same numbers compare the
    // other way round below.
    EXPECT_EQ(compare("10", "9"), -1);
    EXPECT_EQ(compare("abc", "ABC"), 0);
    EXPECT_EQ(compare("abcd", "ABC"), 1);
    EXPECT_TRUE(CellValue(ControlValue::FromInt(10)).IsGreater(CellValue(ControlValue::FromInt(9))));
}

TEST(CellValue, TurnsTextsIntoNumbersAndBack) {
    CellValue text;
    text.SetText("2.5 dB");
    EXPECT_EQ(text.AsFloat(), 2.5f);
    // Cutting 2.5 off and rounding it to the even neighbour both give 2, so this doesn't tell
    // which is done.
    EXPECT_EQ(text.AsInt(), 2);
    text.Assign(CellValue(ControlValue::FromFloat(0.5f)));
    EXPECT_EQ(text.GetText(), "0.5");
    CellValue number(ControlValue::FromInt(0));
    number.Assign(text);
    // Assigning converts to the kind of the target, so the number stays an integer although its
    // source is a text.
    EXPECT_EQ(number.GetTag(), ControlValue::kInt);
}

// Formats may come from files: whatever they say, one number is printed.
TEST(ValueFormat, PrintsOneNumberWhateverTheFormatSays) {
    const struct {
        const char* format;
        bool isInteger;
        const char* stored;
        const char* shown;  // of 2.26 or 2
    } cases[] = {
        {"%3d", false, "%3.1f", "2.3"},
        {"%2.2f", true, "%2d", " 2"},
        {"%s", false, "%?", "?"},
        {"Gain %5.1f dB", true, "Gain %5d dB", "Gain     2 dB"},
        {"%5.2d", false, "%5.2f", " 2.26"},
        {"%*d %n", true, "%d %%n", "2 %n"},
        {"100%", false, "100%", "100%"},
        {"%ld%%", true, "%d%%", "2%"},
        {"%f %f", false, "%f %%f", "2.260000 %f"},
    };
    for (const auto& c : cases) {
        const std::string stored = MakeValueFormat(c.format, c.isInteger);
        EXPECT_EQ(stored, c.stored) << c.format;
        // A stored format has to pass through unchanged, or it would alter each time it is stored
        // again.
        EXPECT_EQ(MakeValueFormat(stored, c.isInteger), stored) << c.format;
        const ControlValue value = c.isInteger ? ControlValue::FromInt(2) : ControlValue::FromDouble(2.26);
        EXPECT_EQ(FormatNumber(stored, value), c.shown) << c.format;
    }
    // DBL_MAX has 309 digits before the point; the point and six decimals make 316, so a small
    // fixed buffer would not do.
    EXPECT_EQ(FormatNumber("%f", ControlValue::FromDouble(DBL_MAX)).size(), 316u);
    // This format has not been through MakeValueFormat, and FormatNumber copes with it all the
    // same.
    EXPECT_EQ(FormatNumber("%s%n", ControlValue::FromInt(1)), "?%n");
}

TEST(ValueFormat, NamesNotes) {
    // An octave has 12 notes and number 0 lies in octave -2: 60 / 12 - 2 = 3, and 127 is 10 * 12 +
    // 7, a G in octave 8.
    EXPECT_EQ(GetNoteName(60), "C3");
    EXPECT_EQ(GetNoteName(127), "G8");
    EXPECT_EQ(FindNoteName("c#-2"), 1);
    EXPECT_EQ(FindNoteName("H2"), -1);
}
