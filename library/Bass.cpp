/*
 * Builds the bass instrument as a graph of modules, together with its knobs and presets. The key's
 * pitch glides into three oscillators, whose sum with noise passes the ladder filter, the
 * saturator and a stereo mixer; then the voices are added up and go through the effects to the
 * recipe's output. The gate drives two envelopes beside this path, one for loudness and one for
 * the cutoff. A signal has to exist before it can feed a module, so the code follows the sound,
 * except for one wire that closes the loop of the glide.
 */
#include "Blocks.h"
#include "Recipes.h"

// One voice that glides, a ladder filter, and enough push to be felt.
void MakeBass(Recipe& recipe) {
    Part bass = recipe.AddInstrument("Ladder Bass", 1, "One voice that glides, through a ladder filter.",
                                     {0xFF9DAFBA, 0xFFFFC23C, 0xFF54431F});
    bass.AddNote(
        "The pitch of a key (P) makes the wave in Oscillators. The Ladder colours it. The gate (G) opens the envelope "
        "of the Amplifier, and Output multiplies the wave by it. Each voice does all this by itself; the two } add the "
        "voices up, and only then may the sound leave the instrument.");
    Part oscillators = bass.AddSection("Oscillators", {0, 0}, "A sawtooth, a pulse, a low sine and noise.");
    Part filter = bass.AddSection("Ladder", {264, 0}, "A steep low-pass that can sing by itself.");
    // Gate and key are made once in the instrument itself, because several sections use them.
    const Signal gate = bass.Add(ModuleType::kGate).As("G", "The gate: how hard the key was hit, 0 when it is up."),
                 key = AddKey(bass);
    const Signal loudness = AddAmplifier(bass, {0, 200}, gate, {4, 60, 0.8, 28});
    const Signal sweep = AddSweep(bass, {456, 200}, gate, {4, 46, 0.15, 30});
    const Vibrato vibrato = AddVibrato(bass, {0, 364}, 5, 0);
    Part output = AddOutputSection(bass, {712, 364});

    // Semitones per second, from too fast to be heard down to ten.
    Part slide = oscillators.AddGroup("Glide", "Limits how fast the pitch may change.");
    // The four numbers are the lowest value, the highest, the step and the start. At the start of
    // 46 the speed is about 500 semitones per second, so an octave takes 24 ms.
    const Signal glide = slide.Knob(
        "Glide", {0, 0}, {0, 80, 1, 46},
        "How long the pitch takes from key to key: at 40 an octave takes 12 ms, at 60 120 ms, at 80 over a second.");
    // The first note has none to glide from: until then the pitch is 0.
    const Signal isFirst = slide.Add(ModuleType::kCompare, {1});
    // Computes isFirst * 1e8 + the amplitude of 100 - glide decibels. Glide 40 gives 60 dB, or
    // 1000 semitones per second, and 12 semitones take 12 ms; 80 gives 10 per second. While
    // isFirst is 1, the huge term lets the pitch jump to the key at once.
    const Signal speed = slide.Add(
        ModuleType::kMultiplyAdd,
        {isFirst, 1e8, slide.Add(ModuleType::kLevelToAmplitude, {slide.Add(ModuleType::kSubtract, {100, glide})})});
    // The same speed goes in twice, so the pitch glides up as fast as down.
    const Signal gliding =
        slide.Add(ModuleType::kAudioToEvent, {slide.Add(ModuleType::kSlewLimiter, {speed, speed, key})})
            .As("P", "The pitch, in semitones.");
    // Closes the loop: the compare module had to exist before the speed, and the speed before the
    // gliding pitch, so its second input can only be wired now. It compares 1 with the pitch, and
    // any key above that ends the jump.
    slide.Wire(gliding, isFirst, 1);
    const Signal octave = oscillators.Knob("Octave", {1, 0}, {-2, 2, 1, 0}, "Moves the whole bass by octaves.");
    const Signal fine = oscillators.Knob("Detune", {2, 0}, {0, 0.5, 0.01, 0.06},
                                         "Pulls the saw and the pulse apart until they beat, in semitones.");
    const Signal width = oscillators.Knob("Width", {3, 0}, {0, 0.95, 0.01, 0.3},
                                          "Width of the pulse: 0 is a square, more sounds thinner.");
    // An octave is 12 semitones, so the knob at -2 lowers the pitch by 24.
    const Signal pitch = oscillators.Sum({gliding, oscillators.Product({octave, 12}), vibrato.pitch});
    const Signal saw =
        oscillators.SmoothKnob("Saw", {0, 1}, {0, 1, 0.01, 0.7}, "How loud the sawtooth is, from 0 (off) to 1 (full).");
    const Signal pulse =
        oscillators.SmoothKnob("Pulse", {1, 1}, {0, 1, 0.01, 0.5}, "How loud the pulse is, from 0 (off) to 1 (full).");
    const Signal sub = oscillators.SmoothKnob("Sub", {2, 1}, {0, 1, 0.01, 0.5},
                                              "How loud the sine one octave below is, from 0 (off) to 1 (full).");
    const Signal noise =
        oscillators.SmoothKnob("Noise", {3, 1}, {0, 1, 0.01, 0}, "Adds noise, for dirt: 1 is the level of a wave.");
    // Only the sawtooth gets the detuning; the pulse stays on the pitch, and the sine lies 12
    // semitones below it. Moving the saw alone is what makes the two beat.
    const Signal sound = oscillators
                             .Sum({oscillators.Add(ModuleType::kSawtooth, {oscillators.Sum({pitch, fine}), saw}),
                                   oscillators.Add(ModuleType::kPulse, {pitch, pulse, width}),
                                   oscillators.Add(ModuleType::kSine, {oscillators.Sum({pitch, -12}), sub}),
                                   oscillators.Add(ModuleType::kNoise, {noise})})
                             .As("Out", "The raw wave.");

    const Signal cutoff = filter.Knob("Cutoff", {0, 0}, {20, 130, 0.5, 52},
                                      "Where the filter begins to work, as a pitch: 60 is middle C.");
    const Signal resonance = filter.Knob("Resonance", {1, 0}, {0, 1, 0.01, 0.35},
                                         "Stresses what lies at the cutoff. At 1 the filter sings by itself.");
    const Signal range =
        filter.SmoothKnob("Sweep", {0, 1}, {-60, 60, 1, 36},
                          "How far the envelope beside the amplifier's moves the cutoff, in semitones.");
    const Signal follow = filter.Knob("Keyboard", {1, 1}, {0, 1, 0.01, 0.5},
                                      "How far the cutoff follows the keys: at 1 by a semitone for each.");
    // Key 48 is the point where following the keys changes nothing. With Keyboard at 0.5, key 60
    // adds 6 and lifts a cutoff of 52 to 58. This uses the key and not the gliding pitch, so the
    // cutoff doesn't wait for the glide.
    const Signal rest = filter.Sum({cutoff, filter.Product({follow, filter.Sum({key, -48})}), vibrato.cutoff});
    // The part that the envelope moves stays apart from the rest, as the ladder takes them at
    // separate inputs. An envelope at 0.5 and a range of 36 make 18 semitones.
    const Cutoff moved = MoveCutoff(filter, rest, filter.Product({sweep, range}));
    const Signal filtered = filter.Add(ModuleType::kLadderFM, {moved.rest, moved.moving, resonance, sound})[3].As(
        "Out", "The filtered wave.");
    filter.Graph(filtered, "Response", {2, 0}, {488, 133});

    const Signal drive =
        output.GainKnob("Drive", {0, 0}, {0, 30, 0.5, 6}, "Pushes the bass until it growls, in decibels.");
    // The loudness is multiplied in before the saturator, so a note is distorted most where it is
    // loudest and gets cleaner as it fades.
    const Signal driven = output.Add(ModuleType::kSaturator, {output.Product({filtered, loudness, drive})});
    // The touch comes after the saturator: it scales the finished sound and doesn't change how
    // hard that is pushed.
    const Signal voice = output.Add(ModuleType::kStereoMixer,
                                    {0, 0, output.Product({driven, SmoothTouch(output, AddTouch(output, 1, 8))})});
    const Stereo dry = AddVoices(bass, output, {voice, voice[1]}, -10);
    // The effects work on the sum of the voices. Echo and reverb start at 0 and stay silent until
    // a knob or a preset raises them.
    const Stereo wet = AddEffects(
        bass, {260, 364}, dry,
        {.chorus = 0.1, .chorusRate = 0.6, .echo = 0, .echoMilliseconds = 250, .reverb = 0, .reverbLength = 0.4});
    recipe.Play(wet.left, wet.right);

    // The keys are a section's title and a knob's label, so renaming either above means changing
    // it here too. A group isn't part of the path: the knob in the group Glide is
    // "Oscillators/Glide". "Ladder/Sweep" is the range knob of the filter, while "Sweep/Decay"
    // belongs to the envelope.
    recipe.AddPresets(bass, {
                                {"Round", {}},
                                {"Rubber",
                                 {{"Ladder/Resonance", 0.7},
                                  {"Ladder/Cutoff", 44},
                                  {"Ladder/Sweep", 48},
                                  {"Sweep/Decay", 40},
                                  {"Sweep/Sustain", 0},
                                  {"Oscillators/Saw", 1},
                                  {"Oscillators/Pulse", 0}}},
                                {"Sub",
                                 {{"Oscillators/Saw", 0},
                                  {"Oscillators/Pulse", 0.15},
                                  {"Oscillators/Sub", 1},
                                  {"Ladder/Resonance", 0},
                                  {"Ladder/Sweep", 12},
                                  {"Effects/Chorus", 0}}},
                                {"Growl",
                                 {{"Output/Drive", 24},
                                  {"Ladder/Cutoff", 48},
                                  {"Ladder/Resonance", 0.5},
                                  {"Oscillators/Detune", 0.14},
                                  {"Output/Volume", -19.5}}},
                                {"Acid",
                                 {{"Oscillators/Pulse", 0},
                                  {"Oscillators/Sub", 0},
                                  {"Oscillators/Saw", 1},
                                  {"Ladder/Resonance", 0.88},
                                  {"Ladder/Cutoff", 50},
                                  {"Ladder/Sweep", 44},
                                  {"Sweep/Decay", 44},
                                  {"Sweep/Sustain", 0},
                                  {"Output/Drive", 12},
                                  {"Effects/Echo", 0.25},
                                  {"Oscillators/Glide", 52},
                                  {"Output/Volume", -15}}},
                                {"Picked",
                                 {{"Oscillators/Width", 0.8},
                                  {"Oscillators/Pulse", 1},
                                  {"Oscillators/Saw", 0.2},
                                  {"Amplifier/Sustain", 0},
                                  {"Amplifier/Decay", 58},
                                  {"Sweep/Decay", 34},
                                  {"Ladder/Sweep", 50},
                                  {"Ladder/Resonance", 0.1},
                                  {"Oscillators/Glide", 0},
                                  {"Output/Volume", -13}}},
                            });
}
