/*
 * Prints the numbers and note names of value fields. MakeValueFormat fits a format to integers or
 * reals, and FormatNumber prints one value with a format. Both take conversions apart with
 * Conversion, and Print builds a fresh format from the checked pieces, so the given text itself
 * never goes to snprintf.
 */
#include "pvx/controls/ValueFormat.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "pvx/base/Text.h"

namespace ZA::PVX {

namespace {

// strchr also finds the zero that ends the set, so without the first test the loops of Conversion
// would run past the end of the text.
bool IsOneOf(char character, const char* set) { return character && std::strchr(set, character); }
bool IsDigit(char character) { return character >= '0' && character <= '9'; }

// %[flags][width][.precision][length]conversion, from the character behind the percent sign.
struct Conversion {
    std::string flags;
    std::string width;
    std::string precision;
    bool hasPrecision = false;
    char type = 0;      // 0: the text ended first
    size_t length = 0;  // of the text read

    // Reads "-08.3lf" as flags "-0", width "8", precision "3" and type f, with a length of 7.
    explicit Conversion(const char* text) {
        const char* at = text;
        const auto readDigits = [&at](std::string& digits) {
            while (IsDigit(*at)) digits += *at++;
        };
        while (IsOneOf(*at, " #+-0")) flags += *at++;
        readDigits(width);
        if (*at == '.') {
            hasPrecision = true;
            ++at;
            readDigits(precision);
        }
        while (IsOneOf(*at, "hlL*.0123456789 #+-")) ++at;  // the printer knows the size of its value
        type = *at;
        if (type) ++at;
        length = at - text;
    }
    bool IsReal() const { return IsOneOf(type, "eEfFgG"); }
    bool IsInteger() const { return IsOneOf(type, "diouxX"); }
};

// Six digits can't overflow atoi: "9999999" is read as 999999 and becomes the limit. Empty stays
// empty, since a missing width differs from 0.
std::string LimitDigits(const std::string& digits, int32_t most) {
    return digits.empty() ? digits : std::to_string(std::min(std::atoi(digits.substr(0, 6).c_str()), most));
}

// Only real and integer types get through, so a %s or %n prints "?" and never looks for an
// argument that isn't there. Length letters are gone as well: "%lld" prints as "%d", which fits
// AsInt.
std::string Print(const Conversion& conversion, const ControlValue& value) {
    if (!conversion.IsReal() && !conversion.IsInteger()) return "?";
    std::string format = "%" + conversion.flags + LimitDigits(conversion.width, 64);
    if (conversion.hasPrecision) format += "." + LimitDigits(conversion.precision, 32);
    format += conversion.type;
    // With sign, point and at most 32 decimals that makes 343 characters.
    char text[512];  // the largest double has 309 digits
    if (conversion.IsReal()) {
        std::snprintf(text, sizeof text, format.c_str(), value.AsDouble());
    } else {
        std::snprintf(text, sizeof text, format.c_str(), value.AsInt());
    }
    return text;
}

constexpr const char* kNotes[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};

}  // namespace

// "%.2f Hz" becomes "%d Hz" for integers; "%5d" becomes "%5.1f" for reals, and "%d" becomes "%f".
std::string MakeValueFormat(const std::string& text, bool isInteger) {
    const size_t start = text.find('%');
    if (start == std::string::npos) return text;
    std::string result = text.substr(0, start + 1);
    size_t rest = start + 2;
    if (text[start + 1] == '%') {
        result += '%';
    } else {
        const Conversion conversion(text.c_str() + start + 1);
        rest = start + 1 + conversion.length;
        result += conversion.flags + conversion.width;
        if (conversion.hasPrecision && !isInteger) result += "." + conversion.precision;
        if (!conversion.type) return result;
        if (conversion.IsReal()) {
            result += isInteger ? 'd' : conversion.type;
        } else if (!conversion.IsInteger()) {
            result += '?';
        } else if (isInteger) {
            result += conversion.type;
        } else {
            result += !conversion.width.empty() && !conversion.hasPrecision ? ".1f" : "f";
        }
    }
    for (size_t i = rest; i < text.size(); ++i) {
        result += text[i];
        if (text[i] != '%') continue;
        result += '%';
        // A sign already doubled is skipped as a pair, or it would be doubled again. At the end of
        // the text this reads the closing zero.
        if (text[i + 1] == '%') ++i;
    }
    return result;
}

std::string FormatNumber(const std::string& format, const ControlValue& value) {
    std::string result;
    bool printed = false;
    for (size_t i = 0; i < format.size(); ++i) {
        if (format[i] != '%') {
            result += format[i];
        } else if (format[i + 1] == '%') {
            result += format[++i];
        } else if (printed || i + 1 == format.size()) {
            // The letters after a second sign follow as plain text: "%d of %d" with 3 gives "3 of
            // %d".
            result += '%';
        } else {
            const Conversion conversion(format.c_str() + i + 1);
            result += Print(conversion, value);
            // This lands on the last character of the conversion; the loop steps past it.
            i += conversion.length;
            printed = true;
        }
    }
    return result;
}

std::string GetNoteName(int32_t note) {
    // Note 127 is 10 octaves and 7 semitones, which gives "G8".
    return note < 0 || note > 127 ? "???" : kNotes[note % 12] + std::to_string(note / 12 - 2);
}

int32_t FindNoteName(const std::string& name) {
    for (int32_t note = 0; note < 128; ++note) {
        if (CompareIgnoringCase(name, GetNoteName(note)) == 0) return note;
    }
    return -1;
}

}  // namespace ZA::PVX
