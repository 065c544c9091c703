/*
 * Formats, searches and edits 8-bit texts. Formatting by pattern goes through FormatText, which
 * measures before it writes. Searches look at Visible(), the part before the first zero byte; as
 * that is the front of mText, the positions they return hold for mText too.
 */
#include "tools/TStr.h"

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdio>

namespace {

std::string FormatText(const char* format, va_list arguments) {
    // Measuring uses up an argument list, and the second pass needs a fresh one.
    va_list again;
    va_copy(again, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, again);
    va_end(again);
    // A formatting error gives a negative length and so an empty text.
    std::string text(std::max(length, 0), '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, arguments);
    return text;
}

// The picture of a value that lies inside its style's limits, before blanks are taken out.
const char* ValueFormat(double magnitude, int32_t style, bool fixed) {
    // Fewer decimals as the value grows: fixed, 12.34 becomes "12.3" and 250 becomes "250".
    if (style == 3) return !fixed ? "%1.3g" : magnitude < 100 ? "%2.1f" : "%3.0f";
    if (style == 4) return !fixed ? "%1.4g" : magnitude < 10 ? "%1.3f" : magnitude < 100 ? "%2.2f" : "%3.1f";
    // Here the precision grows with the value. Fixed, 0.05 gives "0.050" and 0.5 gives "0.5000";
    // otherwise %g drops the trailing zeros.
    if (magnitude < 0.001) return fixed ? "%3.1f" : "%3.1g";
    if (magnitude < 0.01) return fixed ? "%3.2f" : "%3.2g";
    if (magnitude < 0.1) return fixed ? "%3.3f" : "%3.3g";
    if (magnitude < 1) return fixed ? "%3.4f" : "%3.4g";
    return fixed ? "%3.5f" : "%3.5g";
}

}  // namespace

TStr TStr::ConstructFormatted(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    TStr result(FormatText(format, arguments));
    va_end(arguments);
    return result;
}

TStr TStr::ConstructNoteName(int32_t note) {
    static const char* const kNames[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
    // The remainder of a negative number is negative in C++: -1 gives -1, plus 12 is 11, a "B".
    const int32_t pitchClass = (note % 12 + 12) % 12;
    // Taking the pitch class off first makes the division exact below zero as well: -1 gives -12 /
    // 12 - 2 = -3. 64 bits keep the subtraction from overflowing at the lowest notes.
    const auto octave = static_cast<int32_t>((int64_t{note} - pitchClass) / 12 - 2);
    return ConstructFormatted("%s%d", kNames[pitchClass], octave);
}

void TStr::AssignChars(const char* chars, int32_t count) {
    if (chars) mText.assign(chars, std::max(count, 0));
}

void TStr::Format(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    mText = FormatText(format, arguments);
    va_end(arguments);
}

int32_t TStr::Find(const TStr& needle) const {
    const auto at = Visible().find(needle.Visible());
    return at == std::string_view::npos ? -1 : static_cast<int32_t>(at);
}

int32_t TStr::FindChar(char character, bool first) const {
    const auto at = first ? Visible().find(character) : Visible().rfind(character);
    return at == std::string_view::npos ? -1 : static_cast<int32_t>(at);
}

TStr TStr::Substring(int32_t start, int32_t count) const {
    // A start beyond the end would make substr throw; a count that reaches too far is simply cut.
    if (count <= 0 || start < 0 || start >= GetLength()) return {};
    return mText.substr(start, count);
}

void TStr::ReplaceChar(char from, char to) { std::replace(mText.begin(), mText.end(), from, to); }

void TStr::RemoveChar(char character) { std::erase(mText, character); }

void TStr::ReplaceAll(const TStr& search, const TStr& replacement) {
    // An empty search text would match at the same place for ever.
    if (search.IsEmpty() || Find(search) < 0) return;
    // A view into mText, which must therefore stay unchanged until the new text is complete.
    const std::string_view old = Visible();
    std::string text;
    size_t from = 0;
    for (size_t at; (at = old.find(search.mText, from)) != std::string_view::npos; from = at + search.mText.size()) {
        text.append(old, from, at - from);
        text += replacement.mText;
    }
    text.append(old, from);
    mText = std::move(text);
}

void TStr::ToLower() {
    for (char& c : mText) {
        // Just the ASCII letters; accented ones of the code page stay as they are.
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    }
}

void TStr::Pad(int32_t width, char fill, bool left) {
    if (width > GetLength()) mText.insert(left ? 0 : mText.size(), width - GetLength(), fill);
}

void TStr::FormatValue(float value, int32_t style, bool fixed) {
    const bool isShort = style == 3 || style == 4;
    const double v = value;
    const double magnitude = std::fabs(v);
    // Tested first, since NaN fails every comparison below and infinity would pass for a large
    // number.
    if (!std::isfinite(v)) {
        mText = "naN";
    } else if (magnitude >= (isShort ? 9999.9 : 99999.9)) {
        mText = v > 0 ? ">>" : "<<";
    } else if (magnitude >= (isShort ? 0.001 : 0.0001) || fixed) {
        char text[64];
        std::snprintf(text, sizeof text, ValueFormat(magnitude, style, fixed), v);
        mText = text;
        // The width in the pattern pads short numbers: 5 comes out of "%3.5g" with two blanks in
        // front.
        RemoveChar(' ');
    } else {
        // Too small to show without fixed decimals; with them, 0.00001 becomes "0.0" above.
        mText = "0";
    }
}
