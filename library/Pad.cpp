#include "Blocks.h"
#include "Recipes.h"

// Two soft waves whose shapes never stand still, one on each side.
void MakePad(Recipe& recipe) {
    Part pad = recipe.AddInstrument("Slow Tide", 8, {0xFFC9B0A4, 0xFF16A3A0, 0xFF1C3B3A});
    Part waves = pad.AddSection("Waves", {0, 0});
    Part filter = pad.AddSection("Filter", {328, 0});
    const Signal gate = pad.Source(ModuleType::kGate, 1, 1), key = pad.Add(ModuleType::kNotePitch);
    const Signal loudness = AddEnvelope(pad.AddSection("Amplifier", {0, 200}), gate, 56, 66, 0.8, 66);
    const Signal sweep = AddEnvelope(pad.AddSection("Sweep", {456, 200}), gate, 64, 70, 0.4, 66);
    const Vibrato vibrato = AddVibrato(pad.AddSection("Vibrato", {0, 364}), 4.2, 0.03);
    Part effects = pad.AddSection("Effects", {260, 364}, Part::kOneVoice);
    Part output = pad.AddSection("Output", {712, 364});

    const Signal rate = waves.Knob("Motion", {0, 0}, {0.02, 3, 0.02, 0.22},
                                   "How fast the shapes of the waves change, in waves per second.");
    const Signal depth = waves.Knob("Depth", {1, 0}, {0, 0.95, 0.01, 0.6}, "How far the shapes of the waves change.");
    const Signal soft = waves.Knob("Soft", {2, 0}, {0, 1, 0.01, 1}, "How loud the two soft waves are.");
    const Signal saws = waves.Knob("Saws", {3, 0}, {0, 1, 0.01, 0.4}, "How loud the bright wave behind them is.");
    const Signal warp = waves.Knob("Warp", {4, 0}, {0, 6, 0.1, 2}, "Thins out the bright wave.");
    const Signal detune = waves.Knob("Detune", {0, 1}, {0, 0.5, 0.01, 0.1}, "Pulls the two sides apart, in semitones.");
    const Signal drift = waves.Knob("Drift", {1, 1}, {0, 0.5, 0.01, 0.08}, "Lets every voice wander a little.");
    const Signal third = waves.Knob("Third", {2, 1}, {0, 1, 0.01, 0.25}, "How loud the third wave is.");
    const Signal interval =
        waves.Knob("Interval", {3, 1}, {-24, 24, 1, 12}, "Where the third wave lies, in semitones from the key.");
    const Signal air = waves.Knob("Air", {4, 1}, {0, 1, 0.01, 0.08}, "Adds breath.");

    const Signal lfo = waves.Add(ModuleType::kLFO, {rate, depth});
    const Signal pitch = waves.Sum({key, vibrato.pitch, waves.Add(ModuleType::kSlowRandom, {0.5, drift})});
    const Signal high = waves.Sum({pitch, detune}), low = waves.Add(ModuleType::kSubtract, {pitch, detune});
    const Signal bright = waves.Add(ModuleType::kBiSaw, {pitch, saws, warp}),
                 breath = waves.Add(ModuleType::kNoise, {air});
    const Signal upper = waves.Add(ModuleType::kTriangle, {waves.Sum({pitch, interval}), third});
    const Signal middle = waves.Sum({upper, bright, breath});
    const Signal left = waves.Sum({waves.Add(ModuleType::kParPwm, {high, soft, lfo}), middle});
    const Signal right = waves.Sum({waves.Add(ModuleType::kParPwm, {low, soft, lfo[1]}), middle});

    const Signal cutoff = filter.Knob("Cutoff", {0, 0}, {20, 130, 0.5, 72},
                                      "Where the filter begins to work, as a pitch: 60 is middle C.");
    const Signal resonance =
        filter.Knob("Resonance", {1, 0}, {0, 0.98, 0.01, 0.3}, "Stresses what lies at the cutoff.");
    const Signal range = filter.Knob("Sweep", {0, 1}, {-60, 60, 1, 24},
                                     "How far the envelope beside the amplifier's moves the cutoff, in semitones.");
    const Signal tide = filter.Knob("Tide", {1, 1}, {0, 24, 0.5, 5},
                                    "How far the filter goes up and down with the motion of the waves, in semitones.");
    const Signal rest = filter.Sum(
        {cutoff, filter.Product({0.3, filter.Sum({key, -60})}), filter.Product({lfo, tide}), vibrato.cutoff});
    const Cutoff moved = MoveCutoff(filter, rest, filter.Product({sweep, range}));
    const Signal filteredLeft = filter.Add(ModuleType::kTwoPoleFM, {moved.rest, moved.moving, resonance, left});
    const Signal filteredRight = filter.Add(ModuleType::kTwoPoleFM, {moved.rest, moved.moving, resonance, right});
    filter.Graph(filteredLeft, "Response", {2, 0}, {424, 133});

    const Signal width = output.Knob("Width", {1, 0}, {0, 1, 0.01, 1}, "How far the two sides lie apart.");
    const Signal level =
        output.Product({loudness, output.Add(ModuleType::kLevelToAmplitude, {AddTouch(output, 0, 8)})});
    const Signal centre = output.Product({output.Sum({filteredLeft[2], filteredRight[2]}), 0.5});
    const auto addSide = [&](Signal side) {
        return output.Product({output.Add(ModuleType::kCrossfade, {width, centre, side}), level});
    };
    const Stereo dry = AddOutput(output, addSide(filteredLeft[2]), addSide(filteredRight[2]), -23);
    const Stereo wet =
        AddReverb(effects, AddEcho(effects, AddChorus(effects, dry, 0, 0.5, 0.3), 2, 0.15, 620), 5, 0.4, 0.85);
    recipe.Play(wet.left, wet.right);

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
