#pragma once
#include <cstdint>

#include "uia/Handles.h"

// Event numbers and the records that come with them.
namespace ZA::UIA {

class DragDropData;
class DrawContext;
class EventTarget;
class HMenu;
struct TimerEntry;

enum Event : int {
    kTimer = 2,  // TimerEventData

    kMouseFirst = 1000,
    kMouseButton = 1000,  // MouseButtonEventData
    kMouseMove = 1001,    // MouseEventData
    kMouseWheel = 1002,   // MouseWheelEventData
    kMouseEnter = 1003,   // MouseEventData; sent inside the form toolkit
    kMouseLeave = 1004,   // MouseEventData
    kMouseLast = 1099,

    kKeyFirst = 1100,
    kKeyDown = 1100,  // KeyEventData
    kKeyUp = 1101,    // KeyEventData
    kChar = 1102,     // CharEventData
    kKeyLast = 1199,

    kMenuFirst = 1200,
    kCommand = 1200,         // CommandEventData
    kUpdateMenuItem = 1201,  // MenuItemEventData
    kMenuOpening = 1202,     // MenuItemEventData with id -1; handled: no kUpdateMenuItem follows
    kMenuLast = 1299,

    kDragFirst = 1300,
    kDragOver = 1300,      // DragEventData; who accepts writes itself into target
    kDrop = 1301,          // DragEventData
    kDropPending = 1302,   // DragNoticeData; the source may replace the payload
    kDragLeft = 1303,      // DragNoticeData
    kDragFinished = 1304,  // DragNoticeData
    kDragLast = 1399,

    kApplicationFirst = 10000,
    kAppActivated = 10000,
    kAppDeactivated = 10001,
    kQueryQuit = 10002,    // QueryEventData
    kOpenRequest = 10003,  // ZA::GP::FileName
    kApplicationLast = 99999,

    kWindowCreated = 1000000,
    kWindowDestroyed = 1000001,
    kPaint = 1000002,       // PaintEventData
    kWindowSize = 1000003,  // SizeEventData
    kWindowToTop = 1000004,
    kWindowActivated = 1000005,
    kWindowDeactivated = 1000006,
    kCaptureLost = 1000007,
    kFocusLost = 1000008,
    kQuerySizeLimits = 1000009,     // SizeLimitsEventData
    kQueryPreferredSize = 1000010,  // PreferredSizeEventData
    kQueryClose = 1000011,          // QueryEventData
    kQueryCancel = 1000012,         // QueryEventData
    kTextWanted = 1000013,          // what is being typed counts from now on, and the edit goes on
    kTakesText = 1000014,           // handled: keys write something here
};

// Command ids that the framework itself acts on.
enum FrameworkCommand : int32_t {
    kCommandQuit = 30002,
    kCommandZoomWindow = 30301,
    kCommandCascade = 30306,
    kCommandArrangeIcons = 30307,
    kCommandTileHorizontally = 30308,
    kCommandTileVertically = 30309,
    kCommandShowToolbar = 30311,
};

// Modifier bits of key codes and mouse records.
enum KeyModifier : uint32_t {
    kKeypad = 0x00800000,
    kWindowsKey = 0x01000000,
    kShift = 0x10000000,
    kCtrl = 0x20000000,
    kAlt = 0x40000000,
};

enum MouseButton : int32_t { kLeftButton = 1, kRightButton = 2, kMiddleButton = 4 };
enum MouseAction : int32_t { kPress = 1, kRelease = 2, kDoubleClick = 3 };

struct TimerEventData {
    TimerEntry* entry;
    int32_t period;  // milliseconds
};

// Coordinates of the receiving window's client area; negative while the mouse is captured.
struct MouseEventData {
    int32_t x;
    int32_t y;
    uint32_t modifiers;
};
struct MouseButtonEventData : MouseEventData {
    int32_t button;
    int32_t action;
};
struct MouseWheelEventData : MouseEventData {
    int32_t delta;  // 120 a notch, positive away from the user
};

struct KeyEventData {
    uint32_t key;          // key number with modifier bits
    uint32_t physicalKey;  // the key that sits at this place on a US keyboard; -1 when there is none
    uint8_t firstPress;    // kKeyDown only: 0 for auto-repeat
};
struct CharEventData {
    uint8_t character;  // Windows-1252
};

struct CommandEventData {
    int32_t command;
};
struct MenuItemEventData {
    int32_t command;
    HMenu* menu;
};

struct DragEventData {
    int32_t type;
    DragDropData* payload;
    uint8_t flag;
    int32_t x;
    int32_t y;
    EventTarget* target;
    CursorHandle cursor;
    uint32_t modifiers = 0;  // the keys held at the last move
};
struct DragNoticeData {
    int32_t type;
    DragDropData* payload;
    uint8_t flag;
};

struct QueryEventData {
    uint8_t allowed;  // starts as 1; who refuses writes 0
};

struct PaintEventData {
    DrawContext* context;
};
struct SizeEventData {
    int32_t maximized;
};
struct SizeLimitsEventData {
    enum Flag : uint32_t { kMinimum = 1, kMaximum = 2 };
    uint32_t flags;
    int32_t minimumWidth;
    int32_t minimumHeight;
    int32_t maximumWidth;
    int32_t maximumHeight;
};
struct PreferredSizeEventData {
    int32_t width;
    int32_t height;
};

}  // namespace ZA::UIA
