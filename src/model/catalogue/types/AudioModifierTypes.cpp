/*
 * Describes, as constant data, the modules that bend, limit, fold, chop or follow an audio signal,
 * together with the audio table and a pulse divider. Small constexpr helpers build the ports that
 * several rows share, the rows combine them with ports written in place, and a span at the end
 * hands the array on. No signal is processed here. Audio inputs are tied to a module's processing
 * by a slot number and event inputs by a handler id, so a changed number connects the port to
 * something else although its label and help text stay the same.
 */
#include "model/catalogue/CatalogueTables.h"
#include "resources/PictureIds.h"

// Modules that bend, limit and follow a signal, and the audio table.

namespace catalogue {
namespace {

// The slot is a parameter because the shaped signal does not have the same one everywhere: it is 0
// in most rows, but 1 in Mod. Clipper and Chopper, where the modulation M takes 0. Rows that use
// this helper list it as their last port, so the place in the list and the slot are two separate
// things. Clipper, for example, lists Max, Min, In with the slots 1, 2, 0. Modules whose In needs
// another help text, such as Peak Detect. or Sample & H., write the port out themselves.
constexpr InputPortEntry Signal(int32_t slot) { return AudioIn("In", slot, "In", kSignal, "The signal to be shaped."); }

// Shared by Clipper, Mirror 1 and Mirror 2. The help text comes from the caller because the same
// pair of levels cuts the signal in one module and folds it in the others. The caller also gives
// the value, which is 1 for a maximum and -1 for a minimum.
constexpr InputPortEntry Limit(const char* label, int32_t slot, const char* longName, float value, const char* help) {
    // The range -1 to 1 in steps of 0.02 gives 100 steps from end to end. With the values the rows
    // pass, Max = 1 and Min = -1, the limits sit at the two ends, so a signal that stays within -1
    // to 1 is not touched until one of them is moved inwards.
    return AudioIn(label, slot, longName, Fader(-1, 1, 0.02f, value), help);
}

// Unlike the limits and slopes this helper takes neither a value nor a help text, so the
// breakpoints of the three shapers differ only in label, slot and long name. Which side of the
// level is bent is told by the slope port that follows it in the row: Sl1 works above Bp1, Sl2
// below Bp2.
constexpr InputPortEntry Breakpoint(const char* label, int32_t slot, const char* longName) {
    // A breakpoint is a level of the signal itself, so it uses the same kSignal setting as the In
    // port made by Signal. If one of the two gets another range, change the other with it, or the
    // breakpoint can no longer be set across the span that the signal's own port shows.
    return AudioIn(label, slot, longName, kSignal, "Level at which the curve bends.");
}

// The help text is a parameter because a slope covers a different part of the curve in each place:
// above Bp1, below Bp2, or, for the last two slopes of Shaper 3 BP, a whole half of the signal.
// Those two are factors applied after the bends, as the word "then" in their texts says.
constexpr InputPortEntry CurveSlope(const char* label, int32_t slot, const char* longName, const char* help) {
    // The value 1 is the neutral one, so a freshly described shaper leaves the signal as it is
    // wherever its breakpoints lie. Another value here would make every shaper in the table bend
    // from the start and contradict the help texts that say 1 changes nothing. The range of -4 to
    // 4 in steps of 0.1 includes 0, which flattens a part of the curve, and negative slopes, which
    // turn it round.
    return AudioIn(label, slot, longName, Fader(-4, 4, 0.1f, 1), help);
}

// The output number is fixed at 0, so this helper fits only modules that deliver their result
// there. Most rows that use it have a single state word, and number 0 is then the only one there
// is. Sample & H. and Freq. Divider deliver at 1 and the audio table at 2, so they call AudioOut
// themselves.
constexpr OutputPortEntry Shaped() { return AudioOut("Out", 0, "The shaped signal."); }

// Designated initializers must follow the order in which ModuleDescriptor declares its fields, and
// a field that is left out takes its default. Within a row the audio inputs use each slot from 0
// upwards once, in any order: Chopper lists 0, 2, 1. Event inputs carry a handler id and take no
// slot, so Saturator 2 has five inputs but only slot 0. Each output number is below the row's
// mNumStateWords, so a new output may need a larger count. As an example of the values, Slew
// Limiter's 400 per second lets a step from 0 to 1 take 2.5 ms.
constexpr ModuleDescriptor kAudioModifierRows[] = {
    {
        .mType = ModuleType::kAudioTable,
        .mName = "Audio Table",
        .mIconPicture = PictureId::kBoxAudioTable,
        .mInPorts = {{
            AudioIn("RX", 0, "Read X", Fader(0, 127, 1), "Column to be read, in the units set in the properties."),
            AudioIn("RY", 1, "Read Y", Fader(0, 127, 1), "Row to be read, in the units set in the properties."),
            AudioIn("WX", 2, "Write X", Fader(0, 127, 1), "Column to be written."),
            AudioIn("WY", 3, "Write Y", Fader(0, 127, 1), "Row to be written."),
            AudioIn("In", 4, "In", Fader(0, 1, 0.01f), "The value to be written."),
            AudioIn("W", 5, "Write", kToggle, "Above 0 writes In into the table at every sample."),
            KeepsValue(EventIn("XO", HandlerId::kTableXOrigin, "X Origin", Fader(0, 127, 1),
                               "First column shown on the panel.")),
            KeepsValue(EventIn("XR", HandlerId::kTableXRange, "X Range", Fader(0, 127, 1),
                               "Number of columns shown on the panel.")),
            KeepsValue(
                EventIn("YO", HandlerId::kTableYOrigin, "Y Origin", Fader(0, 127, 1), "First row shown on the panel.")),
            KeepsValue(EventIn("YR", HandlerId::kTableYRange, "Y Range", Fader(0, 127, 1),
                               "Number of rows shown on the panel.")),
        }},
        .mOutPorts = {{
            AudioOut("Out", 2, "The value that is read."),
            MonoEventOut("DX", 0, "Width of the table in its units."),
            MonoEventOut("DY", 1, "Height of the table in its units."),
        }},
        .mPanelViewKind = kAudioTableView,
        .mNumStateWords = 3,
        .mInfoEditable = true,
        .mTraits = kHasParamX | kSendsValues | kHasTable,
        .mRangeMin = -1,
        .mRangeMax = 1,
        .mInfo = "A table of values that is read and written at audio speed: a wave you draw, a curve to shape a "
                 "signal, a buffer to record into.",
    },
    {
        .mType = ModuleType::kSaturator,
        .mName = "Saturator",
        .mIconPicture = PictureId::kBoxSaturator,
        .mInPorts = {{Signal(0)}},
        .mOutPorts = {{Shaped()}},
        .mNumStateWords = 1,
        .mInfo = "Rounds off the peaks, as a tube or tape does. Levels stay within 2.",
    },
    {
        .mType = ModuleType::kSaturator2,
        .mName = "Saturator 2",
        .mLabelEditable = false,
        .mIconPicture = PictureId::kBoxSaturator2,
        .mInPorts = {{
            EventIn("LA", HandlerId::kSaturator2Levels, "Level Asymmetry", Fader(-0.99f, 0.99f, 0.01f),
                    "Above 0 limits the upper half earlier, below 0 the lower half."),
            EventIn("KH", HandlerId::kSaturator2Hardness, "Knee Hardness", Fader(-0.99f, 0.99f, 0.01f),
                    "How long the signal stays clean before it bends. High values clip hard."),
            EventIn("KHA", HandlerId::kSaturator2Asymmetry, "Knee Asymmetry", kSignal,
                    "Makes the knees of the upper and the lower half differ."),
            EventIn("Offs", HandlerId::kSaturator2Offset, "Offset", kSignal,
                    "Shifts the signal before it is bent. Adds even harmonics."),
            Signal(0),
        }},
        .mOutPorts = {{Shaped()}},
        .mNumStateWords = 16,
        .mInfo = "A saturator whose curve you shape yourself: soft or hard, even or lopsided.",
    },
    {
        .mType = ModuleType::kClipper,
        .mName = "Clipper",
        .mIconPicture = PictureId::kBoxClipper,
        .mInPorts = {{
            Limit("Max", 1, "Maximum", 1, "The signal is cut off above this level."),
            Limit("Min", 2, "Minimum", -1, "The signal is cut off below this level."),
            Signal(0),
        }},
        .mOutPorts = {{Shaped()}},
        .mNumStateWords = 1,
        .mInfo = "Cuts off the peaks. A hard, buzzing distortion.",
    },
    {
        .mType = ModuleType::kModClipper,
        .mName = "Mod. Clipper",
        .mIconPicture = PictureId::kBoxModClipper,
        .mInPorts = {{
            AudioIn("M", 0, "Modulation", Fader(-1, 1, 0.02f, 1),
                    "The signal is cut off beyond this level on both sides. Negative values turn it upside down."),
            Signal(1),
        }},
        .mOutPorts = {{Shaped()}},
        .mNumStateWords = 1,
        .mInfo = "A clipper whose level another signal can move, for sounds between clipping and ring modulation.",
    },
    {
        .mType = ModuleType::kMirror1,
        .mName = "Mirror 1",
        .mIconPicture = PictureId::kBoxMirror1,
        .mInPorts = {{Limit("Max", 1, "Maximum", 1, "The signal is folded back at this level."), Signal(0)}},
        .mOutPorts = {{Shaped()}},
        .mNumStateWords = 1,
        .mInfo = "Folds the peaks back at one level.",
    },
    {
        .mType = ModuleType::kMirror2,
        .mName = "Mirror 2",
        .mIconPicture = PictureId::kBoxMirror2,
        .mInPorts = {{
            Limit("Max", 1, "Maximum", 1, "The signal is folded down at this level."),
            Limit("Min", 2, "Minimum", -1, "The signal is folded up at this level."),
            Signal(0),
        }},
        .mOutPorts = {{Shaped()}},
        .mNumStateWords = 1,
        .mInfo = "Folds the peaks back on both sides. Turn up a sine in front of it and hear new harmonics come and "
                 "go.",
    },
    {
        .mType = ModuleType::kChopper,
        .mName = "Chopper",
        .mIconPicture = PictureId::kBoxChopper,
        .mInPorts = {{
            AudioIn("M", 0, "Modulation", kGate, "While this signal is above 0, In is multiplied by X."),
            AudioIn("X", 2, "Factor", kSignal, "Factor for the chopped part. 0 makes it silent."),
            Signal(1),
        }},
        .mOutPorts = {{Shaped()}},
        .mNumStateWords = 1,
        .mInfo = "Chops a signal in time with another one.",
    },
    {
        .mType = ModuleType::kShaper1,
        .mName = "Shaper 1 BP",
        .mIconPicture = PictureId::kBoxShaper1,
        .mInPorts = {{
            Breakpoint("Bp", 1, "Breakpoint"),
            CurveSlope("Sl", 2, "Slope", "Slope above the breakpoint. 1 changes nothing."),
            Signal(0),
        }},
        .mOutPorts = {{Shaped()}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 1,
        .mInfo = "Bends a signal above one level.",
    },
    {
        .mType = ModuleType::kShaper2,
        .mName = "Shaper 2 BP",
        .mIconPicture = PictureId::kBoxShaper2,
        .mInPorts = {{
            Breakpoint("Bp1", 1, "Breakpoint 1"),
            CurveSlope("Sl1", 2, "Slope 1", "Slope above Bp1. 1 changes nothing."),
            Breakpoint("Bp2", 3, "Breakpoint 2"),
            CurveSlope("Sl2", 4, "Slope 2", "Slope below Bp2. 1 changes nothing."),
            Signal(0),
        }},
        .mOutPorts = {{Shaped()}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 1,
        .mInfo = "Bends a signal above one level and below another.",
    },
    {
        .mType = ModuleType::kShaper3,
        .mName = "Shaper 3 BP",
        .mIconPicture = PictureId::kBoxShaper3,
        .mInPorts = {{
            Breakpoint("Bp1", 1, "Breakpoint 1"),
            CurveSlope("Sl1", 2, "Slope 1", "Slope above Bp1. 1 changes nothing."),
            Breakpoint("Bp2", 3, "Breakpoint 2"),
            CurveSlope("SL2", 4, "Slope 2", "Slope below Bp2. 1 changes nothing."),
            CurveSlope("Sl+", 5, "Slope +", "Factor for all that is above 0 then."),
            CurveSlope("Sl-", 6, "Slope -", "Factor for all that is below 0 then."),
            Signal(0),
        }},
        .mOutPorts = {{Shaped()}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 1,
        .mInfo = "Bends a signal above one level and below another, then scales both halves on their own.",
    },
    {
        .mType = ModuleType::kParabolShaper,
        .mName = "Parabol Shp",
        .mIconPicture = PictureId::kBoxParabolShaper,
        .mInPorts = {{
            AudioIn("Lin", 1, "Linear", Fader(-2, 2, 0.02f, 1), "Share of the signal itself."),
            AudioIn("Par", 2, "Parabolic", Fader(-2, 2, 0.02f), "Share of its square. Adds the octave."),
            Signal(0),
        }},
        .mOutPorts = {{Shaped()}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 1,
        .mInfo = "Adds even harmonics with a parabola.",
    },
    {
        .mType = ModuleType::kCubicShaper,
        .mName = "Cubic Shp",
        .mIconPicture = PictureId::kBoxCubicShaper,
        .mInPorts = {{
            AudioIn("Lin", 1, "Linear", Fader(-2, 2, 0.02f, 1), "Share of the signal itself."),
            AudioIn("Par", 2, "Parabolic", Fader(-2, 2, 0.02f), "Share of its square. Adds the octave."),
            AudioIn("Cub", 3, "Cubic", Fader(-2, 2, 0.02f), "Share of its cube. Adds the twelfth."),
            Signal(0),
        }},
        .mOutPorts = {{Shaped()}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 1,
        .mInfo = "Adds even and odd harmonics, each to taste.",
    },
    {
        .mType = ModuleType::kSlewLimiter,
        .mName = "Slew Limiter",
        .mIconPicture = PictureId::kBoxSlewLimiter,
        .mInPorts = {{
            AudioIn("Up", 1, "Up", Fader(20, 2000, 20, 400), "Fastest rise, per second."),
            AudioIn("Dn", 2, "Down", Fader(20, 2000, 20, 400), "Fastest fall, per second."),
            Signal(0),
        }},
        .mOutPorts = {{Shaped()}},
        .mNumStateWords = 1,
        .mInfo = "Limits how fast a signal may rise and fall. It rounds off edges and makes pitches glide.",
    },
    {
        .mType = ModuleType::kPeakDetector,
        .mName = "Peak Detect.",
        .mIconPicture = PictureId::kBoxPeakDetector,
        .mInPorts = {{
            EventIn("Rel", HandlerId::kDecayTime, "Release", Fader(0, 80, 1, 40),
                    "Time for two thirds of the fall after a peak: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s."),
            AudioIn("In", 0, "In", kSignal, "The signal whose level is followed."),
        }},
        .mOutPorts = {{AudioOut("Out", 0, "The level.")}},
        .mNumStateWords = 2,
        .mInfo = "Follows the level of a signal. Let a drum loop open a filter, or build a compressor.",
    },
    {
        .mType = ModuleType::kSampleAndHold,
        .mName = "Sample & H.",
        .mIconPicture = PictureId::kBoxSampleAndHold,
        .mInPorts = {{
            AudioIn("Trig", 0, "Trigger", kTrigger, "Each time this signal rises above 0 a new value is taken."),
            AudioIn("In", 1, "In", kSignal, "The signal to take values from."),
        }},
        .mOutPorts = {{AudioOut("Out", 1, "The value that is held.")}},
        .mNumStateWords = 2,
        .mInfo = "Takes a value from a signal and holds it until the next trigger. With noise at its input it makes "
                 "random steps.",
    },
    {
        .mType = ModuleType::kOldQuantize,
        .mName = "Quantize",
        .mIconPicture = PictureId::kBoxOldQuantize,
        .mInPorts = {{
            AudioIn("St", 1, "Step", Fader(0, 1, 0.01f, 0.1f), "Distance between the steps."),
            AudioIn("In", 0, "In", kSignal, "The signal to be quantized."),
        }},
        .mOutPorts = {{AudioOut("Out", 0, "Always 0."), AudioOut("Err", 1, "Always 0.")}},
        .mNumStateWords = 2,
        .mInfo = "Kept for older structures, and silent. Use the Quantize of the Math menu.",
    },
    {
        .mType = ModuleType::kFrequencyDivider,
        .mName = "Freq. Divider",
        .mIconPicture = PictureId::kBoxFrequencyDivider,
        .mInPorts = {{
            AudioIn("C+", 1, "Count +", Fader(1, 16, 1, 1),
                    "How many zero crossings the upper half of the new wave lasts."),
            AudioIn("C-", 2, "Count -", Fader(1, 16, 1, 1),
                    "How many zero crossings the lower half of the new wave lasts."),
            AudioIn("A", 3, "Amplitude", Fader(0, 1, 0.01f, 1), "Amplitude of the output, from 0 to 1."),
            AudioIn("In", 0, "In", kSignal, "The signal whose pitch is divided."),
        }},
        .mOutPorts = {{AudioOut("Out", 1, "The pulse wave.")}},
        .mNumStateWords = 5,
        .mInfo = "Makes a pulse wave one or more octaves below its input. A sub-octave for one note at a time.",
    },
};

}  // namespace

// The span takes its length from the array, so a row added above is included without a count to
// maintain. It copies nothing: it points at the array, which has static storage and therefore
// lives as long as the program. A constexpr variable at namespace scope is local to its
// translation unit unless an earlier declaration makes it extern, so the name here has to match
// the one other files are given.
constexpr std::span<const ModuleDescriptor> kAudioModifierTypes = kAudioModifierRows;

}  // namespace catalogue
