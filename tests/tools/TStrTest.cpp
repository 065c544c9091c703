/*
 * Checks TStr and TMessageText against the exact texts they must give: searching, padding,
 * replacing, short number display, note names and numbered arguments.
 */
#include "tools/TStr.h"

#include <gtest/gtest.h>

#include <limits>

#include "tools/TMessageText.h"

namespace {

TEST(TStr, EditsTexts) {
    TStr text = "hello";
    EXPECT_EQ(text.Find("lo"), 3);
    EXPECT_EQ(text.FindChar('l'), 2);
    EXPECT_EQ(text.FindChar('l', false), 3);
    EXPECT_EQ(text.FindChar('x'), -1);
    EXPECT_EQ(text.Substring(2, 100), "llo");
    EXPECT_EQ(text.Substring(5), "");

    text = "7";
    text.Pad(3, '0', true);
    EXPECT_EQ(text, "007");
    text.Pad(2, '0', true);
    EXPECT_EQ(text, "007");
    text.RemoveChar('0');
    EXPECT_EQ(text, "7");

    text = std::string(10'000, '%');
    // The percent signs come in as an argument and must pass through as they are, all 10,000 of
    // them.
    EXPECT_EQ(TStr::ConstructFormatted("%s", text.c_str()), text);
}

TEST(TStr, ReplacesEachOccurrenceOnce) {
    // The search goes on behind what was put in. Otherwise "\n" would be found again inside "\r\n"
    // without end, and "aaaa" would shrink below "aa". An empty search text changes nothing.
    const struct {
        const char *text, *search, *replacement, *result;
    } cases[] = {{"a\nb\n", "\n", "\r\n", "a\r\nb\r\n"}, {"aaaa", "aa", "a", "aa"}, {"abc", "", "x", "abc"}};
    for (const auto& c : cases) {
        TStr text = c.text;
        text.ReplaceAll(c.search, c.replacement);
        EXPECT_EQ(text, c.result);
    }
}

TEST(TStr, ShowsValuesInFewCharacters) {
    const float inf = std::numeric_limits<float>::infinity();
    // In styles 4 and 5 the style is the number of digits, so 12.3456 becomes 12.35 in style 4,
    // and 100000 with its six digits becomes >> in style 5. Fixed keeps the zeros at the end: 5
    // gives 5.000.
    const struct {
        float value;
        int style;
        bool fixed;
        const char* text;
    } cases[] = {
        {0.5f, 5, false, "0.5"},     {123.456f, 5, false, "123.46"}, {0.00005f, 5, false, "0"},
        {100000, 5, false, ">>"},    {-100000, 5, false, "<<"},      {-inf, 5, false, "naN"},
        {inf - inf, 3, true, "naN"}, {12.3456f, 4, false, "12.35"},  {5, 4, true, "5.000"},
        {50, 4, true, "50.00"},      {500, 4, true, "500.0"},        {10000, 4, false, ">>"},
        {0.0005f, 3, false, "0"},    {2.5f, 3, false, "2.5"},        {0.0005f, 3, true, "0.0"},
        {150, 3, true, "150"},
    };
    for (const auto& c : cases) {
        TStr text;
        text.FormatValue(c.value, c.style, c.fixed);
        EXPECT_EQ(text.Text(), c.text) << c.value << " in style " << c.style;
    }
}

TEST(TStr, NamesNotes) {
    // 60 / 12 is 5, less 2 is octave 3. Below zero the octave rounds down, so -1 is B-3.
    for (const auto& [note, name] : {std::pair{60, "C3"}, {61, "C#3"}, {0, "C-2"}, {127, "G8"}, {-1, "B-3"}}) {
        EXPECT_EQ(TStr::ConstructNoteName(note), name);
    }
}

TEST(TMessageText, PutsArgumentsInPlace) {
    // Arguments go in by rising number: the $2 that came in with argument 1 is replaced by y, but
    // a $1 inside argument 1 stays.
    const struct {
        const char *text, *arg1, *arg2, *result;
    } cases[] = {
        {"Not a valid $1 file !", "Ensemble", "", "Not a valid Ensemble file !"},
        {"$1 and $1", "x", "", "x and x"},
        {"$1$2", "$2", "y", "yy"},
        {"Cannot open $1 !", "$1.ens", "", "Cannot open $1.ens !"},
        {"$1", "", "", ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(TMessageText(TStr(c.text)).SetArg(1, c.arg1).SetArg(2, c.arg2).SetArg(4, "?").Resolve(), c.result);
    }
    EXPECT_EQ(TMessageText(TStr("$1")).SetArgFloat(1, 1234567).Resolve(), "1234567");
}

}  // namespace
