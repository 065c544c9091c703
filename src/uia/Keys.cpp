/*
 * Translates virtual key codes and scan codes into the framework's key numbers, and gives display
 * names for keys and modifiers. Both directions of lookup share one KeyTable, which is filled at
 * compile time from kRows and the runs of codes below it. The lookups are then plain array reads
 * behind a range check, and codes that are not listed give kKeyNone. GetKeyName doesn't use the
 * table.
 */
#include "uia/Keys.h"

#include <array>
#include <cstddef>

#include "uia/Events.h"

namespace ZA::UIA {

namespace {

// One row fills an entry in each of the two arrays. Both codes are used as indexes and must stay
// below 256.
struct KeyRow {
    int32_t key;
    int32_t virtualKey;
    int32_t scanCode;
};

// Signs and editing keys; letters, digits and function keys follow in runs.
constexpr KeyRow kRows[] = {
    {kKeyEscape, 27, 1},
    {kKeyGrave, 192, 41},
    {kKeyMinus, 189, 12},
    {kKeyEquals, 187, 13},
    {kKeyBackspace, 8, 14},
    {kKeyTab, 9, 15},
    {kKeyLeftBracket, 219, 26},
    {kKeyRightBracket, 221, 27},
    {kKeySemicolon, 186, 39},
    {kKeyApostrophe, 222, 40},
    {kKeyBackslash, 220, 43},
    {kKeyEnter, 13, 28},
    {kKeyComma, 188, 51},
    {kKeyPeriod, 190, 52},
    {kKeySlash, 191, 53},
    {kKeySpace, 32, 57},
    {kKeyInsert, 45, 82},
    {kKeyDelete, 46, 83},
    {kKeyHome, 36, 71},
    {kKeyEnd, 35, 79},
    {kKeyPageUp, 33, 73},
    {kKeyPageDown, 34, 81},
    {kKeyNumLock, 144, 197},
    {kKeyArrowUp, 38, 72},
    {kKeyArrowDown, 40, 80},
    {kKeyArrowLeft, 37, 75},
    {kKeyArrowRight, 39, 77},
    {kKeyKeypadDivide, 111, 181},
    {kKeyKeypadMultiply, 106, 183},
    {kKeyKeypadMinus, 109, 202},
    {kKeyKeypadPlus, 107, 206},
    {kKeyKeypadDecimal, 110, 211},
};
// In alphabetical order, from 30 for A to 44 for Z. The codes themselves follow the rows of the
// keyboard: Q, W and E are 16, 17 and 18.
constexpr int32_t kLetterCodes[26] = {30, 48, 46, 32, 18, 33, 34, 35, 23, 36, 37, 38, 50,
                                      49, 24, 25, 16, 19, 31, 20, 22, 47, 17, 45, 21, 44};
// Starts with 0, whose code 11 comes after the 10 of digit 9.
constexpr int32_t kDigitCodes[10] = {11, 2, 3, 4, 5, 6, 7, 8, 9, 10};
// From keypad 0 to 9. They differ from the codes of the editing keys, so keypad 7 with 199 and
// Home with 71 stay apart.
constexpr int32_t kKeypadCodes[10] = {210, 207, 208, 209, 203, 204, 205, 199, 200, 201};
// F11 and F12 don't continue the run from 59 to 68, so a simple offset wouldn't do.
constexpr int32_t kFunctionCodes[12] = {59, 60, 61, 62, 63, 64, 65, 66, 67, 68, 87, 88};

struct KeyTable {
    std::array<int32_t, 256> byVirtualKey{};
    std::array<int32_t, 256> byScanCode{};

    constexpr KeyTable() {
        // Filled first, so that each code without a key reads as kKeyNone.
        byVirtualKey.fill(kKeyNone);
        byScanCode.fill(kKeyNone);
        for (const KeyRow& row : kRows) Add(row.key, row.virtualKey, row.scanCode);
        for (int32_t i = 0; i < 26; ++i) Add('A' + i, 'A' + i, kLetterCodes[i]);
        for (int32_t i = 0; i < 10; ++i) Add('0' + i, '0' + i, kDigitCodes[i]);
        // Keypad 7, for example, is entered under virtual key 103 and scan code 199.
        for (int32_t i = 0; i < 10; ++i) Add(kKeyKeypad0 + i, 96 + i, kKeypadCodes[i]);
        for (int32_t i = 0; i < 12; ++i) Add(kKeyF1 + i, 112 + i, kFunctionCodes[i]);
    }
    // A code added twice keeps the later key, so the order of the runs would matter if they
    // overlapped.
    constexpr void Add(int32_t key, int32_t virtualKey, int32_t scanCode) {
        byVirtualKey[std::size_t(virtualKey)] = key;
        byScanCode[std::size_t(scanCode)] = key;
    }
};
constexpr KeyTable kTable;

}  // namespace

int32_t KeyFromVirtualKey(int32_t virtualKey) {
    // The range is checked before the cast, which would turn a negative code into a huge index.
    return virtualKey >= 0 && virtualKey < 256 ? kTable.byVirtualKey[std::size_t(virtualKey)] : kKeyNone;
}

int32_t KeyFromScanCode(int32_t scanCode) {
    return scanCode >= 0 && scanCode < 256 ? kTable.byScanCode[std::size_t(scanCode)] : kKeyNone;
}

// Takes one key or one modifier bit, not a combination: kCtrl | kShift gives "". That is why
// FormatAccelerator asks for each part separately. The result is never null, and unknown codes
// give an empty string, which GetShortcutKey takes as a refusal.
const char* GetKeyName(uint32_t code) {
    switch (code) {
        case kKeyEscape: return "Esc";
        case kKeyBackspace: return "BkSp";
        case kKeyTab: return "Tab";
        case kKeyCapsLock: return "CapsLock";
        case kKeyEnter: return "Enter";
        case kKeyShift: return "Shift";
        case kKeyCtrl: return "Ctrl";
        case kKeySpace: return "Space";
        case kKeyInsert: return "Ins";
        case kKeyDelete: return "Del";
        case kKeyHome: return "Home";
        case kKeyEnd: return "End";
        case kKeyPageUp: return "PgUp";
        case kKeyPageDown: return "PgDn";
        case kKeyNumLock: return "NumLock";
        case kKeyArrowUp: return "Up";
        case kKeyArrowDown: return "Down";
        case kKeyArrowLeft: return "Left";
        case kKeyArrowRight: return "Right";
        case kKeypad: return "Num";
        case kShift: return "Shift";
        case kCtrl: return "Ctrl";
        case kAlt: return "Alt";
        default: return "";
    }
}

}  // namespace ZA::UIA
