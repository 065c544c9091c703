#include <array>
#include <string>

#include "Blocks.h"
#include "Recipes.h"

// Four drums with sixteen steps each. They start with the clock; keys play them too.

namespace {

constexpr int32_t kSteps = 16;

struct Clock {
    Signal pulse, restart;
};

// The steps stand beside the drum's knobs, in groups of four.
Signal AddSteps(Part& part, const Clock& clock, const char* pattern, int32_t key) {
    constexpr double kFirst = 264 / 64.0, kStep = 28 / 64.0, kGap = 16 / 64.0;
    Signal sequence = part.Add(ModuleType::kSequencer16, {clock.pulse, clock.restart, 1});
    for (int32_t i = 0; i < kSteps; ++i) {
        const Signal step = part.Step({kFirst + i * kStep + i / 4 * kGap, 0.3}, pattern[i] == 'x');
        part.Wire(step, sequence, 3 + i);
    }
    const Signal beat = part.Product({sequence, sequence[1]});  // the step's value while its gate is open
    // The usual keys of drum pads, and those an octave above, which the letter keys reach.
    return part.Add(ModuleType::kMerge, {beat, part.Source(ModuleType::kSelectedGate, 0, 1, key),
                                         part.Source(ModuleType::kSelectedGate, 0, 1, key + 12)});
}

Signal Level(Part& part, double decibels) {
    return part.Add(ModuleType::kLevelToAmplitude,
                    {part.Knob("Level", {3, 0}, {-40, 6, 0.5, decibels}, "How loud this drum is, in decibels.")});
}

Signal Length(Part& part, double column, double value) {
    return part.Knob("Decay", {column, 0}, {20, 70, 1, value}, "How long the drum sounds: 40 is 100 ms, 60 a second.");
}

// A sine that falls from a high pitch.
Signal AddKick(Part& part, Signal hit) {
    const Signal tune = part.Knob("Tune", {0, 0}, {20, 50, 0.5, 31}, "Pitch of the drum.");
    const Signal punch = part.Knob("Punch", {1, 0}, {0, 1, 0.01, 0.5}, "How hard the beater hits.");
    const Signal body = part.Add(ModuleType::kEnvelopeD, {hit, 1, Length(part, 2, 49)});
    const Signal fall = part.Add(ModuleType::kEnvelopeD, {hit, part.Product({punch, 420}), 27});
    const Signal beater = part.Add(ModuleType::kEnvelopeD, {hit, part.Product({punch, 2500}), 8});
    const Signal wave = part.Add(ModuleType::kSineFM, {tune, part.Sum({fall, beater}), part.Product({body, 1.8})});
    return part.Product({part.Add(ModuleType::kSaturator, {wave}), Level(part, -5)});
}

// Two tones of the skin and the rattle of the wires.
Signal AddSnare(Part& part, Signal hit) {
    const Signal tune = part.Knob("Tune", {0, 0}, {40, 70, 0.5, 54}, "Pitch of the skin.");
    const Signal wires = part.Knob("Wires", {1, 0}, {0, 1, 0.01, 0.6}, "How loud the wires rattle.");
    const Signal length = Length(part, 2, 43);
    const Signal skin = part.Add(ModuleType::kEnvelopeD, {hit, 0.6, part.Sum({length, -5})});
    const Signal bend = part.Add(ModuleType::kEnvelopeD, {hit, 160, 24});
    const Signal tones = part.Sum({part.Add(ModuleType::kSineFM, {tune, bend, skin}),
                                   part.Add(ModuleType::kSineFM, {part.Sum({tune, 7.3}), bend, skin})});
    const Signal rattle = part.Add(
        ModuleType::kTwoPole,
        {88, 0.15,
         part.Add(ModuleType::kNoise, {part.Add(ModuleType::kEnvelopeD, {hit, part.Product({wires, 2.6}), length})})});
    return part.Product({part.Sum({tones, rattle}), Level(part, -8)});
}

// Noise in three short bursts and a tail.
Signal AddClap(Part& part, Signal hit) {
    const Signal tune = part.Knob("Tone", {0, 0}, {70, 110, 0.5, 84}, "From hollow to thin.");
    const Signal hands = part.Knob("Hands", {1, 0}, {4, 30, 0.5, 11}, "Time between the hands, in milliseconds.");
    const Signal tail = part.Add(ModuleType::kEnvelopeD, {hit, 1.6, Length(part, 2, 42)});
    Signal burst = part.Add(ModuleType::kEnvelopeD, {hit, 3, 18}), bursts = burst;
    for (int i = 0; i < 2; ++i) {
        burst = part.Add(ModuleType::kSingleDelay, {hands, burst});
        bursts = part.Sum({bursts, burst});
    }
    const Signal noise = part.Add(ModuleType::kNoise, {part.Sum({bursts, part.Product({tail, 0.6})})});
    return part.Product({part.Add(ModuleType::kTwoPole, {tune, 0.6, noise})[1], Level(part, -10)});
}

// Six squares that don't fit together, and noise, without their lows.
Signal AddHat(Part& part, Signal hit) {
    const Signal tune = part.Knob("Tune", {0, 0}, {70, 100, 0.5, 86}, "From large to small cymbals.");
    const Signal metal = part.Knob("Metal", {1, 0}, {0, 1, 0.01, 0.5}, "From sand to metal.");
    const Signal ring = part.Add(ModuleType::kEnvelopeD, {hit, 1, Length(part, 2, 33)});
    Signal squares = part.Add(ModuleType::kPulse, {tune, metal, 0});
    for (double interval : {3.4, 7.1, 8.9, 13.7, 17.2})
        squares = part.Sum({squares, part.Add(ModuleType::kPulse, {part.Sum({tune, interval}), metal, 0})});
    const Signal sound = part.Sum({part.Product({squares, 0.35}), part.Add(ModuleType::kNoise, {1.2})});
    return part.Product({part.Add(ModuleType::kFourPoleHigh, {118, 0.2, sound})[3], ring, Level(part, -14)});
}

}  // namespace

void MakeDrums(Recipe& recipe) {
    Part drums = recipe.AddInstrument("Sixteen Steps", 1, {0xFFAEB99A, 0xFFF0442C, 0xFF52231B});
    Part tempo = drums.AddSection("Steps", {0, 448});
    const Signal speed =
        tempo.List("Length", {0, 0}, {{"Eighths", 0}, {"Triplets", 1}, {"Sixteenths", 2}, {"Thirty-seconds", 3}}, 2,
                   "How long a step is.");
    const auto addPulse = [&](int32_t clocks) {  // a beat has 24
        const Signal pulse = tempo.Add(ModuleType::kSyncPulse);
        Recipe::SetPulse(pulse, clocks, clocks / 2);
        return pulse;
    };
    const Signal pulse = tempo.Add(ModuleType::kSelector, {speed, addPulse(12), addPulse(8), addPulse(6), addPulse(3)});
    const Clock clock = {pulse, tempo.Add(ModuleType::kStartStop)[1]};

    struct Drum {
        const char *name, *pattern;
        int32_t key;
        Signal (*add)(Part&, Signal);
    };
    constexpr Drum kDrums[] = {
        {"Kick", "x.....x.x.....x.", 36, AddKick},
        {"Snare", "....x.......x..x", 38, AddSnare},
        {"Clap", "....x.......x...", 39, AddClap},
        {"Hat", "x.x.x.xxx.x.x.x.", 42, AddHat},
    };
    std::array<Signal, 4> sounds = {0, 0, 0, 0};
    for (int32_t i = 0; i < 4; ++i) {
        Part part = drums.AddSection(kDrums[i].name, {0, i * 112});
        sounds[i] = kDrums[i].add(part, AddSteps(part, clock, kDrums[i].pattern, kDrums[i].key));
    }

    Part effects = drums.AddSection("Effects", {132, 448});
    Part output = drums.AddSection("Output", {584, 448});
    const Signal drive =
        output.Add(ModuleType::kLevelToAmplitude,
                   {output.Knob("Drive", {0, 0}, {0, 24, 0.5, 2}, "Presses all drums together, in decibels.")});
    const Signal tone = output.Knob("Tone", {1, 0}, {60, 135, 1, 135}, "Takes the highs away, as a pitch.");
    const Signal mix = output.Add(ModuleType::kStereoMixer,
                                  {0, 0, sounds[0], 0, 0.1, sounds[1], 0, -0.3, sounds[2], 0, 0.35, sounds[3]});
    const auto press = [&](Signal side) {
        const Signal pressed = output.Add(ModuleType::kSaturator, {output.Product({side, drive})});
        return output.Add(ModuleType::kOnePole, {tone, pressed})[1];
    };
    const Stereo dry = AddOutput(output, press(mix), press(mix[1]), -12.5);
    const Stereo wet = AddReverb(effects, AddEcho(effects, AddChorus(effects, dry, 0, 0), 2, 0, 375), 5, 0.08, 0.4);
    recipe.Play(wet.left, wet.right);

    recipe.AddPresets(drums, {
                                 {"Straight", {}},
                                 {"Small Room",
                                  {{"Effects/Reverb", 0.3},
                                   {"Kick/Tune", 34},
                                   {"Kick/Decay", 44},
                                   {"Snare/Tune", 58},
                                   {"Hat/Tune", 90},
                                   {"Hat/Metal", 0.2}}},
                                 {"Deep Dub",
                                  {{"Kick/Tune", 27},
                                   {"Kick/Decay", 56},
                                   {"Kick/Punch", 0.3},
                                   {"Effects/Echo", 0.4},
                                   {"Effects/Time", 375},
                                   {"Effects/Repeats", 0.6},
                                   {"Output/Tone", 100},
                                   {"Output/Volume", -11}}},
                                 {"Pressed",
                                  {{"Output/Drive", 14},
                                   {"Kick/Punch", 0.9},
                                   {"Snare/Wires", 0.9},
                                   {"Hat/Decay", 40},
                                   {"Output/Volume", -16.5}}},
                             });
}
