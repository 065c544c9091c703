#include "uia/display/sdl/XServer.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xlib.h>
#include <poll.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "uia/display/InputEvent.h"

namespace platform::xserver {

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
        std::_Exit(EXIT_FAILURE);
    });
}

int32_t GetDotsPerInch() {
    ::Display* const connection = IsInUse() ? XOpenDisplay(nullptr) : nullptr;
    if (!connection) return 0;
    const char* const value = XGetDefault(connection, "Xft", "dpi");
    const int32_t dots = value ? std::atoi(value) : 0;
    XCloseDisplay(connection);
    return dots;
}

static ::Display* GetConnection(SDL_Window* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    return window && IsInUse() && SDL_GetWindowWMInfo(window, &info) ? info.info.x11.display : nullptr;
}

void AskForPointer(SDL_Window* window, int& x, int& y, uint32_t& modifiers) {
    ::Display* const connection = GetConnection(window);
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

std::bitset<256> AskForKeys(SDL_Window* window) {
    std::bitset<256> keys;
    char down[32] = {};
    if (::Display* const connection = GetConnection(window)) XQueryKeymap(connection, down);
    for (size_t code = 0; code < keys.size(); ++code) keys[code] = down[code / 8] >> code % 8 & 1;
    return keys;
}

void Wait(SDL_Window* window, int32_t milliseconds) {
    constexpr int32_t kBlindWait = 2;
    ::Display* const connection = GetConnection(window);
    if (!connection) {
        poll(nullptr, 0, std::min(milliseconds, kBlindWait));
    } else if (XPending(connection) == 0) {
        pollfd news = {ConnectionNumber(connection), POLLIN, 0};
        poll(&news, 1, milliseconds);
    }
}

}  // namespace platform::xserver
