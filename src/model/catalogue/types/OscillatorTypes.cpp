/*
 * Builds, as compile-time constants, the table that describes the sound sources of the catalogue:
 * names, pictures, ports, state size, rate and help text. It computes no samples; the rows give
 * the slot and handler numbers by which their ports are known. Small constexpr helpers make the
 * ports that recur, so a control keeps the same label, range and wording in the modules that share
 * it, and the rows mix these with ports written in place. A span at the end hands out the whole
 * table, while the array and the helpers stay private to this source.
 */
#include "model/catalogue/CatalogueTables.h"
#include "resources/PictureIds.h"

// Waves and noises. What carries no F input keeps its pitch exactly; the others can be modulated.

namespace catalogue {
namespace {

// This is an event input, so its number is a handler and not a slot. The handler has to suit the
// row: rows with a Frequency port pass kPitchAsFrequency, because F adds hertz to the pitch.
// Without F the choice varies: Sawtooth takes kPitchAsStep, Triangle and Parabol take
// kPitchAsHalfWaveStep, Sine takes kSinePitch, and the step and ramp waves take kPitchAsFrequency
// too. Handlers and slots both arrive as int32_t, so the compiler accepts a slot number passed
// here by mistake.
constexpr InputPortEntry Pitch(int32_t handler) {
    // Twelve semitones double the frequency, so pitch p stands for 440 * 2^((p - 69) / 12) Hz. The
    // starting value 60 gives about 261.6 Hz, and the ends of the range, 0 and 127, give about 8.2
    // Hz and 12544 Hz.
    return EventIn("P", handler, "Pitch", Fader(0, 127, 1, 60), "Pitch in semitones. 60 is middle C, 69 is 440 Hz.");
}

// The slot numbers the audio inputs of one module, from 0 without gaps, and is independent of the
// order in which the ports are listed. Saw FM has F in slot 0 and A in slot 1, while Sine FM lists
// them in the same order but has F in slot 1 and A in slot 0. Copying a port from one row to
// another therefore means checking its slot. Outputs have their own numbering: in Saw Sync both
// the Sync input and the output carry a 2.
constexpr InputPortEntry Frequency(int32_t slot) {
    // The sum is in hertz, not in semitones, so the same value bends low notes further than high
    // ones. With 100 at F, pitch 69 goes from 440 to 540 Hz, about 3.5 semitones, while pitch 57
    // goes from 220 to 320 Hz, about 6.5. Ramp Osc has no pitch to add to, so it writes its own F
    // port, where the value is the whole frequency.
    return AudioIn("F", slot, "Frequency", Fader(0, 5000, 50),
                   "Frequency in Hz, added to that of the pitch. Wire an oscillator to it for frequency modulation.");
}

// Shared by the waves whose output follows A directly. Modules where full level means something
// else need other wording: the impulses use ImpulseAmplitude, and Noise writes its own port
// because A = 1 gives it a swing of only 0.5 to either side.
constexpr InputPortEntry Amplitude(int32_t slot) {
    // The last Fader argument is the starting value. At 1 a newly placed oscillator can be heard
    // at once, whereas PartialLevel leaves this argument out.
    return AudioIn("A", slot, "Amplitude", Fader(0, 1, 0.01f, 1), "Amplitude of the output, from 0 to 1.");
}

// Has the same label, range and start as Amplitude, so the impulse modules look like the other
// oscillators; the help differs because the output goes far beyond A. The three impulse rows use
// it, and using Amplitude there would promise a peak of 1.
constexpr InputPortEntry ImpulseAmplitude(int32_t slot) {
    // The peak is 8.8 times A: 0.5 gives clicks of 4.4, and about 0.11 keeps them just below 1.
    return AudioIn("A", slot, "Amplitude", Fader(0, 1, 0.01f, 1),
                   "Scales the clicks, which are short and high: at 1 they reach 8.8.");
}

// The control is a parameter because Sine Sync brings its own: -1, 1, 2, -1 and kTriggerButton.
// Its step of 2 spans the whole way from -1 to 1, and it rests at -1, below the threshold, so
// going to 1 counts as a rise above 0. The other rows with a sync input take the default kTrigger.
// Sync is listed together with a phase port, since a restart needs a place to start from.
constexpr InputPortEntry Sync(int32_t slot, const Control& control = kTrigger) {
    // What counts is the crossing, not the level: a signal that goes from -0.2 to 0.3 restarts the
    // wave, and one that moves on from 0.3 to 0.8 does not. It has to come back to 0 or below
    // before it can trigger again.
    return AudioIn("Snc", slot, "Sync", control,
                   "Each time this signal rises above 0 the wave starts again at the phase Ph. Wire an oscillator to "
                   "it for the sound of hard sync.");
}

// Matters at the moment of a sync, so it appears in rows that also have Sync. Ramp Osc has a sync
// input as well but writes its own phase port, because its period is counted from 0 to 1 and not
// from -1 to 1. Giving it this helper would offer a negative half that its help text does not
// cover.
constexpr InputPortEntry Phase(int32_t slot) {
    // The range of 2 covers one period, so the step of 0.02 is a hundredth of a period, as fine as
    // the 0.01 that Ramp Osc uses on its range of 1.
    return AudioIn("Ph", slot, "Phase", Fader(-1, 1, 0.02f),
                   "Where in its period the wave starts again after a sync, from -1 to 1.");
}

// The lower end differs by module. Pulse, its FM and Sync forms and Bi-Pulse pass 0, so their
// fader runs from the square to one side; the two ramp pulses pass -0.98 and can be moved to both
// sides of the square. Par PWM and Tri/Par Symm also have a port labelled W, but theirs are event
// inputs with handlers of their own, so this audio helper does not fit them.
constexpr InputPortEntry Width(int32_t slot, float min) {
    // The upper end stops just short of 1, and the ramp pulses mirror it with -0.98. In steps of
    // 0.01 that makes 98 steps from 0, or 196 from -0.98.
    return AudioIn("W", slot, "Width", Fader(min, 0.98f, 0.01f),
                   "Width of the pulse. 0 is a square wave. Move it slowly for a lively sound.");
}

// Label, name and help are left to the caller because one module can have two slopes: Pulse 2-Ramp
// has Up in slot 3 and Dn in slot 4. The meaning of the value 1 also depends on the wave, so the
// caller's text has to say it. Three of the four parameters are strings, so the compiler does not
// notice when they are swapped.
constexpr InputPortEntry Slope(const char* label, int32_t slot, const char* longName, const char* help) {
    // The range begins at 1, the gentlest slope, and that is also the start, so a new module opens
    // with its softest edge. The W port of Bi-Saw is a steepness too, but it counts from 0 to 6
    // with 0 as the plain sawtooth and is therefore written in its own row.
    return AudioIn(label, slot, longName, Fader(1, 20, 0.1f, 1), help);
}

// Made for Multi-Sine, where the slots follow a pattern that the port order hides: partial n has
// its level in slot 2n - 2 and its ratio in slot 2n - 1. For partial 3 that is A3 in slot 4 and F3
// in slot 5, although F3 is listed first. Breaking the pattern in one pair would feed a ratio into
// a level, or a level into a ratio.
constexpr InputPortEntry Ratio(const char* label, int32_t slot, const char* longName) {
    // The value multiplies the pitch and is not added to it, so the partials keep their relation
    // on any note. At pitch 69 a ratio of 3 gives 1320 Hz and 2.7 gives 1188 Hz. The fader moves
    // in whole steps, which keeps it on harmonics of the pitch.
    return AudioIn(label, slot, longName, Fader(1, 20, 1, 1), "Frequency of this partial as a multiple of the pitch.");
}

// Belongs with the Ratio of the same partial. The level acts on that partial's own output and on
// its share of the sum, so turning one down changes both.
constexpr InputPortEntry PartialLevel(const char* label, int32_t slot, const char* longName) {
    // The levels add up at the sum output: four partials at 1 can reach as much as 4 there, and
    // 0.25 for each keeps the sum within 1.
    return AudioIn(label, slot, longName, Fader(0, 1, 0.01f), "Amplitude of this partial, from 0 to 1.");
}

// The steps are audio inputs, so they take slots: S1 to Sn use slots 1 to n, after Amplitude in
// slot 0. Their levels come in as signals, and the step waves declare 3 state words at any length.
// In these rows the argument of PerSample equals the number of steps, so a row with another length
// has to change both.
constexpr InputPortEntry Step(const char* label, int32_t slot) {
    // The label also serves as the long name, as "S1" says enough when the help explains what it
    // is.
    return AudioIn(label, slot, label, kSignal, "Level of this step, from -1 to 1.");
}

// Unlike the steps, corners are event inputs with handlers. The inner corners share handlers
// between lengths, but the first and last, which meet where the period repeats, have handlers tied
// to the length: S4 is kCorner4Of4 in 4-Ramp and plain kCorner4 in 5-Ramp. Lengthening a wave
// therefore means changing its first and its old last corner too, not just adding one.
constexpr InputPortEntry Corner(const char* label, int32_t handler) {
    // The state grows with these ports: the ramp waves declare 12 words plus one for each corner,
    // so 16, 17, 18 and 20 for 4, 5, 6 and 8 corners.
    return EventIn(label, handler, label, kSignal, "Level of this corner of the wave, from -1 to 1.");
}

// The array takes its length from the rows, so a new one needs no count to be changed. Designated
// initializers must follow the order in which ModuleDescriptor declares its members; a member left
// out, such as mRate in Noise, Geiger and Ramp Osc, gets its default. Output numbers need not
// follow the listed order: Multi-Sine shows its sum last but gives it number 2, before the
// partials with 3 to 6. In each row the output numbers stay below mNumStateWords, so adding an
// output means looking at that count as well.
constexpr ModuleDescriptor kOscillatorRows[] = {
    {
        .mType = ModuleType::kSawtooth,
        .mName = "Sawtooth",
        .mIconPicture = PictureId::kBoxSawtooth,
        .mInPorts = {{Pitch(HandlerId::kPitchAsStep), Amplitude(0)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(2),
        .mInfo = "A bright wave with all harmonics. The classic start for strings, brass and basses.",
    },
    {
        .mType = ModuleType::kSawFM,
        .mName = "Saw FM",
        .mIconPicture = PictureId::kBoxSawFm,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Frequency(0), Amplitude(1)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(2),
        .mInfo = "A sawtooth whose frequency can be modulated.",
    },
    {
        .mType = ModuleType::kSawSync,
        .mName = "Saw Sync",
        .mIconPicture = PictureId::kBoxSawSync,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Frequency(0), Amplitude(1), Sync(2), Phase(3)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 5,
        .mRate = PerSample(2),
        .mInfo = "A sawtooth that another signal can restart.",
    },
    {
        .mType = ModuleType::kSawPulse,
        .mName = "Saw Pulse",
        .mIconPicture = PictureId::kBoxSawPulse,
        .mInPorts = {{
            Pitch(HandlerId::kPitchAsStep),
            Amplitude(0),
            Slope("Slp", 1, "Slope",
                  "How steeply the wave rises. 1 is close to a sawtooth, high values give a narrow pulse."),
        }},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 5,
        .mRate = PerSample(2),
        .mInfo = "Rises in a ramp, then holds its level until the period ends. Between sawtooth and pulse.",
    },
    {
        .mType = ModuleType::kBiSaw,
        .mName = "Bi-Saw",
        .mIconPicture = PictureId::kBoxBiSaw,
        .mInPorts = {{
            Pitch(HandlerId::kPitchAsStep),
            Amplitude(0),
            AudioIn("W", 1, "Width", Fader(0, 6, 0.1f),
                    "Steepness of the ramp. 0 is a sawtooth, higher values leave more silence around it."),
        }},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 3,
        .mRate = PerSample(2),
        .mInfo = "A sawtooth that can be squeezed into a part of its period, with silence around it.",
    },
    {
        .mType = ModuleType::kTriangle,
        .mName = "Triangle",
        .mIconPicture = PictureId::kBoxTriangle,
        .mInPorts = {{Pitch(HandlerId::kPitchAsHalfWaveStep), Amplitude(0)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(4),
        .mInfo = "A soft wave with odd harmonics only. Flutes and mellow basses.",
    },
    {
        .mType = ModuleType::kTriFM,
        .mName = "Tri FM",
        .mIconPicture = PictureId::kBoxTriFm,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Frequency(0), Amplitude(1)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(4),
        .mInfo = "A triangle whose frequency can be modulated.",
    },
    {
        .mType = ModuleType::kTriSync,
        .mName = "Tri Sync",
        .mIconPicture = PictureId::kBoxTriSync,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Frequency(0), Amplitude(1), Sync(2), Phase(3)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(4),
        .mInfo = "A triangle that another signal can restart.",
    },
    {
        .mType = ModuleType::kTriParSymm,
        .mName = "Tri/Par Symm",
        .mIconPicture = PictureId::kBoxTriParSymm,
        .mInPorts = {{
            Pitch(HandlerId::kTriParSymmPitch),
            Amplitude(0),
            EventIn("W", HandlerId::kTriParSymmWidth, "Symmetry", Fader(0, 1, 0.01f),
                    "Symmetry. 0 is a triangle, towards 1 it becomes a rising sawtooth, towards -1 a falling one."),
        }},
        .mOutPorts = {{
            AudioOut("Tri", 2, "The wave with straight sides."),
            AudioOut("Par", 3, "The wave with round sides."),
        }},
        .mNumStateWords = 8,
        .mRate = PerSample(2),
        .mInfo = "Morphs between triangle and sawtooth, with a rounder version beside it.",
    },
    {
        .mType = ModuleType::kParabol,
        .mName = "Parabol",
        .mIconPicture = PictureId::kBoxParabol,
        .mInPorts = {{Pitch(HandlerId::kPitchAsHalfWaveStep), Amplitude(0)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(4),
        .mInfo = "A wave of parabolic arcs, close to a sine with a touch of colour.",
    },
    {
        .mType = ModuleType::kParFM,
        .mName = "Par FM",
        .mIconPicture = PictureId::kBoxParFm,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Frequency(0), Amplitude(1)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(4),
        .mInfo = "A parabolic wave whose frequency can be modulated.",
    },
    {
        .mType = ModuleType::kParSync,
        .mName = "Par Sync",
        .mIconPicture = PictureId::kBoxParSync,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Frequency(0), Amplitude(1), Sync(2), Phase(3)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(4),
        .mInfo = "A parabolic wave that another signal can restart.",
    },
    {
        .mType = ModuleType::kParPwm,
        .mName = "Par PWM",
        .mIconPicture = PictureId::kBoxParPwm,
        .mInPorts = {{
            Pitch(HandlerId::kPitchAsStep),
            Amplitude(0),
            EventIn("W", HandlerId::kParPwmWidth, "Width", Fader(-1, 1, 0.02f),
                    "Width of the upper arc against the lower one. 0 makes them equal."),
        }},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 8,
        .mRate = PerSample(2),
        .mInfo = "A parabolic wave with variable pulse width: the movement of a pulse, but soft.",
    },
    {
        .mType = ModuleType::kSine,
        .mName = "Sine",
        .mIconPicture = PictureId::kBoxSine,
        .mInPorts = {{Pitch(HandlerId::kSinePitch), Amplitude(0)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 3,
        .mRate = PerSample(256),
        .mInfo = "A pure tone without harmonics.",
    },
    {
        .mType = ModuleType::kSineFM,
        .mName = "Sine FM",
        .mIconPicture = PictureId::kBoxSineFm,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Frequency(1), Amplitude(0)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 3,
        .mRate = PerSample(256),
        .mInfo = "A sine whose frequency can be modulated. Two of them make bells, glass and electric pianos.",
    },
    {
        .mType = ModuleType::kSineSync,
        .mName = "Sine Sync",
        .mIconPicture = PictureId::kBoxSineSync,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Frequency(1), Amplitude(0),
                      Sync(2, {-1, 1, 2, -1, kTriggerButton}), Phase(3)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(256),
        .mInfo = "A sine that another signal can restart.",
    },
    {
        .mType = ModuleType::kMultiSine,
        .mName = "Multi-Sine",
        .mIconPicture = PictureId::kBoxMultiSine,
        .mInPorts = {{
            Pitch(HandlerId::kSinePitch),
            Ratio("F1", 1, "Frequency 1"),
            PartialLevel("A1", 0, "Amplitude 1"),
            Ratio("F2", 3, "Frequency 2"),
            PartialLevel("A2", 2, "Amplitude 2"),
            Ratio("F3", 5, "Frequency 3"),
            PartialLevel("A3", 4, "Amplitude 3"),
            Ratio("F4", 7, "Frequency 4"),
            PartialLevel("A4", 6, "Amplitude 4"),
        }},
        .mOutPorts = {{
            AudioOut("S1", 3, "Partial 1 alone."),
            AudioOut("S2", 4, "Partial 2 alone."),
            AudioOut("S3", 5, "Partial 3 alone."),
            AudioOut("S4", 6, "Partial 4 alone."),
            AudioOut("Out", 2, "The sum of all partials."),
        }},
        .mNumStateWords = 7,
        .mRate = PerSample(256),
        .mInfo =
            "Four sines that share one pitch. Whole multiples give organ sounds, fractions such as 2.7 give bells.",
    },
    {
        .mType = ModuleType::kPulse,
        .mName = "Pulse",
        .mIconPicture = PictureId::kBoxPulse,
        .mInPorts = {{Pitch(HandlerId::kPitchAsStep), Amplitude(0), Width(1, 0)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(2),
        .mInfo = "A pulse wave: hollow as a square, thin and nasal when it is narrow.",
    },
    {
        .mType = ModuleType::kPulseFM,
        .mName = "Pulse FM",
        .mIconPicture = PictureId::kBoxPulseFm,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Frequency(2), Amplitude(0), Width(1, 0)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(2),
        .mInfo = "A pulse wave whose frequency can be modulated.",
    },
    {
        .mType = ModuleType::kPulseSync,
        .mName = "Pulse Sync",
        .mIconPicture = PictureId::kBoxPulseSync,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Frequency(2), Amplitude(0), Width(1, 0), Sync(3), Phase(4)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 5,
        .mRate = PerSample(2),
        .mInfo = "A pulse wave that another signal can restart.",
    },
    {
        .mType = ModuleType::kPulse1Ramp,
        .mName = "Pulse 1-Ramp",
        .mIconPicture = PictureId::kBoxPulse1Ramp,
        .mInPorts = {{
            Pitch(HandlerId::kPitchAsFrequency),
            Frequency(0),
            Amplitude(1),
            Width(2, -0.98f),
            Slope("Slp", 3, "Slope", "How steeply the wave rises. 1 is a sawtooth, 20 almost a pulse."),
        }},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 3,
        .mRate = PerSample(2),
        .mInfo = "A pulse whose rising edge is a ramp.",
    },
    {
        .mType = ModuleType::kPulse2Ramp,
        .mName = "Pulse 2-Ramp",
        .mIconPicture = PictureId::kBoxPulse2Ramp,
        .mInPorts = {{
            Pitch(HandlerId::kPitchAsFrequency),
            Frequency(0),
            Amplitude(1),
            Width(2, -0.98f),
            Slope("Up", 3, "Slope Up", "How steeply the wave rises."),
            Slope("Dn", 4, "Slope Down", "How steeply the wave falls."),
        }},
        .mOutPorts = {{AudioOut("Out", 4, "The wave.")}},
        .mNumStateWords = 5,
        .mRate = PerSample(2),
        .mInfo = "A pulse with two sloping edges: from triangle over trapezoid to pulse.",
    },
    {
        .mType = ModuleType::kBiPulse,
        .mName = "Bi-Pulse",
        .mIconPicture = PictureId::kBoxBiPulse,
        .mInPorts = {{Pitch(HandlerId::kPitchAsStep), Amplitude(0), Width(1, 0)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 3,
        .mRate = PerSample(2),
        .mInfo = "One pulse up and one pulse down in each period, with silence between them.",
    },
    {
        .mType = ModuleType::kImpulse,
        .mName = "Impulse",
        .mIconPicture = PictureId::kBoxImpulse,
        .mInPorts = {{Pitch(HandlerId::kPitchAsStep), ImpulseAmplitude(0)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 3,
        .mRate = PerSample(2),
        .mInfo = "One short click in each period. All harmonics are equally strong: feed it to filters and resonators.",
    },
    {
        .mType = ModuleType::kImpulseFM,
        .mName = "Impulse FM",
        .mIconPicture = PictureId::kBoxImpulseFm,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Frequency(0), ImpulseAmplitude(1)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 3,
        .mRate = PerSample(2),
        .mInfo = "Impulses whose frequency can be modulated.",
    },
    {
        .mType = ModuleType::kImpulseSync,
        .mName = "Impulse Sync",
        .mIconPicture = PictureId::kBoxImpulseSync,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Frequency(0), ImpulseAmplitude(1), Sync(2), Phase(3)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(2),
        .mInfo = "Impulses that another signal can restart.",
    },
    {
        .mType = ModuleType::kStepWave4,
        .mName = "4-Step",
        .mIconPicture = PictureId::kBoxStepWave4,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Amplitude(0), Step("S1", 1), Step("S2", 2), Step("S3", 3),
                      Step("S4", 4)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 3,
        .mRate = PerSample(4),
        .mInfo = "Draw your own wave from four steps.",
    },
    {
        .mType = ModuleType::kRampWave4,
        .mName = "4-Ramp",
        .mIconPicture = PictureId::kBoxRampWave4,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Amplitude(0), Corner("S1", HandlerId::kCorner1Of4),
                      Corner("S2", HandlerId::kCorner2), Corner("S3", HandlerId::kCorner3),
                      Corner("S4", HandlerId::kCorner4Of4)}},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 16,
        .mRate = PerSample(4),
        .mInfo = "Draw your own wave from four corners, joined by straight lines.",
    },
    {
        .mType = ModuleType::kStepWave5,
        .mName = "5-Step",
        .mIconPicture = PictureId::kBoxStepWave5,
        .mInPorts = {{
            Pitch(HandlerId::kPitchAsFrequency),
            Amplitude(0),
            Step("S1", 1),
            Step("S2", 2),
            Step("S3", 3),
            Step("S4", 4),
            Step("S5", 5),
        }},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 3,
        .mRate = PerSample(5),
        .mInfo = "Draw your own wave from five steps.",
    },
    {
        .mType = ModuleType::kRampWave5,
        .mName = "5-Ramp",
        .mIconPicture = PictureId::kBoxRampWave5,
        .mInPorts = {{
            Pitch(HandlerId::kPitchAsFrequency),
            Amplitude(0),
            Corner("S1", HandlerId::kCorner1Of5),
            Corner("S2", HandlerId::kCorner2),
            Corner("S3", HandlerId::kCorner3),
            Corner("S4", HandlerId::kCorner4),
            Corner("S5", HandlerId::kCorner5Of5),
        }},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 17,
        .mRate = PerSample(5),
        .mInfo = "Draw your own wave from five corners, joined by straight lines.",
    },
    {
        .mType = ModuleType::kStepWave6,
        .mName = "6-Step",
        .mIconPicture = PictureId::kBoxStepWave6,
        .mInPorts = {{
            Pitch(HandlerId::kPitchAsFrequency),
            Amplitude(0),
            Step("S1", 1),
            Step("S2", 2),
            Step("S3", 3),
            Step("S4", 4),
            Step("S5", 5),
            Step("S6", 6),
        }},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 3,
        .mRate = PerSample(6),
        .mInfo = "Draw your own wave from six steps.",
    },
    {
        .mType = ModuleType::kRampWave6,
        .mName = "6-Ramp",
        .mIconPicture = PictureId::kBoxRampWave6,
        .mInPorts = {{
            Pitch(HandlerId::kPitchAsFrequency),
            Amplitude(0),
            Corner("S1", HandlerId::kCorner1Of6),
            Corner("S2", HandlerId::kCorner2),
            Corner("S3", HandlerId::kCorner3),
            Corner("S4", HandlerId::kCorner4),
            Corner("S5", HandlerId::kCorner5),
            Corner("S6", HandlerId::kCorner6Of6),
        }},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 18,
        .mRate = PerSample(6),
        .mInfo = "Draw your own wave from six corners, joined by straight lines.",
    },
    {
        .mType = ModuleType::kStepWave8,
        .mName = "8-Step",
        .mIconPicture = PictureId::kBoxStepWave8,
        .mInPorts = {{
            Pitch(HandlerId::kPitchAsFrequency),
            Amplitude(0),
            Step("S1", 1),
            Step("S2", 2),
            Step("S3", 3),
            Step("S4", 4),
            Step("S5", 5),
            Step("S6", 6),
            Step("S7", 7),
            Step("S8", 8),
        }},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 3,
        .mRate = PerSample(8),
        .mInfo = "Draw your own wave from eight steps.",
    },
    {
        .mType = ModuleType::kRampWave8,
        .mName = "8-Ramp",
        .mIconPicture = PictureId::kBoxRampWave8,
        .mInPorts = {{
            Pitch(HandlerId::kPitchAsFrequency),
            Amplitude(0),
            Corner("S1", HandlerId::kCorner1Of8),
            Corner("S2", HandlerId::kCorner2),
            Corner("S3", HandlerId::kCorner3),
            Corner("S4", HandlerId::kCorner4),
            Corner("S5", HandlerId::kCorner5),
            Corner("S6", HandlerId::kCorner6),
            Corner("S7", HandlerId::kCorner7),
            Corner("S8", HandlerId::kCorner8Of8),
        }},
        .mOutPorts = {{AudioOut("Out", 2, "The wave.")}},
        .mNumStateWords = 20,
        .mRate = PerSample(8),
        .mInfo = "Draw your own wave from eight corners, joined by straight lines.",
    },
    {
        .mType = ModuleType::kNoise,
        .mName = "Noise",
        .mIconPicture = PictureId::kBoxNoise,
        .mInPorts = {{AudioIn("A", 0, "Amplitude", Fader(0, 1, 0.01f, 1),
                              "Level of the noise: at 1 it jumps between -0.5 and 0.5.")}},
        .mOutPorts = {{AudioOut("Out", 0, "The noise.")}},
        .mNumStateWords = 1,
        .mInfo = "White noise: all frequencies at once. Wind, breath, snares and cymbals. Every Noise begins with the "
                 "same random numbers: for noise that is wide in stereo, delay one of two.",
    },
    {
        .mType = ModuleType::kRandom,
        .mName = "Random",
        .mIconPicture = PictureId::kBoxRandom,
        .mInPorts = {{Pitch(HandlerId::kPitchAsFrequency), Amplitude(0)}},
        .mOutPorts = {{AudioOut("Out", 3, "The random level.")}},
        .mNumStateWords = 4,
        .mRate = PerSample(2),
        .mInfo = "Jumps to a new random level at the speed of the pitch. Coloured noise when it is fast, random steps "
                 "when it is slow.",
    },
    {
        .mType = ModuleType::kGeiger,
        .mName = "Geiger",
        .mIconPicture = PictureId::kBoxGeiger,
        .mInPorts = {{
            EventIn("P", HandlerId::kGeigerPitch, "Pitch", Fader(-50, 50, 1),
                    "How often it clicks, as a pitch. 0 is about 8 clicks a second, 12 more are twice as many."),
            EventIn("Rnd", HandlerId::kGeigerRandomness, "Random", Fader(0, 1, 0.01f),
                    "0 clicks at random, 1 keeps a steady beat."),
        }},
        .mOutPorts = {{
            AudioOut("Clk", 1, "A click of one sample."),
            EventOut("Out", 0, "An event of 1 at every click."),
        }},
        .mNumStateWords = 5,
        .mInfo = "Clicks at random moments, like rain or a Geiger counter.",
    },
    {
        .mType = ModuleType::kRampOsc,
        .mName = "Ramp Osc",
        .mIconPicture = PictureId::kBoxRampOsc,
        .mInPorts = {{
            AudioIn("F", 0, "Frequency", Fader(0, 5000, 10, 440), "Frequency in Hz. Negative values run backwards."),
            Amplitude(1),
            Sync(2),
            AudioIn("Ph", 3, "Phase", Fader(0, 1, 0.01f),
                    "Where in its period the ramp starts again after a sync, from 0 to 1."),
        }},
        .mOutPorts = {{AudioOut("Out", 0, "The ramp.")}},
        .mNumStateWords = 4,
        .mInfo = "A ramp from 0 to A, made to drive other modules. Wire it to an Audio Table to play the table as a "
                 "wave. The type in its properties trades exactness against speed.",
    },
};

}  // namespace

// The span owns nothing; it points at the array above, which has static storage and so lives as
// long as the program. Its size comes from the array and follows when rows are added. Both are
// constant-initialized, so other static initializers can read the table whatever the order in
// which sources are set up. A constexpr variable at namespace scope is local to its source unless
// an earlier declaration makes it extern, so other sources can link to this name only if the
// included header declares it that way.
constexpr std::span<const ModuleDescriptor> kOscillatorTypes = kOscillatorRows;

}  // namespace catalogue
