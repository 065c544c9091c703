#pragma once

#include <cstdint>

// The kind of a MIDI message: the high half of its status byte, less 8.
enum MidiKind : int32_t {
    kMidiNoteOff,
    kMidiNoteOn,
    kMidiPolyPressure,
    kMidiController,
    kMidiProgramChange,
    kMidiChannelPressure,
    kMidiPitchBend,
    kMidiSystem,
};

// Controllers that end everything: all sound off, and all notes off.
constexpr bool IsPanic(int32_t controller) { return controller == 120 || controller == 123; }
