#pragma once

#include <cstdint>

// The input ports of the program itself. An instrument hears them whichever device it has chosen; the ports of devices
// count from 0, with the keyboard's number above the lowest byte.
inline constexpr int32_t kOwnMidiPort = -1;   // the computer's keys
inline constexpr int32_t kMidiFilePort = -2;  // the MIDI file player
inline constexpr int32_t kNoMidiPort = -3;    // connections between instruments, and OSC
