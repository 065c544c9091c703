/*
 * Converts between UTF-8 and Windows-1252, and steps through, compares and parses texts in the
 * latter. What Windows-1252 can't hold becomes an escape: the byte 0x81, hexadecimal digits and
 * 0x8D, with an x before the digits when it stands for a byte that was no UTF-8. FromUtf8 writes
 * escapes through Escape; ToUtf8 and the functions that step by letters read them through
 * ParseEscape, so both sides must change together.
 */
#include "platform/Text.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace platform {
namespace {

constexpr char kEscape = '\x81';
constexpr char kEscapeEnd = '\x8D';
// Limits the search for the end mark. Escape itself writes at most eight bytes: two marks and the
// six digits of 10FFFF.
constexpr size_t kLongestEscape = 9;

// 0x80 to 0x9F; 0 where Windows-1252 has nothing.
constexpr uint16_t kUpperLetters[32] = {0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                        0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0,      0x017D, 0,
                                        0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                        0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178};

void AppendUtf8(std::string& out, uint32_t code) {
    auto tail = [&](int shift) { out += static_cast<char>(0x80 | ((code >> shift) & 0x3F)); };
    if (code < 0x80) {
        out += static_cast<char>(code);
    } else if (code < 0x800) {
        out += static_cast<char>(0xC0 | (code >> 6));
        tail(0);
    } else if (code < 0x10000) {
        out += static_cast<char>(0xE0 | (code >> 12));
        tail(6);
        tail(0);
    } else {
        out += static_cast<char>(0xF0 | (code >> 18));
        tail(12);
        tail(6);
        tail(0);
    }
}

// Reads an escape at the start of the text; returns its length, or 0 when there is none.
size_t ParseEscape(std::string_view text, uint32_t& code, bool& rawByte) {
    if (!text.starts_with(kEscape)) return 0;
    const size_t end = text.substr(0, kLongestEscape).find(kEscapeEnd);
    if (end == std::string_view::npos) return 0;
    rawByte = text[1] == 'x';
    const auto read = std::from_chars(text.data() + (rawByte ? 2 : 1), text.data() + end, code, 16);
    const bool isWhole = read.ec == std::errc() && read.ptr == text.data() + end;
    // Anything but hexadecimal digits up to the end mark, or too big a number, makes it no escape,
    // and its bytes then count as ordinary letters.
    return isWhole && code <= (rawByte ? 0xFFu : 0x10FFFFu) ? end + 1 : 0;
}

size_t AppendEscaped(std::string& out, std::string_view text) {
    uint32_t code = 0;
    bool rawByte = false;
    const size_t length = ParseEscape(text, code, rawByte);
    if (length == 0) return 0;
    if (rawByte) {
        out += static_cast<char>(code);
    } else {
        AppendUtf8(out, code);
    }
    return length;
}

std::string Escape(uint32_t code, bool rawByte) {
    char digits[8];
    char* end = std::to_chars(digits, digits + sizeof digits, code, 16).ptr;
    std::transform(digits, end, digits, ToUpper);
    return kEscape + std::string(rawByte ? "x" : "") + std::string(digits, end) + kEscapeEnd;
}

// The character at the start of the text and its length; length 0 when the bytes are no UTF-8.
size_t ReadCharacter(std::string_view utf8, uint32_t& code) {
    const uint8_t first = static_cast<uint8_t>(utf8[0]);
    // 0x80 to 0xC1 can't start a character: they are continuation bytes, or would begin a form
    // longer than needed.
    const size_t length = first < 0x80   ? 1
                          : first < 0xC2 ? 0
                          : first < 0xE0 ? 2
                          : first < 0xF0 ? 3
                          : first < 0xF5 ? 4
                                         : 0;
    if (length == 0 || length > utf8.size()) return 0;
    code = length == 1 ? first : first & (0x7F >> length);
    for (size_t i = 1; i < length; ++i) {
        const uint8_t next = static_cast<uint8_t>(utf8[i]);
        if ((next & 0xC0) != 0x80) return 0;
        code = (code << 6) | (next & 0x3F);
    }
    // A character written with more bytes than it needs is refused: E0 80 80 would give 0, below
    // the 0x800 at which three bytes begin.
    constexpr uint32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
    const bool surrogate = code >= 0xD800 && code < 0xE000;
    return code < kSmallest[length] || surrogate || code > 0x10FFFF ? 0 : length;
}

}  // namespace

std::string EscapeCharacter(uint32_t code) { return Escape(code, false); }

Escaped ReadEscape(std::string_view text) {
    uint32_t code = 0;
    bool rawByte = false;
    const size_t length = ParseEscape(text, code, rawByte);
    // The code means something only when the length isn't 0.
    return {length, rawByte ? kReplacementSign : code};
}

size_t NextLetter(std::string_view text, size_t position) {
    if (position >= text.size()) return text.size();
    return position + std::max<size_t>(ReadEscape(text.substr(position)).length, 1);
}

size_t PreviousLetter(std::string_view text, size_t position) {
    position = std::min(position, text.size());
    // Looks for an escape that reaches at least up to the position, so from inside one it goes
    // back to its start. Without one it goes back a single byte.
    for (size_t length = 1; length <= std::min(position, kLongestEscape); ++length) {
        if (ReadEscape(text.substr(position - length)).length >= length) return position - length;
    }
    return position > 0 ? position - 1 : 0;
}

std::string ToUtf8(std::string_view text) {
    std::string out;
    out.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        const uint8_t letter = static_cast<uint8_t>(text[i]);
        if (const size_t length = AppendEscaped(out, text.substr(i))) {
            i += length - 1;
        } else if (letter >= 0x80 && letter < 0xA0 && kUpperLetters[letter - 0x80]) {
            AppendUtf8(out, kUpperLetters[letter - 0x80]);
        } else {
            // From 0xA0 on the byte equals the Unicode number. A lone 0x81 ends up here too, as
            // U+0081.
            AppendUtf8(out, letter);
        }
    }
    return out;
}

// The euro sign, E2 82 AC, becomes 0x80; U+0416 becomes 0x81, the digits 416 and 0x8D; a stray
// byte FF becomes 0x81, xFF and 0x8D.
std::string FromUtf8(std::string_view utf8) {
    std::string out;
    out.reserve(utf8.size());
    while (!utf8.empty()) {
        uint32_t code = 0;
        const size_t length = ReadCharacter(utf8, code);
        const auto* upper = std::find(kUpperLetters, kUpperLetters + 32, code);
        if (length == 0) {
            out += Escape(static_cast<uint8_t>(utf8[0]), true);
        } else if (code < 0x80 || (code >= 0xA0 && code < 0x100)) {
            out += static_cast<char>(code);
        } else if (upper != kUpperLetters + 32) {
            out += static_cast<char>(0x80 + (upper - kUpperLetters));
        } else {
            out += Escape(code, false);
        }
        utf8.remove_prefix(std::max<size_t>(length, 1));
    }
    return out;
}

// Works on single bytes. Used on a whole text, it would turn the x of an escape into X, which
// ParseEscape doesn't take.
char ToUpper(char letter) {
    const uint8_t c = static_cast<uint8_t>(letter);
    // 0xF7 is the division sign, and 0x20 below it lies the multiplication sign, so neither
    // changes. 0xFF has its capital at 0x9F.
    if ((c >= 'a' && c <= 'z') || (c >= 0xE0 && c != 0xF7 && c != 0xFF)) return static_cast<char>(c - 0x20);
    if (c == 0x9A || c == 0x9C || c == 0x9E) return static_cast<char>(c - 0x10);
    return c == 0xFF ? '\x9F' : letter;
}

char ToLower(char letter) {
    const uint8_t c = static_cast<uint8_t>(letter);
    if ((c >= 'A' && c <= 'Z') || (c >= 0xC0 && c < 0xDF && c != 0xD7)) return static_cast<char>(c + 0x20);
    if (c == 0x8A || c == 0x8C || c == 0x8E) return static_cast<char>(c + 0x10);
    return c == 0x9F ? '\xFF' : letter;
}

int32_t CompareNoCase(std::string_view a, std::string_view b) {
    for (size_t i = 0; i < std::max(a.size(), b.size()); ++i) {
        // A text that has ended counts as 0, so the shorter one comes first: ab against abc gives
        // 0 - 67 = -67.
        const auto at = [i](std::string_view s) { return i < s.size() ? static_cast<uint8_t>(ToUpper(s[i])) : 0; };
        if (const int32_t difference = at(a) - at(b)) return difference;
    }
    return 0;
}

std::optional<double> ParseNumber(std::string text) {
    // 1,5 is read as 1.5, but 1,234.5 becomes 1.234.5, of which strtod leaves a rest, so it is no
    // number.
    std::ranges::replace(text, ',', '.');
    char* end = nullptr;
    const double number = std::strtod(text.c_str(), &end);
    if (end == text.c_str() || end[std::strspn(end, " \t")] || !std::isfinite(number)) return {};
    return number;
}

std::optional<float> ParseFloat(const std::string& text) {
    const std::optional<double> number = ParseNumber(text);
    // The range is checked before the cast, since a double beyond it has no defined conversion to
    // float. 1e39 gives nothing.
    return number && std::abs(*number) <= FLT_MAX ? std::optional(static_cast<float>(*number)) : std::nullopt;
}

}  // namespace platform
