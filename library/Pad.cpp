/*
 * Builds the instrument Slow Tide and its presets. Key, vibrato and a slow random drift make one
 * pitch, from which Waves makes a detuned wave for each side and a middle that both share; Filter
 * treats each side, and Output sets width and level. Only then does AddVoices join the voices, and
 * the effects work on the joined sound that recipe.Play gets. A step takes the Signals of earlier
 * ones, so the code follows the path of the sound.
 */
#include "Blocks.h"
#include "Recipes.h"

// Two soft waves whose shapes never stand still, one on each side.
void MakePad(Recipe& recipe) {
    // LibraryWriter names the instrument's file and the folder of its own macros after this name,
    // so a new name moves both.
    Part pad = recipe.AddInstrument("Slow Tide", 8, "Soft waves whose shapes never stand still.",
                                    {0xFFC9B0A4, 0xFF16A3A0, 0xFF1C3B3A});
    pad.AddNote(
        "The pitch of a key (P) makes the wave in Waves. The Filter colours it. The gate (G) opens the envelope of the "
        "Amplifier, and Output multiplies the wave by it. Each voice does all this by itself; the two } add the voices "
        "up, and only then may the sound leave the instrument.");
    Part waves = pad.AddSection("Waves", {0, 0}, "A moving wave on each side, and three in the middle.");
    Part filter = pad.AddSection("Filter", {328, 0}, "A low-pass for each side.");
    const Signal gate = AddGate(pad), key = AddKey(pad);
    // One gate drives two envelopes: this one scales the sound at the end, the sweep below moves
    // the cutoff.
    const Signal loudness = AddAmplifier(pad, {0, 200}, gate, {56, 66, 0.8, 66});
    const Signal sweep = AddSweep(pad, {456, 200}, gate, {64, 70, 0.4, 66});
    const Vibrato vibrato = AddVibrato(pad, {0, 364}, 4.2, 0.03);
    Part output = AddOutputSection(pad, {712, 364});

    // The four numbers are lowest, highest, step and start. Motion starts at 0.22, a wave about
    // every 4.5 seconds; at its lowest, 0.02, a wave takes 50 seconds.
    const Signal rate = waves.Knob("Motion", {0, 0}, {0.02, 3, 0.02, 0.22},
                                   "How fast the shapes of the waves change, in waves per second.");
    const Signal depth = waves.Knob("Depth", {1, 0}, {0, 0.95, 0.01, 0.6},
                                    "How far the shapes of the waves change: at 0 they stand still.");
    // The levels in this section use SmoothKnob, because a level that jumps while a sound is held
    // can be heard as a click.
    const Signal soft =
        waves.SmoothKnob("Soft", {2, 0}, {0, 1, 0.01, 1}, "How loud the two soft waves are, from 0 (off) to 1 (full).");
    const Signal saws = waves.SmoothKnob("Saws", {3, 0}, {0, 1, 0.01, 0.4},
                                         "How loud the bright wave behind them is, from 0 (off) to 1 (full).");
    const Signal warp =
        waves.Knob("Warp", {4, 0}, {0, 6, 0.1, 2}, "Thins out the bright wave: 0 is its fullest, 6 its thinnest.");
    const Signal detune = waves.Knob("Detune", {0, 1}, {0, 0.5, 0.01, 0.1}, "Pulls the two sides apart, in semitones.");
    const Signal drift =
        waves.Knob("Drift", {1, 1}, {0, 0.5, 0.01, 0.08}, "Lets every voice wander a little, in semitones.");
    const Signal third =
        waves.SmoothKnob("Third", {2, 1}, {0, 1, 0.01, 0.25}, "How loud the third wave is, from 0 (off) to 1 (full).");
    const Signal interval =
        waves.Knob("Interval", {3, 1}, {-24, 24, 1, 12}, "Where the third wave lies, in semitones from the key.");
    const Signal air = waves.SmoothKnob("Air", {4, 1}, {0, 1, 0.01, 0.08}, "Adds breath: 1 is the level of a wave.");

    const Signal lfo = waves.Add(ModuleType::kLFO, {rate, depth}).As("LFO", "The slow wave that moves the shapes.");
    // All three are in semitones, so a plain sum will do. It is made once and feeds all the
    // pitched waves, so vibrato and drift move them together.
    const Signal pitch = waves.Sum({key, vibrato.pitch, waves.Add(ModuleType::kSlowRandom, {0.5, drift})})
                             .As("P", "The pitch, in semitones.");
    Part back = waves.AddGroup("Middle", "What both sides share: a third wave, a bright one and breath.");
    const Signal away = back.Sum({pitch, interval.As("Int", "The interval of the third wave.")});
    const Signal upper = back.Add(ModuleType::kTriangle, {away, third.As("3rd", "The level of the third wave.")});
    const Signal bright = back.Add(
        ModuleType::kBiSaw, {pitch, saws.As("Saw", "The level of the bright wave."), warp.As("Wrp", "Its shape.")});
    const Signal breath = back.Add(ModuleType::kNoise, {air.As("Air", "The level of the breath.")});
    // Made once and added to both sides below, so this part is the same on the left and the right.
    const Signal middle = back.Sum({upper, bright, breath}).As("Out", "The sound of the middle.");
    Part front = waves.AddGroup("Sides", "One soft wave a little higher on the left, one a little lower on the right.");
    const Signal apart = detune.As("Det", "How far they are detuned."), loud = soft.As("Lvl", "Their level.");
    // Detune counts twice: at 0.1, a pitch of 60 becomes 60.1 and 59.9, which are 0.2 apart.
    const Signal high = front.Sum({pitch, apart}), low = front.Add(ModuleType::kSubtract, {pitch, apart});
    const Signal triangle = lfo[1].As("Tri", "The same slow wave as a triangle.");
    // The left wave takes its shape from the LFO's first output, the right one from its triangle,
    // so the two move at one speed but not alike.
    const Stereo raw{front.Sum({front.Add(ModuleType::kParPwm, {high, loud, lfo}), middle}),
                     front.Sum({front.Add(ModuleType::kParPwm, {low, loud, triangle}), middle})};

    const Signal cutoff = filter.Knob("Cutoff", {0, 0}, {20, 130, 0.5, 72},
                                      "Where the filter begins to work, as a pitch: 60 is middle C.");
    const Signal resonance = filter.Knob("Resonance", {1, 0}, {0, 0.98, 0.01, 0.3},
                                         "Stresses what lies at the cutoff: 0 not at all, near 1 it rings.");
    const Signal range =
        filter.SmoothKnob("Sweep", {0, 1}, {-60, 60, 1, 24},
                          "How far the envelope beside the amplifier's moves the cutoff, in semitones.");
    const Signal tide = filter.Knob("Tide", {1, 1}, {0, 24, 0.5, 5},
                                    "How far the filter goes up and down with the motion of the waves, in semitones.");
    // The cutoff follows the keys by 0.3 semitones each, counted from middle C: key 72 adds 3.6,
    // key 48 takes 3.6 away. Depth is an input of lfo, so that knob changes the motion of the
    // filter as well as that of the waves.
    const Signal rest = filter.Sum(
        {cutoff, filter.Product({0.3, filter.Sum({key, -60})}), filter.Product({lfo, tide}), vibrato.cutoff});
    // The envelope's part is handed over apart from the rest, and the filters take the two results
    // at separate inputs. With Sweep at 24, an envelope value of 0.5 asks for 12 semitones; a
    // negative Sweep moves the cutoff down instead.
    const Cutoff moved = MoveCutoff(filter, rest, filter.Product({sweep, range}));
    const Signal filteredLeft = filter.Add(ModuleType::kTwoPoleFM, {moved.rest, moved.moving, resonance, raw.left});
    const Signal filteredRight = filter.Add(ModuleType::kTwoPoleFM, {moved.rest, moved.moving, resonance, raw.right});
    // Both filters share cutoff and resonance, so the curve of the left one holds for the right
    // one too.
    filter.Graph(filteredLeft, "Response", {2, 0}, {424, 133});
    const Stereo sides{filteredLeft[2], filteredRight[2]};

    const Signal width = output.SmoothKnob("Width", {1, 0}, {0, 1, 0.01, 1},
                                           "How far the two sides lie apart: at 0 both are in the middle.");
    const Signal level = output.Product({loudness, SmoothTouch(output, AddTouch(output, 0, 8))});
    // Half the sum, so that two equal sides come out at their own level and not at twice that.
    const Signal centre = output.Product({output.Sum({sides.left, sides.right}), 0.5});
    const auto addSide = [&](Signal side) {
        // Goes from the centre to the given side: with Width at 0 both calls give the same sound,
        // at 1 each gives its own side.
        return output.Product({output.Add(ModuleType::kCrossfade, {width, centre, side}), level});
    };
    // Envelope and touch belong to a single voice, so they are multiplied in by addSide, before
    // the voices are added up.
    const Stereo dry = AddVoices(pad, output, {addSide(sides.left), addSide(sides.right)}, -23);
    const Stereo wet = AddEffects(
        pad, {260, 364}, dry,
        {.chorus = 0.5, .chorusRate = 0.3, .echo = 0.15, .echoMilliseconds = 620, .reverb = 0.4, .reverbLength = 0.85});
    recipe.Play(wet.left, wet.right);

    // A preset is a name and a list of changes, addressed by section and knob: Waves/Interval is
    // the knob Interval made on waves. Whoever renames a knob or section must rename it in these
    // lists too, and a value has to fit the knob's range, as 19 fits between -24 and 24. Slow Tide
    // lists no changes and so stands for the starting values above.
    recipe.AddPresets(pad, {
                               {"Slow Tide", {}},
                               {"Frozen Lake",
                                {{"Waves/Saws", 0},
                                 {"Waves/Third", 0.6},
                                 {"Waves/Interval", 19},
                                 {"Filter/Cutoff", 84},
                                 {"Filter/Resonance", 0.6},
                                 {"Effects/Reverb", 0.7},
                                 {"Effects/Length", 0.93},
                                 {"Output/Volume", -31.5}}},
                               {"String Room",
                                {{"Waves/Saws", 1},
                                 {"Waves/Depth", 0.2},
                                 {"Waves/Third", 0},
                                 {"Waves/Detune", 0.14},
                                 {"Filter/Cutoff", 80},
                                 {"Amplifier/Attack", 46},
                                 {"Amplifier/Release", 56},
                                 {"Filter/Tide", 0},
                                 {"Output/Volume", -24.5}}},
                               {"Low Clouds",
                                {{"Waves/Interval", -12},
                                 {"Waves/Third", 0.8},
                                 {"Filter/Cutoff", 56},
                                 {"Filter/Sweep", 30},
                                 {"Waves/Air", 0.2},
                                 {"Waves/Motion", 0.08},
                                 {"Output/Volume", -26.5}}},
                               {"Choir of Pipes",
                                {{"Waves/Motion", 2},
                                 {"Waves/Depth", 0.3},
                                 {"Waves/Air", 0.35},
                                 {"Filter/Resonance", 0.75},
                                 {"Filter/Cutoff", 78},
                                 {"Filter/Sweep", 6},
                                 {"Waves/Saws", 0.2},
                                 {"Output/Volume", -25}}},
                           });
}
