/*
 * Builds one voice of a string as a graph of core macros: small ones written as text, larger ones
 * wired by the Build functions. BuildCell turns gate and pitch into age, follow, fade, period and
 * loss. Stroke makes a push from them, and Loop sends it through Delay, Smear, Pole and Join and
 * back. A stroke first fades the old note, then sets the age to 0, and the loop uses that age to
 * tell the new wave from the old. Inputs are matched by position, so macro, pin list and call must
 * keep one order.
 */
#include "CoreLibrary.h"
#include "core/model/BuildStructure.h"

// A string as a core cell: a wave goes round a delay of one period, and comes back a little softer and duller.

namespace {
namespace StringCell {

using namespace ZA;
using namespace ZA::SD;

// Shared, because one signal passes through several macros. A pin list holds the inputs, then the
// outputs, in the order in which the macro names them. kDampPin says "the same" and so has to
// follow kRingPin.
constexpr const char *kPitchPin = "The pitch, in semitones: 60 is middle C.",
                     *kGatePin = "The gate: each value above 0 is a stroke of that strength, 0 lets go.",
                     *kPeriodPin = "The period, in samples.", *kAgePin = "Samples since the stroke.",
                     *kFadePin = "The level of what sounds, which falls to 0 before a stroke.",
                     *kFollowPin = "How far values follow with each sample, from 0 to 1.",

                     *kLossPin = "What the wave loses in one round, from 0 to 1.",
                     *kPluckPin = "How strongly it is plucked, from 0 to 1.",
                     *kBowPin = "How strongly it is bowed, from 0 to 1.",
                     *kNoisePin = "How much the stroke scrapes, from 0 to 1.",
                     *kHardPin = "From a thumb at 0 to a pick at 1.",
                     *kPlacePin = "Where it is touched: from 0.02 at the bridge to 0.5 in the middle.",
                     *kRingPin = "How long it rings: 40 is 100 ms, 60 a second.",
                     *kDampPin = "The same while the gate is closed.",
                     *kBrightPin = "How long its highs last, from 0 to 1.",
                     *kStiffPin = "From a thread at 0 to a bar at 1.",
                     *kBuzzPin = "How much it rattles on the bridge, from 0 to 1.",
                     *kDelayPin = "The delay, in samples.",
                     *kLagPin = "By how many samples it delays the lowest partial.", *kWavePin = "The wave.",
                     *kNewPin = "1 once the wave of this note has come round.",
                     *kMemoryPin = "The memory of 8192 samples.";

// ---- What follows from the key

const CoreRecipe kPeriod = {"Period",
                            "How many samples one wave of a pitch lasts.",
                            R"(r = In ("R")  p = Minimum (Maximum (In ("P"), 12), 108)
       Out ("N", Divide (r, Multiply (Exp (Divide (Subtract (p, 69), 12)), 440))))",
                            {"The sample rate.", kPitchPin, kPeriodPin}};
// left counts the samples until the stroke sounds. At a rate of 48000 a stroke sets it to 72, and
// Fad falls from 72/72 to 1/72. Meanwhile Fol is 0, which holds the filters for the old note. At 0
// the age starts again, Fad is back at 1, and Fol is 1 for one sample, so that the filters jump to
// the new note; after that it is 0.008, and left rests at -1. A second stroke within the wait
// keeps the running count and doesn't prolong it.
const CoreRecipe kStart = {"Start",
                           "Before a stroke sounds, the note before it fades for 1.5 milliseconds.",
                           R"(g = In ("G")  hit = Router (g, Compare (g, 0; >))  next = Subtract (Unit Delay (left), 1)
       wait = Or (Multiply (In ("R"), 0.0015), 0)
       left = Merge (Maximum (next, -1), Latch (Select (wait, next, Compare (next, 0; >=)), hit.1))
       waits = Compare (left, 0; >)  starts = Compare (left, 0; =)
       age = Select (Add (Unit Delay (age), 1), 0, starts)  Out ("Age", age)
       Out ("Fol", Select (Select (0.008, 1, starts), 0, waits))
       Out ("Fad", Select (1, Multiply (left, Divide (1, wait)), waits)))",
                           {kGatePin, "The sample rate.", kAgePin, kFollowPin, kFadePin}};
// Exp counts in octaves. Middle C with a time of 60 loses 2 to the power of 7.22 - 2.5 - 9.96, or
// 0.026, in a round, so after the 262 rounds of a second about a thousandth is left. An octave
// higher the loss falls only by the root of 2 while the rounds double: the note lasts 0.7 times as
// long. With the gate closed the smaller time counts, so letting go never lengthens a note.
const CoreRecipe kLoss = {"Loss",
                          "Turns a time into the loss of one round. High strings end sooner.",
                          R"(p = In ("P")  g = In ("G")  ring = In ("Rng")
       time = Select (Minimum (ring, In ("Dmp")), ring, Compare (g, 0; >))
       Out ("Los", Minimum (Exp (Subtract (Subtract (7.22, Divide (p, 24)), Multiply (time, 0.166))), 0.9)))",
                          {kPitchPin, kGatePin, kRingPin, kDampPin, kLossPin}};

// ---- The stroke

const CoreRecipe kPush = {"Push",
                          "A pluck pushes for one period. A bow goes on, and gives back what the string loses.",
                          R"(loss = In ("Los")  g = In ("G")  hit = Router (g, Compare (g, 0; >))
       pluck = Select (0, Multiply (hit.1, In ("Plk")), first)  bow = Multiply (g, In ("Bow"))
       first = Compare (In ("Age"), In ("N"); <)
       Out ("Wav", Add (pluck, Multiply (bow, loss)))  Out ("Noi", Add (pluck, Multiply (bow, Square Root (loss)))))",
                          {kLossPin, kGatePin, kPluckPin, kBowPin, kAgePin, kPeriodPin, "The level of the pulse.",
                           "The level of the noise."}};
// At a place of 0.16 the output is 1.26 for 0.16 of the period and -0.24 for the rest, which adds
// up to 0. Without the subtraction of w a constant push would enter the loop and pile up there
// under a bow. Dividing by the root of w keeps thin pulses from being much weaker than wide ones.
const CoreRecipe kPulse = {"Pulse",
                           "How a plucked string pulls at its bridge: the nearer the finger, the thinner the pulse.",
                           R"(new = Compare (In ("Age"), 1; <)
       p = Select (Modulo (Add (Unit Delay (p), Divide (1, In ("N"))), 1), 0, new)  w = Maximum (In ("Plc"), 0.02)
       Out ("Out", Multiply (Subtract (Compare (p, w; <), w), Divide (0.6, Square Root (w)))))",
                           {kAgePin, kPeriodPin, kPlacePin, "The pulse."}};
const CoreRecipe kBlend = {
    "Blend",
    "Pulse and noise, each at its level.",
    R"(a = In ("Wav")  b = In ("Noi")  pulse = Multiply (a, In ("A"))  noise = Multiply (b, In ("B"))
       Out ("Out", Add (pulse, Multiply (Subtract (noise, pulse), In ("Mix")))))",
    {"The level of the pulse.", "The level of the noise.", "The pulse.", "The noise.", kNoisePin, "Both."}};
// w / (n + w) stays between 0 and 1 however high the cutoff lies, so Hrd needs no limits and may
// leave its range. Middle C at a rate of 48000 has n = 183.5: at 0.8 w is 175 and G 0.49, at 0 G
// is 0.03.
const CoreRecipe kHardness = {"Hardness",
                              "A cutoff from the pitch up to six octaves above it.",
                              R"(n = In ("N")  w = Multiply (Exp (Multiply (In ("Hrd"), 6)), 6.2831855)
       Out ("G", Divide (w, Add (n, w))))",
                              {kPeriodPin, kHardPin, "The cutoff, as a Pole takes it."}};

void BuildStroke(const SDI::Structure& structure) {
    CoreBoard board(structure);
    const CoreOutput age = board.In("Age"), period = board.In("N"), loss = board.In("Los"), gate = board.In("G"),
                     pluck = board.In("Plk"), bow = board.In("Bow"), place = board.In("Plc"), noise = board.In("Noi"),
                     hard = board.In("Hrd"), fade = board.In("Fad");
    // A bowed pulse comes round in step and adds up to its level divided by the loss. Push
    // therefore multiplies the bow by the loss: at 0.026 it settles at 0.026 / 0.026, as strong as
    // a pluck. Noise adds up by its power, so its level, push[1], takes the root of the loss.
    const CoreOutput push = board.Add(kPush, {loss, gate, pluck, bow, age, period});
    const CoreOutput pulse = board.Add(kPulse, {age, period, place});
    const CoreOutput raw =
        board.Add(kBlend, {push, push[1], pulse, board.Add(FindCoreMacro("Standard/Noise"), {}), noise});
    const CoreOutput cutoff = board.Add(kHardness, {period, hard});
    // The fade comes before the poles, so that what they remember of the old note sinks too before
    // the new stroke enters them.
    const CoreOutput faded = board.Add(IM::kMultiply, {raw, fade});
    board.Out("Out", board.Add(kPole, {board.Add(kPole, {faded, cutoff}), cutoff}));
}

const CoreRecipe kStroke = {"Stroke",
                            "What sets the string going: a pulse and noise, made soft by two poles.",
                            "",
                            {kAgePin, kPeriodPin, kLossPin, kGatePin, kPluckPin, kBowPin, kPlacePin, kNoisePin,
                             kHardPin, kFadePin, "The push."},
                            true,
                            BuildStroke};

// ---- The delay

const CoreRecipe kRecord = {"Record",
                            "Stores each sample in the next element, round and round.",
                            R"(t = Array (; 2)  w = And (Add (Unit Delay (w; Integer), 1; Integer), 8191)
       Write (t, w, In ("In"))  Out ("Now", w))",
                            {kMemoryPin, kWavePin, "The element that is written."}};
// For a delay of 2.7 the four are 1, 2, 3 and 4 elements behind Now, and X is 0.7. The limit of 2
// keeps the newest of them behind the element being written, and 8180 keeps the oldest within the
// memory. And with 8191 wraps the index, also below 0: -99 becomes 8093. It works because 8192 is
// a power of 2.
const CoreRecipe kTaps = {
    "Taps",
    "Reads the four samples around a moment in the past.",
    R"(t = Array (; 2)  now = In ("Now")  d = Minimum (Maximum (In ("D"), 2), 8180)  whole = Or (d, 0)
       k = Subtract (now, whole; Integer)
       Out ("S1", Read (t, And (Add (k, 1; Integer), 8191)))  Out ("S2", Read (t, And (k, 8191)))
       Out ("S3", Read (t, And (Add (k, -1; Integer), 8191)))  Out ("S4", Read (t, And (Add (k, -2; Integer), 8191)))
       Out ("X", Subtract (d, whole)))",
    {kMemoryPin, "The element that is written.", kDelayPin, "The newest.", "The second.", "The third.", "The oldest.",
     "Where the moment lies between S2 and S3, from 0 to 1."}};
// At X = 0 this gives S2, at 1 S3, so the curve has no jump when the delay passes a whole number.
// Halfway it is 9/16 of both inner samples less 1/16 of both outer ones: 0, 1, 1, 0 gives 1.125.
const CoreRecipe kBetween = {"Between",
                             "A curve through four samples. A straight line would make some keys duller than others.",
                             R"(a = In ("S1")  b = In ("S2")  c = In ("S3")  d = In ("S4")  x = In ("X")
       bend = Multiply (Subtract (Add (b, c), Add (a, d)), Multiply (Subtract (1, x), 0.25))
       Out ("Out", Add (b, Multiply (Add (Subtract (c, b), bend), x))))",
                             {"The newest sample.", "The second.", "The third.", "The oldest.",
                              "The place between S2 and S3, from 0 to 1.", "The value there."}};
// The memory is not cleared. What was written before the stroke is still read for D samples after
// it, and is replaced by 0 until the age is greater than D.
const CoreRecipe kStop = {"Stop",
                          "A stroke stops the note before it: nothing arrives until the new wave has come round.",
                          R"(x = In ("In")  new = Compare (In ("Age"), In ("D"); >)
       Out ("Out", Multiply (Select (0, x, new), In ("Fad")))  Out ("New", new))",
                          {kWavePin, kAgePin, kDelayPin, kFadePin, "The wave of this note alone.", kNewPin}};

void BuildDelay(const SDI::Structure& structure) {
    CoreBoard board(structure);
    const CoreOutput in = board.In("Back"), delay = board.In("D"), age = board.In("Age"), fade = board.In("Fad");
    const CoreOutput memory = BuildFromText(structure, "Array (; 8192)").front();
    // Record and Taps share one memory, and Taps counts back from the element that Record reports.
    const CoreOutput taps = board.Add(kTaps, {memory, board.Add(kRecord, {memory, in}), delay});
    const CoreOutput stop =
        board.Add(kStop, {board.Add(kBetween, {taps, taps[1], taps[2], taps[3], taps[4]}), age, delay, fade});
    board.Out("Out", stop);
    board.Out("New", stop[1]);
}

const CoreRecipe kDelay = {
    "Delay", "The way along the string and back.",
    "",      {"The wave that sets out.", kDelayPin, kAgePin, kFadePin, "The wave that arrives.", kNewPin},
    true,    BuildDelay};

// ---- The string

const CoreRecipe kGlide = {"Glide",
                           "Follows without steps, but jumps with a stroke.",
                           R"(o = Unit Delay (y)
       y = Add (o, Multiply (Subtract (In ("In"), o), In ("Fol")))  Out ("Out", y))",
                           {"The value.", kFollowPin, "The same, smooth."}};
// When the pitch jumps, highs would slip through before the new filter is there.
const CoreRecipe kClose = {"Close",
                           "A Glide for the cutoff: it opens without steps, but closes at once.",
                           R"(x = In ("In")  fol = In ("Fol")  o = Unit Delay (y)
       y = Select (o, Minimum (x, Add (o, Multiply (Subtract (x, o), fol))), Compare (fol, 0; >))  Out ("Out", y))",
                           {"The cutoff.", kFollowPin, "The same, or lower."}};
// s grows with the period, so a given partial loses nearly the same share in each round on every
// key. A Pole with G = 1 / (lag + 1) delays the lows by just lag samples. Middle C at 0.72 and a
// rate of 48000: s = 0.47, lag = 0.19, G = 0.84.
const CoreRecipe kDullness = {"Dullness",
                              "The Pole that takes the highs out of each round.",
                              R"(s = Multiply (In ("N"), Exp (Subtract (-5, Multiply (In ("Bri"), 5))))
       lag = Subtract (Square Root (Add (Multiply (s, s), 0.25)), 0.5)  Out ("G", Divide (1, Add (lag, 1)))  Out ("Lag", lag))",
                              {kPeriodPin, kBrightPin, "The cutoff, as a Pole takes it.", kLagPin}};
// One Allpass delays the very lowest tones by e + 1 samples, and dividing by 0.25 counts four of
// them. The term with 0.8 corrects this for the lowest partial, which is delayed a little less. At
// Stf = 0 A is 0 and Lag 4; at 1 and a period of 183.5 they are 0.917 and 87.7 instead of 92.1.
const CoreRecipe kStiffness = {"Stiffness",
                               "The four allpasses that let the highs come round sooner.",
                               R"(n = In ("N")  s = Multiply (In ("Stf"), 0.12)  e = Multiply (n, s)
       Out ("A", Divide (e, Add (e, 2)))
       Out ("Lag", Divide (Add (e, 1), Add (Multiply (Multiply (s, Add (s, Divide (2, n))), 0.8), 0.25))))",
                               {kPeriodPin, kStiffPin, "The factor of an Allpass.", kLagPin}};

void BuildTuning(const SDI::Structure& structure) {
    CoreBoard board(structure);
    const CoreOutput period = board.In("N"), stiff = board.In("Stf"), bright = board.In("Bri");
    const CoreOutput stiffness = board.Add(kStiffness, {period, stiff}),
                     dullness = board.Add(kDullness, {period, bright});
    // Without this the filters would make each round longer and the string flat. Middle C at a
    // rate of 48000, with Stf 0.06 and Bri 0.72: 183.5 - (9.3 + 0.2) = 174.
    board.Out("D", board.Add(IM::kSubtract, {period, board.Add(IM::kAdd, {stiffness[1], dullness[1]})}));
    board.Out("A", stiffness);
    board.Out("G", dullness);
}

const CoreRecipe kTuning = {
    "Tuning",
    "Sets the filters of the loop, and shortens the delay by the time that they take.",
    "",
    {kPeriodPin, kStiffPin, kBrightPin, kDelayPin, "The factor of an Allpass.", "The cutoff, as a Pole takes it."},
    true,
    BuildTuning};
// Only the upper half of the wave counts, and at most 0.5 of it, so the delay shrinks by no more
// than 0.5 percent: 174 samples by 0.87. The Unit Delay keeps the wave from depending on itself
// within one sample.
const CoreRecipe kBridge = {"Bridge",
                            "A string that swings towards a flat bridge lies on it, and is shorter for that moment.",
                            R"(d = In ("D")  buzz = Multiply (In ("Buz"), 0.01)
       Out ("D", Multiply (d, Subtract (1, Multiply (buzz, Minimum (Maximum (Unit Delay (In ("Back")), 0), 0.5))))))",
                            {kDelayPin, kBuzzPin, kWavePin, kDelayPin}};
const CoreRecipe kAllpass = {"Allpass",
                             "Delays the lows more than the highs, and takes nothing away.",
                             R"(x = In ("In")  a = In ("A")
       y = Add (Unit Delay (x), Multiply (Subtract (Unit Delay (y), x), a))  Out ("Out", y))",
                             {kWavePin, "From 0, which delays all by one sample, to below 1.", kWavePin}};

void BuildSmear(const SDI::Structure& structure) {
    CoreBoard board(structure);
    CoreOutput wave = board.In("In");
    const CoreOutput factor = board.In("A");
    // kStiffness reckons with four. Another number here needs another Lag there, or the string
    // goes out of tune.
    for (int i = 0; i < 4; ++i) wave = board.Add(kAllpass, {wave, factor});
    board.Out("Out", wave);
}

const CoreRecipe kSmear = {"Smear", "In a stiff string the highs travel faster, which puts its partials out of tune.",
                           "",      {kWavePin, "The factor of an Allpass.", kWavePin},
                           true,    BuildSmear};
// New is asked a second time, after Stop, because the allpasses and the Pole still hold the old
// note when the stroke begins. By the time New is 1 they have been fed silence for a whole delay.
const CoreRecipe kJoin = {"Join",
                          "What is left of the wave, and the stroke. Nothing swings wider than 4.",
                          R"(left = Multiply (Select (0, In ("In"), In ("New")), Subtract (1, In ("Los")))
       Out ("Out", Minimum (Maximum (Add (left, In ("Str")), -4), 4)))",
                          {kWavePin, kNewPin, kLossPin, "The stroke.", kWavePin}};

void BuildLoop(const SDI::Structure& structure) {
    CoreBoard board(structure);
    const CoreOutput age = board.In("Age"), follow = board.In("Fol"), period = board.In("N"), bright = board.In("Bri"),
                     stiff = board.In("Stf"), buzz = board.In("Buz"), loss = board.In("Los"), stroke = board.In("Str"),
                     fade = board.In("Fad");
    const CoreOutput tuning = board.Add(kTuning, {period, stiff, bright});
    // The Delay is placed without inputs, for the wave that it takes is made further down. A Glide
    // holds the old delay during the fade, so the old note ends at its own pitch.
    const CoreOutput bridge = board.Add(kBridge, {board.Add(kGlide, {tuning, follow}), buzz}),
                     delay = board.Add(kDelay, {});
    // The cutoff takes a Close: from 0.9 to 0.4 it falls at once, from 0.4 to 0.9 it first moves
    // to 0.404.
    const CoreOutput smear = board.Add(kSmear, {delay, board.Add(kGlide, {tuning[1], follow})}),
                     dull = board.Add(kPole, {smear, board.Add(kClose, {tuning[2], follow})});
    const CoreOutput wave = board.Add(kJoin, {dull, delay[1], board.Add(kGlide, {loss, follow}), stroke});
    // Closes the first of the two ways back: input 2 of Bridge is "Back".
    board.Wire(wave, bridge, 2);
    // The second way back. The order has to be that of the In calls in BuildDelay: Back, D, Age,
    // Fad.
    for (int32_t input = 0; const CoreOutput& from : {wave, bridge, age, fade}) board.Wire(from, delay, input++);
    board.Out("Out", wave);
}

const CoreRecipe kLoop = {
    "Loop",
    "The string itself: the wave goes round once in each period.",
    "",
    {kAgePin, kFollowPin, kPeriodPin, kBrightPin, kStiffPin, kBuzzPin, kLossPin, "The stroke.", kFadePin, kWavePin},
    true,
    BuildLoop};

// The order of the EventIn calls is that of the pins in kCell, and users of the cell connect by
// it.
void BuildCell(const SDI::Structure& structure) {
    CoreBoard board(structure);
    const CoreOutput pitch = board.EventIn("P"), ring = board.EventIn("Rng"), damp = board.EventIn("Dmp"),
                     bright = board.EventIn("Bri"), stiff = board.EventIn("Stf"), buzz = board.EventIn("Buz"),
                     gate = board.EventIn("G"), pluck = board.EventIn("Plk"), bow = board.EventIn("Bow"),
                     place = board.EventIn("Plc"), noise = board.EventIn("Noi"), hard = board.EventIn("Hrd");
    const CoreOutput start = board.Add(kStart, {gate, board.Rate()});
    const CoreOutput age = board.Bus("Age", start), follow = board.Bus("Fol", start[1]),
                     fade = board.Bus("Fad", start[2]);
    const CoreOutput period = board.Bus("N", board.Add(kPeriod, {board.Rate(), pitch}));
    const CoreOutput loss = board.Bus("Los", board.Add(kLoss, {pitch, gate, ring, damp}));
    const CoreOutput stroke = board.Add(kStroke, {age, period, loss, gate, pluck, bow, place, noise, hard, fade});
    const CoreOutput wave = board.Add(kLoop, {age, follow, period, bright, stiff, buzz, loss, stroke, fade});
    // The fade inside the loop only reaches what leaves the delay, so the output is faded as well.
    // When fade jumps back to 1, Join already keeps the old wave out, and no click is heard.
    board.Out("Out", board.Add(IM::kMultiply, {wave, fade}));
}

const CoreRecipe kCell = {"String",
                          "A string that is plucked or bowed: a stroke goes round and round in a delay of one period.",
                          "",
                          {kPitchPin, kRingPin, kDampPin, kBrightPin, kStiffPin, kBuzzPin, kGatePin, kPluckPin, kBowPin,
                           kPlacePin, kNoisePin, kHardPin, "The sound of the string."},
                          true,
                          BuildCell};

}  // namespace StringCell
}  // namespace

const CoreRecipe& GetStringCell() { return StringCell::kCell; }
