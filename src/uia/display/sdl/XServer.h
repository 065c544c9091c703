#pragma once
#include <cstdint>

struct SDL_Window;

// What SDL doesn't do for us on an X server. On other desktops these do without.
namespace platform::xserver {

// Xlib's own answer to an error is to call exit in the middle of whatever the program does. From now on a refused
// request is passed over, and a lost connection ends the process on the spot.
void CatchErrors();

int32_t GetDotsPerInch();  // that the user has set for text; 0 when there is none

uint32_t GetModifiers(SDL_Window* window);  // InputModifier; also while another program has the keyboard

// Returns when the window's connection may have news, a signal came, or the time is over; without a connection soon.
void Wait(SDL_Window* window, int32_t milliseconds);

}  // namespace platform::xserver
