#pragma once
#include <array>
#include <string>

// Texts are Windows-1252: one byte a character, in the fonts too.
namespace ZA::PVX {

extern const std::array<unsigned char, 256> kUpperCase;
inline unsigned char ToUpper(unsigned char character) { return kUpperCase[character]; }

// Below, equal to or above 0; a text that goes on is greater.
int CompareIgnoringCase(const std::string& a, const std::string& b);

}  // namespace ZA::PVX
