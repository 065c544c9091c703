#pragma once

#include "Recipe.h"

// What several instruments are made of.

// An envelope with its four faders and its shape, in a part of its own.
Signal AddEnvelope(Part part, Signal gate, double attack, double decay, double sustain, double release);

// What the wheels and a slow wave add to the pitch and to the cutoff, in semitones. Four columns wide.
struct Vibrato {
    Signal pitch, cutoff;
};
Vibrato AddVibrato(Part part, double rate, double pitch, const char* last = "Filter");

// For filters that take their cutoff both as a pitch, which their graph shows, and as a frequency on top of it, which
// may move as fast as sound.
struct Cutoff {
    Signal rest, moving;
};
Cutoff MoveCutoff(Part& part, Signal rest, Signal semitones);

// Softer when the key is hit gently.
Signal AddTouch(Part& part, double column, double decibels);

// The two sides of all voices together.
struct Stereo {
    Signal left, right;
};
Stereo AddOutput(Part& part, Signal left, Signal right, double decibels);  // Volume, in the third column

// Effects for all voices at once. Each adds its knobs to the first row of the part, from a column on.
Stereo AddChorus(Part& part, Stereo sound, double column, double depth, double rate = 0.6);  // Chorus, Rate
Stereo AddEcho(Part& part, Stereo sound, double column, double level, double milliseconds);  // Echo, Time, Repeats
Stereo AddReverb(Part& part, Stereo sound, double column, double level, double length);      // Reverb, Length
