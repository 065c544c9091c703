/*
 * Builds the instrument Poly Lead and its presets. One pitch, made of key, vibrato and drift,
 * feeds two oscillators that each make four waves and pass one; both, a low sine and noise are
 * mixed and driven into a four-pole filter, of which Type picks an output. Output applies the
 * amplifier's envelope and touch and places the voice by its key, then the voices are added up and
 * the effects follow. The scope gets the sound before the effects, recipe.Play gets it after them.
 * Lists and Selectors are tied by number alone, so their orders must agree.
 */
#include <string>

#include "Blocks.h"
#include "Recipes.h"

// Two oscillators, a filter, two envelopes: what a new document starts with.

// Closer than elsewhere, so that a screen of 720 lines shows the whole panel.
static constexpr double kCloseRow = 68.25 / 88;

// All four waves are built, and shape only moves the Selector, so the wave can be changed by a
// panel list or a preset without building anything anew. The waves get a fixed level of 1; the
// Level knob is applied once, after the choice.
static Signal AddWaves(Part& part, Signal shape, Signal pitch, Signal width) {
    const Signal saw = part.Add(ModuleType::kSawtooth, {pitch, 1}),
                 pulse = part.Add(ModuleType::kPulse, {pitch, 1, width});
    const Signal triangle = part.Add(ModuleType::kTriangle, {pitch, 1}), sine = part.Add(ModuleType::kSine, {pitch, 1});
    // The inputs after the first must stand in the order of the list in AddOscillator: 0 sawtooth,
    // 1 pulse, 2 triangle, 3 sine. The number goes through Smooth, so that a change of wave is no
    // hard jump.
    return part.Add(ModuleType::kSelector, {part.Smooth(shape, 10, Part::kOneVoice), saw, pulse, triangle, sine});
}

// The number, 1 or 2, sets the row, ends the names of the knobs and labels the result. shape,
// detune and level are only where the knobs start; the panel and the presets can change them.
static Signal AddOscillator(Part& section, int32_t number, int32_t shape, double detune, double level, Signal pitch) {
    // Oscillator 1 lies in row 0 and oscillator 2 in row 0.776 (68.25 / 88). MakePolyLead puts
    // Drift, Sub and Noise in row 1.551, below both.
    const double row = (number - 1) * kCloseRow;
    // The inner brackets make a std::string first; without them two C strings would be added,
    // which does not compile. "Wave" and 1 give "Wave 1", the name that the presets use.
    const auto name = [&](const char* text) { return text + (" " + std::to_string(number)); };
    Part part = section.AddGroup(name("Oscillator").c_str(), "Four waves at one pitch; the Selector lets one through.");
    const Signal wave =
        part.List(name("Wave").c_str(), {0, row}, {{"Sawtooth", 0}, {"Pulse", 1}, {"Triangle", 2}, {"Sine", 3}}, shape,
                  "The wave of this oscillator.");
    const Signal octave =
        part.Knob(name("Octave").c_str(), {2, row}, {-3, 3, 1, 0}, "Moves the oscillator by octaves.");
    const Signal semitone =
        part.Knob(name("Semi").c_str(), {3, row}, {-12, 12, 1, 0}, "Moves the oscillator by semitones.");
    const Signal fine = part.Knob(name("Fine").c_str(), {4, row}, {-0.5, 0.5, 0.01, detune},
                                  "Moves the oscillator by parts of a semitone. A little makes two oscillators beat.");
    const Signal width = part.Knob(name("Width").c_str(), {5, row}, {0, 0.95, 0.01, 0},
                                   "Width of the pulse: 0 is a square, more sounds thinner.");
    const Signal volume = part.SmoothKnob(name("Level").c_str(), {6, row}, {0, 1, 0.01, level},
                                          "How loud this oscillator is: 0 is off, 0.5 is 6 decibels below 1.");
    // Octaves turn into 12 semitones each, the rest is in semitones already: pitch 60 with Octave
    // at 1 and Fine at -0.05 gives 71.95.
    const Signal tuned = part.Sum({pitch, part.Product({octave, 12}), semitone, fine});
    return part.Product({AddWaves(part, wave, tuned, width), volume})
        .As(number == 1 ? "1" : "2", "The wave of an oscillator.");
}

void MakePolyLead(Recipe& recipe) {
    Part lead = recipe.AddInstrument("Poly Lead", 8, "Two oscillators, a filter and two envelopes, for eight voices.");
    lead.AddNote(
        "The pitch of a key (P) makes the wave in Oscillators. The Filter colours it. The gate (G) opens the envelope "
        "of the Amplifier, and Output multiplies the wave by it. Each voice does all this by itself; the two } add the "
        "voices up, and only then may the sound leave the instrument.");
    Part oscillators = lead.AddSection("Oscillators", {0, 0}, "Make the wave from the pitch.");
    Part filter = lead.AddSection("Filter", {456, 0}, "Colours the wave: takes highs or lows away.");
    const Signal key = AddKey(lead), gate = AddGate(lead);
    const Signal loudness = AddAmplifier(lead, {0, 244}, gate, {10, 60, 0.7, 46});
    const Signal sweep = AddSweep(lead, {456, 244}, gate, {8, 54, 0.3, 50});
    const Vibrato vibrato = AddVibrato(lead, {0, 404}, 5.4, 0.04);
    Part output = AddOutputSection(lead, {712, 404});

    const Signal drift =
        oscillators.Knob("Drift", {4, 2 * kCloseRow}, {0, 0.5, 0.01, 0.04},
                         "Lets every voice wander a little, like an old synthesizer that is warming up. In semitones.");
    // Drift goes in before the pitch splits up, so both oscillators wander together and the
    // distance between them stays what Octave, Semi and Fine make it.
    const Signal pitch = oscillators.Sum({key, vibrato.pitch, oscillators.Add(ModuleType::kSlowRandom, {0.7, drift})})
                             .As("P", "The pitch, in semitones.");
    // With Fine at 0.05 and -0.05 the two start 0.1 semitones apart, which near 440 Hz makes about
    // 2.5 beats a second. The first starts as a sawtooth, the second as a pulse.
    const Signal first = AddOscillator(oscillators, 1, 0, 0.05, 0.8, pitch),
                 second = AddOscillator(oscillators, 2, 1, -0.05, 0.6, pitch);
    Part mix = oscillators.AddGroup("Mix", "Adds both oscillators, a low sine and noise.");
    // Noise and Sub start at 0 and stay silent until a knob or preset raises them. They are made
    // on the group Mix, yet the presets call them Oscillators/Noise and Oscillators/Sub: a group
    // is no part of the address.
    const Signal noise = mix.SmoothKnob("Noise", {6, 2 * kCloseRow}, {0, 1, 0.01, 0},
                                        "Adds noise, for breath and wind: 1 is the level of an oscillator.");
    const Signal sub = mix.SmoothKnob("Sub", {5, 2 * kCloseRow}, {0, 1, 0.01, 0},
                                      "Adds a sine one octave below: 1 is the level of an oscillator.");
    // Taken from the common pitch, not from a tuned oscillator, so Octave, Semi and Fine leave it
    // alone: a pitch of 60 gives 48.
    const Signal low = mix.Add(ModuleType::kSine, {mix.Sum({pitch, -12}), sub});
    // Nothing scales this sum down, so more Sub or Noise also pushes harder into the saturator of
    // the filter section.
    const Signal sound = mix.Sum({first, second, low, mix.Add(ModuleType::kNoise, {noise})}).As("Out", "The raw wave.");

    const Signal type = filter.List("Type", {0, 2 * kCloseRow},
                                    {{"Low-pass 24", 0}, {"Low-pass 12", 1}, {"Band-pass", 2}, {"High-pass", 3}}, 0,
                                    "What the filter lets through.");
    const Signal cutoff = filter.Knob("Cutoff", {2, 2 * kCloseRow}, {20, 130, 0.5, 74},
                                      "Where the filter begins to work, as a pitch: 60 is middle C.");
    const Signal resonance =
        filter.SmoothEvents(filter.Knob("Resonance", {3, 2 * kCloseRow}, {0, 0.98, 0.01, 0.35},
                                        "Stresses what lies at the cutoff: 0 not at all, near 1 it rings."),
                            50);
    const Signal range =
        filter.SmoothKnob("Sweep", {4, 2 * kCloseRow}, {-60, 60, 1, 34},
                          "How far the envelope beside the amplifier's moves the cutoff, in semitones.");
    const Signal follow = filter.Knob("Keyboard", {5, 2 * kCloseRow}, {0, 1, 0.01, 0.4},
                                      "How far the cutoff follows the keys: at 1 by a semitone for each.");
    // Set in decibels, but multiplied with the sound below, so the signal is a factor: 3 decibels
    // are about 1.41, and 0 leaves the sound as it is.
    const Signal drive = filter.GainKnob("Drive", {6, 2 * kCloseRow}, {0, 24, 0.5, 3},
                                         "Pushes the sound into the filter until it growls, in decibels.");
    // Keys count from middle C. With Cutoff at 74 and Keyboard at 0.4, key 72 gives 74 + 0.4 * 12
    // = 78.8 and key 48 gives 69.2; at key 60 the Keyboard knob changes nothing.
    const Signal rest = filter.Sum({cutoff, filter.Product({follow, filter.Sum({key, -60})}), vibrato.cutoff});
    const Cutoff moved = MoveCutoff(filter, rest, filter.Product({sweep, range}));
    // Stands before the filter, so the overtones that the drive adds are filtered too.
    const Signal driven = filter.Add(ModuleType::kSaturator, {filter.Product({sound, drive})});
    const Signal filtered = filter.Add(ModuleType::kFourPoleFM, {moved.rest, moved.moving, resonance, driven});
    filter.Graph(filtered, "Low-pass response", {0, 0}, {424, 93});
    // Follows the order of the list Type, not that of the filter's outputs: 0 takes output 5, 1
    // takes 2, 2 takes 1 and 3 takes 0. A new entry in the list needs its input at the same place
    // here.
    const Signal chosen = filter
                              .Add(ModuleType::kSelector, {filter.Smooth(type, 10, Part::kOneVoice), filtered[5],
                                                           filtered[2], filtered[1], filtered[0]})
                              .As("Out", "The filtered wave.");

    const Signal spread = output.SmoothEvents(
        output.Knob("Spread", {1, 0}, {0, 1, 0.01, 0.3}, "Spreads the keys from left to right: at 1 over six octaves."),
        50);
    // 36 semitones are the three octaves on either side of middle C. With Spread at 1, key 96
    // gives 1 and key 24 gives -1; at the starting 0.3, key 72 gives 0.1. The 36.0 matters: in
    // whole numbers 1 / 36 is 0, which would put all keys in the middle.
    const Signal place = output.Product({spread, output.Sum({key, -60}), 1 / 36.0});
    // Envelope and touch are multiplied in before the mixer, so one product serves both sides and
    // place only spreads it.
    const Signal voice =
        output.Add(ModuleType::kStereoMixer,
                   {0, place, output.Product({chosen, loudness, SmoothTouch(output, AddTouch(output, 0, 16))})});
    const Stereo dry = AddVoices(lead, output, {voice, voice[1]}, -20.5);
    // Works on the sum of the voices, so they share one set of effects instead of having one each.
    const Stereo wet = AddEffects(
        lead, {260, 404}, dry,
        {.chorus = 0.35, .chorusRate = 0.6, .echo = 0.2, .echoMilliseconds = 375, .reverb = 0.15, .reverbLength = 0.6});
    recipe.Play(wet.left, wet.right);
    AddScope(lead, {912, 0}, dry.left, {168, 93});
    AddPlaySection(lead, {912, 244}, wet, 222,
                   "Q is middle C, Z an octave lower. The rows above them are the black keys.\r\n\r\n"
                   "Drag a knob up or down. After Ctrl+I each one says what it does when you point at it.\r\n\r\nMore "
                   "sounds are in the list beside the instrument's name.");

    // Entries of a list are stored by number: Wave 1 at 1 is the pulse, Type at 2 the band-pass. A
    // new order in either list would therefore change these sounds. In Wind in Wires, Cutoff 60
    // and Keyboard 1 give 60 + (key - 60), the key itself, so the band-pass, with its resonance at
    // 0.95, picks the played note out of the noise. In Zipper, Semi 2 at 7 sets the second
    // oscillator a fifth higher.
    recipe.AddPresets(lead, {
                                {"First Light", {}},
                                {"Glass Horn",
                                 {{"Oscillators/Wave 1", 1},
                                  {"Oscillators/Wave 2", 2},
                                  {"Oscillators/Octave 2", 1},
                                  {"Oscillators/Width 1", 0.4},
                                  {"Filter/Cutoff", 66},
                                  {"Filter/Resonance", 0.5},
                                  {"Filter/Sweep", 30},
                                  {"Sweep/Attack", 34},
                                  {"Amplifier/Attack", 24},
                                  {"Vibrato/Pitch", 0.1},
                                  {"Effects/Reverb", 0.3},
                                  {"Output/Volume", -21.5}}},
                                {"Brass Band",
                                 {{"Oscillators/Wave 2", 0},
                                  {"Oscillators/Fine 1", 0.08},
                                  {"Oscillators/Fine 2", -0.08},
                                  {"Filter/Cutoff", 60},
                                  {"Filter/Resonance", 0.1},
                                  {"Filter/Sweep", 44},
                                  {"Sweep/Attack", 36},
                                  {"Sweep/Sustain", 0.6},
                                  {"Amplifier/Attack", 26},
                                  {"Amplifier/Sustain", 0.9},
                                  {"Effects/Echo", 0},
                                  {"Output/Touch", 24},
                                  {"Output/Volume", -17}}},
                                {"Night Drive",
                                 {{"Oscillators/Wave 1", 1},
                                  {"Oscillators/Octave 2", -1},
                                  {"Oscillators/Width 1", 0.6},
                                  {"Oscillators/Width 2", 0.3},
                                  {"Filter/Cutoff", 70},
                                  {"Filter/Resonance", 0.6},
                                  {"Filter/Sweep", 40},
                                  {"Filter/Drive", 9},
                                  {"Sweep/Decay", 46},
                                  {"Sweep/Sustain", 0},
                                  {"Effects/Echo", 0.4},
                                  {"Output/Volume", -27}}},
                                {"Paper Organ",
                                 {{"Oscillators/Wave 1", 3},
                                  {"Oscillators/Wave 2", 3},
                                  {"Oscillators/Octave 2", 1},
                                  {"Oscillators/Sub", 0.6},
                                  {"Oscillators/Fine 1", 0},
                                  {"Oscillators/Fine 2", 0},
                                  {"Filter/Cutoff", 110},
                                  {"Filter/Resonance", 0},
                                  {"Filter/Sweep", 0},
                                  {"Amplifier/Attack", 6},
                                  {"Amplifier/Sustain", 1},
                                  {"Amplifier/Release", 30},
                                  {"Vibrato/Pitch", 0.08},
                                  {"Output/Touch", 0},
                                  {"Output/Volume", -27.5}}},
                                {"Soft Keys",
                                 {{"Oscillators/Wave 1", 2},
                                  {"Oscillators/Wave 2", 1},
                                  {"Oscillators/Octave 2", 1},
                                  {"Oscillators/Level 2", 0.25},
                                  {"Oscillators/Width 2", 0.7},
                                  {"Filter/Cutoff", 72},
                                  {"Filter/Sweep", 20},
                                  {"Filter/Resonance", 0.1},
                                  {"Amplifier/Sustain", 0.2},
                                  {"Amplifier/Decay", 66},
                                  {"Effects/Chorus", 0.6},
                                  {"Output/Touch", 26},
                                  {"Output/Volume", -16}}},
                                {"Wind in Wires",
                                 {{"Oscillators/Level 1", 0.2},
                                  {"Oscillators/Level 2", 0.2},
                                  {"Oscillators/Noise", 0.8},
                                  {"Filter/Type", 2},
                                  {"Filter/Cutoff", 60},
                                  {"Filter/Resonance", 0.95},
                                  {"Filter/Sweep", 0},
                                  {"Filter/Keyboard", 1},
                                  {"Filter/Drive", 0},
                                  {"Vibrato/Rate", 0.3},
                                  {"Vibrato/Filter", 5},
                                  {"Amplifier/Attack", 50},
                                  {"Amplifier/Release", 66},
                                  {"Effects/Reverb", 0.6},
                                  {"Effects/Length", 0.85},
                                  {"Output/Volume", -28}}},
                                {"Zipper",
                                 {{"Oscillators/Wave 2", 0},
                                  {"Oscillators/Semi 2", 7},
                                  {"Filter/Type", 1},
                                  {"Filter/Cutoff", 50},
                                  {"Filter/Resonance", 0.85},
                                  {"Filter/Sweep", 60},
                                  {"Sweep/Decay", 40},
                                  {"Sweep/Sustain", 0},
                                  {"Amplifier/Sustain", 0},
                                  {"Amplifier/Decay", 58},
                                  {"Effects/Echo", 0.45},
                                  {"Effects/Time", 250},
                                  {"Output/Volume", -22}}},
                            });
}
