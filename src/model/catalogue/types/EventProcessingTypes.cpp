/*
 * Builds the constant table that describes the event modules: arithmetic, logic, routing, timing
 * and table lookup. No event is processed here. Each row ties a ModuleType to its ports, its
 * number of state words and its help text. Event inputs name the HandlerId that answers them,
 * while audio inputs carry an index instead. Outputs carry the number of the state word they show,
 * so a row, its handlers and the layout of its state must agree. The rows stay private to the
 * unnamed namespace and leave it through the span at the end.
 */
#include "model/catalogue/CatalogueTables.h"
#include "resources/PictureIds.h"

// Modules that count, sort, time and remember events.

namespace catalogue {
namespace {

// Designated initializers must follow the order in which ModuleDescriptor declares its members; a
// member left out keeps its default. Port numbers, not positions, link a port to its data:
// Separator lists Hi with word 1 before Lo with word 0, and Ctrl. Shp 1 lists its audio inputs as
// 2, 1, 0. Audio indices are unique within a row, and output words stay below mNumStateWords:
// Event Table uses 2, 0 and 1 of its 3. Rows without an icon set mLabelEditable to false. The
// shapers' fourth Fader arguments equal their input positions, such as 0.5 at 50 %, which
// describes a straight line.
constexpr ModuleDescriptor kEventProcessingRows[] = {
    {
        .mType = ModuleType::kAccumulator,
        .mName = "Accumulator",
        .mIconPicture = PictureId::kBoxAccumulator,
        .mInPorts = {{
            EventIn("Set", HandlerId::kAccumulatorSet, "Set", kGate, "Sets the sum to this value."),
            EventIn("In", HandlerId::kAccumulatorIn, "In", kSignal, "Is added to the sum."),
        }},
        .mOutPorts = {{EventOut("Out", 0, "The sum.")}},
        .mNumStateWords = 2,
        .mInfo = "Adds up all events that come in.",
    },
    {
        .mType = ModuleType::kCounter,
        .mName = "Counter",
        .mIconPicture = PictureId::kBoxCounter,
        .mInPorts = {{
            EventIn("Set", HandlerId::kCounterSet, "Set", kGate, "Sets the count to this value."),
            EventIn("Up", HandlerId::kCounterUp, "Up", kTrigger, "Above 0 counts up by 1."),
            EventIn("Dn", HandlerId::kCounterDown, "Down", kTrigger, "Above 0 counts down by 1."),
        }},
        .mOutPorts = {{EventOut("Out", 0, "The count.")}},
        .mNumStateWords = 2,
        .mInfo = "Counts events up and down.",
    },
    {
        .mType = ModuleType::kRandomizer,
        .mName = "Randomize",
        .mIconPicture = PictureId::kBoxRandomizer,
        .mInPorts = {{
            AudioIn("Rng", 0, "Range", Fader(0, 12, 0.1f, 1), "How far a value may stray to either side."),
            EventIn("In", HandlerId::kRandomizer, "In", kSignal, "The events to be randomized."),
        }},
        .mOutPorts = {{EventOut("Out", 0, "The event, moved by chance.")}},
        .mNumStateWords = 3,
        .mInfo = "Moves every event by a random amount. A little of it makes a sequence human.",
    },
    {
        .mType = ModuleType::kEventDivider,
        .mName = "Freq. Divider",
        .mIconPicture = PictureId::kBoxEventDivider,
        .mInPorts = {{
            AudioIn("N", 0, "Number", Fader(1, 16, 1, 2), "How many triggers make one pulse."),
            AudioIn("W", 1, "Width", Fader(-0.98f, 0.98f, 0.02f),
                    "How long the pulse stays up. 0 is half of the time."),
            EventIn("Trig", HandlerId::kDividerTrigger, "Trigger", kTrigger, "Events above 0 are counted."),
            EventIn("Rst", HandlerId::kDividerReset, "Reset", kTrigger,
                    "Above 0: the next trigger starts a new pulse."),
        }},
        .mOutPorts = {{GateOut("Out", 0, "The value of the trigger at the start of a pulse, 0 at its end.")}},
        .mNumStateWords = 1,
        .mInfo = "Lets every second, third or later trigger through. Turns a fast clock into slower ones.",
    },
    {
        .mType = ModuleType::kControlShaper1,
        .mName = "Ctrl. Shp 1",
        .mIconPicture = PictureId::kBoxControlShaper1,
        .mInPorts = {{
            AudioIn("100", 2, "At 100 %", Fader(0, 1, 0.01f, 1), "Output for an input of 1."),
            AudioIn("50", 1, "At 50 %", Fader(0, 1, 0.01f, 0.5f), "Output for an input of 0.5."),
            AudioIn("0", 0, "At 0 %", Fader(0, 1, 0.01f, 0), "Output for an input of 0."),
            EventIn("In", HandlerId::kControlShaper1, "In", Fader(0, 1, 0.01f), "The value to be bent, from 0 to 1."),
        }},
        .mOutPorts = {{EventOut("Out", 0, "The bent value.")}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 1,
        .mInfo = "Bends the course of a knob: set the output for both ends and the middle.",
    },
    {
        .mType = ModuleType::kControlShaper2,
        .mName = "Ctrl. Shp 2",
        .mIconPicture = PictureId::kBoxControlShaper2,
        .mInPorts = {{
            AudioIn("100", 3, "At 100 %", Fader(0, 1, 0.01f, 1), "Output for an input of 1."),
            AudioIn("66", 2, "At 66 %", Fader(0, 1, 0.01f, 0.66f), "Output for an input of 0.66."),
            AudioIn("33", 1, "At 33 %", Fader(0, 1, 0.01f, 0.33f), "Output for an input of 0.33."),
            AudioIn("0", 0, "At 0 %", Fader(0, 1, 0.01f, 0), "Output for an input of 0."),
            EventIn("In", HandlerId::kControlShaper2, "In", Fader(0, 1, 0.01f), "The value to be bent, from 0 to 1."),
        }},
        .mOutPorts = {{EventOut("Out", 0, "The bent value.")}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 1,
        .mInfo = "Bends the course of a knob at two points between its ends.",
    },
    {
        .mType = ModuleType::kControlShaper3,
        .mName = "Ctr. Shp 3",
        .mIconPicture = PictureId::kBoxControlShaper3,
        .mInPorts = {{
            AudioIn("100", 4, "At 100 %", Fader(0, 1, 0.01f, 1), "Output for an input of 1."),
            AudioIn("75", 3, "At 75 %", Fader(0, 1, 0.01f, 0.75f), "Output for an input of 0.75."),
            AudioIn("50", 2, "At 50 %", Fader(0, 1, 0.01f, 0.5f), "Output for an input of 0.5."),
            AudioIn("25", 1, "At 25 %", Fader(0, 1, 0.01f, 0.25f), "Output for an input of 0.25."),
            AudioIn("0", 0, "At 0 %", Fader(0, 1, 0.01f, 0), "Output for an input of 0."),
            EventIn("In", HandlerId::kControlShaper3, "In", Fader(0, 1, 0.01f), "The value to be bent, from 0 to 1."),
        }},
        .mOutPorts = {{EventOut("Out", 0, "The bent value.")}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 1,
        .mInfo = "Bends the course of a knob at three points between its ends.",
    },
    {
        .mType = ModuleType::kAnd,
        .mName = "AND",
        .mLabelEditable = false,
        .mInPorts = {{
            EventIn("", HandlerId::kAndA, "In 1", kToggle, "On above 0."),
            EventIn("", HandlerId::kAndB, "In 2", kToggle, "On above 0."),
        }},
        .mOutPorts = {{EventOut("", 0, "1 when both inputs are on, else 0."), EventOut("Not", 1, "The opposite.")}},
        .mNumStateWords = 4,
        .mInfo = "On when both inputs are on.",
    },
    {
        .mType = ModuleType::kOr,
        .mName = "OR",
        .mLabelEditable = false,
        .mInPorts = {{
            EventIn("", HandlerId::kOrA, "In 1", kToggle, "On above 0."),
            EventIn("", HandlerId::kOrB, "In 2", kToggle, "On above 0."),
        }},
        .mOutPorts = {{
            EventOut("", 0, "1 when at least one input is on, else 0."),
            EventOut("Not", 1, "The opposite."),
        }},
        .mNumStateWords = 4,
        .mInfo = "On when at least one input is on.",
    },
    {
        .mType = ModuleType::kExor,
        .mName = "EXOR",
        .mLabelEditable = false,
        .mInPorts = {{
            EventIn("", HandlerId::kExorA, "In 1", kToggle, "On above 0."),
            EventIn("", HandlerId::kExorB, "In 2", kToggle, "On above 0."),
        }},
        .mOutPorts = {{
            EventOut("", 0, "1 when exactly one input is on, else 0."),
            EventOut("Not", 1, "The opposite."),
        }},
        .mNumStateWords = 4,
        .mInfo = "On when exactly one input is on.",
    },
    {
        .mType = ModuleType::kNot,
        .mName = "NOT",
        .mLabelEditable = false,
        .mInPorts = {{EventIn("", HandlerId::kNot, "In", kToggle, "On above 0.")}},
        .mOutPorts = {{EventOut("", 0, "1 when the input is off, else 0."), EventOut("Not", 1, "The opposite.")}},
        .mNumStateWords = 3,
        .mInfo = "On when the input is off.",
    },
    {
        .mType = ModuleType::kOrder,
        .mName = "Order",
        .mLabelEditable = false,
        .mInPorts = {{EventIn("", HandlerId::kOrder, "In", kGate,
                              "Each event goes to all outputs, one after the other.")}},
        .mOutPorts = {{
            EventOut("1", 0, "Sends first."),
            EventOut("2", 1, "Sends second."),
            EventOut("3", 2, "Sends last."),
        }},
        .mNumStateWords = 3,
        .mInfo = "Settles who hears an event first. Use it when one value must be set before another one triggers.",
    },
    {
        .mType = ModuleType::kIteration,
        .mName = "Iteration",
        .mIconPicture = PictureId::kBoxIteration,
        .mInPorts = {{
            StartIn("In", HandlerId::kIterationAtOnce, "In", kGate, "Starts a row of events with this value."),
            AudioIn("Inc", 0, "Increment", Fader(-12, 12, 1, 1), "Is added from one event to the next."),
            AudioIn("N", 1, "Number", Fader(0, 127, 1, 1), "How many events follow the first one."),
            AudioIn("Brk", 2, "Break", kToggle, "Above 0 ends the row early."),
        }},
        .mOutPorts = {{
            EventOut("Out", 0, "The row of events."),
            GateOut("Gate", 1, "1 before the first event, 0 after the last."),
        }},
        .mNumStateWords = 2,
        .mTraits = kHasParamX,
        .mInfo = "Answers one event with a row of events: at once, or at the speed set in the properties. Fills tables "
                 "and plays runs.",
    },
    {
        .mType = ModuleType::kSeparator,
        .mName = "Separator",
        .mIconPicture = PictureId::kBoxSeparator,
        .mInPorts = {{
            AudioIn("Thld", 0, "Threshold", kSignal, "The dividing value."),
            EventIn("In", HandlerId::kSeparator, "In", kSignal, "The events to be sorted."),
        }},
        .mOutPorts = {{EventOut("Hi", 1, "Events above the threshold."), EventOut("Lo", 0, "All others.")}},
        .mNumStateWords = 2,
        .mInfo = "Sorts events by their value. Splits a keyboard, for instance.",
    },
    {
        .mType = ModuleType::kValue,
        .mName = "Value",
        .mLabelEditable = false,
        .mInPorts = {{
            EventIn("Trig", HandlerId::kValueTrigger, "Trigger", kTrigger, "Above 0 sends the value."),
            AudioIn("", 0, "Value", kSignal, "The value to be sent."),
        }},
        .mOutPorts = {{EventOut("", 0, "The value.")}},
        .mNumStateWords = 2,
        .mInfo = "Sends a value when it is triggered.",
    },
    {
        .mType = ModuleType::kMerge,
        .mName = "M",
        .mLabelEditable = false,
        .mInPorts = {{EventIn("", HandlerId::kFirstMergeIn, "Merge In", kSignal, "Input for events to be merged.")}},
        .mOutPorts = {{EventOut("", 0, "Output for the merged events")}},
        .mNumStateWords = 5,
        .mInfo = "Event-Merger. All events of all inputs are transmitted to the output.",
    },
    {
        .mType = ModuleType::kStepFilter,
        .mName = "StpFlt",
        .mLabelEditable = false,
        .mInPorts = {{
            EventIn("In", HandlerId::kStepFilterIn, "In", kSignal, "The events to be filtered."),
            EventIn(
                "Tol", HandlerId::kStepFilterTolerance, "Tolerance", Fader(0, 1, 0.01f),
                "Events that differ from the last one by no more than this are dropped, except a 0 that ends a note."),
        }},
        .mOutPorts = {{EventOut("Out", 0, "The events that differ.")}},
        .mNumStateWords = 3,
        .mInfo = "Step filter: drops events that repeat the last value.",
    },
    {
        .mType = ModuleType::kTimer,
        .mName = "Timer",
        .mIconPicture = PictureId::kBoxTimer,
        .mInPorts = {{EventIn("Trig", HandlerId::kTimerTrigger, "Trigger", kTrigger, "Events above 0 are timed.")}},
        .mOutPorts = {{
            EventOut("F", 1, "How often they come, in Hz."),
            EventOut("T", 0, "Time since the last one in ms."),
        }},
        .mNumStateWords = 3,
        .mRate = PerSample(1000),
        .mInfo = "Measures the time between two events. Tap it to find a tempo.",
    },
    {
        .mType = ModuleType::kHold,
        .mName = "Hold",
        .mIconPicture = PictureId::kBoxHold,
        .mInPorts = {{
            EventIn("Trig", HandlerId::kHoldTrigger, "Trigger", kTrigger, "Above 0 starts the gate with this value."),
            AudioIn("H", 0, "Hold", Fader(0, 1000, 10, 100), "Length of the gate in ms."),
        }},
        .mOutPorts = {{GateOut("Out", 0, "The gate.")}},
        .mNumStateWords = 2,
        .mRate = PerControlStep(1),
        .mInfo = "Makes a gate of a fixed length from every trigger.",
    },
    {
        .mType = ModuleType::kEventTable,
        .mName = "Event Table",
        .mIconPicture = PictureId::kBoxEventTable,
        .mInPorts = {{
            AudioIn("RX", 0, "Read X", Fader(0, 127, 1), "Column to be read, in the units set in the properties."),
            AudioIn("RY", 1, "Read Y", Fader(0, 127, 1), "Row to be read, in the units set in the properties."),
            EventIn("R", HandlerId::kTableRead, "Read", kGate, "Every event reads the table and sends the value."),
            AudioIn("WX", 2, "Write X", Fader(0, 127, 1), "Column to be written."),
            AudioIn("WY", 3, "Write Y", Fader(0, 127, 1), "Row to be written."),
            KeepsValue(EventIn("In", HandlerId::kTableWrite, "In", Fader(0, 1, 0.01f),
                               "Every event is written into the table.")),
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
            EventOut("Out", 2, "The value that was read."),
            MonoEventOut("DX", 0, "Width of the table in its units."),
            MonoEventOut("DY", 1, "Height of the table in its units."),
        }},
        .mPanelViewKind = kEventTableView,
        .mNumStateWords = 3,
        .mInfoEditable = true,
        .mTraits = kHasParamX | kSendsValues | kHasTable,
        .mRangeMin = -1,
        .mRangeMax = 1,
        .mInfo = "A table of values, read and written by events. For sequences, scales and curves that you draw.",
    },
};

}  // namespace

// The span takes its length from the array, so a new row needs no count to be updated. It only
// points at the rows and copies nothing, which works because the array has static storage and
// lives as long as the program. A constexpr variable at namespace scope has internal linkage
// unless an earlier declaration makes it extern, so other source files can reach this name only if
// such a declaration comes before it. Keep that in mind when renaming it or changing its type.
constexpr std::span<const ModuleDescriptor> kEventProcessingTypes = kEventProcessingRows;

}  // namespace catalogue
