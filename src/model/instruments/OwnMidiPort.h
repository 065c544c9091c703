#pragma once

#include <cstdint>

// The input port of the computer's keys and of the MIDI file player. An instrument hears them whichever device it has
// chosen; the ports of devices count from 0.
inline constexpr int32_t kOwnMidiPort = -1;
