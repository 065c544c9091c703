/*
 * Asks the X server directly for what SDL doesn't tell, mostly over SDL's own connection. The
 * functions that query the server check first that SDL runs on X, and otherwise do nothing or give
 * a neutral answer. FindOrigin instead relies on being handed an X event, and it remembers held
 * keys from one call to the next.
 */
#include "uia/display/sdl/XServer.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <poll.h>

#include <algorithm>
#include <bitset>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "uia/display/InputEvent.h"

namespace platform::xserver {

// SDL's video must be running, since there is no driver name to compare before that.
static bool IsInUse() { return std::string_view(SDL_GetCurrentVideoDriver()) == "x11"; }

void CatchErrors() {
    if (!IsInUse()) return;
    XSetErrorHandler([](::Display*, XErrorEvent* error) {
        std::fprintf(stderr, "The X server refused request %d with error %d.\n", error->request_code,
                     error->error_code);
        return 0;
    });
    XSetIOErrorHandler([](::Display*) -> int {
        std::fputs("The connection to the X server is lost.\n", stderr);
        // Xlib would call exit if this handler returned. _Exit runs no destructors or exit
        // handlers, which might still use the lost connection.
        std::_Exit(EXIT_FAILURE);
    });
}

int32_t GetDotsPerInch() {
    ::Display* const connection = IsInUse() ? XOpenDisplay(nullptr) : nullptr;
    if (!connection) return 0;
    const char* const value = XGetDefault(connection, "Xft", "dpi");
    // The text belongs to the connection, so it is read before closing. One that doesn't start
    // with a number gives 0, like a missing one.
    const int32_t dots = value ? std::atoi(value) : 0;
    XCloseDisplay(connection);
    return dots;
}

// Without a display there when it is on no X server.
static auto FindOnServer(SDL_Window* window) {
    SDL_SysWMinfo info = {};
    // SDL refuses to fill in the structure unless the caller states its version.
    SDL_VERSION(&info.version);
    if (!window || !IsInUse() || !SDL_GetWindowWMInfo(window, &info)) info.info.x11.display = nullptr;
    return info.info.x11;
}

void AskForPointer(SDL_Window* window, int& x, int& y, uint32_t& modifiers) {
    ::Display* const connection = FindOnServer(window).display;
    if (!connection) return;
    Window root, child;
    int childX, childY;
    unsigned int state = 0;
    XQueryPointer(connection, DefaultRootWindow(connection), &root, &child, &x, &y, &childX, &childY, &state);
    modifiers = 0;
    if (state & ShiftMask) modifiers |= kShiftDown;
    if (state & ControlMask) modifiers |= kCtrlDown;
    if (state & Mod1Mask) modifiers |= kAltDown;
}

bool IsMaximized(SDL_Window* window) {
    const auto server = FindOnServer(window);
    if (!server.display) return false;
    const auto getAtom = [&](const char* text) { return XInternAtom(server.display, text, False); };
    Atom type;
    int format;
    unsigned long count = 0, rest;
    unsigned char* states = nullptr;
    // Reads up to 64 atoms. Xlib hands out 32-bit items as longs, which is why the result can be
    // read as an array of Atom. Without the property count is 0 and nothing is found.
    XGetWindowProperty(server.display, server.window, getAtom("_NET_WM_STATE"), 0, 64, False, XA_ATOM, &type, &format,
                       &count, &rest, &states);
    const auto* const first = reinterpret_cast<const Atom*>(states);
    const auto has = [&](const char* text) { return std::count(first, first + count, getAtom(text)) > 0; };
    // A window that fills the screen in one direction only doesn't count.
    const bool isMaximized = has("_NET_WM_STATE_MAXIMIZED_VERT") && has("_NET_WM_STATE_MAXIMIZED_HORZ");
    if (states) XFree(states);
    return isMaximized;
}

static uint32_t GetAge(Time time) {
    using namespace std::chrono;
    constexpr uint32_t kLongest = 60000;          // what another program sends has no time
    if (*XDisplayName(nullptr) != ':') return 0;  // a server on another machine has a clock of its own
    const auto now = duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
    // The server's time has 32 bits and wraps; unsigned subtraction bears that: 5 minus 4294967290
    // gives 11 milliseconds. A time slightly in the future gives a huge age and so 0 below.
    const uint32_t age = uint32_t(now) - uint32_t(time);
    return age < kLongest ? age : 0;
}

Origin FindOrigin(const SDL_SysWMmsg& message) {
    // One bit for each key code. A keymap sets them anew and a release clears one, so these events
    // must all pass through here; a press only reads its bit.
    static std::bitset<256> heldOver;
    const XEvent& news = message.msg.x11.event;
    switch (news.type) {
        case MotionNotify: return {GetAge(news.xmotion.time)};
        case ButtonPress:
        case ButtonRelease: return {GetAge(news.xbutton.time)};
        case KeyPress: return {0, heldOver[news.xkey.keycode], news.xkey.keycode == 0};
        case KeyRelease: heldOver.reset(news.xkey.keycode); break;
        case KeymapNotify:
            for (size_t code = 0; code < heldOver.size(); ++code)
                heldOver[code] = news.xkeymap.key_vector[code / 8] >> code % 8 & 1;
            break;
    }
    return {};
}

void Wait(SDL_Window* window, int32_t milliseconds) {
    constexpr int32_t kBlindWait = 2;
    ::Display* const connection = FindOnServer(window).display;
    if (!connection) {
        poll(nullptr, 0, std::min(milliseconds, kBlindWait));
    } else if (XPending(connection) == 0) {
        pollfd news = {ConnectionNumber(connection), POLLIN, 0};
        poll(&news, 1, milliseconds);
    }
}

}  // namespace platform::xserver
