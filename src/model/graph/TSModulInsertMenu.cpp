// The menus that insert modules. Each entry carries its module type as a command; the application adds its libraries.

#include <initializer_list>

#include "model/DocumentHost.h"
#include "model/graph/InsertCommand.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "uia/HMenu.h"

using ZA::UIA::HMenu;

namespace {

// Builds the menus from which modules are inserted. Most entries are rows of text and module type,
// which AppendItems turns into commands by adding the type to kFirstModule, so a new module needs
// only a row in the right table. Helper functions group the rows into submenus, and the order of
// their calls is the order on screen. BuildInsertMenu puts the groups together and adds the
// libraries, whose contents come from the application.
struct Item {
    const char* text = nullptr;  // null: a separator
    // Stays kNone in separators, where it is never used, because AppendItems looks at the text
    // first.
    int32_t type = ModuleType::kNone;
};
// Both members keep their defaults, and the null text is what makes it a separator.
constexpr Item kLine{};

// Adds to whatever the menu holds already, so one menu can be filled by several calls with other
// submenus between them, as AppendOscillators does.
void AppendItems(HMenu& menu, std::initializer_list<Item> items) {
    for (const Item& item : items) {
        // The text alone decides between entry and separator. A type of 5 becomes the command
        // kFirstModule + 5, and whoever handles the command gets the type back by subtracting.
        if (item.text)
            menu.InsertItem(-1, item.text, InsertCommand::kFirstModule + item.type);
        else
            menu.InsertSeparator(-1);
    }
}

HMenu CreateSubmenu() {
    HMenu menu;
    // The popup must exist before entries can go into it, so menus here start with this function
    // and not with a bare HMenu.
    menu.CreatePopup();
    return menu;
}

// For submenus that consist of one table. Those that mix tables with nested menus or library
// entries are put together by hand from CreateSubmenu and AppendItems.
void AppendSubmenu(HMenu& menu, const char* text, std::initializer_list<Item> items) {
    HMenu submenu = CreateSubmenu();
    // Filled before it is hung into its parent, as with the other submenus here.
    AppendItems(submenu, items);
    menu.InsertSubmenu(-1, text, submenu);
}

// Cannot use AppendSubmenu, because the nested Multistep menu sits in the middle: one table goes
// before it and one after it.
void AppendOscillators(HMenu& menu) {
    HMenu submenu = CreateSubmenu();
    // Grouped by waveform, with the plain form first and its FM and Sync forms below where they
    // exist. The closing separator sets off the Multistep menu that follows.
    AppendItems(submenu, {{"Sawtooth", ModuleType::kSawtooth},
                          {"Saw FM", ModuleType::kSawFM},
                          {"Saw Sync", ModuleType::kSawSync},
                          {"Saw Pulse", ModuleType::kSawPulse},
                          {"Bi-Saw", ModuleType::kBiSaw},
                          kLine,
                          {"Triangle", ModuleType::kTriangle},
                          {"Tri FM", ModuleType::kTriFM},
                          {"Tri Sync", ModuleType::kTriSync},
                          kLine,
                          {"Tri/Par Symm", ModuleType::kTriParSymm},
                          kLine,
                          {"Parabol", ModuleType::kParabol},
                          {"Par FM", ModuleType::kParFM},
                          {"Par Sync", ModuleType::kParSync},
                          {"Par PWM", ModuleType::kParPwm},
                          kLine,
                          {"Sine", ModuleType::kSine},
                          {"Sine FM", ModuleType::kSineFM},
                          {"Sine Sync", ModuleType::kSineSync},
                          {"Multi-Sine", ModuleType::kMultiSine},
                          kLine,
                          {"Pulse", ModuleType::kPulse},
                          {"Pulse FM", ModuleType::kPulseFM},
                          {"Pulse Sync", ModuleType::kPulseSync},
                          {"Pulse 1-ramp", ModuleType::kPulse1Ramp},
                          {"Pulse 2-ramp", ModuleType::kPulse2Ramp},
                          {"Bi-Pulse", ModuleType::kBiPulse},
                          kLine,
                          {"Impulse", ModuleType::kImpulse},
                          {"Impulse FM", ModuleType::kImpulseFM},
                          {"Impulse Sync", ModuleType::kImpulseSync},
                          kLine});
    // Step and ramp forms alternate for 4, 5, 6 and 8 stages. Each length is a module type of its
    // own, so another length needs a new type and not just a row.
    AppendSubmenu(submenu, "Multistep",
                  {{"4-Step", ModuleType::kStepWave4},
                   {"4-Ramp", ModuleType::kRampWave4},
                   {"5-Step", ModuleType::kStepWave5},
                   {"5-Ramp", ModuleType::kRampWave5},
                   {"6-Step", ModuleType::kStepWave6},
                   {"6-Ramp", ModuleType::kRampWave6},
                   {"8-Step", ModuleType::kStepWave8},
                   {"8-Ramp", ModuleType::kRampWave8}});
    // Starts with a separator, so that Multistep has a line on both sides; without it the nested
    // menu would run into Ramp.
    AppendItems(submenu, {kLine,
                          {"Ramp", ModuleType::kRampOsc},
                          {"Clock Oscillator", ModuleType::kClockOsc},
                          kLine,
                          {"Noise", ModuleType::kNoise},
                          {"Random", ModuleType::kRandom},
                          {"Geiger", ModuleType::kGeiger}});
    // Comes last, when both tables and the nested menu are in place.
    menu.InsertSubmenu(-1, "Oscillator", submenu);
}

// Adds two menus whose rows partly have the same text, such as Pitchbend or Controller. The
// commands still differ, because the types for output are separate ones.
void AppendMidi(HMenu& menu) {
    // Sync Clock is the kSyncPulse type, which stores two extra numbers in its type block. It is a
    // different type from the 1/96 Clock above it.
    AppendSubmenu(menu, "MIDI In",
                  {{"Note Pitch", ModuleType::kNotePitch},
                   {"Pitchbend", ModuleType::kPitchBend},
                   kLine,
                   {"Gate", ModuleType::kGate},
                   {"Single Trig. Gate", ModuleType::kSingleTriggerGate},
                   {"Sel. Note Gate", ModuleType::kSelectedGate},
                   kLine,
                   {"On Velocity", ModuleType::kOnVelocity},
                   {"Off Velocity", ModuleType::kOffVelocity},
                   kLine,
                   {"Controller", ModuleType::kController},
                   kLine,
                   {"Ch. Aftertouch", ModuleType::kChannelAftertouch},
                   {"Poly Aftertouch", ModuleType::kPolyAftertouch},
                   {"Sel. Poly AT", ModuleType::kSelectedPolyAftertouch},
                   kLine,
                   {"Program Change", ModuleType::kProgramChange},
                   kLine,
                   {"Start/Stop", ModuleType::kStartStop},
                   {"1/96 Clock", ModuleType::kClock},
                   {"Sync Clock", ModuleType::kSyncPulse},
                   {"Song Position", ModuleType::kSongPosition},
                   kLine,
                   {"Channel Message", ModuleType::kChannelMessage}});
    // Pitch and gate share one entry here, while the input side has separate modules for them.
    // There is no counterpart for Sync Clock either.
    AppendSubmenu(menu, "MIDI Out",
                  {{"Note Pitch/Gate", ModuleType::kNoteOut},
                   {"Pitchbend", ModuleType::kPitchBendOut},
                   kLine,
                   {"Controller", ModuleType::kControllerOut},
                   kLine,
                   {"Ch. Aftertouch", ModuleType::kChannelAftertouchOut},
                   {"Poly Aftertouch", ModuleType::kPolyAftertouchOut},
                   {"Sel. Poly AT", ModuleType::kSelectedPolyAftertouchOut},
                   kLine,
                   {"Program Change", ModuleType::kProgramChangeOut},
                   kLine,
                   {"Start/Stop", ModuleType::kStartStopOut},
                   {"1/96 Clock", ModuleType::kClockOut},
                   {"Song Position", ModuleType::kSongPositionOut},
                   kLine,
                   {"Channel Message", ModuleType::kChannelMessageOut}});
}

// Adds ten submenus side by side, not one common menu. Moving a call moves its submenu on screen
// and changes nothing else, since commands do not depend on position.
void AppendSignals(HMenu& menu) {
    // Sine appears here as kSineFunction and in the Oscillator menu as kSine. Exponential and
    // logarithm are given in pairs: (A) converts between level and amplitude, (F) between pitch
    // and frequency.
    AppendSubmenu(menu, "Math",
                  {{"Constant", ModuleType::kConstant},
                   kLine,
                   {"Add", ModuleType::kAdd},
                   {"Subtract", ModuleType::kSubtract},
                   {"Invert, -x", ModuleType::kInvert},
                   {"Multiply", ModuleType::kMultiply},
                   {"Mult/Add, a*b+c", ModuleType::kMultiplyAdd},
                   kLine,
                   {"Reciprocal, 1/x", ModuleType::kReciprocal},
                   {"Divide, x/y", ModuleType::kDivide},
                   {"Modulo, x%y", ModuleType::kModulo},
                   kLine,
                   {"Rectify, |x|", ModuleType::kRectify},
                   {"Rectify/Sign", ModuleType::kRectifySign},
                   {"Compare", ModuleType::kCompare},
                   {"Compare/Equal", ModuleType::kCompareEqual},
                   {"Quantize", ModuleType::kQuantize},
                   kLine,
                   {"Expon. (A)", ModuleType::kLevelToAmplitude},
                   {"Expon. (F)", ModuleType::kPitchToFrequency},
                   {"Log. (A)", ModuleType::kAmplitudeToLevel},
                   {"Log. (F)", ModuleType::kFrequencyToPitch},
                   {"Power, x^y", ModuleType::kPower},
                   kLine,
                   {"Square Root", ModuleType::kSquareRoot},
                   {"1 / Square Root", ModuleType::kInverseSquareRoot},
                   kLine,
                   {"Sine", ModuleType::kSineFunction},
                   {"Sine/Cosine", ModuleType::kSineCosine},
                   {"ArcSin", ModuleType::kArcSin},
                   {"ArcCos", ModuleType::kArcCos},
                   {"ArcTan", ModuleType::kArcTan}});
    // The mono and stereo mixers are two types, so each has its own row; neither is an option of
    // the other.
    AppendSubmenu(menu, "Signal Path",
                  {{"Selector/Scanner", ModuleType::kSelector},
                   {"Relay 1, 2", ModuleType::kRelay},
                   {"Crossfade", ModuleType::kCrossfade},
                   kLine,
                   {"Distributor/Panner", ModuleType::kDistributor},
                   {"Stereo Pan", ModuleType::kStereoPan},
                   kLine,
                   {"Amp/Mixer", ModuleType::kMixer},
                   {"Stereo Amp/Mixer", ModuleType::kStereoMixer}});
    // Stands between two table calls, because that is where the Oscillator menu belongs on screen.
    AppendOscillators(menu);
    // Grain Cloud is one of the two types that own grain settings and store them in their records.
    // The other, Grain Cloud Delay, is in the Delay menu.
    AppendSubmenu(menu, "Sampler",
                  {{"Sampler", ModuleType::kSampler},
                   {"Sampler FM", ModuleType::kSamplerFM},
                   {"Sampler Loop", ModuleType::kSamplerLoop},
                   kLine,
                   {"Grain Resynth", ModuleType::kResynth},
                   {"Grain Pitchformer", ModuleType::kPitchFormer},
                   {"Grain Cloud", ModuleType::kGrainCloud},
                   kLine,
                   {"Beat Loop", ModuleType::kBeatLoop},
                   kLine,
                   {"Sample Lookup", ModuleType::kSampleLookup}});
    // 6-Step and 8-Step are also rows of the Multistep oscillators. Those are kStepWave6 and
    // kStepWave8, so a row must not be copied from one table to the other by its text.
    AppendSubmenu(menu, "Sequencer",
                  {{"6-Step", ModuleType::kSequencer6},
                   {"8-Step", ModuleType::kSequencer8},
                   {"12-Step", ModuleType::kSequencer12},
                   {"16-Step", ModuleType::kSequencer16},
                   kLine,
                   {"Multiplex 16", ModuleType::kMultiplex16}});
    // Envelopes are ordered by how they begin: those without an attack, then those starting with
    // A, then with AH, and the ramp envelopes last. A new envelope belongs in the group that its
    // first letters give.
    AppendSubmenu(menu, "LFO, Envelope",
                  {{"LFO", ModuleType::kLFO},
                   {"Slow Random", ModuleType::kSlowRandom},
                   kLine,
                   {"H", ModuleType::kEnvelopeH},
                   {"HR", ModuleType::kEnvelopeHR},
                   kLine,
                   {"D", ModuleType::kEnvelopeD},
                   {"DR", ModuleType::kEnvelopeDR},
                   {"DSR", ModuleType::kEnvelopeDSR},
                   {"DBDR", ModuleType::kEnvelopeDBDR},
                   {"DBDSR", ModuleType::kEnvelopeDBDSR},
                   kLine,
                   {"AD", ModuleType::kEnvelopeAD},
                   {"AR", ModuleType::kEnvelopeAR},
                   {"ADR", ModuleType::kEnvelopeADR},
                   {"ADSR", ModuleType::kEnvelopeADSR},
                   {"ADBDR", ModuleType::kEnvelopeADBDR},
                   {"ADBDSR", ModuleType::kEnvelopeADBDSR},
                   kLine,
                   {"AHDSR", ModuleType::kEnvelopeAHDSR},
                   {"AHDBDR", ModuleType::kEnvelopeAHDBDR},
                   kLine,
                   {"4-Ramp", ModuleType::kEnvelope4Ramp},
                   {"5-Ramp", ModuleType::kEnvelope5Ramp},
                   {"6-Ramp", ModuleType::kEnvelope6Ramp}});
    // An FM form stands directly below its plain form and is a separate type. Allpass, Ovix-9,
    // Differentiator and Integrator have no such partner.
    AppendSubmenu(menu, "Filter",
                  {{"HP/LP 1-Pole", ModuleType::kOnePole},
                   {"HP/LP 1-Pole FM", ModuleType::kOnePoleFM},
                   {"Allpass 1-Pole", ModuleType::kOnePoleAllpass},
                   kLine,
                   {"Multi 2-Pole", ModuleType::kTwoPole},
                   {"Multi 2-Pole FM", ModuleType::kTwoPoleFM},
                   {"Multi/Notch 2-Pole", ModuleType::kNotch},
                   {"Multi/Notch 2-Pole FM", ModuleType::kNotchFM},
                   kLine,
                   {"Multi/LP 4-Pole", ModuleType::kFourPole},
                   {"Multi/LP 4-Pole FM", ModuleType::kFourPoleFM},
                   {"Multi/HP 4-Pole", ModuleType::kFourPoleHigh},
                   {"Multi/HP 4-Pole FM", ModuleType::kFourPoleHighFM},
                   kLine,
                   {"Ovix-9", ModuleType::kOvix9},
                   {"Ladder", ModuleType::kLadder},
                   {"Ladder FM", ModuleType::kLadderFM},
                   kLine,
                   {"Peak EQ", ModuleType::kPeakEq},
                   {"Peak EQ FM", ModuleType::kPeakEqFM},
                   kLine,
                   {"High Shelf EQ", ModuleType::kHighShelf},
                   {"High Shelf EQ FM", ModuleType::kHighShelfFM},
                   {"Low Shelf EQ", ModuleType::kLowShelf},
                   {"Low Shelf EQ FM", ModuleType::kLowShelfFM},
                   kLine,
                   {"Differentiator", ModuleType::kDifferentiator},
                   {"Integrator", ModuleType::kIntegrator}});
    // Grain Delay and Grain Cloud Delay look alike in the menu, but only the second, kCloudDelay,
    // gets its settings from AllocateGrainBuffers.
    AppendSubmenu(menu, "Delay",
                  {{"Single Delay", ModuleType::kSingleDelay},
                   {"Multi-Tap Delay", ModuleType::kMultiTapDelay},
                   kLine,
                   {"Diffuser Delay", ModuleType::kDiffuserDelay},
                   kLine,
                   {"Grain Delay", ModuleType::kGrainDelay},
                   {"Grain Cloud Delay", ModuleType::kCloudDelay},
                   kLine,
                   {"Unit Delay", ModuleType::kUnitDelay}});
    // Frequency Divider and the shapers have namesakes under Event Processing that are other
    // types. Audio Table closes the list; its partner Event Table closes that of the events.
    AppendSubmenu(menu, "Audio Modifier",
                  {{"Saturator", ModuleType::kSaturator},
                   {"Saturator 2", ModuleType::kSaturator2},
                   {"Clipper", ModuleType::kClipper},
                   {"Mod. Clipper", ModuleType::kModClipper},
                   {"Mirror 1 Level", ModuleType::kMirror1},
                   {"Mirror 2 Levels", ModuleType::kMirror2},
                   {"Chopper", ModuleType::kChopper},
                   kLine,
                   {"Shaper 1 BP", ModuleType::kShaper1},
                   {"Shaper 2 BP", ModuleType::kShaper2},
                   {"Shaper 3 BP", ModuleType::kShaper3},
                   {"Shaper Parabolic", ModuleType::kParabolShaper},
                   {"Shaper Cubic", ModuleType::kCubicShaper},
                   kLine,
                   {"Slew Limiter", ModuleType::kSlewLimiter},
                   {"Peak Detector", ModuleType::kPeakDetector},
                   {"Sample + Hold", ModuleType::kSampleAndHold},
                   {"Frequency Divider", ModuleType::kFrequencyDivider},
                   kLine,
                   {"Audio Table", ModuleType::kAudioTable}});
    // The Ctrl. Shapers repeat the 1, 2 and 3 BP forms of the audio shapers as types of their own,
    // and Frequency Divider is kEventDivider here.
    AppendSubmenu(menu, "Event Processing",
                  {{"Accumulator", ModuleType::kAccumulator},
                   {"Counter", ModuleType::kCounter},
                   {"Randomizer", ModuleType::kRandomizer},
                   {"Frequency Divider", ModuleType::kEventDivider},
                   kLine,
                   {"Ctrl. Shaper 1 BP", ModuleType::kControlShaper1},
                   {"Ctrl. Shaper 2 BP", ModuleType::kControlShaper2},
                   {"Ctrl. Shaper 3 BP", ModuleType::kControlShaper3},
                   kLine,
                   {"Logic AND", ModuleType::kAnd},
                   {"Logic OR", ModuleType::kOr},
                   {"Logic EXOR", ModuleType::kExor},
                   {"Logic NOT", ModuleType::kNot},
                   kLine,
                   {"Order", ModuleType::kOrder},
                   {"Iteration", ModuleType::kIteration},
                   {"Separator", ModuleType::kSeparator},
                   {"Value", ModuleType::kValue},
                   {"Merge", ModuleType::kMerge},
                   {"Step Filter", ModuleType::kStepFilter},
                   {"Router M->1", ModuleType::kRouterM1},
                   {"Router 1, 2", ModuleType::kRouter12},
                   {"Router 1->M", ModuleType::kRouter1M},
                   kLine,
                   {"Timer", ModuleType::kTimer},
                   {"Hold", ModuleType::kHold},
                   kLine,
                   {"Event Table", ModuleType::kEventTable}});
}

// Adds the last two groups of built-in modules; BuildInsertMenu sets a separator in front of them.
void AppendHelpers(HMenu& menu) {
    // The two tape decks are the types for which a record also holds a length, a file path and, in
    // copies, an unsaved take. Snap Value and Snap Value Array are separate types as well, and
    // reading a stream treats each in its own way.
    AppendSubmenu(menu, "Auxiliary",
                  {{"Tapedeck 1-Ch", ModuleType::kMonoTape},
                   {"Tapedeck 2-Ch", ModuleType::kStereoTape},
                   kLine,
                   {"Audio Voice Combiner", ModuleType::kAudioVoiceCombiner},
                   {"Event V.C. All", ModuleType::kEventVoiceCombiner},
                   {"Event V.C. Max", ModuleType::kSelectMax},
                   {"Event V.C. Min", ModuleType::kSelectMin},
                   kLine,
                   {"A to E", ModuleType::kAudioToEvent},
                   {"A to E (Trig)", ModuleType::kAudioToEventTrig},
                   {"A to E (Perm)", ModuleType::kAudioToEventPerm},
                   {"A to Gate", ModuleType::kAudioToGate},
                   kLine,
                   {"To Voice", ModuleType::kToVoice},
                   {"From Voice", ModuleType::kFromVoice},
                   {"Voice Shift", ModuleType::kVoiceShift},
                   kLine,
                   {"Audio Smoother", ModuleType::kAudioSmoother},
                   {"Event Smoother", ModuleType::kEventSmoother},
                   kLine,
                   {"Master Tune/Level", ModuleType::kMaster},
                   {"Tempo Info", ModuleType::kTempoInfo},
                   {"Voice Info", ModuleType::kVoiceInfo},
                   {"Tuning", ModuleType::kTuning},
                   {"System Info", ModuleType::kSystemInfo},
                   {"Note Range", ModuleType::kNoteRange},
                   {"Midi Channel", ModuleType::kMidiChannel},
                   {"Snapshot", ModuleType::kSnapshot},
                   kLine,
                   {"Set Random", ModuleType::kSetRandom},
                   {"Unison Spread", ModuleType::kSpread},
                   kLine,
                   {"Snap Value", ModuleType::kSnapValue},
                   {"Snap Value Array", ModuleType::kSnapValueArray}});
    // In Port and Out Port stand for ports of the structure around them, which is why reading
    // binds each to a port of its parent. Receive is also in the panel menu; both rows give the
    // same command.
    AppendSubmenu(menu, "Terminal",
                  {{"In Port", ModuleType::kIn},
                   {"Out Port", ModuleType::kOut},
                   kLine,
                   {"Send", ModuleType::kSend},
                   {"Receive", ModuleType::kReceive},
                   kLine,
                   {"IC Send", ModuleType::kICSend},
                   {"IC Receive", ModuleType::kICReceive},
                   kLine,
                   {"OSC Send", ModuleType::kOscSend},
                   {"OSC Receive", ModuleType::kOscReceive}});
}

// What people have in their library, then a way to any file.
void AppendLibrary(HMenu& menu, const char* text, DocumentHost::Library library, int32_t loadCommand,
                   DocumentHost* app) {
    HMenu submenu = CreateSubmenu();
    // The separator is added only if the application reports success, so that a library without
    // entries does not begin with a line.
    if (app->BuildLibraryMenu(library, submenu)) submenu.InsertSeparator(-1);
    // Only core cells can be started empty from here. The table ends with a separator, which keeps
    // Load apart from the two new cells.
    if (library == DocumentHost::kCoreCellLibrary)
        AppendItems(submenu,
                    {{"New Audio", ModuleType::kAudioCoreCell}, {"New Event", ModuleType::kEventCoreCell}, kLine});
    // This command is used as it is, without kFirstModule, since it opens a file and names no
    // module type. It must therefore lie outside the range that module types cover.
    submenu.InsertItem(-1, "Load...", loadCommand);
    menu.InsertSubmenu(-1, text, submenu);
}

}  // namespace

// Fills a menu that the caller has already created and does not clear it first. BuildInsertMenu
// uses it for the Panel submenu; called directly, it gives the same rows at the top level of
// another menu. The pointer must not be null.
void TSModul::BuildPanelControlMenu(HMenu* menu) {
    // Comment has no row, because ReadRecord turns comments into texts when it reads them; Text is
    // the type to insert. Receive is listed among the controls as well as under Terminal.
    AppendItems(*menu, {{"Fader", ModuleType::kFader},
                        {"Knob", ModuleType::kKnob},
                        {"Button", ModuleType::kButton},
                        {"List", ModuleType::kList},
                        kLine,
                        {"Switch", ModuleType::kSwitch},
                        {"Receive", ModuleType::kReceive},
                        kLine,
                        {"Lamp", ModuleType::kLamp},
                        {"Level Lamp", ModuleType::kLevelLamp},
                        {"RGB Lamp", ModuleType::kRgbLamp},
                        {"Meter", ModuleType::kMeter},
                        {"Level Meter", ModuleType::kLevelMeter},
                        {"Numeric Readout", ModuleType::kNumericReadout},
                        kLine,
                        {"Picture", ModuleType::kPicture},
                        {"Multi Picture", ModuleType::kMultiPicture},
                        {"Text", ModuleType::kText},
                        {"Multi Text", ModuleType::kMultiText},
                        kLine,
                        {"XY", ModuleType::kXY},
                        {"Scope", ModuleType::kScope},
                        {"Multi Display", ModuleType::kMultiDisplay},
                        {"Poly Display", ModuleType::kPolyDisplay},
                        kLine,
                        {"Mouse Area", ModuleType::kMouseArea},
                        kLine,
                        {"Stacked Macro", ModuleType::kStackedMacro},
                        {"Panel Index", ModuleType::kPanelIndex}});
}

// Adds up to four submenus to the given menu: the built-in modules, core cells, macros and, on
// request, instruments. Entries that the menu already has are kept.
void TSModul::BuildInsertMenu(HMenu* menu, bool instruments) {
    HMenu modules = CreateSubmenu(), panel = CreateSubmenu();
    // The same function that serves as a menu of its own, so a new panel control needs to be added
    // in one place only.
    BuildPanelControlMenu(&panel);
    modules.InsertSubmenu(-1, "Panel", panel);
    modules.InsertSeparator(-1);
    // The separators divide the built-in modules into four groups: panel, MIDI, signals and
    // helpers. The Append functions add none at this level themselves, so a new group needs its
    // own line here.
    AppendMidi(modules);
    modules.InsertSeparator(-1);
    AppendSignals(modules);
    modules.InsertSeparator(-1);
    AppendHelpers(modules);
    // Hung in once all four groups are complete.
    menu->InsertSubmenu(-1, "Built-In Module", modules);

    // The libraries belong to the application, which is reached through the ensemble, so the
    // module must be part of one.
    DocumentHost* app = mpEnsemble->mApp;
    // Each library is paired with the command that loads a file of the same kind; the two
    // arguments have to be changed together.
    AppendLibrary(*menu, "Core Cell", DocumentHost::kCoreCellLibrary, InsertCommand::kOpenCoreCell, app);
    AppendLibrary(*menu, "Macro", DocumentHost::kMacroLibrary, InsertCommand::kOpenMacro, app);
    // Left to the caller, since an instrument does not fit everywhere that a macro or core cell
    // does. Without it the menu ends with the macros.
    if (instruments)
        AppendLibrary(*menu, "Instrument", DocumentHost::kInstrumentLibrary, InsertCommand::kOpenInstrument, app);
}
