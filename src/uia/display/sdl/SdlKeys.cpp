/*
 * Turns an SDL key into the numbers by which Windows describes one: virtual key, scan code and
 * extended flag. Each lookup goes by the physical place and starts in kKeys; GetVirtualKey and
 * GetScanCode go on to kKeypad and end with the keys that write a character. GetVirtualKey alone
 * also heeds the layout and Num Lock. The tables are constant and nothing is remembered between
 * calls, so these may come in any order.
 */
#include "uia/display/sdl/SdlKeys.h"

#include <cstring>

namespace platform {

namespace {

// The two Ctrl keys share both codes, as do Return and the keypad's Enter, so only the extended
// flag tells them apart. The Shift keys differ in their scan codes instead, 42 and 54.
struct KeyRow {
    SDL_Scancode place;
    int32_t virtualKey;
    int32_t scanCode;
    bool extended;
};

// Keys without a letter: what they mean doesn't depend on the layout.
constexpr KeyRow kKeys[] = {
    {SDL_SCANCODE_ESCAPE, 27, 1, false},
    {SDL_SCANCODE_BACKSPACE, 8, 14, false},
    {SDL_SCANCODE_TAB, 9, 15, false},
    {SDL_SCANCODE_RETURN, 13, 28, false},
    {SDL_SCANCODE_SPACE, 32, 57, false},
    {SDL_SCANCODE_CAPSLOCK, 20, 58, false},
    {SDL_SCANCODE_LSHIFT, 16, 42, false},
    {SDL_SCANCODE_RSHIFT, 16, 54, false},
    {SDL_SCANCODE_LCTRL, 17, 29, false},
    {SDL_SCANCODE_RCTRL, 17, 29, true},
    {SDL_SCANCODE_LALT, 18, 56, false},
    {SDL_SCANCODE_RALT, 18, 56, true},
    {SDL_SCANCODE_LGUI, 91, 91, true},
    {SDL_SCANCODE_RGUI, 92, 92, true},
    {SDL_SCANCODE_INSERT, 45, 82, true},
    {SDL_SCANCODE_DELETE, 46, 83, true},
    {SDL_SCANCODE_HOME, 36, 71, true},
    {SDL_SCANCODE_END, 35, 79, true},
    {SDL_SCANCODE_PAGEUP, 33, 73, true},
    {SDL_SCANCODE_PAGEDOWN, 34, 81, true},
    {SDL_SCANCODE_UP, 38, 72, true},
    {SDL_SCANCODE_DOWN, 40, 80, true},
    {SDL_SCANCODE_LEFT, 37, 75, true},
    {SDL_SCANCODE_RIGHT, 39, 77, true},
    {SDL_SCANCODE_NUMLOCKCLEAR, 144, 69, true},
    {SDL_SCANCODE_KP_ENTER, 13, 28, true},
    {SDL_SCANCODE_KP_DIVIDE, 111, 53, true},
    {SDL_SCANCODE_KP_MULTIPLY, 106, 55, false},
    {SDL_SCANCODE_KP_MINUS, 109, 74, false},
    {SDL_SCANCODE_KP_PLUS, 107, 78, false},
    {SDL_SCANCODE_F1, 112, 59, false},
    {SDL_SCANCODE_F2, 113, 60, false},
    {SDL_SCANCODE_F3, 114, 61, false},
    {SDL_SCANCODE_F4, 115, 62, false},
    {SDL_SCANCODE_F5, 116, 63, false},
    {SDL_SCANCODE_F6, 117, 64, false},
    {SDL_SCANCODE_F7, 118, 65, false},
    {SDL_SCANCODE_F8, 119, 66, false},
    {SDL_SCANCODE_F9, 120, 67, false},
    {SDL_SCANCODE_F10, 121, 68, false},
    {SDL_SCANCODE_F11, 122, 87, false},
    {SDL_SCANCODE_F12, 123, 88, false},
};

// The keypad: digits with Num Lock on, the cursor block's keys with it off.
struct KeypadRow {
    SDL_Scancode place;
    int32_t digit;
    // The virtual key with Num Lock off. The 5 has no partner in the cursor block and gets 12.
    int32_t otherwise;
    int32_t scanCode;
};
constexpr KeypadRow kKeypad[] = {
    {SDL_SCANCODE_KP_0, 96, 45, 82},  {SDL_SCANCODE_KP_1, 97, 35, 79},       {SDL_SCANCODE_KP_2, 98, 40, 80},
    {SDL_SCANCODE_KP_3, 99, 34, 81},  {SDL_SCANCODE_KP_4, 100, 37, 75},      {SDL_SCANCODE_KP_5, 101, 12, 76},
    {SDL_SCANCODE_KP_6, 102, 39, 77}, {SDL_SCANCODE_KP_7, 103, 36, 71},      {SDL_SCANCODE_KP_8, 104, 38, 72},
    {SDL_SCANCODE_KP_9, 105, 33, 73}, {SDL_SCANCODE_KP_PERIOD, 110, 46, 83},
};

// Keys with a character, by their place on a US keyboard.
struct PlaceRow {
    SDL_Scancode first;
    // One character for each scan code, counted on from first without a gap: ',' has index 3 in
    // the second row and so belongs to SDL_SCANCODE_SEMICOLON + 3.
    const char* characters;
};
constexpr PlaceRow kSignRows[] = {{SDL_SCANCODE_MINUS, "-=[]\\"}, {SDL_SCANCODE_SEMICOLON, ";'`,./"}};
// In the order of the characters in kSignRows: '[' has index 2 there and 26 here. Both must change
// together.
constexpr int32_t kMinusCodes[] = {12, 13, 26, 27, 43};
constexpr int32_t kSemicolonCodes[] = {39, 40, 41, 51, 52, 53};
// From A to Z. The codes follow the rows of the keyboard, not the alphabet, hence a table: Q, W
// and E are 16, 17 and 18, but A is 30.
constexpr int32_t kLetterCodes[26] = {30, 48, 46, 32, 18, 33, 34, 35, 23, 36, 37, 38, 50,
                                      49, 24, 25, 16, 19, 31, 20, 22, 47, 17, 45, 21, 44};

// Expects letters in lower case, as SDL's key symbols have them: 'a' becomes 65. The 0 for
// everything unknown makes GetVirtualKey fall back on the place.
int32_t FromCharacter(int32_t character) {
    if (character >= 'a' && character <= 'z') return character - 'a' + 'A';
    if (character >= '0' && character <= '9') return character;
    switch (character) {
        case ';': return 186;
        case '=': return 187;
        case ',': return 188;
        case '-': return 189;
        case '.': return 190;
        case '/': return 191;
        case '`': return 192;
        case '[': return 219;
        case '\\': return 220;
        case ']': return 221;
        case '\'': return 222;
        default: return 0;
    }
}

int32_t GetPlaceCharacter(SDL_Scancode code) {
    if (code >= SDL_SCANCODE_A && code <= SDL_SCANCODE_Z) return 'a' + (code - SDL_SCANCODE_A);
    if (code >= SDL_SCANCODE_1 && code <= SDL_SCANCODE_9) return '1' + (code - SDL_SCANCODE_1);
    // SDL numbers the 0 after the 9, while in characters it comes before the 1, so it can't join
    // the range above.
    if (code == SDL_SCANCODE_0) return '0';
    for (const PlaceRow& row : kSignRows) {
        // Negative for a key before this row and too large for one behind it; both leave the key
        // to the next row.
        const int index = code - row.first;
        if (index >= 0 && index < int(std::strlen(row.characters))) return row.characters[index];
    }
    return 0;
}

}  // namespace

// The written character wins over the place: where a German keyboard has Z at the place of the US
// Y, the result is 90, for Z. A French keyboard writes '&' at the place of the 1; FromCharacter
// gives 0 for that, so the place decides and the result is 49.
int32_t GetVirtualKey(const SDL_Keysym& key) {
    for (const KeyRow& row : kKeys) {
        if (row.place == key.scancode) return row.virtualKey;
    }
    for (const KeypadRow& row : kKeypad) {
        if (row.place == key.scancode) return key.mod & KMOD_NUM ? row.digit : row.otherwise;
    }
    // On keyboards with other letters, and where digits need Shift, the place decides.
    const int32_t written = FromCharacter(key.sym);
    return written ? written : FromCharacter(GetPlaceCharacter(key.scancode));
}

int32_t GetScanCode(SDL_Scancode code) {
    for (const KeyRow& row : kKeys) {
        if (row.place == code) return row.scanCode;
    }
    for (const KeypadRow& row : kKeypad) {
        if (row.place == code) return row.scanCode;
    }
    if (code >= SDL_SCANCODE_A && code <= SDL_SCANCODE_Z) return kLetterCodes[code - SDL_SCANCODE_A];
    // One range covers all ten digits because SDL puts 0 behind 9: 1 gives 2, 9 gives 10 and 0
    // gives 11.
    if (code >= SDL_SCANCODE_1 && code <= SDL_SCANCODE_0) return 2 + (code - SDL_SCANCODE_1);
    if (code >= SDL_SCANCODE_MINUS && code <= SDL_SCANCODE_BACKSLASH) return kMinusCodes[code - SDL_SCANCODE_MINUS];
    if (code >= SDL_SCANCODE_SEMICOLON && code <= SDL_SCANCODE_SLASH)
        return kSemicolonCodes[code - SDL_SCANCODE_SEMICOLON];
    return 0;
}

// The keys in kKeypad aren't looked up and answer false. That sets the keypad's 4 apart from the
// left arrow, which has the same scan code 75.
bool IsExtendedKey(SDL_Scancode code) {
    for (const KeyRow& row : kKeys) {
        if (row.place == code) return row.extended;
    }
    return false;
}

}  // namespace platform
