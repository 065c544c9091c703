/*
 * Builds the constant table that describes eight sample-playing modules: their ports, labels, knob
 * ranges, icon, state size and help text. Small constexpr functions make the port entries that
 * several rows share, with the slot or handler passed in where the modules differ. Audio inputs
 * are tied to a slot number and event inputs to a handler id, so a row mixes both kinds in its
 * port list. The rows stay private to this file, and kSamplerTypes at the end exposes them as one
 * span. Nothing here plays sound or changes at run time.
 */
#include "model/catalogue/CatalogueTables.h"
#include "resources/PictureIds.h"

// Players of samples, whole or in grains.

namespace catalogue {
namespace {

// Shared by the six rows that have an L and R pair, where it goes with output slot 16. A mono
// sample feeds both sides alike, so a wire from L alone loses nothing with mono material but drops
// one side of a stereo sample.
constexpr const char* kLeft = "Output for the sample's left channel (signal identical with R output for mono samples).";
// Goes with output slot 17. It mirrors the left text with the channels swapped, so an edit to one
// needs the same edit in the other. Sampler and Sampler FM have a single Out and bring their own
// text.
constexpr const char* kRight =
    "Output for the sample's right channel (signal identical with L output for mono "
    "samples).";

// Pitch as an audio input, read from a slot, for Resynth, Pitch Former, Grain Cloud and Beat Loop.
// The slot is 6 except in Grain Cloud, where it is 0. The unit is semitones, so with a root key of
// 60 a value of 72 lies one octave above the recorded pitch.
constexpr InputPortEntry SamplePitch(int32_t slot) {
    return AudioIn("P", slot, "Pitch", Fader(0, 127, 1, 60),
                   "Pitch in semitones. At the root key the sample plays as it was recorded.");
}

// The event counterpart of SamplePitch, with the same label, range and help. It takes no argument
// because Sampler, Sampler FM and Sampler Loop all use the one handler kSamplerPitch; a change in
// how that handler treats a value reaches all three.
constexpr InputPortEntry PitchEvents() {
    return EventIn("P", HandlerId::kSamplerPitch, "Pitch", Fader(0, 127, 1, 60),
                   "Pitch in semitones. At the root key the sample plays as it was recorded.");
}

// For the modules that hold a loop while the gate is open: Sampler Loop, Resynth and Pitch Former.
// Each passes its own handler id. The parameter is a plain int32_t, so a slot number passed here
// by mistake would compile without complaint.
constexpr InputPortEntry SampleGate(int32_t handler) {
    return GateIn(handler, "Above 0 starts the sample with this velocity (0 to 1), 0 releases its loop.");
}

// For Sampler and Sampler FM, which start on a value above 0. Unlike the gate, its help promises
// nothing for a value of 0, since these modules are not released through this port.
constexpr InputPortEntry SampleTrigger(int32_t handler) {
    return EventIn("Trig", handler, "Trigger", kTrigger, "Above 0 starts the sample with this velocity (0 to 1).");
}

// Lets the choice of sample part from the pitch: a wire that holds 36 here keeps the sample mapped
// to key 36 while the pitch input moves freely. With no wire, the pitch picks the sample too. The
// slot is 3 in Sampler Loop, Resynth, Pitch Former and Beat Loop, but 4 in Grain Cloud.
constexpr InputPortEntry Select(int32_t slot) {
    return AudioIn("Sel", slot, "Select", Fader(0, 127, 1, 60),
                   "Key that chooses the sample from the map. Without a wire the pitch chooses it.");
}

// Slot 0 in the rows that call it, except Grain Cloud, where pitch has slot 0 and amplitude is 15.
// Copying this entry between rows without checking the slot would therefore tie two inputs to one
// number.
constexpr InputPortEntry SampleAmplitude(int32_t slot) {
    return AudioIn("A", slot, "Amplitude", Fader(0, 1, 0.01f, 1),
                   "Input for amplitude control or modulation.\nTyp. range: [ 0 ... 1 ]");
}

// Slot 11 in Resynth, Pitch Former and Beat Loop, and 13 in Grain Cloud, which follows it with a
// Pan Jitter input at 14.
constexpr InputPortEntry Pan(int32_t slot) {
    return AudioIn("Pan", slot, "Pan", kSignal, "Position between left (-1) and right (1).");
}

// Measured in ms and bound to slot 2 by each caller. Beat Loop also has an St input at slot 2, but
// writes its own entry because it counts in 16th notes; using this one there would give the wrong
// unit and range.
constexpr InputPortEntry Start(int32_t slot) {
    return AudioIn("St", slot, "Start", Fader(0, 5000, 50), "Where in the sample it starts, in ms.");
}

// An unwired input falls back to the loop start stored with the sample, which is not the same as a
// wire that sends 0. Beat Loop has its own LS entry at the same slot, 4, counted in 16th notes.
constexpr InputPortEntry LoopStart(int32_t slot) {
    return AudioIn("LS", slot, "Loop Start", Fader(0, 5000, 50),
                   "Start of the loop in ms. Without a wire it is that of the sample.");
}

// Follows the same rule as LoopStart when no wire is there. The callers use slot 5. Beat Loop's
// own LL entry uses that slot too, but its range begins at 1 and it counts in 16th notes, so 16
// there is one bar of 4/4.
constexpr InputPortEntry LoopLength(int32_t slot) {
    return AudioIn("LL", slot, "Loop Length", Fader(0, 5000, 50, 500),
                   "Length of the loop in ms. Without a wire it is that of the sample.");
}

// The help text is a parameter because the two callers differ without a wire: Resynth then follows
// the pitch, and the Pitch Former text makes no such promise. At 0.5 a stretch of 1000 ms takes
// 2000 ms to pass, at an unchanged pitch.
constexpr InputPortEntry Speed(int32_t slot, const char* info) {
    return AudioIn("Sp", slot, "Speed", Fader(-2, 2, 0.02f, 1), info);
}

// Used at slot 9 by Resynth and Pitch Former, in ms and from 0 upwards. Beat Loop keeps slot 9 for
// its own SO entry, which runs from -0.5 to 0.5 of a 16th note and so can also move a start
// earlier.
constexpr InputPortEntry Offset(int32_t slot) {
    return AudioIn("SO", slot, "Offset", Fader(0, 100, 1),
                   "Moves the start of every grain by this many ms. A little noise here makes the sound rougher.");
}

// The caller gives the last Fader value, since each module suits a different softness: 0.1 in
// Resynth, 0.8 in Pitch Former and 0.01 in Beat Loop, where a long fade would blur the attack of a
// drum. All three use slot 10.
constexpr InputPortEntry Smooth(int32_t slot, float value) {
    return AudioIn("Sm", slot, "Smooth", Fader(0, 1, 0.01f, value),
                   "How softly one grain fades into the next, from 0 to 1.");
}

// Fixed at event output slot 0, so a row that calls it must number its other event outputs from 1,
// as Resynth does with Pos. Grain Cloud writes its own Len output at slot 0, because its text adds
// when the value is refreshed.
constexpr OutputPortEntry Length() { return EventOut("Len", 0, "Length of sample in ms."); }

// Ports are listed in display order, not slot order: Grain Cloud puts Len (9) before Dist (7), so
// moving an entry must leave its number alone. Audio outputs begin at 16, just above Grain Cloud's
// highest input slot, 15. Designated initialisers must keep the order in which the fields are
// declared, or the row won't compile. In Beat Loop 24 ticks make a quarter note, so 6 make a 16th.
// In Grain Cloud a length of 20 ms with a distance of 10 ms keeps about two grains sounding at
// once.
constexpr ModuleDescriptor kSamplerRows[] = {
    {
        .mType = ModuleType::kSampler,
        .mName = "Sampler",
        .mIconPicture = PictureId::kBoxSampler,
        .mInPorts = {{PitchEvents(), SampleTrigger(HandlerId::kSamplerTrigger), SampleAmplitude(0)}},
        .mOutPorts = {{AudioOut("Out", 16, "The sample.")}},
        .mPanelViewKind = kSampleView,
        .mNumStateWords = 39,
        .mInfoEditable = true,
        .mTraits = kIsSampler | kHasParamX | kNeedsEnsembleLock,
        .mRangeMax = 20,
        .mInfo = "Plays one sample or a whole map of them from the start to the end, or round the loop that the map "
                 "editor gives it. Good for drums. Drop audio files on its display to load them.",
    },
    {
        .mType = ModuleType::kSamplerFM,
        .mName = "Sampler FM",
        .mIconPicture = PictureId::kBoxSamplerFm,
        .mInPorts = {{
            PitchEvents(),
            AudioIn("F", 1, "Frequency", Fader(0, 5000, 50), "Frequency in Hz, added to that of the pitch."),
            Start(2),
            SampleTrigger(HandlerId::kSamplerFMTrigger),
            SampleAmplitude(0),
        }},
        .mOutPorts = {{AudioOut("Out", 16, "The sample."), Length()}},
        .mPanelViewKind = kSampleView,
        .mNumStateWords = 39,
        .mInfoEditable = true,
        .mTraits = kIsSampler | kHasParamX | kSendsValues | kNeedsEnsembleLock,
        .mRangeMax = 20,
        .mInfo = "A Sampler with frequency modulation and a variable start.",
    },
    {
        .mType = ModuleType::kSamplerLoop,
        .mName = "Sampler Loop",
        .mIconPicture = PictureId::kBoxSamplerLoop,
        .mInPorts = {{
            SampleGate(HandlerId::kSamplerLoopGate),
            PitchEvents(),
            Select(3),
            AudioIn("F", 1, "Frequency", Fader(0, 5000, 50), "Frequency in Hz, added to that of the pitch."),
            Start(2),
            LoopStart(4),
            LoopLength(5),
            SampleAmplitude(0),
        }},
        .mOutPorts = {{AudioOut("L", 16, kLeft), AudioOut("R", 17, kRight), Length()}},
        .mPanelViewKind = kSampleView,
        .mNumStateWords = 44,
        .mInfoEditable = true,
        .mTraits = kIsSampler | kHasParamX | kSendsValues | kNeedsEnsembleLock,
        .mRangeMax = 20,
        .mInfo = "Plays samples in stereo and repeats their loop while the gate is open. Start and loop can be moved "
                 "while it plays.",
    },
    {
        .mType = ModuleType::kResynth,
        .mName = "Resynth",
        .mIconPicture = PictureId::kBoxResynth,
        .mInPorts = {{
            SampleGate(HandlerId::kResynthGate),
            SamplePitch(6),
            Select(3),
            Start(2),
            LoopStart(4),
            LoopLength(5),
            Speed(7,
                  "How fast it moves through the sample, whatever the pitch: 1 as recorded, 0 stands still, -1 "
                  "backwards. Without a wire it follows the pitch."),
            AudioIn("Gr", 8, "Granularity", Fader(5, 200, 1, 20),
                    "Length of a grain in ms. Short grains sound robotic, long ones keep more of the sample."),
            Offset(9),
            Smooth(10, 0.1f),
            Pan(11),
            SampleAmplitude(0),
        }},
        .mOutPorts = {{
            AudioOut("L", 16, kLeft),
            AudioOut("R", 17, kRight),
            Length(),
            EventOut("Pos", 1, "Where it is in the sample, in ms, sent at every grain."),
        }},
        .mPanelViewKind = kSampleView,
        .mNumStateWords = 104,
        .mInfoEditable = true,
        .mTraits = kIsSampler | kHasParamX | kNeedsEnsembleLock,
        .mRangeMax = 20,
        .mInfo = "Plays samples as a chain of short grains, so that pitch and speed are free of each other. Stretch a "
                 "loop, freeze a vowel, play it like a keyboard.",
    },
    {
        .mType = ModuleType::kPitchFormer,
        .mName = "Pitch Former",
        .mIconPicture = PictureId::kBoxPitchFormer,
        .mInPorts = {{
            SampleGate(HandlerId::kPitchFormerGate),
            SamplePitch(6),
            Select(3),
            Start(2),
            LoopStart(4),
            LoopLength(5),
            Speed(7,
                  "How fast it moves through the sample, whatever the pitch: 1 as recorded, 0 stands still, -1 "
                  "backwards."),
            AudioIn("FS", 12, "Formant Shift", Fader(-24, 24, 0.5f),
                    "Moves the formants by this many semitones: the voice of a giant or of a mouse, at the same "
                    "pitch."),
            Offset(9),
            Smooth(10, 0.8f),
            Pan(11),
            SampleAmplitude(0),
        }},
        .mOutPorts = {{
            AudioOut("L", 16, kLeft),
            AudioOut("R", 17, kRight),
            Length(),
            EventOut("Pos", 1, "Where it is in the sample, in ms, sent at every grain."),
        }},
        .mPanelViewKind = kSampleView,
        .mNumStateWords = 104,
        .mInfoEditable = true,
        .mTraits = kIsSampler | kHasParamX | kNeedsEnsembleLock,
        .mRangeMax = 20,
        .mInfo = "Gives any pitch to any sample, even to speech and noise, and moves its formants by themselves.",
    },
    {
        .mType = ModuleType::kGrainCloud,
        .mName = "Grain Cloud",
        .mIconPicture = PictureId::kBoxGrainCloud,
        .mInPorts = {{
            EventIn("G", HandlerId::kGrainCloudGate, "Grain Gate", kGate,
                    "G > 0 starts immediately next grain, G <= -1 suppresses it."),
            SamplePitch(0),
            WithSpare(AudioIn("D/F", 1, "Direction/Frequency", Fader(-2, 2, 0.02f, 1),
                              "Below 0 plays the grains backwards. Without a wire at P it also sets their speed."),
                      1),
            AudioIn("PJ", 2, "Pitch Jitter", Fader(0, 12, 0.1f), "How far the pitch strays by chance, in semitones."),
            AudioIn("PS", 3, "Pitch Shift", Fader(-12, 12, 0.1f),
                    "How far the pitch slides within a grain, in semitones."),
            Select(4),
            AudioIn("Pos", 5, "Position", GrainTime(0, 5000, 50), "Where in the sample the grains start, in ms."),
            AudioIn("PsJ", 6, "Position Jitter", GrainTime(0, 1000, 10),
                    "How far the position strays by chance, in ms."),
            AudioIn("Len", 9, "Length", GrainTime(1, 200, 1, 20), "Length of a grain in ms."),
            AudioIn("LnJ", 10, "Length Jitter", GrainTime(0, 100, 1), "How far the length strays by chance, in ms."),
            AudioIn("Att", 11, "Attack", Fader(0, 1, 0.01f, 0.2f),
                    "Part of the grain in which it fades in, from 0 to 1."),
            AudioIn("Dec", 12, "Decay", Fader(0, 1, 0.01f, 0.2f),
                    "Part of the grain in which it fades out, from 0 to 1."),
            AudioIn("Dist", 7, "Distance", GrainTime(1, 200, 1, 20),
                    "Time from one grain to the next in ms. Shorter than the length lets them overlap."),
            AudioIn("DisJ", 8, "Distance Jitter", GrainTime(0, 100, 1),
                    "How far the distance strays by chance, in ms."),
            Pan(13),
            AudioIn("PnJ", 14, "Pan Jitter", Fader(0, 1, 0.01f), "How far the grains stray to the sides by chance."),
            SampleAmplitude(15),
        }},
        .mOutPorts = {{
            AudioOut("L", 16, kLeft),
            AudioOut("R", 17, kRight),
            EventOut("Len", 0, "Length of the sample in ms, refreshed at every grain start."),
            GateOut("GTr", 1, "1 when a grain starts, 0 when one ends."),
            EventOut("GLn", 2, "Length of the grain in ms."),
        }},
        .mPanelViewKind = kSampleView,
        .mNumStateWords = 18,
        .mInfoEditable = true,
        .mTraits = kIsSampler | kHasParamX | kNeedsEnsembleLock,
        .mRangeMax = 20,
        .mInfo = "Stereo-multi-sample granular-synthesizer. It scatters grains of your samples over time, pitch and "
                 "stereo field: from a shimmer to a storm.",
    },
    {
        .mType = ModuleType::kBeatLoop,
        .mName = "Beat Loop",
        .mIconPicture = PictureId::kBoxBeatLoop,
        .mInPorts = {{
            EventIn("Clk", HandlerId::kBeatLoopClock, "Clock", kTrigger,
                    "24 events above 0 for each quarter note. Wire a 1/96 Clock to it."),
            EventIn("Rst", HandlerId::kBeatLoopReset, "Reset", kTrigger,
                    "Above 0: the loop starts again with the next clock tick, with this velocity (0 to 1)."),
            SamplePitch(6),
            Select(3),
            AudioIn("St", 2, "Start", Fader(0, 127, 1), "Where in the loop it starts after a reset, in 16th notes."),
            AudioIn("LS", 4, "Loop Start", Fader(0, 127, 1), "Start of the part that is repeated, in 16th notes."),
            AudioIn("LL", 5, "Loop Length", Fader(1, 128, 1, 16),
                    "Length of the part that is repeated, in 16th notes."),
            AudioIn("SO", 9, "Offset", Fader(-0.5f, 0.5f, 0.01f),
                    "Moves the start of every 16th note in the sample, in 16th notes."),
            Smooth(10, 0.01f),
            Pan(11),
            SampleAmplitude(0),
        }},
        .mOutPorts = {{
            AudioOut("L", 16, kLeft),
            AudioOut("R", 17, kRight),
            Length(),
            EventOut("L16", 1, "Length of the sample in 16th notes."),
            EventOut("P16", 2, "Where it is in the loop, in 16th notes."),
            EventOut("Ct16", 3, "16th notes since the last reset."),
        }},
        .mPanelViewKind = kSampleView,
        .mNumStateWords = 112,
        .mInfoEditable = true,
        .mTraits = kIsSampler | kHasParamX | kNeedsEnsembleLock,
        .mRangeMax = 20,
        .mInfo = "Plays drum loops in time with the clock, whatever their own tempo. Pitch and tempo are free of each "
                 "other.",
    },
    {
        .mType = ModuleType::kSampleLookup,
        .mName = "Lookup",
        .mIconPicture = PictureId::kBoxSampleLookup,
        .mInPorts = {{
            AudioIn("Pos", 1, "Position", Fader(0, 5000, 50),
                    "Input for setting the readout position in the soundfile in ms.\nRange [ 0 ... <length of sample "
                    "in ms> ]"),
            AudioIn("A", 0, "Ampl", Fader(0, 1, 0.01f, 1),
                    "Input for amplitude control or modulation.\nTyp. range: [ 0 ... 1 ]"),
        }},
        .mOutPorts = {{AudioOut("L", 16, kLeft), AudioOut("R", 17, kRight), Length()}},
        .mPanelViewKind = kSampleView,
        .mNumStateWords = 24,
        .mInfoEditable = true,
        .mTraits = kIsSampler | kHasParamX | kSendsValues | kNeedsEnsembleLock,
        .mRangeMax = 20,
        .mInfo = "The output is the value of the sample waveform at position (Pos), scaled by linear amplitude "
                 "modulation (A).",
    },
};

}  // namespace

// The span owns nothing: it points at the array above, which has static storage and so lives as
// long as the program. Its size comes from the array, so a new row is counted without further
// edits. A constexpr variable has internal linkage unless an earlier declaration made it extern,
// so other files can link to this name only through such a declaration.
constexpr std::span<const ModuleDescriptor> kSamplerTypes = kSamplerRows;

}  // namespace catalogue
