/*
 * Builds an instrument that sounds struck or plucked: two tones, each a sine moved in frequency by
 * a second one, plus a short burst of noise. The gate starts three envelopes, for loudness,
 * brightness and noise. Both tones build on the same pitch and the same `edge`, so one stroke
 * dulls them together. Their sum is multiplied by the loudness, and the noise joins behind that
 * product with its own envelope. Up to AddVoices the sound is made for each voice; the effects
 * then work on the sum, and the presets set knobs by section and label.
 */
#include "Blocks.h"
#include "Recipes.h"

namespace {

// A sine whose frequency another sine moves: the higher the brightness, the more partials.
struct Tone {
    // `name` titles the group, the others label its knobs. The labels carry the number of the tone
    // because both tones put their knobs in one section, and presets find them as "Tones/Ratio 1".
    const char *name, *ratio, *brightness, *level;
    double ratioValue, brightnessValue, levelValue;
};

// The second sine runs at pitch -100, nearly 0 Hz, so its speed comes from `frequency` alone. Its
// swing is `frequency` times brightness, in hertz, which keeps the mix of partials alike at low
// and high pitches. At pitch 69, ratio 3.5 and brightness 1.6 it runs at 1540 Hz and moves the
// first sine by up to 2464 Hz while `edge` is 1; at `edge` 0 a pure sine is left.
Signal AddTone(Part& tones, const Tone& tone, double row, Signal pitch, Signal edge) {
    Part part = tones.AddGroup(tone.name, "A sine whose frequency another sine moves.");
    pitch = pitch.As("P", "The pitch, in semitones.");
    const Signal ratio = part.Knob(
        tone.ratio, {0, row}, {0.25, 12, 0.01, tone.ratioValue},
        "The second sine's frequency as a multiple of the first. Whole numbers ring like strings, others like metal.");
    const Signal brightness =
        part.Knob(tone.brightness, {1, row}, {0, 8, 0.05, tone.brightnessValue},
                  "How many partials the stroke has: 0 is a pure sine, each 1 adds about one more on either side.");
    const Signal frequency = part.Product({part.Add(ModuleType::kPitchToFrequency, {pitch}), ratio});
    const Signal second = part.Add(ModuleType::kSineFM, {-100, frequency, part.Product({frequency, brightness, edge})});
    const Signal level = part.SmoothKnob(tone.level, {2, row}, {0, 1, 0.01, tone.levelValue},
                                         "How loud this tone is, from 0 (off) to 1 (full).");
    return part.Product({part.Add(ModuleType::kSineFM, {pitch, second, 1}), level}).As("Out", "The tone.");
}

}  // namespace

// Struck metal and plucked strings.
void MakeBell(Recipe& recipe) {
    Part bell = recipe.AddInstrument("Struck Glass", 12, "Two pairs of sines that ring like glass, wood or metal.",
                                     {0xFFB5B3C0, 0xFFA08CF4, 0xFF352E50});
    bell.AddNote(
        "The gate (G) starts the envelopes of the Stroke. One of them tells the Tones how bright they are: they make "
        "the wave from the pitch (P). Output multiplies it by the other. Each voice does all this by itself; the two } "
        "add the voices up, and only then may the sound leave the instrument.");
    Part tones = bell.AddSection("Tones", {0, 0}, "Two sines, each moved in frequency by another.");
    Part stroke = bell.AddSection("Stroke", {264, 0}, "How the sound begins and rings out.");
    const Vibrato vibrato = AddVibrato(bell, {0, 200}, 5, 0, "Bright");
    Part output = AddOutputSection(bell, {712, 200});

    const Signal key = AddKey(bell), gate = AddGate(bell);
    // An octave above key 60 takes 3 from both decay times, an octave below adds 3. With Ring at
    // 66, about 2 seconds, key 84 gets 66 - 6 = 60, one second.
    const Signal follow = bell.Product({bell.Sum({key, -60}), -0.25}).As("Key", "High notes end sooner by this much.");

    const Signal ring =
        stroke.Knob("Ring", {0, 0}, {20, 80, 1, 66}, "How long the sound rings: 40 is 100 ms, 60 a second.");
    const Signal shine =
        stroke.Knob("Shine", {1, 0}, {10, 80, 1, 50}, "How long it stays bright: 40 is 100 ms, 60 a second.");
    const Signal damp = stroke.Knob("Damp", {2, 0}, {10, 80, 1, 60},
                                    "How long it rings on when the key is up: 40 is 100 ms, 60 a second.");
    const Signal click =
        stroke.Knob("Click", {0, 1}, {0, 1, 0.01, 0.25}, "The noise of the hammer: 1 is the level of a tone.");
    const Signal colour = stroke.Knob("Hammer", {1, 1}, {40, 125, 1, 100},
                                      "From felt to steel: where its noise ends, as a pitch. 60 is middle C.");
    const Signal force =
        stroke.Knob("Force", {2, 1}, {0, 1, 0.01, 0.7},
                    "How much brighter a hard stroke is: at 0 all are alike, at 1 the softest is a pure sine.");
    // Sustain is 0, so the note dies away even while the key is held, and `damp` counts only once
    // the key is up. The attack of 0 is 1 ms.
    const Signal loudness = stroke.Add(ModuleType::kEnvelopeADSR, {gate, 0, stroke.Sum({ring, follow}), 0, damp})
                                .As("Env", "The loudness of the note.");
    Part glow = stroke.AddGroup("Brightness", "Fades faster than the sound, and follows touch and vibrato.");
    const Signal bright =
        glow.Add(ModuleType::kEnvelopeD, {gate, 1, glow.Sum({shine.As("Dec", "How long it lasts."), follow})});
    const Signal velocity = glow.Add(ModuleType::kOnVelocity);
    // 1 + Force * (velocity - 1): full velocity gives 1 wherever the knob stands, and at Force 0.7
    // a velocity of 0.5 gives 0.65.
    const Signal hardness =
        glow.Sum({1, glow.Product({force.As("Vel", "How much the touch counts."), glow.Sum({velocity, -1})})});
    // The vibrato's semitones become a factor around 1. With its Bright knob at 12 the factor
    // swings between 0.5 and 1.5; at the knob's end, 24, it just reaches 0, so the brightness
    // doesn't turn negative.
    const Signal shimmer = glow.Sum({1, glow.Product({vibrato.cutoff, 1 / 24.0})});
    const Signal edge = glow.Product({bright, hardness, shimmer}).As("Bri", "The brightness, from 0 to 1.");
    Part head = stroke.AddGroup("Hammer", "A short burst of noise.");
    // A decay of 22 is about 13 ms, too short to be heard as more than a knock.
    const Signal burst = head.Add(ModuleType::kEnvelopeD, {gate, click.As("Lvl", "Its level."), 22});
    const Signal hammer = head.Add(ModuleType::kOnePole, {colour.As("P", "Its colour, as a pitch."),
                                                          head.Add(ModuleType::kNoise, {burst})})[1]
                              .As("Hit", "The noise of the hammer.");
    stroke.Graph(loudness, "Ring", {3, 0}, {424, 133});

    const Signal detune =
        tones.Knob("Detune", {3, 0}, {0, 0.5, 0.01, 0.05}, "Pulls the two tones apart, in semitones.");
    const Signal interval =
        tones.Knob("Interval", {3, 1}, {-24, 24, 1, 12}, "Where the second tone lies, in semitones from the key.");
    const Signal pitch = tones.Sum({key, vibrato.pitch});
    const Signal first = AddTone(tones, {"Tone 1", "Ratio 1", "Bright 1", "Level 1", 3.5, 1.6, 0.8}, 0, pitch, edge);
    // At the defaults this lies 12.05 semitones above the first tone. `pitch` has the vibrato in
    // it already, so both tones move together.
    const Signal second = AddTone(tones, {"Tone 2", "Ratio 2", "Bright 2", "Level 2", 1.41, 0.8, 0.3}, 1,
                                  tones.Sum({pitch, interval, detune}), edge);
    const Signal sound = tones.Sum({first, second}).As("Out", "Both tones.");

    const Signal spread = output.SmoothEvents(
        output.Knob("Spread", {1, 0}, {0, 1, 0.01, 0.5}, "Spreads the keys from left to right: at 1 over six octaves."),
        50);
    // At Spread 1 key 24 lies at -1, key 60 at 0 and key 96 at 1; at 0.5 the outer two lie halfway
    // out.
    const Signal place = output.Product({spread, output.Sum({key, -60}), 1 / 36.0});
    const Signal touch = AddTouch(output, 0, 24);
    // The tones take the touch smoothed, since a jump would click while they still ring. The noise
    // starts afresh with its burst, so it takes the touch directly and has its full level from the
    // start.
    const Signal stroked =
        output.Sum({output.Product({sound, loudness, SmoothTouch(output, touch)}), output.Product({hammer, touch})});
    const Signal voice = output.Add(ModuleType::kStereoMixer, {0, place, stroked});
    const Stereo dry = AddVoices(bell, output, {voice, voice[1]}, -20.5);
    const Stereo wet = AddEffects(
        bell, {260, 200}, dry,
        {.chorus = 0.2, .chorusRate = 0.4, .echo = 0.2, .echoMilliseconds = 420, .reverb = 0.3, .reverbLength = 0.8});
    recipe.Play(wet.left, wet.right);

    // An entry lists only the knobs that differ from the values given where they were made, so the
    // empty list is the instrument as built. A path is section and label, without the group in
    // between: a knob renamed above must be renamed here too.
    recipe.AddPresets(bell, {
                                {"Struck Glass", {}},
                                {"Temple",
                                 {{"Tones/Ratio 1", 1.4},
                                  {"Tones/Bright 1", 3},
                                  {"Tones/Interval", -12},
                                  {"Tones/Level 2", 0.7},
                                  {"Stroke/Ring", 78},
                                  {"Stroke/Shine", 66},
                                  {"Stroke/Damp", 78},
                                  {"Output/Volume", -25.5}}},
                                {"Tine Piano",
                                 {{"Tones/Ratio 1", 1},
                                  {"Tones/Bright 1", 0.9},
                                  {"Tones/Ratio 2", 7},
                                  {"Tones/Bright 2", 0.5},
                                  {"Tones/Interval", 0},
                                  {"Tones/Level 2", 0.25},
                                  {"Stroke/Click", 0.05},
                                  {"Stroke/Damp", 40},
                                  {"Effects/Chorus", 0.5},
                                  {"Effects/Echo", 0}}},
                                {"Nylon",
                                 {{"Tones/Ratio 1", 2},
                                  {"Tones/Bright 1", 2.2},
                                  {"Tones/Level 2", 0.1},
                                  {"Stroke/Ring", 56},
                                  {"Stroke/Shine", 38},
                                  {"Stroke/Hammer", 80},
                                  {"Effects/Reverb", 0.15},
                                  {"Output/Volume", -17}}},
                                {"Marimba",
                                 {{"Tones/Ratio 1", 4},
                                  {"Tones/Bright 1", 0.6},
                                  {"Tones/Level 2", 0},
                                  {"Stroke/Ring", 48},
                                  {"Stroke/Shine", 26},
                                  {"Stroke/Click", 0.15},
                                  {"Stroke/Hammer", 76},
                                  {"Output/Volume", -16.5}}},
                                {"Robot Toy",
                                 {{"Tones/Ratio 1", 0.5},
                                  {"Tones/Bright 1", 6},
                                  {"Stroke/Ring", 44},
                                  {"Stroke/Shine", 46},
                                  {"Effects/Echo", 0.5},
                                  {"Effects/Time", 180},
                                  {"Output/Volume", -18.5}}},
                            });
}
