/*
 * Builds an instrument that cuts samples into grains, with a cloud, a filter and an envelope for
 * each voice. The functions for envelope, motion, grains and pitch each make a section of knobs
 * and return its signals, in small structs where there are several. AddCloud wires them all into
 * one grain module, whose two sides pass through the filter. MakeGrains calls them in the order in
 * which the signals are needed, multiplies by the envelope, adds up the voices and only then
 * applies the effects that all notes share.
 */
#include <string>

#include "Blocks.h"
#include "Recipes.h"
#include "Sounds.h"
#include "model/graph/TSModul.h"
#include "model/records/CtrlViewData.h"
#include "model/records/ICtrlData.h"

// A cloud of grains for every key, from a map of six sounds.

namespace {

// The cloud's output for the length of the sample; outputs 0 and 1 are its two sides.
enum CloudOutput { kCloudLength = 2 };

// Below 0 for that share of the grains.
Signal AddChance(Part& part, Signal share, double pitch) {
    // The random value lies within 0.499 of 0, so with 0.5 added it runs from 0.001 to 0.999. That
    // margin makes both ends exact: a share of 0 never gets below 0, and a share of 1 always does.
    // With 0.3, about three grains in ten do.
    return part.Add(ModuleType::kSubtract, {part.Sum({part.Add(ModuleType::kRandom, {pitch, 0.499}), 0.5}), share});
}

// Carries the signals from AddGrainShape to AddCloud. AddGrainShape fills it by position, so the
// order of the members must match its return.
struct GrainShape {
    Signal size, sizeJitter, attack, decay, distance, distanceJitter, direction, spread;
};

// Turns six knobs into eight signals. Size, Density and Chaos work together, so that a change of
// Size keeps the overlap and the relative disorder as they are.
GrainShape AddGrainShape(Part part) {
    const Signal size = part.Knob("Size", {0, 0}, {5, 500, 5, 180}, "Length of a grain, in milliseconds.");
    const Signal density = part.Knob("Density", {1, 0}, {0.2, 10, 0.1, 5},
                                     "How many grains sound at once. Below 1 there are gaps between them.");
    // The range stops short of 0 and 1, so that both the fade in and the fade out keep some
    // length.
    const Signal shape = part.Knob("Shape", {2, 0}, {0.02, 0.98, 0.01, 0.5},
                                   "Where a grain is loudest: near 0 it is plucked, near 1 it swells and breaks off.");
    const Signal chaos =
        part.Knob("Chaos", {3, 0}, {0, 1, 0.01, 0.4}, "At 0 the grains come like clockwork, at 1 like rain.");
    const Signal reverse =
        part.Knob("Reverse", {4, 0}, {0, 1, 0.01, 0}, "The share of grains that play backwards: 1 is all of them.");
    const Signal spread = part.Knob("Spread", {5, 0}, {0, 1, 0.01, 0.7},
                                    "How far the grains fly to the sides: at 0 all stay in the middle.");
    // The cloud wants a time between grains, not a density: 180 ms at density 5 gives a new grain
    // every 36 ms. At density 0.5 a grain of 70 ms is followed by the next after 140 ms, which
    // leaves a gap of 70. Density can't go below 0.2, so nothing is divided by 0.
    const Signal distance = part.Add(ModuleType::kDivide, {size, density});
    // At the default Chaos of 0.4 the length strays by 180 * 0.4 * 0.4 = 28.8 ms and the distance
    // by 36 * 0.4 = 14.4 ms. Attack and decay add up to 1, so a grain has no flat top between
    // them.
    return {size.As("Len", "The length of a grain, in milliseconds."),
            part.Product({size, chaos, 0.4}).As("LnJ", "How far the length strays."),
            shape.As("Att", "The part of a grain in which it fades in."),
            part.Add(ModuleType::kSubtract, {1, shape}).As("Dec", "The part in which it fades out."),
            distance.As("Dst", "The time from grain to grain, in milliseconds."),
            part.Product({distance, chaos}).As("DsJ", "How far that time strays."),
            AddChance(part, reverse, 91).As("Dir", "Below 0 for a grain that plays backwards."),
            spread.As("PnJ", "How far the grains stray to the sides.")};
}

// `pitch` already holds the leap; `jitter` and `slide` go to the cloud as amounts, which it
// applies to each grain.
struct GrainPitch {
    Signal pitch, jitter, slide;
};

// Adds up all that moves the pitch of a voice, in semitones. The cloud reads the sum when a grain
// starts, so a grain that sounds already keeps its pitch.
GrainPitch AddGrainPitch(Part part, Signal key) {
    const Signal tune = part.Knob("Tune", {0, 0}, {-24, 24, 1, 0}, "Moves all grains, in semitones.");
    const Signal detune =
        part.Knob("Detune", {1, 0}, {0, 2, 0.02, 0.06}, "How far each grain strays by chance, in semitones.");
    const Signal leaps =
        part.Knob("Leaps", {2, 0}, {0, 1, 0.01, 0}, "The share of grains that leap by the interval: 1 is all of them.");
    const Signal interval = part.Knob("Interval", {3, 0}, {-24, 24, 1, 12}, "How far they leap, in semitones.");
    const Signal slide =
        part.Knob("Slide", {4, 0}, {-12, 12, 0.2, 0}, "How far the pitch slides within each grain, in semitones.");
    // The comparison gives 1 when the chance is below 0 and otherwise 0, so a grain gets the whole
    // interval or nothing. With Leaps at 0.3 and Interval at -12, about three grains in ten sound
    // an octave lower.
    const Signal leap = part.Product({part.Add(ModuleType::kCompare, {0, AddChance(part, leaps, 94)}), interval});
    // Key 60 with Tune at 0, no bend and a leap of 12 gives 72. The wheel for the pitch bend
    // reaches two semitones either way.
    return {
        part.Sum({key, part.Source(ModuleType::kPitchBend, -2, 2), tune, leap}).As("P", "The pitch of the next grain."),
        detune.As("PJ", "How far it strays, in semitones."), slide.As("PS", "How far it slides, in semitones.")};
}

// `scan` is not final: AddCloud still multiplies it by the level of the voice before it moves the
// position.
struct GrainMotion {
    Signal scan, spray;
};

// The two knobs are independent. With Scan at 0 the note stands still, and Spray alone decides
// which parts of the sample are heard.
GrainMotion AddGrainMotion(Part part) {
    const Signal scan =
        part.Knob("Scan", {0, 0}, {-2, 2, 0.02, 0.2},
                  "How fast a note moves through the sound: 1 as it was made, 0 stands still, below 0 backwards.");
    const Signal spray = part.Knob("Spray", {1, 0}, {0, 1000, 5, 60},
                                   "How far from their place the grains are picked by chance, in milliseconds.");
    return {scan.As("Scn", "How fast a note moves through the sample."),
            spray.As("PsJ", "How far the place of a grain strays.")};
}

// Every note starts at the fader, and wanders through the sample from there.
Signal AddWandering(Part part, Signal gate, Signal speed, Signal start, Signal length) {
    // The modulation wheel adds up to 50 percent of the sample's length to the fader.
    const Signal wheel = part.Source(ModuleType::kController, 0, 50, 1);
    // The gate sends a 0 into the integrator, which sets the way back to nothing for a new note.
    // From then on it adds up the speed, and a negative speed makes the way run backwards.
    const Signal way = part.Add(ModuleType::kIntegrator, {part.Add(ModuleType::kValue, {gate, 0}), speed});
    // Fader and wheel are percentages, so 0.01 * length turns them into milliseconds, the unit of
    // the way. They are read all the time, not only at the start: dragging the fader also moves
    // notes that sound.
    const Signal place = part.Sum({part.Product({part.Sum({start, wheel}), 0.01, length}), way});
    // The remainder, output 1, wraps the place round at the end of the sample. In a sample of 4000
    // ms, fader 80 and wheel 50 make 5200 ms, which becomes 1200.
    return part.Add(ModuleType::kModulo, {place, length})[1].As("Pos", "Where the next grain starts, in milliseconds.");
}

// The fader ends at 99.5 because 100 percent would wrap round to the start of the sample.
Signal AddPositionFader(Part& part, Place place, int32_t width) {
    const Signal fader = part.Fader("Position", place, {0, 99.5, 0.5, 20},
                                    "Where in the sound a note starts, in percent. The modulation wheel adds to it.");
    // Each panel has a view of its own for the same fader, so the shape must be set in both. The
    // view is used at once, so it has to exist for panels 1 and 2.
    for (int32_t panel : {1, 2}) {
        CtrlViewData& view = *fader.module->mpCtrlData->GetViewData(panel);
        view.SetHorizontal(CtrlViewData::kHorizontal);
        view.SetCtrlSize(width, 0);
        view.SetValueHidden(true);
    }
    return fader.As("%", "Where a note starts, in percent.");
}

// Joins everything that decides on a grain. While the key is down the level is 1, as MakeGrains
// multiplies by the envelope later. After the release it follows the loudness, so new grains fade
// to nothing before the voice gets its next note.
Stereo AddCloud(Part part, Signal gate, Signal loudness, const GrainMotion& motion, const GrainShape& shape,
                const GrainPitch& pitch) {
    constexpr int32_t kWaveWidth = 752;
    const Signal sound = AddSoundList(part, "Sound", {0, 0}, GetTextures(), "The sample that the grains are cut from.");
    // The grains of a voice that rests are silent: its next note would hear them, at the old pitch.
    const Signal level = part.Add(ModuleType::kCrossfade, {gate, loudness, 1});
    // Only the gate is wired here. The position depends on the cloud's own length output, so the
    // module must exist before that input can be made, and the others follow below.
    const Signal cloud = part.Add(ModuleType::kGrainCloud, {gate});
    // The same textures fill the list and the map, so that the list's choice finds its sound in
    // the cloud.
    LoadSounds(cloud, "Textures", GetTextures());
    cloud.module->SetInterpolation(2);
    cloud.module->SetInfo(
        "The sound, and where its grains are cut. A double click opens the sample map: replace a sample there to play "
        "your own.");
    part.Graph(cloud, "Sample", {2, 0}, {kWaveWidth, 129});
    // The level slows the note down after the release: as it fades, it comes to rest in the
    // sample.
    const Signal speed =
        part.Product({motion.scan, level}).As("Spd", "How fast the note moves: 1 as the sample was made.");
    const Signal start = AddPositionFader(part, {1.3125, 1.87}, kWaveWidth - 8);
    const Signal position =
        AddWandering(part.AddGroup("Wander", "Moves each note through the sample."), gate, speed, start,
                     cloud[kCloudLength].As("Len", "The length of the sample, in milliseconds."));
    // The order of this list is the order of the cloud's inputs, from 1 for the pitch to 16 for
    // the level; a signal added or moved in the middle shifts all that follow. Input 14 has no
    // knob and stays at 0. It is written as Signal(0) because a braced list in a loop needs one
    // type throughout.
    int32_t input = 1;
    for (const Signal& signal : {pitch.pitch, shape.direction, pitch.jitter, pitch.slide, sound, position, motion.spray,
                                 shape.size, shape.sizeJitter, shape.attack, shape.decay, shape.distance,
                                 shape.distanceJitter, Signal(0), shape.spread, level})
        part.Wire(signal, cloud, input++);
    return {cloud, cloud[1]};
}

// Returns the loudness of a voice, which has three uses: the level of the grains after the
// release, the sweep of the filter and the volume at the output.
Signal AddGrainEnvelope(Part part, Signal gate) {
    // The three times share one scale, in which 20 units are a factor of ten: 0 is 1 ms, 50 about
    // 316 ms and 80 ten seconds.
    const auto time = [&](const char* name, double column, double value, const std::string& what) {
        return part.Knob(name, {column, 0}, {0, 80, 1, value},
                         (what + ": 20 is 10 ms, 40 is 100 ms, 60 a second.").c_str());
    };
    const Signal attack = time("Attack", 0, 50, "How long a note swells");
    const Signal decay = time("Decay", 1, 60, "How long it falls towards Sustain");
    // At the default of 1 there is nothing to fall to, so Decay is heard only once Sustain is
    // turned down.
    const Signal sustain =
        part.Knob("Sustain", {2, 0}, {0, 1, 0.01, 1}, "The level while the key stays down: 1 is the top.");
    const Signal release = time("Release", 3, 60, "How long it fades when the key is up");
    const Signal shape = part.Add(ModuleType::kEnvelopeADSR, {gate, attack, decay, sustain, release});
    part.Graph(shape, "Shape", {4, 0}, {168, 45});
    return shape.As("Env", "The loudness of the note, from 0 to 1.");
}

// Each side passes a low cut and then a resonant filter. The knobs are shared, so both sides are
// always coloured alike.
Stereo AddGrainFilter(Part part, Stereo sound, Signal loudness) {
    const Signal low = part.SmoothEvents(
        part.Knob("Low Cut", {0, 0}, {10, 100, 1, 24}, "Takes away what lies below it, as a pitch: 60 is middle C."),
        50);
    const Signal cutoff =
        part.Knob("Cutoff", {1, 0}, {40, 130, 0.5, 118}, "Takes away what lies above it, as a pitch: 60 is middle C.");
    const Signal resonance = part.SmoothEvents(
        part.Knob("Resonance", {2, 0}, {0, 0.9, 0.01, 0.1}, "Stresses what lies at the cutoff: near 0.9 it whistles."),
        50);
    const Signal sweep =
        part.SmoothKnob("Sweep", {3, 0}, {0, 48, 1, 0}, "How far the filter closes as a note fades, in semitones.");
    // Loudness less 1 is 0 at the top of the envelope and -1 in silence. With Sweep at 24, a
    // loudness of 0.5 lowers the cutoff by 12 semitones. The filter therefore also opens while a
    // note swells.
    const Cutoff moved = MoveCutoff(part, cutoff, part.Product({part.Sum({loudness, -1}), sweep}));
    const auto addSide = [&](Signal side) {
        // Output 0 of the one-pole filter keeps the highs; the drums' Tone knob uses output 1,
        // which keeps the lows.
        const Signal thin = part.Add(ModuleType::kOnePole, {low, side});
        return part.Add(ModuleType::kTwoPoleFM, {moved.rest, moved.moving, resonance, thin})[2];
    };
    return {addSide(sound.left), addSide(sound.right)};
}

void AddGrainPresets(Recipe& recipe, Part garden) {
    // The values of the Sound list, an octave apart. They must match those that AddSoundList gives
    // to the textures, or a preset would pick another sound.
    enum { kVowels = 24, kStrings = 36, kPipe = 48, kHarp = 60, kGlass = 72, kRain = 84 };
    // Paths are the section's name and the knob's name, as built in the functions above. Size
    // divided by Density tells the rhythm: Pipe Clockwork has 125 ms at density 1 and no Chaos, so
    // its grains follow end to end, eight a second. Night Birds has 70 ms at 0.5, so a grain
    // starts every 140 ms on average and half the time is silent.
    recipe.AddPresets(garden, {
                                  {"Slow Choir", {}},
                                  {"Glass Halo",
                                   {{"Cloud/Sound", kGlass},
                                    {"Cloud/Position", 4},
                                    {"Motion/Scan", 0.1},
                                    {"Motion/Spray", 250},
                                    {"Grains/Size", 320},
                                    {"Grains/Reverse", 0.5},
                                    {"Grains/Spread", 1},
                                    {"Pitch/Leaps", 0.3},
                                    {"Envelope/Release", 66},
                                    {"Effects/Reverb", 0.6},
                                    {"Effects/Length", 0.9},
                                    {"Output/Volume", -11.5}}},
                                  {"Harp Dust",
                                   {{"Cloud/Sound", kHarp},
                                    {"Cloud/Position", 45},
                                    {"Motion/Scan", 0},
                                    {"Motion/Spray", 1000},
                                    {"Grains/Size", 160},
                                    {"Grains/Density", 1.6},
                                    {"Grains/Shape", 0.03},
                                    {"Grains/Chaos", 0.9},
                                    {"Grains/Spread", 1},
                                    {"Envelope/Attack", 10},
                                    {"Effects/Echo", 0.35},
                                    {"Output/Volume", -12}}},
                                  {"Rising Bows",
                                   {{"Cloud/Sound", kStrings},
                                    {"Cloud/Position", 30},
                                    {"Motion/Scan", 0.3},
                                    {"Grains/Size", 260},
                                    {"Grains/Density", 7},
                                    {"Pitch/Leaps", 0.3},
                                    {"Pitch/Interval", -12},
                                    {"Filter/Sweep", 24},
                                    {"Envelope/Attack", 48},
                                    {"Output/Volume", -11.5}}},
                                  {"Pipe Clockwork",
                                   {{"Cloud/Sound", kPipe},
                                    {"Cloud/Position", 40},
                                    {"Motion/Scan", 0},
                                    {"Motion/Spray", 900},
                                    {"Grains/Size", 125},
                                    {"Grains/Density", 1},
                                    {"Grains/Shape", 0.04},
                                    {"Grains/Chaos", 0},
                                    {"Pitch/Detune", 0},
                                    {"Pitch/Leaps", 0.3},
                                    {"Pitch/Interval", -12},
                                    {"Envelope/Attack", 0},
                                    {"Envelope/Release", 48},
                                    {"Effects/Echo", 0.4},
                                    {"Effects/Reverb", 0.15},
                                    {"Output/Volume", -12}}},
                                  {"Tuned Rain",
                                   {{"Cloud/Sound", kRain},
                                    {"Cloud/Position", 50},
                                    {"Motion/Scan", 0},
                                    {"Motion/Spray", 1000},
                                    {"Grains/Size", 300},
                                    {"Grains/Density", 2.5},
                                    {"Grains/Chaos", 1},
                                    {"Grains/Spread", 1},
                                    {"Envelope/Attack", 36},
                                    {"Envelope/Release", 64},
                                    {"Effects/Echo", 0.3},
                                    {"Output/Volume", -9}}},
                                  {"Harp Backwards",
                                   {{"Cloud/Sound", kHarp},
                                    {"Cloud/Position", 80},
                                    {"Motion/Scan", -0.5},
                                    {"Motion/Spray", 20},
                                    {"Grains/Size", 400},
                                    {"Grains/Density", 2},
                                    {"Grains/Shape", 0.85},
                                    {"Grains/Chaos", 0.1},
                                    {"Grains/Reverse", 1},
                                    {"Envelope/Attack", 30},
                                    {"Output/Volume", -12}}},
                                  {"Talking Wires",
                                   {{"Cloud/Position", 2},
                                    {"Motion/Scan", 1.6},
                                    {"Motion/Spray", 0},
                                    {"Grains/Size", 30},
                                    {"Grains/Density", 0.8},
                                    {"Grains/Shape", 0.2},
                                    {"Grains/Chaos", 0.1},
                                    {"Grains/Spread", 0.4},
                                    {"Envelope/Attack", 16},
                                    {"Envelope/Release", 44},
                                    {"Effects/Chorus", 0.6},
                                    {"Effects/Reverb", 0.1}}},
                                  {"Night Birds",
                                   {{"Cloud/Sound", kPipe},
                                    {"Cloud/Position", 50},
                                    {"Motion/Scan", 0},
                                    {"Motion/Spray", 800},
                                    {"Grains/Size", 70},
                                    {"Grains/Density", 0.5},
                                    {"Grains/Chaos", 1},
                                    {"Grains/Spread", 1},
                                    {"Pitch/Tune", 12},
                                    {"Pitch/Detune", 1},
                                    {"Pitch/Slide", 7},
                                    {"Envelope/Attack", 20},
                                    {"Effects/Echo", 0.3},
                                    {"Effects/Reverb", 0.5}}},
                              });
}

}  // namespace

// The sections are made in the order in which their signals are needed, not in the order on the
// panel, which the coordinates set. The envelope comes first because both the cloud and the filter
// use its loudness.
void MakeGrains(Recipe& recipe) {
    Part garden = recipe.AddInstrument(
        "Dust Garden", 6,
        "Cuts a sample into grains and scatters them: every key is a cloud. Six sounds lie in its sample map, and your "
        "own can take their places.",
        {0xFFB4B0C4, 0xFFF5B82E, 0xFF4A3C18});
    garden.AddNote(
        "Cloud holds the Grain Cloud and its samples. At the start of each grain it reads what Motion, Grains and "
        "Pitch say at "
        "that moment. The Filter colours the cloud, Output multiplies it by the Envelope, and the two "
        "} add the voices up.");
    // Made once and shared: the gate starts the envelope as well as the cloud, and the key reaches
    // only the pitch.
    const Signal gate = AddGate(garden), key = AddKey(garden);
    const Signal loudness =
        AddGrainEnvelope(garden.AddSection("Envelope", {0, 348}, "Makes a note swell and fade."), gate);
    const GrainMotion motion =
        AddGrainMotion(garden.AddSection("Motion", {0, 236}, "How a note moves through the sample."));
    const GrainShape shape = AddGrainShape(
        garden.AddSection("Grains", {132, 236}, "How long the grains are, and how they follow each other."));
    const GrainPitch pitch = AddGrainPitch(garden.AddSection("Pitch", {520, 236}, "The pitch of each grain."), key);
    const Stereo cloud = AddCloud(garden.AddSection("Cloud", {0, 0}, "The samples, and where the grains are cut."),
                                  gate, loudness, motion, shape, pitch);
    const Stereo sides =
        AddGrainFilter(garden.AddSection("Filter", {844, 236}, "Takes lows and highs away."), cloud, loudness);

    Part output = AddOutputSection(garden, {908, 348});
    const Signal width =
        output.SmoothKnob("Width", {1, 0}, {0, 1, 0.01, 1}, "How far the two sides lie apart: 0 is mono.");
    // The envelope and the touch of the key become one factor for both sides. It is applied behind
    // the filter, so the resonance fades with the note.
    const Signal level = output.Product({loudness, SmoothTouch(output, AddTouch(output, 0, 10))});
    // Halving the sum keeps the middle as loud as the sides when both are equal.
    const Signal centre = output.Product({output.Sum({sides.left, sides.right}), 0.5});
    // At Width 0 both sides get the same middle, at 1 each keeps its own signal.
    const auto addSide = [&](Signal side) {
        return output.Product({output.Add(ModuleType::kCrossfade, {width, centre, side}), level});
    };
    // The voices are added up only after each was multiplied by its own level; afterwards the
    // notes could no longer be told apart.
    const Stereo dry = AddVoices(garden, output, {addSide(sides.left), addSide(sides.right)}, -10);
    // The effects work on the sum, so one set serves all voices and can ring on after a note has
    // ended.
    const Stereo wet = AddEffects(
        garden, {456, 348}, dry,
        {.chorus = 0, .chorusRate = 0.3, .echo = 0, .echoMilliseconds = 375, .reverb = 0.35, .reverbLength = 0.8});
    AddPlaySection(
        garden, {908, 0}, wet, 184,
        "Hold a chord and drag Position.\r\n\r\nA double click on the sample opens the map, for sounds of your own.");
    recipe.Play(wet.left, wet.right);
    // Stands last, when all the sections whose knobs the presets name have been built, those of
    // the effects and the output included.
    AddGrainPresets(recipe, garden);
}
