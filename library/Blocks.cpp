#include "Blocks.h"

#include "model/graph/TSModul.h"

Signal AddEnvelope(Part part, Signal gate, double attack, double decay, double sustain, double release) {
    const auto time = [&](const char* name, double column, double value) {
        return part.Fader(name, {column, 0}, {0, 80, 1, value},
                          "0 is a millisecond, 20 is 10, 40 is 100, 60 is a second.");
    };
    const Signal a = time("Attack", 0, attack), d = time("Decay", 1, decay);
    const Signal s = part.Fader("Sustain", {2, 0}, {0, 1, 0.01, sustain}, "The level while the key stays down.");
    const Signal shape = part.Add(ModuleType::kEnvelopeADSR, {gate, a, d, s, time("Release", 3, release)});
    part.Graph(shape, "Shape", {4, 0}, {168, 97});
    return shape;
}

Vibrato AddVibrato(Part part, double rate, double pitch, const char* last) {
    const Signal speed = part.Knob("Rate", {0, 0}, {0.1, 10, 0.1, rate}, "Speed of the vibrato, in waves per second.");
    const Signal depth =
        part.Knob("Pitch", {1, 0}, {0, 1, 0.01, pitch}, "How far the vibrato moves the pitch, in semitones.");
    const Signal wheel = part.Knob("Wheel", {2, 0}, {0, 1, 0.01, 0.4}, "What the modulation wheel adds to the pitch.");
    const Signal wobble =
        part.Knob(last, {3, 0}, {0, 24, 0.5, 0}, "How far the vibrato moves the colour of the sound.");
    const Signal wave = part.Add(ModuleType::kLFO, {speed, 1});
    const Signal amount = part.Sum({depth, part.Product({wheel, part.Source(ModuleType::kController, 0, 1, 1)})});
    return {part.Sum({part.Product({wave, amount}), part.Source(ModuleType::kPitchBend, -2, 2)}),
            part.Product({wave, wobble})};
}

Cutoff MoveCutoff(Part& part, Signal rest, Signal semitones) {
    const Signal moving = part.Add(ModuleType::kPitchToFrequency, {part.Sum({part.Smooth(rest, 15), semitones})});
    return {rest, part.Add(ModuleType::kSubtract, {moving, part.Add(ModuleType::kPitchToFrequency, {rest})})};
}

Signal AddTouch(Part& part, double column, double decibels) {
    const Signal touch =
        part.Knob("Touch", {column, 0}, {0, 40, 1, decibels}, "How much softer a gentle touch sounds, in decibels.");
    return part.Product({touch, part.Source(ModuleType::kOnVelocity, -1, 0)});
}

static Signal MakeMono(Signal signal) {
    signal.module->SetMono();
    return signal;
}

Stereo AddOutput(Part& part, Signal left, Signal right, double decibels) {
    const Signal volume = part.Knob("Volume", {2, 0}, {-50, 6, 0.5, decibels}, "Level of the instrument, in decibels.");
    const Signal gain = MakeMono(part.Smooth(MakeMono(part.Add(ModuleType::kLevelToAmplitude, {volume})), 20));
    const auto add = [&](Signal side) {
        const Signal high =
            MakeMono(part.Add(ModuleType::kOnePole, {4, part.Add(ModuleType::kAudioVoiceCombiner, {side})}));
        return MakeMono(part.Product({high, gain}));
    };
    return {add(left), add(right)};
}

// ---- Effects

// Its second input is free for what comes back.
static Signal AddInput(Part& part, Signal sound) { return part.Sum({sound}); }

// One wave moves both sides, in opposite directions.
Stereo AddChorus(Part& part, Stereo sound, double column, double depth, double speed) {
    constexpr double kMiddle = 9;  // milliseconds
    const Signal level =
        part.Knob("Chorus", {column, 0}, {0, 1, 0.01, depth}, "Adds a copy that drifts around the pitch.");
    const Signal rate =
        part.Knob("Rate", {column + 1, 0}, {0.05, 5, 0.05, speed}, "Speed of the drift, in waves per second.");
    const Signal wave = part.Smooth(part.Add(ModuleType::kLFO, {rate, 2.5})[1], 10);
    const auto addSide = [&](Signal dry, Signal time) {
        return part.Sum({dry, part.Product({part.Add(ModuleType::kSingleDelay, {time, dry}), level})});
    };
    return {addSide(sound.left, part.Sum({kMiddle, wave})),
            addSide(sound.right, part.Add(ModuleType::kSubtract, {kMiddle, wave}))};
}

// The repeats change sides and lose their highs.
Stereo AddEcho(Part& part, Stereo sound, double column, double level, double milliseconds) {
    const Signal volume = part.Knob("Echo", {column, 0}, {0, 1, 0.01, level}, "How loud the repeats are.");
    const Signal time =
        part.Knob("Time", {column + 1, 0}, {20, 1000, 5, milliseconds}, "Time between two repeats, in milliseconds.");
    const Signal feedback =
        part.Knob("Repeats", {column + 2, 0}, {0, 0.9, 0.01, 0.4}, "How much of each repeat comes back.");
    const Signal glide = part.Smooth(time, 200);
    const Signal inLeft = AddInput(part, part.Product({sound.left, volume})),
                 inRight = AddInput(part, part.Product({sound.right, volume}));
    const auto addDelay = [&](Signal in) {
        return part.Add(ModuleType::kOnePole, {105, part.Add(ModuleType::kSingleDelay, {glide, in})})[1];
    };
    const Signal left = addDelay(inLeft), right = addDelay(inRight);
    part.Wire(part.Product({right, feedback}), inLeft, 1);
    part.Wire(part.Product({left, feedback}), inRight, 1);
    return {part.Sum({sound.left, left}), part.Sum({sound.right, right})};
}

// Allpasses blur the sound; two long delays keep it alive between them.
Stereo AddReverb(Part& part, Stereo sound, double column, double level, double seconds) {
    const Signal volume = part.Knob("Reverb", {column, 0}, {0, 1, 0.01, level}, "How much of the room is heard.");
    const Signal length =
        part.Knob("Length", {column + 1, 0}, {0, 0.95, 0.01, seconds}, "How long the room goes on sounding.");
    Signal blurred = part.Sum({sound.left, sound.right});
    for (double milliseconds : {4.77, 3.59, 12.73, 9.31})
        blurred = part.Add(ModuleType::kDiffuserDelay, {milliseconds, 0.7, blurred});
    struct Half {
        double blur, delay;
    };
    const auto addHalf = [&](Signal in, Half half) {
        const Signal soft =
            part.Add(ModuleType::kOnePole,
                     {100, part.Add(ModuleType::kSingleDelay,
                                    {half.delay, part.Add(ModuleType::kDiffuserDelay, {half.blur, 0.6, in})})})[1];
        return part.Product({soft, length});
    };
    const Signal inLeft = AddInput(part, blurred), inRight = AddInput(part, blurred);
    const Signal left = addHalf(inLeft, {30.5, 71.3}), right = addHalf(inRight, {22.6, 60.9});
    part.Wire(right, inLeft, 1);
    part.Wire(left, inRight, 1);
    return {part.Sum({sound.left, part.Product({left, volume})}),
            part.Sum({sound.right, part.Product({right, volume})})};
}
