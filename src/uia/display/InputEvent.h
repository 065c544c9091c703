#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "tools/TPoint.h"
#include "tools/TRect.h"

namespace platform {

class NativeWindow;

enum class InputKind : int32_t {
    kNone,
    kPointerMoved,
    kPointerLeft,  // the window's pixels
    kButton,
    kWheel,
    kKey,
    kText,
    kCloseRequest,
    kEndRequest,  // the system tells the program to end
    kMoved,       // rect
    kResized,     // rect, state
    kExposed,
    kFocus,  // pressed: gained
    kFilesDropped,
};

enum InputModifier : uint32_t { kShiftDown = 1, kCtrlDown = 2, kAltDown = 4, kSuperDown = 8 };
enum PointerButton : int32_t { kLeftPointerButton = 1, kRightPointerButton = 2, kMiddlePointerButton = 4 };

// What a display reports. Points are those of the screen.
struct InputEvent {
    InputKind kind = InputKind::kNone;
    NativeWindow* window = nullptr;
    uint32_t time = 0;  // of a button or move: when the hand did it, however late it is reported
    TPoint point;
    int32_t button = 0;
    bool pressed = false;  // buttons and keys
    bool repeated = false;
    bool extended = false;   // keys of the cursor block, the keypad's Enter and slash
    int32_t virtualKey = 0;  // by what is written on it
    int32_t scanCode = 0;    // by its place, set 1
    int32_t delta = 0;       // 120 a notch, positive away from the user
    uint8_t character = 0;   // Windows-1252
    TRect rect;
    int32_t state = 0;               // WindowState
    std::vector<std::string> paths;  // native
};

}  // namespace platform
