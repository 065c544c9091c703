#pragma once
#include <cstdint>
#include <span>

// What was compiled into the program from `resources/`: forms, pictures, fonts, texts.
namespace platform {

// Types: FRM, PICTURE, PM, FM, FNT, TTFd, CURSOR, ICON. Empty when there is no such resource. The bytes stay for good.
std::span<const uint8_t> FindResource(const char* type, uint32_t id);

// A text of the program by its number, in Windows-1252; "" when there is none.
const char* GetText(uint32_t id);

}  // namespace platform
