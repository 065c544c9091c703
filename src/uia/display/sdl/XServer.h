#pragma once
#include <cstdint>

struct SDL_SysWMmsg;
struct SDL_Window;

// What SDL doesn't do for us on an X server. On other desktops these do without.
namespace platform::xserver {

// Xlib's own answer to an error is to call exit in the middle of whatever the program does. From now on a refused
// request is passed over, and a lost connection ends the process on the spot.
void CatchErrors();

int32_t GetDotsPerInch();  // that the user has set for text; 0 when there is none

// Where the pointer is on the screen, and which keys are held (InputModifier), while another program has both. Leaves
// them alone where the server can't be asked.
void AskForPointer(SDL_Window* window, int& x, int& y, uint32_t& modifiers);

bool IsMaximized(SDL_Window* window);  // by the window manager

// What SDL leaves out of the event that it makes of the server's.
struct Origin {
    uint32_t age = 0;         // milliseconds since a hand has moved the pointer or a button
    bool isHeldOver = false;  // a key that was down when the keyboard or the pointer came, and hasn't been up since
    bool isComposed = false;  // no key, but the letter that an accent and the next one have made
};
Origin FindOrigin(const SDL_SysWMmsg& message);

// Returns when the window's connection may have news, a signal came, or the time is over; without a connection soon.
void Wait(SDL_Window* window, int32_t milliseconds);

}  // namespace platform::xserver
