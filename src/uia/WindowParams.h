#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "tools/TRect.h"
#include "uia/WindowStateRecord.h"

namespace ZA::UIA {

class MDIFrameWindow;
class WindowBase;

// What a window is created from. Flags tell which fields count.
struct WindowParams {
    enum Flag : uint32_t {
        kSize = 0x01,
        kPosition = 0x02,
        kClientSize = 0x04,      // the size is that of the client area
        kClientPosition = 0x08,  // the position is that of the client area
        kTitle = 0x10,
        kBackground = 0x20,
        kParent = 0x40,
        kStoredPlace = 0x80,  // it may be from another screen: the window is brought into reach
    };
    enum Option : uint32_t {
        kFixedSize = 0x01,
        kResizable = 0x02,
        kTool = 0x04,  // MDI child: isn't maximised with the documents
        kNoTitleBar = 0x08,
        kSystemMenu = 0x10,  // dialogs: with a close box
        kNoSystemMenu = 0x20,
        kBorderless = 0x80,
        kTopmost = 0x100,
        kPassive = 0x200,        // never activated
        kZoomItem = 0x20000,     // "Zoom Window" in the system menu
        kToolbarItem = 0x40000,  // "Show Toolbar" in the system menu
    };

    uint32_t flags = kBackground;
    uint32_t options = 0;
    TRect rect;
    std::string title;
    uint32_t background = 0;  // 0x00BBGGRR; 0 is the look's own ground
    WindowBase* parent = nullptr;
    int32_t firstChildId = 1;              // MDI frame: command of the first document window in the window menu
    int32_t windowMenuPosition = -2;       // in the menu bar; negative counts from the end
    std::optional<MDIFrameWindow*> frame;  // MDI child: its frame. Not set: the parent, or the main window

    void SetTitle(const char* text) {
        title = text;
        flags |= kTitle;
    }
    void ApplyState(const WindowStateRecord& stored);  // whatever its numbers are
};

}  // namespace ZA::UIA
