/*
 * Builds the instrument around the string cell: knobs, tuning, stereo, body, effects and presets.
 * Key, gate and the knobs of Stroke and Strings go into the cell, once for each voice. Each key
 * takes two voices, and Spread modules give them different pitches and sides. The voices are
 * weighted for left and right and added up, and only then pass the body and the effects, which
 * therefore work on the sum. The levels wait as long as the cell fades its old note, so the two
 * times have to agree.
 */
#include "Blocks.h"
#include "CoreLibrary.h"
#include "Recipes.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"

// Two strings for every key, each of them a voice of one core cell.

static Stereo AddBody(Part part, Stereo sound) {
    const Signal size = part.SmoothEvents(
        part.Knob("Pitch", {0, 0}, {36, 108, 0.5, 55}, "Where the body resounds, as a pitch: 60 is middle C."), 50);
    const Signal boost =
        part.SmoothEvents(part.Knob("Boost", {1, 0}, {-12, 12, 0.5, 5}, "How strongly it resounds, in decibels."), 200);
    const Signal narrow =
        part.Knob("Narrow", {0, 1}, {0, 0.9, 0.01, 0.4}, "From a broad warmth at 0 to a single tone at 0.9.");
    const Signal tone =
        part.SmoothEvents(part.Knob("Tone", {1, 1}, {60, 135, 1, 120},
                                    "Takes the highs away above this pitch: 60 is middle C, 135 lets all through."),
                          50);
    // Both sides share the three controls but have filters of their own, so the body leaves the
    // stereo image as it is.
    const Signal left = part.Add(ModuleType::kPeakEq, {size, narrow, boost, sound.left}),
                 right = part.Add(ModuleType::kPeakEq, {size, narrow, boost, sound.right});
    // The left filter is enough for the graph, since the right one has the same settings.
    part.Graph(left, "Resonance", {2, 0}, {552, 133});
    return {part.Add(ModuleType::kOnePole, {tone, left})[1], part.Add(ModuleType::kOnePole, {tone, right})[1]};
}

// The order matters: the signals of a section have to exist before the cell takes them, and the
// sections and knobs before the presets name them.
void MakeStrings(Recipe& recipe) {
    Part wire = recipe.AddInstrument("Wire and Wood", 20, "Plucked, struck and bowed strings, computed in a core cell.",
                                     {0xFFC4AE8C, 0xFF4FC3E8, 0xFF1F4450});
    TInstr& voices = *wire.GetModule()->mpInstr;
    voices.SetUnisonVoices(2, kGuiContext);
    // With the least number also at 2, a key doesn't get by with one voice, which would leave out
    // the second string.
    voices.SetMinUnisonVoices(2, kGuiContext);
    // The spread of the Unison itself is off, because Interval and Detune alone are to set the
    // distance of the strings.
    voices.SetUnisonSpread(0, kGuiContext);
    wire.AddNote(
        "The whole voice is the core cell String: double-click it, and then its macros Stroke and Loop. The sections "
        "Stroke and Strings only hold its knobs. Each key takes two voices (Unison), and Spread modules give the "
        "second "
        "its own pitch and place. The two } add the voices up for the Body.");
    Part stroke = wire.AddSection("Stroke", {0, 0}, "How the strings are set going.");
    Part strings = wire.AddSection("Strings", {200, 0}, "What the strings are made of, and how the second is tuned.");
    // "Bright" names the knob whose swing comes out as vibrato.cutoff; it is added to the
    // brightness of the strings below.
    const Vibrato vibrato = AddVibrato(wire, {0, 400}, 5.2, 0, "Bright");
    Part output = AddOutputSection(wire, {712, 400});
    const Signal key = AddKey(wire), gate = AddGate(wire);

    const Signal pluck =
        stroke.Knob("Pluck", {0, 0}, {0, 1, 0.01, 1}, "The push at the start of a note, from 0 (none) to 1.");
    // The swell follows from the loss: the wave needs about 1 / loss rounds to come near its full
    // level. With Ring at 77 that is 267 rounds, or a second at middle C; at 58, as in Long Bow,
    // it is 30 rounds, about 0.11 seconds.
    const Signal bow = stroke.Knob("Bow", {1, 0}, {0, 1, 0.01, 0},
                                   "Keeps the string going while the key is down: at 1 as loud as a pluck. It swells "
                                   "the slower, the longer Ring is.");
    const Signal noise =
        stroke.Knob("Scrape", {2, 0}, {0, 1, 0.01, 0.12}, "From a clean stroke at 0 to noise alone at 1.");
    // The place is the width of the pulse, and partials that fit into it a whole number of times
    // are missing. At 0.5 these are all the even ones, hence the hollow sound; at 0.25 every
    // fourth.
    const Signal place =
        stroke.Knob("Place", {0, 1}, {0.02, 0.5, 0.01, 0.16},
                    "Where the string is touched: 0.02 is thin, at the bridge; 0.5 hollow, in the middle.");
    const Signal hard = stroke.Knob("Hard", {1, 1}, {0, 1, 0.01, 0.8}, "From a thumb at 0 to a metal pick at 1.");
    const Signal force = stroke.Knob("Force", {2, 1}, {0, 1, 0.01, 0.5},
                                     "What the gentlest touch takes from Hard: at 0 all strokes are alike.");
    // Hard moves the cutoff by 72 semitones for each 1, so 1 / 144 is half a semitone for each
    // key: the cutoff follows the keyboard only halfway. Key 36 adds 24 / 144 = 0.17, one octave.
    // It goes by the key, so Octave and Interval don't change it.
    const Signal lowness = stroke.Product({stroke.Sum({key, -60}), -1 / 144.0});  // low strings need more partials
    // The velocity runs from -1 for the gentlest touch to 0 for the hardest, so Force can only
    // take away. With Hard at 0.8 and Force at 0.5 the gentlest stroke at middle C has 0.3, three
    // octaves darker. The sum may leave 0 to 1, which the cell allows.
    const Signal hardness =
        stroke.Sum({hard, lowness, stroke.Product({force, stroke.Source(ModuleType::kOnVelocity, -1, 0)})});

    // Each 20 steps make the time ten times as long, so 77 is about 7 seconds. Higher keys end
    // sooner and lower ones later.
    const Signal ring =
        strings.Knob("Ring", {0, 0}, {36, 86, 1, 77}, "How long middle C rings: 40 is 100 ms, 60 a second, 80 ten.");
    // 52 is about 0.4 seconds at middle C. The cell takes the smaller of Ring and Damp, so a Damp
    // above Ring changes nothing.
    const Signal damp = strings.Knob("Damp", {1, 0}, {30, 86, 1, 52},
                                     "How long it rings on when the key is up: 40 is 100 ms, 60 a second.");
    // A step of 0.2 moves the loss of the highs by one octave, on all keys alike.
    const Signal bright =
        strings.Knob("Bright", {2, 0}, {0, 1, 0.01, 0.72}, "How long the highs last: 0 is rubber, 0.5 gut, 0.8 steel.");
    const Signal stiff = strings.Knob("Stiff", {3, 0}, {0, 1, 0.01, 0.06},
                                      "Puts the partials out of tune: 0 is a thread, 0.2 a piano's wire, 1 a bar.");
    // Even at 1 the string gets at most half a percent shorter, and only while it swings far
    // enough to the one side: the rattle dies away with the note.
    const Signal buzz = strings.Knob("Buzz", {3, 1}, {0, 1, 0.01, 0},
                                     "Lets the string rattle on its bridge: 0 is clean, from 0.5 on it snarls.");
    const Signal octave = strings.Knob("Octave", {0, 1}, {-2, 2, 1, 0}, "Moves both strings by octaves.");
    const Signal interval =
        strings.Knob("Interval", {1, 1}, {-12, 24, 1, 0}, "Where the second string lies, in semitones from the first.");
    // At 0.02 the strings of middle C are 0.3 Hz apart and beat about once in three seconds;
    // higher keys beat faster.
    const Signal detune = strings.Knob("Detune", {2, 1}, {0, 0.3, 0.01, 0.02},
                                       "Pulls the second string away until the two beat, in semitones.");
    // Spread gives 0 to the first voice and its input to the second, so only the second string
    // moves: 12 and 0.05 put it 12.05 semitones higher. Octave and vibrato lie outside the Spread
    // and move both.
    const Signal pitch = strings.Sum({key, vibrato.pitch, strings.Product({octave, 12}),
                                      strings.Add(ModuleType::kSpread, {strings.Sum({interval, detune})})});
    // The vibrato counts in semitones, and 1 of Bright is five octaves, or 60 semitones. The 16 of
    // Wind Harp thus swings it by 0.27.
    const Signal brightness = strings.Sum({bright, strings.Product({vibrato.cutoff, 1 / 60.0})});

    const CoreRecipe& cell = GetStringCell();
    // Takes the text of a pin from the cell itself, so the description stands in one place. The
    // index has to be the position in the list below.
    const auto pin = [&](Signal signal, const char* name, size_t index) { return signal.As(name, cell.pins[index]); };
    // The cell connects by position. The gate is number 6 and goes in as it is, which is why the
    // indices jump from 5 to 7.
    const Signal sound =
        wire.AddCell(cell, {pin(pitch, "P", 0), pin(ring, "Rng", 1), pin(damp, "Dmp", 2), pin(brightness, "Bri", 3),
                            pin(stiff, "Stf", 4), pin(buzz, "Buz", 5), gate, pin(pluck, "Plk", 7), pin(bow, "Bow", 8),
                            pin(place, "Plc", 9), pin(noise, "Noi", 10), pin(hardness, "Hrd", 11)})
            .As("Out", "The sound of a string.");

    const Signal width = output.SmoothEvents(
        output.Knob("Width", {1, 0}, {0, 1, 0.01, 0.5},
                    "How far the two strings of a key lie apart: at 1 on the left and on the right."),
        50);
    // The same time as in the macro Start of the cell, which has it as 0.0015 seconds. If one
    // changes, the other has to follow.
    constexpr double kWait = 1.5;  // milliseconds: a struck string first ends its last note
    // Spread turns 2 into 0 and 2, and the -1 makes that -1 and 1. At a Width of 0.5 the first
    // string has -0.5 and the second 0.5.
    const Signal side = output.Product({width, output.Sum({output.Add(ModuleType::kSpread, {2}), -1})});
    const Signal touch = AddTouch(output, 0, 18);
    // The new touch is known at once, but the old note still sounds for kWait. Smoothing over that
    // time keeps its level from jumping.
    const auto addSide = [&](Signal level) {
        return output.Product({sound, output.Smooth(output.Product({touch, level}), kWait)});
    };
    // Left takes 1 - side and right 1 + side: at 0.5 the first string has 1.5 and 0.5, the second
    // 0.5 and 1.5. The two add up to 2 at any Width, and at 0 both strings are in the middle.
    const Stereo all = AddVoices(
        wire, output, {addSide(output.Add(ModuleType::kSubtract, {1, side})), addSide(output.Sum({1, side}))}, -29.5);
    // The body runs in one voice, so it has to come after AddVoices: one box resounds for all
    // strings together.
    const Stereo dry = AddBody(wire.AddSection("Body", {0, 200}, "The box below the strings.", Part::kOneVoice), all);
    // Chorus and echo begin at 0 and wait for the presets that turn them up. The names must stand
    // in the order in which the struct declares them.
    const Stereo wet = AddEffects(
        wire, {260, 400}, dry,
        {.chorus = 0, .chorusRate = 0.5, .echo = 0, .echoMilliseconds = 375, .reverb = 0.16, .reverbLength = 0.6});
    recipe.Play(wet.left, wet.right);
    // Shows the sound before the effects, so that reverb and echoes don't blur the wave.
    AddScope(wire, {464, 0}, dry.left, {352, 133});
    AddPlaySection(wire, {712, 200}, wet, 150,
                   "Turn Bow up to hold a note. Stiff makes metal of it.\r\n\r\nThe voice is a core cell: look into "
                   "the structure.");

    // Each path is the title of a section and the name of a knob, so renaming either above means
    // renaming it here. Steel Strings lists nothing, as the knobs above already start with its
    // values. Values have to lie within the range of their knob. Some belong together: Long Bow
    // has a short Ring so that the bow speaks soon, and Thumb Piano has equal Ring and Damp, so
    // letting go of a key changes nothing.
    recipe.AddPresets(wire, {
                                {"Steel Strings", {}},
                                {"Gut and Thumb",
                                 {{"Stroke/Hard", 0.5},
                                  {"Stroke/Place", 0.27},
                                  {"Stroke/Scrape", 0.05},
                                  {"Strings/Bright", 0.5},
                                  {"Strings/Ring", 73},
                                  {"Strings/Stiff", 0},
                                  {"Strings/Detune", 0},
                                  {"Body/Pitch", 50},
                                  {"Output/Width", 0},
                                  {"Output/Volume", -27.5}}},
                                {"Twelve Strings",
                                 {{"Strings/Interval", 12},
                                  {"Strings/Detune", 0.05},
                                  {"Strings/Bright", 0.82},
                                  {"Strings/Damp", 62},
                                  {"Stroke/Hard", 0.9},
                                  {"Stroke/Place", 0.11},
                                  {"Effects/Chorus", 0.3},
                                  {"Output/Width", 0.7},
                                  {"Output/Volume", -30}}},
                                {"Harp in a Hall",
                                 {{"Stroke/Hard", 0.42},
                                  {"Stroke/Place", 0.42},
                                  {"Stroke/Scrape", 0.03},
                                  {"Strings/Bright", 0.5},
                                  {"Strings/Damp", 74},
                                  {"Strings/Detune", 0.01},
                                  {"Effects/Reverb", 0.35},
                                  {"Effects/Length", 0.82},
                                  {"Output/Volume", -29}}},
                                {"Hammered Wire",
                                 {{"Stroke/Hard", 0.7},
                                  {"Stroke/Force", 0.7},
                                  {"Stroke/Place", 0.12},
                                  {"Stroke/Scrape", 0.25},
                                  {"Strings/Stiff", 0.2},
                                  {"Strings/Bright", 0.74},
                                  {"Strings/Ring", 78},
                                  {"Strings/Damp", 72},
                                  {"Strings/Detune", 0.06},
                                  {"Body/Pitch", 76},
                                  {"Output/Volume", -29.5}}},
                                {"Flat Bridge",
                                 {{"Strings/Buzz", 0.8},
                                  {"Strings/Bright", 0.92},
                                  {"Strings/Ring", 78},
                                  {"Strings/Damp", 66},
                                  {"Strings/Stiff", 0.12},
                                  {"Stroke/Hard", 0.6},
                                  {"Body/Pitch", 92},
                                  {"Body/Tone", 135},
                                  {"Vibrato/Wheel", 1},
                                  {"Output/Volume", -28.5}}},
                                {"Upright Bass",
                                 {{"Strings/Octave", -1},
                                  {"Strings/Bright", 0.5},
                                  {"Strings/Ring", 64},
                                  {"Strings/Damp", 36},
                                  {"Strings/Buzz", 0.25},
                                  {"Strings/Detune", 0},
                                  {"Stroke/Hard", 0.7},
                                  {"Stroke/Place", 0.24},
                                  {"Body/Pitch", 44},
                                  {"Effects/Reverb", 0.05},
                                  {"Output/Width", 0},
                                  {"Output/Volume", -27}}},
                                {"Long Bow",
                                 {{"Stroke/Pluck", 0.05},
                                  {"Stroke/Bow", 0.9},
                                  {"Stroke/Place", 0.09},
                                  {"Stroke/Scrape", 0.15},
                                  {"Strings/Ring", 58},
                                  {"Strings/Damp", 56},
                                  {"Strings/Bright", 0.7},
                                  {"Strings/Stiff", 0},
                                  {"Strings/Detune", 0.08},
                                  {"Vibrato/Pitch", 0.1},
                                  {"Body/Pitch", 64},
                                  {"Body/Tone", 108},
                                  {"Effects/Reverb", 0.3},
                                  {"Effects/Length", 0.75},
                                  {"Output/Volume", -30}}},
                                {"Thumb Piano",
                                 {{"Strings/Stiff", 1},
                                  {"Strings/Bright", 0.3},
                                  {"Strings/Ring", 64},
                                  {"Strings/Damp", 64},
                                  {"Stroke/Place", 0.5},
                                  {"Stroke/Hard", 0.6},
                                  {"Stroke/Scrape", 0.2},
                                  {"Body/Pitch", 67},
                                  {"Effects/Echo", 0.25},
                                  {"Output/Volume", -23.5}}},
                                {"Iron Garden",
                                 {{"Strings/Stiff", 0.75},
                                  {"Strings/Bright", 0.9},
                                  {"Strings/Ring", 80},
                                  {"Strings/Damp", 78},
                                  {"Strings/Interval", -12},
                                  {"Strings/Detune", 0.1},
                                  {"Stroke/Hard", 0.55},
                                  {"Stroke/Place", 0.07},
                                  {"Body/Boost", 0},
                                  {"Effects/Reverb", 0.3},
                                  {"Effects/Length", 0.85},
                                  {"Output/Volume", -27.5}}},
                                {"Muted Echoes",
                                 {{"Strings/Ring", 54},
                                  {"Strings/Bright", 0.35},
                                  {"Stroke/Hard", 0.7},
                                  {"Body/Pitch", 84},
                                  {"Body/Boost", 8},
                                  {"Effects/Echo", 0.5},
                                  {"Effects/Repeats", 0.55},
                                  {"Output/Volume", -32.5}}},
                                {"Wind Harp",
                                 {{"Stroke/Pluck", 0},
                                  {"Stroke/Bow", 1},
                                  {"Stroke/Scrape", 0.9},
                                  {"Stroke/Hard", 0.55},
                                  {"Strings/Ring", 72},
                                  {"Strings/Damp", 72},
                                  {"Strings/Bright", 0.85},
                                  {"Strings/Interval", 12},
                                  {"Strings/Detune", 0.07},
                                  {"Vibrato/Rate", 0.2},
                                  {"Vibrato/Bright", 16},
                                  {"Effects/Chorus", 0.4},
                                  {"Effects/Reverb", 0.5},
                                  {"Effects/Length", 0.88},
                                  {"Output/Width", 0.8},
                                  {"Output/Volume", -21.5}}},
                            });
}
