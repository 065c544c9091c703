#pragma once
#include <cstdint>

namespace ZA::AB {

// Where the external MIDI clock is. Quarter notes are counted from the song's start.
struct TransportTimeInfo {
    enum Flags : int32_t { kChanged = 1, kPlaying = 2, kHasPosition = 0x200, kHasTempo = 0x400 };

    double samplePosition = 0;
    double sampleRate = 44100;
    double nanoseconds = 0;
    double quarterNotes = 0;
    double tempo = 120;
    double barStart = 0;
    double cycleStart = 0;
    double cycleEnd = 0;
    int32_t numerator = 4;
    int32_t denominator = 4;
    int32_t smpteOffset = 0;
    int32_t smpteRate = 0;
    int32_t samplesToNextClock = 0;
    int32_t flags = 0;  // 0 while no clock is followed
};

}  // namespace ZA::AB
