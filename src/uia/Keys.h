#pragma once
#include <cstdint>

// Key numbers: the low 16 bits of key codes. Letters and digits are their upper-case characters.
namespace ZA::UIA {

enum Key : int32_t {
    kKeyNone = -1,
    kKeyEscape = 1,
    kKeyGrave = 2,
    kKeyMinus = 3,
    kKeyEquals = 4,
    kKeyBackspace = 5,
    kKeyTab = 6,
    kKeyLeftBracket = 7,
    kKeyRightBracket = 8,
    kKeyCapsLock = 9,
    kKeySemicolon = 10,
    kKeyApostrophe = 11,
    kKeyBackslash = 12,
    kKeyEnter = 13,
    kKeyShift = 14,
    kKeyComma = 15,
    kKeyPeriod = 16,
    kKeySlash = 17,
    kKeyCtrl = 18,
    kKeySpace = 19,
    kKeyInsert = 20,
    kKeyDelete = 21,
    kKeyHome = 22,
    kKeyEnd = 23,
    kKeyPageUp = 24,
    kKeyPageDown = 25,
    kKeyNumLock = 128,
    kKeyArrowUp = 129,
    kKeyArrowDown = 130,
    kKeyArrowLeft = 131,
    kKeyArrowRight = 132,
    kKeyKeypad0 = 144,
    kKeyKeypadDivide = 154,
    kKeyKeypadMultiply = 155,
    kKeyKeypadMinus = 156,
    kKeyKeypadPlus = 157,
    kKeyKeypadDecimal = 158,
    kKeyF1 = 161,
    kKeyF10 = 170,
    kKeyF12 = 172,
};

// The name that shortcuts show ("Ctrl", "PgUp"); empty when there is none.
const char* GetKeyName(uint32_t code);

int32_t KeyFromVirtualKey(int32_t virtualKey);  // 0-255; kKeyNone when there is none
int32_t KeyFromScanCode(int32_t scanCode);      // 0-255; keys of the keypad have 128 added

}  // namespace ZA::UIA
