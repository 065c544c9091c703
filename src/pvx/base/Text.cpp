/*
 * Compares texts byte by byte through a table of capitals that is computed at compile time.
 */
#include "pvx/base/Text.h"

#include <algorithm>

namespace ZA::PVX {

namespace {

constexpr unsigned char GetUpperCase(unsigned char character) {
    if (character >= 'a' && character <= 'z') return character - 0x20;
    // Small letters lie 0x20 above their capitals here, except 0xf7, the division sign, and 0xff,
    // whose capital is 0x9f.
    if (character >= 0xe0 && character != 0xf7 && character != 0xff) return character - 0x20;
    switch (character) {
        case 0x9a:
        case 0x9c:
        case 0x9e: return character - 0x10;
        case 0xff: return 0x9f;
        default: return character;
    }
}

constexpr std::array<unsigned char, 256> MakeUpperCase() {
    std::array<unsigned char, 256> table = {};
    for (int i = 0; i < 256; ++i) table[i] = GetUpperCase(static_cast<unsigned char>(i));
    return table;
}

}  // namespace

// Constant initialisation makes the table ready before constructors of other globals could compare
// texts.
constinit const std::array<unsigned char, 256> kUpperCase = MakeUpperCase();

int CompareIgnoringCase(const std::string& a, const std::string& b) {
    const size_t shared = std::min(a.size(), b.size());
    for (size_t i = 0; i < shared; ++i) {
        // ToUpper takes an unsigned char, so accented letters index 128 to 255 even where char is
        // signed.
        const int difference = int(ToUpper(a[i])) - int(ToUpper(b[i]));
        if (difference) return difference;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

}  // namespace ZA::PVX
