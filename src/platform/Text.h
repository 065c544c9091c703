#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Texts are 8-bit Windows-1252 inside the program and UTF-8 outside. What Windows-1252 has no letter for is carried
// as an escape (0x81, its code in hexadecimal, 0x8D), so that any outside text survives the way in and out.
namespace platform {

std::string ToUtf8(std::string_view text);
std::string FromUtf8(std::string_view utf8);

// One character as FromUtf8 carries it when there is no letter for it.
std::string EscapeCharacter(uint32_t code);

constexpr uint32_t kReplacementSign = 0xFFFD;

// An escape is one letter to whoever draws or edits a text.
struct Escaped {
    size_t length = 0;  // 0: the text doesn't begin with an escape
    uint32_t code = 0;  // Unicode; its replacement sign for a byte that was no UTF-8
};
Escaped ReadEscape(std::string_view text);
size_t NextLetter(std::string_view text, size_t position);      // at most the text's length
size_t PreviousLetter(std::string_view text, size_t position);  // at least 0

char ToUpper(char letter);
char ToLower(char letter);
int32_t CompareNoCase(std::string_view a, std::string_view b);  // of the first difference; 0 when equal

// A number that somebody typed, with a point or a comma: the whole text, and finite.
std::optional<double> ParseNumber(std::string text);
std::optional<float> ParseFloat(const std::string& text);

}  // namespace platform
