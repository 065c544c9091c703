#pragma once

#include <cstdint>

// What a sound file says about playing its sample on a keyboard.
struct SampleLoop {
    bool loopOn = false;
    bool loopAlternate = false;  // forward and backward
    bool loopInRelease = true;   // goes on after the key is released; no file format stores it
    int32_t loopStart = 0;
    int32_t loopEnd = 0;  // behind the last frame
    int32_t baseNote = 60;
    bool operator==(const SampleLoop&) const = default;
};
