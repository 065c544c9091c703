/*
 * Describes the delay modules as constant data: a plain delay, one with eight taps, an allpass
 * diffuser, two granular delays and a delay of a single sample. The one helper makes the time
 * inputs of the eight taps, the other ports are written out in the rows, and the span at the end
 * publishes the array. The rows with a time in milliseconds share a pattern of rate, range and
 * buffer trait, which the one-sample delay does without. Nothing is delayed here, the rows only
 * say which ports, state and settings a module has.
 */
#include "model/catalogue/CatalogueTables.h"
#include "resources/PictureIds.h"

// Delays, from one sample to clouds of echoes.

namespace catalogue {
namespace {

// Makes one of the eight time inputs of Multi-Tap Delay. Slot 0 belongs to the signal, so Dly1 to
// Dly8 have the slots 1 to 8, while the outputs are numbered from 0. Output n therefore has the
// number n - 1: the time Dly3 sits in slot 3 and belongs to the output "3", which has the number
// 2. Keep both sequences in step when a tap is added or moved, since nothing in the table checks
// that a time and its output belong together.
constexpr InputPortEntry Tap(const char* label, int32_t slot, const char* longName) {
    // These times are audio inputs, whereas Single Delay and Diffuser Delay take theirs as events
    // through the handler kDelayTime. The range of 0 to 1000 ms in steps of 10 has 100 steps, and
    // its upper end equals the mRangeMax of the row that uses it. All eight taps get the same
    // value, 500, so their outputs give the same echo until the times are set apart.
    return AudioIn(label, slot, longName, Fader(0, 1000, 10, 500), "Delay time of this output in ms.");
}

// In each row with a delay in ms, mRangeMax equals the top of the Dly range: 200 for Diffuser
// Delay, 1000 for the others. Change the two together. These rows also set kHasDelayBuffer and the
// same mRate, made from 0.001, one millisecond in seconds. Cloud Delay has two event inputs and
// sixteen audio inputs with the slots 0 to 15. Its values make grains overlap: without jitter a
// grain of 30 ms starts every 20 ms, so neighbours share 10 ms, and an attack of 0.2 fades in over
// 6 ms.
constexpr ModuleDescriptor kDelayRows[] = {
    {
        .mType = ModuleType::kSingleDelay,
        .mName = "Single Delay",
        .mIconPicture = PictureId::kBoxSingleDelay,
        .mInPorts = {{
            EventIn("Dly", HandlerId::kDelayTime, "Delay", Fader(0, 1000, 10, 500),
                    "Input for the delay time in milliseconds."),
            EventIn("In", HandlerId::kDelayIn, "In", kSignal, "Input for the audio or event signal to be delayed"),
        }},
        .mOutPorts = {{EventOut("Out", 0, "Output for the delayed signal.")}},
        .mNumStateWords = 20,
        .mRate = SamplesIn(0.001f),
        .mTraits = kIsPlainSound | kHasParamX | kNeedsEnsembleLock | kHasDelayBuffer,
        .mRangeMax = 1000,
        .mInfo = "Delay for event and audio signals. The delay time in milliseconds is controlled by the input "
                 "(Dly).\nFor audio signals the interpolation for the delayed signal can be set in the Properties. If "
                 "the interpolation is Off the delay time can be set only to an integer number of samples. With Linear "
                 "or High Quality interpolation the delay time can be set precisely. If the time corresponds to a "
                 "non-integer number of samples, interpolation occurs.",
    },
    {
        .mType = ModuleType::kMultiTapDelay,
        .mName = "Multi-Tap Delay",
        .mIconPicture = PictureId::kBoxMultiTapDelay,
        .mInPorts = {{
            AudioIn("In", 0, "In", kSignal, "Input for the signal to be delayed."),
            Tap("Dly1", 1, "Delay 1"),
            Tap("Dly2", 2, "Delay 2"),
            Tap("Dly3", 3, "Delay 3"),
            Tap("Dly4", 4, "Delay 4"),
            Tap("Dly5", 5, "Delay 5"),
            Tap("Dly6", 6, "Delay 6"),
            Tap("Dly7", 7, "Delay 7"),
            Tap("Dly8", 8, "Delay 8"),
        }},
        .mOutPorts = {{
            AudioOut("1", 0, "The signal after the time Dly1."),
            AudioOut("2", 1, "The signal after the time Dly2."),
            AudioOut("3", 2, "The signal after the time Dly3."),
            AudioOut("4", 3, "The signal after the time Dly4."),
            AudioOut("5", 4, "The signal after the time Dly5."),
            AudioOut("6", 5, "The signal after the time Dly6."),
            AudioOut("7", 6, "The signal after the time Dly7."),
            AudioOut("8", 7, "The signal after the time Dly8."),
        }},
        .mNumStateWords = 21,
        .mRate = SamplesIn(0.001f),
        .mTraits = kHasParamX | kHasDelayBuffer,
        .mRangeMax = 1000,
        .mInfo = "One delay with eight outputs, each with a time of its own. For rhythmic echoes and early "
                 "reflections. The longest time and the quality are set in the properties.",
    },
    {
        .mType = ModuleType::kDiffuserDelay,
        .mName = "Diffuser Delay",
        .mIconPicture = PictureId::kBoxDiffuserDelay,
        .mInPorts = {{
            EventIn("Dly", HandlerId::kDelayTime, "Delay", Fader(0, 200, 2, 100),
                    "Control input for the time of the internal delay in milliseconds.\nTyp. range: [ 0 ... 200 ]"),
            EventIn("Dffs", HandlerId::kDiffusion, "Diffusion", kSignal,
                    "Control input for diffusion factor.\nTyp. range: [ -1 ... 1 ]"),
            AudioIn("In", 0, "In", kSignal, "Input for the signal to be diffused."),
        }},
        .mOutPorts = {{AudioOut("Out", 4, "Output for the diffused audio signal.")}},
        .mNumStateWords = 14,
        .mRate = SamplesIn(0.001f),
        .mTraits = kIsPlainSound | kHasParamX | kNeedsEnsembleLock | kHasDelayBuffer,
        .mRangeMax = 200,
        .mInfo = "Diffuser delay, containing a feedback delay. This is an allpass filter as used for constructing "
                 "reverb effects. When Dly=0 this is a 1-pole allpass as used for building phaser effects.",
    },
    {
        .mType = ModuleType::kGrainDelay,
        .mName = "Grain Delay",
        .mIconPicture = PictureId::kBoxGrainDelay,
        .mInPorts = {{
            AudioIn("P", 1, "Pitch", Fader(-24, 24, 0.5f), "Pitch shift in semitones."),
            AudioIn("Dly", 2, "Delay", GrainTime(0, 1000, 50), "Delay time in ms."),
            AudioIn("Gr", 3, "Grainy", GrainTime(0, 100, 0.5f, 20),
                    "Length of a grain in ms. Short grains sound robotic."),
            AudioIn("Sm", 4, "Smooth", Fader(0, 1, 0.01f, 0.2f),
                    "How softly one grain fades into the next, from 0 to 1."),
            AudioIn("Pan", 5, "Pan", kSignal, "Position between left (-1) and right (1)."),
            AudioIn("A", 6, "Ampl", Fader(0, 1, 0.01f, 1), "Amplitude of the output, from 0 to 1."),
            AudioIn("In", 0, "In", kSignal, "Input for the signal to be delayed."),
        }},
        .mOutPorts = {{
            AudioOut("L", 24, "Output for the left channel."),
            AudioOut("R", 25, "Output for the right channel."),
            EventOut("Dly", 0, "Polyphonic event output which reports the current delay time at every grain start."),
        }},
        .mNumStateWords = 61,
        .mRate = SamplesIn(0.001f),
        .mTraits = kHasParamX | kNeedsEnsembleLock | kHasDelayBuffer,
        .mRangeMax = 1000,
        .mInfo = "Universal delay with pitch-shifter.\nThe signal at the input (In) is delayed by (Dly) ms and "
                 "pitch-shifted by (P) semitones.\nSound is re-synthesized in chunks of size (Gr), smoothed by factor "
                 "(Sm), scaled by factor (A), distributed in the stereo-field at position (Pan).",
    },
    {
        .mType = ModuleType::kCloudDelay,
        .mName = "Cloud Delay",
        .mIconPicture = PictureId::kBoxCloudDelay,
        .mInPorts = {{
            EventIn("G", HandlerId::kCloudDelayGate, "Trigger", kGate,
                    "G > 0 starts immediately next grain, G <= -1 suppresses it."),
            EventIn("Frz", HandlerId::kCloudDelayFreeze, "Freeze", kToggle,
                    "A positive event freezes the current delay buffer."),
            AudioIn("P", 0, "Pitch", Fader(-24, 24, 0.5f), "Pitch shift in semitones."),
            WithSpare(AudioIn("D/F", 1, "Direction/Frequency", Fader(-2, 2, 0.02f, 1),
                              "Below 0 plays the grains backwards. Without a wire at P it also sets their speed."),
                      1),
            AudioIn("PJ", 2, "Pitch Jitter", Fader(0, 12, 0.1f), "How far the pitch strays by chance, in semitones."),
            AudioIn("PS", 3, "Pitch Shift", Fader(-12, 12, 0.1f),
                    "How far the pitch slides within a grain, in semitones."),
            AudioIn("Dly", 4, "Delay", GrainTime(0, 1000, 10), "Delay time in ms."),
            AudioIn("DlJ", 5, "Delay Jitter", GrainTime(0, 500, 5), "How far the delay strays by chance, in ms."),
            AudioIn("Len", 6, "Length", GrainTime(1, 200, 1, 30), "Length of a grain in ms."),
            AudioIn("LnJ", 7, "Length Jitter", GrainTime(0, 100, 1), "How far the length strays by chance, in ms."),
            AudioIn("Att", 8, "Attack", Fader(0, 1, 0.01f, 0.2f),
                    "Part of the grain in which it fades in, from 0 to 1."),
            AudioIn("Dec", 9, "Decay", Fader(0, 1, 0.01f, 0.2f),
                    "Part of the grain in which it fades out, from 0 to 1."),
            AudioIn("Dist", 10, "Distance", GrainTime(1, 200, 1, 20),
                    "Time from one grain to the next in ms. Shorter than the length lets them overlap."),
            AudioIn("DisJ", 11, "Distance Jitter", GrainTime(0, 100, 1),
                    "How far the distance strays by chance, in ms."),
            AudioIn("Pan", 12, "Pan", kSignal, "Position between left (-1) and right (1)."),
            AudioIn("PnJ", 13, "Pan Jitter", Fader(0, 1, 0.01f), "How far the grains stray to the sides by chance."),
            AudioIn("A", 14, "Amplitude", Fader(0, 1, 0.01f, 1), "Amplitude of the grains, from 0 to 1."),
            AudioIn("In", 15, "In", kSignal, "Input for the signal to be delayed."),
        }},
        .mOutPorts = {{
            AudioOut("L", 10, "Output for the left channel."),
            AudioOut("R", 11, "Output for the right channel."),
            EventOut("Dly", 0, "Polyphonic delay time at every grain start"),
            GateOut("GTr", 1, "1 when a grain starts, 0 when one ends."),
            EventOut("GLn", 2, "Length of the grain in ms."),
        }},
        .mPanelViewKind = kCloudDelayView,
        .mNumStateWords = 12,
        .mInfoEditable = true,
        .mRate = SamplesIn(0.001f),
        .mTraits = kHasParamX | kCanBeSink | kNeedsEnsembleLock | kHasDelayBuffer,
        .mRangeMax = 1000,
        .mInfo = "Granular delay. It scatters grains of what you just played over time, pitch and stereo field. Freeze "
                 "it to play on with one moment.",
    },
    {
        .mType = ModuleType::kUnitDelay,
        .mName = "T",
        .mLabelEditable = false,
        .mInPorts = {{AudioIn("", 0, "In", kSignal, "Input for the signal to be delayed.")}},
        .mOutPorts = {{AudioOut("", 1, "The signal of the sample before.")}},
        .mNumStateWords = 2,
        .mInfo = "Delays by one sample. Put it into a feedback loop to say where the loop is cut.",
    },
};

}  // namespace

// Gives the catalogue a view of the rows above, in the order in which they are written. The length
// comes from the array type at compile time, so adding or removing a delay needs no change here.
// The array itself is hidden in the unnamed namespace, which lets other tables use the same helper
// names without a clash, and this span is the way to reach it from outside.
constexpr std::span<const ModuleDescriptor> kDelayTypes = kDelayRows;

}  // namespace catalogue
