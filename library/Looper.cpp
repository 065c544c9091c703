/*
 * Builds an instrument as a graph of modules: each function adds modules to a Part, wires them and
 * hands back Signals for the next. MakeLooper turns the clock into Bars, which steer the drum loop
 * and three tapes. Keys, audio input and beat are heard directly and also go to the tapes, each of
 * which picks one of them; the sum then passes effects and volume. The tapes take their sources
 * before that sum, so one tape never records another. Timing rests on kOrder, whose outputs fire
 * one after another within the same tick.
 */
#include <string>

#include "Blocks.h"
#include "Recipes.h"
#include "Sounds.h"
#include "media/samples/TRecordBuffer.h"
#include "model/graph/TSModul.h"
#include "model/records/DisplayViewData.h"
#include "model/records/ICtrlData.h"

// A beat and three tapes that go round with the clock, and keys to play onto them.

namespace {

// A sixteenth is 96 / 16 = 6 clocks. At 24 clocks to a quarter note, four bars at 80 beats a
// minute last 16 * 60 / 80 = 12 seconds, which just fills a tape; at a slower tempo they no longer
// fit.
constexpr int32_t kClocksPerBar = 96, kTapeSeconds = 12;
// Indices of the tape module's outputs, for use in brackets. kTapePlays follows as 2.
enum TapeOutput { kTapeRecords = 1, kTapePlays, kTapeLength = 6 };
enum BeatOutput { kBeatCount = 5 };

// Everything follows the place in the song, so beat and tapes stay together however the clock was started.
struct Bars {
    // start is sent before tick, so a module that gets both already knows of the new bar when the
    // tick arrives.
    Signal number, start, tick, runs;
};

// The order is the point: the first output reads the song position, the second reads whether a bar
// begins there, the third passes the tick on. Position 192 gives bar 2, remainder 0 and start 1;
// position 200 gives bar 2, remainder 8 and start 0. If start were read first, it would still tell
// of the tick before.
Bars AddBars(Part part) {
    const Signal order = part.Add(ModuleType::kOrder, {part.Source(ModuleType::kClock, 1, 1)});
    const Signal clocks = part.Add(ModuleType::kValue, {order, part.Add(ModuleType::kSongPosition)[1]});
    // kModulo has the quotient at output 0 and the remainder at output 1; the functions below use
    // both.
    const Signal bar = part.Add(ModuleType::kModulo, {clocks, kClocksPerBar});
    const Signal start = part.Add(ModuleType::kValue, {order[1], part.Add(ModuleType::kCompare, {1, bar[1]})});
    return {bar.As("Bar", "The number of the bar, from 0."), start.As("One", "1 at the first tick of a bar, else 0."),
            order[2].As("Clk", "The ticks of the clock."),
            part.Source(ModuleType::kStartStop, 1, 1).As("Run", "1 while the clock runs.")};
}

// For what belongs to the performance: no snapshot changes it.
Signal Isolate(Signal control) {
    // The control is handed back, so a call can wrap the making of a knob or button. None of the
    // controls wrapped this way appears in AddLooperPresets.
    control.module->SetSnapIsolate(true);
    control.module->SetRandomIsolate(true);
    return control;
}

// The knob is in decibels, the result is a factor: 0 gives 1, -6 about 0.5, -60 gives 0.001. The
// factor jumps when the knob is turned, so each caller smooths it.
Signal AddGain(Part& part, Place place, double decibels, const char* hint) {
    return part.Add(ModuleType::kLevelToAmplitude, {part.Knob("Level", place, {-60, 6, 0.5, decibels}, hint)});
}

// ---- The beat

struct Slice {
    // Both are in sixteenths. start counts from 0, so 4 is the fifth.
    Signal start, length;
};

Slice AddSlice(Part part) {
    const Signal start = part.Knob("Start", {6, 0}, {0, 31, 1, 0},
                                   "The first sixteenth of what is repeated. It counts when Length is below 32.");
    const Signal length =
        part.Knob("Length", {7, 0}, {1, 32, 1, 32}, "How many sixteenths are repeated: 16 are a bar.");
    const Signal roll = Isolate(part.Button("Roll", {12.0625, 0}, Part::kWhilePressed, "Hold it for a roll."));
    // While Roll is up, the knobs pass. While it is held, 4 and 1 pass instead: a single
    // sixteenth, the first of the second beat, goes round. The knobs are not touched, so their
    // slice returns on release.
    return {part.Add(ModuleType::kCrossfade, {roll, start, 4}).As("LS", "The first sixteenth."),
            part.Add(ModuleType::kCrossfade, {roll, length, 1}).As("LL", "The number of sixteenths.")};
}

// The dice are thrown on each sixteenth for the next one.
Signal AddJumps(Part part, Signal count) {
    const Signal share = part.Knob("Jumble", {8, 0}, {0, 1, 0.01, 0},
                                   "The share of sixteenths that are taken from elsewhere in the beat.");
    // The value is the same each time, but every count sends it again, and that event makes both
    // randomizers draw.
    const Signal middle = part.Add(ModuleType::kValue, {count, 0.5});
    // The draw is 0.5 give or take 0.5, so between 0 and 1, and a jump is due when it lies below
    // the share: at 0.35 about 35 times in a hundred, at 0 not once.
    const Signal jumps = part.Add(ModuleType::kCompare, {share, part.Add(ModuleType::kRandomizer, {0.5, middle})});
    // The draw, from -11.5 to 12.5, is rounded to steps of 2. Jumps are therefore even, and an odd
    // sixteenth is replaced by another odd one, which keeps the off-beats in place. The result can
    // also be 0, which is no jump.
    const Signal distance = part.Add(ModuleType::kQuantize, {2, 0, part.Add(ModuleType::kRandomizer, {12, middle})});
    return part.Product({jumps, distance}).As("SO", "How far the next sixteenth jumps.");
}

Signal AddBeatColour(Part part, Signal sound, Signal runs) {
    const Signal tone =
        part.Knob("Tone", {10, 0}, {50, 130, 1, 130}, "Takes the highs away, as a pitch: 60 is middle C.");
    const Signal gain = AddGain(part, {11, 0}, -2, "How loud the beat is, in decibels.");
    // This opens twenty times as fast as it closes: the first hit keeps its edge, while a stop
    // becomes a short fade and not a click.
    const Signal open = part.Add(ModuleType::kSlewLimiter, {2000, 100, runs});
    const Signal dull = part.Add(ModuleType::kTwoPole, {part.Add(ModuleType::kEventSmoother, {tone}), 0.25, sound})[2];
    return part.Product({dull, open, part.Smooth(gain, 20)}).As("Bt", "The beat.");
}

Signal AddBeat(Part part, const Bars& bars) {
    // Inputs 0 to 6 are filled in the call that makes the loop, so the ones wired later are 7 and
    // 8. Another input in that call would clash with them.
    constexpr int32_t kOffsetInput = 7;
    const Signal sound = AddSoundList(part, "Beat", {0, 0}, GetBeats(), "The loop that plays while the clock runs.");
    const Slice slice = AddSlice(part.AddGroup("Slice", "Chooses the part of the beat that is repeated."));
    const Signal pitch = part.Knob("Pitch", {9, 0}, {-12, 12, 1, 0}, "Tunes the drums, in semitones. The tempo stays.");
    // Pitch 60 leaves the drums as they are, so the knob's -12 to 12 become 48 to 72. The bar
    // number times 16 is the place in sixteenths: bar 3 begins at 48.
    const Signal loop = part.Add(ModuleType::kBeatLoop, {bars.tick, bars.start, part.Sum({pitch, 60}), sound,
                                                         part.Product({bars.number, 16}), slice.start, slice.length});
    // The samples and the Beat list both come from GetBeats(), so that the list selects what was
    // loaded here.
    LoadSounds(loop, "Beats", GetBeats());
    loop.module->SetInterpolation(2);
    loop.module->SetInfo(
        "The beat. A double click opens the sample map: replace a sample there to play your own loop.");
    part.Graph(loop, "Sample", {2, 0}, {232, 33});
    // This can only be wired once the loop exists, since the jumps are drawn from the loop's own
    // count: the module feeds itself.
    part.Wire(AddJumps(part.AddGroup("Jumble", "Lets sixteenths jump by chance."),
                       loop[kBeatCount].As("16", "Counts the sixteenths.")),
              loop, kOffsetInput);
    part.Wire(0.25, loop, kOffsetInput + 1);  // at a slow tempo a longer fade would reach the next hit
    return AddBeatColour(part.AddGroup("Colour", "Tone and level. It fades the beat out when the clock stops."),
                         loop.As("Out", "The plain beat."), bars.runs);
}

// ---- What is played onto the tapes

Signal AddTines(Part part, Signal key, Signal gate) {
    const Signal octave =
        part.Knob("Octave", {0, 0}, {-2, 2, 1, 0}, "Moves the keys by octaves: down for a bass line.");
    const Signal bright = part.Knob("Bright", {1, 0}, {0, 4, 0.05, 1.2}, "From a pure tone at 0 to a hard one at 4.");
    const Signal metal = part.Knob("Metal", {2, 0}, {1, 7, 0.5, 1},
                                   "The kind of overtones: 1 is a piano, 2 is hollow, halves are bells.");
    const Signal decay =
        part.Knob("Decay", {4, 0}, {36, 80, 1, 62}, "How long a held note rings: 40 is 100 ms, 60 a second, 80 ten.");
    const Signal attack =
        part.Knob("Attack", {3, 0}, {4, 64, 1, 8}, "How long a note swells: 20 is 10 ms, 40 is 100 ms, 60 a second.");
    const Signal release = part.Knob("Release", {5, 0}, {24, 70, 1, 40},
                                     "How long it fades when the key is up: 40 is 100 ms, 60 a second.");
    const Signal gain = AddGain(part, {6, 0}, -14, "How loud the keys are, in decibels.");
    // Octave -1 and key 60 give -1 * 12 + 60 = 48.
    const Signal pitch = part.Add(ModuleType::kMultiplyAdd, {octave, 12, key}).As("P", "The pitch, in semitones.");
    // The height of the gate scales the envelope, so a harder hit is louder and, through the depth
    // below, also brighter.
    const Signal ring =
        part.Add(ModuleType::kEnvelopeADR, {gate, attack, decay, release}).As("Env", "The loudness of the note.");
    Part tine = part.AddGroup("Tine", "One sine bends another: the more, the louder the note is.");
    const Signal ratio = metal.As("Met", "The ratio of their frequencies.");
    // The ratio applies to frequencies, not to pitches, so the pitch is turned into hertz here and
    // back into a pitch for the oscillator.
    const Signal hertz = tine.Product({tine.Add(ModuleType::kPitchToFrequency, {pitch}), ratio});
    // The depth is in hertz and grows with the frequency of the bending sine, so Bright has a like
    // effect on low and high keys. Key 69 is 440 Hz: with Metal 2, Bright 1.2 and the envelope at
    // 0.5 the depth is 880 * 1.2 * 0.5 = 528 Hz. It falls with the envelope, so a note grows purer
    // as it fades.
    const Signal depth = tine.Product({hertz, bright.As("Brt", "How far it bends."), ring});
    const Signal bend = tine.Add(ModuleType::kSineFM, {tine.Add(ModuleType::kFrequencyToPitch, {hertz}), 0, depth});
    const Signal tone = tine.Add(ModuleType::kSineFM, {pitch, bend, ring}).As("Out", "The note.");
    // Keys is made without kOneVoice, so up to here each voice has a sound of its own. The tapes
    // and the mix need them as one signal.
    const Signal all = part.Add(ModuleType::kAudioVoiceCombiner, {part.Product({tone, part.Smooth(gain, 20)})});
    // Bending a sine by another of a related frequency can leave a constant offset. Output 0 of
    // this filter keeps the highs, while AddChannel uses output 1 for the lows. Pitch 16 is about
    // 21 Hz, so the offset goes and the audible part stays.
    const Signal clean = part.Add(ModuleType::kOnePole, {16, all});
    clean.module->SetMono();
    return AddLimit(part, clean.As("In", "All keys together."));  // a tape would cut off what is above 1
}

// It starts closed: a microphone beside a loudspeaker would howl.
Signal AddLineIn(Part part, Signal left, Signal right) {
    const Signal gain =
        Isolate(part.Knob("Input", {0, 0}, {0, 8, 0.1, 0},
                          "Lets the audio input in: 0 is off, 1 as it comes. Choose it under System > Audio + MIDI "
                          "Settings. With a microphone, wear headphones."));
    // This is the mean of both sides: 0.8 and 0.8 give 0.8, while a sound on one side only comes
    // out at half its level.
    return part.Product({part.Sum({left, right}), 0.5, part.Smooth(gain, 20)});
}

// ---- A tape

// Two rows of five controls below the waveform.
Place OnDeck(double column, int32_t row) { return {column * 76 / 64, 1.09 + row * 0.87}; }

// Panels 1 and 2 have view data of their own, so the label must be shown in each.
void AddStateLamp(Part& part, Signal signal, const char* name, Place place, const char* hint) {
    const Signal lamp = part.Lamp(signal, name, place, 0, 1, hint);
    for (int32_t panel : {1, 2}) lamp.module->mpCtrlData->GetViewData(panel)->SetLabelHidden(false);
}

// What a deck is told at the start of each round, in this order.
struct Round {
    // The recording has to end before the tape is wound, because the place is worked out from the
    // recorded length. Place and speed must in turn be set before play uses them.
    Signal finish, place, play, record, number;
};

Round AddRounds(Part part, const Bars& bars) {
    const Signal length = Isolate(part.Knob("Bars", OnDeck(0, 1), {1, 4, 1, 2},
                                            "The length of the loop, in bars. The tape holds twelve seconds."));
    // With a length of 2, bar 6 is round 3, remainder 0, and bar 7 is round 3, remainder 1. A
    // round begins where the remainder is 0. Tapes of equal length turn together whenever they
    // were recorded, because all count from the same bar number.
    const Signal round = part.Add(ModuleType::kModulo, {bars.number, length});
    const Signal begins = part.Add(ModuleType::kValue, {bars.start, part.Add(ModuleType::kCompare, {0.5, round[1]})});
    // begins is also sent as 0, in bars that don't open a round. The separator holds those back,
    // or kOrder would fire on them too. One kOrder gives three steps, so its last output drives a
    // second one for the fourth.
    const Signal first = part.Add(ModuleType::kOrder, {part.Add(ModuleType::kSeparator, {0, begins})});
    const Signal then = part.Add(ModuleType::kOrder, {first[2]});
    return {first.As("1", "First: a recording ends."), first[1].As("2", "Second: the tape is wound to its place."),
            then.As("3", "Third: it plays."), then[1].As("4", "Last: it records instead, if that was asked for."),
            round.As("No", "The number of the round.")};
}

// Presses are counted, so that a second one takes the first back.
Signal AddRecordButton(Part part, const Round& round) {
    const Signal press = Isolate(part.Button("Record", OnDeck(0, 0), Part::kWhilePressed,
                                             "Records the next round of the loop, in place of what is on the tape. "
                                             "Press again to call it off."));
    // The request is read first and the counter set to 0 after it; the other way round the request
    // would be gone before it was read. One press leaves remainder 1 and waits, a second makes 2,
    // remainder 0, and calls it off, a third waits again.
    const Signal order = part.Add(ModuleType::kOrder, {round.record});
    const Signal presses = part.Add(ModuleType::kCounter, {part.Add(ModuleType::kValue, {order[1], 0}), press});
    const Signal waits = part.Add(ModuleType::kModulo, {presses, 2})[1];
    AddStateLamp(part, waits, "Waiting", {0.8125, 1.09}, "Lights while the tape waits for its round.");
    // The merge passes on whatever came last: 0 at the first step of a round, then the request at
    // the fourth. Without a new press a recording thus ends after one round; with one, the old
    // recording ends and another starts.
    return part
        .Add(ModuleType::kMerge,
             {part.Add(ModuleType::kValue, {round.finish, 0}), part.Add(ModuleType::kValue, {order, waits})})
        .As("Rec", "1 for the round that is recorded.");
}

struct Winding {
    Signal place, speed;
};

// At half speed every second round begins in the middle of the tape.
Winding AddWinding(Part part, const Round& round, Signal length) {
    const Signal speed = part.List("Speed", OnDeck(3.11, 0), {{"Half", 0.5}, {"As recorded", 1}, {"Double", 2}}, 1,
                                   "From the next round on: an octave lower and slower, or higher and faster.");
    // Round 3 at half speed is 1.5, remainder 0.5, so a tape of 4000 ms starts at 2000. Round 4 is
    // 2, remainder 0, and starts at 0. At speed 1 or 2 the product is whole, so each round starts
    // at 0.
    const Signal share = part.Add(ModuleType::kModulo, {part.Product({round.number, speed}), 1})[1];
    // Both are read only when the tape is wound, so turning Speed doesn't disturb a round that is
    // under way.
    return {part.Add(ModuleType::kValue, {round.place, part.Product({share, length})})
                .As("Pos", "Where the round begins, in milliseconds."),
            part.Add(ModuleType::kValue, {round.place, speed}).As("Spd", "The speed of the round.")};
}

Stereo AddChannel(Part part, Signal sound, double side) {
    const Signal tone =
        part.Knob("Tone", OnDeck(1, 1), {50, 130, 1, 130}, "Takes the highs away, as a pitch: 60 is middle C.");
    const Signal pan = part.Knob("Pan", OnDeck(2, 1), {-1, 1, 0.05, side}, "From -1 on the left to 1 on the right.");
    const Signal gain = AddGain(part, OnDeck(3, 1), 0, "How loud the loop is, in decibels: at 0 as it was played.");
    const Signal mute =
        Isolate(part.Button("Mute", OnDeck(4, 1), Part::kOnOff, "Silences the loop. It goes on turning."));
    // Mute is turned round into a factor, 0 when pressed. It is multiplied in before the
    // smoothing, so that muting fades and doesn't click.
    const Signal level = part.Smooth(part.Product({gain, part.Add(ModuleType::kNot, {mute})}), 20);
    const Signal dull = part.Add(ModuleType::kOnePole, {part.SmoothEvents(tone, 20), sound})[1];
    const Signal placed = part.Add(ModuleType::kStereoPan, {part.SmoothEvents(pan, 200), part.Product({dull, level})});
    // Used by itself, placed stands for output 0, the left side.
    return {placed, placed[1]};
}

struct TapeSources {
    Signal keys, input, beat;
};

Stereo AddTape(Part part, const Bars& bars, const TapeSources& sources, double side) {
    // Inputs 0 to 4 are filled when the deck is made. These two have to wait, because the place
    // depends on the length the deck itself reports.
    constexpr int32_t kPositionInput = 5, kSpeedInput = 6;
    const Signal source = Isolate(
        part.List("Source", OnDeck(1.58, 0), {{"Keys", 0}, {"Input", 1}, {"Beat", 2}}, 0, "What the tape records."));
    // The values of the list count these sources from 0, so both must keep the same order.
    const Signal in = part.Add(ModuleType::kSelector, {source, sources.keys, sources.input, sources.beat});
    const Round round = AddRounds(part.AddGroup("Rounds", "Counts bars, and says when the loop begins again."), bars);
    const Signal record = AddRecordButton(part.AddGroup("Wait", "Keeps a press until the round begins."), round);
    // Without ticks no round begins or ends, so a stopped clock reaches the deck through the last
    // input, as a 1.
    const Signal deck =
        part.Add(ModuleType::kMonoTape, {record, round.play, 1, in, part.Add(ModuleType::kNot, {bars.runs})});
    deck.module->mpRecBuffer->SetLengthMs(1000 * kTapeSeconds);
    deck.module->SetInfo(
        "What is on the tape. To keep it beyond this session, right-click and export it before you save the ensemble.");
    part.Graph(deck, "Tape", {0, 0}, {340, 53});
    // static_cast checks nothing: the tape's view data must be a WaveformViewData on both panels.
    for (int32_t panel : {1, 2})
        static_cast<WaveformViewData*>(deck.module->mpCtrlData->GetViewData(panel))->mShowPosition2 = true;
    AddStateLamp(part, deck[kTapeRecords], "Taping", {0.875, 1.43}, "Lights while the tape records.");
    const Winding winding = AddWinding(part.AddGroup("Wind", "Sets place and speed for each round."), round,
                                       deck[kTapeLength].As("Len", "The length of the recording, in milliseconds."));
    part.Wire(winding.place, deck, kPositionInput);
    part.Wire(winding.speed, deck, kSpeedInput);
    const Signal loop = part.Product({deck, part.Smooth(deck[kTapePlays], 3)});  // else the deck passes its input on
    return AddChannel(part.AddGroup("Channel", "Tone, place and level of the loop."),
                      loop.As("Out", "What the tape plays."), side);
}

Stereo AddVolume(Part part, Stereo sound) {
    const Signal volume = part.Knob("Volume", {0, 0}, {-50, 6, 0.5, -11}, "Level of the instrument, in decibels.");
    const Signal gain = part.Smooth(part.Add(ModuleType::kLevelToAmplitude, {volume}), 20);
    // The volume comes before the limiter, so turning it up can't lift peaks past the limit. The
    // meters below read the limited signal, which is also what goes out.
    const Stereo out = AddLimit(part, {part.Product({sound.left, gain}), part.Product({sound.right, gain})});
    part.LevelMeter(out.left, "Left", {1.25, 0}, 60, "The level on the left, from -48 to 0 decibels.");
    part.LevelMeter(out.right, "Right", {1.5, 0}, 60, "The level on the right, from -48 to 0 decibels.");
    return out;
}

// Each path is the name of a section, a slash and the name of a control, exactly as given where
// they are made. A control that is renamed or gets another range must be changed here too; a
// tape's Speed, for one, has to be 0.5, 1 or 2.
void AddLooperPresets(Recipe& recipe, Part looper) {
    // Values of the Beat list, so they have to agree with GetBeats().
    enum { kBackbeat = 24, kFourBeats = 36, kBroken = 48, kHandDrums = 60 };
    recipe.AddPresets(looper, {
                                  {"First Round", {}},
                                  {"Bass First",
                                   {{"Beat/Beat", kFourBeats},
                                    {"Keys/Octave", -1},
                                    {"Keys/Bright", 2.4},
                                    {"Keys/Decay", 54},
                                    {"Effects/Reverb", 0.05}}},
                                  {"Cut Up",
                                   {{"Beat/Beat", kBroken},
                                    {"Beat/Jumble", 0.35},
                                    {"Beat/Pitch", 2},
                                    {"Keys/Metal", 2},
                                    {"Keys/Bright", 2},
                                    {"Keys/Decay", 50},
                                    {"Keys/Level", -11},
                                    {"Tape 3/Speed", 2}}},
                                  {"Courtyard",
                                   {{"Beat/Beat", kHandDrums},
                                    {"Keys/Metal", 4},
                                    {"Keys/Bright", 0.6},
                                    {"Keys/Decay", 52},
                                    {"Effects/Reverb", 0.25}}},
                                  {"Under Water",
                                   {{"Beat/Pitch", -5},
                                    {"Beat/Tone", 84},
                                    {"Keys/Bright", 0.6},
                                    {"Keys/Attack", 46},
                                    {"Keys/Decay", 70},
                                    {"Keys/Release", 56},
                                    {"Tape 1/Speed", 0.5},
                                    {"Tape 2/Tone", 84},
                                    {"Effects/Chorus", 0.5},
                                    {"Effects/Echo", 0.4},
                                    {"Effects/Repeats", 0.6},
                                    {"Effects/Reverb", 0.3},
                                    {"Output/Volume", -14}}},
                                  {"Bells in Threes",
                                   {{"Beat/Beat", kHandDrums},
                                    {"Beat/Length", 6},
                                    {"Beat/Pitch", 5},
                                    {"Keys/Octave", 1},
                                    {"Keys/Metal", 3.5},
                                    {"Keys/Decay", 66},
                                    {"Tape 2/Speed", 2},
                                    {"Tape 3/Speed", 0.5},
                                    {"Effects/Echo", 0.3},
                                    {"Effects/Reverb", 0.3}}},
                              });
}

}  // namespace

void MakeLooper(Recipe& recipe) {
    Part looper = recipe.AddInstrument(
        "Round Trip", 6,
        "A beat and three tape loops that follow the clock. Record the built-in keys, the audio input or the beat "
        "itself, layer by layer.",
        {0xFFA9B8BC, 0xFFFF5A4A, 0xFF52231B});
    looper.AddNote(
        "Bars counts the clock. The Beat follows it, and each Tape starts its round by it. Keys and Input are heard at "
        "once and go to the tapes, where a Tapedeck records one round and then repeats it. Mix adds everything up.");
    // L and R are made before anything else is wired to the instrument; the loop below counts on
    // them being its inputs 0 and 1.
    const Signal left = looper.AddInput("L", "The left side of what is to be recorded."),
                 right = looper.AddInput("R", "Its right side.");
    Part root(recipe.mEnsemble.mRoot);
    const Signal audioIn = root.GetModule()->FindByType(ModuleType::kAudioIn);
    for (int32_t side : {0, 1}) root.Wire(audioIn[side], looper.GetModule(), side);

    const Bars bars = AddBars(looper.AddGroup("Bars", "Turns the clock into bars.", Part::kOneVoice));
    const Signal beat =
        AddBeat(looper.AddSection("Beat", {0, 0}, "A drum loop at the tempo of the clock.", Part::kOneVoice), bars);
    // The range starts at 0.3, so a soft hit is still heard; AddTines turns the height into
    // loudness and brightness.
    const Signal gate = looper.Source(ModuleType::kGate, 0.3, 1).As("G", "The gate: higher for a harder hit.");
    Part keys = looper.AddSection("Keys", {68, 392}, "A small electric piano to play onto the tapes.");
    Part input = looper.AddSection("Input", {0, 392}, "Lets the audio input in.", Part::kOneVoice);
    const TapeSources sources = {AddTines(keys, AddKey(looper), gate).As("Key", "The sound of the keys."),
                                 AddLineIn(input, left, right).As("In", "The sound of the input."), beat};

    Part desk = looper.AddGroup("Mix", "Adds keys, input, beat and tapes up.", Part::kOneVoice);
    // The same sum goes to both sides, which puts the direct sound in the middle. The loop below
    // then adds the tapes.
    const Signal middle = desk.Sum({sources.keys, sources.input, sources.beat});
    Stereo mix{middle, middle};
    // Each pass adds one tape to the sums so far. The first tape sits in the middle, the second to
    // the left, the third to the right, and their sections stand at 0, 368 and 736.
    for (int32_t i = 0; i < 3; ++i) {
        static constexpr const char* kTerminals[][2] = {{"L1", "R1"}, {"L2", "R2"}, {"L3", "R3"}};
        constexpr double kSides[] = {0, -0.4, 0.4};
        // The string behind c_str() lives until the end of this statement, so the pointer must not
        // be kept beyond it.
        const Stereo tape = AddTape(looper.AddSection(("Tape " + std::to_string(i + 1)).c_str(), {368 * i, 112},
                                                      "Records one round and repeats it.", Part::kOneVoice),
                                    bars, sources, kSides[i]);
        mix = {desk.Sum({mix.left, tape.left.As(kTerminals[i][0], "The left side of a tape.")}),
               desk.Sum({mix.right, tape.right.As(kTerminals[i][1], "The right side of a tape.")})};
    }
    // Chorus and echo start at 0 and only some presets raise them. The Output section still
    // follows, hence isLast is false.
    const Stereo wet = AddEffects(looper, {520, 392}, mix,
                                  {.chorus = 0,
                                   .chorusRate = 0.5,
                                   .echo = 0,
                                   .echoMilliseconds = 375,
                                   .reverb = 0.1,
                                   .reverbLength = 0.6,
                                   .isLast = false});
    const Stereo out = AddVolume(
        looper.AddSection("Output", {972, 392}, "Sets the volume and shows the level.", Part::kOneVoice), wet);
    looper.AddSection("How to Play", {828, 0}, "Says how to play.")
        .Text(
            "Steps", {0, 0}, {248, 49},
            "1. Start the clock: the triangle in the tool bar.\r\n2. Press Record: the tape waits for its round.\r\n"
            "3. Play the letter keys or any MIDI keyboard.\r\n4. To keep a loop, right-click its tape and export it.");
    recipe.Play(out.left, out.right);
    // The presets come last, when the sections and controls they name have been made.
    AddLooperPresets(recipe, looper);
}
