/*
 * Adds ready-made parts to an instrument: sources, envelopes, vibrato, output, effects and
 * displays. The functions build their modules in the Part they are given or in a section of their
 * own, and those that make a signal hand it back to be wired on. Two kinds of signal have to be
 * kept apart: before AddVoices there is one for each voice, behind it one for all. The effects,
 * the limit and the scope are built as kOneVoice, so they belong behind AddVoices.
 */
#include "Blocks.h"

#include <string>

#include "model/graph/TSModul.h"

Signal AddKey(Part& instrument) {
    return instrument.Add(ModuleType::kNotePitch).As("P", "The pitch of the key, in semitones: 60 is middle C.");
}

Signal AddGate(Part& instrument) {
    // Both ends of the range are 1, which takes the velocity out of the gate; it comes in through
    // AddTouch instead.
    return instrument.Source(ModuleType::kGate, 1, 1).As("G", "The gate: above 0 while the key is down.");
}

static Signal AddEnvelope(Part part, Signal gate, const Shape& times) {
    const auto [attack, decay, sustain, release] = times;
    // The time is 10^(value / 20) ms, so 26 is about 20 ms. The joined text is a temporary that
    // lives until Fader returns.
    const auto time = [&](const char* name, double column, double value, const char* what) {
        return part.Fader(name, {column, 0}, {0, 80, 1, value},
                          (what + std::string(": 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 a second, 80 ten.")).c_str());
    };
    const Signal a = time("Attack", 0, attack, "How long it rises");
    const Signal d = time("Decay", 1, decay, "Time for two thirds of the fall to Sustain");
    const Signal s =
        part.Fader("Sustain", {2, 0}, {0, 1, 0.01, sustain}, "The level while the key stays down: 1 is the top.");
    const Signal r = time("Release", 3, release, "Time for two thirds of the fade when the key is up");
    const Signal shape = part.Add(ModuleType::kEnvelopeADSR, {gate, a, d, s, r});
    part.Graph(shape, "Shape", {4, 0}, {168, 97});
    return shape;
}

Signal AddAmplifier(Part& instrument, TPoint place, Signal gate, const Shape& shape) {
    const Part part = instrument.AddSection("Amplifier", place, "The envelope that makes a note swell and fade.");
    return AddEnvelope(part, gate, shape).As("Env", "The loudness of the note, from 0 to 1.");
}

Signal AddSweep(Part& instrument, TPoint place, Signal gate, const Shape& shape) {
    const Part part = instrument.AddSection("Sweep", place, "The envelope that opens and closes the filter.");
    return AddEnvelope(part, gate, shape).As("Env", "The filter's envelope, from 0 to 1.");
}

Vibrato AddVibrato(Part& instrument, TPoint place, double rate, double pitch, const char* last) {
    Part part = instrument.AddSection("Vibrato", place, "A slow wave and the two wheels move pitch and colour.");
    const Signal speed = part.Knob("Rate", {0, 0}, {0.1, 10, 0.1, rate}, "Speed of the vibrato, in waves per second.");
    const Signal depth =
        part.Knob("Pitch", {1, 0}, {0, 1, 0.01, pitch}, "How far the vibrato moves the pitch, in semitones.");
    const Signal wheel =
        part.Knob("Wheel", {2, 0}, {0, 1, 0.01, 0.4}, "What the modulation wheel adds to Pitch, in semitones.");
    const Signal wobble =
        part.Knob(last, {3, 0}, {0, 24, 0.5, 0}, "How far the vibrato moves the colour of the sound, in semitones.");
    const Signal wave = part.Add(ModuleType::kLFO, {speed, 1});
    // Controller 1 is the modulation wheel. With Pitch at 0.1 and Wheel at 0.4 it widens the
    // vibrato from 0.1 to 0.5 semitones; the colour below doesn't depend on it.
    const Signal amount = part.Sum({depth, part.Product({wheel, part.Source(ModuleType::kController, 0, 1, 1)})});
    return {part.Sum({part.Product({wave, amount}), part.Source(ModuleType::kPitchBend, -2, 2)})
                .As("Vib", "What vibrato and pitch wheel add to the pitch, in semitones."),
            part.Product({wave, wobble}).As("Mod", "What the vibrato adds to the colour, in semitones.")};
}

// Equal steps in semitones are unequal in hertz, so the difference of two frequencies is taken:
// from a rest at 69, 12 semitones up are 880 - 440 = 440 Hz, 12 down are 220 - 440 = -220 Hz.
Cutoff MoveCutoff(Part& filter, Signal rest, Signal semitones) {
    Part part =
        filter.AddGroup("Motion", "Turns a movement in semitones into the hertz that a filter adds to its cutoff.");
    rest = rest.As("P", "The cutoff at rest, as a pitch.");
    semitones = semitones.As("Mod", "How far it moves, in semitones.");
    // Only this branch smooths `rest`; the one subtracted below jumps with the knob, as the
    // filter's own pitch does, and so the jump cancels. From 57 to 69 the filter's pitch goes at
    // once from 220 to 440 Hz, but these hertz start at 220 - 440 = -220 and climb to 0: the
    // cutoff glides. Smoothing both branches would let the jump through.
    const Signal moving = part.Add(ModuleType::kPitchToFrequency, {part.Sum({part.Smooth(rest, 15), semitones})});
    const Signal hertz = part.Add(ModuleType::kSubtract, {moving, part.Add(ModuleType::kPitchToFrequency, {rest})});
    return {rest, hertz.As("F", "The same movement in hertz.")};
}

Signal AddTouch(Part& part, double column, double decibels) {
    const Signal touch = part.SmoothEvents(
        part.Knob("Touch", {column, 0}, {0, 40, 1, decibels}, "How much softer a gentle touch sounds, in decibels."),
        100);
    // The velocity runs from -1 to 0, so the hardest stroke stays at 0 dB, a factor of 1. With
    // Touch at 24 a velocity halfway gives -12 dB, about 0.25, and the gentlest -24 dB, about
    // 0.06.
    return part.Add(ModuleType::kLevelToAmplitude,
                    {part.Product({touch, part.Source(ModuleType::kOnVelocity, -1, 0)})});
}

Signal SmoothTouch(Part& part, Signal touch) { return part.Smooth(touch, 0.3); }

Part AddOutputSection(Part& instrument, TPoint place) {
    return instrument.AddSection("Output", place,
                                 "Gives each voice its loudness and its place between left and right.");
}

Stereo AddVoices(Part& instrument, Part& output, Stereo voice, double decibels) {
    const Signal gain =
        output.GainKnob("Volume", {2, 0}, {-50, 6, 0.5, decibels}, "Level of the instrument, in decibels.");
    // The combiners stand in the instrument and not in `output`, whose modules still run for each
    // voice. Level has to come behind them because it is built for one voice.
    const Stereo all{instrument.Add(ModuleType::kAudioVoiceCombiner, {voice.left}),
                     instrument.Add(ModuleType::kAudioVoiceCombiner, {voice.right})};
    Part level =
        instrument.AddGroup("Level", "Takes away what is too low to be heard, and sets the volume.", Part::kOneVoice);
    // The first output of the pole is what lies above its cutoff, the second what lies below.
    // Pitch 4 is about 10 Hz, so a standing offset is removed too.
    const Signal left = level.Add(ModuleType::kOnePole, {4, all.left}),
                 right = level.Add(ModuleType::kOnePole, {4, all.right});
    const Signal factor = gain.As("Vol", "The volume, as a factor.");
    return {level.Product({left, factor}), level.Product({right, factor})};
}

// ---- Effects

// Its second input is free for what comes back.
static Signal AddReturn(Part& part, Signal sound) { return part.Sum({sound}); }

// One wave moves both sides, in opposite directions.
Stereo AddChorus(Part part, Stereo sound, double column, double depth, double speed) {
    constexpr double kMiddle = 9;  // milliseconds
    const Signal level = part.SmoothKnob("Chorus", {column, 0}, {0, 1, 0.01, depth},
                                         "Adds a copy that drifts around the pitch: at 1 it is as loud as the sound.");
    const Signal rate =
        part.Knob("Rate", {column + 1, 0}, {0.05, 5, 0.05, speed}, "Speed of the drift, in waves per second.");
    // The delay runs from 6.5 to 11.5 ms, 9 with 2.5 on either side, so it stays above 0. A delay
    // time that moves smoothly bends the pitch; one that moves in steps would crackle.
    const Signal wave = part.Smooth(part.Add(ModuleType::kLFO, {rate, 2.5})[1], 10);
    const auto addSide = [&](Signal dry, Signal time) {
        return part.Sum({dry, part.Product({part.Add(ModuleType::kSingleDelay, {time, dry}), level})});
    };
    return {addSide(sound.left, part.Sum({kMiddle, wave})),
            addSide(sound.right, part.Add(ModuleType::kSubtract, {kMiddle, wave}))};
}

// The repeats change sides and lose their highs.
Stereo AddEcho(Part part, Stereo sound, double column, double level, double milliseconds) {
    const Signal volume = part.SmoothKnob("Echo", {column, 0}, {0, 1, 0.01, level},
                                          "How loud the first repeat is: at 1 as loud as the sound.");
    const Signal time =
        part.Knob("Time", {column + 1, 0}, {20, 1000, 5, milliseconds}, "Time between two repeats, in milliseconds.");
    const Signal feedback = part.SmoothKnob("Repeats", {column + 2, 0}, {0, 0.9, 0.01, 0.4},
                                            "How much of each repeat comes back: 0.5 is half.");
    const Signal glide = part.Smooth(time, 200);
    // The volume stands before the loop, so when the knob goes down the repeats under way still
    // fade by themselves.
    const Signal inLeft = AddReturn(part, part.Product({sound.left, volume})),
                 inRight = AddReturn(part, part.Product({sound.right, volume}));
    const auto addDelay = [&](Signal in) {
        // The pole is inside the loop, so a repeat is duller than the one before. Pitch 105 is
        // 3520 Hz.
        return part.Add(ModuleType::kOnePole, {105, part.Add(ModuleType::kSingleDelay, {glide, in})})[1];
    };
    const Signal left = addDelay(inLeft), right = addDelay(inRight);
    // These wires close the loop, so they can be laid only when both delays exist. At Echo 0.2 and
    // Repeats 0.4 a sound on the left comes back left at 0.2, right at 0.08, left at 0.032. The
    // knob ends at 0.9 because at 1 the lows would hardly fade.
    part.Wire(part.Product({right, feedback}), inLeft, 1);
    part.Wire(part.Product({left, feedback}), inRight, 1);
    return {part.Sum({sound.left, left}), part.Sum({sound.right, right})};
}

// Allpasses blur the sound; two long delays keep it alive between them.
Stereo AddReverb(Part part, Stereo sound, double column, double level, double seconds) {
    const Signal volume = part.SmoothKnob("Reverb", {column, 0}, {0, 1, 0.01, level},
                                          "How much of the room is heard: 0 is dry, 1 is far away.");
    const Signal length = part.SmoothKnob("Length", {column + 1, 0}, {0, 0.95, 0.01, seconds},
                                          "How long the room goes on sounding: 0.5 is about a second, 0.9 about six.");
    Part blur = part.AddGroup("Blur", "Four short allpasses smear every sound into a dense cloud.");
    // Both sides become one here; the room gets its width from the unequal halves below.
    Signal blurred = blur.Sum({sound.left, sound.right});
    for (double milliseconds : {4.77, 3.59, 12.73, 9.31})
        blurred = blur.Add(ModuleType::kDiffuserDelay, {milliseconds, 0.7, blurred});
    blurred = blurred.As("Out", "The blurred sound.");
    struct Half {
        double blur, delay;
    };
    const auto addHalf = [&](Signal in, Half half) {
        Part wall = part.AddGroup("Wall", "Gives the sound back later, duller and softer.");
        const Signal smeared =
            wall.Add(ModuleType::kDiffuserDelay, {half.blur, 0.6, in.As("In", "What meets the wall.")});
        const Signal soft =
            wall.Add(ModuleType::kOnePole, {100, wall.Add(ModuleType::kSingleDelay, {half.delay, smeared})})[1];
        return wall.Product({soft, length.As("Len", "How much comes back, from 0 to 1.")})
            .As("Out", "What comes back.");
    };
    const Signal inLeft = AddReturn(part, blurred), inRight = AddReturn(part, blurred);
    // A round through both walls takes 30.5 + 71.3 + 22.6 + 60.9 = 185.3 ms and passes Length
    // twice. At 0.5 it returns at a quarter, -12 dB, so -60 dB takes five rounds, about 0.9 s. The
    // times have no simple ratio, else the echoes would fall together and ring.
    const Signal left = addHalf(inLeft, {30.5, 71.3}), right = addHalf(inRight, {22.6, 60.9});
    part.Wire(right, inLeft, 1);
    part.Wire(left, inRight, 1);
    return {part.Sum({sound.left, part.Product({left, volume})}),
            part.Sum({sound.right, part.Product({right, volume})})};
}

Signal AddLimit(Part& section, Signal sound) {
    Part part = section.AddGroup("Limit", "Bends what is louder than 0.78, so that nothing is cut off above 1.",
                                 Part::kOneVoice);
    // 2 / 2.05 is about 0.98, so even the loudest signal ends just below 1. Dividing by the same
    // factor afterwards leaves quiet signals at their level.
    constexpr double kScale = 2.05;  // the saturator ends at 2
    const Signal scaled = part.Product({sound, kScale});
    return part.Product({part.Add(ModuleType::kSaturator2, {0, 0.8, 0, 0, scaled}), 1 / kScale})
        .As("Out", "The same, with rounded peaks.");
}

Stereo AddLimit(Part& section, Stereo sound) { return {AddLimit(section, sound.left), AddLimit(section, sound.right)}; }

Stereo AddEffects(Part& instrument, TPoint place, Stereo sound, const Effects& effects) {
    Part part =
        instrument.AddSection("Effects", place, "Chorus, echo and reverb, for all voices together.", Part::kOneVoice);
    // `sound` is handed from effect to effect, so the order is heard: the echo repeats the chorus,
    // and the room takes in the repeats. The columns 0, 2 and 5 follow from the two, three and two
    // knobs of the effects.
    sound = AddChorus(part.AddGroup("Chorus", "Adds a copy on each side whose delay drifts."), sound, 0, effects.chorus,
                      effects.chorusRate);
    sound = AddEcho(part.AddGroup("Echo", "Two delays that feed each other: the repeats change sides."), sound, 2,
                    effects.echo, effects.echoMilliseconds);
    sound = AddReverb(part.AddGroup("Reverb", "A room: the blurred sound goes back and forth between two walls."),
                      sound, 5, effects.reverb, effects.reverbLength);
    return effects.isLast ? AddLimit(part, sound) : sound;
}

// ---- Displays

void AddScope(Part& instrument, TPoint place, Signal sound, TPoint size) {
    constexpr float kLongest = 50;  // milliseconds
    Part part =
        instrument.AddSection("Scope", place, "Shows the wave, from where it rises through 0.", Part::kOneVoice);
    const bool isWide = size.x > 168;
    // Counted in rows of 88 pixels: a screen 133 high puts the knobs in row (133 + 43) / 88 = 2.
    // The columns 0.5 and 1.5 centre two knobs below three columns.
    const double below = (size.y + 43) / 88.0;
    const Signal time = part.Knob("Time", isWide ? Place{0, 0} : Place{0.5, below}, {1, kLongest, 1, 16},
                                  "How much of the wave is shown, in milliseconds.");
    const Signal zoom = part.Knob("Zoom", isWide ? Place{0, 1} : Place{1.5, below}, {0, 40, 1, 22},
                                  "Makes the wave taller, in decibels.");
    for (const Signal& knob : {time, zoom}) {  // they are no part of a sound
        knob.module->SetSnapIsolate(true);
        knob.module->SetRandomIsolate(true);
    }
    sound = sound.As("Out", "What is shown.");
    // Without its highs a wave rises through 0 only once in a period.
    const Signal start = part.Add(ModuleType::kAudioToGate, {part.Add(ModuleType::kOnePole, {36, sound})[1], 1});
    // The more zoom, the lower the level at the top of the screen: 22 dB become -22 dB, about
    // 0.08, and a wave of that size fills the height.
    const Signal top = part.Add(ModuleType::kLevelToAmplitude, {part.Add(ModuleType::kInvert, {zoom})});
    const Signal scope = part.Add(ModuleType::kScope, {start, 0, time, 0, top, sound});
    scope.module->SetRangeMax(kLongest);
    scope.module->SetInfo("The wave of all voices together.");
    part.Graph(scope, "Wave", {isWide ? 1.0 : 0.0, 0}, size);
}

void AddPlaySection(Part& instrument, TPoint place, Stereo sound, int32_t height, const char* advice) {
    Part part = instrument.AddSection("Play", place, "Says how to play, and shows the keys and the level.");
    const std::string text =
        std::string("Play with the letter keys of this computer, or with any MIDI keyboard.\r\n\r\n") + advice;
    part.Text("Keys", {0, 0}, {136, height - 13}, text.c_str());
    // Each voice has its own gate; the largest of them stays above 0 until the last key is up,
    // which gives the one lamp one value.
    const Signal anyKey = part.Add(ModuleType::kSelectMax, {AddGate(part)});
    part.Lamp(anyKey, "Key", {1.375, 0}, 0, 1, "Lights while a key is down.").module->mAlwaysActive = true;
    part.LevelMeter(sound.left, "Left", {2.3125, 0}, height, "The level on the left, from -48 to 0 decibels.");
    part.LevelMeter(sound.right, "Right", {2.5, 0}, height, "The level on the right, from -48 to 0 decibels.");
}
