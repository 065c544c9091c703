#pragma once
#include <string>
#include <string_view>

// Texts are 8-bit Windows-1252 inside the program and UTF-8 outside. What Windows-1252 has no letter for is
// carried as an escape (0x81, hexadecimal code, 0x8D), so that any outside text survives the way in and out.
namespace platform {

std::string ToUtf8(std::string_view text);
std::string FromUtf8(std::string_view utf8);

}  // namespace platform
