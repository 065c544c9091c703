/*
 * Builds a drum machine by wiring modules together. The clock becomes a pulse for each step, a
 * sequencer in each drum turns the pulses into hits, and the drum's own function turns the hits
 * into one mono sound. MakeDrums is the way in: it hands the same Clock to all four drums, then
 * sends their mix through drive, tone and effects to Play. A Signal stands for an output of a
 * module that already exists, so the calls run from the clock towards the output.
 */
#include <array>
#include <string>

#include "Blocks.h"
#include "Recipes.h"

// Four drums with sixteen steps each. They start with the clock; keys play them too.

namespace {

// AddSteps reads pattern[0] to pattern[15], so a pattern needs at least this many characters. The
// sequencer's type is tied to the same number, which therefore can't change alone.
constexpr int32_t kSteps = 16;

// Made once in MakeDrums and wired to the first two inputs of each sequencer, so that the drums
// stay in step with each other.
struct Clock {
    Signal pulse, restart;
};

// The steps stand beside the drum's knobs, in groups of four.
double GetStepColumn(int32_t step) { return (264 + 28 * step + step / 4 * 16) / 64.0; }

// All are dark while the clock stands.
void AddStepLamps(Part part, Signal step) {
    // The product is 0 while the clock stands, and no lamp has 0 in its range: the lowest range
    // begins at 0.5.
    const Signal shown =
        part.Add(ModuleType::kEventVoiceCombiner, {part.Product({step, part.Add(ModuleType::kStartStop)})});
    // Lamp i has a range of one around the number i + 1: step 4 lights i = 3, from 3.5 to 4.5. The
    // columns are 28/64 apart, but 44/64 between groups: step 3 stands at 348/64 and step 4 at
    // 392/64, because step / 4 is an integer division.
    for (int32_t i = 0; i < kSteps; ++i)
        part.Lamp(shown, ("Step " + std::to_string(i + 1)).c_str(), {GetStepColumn(i) + 7 / 64.0, 0.1}, i + 0.5,
                  i + 1.5, "Lights while this step plays.");
}

// Returns one signal of hits, whether they come from the sequencer or from a key. `pattern` only
// sets how the buttons stand at first; `key` is the lower of the two keys that play the drum.
Signal AddSteps(Part part, const Clock& clock, const char* pattern, int32_t key) {
    Signal sequence = part.Add(ModuleType::kSequencer16, {clock.pulse, clock.restart, 1});
    for (int32_t i = 0; i < kSteps; ++i) {
        const Signal step = part.Step({GetStepColumn(i), 0.3}, pattern[i] == 'x');
        // Inputs 0 to 2 hold the pulse, the restart and the constant 1, so the buttons take 3 to
        // 18.
        part.Wire(step, sequence, 3 + i);
    }
    AddStepLamps(part.AddGroup("Lamps", "A lamp for each step, which lights at its own number."),
                 sequence[2].As("Stp", "The step that plays: 1 is the first."));
    // A button that is off makes this 0, so its step starts nothing. The gate also parts
    // neighbours that are both on, such as steps 7, 8 and 9 of the hat.
    const Signal beat = part.Product({sequence, sequence[1]});  // the step's value while its gate is open
    // The usual keys of drum pads, and those an octave above, which the letter keys reach.
    return part
        .Add(ModuleType::kMerge, {beat, part.Source(ModuleType::kSelectedGate, 0, 1, key),
                                  part.Source(ModuleType::kSelectedGate, 0, 1, key + 12)})
        .As("G", "A hit, from a step or a key.");
}

// The drums multiply by this signal as their last step, behind saturator and filters, so the knob
// changes the loudness and not the colour.
Signal Level(Part& part, double decibels) {
    return part.GainKnob("Level", {3, 0}, {-40, 6, 0.5, decibels}, "How loud this drum is, in decibels.");
}

// Twenty units are a factor of ten, so the time is 10^(value / 20) ms: 49 gives about 280 ms. The
// fixed decays in the drums below follow the same scale.
Signal Length(Part& part, double column, double value) {
    return part.Knob("Decay", {column, 0}, {20, 70, 1, value}, "How long the drum sounds: 40 is 100 ms, 60 a second.");
}

// One sine does it all. Two short envelopes bend it upwards at each hit, and a longer one sets its
// loudness.
Signal AddKick(Part& part, Signal hit) {
    const Signal tune =
        part.Knob("Tune", {0, 0}, {20, 50, 0.5, 31}, "Pitch of the drum, in semitones: 33 is 55 Hz, 45 is 110 Hz.");
    const Signal punch =
        part.Knob("Punch", {1, 0}, {0, 1, 0.01, 0.5}, "How hard the beater hits: 0 is a plain boom, 1 a sharp knock.");
    const Signal body = part.Add(ModuleType::kEnvelopeD, {hit, 1, Length(part, 2, 49)});
    // At the default Punch of 0.5 this starts at 210 and lasts about 22 ms, while the beater
    // starts at 1250 and is gone in about 2.5 ms. At Punch 0 both have no height, so the pitch
    // stays put.
    const Signal fall = part.Add(ModuleType::kEnvelopeD, {hit, part.Product({punch, 420}), 27});
    const Signal beater = part.Add(ModuleType::kEnvelopeD, {hit, part.Product({punch, 2500}), 8});
    // The hit also goes to the sync input, so the wave starts anew each time and the hits sound
    // alike. The factor 1.8 drives the saturator behind it harder.
    const Signal wave =
        part.Add(ModuleType::kSineSync, {tune, part.Sum({fall, beater}), part.Product({body, 1.8}), hit});
    return part.Product({part.Add(ModuleType::kSaturator, {wave}), Level(part, -5)});
}

// Two sines make the skin, filtered noise makes the wires, and both parts start with the same hit.
Signal AddSnare(Part& part, Signal hit) {
    const Signal tune = part.Knob("Tune", {0, 0}, {40, 70, 0.5, 54}, "Pitch of the skin, in semitones: 57 is 220 Hz.");
    const Signal wires =
        part.Knob("Wires", {1, 0}, {0, 1, 0.01, 0.6}, "How loud the wires rattle: at 0 the drum is a tom.");
    const Signal length = Length(part, 2, 43);
    // Five units less on the decay scale make the skin about 0.56 times as long as the rattle,
    // wherever the knob stands.
    const Signal skin = part.Add(ModuleType::kEnvelopeD, {hit, 0.6, part.Sum({length, -5})});
    const Signal bend = part.Add(ModuleType::kEnvelopeD, {hit, 160, 24});
    // The second tone lies 7.3 semitones higher, a ratio of about 1.52: with Tune at 54 they are
    // near 185 and 282 Hz. Both share one bend and one envelope.
    const Signal tones = part.Sum({part.Add(ModuleType::kSineSync, {tune, bend, skin, hit}),
                                   part.Add(ModuleType::kSineSync, {part.Sum({tune, 7.3}), bend, skin, hit})});
    // Wires sets the height of the noise's envelope, so at 0 only the two tones are left.
    const Signal rattle = part.Add(
        ModuleType::kTwoPole,
        {88, 0.15,
         part.Add(ModuleType::kNoise, {part.Add(ModuleType::kEnvelopeD, {hit, part.Product({wires, 2.6}), length})})});
    return part.Product({part.Sum({tones, rattle}), Level(part, -8)});
}

Signal AddClap(Part& part, Signal hit) {
    const Signal tune =
        part.Knob("Tone", {0, 0}, {70, 110, 0.5, 84}, "From hollow to thin, as a pitch: 84 is about 1000 Hz.");
    const Signal hands = part.Knob("Hands", {1, 0}, {4, 30, 0.5, 11}, "Time between the hands, in milliseconds.");
    const Signal tail = part.Add(ModuleType::kEnvelopeD, {hit, 1.6, Length(part, 2, 42)});
    // `burst` is the latest hand and `bursts` the sum so far. Each turn delays the latest one
    // again, so the hands fall at 0, 11 and 22 ms when the knob is at 11.
    Signal burst = part.Add(ModuleType::kEnvelopeD, {hit, 3, 18}), bursts = burst;
    for (int i = 0; i < 2; ++i) {
        burst = part.Add(ModuleType::kSingleDelay, {hands, burst});
        bursts = part.Sum({bursts, burst});
    }
    // The tail starts with the first hand, not after the last. Its height of 1.6 becomes 0.96
    // here, below the 3 of each hand.
    const Signal noise = part.Add(ModuleType::kNoise, {part.Sum({bursts, part.Product({tail, 0.6})})});
    return part.Product({part.Add(ModuleType::kTwoPole, {tune, 0.6, noise})[1], Level(part, -10)});
}

// The squares and the noise run all the time; the hit only opens `ring`, which shapes them behind
// the filter.
Signal AddHat(Part& part, Signal hit) {
    const Signal tune =
        part.Knob("Tune", {0, 0}, {70, 100, 0.5, 86}, "From large to small cymbals, as a pitch: 84 is about 1000 Hz.");
    const Signal metal = part.Knob("Metal", {1, 0}, {0, 1, 0.01, 0.5},
                                   "From sand to metal: 0 is noise alone, 1 adds six ringing tones.");
    const Signal ring = part.Add(ModuleType::kEnvelopeD, {hit, 1, Length(part, 2, 33)});
    Part cymbal = part.AddGroup("Squares", "Six squares at pitches that don't fit together.");
    const Signal pitch = tune.As("P", "The pitch of the lowest."), level = metal.As("Lvl", "The level of each.");
    // An interval of 0 uses the pitch as it is and saves a module for the sum.
    const auto square = [&](double interval) {
        return cymbal.Add(ModuleType::kPulse, {interval ? cymbal.Sum({pitch, interval}) : pitch, level});
    };
    const Signal squares = cymbal.Sum({square(0), square(3.4), square(7.1), square(8.9), square(13.7), square(17.2)})
                               .As("Out", "All six.");
    const Signal sound = part.Sum({part.Product({squares, 0.35}), part.Add(ModuleType::kNoise, {1.2})});
    // Even at the highest Tune the top square lies at 100 + 17.2 = 117.2, just below the filter's
    // 118. What is heard of the squares is mainly their overtones.
    return part.Product({part.Add(ModuleType::kFourPoleHigh, {118, 0.2, sound})[3], ring, Level(part, -14)});
}

}  // namespace

void MakeDrums(Recipe& recipe) {
    Part drums = recipe.AddInstrument("Sixteen Steps", 1, "Four drums with sixteen steps each. Start the clock.",
                                      {0xFFAEB99A, 0xFFF0442C, 0xFF52231B});
    drums.AddNote(
        "Steps turns the clock into a pulse. In each drum a sequencer counts the pulses and reads one button for each; "
        "a step that is on starts the envelopes of the sound. Output mixes the four. The two } add up the voices, as "
        "every instrument must before its sound may leave.");
    Part tempo = drums.AddSection("Steps", {0, 404}, "Turns the clock into a pulse for each step.");
    const Signal speed =
        tempo.List("Length", {0, 0}, {{"Eighths", 0}, {"Triplets", 1}, {"Sixteenths", 2}, {"Thirty-seconds", 3}}, 2,
                   "How long a step is.");
    // Twelve clocks are an eighth, 8 a triplet, 6 a sixteenth and 3 a thirty-second. The half is
    // an integer division: 3 / 2 gives 1.
    const auto addPulse = [&](int32_t clocks) {  // a beat has 24
        const Signal pulse = tempo.Add(ModuleType::kSyncPulse);
        Recipe::SetPulse(pulse, clocks, clocks / 2);
        return pulse;
    };
    // The inputs must stand in the order of the list's values, 0 to 3. All four pulses exist; the
    // knob only picks one.
    const Signal pulse = tempo.Add(ModuleType::kSelector, {speed, addPulse(12), addPulse(8), addPulse(6), addPulse(3)});
    const Clock clock = {pulse.As("Clk", "A pulse for each step."),
                         tempo.Add(ModuleType::kStartStop)[1].As("Rst", "Goes back to the first step.")};

    // `name` becomes the section's name, which the presets use in their paths. The function
    // pointer is why all four drum functions share one signature.
    struct Drum {
        const char *name, *terminal, *info, *pattern;
        int32_t key;
        Signal (*add)(Part&, Signal);
    };
    constexpr Drum kDrums[] = {
        {"Kick", "Kck", "A sine that falls from a high pitch.", "x.....x.x.....x.", 36, AddKick},
        {"Snare", "Snr", "Two tones of the skin and the rattle of the wires.", "....x.......x..x", 38, AddSnare},
        {"Clap", "Clp", "Noise in three short bursts and a tail.", "....x.......x...", 39, AddClap},
        {"Hat", "Hat", "Six squares that don't fit together, and noise, without their lows.", "x.x.x.xxx.x.x.x.", 42,
         AddHat},
    };
    // The size, the loop's bound, the rows of kDrums and the inputs of the mixer must agree. The
    // sections are 101 apart, so the fourth ends where the row at 404 begins.
    std::array<Signal, 4> sounds = {0, 0, 0, 0};
    for (int32_t i = 0; i < 4; ++i) {
        const Drum& drum = kDrums[i];
        Part part = drums.AddSection(drum.name, {0, i * 101}, "One drum: its steps and its sound.");
        const Signal hit = AddSteps(part.AddGroup("Steps", "A sequencer that reads sixteen buttons, and two keys."),
                                    clock, drum.pattern, drum.key);
        Part sound = part.AddGroup("Sound", drum.info);
        sounds[i] = drum.add(sound, hit).As(drum.terminal, drum.info);
    }

    Part output = AddOutputSection(drums, {584, 404});
    const Signal drive = output.GainKnob("Drive", {0, 0}, {0, 24, 0.5, 2}, "Presses all drums together, in decibels.");
    const Signal tone =
        output.SmoothEvents(output.Knob("Tone", {1, 0}, {60, 135, 1, 135},
                                        "Takes the highs away above this pitch: 60 is middle C, 135 lets all through."),
                            50);
    Part desk = output.AddGroup("Mix", "Gives each drum its place between left and right.");
    // Each drum has three inputs, the second of which is its place: kick 0, snare 0.1, clap -0.3,
    // hat 0.35. Clap and hat thus lie on opposite sides.
    const Signal mixer = desk.Add(ModuleType::kStereoMixer,
                                  {0, 0, sounds[0], 0, 0.1, sounds[1], 0, -0.3, sounds[2], 0, 0.35, sounds[3]});
    const Stereo mix{mixer, mixer[1]};
    // Tone comes after the saturator, so it can also take away the overtones that Drive adds. Each
    // side needs modules of its own, or left and right would run together.
    const auto press = [&](Signal side) {
        const Signal pressed = output.Add(ModuleType::kSaturator, {output.Product({side, drive})});
        return output.Add(ModuleType::kOnePole, {tone, pressed})[1];
    };
    const Stereo dry = AddVoices(drums, output, {press(mix.left), press(mix.right)}, -12.5);
    // An echo of 375 ms is three sixteenths at 120 beats a minute.
    const Stereo wet = AddEffects(
        drums, {132, 404}, dry,
        {.chorus = 0, .chorusRate = 0.6, .echo = 0, .echoMilliseconds = 375, .reverb = 0.08, .reverbLength = 0.4});
    recipe.Play(wet.left, wet.right);

    // A path is the section's name and the knob's name, so a knob that is renamed above must be
    // renamed here too. Pressed turns Volume down to -22.5 because a Drive of 14 makes the mix
    // much louder.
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
                                   {"Output/Volume", -22.5}}},
                             });
}
