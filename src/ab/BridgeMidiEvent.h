#pragma once
#include <cstdint>

namespace ZA::AB {

// MIDI as it reaches the engine and leaves it.
struct BridgeMidiEvent {
    enum Kind : int32_t { kAny = 0, kShort = 1, kSysex = 2 };

    int32_t length = 4;  // bytes; a short message has four, its last ones zero
    union {
        uint8_t bytes[4] = {};  // status and data
        const uint8_t* sysex;   // for a length above 4
    };
    int32_t port = 0;
    int32_t time = 0;  // milliseconds
    int32_t kind = kAny;
    int32_t offset = 0;  // in the engine's block
};

}  // namespace ZA::AB
