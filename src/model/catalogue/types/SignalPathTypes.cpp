/*
 * Describes ten modules that choose, fade, pan or mix signals. Each row is written out in full,
 * with no shared port functions, because the texts and ranges differ from module to module. A
 * control input, such as a position, level or switch, comes first in each row and the signals it
 * acts on follow. Only the two mixers declare audio ports; the other rows take and send events,
 * each input bound to its own handler id. The rows are reached from outside through
 * kSignalPathTypes.
 */
#include "model/catalogue/CatalogueTables.h"
#include "resources/PictureIds.h"

// Switches, faders and mixers between signals. Their ports grow with your wires.

namespace catalogue {
namespace {

constexpr ModuleDescriptor kSignalPathRows[] = {
    {
        .mType = ModuleType::kSelector,
        .mName = "Selector",
        .mIconPicture = PictureId::kBoxSelector,
        .mInPorts = {{
            EventIn("Pos", HandlerId::kSelectorPosition, "Position", Level(0, 8, 0.1f),
                    "Input for selecting the input(s) to switch/scan."),
            Renamable(EventIn("In", HandlerId::kFirstSelectorIn, "In", kSignal, "Signal input")),
        }},
        .mOutPorts = {{EventOut("Out", 0, "Output for the switched/scanned input signals.")}},
        .mNumStateWords = 6,
        .mInfo = "Selector/Scanner for up to 16 signals. When Curve is set to None in the properties it passes the "
                 "input whose number is at Pos, counted from 0. With the other curves it fades between the two inputs "
                 "next to Pos.",
    },
    {
        .mType = ModuleType::kDistributor,
        .mName = "Distributor",
        .mIconPicture = PictureId::kBoxDistributor,
        .mInPorts = {{
            EventIn("Pos", HandlerId::kDistributorPosition, "Position", Level(0, 8, 0.1f),
                    "Input for selecting the thru output."),
            EventIn("In", HandlerId::kDistributorIn, "In", Fader(-1, 1, 0.02f, 1), "Signal input"),
        }},
        .mOutPorts = {{Renamable(EventOut("Out", 0, "Output for the input signal."))}},
        .mNumStateWords = 6,
        .mInfo = "Distributor/Panner for up to 16 outputs. When Curve is set to None in the properties the signal goes "
                 "to the output whose number is at Pos, counted from 0. With the other curves it is panned between the "
                 "two outputs next to Pos.",
    },
    {
        .mType = ModuleType::kMixer,
        .mName = "Mixer",
        .mIconPicture = PictureId::kBoxMixer,
        .mInPorts = {{
            Renamable(EventIn("Lvl", HandlerId::kFirstMixerLevel, "Level", Level(-60, 0, 0.5f),
                              "Level control input for the amplification or attenuation of the (In) signal. Scaled in "
                              "[dB].")),
            Renamable(AudioIn("In", 0, "In", kSignal, "Input for the signal to be amplified or attenuated.")),
        }},
        .mOutPorts = {{AudioOut("Out", 1, "Output for the sum of all signals.")}},
        .mNumStateWords = 2,
        .mInfo = "Mixer for audio input signals, controlled by logarithmic event inputs.",
    },
    {
        .mType = ModuleType::kStereoMixer,
        .mName = "Stereo Mixer",
        .mIconPicture = PictureId::kBoxStereoMixer,
        .mInPorts = {{
            Renamable(EventIn("Lvl", HandlerId::kFirstStereoMixerLevel, "Level", Level(-50, 12, 0.5f),
                              "Level control input for the amplification or attenuation of the (In) signal. Scaled in "
                              "[dB].")),
            Renamable(EventIn("Pan", HandlerId::kFirstStereoMixerPan, "Pan", kSignal,
                              "Control input for the pan position of the signal between the two outputs.\n-1 : "
                              "left,\n0 : center,\n1 : right")),
            Renamable(AudioIn("In", 0, "In", kSignal, "Input for the signal to be amplified/attenuated and panned")),
        }},
        .mOutPorts = {{
            AudioOut("L", 0, "Output for the left channel of the mix."),
            AudioOut("R", 1, "Output for the right channel of the mix."),
        }},
        .mNumStateWords = 6,
        .mInfo = "Stereo amp/mixer. If there are two or more input signals, they are mixed to a stereo sum. Each input "
                 "signal can be amplified or attenuated by the value at the Lvl control input and panned between L and "
                 "R by the value at the Pan control input.",
    },
    {
        .mType = ModuleType::kCrossfade,
        .mName = "Crossfade",
        .mIconPicture = PictureId::kBoxCrossfade,
        .mInPorts = {{
            EventIn("X", HandlerId::kCrossfadePosition, "Crossfade", Level(0, 1, 0.01f, 0.5f),
                    "Position between In0 (0) and In1 (1)."),
            Renamable(EventIn("In0", HandlerId::kFirstCrossfadeIn, "In 0", kSignal,
                              "First signal to be crossfaded. Fully faded in at X = 0.")),
            Renamable(EventIn("In1", HandlerId::kFirstCrossfadeIn + 1, "In 1", kSignal,
                              "Second signal to be crossfaded. Fully faded in at X = 1.")),
        }},
        .mOutPorts = {{Renamable(EventOut("Out", 0, "Output for the crossfaded signal."))}},
        .mNumStateWords = 4,
        .mInfo = "Fades between two signals.",
    },
    {
        .mType = ModuleType::kStereoPan,
        .mName = "Stereo Pan",
        .mIconPicture = PictureId::kBoxStereoPan,
        .mInPorts = {{
            EventIn("Pan", HandlerId::kStereoPanPosition, "Pan", Level(-1, 1, 0.02f),
                    "Position between left (-1) and right (1)."),
            Renamable(EventIn("In", HandlerId::kFirstStereoPanIn, "In", Fader(-1, 1, 0.02f, 1),
                              "Input for the signal to be panned.")),
        }},
        .mOutPorts = {{
            Renamable(EventOut("L", 1, "Output for the left channel.")),
            Renamable(EventOut("R", 2, "Output for the right channel.")),
        }},
        .mNumStateWords = 4,
        .mInfo =
            "Places a signal between left and right. In the centre both outputs have it as it is; at the sides one is "
            "silent and the other up to twice as loud.",
    },
    {
        .mType = ModuleType::kRouterM1,
        .mName = "Router M->1",
        .mIconPicture = PictureId::kBoxRouterM1,
        .mInPorts = {{
            EventIn("Pos", HandlerId::kRouterM1Position, "Position", Level(0, 8, 0.1f),
                    "Input for selecting the thru input."),
            Renamable(EventIn("In", HandlerId::kFirstRouterM1In, "In", kSignal, "Signal input")),
        }},
        .mOutPorts = {{EventOut("Out", 0, "Output for the selected input signal.")}},
        .mNumStateWords = 5,
        .mInfo = "Event router with up to 16 inputs. Events at the input whose number is at Pos, counted from 0, are "
                 "let through, other events are filtered.",
    },
    {
        .mType = ModuleType::kRouter1M,
        .mName = "Router 1->M",
        .mIconPicture = PictureId::kBoxRouter1M,
        .mInPorts = {{
            EventIn("Pos", HandlerId::kRouter1MPosition, "Position", Level(0, 8, 0.1f),
                    "Input for selecting the thru output."),
            EventIn("In", HandlerId::kRouter1MIn, "In", kSignal, "Signal input"),
        }},
        .mOutPorts = {{Renamable(EventOut("Out", 1, "Output for the input signal."))}},
        .mNumStateWords = 2,
        .mInfo = "Event router with up to 16 outputs. The events at the input will be let through to the selected "
                 "output, other events will be filtered.",
    },
    {
        .mType = ModuleType::kRelay,
        .mName = "Relay",
        .mIconPicture = PictureId::kBoxRelay,
        .mInPorts = {{
            EventIn("Ctl", HandlerId::kRelayControl, "Control", kToggle,
                    "Above 0 connects input 1, otherwise input 0."),
            EventIn("In", HandlerId::kFirstRelayIn, "In", kSignal, "Signal input"),
        }},
        .mOutPorts = {{EventOut("Out", 0, "Output for the connected input.")}},
        .mNumStateWords = 3,
        .mInfo = "Switches between two signals, or one signal on and off. Kept for older structures: the Selector does "
                 "more.",
    },
    {
        .mType = ModuleType::kRouter12,
        .mName = "Router",
        .mIconPicture = PictureId::kBoxRouter12,
        .mInPorts = {{
            EventIn("Ctl", HandlerId::kRouter12Control, "Control", kToggle,
                    "Above 0 lets the events of input 1 through, otherwise those of input 0."),
            Renamable(
                EventIn("In", HandlerId::kFirstRouter12In, "In", kSignal, "Events to be let through or filtered.")),
        }},
        .mOutPorts = {{EventOut("Out", 0, "Output for the events let through.")}},
        .mNumStateWords = 5,
        .mInfo = "Lets the events of one of two inputs through. It sends nothing by itself when Ctl changes.",
    },
};

}  // namespace

// Refers to the ten rows in place, so their order here is the order in which a reader of the span
// meets them. Both the array and the span are constexpr: the rows are built at compile time and
// are ready before any dynamic initialisation runs, so other static objects can read them during
// start-up. For the same reason, whatever goes into a row, Renamable and the port functions
// included, has to be a constant expression.
constexpr std::span<const ModuleDescriptor> kSignalPathTypes = kSignalPathRows;

}  // namespace catalogue
