#pragma once
#include <cstdint>

#include "uia/Handles.h"

namespace ZA::UIA {

enum class SystemCursor : int32_t {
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
};
CursorHandle GetSystemCursor(SystemCursor cursor);

// A cursor of the program's resources; null when there is none. Those loaded between Begin and End are freed together.
CursorHandle LoadAppCursor(int32_t id);
int32_t BeginCursorRegistration();
void EndCursorRegistration();
void ReleaseRegisteredCursors(int32_t token);

}  // namespace ZA::UIA
