#pragma once

#include <cstdint>

// A short MIDI message with the port that it came from or goes to.
struct MidiRecord {
    uint8_t status = 0, data1 = 0, data2 = 0;
    int32_t port = 0;
};
