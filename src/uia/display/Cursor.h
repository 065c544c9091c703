#pragma once
#include <cstdint>

#include "tools/TPoint.h"
#include "uia/Picture.h"

namespace platform {

enum class CursorShape : int32_t {
    kArrow,
    kCross,
    kHand,
    kIBeam,
    kNo,
    kSizeAll,
    kSizeNESW,
    kSizeNS,
    kSizeNWSE,
    kSizeWE,
    kUpArrow,
    kWait,
    kPicture
};

// A shape of the desktop, or a picture of the program's own.
struct Cursor {
    CursorShape shape = CursorShape::kArrow;
    ZA::UIA::Picture picture;
    TPoint hotSpot;
    mutable void* native = nullptr;  // the display's own; it frees it
};

const Cursor* GetSystemCursor(CursorShape shape);

}  // namespace platform
