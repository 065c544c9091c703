// Until version 315 a module's type was stored as a category and a code in it.

#include <cstdint>
#include <iterator>

#include "model/files/OldModuleRecord.h"

// 16 codes a line; 0: no such module.
static constexpr int16_t kSounds[] = {
    110, 110, 110, 110, 110, 110, 110, 112, 112, 111, 111, 111, 111, 111, 111, 171, 172, 176, 180, 188, 189, 190, 191,
    170, 204, 205, 242, 243, 244, 245, 196, 198, 262, 263, 270, 264, 265, 266, 272, 273, 301, 156, 304, 308, 315, 317,
    319, 306, 156, 184, 375, 405, 406, 340, 372, 376, 366, 362, 363, 364, 365, 360, 367, 368, 369, 407, 370, 371, 402,
    442, 443, 444, 445, 417, 118, 118, 162, 162, 158, 340, 440, 441, 501, 501, 200, 501, 156, 156, 170, 173, 175, 177,
    179, 181, 187, 267, 202, 274, 159, 447, 110, 110, 111, 117, 197, 199, 201, 203, 449, 374, 178, 310, 448, 500, 501,
    113, 114, 113, 114, 123, 340, 117, 119, 120, 320, 321, 193, 194, 195, 0,   220, 221, 269, 373, 404, 222, 227, 307,
    134, 419, 183, 182, 192, 174, 309, 185, 300, 345, 163, 163, 414, 34,  27,  27,  31,  30,  82,  85,  80,  81,  156,
    156, 156, 157, 241, 26,  342, 452, 453, 343, 226, 303, 305, 223, 224, 314, 316, 318, 415, 400, 401, 86,  83,  277,
    278, 279, 408, 409, 410, 411, 260, 268, 271, 446, 261, 0,   110, 246, 420, 28,  412, 450, 130, 127, 121, 125, 0,
    206, 462, 186, 312, 161, 451, 520, 520, 421, 208, 225, 207, 313, 311, 0,   154, 341, 32,  0,   35,  0,   451, 450,
    0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   84,
};
static constexpr int16_t kPanelAndMidi[] = {
    100, 20, 52,  53, 55, 56,  52, 50, 54, 59,  51, 58,  57,  60, 0, 0,   0,   22,  63,
    62,  62, 240, 0,  0,  463, 0,  61, 64, 455, 25, 456, 458, 0,  0, 459, 460, 457,
};

template <size_t N>
static int32_t Look(const int16_t (&table)[N], int32_t code) {
    return code >= 0 && code < static_cast<int32_t>(N) ? table[code] : 0;
}

int32_t ConvertOldType(int32_t category, int32_t code, uint32_t& flags) {
    constexpr int32_t kOldMonoGate = 2, kTwoByTwoSwitch = 14;
    switch (category) {
        case 0: return Look(kSounds, code);
        case 1:
            if (code == kOldMonoGate) flags |= 1u << 30;
            return Look(kPanelAndMidi, code);
        case 7: return code == kTwoByTwoSwitch ? 523 : 24;
        case 10: return 522;
        case 4:
        case 5:
        case 6:
        case 9:
        case 11:
        case 12: return category;
        default: return 0;
    }
}
