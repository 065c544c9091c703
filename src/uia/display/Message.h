#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace platform {

class SystemMenu;
class SystemWindow;

enum class MessageKind : int32_t {
    kNone,
    kCreated,  // the first one; the call that makes the window hasn't returned yet
    kDestroyed,
    kGone,   // the last one
    kSized,  // number: WindowState
    kToTop,
    kActivated,
    kDeactivated,
    kAppActivated,  // to every top-level window; flag: gained or lost
    kFocusLost,
    kTextWanted,   // what is being typed counts from now on, and the edit goes on
    kTakesText,    // handled: keys write something here
    kCancelMode,   // a dialog or menu takes over
    kCaptureLost,  // to another window
    kPaint,
    kQuerySizeLimits,  // limits, of the client area
    kClose,            // handled: stays open. Else the window is destroyed
    kCancel,           // Escape in a dialog that has the keyboard itself
    kSetCursor,        // handled: the cursor is set
    kMouseMove,        // x, y of the client area
    kMouseLeave,
    kMouseButton,  // number: PointerButton; action
    kMouseWheel,   // number: 120 a notch, positive away from the user
    kKeyDown,      // number: virtual key
    kKeyUp,
    kKeyReleased,  // to the main window, whoever has the keyboard
    kChar,         // number: Windows-1252
    kCommand,      // number: id of the menu item
    kSystemCommand,
    kMenuOpening,  // menu; its items may still change
    kFilesDropped,
    kTimer,
};

enum class MouseAction : int32_t { kPress = 1, kRelease = 2, kDoubleClick = 3 };

struct SizeLimits {
    int32_t minimumWidth = 1;
    int32_t minimumHeight = 1;
    int32_t maximumWidth = 16384;
    int32_t maximumHeight = 16384;
};

struct Message {
    MessageKind kind = MessageKind::kNone;
    SystemWindow* window = nullptr;
    int32_t number = 0;
    int32_t x = 0;
    int32_t y = 0;
    MouseAction action = MouseAction::kPress;
    bool flag = false;
    int32_t scanCode = 0;
    bool extended = false;
    bool repeated = false;
    bool alt = false;  // keys: with Alt held
    SystemMenu* menu = nullptr;
    SizeLimits* limits = nullptr;
    std::vector<std::string> paths;  // native
};

// Who a window belongs to. It may destroy the window inside any message but the last.
class WindowClient {
public:
    // True: handled, the layer does nothing of its own.
    virtual bool OnMessage(Message& message) = 0;

protected:
    ~WindowClient() = default;
};

}  // namespace platform
