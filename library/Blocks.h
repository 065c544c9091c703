#pragma once

#include "Recipe.h"

// What several instruments are made of.

Signal AddKey(Part& instrument);   // its pitch
Signal AddGate(Part& instrument);  // 1 while the key is down, however hard it was hit

// An envelope with its four faders and its shape, in a section of its own.
struct Shape {
    double attack, decay, sustain, release;
};
Signal AddAmplifier(Part& instrument, TPoint place, Signal gate, const Shape& shape);
Signal AddSweep(Part& instrument, TPoint place, Signal gate, const Shape& shape);

// What the wheels and a slow wave add to the pitch and to the cutoff, in semitones. Four columns wide.
struct Vibrato {
    Signal pitch, cutoff;
};
Vibrato AddVibrato(Part& instrument, TPoint place, double rate, double pitch, const char* last = "Filter");

// For filters that take their cutoff both as a pitch, which their graph shows, and as a frequency on top of it, which
// may move as fast as sound.
struct Cutoff {
    Signal rest, moving;
};
Cutoff MoveCutoff(Part& part, Signal rest, Signal semitones);

// The level of a note: softer when the key is hit gently.
Signal AddTouch(Part& part, double column, double decibels);
// For what may still ring from the note before. An attack begins at that one's level, so this takes only just long
// enough for no click.
Signal SmoothTouch(Part& part, Signal touch);

struct Stereo {
    Stereo(Signal left, Signal right) : left(left.As("L", "The left side.")), right(right.As("R", "The right side.")) {}
    Signal left, right;
};

// The section that places each voice, and the voices added up behind it. "Volume" stands in the section's third column.
Part AddOutputSection(Part& instrument, TPoint place);
Stereo AddVoices(Part& instrument, Part& output, Stereo voice, double decibels);

// Chorus, echo and reverb for all voices at once, in a section seven columns wide.
struct Effects {
    double chorus, chorusRate;
    double echo, echoMilliseconds;
    double reverb, reverbLength;
    bool isLast = true;  // else the limit belongs behind what follows
};
Stereo AddEffects(Part& instrument, TPoint place, Stereo sound, const Effects& effects);

// Its three parts. Their knobs begin at the column: the echo has three, the others two.
Stereo AddChorus(Part part, Stereo sound, double column, double depth, double speed);
Stereo AddEcho(Part part, Stereo sound, double column, double level, double milliseconds);
Stereo AddReverb(Part part, Stereo sound, double column, double level, double seconds);

// Many keys at full force, or a knob at its end, would otherwise be cut off at the loudspeakers.
Signal AddLimit(Part& section, Signal sound);
Stereo AddLimit(Part& section, Stereo sound);

// The wave, standing still. Its two knobs stand below a screen of three columns, and left of a wider one.
void AddScope(Part& instrument, TPoint place, Signal sound, TPoint size);

// How to play, a lamp for the keys and a meter for each side: three columns wide, and so many pixels high inside.
void AddPlaySection(Part& instrument, TPoint place, Stereo sound, int32_t height, const char* advice);
