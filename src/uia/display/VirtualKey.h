#pragma once

#include <cstdint>

namespace platform {

// The keys that menus and dialogs act on, by the codes that key messages carry.
enum VirtualKey : int32_t {
    kBackspace = 8,
    kTab = 9,
    kEnter = 13,
    kShiftKey = 16,
    kCtrlKey = 17,
    kAltKey = 18,
    kEscape = 27,
    kSpace = 32,
    kPageUp = 33,
    kPageDown = 34,
    kEnd = 35,
    kHome = 36,
    kLeft = 37,
    kUp = 38,
    kRight = 39,
    kDown = 40,
    kInsert = 45,
    kDelete = 46,
    kSuperKey = 91,
    kFirstKeypadKey = 96,
    kLastKeypadKey = 111,
    kF10 = 121,
};

}  // namespace platform
