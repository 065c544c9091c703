/*
 * Holds recipes for core macros and cells and turns them into modules on a board. A recipe is
 * either a text for BuildFromText or a function that works with CoreBoard; BuildCoreRecipe then
 * names the result, describes its pins, replaces long wires by buses and arranges the board.
 * CoreBoard::Add calls BuildCoreRecipe again for a macro inside a board, so inner boards are
 * finished before the outer one. The order of the pins ties this together: the texts, the inputs
 * filled by Add and the outputs picked by [1] all count on it.
 */
#include "CoreLibrary.h"

#include <algorithm>
#include <map>
#include <stdexcept>

#include "Arrange.h"
#include "core/model/BuildStructure.h"

namespace {

using namespace ZA;
using namespace ZA::SD;

// ---- Macros. The sample rate exists only at the top of a cell, so those that need it have a pin R.

constexpr const char* kRatePin = "The sample rate: wire SR.R to it.";

// Exp is 2 to the power: pitch 81 gives 440 * 2^(12 / 12) = 880 Hz, and -6 dB gives 2^-0.997,
// about 0.5. A name may be used before it is defined, which is how loops are written; they pass
// through a Unit Delay, else a value would depend on itself within one sample. Select takes its
// second value when the comparison holds: the counter goes on to `next` below the length and to 0
// at it. The last list describes the pins, inputs before outputs.
const CoreRecipe kCoreMacros[] = {
    {"Standard/Pitch to Hz",
     "Turns a pitch into its frequency: 69 is 440 Hz.",
     R"(hz = Multiply (440, Exp (Divide (Subtract (In ("P"), 69), 12)))  Out ("F", hz))",
     {"The pitch, in semitones.", "The frequency, in Hz."}},
    {"Standard/dB to Gain",
     "Turns decibels into a factor: 0 is 1, -6 about a half.",
     R"(Out ("A", Exp (Multiply (In ("L"), 0.1660964))))",
     {"The level, in decibels.", "The factor."}},
    {"Standard/Ramp",
     "Rises from 0 to 1, again and again: the phase of an oscillator.",
     R"(f = In ("F")  r = In ("R")  p = Modulo (Add (Unit Delay (p), Divide (f, r)), 1)  Out ("P", p))",
     {"The frequency, in Hz.", kRatePin, "The phase, from 0 to 1."}},
    {"Standard/Sine",
     "The sine of a phase that takes 1 for a whole period.",
     R"(p = Subtract (Modulo (In ("P"), 1), 0.5)  s = Multiply (p, p)
        a = Add (Multiply (Add (Multiply (s, 12.2712746), -41.2054062), s), 76.580101)
        b = Add (Multiply (Add (Multiply (a, s), -81.5961838), s), 41.341423)
        Out ("Out", Multiply (Add (Multiply (b, s), -6.28318262), p)))",
     {"The phase.", "Its sine, from -1 to 1."}},
    {"Standard/Noise",
     "White noise, a new number with every sample.",
     R"(n = Add (Multiply (Unit Delay (n; Integer), 1664525; Integer), 1013904223; Integer)
        Out ("Out", Multiply (n, 4.656613e-10)))",
     {"From -1 to 1."}},
    {"Standard/1-Pole",
     "A gentle low-pass: each sample moves part of the way towards the input.",
     R"(x = In ("In")  f = In ("F")  r = In ("R")
        a = Minimum (Multiply (Divide (f, r), 6.2831855), 1)
        o = Unit Delay (y)  y = Add (Multiply (Subtract (x, o), a), o)  Out ("Out", y))",
     {"The signal.", "The cutoff, in Hz.", kRatePin, "The signal without its highs."}},
    {"Standard/Folder",
     "Folds back what lies beyond -1 and 1.",
     R"(v = Multiply (In ("In"), In ("Drive"))
        Out ("Out", Subtract (1, Absolute (Subtract (Modulo (Add (v, 1), 4), 2)))))",
     {"The signal.", "The factor before folding.", "The folded signal."}},
    {"Expert/Interpolated Read",
     "Reads an array between two of its elements.",
     R"(t = Array (; 2)  x = In ("X")  size = In ("Size")  i = Or (x, 0)  a = Read (t, i)
        next = Add (i, 1; Integer)  b = Read (t, Select (next, 0, Compare (next, size; Integer, =); Integer))
        Out ("Out", Add (a, Multiply (Subtract (x, i), Subtract (b, a)))))",
     {"The array.", "The place, from 0 on.",
      "The array's second output, for a wave that goes round: the first element follows the last. Without it 0 does.",
      "The value there."}},
    {"Expert/Rising Edge",
     "Lets a signal through only at the sample where it rises above 0.",
     R"(g = In ("G")  r = Router (g, And (Compare (g, 0; >), Compare (Unit Delay (g), 0; <=)))  Out ("Out", r.1))",
     {"The signal.", "Fires once at each rise."}},
    {"Expert/Counter",
     "Counts events from 0 up to below a length, and round again.",
     R"(step = In ("Step")  reset = In ("Reset")  len = In ("Len")
        pos = Unit Delay (Merge (new, Latch (0, reset; Integer); Integer), Merge (step, reset); Integer)
        next = Add (pos, 1; Integer)  new = Select (0, next, Compare (next, len; Integer, <); Integer)
        Out ("Pos", Latch (pos, step; Integer)))",
     {"Each event is a step.", "The next step is 0.", "How many steps there are.", "The number of the step."}},
};

// ---- The voice, in macros small enough to be read

const CoreRecipe kSaw = {"Saw",
                         "A sawtooth whose edge is rounded, so that high notes don't alias.",
                         R"(f = In ("F")  r = In ("R")
       t = Add (Unit Delay (p), Divide (f, r))  w = Router (t, Compare (t, 1; >=))
       p = Merge (w.0, Subtract (w.1, 1))  n = Divide (r, f)
       a = Maximum (Subtract (1, Multiply (p, n)), 0)  b = Maximum (Add (1, Multiply (Subtract (p, 1), n)), 0)
       Out ("Out", Subtract (Add (Subtract (Add (p, p), 1), Multiply (a, a)), Multiply (b, b))))",
                         {"The frequency, in Hz.", kRatePin, "From -1 to 1."}};
// Each sample covers a share of the distance to the gate: 0.01 while the gate is above 0, else
// 0.0005. Two thirds of the way take about 100 samples up and 2000 down, whatever the sample rate.
const CoreRecipe kSoftEnvelope = {"Envelope",
                                  "Follows the gate: quickly up, slowly down.",
                                  R"(g = In ("G")  o = Unit Delay (e)
       e = Add (o, Multiply (Subtract (g, o), Select (0.0005, 0.01, Compare (g, 0; >))))  Out ("Out", e))",
                                  {"The gate.", "The envelope."}};
// x * (27 + x * x) / (27 + 9 * x * x) leaves small signals nearly as they are, turns 1 into 28 /
// 36, about 0.78, and reaches exactly 1 at 3. Beyond that it would climb past 1, so the input is
// first held between -3 and 3.
const CoreRecipe kSoftClip = {"Saturator",
                              "Bends what is loud towards -1 and 1.",
                              R"(x = Minimum (Maximum (In ("In"), -3), 3)  q = Multiply (x, x)
       Out ("Out", Divide (Multiply (x, Add (27, q)), Add (27, Multiply (9, q)))))",
                              {"The signal.", "The same, bent."}};

// Three times the output is subtracted from the input, which makes the tones near the cutoff stand
// out. A small steady input settles at about a quarter, from y = x - 3 * y. The saturator stands
// inside the loop, so the poles get no more than -1 to 1 however strong the resonance is.
void BuildLadder(const SDI::Structure& structure) {
    CoreBoard board(structure);
    const CoreOutput in = board.In("In"), part = board.In("G");
    // The second input stays open here, because the last pole, which will feed it, doesn't exist
    // yet.
    const CoreOutput back = board.Add(IM::kMultiply, {board.Constant(3)});
    CoreOutput last = board.Add(kSoftClip, {board.Add(IM::kSubtract, {in, back})});
    for (int pole = 0; pole < 4; ++pole) last = board.Add(kPole, {last, part});
    // [1] is the pole's output Z, the value of the sample before. The newest value would depend on
    // itself, since this wire leads back to the poles' input.
    board.Wire(last[1], back, 1);
    board.Out("Out", last);
}

const CoreRecipe kLadder = {"Ladder", "Four poles whose output comes back through a saturator.",
                            "",       {"The signal.", "The cutoff, from 0 to 1.", "The filtered signal."},
                            true,     BuildLadder};

// The pins are made in the order of the recipe's texts: frequency, cutoff, gate. The envelope is
// used twice, for the cutoff and for the loudness, so a note gets duller as it fades.
void BuildVoice(const SDI::Structure& structure) {
    CoreBoard board(structure);
    const auto times = [&](CoreOutput a, double b) { return board.Add(IM::kMultiply, {a, board.Constant(b)}); };
    const CoreOutput frequency = board.EventIn("F"), cutoff = board.EventIn("Cut"), gate = board.EventIn("G");
    const CoreOutput first = board.Add(kSaw, {frequency, board.Rate()});
    // The second wave is 0.7 percent higher: 440 and 443 Hz beat about three times a second.
    // Halving the sum brings it back to the range of one wave.
    const CoreOutput second = board.Add(kSaw, {times(frequency, 1.007), board.Rate()});
    const CoreOutput both = times(board.Add(IM::kAdd, {first, second}), 0.5);
    const CoreOutput envelope = board.Add(kSoftEnvelope, {gate});
    // 2 pi * cutoff / rate is the part of the way that a pole goes in one sample: 2000 Hz at a
    // rate of 48000 gives about 0.26. The 0.01 added below keeps the poles moving when the
    // envelope is at 0.
    const CoreOutput open = board.Add(IM::kDivide, {times(cutoff, 6.2831855), board.Rate()});
    const CoreOutput part = board.Add(IM::kAdd, {board.Add(IM::kMultiply, {open, envelope}), board.Constant(0.01)});
    board.Out("Out", board.Add(IM::kMultiply, {board.Add(kLadder, {both, part}), envelope}));
}

// ---- Cells

const CoreRecipe kCoreCells[] = {
    {"Empty Audio Cell", "Computes with every sample. Double-click it to build in it.", ""},
    {"Empty Event Cell", "Computes when an event comes. Double-click it to build in it.", "", {}, false},
    {"One-Pole Filter",
     FindCoreMacro("Standard/1-Pole").info,
     R"(x = In ("In"; Audio)  f = In ("F"; Event)
        a = Minimum (Multiply (Divide (f, SR.R), 6.2831855), 1)
        o = Unit Delay (y)  y = Add (Multiply (Subtract (x, o), a), o)  Out ("Out", y))",
     {"The signal.", "The cutoff, in Hz.", "The signal without its highs."}},
    {"Wave Folder", FindCoreMacro("Standard/Folder").info,
     R"(v = Multiply (In ("In"; Audio), In ("Drive"; Event))
        Out ("Out", Subtract (1, Absolute (Subtract (Modulo (Add (v, 1), 4), 2)))))",
     FindCoreMacro("Standard/Folder").pins},
    {"Step Counter", FindCoreMacro("Expert/Counter").info, FindCoreMacro("Expert/Counter").text,
     FindCoreMacro("Expert/Counter").pins, false},
    {"Synth Voice",
     "Two sawtooth waves, a saturating four-pole filter and an envelope.",
     "",
     {"The frequency, in Hz.", "The cutoff at its highest, in Hz.", "The gate.", "The voice."},
     true,
     BuildVoice},
};

// ---- Boards

// In a macro the text's array stands for one that comes from outside.
void ReplaceArrayByPin(const SDI::Structure& structure) {
    for (const SDI::Module& array : structure.GetModules(kOrdinary)) {
        if (array.GetType() != IM::kArray) continue;
        const SDI::Module pin = AddModule(structure, IM::kArrayIn, "A");
        // The pin goes to the front because the recipe's texts describe the array first.
        structure.MovePinAfter(pin, {});
        // The wires move to the pin before the array is deleted, else they would be lost with it.
        for (const SDI::Connection& wire : structure.GetConnections())
            if (wire.GetSourcePin().GetModule() == array)
                structure.Connect(wire.GetDestinationPin(), pin.GetOutputPin(0));
        structure.SelectOnlyModule(array);
        structure.DeleteSelected();
    }
}

// The way back of a loop, and inputs that branch a lot, would run behind the boxes: they become quick buses.
void ReplaceLongWiresByBuses(const SDI::Structure& structure) {
    constexpr int32_t kManyWires = 3, kAboveOtherWires = -16;
    const std::vector<SDI::Connection> wires = structure.GetConnections();
    const auto branches = [&](const SDI::Connection& wire) {
        return std::ranges::count(wires, wire.GetSourcePin(), &SDI::Connection::GetSourcePin) > 1;
    };
    const auto branchesFromInput = [&](const SDI::Connection& wire) {
        return wire.GetSourcePin().GetModule().GetPinRole() == kInputPin && branches(wire);
    };
    // Wires are counted, not pins: one input that feeds three places is enough, one that feeds two
    // is not, and two that feed two each are.
    const bool isCrowded = std::ranges::count_if(wires, branchesFromInput) >= kManyWires;
    std::map<SDI::Module, SDI::Module> buses;  // by what feeds them
    std::vector<std::pair<SDI::InputPin, SDI::Module>> taps;
    for (const SDI::Connection& wire : wires) {
        const SDI::OutputPin source = wire.GetSourcePin();
        const SDI::InputPin destination = wire.GetDestinationPin();
        const SDI::Module from = source.GetModule(), to = destination.GetModule();
        if (from.GetKind() != kShown || to.GetKind() != kShown) continue;
        const bool isPin = from.GetPinRole() == kInputPin;
        // Only the first input of a Unit Delay takes the value to be kept, so wires to its others
        // stay. Elsewhere the names decide: an output called "Z", as in kPole, or an input called
        // "Back". Without that name the way back would be drawn as a wire.
        const bool goesBack = to.GetType() == IM::kUnitDelay
                                  ? destination.GetIndex() == 0
                                  : source.GetName() == "Z" || destination.GetName() == "Back";
        if (isPin ? !isCrowded || !branches(wire) : !goesBack) continue;
        // The first wire from a module finds an empty entry and creates the bus; later ones share
        // it.
        SDI::Module& bus = buses[from];
        if (!bus) {
            bus = structure.CreateQuickBus(isPin ? from.GetName() : "Loop", source.GetSignalType());
            structure.Connect(bus.GetInputPin(0), source);
            if (!isPin && branches(wire)) bus.GetInputPin(0).GetConnection().SetTerminalOffset(kAboveOtherWires);
        }
        taps.emplace_back(destination, bus);
    }
    // The inputs move only after all wires have been judged, so no test above meets one that has
    // moved already.
    for (const auto& [input, bus] : taps) structure.Connect(input, bus.GetOutputPin(0));
}

constexpr int32_t kPinHeight = 16;

int32_t CountRows(const SDI::Module& module) { return std::max({module.GetInputCount(), module.GetOutputCount(), 1}); }

// Below the top of its box. The shorter column of pins is centred.
int32_t GetPinMiddle(const SDI::Module& module, int32_t index, int32_t pins) {
    // With three inputs and one output the inputs lie at 7, 23 and 39 and the output at 23, level
    // with the middle one.
    return (CountRows(module) - pins + 2 * index + 1) * kPinHeight / 2 - 1;
}

// Pins stand in the order of their ports; two that are in each other's way both give way. Answers where they end.
int32_t PutInOrder(const std::vector<SDI::Module>& pins) {
    constexpr int32_t kStep = kPinHeight + 8;
    // `raised` pushes pins up from the last one, `lowered` pushes them down from the first, and a
    // pin takes the middle of both. Two that want 40 are raised to 16 and 40, lowered to 40 and
    // 64, and end at 28 and 52. The extra entry at the end is so large that the last pin isn't
    // raised.
    std::vector<int32_t> raised(pins.size() + 1, INT32_MAX);
    for (size_t i = pins.size(); i-- > 0;) raised[i] = std::min(pins[i].GetPosition().y, raised[i + 1] - kStep);
    int32_t lowered = -kStep, free = 8;
    for (size_t i = 0; i < pins.size(); ++i) {
        lowered = std::max(pins[i].GetPosition().y, lowered + kStep);
        // `free` keeps the first pin at least 8 from the top and makes up for gaps that the
        // rounding to 4 would narrow.
        const int32_t top = std::max((raised[i] + lowered) / 2 & ~3, free);
        pins[i].SetPosition({0, top});
        free = top + kStep;
    }
    return free;
}

// Collects boxes and wires, lets Diagram place them, then moves the modules to where their boxes
// went. `modules`, `diagram.boxes`, `before` and `behind` share one index, and the wires refer to
// it, so their order must not change in between.
void ArrangeBoard(const SDI::Structure& structure) {
    constexpr int32_t kColumnGap = 28, kLetterWidth = 6, kMargin = 16, kAboveTheRest = -136;
    std::vector<SDI::Module> modules;
    Diagram diagram;
    for (const auto& [role, side] : {std::pair(kInputPin, Diagram::kFirstColumn),
                                     {kOrdinary, Diagram::kBetween},
                                     {kOutputPin, Diagram::kLastColumn}}) {
        for (const SDI::Module& module : structure.GetModules(role)) {
            modules.push_back(module);
            const bool isMacro = module.IsMacro();
            diagram.boxes.push_back({role != kOrdinary ? 0 : (isMacro ? 68 : 44),
                                     CountRows(module) * kPinHeight - 1 + (isMacro ? 12 : 0), side});
        }
    }
    std::vector<int32_t> before(modules.size()), behind(modules.size());  // room for constants and names of buses
    const auto indexOf = [&](const SDI::Module& module) {
        return static_cast<int32_t>(std::ranges::find(modules, module) - modules.begin());
    };
    const auto makeRoom = [&](int32_t& room, const SDI::Module& hidden) {
        // The longest text counts, at 6 pixels a letter and rounded down to a multiple of 4:
        // "Loop" takes 24.
        room = std::max(room, kLetterWidth * static_cast<int32_t>(hidden.GetShortText().size()) & ~3);
    };
    for (const SDI::Connection& wire : structure.GetConnections()) {
        const SDI::Module from = wire.GetSourcePin().GetModule(), to = wire.GetDestinationPin().GetModule();
        // Hidden modules get no box of their own: one that feeds an input widens that box on the
        // left, one fed by an output widens it on the right.
        if (from.GetKind() != kShown)
            makeRoom(before[indexOf(to)], from);
        else if (to.GetKind() != kShown)
            makeRoom(behind[indexOf(from)], to);
        else
            diagram.wires.push_back({indexOf(from), indexOf(to),
                                     GetPinMiddle(from, wire.GetSourcePin().GetIndex(), from.GetOutputCount()),
                                     GetPinMiddle(to, wire.GetDestinationPin().GetIndex(), to.GetInputCount())});
    }
    for (int32_t i = 0; Diagram::Box & box : diagram.boxes) {
        box.width += before[i] + behind[i];
        // What feeds nothing but a bus is read first.
        if (box.side == Diagram::kBetween && behind[i] && !std::ranges::count(diagram.wires, i, &Diagram::Wire::from)) {
            box.side = Diagram::kSecondColumn;
            box.restingTop = kAboveTheRest;
        }
        ++i;
    }
    diagram.Arrange(kColumnGap);

    TRect board = modules.empty() ? TRect{0, 0, 600, 360} : TRect{0, 0, 200, 152};  // room to build in
    for (size_t i = 0; i < modules.size(); ++i) {
        const Diagram::Box& box = diagram.boxes[i];
        const bool isPin = modules[i].GetPinRole() != kOrdinary;
        const int32_t left = box.left - kMargin;
        // The box begins with the room for constants, so the module itself stands `before[i]`
        // further right.
        modules[i].SetPosition({isPin ? 0 : left + before[i], box.top & ~3});
        if (!isPin) board.right = std::max(board.right, left + box.width + kMargin);
        board.bottom = std::max(board.bottom, box.top + box.height + kMargin);
    }
    // PutInOrder starts from the heights set above, so it has to come after them. The board then
    // grows if a pin was pushed below its edge.
    for (const PinRole side : {kInputPin, kOutputPin})
        board.bottom = std::max(board.bottom, PutInOrder(structure.GetModules(side)));
    structure.SetBoardRect(board);
}

}  // namespace

// With input 1 and G 0.25 it goes from 0 to 0.25, 0.44, 0.58. Z is the value before this sample's
// step, which lets a loop be closed around poles. BuildLadder relies on its place as the second
// output, ReplaceLongWiresByBuses on its name.
const CoreRecipe kPole = {"Pole",
                          "Moves part of the way towards its input with each sample.",
                          R"(x = In ("In")  g = In ("G")  z = Unit Delay (y)  y = Add (z, Multiply (Subtract (x, z), g))
       Out ("Out", y)  Out ("Z", z))",
                          {"The signal.", "The part of the way, from 0 to 1.", "The signal without its highs.",
                           "The same a sample earlier."}};

std::span<const CoreRecipe> GetCoreCells() { return kCoreCells; }
std::span<const CoreRecipe> GetCoreMacros() { return kCoreMacros; }

// `path` has to be in the table, as there is no answer for one that isn't. kCoreCells calls this
// while it is initialised, so kCoreMacros must stand above it in this file.
const CoreRecipe& FindCoreMacro(const std::string& path) {
    return *std::ranges::find_if(kCoreMacros, [&](const CoreRecipe& recipe) { return recipe.path == path; });
}

// The steps depend on their order: an array must have become a pin before the pins are counted,
// and the board is arranged last, when buses have replaced wires. A wrong count throws when the
// modules are already built.
void BuildCoreRecipe(const CoreRecipe& recipe, const SDI::Structure& structure) {
    recipe.build ? recipe.build(structure) : (void)BuildFromText(structure, recipe.text, recipe.isAudio);
    if (structure.HasOwnerModule() && !recipe.build) ReplaceArrayByPin(structure);
    const std::string path = recipe.path;
    // "Standard/Sine" becomes "Sine". Without a slash rfind gives npos, and npos + 1 is 0, so the
    // whole path is the name.
    structure.GetOwnerProperties().FindNameProperty().SetString(path.substr(path.rfind('/') + 1));
    structure.GetOwnerProperties().FindInfoProperty().SetString(recipe.info);
    std::vector<SDI::Module> pins = structure.GetModules(kInputPin);
    for (const SDI::Module& pin : structure.GetModules(kOutputPin)) pins.push_back(pin);
    if (pins.size() != recipe.pins.size()) throw std::logic_error("not one text for each pin of " + path);
    for (size_t i = 0; i < pins.size(); ++i) pins[i].GetProperties().FindInfoProperty().SetString(recipe.pins[i]);
    ReplaceLongWiresByBuses(structure);
    ArrangeBoard(structure);
}

// ---- CoreBoard

CoreOutput CoreBoard::In(const char* name) { return AddModule(mStructure, IM::kIn, name); }

CoreOutput CoreBoard::EventIn(const char* name) {
    const CoreOutput pin = In(name);
    SetNumber(pin.module, kSignalModeProperty, true);
    return pin;
}

void CoreBoard::Out(const char* name, CoreOutput signal) { Feed(AddModule(mStructure, IM::kOut, name), {signal}); }

CoreOutput CoreBoard::Constant(double value) {
    const SDI::Module constant = mStructure.CreateQuickConst(kFloatSignal);
    SetNumber(constant, kValueProperty, value);
    return constant;
}

CoreOutput CoreBoard::Rate() { return mStructure.CreateBusPickup().CreateMemberPickup(0, kRateMember); }

CoreOutput CoreBoard::Bus(const char* name, CoreOutput signal) {
    return Feed(mStructure.CreateQuickBus(name, kFloatSignal), {signal});
}

CoreOutput CoreBoard::Add(int32_t type, std::initializer_list<CoreOutput> inputs) {
    return Feed(AddModule(mStructure, type), inputs);
}

CoreOutput CoreBoard::Add(const CoreRecipe& macro, std::initializer_list<CoreOutput> inputs) {
    const SDI::Module module = AddModule(mStructure, IM::kMacro);
    // The macro is filled before it is wired, because its pins come from what is built inside.
    BuildCoreRecipe(macro, module.GetInnerStructure());
    return Feed(module, inputs);
}

void CoreBoard::Wire(CoreOutput from, CoreOutput to, int32_t input) {
    if (!Connect(from.module, from.index, to.module, input))
        throw std::logic_error("no wire from " + from.module.GetName() + " to " + to.module.GetName());
}

CoreOutput CoreBoard::Feed(CoreOutput module, std::initializer_list<CoreOutput> inputs) {
    // Fills the inputs from 0 on. With fewer signals than inputs the rest stay open, as
    // BuildLadder needs for the wire it lays later.
    for (int32_t input = 0; const CoreOutput& from : inputs) Wire(from, module, input++);
    return module;
}
