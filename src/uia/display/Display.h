#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "uia/Picture.h"
#include "uia/display/Cursor.h"
#include "uia/display/InputEvent.h"

namespace platform {

enum class WindowState : int32_t { kNormal, kMinimized, kMaximized };

// A window of the desktop: a block of pixels and little else. Everything inside is drawn by the layer above.
class NativeWindow {
public:
    enum Style : uint32_t {
        kFramed = 1,  // the desktop draws title bar and borders around the pixels
        kResizable = 2,
        kMenu = 4,  // above everything, never has the focus
        kTool = 8,  // not in the task bar
        kTopmost = 16,
    };

    virtual ~NativeWindow() = default;

    virtual void Show(bool visible) = 0;
    virtual void SetRect(const TRect& rect) = 0;  // of the pixels, on the screen
    virtual TRect GetRect() const = 0;
    virtual void SetState(WindowState state) = 0;
    virtual void SetTitle(const std::string& title) = 0;  // Windows-1252
    virtual void SetIcon(const ZA::UIA::Picture& icon) = 0;
    virtual void SetMinimumSize(int32_t width, int32_t height) = 0;
    virtual void Activate() = 0;  // to the top, with the keyboard

    // The pixels to draw into; then what of them is to be shown. They are lost when the size changes.
    virtual ZA::UIA::Picture& GetCanvas() = 0;
    virtual void Present(const std::vector<TRect>& changed) = 0;
};

// What the layer needs from the desktop it runs on.
class Display {
public:
    virtual ~Display() = default;

    // rect is that of the pixels; an empty position lets the desktop choose.
    virtual std::unique_ptr<NativeWindow> MakeWindow(uint32_t style, const TRect& rect, bool placed,
                                                     NativeWindow* owner) = 0;

    // Waits up to this many milliseconds (-1: for ever). False when nothing came.
    virtual bool NextEvent(InputEvent& event, int32_t timeout) = 0;
    virtual void OnEndRefused() {}  // the system told the program to end, and the user stays: the next time counts anew
    virtual uint32_t GetTime() = 0;                      // milliseconds
    virtual void SetTakesText(bool /*takes*/) {}         // else keys are notes and commands
    virtual bool PlacesWindows() const { return true; }  // else the desktop puts them where it likes

    virtual std::vector<TRect> GetWorkAreas() = 0;  // of all monitors, without the desktop's bars
    TRect GetWorkArea();                            // of the monitor with the pointer
    TRect GetWorkAreaNear(TPoint point);
    TRect GetWorkAreaUnder(const TRect& window);  // with the middle of its title bar
    virtual bool GetPointer(TPoint& point) = 0;   // as it is now
    virtual uint32_t GetButtons() = 0;            // PointerButton bits
    virtual uint32_t GetModifiers() = 0;          // InputModifier bits
    virtual void SetCursor(const Cursor* cursor) = 0;
    virtual void ForgetCursor(const Cursor* cursor) = 0;
    virtual void CapturePointer(NativeWindow* window) = 0;  // its events also come from outside; null ends it

    // Blocks by format name. "text" is UTF-8 and shared with every program, the others with copies of this one.
    virtual bool SetClipboard(const std::string& format, const std::string& data) = 0;
    virtual bool GetClipboard(const std::string& format, std::string& data) = 0;
    virtual bool HasClipboard(const std::string& format) = 0;

    virtual bool OpenExternally(
        const std::string& target) = 0;  // with the desktop's program for it; native path or link

    // A dialog answered without being shown, as scripts do. False: show it.
    virtual bool AnswerDialog(struct DialogRequest& /*request*/) { return false; }
};

// What a dialog of the layer asks, and the answer.
struct DialogRequest {
    enum Kind : int32_t { kMessage, kOpenFile, kSaveFile, kFolder, kColour, kMenu };
    Kind kind;
    std::string title;
    std::string text;                  // a message; a path that is proposed
    std::vector<std::string> choices;  // the kinds of file; the entries of a menu
    int32_t number = 0;                // default button or filter; the answer: button, filter, chosen command
    uint32_t colour = 0;
    bool confirmed = false;
};

}  // namespace platform
