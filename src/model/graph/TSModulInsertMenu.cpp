// The menus that insert modules. Each entry carries its module type as a command; the application adds its libraries.

#include <initializer_list>

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "uia/HMenu.h"

using ZA::UIA::HMenu;

namespace {

constexpr int32_t kFirstModuleCommand = 5000;  // plus the type

struct Item {
    const char* text = nullptr;  // null: a separator
    int32_t type = 0;
};
constexpr Item kLine{};

void AppendItems(HMenu& menu, std::initializer_list<Item> items) {
    for (const Item& item : items) {
        if (item.text)
            menu.InsertItem(-1, item.text, kFirstModuleCommand + item.type);
        else
            menu.InsertSeparator(-1);
    }
}

HMenu CreateSubmenu(int32_t& counter) {
    ++counter;
    HMenu menu;
    menu.CreatePopup();
    return menu;
}

void AppendSubmenu(HMenu& menu, const char* text, int32_t& counter, std::initializer_list<Item> items) {
    HMenu submenu = CreateSubmenu(counter);
    AppendItems(submenu, items);
    menu.InsertSubmenu(-1, text, submenu);
}

void AppendOscillators(HMenu& menu, int32_t& counter) {
    HMenu submenu = CreateSubmenu(counter);
    AppendItems(submenu, {{"Sawtooth", 170},
                          {"Saw FM", 171},
                          {"Saw Sync", 172},
                          {"Saw Pulse", 173},
                          {"Bi-Saw", 174},
                          kLine,
                          {"Triangle", 175},
                          {"Tri FM", 176},
                          {"Tri Sync", 177},
                          kLine,
                          {"Tri/Par Symm", 178},
                          kLine,
                          {"Parabol", 179},
                          {"Par FM", 180},
                          {"Par Sync", 181},
                          {"Par PWM", 182},
                          kLine,
                          {"Sine", 183},
                          {"Sine FM", 184},
                          {"Sine Sync", 185},
                          {"Multi-Sine", 186},
                          kLine,
                          {"Pulse", 187},
                          {"Pulse FM", 188},
                          {"Pulse Sync", 189},
                          {"Pulse 1-ramp", 190},
                          {"Pulse 2-ramp", 191},
                          {"Bi-Pulse", 192},
                          kLine,
                          {"Impulse", 193},
                          {"Impulse FM", 194},
                          {"Impulse Sync", 195},
                          kLine});
    AppendSubmenu(submenu, "Multistep", counter,
                  {{"4-Step", 196},
                   {"4-Ramp", 197},
                   {"5-Step", 198},
                   {"5-Ramp", 199},
                   {"6-Step", 200},
                   {"6-Ramp", 201},
                   {"8-Step", 202},
                   {"8-Ramp", 203}});
    AppendItems(
        submenu,
        {kLine, {"Ramp", 207}, {"Clock Oscillator", 241}, kLine, {"Noise", 204}, {"Random", 205}, {"Geiger", 206}});
    menu.InsertSubmenu(-1, "Oscillator", submenu);
}

void AppendMidi(HMenu& menu, int32_t& counter) {
    AppendSubmenu(menu, "MIDI In", counter,
                  {{"Note Pitch", 50},
                   {"Pitchbend", 51},
                   kLine,
                   {"Gate", 52},
                   {"Single Trig. Gate", 53},
                   {"Sel. Note Gate", 54},
                   kLine,
                   {"On Velocity", 55},
                   {"Off Velocity", 56},
                   kLine,
                   {"Controller", 57},
                   kLine,
                   {"Ch. Aftertouch", 58},
                   {"Poly Aftertouch", 59},
                   {"Sel. Poly AT", 60},
                   kLine,
                   {"Program Change", 61},
                   kLine,
                   {"Start/Stop", 62},
                   {"1/96 Clock", 63},
                   {"Sync Clock", 240},
                   {"Song Position", 64},
                   kLine,
                   {"Channel Message", 532}});
    AppendSubmenu(menu, "MIDI Out", counter,
                  {{"Note Pitch/Gate", 80},
                   {"Pitchbend", 81},
                   kLine,
                   {"Controller", 82},
                   kLine,
                   {"Ch. Aftertouch", 83},
                   {"Poly Aftertouch", 84},
                   {"Sel. Poly AT", 85},
                   kLine,
                   {"Program Change", 86},
                   kLine,
                   {"Start/Stop", 87},
                   {"1/96 Clock", 88},
                   {"Song Position", 89},
                   kLine,
                   {"Channel Message", 533}});
}

void AppendSignals(HMenu& menu, int32_t& counter) {
    AppendSubmenu(menu, "Math", counter,
                  {{"Constant", 100},
                   kLine,
                   {"Add", 110},
                   {"Subtract", 115},
                   {"Invert, -x", 112},
                   {"Multiply", 111},
                   {"Mult/Add, a*b+c", 116},
                   kLine,
                   {"Reciprocal, 1/x", 113},
                   {"Divide, x/y", 114},
                   {"Modulo, x%y", 121},
                   kLine,
                   {"Rectify, |x|", 122},
                   {"Rectify/Sign", 123},
                   {"Compare", 124},
                   {"Compare/Equal", 125},
                   {"Quantize", 134},
                   kLine,
                   {"Expon. (A)", 118},
                   {"Expon. (F)", 117},
                   {"Log. (A)", 119},
                   {"Log. (F)", 120},
                   {"Power, x^y", 126},
                   kLine,
                   {"Square Root", 127},
                   {"1 / Square Root", 128},
                   kLine,
                   {"Sine", 129},
                   {"Sine/Cosine", 130},
                   {"ArcSin", 131},
                   {"ArcCos", 132},
                   {"ArcTan", 133}});
    AppendSubmenu(menu, "Signal Path", counter,
                  {{"Selector/Scanner", 154},
                   {"Relay 1, 2", 162},
                   {"Crossfade", 158},
                   kLine,
                   {"Distributor/Panner", 155},
                   {"Stereo Pan", 159},
                   kLine,
                   {"Amp/Mixer", 156},
                   {"Stereo Amp/Mixer", 157}});
    AppendOscillators(menu, counter);
    AppendSubmenu(menu, "Sampler", counter,
                  {{"Sampler", 220},
                   {"Sampler FM", 221},
                   {"Sampler Loop", 222},
                   kLine,
                   {"Grain Resynth", 223},
                   {"Grain Pitchformer", 224},
                   {"Grain Cloud", 225},
                   kLine,
                   {"Beat Loop", 226},
                   kLine,
                   {"Sample Lookup", 227}});
    AppendSubmenu(menu, "Sequencer", counter,
                  {{"6-Step", 242}, {"8-Step", 243}, {"12-Step", 244}, {"16-Step", 245}, kLine, {"Multiplex 16", 246}});
    AppendSubmenu(
        menu, "LFO, Envelope", counter,
        {{"LFO", 260},   {"Slow Random", 261}, kLine,           {"H", 262},    {"HR", 263},     kLine,
         {"D", 264},     {"DR", 265},          {"DSR", 266},    {"DBDR", 267}, {"DBDSR", 268},  kLine,
         {"AD", 269},    {"AR", 270},          {"ADR", 271},    {"ADSR", 272}, {"ADBDR", 273},  {"ADBDSR", 274},
         kLine,          {"AHDSR", 275},       {"AHDBDR", 276}, kLine,         {"4-Ramp", 277}, {"5-Ramp", 278},
         {"6-Ramp", 279}});
    AppendSubmenu(menu, "Filter", counter,
                  {{"HP/LP 1-Pole", 300},
                   {"HP/LP 1-Pole FM", 301},
                   {"Allpass 1-Pole", 302},
                   kLine,
                   {"Multi 2-Pole", 303},
                   {"Multi 2-Pole FM", 304},
                   {"Multi/Notch 2-Pole", 305},
                   {"Multi/Notch 2-Pole FM", 306},
                   kLine,
                   {"Multi/LP 4-Pole", 307},
                   {"Multi/LP 4-Pole FM", 308},
                   {"Multi/HP 4-Pole", 309},
                   {"Multi/HP 4-Pole FM", 310},
                   kLine,
                   {"Ovix-9", 311},
                   {"Ladder", 312},
                   {"Ladder FM", 313},
                   kLine,
                   {"Peak EQ", 314},
                   {"Peak EQ FM", 315},
                   kLine,
                   {"High Shelf EQ", 316},
                   {"High Shelf EQ FM", 317},
                   {"Low Shelf EQ", 318},
                   {"Low Shelf EQ FM", 319},
                   kLine,
                   {"Differentiator", 320},
                   {"Integrator", 321}});
    AppendSubmenu(menu, "Delay", counter,
                  {{"Single Delay", 340},
                   {"Multi-Tap Delay", 341},
                   kLine,
                   {"Diffuser Delay", 342},
                   kLine,
                   {"Grain Delay", 343},
                   {"Grain Cloud Delay", 344},
                   kLine,
                   {"Unit Delay", 345}});
    AppendSubmenu(menu, "Audio Modifier", counter,
                  {{"Saturator", 360},
                   {"Saturator 2", 361},
                   {"Clipper", 362},
                   {"Mod. Clipper", 363},
                   {"Mirror 1 Level", 364},
                   {"Mirror 2 Levels", 365},
                   {"Chopper", 366},
                   kLine,
                   {"Shaper 1 BP", 367},
                   {"Shaper 2 BP", 368},
                   {"Shaper 3 BP", 369},
                   {"Shaper Parabolic", 370},
                   {"Shaper Cubic", 371},
                   kLine,
                   {"Slew Limiter", 372},
                   {"Peak Detector", 373},
                   {"Sample + Hold", 374},
                   {"Frequency Divider", 376},
                   kLine,
                   {"Audio Table", 208}});
    AppendSubmenu(menu, "Event Processing", counter,
                  {{"Accumulator", 400},
                   {"Counter", 401},
                   {"Randomizer", 402},
                   {"Frequency Divider", 404},
                   kLine,
                   {"Ctrl. Shaper 1 BP", 405},
                   {"Ctrl. Shaper 2 BP", 406},
                   {"Ctrl. Shaper 3 BP", 407},
                   kLine,
                   {"Logic AND", 408},
                   {"Logic OR", 409},
                   {"Logic EXOR", 410},
                   {"Logic NOT", 411},
                   kLine,
                   {"Order", 412},
                   {"Iteration", 413},
                   {"Separator", 414},
                   {"Value", 415},
                   {"Merge", 417},
                   {"Step Filter", 418},
                   {"Router M->1", 160},
                   {"Router 1, 2", 163},
                   {"Router 1->M", 161},
                   kLine,
                   {"Timer", 419},
                   {"Hold", 420},
                   kLine,
                   {"Event Table", 421}});
}

void AppendHelpers(HMenu& menu, int32_t& counter) {
    AppendSubmenu(menu, "Auxiliary", counter,
                  {{"Tapedeck 1-Ch", 440},
                   {"Tapedeck 2-Ch", 441},
                   kLine,
                   {"Audio Voice Combiner", 442},
                   {"Event V.C. All", 443},
                   {"Event V.C. Max", 444},
                   {"Event V.C. Min", 445},
                   kLine,
                   {"A to E", 446},
                   {"A to E (Trig)", 447},
                   {"A to E (Perm)", 448},
                   {"A to Gate", 449},
                   kLine,
                   {"To Voice", 450},
                   {"From Voice", 451},
                   {"Voice Shift", 534},
                   kLine,
                   {"Audio Smoother", 452},
                   {"Event Smoother", 453},
                   kLine,
                   {"Master Tune/Level", 454},
                   {"Tempo Info", 455},
                   {"Voice Info", 456},
                   {"Tuning", 457},
                   {"System Info", 458},
                   {"Note Range", 459},
                   {"Midi Channel", 460},
                   {"Snapshot", 461},
                   kLine,
                   {"Set Random", 462},
                   {"Unison Spread", 463},
                   kLine,
                   {"Snap Value", 464},
                   {"Snap Value Array", 529}});
    AppendSubmenu(menu, "Terminal", counter,
                  {{"In Port", 5},
                   {"Out Port", 6},
                   kLine,
                   {"Send", 11},
                   {"Receive", 12},
                   kLine,
                   {"IC Send", 531},
                   {"IC Receive", 530},
                   kLine,
                   {"OSC Send", 13},
                   {"OSC Receive", 14}});
}

// What people have in their library, then a way to any file.
void AppendLibrary(HMenu& menu, const char* text, int32_t& counter, DocumentHost::Library library, int32_t loadCommand,
                   DocumentHost* app) {
    HMenu submenu = CreateSubmenu(counter);
    if (app->BuildLibraryMenu(library, submenu, counter)) submenu.InsertSeparator(-1);
    if (library == DocumentHost::kCoreCellLibrary)
        AppendItems(submenu, {{"New Audio", 524}, {"New Event", 525}, kLine});
    submenu.InsertItem(-1, "Load...", loadCommand);
    menu.InsertSubmenu(-1, text, submenu);
}

}  // namespace

void TSModul::BuildPanelControlMenu(HMenu* menu, int32_t& /*counter*/) {
    AppendItems(*menu, {{"Fader", 20},
                        {"Knob", 21},
                        {"Button", 22},
                        {"List", 23},
                        kLine,
                        {"Switch", 24},
                        {"Receive", 12},
                        kLine,
                        {"Lamp", 27},
                        {"Level Lamp", 28},
                        {"RGB Lamp", 29},
                        {"Meter", 30},
                        {"Level Meter", 31},
                        {"Numeric Readout", 38},
                        kLine,
                        {"Picture", 32},
                        {"Multi Picture", 33},
                        {"Text", 35},
                        {"Multi Text", 36},
                        kLine,
                        {"XY", 25},
                        {"Scope", 26},
                        {"Multi Display", 528},
                        {"Poly Display", 527},
                        kLine,
                        {"Mouse Area", 526},
                        kLine,
                        {"Stacked Macro", 7},
                        {"Panel Index", 37}});
}

void TSModul::BuildInsertMenu(HMenu* menu, int32_t& counter, bool instruments) {
    HMenu modules = CreateSubmenu(counter), panel = CreateSubmenu(counter);
    BuildPanelControlMenu(&panel, counter);
    modules.InsertSubmenu(-1, "Panel", panel);
    modules.InsertSeparator(-1);
    AppendMidi(modules, counter);
    modules.InsertSeparator(-1);
    AppendSignals(modules, counter);
    modules.InsertSeparator(-1);
    AppendHelpers(modules, counter);
    menu->InsertSubmenu(-1, "Built-In Module", modules);

    DocumentHost* app = mpEnsemble->mApp;
    AppendLibrary(*menu, "Core Cell", counter, DocumentHost::kCoreCellLibrary, 1330, app);
    AppendLibrary(*menu, "Macro", counter, DocumentHost::kMacroLibrary, 1325, app);
    if (instruments) AppendLibrary(*menu, "Instrument", counter, DocumentHost::kInstrumentLibrary, 1326, app);
}
