#pragma once
#include <SDL_keyboard.h>

#include <cstdint>

namespace platform {

// 0 for keys that the program has no use for.
int32_t GetVirtualKey(const SDL_Keysym& key);
int32_t GetScanCode(SDL_Scancode code);  // set 1
bool IsExtendedKey(SDL_Scancode code);

}  // namespace platform
