/*
 * Describes six modules that make a beat or step through values: a pulse oscillator, four
 * sequencers of different lengths and a 16-way selector. The four sequencers share their clock,
 * reset, gate and step ports through small constexpr functions, so they differ in type, icon, help
 * and number of steps. The sequencers advance by one on each rise of a clock, while the selector
 * is told its position outright and works out step and bar from it. The finished rows leave the
 * file through the span kSequencerTypes.
 */
#include "model/catalogue/CatalogueTables.h"
#include "resources/PictureIds.h"

// Beats, and values that follow one another.

namespace catalogue {
namespace {

// An audio input at slot 0, so the step moves on the rise through 0 and not on the level: a clock
// that stays at 1 plays one step and no more until it has fallen and risen again. The G output
// stays open for as long as the clock is up, so the width of the clock pulse also sets the length
// of the gate.
constexpr InputPortEntry Clock() {
    return AudioIn("Clk", 0, "Clock", kTrigger, "Each time this signal rises above 0 the next step plays.");
}

// Only arms the restart. If step 5 is playing when this rises, step 5 stays until the next clock,
// which then plays step 1 instead of 6. That keeps the restart on the beat even when the reset
// arrives between two clocks.
constexpr InputPortEntry Reset() {
    return AudioIn("Rst", 1, "Reset", kTrigger, "When this signal rises above 0 the next clock plays the first step.");
}

// Sets how high the gate goes, not how long it lasts, which is up to the clock. It takes slot 2,
// the last one before the steps.
constexpr InputPortEntry GateAmplitude() {
    return AudioIn("GA", 2, "Gate Ampl.", Fader(0, 1, 0.01f, 1),
                   "Height of the gate, from 0 to 1. Use it for accents.");
}

// The label serves as both the short label and the name. Slots 0 to 2 belong to clock, reset and
// gate, so step n sits at slot n + 2: S1 at 3, S8 at 10, S16 at 18. A gap or a repeated number in
// that run would tie a step to the wrong input.
constexpr InputPortEntry StepValue(const char* label, int32_t slot) {
    return AudioIn(label, slot, label, Fader(0, 127, 1, 60), "Value of this step, for instance its pitch.");
}

// Makes the value inputs of Multiplex 16, with the help text used as the name too. Its labels
// count from 0 and slot 0 is taken by Len, so input n sits at slot n + 1: input 0 at 1, input 15
// at 16.
constexpr InputPortEntry Value(const char* label, int32_t slot, const char* help) {
    return AudioIn(label, slot, help, Fader(0, 1, 0.01f), help);
}

// The four sequencers are all called "Sequencer", so only mType tells them apart; the name is no
// key. They need 5 state words whatever their number of steps. Their Stp output counts from 1, but
// that of Multiplex 16 counts from 0: with Len 12, a Pos of 27 gives Stp 3 and Bar 2, and input 3
// goes to Out. Clock Osc at 2 pulses per second has a period of 500 ms, of which width 0 keeps the
// pulse up for 250. It is the one row here that sets mRate.
constexpr ModuleDescriptor kSequencerRows[] = {
    {
        .mType = ModuleType::kClockOsc,
        .mName = "Clock Osc",
        .mIconPicture = PictureId::kBoxClockOsc,
        .mInPorts = {{
            EventIn("F", HandlerId::kClockOscFrequency, "Frequency", Fader(0.1f, 10, 0.1f, 2), "Pulses per second."),
            AudioIn("W", 0, "Width", Fader(-0.98f, 0.98f, 0.02f),
                    "How long the pulse stays up. 0 is half of the time."),
            EventIn("Snc", HandlerId::kClockOscSync, "Sync", kTrigger, "Above 0 starts a new pulse at once."),
            AudioIn("A", 1, "Amplitude", Fader(0, 1, 0.01f, 1), "Value of the pulse."),
        }},
        .mOutPorts = {{GateOut("Out", 0, "A at the start of a pulse, 0 at its end.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(2),
        .mInfo = "A steady beat of its own, free of the tempo. Drive sequencers and envelopes with it.",
    },
    {
        .mType = ModuleType::kSequencer6,
        .mName = "Sequencer",
        .mIconPicture = PictureId::kBoxSequencer6,
        .mInPorts = {{
            Clock(),
            Reset(),
            GateAmplitude(),
            StepValue("S1", 3),
            StepValue("S2", 4),
            StepValue("S3", 5),
            StepValue("S4", 6),
            StepValue("S5", 7),
            StepValue("S6", 8),
        }},
        .mOutPorts = {{
            EventOut("Out", 0, "Value of the step that plays."),
            GateOut("G", 1, "The gate: open while the clock is up."),
            EventOut("Stp", 2, "Number of the step that plays. 1 is the first."),
        }},
        .mNumStateWords = 5,
        .mInfo = "A sequencer of 6 steps. Wire a Sync Clock or a Clock Oscillator to it, and a knob to every step.",
    },
    {
        .mType = ModuleType::kSequencer8,
        .mName = "Sequencer",
        .mIconPicture = PictureId::kBoxSequencer8,
        .mInPorts = {{
            Clock(),
            Reset(),
            GateAmplitude(),
            StepValue("S1", 3),
            StepValue("S2", 4),
            StepValue("S3", 5),
            StepValue("S4", 6),
            StepValue("S5", 7),
            StepValue("S6", 8),
            StepValue("S7", 9),
            StepValue("S8", 10),
        }},
        .mOutPorts = {{
            EventOut("Out", 0, "Value of the step that plays."),
            GateOut("G", 1, "The gate: open while the clock is up."),
            EventOut("Stp", 2, "Number of the step that plays. 1 is the first."),
        }},
        .mNumStateWords = 5,
        .mInfo = "A sequencer of 8 steps. Wire a Sync Clock or a Clock Oscillator to it, and a knob to every step.",
    },
    {
        .mType = ModuleType::kSequencer12,
        .mName = "Sequencer",
        .mIconPicture = PictureId::kBoxSequencer12,
        .mInPorts = {{
            Clock(),
            Reset(),
            GateAmplitude(),
            StepValue("S1", 3),
            StepValue("S2", 4),
            StepValue("S3", 5),
            StepValue("S4", 6),
            StepValue("S5", 7),
            StepValue("S6", 8),
            StepValue("S7", 9),
            StepValue("S8", 10),
            StepValue("S9", 11),
            StepValue("S10", 12),
            StepValue("S11", 13),
            StepValue("S12", 14),
        }},
        .mOutPorts = {{
            EventOut("Out", 0, "Value of the step that plays."),
            GateOut("G", 1, "The gate: open while the clock is up."),
            EventOut("Stp", 2, "Number of the step that plays. 1 is the first."),
        }},
        .mNumStateWords = 5,
        .mInfo = "A sequencer of 12 steps. Wire a Sync Clock or a Clock Oscillator to it, and a knob to every step.",
    },
    {
        .mType = ModuleType::kSequencer16,
        .mName = "Sequencer",
        .mIconPicture = PictureId::kBoxSequencer16,
        .mInPorts = {{
            Clock(),
            Reset(),
            GateAmplitude(),
            StepValue("S1", 3),
            StepValue("S2", 4),
            StepValue("S3", 5),
            StepValue("S4", 6),
            StepValue("S5", 7),
            StepValue("S6", 8),
            StepValue("S7", 9),
            StepValue("S8", 10),
            StepValue("S9", 11),
            StepValue("S10", 12),
            StepValue("S11", 13),
            StepValue("S12", 14),
            StepValue("S13", 15),
            StepValue("S14", 16),
            StepValue("S15", 17),
            StepValue("S16", 18),
        }},
        .mOutPorts = {{
            EventOut("Out", 0, "Value of the step that plays."),
            GateOut("G", 1, "The gate: open while the clock is up."),
            EventOut("Stp", 2, "Number of the step that plays. 1 is the first."),
        }},
        .mNumStateWords = 5,
        .mInfo = "A sequencer of 16 steps. Wire a Sync Clock or a Clock Oscillator to it, and a knob to every step.",
    },
    {
        .mType = ModuleType::kMultiplex16,
        .mName = "Multiplex 16",
        .mIconPicture = PictureId::kBoxMultiplex16,
        .mInPorts = {{
            EventIn("Pos", HandlerId::kMultiplexPosition, "Position", Fader(0, 16, 1),
                    "Input for controlling the selection. Each event at this input results in an event at the outputs. "
                    "To run it as a sequencer, the position is set to the number of 16th notes that have passed since "
                    "start / reset."),
            AudioIn("Len", 0, "Length", Fader(1, 16, 1, 16), "Input to set the sequence length."),
            Value("0", 1, "Input 0"),
            Value("1", 2, "Input 1"),
            Value("2", 3, "Input 2"),
            Value("3", 4, "Input 3"),
            Value("4", 5, "Input 4"),
            Value("5", 6, "Input 5"),
            Value("6", 7, "Input 6"),
            Value("7", 8, "Input 7"),
            Value("8", 9, "Input 8"),
            Value("9", 10, "Input 9"),
            Value("10", 11, "Input 10"),
            Value("11", 12, "Input 11"),
            Value("12", 13, "Input 12"),
            Value("13", 14, "Input 13"),
            Value("14", 15, "Input 14"),
            Value("15", 16, "Input 15"),
        }},
        .mOutPorts = {{
            EventOut("Stp", 0,
                     "Current sequence step number. The number at this output is calculated as (Pos) modulo (Len)."),
            EventOut("Bar", 1,
                     "Current bar number. The number at this output is calculated as Integer((Pos) / (Len))."),
            EventOut("Out", 2, "Current sequence step output value."),
        }},
        .mNumStateWords = 10,
        .mInfo = "Value Selector, useful as a sequencer. An event at (Pos) addresses with its value one of the 16 "
                 "inputs and the current value at this input is forwarded to (Out). Values at (Pos) are folded into "
                 "the number range [0 ... (Len - 1)] to allow a variable sequence length (Len).",
    },
};

}  // namespace

// A view of the array above, without a copy, and its length follows the number of rows. The array
// sits in an unnamed namespace, so this span is the way to it from elsewhere. That also lets short
// names such as Clock, Reset and Value stay free for other source files.
constexpr std::span<const ModuleDescriptor> kSequencerTypes = kSequencerRows;

}  // namespace catalogue
